import { AppServices } from "#frontend/AppServices.ts";
import { mapServices } from "#frontend/view/mapServices.ts";
import { MapGeometry } from "./ground/MapGeometry.ts";
import { ImageryMapLayerTreeReference } from "./tree/ImageryMapLayerTreeReference.ts";
import { MapTileTreeReference } from "./tree/MapTileTreeReference.ts";

/** Has views show maps around their models. */
export function startMaps(): void {
  mapServices.createGeometry = (elevationBias, globeMode, varnix) => new MapGeometry(elevationBias, globeMode, varnix);
  AppServices.mapLayerFormatRegistry.createLayerTree = (layerSettings, layerIndex, connection) =>
    new ImageryMapLayerTreeReference({ layerSettings, layerIndex, connection });
  mapServices.createGraphicsProvider = (viewportId, style) => {
    const backgroundMap = new MapTileTreeReference(style, viewportId, "background");
    const overlayMap = new MapTileTreeReference(style, viewportId, "overlay");
    const backgroundDrapeMap = new MapTileTreeReference(style, viewportId, "drape");
    return {
      backgroundMap,
      overlayMap,
      backgroundDrapeMap,
      forEachTileTreeRef: (_, visit) => [backgroundMap, overlayMap].forEach(visit),
      // The references read the style in each frame.
      detachFromDisplayStyle: () => {},
    };
  };
}
