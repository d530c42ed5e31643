import type { MapSubLayerFeatureInfo } from "#features/maps/readers/toFeatureInfo.ts";
import type { GraphicPrimitive } from "#frontend/render/GraphicPrimitive.ts";
import type { MapFeatureInfo } from "#frontend/view/mapServices.ts";

/** Formats of apps may answer in other ways. */
export function isSubLayerInfo(info: object): info is MapSubLayerFeatureInfo {
  return "subLayerName" in info && "features" in info && Array.isArray(info.features);
}

/** Returns the shapes of all features in an answer. */
export function readGraphics({ layerInfos = [] }: MapFeatureInfo): GraphicPrimitive[] {
  return layerInfos
    .flatMap(({ subLayerInfos = [] }) => (subLayerInfos instanceof HTMLElement ? [] : subLayerInfos))
    .filter(isSubLayerInfo)
    .flatMap(({ features }) => features)
    .flatMap(({ geometries = [] }) => geometries)
    .map(({ graphic }) => graphic);
}
