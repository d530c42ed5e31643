import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { Matrix3dBase } from "./Matrix3dBase.ts";

/*
 * Rotations as quaternions and as a turn about an axis. Stored quaternions stand for the transpose of the matrix that
 * the same quaternion turns column vectors by; both directions here keep to that.
 */

export interface AxisAndAngle {
  readonly axis: Vector3d;
  readonly angle: Angle;
  /** False when the matrix is not a rotation; then the angle is 0. */
  readonly ok: boolean;
}

/** Sets the matrix of a quaternion of any length; the identity for a zero one. */
export function setMatrixFromQuaternion(matrix: Matrix3dBase, quaternion: Point4d): void {
  const { x, y, z, w } = quaternion;
  const lengthSquared = x * x + y * y + z * z + w * w;
  if (lengthSquared === 0) {
    matrix.setIdentity();
    return;
  }
  const a = 1 / lengthSquared;
  const b = 2 * a;
  matrix.setRowValues(
    a * (w * w + x * x - y * y - z * z),
    b * (w * z + x * y),
    b * (x * z - w * y),
    b * (x * y - w * z),
    a * (w * w - x * x + y * y - z * z),
    b * (w * x + y * z),
    b * (x * z + w * y),
    b * (y * z - w * x),
    a * (w * w - x * x - y * y + z * z),
  );
}

/**
 * One component of the quaternion of a matrix: from its own square (`diagSum`, four times it) when that is large
 * enough for an exact root, else from its product with the largest component.
 */
export function computeQuatTerm(numerator: number, denomCoff: number, reciprocal: number, diagSum: number): number {
  if (diagSum > 0.5) {
    const size = 0.5 * Math.sqrt(diagSum);
    return denomCoff * numerator < 0 ? -size : size;
  }
  return numerator * reciprocal;
}

/** The unit quaternion of a rotation matrix, with its largest component positive. */
export function quaternionFromMatrix(matrix: Matrix3dBase, result?: Point4d): Point4d {
  const [xx, xy, xz, yx, yy, yz, zx, zy, zz] = matrix.coffs;
  // Four times the square of each component.
  const sumX = 1 + xx - yy - zz;
  const sumY = 1 - xx + yy - zz;
  const sumZ = 1 - xx - yy + zz;
  const sumW = 1 + xx + yy + zz;
  const largest = Math.max(sumX, sumY, sumZ, sumW);
  const size = 0.5 * Math.sqrt(largest);
  const reciprocal = 0.25 / size;
  // Four times the products of the largest component with the others.
  if (largest === sumW) {
    return Point4d.create(
      computeQuatTerm(yz - zy, size, reciprocal, sumX),
      computeQuatTerm(zx - xz, size, reciprocal, sumY),
      computeQuatTerm(xy - yx, size, reciprocal, sumZ),
      size,
      result,
    );
  }
  if (largest === sumX) {
    return Point4d.create(
      size,
      computeQuatTerm(xy + yx, size, reciprocal, sumY),
      computeQuatTerm(xz + zx, size, reciprocal, sumZ),
      computeQuatTerm(yz - zy, size, reciprocal, sumW),
      result,
    );
  }
  if (largest === sumY) {
    return Point4d.create(
      computeQuatTerm(xy + yx, size, reciprocal, sumX),
      size,
      computeQuatTerm(yz + zy, size, reciprocal, sumZ),
      computeQuatTerm(zx - xz, size, reciprocal, sumW),
      result,
    );
  }
  return Point4d.create(
    computeQuatTerm(xz + zx, size, reciprocal, sumX),
    computeQuatTerm(yz + zy, size, reciprocal, sumY),
    size,
    computeQuatTerm(xy - yx, size, reciprocal, sumW),
    result,
  );
}

/** The axis of a rotation matrix and its right-handed angle about it, from 0 to 180 degrees. */
export function axisAndAngleOfRotation(matrix: Matrix3dBase, isRotation: boolean): AxisAndAngle {
  if (!isRotation) return { axis: Vector3d.unitZ(), angle: Angle.createRadians(0), ok: false };
  const { x, y, z, w } = quaternionFromMatrix(matrix);
  // The quaternion is that of the transpose, which turns the other way.
  const sign = w > 0 ? -1 : 1;
  const axis = Vector3d.create(sign * x, sign * y, sign * z);
  const sine = axis.magnitude();
  if (sine === 0) return { axis: Vector3d.unitZ(), angle: Angle.createRadians(0), ok: true };
  axis.scaleInPlace(1 / sine);
  return { axis, angle: Angle.createRadians(2 * Math.atan2(sine, Math.abs(w))), ok: true };
}
