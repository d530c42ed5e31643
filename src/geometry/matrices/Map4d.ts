import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix4d } from "./Matrix4d.ts";
import { Transform } from "./Transform.ts";

/** A map of homogeneous points with its inverse: between the world and a view, or from box to box. */
export class Map4d {
  /** The way there. */
  readonly transform0: Matrix4d;
  /** The way back. */
  readonly transform1: Matrix4d;

  /** Keeps both matrices. The caller sees to it that they are inverse to each other. */
  constructor(transform0: Matrix4d, transform1: Matrix4d) {
    this.transform0 = transform0;
    this.transform1 = transform1;
  }

  /**
   * @param transform1 the inverse, when the caller has it
   * @returns nothing when there is no inverse, or the given one is not it
   */
  static createTransform(transform0: Transform, transform1?: Transform): Map4d | undefined {
    const inverse = transform1 ?? transform0.inverse();
    if (!inverse || (transform1 && !transform0.multiplyTransformTransform(transform1).isIdentity)) return undefined;
    return new Map4d(Matrix4d.createTransform(transform0), Matrix4d.createTransform(inverse));
  }

  /** Scales and moves box A onto box B. Nothing, with the result as it was, when either box is flat. */
  static createBoxMap(lowA: XYAndZ, highA: XYAndZ, lowB: XYAndZ, highB: XYAndZ, result?: Map4d): Map4d | undefined {
    // First aside: the result must not change before both are known to exist.
    const forward = Matrix4d.createBoxToBox(lowA, highA, lowB, highB, scratchMatrix);
    const reverse = forward && Matrix4d.createBoxToBox(lowB, highB, lowA, highA, result?.transform1);
    if (!forward || !reverse) return undefined;
    const transform0 = forward.clone(result?.transform0);
    return result ?? new Map4d(transform0, reverse);
  }

  /**
   * Takes the world to the unit cube of a frustum: its rear face to z = 0, its front face to z = 1.
   * @param origin the lower left corner of the rear face; the vectors go from there to the lower right, the upper left
   * and the lower left front corner
   * @param fraction the size of the front face in sizes of the rear face: 1 for a box, less for the view of a camera
   * @returns nothing for a frustum without volume
   */
  static createVectorFrustum(
    origin: XYAndZ,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    vectorZ: XYAndZ,
    fraction: number,
  ): Map4d | undefined {
    const frame = Transform.createOriginAndMatrixColumns(origin, vectorX, vectorY, vectorZ);
    const worldToFrame = frame.inverse();
    const reciprocal = Geometry.conditionalDivideFraction(1, fraction);
    if (!worldToFrame || !reciprocal) return undefined;
    // In the frame the edges meet at depth 1 / (1 - fraction). The weight falls to 0 there, and is 1 at the rear face.
    const frameToCube = Matrix4d.createRowValues(
      ...[1, 0, 0, 0],
      ...[0, 1, 0, 0],
      ...[0, 0, fraction, 0],
      ...[0, 0, fraction - 1, 1],
    );
    const cubeToFrame = Matrix4d.createRowValues(
      ...[1, 0, 0, 0],
      ...[0, 1, 0, 0],
      ...[0, 0, reciprocal, 0],
      ...[0, 0, reciprocal - 1, 1],
    );
    return new Map4d(
      frameToCube.multiplyMatrixMatrix(Matrix4d.createTransform(worldToFrame)),
      Matrix4d.createTransform(frame).multiplyMatrixMatrix(cubeToFrame),
    );
  }
}

/** Scratch space: each call overwrites it. */
const scratchMatrix = new Matrix4d();
