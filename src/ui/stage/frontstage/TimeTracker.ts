/** A pause without any input counts as idle from here on, in milliseconds. */
const idleAfter = 60_000;
const inputEvents = ["pointerdown", "pointermove", "wheel", "keydown"] as const;

/** Measures how long something is open, and how much of that people work with the page. */
export class TimeTracker {
  private startedAt: number | undefined;
  private lastInputAt = 0;
  private total = 0;
  private idle = 0;

  startTiming(): void {
    this.stopTiming();
    this.total = 0;
    this.idle = 0;
    this.startedAt = performance.now();
    this.lastInputAt = this.startedAt;
    for (const type of inputEvents)
      globalThis.addEventListener?.(type, this.noteInput, { capture: true, passive: true });
  }

  /** The times stay until it is started again. */
  stopTiming(): void {
    if (this.startedAt === undefined) return;
    this.noteInput();
    this.total = performance.now() - this.startedAt;
    this.startedAt = undefined;
    for (const type of inputEvents) globalThis.removeEventListener?.(type, this.noteInput, { capture: true });
  }

  getTotalTimeSeconds(): number {
    return (this.startedAt === undefined ? this.total : performance.now() - this.startedAt) / 1000;
  }

  getIdleTimeSeconds(): number {
    return (this.idle + (this.startedAt === undefined ? 0 : getIdleTime(this.lastInputAt))) / 1000;
  }

  getEngagementTimeSeconds(): number {
    return this.getTotalTimeSeconds() - this.getIdleTimeSeconds();
  }

  private readonly noteInput = (): void => {
    this.idle += getIdleTime(this.lastInputAt);
    this.lastInputAt = performance.now();
  };
}

function getIdleTime(lastInputAt: number): number {
  const pause = performance.now() - lastInputAt;
  return pause > idleAfter ? pause - idleAfter : 0;
}
