import { availableParallelism } from "node:os";
import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { defaultTileScreenSize } from "#common/tile/childTiles.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import type { VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { parseVarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { vxtlVersion } from "#common/tile/VxtlHeader.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import { CancelToken } from "#native/threads/CancelToken.ts";
import { ThreadPool } from "#native/threads/ThreadPool.ts";
import type { TileModel } from "./readTileModel.ts";
import type { GeneratedTile, TileTaskRequest, TileTaskResults } from "./tileTasks.ts";

/** The threads that make the tiles of all open models. */
export const tileThreads = new ThreadPool({
  script: { source: "native/tiles/tileThread.ts", bundle: "threads/tiles.js" },
  size: Math.max(1, Math.min(4, availableParallelism() - 1)),
  maxHeap: 256,
  maxYoungHeap: 32,
});

/** Makes the tiles of one model file, of what is saved in it. */
export class TileGenerator {
  private readonly path: string;
  /** By the ids of models. */
  private readonly models = new Map<Id64String, Promise<TileModel>>();
  /** Those that are being made, by tree and content id. */
  private readonly running = new Map<
    string,
    { readonly tile: Promise<GeneratedTile | undefined>; token: CancelToken }
  >();

  constructor(path: string) {
    this.path = path;
  }

  /** The tree behind an id. Throws for a malformed one. */
  async requestTileTreeProps(treeId: string): Promise<VarnixTileTreeProps> {
    const { modelId } = parseVarnixTileTreeId(treeId);
    // A tree is asked for when a view opens, or when the model has changed.
    this.models.delete(modelId);
    const { state, contentRange, rootRange } = await this.readModel(modelId);
    const isEmpty = contentRange === undefined;
    return {
      id: treeId,
      formatVersion: vxtlVersion,
      location: [
        [1, 0, 0, 0],
        [0, 1, 0, 0],
        [0, 0, 1, 0],
      ],
      tileScreenSize: defaultTileScreenSize,
      rootTile: {
        contentId: ContentIdProvider.create(true, defaultTileOptions).rootContentId,
        range: toProps(rootRange),
        maximumSize: isEmpty ? 0 : defaultTileScreenSize,
        ...(isEmpty && { isLeaf: true }),
      },
      ...(contentRange && { contentRange: toProps(contentRange) }),
      geometryGuid: state.geometryGuid,
      contentIdQualifier: state.qualifier,
      maxInitialTilesToSkip: 0,
    };
  }

  /** Requests for a tile that is being made share it. `undefined` when it was cancelled. */
  requestTileContent(treeId: string, contentId: string): Promise<GeneratedTile | undefined> {
    const key = `${treeId} ${contentId}`;
    const running = this.running.get(key);
    if (running && !running.token.isCanceled) return running.tile;
    const token = new CancelToken();
    const tile = this.makeTile(treeId, contentId, token).finally(() => {
      if (this.running.get(key)?.token === token) this.running.delete(key);
    });
    this.running.set(key, { tile, token });
    return tile;
  }

  cancelTileContentRequests(treeId: string, contentIds: readonly string[]): void {
    for (const contentId of contentIds) this.running.get(`${treeId} ${contentId}`)?.token.cancel();
  }

  /** Ends all work with the file. Threads have closed it afterwards. */
  close(): void {
    tileThreads.closeFile(this.path);
  }

  private async makeTile(treeId: string, contentId: string, token: CancelToken): Promise<GeneratedTile | undefined> {
    const { modelId } = parseVarnixTileTreeId(treeId);
    for (;;) {
      const model = await this.readModel(modelId);
      const request: TileTaskRequest = { kind: "content", model, treeId, contentId };
      const tile = await tileThreads.run<TileTaskResults["content"]>(this.path, request, { token });
      if (tile !== "stale") return tile;
      // Somebody saved changes of the model since its boxes were read.
      this.models.delete(modelId);
    }
  }

  private readModel(modelId: Id64String): Promise<TileModel> {
    let model = this.models.get(modelId);
    if (!model) {
      const request: TileTaskRequest = { kind: "model", modelId };
      model = tileThreads.run<TileModel>(this.path, request, { priority: -1 });
      this.models.set(modelId, model);
      model.catch(() => this.models.delete(modelId));
    }
    return model;
  }
}

function toProps([lowX, lowY, lowZ, highX, highY, highZ]: Float64Array): Range3dProps {
  return { low: [lowX, lowY, lowZ], high: [highX, highY, highZ] };
}
