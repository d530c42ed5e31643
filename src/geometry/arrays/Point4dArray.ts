import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { NumberArray } from "./NumberArray.ts";

/** Reused by every transformation: nothing is kept here between calls. */
const workPoint = new Point4d();

/**
 * Operations on plain arrays of weighted points and on packed runs of x, y, z, w. Numbers that don't make up a whole
 * point at the end of a packed run are ignored.
 */
export const Point4dArray = {
  /** x, y, z, w of all points, in `result` if it is long enough. */
  packToFloat64Array(data: readonly Point4d[], result?: Float64Array): Float64Array {
    const packed = result && result.length >= 4 * data.length ? result : new Float64Array(4 * data.length);
    for (let i = 0; i < data.length; i++) write(data[i], packed, 4 * i);
    return packed;
  },

  unpackToPoint4dArray(data: Float64Array): Point4d[] {
    const points: Point4d[] = [];
    for (let i = 0; i + 3 < data.length; i += 4) {
      points.push(Point4d.create(data[i], data[i + 1], data[i + 2], data[i + 3]));
    }
    return points;
  },

  unpackFloat64ArrayToPointsAndWeights,

  /** Transforms every packed point, weight and all. */
  multiplyInPlace(transform: Transform, xyzw: Float64Array): void {
    for (let i = 0; i + 3 < xyzw.length; i += 4) {
      write(transform.multiplyXYZW(xyzw[i], xyzw[i + 1], xyzw[i + 2], xyzw[i + 3], workPoint), xyzw, i);
    }
  },

  /** Compares altitudes times weight. */
  isCloseToPlane(
    data: readonly Point4d[] | Float64Array,
    plane: Plane3d,
    tolerance: number = Geometry.smallMetricDistance,
  ): boolean {
    const xyzw = data instanceof Float64Array ? data : Point4dArray.packToFloat64Array(data);
    for (let i = 0; i + 3 < xyzw.length; i += 4) {
      const altitude = plane.altitudeXYZW(xyzw[i], xyzw[i + 1], xyzw[i + 2], xyzw[i + 3]);
      if (!(Math.abs(altitude) <= tolerance)) return false;
    }
    return true;
  },

  /** Whether two packed runs hold the same weighted points within the usual tolerance. */
  isAlmostEqual(dataA?: Float64Array, dataB?: Float64Array): boolean {
    return NumberArray.isAlmostEqual(dataA, dataB);
  },
};

function write({ x, y, z, w }: Point4d, xyzw: Float64Array, start: number): void {
  xyzw[start] = x;
  xyzw[start + 1] = y;
  xyzw[start + 2] = z;
  xyzw[start + 3] = w;
}

/**
 * Splits x, y, z from the weights, without dividing by them. Replaces what the two arrays held.
 * @param pointFormatter makes something else than a `Point3d`
 */
function unpackFloat64ArrayToPointsAndWeights(data: Float64Array, points: Point3d[], weights: number[]): void;
function unpackFloat64ArrayToPointsAndWeights<T>(
  data: Float64Array,
  points: T[],
  weights: number[],
  pointFormatter: (x: number, y: number, z: number) => T,
): void;
function unpackFloat64ArrayToPointsAndWeights(
  data: Float64Array,
  points: unknown[],
  weights: number[],
  pointFormatter: (x: number, y: number, z: number) => unknown = (x, y, z) => new Point3d(x, y, z),
): void {
  points.length = 0;
  weights.length = 0;
  for (let i = 0; i + 3 < data.length; i += 4) {
    points.push(pointFormatter(data[i], data[i + 1], data[i + 2]));
    weights.push(data[i + 3]);
  }
}
