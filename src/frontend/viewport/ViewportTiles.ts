import { AppServices } from "#frontend/AppServices.ts";
import type { DisclosedTileTreeSet } from "#frontend/tiles/DisclosedTileTreeSet.ts";
import { TiledGraphicsProvider, type TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import {
  type MapTiledGraphicsProvider,
  MapTileTreeScaleRangeVisibility,
  type MapTreeReference,
  mapServices,
} from "#frontend/view/mapServices.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Viewport } from "./Viewport.ts";

/** The tiles that a viewport draws: those of its view, those of its maps, and what apps have added. */
export class ViewportTiles {
  /** While a view is shown, in apps that have maps. */
  private maps: MapTiledGraphicsProvider | undefined;
  private readonly added = new Set<TiledGraphicsProvider>();
  private readonly viewport: Viewport;

  constructor(viewport: Viewport) {
    this.viewport = viewport;
  }

  /** Creates the maps, which follow the display style of the view. Returns whether the app has maps. */
  attachMaps(): boolean {
    this.maps = mapServices.createGraphicsProvider?.(this.viewport.viewportId, this.viewport.displayStyle);
    return this.maps !== undefined;
  }

  detachMaps(): void {
    const { viewport } = this;
    if (viewport.hasView)
      for (const model of viewport.displayStyle.contextRealityModelStates) model.detachLayerListeners();
    this.maps?.detachFromDisplayStyle();
    this.maps = undefined;
  }

  get mapReferences(): readonly MapTreeReference[] {
    return this.maps ? [this.maps.backgroundMap, this.maps.overlayMap] : [];
  }

  get backgroundDrapeMap(): TileTreeReference | undefined {
    return this.maps?.backgroundDrapeMap;
  }

  private getMapReference({ isOverlay }: MapLayerIndex): MapTreeReference | undefined {
    return isOverlay ? this.maps?.overlayMap : this.maps?.backgroundMap;
  }

  getLayerVisibility(layer: MapLayerIndex): MapTileTreeScaleRangeVisibility {
    const { Unknown } = MapTileTreeScaleRangeVisibility;
    return this.getMapReference(layer)?.getMapLayerScaleRangeVisibility(layer.index) ?? Unknown;
  }

  async getLayerRange(layer: MapLayerIndex): Promise<CartographicArea | undefined> {
    return this.getMapReference(layer)?.getMapLayerRange(layer.index);
  }

  add(provider: TiledGraphicsProvider): void {
    this.added.add(provider);
    this.viewport.invalidateScene();
  }

  drop(provider: TiledGraphicsProvider): void {
    this.added.delete(provider);
    this.viewport.invalidateScene();
  }

  has(provider: TiledGraphicsProvider): boolean {
    return this.added.has(provider);
  }

  /** What draws in addition to the view. */
  get providers(): readonly TiledGraphicsProvider[] {
    return this.maps ? [this.maps, ...this.added] : [...this.added];
  }

  discloseTrees(trees: DisclosedTileTreeSet): void {
    if (this.viewport.hasView) for (const reference of this.getReferences()) trees.disclose(reference);
  }

  getReferences(): TileTreeReference[] {
    const references = [...this.viewport.view.getTileTreeRefs()];
    for (const provider of this.providers)
      provider.forEachTileTreeRef(this.viewport, (reference) => references.push(reference));
    return references;
  }

  get areAllTreesLoaded(): boolean {
    const { viewport } = this;
    if (!viewport.view.areAllTileTreesLoaded) return false;
    return this.providers.every((provider) => TiledGraphicsProvider.isLoadingComplete(provider, viewport));
  }

  /** Whether tiles are being loaded that the tile administrator only counts, or those of views on a sheet. */
  hasAdditional(): boolean {
    const { viewport } = this;
    if ((AppServices.tileAdmin.getTilesForUser(viewport)?.external.requested ?? 0) > 0) return true;
    for (const other of viewport.view.secondaryViewports)
      if (other.numRequestedTiles > 0 || other.hasAdditionalTiles()) return true;
    return false;
  }

  /** Returns the box around all that the viewport shows. */
  computeRange(): Range3d {
    const range = this.viewport.view.computeFitRange();
    for (const provider of this.added)
      provider.forEachTileTreeRef(this.viewport, (reference) => reference.unionFitRange(range));
    return range;
  }
}
