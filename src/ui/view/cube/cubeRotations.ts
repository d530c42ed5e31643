import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Face } from "./Face.ts";
import { Pointer } from "./Pointer.ts";

/** How each side is looked at: rotations from the world to the view. */
export const faceRotations: ReadonlyMap<Face, Matrix3d> = new Map(
  (["Front", "Back", "Right", "Left", "Top", "Bottom"] as const).map((name) => [
    Face[name],
    StandardView.getStandardRotation(StandardViewId[name]),
  ]),
);

/** Returns the side that a rotation looks straight at. */
export function getFace(rotation: Matrix3d): Face {
  const towardsEye = rotation.rowZ();
  for (const [face, { coffs }] of faceRotations)
    if (towardsEye.isAlmostEqualXYZ(coffs[6], coffs[7], coffs[8], 1e-6)) return face;
  return Face.None;
}

/** Moves a direction that points almost at the middle of a side, an edge or a corner of the cube exactly there. */
export function snapVectorToCubeFeatures(zVector: XYAndZ, tolerance: number): Vector3d {
  const [x, y, z] = [zVector.x, zVector.y, zVector.z].map((value) => (Math.abs(value) <= tolerance ? 0 : value));
  const [absX, absY, absZ] = [Math.abs(x), Math.abs(y), Math.abs(z)];
  const snapped = Vector3d.create(x, y, z);
  const withSign = (size: number, sign: number) => (sign < 0 ? -size : size);
  if (Math.abs(absX - absY) < tolerance) snapped.y = withSign(absX, y);
  if (Math.abs(absY - absZ) < tolerance) snapped.z = withSign(absY, z);
  if (Math.abs(absX - absZ) < tolerance) snapped.z = withSign(absX, z);
  return snapped;
}

/**
 * Turns a rotation from the world to the view exactly to a side, an edge or a corner of the cube if it is almost there.
 * `favorHeadsUpRotation` also makes the horizon level.
 */
export function snapWorldToViewMatrixToCubeFeatures(
  worldToView: Matrix3d,
  tolerance: number,
  result?: Matrix3d,
  favorHeadsUpRotation = false,
): Matrix3d | undefined {
  const towardsEye = snapVectorToCubeFeatures(worldToView.rowZ(), tolerance);
  const isVertical = towardsEye.x === 0 && towardsEye.y === 0;
  const axes =
    favorHeadsUpRotation && !isVertical
      ? Matrix3d.createRigidViewAxesZTowardsEye(towardsEye.x, towardsEye.y, towardsEye.z, result)
      : Matrix3d.createRigidFromColumns(towardsEye, worldToView.rowX(), AxisOrder.ZXY, result);
  axes?.transposeInPlace();
  return axes;
}

/** Returns the rotation that looks at the cube from a direction, with a level horizon. */
export function lookFrom({ x, y, z }: XYAndZ): Matrix3d {
  return Matrix3d.createRigidViewAxesZTowardsEye(x, y, z).transpose();
}

/** The axes that the arrows turn the cube about, by -90 degrees. */
const arrowAxes: Readonly<Record<Pointer, Vector3d>> = {
  [Pointer.Up]: Vector3d.create(-1, 0, 0),
  [Pointer.Down]: Vector3d.create(1, 0, 0),
  [Pointer.Left]: Vector3d.create(0, -1, 0),
  [Pointer.Right]: Vector3d.create(0, 1, 0),
};

/** Returns where an arrow leads to. `undefined` if that is nowhere. */
export function getArrowRotationAndFace(arrow: Pointer, current: Matrix3d, favorHeadsUpRotation = false) {
  const turn = Matrix3d.createRotationAroundVector(arrowAxes[arrow], Angle.createDegrees(-90));
  const turned = turn?.multiplyMatrixMatrix(current);
  const newRotation = turned && snapWorldToViewMatrixToCubeFeatures(turned, 1e-6, turned, favorHeadsUpRotation);
  return newRotation && { newRotation, face: getFace(newRotation) };
}

/**
 * Returns the rotation for a click on a cell of the cube, by the direction that the cell shows. On the way from a corner or
 * an edge to straight above or below, the world's x axis keeps its direction on the screen as nearly as the sides of the
 * cube allow.
 */
export function getCellRotation(direction: XYAndZ, current: Matrix3d): Matrix3d {
  const target = lookFrom(direction);
  const isVertical = direction.x === 0 && direction.y === 0;
  if (!isVertical || getFace(current) !== Face.None || !current.getAxisAndAngleOfRotation().ok) return target;
  const xVector = current.columnX();
  const quarterTurns = Math.round(Math.atan2(xVector.y, xVector.x) / (Math.PI / 2));
  const turn = Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createDegrees(90 * quarterTurns));
  return turn?.multiplyMatrixMatrix(target) ?? target;
}

/** Returns the turn about the world's z axis that a rotation does, for views that only look from above. */
export function toPlanRotation(rotation: Matrix3d): Matrix3d {
  // The screen's right, seen from above; its up where that vanishes.
  const [right, up] = [rotation.rowX(), rotation.rowY()];
  const hasRight = Math.hypot(right.x, right.y) > 1e-6;
  const angle = hasRight ? Math.atan2(right.y, right.x) : Math.atan2(-up.x, up.y);
  return (
    Matrix3d.createRotationAroundVector(Vector3d.unitZ(), Angle.createRadians(-angle)) ?? Matrix3d.createIdentity()
  );
}

/** Returns a rotation on the shortest way from one to another. */
export function interpolateRotations(start: Matrix3d, end: Matrix3d, fraction: number): Matrix3d {
  if (fraction <= 0) return start;
  if (fraction >= 1 || start.isAlmostEqual(end)) return end;
  const { axis, angle, ok } = end.multiplyMatrixMatrixTranspose(start).getAxisAndAngleOfRotation();
  const turn = ok
    ? Matrix3d.createRotationAroundVector(axis, Angle.createRadians(angle.radians * fraction))
    : undefined;
  return turn?.multiplyMatrixMatrix(start) ?? end;
}
