import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { WritableXYAndZ, XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3dBase } from "./Matrix3dBase.ts";

/* Products of a matrix with an origin beside it: a transform that needs no object of its own. */

/** origin + M xyz */
export function xyzPlusMatrixTimesXYZ(origin: XYAndZ, matrix: Matrix3dBase, xyz: XYAndZ, result?: Point3d): Point3d {
  return xyzPlusMatrixTimesCoordinates(origin, matrix, xyz.x, xyz.y, xyz.z, result);
}

/** origin + M xyz, in place of xyz */
export function xyzPlusMatrixTimesXYZInPlace(origin: XYAndZ, matrix: Matrix3dBase, xyz: WritableXYAndZ): void {
  const { x, y, z } = xyz;
  const coffs = matrix.coffs;
  xyz.x = coffs[0] * x + coffs[1] * y + coffs[2] * z + origin.x;
  xyz.y = coffs[3] * x + coffs[4] * y + coffs[5] * z + origin.y;
  xyz.z = coffs[6] * x + coffs[7] * y + coffs[8] * z + origin.z;
}

/** origin + M (x, y, z) */
export function xyzPlusMatrixTimesCoordinates(
  origin: XYAndZ,
  matrix: Matrix3dBase,
  x: number,
  y: number,
  z: number,
  result?: Point3d,
): Point3d {
  const coffs = matrix.coffs;
  return Point3d.create(
    coffs[0] * x + coffs[1] * y + coffs[2] * z + origin.x,
    coffs[3] * x + coffs[4] * y + coffs[5] * z + origin.y,
    coffs[6] * x + coffs[7] * y + coffs[8] * z + origin.z,
    result,
  );
}

/** origin - M xyz */
export function xyzMinusMatrixTimesXYZ(origin: XYAndZ, matrix: Matrix3dBase, xyz: XYAndZ, result?: Point3d): Point3d {
  const { x, y, z } = xyz;
  const coffs = matrix.coffs;
  return Point3d.create(
    origin.x - (coffs[0] * x + coffs[1] * y + coffs[2] * z),
    origin.y - (coffs[3] * x + coffs[4] * y + coffs[5] * z),
    origin.z - (coffs[6] * x + coffs[7] * y + coffs[8] * z),
    result,
  );
}

/** (M (x, y, z) + w origin, w) */
export function xyzPlusMatrixTimesWeightedCoordinates(
  origin: XYAndZ,
  matrix: Matrix3dBase,
  x: number,
  y: number,
  z: number,
  w: number,
  result?: Point4d,
): Point4d {
  const coffs = matrix.coffs;
  return Point4d.create(
    coffs[0] * x + coffs[1] * y + coffs[2] * z + origin.x * w,
    coffs[3] * x + coffs[4] * y + coffs[5] * z + origin.y * w,
    coffs[6] * x + coffs[7] * y + coffs[8] * z + origin.z * w,
    w,
    result,
  );
}

/** (M (x, y, z) + w origin, w) in the array, or in a new one when it is shorter than four. */
export function xyzPlusMatrixTimesWeightedCoordinatesToFloat64Array(
  origin: XYAndZ,
  matrix: Matrix3dBase,
  x: number,
  y: number,
  z: number,
  w: number,
  result?: Float64Array,
): Float64Array {
  const out = result && result.length >= 4 ? result : new Float64Array(4);
  const coffs = matrix.coffs;
  out[0] = coffs[0] * x + coffs[1] * y + coffs[2] * z + origin.x * w;
  out[1] = coffs[3] * x + coffs[4] * y + coffs[5] * z + origin.y * w;
  out[2] = coffs[6] * x + coffs[7] * y + coffs[8] * z + origin.z * w;
  out[3] = w;
  return out;
}

/** origin + M (x, y, z) in the array, or in a new one when it is shorter than three. */
export function xyzPlusMatrixTimesCoordinatesToFloat64Array(
  origin: XYAndZ,
  matrix: Matrix3dBase,
  x: number,
  y: number,
  z: number,
  result?: Float64Array,
): Float64Array {
  const out = result && result.length >= 3 ? result : new Float64Array(3);
  const coffs = matrix.coffs;
  out[0] = coffs[0] * x + coffs[1] * y + coffs[2] * z + origin.x;
  out[1] = coffs[3] * x + coffs[4] * y + coffs[5] * z + origin.y;
  out[2] = coffs[6] * x + coffs[7] * y + coffs[8] * z + origin.z;
  return out;
}

/** origin + M xy, in the xy plane alone. */
export function xyPlusMatrixTimesXY(origin: XAndY, matrix: Matrix3dBase, xy: XAndY, result?: Point2d): Point2d {
  const { x, y } = xy;
  const coffs = matrix.coffs;
  return Point2d.create(coffs[0] * x + coffs[1] * y + origin.x, coffs[3] * x + coffs[4] * y + origin.y, result);
}
