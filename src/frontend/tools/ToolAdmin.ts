import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DialogPropertySyncItem } from "#frontend/property/DialogItem.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { GeometryProps } from "#geometry/serialization/GeometryProps.ts";
import { adjustPoint, adjustPointToACS, adjustSnapPoint } from "./adjustPoint.ts";
import { alertOfException } from "./alertOfException.ts";
import { CurrentInputState } from "./CurrentInputState.ts";
import { EventController } from "./EventController.ts";
import { InputQueue, type QueuedEvent } from "./InputQueue.ts";
import type { DecorateContext } from "./input/DecorateContext.ts";
import type { HitDetail } from "./input/HitDetail.ts";
import type { InputCollector } from "./input/InputCollector.ts";
import type { InteractiveDecoration } from "./input/InteractiveDecoration.ts";
import { CoordinateLockOverrides, InteractiveTool } from "./input/InteractiveTool.ts";
import type { PrimitiveTool } from "./input/PrimitiveTool.ts";
import {
  type EventHandled,
  type InputSource,
  QoButton,
  QoButtonEvent,
  type QoModifierKeys,
  type QoTouchEvent,
} from "./input/QoButtonEvent.ts";
import type { Tool } from "./input/Tool.ts";
import { ToolServices } from "./input/ToolServices.ts";
import type { ViewTool } from "./input/ViewTool.ts";
import { KeyboardInput } from "./KeyboardInput.ts";
import { MotionSnaps } from "./MotionSnaps.ts";
import { PointerInput } from "./PointerInput.ts";
import { ToolCursor } from "./ToolCursor.ts";
import { ToolSettingsState } from "./ToolSettingsState.ts";
import {
  type EditCommandHandler,
  type ManipulatorToolEvent,
  type StartOrResume,
  ToolStack,
  ToolState,
} from "./ToolStack.ts";
import { TouchInput } from "./TouchInput.ts";
import { finishEditCommand, redoStep, undoStep } from "./undoSteps.ts";

/**
 * Turns the input of the window into events for tools, one after the other. What the active tool doesn't take goes to
 * the idle tool, which navigates.
 *
 * This class lists all that it can do, one name a line. Its parts do the work.
 */
// biome-ignore format: one name a line
export class ToolAdmin {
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

  /** Raised when another tool takes the input. */
  readonly activeToolChanged = new QoEvent<(tool: Tool, start: StartOrResume) => void>();
  readonly manipulatorToolEvent = new QoEvent<(tool: Tool, event: ManipulatorToolEvent) => void>();
  /** Raised with the id of a tool when its settings have other values or states, or when there are others. */
  readonly onToolSettingsSync = new QoEvent<(toolId: string, items: readonly DialogPropertySyncItem[]) => void>();
  readonly onToolSettingsReload = new QoEvent<(toolId: string) => void>();

  readonly toolSettingsState = new ToolSettingsState();
  readonly currentInputState = new CurrentInputState();
  readonly toolState = new ToolState();
  /** Takes what the active tool leaves. */
  idleTool: InteractiveTool | undefined;
  /** The tool that starts whenever another one has ended. */
  defaultToolId = "Select";
  defaultToolArgs: unknown[] = [];
  editCommandHandler: EditCommandHandler | undefined;
  /** The view in which people mark something up; view tools leave it alone. */
  markupView: ScreenViewport | undefined;
  /** Whether points go to the crossings of the grid. */
  gridLock = false;
  /** Whether snaps too belong on the plane of the auxiliary coordinate system. */
  acsPlaneSnapLock = false;
  /** Tells the user interface that something has to be shown again. Installed by that. */
  toolSyncUiEventDispatcher: ((syncEventId: string, useImmediateDispatch?: boolean) => void) | undefined;
  /** Opens the list of key-ins, and returns whether it did. Installed by the user interface. */
  showKeyinPalette: (() => boolean) | undefined;

  private static queue = new InputQueue();
  private readonly tools = new ToolStack(this);
  private readonly keyboard = new KeyboardInput(this);
  private readonly snaps = new MotionSnaps(this);
  private readonly pointer = new PointerInput(this, this.tools, this.snaps);
  private readonly touch = new TouchInput(this);
  private readonly cursor = new ToolCursor(this);
  private readonly controllers = new Map<ScreenViewport, EventController>();
  private readonly removals: (() => void)[] = [];

  // Start and end

  /** Called once when the app has started. */
  onInitialized(): void {
    if (typeof document === "undefined") return;
    const idleTool = ToolServices.tools.create("Idle");
    if (idleTool instanceof InteractiveTool) this.idleTool = idleTool;
    const { viewManager } = AppServices;
    viewManager.waitForTools = () => this.tools.viewChange;
    this.removals.push(
      this.keyboard.listen((event) => ToolAdmin.addEvent(event)),
      viewManager.onViewOpen.addListener((viewport) => this.onViewOpen(viewport)),
      viewManager.onViewClose.addListener((viewport) => this.onViewClose(viewport)),
      viewManager.onSelectedViewportChanged.addListener(({ previous, current }) => this.tools.followSelectedView(previous, current)),
      VarnixConnection.onOpen.addListener((varnix) => {
        if (!varnix.isBriefcaseConnection() || varnix.isReadonly) return;
        varnix.txns.onAfterUndoRedo.addListener(() => {
          this.restartPrimitiveTool().catch(ToolAdmin.exceptionHandler);
        });
      }),
    );
  }

  onShutDown(): void {
    for (const remove of this.removals.splice(0)) remove();
    for (const controller of this.controllers.values()) controller.destroy();
    this.controllers.clear();
    this.snaps.stop();
    clearTimeout(this.currentInputState.touchTapTimer);
    ToolAdmin.queue = new InputQueue();
    this.idleTool = undefined;
  }

  private onViewOpen(viewport: ScreenViewport): void {
    this.controllers.set(viewport, new EventController(viewport, ToolAdmin.addEvent));
    // What lies under the cursor is another thing once a moved view is drawn.
    let hasMoved = false;
    viewport.onViewChanged.addListener(() => { hasMoved = true; });
    viewport.onRender.addListener(() => {
      if (hasMoved && viewport === this.cursorView) this.snaps.lookAgainSoon();
      hasMoved = false;
    });
  }

  private onViewClose(viewport: ScreenViewport): void {
    this.controllers.get(viewport)?.destroy();
    this.controllers.delete(viewport);
    if (this.currentInputState.viewport === viewport) this.currentInputState.viewport = undefined;
    this.cursor.onViewClose(viewport);
    const { ferrix, tentativePoint } = ToolServices;
    if (ferrix.currHit?.viewport === viewport) ferrix.clear();
    if (tentativePoint.viewport === viewport) tentativePoint.clear(false);
  }

  // The road of the input

  /** Hands an event of the page to the tools. It waits until they are done with those before. */
  static addEvent(event: Event, viewport?: ScreenViewport, ready?: Promise<void>): void {
    ToolAdmin.queue.add(event, viewport, ready);
    // At once rather than with the next frame: what the hand does is in that frame already.
    if (ToolServices.isRunning) queueMicrotask(() => ToolServices.isRunning && ToolServices.toolAdmin.processEvent());
  }
  /** Replaces a motion that is still waiting by this one. Returns whether there was one. */
  static tryReplace(event: Event, viewport?: ScreenViewport): boolean { return ToolAdmin.queue.tryReplace(event, viewport); }
  /** Handles all events that wait. Resolves once there are none. */
  processEvent(): Promise<void> { return ToolAdmin.queue.process((next) => this.handle(next)); }

  private async handle(next: QueuedEvent): Promise<void> {
    const tool = this.activeTool;
    try {
      await this.dispatch(next);
    } catch (error) {
      await this.tools.endFailed(tool, error);
    }
  }

  private async dispatch({ event, viewport, movement }: QueuedEvent): Promise<unknown> {
    switch (event.type) {
      case "mousedown": return viewport && this.pointer.onMouseButton(event as MouseEvent, viewport, true);
      case "mouseup": return viewport && this.pointer.onMouseButton(event as MouseEvent, viewport, false);
      case "mousemove": return viewport && this.pointer.onMouseMove(event as MouseEvent, viewport, movement);
      case "mouseover": return viewport && this.onMouseEnter(event as MouseEvent, viewport);
      case "mouseout": return viewport && this.pointer.onMouseLeave(viewport);
      case "wheel": return this.onWheel(event as WheelEvent, viewport);
      case "keydown": return this.onKeyTransition(event as KeyboardEvent, true);
      case "keyup": return this.onKeyTransition(event as KeyboardEvent, false);
      default: return viewport && this.touch.onTouch(event as TouchEvent, viewport);
    }
  }

  // Mouse and fingers

  /** `time` is in milliseconds since the page was opened. */
  onButtonDown(viewport: ScreenViewport, point: XAndY, button: QoButton, source: InputSource, time?: number): Promise<void> {
    return this.pointer.onButtonDown(viewport, point, button, source, time);
  }
  onButtonUp(viewport: ScreenViewport, point: XAndY, button: QoButton, source: InputSource): Promise<void> {
    return this.pointer.onButtonUp(viewport, point, button, source);
  }
  /** Gives a button to what lies under the cursor, to the active tool, or to the idle tool. */
  sendButtonEvent(event: QoButtonEvent): Promise<void> { return this.pointer.sendButton(event); }
  sendEndDragEvent(event: QoButtonEvent): Promise<void> { return this.pointer.sendEndDrag(event); }
  onMouseEnter(event: MouseEvent, viewport: ScreenViewport): Promise<void> { return this.pointer.onMouseEnter(event, viewport); }
  /** Tells the tools that the cursor is at a point of a view. `startsDrag` makes it the begin of a drag. */
  onMotion(viewport: ScreenViewport, at: XAndY, source: InputSource, startsDrag = false, movement?: XAndY, time?: number): Promise<void> {
    return this.pointer.onMotion(viewport, at, source, startsDrag, movement, time);
  }
  /** Tells the tools of the cursor's place again, as when what lies under it has changed. */
  simulateMotionEvent(): void {
    const { cursorView } = this;
    if (cursorView) ToolAdmin.addEvent(this.pointer.createMotionEvent(cursorView), cursorView);
  }
  onWheel(event: WheelEvent, viewport?: ScreenViewport): Promise<EventHandled> { return this.pointer.onWheel(event, viewport); }
  sendTapEvent(event: QoTouchEvent): Promise<EventHandled> { return this.touch.sendTap(event); }
  doubleTapTimeout(): Promise<void> { return this.touch.doubleTapTimeout(); }
  /** Handles a finger like the mouse: presses a button where it was put down, and begins to drag. */
  convertTouchMoveStartToButtonDownAndMotion(start: QoTouchEvent, event: QoTouchEvent, button: QoButton = QoButton.Data): Promise<void> {
    return this.touch.startMouseDrag(start, event, button);
  }
  convertTouchEndToButtonUp(event: QoTouchEvent, button: QoButton = QoButton.Data): Promise<void> {
    return this.touch.endMouseDrag(event, button);
  }

  // Keys

  /**
   * Handles the keys of a window that the page has opened, such as that of a panel, like those of the page itself.
   * Returns a function that ends that.
   */
  listenToWindow(view: Window): () => void { return this.keyboard.listenToWindow(view); }
  /** Whether nothing but the views wants the keyboard. */
  get isFocusHome(): boolean { return this.keyboard.isFocusHome; }
  /** Whether a key can be meant for tools, and isn't typed into a text. */
  isFocusValidForShortcuts(): boolean { return this.keyboard.isFocusValidForShortcuts(); }
  isCtrlKeyShortcut(event: KeyboardEvent): boolean { return this.keyboard.isCtrlKeyShortcut(event); }
  shouldPreventCtrlDefault(event: KeyboardEvent): boolean { return this.keyboard.shouldPreventCtrlDefault(event); }
  /** For apps: returns true to keep a key from the tools. */
  processKeyboardEvent(_event: KeyboardEvent, _wentDown: boolean): boolean { return false; }
  /** For apps with shortcuts: gets the keys that the active tool leaves. */
  async processShortcutKey(_event: KeyboardEvent, _wentDown: boolean): Promise<boolean> { return false; }
  onKeyTransition(event: KeyboardEvent, wentDown: boolean): Promise<EventHandled> { return this.keyboard.onTransition(event, wentDown); }
  onModifierKeyTransition(wentDown: boolean, modifier: QoModifierKeys, event: KeyboardEvent): Promise<EventHandled> {
    return this.keyboard.onModifierTransition(wentDown, modifier, event);
  }
  /** `handled` says whether the key meant anything, `result` whether that worked. */
  onCtrlKeyPressed(event: KeyboardEvent): Promise<{ handled: boolean; result: boolean }> { return this.keyboard.onCtrlKey(event); }
  /** Takes back the last step of the tool, or else the last change of the model. Resolves to whether there was one. */
  doUndoOperation(): Promise<boolean> { return undoStep(this); }
  doRedoOperation(): Promise<boolean> { return redoStep(this); }
  /** Finishes the edit command that is open. Resolves to `false`, after a message, when it can't be. */
  finishEditCommandForTxnOperation(): Promise<boolean> { return finishEditCommand(this); }

  // Tools

  get primitiveTool(): PrimitiveTool | undefined { return this.tools.primitiveTool; }
  get inputCollector(): InputCollector | undefined { return this.tools.inputCollector; }
  get viewTool(): ViewTool | undefined { return this.tools.viewTool; }
  /** The tool that takes the input. */
  get activeTool(): InteractiveTool | undefined { return this.tools.activeTool; }
  /** Whether a tool may start. Apps override this to refuse some. */
  async onInstallTool(_tool: InteractiveTool): Promise<boolean> { return true; }
  async onPostInstallTool(tool: InteractiveTool): Promise<void> { await tool.onPostInstall(); }
  onActiveToolChanged(tool: Tool, start: StartOrResume): void { this.activeToolChanged.raiseEvent(tool, start); }
  onUnsuspendTool(): Promise<void> { return this.tools.onUnsuspendTool(); }
  /** Ends all tools and makes this one the primitive tool; without one there is none. */
  startPrimitiveTool(tool?: PrimitiveTool): Promise<void> { return this.tools.startPrimitiveTool(tool); }
  /** Replaces the primitive tool. Throws what its clean-up threw, after it is gone. */
  setPrimitiveToolInternal(tool?: PrimitiveTool, pendingFinish?: Promise<unknown>): Promise<void> {
    return this.tools.setPrimitiveToolInternal(tool, pendingFinish);
  }
  /** Starts the tool that people go back to. */
  startDefaultTool(): Promise<void> { return this.tools.startDefaultTool(); }
  /** Begins the primitive tool again, after what it works on has changed by an undo. */
  restartPrimitiveTool(): Promise<void> { return this.tools.restartPrimitiveTool(); }
  startInputCollector(tool: InputCollector): Promise<void> { return this.tools.startInputCollector(tool); }
  setInputCollector(tool?: InputCollector): Promise<void> { return this.tools.setInputCollector(tool); }
  exitInputCollector(): Promise<void> { return this.tools.exitInputCollector(); }
  startViewTool(tool: ViewTool): Promise<void> { return this.tools.startViewTool(tool); }
  setViewTool(tool?: ViewTool): Promise<void> { return this.tools.setViewTool(tool); }
  exitViewTool(): Promise<void> { return this.tools.exitViewTool(); }
  /** Ends all tools. One call waits for the other. */
  callOnCleanup(): Promise<void> { return this.tools.callOnCleanup(); }
  onSelectedViewportChanged(previous?: ScreenViewport, current?: ScreenViewport): Promise<void> {
    return this.tools.onSelectedViewportChanged(previous, current);
  }
  /** Whether the active tool has no use for a viewport. */
  filterViewport(viewport: ScreenViewport): boolean { return this.activeTool?.isCompatibleViewport(viewport, false) === false; }
  /** Changes a setting of the active tool to its next value. */
  async bumpToolSetting(settingIndex?: number): Promise<boolean> { return (await this.activeTool?.bumpToolSetting(settingIndex)) ?? false; }

  // Points

  /** Moves a point of the cursor in place to where people want it: by locks, the grid and the coordinate system. */
  adjustPoint(point: Point3d, viewport: ScreenViewport, projectToACS = true, applyLocks = true): void {
    adjustPoint(this, point, viewport, projectToACS, applyLocks);
  }
  /** Moves a point along the line of sight to the plane in which people draw. */
  adjustPointToACS(point: Point3d, viewport: ScreenViewport, perpendicular: boolean): void {
    if (!(this.toolState.coordLockOvr & CoordinateLockOverrides.ACS)) adjustPointToACS(point, viewport, perpendicular);
  }
  adjustPointToGrid(point: Point3d, viewport: ScreenViewport): void {
    if (this.gridLock && !(this.toolState.coordLockOvr & CoordinateLockOverrides.Grid)) viewport.pointToGrid(point);
  }
  /** Adjusts the point of the current snap. */
  adjustSnapPoint(perpendicular = true): void { adjustSnapPoint(this, perpendicular); }
  /** Whether the last look under the cursor is so recent that the next one has to wait. */
  shouldSkipOnMotionSnap(): boolean { return this.snaps.isTooSoon; }

  // What is under the cursor

  /** The view under the cursor. */
  get cursorView(): ScreenViewport | undefined { return this.currentInputState.viewport; }
  /** Fills an event with the cursor's place, with snaps. Without a view under the cursor it has no viewport. */
  fillEventFromCursorLocation(event: QoButtonEvent): void { this.currentInputState.toEvent(event, true); }
  pickCanvasDecoration({ viewport, viewPoint }: QoButtonEvent): InteractiveDecoration | undefined {
    return viewport?.target.pickOverlayDecoration(viewPoint);
  }
  setCanvasDecoration(viewport: ScreenViewport, decoration?: InteractiveDecoration, event?: QoButtonEvent): void {
    this.cursor.setDecoration(viewport, decoration, event);
  }
  wantToolTip(_hit: HitDetail): boolean { return true; }
  async getToolTip(hit: HitDetail): Promise<HTMLElement | string> {
    return this.activeTool ? this.activeTool.getToolTip(hit) : hit.getToolTip();
  }
  setCursor(cursor?: string): void { this.cursor.setCursor(cursor); }
  setLocateCircleOn(isOn: boolean): void { this.cursor.setLocateCircleOn(isOn); }
  get isLocateCircleOn(): boolean { return this.cursor.isLocateCircleOn; }
  /** Shows that the active tool can't work in the view under the cursor, or takes that back. */
  setIncompatibleViewportCursor(restore: boolean): void { this.cursor.setIncompatible(restore); }

  // What tools draw

  decorate(context: DecorateContext): void { this.tools.decorate(context); this.cursor.decorate(context); }
  testDecorationHit(id: Id64String): boolean { return this.activeTool?.testDecorationHit(id) ?? false; }
  getDecorationGeometry(): GeometryProps[] | undefined {
    const points = this.activeTool?.getSnapPoints();
    return points && [{ pointString: points.map((point) => point.toArray()) }];
  }
  /** Shows again what the next point of the active tool would do. */
  updateDynamics(event?: QoButtonEvent): void {
    if (!AppServices.viewManager.inDynamicsMode || !this.activeTool) return;
    const shown = event ?? new QoButtonEvent();
    if (!event) this.fillEventFromCursorLocation(shown);
    if (shown.viewport) this.activeTool.onDynamicFrame(shown);
  }

  // The user interface

  /** Asks the user interface to show again what a tool, an event or everything about tools concerns, in its own time. */
  dispatchUiSyncEvent(syncEventId?: string, toolId?: string): void { this.toolSyncUiEventDispatcher?.(getSyncId(syncEventId, toolId)); }
  /** Like `dispatchUiSyncEvent`, at once. */
  dispatchImmediateUiSyncEvent(syncEventId?: string, toolId?: string): void {
    this.toolSyncUiEventDispatcher?.(getSyncId(syncEventId, toolId), true);
  }
}

function getSyncId(syncEventId?: string, toolId?: string): string {
  const refresh = "tool-admin-refresh-ui";
  return (syncEventId ?? (toolId === undefined ? refresh : `${refresh}-${toolId}`)).toLowerCase();
}
