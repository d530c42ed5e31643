import { BaseMapLayerSettings, type ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { worldImagery } from "#frontend/maps/world/WorldImagery.ts";

/**
 * Resolves to what loads the pictures of a layer, ready for use; to `undefined` for a format that nobody knows. For a base
 * layer that is the map "World" then. Rejects when the layer's server can't answer now.
 */
export async function createImagerySource(settings: ImageMapLayerSettings): Promise<ImagerySource | undefined> {
  const source: ImagerySource | undefined = AppServices.mapLayerFormatRegistry.createImageryProvider(settings);
  if (!source) return settings instanceof BaseMapLayerSettings ? worldImagery : undefined;
  await source.initialize?.();
  return source;
}
