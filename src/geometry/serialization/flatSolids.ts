/*
 * Takes solids apart into a tag, a list of numbers, a capped flag and contours, and builds them
 * again from a table with the same fields. storeSolid is the writing half. readSolid is the
 * reading half: it makes the sweeps itself and passes the solids that stand in a frame on to
 * createFrameSolid. The two halves share nothing but the order and count of the numbers, so a
 * change on one side needs the same change on the other. Contours pass through as curve
 * collections, and the caller supplies the function that reads them.
 */
import type { AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Box } from "#geometry/solids/Box.ts";
import { Cone } from "#geometry/solids/Cone.ts";
import type { FrameSolid } from "#geometry/solids/FrameSolid.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import type { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { Sphere } from "#geometry/solids/Sphere.ts";
import { TorusPipe } from "#geometry/solids/TorusPipe.ts";
import { CGFBAccessors } from "./CGFBAccessors.ts";
import type { FlatTable } from "./FlatTable.ts";

const { VariantGeometryUnion: tags, VariantGeometry: variantFields } = CGFBAccessors;

/** What the bytes hold of a solid. */
export interface StoredSolid {
  readonly tag: number;
  readonly numbers: readonly number[];
  readonly capped: boolean;
  /** The contours of a sweep. */
  readonly contours?: readonly CurveCollection[];
}

/**
 * Gives the twelve numbers that open each solid with a frame: the origin, then the X, Y and Z
 * columns of the matrix. createFrameSolid unpacks them in this order.
 */
function listFrame(solid: FrameSolid): number[] {
  const { origin, matrix } = solid.cloneLocalToWorld();
  return [origin, matrix.columnX(), matrix.columnY(), matrix.columnZ()].flatMap((vector) => vector.toArray());
}

/**
 * Picks the layout by the class of the solid. A solid of a class not tested here gives
 * `undefined`.
 */
export function storeSolid(solid: SolidPrimitive): StoredSolid | undefined {
  const { capped } = solid;
  if (solid instanceof Box) {
    // With the frame this makes 12 + 4 = 16 numbers, the exact count that createFrameSolid asks of
    // a box.
    const sizes = [solid.getBaseX(), solid.getBaseY(), solid.getTopX(), solid.getTopY()];
    return { tag: tags.tagBox, numbers: [...listFrame(solid), ...sizes], capped };
  }
  if (solid instanceof Cone) {
    return { tag: tags.tagCone, numbers: [...listFrame(solid), solid.getRadiusA(), solid.getRadiusB()], capped };
  }
  if (solid instanceof Sphere) {
    const { startRadians, endRadians } = solid.cloneLatitudeSweep();
    return { tag: tags.tagSphere, numbers: [...listFrame(solid), startRadians, endRadians], capped };
  }
  if (solid instanceof TorusPipe) {
    // A clockwise sweep is written as it was given: from the same start, in the frame before it was turned over.
    const sign = solid.getIsReversed() ? -1 : 1;
    // Entries 0 to 5 are the origin and the X column, which stay. Entries 6 to 11 are the Y and Z
    // columns; turning both over is a half turn about X, so the frame keeps its handedness and the
    // sweep its start.
    const frame = listFrame(solid).map((value, i) => (i < 6 ? value : sign * value));
    // The angle takes the same sign as the two columns. A reversed pipe that reports a quarter
    // turn is stored as -π/2.
    const sweep = sign * solid.getSweepAngle().radians;
    const numbers = [...frame, solid.getMajorRadius(), solid.getMinorRadius(), sweep];
    return { tag: tags.tagTorusPipe, numbers, capped };
  }
  if (solid instanceof LinearSweep) {
    const numbers = solid.cloneSweepVector().toArray();
    return { tag: tags.tagLinearSweep, numbers, capped, contours: [solid.getCurvesRef()] };
  }
  if (solid instanceof RotationalSweep) {
    const { origin, direction } = solid.cloneAxisRay();
    // Three numbers for the origin, three for the direction and one for the angle make the 7 that
    // readSolid requires.
    const numbers = [...origin.toArray(), ...direction.toArray(), solid.getSweep().radians];
    return { tag: tags.tagRotationalSweep, numbers, capped, contours: [solid.getCurves()] };
  }
  if (solid instanceof RuledSweep) {
    // A ruled sweep is its contours alone, in their order, so its list of numbers stays empty.
    const contours = solid.getSweepContoursRef().map(({ curves }) => curves);
    return { tag: tags.tagRuledSweep, numbers: [], capped, contours };
  }
  return undefined;
}

/** Reads a solid; `undefined` for any other geometry, and for numbers that make no solid. */
export function readSolid(
  variant: FlatTable,
  readMember: (variant: FlatTable) => FlatTable,
  readCollection: (variant: FlatTable) => CurveCollection | undefined,
): SolidPrimitive | undefined {
  const tag = variant.getUint8(variantFields.geometryType);
  // The test by range needs the tags of the four solids with a frame to lie side by side, with no
  // other kind of geometry among them.
  if (tag >= tags.tagBox && tag <= tags.tagTorusPipe) {
    const fields = CGFBAccessors.FrameSolid;
    const table = readMember(variant);
    const numbers = table.getNumbers(fields.numbers);
    // 14 is the smallest count: 12 for the frame and 2 for a cone or a sphere. Boxes and pipes
    // have their exact count checked in createFrameSolid.
    const isGood = numbers && numbers.length >= 14 && numbers.every(Number.isFinite);
    return isGood ? createFrameSolid(tag, numbers, table.getBoolean(fields.capped)) : undefined;
  }
  if (tag < tags.tagLinearSweep || tag > tags.tagRuledSweep) return undefined;
  const fields = CGFBAccessors.Sweep;
  const table = readMember(variant);
  const contours: AnyCurve[] = [];
  for (const contour of table.getTables(fields.contours)) {
    const curves = readCollection(contour);
    if (curves) contours.push(curves as AnyCurve);
  }
  // A missing list counts as empty. That suits a ruled sweep, while the other two sweeps then fail
  // on their count.
  const numbers = table.getNumbers(fields.numbers) ?? [];
  const capped = table.getBoolean(fields.capped);
  // The other sweeps take contours[0] below, so at least one contour must be there.
  if (contours.length === 0 || !numbers.every(Number.isFinite)) return undefined;
  if (tag === tags.tagRuledSweep) return RuledSweep.create(contours, capped);
  if (tag === tags.tagLinearSweep) {
    return numbers.length === 3 ? LinearSweep.create(contours[0], Vector3d.createFrom(numbers), capped) : undefined;
  }
  if (numbers.length !== 7) return undefined;
  const axis = Ray3d.createXYZUVW(numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]);
  return RotationalSweep.create(contours[0], axis, Angle.createRadians(numbers[6]), capped);
}

/**
 * Expects finite numbers, at least 14 of them, as readSolid has checked. For a shorter list than
 * 16 the last names are `undefined`, so each case uses only the ones its count covers.
 */
function createFrameSolid(tag: number, numbers: readonly number[], capped: boolean): SolidPrimitive | undefined {
  const [x, y, z, ux, uy, uz, vx, vy, vz, wx, wy, wz, a, b, c, d] = numbers;
  // The numbers come column by column but the matrix is made row by row, so the first row collects
  // ux, vx and wx.
  const matrix = Matrix3d.createRowValues(ux, vx, wx, uy, vy, wy, uz, vz, wz);
  const frame = Transform.createRefs(Point3d.create(x, y, z), matrix);
  switch (tag) {
    case tags.tagBox:
      return numbers.length === 16 ? Box.createInFrame(frame, a, b, c, d, capped) : undefined;
    case tags.tagCone:
      return Cone.createInFrame(frame, a, b, capped);
    case tags.tagSphere:
      return Sphere.createInFrame(frame, AngleSweep.createStartEndRadians(a, b), capped);
    default:
      // Any tag that isn't one of the three above ends here; the range test in readSolid leaves
      // only the pipe. Its count is 12 + 3 = 15.
      return numbers.length === 15 ? TorusPipe.createInFrame(frame, a, b, Angle.createRadians(c), capped) : undefined;
  }
}
