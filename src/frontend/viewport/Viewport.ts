import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { SubCategoriesQueue } from "#frontend/connection/SubCategoriesCache.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { Decorations } from "#frontend/render/Decorations.ts";
import type { FlashSettings } from "#frontend/render/FlashSettings.ts";
import { HiliteSettings, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
import { type PixelBuffer, type PixelReceiver, PixelSelector, type ReadPixelsArgs } from "#frontend/render/Pixel.ts";
import type { GraphicList } from "#frontend/render/RenderGraphic.ts";
import type { RenderTarget, TargetImage } from "#frontend/render/RenderTarget.ts";
import type { ViewRect } from "#frontend/services/ViewRect.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";
import { TiledGraphicsProvider, type TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId, type SceneViewport } from "#frontend/tiles/TileUser.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Animator } from "./Animator.ts";
import { ChangeFlag, MutableChangeFlags } from "./ChangeFlags.ts";
import { createFeatureOverrides } from "./createFeatureOverrides.ts";
import { createRenderPlan } from "./createRenderPlan.ts";
import { Flash, type OnFlashedIdChangedArgs } from "./Flash.ts";
import { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";
import { getPixelDataNpcPoint, getPixelDataWorldPoint, type PixelWorldPointArgs } from "./pixelPoints.ts";
import type { ViewChangeOptions } from "./ViewChangeOptions.ts";
import { ViewportNavigation } from "./ViewportNavigation.ts";

/** Changes how a viewport draws features, after its view has had its say. */
export interface FeatureOverrideProvider {
  addFeatureOverrides(overrides: FeatureOverrides, viewport: Viewport): void;
}

type ViewportEvent = QoEvent<(viewport: Viewport) => void>;

/**
 * Shows a view. Whatever changes it marks what has to be made anew, and asks for a frame; without a change there is
 * none. The first view comes with `changeView`; after changes of the view itself call `synchWithView`.
 */
export abstract class Viewport extends ViewportNavigation implements SceneViewport, IDisposable {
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

  readonly tileUserId = nextTileUserId();
  readonly perModelCategoryVisibility = new PerModelCategoryVisibility(() => {
    this.changeFlags.setViewedCategoriesPerModel();
    this.maybeInvalidateScene();
  });
  protected readonly changeFlags = new MutableChangeFlags();
  private readonly flash = new Flash((args) => {
    this.onFlashedIdChanged.raiseEvent(this, args);
    this.requestFrame();
  });
  private readonly subcategoriesQueue = new SubCategoriesQueue();
  private readonly tiledGraphicsProviders = new Set<TiledGraphicsProvider>();
  private readonly featureOverrideProviders: FeatureOverrideProvider[] = [];
  /** End what the viewport listens to while it shows a view. */
  private removers: (() => void)[] = [];
  private _alwaysDrawn: Set<Id64String> | undefined;
  private _neverDrawn: Set<Id64String> | undefined;
  private _isAlwaysDrawnExclusive = false;
  private _hilite = new HiliteSettings();
  private _emphasis = new HiliteSettings({ visibleRatio: 0, hiddenRatio: 0, silhouette: HiliteSilhouette.Thick });
  private _isFadeOutActive = false;
  private _tileSizeModifier: number | undefined;
  private _debugBoundingBoxes: TileBoundingBoxes = TileBoundingBoxes.None;
  private animator: Animator | undefined;
  private isControllerValid = false;
  private isSceneValid = false;
  private isRenderPlanValid = false;
  private areDecorationsValid = false;
  private isHiliteValid = false;
  private hasMissingTiles = false;
  private _isDisposed = false;

  protected constructor(target: RenderTarget) {
    super(target);
    AppServices.tileAdmin.registerUser(this);
  }

  get viewportId(): number {
    return this.tileUserId;
  }

  get isDisposed(): boolean {
    return this._isDisposed;
  }

  dispose(): void {
    if (this._isDisposed) return;
    this._isDisposed = true;
    this.setAnimator();
    this.detachFromView();
    this.subcategoriesQueue.dispose();
    AppServices.tileAdmin.forgetUser(this);
    this.target.dispose();
  }

  // The view

  get varnix(): VarnixConnection {
    return this.view.varnix;
  }

  get displayStyle(): DisplayStyleState {
    return this.view.displayStyle;
  }

  get viewFlags(): ViewFlags {
    return this.displayStyle.viewFlags;
  }

  set viewFlags(flags: ViewFlags) {
    this.displayStyle.viewFlags = flags;
  }

  /** Shows another view, which must be loaded. */
  changeView(view: ViewState, _options?: ViewChangeOptions): void {
    const previous = this.hasView ? this.view : undefined;
    this.updateChangeFlags(view);
    this.doSetupFromView(view);
    this.invalidateController();
    if (previous) this.target.reset();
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
    const excluded = (view: ViewState) => CompressedId64Set.sortAndCompress(view.displayStyle.excludedElements);
    if (!changeFlags.neverDrawn && excluded(oldView) !== excluded(newView)) changeFlags.setNeverDrawn();
    if (!changeFlags.viewedModels && !showSameModels(oldView, newView)) changeFlags.setViewedModels();
  }

  // What is shown

  viewsModel(modelId: Id64String): boolean {
    return this.view.viewsModel(modelId);
  }

  /** Shows or hides categories. With `enableAllSubCategories`, none of their sub-categories stays hidden by the style. */
  changeCategoryDisplay(categoryIds: Id64Arg, display: boolean, enableAllSubCategories = false): void {
    this.view.categorySelector.changeCategoryDisplay(categoryIds, display);
    if (display) this.updateSubCategories(categoryIds, enableAllSubCategories);
  }

  /** Loads the sub-categories of categories, and shows them all if asked. */
  updateSubCategories(categoryIds: Id64Arg, enableAllSubCategories?: boolean): void {
    const ids = Id64.toIdSet(categoryIds, true);
    this.subcategoriesQueue.push(this.varnix.subcategories, ids, (anyLoaded) => {
      if (!this.hasView) return;
      if (enableAllSubCategories) this.displayStyle.enableAllLoadedSubCategories(ids);
      if (enableAllSubCategories === undefined && !anyLoaded) return;
      this.changeFlags.setViewedCategories();
      this.maybeInvalidateScene();
    });
  }

  isSubCategoryVisible(subCategoryId: Id64String): boolean {
    return this.displayStyle.isSubCategoryVisible(subCategoryId);
  }

  changeSubCategoryDisplay(subCategoryId: Id64String, display: boolean): void {
    if (this.displayStyle.setSubCategoryVisible(subCategoryId, display)) this.maybeInvalidateScene();
  }

  /** Shows or hides models of a spatial view. Returns whether that changed anything. */
  changeModelDisplay(modelIds: Id64Arg, display: boolean): boolean {
    if (!this.view.isSpatialView()) return false;
    const { models } = (this.view as SpatialViewState).modelSelector;
    const ids = Id64.iterable(modelIds);
    return (display ? models.addAll(ids) : models.deleteAll(ids)) > 0;
  }

  /** Shows more models of a spatial view, which are loaded if needed. */
  async addViewedModels(modelIds: Id64Arg): Promise<void> {
    if (!this.changeModelDisplay(modelIds, true)) return;
    const view = this.view as SpatialViewState;
    const missing = this.varnix.models.filterLoaded(modelIds);
    if (!missing) return;
    await this.varnix.models.load(missing);
    view.markModelSelectorChanged();
    if (!this.isDisposed && this.view === view) this.invalidateController();
  }

  /** Shows these models of a spatial view and no others. */
  async replaceViewedModels(modelIds: Id64Arg): Promise<void> {
    if (!this.view.isSpatialView()) return;
    const wanted = Id64.toIdSet(modelIds);
    const { models } = (this.view as SpatialViewState).modelSelector;
    models.deleteAll([...models].filter((id) => !wanted.has(id)));
    await this.addViewedModels(wanted);
  }

  /** Elements that are drawn whatever their category; `undefined` when never set. */
  get alwaysDrawn(): ReadonlySet<Id64String> | undefined {
    return this._alwaysDrawn;
  }

  /** Whether nothing else is drawn. */
  get isAlwaysDrawnExclusive(): boolean {
    return this._isAlwaysDrawnExclusive;
  }

  setAlwaysDrawn(ids: ReadonlySet<Id64String>, exclusive = false): void {
    this._alwaysDrawn = new Set(ids);
    this._isAlwaysDrawnExclusive = exclusive;
    this.changeFlags.setAlwaysDrawn();
    this.maybeInvalidateScene();
  }

  clearAlwaysDrawn(): void {
    if (!this._alwaysDrawn?.size && !this._isAlwaysDrawnExclusive) return;
    this._alwaysDrawn?.clear();
    this._isAlwaysDrawnExclusive = false;
    this.changeFlags.setAlwaysDrawn();
    this.maybeInvalidateScene();
  }

  /** Elements that are not drawn; `undefined` when never set. */
  get neverDrawn(): ReadonlySet<Id64String> | undefined {
    return this._neverDrawn;
  }

  setNeverDrawn(ids: ReadonlySet<Id64String>): void {
    this._neverDrawn = new Set(ids);
    this.changeFlags.setNeverDrawn();
    this.maybeInvalidateScene();
  }

  clearNeverDrawn(): void {
    if (this._neverDrawn?.size) this.setNeverDrawn(new Set());
  }

  // How it is shown

  /** Adds a provider, once. Returns whether it was new. */
  addFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean {
    if (this.featureOverrideProviders.includes(provider)) return false;
    this.featureOverrideProviders.push(provider);
    this.setFeatureOverrideProviderChanged();
    return true;
  }

  dropFeatureOverrideProvider(provider: FeatureOverrideProvider): boolean {
    const index = this.featureOverrideProviders.indexOf(provider);
    if (index < 0) return false;
    this.featureOverrideProviders.splice(index, 1);
    this.setFeatureOverrideProviderChanged();
    return true;
  }

  findFeatureOverrideProvider(
    predicate: (provider: FeatureOverrideProvider) => boolean,
  ): FeatureOverrideProvider | undefined {
    return this.featureOverrideProviders.find(predicate);
  }

  findFeatureOverrideProviderOfType<T extends FeatureOverrideProvider>(
    type: abstract new (...args: never[]) => T,
  ): T | undefined {
    return this.featureOverrideProviders.find((provider) => provider instanceof type) as T | undefined;
  }

  /** Called by providers that would answer otherwise now. */
  setFeatureOverrideProviderChanged(): void {
    this.changeFlags.setFeatureOverrideProvider();
    this.maybeInvalidateScene();
  }

  /** How selected elements stand out. */
  get hilite(): HiliteSettings {
    return this._hilite;
  }

  set hilite(settings: HiliteSettings) {
    this._hilite = settings;
    this.invalidateRenderPlan();
  }

  /** How emphasized elements stand out. */
  get emphasisSettings(): HiliteSettings {
    return this._emphasis;
  }

  set emphasisSettings(settings: HiliteSettings) {
    this._emphasis = settings;
    this.invalidateRenderPlan();
  }

  get flashSettings(): FlashSettings {
    return this.flash.settings;
  }

  set flashSettings(settings: FlashSettings) {
    this.flash.settings = settings;
    this.invalidateRenderPlan();
  }

  /** The element or decoration that is flashed. */
  get flashedId(): Id64String | undefined {
    return this.flash.flashedId;
  }

  set flashedId(id: Id64String | undefined) {
    this.flash.flashedId = id;
  }

  /** From 0 to 1. */
  get flashIntensity(): number {
    return this.flash.intensity;
  }

  /** Whether elements that aren't emphasized fade out. */
  get isFadeOutActive(): boolean {
    return this._isFadeOutActive;
  }

  set isFadeOutActive(isActive: boolean) {
    if (isActive === this._isFadeOutActive) return;
    this._isFadeOutActive = isActive;
    this.invalidateRenderPlan();
  }

  get isGridOn(): boolean {
    return this.viewFlags.grid;
  }

  /** Whether the view shows the earth as a globe, from so far that the model is hardly to be seen. */
  get viewingGlobe(): boolean {
    return this.view.isGlobeMode3D && !this.view.getIsViewingProject();
  }

  get analysisFraction(): number {
    return this.target.analysisFraction;
  }

  set analysisFraction(fraction: number) {
    this.target.analysisFraction = Math.min(1, Math.max(0, fraction));
    this.invalidateRenderPlan();
  }

  /** How many times coarser than usual tiles may be. */
  get tileSizeModifier(): number {
    return this._tileSizeModifier ?? AppServices.tileAdmin.defaultTileSizeModifier;
  }

  /** Without a modifier the viewport goes by the default one. */
  setTileSizeModifier(modifier?: number): void {
    if (modifier !== undefined && !(modifier > 0 && Number.isFinite(modifier))) return;
    this._tileSizeModifier = modifier;
    this.invalidateScene();
  }

  get debugBoundingBoxes(): TileBoundingBoxes {
    return this._debugBoundingBoxes;
  }

  set debugBoundingBoxes(boxes: TileBoundingBoxes) {
    this._debugBoundingBoxes = boxes;
    this.invalidateScene();
  }

  // Tile trees

  addTiledGraphicsProvider(provider: TiledGraphicsProvider): void {
    this.tiledGraphicsProviders.add(provider);
    this.invalidateScene();
  }

  dropTiledGraphicsProvider(provider: TiledGraphicsProvider): void {
    this.tiledGraphicsProviders.delete(provider);
    this.invalidateScene();
  }

  hasTiledGraphicsProvider(provider: TiledGraphicsProvider): boolean {
    return this.tiledGraphicsProviders.has(provider);
  }

  /** The references to all tile trees that the viewport draws. */
  getTileTreeRefs(): TileTreeReference[] {
    const references = [...this.view.getTileTreeRefs()];
    for (const provider of this.tiledGraphicsProviders)
      provider.forEachTileTreeRef(this, (reference) => references.push(reference));
    return references;
  }

  discloseTileTrees(trees: DisclosedTileTreeSet): void {
    if (this.hasView) for (const reference of this.getTileTreeRefs()) trees.disclose(reference);
  }

  get areAllTileTreesLoaded(): boolean {
    if (!this.view.areAllTileTreesLoaded) return false;
    for (const provider of this.tiledGraphicsProviders)
      if (!TiledGraphicsProvider.isLoadingComplete(provider, this)) return false;
    return true;
  }

  /** How many tiles were asked for and haven't come yet. */
  get numRequestedTiles(): number {
    return AppServices.tileAdmin.getNumRequestsForUser(this);
  }

  /** Whether tiles are being loaded that the tile administrator only counts. */
  hasAdditionalTiles(): boolean {
    return (AppServices.tileAdmin.getTilesForUser(this)?.external.requested ?? 0) > 0;
  }

  /** Drops and loads again the tile trees of changed models, of all without ids. */
  refreshForModifiedModels(modelIds?: Id64Arg): void {
    if (this.view.refreshForModifiedModels(modelIds)) this.invalidateScene();
  }

  // Frames

  /** Asks for a frame. */
  protected requestFrame(): void {
    AppServices.requestNextAnimation();
  }

  /** Has the tiles chosen anew with the next frame. */
  invalidateScene(): void {
    this.isSceneValid = false;
    this.areDecorationsValid = false;
    this.requestFrame();
  }

  /** For changes of what features look like, which may decide whether a model is drawn at all. */
  maybeInvalidateScene(): void {
    this.invalidateScene();
  }

  /** Says that tiles needn't be chosen anew, whatever has changed. */
  validateScene(): void {
    this.isSceneValid = true;
  }

  invalidateDecorations(): void {
    this.areDecorationsValid = false;
    this.requestFrame();
  }

  invalidateRenderPlan(): void {
    this.isRenderPlanValid = false;
    this.requestFrame();
  }

  /** Has the view set up anew with the next frame. */
  invalidateController(): void {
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
      const overrides = createFeatureOverrides(this);
      for (const provider of this.featureOverrideProviders) provider.addFeatureOverrides(overrides, this);
      target.overrideFeatureSymbology(overrides);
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
    if (isRedrawNeeded) target.drawFrame(performance.now() - startTime);
    this.tellChanges();
    if (isRedrawNeeded) this.onRender.raiseEvent(this);
  }

  /** Advances the flash. Returns whether it has to be drawn anew. */
  processFlash(): boolean {
    return this.flash.process();
  }

  /** Adds what is drawn beside the models. */
  protected addDecorations(_decorations: Decorations): void {}

  private createScene(): void {
    const { renderSystem } = this.target;
    if (!renderSystem) return;
    const context = new SceneContext(this, renderSystem, AppServices.tileAdmin);
    for (const reference of this.view.getTileTreeRefs()) reference.addToScene(context);
    for (const provider of this.tiledGraphicsProviders) TiledGraphicsProvider.addToScene(provider, context);
    context.finish();
    this.hasMissingTiles = context.hasMissingTiles;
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
    if ("receiver" in rectOrArgs) {
      this.target.readPixels({ rect: this.viewRect, selector: PixelSelector.All, ...rectOrArgs });
      return;
    }
    if (selector === undefined || !receiver) throw new Error("readPixels needs a selector and a receiver");
    this.target.readPixels({ rect: rectOrArgs, selector, receiver, excludeNonLocatable });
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

function showSameModels(oldView: ViewState, newView: ViewState): boolean {
  if (oldView.isSpatialView() && newView.isSpatialView())
    return (oldView as SpatialViewState).modelSelector.equalState((newView as SpatialViewState).modelSelector);
  if (oldView.is3d() || newView.is3d()) return false;
  return oldView.hasSameCoordinates(newView);
}
