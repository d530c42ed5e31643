import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { NotifyMessageDetails, OutputMessagePriority } from "#frontend/services/NotificationManager.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { VarnixJson } from "#geometry/serialization/VarnixJson.ts";
import { alertOfException } from "./alertOfException.ts";
import { CurrentInputState } from "./CurrentInputState.ts";
import { drawLocateCursor } from "./drawLocateCursor.ts";
import { EventController } from "./EventController.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";
import type { HitDetail } from "./input/HitDetail.ts";
import type { InteractiveDecoration } from "./input/InteractiveDecoration.ts";
import { InteractiveTool } from "./input/InteractiveTool.ts";
import {
  EventHandled,
  InputSource,
  QoButton,
  QoButtonEvent,
  type QoTouchEvent,
  QoWheelEvent,
} from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ToolSettings } from "./input/ToolSettings.ts";
import { KeyboardInput } from "./KeyboardInput.ts";
import { ToolSettingsState } from "./ToolSettingsState.ts";
import { TouchInput } from "./TouchInput.ts";

interface QueuedEvent {
  readonly event: Event;
  readonly viewport: ScreenViewport | undefined;
  /** How far the mouse has moved in all the motions that this one stands for. */
  readonly movement: XAndY;
  /** What has to be over before. */
  readonly ready?: Promise<void>;
}

/** By their numbers in `MouseEvent.button`. */
const mouseButtons: ReadonlyMap<number, QoButton> = new Map([
  [0, QoButton.Data],
  [1, QoButton.Middle],
  [2, QoButton.Reset],
]);

/** In milliseconds. */
const longestMotionSnapInterval = 500;

/**
 * Turns the input of the window into events for tools, one after the other. What the active tool doesn't take goes to
 * the idle tool, which navigates.
 */
export class ToolAdmin extends KeyboardInput {
  /** What happens with errors that nobody has caught. */
  static exceptionOptions = { log: true, launchDebugger: false, alertBox: true, details: true };
  /** Reports such an error. Apps may assign another one. */
  static exceptionHandler: (exception: unknown) => Promise<unknown> = async (exception) => {
    const { log, launchDebugger, alertBox, details } = ToolAdmin.exceptionOptions;
    if (log) Logger.logError(`${FrontendLoggerCategory.Package}.unhandledException`, exception);
    // biome-ignore lint/suspicious/noDebugger: this is what the option asks for
    if (launchDebugger) debugger;
    if (alertBox && ToolServices.isRunning) return alertOfException(exception, details);
  };

  private static readonly queue: QueuedEvent[] = [];

  /** Raised with the id of a tool when its settings have other values or states, or when there are others. */
  readonly onToolSettingsSync = new QoEvent<(toolId: string, items: readonly DialogPropertySyncItem[]) => void>();
  readonly onToolSettingsReload = new QoEvent<(toolId: string) => void>();
  readonly toolSettingsState = new ToolSettingsState();
  readonly currentInputState = new CurrentInputState();
  /** Takes what the active tool leaves. */
  idleTool: InteractiveTool | undefined;
  private readonly touchInput = new TouchInput(this);
  private readonly controllers = new Map<ScreenViewport, EventController>();
  private readonly movedViews = new WeakSet<ScreenViewport>();
  private readonly removals: (() => void)[] = [];
  private processing: Promise<void> | undefined;
  private canvasDecoration: InteractiveDecoration | undefined;
  private decorationViewport: ScreenViewport | undefined;
  private savedCursor: string | undefined;
  private savedLocateCircle = false;
  private lastMotionSnapTime: number | undefined;
  /** Where the cursor was then, in view coordinates. */
  private readonly snappedAt = Point3d.createZero();
  private motionSnapTimer: ReturnType<typeof setTimeout> | undefined;
  private selectedViewportChange = Promise.resolve();

  /** Called once when the app has started. */
  onInitialized(): void {
    if (typeof document === "undefined") return;
    const idleTool = ToolServices.tools.create("Idle");
    if (idleTool instanceof InteractiveTool) this.idleTool = idleTool;
    const { viewManager } = AppServices;
    this.removals.push(
      this.listenToKeys((event) => ToolAdmin.addEvent(event)),
      viewManager.onViewOpen.addListener((viewport) => {
        this.controllers.set(viewport, new EventController(viewport, ToolAdmin.addEvent));
        // What lies under the cursor is another thing once a moved view is drawn.
        viewport.onViewChanged.addListener(() => this.movedViews.add(viewport));
        viewport.onRender.addListener(() => {
          if (this.movedViews.delete(viewport) && viewport === this.cursorView) this.lookAgainSoon();
        });
      }),
      viewManager.onViewClose.addListener((viewport) => this.onViewClose(viewport)),
      viewManager.onSelectedViewportChanged.addListener(({ previous, current }) => {
        this.selectedViewportChange = this.selectedViewportChange
          .then(async () => {
            if (!ToolServices.isRunning) return;
            await this.onSelectedViewportChanged(previous, current);
            if (current && !this.primitiveTool) await this.startDefaultTool();
          })
          .catch((error: unknown) => Logger.logError(FrontendLoggerCategory.Package, error));
      }),
      VarnixConnection.onOpen.addListener((varnix) => {
        if (!varnix.isBriefcaseConnection() || varnix.isReadonly) return;
        (varnix as BriefcaseConnection).txns.onAfterUndoRedo.addListener(() => {
          this.restartPrimitiveTool().catch(ToolAdmin.exceptionHandler);
        });
      }),
    );
  }

  onShutDown(): void {
    for (const remove of this.removals.splice(0)) remove();
    for (const controller of this.controllers.values()) controller.destroy();
    this.controllers.clear();
    clearTimeout(this.motionSnapTimer);
    clearTimeout(this.currentInputState.touchTapTimer);
    ToolAdmin.queue.length = 0;
    this.idleTool = undefined;
  }

  private onViewClose(viewport: ScreenViewport): void {
    this.controllers.get(viewport)?.destroy();
    this.controllers.delete(viewport);
    if (this.currentInputState.viewport === viewport) this.currentInputState.viewport = undefined;
    if (this.decorationViewport === viewport) this.canvasDecoration = this.decorationViewport = undefined;
    const { ferrix, tentativePoint } = ToolServices;
    if (ferrix.currHit?.viewport === viewport) ferrix.clear();
    if (tentativePoint.viewport === viewport) tentativePoint.clear(false);
  }

  // The queue

  /** Hands an event of the page to the tools. It waits until they are done with those before. */
  static addEvent(event: Event, viewport?: ScreenViewport, ready?: Promise<void>): void {
    if (!ToolAdmin.tryReplace(event, viewport))
      ToolAdmin.queue.push({ event, viewport, movement: getMovement(event), ready });
    // At once rather than with the next frame: what the hand does is in that frame already.
    if (ToolServices.isRunning) queueMicrotask(() => ToolServices.isRunning && ToolServices.toolAdmin.processEvent());
  }

  /** Has a motion take the place of one that is still waiting. Returns whether it did. */
  static tryReplace(event: Event, viewport?: ScreenViewport): boolean {
    const last = ToolAdmin.queue.at(-1);
    if (!last || last.event.type !== event.type || (event.type !== "mousemove" && event.type !== "touchmove"))
      return false;
    const { x, y } = getMovement(event);
    const movement = { x: last.movement.x + x, y: last.movement.y + y };
    ToolAdmin.queue[ToolAdmin.queue.length - 1] = { event, viewport, movement };
    return true;
  }

  /** Handles all events that wait. Resolves once there are none. */
  processEvent(): Promise<void> {
    if (ToolAdmin.queue.length > 0) this.processing ??= this.processQueue();
    return this.processing ?? Promise.resolve();
  }

  private async processQueue(): Promise<void> {
    while (ToolAdmin.queue.length > 0) await this.processNextEvent();
    // In the same turn as the queue was empty: whoever adds to it now begins anew.
    this.processing = undefined;
  }

  /** Handles the event that has waited longest, if there is one. */
  private async processNextEvent(): Promise<void> {
    const next = ToolAdmin.queue.shift();
    if (next?.ready) await next.ready;
    if (!next || next.viewport?.isDisposed) return;
    const tool = this.activeTool;
    try {
      await this.dispatch(next);
    } catch (error) {
      await this.endFailedTool(tool, error);
    }
  }

  /** A tool that fails ends; the view lives on. */
  private async endFailedTool(tool: InteractiveTool | undefined, failure: unknown): Promise<void> {
    // The app was shut down meanwhile, and its tools with it.
    if (!ToolServices.isRunning) return;
    const logCategory = `${FrontendLoggerCategory.Package}.toolAdmin`;
    Logger.logError(logCategory, failure);
    try {
      if (!tool || tool.toolId === this.defaultToolId) return;
      const message = Logger.getExceptionMessage(failure);
      ToolServices.notifications.outputMessage(new NotifyMessageDetails(OutputMessagePriority.Error, message));
      if (tool === this.viewTool) await this.exitViewTool();
      else if (tool === this.inputCollector) await this.exitInputCollector();
      else if (tool === this.primitiveTool) await this.startDefaultTool();
    } catch (error) {
      Logger.logError(logCategory, error);
    }
  }

  private async dispatch({ event, viewport, movement }: QueuedEvent): Promise<unknown> {
    switch (event.type) {
      case "mousedown":
      case "mouseup":
        return viewport && this.onMouseButton(event as MouseEvent, viewport, event.type === "mousedown");
      case "mousemove":
        return viewport && this.onMouseMove(event as MouseEvent, viewport, movement);
      case "mouseover":
        return viewport && this.onMouseEnter(event as MouseEvent, viewport);
      case "mouseout":
        return viewport && this.onMouseLeave(viewport);
      case "wheel":
        return this.onWheel(event as WheelEvent, viewport);
      case "keydown":
      case "keyup":
        return this.onKeyTransition(event as KeyboardEvent, event.type === "keydown");
      default:
        return viewport && this.touchInput.onTouch(event as TouchEvent, viewport);
    }
  }

  // The mouse

  private async onMouseButton(event: MouseEvent, viewport: ScreenViewport, isDown: boolean): Promise<void> {
    // Others, such as "Back" and "Forward", mean nothing here.
    const button = mouseButtons.get(event.button);
    if (button === undefined) return;
    const point = getMousePosition(event, viewport);
    this.currentInputState.setKeyQualifiers(event);
    if (isDown) await this.onButtonDown(viewport, point, button, InputSource.Mouse, event.timeStamp);
    else await this.onButtonUp(viewport, point, button, InputSource.Mouse);
  }

  /** `time` is in milliseconds since the page was opened. */
  async onButtonDown(
    viewport: ScreenViewport,
    point: XAndY,
    button: QoButton,
    inputSource: InputSource,
    time?: number,
  ): Promise<void> {
    const isFiltered = this.filterViewport(viewport);
    if (!this.viewTool && button === QoButton.Data) {
      await AppServices.viewManager.setSelectedView(viewport);
      // The tools may have to get ready for another view first.
      await this.selectedViewportChange;
    }
    if (isFiltered) return;
    ToolServices.ferrix.clearToolTip();
    viewport.setAnimator();
    const current = this.currentInputState;
    current.fromButton(viewport, point, inputSource, true);
    current.onButtonDown(button, time);
    const event = new QoButtonEvent();
    // The hand was faster than the last look under the cursor.
    if (ToolServices.ferrix.isSnapEnabled && !this.snappedAt.isAlmostEqualXY(point)) {
      current.toEvent(event, false);
      await this.snapNow(event);
    }
    current.toEvent(event, true);
    current.updateDownPoint(event);
    await this.sendButtonEvent(event);
  }

  async onButtonUp(viewport: ScreenViewport, point: XAndY, button: QoButton, inputSource: InputSource): Promise<void> {
    if (this.filterViewport(viewport)) return;
    const current = this.currentInputState;
    const wasDragging = current.isDragging(button);
    current.fromButton(viewport, point, inputSource, true);
    current.onButtonUp(button);
    const event = new QoButtonEvent();
    current.toEvent(event, true);
    if (wasDragging) return this.sendEndDragEvent(event);
    current.changeButtonToDownPoint(event);
    await this.sendButtonEvent(event);
  }

  /** Gives a button to what lies under the cursor, to the active tool, or to the idle tool. */
  async sendButtonEvent(event: QoButtonEvent): Promise<void> {
    if (this.pickCanvasDecoration(event)?.onMouseButton?.(event)) return;
    const { trivec, tentativePoint } = ToolServices;
    if (trivec.onPreButtonEvent(event)) return;
    const { activeTool } = this;
    let handled: EventHandled = EventHandled.No;
    const isForTool = activeTool !== undefined && this.isForTool(activeTool, event);
    if (isForTool) handled = await callButtonHandler(activeTool, event);
    // What the tool refuses is no point to go on from.
    else if (event.isDown && event.button === QoButton.Data) trivec.flags.ignoreDataButton = true;
    if (handled !== EventHandled.Yes && this.idleTool) await callButtonHandler(this.idleTool, event);
    tentativePoint.onButtonEvent(event);
    trivec.onPostButtonEvent(event);
    if (event.button === QoButton.Data && event.isDown) this.updateDynamics();
  }

  /** A tool gets the release only of what it got the press of. */
  private isForTool(tool: InteractiveTool, event: QoButtonEvent): boolean {
    if (event.isDown) {
      tool.receivedDownEvent = tool.isValidLocation(event, true);
      return tool.receivedDownEvent;
    }
    const isForTool = tool.receivedDownEvent;
    tool.receivedDownEvent = false;
    return isForTool && tool.isValidLocation(event, true);
  }

  async sendEndDragEvent(event: QoButtonEvent): Promise<void> {
    const { activeTool } = this;
    let handled: EventHandled = EventHandled.No;
    if (activeTool && this.isForTool(activeTool, event)) handled = await activeTool.onMouseEndDrag(event);
    if (handled !== EventHandled.Yes) await this.idleTool?.onMouseEndDrag(event);
  }

  private async onMouseMove(event: MouseEvent, viewport: ScreenViewport, movement: XAndY): Promise<void> {
    const current = this.currentInputState;
    current.setKeyQualifiers(event);
    await this.cancelLostDrags(event.buttons);
    if ((event.buttons & 1) === 0 && current.button[QoButton.Data].inputSource === InputSource.Mouse)
      current.button[QoButton.Data].isDown = false;
    const point = getMousePosition(event, viewport);
    await this.onMotion(viewport, point, InputSource.Mouse, false, movement, event.timeStamp);
  }

  async onMouseEnter(event: MouseEvent, viewport: ScreenViewport): Promise<void> {
    this.currentInputState.viewport = viewport;
    await this.cancelLostDrags(event.buttons);
  }

  /** Ends drags whose button was released where the page didn't hear of it. */
  private async cancelLostDrags(buttons: number): Promise<void> {
    let isAnyLost = false;
    this.currentInputState.button.forEach((state, button) => {
      const isLost = state.isDragging && state.inputSource === InputSource.Mouse && (buttons & (1 << button)) === 0;
      if (!isLost) return;
      state.isDown = state.isDragging = false;
      isAnyLost = true;
    });
    if (isAnyLost) await this.activeTool?.onReinitialize();
  }

  private onMouseLeave(viewport: ScreenViewport): void {
    // A drag goes on outside.
    if (this.currentInputState.isAnyDragging()) return;
    clearTimeout(this.motionSnapTimer);
    ToolServices.ferrix.clear();
    this.setCanvasDecoration(viewport, undefined);
    this.currentInputState.viewport = undefined;
    if (this.toolState.locateCircleOn) viewport.invalidateDecorations();
  }

  /** Tells the tools that the cursor is at a point of a view. `forceStartDrag` makes it the begin of a drag. */
  async onMotion(
    viewport: ScreenViewport,
    point: XAndY,
    inputSource: InputSource,
    forceStartDrag = false,
    movement?: XAndY,
    time?: number,
  ): Promise<void> {
    const isFiltered = this.filterViewport(viewport);
    this.setIncompatibleViewportCursor(!isFiltered);
    if (isFiltered) return;
    const current = this.currentInputState;
    current.fromButton(viewport, point, inputSource, true);
    const event = new QoButtonEvent();
    current.toEvent(event, false);
    const button = current.lastButton;
    if (forceStartDrag || current.isStartDrag(button, time)) {
      current.onStartDrag(button);
      const start = event.clone();
      start.isDragging = true;
      current.changeButtonToDownPoint(start);
      await this.sendStartDragEvent(start);
    } else if (!current.isDragging(button)) {
      const decoration = this.pickCanvasDecoration(event);
      this.setCanvasDecoration(viewport, decoration, event);
      decoration?.onMouseMove?.(event);
    }
    await this.snapOnMotion(event);
    if (viewport.isDisposed) return;
    current.toEvent(event, true);
    event.movement = movement;
    ToolServices.trivec.onMotion(event);
    const { activeTool } = this;
    if (activeTool?.isValidLocation(event, false)) await activeTool.onMouseMotion(event);
    if (!activeTool) await this.idleTool?.onMouseMotion(event);
    if (AppServices.viewManager.inDynamicsMode) activeTool?.onDynamicFrame(event);
    if (this.isLocateCircleOn) viewport.invalidateDecorations();
  }

  private async sendStartDragEvent(event: QoButtonEvent): Promise<void> {
    const { activeTool } = this;
    let handled: EventHandled = EventHandled.No;
    const isForTool = activeTool?.receivedDownEvent && activeTool.isValidLocation(event, true);
    if (activeTool && isForTool) handled = await activeTool.onMouseStartDrag(event);
    if (handled !== EventHandled.Yes) await this.idleTool?.onMouseStartDrag(event);
  }

  // Snapping while the cursor moves

  /** Whether the last look under the cursor is so recent that the next one has to wait. */
  shouldSkipOnMotionSnap(): boolean {
    if (this.lastMotionSnapTime === undefined) return false;
    return performance.now() - this.lastMotionSnapTime < this.motionSnapInterval;
  }

  /** Slow machines look less often, so that most of the time is left for the views. */
  private get motionSnapInterval(): number {
    const rest = Math.min(longestMotionSnapInterval, ToolServices.ferrix.searchTime);
    return Math.max(1000 / ToolSettings.maxOnMotionSnapCallPerSecond, rest);
  }

  private async snapOnMotion(event: QoButtonEvent): Promise<void> {
    const { ferrix } = ToolServices;
    clearTimeout(this.motionSnapTimer);
    if (!ferrix.isActive && !ferrix.currHit) return;
    // Somebody who drags looks at what moves.
    if (this.currentInputState.isAnyDragging() && !ferrix.isSnapEnabled) return;
    if (this.shouldSkipOnMotionSnap()) return this.lookAgainSoon();
    await this.snapNow(event);
  }

  private async snapNow(event: QoButtonEvent): Promise<void> {
    this.lastMotionSnapTime = performance.now();
    this.snappedAt.setFromPoint3d(event.viewPoint);
    await ToolServices.ferrix.onMotion(event);
    this.adjustSnapPoint();
  }

  /** Looks under the cursor once more when the hand and the view rest. */
  private lookAgainSoon(): void {
    clearTimeout(this.motionSnapTimer);
    this.motionSnapTimer = setTimeout(() => {
      if (!this.currentInputState.isAnyDragging()) this.simulateMotionEvent();
    }, this.motionSnapInterval);
  }

  /** Tells the tools of the cursor's place again, as when what lies under it has changed. */
  simulateMotionEvent(): void {
    const { viewport } = this.currentInputState;
    if (!viewport) return;
    const { left, top } = viewport.vpDiv.getBoundingClientRect();
    const { x, y } = this.currentInputState.viewPoint;
    const buttons = this.currentInputState.button.reduce((mask, { isDown }, bit) => mask | (isDown ? 1 << bit : 0), 0);
    const event = new MouseEvent("mousemove", { clientX: x + left, clientY: y + top, buttons });
    ToolAdmin.addEvent(event, viewport);
  }

  // The wheel

  async onWheel(event: WheelEvent, viewport?: ScreenViewport): Promise<EventHandled> {
    if (!viewport || this.filterViewport(viewport)) return EventHandled.Yes;
    const current = this.currentInputState;
    current.setKeyQualifiers(event);
    if (event.deltaY === 0) return EventHandled.No;
    const { wheelLineFactor, wheelPageFactor } = ToolSettings;
    const factors = [1, wheelLineFactor, wheelPageFactor];
    ToolServices.ferrix.clearToolTip();
    const wheelDelta = -event.deltaY * (factors[event.deltaMode] ?? 1);
    viewport.setAnimator();
    current.fromButton(viewport, getMousePosition(event, viewport), InputSource.Mouse, true);
    const wheelEvent = new QoWheelEvent();
    current.toEvent(wheelEvent, true);
    wheelEvent.wheelDelta = wheelDelta;
    if (this.pickCanvasDecoration(wheelEvent)?.onWheel?.(wheelEvent)) return EventHandled.Yes;
    const { activeTool } = this;
    if (activeTool && (await activeTool.onMouseWheel(wheelEvent)) === EventHandled.Yes) return EventHandled.Yes;
    if (activeTool && viewport === this.markupView) return EventHandled.No;
    return (await this.idleTool?.onMouseWheel(wheelEvent)) ?? EventHandled.No;
  }

  // Touch

  async sendTapEvent(event: QoTouchEvent): Promise<EventHandled> {
    event.viewport?.setAnimator();
    if (this.pickCanvasDecoration(event)?.onMouseButton?.(event)) return EventHandled.Yes;
    if (await ToolServices.ferrix.onTouchTap(event)) return EventHandled.Yes;
    const { activeTool } = this;
    if (activeTool && (await activeTool.onTouchTap(event)) === EventHandled.Yes) return EventHandled.Yes;
    return (await this.idleTool?.onTouchTap(event)) ?? EventHandled.No;
  }

  protected override async onUnusedKey(wentDown: boolean, event: KeyboardEvent): Promise<boolean> {
    return (await this.idleTool?.onKeyTransition(wentDown, event)) === EventHandled.Yes;
  }

  async doubleTapTimeout(): Promise<void> {
    await this.touchInput.doubleTapTimeout();
  }

  /** Has a finger act like the mouse: presses a button where it was put down, and begins to drag. */
  async convertTouchMoveStartToButtonDownAndMotion(
    startEvent: QoTouchEvent,
    event: QoTouchEvent,
    button: QoButton = QoButton.Data,
  ): Promise<void> {
    if (!startEvent.viewport || !event.viewport) return;
    await this.onButtonDown(startEvent.viewport, startEvent.viewPoint, button, InputSource.Touch);
    await this.onMotion(event.viewport, event.viewPoint, InputSource.Touch, true);
  }

  async convertTouchEndToButtonUp(event: QoTouchEvent, button: QoButton = QoButton.Data): Promise<void> {
    if (event.viewport) await this.onButtonUp(event.viewport, event.viewPoint, button, InputSource.Touch);
  }

  // What is under the cursor

  /** The view under the cursor. */
  get cursorView(): ScreenViewport | undefined {
    return this.currentInputState.viewport;
  }

  /** Fills an event with the cursor's place, with snaps. Without a view under the cursor it has no viewport. */
  fillEventFromCursorLocation(event: QoButtonEvent): void {
    this.currentInputState.toEvent(event, true);
  }

  pickCanvasDecoration({ viewport, viewPoint }: QoButtonEvent): InteractiveDecoration | undefined {
    return viewport?.target.pickOverlayDecoration(viewPoint);
  }

  setCanvasDecoration(viewport: ScreenViewport, decoration?: InteractiveDecoration, event?: QoButtonEvent): void {
    if (decoration === this.canvasDecoration) return;
    this.canvasDecoration?.onMouseLeave?.();
    this.canvasDecoration = decoration;
    this.decorationViewport = decoration && viewport;
    if (decoration && event) decoration.onMouseEnter?.(event);
    viewport.setCursor(decoration ? (decoration.decorationCursor ?? "pointer") : AppServices.viewManager.cursor);
    viewport.invalidateDecorations();
  }

  wantToolTip(_hit: HitDetail): boolean {
    return true;
  }

  async getToolTip(hit: HitDetail): Promise<HTMLElement | string> {
    return this.activeTool ? this.activeTool.getToolTip(hit) : hit.getToolTip();
  }

  /** Whether the active tool has no use for a viewport. */
  filterViewport(viewport: ScreenViewport): boolean {
    return this.activeTool !== undefined && !this.activeTool.isCompatibleViewport(viewport, false);
  }

  /** Changes a setting of the active tool to its next value. */
  async bumpToolSetting(settingIndex?: number): Promise<boolean> {
    return (await this.activeTool?.bumpToolSetting(settingIndex)) ?? false;
  }

  // Cursors and drawing

  setCursor(cursor?: string): void {
    if (this.savedCursor === undefined) AppServices.viewManager.setViewCursor(cursor);
    else this.savedCursor = cursor ?? "default";
  }

  setLocateCircleOn(isOn: boolean): void {
    if (isOn === this.toolState.locateCircleOn) return;
    this.toolState.locateCircleOn = isOn;
    this.cursorView?.invalidateDecorations();
  }

  get isLocateCircleOn(): boolean {
    if (!this.toolState.locateCircleOn || this.canvasDecoration) return false;
    const { inputSource } = this.currentInputState;
    if (inputSource === InputSource.Mouse) return true;
    return inputSource === InputSource.Touch && ToolServices.ferrix.touchCursor !== undefined;
  }

  /** Shows that the active tool can't work in the view under the cursor, or takes that back. */
  setIncompatibleViewportCursor(restore: boolean): void {
    const { viewManager } = AppServices;
    if (restore) {
      if (this.savedCursor === undefined) return;
      const cursor = this.savedCursor;
      this.savedCursor = undefined;
      this.toolState.locateCircleOn = this.savedLocateCircle;
      viewManager.setViewCursor(cursor);
      return;
    }
    if (this.savedCursor !== undefined) return;
    this.savedLocateCircle = this.toolState.locateCircleOn;
    this.savedCursor = viewManager.cursor;
    this.toolState.locateCircleOn = false;
    viewManager.setViewCursor("not-allowed");
  }

  /** Has the active tool show again what its next point would do. */
  updateDynamics(event?: QoButtonEvent): void {
    if (!AppServices.viewManager.inDynamicsMode || !this.activeTool) return;
    const shown = event ?? new QoButtonEvent();
    if (!event) this.fillEventFromCursorLocation(shown);
    if (shown.viewport) this.activeTool.onDynamicFrame(shown);
  }

  testDecorationHit(id: Id64String): boolean {
    return this.activeTool?.testDecorationHit(id) ?? false;
  }

  getDecorationGeometry(): GeometryProps[] | undefined {
    const points = this.activeTool?.getSnapPoints();
    return points && new VarnixJson.Writer().emitArray([PointString3d.create(points)]);
  }

  decorate(context: DecorateContext): void {
    const { activeTool, inputCollector, primitiveTool } = this;
    activeTool?.decorate(context);
    if (inputCollector && inputCollector !== activeTool) inputCollector.decorateSuspended(context);
    if (primitiveTool && primitiveTool !== activeTool) primitiveTool.decorateSuspended(context);
    const { viewport } = context;
    if (viewport !== this.cursorView) return;
    const event = new QoButtonEvent();
    this.fillEventFromCursorLocation(event);
    const aperture = viewport.pixelsFromInches(ToolServices.locateManager.apertureInches);
    if (this.isLocateCircleOn) drawLocateCursor(context, event.viewPoint, aperture);
  }
}

async function callButtonHandler(tool: InteractiveTool, event: QoButtonEvent): Promise<EventHandled> {
  const { button, isDown } = event;
  if (button === QoButton.Data) return isDown ? tool.onDataButtonDown(event) : tool.onDataButtonUp(event);
  if (button === QoButton.Reset) return isDown ? tool.onResetButtonDown(event) : tool.onResetButtonUp(event);
  return isDown ? tool.onMiddleButtonDown(event) : tool.onMiddleButtonUp(event);
}

function getMousePosition(event: MouseEvent, viewport: ScreenViewport): XAndY {
  const { left, top } = viewport.vpDiv.getBoundingClientRect();
  return { x: event.clientX - left, y: event.clientY - top };
}

function getMovement(event: Event): XAndY {
  return event instanceof MouseEvent ? { x: event.movementX, y: event.movementY } : { x: 0, y: 0 };
}
