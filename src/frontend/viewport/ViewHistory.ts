import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";

/** Where a view has looked from, to go back there and forth again. */
export class ViewHistory {
  /** Changes that follow each other faster than this are one step. */
  static undoDelay = QoDuration.fromSeconds(0.5);

  maxUndoSteps = 20;
  private readonly back: ViewPose[] = [];
  private readonly forward: ViewPose[] = [];
  private baseline: ViewPose | undefined;

  /** The pose that was noted last, or that a step has led to. */
  get present(): ViewPose | undefined {
    return this.baseline;
  }

  get isUndoPossible(): boolean {
    return this.back.length > 0;
  }

  get isRedoPossible(): boolean {
    return this.forward.length > 0;
  }

  /** Notes the present pose. The one before becomes a step back, unless it is just as old as the last step. */
  save(pose: ViewPose): void {
    const { baseline, back } = this;
    if (baseline) {
      if (baseline.equal(pose)) return;
      const now = QoTimePoint.now();
      const { undoDelay } = ViewHistory;
      const lastTime = back.at(-1)?.undoTime;
      if (undoDelay.isZero || !lastTime || lastTime.plus(undoDelay).before(now)) {
        if (back.length >= this.maxUndoSteps) back.shift();
        baseline.undoTime = now;
        back.push(baseline);
        this.forward.length = 0;
      }
    }
    this.baseline = pose;
  }

  /** Returns the pose before this one; `undefined` when there is none. */
  undo(): ViewPose | undefined {
    return this.step(this.back, this.forward);
  }

  redo(): ViewPose | undefined {
    return this.step(this.forward, this.back);
  }

  clear(): void {
    this.back.length = 0;
    this.forward.length = 0;
    this.baseline = undefined;
  }

  private step(from: ViewPose[], to: ViewPose[]): ViewPose | undefined {
    if (!this.baseline) return undefined;
    const pose = from.pop();
    if (!pose) return undefined;
    to.push(this.baseline);
    this.baseline = pose;
    return pose;
  }
}
