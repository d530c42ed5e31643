/*
 * Sorts browser touch events into taps and moves, and passes them on to the active tool, the idle
 * tool and the touch cursor. What decides is `lastTouchStart` in the input state that `toolAdmin`
 * holds: a touch start sets it, and a move past the limit or a cancel clears it. If it is still
 * set when the last finger lifts, the touch counts as a tap, and a timer delays sending so that
 * further taps can add up. Once it is cleared, events count as movement until a new first touch.
 */
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { EventHandled, InputSource, type QoButton, QoTouchEvent } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ToolSettings } from "./input/ToolSettings.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

/** Turns fingers into taps, and into moves of one or several fingers. */
export class TouchInput {
  private readonly toolAdmin: ToolAdmin;

  constructor(toolAdmin: ToolAdmin) {
    this.toolAdmin = toolAdmin;
  }

  async onTouch(touchEvent: TouchEvent, viewport: ScreenViewport): Promise<void> {
    const { toolAdmin } = this;
    if (toolAdmin.filterViewport(viewport)) return;
    const current = toolAdmin.currentInputState;
    current.setKeyQualifiers(touchEvent);
    const event = this.createEvent(touchEvent, viewport);
    // The active tool comes first, and each call below is awaited before the next tool gets the
    // event.
    const tools = [toolAdmin.activeTool, toolAdmin.idleTool].filter((tool) => tool !== undefined);
    switch (touchEvent.type) {
      case "touchstart":
        viewport.setAnimator();
        // Further fingers join the first one, unless that moves already.
        if (event.touchCount === touchEvent.changedTouches.length || current.lastTouchStart)
          current.lastTouchStart = event;
        for (const tool of tools) await tool.onTouchStart(event);
        return;
      case "touchmove":
        return this.onMove(event);
      case "touchcancel":
        current.lastTouchStart = undefined;
        ToolServices.ferrix.touchCursor?.endDrag();
        for (const tool of tools) await tool.onTouchCancel(event);
        return;
      default:
        for (const tool of tools) await tool.onTouchEnd(event);
        // The count comes from `targetTouches`, which no longer holds lifted fingers, so it is 0
        // only once the last one is up.
        if (event.touchCount > 0) return;
        if (current.lastTouchStart) return this.countTap();
        if (ToolServices.ferrix.touchCursor?.isDragged) return ToolServices.ferrix.touchCursor.endDrag();
        for (const tool of tools) await tool.onTouchComplete(event);
    }
  }

  private async onMove(event: QoTouchEvent): Promise<void> {
    const { toolAdmin } = this;
    const { activeTool, idleTool, currentInputState: current } = toolAdmin;
    const { touchCursor } = ToolServices.ferrix;
    const start = current.lastTouchStart;
    if (!start) {
      if (touchCursor?.isDragged) return touchCursor.drag(event);
      await activeTool?.onTouchMove(event);
      // When the idle tool is also the active one, it must not get the same move twice.
      if (activeTool !== idleTool) await idleTool?.onTouchMove(event);
      return;
    }
    if (!event.viewport || !hasMoved(start, event, event.viewport)) return;
    // Cleared before anything is awaited, so that the next move takes the branch above and lifting
    // the fingers no longer counts as a tap.
    current.lastTouchStart = undefined;
    if (touchCursor?.startDrag(start)) return touchCursor.drag(event);
    if (activeTool && (await activeTool.onTouchMoveStart(event, start)) === EventHandled.Yes) return;
    await idleTool?.onTouchMoveStart(event, start);
  }

  /** Taps count together until none has come for a while. */
  private countTap(): void {
    const current = this.toolAdmin.currentInputState;
    current.touchTapCount = (current.touchTapCount ?? 0) + 1;
    // Each tap restarts the wait. Two quick taps make the count 1, then 2, and only the second
    // timer runs out, so one event with `tapCount` 2 is sent instead of two single taps.
    clearTimeout(current.touchTapTimer);
    current.touchTapTimer = setTimeout(
      () => this.toolAdmin.doubleTapTimeout(),
      ToolSettings.doubleTapTimeout.milliseconds,
    );
  }

  async doubleTapTimeout(): Promise<void> {
    const current = this.toolAdmin.currentInputState;
    if (current.touchTapTimer === undefined) return;
    const { lastTouchStart: event, touchTapCount = 0 } = current;
    // Reset before the await below, so that a touch that comes while the tap is being handled
    // starts a new count. If a later touch has turned into a move, the start is already gone and
    // the taps counted so far are dropped.
    current.touchTapTimer = current.touchTapCount = current.lastTouchStart = undefined;
    if (!event || touchTapCount <= 0 || event.viewport?.isDisposed) return;
    event.tapCount = touchTapCount;
    await this.toolAdmin.sendTapEvent(event);
  }

  /** Gives taps to what lies under the finger, to the active tool, or to the idle tool. */
  async sendTap(event: QoTouchEvent): Promise<EventHandled> {
    const { toolAdmin } = this;
    event.viewport?.setAnimator();
    if (toolAdmin.pickCanvasDecoration(event)?.onMouseButton?.(event)) return EventHandled.Yes;
    if (await ToolServices.ferrix.onTouchTap(event)) return EventHandled.Yes;
    const { activeTool } = toolAdmin;
    if (activeTool && (await activeTool.onTouchTap(event)) === EventHandled.Yes) return EventHandled.Yes;
    return (await toolAdmin.idleTool?.onTouchTap(event)) ?? EventHandled.No;
  }

  /**
   * Replays a touch move as mouse input: the button goes down where the fingers started, then a
   * motion leads to where they are now. The order matters, as the press has to carry the start
   * point.
   */
  async startMouseDrag(startEvent: QoTouchEvent, event: QoTouchEvent, button: QoButton): Promise<void> {
    if (!startEvent.viewport || !event.viewport) return;
    await this.toolAdmin.onButtonDown(startEvent.viewport, startEvent.viewPoint, button, InputSource.Touch);
    await this.toolAdmin.onMotion(event.viewport, event.viewPoint, InputSource.Touch, true);
  }

  async endMouseDrag({ viewport, viewPoint }: QoTouchEvent, button: QoButton): Promise<void> {
    if (viewport) await this.toolAdmin.onButtonUp(viewport, viewPoint, button, InputSource.Touch);
  }

  private createEvent(touchEvent: TouchEvent, viewport: ScreenViewport): QoTouchEvent {
    const current = this.toolAdmin.currentInputState;
    const touches = Array.from(touchEvent.targetTouches);
    // When the last finger lifts, `targetTouches` is empty, so the position comes from the lifted
    // fingers, while `touchCount` below still becomes 0.
    const fingers = touches.length > 0 ? touches : Array.from(touchEvent.changedTouches);
    current.fromButton(viewport, getMiddle(fingers, viewport), InputSource.Touch, true);
    const event = new QoTouchEvent({
      touchEvent,
      point: Point3d.createZero(),
      rawPoint: Point3d.createZero(),
      viewPoint: Point3d.createZero(),
    });
    current.toEvent(event, false);
    event.touchCount = touches.length;
    return event;
  }
}

function getMiddle(fingers: readonly Touch[], viewport: ScreenViewport): XAndY {
  const sum = { x: 0, y: 0 };
  for (const finger of fingers) {
    const { x, y } = QoTouchEvent.getTouchPosition(finger, viewport);
    // Adds each finger's share of the average: x values of 100 and 300 give 50 + 150 = 200.
    // Without fingers the result stays at 0, 0.
    sum.x += x / fingers.length;
    sum.y += y / fingers.length;
  }
  return sum;
}

/** Whether any finger has left the place where it was put down. */
function hasMoved(start: QoTouchEvent, event: QoTouchEvent, viewport: ScreenViewport): boolean {
  const limit = viewport.pixelsFromInches(ToolSettings.touchMoveDistanceInches);
  return Array.from(start.touchEvent.targetTouches).some((touch) => {
    // Fingers are matched by identifier, since their order in the list may change. One that is no
    // longer on the target counts as not moved. Going from (10, 10) to (13, 14) is a distance of
    // 5, which must exceed the limit, not just reach it.
    const now = QoTouchEvent.findTouchById(event.touchEvent.targetTouches, touch.identifier);
    return now && Math.hypot(now.clientX - touch.clientX, now.clientY - touch.clientY) > limit;
  });
}
