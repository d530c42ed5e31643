import { AppServices } from "#frontend/AppServices.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import { SceneContext } from "./SceneContext.ts";
import { isSceneViewport, type SceneViewport, type TileUser } from "./TileUser.ts";

/** How long a viewport that still waits for tiles is left alone after a frame, in milliseconds. */
const minPause = 150;
/** The shortest pause as a multiple of the duration of that frame. */
const pausePerFrame = 3;

interface Progress {
  /** When the viewport was last told to draw. */
  lastUpdate: number;
  /** How long the frame after that kept the page busy. */
  frameDuration: number;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** Whether the next frame will show other tiles than the last one. */
  hasChanged: boolean;
  /** Whether the next frame will be the first one that shows anything. */
  isAwaited: boolean;
}

/**
 * Tells users of tiles that have arrived. Drawing a frame for each tile would take longer than loading them all on a slow
 * machine. So a viewport chooses its next tiles at once, without drawing. It draws now and then if that shows other tiles,
 * which it does only when all parts of a coarse one are there, and when it has everything that it waits for.
 */
export class SceneUpdates {
  private readonly progress = new WeakMap<SceneViewport, Progress>();
  private readonly viewports = new Set<SceneViewport>();
  private _isScheduled = false;

  /** Whether viewports are about to choose their tiles. */
  get isScheduled(): boolean {
    return this._isScheduled;
  }

  /** @param hasChanged whether the users draw something else now, even if they choose the same tiles */
  notify(users: Iterable<TileUser>, hasChanged: boolean): void {
    for (const user of users) {
      if (isSceneViewport(user) && user.getTileTreeRefs) {
        this.viewports.add(user);
        if (hasChanged) this.getProgress(user).hasChanged = true;
      } else {
        user.invalidateScene();
      }
    }
    if (this._isScheduled || this.viewports.size === 0) return;
    this._isScheduled = true;
    // Tiles that arrive together are looked at together.
    setTimeout(() => this.update(), 0);
  }

  /** Chooses the tiles below the first ones that a frame has just shown alone, while the graphics card draws it. */
  choosePostponed(viewport: SceneViewport): void {
    this.viewports.add(viewport);
    this.update(false);
  }

  /** @param mayPostponeTiles whether a first picture comes before the choice of finer tiles */
  private update(mayPostponeTiles = true): void {
    this._isScheduled = false;
    if (!AppServices.hasRenderSystem) return;
    const { renderSystem, tileAdmin } = AppServices;
    const viewports = [...this.viewports];
    const completeViewports = new Set<SceneViewport>();
    const postponingViewports = new Set<SceneViewport>();
    let isFirstPictureReady = false;
    this.viewports.clear();
    for (const viewport of viewports) {
      // One that is disposed of shows no model any more.
      if (!tileAdmin.isRegistered(viewport) || !viewport.varnix.isOpen || viewport.hasViewingSpace === false) continue;
      const before = tileAdmin.getTilesForUser(viewport)?.ready;
      const references = [...(viewport.getTileTreeRefs?.() ?? [])];
      // While others are on their way, a first picture would only hold them up.
      const isFirstPicture =
        !before?.size &&
        tileAdmin.getNumRequestsForUser(viewport) === 0 &&
        references.every((reference) => reference.isLoadingComplete);
      const context = new SceneContext(viewport, renderSystem, tileAdmin);
      context.mayPostponeTiles = mayPostponeTiles && isFirstPicture;
      for (const reference of references) drawPart(reference, () => reference.addToScene(context));
      context.finish();
      if (!context.hasMissingTiles) completeViewports.add(viewport);
      if (context.hasPostponedTiles) postponingViewports.add(viewport);
      viewport.onTilesChosen?.();
      const { ready: after, external } = tileAdmin.getTilesForUser(viewport) ?? {};
      const progress = this.getProgress(viewport);
      if (before?.size !== after?.size || !before?.isSubsetOf(after ?? before)) progress.hasChanged = true;
      if (before?.size) continue;
      progress.isAwaited ||= (after?.size ?? 0) > 0;
      isFirstPictureReady ||= isFirstPicture && progress.isAwaited;
      // A tree without tiles, such as one that has just been loaded, shows nothing new.
      if (!after?.size && !external?.ready) progress.hasChanged = false;
    }
    for (const viewport of viewports) {
      const isIdle = !postponingViewports.has(viewport) && tileAdmin.getNumRequestsForUser(viewport) === 0;
      this.draw(viewport, isIdle, isIdle || completeViewports.has(viewport));
    }
    tileAdmin.process();
    if (isFirstPictureReady) AppServices.runNextAnimation();
  }

  private getProgress(viewport: SceneViewport): Progress {
    let progress = this.progress.get(viewport);
    if (!progress) {
      progress = {
        lastUpdate: Number.NEGATIVE_INFINITY,
        frameDuration: 0,
        timer: undefined,
        hasChanged: false,
        isAwaited: false,
      };
      this.progress.set(viewport, progress);
    }
    return progress;
  }

  /**
   * @param isIdle whether nothing more is being loaded
   * @param isComplete whether all is there that the view shows
   */
  private draw(viewport: SceneViewport, isIdle: boolean, isComplete: boolean): void {
    const progress = this.getProgress(viewport);
    if (!progress.hasChanged && !isIdle) return;
    const pause = Math.max(minPause, progress.frameDuration * pausePerFrame);
    const remaining = isComplete || progress.isAwaited ? 0 : progress.lastUpdate + pause - performance.now();
    clearTimeout(progress.timer);
    // Now only tiles are wanted that the view doesn't show yet: they would delay the frame that completes the picture.
    if (progress.hasChanged && isComplete) AppServices.tileAdmin.pauseRequests();
    if (remaining <= 0) this.invalidate(viewport, progress);
    else progress.timer = setTimeout(() => this.invalidate(viewport, progress), remaining);
  }

  private invalidate(viewport: SceneViewport, progress: Progress): void {
    progress.timer = undefined;
    progress.hasChanged = progress.isAwaited = false;
    progress.lastUpdate = performance.now();
    viewport.invalidateScene();
    if (typeof requestAnimationFrame === "undefined") return;
    // The first callback comes before the frame is drawn or after, the second one certainly after.
    requestAnimationFrame(() => {
      const start = performance.now();
      requestAnimationFrame(() => {
        progress.frameDuration = performance.now() - start;
        progress.lastUpdate = performance.now();
        if (AppServices.hasRenderSystem) AppServices.tileAdmin.resumeRequests();
      });
    });
  }
}
