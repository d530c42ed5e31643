import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { Point3d } from "./Point3d.ts";

/** A sphere around something, for a quick look at whether it is in the way or in sight. */
export class BoundingSphere {
  center: Point3d;
  radius = 0;

  /** Keeps the point itself, not a copy. */
  constructor(center: Point3d = Point3d.createZero(), radius: number = 0) {
    this.center = center;
    this.radius = radius;
  }

  /** A sphere around the image of this one, which scales and skews make an ellipsoid. */
  transformBy(transform: Transform, result: BoundingSphere = new BoundingSphere()): BoundingSphere {
    transform.multiplyPoint3d(this.center, result.center);
    result.radius = this.radius * largestStretch(transform.matrix);
    return result;
  }
}

/** How many times longer the matrix makes a vector at most: exact for perpendicular columns, else an upper bound. */
function largestStretch(matrix: Matrix3d): number {
  // Gershgorin's bound for the eigenvalues of MᵀM
  const products = matrix.multiplyMatrixTransposeMatrix(matrix, scratchMatrix).coffs;
  let largest = 0;
  for (let row = 0; row < 9; row += 3) {
    largest = Math.max(largest, Math.abs(products[row]) + Math.abs(products[row + 1]) + Math.abs(products[row + 2]));
  }
  return Math.sqrt(largest);
}

/** Scratch space: each call overwrites it. */
const scratchMatrix = new Matrix3d();
