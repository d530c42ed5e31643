import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { hardConstructionPlane, softConstructionPlane } from "./constructionPlanes.ts";
import type { Trivec } from "./Trivec.ts";
import type { TrivecCompass } from "./TrivecCompass.ts";
import type { TrivecFields } from "./TrivecFields.ts";
import { CompassMode, ItemField, KeyinStatus, LockedStates, RoundOff } from "./TrivecState.ts";

const tiny = 1e-9;
/** How near an axis draws points to it. */
const indexToleranceInches = 0.05;
/** Two millimetres on the screen: finer steps can't be pointed at. */
const finestStepInches = 0.0787402;

/** Turns the point under the cursor into the one that people mean. */
export class TrivecPoints {
  /** The point for the tool. */
  readonly point = Point3d.createZero();
  readonly rawPoint = Point3d.createZero();
  readonly rawPointOnPlane = Point3d.createZero();
  /** The vector from the origin to the cursor, along the axes. */
  readonly rawDelta = Point3d.createZero();
  /** From the origin towards the point, of length 1. */
  readonly vector = Vector3d.unitX();
  /** What the point was drawn to by itself. */
  indexed: LockedStates = LockedStates.NONE_LOCKED;
  /** The earlier snap that the point lines up with. */
  linedUpWith: Point3d | undefined;
  readonly distanceRoundOff = new RoundOff();
  readonly angleRoundOff = new RoundOff();
  private readonly trivec: Trivec;
  private readonly compass: TrivecCompass;
  private readonly fields: TrivecFields;
  /** Whether the raw point is that of a snap. */
  private isRawPointSnapped = false;

  constructor(trivec: Trivec, compass: TrivecCompass, fields: TrivecFields) {
    this.trivec = trivec;
    this.compass = compass;
    this.fields = fields;
  }

  /** How near an axis or a snap draws points to it, in metres. */
  get tolerance(): number {
    const { currentView } = this.trivec;
    if (!currentView) return 0;
    return currentView.pixelsFromInches(indexToleranceInches) * currentView.getPixelSizeAtPoint(this.compass.origin);
  }

  updateVector(angle: number): void {
    const { x, y } = this.compass.axes;
    Vector3d.createAdd2Scaled(x, Math.cos(angle), y, Math.sin(angle), this.vector);
  }

  /** Moves a point in place to where people mean it. Returns whether it did, or would have. */
  adjust(point: Point3d, viewport: ScreenViewport, fromSnap: boolean): boolean {
    const { trivec } = this;
    if (!trivec.isEnabled) return false;
    const { flags } = trivec;
    if (point.z !== 0 && !viewport.view.is3d()) point.z = 0;
    if (viewport.view.getAspectRatioSkew() !== 1) trivec.downgradeInactiveState();
    const { isActive } = trivec;
    if (isActive) {
      const before = this.point.clone();
      const wasIndexed = this.indexed !== LockedStates.NONE_LOCKED;
      trivec.updateLastSnapDetail(viewport, fromSnap);
      this.setRawPoint(point, fromSnap);
      trivec.fixPoint(viewport);
      const isChanged = !this.point.isExactEqual(before);
      if (isChanged) flags.dialogNeedsUpdate = true;
      point.setFromPoint3d(this.point);
      trivec.processHints();
      if (isChanged && (wasIndexed || trivec.needsRefresh())) flags.redrawCompass = true;
    } else {
      trivec.currentView = viewport;
      if (trivec.isInactive) {
        this.setRawPoint(point, fromSnap);
        trivec.fixPoint(viewport);
        this.point.setFromPoint3d(point);
      }
    }
    if (flags.redrawCompass) {
      flags.redrawCompass = false;
      viewport.invalidateDecorations();
    }
    return isActive;
  }

  /** Begins at the point as it is. */
  start(): void {
    this.setRawPoint(this.point, false);
    this.rawPointOnPlane.setFromPoint3d(this.point);
  }

  private setRawPoint(point: XYAndZ, isSnapped: boolean): void {
    this.rawPoint.setFromPoint3d(point);
    this.isRawPointSnapped = isSnapped;
  }

  /** Brings the raw point to the plane of the compass, and measures it there. */
  private projectRawPoint(viewport: ScreenViewport): void {
    const { rawPoint, rawPointOnPlane, rawDelta, isRawPointSnapped, trivec } = this;
    const { planePt, axes } = this.compass;
    this.compass.getPlanePoint(planePt, viewport);
    const project = trivec.isZLocked ? hardConstructionPlane : softConstructionPlane;
    trivec.flags.pointIsOnPlane = project(rawPointOnPlane, rawPoint, planePt, axes.z, viewport, isRawPointSnapped);
    const fromOrigin = planePt.vectorTo(rawPointOnPlane);
    rawDelta.set(fromOrigin.dotProduct(axes.x), fromOrigin.dotProduct(axes.y), fromOrigin.dotProduct(axes.z));
    if (!trivec.isZLocked) this.fields.delta.z = rawDelta.z;
  }

  /** Computes the point, its distance and its angle from the raw point. */
  fixPolar(viewport: ScreenViewport): void {
    this.projectRawPoint(viewport);
    const { fields } = this;
    const isAngleLocked = (fields.locked & LockedStates.ANGLE_BM) !== 0;
    const { x, y } = this.lineUp(viewport);
    if (Math.hypot(x, y) < tiny && !isAngleLocked) {
      this.fixAtOrigin();
      return;
    }
    const wantsRounding = this.isFree && !this.linedUpWith;
    if (isAngleLocked) fields.angle = this.getLockedAngle();
    else {
      const angle = Math.atan2(y, x);
      const rounds = wantsRounding && !this.indexed;
      fields.angle = (rounds ? this.roundAngle(angle, Math.hypot(x, y), viewport) : undefined) ?? angle;
    }
    this.updateVector(fields.angle);
    const [cos, sin] = [Math.cos(fields.angle), Math.sin(fields.angle)];
    if (!(fields.locked & LockedStates.DIST_BM)) {
      const distance = x * cos + y * sin;
      fields.distance = wantsRounding ? this.adjustLength(distance, viewport) : distance;
    }
    this.setPoint(fields.distance * cos, fields.distance * sin);
  }

  /** Computes the point and its offsets from the raw point. */
  fixRectangular(viewport: ScreenViewport): void {
    this.projectRawPoint(viewport);
    const { fields, rawDelta } = this;
    const { locked, delta } = fields;
    const linedUp = this.lineUp(viewport);
    const [isXLocked, isYLocked] = [locked & LockedStates.X_BM, locked & LockedStates.Y_BM];
    const x = isXLocked ? delta.x : linedUp.x;
    const y = isYLocked ? delta.y : linedUp.y;
    const adjust = (value: number, isFixed: number) =>
      isFixed || !this.isFree ? value : this.adjustLength(value, viewport);
    this.setPoint(
      adjust(x, isXLocked | (this.indexed & LockedStates.X_BM)),
      adjust(y, isYLocked | (this.indexed & LockedStates.Y_BM)),
    );
    fields.distance = Math.hypot(delta.x, delta.y);
    if (fields.distance > tiny) fields.angle = Math.atan2(delta.y, delta.x);
    this.updateVector(fields.angle);
    this.trivec.newFocus = Math.abs(rawDelta.y) > Math.abs(rawDelta.x) ? ItemField.Y_Item : ItemField.X_Item;
  }

  /** Whether the point may be moved to where it lines up with something. Snaps say exactly what is meant. */
  private get isFree(): boolean {
    return this.trivec.isActive && !this.isRawPointSnapped && !this.trivec.flags.indexLocked;
  }

  /** Draws the raw point to an axis, or to where it lines up with the last snap. */
  private lineUp(viewport: ScreenViewport): { readonly x: number; readonly y: number } {
    const { trivec, compass, indexed: indexedBefore } = this;
    const { locked, keyinStatus, threshold } = this.fields;
    const { axisIndexing, snapIndexing, _lastSnapDetail: lastSnap } = trivec;
    let { x, y } = this.rawDelta;
    this.indexed = LockedStates.NONE_LOCKED;
    this.linedUpWith = undefined;
    const isPolar = compass.mode === CompassMode.Polar;
    if (!this.isFree || (isPolar && locked & LockedStates.ANGLE_BM)) return { x, y };
    const { tolerance } = this;
    // While somebody types, the point stays on its axis.
    const isTyping = keyinStatus.includes(KeyinStatus.Partial);
    const isNear = (offset: number, along: number, bit: LockedStates) => {
      const isHeld = isTyping && (indexedBefore & bit) !== 0;
      return Math.abs(offset) <= Math.min(isHeld ? Math.max(tolerance, threshold) : tolerance, Math.abs(along));
    };
    const [isXFree, isYFree] = [!(locked & LockedStates.X_BM), !(locked & LockedStates.Y_BM)];
    if (axisIndexing && isYFree && isNear(y, x, LockedStates.Y_BM)) {
      y = 0;
      this.indexed = LockedStates.Y_BM;
    } else if (axisIndexing && isXFree && isNear(x, y, LockedStates.X_BM)) {
      x = 0;
      this.indexed = LockedStates.X_BM;
    }
    if (!snapIndexing || !lastSnap || viewport !== trivec.currentView) return { x, y };
    const fromOrigin = compass.planePt.vectorTo(lastSnap.point);
    const [snapX, snapY] = [fromOrigin.dotProduct(compass.axes.x), fromOrigin.dotProduct(compass.axes.y)];
    const linesUpX = isXFree && !(this.indexed & LockedStates.X_BM) && Math.abs(x - snapX) <= tolerance;
    const linesUpY = isYFree && !(this.indexed & LockedStates.Y_BM) && Math.abs(y - snapY) <= tolerance;
    if (linesUpX) x = snapX;
    if (linesUpY) y = snapY;
    if (linesUpX || linesUpY) this.linedUpWith = lastSnap.point;
    // In the other mode, the offsets aren't what is locked.
    if (!isPolar) this.indexed |= (linesUpX ? LockedStates.X_BM : 0) | (linesUpY ? LockedStates.Y_BM : 0);
    return { x, y };
  }

  /** Draws a length to the last distance, or else rounds it. */
  private adjustLength(length: number, viewport: ScreenViewport): number {
    const { lastDistance } = this.fields;
    const isNear = lastDistance > 0 && Math.abs(Math.abs(length) - lastDistance) <= this.tolerance;
    if (this.trivec.axisIndexing && isNear) {
      this.indexed |= LockedStates.DIST_BM;
      return length < 0 ? -lastDistance : lastDistance;
    }
    return this.roundDistance(length, viewport) ?? length;
  }

  /** Sets the point to offsets along the axes. */
  private setPoint(x: number, y: number): void {
    const { point, rawDelta } = this;
    const { planePt, axes } = this.compass;
    const { delta, locked } = this.fields;
    delta.x = x;
    delta.y = y;
    if (Math.abs(x - rawDelta.x) < tiny && Math.abs(y - rawDelta.y) < tiny) {
      point.setFromPoint3d(this.rawPointOnPlane);
      return;
    }
    Point3d.createAdd2Scaled(axes.x, x, axes.y, y, point);
    // What is locked to the compass lies in its plane, other points stay at their height.
    if (!locked) point.addScaledInPlace(axes.z, rawDelta.z);
    else if (!this.trivec.isZLocked) delta.z = 0;
    point.addInPlace(planePt);
  }

  /** Returns the angle of the axis that the point is on while one offset is fixed at 0. The point stays on its side. */
  private getLockedAngle(): number {
    const { vector } = this;
    const { locked } = this.fields;
    const { axes } = this.compass;
    const [x, y] = [vector.dotProduct(axes.x), vector.dotProduct(axes.y)];
    if (locked & LockedStates.Y_BM) return x < 0 ? Math.PI : 0;
    if (locked & LockedStates.X_BM) return y < 0 ? -Math.PI / 2 : Math.PI / 2;
    return Math.atan2(y, x);
  }

  /** The point is at the origin: it keeps its direction. */
  fixAtOrigin(): void {
    const { fields, point, vector } = this;
    const { locked, delta } = fields;
    if (!(locked & LockedStates.DIST_BM)) fields.distance = 0;
    fields.angle = this.getLockedAngle();
    if (locked & LockedStates.XY_BM) {
      this.updateVector(fields.angle);
      this.indexed = locked & LockedStates.XY_BM;
    }
    this.compass.planePt.plusScaled(vector, fields.distance, point);
    delta.x = fields.distance * Math.cos(fields.angle);
    delta.y = fields.distance * Math.sin(fields.angle);
  }

  // Rounding

  /** Returns the nearest multiple of the step that suits the view; `undefined` without one. */
  roundDistance(distance: number, viewport: ScreenViewport): number | undefined {
    return roundOff(this.distanceRoundOff, distance, 1, this.compass.origin, viewport);
  }

  roundAngle(angle: number, distance: number, viewport: ScreenViewport): number | undefined {
    return roundOff(this.angleRoundOff, angle, distance, this.compass.origin, viewport);
  }
}

/** `lengthOfOne` is how long a step of 1 is in the world. */
function roundOff(
  { active, units }: RoundOff,
  value: number,
  lengthOfOne: number,
  place: Point3d,
  viewport: ScreenViewport,
): number | undefined {
  if (!active || units.size === 0) return undefined;
  let step = Math.min(...units);
  if (units.size > 1) {
    if (viewport.viewDelta.magnitudeXY() < step * lengthOfOne) return undefined;
    const finest = viewport.pixelsFromInches(finestStepInches) * viewport.getPixelSizeAtPoint(place);
    for (const unit of units) if (unit > step && unit * lengthOfOne < finest) step = unit;
  }
  return step > 0 ? step * Math.floor(value / step + 0.5) : undefined;
}
