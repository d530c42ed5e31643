import type { IDisposable } from "#core/disposal/dispose.ts";

/** How long graphics are made without a pause, in milliseconds. */
const sliceDuration = 8;

interface Job {
  readonly getPriority: () => number;
  readonly start: () => void;
}

/**
 * Spreads work on the page's only thread, so that frames and input come between: about 8 ms at a time, or a third of
 * the time where frames take longer than that. The most urgent job goes first.
 */
export class GraphicsTimeSlices implements IDisposable {
  private readonly jobs = new Set<Job>();
  private readonly channel = new MessageChannel();
  private isScheduled = false;
  private lastEnd = 0;

  constructor() {
    this.channel.port1.onmessage = () => this.runSlice();
    // In Node an open port keeps the process alive.
    (this.channel.port1 as { unref?: () => void }).unref?.();
  }

  /** Runs the job when its turn has come. Smaller priorities go first; they are asked for again before each slice. */
  run<T>(job: () => T, getPriority: () => number = () => 0): Promise<T> {
    return new Promise<T>((resolve, reject) => {
      const start = () => {
        try {
          resolve(job());
        } catch (error) {
          reject(error);
        }
      };
      this.jobs.add({ getPriority, start });
      this.schedule();
    });
  }

  dispose(): void {
    this.jobs.clear();
    this.channel.port1.close();
  }

  private schedule(): void {
    if (this.isScheduled) return;
    this.isScheduled = true;
    this.channel.port2.postMessage(undefined);
  }

  private runSlice(): void {
    this.isScheduled = false;
    const start = performance.now();
    // While frames are slow, the slices between them may be longer: else a slow machine would hardly load anything.
    const pause = start - this.lastEnd;
    const end = start + Math.max(sliceDuration, Math.min(pause, 300) / 2);
    const order = [...this.jobs].map((job) => ({ job, priority: job.getPriority() }));
    order.sort((lhs, rhs) => lhs.priority - rhs.priority);
    for (const { job } of order) {
      this.jobs.delete(job);
      job.start();
      if (performance.now() >= end) break;
    }
    this.lastEnd = performance.now();
    if (this.jobs.size > 0) this.schedule();
  }
}
