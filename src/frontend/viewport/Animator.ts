import { Frustum } from "#common/frustum/Frustum.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import type { ViewPose } from "#frontend/view/ViewPose.ts";
import { SmoothTransformBetweenFrusta } from "#geometry/frames/SmoothTransformBetweenFrusta.ts";

/** Moves a view by itself. A viewport has one at a time. */
export interface Animator {
  /** Called with each frame. Returns true when the animation is finished. */
  animate(): boolean;
  /** Called when something else takes over, such as the user. */
  interrupt(): void;
}

/** What an animation of a frustum moves. */
export interface AnimatedViewport {
  readonly view: { applyPose(pose: ViewPose): unknown };
  setupViewFromFrustum(frustum: Frustum): boolean;
  setupFromView(): unknown;
}

/** How long views take to move by themselves. */
export const animationTimes = {
  fast: QoDuration.fromMilliseconds(250),
  normal: QoDuration.fromMilliseconds(600),
  slow: QoDuration.fromMilliseconds(1200),
} as const;

/** Begins and ends slowly. */
export function easeInOut(fraction: number): number {
  return fraction < 0.5 ? 4 * fraction ** 3 : 1 - 4 * (1 - fraction) ** 3;
}

/** Flies from one view to another, and ends exactly there. */
export class FrustumAnimator implements Animator {
  private readonly viewport: AnimatedViewport;
  private readonly flight: SmoothTransformBetweenFrusta;
  private readonly duration: number;
  private readonly destination: ViewPose;
  private readonly startTime = performance.now();
  private readonly frustum = new Frustum();

  private constructor(
    viewport: AnimatedViewport,
    flight: SmoothTransformBetweenFrusta,
    duration: number,
    destination: ViewPose,
  ) {
    this.viewport = viewport;
    this.flight = flight;
    this.duration = duration;
    this.destination = destination;
    this.moveTo(0);
  }

  /** `duration` is in milliseconds. `undefined` when there is no way from one to the other. */
  static create(
    viewport: AnimatedViewport,
    begin: Frustum,
    end: Frustum,
    duration: number,
    destination: ViewPose,
  ): FrustumAnimator | undefined {
    const flight = SmoothTransformBetweenFrusta.create(begin.points, end.points);
    return flight && duration > 0 ? new FrustumAnimator(viewport, flight, duration, destination) : undefined;
  }

  animate(): boolean {
    const fraction = (performance.now() - this.startTime) / this.duration;
    if (fraction < 1) {
      this.moveTo(fraction);
      return false;
    }
    this.interrupt();
    return true;
  }

  interrupt(): void {
    this.viewport.view.applyPose(this.destination);
    this.viewport.setupFromView();
  }

  private moveTo(fraction: number): void {
    this.frustum.setFromCorners(this.flight.fractionToWorldCorners(easeInOut(fraction)));
    this.viewport.setupViewFromFrustum(this.frustum);
  }
}
