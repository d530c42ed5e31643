import { InteractiveTool } from "#frontend/tools/input/InteractiveTool.ts";
import {
  EventHandled,
  QoButton,
  type QoButtonEvent,
  type QoTouchEvent,
  type QoWheelEvent,
} from "#frontend/tools/input/QoButtonEvent.ts";
import { ToolServices } from "#frontend/tools/input/ToolServices.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { DefaultViewTouchTool } from "./DefaultViewTouchTool.ts";
import { fitViewWithGlobeAnimation } from "./fitView.ts";
import { ViewHandleType } from "./ViewHandle.ts";
import { ViewManip } from "./ViewManip.ts";
import { LookViewTool, PanViewTool, RotateViewTool } from "./viewTools.ts";
import { zoomByWheel } from "./zoomByWheel.ts";

/** How far an arrow key moves the view, as a share of its shorter side. */
const arrowStep = 0.2;
/** How much of the view the plus key leaves; the minus key undoes that. */
const plusZoom = 0.7;

/**
 * Moves views with the input that the active tool leaves: a drag turns the view about what lies under the cursor, or
 * moves it with Shift, the middle or the right button; with Ctrl the camera looks around. The wheel and the fingers zoom.
 */
export class IdleTool extends InteractiveTool {
  static override toolId = "Idle";

  override async exitTool(): Promise<void> {}

  override async onMouseStartDrag(event: QoButtonEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport || viewport === ToolServices.toolAdmin.markupView) return EventHandled.No;
    const handle = chooseHandle(event, viewport);
    const { viewTool } = ToolServices.toolAdmin;
    // A view tool that is active moves the view itself.
    if (viewTool) return viewTool instanceof ViewManip ? viewTool.startHandleDrag(event, handle) : EventHandled.No;
    const tool = createTool(handle, viewport);
    return (await tool.run()) ? tool.startHandleDrag(event, handle) : EventHandled.No;
  }

  override async onMouseWheel(event: QoWheelEvent): Promise<EventHandled> {
    zoomByWheel(event);
    return EventHandled.Yes;
  }

  override async onMiddleButtonUp(event: QoButtonEvent): Promise<EventHandled> {
    if (ToolServices.ferrix.isSnapEnabled) await ToolServices.tentativePoint.process(event);
    return EventHandled.Yes;
  }

  override async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    // Goes on to the next one of several elements under the cursor.
    if (ToolServices.ferrix.isSnapEnabled) await ToolServices.ferrix.resetButton();
    return EventHandled.Yes;
  }

  override async onTouchMoveStart(event: QoTouchEvent, startEvent: QoTouchEvent): Promise<EventHandled> {
    const { viewport } = startEvent;
    if (!viewport || viewport === ToolServices.toolAdmin.markupView) return EventHandled.No;
    const tool = new DefaultViewTouchTool(viewport, startEvent);
    if (!(await tool.run())) return EventHandled.No;
    tool.handleEvent(event);
    return EventHandled.Yes;
  }

  override async onTouchTap(event: QoTouchEvent): Promise<EventHandled> {
    const { viewport } = event;
    if (!viewport) return EventHandled.No;
    if (event.isSingleTap) {
      // A tap is a click.
      const { toolAdmin } = ToolServices;
      await toolAdmin.onButtonDown(viewport, event.viewPoint, QoButton.Data, event.inputSource);
      await toolAdmin.onButtonUp(viewport, event.viewPoint, QoButton.Data, event.inputSource);
    } else if (event.isDoubleTap) fitViewWithGlobeAnimation(viewport, true);
    return EventHandled.Yes;
  }

  /** Arrows move the view, plus and minus zoom. */
  override async onKeyTransition(wentDown: boolean, event: KeyboardEvent): Promise<EventHandled> {
    const viewport = ToolServices.toolAdmin.cursorView ?? getSelectedView();
    if (!wentDown || !viewport || !ToolServices.toolAdmin.isFocusHome) return EventHandled.No;
    // With Ctrl, these keys zoom the page.
    if (event.ctrlKey || event.metaKey || event.altKey) return EventHandled.No;
    const animation = { animateFrustumChange: true, animationTime: ScreenViewport.animation.time.fast.milliseconds };
    const step = arrowStep * Math.min(viewport.viewRect.width, viewport.viewRect.height);
    const scroll = (x: number, y: number) => viewport.scroll({ x: x * step, y: y * step }, animation);
    const actions: Readonly<Record<string, () => void>> = {
      ArrowLeft: () => scroll(-1, 0),
      ArrowRight: () => scroll(1, 0),
      ArrowUp: () => scroll(0, -1),
      ArrowDown: () => scroll(0, 1),
      "+": () => viewport.zoomAbout(plusZoom, undefined, animation),
      "-": () => viewport.zoomAbout(1 / plusZoom, undefined, animation),
    };
    if (!Object.hasOwn(actions, event.key)) return EventHandled.No;
    actions[event.key]();
    return EventHandled.Yes;
  }
}

function getSelectedView(): ScreenViewport | undefined {
  return ToolServices.toolAdmin.primitiveTool?.targetView;
}

function chooseHandle({ button, isShiftKey, isControlKey }: QoButtonEvent, { view }: ScreenViewport): ViewHandleType {
  if (!view.allow3dManipulations()) return ViewHandleType.Pan;
  const turns = (button === QoButton.Data) !== isShiftKey;
  if (button === QoButton.Reset) return ViewHandleType.Pan;
  if (isControlKey && view.isCameraOn) return ViewHandleType.Look;
  return turns ? ViewHandleType.Rotate : ViewHandleType.Pan;
}

function createTool(handle: ViewHandleType, viewport: ScreenViewport): ViewManip {
  if (handle === ViewHandleType.Rotate) return new RotateViewTool(viewport, true, true);
  if (handle === ViewHandleType.Look) return new LookViewTool(viewport, true, true);
  return new PanViewTool(viewport, true, true);
}
