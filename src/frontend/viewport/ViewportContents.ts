import type { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import type { ViewFlags } from "#common/render/ViewFlags.ts";
import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { SubCategoriesQueue } from "#frontend/connection/SubCategoriesCache.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { FlashSettings } from "#frontend/render/FlashSettings.ts";
import { HiliteSettings, HiliteSilhouette } from "#frontend/render/HiliteSettings.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { TileBoundingBoxes } from "#frontend/tiles/Tile.ts";
import { TiledGraphicsProvider, type TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId } from "#frontend/tiles/TileUser.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { MutableChangeFlags } from "./ChangeFlags.ts";
import { Flash, type OnFlashedIdChangedArgs } from "./Flash.ts";
import { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";
import type { Viewport } from "./Viewport.ts";
import { ViewportNavigation } from "./ViewportNavigation.ts";

/** Changes how a viewport draws features, after its view has had its say. */
export interface FeatureOverrideProvider {
  addFeatureOverrides(overrides: FeatureOverrides, viewport: Viewport): void;
}

/** The part of a viewport that decides what is drawn, and how, beyond what its view says. */
export abstract class ViewportContents extends ViewportNavigation {
  readonly tileUserId = nextTileUserId();
  readonly perModelCategoryVisibility = new PerModelCategoryVisibility(() => {
    this.changeFlags.setViewedCategoriesPerModel();
    this.maybeInvalidateScene();
  });
  protected readonly changeFlags = new MutableChangeFlags();
  protected readonly flash = new Flash((args) => this.onFlashChanged(args));
  protected readonly subcategoriesQueue = new SubCategoriesQueue();
  protected readonly tiledGraphicsProviders = new Set<TiledGraphicsProvider>();
  protected readonly featureOverrideProviders: FeatureOverrideProvider[] = [];
  private _alwaysDrawn: Set<Id64String> | undefined;
  private _neverDrawn: Set<Id64String> | undefined;
  private _isAlwaysDrawnExclusive = false;
  private _hilite = new HiliteSettings();
  private _emphasis = new HiliteSettings({ visibleRatio: 0, hiddenRatio: 0, silhouette: HiliteSilhouette.Thick });
  private _isFadeOutActive = false;
  private _tileSizeModifier: number | undefined;
  private _debugBoundingBoxes: TileBoundingBoxes = TileBoundingBoxes.None;
  private _wantViewAttachmentBoundaries = false;
  private _wantViewAttachmentClipShapes = false;

  abstract get isDisposed(): boolean;
  /** Has the tiles chosen anew with the next frame. */
  abstract invalidateScene(): void;
  abstract invalidateRenderPlan(): void;
  /** Has the view set up anew with the next frame. */
  abstract invalidateController(): void;
  protected abstract onFlashChanged(args: OnFlashedIdChangedArgs): void;

  /** For changes of what features look like, which may decide whether a model is drawn at all. */
  maybeInvalidateScene(): void {
    this.invalidateScene();
  }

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

  /** Whether sheets show the outlines of the views that are placed on them. */
  get wantViewAttachmentBoundaries(): boolean {
    return this._wantViewAttachmentBoundaries;
  }

  set wantViewAttachmentBoundaries(want: boolean) {
    this._wantViewAttachmentBoundaries = want;
    this.invalidateScene();
  }

  /** Whether sheets show how those views are clipped. */
  get wantViewAttachmentClipShapes(): boolean {
    return this._wantViewAttachmentClipShapes;
  }

  set wantViewAttachmentClipShapes(want: boolean) {
    this._wantViewAttachmentClipShapes = want;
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
}
