import { Cartographic } from "#common/geo/Cartographic.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import {
  type MapFeatureInfo,
  type MapFeatureInfoOptions,
  type MapHit,
  type MapTiledGraphicsProvider,
  MapTileTreeScaleRangeVisibility,
  type MapTreeReference,
  mapServices,
} from "#frontend/view/mapServices.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { Viewport } from "./Viewport.ts";
import { ViewportAppearance } from "./ViewportAppearance.ts";
import { ViewGlobalLocationConstants, viewGlobalLocation } from "./viewGlobalLocation.ts";

/** The part of a viewport that shows maps around the models. */
export abstract class ViewportMaps extends ViewportAppearance {
  /** While a view is shown, in apps that have maps. */
  protected maps: MapTiledGraphicsProvider | undefined;

  abstract get viewportId(): number;

  protected attachMaps(): void {
    this.maps = mapServices.createGraphicsProvider?.(this.viewportId, this.displayStyle);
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

  /** Returns what the layers of the maps know of a place. A layer that fails counts as one that knows nothing. */
  async getMapFeatureInfo(hit: MapHit, options?: MapFeatureInfoOptions): Promise<MapFeatureInfo> {
    const requests = Promise.allSettled(
      this.mapTileTreeRefs.map((reference) => reference.getMapFeatureInfo(hit, options)),
    );
    const geometry = this.displayStyle.getBackgroundMapGeometry();
    const places = geometry && (await geometry.dbToWGS84CartographicFromGcs([hit.hitPoint]));
    const info: MapFeatureInfo = {};
    const hitPoint = places?.at(0);
    if (hitPoint) info.hitPoint = hitPoint;
    for (const answer of await requests) {
      if (answer.status === "rejected" || !answer.value) continue;
      info.layerInfos ??= [];
      info.layerInfos.push(...answer.value);
    }
    return info;
  }

  /** Whether a layer of a map has pictures for what the viewport shows. */
  getMapLayerScaleRangeVisibility(layer: MapLayerIndex): MapTileTreeScaleRangeVisibility {
    return (
      this.getMapReference(layer)?.getMapLayerScaleRangeVisibility(layer.index) ??
      MapTileTreeScaleRangeVisibility.Unknown
    );
  }

  /** Returns where a layer of a map has pictures; `undefined` when it doesn't say so. */
  async getMapLayerRange(layer: MapLayerIndex): Promise<CartographicArea | undefined> {
    return this.getMapReference(layer)?.getMapLayerRange(layer.index);
  }

  /** Has a viewport fly to where a layer has pictures. Returns whether the layer says where that is. */
  async viewMapLayerRange(layer: MapLayerIndex, viewport: Viewport): Promise<boolean> {
    const area = await this.getMapLayerRange(layer);
    if (!area) return false;
    const { southwest, northeast } = area;
    const { birdHeightAboveEarthInMeters, satelliteHeightAboveEarthInMeters } = ViewGlobalLocationConstants;
    if (northeast.longitude - southwest.longitude > 1.5 * Math.PI) {
      viewGlobalLocation(viewport, true, satelliteHeightAboveEarthInMeters);
      return true;
    }
    const center = Cartographic.fromRadians({
      longitude: 0.5 * (southwest.longitude + northeast.longitude),
      latitude: 0.5 * (southwest.latitude + northeast.latitude),
    });
    viewGlobalLocation(viewport, true, birdHeightAboveEarthInMeters, undefined, { center, area });
    return true;
  }
}
