/*
 * Converts transition spirals to and from two stored forms, a JSON object and a flat list of 17
 * numbers. Both writers first reduce the spiral to the same few values, whichever of the two
 * supported classes it has, and give `undefined` for other classes. Both readers check their
 * input, rebuild the frame from an origin and two axis directions, and end in one factory that
 * chooses the class. The class itself is not stored, so it follows from the type string and the
 * term counts.
 */
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { DirectSpiral3d, type DirectSpiralType } from "#geometry/spirals/DirectSpiral3d.ts";
import { ClothoidSeriesRLEvaluator } from "#geometry/spirals/DirectSpiralEvaluator.ts";
import { IntegratedSpiral3d } from "#geometry/spirals/IntegratedSpiral3d.ts";
import type { TransitionSpiral3d } from "#geometry/spirals/TransitionSpiral3d.ts";
import type { TransitionSpiralProps } from "./GeometryProps.ts";
import { isJsonObject, parseNumberProperty, parseOrientation, parsePoint3dProperty } from "./jsonProperties.ts";

/** The numbers of a spiral as bytes, in this order. */
export interface SpiralNumbers {
  /**
   * Stays 0 for a direct spiral, which is described by its length and end radius alone.
   */
  readonly startRadius: number;
  readonly endRadius: number;
  /**
   * Radians here and in the packed numbers, but degrees in JSON, where it is called
   * `startBearing`.
   */
  readonly startRadians: number;
  readonly length: number;
  /** 0 for spirals that are no series. */
  readonly numXTerms: number;
  readonly numYTerms: number;
}

/**
 * The only place that looks at the concrete class to get the numbers. A class that is neither
 * integrated nor direct gives `undefined`, which both writers pass on to their callers.
 */
function getSpiralNumbers(spiral: TransitionSpiral3d): SpiralNumbers | undefined {
  if (spiral instanceof IntegratedSpiral3d) {
    const { radius01, bearing01, arcLength } = spiral;
    return {
      startRadius: radius01.x0,
      endRadius: radius01.x1,
      startRadians: bearing01.x0,
      length: arcLength,
      numXTerms: 0,
      numYTerms: 0,
    };
  }
  if (!(spiral instanceof DirectSpiral3d)) return undefined;
  const { evaluator, nominalL1: length, nominalR1: endRadius } = spiral;
  // Only the clothoid series evaluator has term counts. The zeros for other evaluators lead
  // `createSpiral` past its series branch when the spiral is read back.
  const { numXTerms, numYTerms } =
    evaluator instanceof ClothoidSeriesRLEvaluator ? evaluator : { numXTerms: 0, numYTerms: 0 };
  return { startRadius: 0, endRadius, startRadians: 0, length, numXTerms, numYTerms };
}

/** Parts of spirals are inside of them, or extended a little. */
const largestFraction = 100;

/** `undefined` for a type that isn't known, and for numbers that make no spiral. */
function createSpiral(
  type: string,
  numbers: SpiralNumbers,
  interval: Segment1d,
  localToWorld: Transform,
): TransitionSpiral3d | undefined {
  const { startRadius, endRadius, startRadians, length, numXTerms, numYTerms } = numbers;
  // Beyond its ends a spiral turns ever faster, and takes ever longer to follow.
  if (Math.max(Math.abs(interval.x0), Math.abs(interval.x1)) > largestFraction) return undefined;
  // The counts decide before the type does: one positive count is enough to make a truncated
  // clothoid, and then the start radius and bearing are not used.
  if (numXTerms > 0 || numYTerms > 0) {
    return DirectSpiral3d.createTruncatedClothoid(
      type,
      localToWorld,
      numXTerms,
      numYTerms,
      undefined,
      length,
      endRadius,
      interval,
    );
  }
  // The integrated spiral is tried first because it takes both radii and the bearing. Only when
  // that gives `undefined` does the direct one get its turn, with the length and end radius alone.
  const radii = Segment1d.create(startRadius, endRadius);
  return (
    IntegratedSpiral3d.createRadiusRadiusBearingLength(radii, startRadians, length, interval, localToWorld, type) ??
    DirectSpiral3d.createFromLengthAndRadius(type as DirectSpiralType, localToWorld, length, endRadius, interval)
  );
}

const toArray = ({ x, y, z }: Point3d | { x: number; y: number; z: number }): XYZProps => [x, y, z];

export function writeSpiral(spiral: TransitionSpiral3d): TransitionSpiralProps | undefined {
  // Leaves out whatever the reader fills in by itself: term counts that are 0 and an interval of
  // exactly 0 to 1. The start radius and bearing are written for integrated spirals only, even
  // when they are 0.
  const numbers = getSpiralNumbers(spiral);
  if (!numbers) return undefined;
  const { startRadius, endRadius, startRadians, length, numXTerms, numYTerms } = numbers;
  const { localToWorld, activeFractionInterval: interval, spiralType: type } = spiral;
  const { matrix } = localToWorld;
  return {
    type,
    origin: toArray(localToWorld.getOrigin()),
    xyVectors: [toArray(matrix.columnX()), toArray(matrix.columnY())],
    length,
    endRadius,
    ...(spiral instanceof IntegratedSpiral3d && {
      startRadius,
      startBearing: Angle.radiansToDegrees(startRadians),
    }),
    ...(numXTerms > 0 && { numXTerms, numYTerms }),
    ...(!interval.isExact01 && { activeFractionInterval: [interval.x0, interval.x1] }),
  };
}

export function parseSpiral(json: unknown): TransitionSpiral3d | undefined {
  if (!isJsonObject(json) || typeof json.type !== "string") return undefined;
  const length = parseNumberProperty(json, "length");
  const endRadius = parseNumberProperty(json, "endRadius");
  const origin = parsePoint3dProperty(json, "origin");
  const axes = parseOrientation(json, true);
  // These four are required. Everything read after this point has a default.
  if (length === undefined || endRadius === undefined || !origin || !axes) return undefined;
  // A missing optional number counts as 0, which matches the values that `getSpiralNumbers` uses
  // for spirals without it.
  const number = (name: string) => parseNumberProperty(json, name) ?? 0;
  const interval = json.activeFractionInterval;
  // An interval that is no array, or holds anything but finite numbers, is replaced by the whole
  // spiral instead of failing. A single number such as [0.25] is taken as the start, and the end
  // becomes 1. Fractions beyond 100 either way, such as [0, 101], still make `createSpiral` refuse
  // the spiral.
  const [start, end] = Array.isArray(interval) && interval.every(Number.isFinite) ? interval : [0, 1];
  return createSpiral(
    json.type,
    {
      startRadius: number("startRadius"),
      endRadius,
      startRadians: Angle.degreesToRadians(number("startBearing")),
      length,
      numXTerms: number("numXTerms"),
      numYTerms: number("numYTerms"),
    },
    Segment1d.create(start, end ?? 1),
    Transform.createRefs(origin, axes),
  );
}

/** Type and numbers as they are stored in bytes. */
export function packSpiral(spiral: TransitionSpiral3d): number[] | undefined {
  const numbers = getSpiralNumbers(spiral);
  if (!numbers) return undefined;
  const { localToWorld, activeFractionInterval: interval } = spiral;
  const { matrix } = localToWorld;
  // Nine numbers: the origin, then the x and y columns. The z column is not stored, as the reader
  // derives it from the other two.
  const frame = [localToWorld.getOrigin(), matrix.columnX(), matrix.columnY()].flatMap(({ x, y, z }) => [x, y, z]);
  const { startRadius, endRadius, startRadians, length, numXTerms, numYTerms } = numbers;
  // The order must match the destructuring in `unpackSpiral`: 9 for the frame, 2 for the interval
  // and 6 for the spiral, 17 in all. The type is not among them and has to be kept beside the
  // numbers.
  return [...frame, interval.x0, interval.x1, startRadius, endRadius, startRadians, length, numXTerms, numYTerms];
}

export function unpackSpiral(type: string, numbers: ArrayLike<number>): TransitionSpiral3d | undefined {
  // Exactly the count that `packSpiral` writes; shorter and longer lists are both refused.
  if (numbers.length !== 17) return undefined;
  const values = Array.from(numbers);
  // Stops NaN and infinity here, since the limit in `createSpiral` is a plain comparison that NaN
  // would pass.
  if (!values.every(Number.isFinite)) return undefined;
  const [x, y, z, ux, uy, uz, vx, vy, vz, from, to, startRadius, endRadius, startRadians, length, xTerms, yTerms] =
    values;
  // Gives no axes when the two columns are parallel, and then there is no frame to place the
  // spiral in.
  const axes = Matrix3d.createRigidFromColumns({ x: ux, y: uy, z: uz }, { x: vx, y: vy, z: vz }, AxisOrder.XYZ);
  if (!axes) return undefined;
  return createSpiral(
    type,
    { startRadius, endRadius, startRadians, length, numXTerms: xTerms, numYTerms: yTerms },
    Segment1d.create(from, to),
    Transform.createRefs(Point3d.create(x, y, z), axes),
  );
}
