/*
 * Connects maps to the views by filling shared tables of hooks: `mapServices`, `heightProviders`
 * and the layer format registry. Starting only stores factories and height sources; the tile tree
 * references are made later, when a hook is called for a viewport or a layer. The registry in
 * `AppServices` must exist before the start, as a hook is written onto it.
 */
import { AppServices } from "#frontend/AppServices.ts";
import { heightProviders } from "#frontend/connection/ProjectHeights.ts";
import { mapServices } from "#frontend/view/mapServices.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { MapGeometry } from "./ground/MapGeometry.ts";
import { seaHeights, TerrainHeights } from "./terrain/terrainHeights.ts";
import { ImageryMapLayerTreeReference } from "./tree/ImageryMapLayerTreeReference.ts";
import { MapTileTreeReference } from "./tree/MapTileTreeReference.ts";

/** From the deepest land to the highest mountain, in metres. */
const globalHeightRange = Range1d.createXX(-500, 9000);

/** Makes views show maps around their models. */
export function startMaps(): void {
  mapServices.createGeometry = (elevationBias, globeMode, varnix) => new MapGeometry(elevationBias, globeMode, varnix);
  heightProviders.elevation = new TerrainHeights();
  heightProviders.geoid = seaHeights;
  // The same range object answers each call, whatever is asked for, so callers must not change it.
  mapServices.terrainHeights = { globalHeightRange, getMinimumMaximumHeights: () => globalHeightRange };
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
      // The drape map isn't visited here; whoever needs it takes it from `backgroundDrapeMap`.
      forEachTileTreeRef: (_, visit) => [backgroundMap, overlayMap].forEach(visit),
      // The references read the style in each frame: there is nothing to follow.
      detachFromDisplayStyle: () => backgroundMap.dispose(),
    };
  };
}

/** Ends the maps of all views. */
export function stopMaps(): void {
  heightProviders.elevation = heightProviders.geoid = undefined;
  // This empties the whole table, including `createRealityModelReference`, which
  // `startRealityModels` puts there. Reality models need that function to run again afterwards.
  for (const name of Object.keys(mapServices) as (keyof typeof mapServices)[]) delete mapServices[name];
}
