import type { QoDuration } from "./QoDuration.ts";

/** A point in time. */
export class QoTimePoint {
  /** Since the start of 1970, UTC. */
  readonly milliseconds: number;

  private constructor(milliseconds: number) {
    this.milliseconds = milliseconds;
  }

  static now(): QoTimePoint {
    return new QoTimePoint(Date.now());
  }

  static fromNow(duration: QoDuration): QoTimePoint {
    return new QoTimePoint(Date.now() + duration.milliseconds);
  }

  plus(duration: QoDuration): QoTimePoint {
    return new QoTimePoint(this.milliseconds + duration.milliseconds);
  }

  minus(duration: QoDuration): QoTimePoint {
    return new QoTimePoint(this.milliseconds - duration.milliseconds);
  }

  before(other: QoTimePoint): boolean {
    return this.milliseconds < other.milliseconds;
  }

  after(other: QoTimePoint): boolean {
    return this.milliseconds > other.milliseconds;
  }
}
