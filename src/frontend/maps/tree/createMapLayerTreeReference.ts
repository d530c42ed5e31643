import {
  BaseMapLayerSettings,
  ImageMapLayerSettings,
  type MapLayerSettings,
} from "#common/display/MapLayerSettings.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { ImageryMapLayerTreeReference } from "./ImageryMapLayerTreeReference.ts";

/** A layer of a map: pictures, or what else draws itself. */
export type MapLayerTreeReference = TileTreeReference & { readonly layerSettings: MapLayerSettings };

/** Returns what a map shows a layer by; `undefined` for kinds of layers that it can't show. */
export function createMapLayerTreeReference(
  layerSettings: MapLayerSettings,
  layerIndex: number,
  connection: VarnixConnection,
): MapLayerTreeReference | undefined {
  if (!(layerSettings instanceof ImageMapLayerSettings)) return undefined;
  const { mapLayerFormatRegistry: registry } = AppServices;
  // A base layer of an unknown format has something to stand in for it.
  if (layerSettings instanceof BaseMapLayerSettings && !registry.isRegistered(layerSettings.formatId))
    return new ImageryMapLayerTreeReference({ layerSettings, layerIndex, connection });
  const reference = registry.createImageryMapLayerTree(layerSettings, layerIndex, connection);
  return reference && Object.assign(reference, { layerSettings });
}
