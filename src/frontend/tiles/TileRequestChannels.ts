import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import type { TileTreeContentIds } from "#common/tile/TileProps.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { Tile, TileContent, TileResponse } from "./Tile.ts";
import type { TileRequest } from "./TileRequest.ts";
import { TileRequestChannel, TileRequestChannelStatistics } from "./TileRequestChannel.ts";
import type { TileTree } from "./TileTree.ts";

/** Cancels requests for tiles in the backend. */
export interface TileRequestCancellations {
  cancelTileContentRequests(token: VarnixRpcProps, trees: readonly TileTreeContentIds[]): Promise<void>;
  /** `key` is that of the open model, `requestIds` are the ids in the requests. */
  cancelElementGraphicsRequests(key: string, requestIds: readonly string[]): Promise<void>;
}

export interface TileRequestChannelsOptions {
  readonly rpcConcurrency: number;
  readonly cacheConcurrency: number;
  /** Whether tiles that turned out to show nothing are remembered. */
  readonly cacheMetadata?: boolean;
  readonly cancellations: TileRequestCancellations | undefined;
  /** Fetches a tile from a store of finished tiles, if there is one. */
  readonly requestCachedTileContent: ((tile: Tile) => Promise<Uint8Array | undefined>) | undefined;
}

/** The response for a tile that shows nothing, as is known from before. */
export class CachedTileContent {
  readonly content: TileContent;

  constructor(content: TileContent) {
    this.content = content;
  }
}

/**
 * Tiles that show nothing, with what is known of their children. Trees forget the tiles that nobody looks at; on the way
 * back, these needn't be asked for again.
 */
class VarnixTileMetadataCacheChannel extends TileRequestChannel {
  private readonly contents = new WeakMap<TileTree, Map<string, CachedTileContent>>();

  getCachedContent({ tree, contentId }: Tile): CachedTileContent | undefined {
    return this.contents.get(tree)?.get(contentId);
  }

  override async requestContent(tile: Tile): Promise<TileResponse> {
    return this.getCachedContent(tile);
  }

  override onContentLoaded({ tree, contentId }: Tile, content: TileContent): void {
    if (content.graphic) return;
    let contents = this.contents.get(tree);
    if (!contents) {
      contents = new Map();
      this.contents.set(tree, contents);
    }
    contents.set(contentId, new CachedTileContent(content));
  }
}

/** Tiles of models that come from elsewhere than this page. */
class ModelTileChannel extends TileRequestChannel {
  metadataCache: VarnixTileMetadataCacheChannel | undefined;

  override onContentLoaded(tile: Tile, content: TileContent): void {
    this.metadataCache?.onContentLoaded(tile, content);
  }
}

/** Tiles that the backend makes. Tells it which ones nobody waits for any longer, once a pass. */
class VarnixTileChannel extends ModelTileChannel {
  private readonly cancellations: TileRequestCancellations;
  private readonly canceled = new Map<VarnixConnection, Map<string, Set<string>>>();

  constructor(name: string, concurrency: number, cancellations: TileRequestCancellations) {
    super(name, concurrency);
    this.cancellations = cancellations;
  }

  override onActiveRequestCanceled({ tile }: TileRequest): void {
    const { varnix, id } = tile.tree;
    let trees = this.canceled.get(varnix);
    if (!trees) {
      trees = new Map();
      this.canceled.set(varnix, trees);
    }
    const contentIds = trees.get(id);
    if (contentIds) contentIds.add(tile.contentId);
    else trees.set(id, new Set([tile.contentId]));
  }

  override processCancellations(): void {
    for (const [varnix, trees] of this.canceled) {
      const list = [...trees].map(([treeId, contentIds]) => ({ treeId, contentIds: [...contentIds] }));
      for (const { contentIds } of list) this._statistics.totalAbortedRequests += contentIds.length;
      // A failure costs no more than tiles that are made in vain.
      this.cancellations.cancelTileContentRequests(varnix.getRpcProps(), list).catch(() => {});
    }
    this.canceled.clear();
  }

  override onVarnixClosed(varnix: VarnixConnection): void {
    this.canceled.delete(varnix);
  }
}

/** The graphics of single elements, which the backend makes. Their tiles' content ids are those of the requests. */
class ElementGraphicsChannel extends TileRequestChannel {
  private readonly cancellations: TileRequestCancellations | undefined;
  private readonly canceled = new Map<VarnixConnection, string[]>();

  constructor(name: string, concurrency: number, cancellations: TileRequestCancellations | undefined) {
    super(name, concurrency);
    this.cancellations = cancellations;
  }

  override onActiveRequestCanceled({ tile }: TileRequest): void {
    const ids = this.canceled.get(tile.tree.varnix);
    if (ids) ids.push(tile.contentId);
    else this.canceled.set(tile.tree.varnix, [tile.contentId]);
  }

  override processCancellations(): void {
    for (const [varnix, ids] of this.canceled) {
      this._statistics.totalAbortedRequests += ids.length;
      this.cancellations?.cancelElementGraphicsRequests(varnix.key, ids).catch(() => {});
    }
    this.canceled.clear();
  }

  override onVarnixClosed(varnix: VarnixConnection): void {
    this.canceled.delete(varnix);
  }
}

/** Finished tiles from a store. Those that it doesn't have are asked of the backend. */
class CloudStorageCacheChannel extends ModelTileChannel {
  private readonly requestCached: (tile: Tile) => Promise<Uint8Array | undefined>;
  private readonly fallback: TileRequestChannel;

  constructor(
    name: string,
    concurrency: number,
    requestCached: (tile: Tile) => Promise<Uint8Array | undefined>,
    fallback: TileRequestChannel,
  ) {
    super(name, concurrency);
    this.requestCached = requestCached;
    this.fallback = fallback;
  }

  override requestContent(tile: Tile): Promise<TileResponse> {
    return this.requestCached(tile);
  }

  override onNoContent({ tile }: TileRequest): boolean {
    tile.requestChannel = this.fallback;
    this._statistics.totalCacheMisses++;
    return true;
  }
}

/** The channels for the tiles of models. */
export class VarnixTileRequestChannels implements Iterable<TileRequestChannel> {
  /** For requests that make the backend create tiles. */
  readonly rpc: TileRequestChannel;
  /** Fetches finished tiles from a store; absent if there is none. */
  readonly cloudStorage: TileRequestChannel | undefined;
  /** Knows which tiles show nothing; absent if that isn't wanted. */
  private readonly metadataCache: VarnixTileMetadataCacheChannel | undefined;

  constructor(options: TileRequestChannelsOptions) {
    const { rpcConcurrency, cacheConcurrency, cancellations, requestCachedTileContent } = options;
    const rpcName = "daxeljs-tile-rpc";
    const rpc = cancellations
      ? new VarnixTileChannel(rpcName, rpcConcurrency, cancellations)
      : new ModelTileChannel(rpcName, rpcConcurrency);
    const cacheName = "daxeljs-cloud-cache";
    const cloudStorage =
      requestCachedTileContent &&
      new CloudStorageCacheChannel(cacheName, cacheConcurrency, requestCachedTileContent, rpc);
    this.rpc = rpc;
    this.cloudStorage = cloudStorage;
    if (!options.cacheMetadata) return;
    this.metadataCache = new VarnixTileMetadataCacheChannel("daxeljs-metadata-cache", cacheConcurrency);
    rpc.metadataCache = this.metadataCache;
    if (cloudStorage) cloudStorage.metadataCache = this.metadataCache;
  }

  setRpcConcurrency(concurrency: number): void {
    this.rpc.concurrency = concurrency;
  }

  getChannelForTile(tile: Tile): TileRequestChannel {
    if (tile.requestChannel) return tile.requestChannel;
    if (this.metadataCache?.getCachedContent(tile)) return this.metadataCache;
    return this.cloudStorage ?? this.rpc;
  }

  /** Returns the content of a tile that is known to show nothing. */
  getCachedContent(tile: Tile): TileContent | undefined {
    return this.metadataCache?.getCachedContent(tile)?.content;
  }

  *[Symbol.iterator](): Iterator<TileRequestChannel> {
    yield this.rpc;
    if (this.cloudStorage) yield this.cloudStorage;
    if (this.metadataCache) yield this.metadataCache;
  }
}

/** How many requests a browser sends to one host at a time. */
const httpConcurrency = 6;

/** All channels, by their names. */
export class TileRequestChannels implements Iterable<TileRequestChannel> {
  readonly varnixChannels: VarnixTileRequestChannels;
  readonly elementGraphics: TileRequestChannel;
  private readonly channels = new Map<string, TileRequestChannel>();

  constructor(options: TileRequestChannelsOptions) {
    this.varnixChannels = new VarnixTileRequestChannels(options);
    const { rpcConcurrency, cancellations } = options;
    this.elementGraphics = new ElementGraphicsChannel("daxeljs-element-graphics-rpc", rpcConcurrency, cancellations);
    for (const channel of [...this.varnixChannels, this.elementGraphics]) this.add(channel);
  }

  get size(): number {
    return this.channels.size;
  }

  get(name: string): TileRequestChannel | undefined {
    return this.channels.get(name);
  }

  has(channel: TileRequestChannel): boolean {
    return this.channels.get(channel.name) === channel;
  }

  /** Adds a channel. Throws if there is another one of its name. */
  add(channel: TileRequestChannel): void {
    if (this.channels.has(channel.name)) throw new Error(`There is a tile request channel "${channel.name}" already`);
    this.channels.set(channel.name, channel);
  }

  /** Returns the channel of this name for content that is fetched by HTTP, made when it is first asked for. */
  getForHttp(name: string): TileRequestChannel {
    let channel = this.channels.get(name);
    if (!channel) {
      channel = new TileRequestChannel(name, httpConcurrency);
      this.channels.set(name, channel);
    }
    return channel;
  }

  /** The sums over all channels. */
  get statistics(): TileRequestChannelStatistics {
    const sum = new TileRequestChannelStatistics();
    for (const channel of this) channel.statistics.addTo(sum);
    return sum;
  }

  beginPass(): void {
    for (const channel of this) channel.beginPass();
  }

  process(): void {
    for (const channel of this) channel.process();
  }

  onVarnixClosed(varnix: VarnixConnection): void {
    for (const channel of this) channel.onVarnixClosed(varnix);
  }

  onShutDown(): void {
    for (const channel of this) channel.cancelAll();
  }

  [Symbol.iterator](): Iterator<TileRequestChannel> {
    return this.channels.values();
  }
}
