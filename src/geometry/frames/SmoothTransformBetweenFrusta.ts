import type { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/**
 * The flight from one view to another. Each frustum is held in a frame at its middle; on the way the frame moves on a
 * straight line and turns steadily about one axis, while the frustum in it changes its shape.
 *
 * Corners come in the order of view frusta: x varies fastest, then y, and the rear face is first.
 */
export class SmoothTransformBetweenFrusta {
  private readonly localToWorldA: Transform;
  private readonly localCornerA: readonly Point3d[];
  private readonly localToWorldB: Transform;
  private readonly localCornerB: readonly Point3d[];
  private readonly rotationAxis: Vector3d;
  private readonly rotationAngle: Angle;

  /**
   * Keeps the objects without copying.
   * @param rotationAxis not zero
   * @param rotationAngle takes the axes of frame A to those of frame B
   */
  constructor(
    localToWorldA: Transform,
    localCornerA: readonly Point3d[],
    localToWorldB: Transform,
    localCornerB: readonly Point3d[],
    rotationAxis: Vector3d,
    rotationAngle: Angle,
  ) {
    this.localToWorldA = localToWorldA;
    this.localCornerA = localCornerA;
    this.localToWorldB = localToWorldB;
    this.localCornerB = localCornerB;
    this.rotationAxis = rotationAxis;
    this.rotationAngle = rotationAngle;
  }

  /**
   * Creates the transform from the eight corners of each frustum; `undefined` when one of them has no width or height.
   */
  static create(cornerA: readonly Point3d[], cornerB: readonly Point3d[]): SmoothTransformBetweenFrusta | undefined {
    const localToWorldA = frameOfFrustum(cornerA);
    const localToWorldB = frameOfFrustum(cornerB);
    const localCornerA = localToWorldA?.multiplyInversePoint3dArray(cornerA);
    const localCornerB = localToWorldB?.multiplyInversePoint3dArray(cornerB);
    if (!localToWorldA || !localToWorldB || !localCornerA || !localCornerB) return undefined;
    const turn = localToWorldB.matrix.multiplyMatrixMatrixTranspose(localToWorldA.matrix);
    const { axis, angle } = turn.getAxisAndAngleOfRotation();
    return new SmoothTransformBetweenFrusta(localToWorldA, localCornerA, localToWorldB, localCornerB, axis, angle);
  }

  /** The shape on the way, in the frame on the way. */
  interpolateLocalCorners(fraction: number, result: Point3d[] = []): Point3d[] {
    Transform.matchArrayLengths(this.localCornerA, result, () => Point3d.createZero());
    for (let i = 0; i < result.length; i++) {
      this.localCornerA[i].interpolate(fraction, this.localCornerB[i], result[i]);
    }
    return result;
  }

  /** The frustum on the way: view A at fraction 0, view B at 1. */
  fractionToWorldCorners(fraction: number, result?: Point3d[]): Point3d[] {
    const corners = this.interpolateLocalCorners(fraction, result);
    const angle = this.rotationAngle.cloneScaled(fraction);
    const turn = Matrix3d.createRotationAroundVector(this.rotationAxis, angle) ?? Matrix3d.createIdentity();
    const frame = Transform.createOriginAndMatrix(
      this.localToWorldA.origin.interpolate(fraction, this.localToWorldB.origin),
      turn.multiplyMatrixMatrix(this.localToWorldA.matrix),
    );
    frame.multiplyPoint3dArrayInPlace(corners);
    return corners;
  }
}

/** Returns a frame at the middle of the corners, with the axes of the rear face. */
function frameOfFrustum(corners: readonly Point3d[]): Transform | undefined {
  if (corners.length !== 8) return undefined;
  const middle = Point3d.createZero();
  for (const corner of corners) middle.addScaledInPlace(corner, 1 / 8);
  const right = Vector3d.createStartEnd(corners[0], corners[1]);
  const up = Vector3d.createStartEnd(corners[0], corners[2]);
  return Transform.createRigidFromOriginAndColumns(middle, right, up, AxisOrder.XYZ);
}
