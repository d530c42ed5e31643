import type { Id64String } from "#core/ids/Id64.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { realityTreeSupplier } from "./RealityTreeSupplier.ts";

/**
 * Returns what a tileset says of one of its features, such as a house, by the id that picks in views give.
 * `undefined` for all else that only views have.
 */
export function findFeatureProperties(
  varnix: VarnixConnection,
  id: Id64String,
): Readonly<Record<string, unknown>> | undefined {
  for (const { tileTree } of varnix.tiles.getTreeOwnersForSupplier(realityTreeSupplier)) {
    const properties = tileTree?.batchTableProperties?.getFeatureProperties(id);
    if (properties) return properties;
  }
  return undefined;
}
