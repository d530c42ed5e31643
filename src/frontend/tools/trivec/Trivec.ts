import type { Id64String } from "#core/ids/Id64.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { QoButtonEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import type { AuxCoordSystemState } from "#frontend/view/AuxCoordSystemState.ts";
import type { StandardViewId } from "#frontend/view/StandardView.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import type { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { AcsOrigin } from "./AcsOrigin.ts";
import * as planes from "./constructionPlanes.ts";
import { drawCompass, drawGuide } from "./drawCompass.ts";
import * as snaps from "./intersectSnap.ts";
import * as rotations from "./rotations.ts";
import type { ThreeAxes } from "./ThreeAxes.ts";
import { TrivecActivity } from "./TrivecActivity.ts";
import { TrivecCompass } from "./TrivecCompass.ts";
import { TrivecFields } from "./TrivecFields.ts";
import { TrivecHints } from "./TrivecHints.ts";
import { TrivecPoints } from "./TrivecPoints.ts";
import { TrivecSnaps } from "./TrivecSnaps.ts";
import {
  CompassMode,
  CurrentState,
  Flags,
  ItemField,
  type KeyinStatus,
  type LastSnapDetail,
  LockedStates,
  type RotationMode,
  type SavedState,
  type TrivecFlags,
} from "./TrivecState.ts";
import { onPostButtonEvent, onPreButtonEvent, processMotion, sendDataPoint } from "./trivecEvents.ts";

/**
 * Helps people to place exact points: by distances and angles, or by offsets, from a compass at the last point. Tools
 * ask for it with a `TrivecHintBuilder`. User interfaces with fields for its values are subclasses.
 *
 * This class lists all that it can do, one name a line. Its parts do the work.
 */
// biome-ignore format: one name a line
export class Trivec {
  readonly flags = new Flags();
  private readonly compass = new TrivecCompass(this);
  private readonly fields = new TrivecFields(this);
  private readonly points = new TrivecPoints(this, this.compass, this.fields);
  private readonly snaps = new TrivecSnaps(this);
  private readonly hints = new TrivecHints(this, this.fields);
  private readonly activity = new TrivecActivity(this, this.points, this.hints);
  private readonly acsOrigin = new AcsOrigin();

  /** The viewport that the compass belongs to. */
  currentView: ScreenViewport | undefined;
  /** Whether a tool's own origin goes before the point that people have placed. */
  contextSensitive = true;
  /** Whether points line up with the last snap. */
  snapIndexing = true;
  /** Whether points near an axis are drawn to it, and to the last distance. */
  axisIndexing = true;
  /** Whether angles are directions of the compass, such as N45°E. */
  isBearingMode = false;
  /** Whether a locked height stays for the points to come. */
  stickyZLock = false;
  /** Whether the field for what people do next has the keyboard. */
  smartKeyin = true;
  autoFocusFields = true;
  dontMoveFocus = false;
  newFocus: ItemField = ItemField.X_Item;

  // Hooks for user interfaces

  /** Whether one of the fields has the keyboard. */
  get hasInputFocus(): boolean { return false; }
  getFocusItem(): ItemField | undefined { return undefined; }
  setFocusItem(_field: ItemField): void {}
  /** Gives the keyboard to the fields. */
  grabInputFocus(): void {}
  /** Gets the keys that a tool for points leaves. Returns whether it took the key. */
  processShortcutKey(_event: KeyboardEvent): boolean { return false; }
  /** Called when a field has another value, or is locked or free. */
  onFieldValueChange(_field: ItemField): void {}
  onFieldKeyinStatusChange(_field: ItemField): void {}
  onCompassModeChange(): void {}
  onRotationModeChange(): void {}

  // When it moves points

  get currentState(): CurrentState { return this.activity.state; }
  set currentState(state: CurrentState) { this.activity.state = state; }
  /** Even while a tool has switched it off. */
  get isEnabled(): boolean { return this.currentState > CurrentState.NotEnabled; }
  get isActive(): boolean { return this.currentState === CurrentState.Active; }
  get isInactive(): boolean { return this.currentState === CurrentState.Inactive; }
  /** Begins to move points, if there is a view to do so. Returns `false` always. */
  upgradeToActiveState(): boolean { this.activity.activate(); return false; }
  downgradeInactiveState(): void { this.activity.deactivate(); }
  /** Switches the aid on again after a tool has switched it off. */
  reactivate(): void { this.activity.reactivate(); }
  /** Forgets what the last tool has set up. */
  clearContext(): void { this.activity.clearContext(); }
  readonly savedStateViewTool = this.activity.savedForViewTool;
  readonly savedStateInputCollector = this.activity.savedForInputCollector;
  saveState(buffer: SavedState): void { this.activity.save(buffer); }
  restoreState(buffer: SavedState): void { this.activity.restore(buffer); }
  onPrimitiveToolInstall(isSameTool: boolean): void { this.activity.onPrimitiveToolInstall(isSameTool); }
  onInputCollectorInstall(): void { this.activity.onInputCollectorInstall(); }
  onInputCollectorExit(): void { this.activity.resume(this.savedStateInputCollector); }
  onViewToolInstall(): void { this.activity.onViewToolInstall(); }
  onViewToolExit(): void { this.activity.resume(this.savedStateViewTool); }
  onSelectedViewportChanged(previous?: ScreenViewport, current?: ScreenViewport): void {
    this.activity.onSelectedViewportChanged(previous, current);
  }

  // Wishes of tools

  readonly published = this.hints.published;
  /** Does what tools have asked for since the last time. */
  processHints(): void { this.hints.process(); }
  /** Asks for something of the compass, and does it. */
  setContext(flags: TrivecFlags): void { this.published.flags |= flags; this.processHints(); }
  onEventCommon(): void { this.hints.onEvent(); }

  // Events of tools

  /** Moves a point in place to where people mean it. Returns whether it did, or would have. */
  adjustPoint(point: Point3d, viewport: ScreenViewport, fromSnap: boolean): boolean {
    return this.points.adjust(point, viewport, fromSnap);
  }
  /** Called before the tools get a button. Returns whether it was only for the aid. */
  onPreButtonEvent(event: QoButtonEvent): boolean { return onPreButtonEvent(this, event); }
  /** The point that people have placed is the next origin, unless the tool knows a better one. Returns `false` always. */
  onPostButtonEvent(event: QoButtonEvent): boolean { onPostButtonEvent(this, event); return false; }
  /** Called after the tools have got a motion. */
  onMotion(_event: QoButtonEvent): void { this.processMotion(); }
  /** Shows in the fields where the point is now. */
  processMotion(): void { processMotion(this); }
  /** Places a point as if people had clicked there. */
  sendDataPoint(point: Point3d, viewport: ScreenViewport): Promise<void> { return sendDataPoint(point, viewport); }
  /** Shows again what the next point of the tool would do. */
  refreshDecorationsAndDynamics(): void {
    this.currentView?.invalidateDecorations();
    ToolServices.toolAdmin.simulateMotionEvent();
  }
  requestInputFocus(): void {
    if (!this.isEnabled) return;
    this.upgradeToActiveState();
    this.grabInputFocus();
    this.refreshDecorationsAndDynamics();
  }

  // The compass

  readonly axes = this.compass.axes;
  /** The axes that the rotation mode `Context` goes back to. */
  readonly baseAxes = this.compass.baseAxes;
  /** The axes that are shown while the compass turns. */
  readonly lastAxes = this.compass.lastAxes;
  readonly origin = this.compass.origin;
  readonly planePt = this.compass.planePt;
  get _compassSizeInches(): number { return this.compass.sizeInches; }
  set _compassSizeInches(inches: number) { this.compass.sizeInches = inches; }
  /** How far the compass has turned, from 0 to 1. */
  get _percentChanged(): number { return this.compass.percentChanged; }
  get compassMode(): CompassMode { return this.compass.mode; }
  setCompassMode(mode: CompassMode): void { this.compass.setMode(mode); }
  changeCompassMode(): void { this.compass.changeMode(); }
  get rotationMode(): RotationMode { return this.compass.rotationMode; }
  setRotationMode(mode: RotationMode): void { this.compass.setRotationMode(mode); }
  /** Sets the mode that the compass goes back to after a tool. */
  changeBaseRotationMode(mode: RotationMode): void { this.compass.changeBaseRotationMode(mode); }
  /** Returns the rotation of the compass, as rows. */
  getRotation(result?: Matrix3d): Matrix3d { return this.axes.toMatrix3d(result); }
  getBaseRotation(): Matrix3d { return this.baseAxes.toMatrix3d(); }
  /** Turns the compass to what its rotation mode says. Unless forced, it stays while a direction is locked. */
  updateRotation(isForced = false): void { this.compass.updateRotation(isForced); }
  /** Updates the rotation if something has changed since, such as the view that it follows. */
  checkRotation(): void { this.compass.checkRotation(); }
  /** Turns the compass to axes of its own, which are the rows of a matrix. */
  setContextRotation(rotation: Matrix3d, isLocked: boolean, animate: boolean): void {
    this.compass.setContextRotation(rotation, isLocked, animate);
  }
  /** Completes axes whose x is given: y is chosen so that people look at the plane as squarely as possible. */
  getBestViewedRotationFromXVector(axes: ThreeAxes, viewport: ScreenViewport): void { this.compass.completeFromX(axes, viewport); }
  /** Turns axes to one of the planes of their coordinate system. */
  accountForAuxRotationPlane(axes: ThreeAxes, plane: RotationMode): void { rotations.accountForAuxRotationPlane(axes, plane); }
  /**
   * Writes the normal of the plane through a vector that faces the eye most. Returns `false` when all such planes are
   * seen from the side.
   */
  planeByVectorAndView(normal: Vector3d, vector: Vector3d, viewport: ScreenViewport): boolean {
    return rotations.planeByVectorAndView(normal, vector, viewport);
  }
  /** Puts the compass into the middle of a view, unless something is locked to where it is. */
  setDefaultOrigin(viewport: ScreenViewport | undefined): void { this.compass.setDefaultOrigin(viewport); }
  /** Writes a point of the plane that points lie on. Returns whether a locked height lifts it off the origin. */
  getCompassPlanePoint(point: Point3d, viewport: ScreenViewport): boolean { return this.compass.getPlanePoint(point, viewport); }
  /** From the compass, whose radius is 1, to the world. It is as large in the view whatever the zoom. */
  getDisplayTransform(viewport: ScreenViewport): Transform { return this.compass.getDisplayTransform(viewport); }

  // The fields

  /** The vector from the origin to the point, along the axes. */
  readonly delta = this.fields.delta;
  /** In metres. */
  get _distance(): number { return this.fields.distance; }
  /** From the x axis, in radians. */
  get _angle(): number { return this.fields.angle; }
  get _lastDistance(): number { return this.fields.lastDistance; }
  /** The fields of the present mode that people fill in, besides the height. */
  get shownFields(): readonly ItemField[] { return this.fields.shown; }
  getValueByIndex(field: ItemField): number { return this.fields.getValueByIndex(field); }
  setValueByIndex(field: ItemField, value: number): void { this.fields.setValueByIndex(field, value); }
  readonly _keyinStatus = this.fields.keyinStatus;
  getKeyinStatus(field: ItemField): KeyinStatus { return this._keyinStatus[field]; }
  setKeyinStatus(field: ItemField, status: KeyinStatus): void { this.fields.setKeyinStatus(field, status); }
  /** How far the cursor may stray from an axis while somebody types, in metres. */
  get _threshold(): number { return this.fields.threshold; }
  /**
   * Takes what people have typed into a field: a text or its value. It is locked until the next point. An empty text
   * has the field follow the cursor again. Returns `false` for a text without a value, after a message if it is final.
   */
  processFieldInput(field: ItemField, input: string | number, isFinal: boolean): boolean {
    return this.fields.processInput(field, input, isFinal);
  }
  /** Returns a typed value in metres or radians; `undefined` for a text that has none. */
  parseFieldValue(field: ItemField, text: string): number | undefined { return this.fields.parse(field, text); }
  /** Whether a key can be part of a field's value. */
  itemFieldInputIsValid(key: string, field: ItemField): boolean { return this.fields.isInputValid(key, field); }
  /** Returns the text of an angle in radians. */
  stringFromAngle(angle: number): string { return this.fields.stringFromAngle(angle); }
  getAngleFormatter(): FormatterSpec | undefined { return this.fields.getAngleFormatter(); }

  // Locks

  get locked(): LockedStates { return this.fields.locked; }
  set locked(locked: LockedStates) { this.fields.locked = locked; }
  readonly _fieldLocked = this.fields.isLocked;
  get isZLocked(): boolean { return this._fieldLocked[ItemField.Z_Item]; }
  getFieldLock(field: ItemField): boolean { return this._fieldLocked[field]; }
  setFieldLock(field: ItemField, isLocked: boolean): void { this.fields.setFieldLock(field, isLocked); }
  _lockFieldInternal(field: ItemField): void { this.fields.lock(field); }
  _unlockFieldInternal(field: ItemField): void { this.fields.unlock(field); }
  unlockAllFields(): void { this.fields.unlockAll(); }
  distanceLock(synchText: boolean, saveInHistory: boolean): void { this.fields.distanceLock(synchText, saveInHistory); }
  /** Locks the direction in which the point lies. */
  angleLock(): void { this.fields.angleLock(); }
  /** Locks the direction or frees it. */
  doLockAngle(isSnapped: boolean): void { this.fields.doLockAngle(isSnapped); }

  // Values of before

  readonly _savedAngles = this.fields.savedAngles;
  readonly _savedDistances = this.fields.savedDistances;
  /** Directions along the axes need no memory. */
  saveAngle(value: number): void { this.fields.saveAngle(value); }
  saveDistance(value: number): void { this.fields.saveDistance(value); }
  saveCoordinate(field: ItemField): void { this.fields.saveCoordinate(field); }
  saveLockedCoords(): void { this.fields.saveLockedCoords(); }
  getSavedAngle(next: boolean): number | undefined { return this._savedAngles.recall(next); }
  getSavedDistance(next: boolean): number | undefined { return this._savedDistances.recall(next); }
  /** Takes a value of before into a field, and locks it. */
  getSavedValue(field: ItemField, next: boolean): void { this.fields.getSavedValue(field, next); }

  // The point

  /** The point for the tool. */
  readonly point = this.points.point;
  readonly _rawPoint = this.points.rawPoint;
  readonly _rawPointOnPlane = this.points.rawPointOnPlane;
  /** The vector from the origin to the cursor, along the axes. */
  readonly _rawDelta = this.points.rawDelta;
  /** From the origin towards the point, of length 1. */
  readonly vector = this.points.vector;
  updateVector(angle: number): void { this.points.updateVector(angle); }
  /** What the point was drawn to by itself. */
  get indexed(): LockedStates { return this.points.indexed; }
  set indexed(indexed: LockedStates) { this.points.indexed = indexed; }
  /** How near an axis or a snap draws points to it, in metres. */
  get _tolerance(): number { return this.points.tolerance; }
  readonly _distanceRoundOff = this.points.distanceRoundOff;
  readonly _angleRoundOff = this.points.angleRoundOff;
  /** Returns the nearest multiple of the step that suits the view; `undefined` without one. */
  applyDistanceRoundOff(distance: number, viewport: ScreenViewport): number | undefined {
    return this.points.roundDistance(distance, viewport);
  }
  applyAngleRoundOff(angle: number, distance: number, viewport: ScreenViewport): number | undefined {
    return this.points.roundAngle(angle, distance, viewport);
  }
  /** Computes the point and the values of the fields from the raw point. */
  fixPoint(viewport: ScreenViewport): void {
    if (this.compassMode === CompassMode.Polar) this.fixPointPolar(viewport);
    else this.fixPointRectangular(viewport);
  }
  fixPointPolar(viewport: ScreenViewport): void { this.points.fixPolar(viewport); }
  fixPointRectangular(viewport: ScreenViewport): void { this.points.fixRectangular(viewport); }
  /** The point is at the origin: it keeps its direction. */
  handleDegeneratePolarCase(): void { this.points.fixAtOrigin(); }
  /** Whether the compass shows something about the point. */
  needsRefresh(): boolean { return this.indexed !== LockedStates.NONE_LOCKED || this.points.linedUpWith !== undefined; }
  /**
   * Writes where the line of sight through a point meets a plane; with `perpendicular`, the nearest point of the plane.
   * Fails for a plane that is seen from the side.
   */
  readonly constructionPlane = planes.constructionPlane;
  /** Brings a point to a plane; snaps stay where they are. Returns whether the point is on the plane then. */
  readonly softConstructionPlane = planes.softConstructionPlane;
  /** Brings a point to a plane, snaps to the nearest place there. */
  readonly hardConstructionPlane = planes.hardConstructionPlane;

  // Snaps

  get _lastSnapDetail(): LastSnapDetail | undefined { return this.snaps.last; }
  set _lastSnapDetail(snap: LastSnapDetail | undefined) { this.snaps.last = snap; }
  /** Remembers what people have snapped to, for later points to line up with; a second visit takes it back. */
  updateLastSnapDetail(viewport: ScreenViewport, fromSnap: boolean): void { this.snaps.update(viewport, fromSnap); }
  /** Moves a snap along its curve to where that meets what is locked. Returns `false` always. */
  onSnap(snap: SnapDetail): boolean { this.snaps.moveToLocked(snap); return false; }
  /** Ends the tentative point. Returns whether it was on a snap. */
  clearTentative(): boolean {
    const { tentativePoint } = ToolServices;
    const wasSnapped = tentativePoint.isActive && tentativePoint.isSnapped;
    tentativePoint.clear(true);
    return wasSnapped;
  }
  /** Move a snap along its curve to where people see that cross a line, a circle, or another curve. */
  intersectLine(snap: SnapDetail, origin: Point3d, direction: Vector3d): void {
    if (this.currentView) snaps.intersectLine(this.currentView, snap, origin, direction);
  }
  intersectCircle(snap: SnapDetail, center: Point3d, normal: Vector3d, radius: number): void {
    if (this.currentView) snaps.intersectCircle(this.currentView, snap, center, normal, radius);
  }
  intersectXYCurve(snap: SnapDetail, other: CurvePrimitive, usePointOnSnap: boolean): void {
    if (this.currentView) snaps.intersectXYCurve(this.currentView, snap, other, usePointOnSnap);
  }

  // Views

  /** Returns the axes of a standard view as rows. With `useACS` they are those of the view's coordinate system. */
  static getStandardRotation(id: StandardViewId, viewport: ScreenViewport | undefined, useACS: boolean, result?: Matrix3d): Matrix3d {
    return rotations.getStandardRotation(id, viewport, useACS, result);
  }
  /** Returns a rotation whose x axis runs along the curve of a snap and whose z axis faces the eye. */
  static getSnapRotation(snap: SnapDetail, viewport?: ScreenViewport, result?: Matrix3d): Matrix3d | undefined {
    return rotations.getSnapRotation(snap, viewport, result);
  }
  /** Returns the axes in which people work in a view, as rows. */
  static getCurrentOrientation(viewport: ScreenViewport | undefined, checkTrivec: boolean, checkACS: boolean, result?: Matrix3d): Matrix3d {
    return rotations.getCurrentOrientation(viewport, checkTrivec, checkACS, result);
  }
  /** Changes the coordinate system that people work in, for one view or for all spatial ones. */
  static updateAuxCoordinateSystem(acs: AuxCoordSystemState, viewport: ScreenViewport, allViews = true): void {
    rotations.updateAuxCoordinateSystem(acs, viewport, allViews);
  }

  // What it draws

  decorate(context: DecorateContext): void {
    this.acsOrigin.decorate(context);
    if (!this.isActive || context.viewport !== this.currentView) return;
    this.drawCompass(context);
    const { linedUpWith, point } = this.points;
    if (linedUpWith) drawGuide(context, linedUpWith, point);
  }
  drawCompass(context: DecorateContext): void {
    this.compass.advanceTurn(context.viewport);
    const fixed = this.indexed | this.locked;
    const isPolar = this.compassMode === CompassMode.Polar;
    drawCompass(context, this.getDisplayTransform(context.viewport), {
      isPolar,
      isOnX: (fixed & LockedStates.Y_BM) !== 0 && (isPolar || this.delta.y === 0),
      isOnY: (fixed & LockedStates.X_BM) !== 0 && (isPolar || this.delta.x === 0),
    });
  }
  /** The id of the point where a view's coordinate system begins. */
  get _acsPickId(): Id64String | undefined { return this.acsOrigin.pickId; }
  set _acsPickId(id: Id64String | undefined) { this.acsOrigin.pickId = id; }
  testDecorationHit(id: Id64String): boolean { return id === this._acsPickId; }
  /** Returns where the coordinate system of a view begins, to snap to it, if people see it. */
  getDecorationGeometry(hit: { readonly viewport: ScreenViewport }): GeometryProps[] | undefined {
    return this.acsOrigin.getGeometry(hit.viewport);
  }
}
