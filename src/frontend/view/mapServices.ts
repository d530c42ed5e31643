import type { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import type { MapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { PlanarClipMaskSettings } from "#common/display/PlanarClipMaskSettings.ts";
import type { RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import type { RealityModelDisplaySettings } from "#common/display/RealityModelDisplaySettings.ts";
import type { SpatialClassifiers } from "#common/display/SpatialClassifiers.ts";
import type { Frustum } from "#common/frustum/Frustum.ts";
import type { Cartographic } from "#common/geo/Cartographic.ts";
import type { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TiledGraphicsProvider, TileHit, TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { DisplayStyleState } from "./DisplayStyleState.ts";
import type { CartographicArea } from "./ViewState3d.ts";

/** Whether a layer of a map has pictures for what a view shows, from as near or far as it does. */
export const MapTileTreeScaleRangeVisibility = {
  /** Not known, or not yet. */
  Unknown: 0,
  Visible: 1,
  Hidden: 2,
  /** Only for a part of the view. */
  Partial: 3,
} as const;
export type MapTileTreeScaleRangeVisibility =
  (typeof MapTileTreeScaleRangeVisibility)[keyof typeof MapTileTreeScaleRangeVisibility];

export interface MapFeatureInfoOptions {
  /** How far from the hit features may lie, in pixels. */
  readonly tolerance?: number;
}

/** What a layer knows of a place. */
export interface MapLayerFeatureInfo {
  readonly layerName?: string;
  /** Some services answer with a text to show. */
  readonly subLayerInfos?: HTMLElement | readonly object[];
}

export interface MapFeatureInfo {
  hitPoint?: Cartographic;
  layerInfos?: MapLayerFeatureInfo[];
}

/** A layer that something under the cursor belongs to. */
export interface MapLayerInfoFromTileTree {
  readonly isBaseLayer: boolean;
  readonly index?: { readonly index: number; readonly isOverlay: boolean };
  readonly settings: MapLayerSettings;
  readonly provider?: object;
}

/** Something that was picked in a view. */
export interface MapHit extends TileHit {
  readonly hitPoint: XYAndZ;
}

/** Draws a map in a view. */
export interface MapTreeReference extends TileTreeReference {
  getMapLayerScaleRangeVisibility(index: number): MapTileTreeScaleRangeVisibility;
  /** Resolves to `undefined` for a hit on something else. */
  getMapFeatureInfo(hit: TileHit, options?: MapFeatureInfoOptions): Promise<readonly MapLayerFeatureInfo[] | undefined>;
  layerFromTreeModelIds(mapTreeModelId: Id64String, layerTreeModelId: Id64String): readonly MapLayerInfoFromTileTree[];
  /** Where the pictures of a layer lie, as high as the ground there; `undefined` when the layer doesn't say it. */
  getMapLayerRange(index: number): Promise<CartographicArea | undefined>;
}

/** The maps of one viewport, as its display style wants them. */
export interface MapTiledGraphicsProvider extends TiledGraphicsProvider {
  readonly backgroundMap: MapTreeReference;
  readonly overlayMap: MapTreeReference;
  /** What is laid over reality models. */
  readonly backgroundDrapeMap?: TileTreeReference;
  /** Ends that the maps follow the display style. */
  detachFromDisplayStyle(): void;
}

/** The surface that the background map lies on: the ellipsoid of the earth, or a plane. */
export interface BackgroundMapGeometry {
  readonly globeMode: GlobeMode;
  dbToCartographic(point: XYAndZ, result?: Cartographic): Cartographic;
  cartographicToDb(place: Cartographic, result?: Point3d): Point3d;
  /**
   * Between which depths a frustum meets ground of these heights, along the axis of the frustum that points to the eye;
   * null when it doesn't.
   */
  getFrustumDepthRange(frustum: Frustum, heightRange: Range1d): Range1d;
  /** Returns how high a point lies over the surface, in metres; `undefined` at the centre of the earth. */
  getPointHeight(point: XYAndZ): number | undefined;

  // The model's surveyed coordinate system is used around the project, where the model has one

  dbToWGS84CartographicFromGcs(points: readonly XYAndZ[]): Promise<(Cartographic | undefined)[]>;
  cartographicToDbFromGcs(places: readonly Cartographic[]): Promise<Point3d[]>;
  /** Like `cartographicToDbFromGcs`, but also with the system's own heights. */
  cartographicToDbFromWgs84Gcs(places: readonly Cartographic[]): Promise<Point3d[]>;
}

/** Draws a reality model in a view. */
export interface RealityModelReference extends TileTreeReference {
  readonly modelId: Id64String;
  /** Whether the model covers the earth. */
  readonly isGlobal?: boolean;
  /** Whether some tiles are described in a way that can't be shown. */
  readonly hasUnknownTiles?: boolean;
  /** Whether a part of the model couldn't be had. */
  readonly hasMissingTilesets?: boolean;
  /** Ends that layers which are laid over the model follow the display style. */
  detachLayerListeners?(): void;
}

export interface RealityModelReferenceProps {
  readonly varnix: VarnixConnection;
  readonly displayStyle: DisplayStyleState;
  /** The id of a model that represents the reality data; a new id unless given. */
  readonly modelId?: Id64String;
  readonly rdSourceKey?: RealityDataSourceKey;
  readonly url?: string;
  readonly name: string;
  readonly classifiers?: SpatialClassifiers;
  readonly getDisplaySettings: () => RealityModelDisplaySettings;
  /** Returns a colour, a transparency or the like that the model is given. */
  readonly getAppearanceOverrides?: () => FeatureAppearance | undefined;
  /** Returns what cuts holes into the model. */
  readonly getPlanarClipMask?: () => PlanarClipMaskSettings | undefined;
}

/** What maps and reality data add to views. They set it when an app starts with them; else views do without. */
export const mapServices: {
  createGraphicsProvider?: (viewportId: number, displayStyle: DisplayStyleState) => MapTiledGraphicsProvider;
  createGeometry?: (elevationBias: number, globeMode: GlobeMode, varnix: VarnixConnection) => BackgroundMapGeometry;
  createRealityModelReference?: (props: RealityModelReferenceProps) => RealityModelReference;
  /** About how high the ground is, in metres above the ellipsoid. */
  terrainHeights?: {
    readonly globalHeightRange: Range1d;
    /** The area has longitudes as x and latitudes as y, in radians. */
    getMinimumMaximumHeights(area: Range2d): Range1d;
  };
} = {};
