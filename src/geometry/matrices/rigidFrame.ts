import { type AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { MatrixEntries } from "./MatrixEntries.ts";

/*
 * What matrices, transforms and planes need to build frames from one or two vectors. Apart from `Matrix3d`, because
 * planes need it too, and matrices must not depend on planes nor planes on matrices.
 */

/** A perpendicular of the same size as the vector, in the xy plane unless the vector is close to the z axis. */
export function perpendicularFavorXYPlane(vector: XYAndZ, result?: Vector3d): Vector3d {
  const { x, y, z } = vector;
  const nearZ = Geometry.hypotenuseXYZ(x, y, z) / 64;
  return Math.abs(x) < nearZ && Math.abs(y) < nearZ
    ? Vector3d.create(z, 0, -x, result)
    : Vector3d.create(-y, x, 0, result);
}

/** A perpendicular in a vertical plane through the vector. */
export function perpendicularFavorPlaneContainingZ(vector: XYAndZ, result?: Vector3d): Vector3d {
  const { x, y, z } = vector;
  const level = perpendicularFavorXYPlane(vector, result);
  return Vector3d.createCrossProduct(x, y, z, level.x, level.y, level.z, level);
}

/**
 * Writes a rigid matrix of nine entries: its first-letter column points along A, its second-letter column is the part
 * of B across A, and its third-letter column is perpendicular to both, on the side of A x B. False, with nothing
 * written, when A is zero or B is parallel to it.
 */
export function writeRigidFrame(a: XYAndZ, b: XYAndZ, axisOrder: AxisOrder, entries: MatrixEntries): boolean {
  const lengthA = Geometry.correctSmallFraction(Geometry.hypotenuseXYZ(a.x, a.y, a.z));
  if (lengthA === 0) return false;
  const ax = a.x / lengthA;
  const ay = a.y / lengthA;
  const az = a.z / lengthA;
  let cx = ay * b.z - az * b.y;
  let cy = az * b.x - ax * b.z;
  let cz = ax * b.y - ay * b.x;
  const lengthC = Geometry.correctSmallFraction(Geometry.hypotenuseXYZ(cx, cy, cz));
  // The cross product of long parallel vectors is not zero but rounding noise.
  const noise = Geometry.smallFloatingPoint * Geometry.hypotenuseXYZ(b.x, b.y, b.z);
  if (!(lengthC > noise)) return false;
  let bx = (cy * az - cz * ay) / lengthC;
  let by = (cz * ax - cx * az) / lengthC;
  let bz = (cx * ay - cy * ax) / lengthC;
  const lengthB = Geometry.hypotenuseXYZ(bx, by, bz);
  bx /= lengthB;
  by /= lengthB;
  bz /= lengthB;
  // Once more from the two that are surely perpendicular: C was inexact if A and B were nearly parallel.
  cx = ay * bz - az * by;
  cy = az * bx - ax * bz;
  cz = ax * by - ay * bx;
  const columnA = Geometry.axisOrderToAxis(axisOrder, 0);
  const columnB = Geometry.axisOrderToAxis(axisOrder, 1);
  const columnC = Geometry.axisOrderToAxis(axisOrder, 2);
  entries[columnA] = ax;
  entries[columnA + 3] = ay;
  entries[columnA + 6] = az;
  entries[columnB] = bx;
  entries[columnB + 3] = by;
  entries[columnB + 6] = bz;
  entries[columnC] = cx;
  entries[columnC + 3] = cy;
  entries[columnC + 6] = cz;
  return true;
}
