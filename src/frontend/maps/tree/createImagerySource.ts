import { BaseMapLayerSettings, type ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import { worldImagery } from "#frontend/maps/world/WorldImagery.ts";

/** Resolves to what loads the pictures of a layer. For a base layer without a service that is the map "World". */
export async function createImagerySource(settings: ImageMapLayerSettings): Promise<ImagerySource | undefined> {
  return settings instanceof BaseMapLayerSettings ? worldImagery : undefined;
}
