import { Id64, type Id64Arg, type Id64String } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { SubCategoriesQueue } from "#frontend/connection/SubCategoriesCache.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { TiledGraphicsProvider, type TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId } from "#frontend/tiles/TileUser.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import {
  type MapTiledGraphicsProvider,
  MapTileTreeScaleRangeVisibility,
  type MapTreeReference,
  mapServices,
} from "#frontend/view/mapServices.ts";
import type { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { PerModelCategoryVisibility } from "./PerModelCategoryVisibility.ts";
import { ViewportAppearance } from "./ViewportAppearance.ts";

/** The part of a viewport that decides what is drawn, beyond what its view says. */
export abstract class ViewportContents extends ViewportAppearance {
  readonly tileUserId = nextTileUserId();
  readonly perModelCategoryVisibility = new PerModelCategoryVisibility(() => {
    this.changeFlags.setViewedCategoriesPerModel();
    this.maybeInvalidateScene();
  });
  protected readonly subcategoriesQueue = new SubCategoriesQueue();
  protected readonly tiledGraphicsProviders = new Set<TiledGraphicsProvider>();
  /** While a view is shown, in apps that have maps. */
  protected maps: MapTiledGraphicsProvider | undefined;
  private _alwaysDrawn: Set<Id64String> | undefined;
  private _neverDrawn: Set<Id64String> | undefined;
  private _isAlwaysDrawnExclusive = false;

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

  protected attachMaps(): void {
    this.maps = mapServices.createGraphicsProvider?.(this.tileUserId, this.displayStyle);
  }

  protected detachMaps(): void {
    if (this.hasView) for (const model of this.displayStyle.contextRealityModelStates) model.detachLayerListeners();
    this.maps?.detachFromDisplayStyle();
    this.maps = undefined;
  }

  /** The references to the maps on the ground and over the models. */
  get mapTileTreeRefs(): readonly MapTreeReference[] {
    return this.maps ? [this.maps.backgroundMap, this.maps.overlayMap] : [];
  }

  /** The map that is laid over reality models. */
  get backgroundDrapeMap(): TileTreeReference | undefined {
    return this.maps?.backgroundDrapeMap;
  }

  private getMapReference({ isOverlay }: MapLayerIndex): MapTreeReference | undefined {
    return isOverlay ? this.maps?.overlayMap : this.maps?.backgroundMap;
  }

  /** Whether a layer of a map has pictures for what the viewport shows. */
  getMapLayerScaleRangeVisibility(layer: MapLayerIndex): MapTileTreeScaleRangeVisibility {
    const { Unknown } = MapTileTreeScaleRangeVisibility;
    return this.getMapReference(layer)?.getMapLayerScaleRangeVisibility(layer.index) ?? Unknown;
  }

  /** Returns where a layer of a map has pictures; `undefined` when it doesn't say so. */
  async getMapLayerRange(layer: MapLayerIndex): Promise<CartographicArea | undefined> {
    return this.getMapReference(layer)?.getMapLayerRange(layer.index);
  }

  /** What draws beside the view: maps, and what apps have added. */
  protected get allGraphicsProviders(): readonly TiledGraphicsProvider[] {
    return this.maps ? [this.maps, ...this.tiledGraphicsProviders] : [...this.tiledGraphicsProviders];
  }

  /** The references to all tile trees that the viewport draws. */
  getTileTreeRefs(): TileTreeReference[] {
    const references = [...this.view.getTileTreeRefs()];
    for (const provider of this.allGraphicsProviders)
      provider.forEachTileTreeRef(this, (reference) => references.push(reference));
    return references;
  }

  discloseTileTrees(trees: DisclosedTileTreeSet): void {
    if (this.hasView) for (const reference of this.getTileTreeRefs()) trees.disclose(reference);
  }

  get areAllTileTreesLoaded(): boolean {
    if (!this.view.areAllTileTreesLoaded) return false;
    for (const provider of this.allGraphicsProviders)
      if (!TiledGraphicsProvider.isLoadingComplete(provider, this)) return false;
    return true;
  }

  /** How many tiles were asked for and haven't come yet. */
  get numRequestedTiles(): number {
    return AppServices.tileAdmin.getNumRequestsForUser(this);
  }

  /** Whether tiles are being loaded that the tile administrator only counts, or those of views on a sheet. */
  hasAdditionalTiles(): boolean {
    if ((AppServices.tileAdmin.getTilesForUser(this)?.external.requested ?? 0) > 0) return true;
    for (const other of this.view.secondaryViewports)
      if (other.numRequestedTiles > 0 || other.hasAdditionalTiles()) return true;
    return false;
  }

  /** Returns the box around all that the viewport shows. */
  computeViewRange(): Range3d {
    const range = this.view.computeFitRange();
    for (const provider of this.tiledGraphicsProviders)
      provider.forEachTileTreeRef(this, (reference) => reference.unionFitRange(range));
    return range;
  }

  /** Drops and loads again the tile trees of changed models, of all without ids. */
  refreshForModifiedModels(modelIds?: Id64Arg): void {
    if (this.view.refreshForModifiedModels(modelIds)) this.invalidateScene();
  }
}
