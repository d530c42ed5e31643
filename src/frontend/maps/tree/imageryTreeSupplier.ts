import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { compareStrings } from "#core/collections/compare.ts";
import type { TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import { createImagerySource } from "./createImagerySource.ts";
import { ImageryMapTileTree } from "./ImageryMapTileTree.ts";

export interface ImageryTreeId {
  readonly settings: ImageMapLayerSettings;
}

/** Makes the pictures of layers. Those that ask a server for the same have one tree. */
export const imageryTreeSupplier: TileTreeSupplier<ImageryTreeId, ImageryMapTileTree> = {
  compareTileTreeIds: (lhs, rhs) => compareStrings(getKey(lhs.settings), getKey(rhs.settings)),
  async createTileTree({ settings }, varnix) {
    const source = await createImagerySource(settings);
    const channelName = URL.parse(settings.url)?.hostname ?? "map-layer";
    return source && new ImageryMapTileTree({ varnix, id: `layer ${settings.name}`, source, channelName });
  },
};

/** Returns what the pictures depend on. How they are shown isn't a part of it, nor whether. */
function getKey(settings: ImageMapLayerSettings): string {
  const { url, formatId, accessKey, userName, password, properties, transparentBackground } = settings;
  const subLayers = settings.subLayers.map((subLayer) => subLayer.toJSON());
  const parameters = settings.collectQueryParams();
  return JSON.stringify([
    ...[url, formatId, accessKey, userName, password, properties, transparentBackground],
    ...[subLayers, parameters],
  ]);
}
