import type { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { compareStrings } from "#core/collections/compare.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { createImagerySource } from "./createImagerySource.ts";
import { ImageryMapTileTree } from "./ImageryMapTileTree.ts";

export interface ImageryTreeId {
  readonly settings: ImageMapLayerSettings;
}

/** Makes the pictures of layers. Those that ask a server for the same have one tree. */
export const imageryTreeSupplier: TileTreeSupplier<ImageryTreeId, ImageryMapTileTree> = {
  compareTileTreeIds: (lhs, rhs) => compareStrings(getKey(lhs.settings), getKey(rhs.settings)),
  async createTileTree({ settings }, varnix) {
    const source = await createImagerySource(settings).catch((error: unknown) => {
      Logger.logWarning(logCategory, `A map layer has to wait for its server: ${error}`, { name: settings.name });
      setTimeout(() => reloadLayer(settings, varnix), retryDelay);
      return undefined;
    });
    const channelName = URL.parse(settings.url)?.hostname ?? "map-layer";
    return source && new ImageryMapTileTree({ varnix, id: `layer ${settings.name}`, source, channelName });
  },
};

/** After how long a server is asked again that couldn't answer, in milliseconds. */
const retryDelay = 15_000;
const logCategory = "frontend.maps";

/** Asks the server of a layer again. */
export function reloadLayer(settings: ImageMapLayerSettings, varnix: VarnixConnection): void {
  if (!varnix.isOpen) return;
  varnix.tiles.resetTileTreeOwner({ settings }, imageryTreeSupplier);
  AppServices.tileAdmin.notifyUsersOfTree({ varnix });
}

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
