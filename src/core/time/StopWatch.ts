import { QoDuration } from "./QoDuration.ts";

/** Measures elapsed time; changes of the system's clock don't touch it. */
export class StopWatch {
  readonly description: string | undefined;
  private startTime: number | undefined;
  private stopTime: number | undefined;

  constructor(description?: string, startImmediately = false) {
    this.description = description;
    if (startImmediately) this.start();
  }

  /** Starts from zero. */
  start(): void {
    this.startTime = performance.now();
    this.stopTime = undefined;
  }

  /** Ends the measurement and returns it. */
  stop(): QoDuration {
    if (this.startTime !== undefined) this.stopTime = performance.now();
    return this.elapsed;
  }

  reset(): void {
    this.startTime = undefined;
    this.stopTime = undefined;
  }

  /** The time since the start, even when the watch has been stopped meanwhile. */
  get current(): QoDuration {
    return QoDuration.fromMilliseconds(this.startTime === undefined ? 0 : performance.now() - this.startTime);
  }

  /** The time from the start to the stop, or to now while the watch runs. */
  get elapsed(): QoDuration {
    if (this.startTime === undefined || this.stopTime === undefined) return this.current;
    return QoDuration.fromMilliseconds(this.stopTime - this.startTime);
  }

  get elapsedSeconds(): number {
    return this.elapsed.seconds;
  }
}
