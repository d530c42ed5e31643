import { Angle } from "#geometry/foundation/Angle.ts";
import type { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/**
 * Returns the rotation that takes a view around something: about the upright axis by `yaw`, after it has gone up or down
 * by `pitch`, both in radians. A level view stays level, and stops when it looks straight down or up.
 */
export function createOrbit(viewRotation: Matrix3d, up: Vector3d, yaw: number, pitch: number): Matrix3d {
  const xVector = viewRotation.rowX();
  const tilt = up.angleTo(viewRotation.rowZ()).radians;
  const isLevel = Math.abs(xVector.dotProduct(up)) < 1e-3 && viewRotation.rowY().dotProduct(up) > -1e-3;
  const limited = isLevel ? Math.min(Math.PI - tilt, Math.max(-tilt, pitch)) : pitch;
  const pitched = Matrix3d.createRotationAroundVector(xVector, Angle.createRadians(limited));
  const yawed = Matrix3d.createRotationAroundVector(up, Angle.createRadians(yaw));
  return pitched && yawed ? yawed.multiplyMatrixMatrix(pitched) : Matrix3d.createIdentity();
}
