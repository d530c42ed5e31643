import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { Camera } from "#common/frustum/Camera.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { YawPitchRollAngles } from "#geometry/matrices/YawPitchRollAngles.ts";
import type { DisplayStyleState } from "./DisplayStyleState.ts";
import { defaultMargin } from "./MarginPercent.ts";
import type { CategorySelectorState } from "./selectors.ts";
import { type ViewPose, ViewPose3d } from "./ViewPose.ts";
import {
  type ExtentLimits,
  type LookAtOptions,
  type LookAtTarget,
  type OnViewExtentsError,
  toPoints,
  ViewState,
} from "./ViewState.ts";
import type { ViewState3d } from "./ViewState3d.ts";
import { ViewStatus } from "./ViewStatus.ts";
import { computeVolume, fitBox, fitCamera, minimumFrontDistance, type ViewVolume } from "./ViewVolume.ts";

export interface LookAtArgs extends OnViewExtentsError {
  readonly eyePoint: XYAndZ;
  readonly targetPoint: XYAndZ;
  readonly upVector: Vector3d;
  /** The present one unless given. */
  readonly lensAngle?: Angle;
  /** From the eye to the nearest and the farthest that is shown. */
  readonly frontDistance?: number;
  readonly backDistance?: number;
}

/** The nearest that a camera can have in focus, in metres. */
const minimumFocusDistance = 1e-3;

/** How deep a view becomes that was saved without a depth, in parts of its diagonal. */
const flatViewDepth = 1e-3;

/** A view whose volume can be a box or what a camera sees. */
export abstract class CameraViewState extends ViewState {
  static override readonly className: string = "ViewDefinition3d";

  readonly origin: Point3d;
  readonly extents: Vector3d;
  readonly rotation: Matrix3d;
  /** Kept while the camera is off. */
  readonly camera: Camera;
  private _cameraOn: boolean;

  protected constructor(
    props: ViewDefinition3dProps,
    varnix: VarnixConnection,
    categories: CategorySelectorState | ViewState,
    displayStyle: DisplayStyleState,
  ) {
    super(props, varnix, categories, displayStyle);
    this._cameraOn = props.cameraOn === true;
    this.origin = Point3d.fromJSON(props.origin);
    this.extents = Vector3d.fromJSON(props.extents);
    this.rotation = YawPitchRollAngles.fromJSON(props.angles).toMatrix3d();
    this.camera = new Camera(props.camera);
    if (this.extents.z === 0) {
      // A view without depth would show nothing.
      this.extents.z = flatViewDepth * this.extents.magnitudeXY();
      this.origin.addInPlace(this.rotation.multiplyTransposeXYZ(0, 0, -0.5 * this.extents.z));
    }
    if (this._cameraOn) this.centerEyePoint();
  }

  override is3d(): this is ViewState3d {
    return true;
  }

  override get isCameraOn(): boolean {
    return this._cameraOn;
  }

  override supportsCamera(): boolean {
    return true;
  }

  override allow3dManipulations(): boolean {
    return this.details.allow3dManipulations;
  }

  setAllow3dManipulations(allow: boolean): void {
    this.details.allow3dManipulations = allow;
  }

  override get defaultExtentLimits(): ExtentLimits {
    // How far people can zoom in and out: from a millimetre to three times the earth.
    return { min: 1e-3, max: 3 * 12_742_000 };
  }

  override toJSON(): ViewDefinition3dProps {
    const angles = YawPitchRollAngles.createFromMatrix3d(this.rotation) ?? new YawPitchRollAngles();
    return {
      ...super.toJSON(),
      cameraOn: this._cameraOn,
      origin: this.origin.toJSON(),
      extents: this.extents.toJSON(),
      angles: angles.toJSON(),
      camera: this.camera.toJSON(),
    };
  }

  // The volume

  override get volume(): ViewVolume {
    const { origin, extents, rotation } = this;
    return { origin, extents, rotation, ...(this._cameraOn && { camera: this.camera }) };
  }

  override getOrigin(): Point3d {
    return this.origin.clone();
  }

  override setOrigin(origin: XYAndZ): void {
    this.origin.setFromPoint3d(origin);
  }

  override getExtents(): Vector3d {
    return this.extents.clone();
  }

  override setExtents({ x, y, z }: XYAndZ): void {
    this.extents.set(x, y, z);
  }

  override getRotation(): Matrix3d {
    return this.rotation.clone();
  }

  override setRotation(rotation: Matrix3d): void {
    this.rotation.setFrom(rotation);
  }

  override setupFromFrustum(frustum: Frustum, options?: OnViewExtentsError): ViewStatus {
    const volume = computeVolume(frustum, this.camera.focusDist);
    return volume ? this.setVolume(volume, options) : ViewStatus.DegenerateGeometry;
  }

  override lookAtVolume(
    target: LookAtTarget,
    aspect: number = this.getAspectRatio() / this.getAspectRatioSkew(),
    options?: LookAtOptions,
  ): ViewStatus {
    const points = toPoints(target);
    const skewed = aspect * this.getAspectRatioSkew();
    const margin = options?.marginPercent ?? defaultMargin;
    const { rotation, camera } = this;
    const fitted = this._cameraOn
      ? fitCamera(points, rotation, skewed, margin, camera.lens)
      : fitBox(points, rotation, skewed, margin);
    if (!fitted) return ViewStatus.DegenerateGeometry;
    // A thing smaller than the limits is shown from as near as they allow.
    const { min } = this.extentLimits;
    const isTiny = !this._cameraOn && (fitted.extents.x < min || fitted.extents.y < min);
    if (isTiny) this.adjustViewDelta(fitted.extents, fitted.origin, fitted.rotation, aspect);
    return this.setVolume(fitted, options);
  }

  private setVolume({ origin, extents, rotation, camera }: ViewVolume, options?: OnViewExtentsError): ViewStatus {
    const status = this.adjustViewDelta(extents, origin, rotation, undefined, options);
    if (status !== ViewStatus.Success) return status;
    this.setOrigin(origin);
    this.setExtents(extents);
    this.setRotation(rotation);
    this._cameraOn = camera !== undefined;
    if (camera) this.camera.setFrom(camera);
    return ViewStatus.Success;
  }

  override savePose(): ViewPose3d {
    return new ViewPose3d(this.origin, this.extents, this.rotation, this.camera, this._cameraOn);
  }

  override applyPose(pose: ViewPose): this {
    if (!(pose instanceof ViewPose3d)) return this;
    this.setOrigin(pose.origin);
    this.setExtents(pose.extents);
    this.setRotation(pose.rotation);
    this.camera.setFrom(pose.camera);
    this._cameraOn = pose.cameraOn;
    return this;
  }

  // The camera

  override getTargetPoint(result?: Point3d): Point3d {
    if (!this._cameraOn) return super.getTargetPoint(result);
    return this.camera.eye.plusScaled(this.getZVector(), -this.camera.focusDist, result);
  }

  getEyePoint(): Point3d {
    return this.camera.eye;
  }

  getLensAngle(): Angle {
    return this.camera.lens;
  }

  setLensAngle(angle: Angle): void {
    this.camera.setLensAngle(angle);
  }

  getFocusDistance(): number {
    return this.camera.focusDist;
  }

  /** Returns the distance from the eye to the farthest that is shown. */
  getBackDistance(): number {
    return this.origin.vectorTo(this.camera.eye).dotProduct(this.getZVector());
  }

  /** Returns the distance from the eye to the nearest that is shown. */
  getFrontDistance(): number {
    return this.getBackDistance() - this.extents.z;
  }

  /** Shows a box as large as what the camera has in focus. */
  turnCameraOff(): void {
    this._cameraOn = false;
  }

  /** Looks at what is shown with a camera, from as far away that it stays as large. */
  turnCameraOn(lensAngle: Angle = this.getLensAngle()): ViewStatus {
    const lens = lensAngle.clone();
    if (!(lens.radians > 0 && lens.radians < Math.PI)) lens.setDegrees(90);
    const target = this.getTargetPoint();
    const extents = this.getExtents();
    const distance = (0.5 * extents.x) / Math.tan(0.5 * lens.radians);
    return this.lookAt({
      eyePoint: target.plusScaled(this.getZVector(), distance),
      targetPoint: target,
      upVector: this.getYVector(),
      lensAngle: lens,
      frontDistance: 0.01 * distance,
      backDistance: distance + 0.5 * extents.z,
    });
  }

  /** Looks from one point at another, and turns the camera on. */
  lookAt(args: LookAtArgs): ViewStatus {
    const eye = Point3d.createFrom(args.eyePoint);
    const toEye = Vector3d.createStartEnd(args.targetPoint, eye);
    const focusDist = toEye.magnitude();
    if (focusDist <= minimumFocusDistance) return ViewStatus.InvalidTargetPoint;
    const zVector = toEye.normalize();
    const xVector = zVector && args.upVector.unitCrossProduct(zVector);
    if (!xVector) return ViewStatus.InvalidUpVector;
    const rotation = Matrix3d.createRows(xVector, zVector.crossProduct(xVector), zVector);

    const lens = (args.lensAngle ?? this.camera.lens).clone();
    if (!Camera.isValidLensAngle(lens)) lens.setDegrees(90);
    const wasOn = this._cameraOn;
    const back = Math.max(args.backDistance ?? (wasOn ? this.getBackDistance() : 0), focusDist + minimumFocusDistance);
    const wantedFront = args.frontDistance ?? (wasOn ? this.getFrontDistance() : minimumFrontDistance);
    const front = Math.max(minimumFrontDistance, Math.min(wantedFront, focusDist - 0.5 * minimumFocusDistance));
    const width = 2 * Math.tan(0.5 * lens.radians) * focusDist;
    const extents = Vector3d.create(width, width / this.getAspectRatio(), back - front);
    const origin = eye.clone();
    origin.addInPlace(rotation.multiplyTransposeXYZ(-0.5 * extents.x, -0.5 * extents.y, -back));
    const camera = new Camera({ lens: lens.toJSON(), focusDist, eye: eye.toJSON() });
    return this.setVolume({ origin, extents, rotation, camera }, args);
  }

  /** Gives a camera that can't see a lens and a place from which it sees what the view shows. */
  validateCamera(): void {
    const { camera, extents } = this;
    camera.validateLens();
    if (camera.isFocusValid) return;
    const { x, y, z } = extents;
    camera.focusDist = Math.max(Math.max(x, y) / (2 * Math.tan(0.5 * camera.lens.radians)), 0.5 * z);
    const toEye = this.rotation.multiplyTransposeXYZ(0.5 * x, 0.5 * y, 0.5 * z + camera.focusDist);
    camera.setEyePoint(this.origin.plus(toEye));
  }

  /** Moves the eye to the middle of the view. */
  centerEyePoint(backDistance: number = this.getBackDistance()): void {
    const toEye = this.rotation.multiplyTransposeXYZ(0.5 * this.extents.x, 0.5 * this.extents.y, backDistance);
    const eye = this.origin.plus(toEye);
    // A saved view stays as it was, to the last digit.
    if (!eye.isAlmostEqual(this.camera.eye)) this.camera.setEyePoint(eye);
  }

  /** Moves the focus to the middle of what is shown. */
  centerFocusDistance(): void {
    const [back, front, eye, zVector] = [
      this.getBackDistance(),
      this.getFrontDistance(),
      this.getEyePoint(),
      this.getZVector(),
    ];
    this.lookAt({
      eyePoint: eye.clone(),
      targetPoint: eye.plusScaled(zVector, front - back),
      upVector: this.getYVector(),
      lensAngle: this.getLensAngle(),
      frontDistance: front,
      backDistance: back,
    });
  }

  /** Puts the focus at another distance from the eye. What is seen stays the same. */
  changeFocusDistance(distance: number): ViewStatus {
    if (!(distance > minimumFocusDistance)) return ViewStatus.InvalidTargetPoint;
    const width = 2 * Math.tan(0.5 * this.camera.lens.radians) * distance;
    const extents = Vector3d.create(width, (this.extents.y * width) / this.extents.x, this.extents.z);
    const shift = this.extents.minus(extents).scale(0.5);
    this.origin.addInPlace(this.rotation.multiplyTransposeVector(shift));
    this.setExtents(extents);
    this.camera.focusDist = distance;
    return ViewStatus.Success;
  }

  /** Makes the focus lie within what is shown. */
  verifyFocusPlane(): void {
    if (!this._cameraOn) return;
    const { camera, extents } = this;
    let back = this.getBackDistance();
    const front = back - extents.z;
    if (back <= 0 || front <= 0) {
      back = extents.z / Math.tan(0.5 * camera.lens.radians);
      camera.focusDist = 0.5 * back;
      this.centerEyePoint(back);
      return;
    }
    const { focusDist } = camera;
    if (front < focusDist && focusDist < back) return;
    camera.focusDist = 0.5 * extents.z + front;
    const ratio = camera.focusDist / focusDist;
    extents.x *= ratio;
    extents.y *= ratio;
    const toOrigin = this.rotation.multiplyTransposeXYZ(-0.5 * extents.x, -0.5 * extents.y, -back);
    this.setOrigin(camera.eye.plus(toOrigin));
  }

  moveCameraWorld(distance: Vector3d): ViewStatus {
    if (!this._cameraOn) {
      this.origin.addInPlace(distance);
      return ViewStatus.Success;
    }
    return this.lookAt({
      eyePoint: this.getEyePoint().plus(distance),
      targetPoint: this.getTargetPoint().plus(distance),
      upVector: this.getYVector(),
    });
  }

  /** Turns the camera about a point, its own place unless given. */
  rotateCameraWorld(angle: Angle, axis: Vector3d, aboutPoint: Point3d = this.getEyePoint()): ViewStatus {
    const matrix = Matrix3d.createRotationAroundVector(axis, angle);
    if (!matrix) return ViewStatus.InvalidUpVector;
    const transform = Transform.createFixedPointAndMatrix(aboutPoint, matrix);
    return this.lookAt({
      eyePoint: this.getEyePoint().clone(),
      targetPoint: transform.multiplyPoint3d(this.getTargetPoint()),
      upVector: matrix.multiplyVector(this.getYVector()),
    });
  }

  /** Returns the eye or, without a camera, a point from where one would see as much. */
  getEyeOrOrthographicViewPoint(): Point3d {
    if (this._cameraOn) return this.camera.eye;
    this.camera.validateLens();
    const tangent = Math.tan(0.5 * this.camera.lens.radians);
    const distance = tangent === 0 ? 0 : this.extents.magnitudeXY() / tangent;
    return this.getCenter().plusScaled(this.getZVector(), distance);
  }

  /** The greatest depth that a view of this size and direction can have without losing precision. */
  static calculateMaxDepth(delta: XYAndZ, zVector: XYAndZ): number {
    const depthRatioLimit = 1e8;
    const maxRowRatio = 1e5;
    const slope = Math.min(Math.abs(zVector.x), Math.abs(zVector.y));
    const ratio = slope === 0 ? depthRatioLimit : Math.min(maxRowRatio / slope, depthRatioLimit);
    return Math.max(delta.x, delta.y) * ratio;
  }
}
