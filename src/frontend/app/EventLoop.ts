import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { QoDuration } from "#core/time/QoDuration.ts";

/** Runs one pass of the app for each requested frame of the screen. Without a request nothing runs. */
export class EventLoop {
  private readonly runPass: () => void;
  private readonly onFailure: (error: unknown) => void;
  private isWanted = false;
  private pendingFrame: number | undefined;
  private interval: ReturnType<typeof setInterval> | undefined;
  private _animationInterval: QoDuration | undefined;

  /** `onFailure` gets the error of a pass that has failed and stopped the loop. */
  constructor(runPass: () => void, onFailure: (error: unknown) => void = UnexpectedErrors.handle) {
    this.runPass = runPass;
    this.onFailure = onFailure;
  }

  get isRunning(): boolean {
    return this.isWanted;
  }

  /** Begins to run passes, also after a failure has stopped them. */
  start(): void {
    if (!this.isWanted) {
      this.isWanted = true;
      addEventListener("resize", this.requestFrame);
      this.updateInterval();
    }
    this.requestFrame();
  }

  stop(): void {
    if (!this.isWanted) return;
    this.isWanted = false;
    removeEventListener("resize", this.requestFrame);
    if (this.pendingFrame !== undefined) cancelAnimationFrame(this.pendingFrame);
    this.pendingFrame = undefined;
    this.updateInterval();
  }

  /** Has a pass run with the next frame, once however often it is called. */
  readonly requestFrame = (): void => {
    if (this.isWanted) this.pendingFrame ??= requestAnimationFrame(() => this.run());
  };

  /** How often a pass runs without a request; `undefined` for never. */
  get animationInterval(): QoDuration | undefined {
    return this._animationInterval;
  }

  set animationInterval(interval: QoDuration | undefined) {
    this._animationInterval = interval;
    this.updateInterval();
  }

  private updateInterval(): void {
    clearInterval(this.interval);
    this.interval = undefined;
    const milliseconds = this._animationInterval?.milliseconds;
    if (this.isWanted && milliseconds) this.interval = setInterval(this.requestFrame, milliseconds);
  }

  private run(): void {
    this.pendingFrame = undefined;
    try {
      this.runPass();
    } catch (error) {
      // The next pass would most likely fail too, sixty times a second.
      this.stop();
      this.onFailure(error);
    }
  }
}
