import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { AngleProps, XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";

/** The JSON form of a `Camera`. */
export interface CameraProps {
  readonly lens: AngleProps;
  readonly focusDist: number;
  readonly eye: XYZProps;
}

/** A camera can't see as far as this many metres. */
const maxFocusDistance = 1e14;

/** The camera of a 3D view. */
export class Camera implements CameraProps {
  /** The angle between the left and the right side of what the camera sees. */
  readonly lens: Angle;
  /** From the eye to the plane whose size in the view is the view's extents, in metres. */
  focusDist: number;
  readonly eye: Point3d;

  constructor(props?: Partial<CameraProps>) {
    this.lens = props?.lens === undefined ? Angle.createDegrees(90) : Angle.fromJSON(props.lens);
    this.focusDist = typeof props?.focusDist === "number" ? props.focusDist : 0;
    this.eye = Point3d.fromJSON(props?.eye);
  }

  static fromJSON(props?: Partial<CameraProps>): Camera {
    return new Camera(props);
  }

  static isValidLensAngle(angle: Angle): boolean {
    return angle.radians > Math.PI / 1440 && angle.radians < Math.PI - Math.PI / 1440;
  }

  get isLensValid(): boolean {
    return Camera.isValidLensAngle(this.lens);
  }

  get isFocusValid(): boolean {
    return this.focusDist > 0 && this.focusDist < maxFocusDistance;
  }

  get isValid(): boolean {
    return this.isLensValid && this.isFocusValid;
  }

  /** Sets an angle that no lens can have to 90 degrees. */
  validateLens(): void {
    if (!this.isLensValid) this.lens.setDegrees(90);
  }

  getLensAngle(): Angle {
    return this.lens;
  }

  setLensAngle(angle: Angle): void {
    this.lens.setFromJSON(angle);
  }

  getFocusDistance(): number {
    return this.focusDist;
  }

  setFocusDistance(distance: number): void {
    this.focusDist = distance;
  }

  getEyePoint(): Point3d {
    return this.eye;
  }

  setEyePoint(point: XYAndZ): void {
    this.eye.setFromPoint3d(point);
  }

  setFrom(other: Camera): void {
    this.setLensAngle(other.lens);
    this.focusDist = other.focusDist;
    this.setEyePoint(other.eye);
  }

  clone(): Camera {
    const camera = new Camera();
    camera.setFrom(this);
    return camera;
  }

  equals(other: Camera): boolean {
    return (
      Math.abs(this.lens.radians - other.lens.radians) < 1e-2 &&
      Math.abs(this.focusDist - other.focusDist) < 1e-6 &&
      this.eye.isAlmostEqual(other.eye)
    );
  }

  toJSON(): CameraProps {
    return { lens: this.lens.toJSON(), focusDist: this.focusDist, eye: this.eye.toJSON() };
  }
}
