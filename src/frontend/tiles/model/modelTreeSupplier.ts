import { BatchType } from "#common/render/BatchType.ts";
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import {
  compareVarnixTileTreeIds,
  isSeenFromOutside,
  type VarnixTileTreeId,
  varnixTileTreeIdToString,
} from "#common/tile/VarnixTileTreeId.ts";
import { compareBooleans, compareStrings } from "#core/collections/compare.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { TileTreeOwner, TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { startVxtlWorkers } from "#frontend/tiles/vxtl/VxtlDecoder.ts";
import { VarnixTileTree, varnixTileTreeParamsFromJSON } from "./VarnixTileTree.ts";

/** Names a tree of a model: of its graphics, or of what it classifies others with. */
export interface ModelTreeId<Id extends VarnixTileTreeId = VarnixTileTreeId> {
  readonly modelId: string;
  readonly is3d: boolean;
  readonly treeId: Id;
  readonly isPlanProjection: boolean;
  /** Animates the model. */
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

/** While more trees are waited for, no first tiles are asked for ahead. */
const maxWaitingTrees = 10;

/** Makes the trees of models. */
export const modelTreeSupplier: TileTreeSupplier<ModelTreeId, VarnixTileTree> = {
  compareTileTreeIds: (lhs, rhs) =>
    compareStrings(lhs.modelId, rhs.modelId) ||
    compareBooleans(lhs.isPlanProjection, rhs.isPlanProjection) ||
    getTimelineNumber(lhs.timeline) - getTimelineNumber(rhs.timeline) ||
    compareVarnixTileTreeIds(lhs.treeId, rhs.treeId),

  async createTileTree({ modelId, is3d, treeId, timeline }, varnix) {
    if (!Id64.isValid(modelId)) return undefined;
    const { tileAdmin, renderSystem } = AppServices;
    const id = varnixTileTreeIdToString(modelId, treeId, defaultTileOptions);
    // Each instance costs a software renderer as much as a whole mesh, and a moving node can't share instances.
    const allowInstancing = !renderSystem.isSoftware && !timeline;
    const { rootContentId } = ContentIdProvider.create(allowInstancing, defaultTileOptions);
    const isLoaded = tileAdmin.requestTileTreeProps(varnix, id);
    // All tiles need the workers, and most views the first tile, unless there are many models.
    const isExpected = tileAdmin.numWaitingTrees <= maxWaitingTrees;
    const firstContent = isExpected ? tileAdmin.requestContentAhead(varnix, id, rootContentId) : undefined;
    startVxtlWorkers();
    const props = await isLoaded;
    const isSplitHere = treeId.animationId === undefined;
    const edges = treeId.type === BatchType.Primary && treeId.edges !== false;
    const hidesSome = !timeline && isSeenFromOutside(treeId);
    const options = {
      is3d,
      batchType: treeId.type,
      edges,
      allowInstancing,
      hidesSome,
      ...(isSplitHere && { timeline }),
    };
    const tree = new VarnixTileTree(varnixTileTreeParamsFromJSON(props, varnix, modelId, options));
    tree.firstContent = firstContent?.then(
      (data) => data && tree.decoder.parse({ data, system: renderSystem, isFirst: true }),
    );
    return tree;
  },
};

export function getModelTreeOwner(
  id: ModelTreeId,
  varnix: VarnixConnection,
): TileTreeOwner<VarnixTileTree, ModelTreeId> {
  return varnix.tiles.getTileTreeOwner(id, modelTreeSupplier);
}
