import { BackgroundMapProvider, type BackgroundMapProviderProps } from "#common/display/BackgroundMapProvider.ts";
import {
  type BackgroundMapProps,
  type BackgroundMapSettings,
  GlobeMode,
} from "#common/display/BackgroundMapSettings.ts";
import type { DisplayStyleSettings } from "#common/display/DisplayStyleSettings.ts";
import { type BaseLayerSettings, MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import {
  BaseMapLayerSettings,
  ImageMapLayerSettings,
  type MapLayerProps,
  type ModelMapLayerSettings,
} from "#common/display/MapLayerSettings.ts";
import type { MapSubLayerProps, SubLayerId } from "#common/display/MapSubLayerSettings.ts";
import { TerrainHeightOriginMode } from "#common/display/TerrainSettings.ts";
import type { EcefLocation } from "#common/geo/EcefLocation.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { ElementState } from "#frontend/connection/EntityState.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { type BackgroundMapGeometry, mapServices } from "./mapServices.ts";

/** A layer by its place in one of the two lists. */
export interface MapLayerIndex {
  readonly index: number;
  /** Whether it lies over the models rather than on the ground. */
  readonly isOverlay: boolean;
}

type MapLayer = ImageMapLayerSettings | ModelMapLayerSettings;

/** The geometry of a map, with what it was made for. */
interface KnownGeometry {
  readonly key: {
    readonly bias: number;
    readonly globeMode: GlobeMode;
    readonly location: EcefLocation | undefined;
    readonly extents: Range3d;
  };
  readonly geometry: BackgroundMapGeometry | undefined;
}

/** The part of a display style that says which map is shown around the models. */
export abstract class MapDisplayState extends ElementState {
  abstract readonly settings: DisplayStyleSettings;
  private mapGeometry: KnownGeometry | undefined;
  private earthGeometry: KnownGeometry | undefined;

  get backgroundMapSettings(): BackgroundMapSettings {
    return this.settings.backgroundMap;
  }

  changeBackgroundMapProps(props: BackgroundMapProps): void {
    this.settings.backgroundMap = this.settings.backgroundMap.clone(props);
  }

  get globeMode(): GlobeMode {
    return this.settings.backgroundMap.globeMode;
  }

  /** Whether the earth is shown as a globe rather than as a plane. */
  get isGlobeMode3D(): boolean {
    return this.globeMode === GlobeMode.Ellipsoid;
  }

  /** Whether the ground has its real heights. */
  get displayTerrain(): boolean {
    return this.settings.viewFlags.backgroundMap && this.settings.backgroundMap.applyTerrain;
  }

  /** The lowest layer, or a plain colour. */
  get backgroundMapBase(): BaseLayerSettings {
    return this.settings.mapImagery.backgroundBase;
  }

  set backgroundMapBase(base: BaseLayerSettings) {
    this.changeImagery((imagery) => {
      imagery.backgroundBase = base;
    });
  }

  /** Takes the map of another provider. Members that are left out stay as they are. */
  changeBackgroundMapProvider(props: BackgroundMapProviderProps): void {
    const base = this.backgroundMapBase;
    if (base instanceof ColorDef)
      this.backgroundMapBase = BaseMapLayerSettings.fromProvider(BackgroundMapProvider.fromJSON(props));
    else {
      const provider = base.provider?.clone(props) ?? BackgroundMapProvider.fromJSON(props);
      this.backgroundMapBase = base.cloneWithProvider(provider);
    }
  }

  /** `transparency` goes from 0 to 1. */
  changeBaseMapTransparency(transparency: number): void {
    const base = this.backgroundMapBase;
    this.backgroundMapBase =
      base instanceof ColorDef ? base.withTransparency(transparency * 255) : base.clone({ transparency });
  }

  getMapLayers(isOverlay: boolean): readonly MapLayer[] {
    return getLayers(this.settings.mapImagery, isOverlay);
  }

  mapLayerAtIndex({ index, isOverlay }: MapLayerIndex): MapLayer | undefined {
    return this.getMapLayers(isOverlay)[index];
  }

  /** Adds a layer at an index, or on top for an index that there isn't. */
  attachMapLayer({ settings, mapLayerIndex }: { settings: MapLayer; mapLayerIndex: MapLayerIndex }): void {
    const { index, isOverlay } = mapLayerIndex;
    this.changeImagery((imagery) => {
      const layers = getLayers(imagery, isOverlay);
      const isInList = index >= 0 && index < layers.length;
      layers.splice(isInList ? index : layers.length, 0, settings.clone({}));
    });
  }

  /** Index −1 removes all layers of the list. */
  detachMapLayerByIndex({ index, isOverlay }: MapLayerIndex): void {
    this.changeImagery((imagery) => {
      const layers = getLayers(imagery, isOverlay);
      if (index < 0) layers.length = 0;
      else layers.splice(index, 1);
    });
  }

  /** Moves a layer to an index of the list without it. What isn't in the list changes nothing. */
  moveMapLayerToIndex(fromIndex: number, toIndex: number, isOverlay: boolean): void {
    const { length } = this.getMapLayers(isOverlay);
    if (fromIndex === toIndex || fromIndex < 0 || fromIndex >= length || toIndex < 0 || toIndex > length) return;
    this.changeImagery((imagery) => {
      const layers = getLayers(imagery, isOverlay);
      layers.splice(toIndex, 0, ...layers.splice(fromIndex, 1));
    });
  }

  changeMapLayerProps(props: Partial<MapLayerProps>, mapLayerIndex: MapLayerIndex): void {
    const layer = this.mapLayerAtIndex(mapLayerIndex);
    if (layer) this.replaceMapLayer(mapLayerIndex, layer.clone(props));
  }

  /** Sub-layer −1 means all of them. */
  changeMapSubLayerProps(props: Partial<MapSubLayerProps>, subLayerId: SubLayerId, mapLayerIndex: MapLayerIndex): void {
    const layer = this.mapLayerAtIndex(mapLayerIndex);
    if (!(layer instanceof ImageMapLayerSettings)) return;
    const subLayers = layer.subLayers.map((subLayer) =>
      subLayerId === -1 || subLayerId === subLayer.id ? subLayer.clone(props).toJSON() : subLayer.toJSON(),
    );
    this.replaceMapLayer(mapLayerIndex, layer.clone({ subLayers }));
  }

  /** Changes the user name and password of a layer. They are kept in memory only. */
  changeMapLayerCredentials(mapLayerIndex: MapLayerIndex, userName?: string, password?: string): void {
    const layer = this.mapLayerAtIndex(mapLayerIndex);
    if (!(layer instanceof ImageMapLayerSettings)) return;
    // A copy: what shows the layer compares the settings, and asks its server again.
    const changed = layer.clone({});
    changed.setCredentials(userName, password);
    this.replaceMapLayer(mapLayerIndex, changed);
  }

  private replaceMapLayer({ index, isOverlay }: MapLayerIndex, layer: MapLayer): void {
    this.changeImagery((imagery) => {
      getLayers(imagery, isOverlay)[index] = layer;
    });
  }

  /** Changes a copy, so that comparing the settings shows a difference. */
  private changeImagery(change: (imagery: MapImagerySettings) => void): void {
    const { backgroundBase, backgroundLayers, overlayLayers } = this.settings.mapImagery;
    const imagery = new MapImagerySettings(backgroundBase);
    imagery.backgroundLayers.push(...backgroundLayers);
    imagery.overlayLayers.push(...overlayLayers);
    change(imagery);
    this.settings.mapImagery = imagery;
  }

  /** How far the map is raised, in metres; `undefined` while the height that it goes by isn't known. */
  get backgroundMapElevationBias(): number | undefined {
    const { applyTerrain, groundBias, terrainSettings } = this.settings.backgroundMap;
    if (!applyTerrain) return groundBias;
    const { heightOrigin, heightOriginMode, exaggeration } = terrainSettings;
    if (heightOriginMode === TerrainHeightOriginMode.Geodetic) return heightOrigin;
    const { projectCenterAltitude, geodeticToSeaLevel } = this.varnix;
    if (heightOriginMode === TerrainHeightOriginMode.Ground) {
      if (projectCenterAltitude === undefined) return undefined;
      // The map comes down by as much as the ground is high, so that this lies at the height origin of the model.
      return heightOrigin - exaggeration * projectCenterAltitude + this.getOriginAltitude();
    }
    return geodeticToSeaLevel === undefined ? undefined : heightOrigin + geodeticToSeaLevel;
  }

  /** How high the model's height 0 lies above the ellipsoid at the middle of the project, in metres. */
  private getOriginAltitude(): number {
    if (!this.varnix.isGeoLocated) return 0;
    const { x, y } = this.varnix.projectExtents.center;
    return this.varnix.spatialToCartographicFromEcef({ x, y, z: 0 }).height;
  }

  /** `undefined` while the map has no place: without one of the model, without its height, or without maps. */
  getBackgroundMapGeometry(): BackgroundMapGeometry | undefined {
    const bias = this.backgroundMapElevationBias;
    if (bias === undefined || !this.varnix.isGeoLocated) return undefined;
    this.mapGeometry = this.updateGeometry(this.mapGeometry, bias, this.globeMode);
    return this.mapGeometry.geometry;
  }

  /** The earth around the models, as far as a view shows it, and between which heights its ground lies. */
  getGlobalGeometryAndHeightRange():
    | { readonly geometry: BackgroundMapGeometry; readonly heightRange: Range1d }
    | undefined {
    const globalHeights = mapServices.terrainHeights?.globalHeightRange;
    let geometry = this.settings.viewFlags.backgroundMap ? this.getBackgroundMapGeometry() : undefined;
    let heightRange = (this.displayTerrain && globalHeights) || Range1d.createXX(-1, 1);
    if (!geometry && this.isGlobeMode3D && this.varnix.isGeoLocated && this.showsEarth) {
      this.earthGeometry = this.updateGeometry(this.earthGeometry, 0, GlobeMode.Ellipsoid);
      geometry = this.earthGeometry.geometry;
      heightRange = globalHeights ?? heightRange;
    }
    return geometry && { geometry, heightRange };
  }

  /** Whether a reality model is shown that covers the earth. */
  protected abstract get showsEarth(): boolean;

  private updateGeometry(known: KnownGeometry | undefined, bias: number, globeMode: GlobeMode): KnownGeometry {
    const { varnix } = this;
    const key = { bias, globeMode, location: varnix.ecefLocation, extents: varnix.projectExtents };
    const isKnown = known?.key.bias === bias && known.key.globeMode === globeMode;
    if (isKnown && known.key.location === key.location && known.key.extents === key.extents) return known;
    return { key, geometry: mapServices.createGeometry?.(bias, globeMode, varnix) };
  }
}

function getLayers(imagery: MapImagerySettings, isOverlay: boolean): MapLayer[] {
  return isOverlay ? imagery.overlayLayers : imagery.backgroundLayers;
}
