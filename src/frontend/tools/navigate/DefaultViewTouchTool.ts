/*
 * Turns touch events into changes of a view by comparing the fingers with a snapshot taken when
 * the gesture began. onStart stores the pose, the frustum and the point below the fingers;
 * handleEvent drops tiny moves and records the latest point; perform restores the snapshot and
 * applies the whole movement to it at once. When the fingers lift after a flick, the tool
 * registers itself as the viewport's animator, and each frame pushes the latest point on and calls
 * perform again. The undo entry is saved once the movement has ended, not for each step.
 */
import type { Frustum } from "#common/frustum/Frustum.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { EventHandled, QoTouchEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolSettings } from "#frontend/tools/input/ToolSettings.ts";
import { getDefaultTargetPointWorld } from "#frontend/tools/input/targetPoints.ts";
import { ViewTool } from "#frontend/tools/input/ViewTool.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import type { Animator } from "#frontend/viewport/Animator.ts";
import { CoordSystem } from "#frontend/viewport/CoordSystem.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createOrbit } from "./createOrbit.ts";

/** A twist of fewer degrees than this is chance. */
const leastTwist = 5;

/**
 * Moves a view with the fingers: one turns it, or moves a flat one; two move it, zoom and twist a flat one. After a flick
 * the view glides on. Each step starts from where the gesture began, so that errors don't add up.
 */
export class DefaultViewTouchTool extends ViewTool implements Animator {
  static override toolId = "";

  /**
   * Only narrows the type: a real field here could overwrite the value that the base constructor
   * sets.
   */
  declare viewport: ScreenViewport;
  /** Whether a view in 3D is moved like a flat one. */
  only2dManipulations = false;
  private readonly startPtWorld = Point3d.createZero();
  private readonly startPtView = Point3d.createZero();
  /**
   * Keeps the z of startPtView, so that both points are converted to world coordinates at the same
   * depth.
   */
  private readonly lastPtView = Point3d.createZero();
  private startPose!: ViewPose;
  private startFrustum!: Frustum;
  private startTouchCount = 0;
  /** From the first finger to the second one. */
  private startDirection = Vector2d.create(0, 0);
  /**
   * In pixels; 0 unless exactly two fingers are down, which turns zooming off.
   */
  private startDistance = 0;
  private inertiaVec: Vector3d | undefined;
  private inertiaDuration = QoDuration.fromMilliseconds(0);
  private inertiaEnd = QoTimePoint.now();
  /**
   * Stays as the last real move left it, because a glide has no event to ask.
   */
  private isSingleTouch = false;
  private isRotation2dDisabled = false;
  /** In radians. */
  private rotation2dOffset: number | undefined;

  constructor(viewport: ScreenViewport, startEvent: QoTouchEvent) {
    super(viewport);
    this.onStart(startEvent);
  }

  /** Begins the gesture, or begins it again with another number of fingers. */
  onStart(event: QoTouchEvent): void {
    const { viewport } = this;
    this.startPose = viewport.view.savePose();
    this.startFrustum = viewport.getFrustum(CoordSystem.World, false);
    // Exactly below the fingers, at the depth of what is near them.
    const near = viewport.pickNearestVisibleGeometry(event.rawPoint) ?? getDefaultTargetPointWorld(viewport);
    this.startPtView.set(event.viewPoint.x, event.viewPoint.y, viewport.worldToView(near).z);
    viewport.viewToWorld(this.startPtView, this.startPtWorld);
    this.isRotation2dDisabled = false;
    this.rotation2dOffset = undefined;
    // Start and latest point coincide, so a gesture that hasn't moved yet leaves the view as it
    // is.
    this.lastPtView.setFromPoint3d(this.startPtView);
    this.startTouchCount = event.touchCount;
    this.startDirection = this.getDirection(event);
    this.startDistance = event.touchCount === 2 ? this.startDirection.magnitude() : 0;
  }

  /**
   * Uses the first two touches and ignores further ones; with fewer than two the vector is zero.
   */
  private getDirection({ touchEvent }: QoTouchEvent): Vector2d {
    const [first, second] = Array.from(touchEvent.targetTouches);
    if (!second) return Vector2d.create(0, 0);
    const [from, to] = [first, second].map((touch) => QoTouchEvent.getTouchPosition(touch, this.viewport));
    return Vector2d.create(to.x - from.x, to.y - from.y);
  }

  /** Takes one move of the fingers. */
  handleEvent(event: QoTouchEvent): void {
    // Another number of fingers makes the stored distance and direction useless, so this event
    // only takes a new snapshot and moves nothing.
    if (event.touchCount !== this.startTouchCount) {
      this.onStart(event);
      return;
    }
    // Set again below only if the point moved on, so fingers that rest before lifting cause no
    // glide.
    this.inertiaVec = undefined;
    const isSame = (a: Point3d, b: Point3d) => Math.abs(a.x - b.x) < 2 && Math.abs(a.y - b.y) < 2;
    const { viewPoint } = event;
    // One finger that stays put changes nothing, but two can still spread or twist around an
    // unmoved point.
    if (event.isSingleTouch && isSame(viewPoint, this.lastPtView)) return;
    // Back within two pixels of the start, the movement becomes exactly zero.
    if (isSame(viewPoint, this.startPtView)) this.lastPtView.setFromPoint3d(this.startPtView);
    else {
      if (!isSame(viewPoint, this.lastPtView)) {
        // Must be taken before lastPtView is overwritten; it is the movement of this one event,
        // which a glide continues.
        this.inertiaVec = this.lastPtView.vectorTo(viewPoint);
        this.inertiaVec.z = 0;
      }
      this.isSingleTouch = event.isSingleTouch;
      this.lastPtView.set(viewPoint.x, viewPoint.y, this.startPtView.z);
    }
    this.perform(event);
  }

  /** Moves the view from where it was at the start. Without an event, only the point has moved on. */
  perform(event?: QoTouchEvent): void {
    const { viewport } = this;
    // Besides undoing the previous step, this makes getLastPtWorld convert with the starting view,
    // which the handlers below rely on.
    viewport.view.applyPose(this.startPose);
    viewport.setupFromView();
    const isFlat = !viewport.view.allow3dManipulations() || this.only2dManipulations;
    if (isFlat) this.isSingleTouch ? this.handle2dPan() : this.handle2dRotateZoom(event);
    else this.isSingleTouch ? this.handle3dRotate() : this.handle3dPanZoom(event);
  }

  /** How much smaller the fingers' spread is now than at the start: below 1 zooms in. */
  computeZoomRatio(event?: QoTouchEvent): number {
    if (!event || this.startDistance === 0) return 1;
    const distance = event.touchCount === 2 ? this.getDirection(event).magnitude() : 0;
    const threshold = this.viewport.pixelsFromInches(ToolSettings.touchZoomChangeThresholdInches);
    if (distance === 0 || Math.abs(this.startDistance - distance) < threshold) return 1;
    // A glide calls perform without an event, which gives a ratio of 1 and would drop the zoom.
    this.inertiaVec = undefined;
    // The zoom begins where it is recognized, without a jump.
    const adjusted = this.startDistance < distance ? distance - threshold : distance + threshold;
    // With a threshold of 20, a spread from 200 to 220 gives 200 / 200 = 1, and one to 300 gives
    // 200 / 280, about 0.71. The limits keep one gesture within a factor of ten.
    return Math.min(10, Math.max(0.1, this.startDistance / adjusted));
  }

  /** How far the fingers have been twisted since that was recognized. */
  computeRotation(event?: QoTouchEvent): Angle {
    const none = Angle.createRadians(0);
    if (!event || event.touchCount < 2 || this.isRotation2dDisabled) return none;
    const direction = this.getDirection(event);
    const { startDirection: start } = this;
    // The signed angle from the cross and dot products, independent of how far apart the fingers
    // are: from (100, 0) to (0, 100) it is a quarter turn.
    const radians = Math.atan2(
      start.x * direction.y - start.y * direction.x,
      start.x * direction.x + start.y * direction.y,
    );
    if (this.rotation2dOffset === undefined) {
      if (Math.abs(radians) < Angle.degreesToRadians(leastTwist)) return none;
      const spread = direction.magnitude();
      // Roughly how far each finger went sideways. At a spread of 200 and 10 degrees this is about
      // 17 pixels: a spread change of 20 still lets the twist through (15), a pan of 30 does not
      // (22.5).
      const twisted = Math.abs(0.5 * spread * Math.sin(radians));
      const zoomed = Math.abs(spread - this.startDistance);
      const panned = this.startPtView.distanceXY(this.lastPtView);
      if (twisted < 0.75 * zoomed || twisted < 0.75 * panned) {
        // Holds until the next onStart, so a pan or zoom can't turn into a twist halfway.
        this.isRotation2dDisabled = true;
        return none;
      }
      // Turning starts from zero: recognized at 6 degrees, a twist of 10 degrees turns the view by
      // 4.
      this.rotation2dOffset = -radians;
    }
    return Angle.createRadians(radians + this.rotation2dOffset);
  }

  private handle2dPan(): void {
    // The frustum moves against the finger, which keeps the grabbed point below it.
    this.transformStart(Transform.createTranslation(this.getLastPtWorld().vectorTo(this.startPtWorld)));
  }

  handle2dRotateZoom(event?: QoTouchEvent): void {
    const { viewport, startPtWorld } = this;
    const [rotation, zoomRatio] = [this.computeRotation(event), this.computeZoomRatio(event)];
    const target = this.getLastPtWorld();
    const twist =
      Matrix3d.createRotationAroundVector(viewport.view.getZVector(), rotation) ?? Matrix3d.createIdentity();
    const move = Transform.createTranslation(target.vectorTo(startPtWorld));
    const turned = Transform.createFixedPointAndMatrix(target, twist);
    const scale = Transform.createScaleAboutPoint(startPtWorld, zoomRatio);
    // Applied from right to left: turn about the point now below the fingers, carry that point to
    // the grabbed one, then scale about the latter. In this order the grabbed point stays below
    // the fingers.
    this.transformStart(scale.multiplyTransformTransform(move).multiplyTransformTransform(turned));
  }

  private handle3dRotate(): void {
    const { viewport, startPtWorld, startPtView, lastPtView } = this;
    const { width, height } = viewport.viewRect;
    // A drag across the shorter side is half a turn: at 800 by 600, 300 pixels turn the view by 90
    // degrees.
    const radiansPerPixel = Math.PI / Math.min(width, height);
    const [yaw, pitch] = [startPtView.x - lastPtView.x, startPtView.y - lastPtView.y];
    const up = viewport.view.getUpVector(startPtWorld);
    const orbit = createOrbit(this.startPose.rotation, up, yaw * radiansPerPixel, pitch * radiansPerPixel);
    this.transformStart(Transform.createFixedPointAndMatrix(startPtWorld, orbit));
  }

  private handle3dPanZoom(event?: QoTouchEvent): void {
    const zoomRatio = this.computeZoomRatio(event);
    // The pan comes first, so that the zoom is about a point that is already below the fingers.
    this.transformStart(Transform.createTranslation(this.getLastPtWorld().vectorTo(this.startPtWorld)));
    if (zoomRatio !== 1) this.viewport.zoomAbout(zoomRatio, this.startPtWorld, { noSaveInUndo: true });
  }

  /** Where the fingers point to now, in the view as it was at the start. */
  private getLastPtWorld(): Point3d {
    // Valid only between the reset in perform and transformStart, while the viewport still shows
    // the starting pose.
    return this.viewport.viewToWorld(this.lastPtView);
  }

  private transformStart(transform: Transform): void {
    this.viewport.setupViewFromFrustum(this.startFrustum.transformBy(transform));
  }

  // Events

  override async onTouchMove(event: QoTouchEvent): Promise<void> {
    if (event.viewport === this.viewport) this.handleEvent(event);
  }

  override async onTouchStart(event: QoTouchEvent): Promise<void> {
    if (event.viewport === this.viewport) this.onStart(event);
  }

  override async onTouchMoveStart(event: QoTouchEvent): Promise<EventHandled> {
    if (event.viewport === this.viewport) this.handleEvent(event);
    return EventHandled.Yes;
  }

  override async onTouchComplete(_event: QoTouchEvent): Promise<void> {
    const { enabled, duration } = ToolSettings.viewingInertia;
    // With a glide, saving the undo entry is left to animate or interrupt; otherwise it happens
    // here.
    if (this.inertiaVec && enabled && duration.isTowardsFuture) {
      this.inertiaDuration = duration;
      this.inertiaEnd = QoTimePoint.fromNow(duration);
      this.viewport.setAnimator(this);
    } else this.viewport.saveViewUndo();
    await this.exitTool();
  }

  override async onTouchCancel(_event: QoTouchEvent): Promise<void> {
    this.inertiaVec = undefined;
    await this.exitTool();
  }

  // Gliding

  animate(): boolean {
    const { inertiaVec } = this;
    if (!inertiaVec) return true;
    const rest = this.inertiaEnd.milliseconds - Date.now();
    const fraction = rest / this.inertiaDuration.milliseconds;
    // Steps shrink twice, by the time left and by the damping below: a vector of 20 pixels with
    // half the time left moves 10.
    const next = this.lastPtView.plusScaled(inertiaVec, fraction);
    // Ends when time is up, before a negative fraction could move the view backwards, or when a
    // step is under a thousandth of a pixel.
    if (fraction <= 0 || next.distanceSquaredXY(this.lastPtView) < 1e-6) {
      this.viewport.saveViewUndo();
      return true;
    }
    this.lastPtView.setFromPoint3d(next);
    this.perform();
    // Changes the stored vector itself, so the damping builds up from frame to frame.
    inertiaVec.scaleInPlace(ToolSettings.viewingInertia.damping);
    return false;
  }

  interrupt(): void {
    // A glide that is cut short doesn't reach the save in animate, so the view reached so far is
    // saved here.
    this.viewport.saveViewUndo();
  }
}
