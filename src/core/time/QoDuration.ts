/** A span of time; negative towards the past. */
export class QoDuration {
  readonly milliseconds: number;

  private constructor(milliseconds: number) {
    this.milliseconds = milliseconds;
  }

  static fromMilliseconds(milliseconds: number): QoDuration {
    return new QoDuration(milliseconds);
  }

  static fromSeconds(seconds: number): QoDuration {
    return new QoDuration(seconds * 1000);
  }

  /** Settles after that many milliseconds. */
  static wait(milliseconds: number): Promise<void> {
    return new Promise((resolve) => setTimeout(resolve, milliseconds));
  }

  get seconds(): number {
    return this.milliseconds / 1000;
  }

  get isZero(): boolean {
    return this.milliseconds === 0;
  }

  get isTowardsFuture(): boolean {
    return this.milliseconds > 0;
  }

  /** Calls `action` once the span has passed. Returns a timer that `clearTimeout` takes. */
  executeAfter<A extends unknown[]>(action: (...args: A) => void, ...args: A): ReturnType<typeof setTimeout> {
    return setTimeout(() => action(...args), this.milliseconds);
  }
}
