import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/**
 * The unit vector u that the matrix M takes closest to a target q; one of them when there are more.
 *
 * There the way from M u to q is perpendicular to the surface: (MᵀM + t) u = Mᵀq for some number t. In the directions of
 * the eigenvectors of MᵀM, with eigenvalues λ and parts p of Mᵀq, this is u = p / (λ + t). The closest u is the one with
 * all λ + t positive, where only one t makes u as long as 1.
 * @returns nothing when the numbers are not finite
 */
export function nearestUnitVector(matrix: Matrix3d, target: XYAndZ, result?: Vector3d): Vector3d | undefined {
  matrix.multiplyMatrixTransposeMatrix(matrix, products);
  if (!products.symmetricEigenvectors(axes, lambda)) return undefined;
  axes.multiplyTransposeVector(matrix.multiplyTransposeVector(target, parts), parts);
  // λ + t in two terms, the first of them 0 for the smallest λ, so that nothing cancels near it.
  const smallest = Math.min(lambda.x, lambda.y, lambda.z);
  lambda.set(lambda.x - smallest, lambda.y - smallest, lambda.z - smallest);
  const shift = findShift();
  if (!Number.isFinite(shift)) return undefined;
  const local = setLocal(shift);
  const missing = 1 - local.magnitudeSquared();
  if (shift === 0 && missing > 0) {
    // Deep inside, the surface is equally close on both sides of the shortest axis: this is one of them.
    if (lambda.z === 0) local.z = Math.sqrt(missing);
    else if (lambda.y === 0) local.y = Math.sqrt(missing);
    else local.x = Math.sqrt(missing);
  }
  return axes.multiplyVector(local, result);
}

/** Finds t by steps that come from below and never pass it. */
function findShift(): number {
  const { abs } = Math;
  // No single part of u is longer than 1.
  let shift = Math.max(0, abs(parts.x) - lambda.x, abs(parts.y) - lambda.y, abs(parts.z) - lambda.z);
  for (let step = 0; step < 50; step++) {
    const { x, y, z } = setLocal(shift);
    const lengthSquared = x * x + y * y + z * z;
    if (!(lengthSquared > 1)) break;
    // Newton's method for 1 / |u| = 1, which is nearly linear in t.
    const slope = divide(x * x, lambda.x + shift) + divide(y * y, lambda.y + shift) + divide(z * z, lambda.z + shift);
    const next = shift + ((Math.sqrt(lengthSquared) - 1) * lengthSquared) / slope;
    if (!(next > shift)) break;
    shift = next;
  }
  return shift;
}

/** u in the directions of the eigenvectors. */
function setLocal(shift: number): Vector3d {
  return Vector3d.create(
    divide(parts.x, lambda.x + shift),
    divide(parts.y, lambda.y + shift),
    divide(parts.z, lambda.z + shift),
    unitVector,
  );
}

function divide(numerator: number, denominator: number): number {
  return numerator === 0 ? 0 : numerator / denominator;
}

// Scratch space: each call overwrites these.
const products = new Matrix3d();
const axes = new Matrix3d();
const lambda = Vector3d.createZero();
const parts = Vector3d.createZero();
const unitVector = Vector3d.createZero();
