import { createOrreryTerrain } from "./OrreryTerrainProvider.ts";
import type { TerrainSource } from "./TerrainSource.ts";

export interface TerrainMeshProviderOptions {
  /** Whether tiles need normals, as the ground is lit. */
  readonly wantNormals: boolean;
  /** Which of the provider's terrains; its usual one when empty. */
  readonly dataSource: string;
  /** The project that the model belongs to. */
  readonly daxelId?: string | undefined;
}

/** A kind of terrain that display styles can name. */
export interface TerrainProvider {
  /** Resolves to `undefined` when there is none for the options: the ground is flat then. */
  createTerrainMeshProvider(options: TerrainMeshProviderOptions): Promise<TerrainSource | undefined>;
}

/** Knows where the shape of the ground comes from, by the names in `TerrainSettings`. An app has one. */
export class TerrainProviderRegistry {
  private readonly providers = new Map<string, TerrainProvider>([
    ["OrreryWorldTerrain", { createTerrainMeshProvider: createOrreryTerrain }],
  ]);

  /** A provider with the name of another one takes its place. */
  register(name: string, provider: TerrainProvider): void {
    this.providers.set(name, provider);
  }

  find(name: string): TerrainProvider | undefined {
    return this.providers.get(name);
  }
}
