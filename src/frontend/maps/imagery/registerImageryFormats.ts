/*
 * Hands the built-in kinds of map layer to the registry it is given, and keeps nothing itself. A
 * format that isn't in its list has to be registered by whoever needs it, as the browser tests do
 * with theirs.
 */
import { ArcGISMapLayerFormat } from "./arcgis/ArcGISMapLayerImageryProvider.ts";
import { AzureMapsMapLayerFormat } from "./base/AzureMapsImageryProvider.ts";
import { BingMapsMapLayerFormat } from "./base/BingMapsImageryProvider.ts";
import type { MapLayerFormatRegistry } from "./MapLayerFormatRegistry.ts";
import { WmsMapLayerFormat } from "./ogc/WmsMapLayerImageryProvider.ts";
import { WmtsMapLayerFormat } from "./ogc/WmtsMapLayerImageryProvider.ts";
import { TileUrlMapLayerFormat } from "./TileUrlImageryProvider.ts";

/** Adds the formats that every app has. */
export function registerImageryFormats(registry: MapLayerFormatRegistry): void {
  for (const format of [
    ArcGISMapLayerFormat,
    AzureMapsMapLayerFormat,
    BingMapsMapLayerFormat,
    TileUrlMapLayerFormat,
    WmsMapLayerFormat,
    WmtsMapLayerFormat,
  ])
    registry.register(format);
}
