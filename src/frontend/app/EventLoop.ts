import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { QoDuration } from "#core/time/QoDuration.ts";

export interface EventLoopOptions {
  /** Gets the error of a pass that has failed and stopped the loop. */
  readonly onFailure?: (error: unknown) => void;
  /** Lists the windows that the app draws in besides the page's own. */
  readonly getOtherWindows?: () => Iterable<Window>;
}

/** Runs one pass of the app for each requested frame of the screen. Without a request nothing runs. */
export class EventLoop {
  private readonly runPass: () => void;
  private readonly onFailure: (error: unknown) => void;
  private readonly getOtherWindows: () => Iterable<Window>;
  private isWanted = false;
  private pendingFrame: { readonly id: number; readonly window: Window } | undefined;
  private interval: ReturnType<typeof setInterval> | undefined;
  private _animationInterval: QoDuration | undefined;

  constructor(
    runPass: () => void,
    { onFailure = UnexpectedErrors.handle, getOtherWindows = () => [] }: EventLoopOptions = {},
  ) {
    this.runPass = runPass;
    this.onFailure = onFailure;
    this.getOtherWindows = getOtherWindows;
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
    this.cancelFrame();
    this.updateInterval();
  }

  /** Requests a pass with the next frame. Several calls before that give one pass. */
  readonly requestFrame = (): void => {
    if (!this.isWanted || (this.pendingFrame && hasFrames(this.pendingFrame.window))) return;
    this.cancelFrame();
    const view = this.findWindow();
    this.pendingFrame = { id: view.requestAnimationFrame(() => this.run()), window: view };
  };

  /** Runs a requested pass at once, not with the next frame. */
  runNow(): void {
    if (!this.pendingFrame || !hasFrames(this.pendingFrame.window)) return;
    this.cancelFrame();
    this.run();
  }

  /** A window has no frames while it is minimized. Views that lie in others still move. */
  private findWindow(): Window {
    if (hasFrames(window)) return window;
    for (const other of this.getOtherWindows()) if (hasFrames(other)) return other;
    return window;
  }

  private cancelFrame(): void {
    this.pendingFrame?.window.cancelAnimationFrame(this.pendingFrame.id);
    this.pendingFrame = undefined;
  }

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

function hasFrames(view: Window): boolean {
  return !view.closed && view.document.visibilityState === "visible";
}
