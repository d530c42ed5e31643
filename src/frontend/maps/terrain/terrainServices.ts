import { TerrainProviderRegistry } from "./TerrainProviderRegistry.ts";

/** What maps know of the shape of the ground. */
export const terrainServices = { providers: new TerrainProviderRegistry() };
