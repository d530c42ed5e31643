import { getFocusPlaneNpc } from "#frontend/tools/input/targetPoints.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** How far a view may look up and down, in degrees: beyond that, left and right would change places. */
const pitchLimit = 85;
const pitchTolerance = 0.01;
/** How much of a movement of the mouse a second would take in: the view follows softly, within a few frames. */
const mouseLookRate = 30;
const mouseRadiansPerPixel = Angle.degreesToRadians(0.15);

interface WritableXAndY {
  x: number;
  y: number;
}

/** Where a view goes in one frame, from its velocities. Rates are in metres and radians a second. */
export class NavigateMotion {
  readonly viewport: ScreenViewport;
  /** From where the view is to where it goes. */
  readonly transform = Transform.createIdentity();
  private seconds = 0;

  constructor(viewport: ScreenViewport) {
    this.viewport = viewport;
  }

  /** Begins a frame, so many seconds after the last one. */
  init(elapsedTime: number): void {
    this.seconds = elapsedTime;
    this.transform.setIdentity();
  }

  getViewUp(): Vector3d {
    return this.viewport.rotation.rowY();
  }

  /** Away from the eye. */
  getViewDirection(): Vector3d {
    return this.viewport.rotation.rowZ().negate();
  }

  /** Moves right and up in the plane of the view. */
  pan(x: number, y: number): void {
    this.moveAndLook(Vector3d.create(x, y, 0), 0, 0, false);
  }

  /** Turns left and up. */
  look(x: number, y: number): void {
    this.generateRotationTransform(x, y, this.transform);
  }

  /** Moves on in the direction of view, or in its horizontal part. */
  travel(yawRate: number, pitchRate: number, forwardRate: number, isConstrainedToXY: boolean): void {
    this.moveAndLook(Vector3d.create(0, 0, forwardRate), yawRate, pitchRate, isConstrainedToXY);
  }

  moveAndLook(
    linearVelocity: Vector3d,
    angularVelocityX: number,
    angularVelocityY: number,
    isConstrainedToXY: boolean,
  ): void {
    const rotation = this.generateRotationTransform(angularVelocityX, angularVelocityY);
    const translation = this.generateTranslationTransform(linearVelocity, isConstrainedToXY);
    rotation.multiplyTransformTransform(translation, this.transform);
  }

  /** Returns whether all of the mouse's movement is taken in. `accumulator` is what was before, and grows. */
  moveAndMouseLook(
    accumulator: WritableXAndY,
    linearVelocity: Vector3d,
    movement: XAndY,
    isConstrainedToXY: boolean,
  ): boolean {
    const rotation = this.generateMouseLookTransform(accumulator, movement);
    const translation = this.generateTranslationTransform(linearVelocity, isConstrainedToXY);
    rotation.multiplyTransformTransform(translation, this.transform);
    return accumulator.x === movement.x && accumulator.y === movement.y;
  }

  generateMouseLookTransform(accumulator: WritableXAndY, movement: XAndY): Transform {
    const take = (done: number, wanted: number) => {
      const rest = wanted - done;
      // The last pixel at once: the view comes to rest.
      return Math.abs(rest) <= 1 ? rest : rest * Math.min(1, mouseLookRate * this.seconds);
    };
    const [x, y] = [take(accumulator.x, movement.x), take(accumulator.y, movement.y)];
    accumulator.x = Math.abs(movement.x - accumulator.x - x) < 1e-9 ? movement.x : accumulator.x + x;
    accumulator.y = Math.abs(movement.y - accumulator.y - y) < 1e-9 ? movement.y : accumulator.y + y;
    return this.rotate(-x * mouseRadiansPerPixel, -y * mouseRadiansPerPixel);
  }

  generateRotationTransform(yawRate: number, pitchRate: number, result?: Transform): Transform {
    return this.rotate(yawRate * this.seconds, pitchRate * this.seconds, result);
  }

  private rotate(yaw: number, pitch: number, result?: Transform): Transform {
    const { viewport } = this;
    const { view, rotation } = viewport;
    const inverse = view.is3d() && view.isCameraOn ? rotation.inverse() : undefined;
    if (!inverse) return Transform.createIdentity(result);
    const limited = this.modifyPitchAngleToPreventInversion(pitch);
    const pitched = inverse
      .multiplyMatrixMatrix(Matrix3d.createRotationAroundAxisIndex(0, Angle.createRadians(limited)))
      .multiplyMatrixMatrix(rotation);
    const yawed = Matrix3d.createRotationAroundAxisIndex(2, Angle.createRadians(yaw));
    const eye = (view as CameraViewState).getEyePoint();
    return Transform.createFixedPointAndMatrix(eye, yawed.multiplyMatrixMatrix(pitched), result);
  }

  generateTranslationTransform(velocity: XYAndZ, isConstrainedToXY: boolean, result?: Transform): Transform {
    const { viewport } = this;
    const points = [Point3d.create(0, 0, 0), Point3d.create(1, 0, 0), Point3d.create(0, 1, 0)];
    const z = viewport.isCameraOn ? getFocusPlaneNpc(viewport) : 0;
    const [origin, right, up] = points.map(({ x, y }) => viewport.npcToWorld({ x, y, z }));
    const xDirection = origin.unitVectorTo(right) ?? Vector3d.createZero();
    const yDirection = origin.unitVectorTo(up) ?? Vector3d.createZero();
    const zDirection = this.getViewDirection();
    if (isConstrainedToXY) {
      zDirection.z = 0;
      if (!zDirection.normalizeInPlace()) zDirection.setZero();
    }
    const translation = Vector3d.createZero();
    translation.addScaledInPlace(xDirection, velocity.x * this.seconds);
    translation.addScaledInPlace(yDirection, velocity.y * this.seconds);
    translation.addScaledInPlace(zDirection, velocity.z * this.seconds);
    return Transform.createTranslation(translation, result);
  }

  /** Shortens a pitch, in radians, so that the view never turns over. It can always go back towards level. */
  modifyPitchAngleToPreventInversion(pitch: number): number {
    if (pitch === 0) return 0;
    const wanted = Angle.radiansToDegrees(pitch);
    const size = Vector3d.unitZ().angleTo(this.getViewUp()).degrees;
    const tilt = this.getViewDirection().z < 0 ? -size : size;
    const total = tilt + wanted;
    if (Math.abs(total) < pitchLimit) return pitch;
    if (Math.sign(wanted) !== Math.sign(tilt) && Math.abs(wanted) < 90) return pitch;
    if (Math.abs(Math.abs(tilt) - pitchLimit) < pitchTolerance) return 0;
    const excess = Math.sign(total) * (Math.abs(total) - pitchLimit);
    return Angle.degreesToRadians(wanted - excess);
  }

  /** Looks straight ahead again. */
  resetToLevel(): void {
    const { view, rotation } = this.viewport;
    if (!view.is3d() || !view.isCameraOn) return;
    const level = levelRotation(rotation).multiplyMatrixTransposeMatrix(rotation);
    Transform.createFixedPointAndMatrix((view as CameraViewState).getEyePoint(), level, this.transform);
  }
}

/** Returns the rotation of a level view in the same direction. */
function levelRotation(rotation: Matrix3d): Matrix3d {
  const [up, toEye] = [Vector3d.unitZ(), rotation.rowZ()];
  toEye.z = 0;
  // One that looks straight down goes on to where its upper side is.
  if (!toEye.normalizeInPlace()) {
    rotation.rowY().scale(-Math.sign(rotation.rowZ().z), toEye);
  }
  return Matrix3d.createRows(up.crossProduct(toEye), up, toEye);
}
