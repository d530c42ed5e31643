import type { Frustum } from "#common/frustum/Frustum.ts";
import type { SceneViewport } from "./TileUser.ts";

/** How many times coarser tiles may be while a view moves, on machines without a graphics card. */
const movingModifier = 3;
/** How long a view must stand still until it gets its full detail back, in milliseconds. */
const restDelay = 200;

interface Motion {
  readonly frustum: Frustum;
  timer: ReturnType<typeof setTimeout> | undefined;
}

/** Has views draw fewer triangles while they move, so that they move smoothly on slow machines. */
export class MotionDetail {
  private readonly motions = new WeakMap<SceneViewport, Motion>();

  /** Returns how many times coarser the viewport's tiles may be in this frame. */
  getSizeModifier(viewport: SceneViewport): number {
    const frustum = viewport.getWorldFrustum();
    const motion = this.motions.get(viewport);
    if (!motion) {
      this.motions.set(viewport, { frustum: frustum.clone(), timer: undefined });
      return 1;
    }
    const hasMoved = motion.frustum.points.some((corner, index) => !corner.isAlmostEqual(frustum.points[index]));
    if (hasMoved) {
      frustum.clone(motion.frustum);
      clearTimeout(motion.timer);
      motion.timer = setTimeout(() => {
        motion.timer = undefined;
        viewport.invalidateScene();
      }, restDelay);
    }
    return motion.timer === undefined ? 1 : movingModifier;
  }

  /** Forgets a viewport that is no longer shown. */
  forget(viewport: object): void {
    const motion = this.motions.get(viewport as SceneViewport);
    clearTimeout(motion?.timer);
    this.motions.delete(viewport as SceneViewport);
  }
}
