import { AppServices } from "#frontend/AppServices.ts";
import type { DecorateContext } from "#frontend/tools/input/DecorateContext.ts";
import type { QoButtonEvent, QoTouchEvent, QoWheelEvent } from "#frontend/tools/input/QoButtonEvent.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { ViewManip } from "./ViewManip.ts";

/** Ways to move a view. The values are bits. */
export const ViewHandleType = {
  None: 0,
  Rotate: 1,
  TargetCenter: 2,
  Pan: 4,
  Scroll: 8,
  Zoom: 16,
  Walk: 32,
  Fly: 64,
  Look: 128,
  LookAndMove: 256,
} as const;
export type ViewHandleType = number;

/** Which of several handles under the cursor is meant. */
export const HitPriority = { Low: 1, Normal: 10, High: 100 } as const;
export type HitPriority = (typeof HitPriority)[keyof typeof HitPriority];

/** One way in which a view tool moves its view. */
export abstract class ViewManipHandle {
  readonly viewTool: ViewManip;

  constructor(viewTool: ViewManip) {
    this.viewTool = viewTool;
  }

  abstract get handleType(): ViewHandleType;
  /** The CSS cursor while the handle would be taken. */
  abstract get handleCursor(): string;

  /** Returns how much the handle is meant by a point of the view; `undefined` when it isn't there. */
  testHandleForHit(_viewPoint: XAndY): HitPriority | undefined {
    return HitPriority.Normal;
  }

  /** Begins to move the view. Returns `false` to refuse. */
  abstract firstPoint(event: QoButtonEvent): boolean;
  /** Moves the view. Returns whether it is done, if this isn't `inDynamics`. */
  abstract doManipulation(event: QoButtonEvent, inDynamics: boolean): boolean;
  motion(_event: QoButtonEvent): void {}
  drawHandle(_context: DecorateContext, _hasFocus: boolean): void {}
  /** Returns true when it has taken the wheel. */
  onWheel(_event: QoWheelEvent): boolean {
    return false;
  }
  /** Returns true when it has taken the fingers. */
  onTouchMoveStart(_event: QoTouchEvent, _startEvent: QoTouchEvent): boolean {
    return false;
  }
  /** The handlers of fingers return whether these are the handle's. */
  onTouchStart(_event: QoTouchEvent): boolean {
    return false;
  }
  onTouchEnd(_event: QoTouchEvent): boolean {
    return false;
  }
  onTouchMove(_event: QoTouchEvent): boolean {
    return false;
  }
  onTouchTap(_event: QoTouchEvent): boolean {
    return false;
  }
  onKeyTransition(_wentDown: boolean, _event: KeyboardEvent): boolean {
    return false;
  }
  onReinitialize(): void {}
  onCleanup(): void {}

  /** Called when the handle is the one that a press would take. */
  focusIn(): void {
    AppServices.viewManager.setViewCursor(this.handleCursor);
  }
}

/** The handles of a tool. One has the focus: the one under the cursor, or the one that is moving the view. */
export class ViewHandleList {
  private readonly handles: ViewManipHandle[] = [];
  private focus = -1;
  private hit = -1;

  get count(): number {
    return this.handles.length;
  }

  get hitHandle(): ViewManipHandle | undefined {
    return this.handles[this.hit];
  }

  get focusHandle(): ViewManipHandle | undefined {
    return this.handles[this.focus];
  }

  add(handle: ViewManipHandle): void {
    this.handles.push(handle);
  }

  empty(): void {
    this.setFocus(-1);
    this.hit = -1;
    this.handles.length = 0;
  }

  getByIndex(index: number): ViewManipHandle | undefined {
    return this.handles[index];
  }

  hasHandle(type: ViewHandleType): boolean {
    return this.handles.some(({ handleType }) => handleType === type);
  }

  /** Finds the handle that is meant by a point of the view; with `forced` the one of that type. */
  testHit(viewPoint: XAndY, forced: ViewHandleType = ViewHandleType.None): boolean {
    this.hit = -1;
    if (forced !== ViewHandleType.None) {
      this.hit = this.handles.findIndex(({ handleType }) => handleType === forced);
      return this.hit >= 0;
    }
    let best = 0;
    this.handles.forEach((handle, index) => {
      const priority = handle.testHandleForHit(viewPoint) ?? 0;
      if (priority <= best) return;
      best = priority;
      this.hit = index;
    });
    return this.hit >= 0;
  }

  focusHitHandle(): void {
    this.setFocus(this.hit);
  }

  /** -1 for none. */
  setFocus(index: number): void {
    if (index === this.focus) return;
    this.focus = index;
    this.focusHandle?.focusIn();
  }

  motion(event: QoButtonEvent): void {
    for (const handle of this.handles) handle.motion(event);
  }

  onReinitialize(): void {
    for (const handle of this.handles) handle.onReinitialize();
  }

  onCleanup(): void {
    for (const handle of this.handles) handle.onCleanup();
  }

  decorate(context: DecorateContext): void {
    const focused = this.focusHandle;
    for (const handle of this.handles) if (handle !== focused) handle.drawHandle(context, false);
    focused?.drawHandle(context, true);
  }
}
