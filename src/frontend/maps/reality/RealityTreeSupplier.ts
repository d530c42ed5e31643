import { compareSourceKeys, type RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { compareBooleans, compareStrings, compareStringsOrUndefined } from "#core/collections/compare.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import type { TileTreeOwner, TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { DisplayStyleState } from "#frontend/view/DisplayStyleState.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { ProduceGeometry } from "./RealityContentLoader.ts";
import type { RealityModelTileTree } from "./RealityModelTileTree.ts";

/** Which reality model a tree shows, and how. Equal ids share a tree. */
export interface RealityTreeId {
  readonly rdSourceKey: RealityDataSourceKey;
  /** From the coordinates of the tileset to those of the model; found out from its place on the earth unless given. */
  readonly transform?: Transform;
  /** The id of the model that represents the reality model. */
  readonly modelId: Id64String;
  /** The models that cut holes into it. */
  readonly maskModelIds?: CompressedId64Set;
  readonly deduplicateVertices: boolean;
  readonly produceGeometry?: ProduceGeometry;
}

const toText = (transform: Transform | undefined) => transform && JSON.stringify(transform.toJSON());

export const RealityTreeId = {
  compareWithoutModelId: (a: RealityTreeId, b: RealityTreeId): number =>
    compareSourceKeys(a.rdSourceKey, b.rdSourceKey) ||
    compareStringsOrUndefined(a.rdSourceKey.daxelId, b.rdSourceKey.daxelId) ||
    compareBooleans(a.deduplicateVertices, b.deduplicateVertices) ||
    compareStringsOrUndefined(a.produceGeometry, b.produceGeometry) ||
    compareStringsOrUndefined(a.maskModelIds, b.maskModelIds) ||
    compareStringsOrUndefined(toText(a.transform), toText(b.transform)),

  compare: (a: RealityTreeId, b: RealityTreeId): number =>
    compareStrings(a.modelId, b.modelId) || RealityTreeId.compareWithoutModelId(a, b),
};

/** Makes the tile trees of all reality models. */
export const realityTreeSupplier = {
  isEcefDependent: true,
  compareTileTreeIds: RealityTreeId.compare,

  getOwner(treeId: RealityTreeId, varnix: VarnixConnection): TileTreeOwner<RealityModelTileTree, RealityTreeId> {
    return varnix.tiles.getTileTreeOwner(treeId, realityTreeSupplier);
  },

  async createTileTree(treeId: RealityTreeId, varnix: VarnixConnection): Promise<RealityModelTileTree | undefined> {
    const { rdSourceKey, modelId, transform, maskModelIds, deduplicateVertices, produceGeometry } = treeId;
    if (maskModelIds) await varnix.models.load(CompressedId64Set.decompressSet(maskModelIds));
    const options = { deduplicateVertices, produceGeometry };
    const { RealityModelTileTree } = await import("./RealityModelTileTree.ts");
    return RealityModelTileTree.createRealityModelTileTree(rdSourceKey, varnix, modelId, transform, options);
  },

  /** Returns the model id of a tree that shows the same, and that no reality model of the style uses yet. */
  findCompatibleContextRealityModelId(treeId: RealityTreeId, style: DisplayStyleState): Id64String | undefined {
    return findFreeModelId(realityTreeSupplier, style, (id) => RealityTreeId.compareWithoutModelId(id, treeId) === 0);
  },
};

/** Looks through the trees of a supplier for one that is wanted, and whose model id no model of the style has. */
export function findFreeModelId<Id extends { readonly modelId?: Id64String }>(
  supplier: TileTreeSupplier<Id>,
  style: DisplayStyleState,
  isWanted: (id: Id) => boolean,
): Id64String | undefined {
  const used = new Set(style.contextRealityModelStates.map((state) => state.knownModelId));
  for (const { id } of style.varnix.tiles.getTreeOwnersForSupplier(supplier)) {
    if (id.modelId && isWanted(id) && Id64.isTransient(id.modelId) && !used.has(id.modelId)) return id.modelId;
  }
  return undefined;
}
