import type { Camera } from "#common/frustum/Camera.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import type { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** Where a view looked from. It shares nothing with the view, which may change meanwhile. */
export abstract class ViewPose {
  /** When a viewport pushed it on its list of steps to undo. */
  undoTime?: QoTimePoint;
  readonly cameraOn: boolean;

  protected constructor(cameraOn: boolean) {
    this.cameraOn = cameraOn;
  }

  abstract get origin(): Point3d;
  abstract get extents(): Vector3d;
  abstract get rotation(): Matrix3d;
  /** Whether both look from the same place. */
  abstract equal(other: ViewPose): boolean;

  get center(): Point3d {
    return this.origin.plus(this.rotation.multiplyTransposeVector(this.extents).scale(0.5));
  }

  /** What the view turns about. */
  get target(): Point3d {
    return this.center;
  }

  /** Towards the eye. */
  get zVec(): Vector3d {
    return this.rotation.rowZ();
  }
}

export class ViewPose3d extends ViewPose {
  override readonly origin: Point3d;
  override readonly extents: Vector3d;
  override readonly rotation: Matrix3d;
  readonly camera: Camera;

  /** Copies the values. */
  constructor(origin: Point3d, extents: Vector3d, rotation: Matrix3d, camera: Camera, cameraOn: boolean) {
    super(cameraOn);
    this.origin = origin.clone();
    this.extents = extents.clone();
    this.rotation = rotation.clone();
    this.camera = camera.clone();
  }

  override get target(): Point3d {
    return this.cameraOn ? this.camera.eye.plusScaled(this.zVec, -this.camera.focusDist) : this.center;
  }

  override equal(other: ViewPose): boolean {
    return (
      other instanceof ViewPose3d &&
      this.cameraOn === other.cameraOn &&
      this.origin.isAlmostEqual(other.origin) &&
      this.extents.isAlmostEqual(other.extents) &&
      this.rotation.isAlmostEqual(other.rotation) &&
      (!this.cameraOn || this.camera.equals(other.camera))
    );
  }
}

/** Half the depth of what is in a drawing: the priorities of its elements lie between -1 and 1. */
export const depth2d = 1;

export class ViewPose2d extends ViewPose {
  readonly origin2d: Point2d;
  readonly delta: Vector2d;
  readonly angle: Angle;

  /** Copies the values. */
  constructor(origin: Point2d, delta: Vector2d, angle: Angle) {
    super(false);
    this.origin2d = origin.clone();
    this.delta = delta.clone();
    this.angle = angle.clone();
  }

  override get origin(): Point3d {
    return Point3d.create(this.origin2d.x, this.origin2d.y, -depth2d);
  }

  override get extents(): Vector3d {
    return Vector3d.create(this.delta.x, this.delta.y, 2 * depth2d);
  }

  override get rotation(): Matrix3d {
    const [cosine, sine] = [this.angle.cos(), this.angle.sin()];
    return Matrix3d.createRowValues(...[cosine, sine, 0], ...[-sine, cosine, 0], ...[0, 0, 1]);
  }

  override equal(other: ViewPose): boolean {
    return (
      other instanceof ViewPose2d &&
      this.origin2d.isAlmostEqual(other.origin2d) &&
      this.delta.isAlmostEqual(other.delta) &&
      this.angle.isAlmostEqualNoPeriodShift(other.angle)
    );
  }
}
