import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import {
  compareVarnixTileTreeIds,
  type PrimaryTileTreeId,
  varnixTileTreeIdToString,
} from "#common/tile/VarnixTileTreeId.ts";
import { compareBooleans, compareStrings } from "#core/collections/compare.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner, TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { VarnixTileTree, varnixTileTreeParamsFromJSON } from "./VarnixTileTree.ts";

/** Names the tree of a model's own graphics. */
export interface PrimaryTreeId {
  readonly modelId: string;
  readonly is3d: boolean;
  readonly treeId: PrimaryTileTreeId;
  readonly isPlanProjection: boolean;
  /** Splits the tiles by the nodes of an animation. */
  readonly timeline?: ModelTimeline;
}

/** Timelines are told apart as objects: a number for each that has been seen. */
const timelineNumbers = new WeakMap<ModelTimeline, number>();
let numTimelines = 0;

function getTimelineNumber(timeline: ModelTimeline | undefined): number {
  if (!timeline) return 0;
  const known = timelineNumbers.get(timeline);
  if (known !== undefined) return known;
  timelineNumbers.set(timeline, ++numTimelines);
  return numTimelines;
}

/** Makes the trees of models' own graphics. */
export const primaryTreeSupplier: TileTreeSupplier<PrimaryTreeId, VarnixTileTree> = {
  compareTileTreeIds: (lhs, rhs) =>
    compareStrings(lhs.modelId, rhs.modelId) ||
    compareBooleans(lhs.isPlanProjection, rhs.isPlanProjection) ||
    getTimelineNumber(lhs.timeline) - getTimelineNumber(rhs.timeline) ||
    compareVarnixTileTreeIds(lhs.treeId, rhs.treeId),

  async createTileTree({ modelId, is3d, treeId, timeline }, varnix) {
    const { tileAdmin, renderSystem } = AppServices;
    const id = varnixTileTreeIdToString(modelId, treeId, defaultTileOptions);
    const props = await tileAdmin.requestTileTreeProps(varnix, id);
    // Each instance costs a software renderer as much as a whole mesh, and a moving node can't share instances.
    const allowInstancing = !renderSystem.isSoftware && !timeline && treeId.animationId === undefined;
    const options = { is3d, batchType: treeId.type, edges: treeId.edges !== false, allowInstancing, timeline };
    return new VarnixTileTree(varnixTileTreeParamsFromJSON(props, varnix, modelId, options));
  },
};

export function getPrimaryTreeOwner(
  id: PrimaryTreeId,
  varnix: VarnixConnection,
): TileTreeOwner<VarnixTileTree, PrimaryTreeId> {
  return varnix.tiles.getTileTreeOwner(id, primaryTreeSupplier);
}
