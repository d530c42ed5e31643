/** Calls a function once, when a delay has passed. */
export class Timer {
  /** In milliseconds. */
  delay: number;
  private onExecute: (() => void) | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(delay: number) {
    this.delay = delay;
  }

  get isRunning(): boolean {
    return this.timer !== undefined;
  }

  setOnExecute(callback: (() => void) | undefined): void {
    this.onExecute = callback;
  }

  /** Starts again when it runs already. */
  start(): void {
    this.stop();
    this.timer = setTimeout(() => {
      this.timer = undefined;
      this.onExecute?.();
    }, this.delay);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
