import { Id64 } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import type { AnimationBranchStates } from "#frontend/render/RenderTarget.ts";
import { drawPart } from "#frontend/services/drawPart.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TiledGraphicsProvider } from "#frontend/tiles/TileTreeReference.ts";
import type { Animator } from "./Animator.ts";
import { ChangeFlag, MutableChangeFlags } from "./ChangeFlags.ts";
import { createAnimationBranches } from "./createAnimationBranches.ts";
import { createRenderPlan } from "./createRenderPlan.ts";
import type { Viewport } from "./Viewport.ts";

interface FrameHooks {
  /** Asks the page to draw a frame soon. */
  readonly requestFrame: () => void;
  /** Adds what is drawn in addition to the models. */
  readonly addDecorations: (decorations: Decorations) => void;
  /** What draws in addition to the view. */
  readonly getGraphicsProviders: () => readonly TiledGraphicsProvider[];
  /** Whether there is more or less to see than at the last setup, as after a map was switched on. */
  readonly hasOtherDepth: () => boolean;
}

/** Draws the frames of a viewport. Each makes again only what was invalidated since the last one. */
export class ViewportFrames {
  /** What about the view has changed since the last frame. */
  readonly changes = new MutableChangeFlags();
  private readonly viewport: Viewport;
  private readonly hooks: FrameHooks;
  private animator: Animator | undefined;
  private isControllerValid = false;
  private isSceneValid = false;
  /** Whether tiles were chosen since the last scene was made: some that it shows may be gone. */
  private isSceneOutdated = false;
  private isRenderPlanValid = false;
  private areDecorationsValid = false;
  private isHiliteValid = false;
  private hasMissingTiles = false;
  /** Whether the last scene shows first tiles only, and those below them are still to be chosen. */
  private hasPostponedTiles = false;

  constructor(viewport: Viewport, hooks: FrameHooks) {
    this.viewport = viewport;
    this.hooks = hooks;
  }

  dispose(): void {
    this.setAnimator();
    disposeClips(this.viewport.target.animationBranches);
  }

  // What has to be made again

  invalidateScene(): void {
    this.isSceneValid = false;
    this.invalidateDecorations();
  }

  validateScene(): void {
    this.isSceneValid = true;
  }

  onTilesChosen(): void {
    this.isSceneOutdated = true;
  }

  invalidateDecorations(): void {
    this.areDecorationsValid = false;
    this.hooks.requestFrame();
  }

  invalidateRenderPlan(): void {
    this.isRenderPlanValid = false;
    this.hooks.requestFrame();
  }

  invalidateController(): void {
    this.isControllerValid = false;
    this.invalidateRenderPlan();
    this.invalidateScene();
  }

  /** Called when the viewport shows its view as it is now. */
  onSpaceChanged(): void {
    this.invalidateRenderPlan();
    this.invalidateScene();
    this.isControllerValid = true;
  }

  invalidateHilite(): void {
    this.isHiliteValid = false;
    this.hooks.requestFrame();
  }

  setAnimator(animator?: Animator): void {
    const previous = this.animator;
    this.animator = undefined;
    previous?.interrupt();
    this.animator = animator;
    if (animator) this.hooks.requestFrame();
  }

  // Frames

  /**
   * Draws what has changed since the last frame; nothing when nothing has.
   * @param skipsDrafts whether to draw nothing while tiles are still to come
   */
  render(skipsDrafts = false): void {
    const { viewport, changes } = this;
    if (viewport.isDisposed || !viewport.hasView) return;
    const { target } = viewport;
    if (target.updateViewRect()) {
      target.onResized();
      this.invalidateController();
    }
    this.animate();
    if (!this.isControllerValid || (changes.displayStyle && this.hooks.hasOtherDepth())) viewport.setupFromView();
    if (!viewport.hasViewingSpace) return;

    const startTime = performance.now();
    let isRedrawNeeded = false;
    if (changes.areFeatureOverridesDirty) {
      target.overrideFeatureSymbology(viewport.computeFeatureOverrides());
      this.updateAnimation();
      isRedrawNeeded = true;
    }
    if (!this.isHiliteValid) {
      this.isHiliteValid = true;
      target.setHiliteSet(viewport.varnix.hilited);
      isRedrawNeeded = true;
    }
    if (!this.isSceneValid) {
      this.isSceneValid = true;
      this.createScene();
      isRedrawNeeded = true;
    }
    if (!this.isRenderPlanValid) {
      this.isRenderPlanValid = true;
      target.changeRenderPlan(createRenderPlan(viewport));
      isRedrawNeeded = true;
    }
    if (!this.areDecorationsValid) {
      this.areDecorationsValid = true;
      const decorations = new Decorations();
      this.hooks.addDecorations(decorations);
      target.changeDecorations(decorations);
      isRedrawNeeded = true;
    }
    if (viewport.processFlash()) {
      target.setFlashed(viewport.flashedId ?? Id64.invalid, viewport.flashIntensity);
      isRedrawNeeded = true;
      this.hooks.requestFrame();
    }
    if (isRedrawNeeded && this.isSceneOutdated) this.createScene();
    const isDraft = skipsDrafts && this.isWaitingForTiles;
    if (isRedrawNeeded && !isDraft) target.drawFrame(performance.now() - startTime);
    if (this.hasPostponedTiles) {
      this.hasPostponedTiles = false;
      AppServices.tileAdmin.sceneUpdates.choosePostponed(viewport);
    }
    if (viewport.continuousRendering) this.invalidateRenderPlan();
    this.tellChanges();
    if (isRedrawNeeded) viewport.onRender.raiseEvent(viewport);
  }

  private animate(): void {
    const { animator } = this;
    if (!animator) return;
    if (animator.animate() && this.animator === animator) this.animator = undefined;
    if (this.animator) this.hooks.requestFrame();
  }

  /** Hands what the view's animation shows now to the target. */
  private updateAnimation(): void {
    const { view, target, analysisFraction } = this.viewport;
    const before = target.animationBranches;
    const branches = createAnimationBranches(view, target.renderSystem);
    if (before || branches) target.animationBranches = branches;
    disposeClips(before);
    if (target.analysisFraction !== analysisFraction) target.analysisFraction = analysisFraction;
  }

  private createScene(): void {
    this.isSceneOutdated = false;
    const { viewport } = this;
    const { renderSystem } = viewport.target;
    if (!renderSystem) return;
    const context = new SceneContext(viewport, renderSystem, AppServices.tileAdmin);
    context.mayPostponeTiles = true;
    viewport.view.addToScene(context);
    for (const provider of this.hooks.getGraphicsProviders())
      drawPart(provider, () => TiledGraphicsProvider.addToScene(provider, context));
    context.finish();
    AppServices.tileAdmin.motionDetail.noteFrame(viewport);
    this.hasMissingTiles = context.hasMissingTiles;
    this.hasPostponedTiles = context.hasPostponedTiles;
    context.scene.isComplete &&= viewport.areAllTileTreesLoaded;
    viewport.target.changeScene(context.scene);
  }

  private tellChanges(): void {
    const changed = new MutableChangeFlags(this.changes.value);
    if (!changed.hasChanges) return;
    this.changes.clear();
    const { viewport } = this;
    if (changed.displayStyle) viewport.onDisplayStyleChanged.raiseEvent(viewport);
    if (changed.viewedModels) viewport.onViewedModelsChanged.raiseEvent(viewport);
    if (changed.viewedCategories) viewport.onViewedCategoriesChanged.raiseEvent(viewport);
    if (changed.viewedCategoriesPerModel) viewport.onViewedCategoriesPerModelChanged.raiseEvent(viewport);
    if (changed.alwaysDrawn) viewport.onAlwaysDrawnChanged.raiseEvent(viewport);
    if (changed.neverDrawn) viewport.onNeverDrawnChanged.raiseEvent(viewport);
    if (changed.isSet(ChangeFlag.Overrides)) viewport.onFeatureOverridesChanged.raiseEvent(viewport);
  }

  /** Brings the target to the view as it is now, even if no frame has shown it yet, to read pixels. */
  updatePickedView(): void {
    const { viewport } = this;
    if (!viewport.hasViewingSpace) return;
    if (this.isSceneOutdated) this.createScene();
    if (!this.isRenderPlanValid) viewport.target.changeRenderPlan(createRenderPlan(viewport));
  }

  // Waiting

  /** Whether the last scene lacked tiles, or trees and tiles are still to come. */
  get isWaitingForTiles(): boolean {
    const { viewport } = this;
    return !viewport.areAllTileTreesLoaded || this.hasMissingTiles || viewport.hasAdditionalTiles();
  }

  /** Chooses tiles until everything that the view shows is loaded, then draws it, unless the viewport is disposed. */
  async waitForCompletion(): Promise<void> {
    const { viewport } = this;
    while (!viewport.isDisposed) {
      viewport.invalidateScene();
      // Nobody sees those before the last one, and a large picture may take seconds.
      this.render(true);
      const isWaiting = this.isWaitingForTiles;
      if (!isWaiting && !viewport.target.renderSystem?.hasExternalTextureRequests) return;
      if (isWaiting) AppServices.tileAdmin.process();
      await QoDuration.wait(100);
    }
  }
}

function disposeClips(branches: AnimationBranchStates | undefined): void {
  for (const { clip } of branches?.values() ?? []) clip?.dispose();
}
