import type { Frustum } from "#common/frustum/Frustum.ts";
import type { SceneViewport } from "./TileUser.ts";

/** How long a view must stand still until it gets its full detail back, in milliseconds. */
const restDelay = 200;
/** Frames that take longer than this, in milliseconds, get less detail. */
const longestFrame = 80;
/**
 * Frames that take less than this get more detail. Between the two limits it stays: more would make others too slow.
 */
const shortestFrame = 20;
/** How many times coarser than usual tiles may be. More would spare few triangles, and twice as many pixels would be wrong. */
export const maxModifier = 2;
/**
 * Above this, in milliseconds, people can't steer the view any more. Then tiles may be coarser still, but only of a scene
 * with more bytes than this: others are slow because the machine is busy, and would lose their looks for nothing.
 */
const unsteadyFrameDuration = 300;
const heavySceneBytes = 30e6;
const maxHeavyModifier = 8;
/**
 * Where a moving view begins on machines without a graphics card. For a scene with more bytes than this, which take long to
 * draw, it begins with less detail, before the first frame shows how long.
 */
const softwareModifier = 2;
const softwareSceneBytes = 50e6;
/** A scene with fewer bytes than this is drawn fast enough without a graphics card to keep its detail in slow movements. */
const lightSceneBytes = 8e6;
/**
 * The angle between two frames, in radians, from which on nobody can follow what the view shows: things jump by a tenth of
 * its width.
 */
const fastTurn = 0.1;
/** How many times coarser still tiles with many elements may be during such turns. */
const fastTurnModifier = 1.5;

interface Motion {
  readonly frustum: Frustum;
  /** The frustum of the last frame. Tiles are also chosen between frames, when some have arrived. */
  readonly drawnFrustum: Frustum;
  /** Runs while the view moves, and a little longer. */
  timer: ReturnType<typeof setTimeout> | undefined;
  /** How many times coarser than usual tiles may be while the view moves. */
  modifier: number;
  isMeasuring: boolean;
  /** In milliseconds. */
  frameDuration: number;
  /** Whether a frame had less detail since the view last stood still. */
  isLowered: boolean;
  isTurningFast: boolean;
  /** What the tiles of the last scene take. */
  sceneBytes: number;
  /** The bytes of the last scene that was drawn at rest, with all its detail. */
  restBytes: number;
}

/** Reduces the triangles that views draw while they move, as far as it takes to move smoothly. */
export class MotionDetail {
  private readonly motions = new WeakMap<SceneViewport, Motion>();

  /** Returns how many times coarser the viewport's tiles may be in this frame. */
  getSizeModifier(viewport: SceneViewport, isSoftware: boolean): number {
    const frustum = viewport.getWorldFrustum();
    const motion = this.motions.get(viewport);
    if (!motion) {
      const modifier = isSoftware ? softwareModifier : 1;
      const atRest = { timer: undefined, isMeasuring: false, isLowered: false, isTurningFast: false };
      this.motions.set(viewport, {
        frustum: frustum.clone(),
        drawnFrustum: frustum.clone(),
        modifier,
        frameDuration: 0,
        sceneBytes: 0,
        restBytes: 0,
        ...atRest,
      });
      return 1;
    }
    const hasMoved = motion.frustum.points.some((corner, index) => !corner.isAlmostEqual(frustum.points[index]));
    if (hasMoved) {
      if (motion.timer === undefined) motion.modifier = findFirstModifier(motion, isSoftware);
      // A little less detail makes frames follow each other sooner, so that they are closer together.
      const leastTurn = motion.isTurningFast ? fastTurn / 2 : fastTurn;
      motion.isTurningFast = measureTurn(motion.drawnFrustum, frustum) > leastTurn;
      frustum.clone(motion.frustum);
      clearTimeout(motion.timer);
      motion.timer = this.waitForRest(viewport, motion);
    }
    if (motion.timer === undefined || keepsDetail(motion)) return 1;
    motion.isLowered ||= motion.modifier > 1;
    return motion.modifier;
  }

  /** Returns how many times coarser than `getSizeModifier` says tiles with many elements may be in this frame. */
  getCrowdModifier(viewport: SceneViewport): number {
    const motion = this.motions.get(viewport);
    return motion?.timer !== undefined && motion.isTurningFast && motion.modifier > 1 ? fastTurnModifier : 1;
  }

  /** Call this with each frame that draws the viewport's scene again, once its tiles are chosen. */
  noteFrame(viewport: SceneViewport): void {
    const motion = this.motions.get(viewport);
    if (!motion) return;
    motion.frustum.clone(motion.drawnFrustum);
    if (motion.timer !== undefined) measureFrame(motion);
  }

  /** Notes how much memory the tiles take that a viewport draws next. */
  noteScene(viewport: SceneViewport, bytes: number): void {
    const motion = this.motions.get(viewport);
    if (!motion) return;
    motion.sceneBytes = bytes;
    if (motion.timer === undefined) motion.restBytes = bytes;
  }

  private waitForRest(viewport: SceneViewport, motion: Motion, hasWaited = false): Motion["timer"] {
    // Until the next frame of a slow movement, a view doesn't rest.
    const delay = Math.max(restDelay, 2 * motion.frameDuration);
    const due = performance.now() + delay;
    return setTimeout(() => {
      // After a long frame, the next movement may be waiting behind this timer. It comes before the second one.
      const isLate = !hasWaited && performance.now() > due + restDelay / 4;
      motion.timer = isLate ? this.waitForRest(viewport, motion, true) : undefined;
      if (isLate || !motion.isLowered) return;
      motion.isLowered = false;
      viewport.invalidateScene();
    }, delay);
  }

  /** Forgets a viewport that is no longer shown. */
  forget(viewport: object): void {
    const motion = this.motions.get(viewport as SceneViewport);
    clearTimeout(motion?.timer);
    this.motions.delete(viewport as SceneViewport);
  }
}

/** Whether a moving view is drawn as at rest. Once it had less detail, that stays until it rests: things would flicker. */
function keepsDetail({ restBytes, frameDuration, isLowered, isTurningFast }: Motion): boolean {
  const isLight = restBytes > 0 && restBytes <= lightSceneBytes;
  return isLight && !isLowered && !isTurningFast && frameDuration <= longestFrame;
}

/** Returns the modifier for the first frame of a movement. */
function findFirstModifier({ modifier, restBytes }: Motion, isSoftware: boolean): number {
  const usual = Math.min(modifier, maxModifier);
  if (!isSoftware || restBytes <= softwareSceneBytes) return usual;
  return Math.min(softwareModifier * (restBytes / softwareSceneBytes), maxHeavyModifier);
}

/** Returns the angle between the directions that two views look in. */
function measureTurn(before: Frustum, after: Frustum): number {
  const [from, to] = [before, after].map(({ frontCenter, rearCenter }) => frontCenter.vectorTo(rearCenter));
  return from.angleTo(to).radians;
}

/** Measures how long the frame takes that is about to be drawn, and adapts the detail of the next ones. */
function measureFrame(motion: Motion): void {
  if (motion.isMeasuring || typeof requestAnimationFrame === "undefined") return;
  motion.isMeasuring = true;
  const start = performance.now();
  requestAnimationFrame(() => {
    motion.isMeasuring = false;
    const duration = performance.now() - start;
    motion.frameDuration = Math.min(duration, 1000);
    // What has made frames fast enough to steer stays: more detail would slow them down again.
    const limit =
      duration > unsteadyFrameDuration && motion.sceneBytes > heavySceneBytes
        ? maxHeavyModifier
        : Math.max(maxModifier, motion.modifier);
    if (duration > longestFrame) motion.modifier = Math.min(limit, motion.modifier * 1.5);
    else if (duration < shortestFrame) motion.modifier = Math.max(1, motion.modifier / 1.1);
  });
}
