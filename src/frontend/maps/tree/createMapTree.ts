/*
 * Settles the terrain before anything else, since the height given to the geometry depends on
 * whether there is any, and then wraps geometry, terrain and display options in the loader that
 * the new tree draws on.
 */
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { findGroundHeight } from "#frontend/maps/ground/findGroundHeight.ts";
import { getGcsConverterAvailable } from "#frontend/maps/ground/getGcsConverterAvailable.ts";
import { MapGeometry } from "#frontend/maps/ground/MapGeometry.ts";
import { terrainServices } from "#frontend/maps/terrain/terrainServices.ts";
import { MapTileLoader } from "./MapTileLoader.ts";
import { MapTileTree } from "./MapTileTree.ts";
import type { MapTreeId } from "./mapTreeSupplier.ts";

/** Makes the tiles of a map's ground, with the heights of its terrain. */
export async function createMapTree(id: MapTreeId, varnix: VarnixConnection): Promise<MapTileTree> {
  const { exaggeration = 1, isLit = false } = id.terrain ?? {};
  const provider = id.terrain && terrainServices.providers.find(id.terrain.providerName);
  const terrain = await provider?.createTerrainMeshProvider({
    wantNormals: isLit,
    dataSource: id.terrain?.dataSource ?? "",
    daxelId: varnix.daxelId,
  });
  // Terrain that was asked for but has no known provider, or none that yields a mesh provider,
  // becomes flat ground at `groundBias`. A bias of 300 is taken as it stands, while 0 counts as
  // unsaid and leads to `findGroundHeight`.
  const elevationBias =
    id.terrain && !terrain ? id.terrain.groundBias || findGroundHeight(varnix, id.globeMode) : id.elevationBias;
  const loader = new MapTileLoader({
    geometry: new MapGeometry(elevationBias, id.globeMode, varnix),
    ...{ terrain, exaggeration, isLit },
    hasSkirts: !id.isTranslucent,
    followsGcs: await getGcsConverterAvailable(varnix),
  });
  return new MapTileTree(varnix, `map ${JSON.stringify(id)}`, loader);
}
