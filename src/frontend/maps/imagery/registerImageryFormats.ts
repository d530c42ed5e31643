import type { MapLayerFormatRegistry } from "./MapLayerFormatRegistry.ts";
import { TileUrlMapLayerFormat } from "./TileUrlImageryProvider.ts";

/** Adds the formats that every app has. */
export function registerImageryFormats(registry: MapLayerFormatRegistry): void {
  for (const format of [TileUrlMapLayerFormat]) registry.register(format);
}
