import { compareSourceKeys, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { compareStringsOrUndefined } from "#core/collections/compare.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { findFreeModelId } from "#frontend/maps/reality/RealityTreeSupplier.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { TarsiTileTree } from "./TarsiTileTree.ts";

/** Which point cloud a tree shows. Equal ids share a tree. */
export interface TarsiTreeId {
  readonly rdSourceKey: RealityDataSourceKey;
  /** The id of the model that represents the cloud. */
  readonly modelId?: Id64String;
}

/** Makes the tile trees of all point clouds. */
export const tarsiTreeSupplier = {
  isEcefDependent: true,

  getOwner(treeId: TarsiTreeId, varnix: VarnixConnection): TileTreeOwner<TarsiTileTree, TarsiTreeId> {
    return varnix.tiles.getTileTreeOwner(treeId, tarsiTreeSupplier);
  },

  async createTileTree(
    { rdSourceKey, modelId }: TarsiTreeId,
    varnix: VarnixConnection,
  ): Promise<TarsiTileTree | undefined> {
    const { TarsiTileTree } = await import("./TarsiTileTree.ts");
    return TarsiTileTree.createTarsiTileTree(rdSourceKey, varnix, modelId ?? varnix.transientIds.getNext());
  },

  compareTileTreeIds: (lhs: TarsiTreeId, rhs: TarsiTreeId): number =>
    compareStringsOrUndefined(lhs.modelId, rhs.modelId) || compareSourceKeys(lhs.rdSourceKey, rhs.rdSourceKey),

  /** Returns the model id of a tree that shows the same cloud, and that no reality model of the style uses yet. */
  findCompatibleContextRealityModelId(key: RealityDataSourceKey, style: DisplayStyleState): Id64String | undefined {
    return findFreeModelId(tarsiTreeSupplier, style, ({ rdSourceKey }) => compareSourceKeys(rdSourceKey, key) === 0);
  },
};
