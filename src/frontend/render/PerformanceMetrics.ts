/** How long the GPU took for a step of a frame, and for the steps within it. */
export interface GpuTimerResult {
  readonly label: string;
  readonly nanoseconds: number;
  readonly children?: readonly GpuTimerResult[];
}

/** The most frames whose times are kept. */
const maxFrames = 50;

/** Collects how long frames take. A target that is given one fills it while it draws. */
export class PerformanceMetrics {
  /** Seconds a frame, of the last frames. */
  readonly spfTimes: number[] = [];
  /** The sum of `spfTimes`. */
  spfSum = 0;
  /** Milliseconds of each step of the last frame, by its name, and of the whole frame as "Total". */
  frameTimings = new Map<string, number>();
  /** Whether steps are timed, not only frames. */
  readonly gatherCurPerformanceMetrics: boolean;
  /** Whether a frame counts until the GPU is done with it, which takes longer. */
  readonly gatherGlFinish: boolean;
  private frameStart = 0;
  private lastFrameEnd: number | undefined;
  private operation: { readonly name: string; readonly start: number } | undefined;

  constructor(gatherCurPerformanceMetrics = false, gatherGlFinish = false) {
    this.gatherCurPerformanceMetrics = gatherCurPerformanceMetrics;
    this.gatherGlFinish = gatherGlFinish;
  }

  /** `sceneTime`: how long it took to choose what is drawn, in milliseconds. */
  beginFrame(sceneTime = 0): void {
    this.frameTimings = new Map();
    if (this.gatherCurPerformanceMetrics) this.frameTimings.set("Scene Time", sceneTime);
    this.frameStart = performance.now() - sceneTime;
  }

  /** Ends the step before, if it hasn't ended. */
  beginOperation(name: string): void {
    this.endOperation();
    if (this.gatherCurPerformanceMetrics) this.operation = { name, start: performance.now() };
  }

  endOperation(): void {
    if (!this.operation) return;
    const { name, start } = this.operation;
    this.frameTimings.set(name, (this.frameTimings.get(name) ?? 0) + performance.now() - start);
    this.operation = undefined;
  }

  /** Ends the frame. Its time counts from the end of the frame before, so that waiting for the next one counts too. */
  completeFrameTimings(): void {
    this.endOperation();
    const now = performance.now();
    this.frameTimings.set("Total", now - this.frameStart);
    const seconds = (now - (this.lastFrameEnd ?? this.frameStart)) / 1000;
    this.lastFrameEnd = now;
    this.spfTimes.push(seconds);
    this.spfSum += seconds;
    if (this.spfTimes.length > maxFrames) this.spfSum -= this.spfTimes.shift() ?? 0;
  }
}
