/*
 * Fades in the highlight of a single id. Assigning `flashedId` records the id and tells the
 * callback, while `process`, called with each frame, compares it with the id handled last,
 * restarts the clock and raises `intensity`. Switching away and back between two frames therefore
 * doesn't restart a fade.
 */
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { FlashSettings } from "#frontend/render/FlashSettings.ts";

export interface OnFlashedIdChangedArgs {
  readonly current: Id64String | undefined;
  readonly previous: Id64String | undefined;
}

/** Brightens one element or decoration of a viewport, slowly at first. */
export class Flash {
  settings = new FlashSettings();
  /** From 0 to the greatest of the settings. */
  intensity = 0;
  private readonly onChange: (args: OnFlashedIdChangedArgs) => void;
  private currentId: Id64String | undefined;
  /** What the last frame flashed. */
  private processedId: Id64String | undefined;
  private startTime = 0;
  private isChanging = false;

  constructor(onChange: (args: OnFlashedIdChangedArgs) => void) {
    this.onChange = onChange;
  }

  get flashedId(): Id64String | undefined {
    return this.currentId;
  }

  set flashedId(id: Id64String | undefined) {
    if (this.isChanging)
      throw new Error("Cannot assign to Viewport.flashedId from within an onFlashedIdChanged event callback.");
    const current = id === Id64.invalid ? undefined : id;
    const previous = this.currentId;
    if (current === previous || (current !== undefined && !Id64.isId64(current))) return;
    // Stored before the callback runs, so that a handler reading `flashedId` gets the new id.
    this.currentId = current;
    this.isChanging = true;
    try {
      this.onChange({ current, previous });
    } finally {
      this.isChanging = false;
    }
  }

  /** Called with each frame. Returns whether the flash has to be drawn again. */
  process(now: number = performance.now()): boolean {
    let isRedrawNeeded = false;
    if (this.currentId !== this.processedId) {
      this.intensity = 0;
      this.startTime = now;
      this.processedId = this.currentId;
      // An ended flash needs one more draw to take the brightness away.
      isRedrawNeeded = this.currentId === undefined;
    }
    const { duration, maxIntensity } = this.settings;
    const limit = Math.min(1, maxIntensity);
    if (this.currentId === undefined || this.intensity >= limit) return isRedrawNeeded;
    const length = duration.milliseconds;
    // With 200 ms and a limit of 0.5, 50 ms give 0.25, and the limit is reached after 100 ms. A
    // duration of zero goes straight to the limit.
    this.intensity = length > 0 ? Math.min((now - this.startTime) / length, limit) : limit;
    return true;
  }
}
