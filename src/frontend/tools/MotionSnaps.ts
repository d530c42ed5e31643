import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { QoButtonEvent } from "./input/QoButtonEvent.ts";
import { ToolServices } from "./input/ToolServices.ts";
import { ToolSettings } from "./input/ToolSettings.ts";
import type { ToolAdmin } from "./ToolAdmin.ts";

/** How long it waits at most between two searches, in milliseconds. */
const longestInterval = 500;

/** Looks for what lies under the cursor while that moves, as often as the machine can. */
export class MotionSnaps {
  private readonly toolAdmin: ToolAdmin;
  private lastTime: number | undefined;
  /** Where the cursor was then, in view coordinates. */
  private readonly snappedAt = Point3d.createZero();
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(toolAdmin: ToolAdmin) {
    this.toolAdmin = toolAdmin;
  }

  /** Ends a look that is still to come. */
  stop(): void {
    clearTimeout(this.timer);
  }

  /** Whether the last look under the cursor is so recent that the next one has to wait. */
  get isTooSoon(): boolean {
    return this.lastTime !== undefined && performance.now() - this.lastTime < this.interval;
  }

  /** Slow machines look less often, so that most of the time is left for the views. */
  private get interval(): number {
    const rest = Math.min(longestInterval, ToolServices.ferrix.searchTime);
    return Math.max(1000 / ToolSettings.maxOnMotionSnapCallPerSecond, rest);
  }

  async onMotion(event: QoButtonEvent): Promise<void> {
    const { ferrix } = ToolServices;
    this.stop();
    if (!ferrix.isActive && !ferrix.currHit) return;
    // Somebody who drags looks at what moves.
    if (this.toolAdmin.currentInputState.isAnyDragging() && !ferrix.isSnapEnabled) return;
    if (this.toolAdmin.shouldSkipOnMotionSnap()) return this.lookAgainSoon();
    await this.snap(event);
  }

  /** Whether a point that is pressed has to be looked at first: the hand was faster than the last look, or that was for another tool. */
  isBehind(point: XAndY): boolean {
    const { isSnapEnabled, currHit } = ToolServices.ferrix;
    return isSnapEnabled && (!currHit || !this.snappedAt.isAlmostEqualXY(point));
  }

  async snap(event: QoButtonEvent): Promise<void> {
    this.lastTime = performance.now();
    this.snappedAt.setFromPoint3d(event.viewPoint);
    await ToolServices.ferrix.onMotion(event);
    this.toolAdmin.adjustSnapPoint();
  }

  /** Looks under the cursor once more when the hand and the view rest. */
  lookAgainSoon(): void {
    this.stop();
    this.timer = setTimeout(() => {
      if (!this.toolAdmin.currentInputState.isAnyDragging()) this.toolAdmin.simulateMotionEvent();
    }, this.interval);
  }
}
