import type { Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { DecorateContext } from "./DecorateContext.ts";
import type { HitDetail } from "./HitDetail.ts";
import { LocateFilterStatus, type LocateResponse } from "./LocateResponse.ts";
import {
  EventHandled,
  QoButton,
  type QoButtonEvent,
  type QoModifierKeys,
  type QoTouchEvent,
  type QoWheelEvent,
} from "./QoButtonEvent.ts";
import { SettingsTool } from "./SettingsTool.ts";
import { ToolServices } from "./ToolServices.ts";

/** Which locks of the user's don't hold for a tool. The values are bits. */
export const CoordinateLockOverrides = { None: 0, ACS: 2, Grid: 4, All: 0xffff } as const;
export type CoordinateLockOverrides = number;

/** A tool that stays and takes input. Handlers answer whether they took the event; if not, views navigate with it. */
export abstract class InteractiveTool extends SettingsTool {
  /** Set when the tool got the press of a button, so that it also gets what follows. */
  receivedDownEvent = false;

  // From start to end

  /** Called when the tool has become the active one. */
  async onPostInstall(): Promise<void> {}
  /** Begins the tool's work again. */
  async onReinitialize(): Promise<void> {}
  /** Called when the tool ends. */
  async onCleanup(): Promise<void> {}
  /** Called when another tool takes the input for a while. */
  async onSuspend(): Promise<void> {}
  async onUnsuspend(): Promise<void> {}
  abstract exitTool(): Promise<void>;

  async onSelectedViewportChanged(_previous?: ScreenViewport, _current?: ScreenViewport): Promise<void> {}

  /** Whether the tool works in a viewport. */
  isCompatibleViewport(viewport: ScreenViewport | undefined, _isSelectedViewChange: boolean): boolean {
    return viewport !== undefined;
  }

  /** Whether the tool takes the point of an event. */
  isValidLocation(_event: QoButtonEvent, _isButtonEvent: boolean): boolean {
    return true;
  }

  // Drawing

  decorate(_context: DecorateContext): void {}
  /** Whether a decoration is the tool's. */
  testDecorationHit(_id: Id64String): boolean {
    return false;
  }
  /** Returns the points of the tool's decorations that can be snapped to. */
  getSnapPoints(): Point3d[] | undefined {
    return undefined;
  }
  /** Draws while another tool takes the input. */
  decorateSuspended(_context: DecorateContext): void {}
  /** Shows what the next point would do. Called with each motion while dynamics are on. */
  onDynamicFrame(_event: QoButtonEvent): void {}

  beginDynamics(): void {
    AppServices.viewManager.beginDynamicsMode();
  }

  endDynamics(): void {
    AppServices.viewManager.endDynamicsMode();
  }

  // Buttons and motion

  async onDataButtonDown(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onDataButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onResetButtonDown(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onResetButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onMiddleButtonDown(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onMiddleButtonUp(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }

  async onMouseMotion(_event: QoButtonEvent): Promise<void> {}
  /** The event is that of the press. */
  async onMouseStartDrag(_event: QoButtonEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  /** Unless a tool cares for drags, one ends like a click. */
  async onMouseEndDrag(event: QoButtonEvent): Promise<EventHandled> {
    if (event.button === QoButton.Data) return this.onDataButtonUp(event);
    return event.button === QoButton.Reset ? this.onResetButtonUp(event) : this.onMiddleButtonUp(event);
  }
  async onMouseWheel(_event: QoWheelEvent): Promise<EventHandled> {
    return EventHandled.No;
  }

  // Touch

  /** A finger was put down. */
  async onTouchStart(_event: QoTouchEvent): Promise<void> {}
  /** A finger was lifted. */
  async onTouchEnd(_event: QoTouchEvent): Promise<void> {}
  /** The last finger was lifted. */
  async onTouchComplete(_event: QoTouchEvent): Promise<void> {}
  async onTouchCancel(_event: QoTouchEvent): Promise<void> {}
  async onTouchMove(_event: QoTouchEvent): Promise<void> {}
  /** The fingers have begun to move. */
  async onTouchMoveStart(_event: QoTouchEvent, _startEvent: QoTouchEvent): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onTouchTap(_event: QoTouchEvent): Promise<EventHandled> {
    return EventHandled.No;
  }

  // Keys

  /** Shift, Control or Alt went down or up. `Yes` has the tool's drawings made again. */
  async onModifierKeyTransition(
    _wentDown: boolean,
    _modifier: QoModifierKeys,
    _event: KeyboardEvent,
  ): Promise<EventHandled> {
    return EventHandled.No;
  }
  async onKeyTransition(_wentDown: boolean, _event: KeyboardEvent): Promise<EventHandled> {
    return EventHandled.No;
  }

  // Locating

  /** Whether the tool takes an element. A refusal may say why in the response. */
  async filterHit(_hit: HitDetail, _response?: LocateResponse): Promise<LocateFilterStatus> {
    return LocateFilterStatus.Accept;
  }

  getToolTip(hit: HitDetail): Promise<HTMLElement | string> {
    return hit.getToolTip();
  }

  /** Says what the tool looks for under the cursor. What is `undefined` stays. */
  changeLocateState(
    enableLocate: boolean,
    enableSnap?: boolean,
    cursor?: string,
    coordLockOvr?: CoordinateLockOverrides,
  ): void {
    const { toolAdmin, ferrix } = ToolServices;
    if (enableSnap !== undefined) ferrix.enableSnap(enableSnap);
    ferrix.enableLocate(enableLocate);
    if (cursor !== undefined) toolAdmin.setCursor(cursor);
    if (coordLockOvr !== undefined) toolAdmin.toolState.coordLockOvr = coordLockOvr;
    toolAdmin.setLocateCircleOn(enableLocate);
  }

  /** Like `changeLocateState`, for a tool that begins: it looks with the usual options. */
  initLocateElements(
    enableLocate = true,
    enableSnap?: boolean,
    cursor?: string,
    coordLockOvr?: CoordinateLockOverrides,
  ): void {
    ToolServices.locateManager.initToolLocate();
    this.changeLocateState(enableLocate, enableSnap, cursor, coordLockOvr);
  }
}
