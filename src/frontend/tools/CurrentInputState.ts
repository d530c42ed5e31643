import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import {
  CoordSource,
  InputSource,
  QoButton,
  type QoButtonEvent,
  QoButtonState,
  QoModifierKeys,
  type QoTouchEvent,
} from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ToolSettings } from "./input/ToolSettings.ts";
import { TentativeOrFerrix } from "./locate/TentativeOrFerrix.ts";

/** Where the cursor is and what is held down. Makes the events for tools. */
export class CurrentInputState {
  readonly button = [new QoButtonState(), new QoButtonState(), new QoButtonState()];
  lastButton: QoButton = QoButton.Data;
  /** In the world, adjusted by locks. */
  readonly point = Point3d.createZero();
  /** In the world, exactly under the cursor. */
  readonly rawPoint = Point3d.createZero();
  readonly viewPoint = Point3d.createZero();
  private _viewport: ScreenViewport | undefined;
  qualifiers: QoModifierKeys = QoModifierKeys.None;
  inputSource: InputSource = InputSource.Unknown;
  /** Runs while further taps would count to the last one. */
  touchTapTimer: ReturnType<typeof setTimeout> | undefined;
  touchTapCount: number | undefined;
  /** The fingers that were put down and haven't moved yet. */
  lastTouchStart: QoTouchEvent | undefined;

  /** The viewport under the cursor; `undefined` after it was closed. */
  get viewport(): ScreenViewport | undefined {
    return this._viewport?.isDisposed ? undefined : this._viewport;
  }

  set viewport(viewport: ScreenViewport | undefined) {
    this._viewport = viewport;
  }

  clearKeyQualifiers(): void {
    this.qualifiers = QoModifierKeys.None;
  }

  setKeyQualifiers(event: MouseEvent | KeyboardEvent | TouchEvent): void {
    this.qualifiers =
      (event.ctrlKey || event.metaKey ? QoModifierKeys.Control : 0) |
      (event.shiftKey ? QoModifierKeys.Shift : 0) |
      (event.altKey ? QoModifierKeys.Alt : 0);
  }

  // Presses

  isDragging(button: QoButton): boolean {
    return this.button[button].isDragging;
  }

  isAnyDragging(): boolean {
    return this.button.some(({ isDragging }) => isDragging);
  }

  onStartDrag(button: QoButton): void {
    this.button[button].isDragging = true;
  }

  /** Notes a press. `time` is in milliseconds since the page was opened. */
  onButtonDown(button: QoButton, time = performance.now()): void {
    const { viewport, rawPoint, viewPoint } = this;
    const state = this.button[button];
    let isDoubleClick = false;
    if (viewport) {
      const before = viewport.worldToView(state.downRawPt);
      before.z = viewPoint.z;
      const isSoon = time - state.downTime < ToolSettings.doubleClickTimeout.milliseconds;
      const tolerance = viewport.pixelsFromInches(ToolSettings.doubleClickToleranceInches);
      isDoubleClick = isSoon && before.distance(viewPoint) < tolerance;
    }
    state.init(this.point, rawPoint, time, true, isDoubleClick, false, this.inputSource);
    this.lastButton = button;
  }

  onButtonUp(button: QoButton): void {
    const state = this.button[button];
    state.isDown = false;
    state.isDragging = false;
    this.lastButton = button;
  }

  /** Whether a press has become a drag: it was long enough, and has moved far enough. */
  isStartDrag(button: QoButton, time = performance.now()): boolean {
    const { viewport, viewPoint } = this;
    const state = this.button[button];
    if (this.isAnyDragging() || !state.isDown || !viewport) return false;
    if (time - state.downTime <= ToolSettings.startDragDelay.milliseconds) return false;
    const down = viewport.worldToView(state.downRawPt);
    const distance = Math.abs(viewPoint.x - down.x) + Math.abs(viewPoint.y - down.y);
    return distance > viewport.pixelsFromInches(ToolSettings.startDragDistanceInches);
  }

  // Points

  /** Takes the point under the cursor. Its depth is that of the middle of the view. */
  fromPoint(viewport: ScreenViewport, point: XAndY, inputSource: InputSource): void {
    this.viewport = viewport;
    this.viewPoint.set(point.x, point.y, viewport.npcToView({ x: 0.5, y: 0.5, z: 0.5 }).z);
    viewport.viewToWorld(this.viewPoint, this.rawPoint);
    this.point.setFromPoint3d(this.rawPoint);
    this.inputSource = inputSource;
  }

  fromButton(viewport: ScreenViewport, point: XAndY, inputSource: InputSource, applyLocks: boolean): void {
    this.fromPoint(viewport, point, inputSource);
    ToolServices.toolAdmin.adjustPoint(this.point, viewport, true, applyLocks);
  }

  // Events

  toEvent(event: QoButtonEvent, useSnap: boolean): void {
    let [point, viewport] = [this.point, this.viewport];
    let coordsFrom: CoordSource = CoordSource.User;
    if (useSnap) {
      const snap = TentativeOrFerrix.getCurrentSnap(false);
      const { tentativePoint } = ToolServices;
      if (snap) {
        if (snap.isHot) coordsFrom = CoordSource.ElemSnap;
        point = snap.isPointAdjusted ? snap.adjustedPoint : snap.getPoint();
        viewport = snap.viewport;
      } else if (tentativePoint.isActive) {
        coordsFrom = CoordSource.TentativePoint;
        point = tentativePoint.getPoint();
        viewport = tentativePoint.viewport;
      }
    }
    const state = this.button[this.lastButton];
    event.init({
      point,
      rawPoint: this.rawPoint,
      viewPoint: this.viewPoint,
      viewport,
      coordsFrom,
      keyModifiers: this.qualifiers,
      button: this.lastButton,
      isDown: state.isDown,
      isDoubleClick: state.isDoubleClick,
      isDragging: state.isDragging,
      inputSource: this.inputSource,
    });
  }

  toEventFromLastDataPoint(event: QoButtonEvent): void {
    const { viewport } = this;
    const state = this.button[QoButton.Data];
    event.init({
      point: state.downUorPt,
      rawPoint: state.downRawPt,
      viewPoint: viewport?.worldToView(state.downRawPt) ?? Point3d.createZero(),
      viewport,
      keyModifiers: this.qualifiers,
      button: QoButton.Data,
      isDown: state.isDown,
      isDoubleClick: state.isDoubleClick,
      isDragging: state.isDragging,
      inputSource: state.inputSource,
    });
  }

  /** Keeps the point of a press as the tool got it, with snaps. */
  updateDownPoint(event: QoButtonEvent): void {
    this.button[event.button].downUorPt.setFromPoint3d(event.point);
  }

  /** Moves an event to where its button was pressed. */
  changeButtonToDownPoint(event: QoButtonEvent): void {
    const { downUorPt, downRawPt } = this.button[event.button];
    event.point.setFromPoint3d(downUorPt);
    event.rawPoint.setFromPoint3d(downRawPt);
    event.viewport?.worldToView(downRawPt, event.viewPoint);
  }
}
