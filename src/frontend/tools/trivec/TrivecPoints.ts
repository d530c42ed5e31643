import { HitGeomType, SnapHeat, SnapMode } from "#common/rpc/model/SnapRequestProps.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { TentativeOrFerrix } from "#frontend/tools/locate/TentativeOrFerrix.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { getBoresiteDirection } from "./getBoresiteDirection.ts";
import { TrivecCompass } from "./TrivecCompass.ts";
import { TrivecFields } from "./TrivecFields.ts";
import { CompassMode, ItemField, KeyinStatus, type LastSnapDetail, LockedStates, RoundOff } from "./TrivecState.ts";

const tiny = 1e-9;
const planeTolerance = 1e-5;
/** Two millimetres on the screen: finer steps can't be pointed at. */
const finestStepInches = 0.0787402;

/** The part of the aid that turns the point under the cursor into the one that people mean. */
export abstract class TrivecPoints extends TrivecFields {
  readonly _distanceRoundOff = new RoundOff();
  readonly _angleRoundOff = new RoundOff();
  _lastSnapDetail: LastSnapDetail | undefined;
  /** Whether points line up with the last snap. */
  snapIndexing = true;
  /** Whether points near an axis are drawn to it, and to the last distance. */
  axisIndexing = true;
  /** The earlier snap that the point lines up with. */
  protected linedUpWith: Point3d | undefined;
  /** Whether the raw point is that of a snap. */
  private isRawPointSnapped = false;

  /** Computes the point and the values of the fields from the raw point. */
  fixPoint(viewport: ScreenViewport): void {
    if (this.compassMode === CompassMode.Polar) this.fixPointPolar(viewport);
    else this.fixPointRectangular(viewport);
  }

  protected setRawPoint(point: XYAndZ, isSnapped: boolean): void {
    this._rawPoint.setFromPoint3d(point);
    this.isRawPointSnapped = isSnapped;
  }

  /** Brings the raw point to the plane of the compass, and measures it there. */
  private projectRawPoint(viewport: ScreenViewport): void {
    const { _rawPoint, _rawPointOnPlane, planePt, axes, isRawPointSnapped } = this;
    this.getCompassPlanePoint(planePt, viewport);
    const args = [_rawPointOnPlane, _rawPoint, planePt, axes.z, viewport, isRawPointSnapped] as const;
    this.flags.pointIsOnPlane = this.isZLocked
      ? this.hardConstructionPlane(...args)
      : this.softConstructionPlane(...args);
    const fromOrigin = planePt.vectorTo(_rawPointOnPlane);
    this._rawDelta.set(fromOrigin.dotProduct(axes.x), fromOrigin.dotProduct(axes.y), fromOrigin.dotProduct(axes.z));
    if (!this.isZLocked) this.delta.z = this._rawDelta.z;
  }

  fixPointPolar(viewport: ScreenViewport): void {
    this.projectRawPoint(viewport);
    const { locked } = this;
    const isAngleLocked = (locked & LockedStates.ANGLE_BM) !== 0;
    const { x, y } = this.lineUp(viewport);
    if (Math.hypot(x, y) < tiny && !isAngleLocked) {
      this.handleDegeneratePolarCase();
      return;
    }
    const wantsRounding = this.isFree && !this.linedUpWith;
    if (isAngleLocked) this._angle = this.getLockedAngle();
    else {
      const angle = Math.atan2(y, x);
      const rounded =
        wantsRounding && !this.indexed ? this.applyAngleRoundOff(angle, Math.hypot(x, y), viewport) : undefined;
      this._angle = rounded ?? angle;
    }
    this.updateVector(this._angle);
    if (!(locked & LockedStates.DIST_BM)) {
      this._distance = x * Math.cos(this._angle) + y * Math.sin(this._angle);
      if (wantsRounding) this._distance = this.adjustLength(this._distance, viewport);
    }
    this.setPoint(this._distance * Math.cos(this._angle), this._distance * Math.sin(this._angle));
  }

  fixPointRectangular(viewport: ScreenViewport): void {
    this.projectRawPoint(viewport);
    const { locked, delta } = this;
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
    this._distance = Math.hypot(delta.x, delta.y);
    if (this._distance > tiny) this._angle = Math.atan2(delta.y, delta.x);
    this.updateVector(this._angle);
    const isAcross = Math.abs(this._rawDelta.y) > Math.abs(this._rawDelta.x);
    this.newFocus = isAcross ? ItemField.Y_Item : ItemField.X_Item;
  }

  /** Whether the point may be moved to where it lines up with something. Snaps say exactly what is meant. */
  private get isFree(): boolean {
    return this.isActive && !this.isRawPointSnapped && !this.flags.indexLocked;
  }

  /** Draws the raw point to an axis, or to where it lines up with the last snap. */
  private lineUp(viewport: ScreenViewport): { readonly x: number; readonly y: number } {
    const { _rawDelta, locked, indexed: indexedBefore, _lastSnapDetail } = this;
    let { x, y } = _rawDelta;
    this.indexed = LockedStates.NONE_LOCKED;
    this.linedUpWith = undefined;
    const isPolar = this.compassMode === CompassMode.Polar;
    if (!this.isFree || (isPolar && locked & LockedStates.ANGLE_BM)) return { x, y };
    const tolerance = this._tolerance;
    // While somebody types, the point stays on its axis.
    const isTyping = this._keyinStatus.includes(KeyinStatus.Partial);
    const isNear = (offset: number, along: number, bit: LockedStates) => {
      const isHeld = isTyping && (indexedBefore & bit) !== 0;
      return Math.abs(offset) <= Math.min(isHeld ? Math.max(tolerance, this._threshold) : tolerance, Math.abs(along));
    };
    const [isXFree, isYFree] = [!(locked & LockedStates.X_BM), !(locked & LockedStates.Y_BM)];
    if (this.axisIndexing && isYFree && isNear(y, x, LockedStates.Y_BM)) {
      y = 0;
      this.indexed = LockedStates.Y_BM;
    } else if (this.axisIndexing && isXFree && isNear(x, y, LockedStates.X_BM)) {
      x = 0;
      this.indexed = LockedStates.X_BM;
    }
    if (!this.snapIndexing || !_lastSnapDetail || viewport !== this.currentView) return { x, y };
    const fromOrigin = this.planePt.vectorTo(_lastSnapDetail.point);
    const [snapX, snapY] = [fromOrigin.dotProduct(this.axes.x), fromOrigin.dotProduct(this.axes.y)];
    const linesUpX = isXFree && !(this.indexed & LockedStates.X_BM) && Math.abs(x - snapX) <= tolerance;
    const linesUpY = isYFree && !(this.indexed & LockedStates.Y_BM) && Math.abs(y - snapY) <= tolerance;
    if (linesUpX) x = snapX;
    if (linesUpY) y = snapY;
    if (linesUpX || linesUpY) this.linedUpWith = _lastSnapDetail.point;
    // In the other mode, the offsets aren't what is locked.
    if (!isPolar) this.indexed |= (linesUpX ? LockedStates.X_BM : 0) | (linesUpY ? LockedStates.Y_BM : 0);
    return { x, y };
  }

  /** Draws a length to the last distance, or else rounds it. */
  private adjustLength(length: number, viewport: ScreenViewport): number {
    const { _lastDistance } = this;
    if (this.axisIndexing && _lastDistance > 0 && Math.abs(Math.abs(length) - _lastDistance) <= this._tolerance) {
      this.indexed |= LockedStates.DIST_BM;
      return length < 0 ? -_lastDistance : _lastDistance;
    }
    return this.applyDistanceRoundOff(length, viewport) ?? length;
  }

  /** Sets the point to offsets along the axes. */
  private setPoint(x: number, y: number): void {
    const { point, delta, _rawDelta, planePt, axes } = this;
    delta.x = x;
    delta.y = y;
    if (Math.abs(x - _rawDelta.x) < tiny && Math.abs(y - _rawDelta.y) < tiny) {
      point.setFromPoint3d(this._rawPointOnPlane);
      return;
    }
    Point3d.createAdd2Scaled(axes.x, x, axes.y, y, point);
    // What is locked to the compass lies in its plane, other points stay at their height.
    if (!this.isAnythingLocked) point.addScaledInPlace(axes.z, _rawDelta.z);
    else if (!this.isZLocked) delta.z = 0;
    point.addInPlace(planePt);
  }

  /** With one offset fixed at 0, the point is on the other axis, on the side where it was. */
  private getLockedAngle(): number {
    const { locked, axes, vector } = this;
    const [x, y] = [vector.dotProduct(axes.x), vector.dotProduct(axes.y)];
    if (locked & LockedStates.Y_BM) return x < 0 ? Math.PI : 0;
    if (locked & LockedStates.X_BM) return y < 0 ? -Math.PI / 2 : Math.PI / 2;
    return Math.atan2(y, x);
  }

  /** The point is at the origin: it keeps its direction. */
  handleDegeneratePolarCase(): void {
    const { locked, point, planePt, vector } = this;
    if (!(locked & LockedStates.DIST_BM)) this._distance = 0;
    this._angle = this.getLockedAngle();
    if (locked & LockedStates.XY_BM) {
      this.updateVector(this._angle);
      this.indexed = locked & LockedStates.XY_BM;
    }
    planePt.plusScaled(vector, this._distance, point);
    this.delta.x = this._distance * Math.cos(this._angle);
    this.delta.y = this._distance * Math.sin(this._angle);
  }

  // Planes

  /**
   * Writes where the line of sight through a point meets a plane; with `perpendicular`, the nearest point of the plane.
   * Fails for a plane that is seen from the side.
   */
  constructionPlane(
    out: Point3d,
    point: XYAndZ,
    planePoint: Point3d,
    normal: Vector3d,
    viewport: ScreenViewport,
    perpendicular: boolean,
  ): CorvaneStatus {
    const from = Point3d.createFrom(point);
    const direction = perpendicular ? normal : getBoresiteDirection(from, viewport);
    const slope = direction.dotProduct(normal);
    if (Math.abs(slope) < 1e-3) return CorvaneStatus.ERROR;
    from.plusScaled(direction, from.vectorTo(planePoint).dotProduct(normal) / slope, out);
    return CorvaneStatus.SUCCESS;
  }

  /** Brings a point to a plane; snaps stay where they are. Returns whether the point is on the plane then. */
  softConstructionPlane(
    out: Point3d,
    point: XYAndZ,
    planePoint: Point3d,
    normal: Vector3d,
    viewport: ScreenViewport,
    isSnap: boolean,
  ): boolean {
    if (isSnap && viewport.view.is3d()) {
      out.setFromPoint3d(point);
      return Math.abs(planePoint.vectorTo(point).dotProduct(normal)) < planeTolerance;
    }
    return this.projectToPlane(out, point, planePoint, normal, viewport, false);
  }

  /** Brings a point to a plane, snaps to the nearest place there. */
  hardConstructionPlane(
    out: Point3d,
    point: XYAndZ,
    planePoint: Point3d,
    normal: Vector3d,
    viewport: ScreenViewport,
    isSnap: boolean,
  ): boolean {
    this.projectToPlane(out, point, planePoint, normal, viewport, isSnap);
    return true;
  }

  private projectToPlane(
    out: Point3d,
    point: XYAndZ,
    planePoint: Point3d,
    normal: Vector3d,
    viewport: ScreenViewport,
    perpendicular: boolean,
  ): boolean {
    if (!viewport.view.is3d()) {
      out.setFromPoint3d(point);
      return true;
    }
    if (this.constructionPlane(out, point, planePoint, normal, viewport, perpendicular) === CorvaneStatus.SUCCESS)
      return true;
    // Seen from the side, the plane is a line: the point goes to the nearest place on it.
    this.constructionPlane(out, point, planePoint, viewport.rotation.rowZ(), viewport, false);
    this.constructionPlane(out, out, planePoint, normal, viewport, true);
    return false;
  }

  // Rounding

  /** Returns the nearest multiple of the step that suits the view; `undefined` without one. */
  applyDistanceRoundOff(distance: number, viewport: ScreenViewport): number | undefined {
    return this.roundOff(this._distanceRoundOff, distance, 1, viewport);
  }

  applyAngleRoundOff(angle: number, distance: number, viewport: ScreenViewport): number | undefined {
    return this.roundOff(this._angleRoundOff, angle, distance, viewport);
  }

  /** `lengthOfOne` is how long a step of 1 is in the world. */
  private roundOff(
    { active, units }: RoundOff,
    value: number,
    lengthOfOne: number,
    viewport: ScreenViewport,
  ): number | undefined {
    if (!active || units.size === 0) return undefined;
    let step = Math.min(...units);
    if (units.size > 1) {
      if (viewport.viewDelta.magnitudeXY() < step * lengthOfOne) return undefined;
      const finest = viewport.pixelsFromInches(finestStepInches) * viewport.getPixelSizeAtPoint(this.origin);
      for (const unit of units) if (unit > step && unit * lengthOfOne < finest) step = unit;
    }
    return step > 0 ? step * Math.floor(value / step + 0.5) : undefined;
  }

  // Snaps

  /** Remembers what people have snapped to, for later points to line up with; a second visit takes it back. */
  updateLastSnapDetail(viewport: ScreenViewport, fromSnap: boolean): void {
    if (!this.snapIndexing || !this.axisIndexing || this.flags.indexLocked || this.isAnythingLocked) {
      this._lastSnapDetail = undefined;
      return;
    }
    const last = this._lastSnapDetail;
    if (!fromSnap) {
      if (last?.deselect) this._lastSnapDetail = undefined;
      else if (last) last.deselect = false;
      return;
    }
    const snap = TentativeOrFerrix.getCurrentSnap();
    if (!snap || snap.snapPoint.isAlmostEqual(this.origin)) return;
    if (last && last.sourceId === snap.sourceId && last.point.isAlmostEqual(snap.snapPoint)) {
      if (last.deselect === false) last.deselect = true;
      return;
    }
    const { tentativePoint } = ToolServices;
    const isTentative = tentativePoint.isActive && tentativePoint.isSnapped;
    if (last?.isTentative && !isTentative) return;
    const matrix = TrivecCompass.getSnapRotation(snap, viewport);
    if (!matrix) return;
    this._lastSnapDetail = { point: snap.snapPoint.clone(), matrix, sourceId: snap.sourceId, isTentative };
  }

  /** Moves a snap along its curve to where that meets what is locked. */
  onSnap(snap: SnapDetail): boolean {
    const { locked, origin, planePt, axes, delta } = this;
    if (!this.isActive || !locked || snap.snapMode !== SnapMode.Nearest || !snap.primitive) return false;
    const isRectangular = this.compassMode === CompassMode.Rectangular;
    if (locked === LockedStates.VEC_BM) this.intersectLine(snap, origin, this.vector);
    else if (locked === LockedStates.X_BM)
      this.intersectLine(snap, isRectangular ? planePt.plusScaled(axes.x, delta.x) : origin, axes.y);
    else if (locked === LockedStates.Y_BM)
      this.intersectLine(snap, isRectangular ? planePt.plusScaled(axes.y, delta.y) : origin, axes.x);
    else if (locked === LockedStates.DIST_BM) this.intersectCircle(snap, origin, axes.z, Math.abs(this._distance));
    return false;
  }

  intersectLine(snap: SnapDetail, origin: Point3d, direction: Vector3d): void {
    this.intersectXYCurve(snap, LineSegment3d.create(origin, origin.plus(direction)), true);
  }

  intersectCircle(snap: SnapDetail, center: Point3d, normal: Vector3d, radius: number): void {
    const frame = Matrix3d.createRigidHeadsUp(normal);
    const [x, y] = [frame.columnX().scale(radius), frame.columnY().scale(radius)];
    this.intersectXYCurve(snap, Arc3d.create(center, x, y, AngleSweep.create360()), false);
  }

  /**
   * Moves a snap to where its curve crosses another one, as seen in the view: with `usePointOnSnap` to the point on its
   * own curve, else to that on the other one.
   */
  intersectXYCurve(snap: SnapDetail, other: CurvePrimitive, usePointOnSnap: boolean): void {
    const { currentView } = this;
    const curve = snap.getCurvePrimitive();
    if (!currentView || !curve || snap.geomType === HitGeomType.Point) return;
    const [first, second] = usePointOnSnap ? [curve, other] : [other, curve];
    const toView = currentView.worldToViewMap.transform0;
    const reference = currentView.worldToView(snap.snapPoint);
    let [nearest, found] = [Infinity, undefined as Point3d | undefined];
    for (const { detailA } of CurveCurve.intersectionProjectedXYPairs(toView, first, true, second, true)) {
      const distance = currentView.worldToView(detailA.point).distanceSquaredXY(reference);
      if (distance < nearest) [nearest, found] = [distance, detailA.point];
    }
    if (!found) return;
    for (const point of [snap.snapPoint, snap.adjustedPoint, snap.hitPoint]) point.setFromPoint3d(found);
    snap.heat = SnapHeat.NotInRange;
  }
}
