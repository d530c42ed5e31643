import type { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

export interface QueuedEvent {
  readonly event: Event;
  readonly viewport: ScreenViewport | undefined;
  /** How far the mouse has moved in all the motions that this one joins. */
  readonly movement: XAndY;
  /** What has to be over before. */
  readonly ready?: Promise<void>;
}

/** Keeps the input of the page until the tools are done with what came before. */
export class InputQueue {
  private readonly events: QueuedEvent[] = [];
  private processing: Promise<void> | undefined;

  add(event: Event, viewport?: ScreenViewport, ready?: Promise<void>): void {
    if (!this.tryReplace(event, viewport)) this.events.push({ event, viewport, movement: getMovement(event), ready });
  }

  /** Replaces a motion that is still waiting by this one. Returns whether there was one. */
  tryReplace(event: Event, viewport?: ScreenViewport): boolean {
    const last = this.events.at(-1);
    if (!last || last.event.type !== event.type || (event.type !== "mousemove" && event.type !== "touchmove"))
      return false;
    const { x, y } = getMovement(event);
    const movement = { x: last.movement.x + x, y: last.movement.y + y };
    this.events[this.events.length - 1] = { event, viewport, movement };
    return true;
  }

  /** Handles all events that wait, one after the other. Resolves once there are none. */
  process(handle: (next: QueuedEvent) => Promise<void>): Promise<void> {
    if (this.events.length > 0) this.processing ??= this.processAll(handle);
    return this.processing ?? Promise.resolve();
  }

  private async processAll(handle: (next: QueuedEvent) => Promise<void>): Promise<void> {
    for (let next = this.events.shift(); next; next = this.events.shift()) {
      if (next.ready) await next.ready;
      if (!next.viewport?.isDisposed) await handle(next);
    }
    // In the same turn as the queue was empty: whoever adds to it now starts again.
    this.processing = undefined;
  }
}

function getMovement(event: Event): XAndY {
  return event instanceof MouseEvent ? { x: event.movementX, y: event.movementY } : { x: 0, y: 0 };
}
