/*
 * Carries mouse buttons, moves and the wheel from a view to decorations and tools. Presses,
 * releases, motions and wheel turns first write the cursor's place into the input state shared
 * through `toolAdmin`, then fill an event from that state and offer it around, so the order of
 * these steps matters. Steps with a counterpart on ToolAdmin are called there and come back here.
 * A press leaves two marks for later: `receivedDownEvent` on the tool decides whether it gets the
 * release, and `isPressUsed` whether the idle tool may start a drag.
 */
import { AppServices } from "#frontend/AppServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { InteractiveDecoration } from "./input/InteractiveDecoration.ts";
import type { InteractiveTool } from "./input/InteractiveTool.ts";
import { EventHandled, InputSource, QoButton, QoButtonEvent, QoWheelEvent } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ToolSettings } from "./input/ToolSettings.ts";
import type { MotionSnaps } from "./MotionSnaps.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";
import type { ToolStack } from "./ToolStack.ts";

/** Keyed by their numbers in `MouseEvent.button`. */
const mouseButtons: ReadonlyMap<number, QoButton> = new Map([
  [0, QoButton.Data],
  [1, QoButton.Middle],
  [2, QoButton.Reset],
]);

/**
 * Takes presses, moves and the wheel, and finds who answers: the decoration under the cursor, the active tool, or else the
 * idle tool. Fingers that act like the mouse come here too.
 */
export class PointerInput {
  private readonly toolAdmin: ToolAdmin;
  private readonly tools: ToolStack;
  private readonly snaps: MotionSnaps;
  /** Whether the active tool has used the last press, for example as a point. */
  private isPressUsed = false;

  /**
   * ToolAdmin passes its own stack and snaps, so its fields for these have to be initialized
   * before the one for this object.
   */
  constructor(toolAdmin: ToolAdmin, tools: ToolStack, snaps: MotionSnaps) {
    this.toolAdmin = toolAdmin;
    this.tools = tools;
    this.snaps = snaps;
  }

  // Buttons

  async onMouseButton(event: MouseEvent, viewport: ScreenViewport, isDown: boolean): Promise<void> {
    // Others, such as "Back" and "Forward", mean nothing here.
    const button = mouseButtons.get(event.button);
    if (button === undefined) return;
    const { toolAdmin } = this;
    const point = getMousePosition(event, viewport);
    toolAdmin.currentInputState.setKeyQualifiers(event);
    if (isDown) await toolAdmin.onButtonDown(viewport, point, button, InputSource.Mouse, event.timeStamp);
    else await toolAdmin.onButtonUp(viewport, point, button, InputSource.Mouse);
  }

  async onButtonDown(
    viewport: ScreenViewport,
    point: XAndY,
    button: QoButton,
    inputSource: InputSource,
    time?: number,
  ): Promise<void> {
    const { toolAdmin } = this;
    // Asked before the awaits below, so the answer is about the tool that was active when the
    // press came, even if the change of view replaces it. A refused press still selects the view,
    // but no tool hears of it.
    const isFiltered = toolAdmin.filterViewport(viewport);
    if (!toolAdmin.viewTool && button === QoButton.Data) {
      await AppServices.viewManager.setSelectedView(viewport);
      // The tools may have to get ready for another view first.
      await this.tools.viewChange;
    }
    if (isFiltered) return;
    ToolServices.ferrix.clearToolTip();
    viewport.setAnimator();
    const current = toolAdmin.currentInputState;
    current.fromButton(viewport, point, inputSource, true);
    current.onButtonDown(button, time);
    const event = new QoButtonEvent();
    // With snapping on, a last look at (100, 50) doesn't serve a press at (140, 50). The search
    // then runs first, with an event that has no snap yet, and the same event is filled again with
    // the snap below.
    if (this.snaps.isBehind(point)) {
      current.toEvent(event, false);
      await this.snaps.snap(event);
    }
    current.toEvent(event, true);
    // Kept from the adjusted event, because a click's release and the start of a drag are both
    // moved back to this point.
    current.updateDownPoint(event);
    await toolAdmin.sendButtonEvent(event);
  }

  async onButtonUp(viewport: ScreenViewport, point: XAndY, button: QoButton, inputSource: InputSource): Promise<void> {
    const { toolAdmin } = this;
    if (toolAdmin.filterViewport(viewport)) return;
    const current = toolAdmin.currentInputState;
    // Has to be read before the state hears of the release.
    const wasDragging = current.isDragging(button);
    current.fromButton(viewport, point, inputSource, true);
    current.onButtonUp(button);
    const event = new QoButtonEvent();
    current.toEvent(event, true);
    if (wasDragging) return toolAdmin.sendEndDragEvent(event);
    // Without a drag, press and release are one click: pressed at (100, 50) and released at (101,
    // 50), it still ends at the point of the press.
    current.changeButtonToDownPoint(event);
    await toolAdmin.sendButtonEvent(event);
  }

  /** Gives a button to what lies under the cursor, to the active tool, or to the idle tool. */
  async sendButton(event: QoButtonEvent): Promise<void> {
    const { toolAdmin } = this;
    if (toolAdmin.pickCanvasDecoration(event)?.onMouseButton?.(event)) return;
    const { trivec, tentativePoint } = ToolServices;
    // Whoever takes the button here or above ends its way: no tool gets it, and `isPressUsed`
    // stays as it was.
    if (trivec.onPreButtonEvent(event)) return;
    const { activeTool } = toolAdmin;
    let handled: EventHandled = EventHandled.No;
    if (event.isDown) this.isPressUsed = false;
    if (activeTool && isForTool(activeTool, event)) {
      // Some tools take the point of a press, and still leave the press to others.
      const takesPoint = event.button === QoButton.Data && ToolServices.ferrix.isSnapEnabled;
      // `takesPoint` is read before this call because the handler may start another tool with
      // other snapping. If a data press with snapping on is answered with No, the idle tool still
      // gets the press, but not the drag that may follow.
      handled = await callButtonHandler(activeTool, event);
      if (event.isDown) this.isPressUsed = takesPoint || handled === EventHandled.Yes;
    }
    // What the tool refuses is no point to go on from.
    else if (event.isDown && event.button === QoButton.Data) trivec.flags.ignoreDataButton = true;
    if (handled !== EventHandled.Yes && toolAdmin.idleTool) await callButtonHandler(toolAdmin.idleTool, event);
    // These two hear of the button even when a tool has handled it.
    tentativePoint.onButtonEvent(event);
    trivec.onPostButtonEvent(event);
    if (event.button === QoButton.Data && event.isDown) toolAdmin.updateDynamics();
  }

  // Drags

  private async sendStartDrag(event: QoButtonEvent): Promise<void> {
    const { toolAdmin } = this;
    const { activeTool } = toolAdmin;
    let handled: EventHandled = EventHandled.No;
    // Reads the mark without clearing it, unlike the function of the same name, since the end of
    // the drag still needs it.
    const isForTool = activeTool?.receivedDownEvent && activeTool.isValidLocation(event, true);
    if (activeTool && isForTool) handled = await activeTool.onMouseStartDrag(event);
    // Otherwise a point and a turned view would come from one press.
    if (handled !== EventHandled.Yes && !this.isPressUsed) await toolAdmin.idleTool?.onMouseStartDrag(event);
  }

  async sendEndDrag(event: QoButtonEvent): Promise<void> {
    const { toolAdmin } = this;
    const { activeTool } = toolAdmin;
    let handled: EventHandled = EventHandled.No;
    if (activeTool && isForTool(activeTool, event)) handled = await activeTool.onMouseEndDrag(event);
    // SelectTool, for example, always answers No, so the idle tool can end the drag that it began.
    if (handled !== EventHandled.Yes) await toolAdmin.idleTool?.onMouseEndDrag(event);
  }

  /** Ends drags whose button was released where the page didn't hear of it. */
  private async cancelLostDrags(buttons: number): Promise<void> {
    let isAnyLost = false;
    this.toolAdmin.currentInputState.button.forEach((state, button) => {
      // The DOM's `buttons` has 1 for the primary, 2 for the secondary and 4 for the middle
      // button, so the places in the state array must follow that order, not that of
      // `MouseEvent.button`. With `buttons` 4, a drag at place 2 goes on (4 & 4), while one at
      // place 0 is lost (4 & 1 is 0). Drags by touch aren't in this mask and are left alone.
      const isLost = state.isDragging && state.inputSource === InputSource.Mouse && (buttons & (1 << button)) === 0;
      if (!isLost) return;
      state.isDown = state.isDragging = false;
      isAnyLost = true;
    });
    // The tool gets no end of the drag but starts over, once, however many buttons were lost.
    if (isAnyLost) await this.toolAdmin.activeTool?.onReinitialize();
  }

  // Moves

  async onMouseMove(event: MouseEvent, viewport: ScreenViewport, movement: XAndY): Promise<void> {
    const current = this.toolAdmin.currentInputState;
    current.setKeyQualifiers(event);
    await this.cancelLostDrags(event.buttons);
    // The call above finds only drags. A data button that was pressed and let go elsewhere before
    // it dragged is cleared here, or this move could begin a drag with no button held.
    if ((event.buttons & 1) === 0 && current.button[QoButton.Data].inputSource === InputSource.Mouse)
      current.button[QoButton.Data].isDown = false;
    const point = getMousePosition(event, viewport);
    await this.toolAdmin.onMotion(viewport, point, InputSource.Mouse, false, movement, event.timeStamp);
  }

  async onMouseEnter(event: MouseEvent, viewport: ScreenViewport): Promise<void> {
    this.toolAdmin.currentInputState.viewport = viewport;
    await this.cancelLostDrags(event.buttons);
  }

  onMouseLeave(viewport: ScreenViewport): void {
    const { toolAdmin } = this;
    // A drag goes on outside.
    if (toolAdmin.currentInputState.isAnyDragging()) return;
    this.snaps.stop();
    ToolServices.ferrix.clear();
    toolAdmin.setCanvasDecoration(viewport, undefined);
    // From here on `simulateMotionEvent` has no view to send a motion to.
    toolAdmin.currentInputState.viewport = undefined;
    if (toolAdmin.toolState.locateCircleOn) viewport.invalidateDecorations();
  }

  async onMotion(
    viewport: ScreenViewport,
    point: XAndY,
    inputSource: InputSource,
    forceStartDrag: boolean,
    movement?: XAndY,
    time?: number,
  ): Promise<void> {
    const { toolAdmin } = this;
    const isFiltered = toolAdmin.filterViewport(viewport);
    // The argument means "restore", hence the negation: a compatible view takes the sign back,
    // another one shows it.
    toolAdmin.setIncompatibleViewportCursor(!isFiltered);
    if (isFiltered) return;
    const current = toolAdmin.currentInputState;
    current.fromButton(viewport, point, inputSource, true);
    const event = new QoButtonEvent();
    current.toEvent(event, false);
    const button = current.lastButton;
    let decoration: InteractiveDecoration | undefined;
    if (forceStartDrag || current.isStartDrag(button, time)) {
      current.onStartDrag(button);
      ToolServices.ferrix.clearToolTip();
      // A copy, because the start is moved back to the down point while `event` must keep the
      // present place for the motion below.
      const start = event.clone();
      start.isDragging = true;
      current.changeButtonToDownPoint(start);
      await this.sendStartDrag(start);
    } else if (!current.isDragging(button)) {
      // Looked for only outside drags, so that a decoration passed on the way doesn't take the
      // motion from the snaps.
      decoration = toolAdmin.pickCanvasDecoration(event);
      toolAdmin.setCanvasDecoration(viewport, decoration, event);
    }
    if (decoration) {
      // What lies behind it would put its tool tip over that of the decoration.
      this.snaps.stop();
      ToolServices.ferrix.clear();
      decoration.onMouseMove?.(event);
    } else await this.snaps.onMotion(event);
    // The view may have been closed during the awaits above.
    if (viewport.isDisposed) return;
    // Filled again after the search, so that the tools get the point with its snap.
    current.toEvent(event, true);
    // Covers the motions that the queue has joined: steps of 3, 4 and 5 arrive as one motion of
    // 12.
    event.movement = movement;
    ToolServices.trivec.onMotion(event);
    const { activeTool } = toolAdmin;
    if (activeTool?.isValidLocation(event, false)) await activeTool.onMouseMotion(event);
    // Unlike buttons, a motion that the active tool doesn't take isn't passed on.
    if (!activeTool) await toolAdmin.idleTool?.onMouseMotion(event);
    if (AppServices.viewManager.inDynamicsMode) activeTool?.onDynamicFrame(event);
    if (toolAdmin.isLocateCircleOn) viewport.invalidateDecorations();
  }

  /** Returns an event as if the mouse had come to where the cursor is. */
  createMotionEvent(viewport: ScreenViewport): MouseEvent {
    const { viewPoint, button } = this.toolAdmin.currentInputState;
    // Undoes `getMousePosition`: (30, 40) in a view at (200, 100) becomes (230, 140) on the page.
    const { left, top } = viewport.vpDiv.getBoundingClientRect();
    // Held buttons must be in the mask, or `cancelLostDrags` would end their drags. Places 0 and 2
    // give 1 | 4 = 5.
    const buttons = button.reduce((mask, { isDown }, bit) => mask | (isDown ? 1 << bit : 0), 0);
    return new MouseEvent("mousemove", { clientX: viewPoint.x + left, clientY: viewPoint.y + top, buttons });
  }

  // The wheel

  async onWheel(event: WheelEvent, viewport?: ScreenViewport): Promise<EventHandled> {
    const { toolAdmin } = this;
    if (!viewport || toolAdmin.filterViewport(viewport)) return EventHandled.Yes;
    const current = toolAdmin.currentInputState;
    current.setKeyQualifiers(event);
    if (event.deltaY === 0) return EventHandled.No;
    const { wheelLineFactor, wheelPageFactor } = ToolSettings;
    // Indexed by the DOM's `deltaMode`: pixels, lines, pages. Another mode counts as pixels.
    const factors = [1, wheelLineFactor, wheelPageFactor];
    ToolServices.ferrix.clearToolTip();
    // The DOM counts scrolling down as positive, `wheelDelta` the other way: 3 lines down with a
    // factor of 40 give -120.
    const wheelDelta = -event.deltaY * (factors[event.deltaMode] ?? 1);
    viewport.setAnimator();
    current.fromButton(viewport, getMousePosition(event, viewport), InputSource.Mouse, true);
    const wheelEvent = new QoWheelEvent();
    current.toEvent(wheelEvent, true);
    wheelEvent.wheelDelta = wheelDelta;
    if (toolAdmin.pickCanvasDecoration(wheelEvent)?.onWheel?.(wheelEvent)) return EventHandled.Yes;
    const { activeTool } = toolAdmin;
    if (activeTool && (await activeTool.onMouseWheel(wheelEvent)) === EventHandled.Yes) return EventHandled.Yes;
    // While a tool is active, the idle tool doesn't get to navigate in the view that is being
    // marked up.
    if (activeTool && viewport === toolAdmin.markupView) return EventHandled.No;
    return (await toolAdmin.idleTool?.onMouseWheel(wheelEvent)) ?? EventHandled.No;
  }
}

/** A tool gets the release only of what it got the press of. */
function isForTool(tool: InteractiveTool, event: QoButtonEvent): boolean {
  if (event.isDown) {
    tool.receivedDownEvent = tool.isValidLocation(event, true);
    return tool.receivedDownEvent;
  }
  const isForTool = tool.receivedDownEvent;
  // Cleared before the place is checked, so one press allows one release at most, even if that
  // comes at a place the tool refuses.
  tool.receivedDownEvent = false;
  return isForTool && tool.isValidLocation(event, true);
}

/**
 * Whatever is neither Data nor Reset goes to the handlers for the middle button.
 */
async function callButtonHandler(tool: InteractiveTool, event: QoButtonEvent): Promise<EventHandled> {
  const { button, isDown } = event;
  if (button === QoButton.Data) return isDown ? tool.onDataButtonDown(event) : tool.onDataButtonUp(event);
  if (button === QoButton.Reset) return isDown ? tool.onResetButtonDown(event) : tool.onResetButtonUp(event);
  return isDown ? tool.onMiddleButtonDown(event) : tool.onMiddleButtonUp(event);
}

/**
 * Measured anew for each event, since the view can move on the page. In a drag beyond the left or
 * top edge the values become negative.
 */
function getMousePosition(event: MouseEvent, viewport: ScreenViewport): XAndY {
  const { left, top } = viewport.vpDiv.getBoundingClientRect();
  return { x: event.clientX - left, y: event.clientY - top };
}
