import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapLayerIndex } from "#frontend/view/MapDisplayState.ts";
import type { MapFeatureInfo, MapFeatureInfoOptions, MapHit } from "#frontend/view/mapServices.ts";
import type { CartographicArea } from "#frontend/view/ViewState3d.ts";
import type { Viewport } from "./Viewport.ts";
import { ViewGlobalLocationConstants, viewGlobalLocation } from "./viewGlobalLocation.ts";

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
  if (area) flyToArea(viewport, area);
  return area !== undefined;
}

/** Flies to an area; so far up that people see the whole earth when the area goes round it. */
function flyToArea(viewport: Viewport, area: CartographicArea): void {
  const { southwest, northeast } = area;
  const { birdHeightAboveEarthInMeters, satelliteHeightAboveEarthInMeters } = ViewGlobalLocationConstants;
  if (northeast.longitude - southwest.longitude > 1.5 * Math.PI) {
    viewGlobalLocation(viewport, true, satelliteHeightAboveEarthInMeters);
    return;
  }
  const center = Cartographic.fromRadians({
    longitude: 0.5 * (southwest.longitude + northeast.longitude),
    latitude: 0.5 * (southwest.latitude + northeast.latitude),
    height: southwest.height,
  });
  viewGlobalLocation(viewport, true, birdHeightAboveEarthInMeters, undefined, { center, area });
}
