import { ModelMapLayerDrapeTarget, ModelMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { ElementProps } from "#common/element/ElementProps.ts";
import type { Placement2d } from "#common/element/Placement2d.ts";
import type { Placement3d } from "#common/element/Placement3d.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import { type PixelBuffer, type PixelReceiver, PixelSelector, type ReadPixelsArgs } from "#frontend/render/Pixel.ts";
import type { GraphicList } from "#frontend/render/RenderGraphic.ts";
import type { AnimationBranchStates, RenderTarget, TargetImage } from "#frontend/render/RenderTarget.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TiledGraphicsProvider } from "#frontend/tiles/TileTreeReference.ts";
import type { SceneViewport } from "#frontend/tiles/TileUser.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import type { MapFeatureInfo, MapFeatureInfoOptions, MapHit } from "#frontend/view/mapServices.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { LookAtTarget, ViewState } from "#frontend/view/ViewState.ts";
import type { ViewStatus } from "#frontend/view/ViewStatus.ts";
import type { Angle } from "#geometry/foundation/Angle.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Animator } from "./Animator.ts";
import { ChangeFlag, MutableChangeFlags } from "./ChangeFlags.ts";
import { CoordSystem } from "./CoordSystem.ts";
import { createAnimationBranches } from "./createAnimationBranches.ts";
import { createFeatureOverrides } from "./createFeatureOverrides.ts";
import { createRenderPlan } from "./createRenderPlan.ts";
import type { OnFlashedIdChangedArgs } from "./Flash.ts";
import { findMapFeatures, flyToArea } from "./mapLayerPlaces.ts";
import {
  animateToCurrent,
  changeViewedModel2d,
  scroll,
  turnCameraOn,
  type ZoomToOptions,
  zoom,
  zoomAbout,
  zoomToElementProps,
  zoomToElements,
  zoomToPlacements,
  zoomToVolume,
} from "./navigation.ts";
import { pickNearestVisibleGeometry } from "./pickNearestVisibleGeometry.ts";
import { getPixelDataNpcPoint, getPixelDataWorldPoint, type PixelWorldPointArgs } from "./pixelPoints.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import { ViewportContents } from "./ViewportContents.ts";
import { pointToGrid, pointToStandardGrid } from "./viewGrid.ts";

type ViewportEvent = QoEvent<(viewport: Viewport) => void>;

/**
 * Shows a view. Whatever changes it marks what has to be made anew, and asks for a frame; without a change there is
 * none. The first view comes with `changeView`; after changes of the view itself call `synchWithView`.
 */
export abstract class Viewport extends ViewportContents implements SceneViewport, IDisposable {
  /** Raised when the view has moved. */
  readonly onViewChanged: ViewportEvent = new QoEvent();
  /** Raised when another view is shown, with the one before. */
  readonly onChangeView = new QoEvent<(viewport: Viewport, previous: ViewState) => void>();
  readonly onFlashedIdChanged = new QoEvent<(viewport: Viewport, args: OnFlashedIdChangedArgs) => void>();
  readonly onDisplayStyleChanged: ViewportEvent = new QoEvent();
  readonly onViewedModelsChanged: ViewportEvent = new QoEvent();
  readonly onViewedCategoriesChanged: ViewportEvent = new QoEvent();
  readonly onViewedCategoriesPerModelChanged: ViewportEvent = new QoEvent();
  readonly onAlwaysDrawnChanged: ViewportEvent = new QoEvent();
  readonly onNeverDrawnChanged: ViewportEvent = new QoEvent();
  readonly onFeatureOverridesChanged: ViewportEvent = new QoEvent();
  /** Raised after each frame that was drawn. */
  readonly onRender: ViewportEvent = new QoEvent();

  /** End what the viewport listens to while it shows a view. */
  private removers: (() => void)[] = [];
  private animator: Animator | undefined;
  private isControllerValid = false;
  private isSceneValid = false;
  /** Whether tiles were chosen since the last scene was made: some that it shows may be gone. */
  private isSceneOutdated = false;
  private isRenderPlanValid = false;
  private areDecorationsValid = false;
  private isHiliteValid = false;
  private hasMissingTiles = false;
  private _isDisposed = false;

  protected constructor(target: RenderTarget) {
    super(target);
    AppServices.tileAdmin.registerUser(this);
    target.onRefinementWanted.addListener(() => this.invalidateRenderPlan());
  }

  get viewportId(): number {
    return this.tileUserId;
  }

  override get isDisposed(): boolean {
    return this._isDisposed;
  }

  dispose(): void {
    if (this._isDisposed) return;
    this._isDisposed = true;
    this.setAnimator();
    this.detachFromView();
    this.subcategoriesQueue.dispose();
    AppServices.tileAdmin.forgetUser(this);
    disposeClips(this.target.animationBranches);
    this.target.dispose();
  }

  // The view

  /** Shows another view, which must be loaded. */
  changeView(view: ViewState, _options?: ViewChangeOptions): void {
    const previous = this.hasView ? this.view : undefined;
    const drapedBefore = previous && findDrapedModels(previous);
    this.updateChangeFlags(view);
    this.doSetupFromView(view);
    this.invalidateController();
    if (drapedBefore !== undefined) this.target.reset(drapedBefore !== findDrapedModels(view));
    if (previous && previous !== view) {
      this.onChangeView.raiseEvent(this, previous);
      this.changeFlags.setViewState();
    }
  }

  /** Takes over what has changed in the view, such as where it looks from. */
  synchWithView(_options?: ViewChangeOptions): void {
    this.setupFromView();
  }

  /** Shows another state of the same view, such as one that was saved. */
  applyViewState(view: ViewState): void {
    this.updateChangeFlags(view);
    this.doSetupFromView(view);
  }

  protected override setView(view: ViewState): void {
    if (this.hasView && this.view === view) return;
    this.detachFromView();
    this.attached = view;
    this.attachToView();
  }

  protected override onSpaceChanged(): void {
    this.invalidateRenderPlan();
    this.invalidateScene();
    this.isControllerValid = true;
    this.onViewChanged.raiseEvent(this);
  }

  /** Connects the viewport to its view. */
  attachToView(): void {
    const { view } = this;
    const { displayStyle, varnix } = view;
    const follow = (event: QoEvent, listener: () => void) => this.removers.push(event.addListener(listener));
    follow(displayStyle.onChanged, () => {
      this.changeFlags.setDisplayStyle();
      this.invalidateRenderPlan();
      this.maybeInvalidateScene();
    });
    follow(view.onViewedCategoriesChanged, () => {
      this.changeFlags.setViewedCategories();
      this.updateSubCategories(view.categorySelector.categories);
      this.maybeInvalidateScene();
    });
    follow(view.onModelDisplayTransformProviderChanged, () => this.invalidateScene());
    this.removers.push(view.details.onModelClipGroupsChanged.addListener(() => this.invalidateScene()));
    follow(view.onViewClipChanged, () => {
      this.invalidateRenderPlan();
      this.invalidateScene();
    });
    if (view.isSpatialView())
      follow((view as SpatialViewState).onViewedModelsChanged, () => {
        this.changeFlags.setViewedModels();
        this.invalidateController();
      });
    follow(varnix.hilited.onChanged, () => this.invalidateHilite());
    this.removers.push(varnix.hilited.onModelSubCategoryModeChanged.addListener(() => this.invalidateHilite()));
    // Whatever holds the viewport: a closed model can't be shown any longer.
    this.removers.push(varnix.onClose.addListener(() => this.onModelClosed()));
    view.attachToViewport(this);
    this.attachMaps();
    if (this.maps) this.removers.push(varnix.onMapElevationLoaded.addListener(() => this.invalidateController()));
    this.isHiliteValid = false;
    this.updateSubCategories(view.categorySelector.categories);
  }

  private detachFromView(): void {
    this.detachFromDisplayStyle();
    if (this.hasView) this.view.detachFromViewport();
    this.attached = undefined;
  }

  /** Stops listening to the view and its display style. */
  detachFromDisplayStyle(): void {
    for (const remove of this.removers) remove();
    this.removers = [];
    this.detachMaps();
  }

  /** Leaves no picture of what isn't there any more. */
  protected onModelClosed(): void {
    this.dispose();
  }

  /** Notes in what a view differs from the present one. */
  protected updateChangeFlags(newView: ViewState): void {
    const oldView = this.hasViewingSpace && this.hasView ? this.view : undefined;
    if (!oldView || oldView === newView) return;
    const { changeFlags } = this;
    if (!changeFlags.displayStyle && !oldView.displayStyle.equalState(newView.displayStyle))
      changeFlags.setDisplayStyle();
    if (!changeFlags.viewedCategories && !oldView.categorySelector.equalState(newView.categorySelector))
      changeFlags.setViewedCategories();
    const excluded = (view: ViewState) => view.displayStyle.settings.compressedExcludedElementIds;
    if (!changeFlags.neverDrawn && excluded(oldView) !== excluded(newView)) changeFlags.setNeverDrawn();
    if (!changeFlags.viewedModels && !showSameModels(oldView, newView)) changeFlags.setViewedModels();
  }

  // Moving the view

  /** Flies from a frustum to where the view is now. */
  animateToCurrent(start: Frustum, options?: ViewChangeOptions): void {
    animateToCurrent(this, start, options);
  }

  /** Flies to where the view is now from what the viewport showed before its view moved there. */
  animateFrustumChange(options?: ViewChangeOptions): void {
    const start = this.previousSpace?.getFrustum(CoordSystem.World, false);
    if (start) this.animateToCurrent(start, options);
  }

  /** Moves the view by pixels. */
  scroll(screenDistance: XAndY, options?: ViewChangeOptions): void {
    scroll(this, screenDistance, options);
  }

  /** Shows the world larger (`factor` below 1) or smaller, about a point that stays where it is on the screen. */
  zoomAbout(factor: number, point?: XYAndZ, options?: ViewChangeOptions): ViewStatus {
    return zoomAbout(this, factor, point, options);
  }

  /** Has a point in the middle, and shows the world larger (`factor` below 1) or smaller. */
  zoom(newCenter: XYAndZ | undefined, factor: number, options?: ViewChangeOptions): ViewStatus {
    return zoom(this, newCenter, factor, options);
  }

  /** Shows a volume, or all of some points. */
  zoomToVolume(target: LookAtTarget, options?: ZoomToOptions): ViewStatus {
    return zoomToVolume(this, target, options);
  }

  /** Shows all of what lies at these places. */
  zoomToPlacements(placements: readonly (Placement3d | Placement2d)[], options?: ZoomToOptions): ViewStatus {
    return zoomToPlacements(this, placements, options);
  }

  /** Shows those elements that the view's models hold. */
  zoomToElementProps(elements: readonly ElementProps[], options?: ZoomToOptions): ViewStatus {
    return zoomToElementProps(this, elements, options);
  }

  zoomToElements(ids: Id64Arg, options?: ZoomToOptions): Promise<ViewStatus> {
    return zoomToElements(this, ids, options);
  }

  /** Shows another drawing or sheet in place of the one that is shown. */
  changeViewedModel2d(baseModelId: Id64String, options?: ZoomToOptions & { readonly doFit?: boolean }): Promise<void> {
    return changeViewedModel2d(this, baseModelId, options);
  }

  /** Looks through a camera. What lies in the plane that the view turns about stays as large as it is. */
  turnCameraOn(lensAngle?: Angle): ViewStatus {
    return turnCameraOn(this, lensAngle);
  }

  // The grid and the auxiliary coordinate system

  /** Moves a point to the nearest crossing of the view's grid. */
  pointToGrid(point: Point3d): void {
    pointToGrid(this, point);
  }

  /** Moves a point along the line of sight to the plane of a grid, and there to the nearest crossing. */
  pointToStandardGrid(point: Point3d, matrix: Matrix3d, origin: Point3d): void {
    pointToStandardGrid(this, point, matrix, origin);
  }

  /** Writes where the view's grid lies into `origin`, and its axes into the rows of `matrix`. */
  getGridOrientation(origin: Point3d, matrix: Matrix3d): void {
    this.view.getGridSettings(this, origin, matrix, this.view.getGridOrientation());
  }

  /** Where the view's auxiliary coordinate system begins; the global origin without one. */
  getAuxCoordOrigin(result?: Point3d): Point3d {
    return this.view.auxiliaryCoordinateSystem?.getOrigin(result) ?? this.view.varnix.globalOrigin.clone(result);
  }

  /** From the world to the view's auxiliary coordinate system. */
  getAuxCoordRotation(result?: Matrix3d): Matrix3d {
    return this.view.auxiliaryCoordinateSystem?.getRotation(result) ?? Matrix3d.createIdentity(result);
  }

  /** Whether people work in the view's auxiliary coordinate system: it is the one that they see. */
  get isContextRotationRequired(): boolean {
    return this.displayStyle.viewFlags.acsTriad;
  }

  // Maps

  /** Returns what the layers of the maps know of a place. */
  getMapFeatureInfo(hit: MapHit, options?: MapFeatureInfoOptions): Promise<MapFeatureInfo> {
    return findMapFeatures(this, hit, options);
  }

  /** Has a viewport fly to where a layer has pictures. Returns whether the layer says where that is. */
  async viewMapLayerRange(layer: MapLayerIndex, viewport: Viewport): Promise<boolean> {
    const area = await this.getMapLayerRange(layer);
    if (area) flyToArea(viewport, area);
    return area !== undefined;
  }

  // Frames

  /** Asks for a frame. */
  protected requestFrame(): void {
    AppServices.requestNextAnimation();
  }

  override invalidateScene(): void {
    this.isSceneValid = false;
    this.areDecorationsValid = false;
    this.requestFrame();
  }

  /** Has the next frame show the tiles that were just chosen, without asking for one. */
  onTilesChosen(): void {
    this.isSceneOutdated = true;
  }

  /** Says that tiles needn't be chosen anew, whatever has changed. */
  validateScene(): void {
    this.isSceneValid = true;
  }

  invalidateDecorations(): void {
    this.areDecorationsValid = false;
    this.requestFrame();
  }

  override invalidateRenderPlan(): void {
    this.isRenderPlanValid = false;
    this.requestFrame();
  }

  override invalidateController(): void {
    this.isControllerValid = false;
    this.invalidateRenderPlan();
    this.invalidateScene();
  }

  invalidateHilite(): void {
    this.isHiliteValid = false;
    this.requestFrame();
  }

  /** Shows what a tool is about to do, in place of what it showed before. The viewport disposes of the graphics. */
  changeDynamics(foreground: GraphicList | undefined, overlay?: GraphicList): void {
    this.target.changeDynamics(foreground, overlay);
    this.invalidateRenderPlan();
  }

  /** How often each pixel is drawn to smooth edges; 1 for not at all. */
  get antialiasSamples(): number {
    return this.target.antialiasSamples;
  }

  set antialiasSamples(samples: number) {
    this.target.antialiasSamples = samples;
    this.invalidateRenderPlan();
  }

  /** Has an animator move the view with each frame, and ends the one before. */
  setAnimator(animator?: Animator): void {
    const previous = this.animator;
    this.animator = undefined;
    previous?.interrupt();
    this.animator = animator;
    if (animator) this.requestFrame();
  }

  private animate(): void {
    const { animator } = this;
    if (!animator) return;
    if (animator.animate() && this.animator === animator) this.animator = undefined;
    if (this.animator) this.requestFrame();
  }

  /** Draws what has changed since the last frame; nothing when nothing has. */
  renderFrame(): void {
    if (this._isDisposed || !this.hasView) return;
    const { target, changeFlags } = this;
    if (target.updateViewRect()) {
      target.onResized();
      this.invalidateController();
    }
    this.animate();
    if (!this.isControllerValid) this.setupFromView();
    if (!this.hasViewingSpace) return;

    const startTime = performance.now();
    let isRedrawNeeded = false;
    if (changeFlags.areFeatureOverridesDirty) {
      target.overrideFeatureSymbology(this.computeFeatureOverrides());
      this.updateAnimation();
      isRedrawNeeded = true;
    }
    if (!this.isHiliteValid) {
      this.isHiliteValid = true;
      target.setHiliteSet(this.varnix.hilited);
      isRedrawNeeded = true;
    }
    if (!this.isSceneValid) {
      this.isSceneValid = true;
      this.createScene();
      isRedrawNeeded = true;
    }
    if (!this.isRenderPlanValid) {
      this.isRenderPlanValid = true;
      target.changeRenderPlan(createRenderPlan(this));
      isRedrawNeeded = true;
    }
    if (!this.areDecorationsValid) {
      this.areDecorationsValid = true;
      const decorations = new Decorations();
      this.addDecorations(decorations);
      target.changeDecorations(decorations);
      isRedrawNeeded = true;
    }
    if (this.processFlash()) {
      target.setFlashed(this.flashedId ?? Id64.invalid, this.flash.intensity);
      isRedrawNeeded = true;
      this.requestFrame();
    }
    if (isRedrawNeeded && this.isSceneOutdated) this.createScene();
    if (isRedrawNeeded) target.drawFrame(performance.now() - startTime);
    if (this.continuousRendering) this.invalidateRenderPlan();
    this.tellChanges();
    if (isRedrawNeeded) this.onRender.raiseEvent(this);
  }

  /** Works out which features the view draws now, and how. */
  computeFeatureOverrides(): FeatureOverrides {
    const overrides = createFeatureOverrides(this);
    for (const provider of this.featureOverrideProviders) provider.addFeatureOverrides(overrides, this);
    return overrides;
  }

  /** Hands what the view's animation shows now to the target. */
  private updateAnimation(): void {
    const { target, analysisFraction } = this;
    const before = target.animationBranches;
    const branches = createAnimationBranches(this.view, target.renderSystem);
    if (before || branches) target.animationBranches = branches;
    disposeClips(before);
    if (target.analysisFraction !== analysisFraction) target.analysisFraction = analysisFraction;
  }

  protected override onFlashChanged(args: OnFlashedIdChangedArgs): void {
    this.onFlashedIdChanged.raiseEvent(this, args);
    this.requestFrame();
  }

  /** Advances the flash. Returns whether it has to be drawn anew. */
  processFlash(): boolean {
    return this.flash.process();
  }

  /** Adds what is drawn beside the models. */
  protected addDecorations(_decorations: Decorations): void {}

  private createScene(): void {
    this.isSceneOutdated = false;
    const { renderSystem } = this.target;
    if (!renderSystem) return;
    const context = new SceneContext(this, renderSystem, AppServices.tileAdmin);
    this.view.addToScene(context);
    for (const provider of this.allGraphicsProviders) TiledGraphicsProvider.addToScene(provider, context);
    context.finish();
    this.hasMissingTiles = context.hasMissingTiles;
    context.scene.isComplete &&= this.areAllTileTreesLoaded;
    this.target.changeScene(context.scene);
  }

  private tellChanges(): void {
    const changed = new MutableChangeFlags(this.changeFlags.value);
    if (!changed.hasChanges) return;
    this.changeFlags.clear();
    if (changed.displayStyle) this.onDisplayStyleChanged.raiseEvent(this);
    if (changed.viewedModels) this.onViewedModelsChanged.raiseEvent(this);
    if (changed.viewedCategories) this.onViewedCategoriesChanged.raiseEvent(this);
    if (changed.viewedCategoriesPerModel) this.onViewedCategoriesPerModelChanged.raiseEvent(this);
    if (changed.alwaysDrawn) this.onAlwaysDrawnChanged.raiseEvent(this);
    if (changed.neverDrawn) this.onNeverDrawnChanged.raiseEvent(this);
    if (changed.isSet(ChangeFlag.Overrides)) this.onFeatureOverridesChanged.raiseEvent(this);
  }

  /** Whether the last scene lacked tiles, or trees and tiles are still to come. */
  protected get isWaitingForTiles(): boolean {
    return !this.areAllTileTreesLoaded || this.hasMissingTiles || this.hasAdditionalTiles();
  }

  /** Resolves once everything that the view shows is loaded and drawn, or the viewport disposed. */
  async waitForSceneCompletion(): Promise<void> {
    while (!this._isDisposed) {
      this.invalidateScene();
      this.renderFrame();
      const isWaiting = this.isWaitingForTiles;
      if (!isWaiting && !this.target.renderSystem?.hasExternalTextureRequests) return;
      if (isWaiting) AppServices.tileAdmin.process();
      await QoDuration.wait(100);
    }
  }

  // Pixels

  /** Reads what pixels show, and calls the receiver before it returns. */
  readPixels(rect: ViewRect, selector: PixelSelector, receiver: PixelReceiver, excludeNonLocatable?: boolean): void;
  readPixels(args: Partial<ReadPixelsArgs> & { readonly receiver: PixelReceiver }): void;
  readPixels(
    rectOrArgs: ViewRect | (Partial<ReadPixelsArgs> & { readonly receiver: PixelReceiver }),
    selector?: PixelSelector,
    receiver?: PixelReceiver,
    excludeNonLocatable?: boolean,
  ): void {
    this.updatePickedView();
    if ("receiver" in rectOrArgs) {
      this.target.readPixels({ rect: this.viewRect, selector: PixelSelector.All, ...rectOrArgs });
      return;
    }
    if (selector === undefined || !receiver) throw new Error("readPixels needs a selector and a receiver");
    this.target.readPixels({ rect: rectOrArgs, selector, receiver, excludeNonLocatable });
  }

  /** As `readPixels`, but the page needn't wait for the graphics card. The view may have moved by then. */
  readPixelsLater(args: Omit<ReadPixelsArgs, "receiver">): Promise<PixelBuffer | undefined> {
    this.updatePickedView();
    return this.target.readPixelsLater(args);
  }

  /** The pixels are those of the view as it is now, even if no frame has shown it yet. */
  private updatePickedView(): void {
    if (this.isSceneOutdated && this.hasViewingSpace) this.createScene();
    if (!this.isRenderPlanValid && this.hasViewingSpace) this.target.changeRenderPlan(createRenderPlan(this));
  }

  /** Finds the visible geometry that is nearest to a point on the screen, within some CSS pixels. */
  pickNearestVisibleGeometry(point: XYAndZ, radius?: number, excludeNonLocatable?: boolean): Point3d | undefined {
    return pickNearestVisibleGeometry(this, point, radius, excludeNonLocatable);
  }

  getPixelDataNpcPoint(pixels: PixelBuffer, x: number, y: number, out?: Point3d): Point3d | undefined {
    return getPixelDataNpcPoint(this, pixels, x, y, out);
  }

  getPixelDataWorldPoint(args: PixelWorldPointArgs): Point3d | undefined {
    return getPixelDataWorldPoint(this, args);
  }

  /** Returns the last frame; `undefined` when there is none. */
  readImageBuffer(): TargetImage | undefined {
    return this.target.readImage();
  }

  readImageToCanvas(): HTMLCanvasElement {
    return this.target.readImageToCanvas();
  }
}

function disposeClips(branches: AnimationBranchStates | undefined): void {
  for (const { clip } of branches?.values() ?? []) clip?.dispose();
}

/** Returns the models that are laid over others like maps, in their order. */
function findDrapedModels({ displayStyle }: ViewState): string {
  return displayStyle
    .getMapLayers(false)
    .filter((layer) => layer instanceof ModelMapLayerSettings && layer.drapeTarget !== ModelMapLayerDrapeTarget.Globe)
    .map((layer) => (layer as ModelMapLayerSettings).modelId)
    .join();
}

function showSameModels(oldView: ViewState, newView: ViewState): boolean {
  if (oldView.isSpatialView() && newView.isSpatialView())
    return (oldView as SpatialViewState).modelSelector.equalState((newView as SpatialViewState).modelSelector);
  if (oldView.is3d() || newView.is3d()) return false;
  return oldView.hasSameCoordinates(newView);
}
