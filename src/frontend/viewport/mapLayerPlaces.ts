import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import type { MapFeatureInfo, MapFeatureInfoOptions, MapHit } from "#frontend/view/mapServices.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { Viewport } from "./Viewport.ts";
import { queryTerrainElevationOffset, ViewGlobalLocationConstants, viewGlobalLocation } from "./viewGlobalLocation.ts";

/** Returns what the layers of a view's maps know of a place. A layer that fails counts as one that knows nothing. */
export async function findMapFeatures(
  { mapTileTreeRefs, displayStyle }: Viewport,
  hit: MapHit,
  options?: MapFeatureInfoOptions,
): Promise<MapFeatureInfo> {
  const requests = Promise.allSettled(mapTileTreeRefs.map((reference) => reference.getMapFeatureInfo(hit, options)));
  const geometry = displayStyle.getBackgroundMapGeometry();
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

/** Flies a viewport to where a layer of another one has pictures. Returns whether the layer says where that is. */
export async function viewMapLayerRange(owner: Viewport, layer: MapLayerIndex, viewport: Viewport): Promise<boolean> {
  const area = await owner.getMapLayerRange(layer);
  if (area) await flyToArea(viewport, area);
  return area !== undefined;
}

/** Flies to an area; so far up that people see the whole earth when the area goes round it. */
async function flyToArea(viewport: Viewport, area: CartographicArea): Promise<void> {
  const { southwest, northeast } = area;
  const { birdHeightAboveEarthInMeters, satelliteHeightAboveEarthInMeters } = ViewGlobalLocationConstants;
  if (northeast.longitude - southwest.longitude > 1.5 * Math.PI) {
    viewGlobalLocation(viewport, true, satelliteHeightAboveEarthInMeters);
    return;
  }
  const center = Cartographic.fromRadians({
    longitude: 0.5 * (southwest.longitude + northeast.longitude),
    latitude: 0.5 * (southwest.latitude + northeast.latitude),
  });
  center.height = await findGroundHeight(viewport, center);
  viewGlobalLocation(viewport, true, birdHeightAboveEarthInMeters, undefined, { center, area });
}

/** Resolves to how high above the ellipsoid a viewport shows the ground. */
async function findGroundHeight(viewport: Viewport, place: Cartographic): Promise<number> {
  const { backgroundMapElevationBias = 0, settings } = viewport.displayStyle;
  const { exaggeration } = settings.backgroundMap.terrainSettings;
  // People get there also when the terrain can't be reached.
  const height = await queryTerrainElevationOffset(viewport, place).catch(() => 0);
  return backgroundMapElevationBias + exaggeration * height;
}
