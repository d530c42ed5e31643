import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { RpcOperation } from "#common/rpc/RpcOperation.ts";
import { RpcResponseCacheControl } from "#common/rpc/RpcOperationPolicy.ts";
import type { EdgeOptions } from "#common/tile/EdgeOptions.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type {
  ElementGraphicsRequestProps,
  TileContentRequestProps,
  VarnixTileTreeProps,
} from "#common/tile/TileProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { type TileTreeOwner, TileTreeRegistry } from "#frontend/connection/TileTreeRegistry.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { DisclosedTileTreeSet } from "./DisclosedTileTreeSet.ts";
import { GraphicsTimeSlices } from "./GraphicsTimeSlices.ts";
import { LeastRecentlyUsedTiles } from "./LeastRecentlyUsedTiles.ts";
import { MotionDetail } from "./MotionDetail.ts";
import { SceneUpdates } from "./SceneUpdates.ts";
import type { Tile } from "./Tile.ts";
import { TileRequest } from "./TileRequest.ts";
import type { TileRequestChannelStatistics } from "./TileRequestChannel.ts";
import { type TileRequestCancellations, TileRequestChannels } from "./TileRequestChannels.ts";
import type { TileStorage } from "./TileStorage.ts";
import type { TileTree } from "./TileTree.ts";
import { TileTreePropsRequests } from "./TileTreePropsRequests.ts";
import type { TileUsageMarker } from "./TileUsageMarker.ts";
import { isSceneViewport, type TileUser } from "./TileUser.ts";
import { type ReadonlyTileUserSet, UniqueTileUserSets } from "./TileUserSet.ts";

/** How much graphics memory tiles may take: a name for a usual amount, or bytes. */
export type GpuMemoryLimit = "none" | "default" | "aggressive" | "relaxed" | number;
type NamedMemoryLimits = Readonly<Record<"default" | "aggressive" | "relaxed", number>>;

export interface TileAdminOptions {
  /** Tells the backend which tile requests were cancelled. Absent: the page's connection to it does, if there is one. */
  readonly cancellations?: TileRequestCancellations;
  /** A store that the backend puts finished tiles into. Absent: tiles come from the backend. */
  readonly tileStorage?: TileStorage;
  /** How many tiles the backend is asked for at once. */
  readonly rpcConcurrency?: number;
  /** How many tiles `tileStorage` is asked for at once. */
  readonly cacheConcurrency?: number;
  /** Whether tiles that turned out to show nothing are remembered, and not asked for again; by default true. */
  readonly cacheTileMetadata?: boolean;
  readonly maxActiveTileTreePropsRequests?: number;
  /** After how long the backend is asked again for what it is still working on; 1 second unless given. */
  readonly retryInterval?: QoDuration;
  readonly gpuMemoryLimit?: GpuMemoryLimit;
  readonly isMobile?: boolean;
  readonly edgeOptions?: EdgeOptions;
  readonly disablePolyfaceDecimation?: boolean;
  /** Tiles whose curves are this precise, in metres, aren't refined any further; 0 for no limit. */
  readonly minimumSpatialTolerance?: number;
  readonly defaultTileSizeModifier?: number;
  /** After how long unused tiles are freed; 20 seconds unless given. */
  readonly tileExpirationTime?: QoDuration;
  /** After how long trees that aren't drawn are freed; 5 minutes unless given. */
  readonly tileTreeExpirationTime?: QoDuration;
  /** The key for terrain of the world. */
  readonly orreryIonKey?: string;
}

/** The tiles that one user uses. */
export interface SelectedAndReadyTiles {
  readonly ready: Set<Tile>;
  readonly selected: Set<Tile>;
  /** Counts of tiles that are loaded by others than the tile administrator. */
  readonly external: { selected: number; requested: number; ready: number };
}

const megabyte = 1024 * 1024;
/** Which part of the memory limit may be taken when tiles are loaded ahead of need. */
const preloadShare = 0.75;
/** How long no requests are sent if no frame is drawn, in milliseconds. */
const maxPause = 1000;
/**
 * How many tiles the backend is asked for at once: enough for its threads while the page draws a frame. With more, tiles come that
 * are no longer needed once the others are there, and make frames slower.
 */
const defaultRpcConcurrency = 40;
/** How often the memory of tiles is measured, in milliseconds. */
const memoryUpdateInterval = 1000;

/**
 * Loads tiles for all users: each names the tiles that it wants, `process` sends the most urgent requests, and content
 * that isn't used is freed when memory runs short.
 */
export class TileAdmin {
  /** How much graphics memory tiles may take on phones and tablets, and below on other machines. */
  static readonly mobileGpuMemoryLimits: NamedMemoryLimits = {
    default: 200 * megabyte,
    aggressive: 75 * megabyte,
    relaxed: 500 * megabyte,
  };
  static readonly nonMobileGpuMemoryLimits: NamedMemoryLimits = {
    default: 400 * megabyte,
    aggressive: 150 * megabyte,
    relaxed: 1200 * megabyte,
  };

  /** Raised when the content of a tile has been loaded. */
  readonly onTileLoad = new QoEvent<(tile: Tile) => void>();
  /** Raised when a tree has been loaded, or turned out to be missing. */
  readonly onTileTreeLoad = new QoEvent<(owner: TileTreeOwner) => void>();
  /** Raised when the children of a tile are known, or can't be found out. */
  readonly onTileChildrenLoad = new QoEvent<(tile: Tile) => void>();

  readonly channels: TileRequestChannels;
  /** Spreads the making of graphics over frames. */
  readonly graphicsTimeSlices = new GraphicsTimeSlices();
  /** Tells users of new tiles. */
  readonly sceneUpdates = new SceneUpdates();
  /** Lowers the detail of views that move on slow machines. */
  readonly motionDetail = new MotionDetail();
  readonly edgeOptions: EdgeOptions;
  readonly disablePolyfaceDecimation: boolean;
  readonly minimumSpatialTolerance: number;
  /** Opens the assets of the Orrery service. It may come after the start. */
  orreryIonKey: string | undefined;
  readonly isMobile: boolean;
  /** How many times coarser than usual the tiles of viewports are that have no modifier of their own. */
  defaultTileSizeModifier: number;

  private readonly tileStorage: TileStorage | undefined;
  private readonly retryInterval: QoDuration;
  /** After how long unused tiles are freed. */
  readonly tileExpirationTime: QoDuration;
  private readonly tileTreeExpirationTime: QoDuration;
  private nextPruneTime: QoTimePoint;
  private nextPurgeTime: QoTimePoint;

  private readonly users = new Set<TileUser>();
  private readonly requestedTiles = new Map<TileUser, Set<Tile>>();
  private readonly usedTiles = new Map<TileUser, SelectedAndReadyTiles>();
  private readonly usedMarkers = new Map<TileUser, Set<TileUsageMarker>>();
  private readonly uniqueUserSets = new UniqueTileUserSets();
  private readonly lruTiles = new LeastRecentlyUsedTiles();
  private lastMemoryUpdate = 0;
  private readonly treePropsRequests: TileTreePropsRequests;
  private readonly removeListeners: (() => void)[];
  private _gpuMemoryLimit: GpuMemoryLimit = "none";
  private maxTotalTileContentBytes: number | undefined;
  private totalElidedTiles = 0;
  private areRpcPoliciesSet = false;
  private pauseEnd = 0;

  constructor(options: TileAdminOptions = {}) {
    this.tileStorage = options.tileStorage;
    this.edgeOptions = options.edgeOptions ?? { type: "compact", smooth: false };
    this.disablePolyfaceDecimation = options.disablePolyfaceDecimation ?? false;
    this.minimumSpatialTolerance = options.minimumSpatialTolerance ?? 0;
    this.defaultTileSizeModifier = options.defaultTileSizeModifier ?? 1;
    this.orreryIonKey = options.orreryIonKey;
    this.isMobile = options.isMobile ?? isMobileDevice();
    this.gpuMemoryLimit = options.gpuMemoryLimit ?? "default";
    this.retryInterval = options.retryInterval ?? QoDuration.fromSeconds(1);
    this.tileExpirationTime = options.tileExpirationTime ?? QoDuration.fromSeconds(20);
    this.tileTreeExpirationTime = options.tileTreeExpirationTime ?? QoDuration.fromSeconds(300);
    this.nextPruneTime = QoTimePoint.fromNow(this.tileExpirationTime);
    this.nextPurgeTime = QoTimePoint.fromNow(this.tileTreeExpirationTime);
    this.channels = new TileRequestChannels({
      rpcConcurrency: options.rpcConcurrency ?? defaultRpcConcurrency,
      cacheConcurrency: options.cacheConcurrency ?? 20,
      cacheMetadata: options.cacheTileMetadata ?? true,
      cancellations: options.cancellations ?? (IpcApp.isValid ? IpcApp.appFunctionIpc : undefined),
      requestCachedTileContent: this.tileStorage && ((tile) => this.requestCachedTileContent(tile)),
    });
    this.treePropsRequests = new TileTreePropsRequests(options.maxActiveTileTreePropsRequests ?? 10);
    this.removeListeners = [
      VarnixConnection.onClose.addListener((varnix) => this.onVarnixClosed(varnix)),
      TileTreeRegistry.onTreeLoad.addListener((owner) => this.onTreeLoaded(owner)),
    ];
  }

  /** Counts of all channels together, and of the administrator. */
  get statistics(): TileRequestChannelStatistics & {
    readonly totalElidedTiles: number;
    readonly numActiveTileTreePropsRequests: number;
    readonly numPendingTileTreePropsRequests: number;
  } {
    return Object.assign(this.channels.statistics, {
      totalElidedTiles: this.totalElidedTiles,
      numActiveTileTreePropsRequests: this.treePropsRequests.numActive,
      numPendingTileTreePropsRequests: this.treePropsRequests.numPending,
    });
  }

  /** The graphics memory that the content of tiles takes, in bytes. */
  get totalTileContentBytes(): number {
    return this.lruTiles.totalBytes;
  }

  /** Whether there is memory for tiles that no view shows yet: near the limit they would be freed, and reloaded. */
  get hasRoomToPreload(): boolean {
    const { maxTotalTileContentBytes: limit } = this;
    return limit === undefined || this.totalTileContentBytes < preloadShare * limit;
  }

  get gpuMemoryLimit(): GpuMemoryLimit {
    return this._gpuMemoryLimit;
  }

  /** A name that is not known counts as "none". */
  set gpuMemoryLimit(limit: GpuMemoryLimit) {
    if (limit === this._gpuMemoryLimit) return;
    const limits = this.isMobile ? TileAdmin.mobileGpuMemoryLimits : TileAdmin.nonMobileGpuMemoryLimits;
    if (typeof limit === "number") {
      this._gpuMemoryLimit = this.maxTotalTileContentBytes = Math.max(0, limit);
    } else if (Object.hasOwn(limits, limit)) {
      this._gpuMemoryLimit = limit;
      this.maxTotalTileContentBytes = limits[limit as keyof NamedMemoryLimits];
    } else {
      this._gpuMemoryLimit = "none";
      this.maxTotalTileContentBytes = undefined;
    }
  }

  // Users

  /** Makes a user known. A viewport stays registered until it is disposed of, whatever connection it shows. */
  registerUser(user: TileUser): void {
    this.users.add(user);
  }

  isRegistered(user: TileUser): boolean {
    return this.users.has(user);
  }

  /** Gives up all that a user asked for. */
  forgetUser(user: TileUser): void {
    this.onUserVarnixClosed(user);
    this.motionDetail.forget(user);
    this.users.delete(user);
  }

  /** Replaces the tiles that a user wants loaded. `process` turns them into requests. */
  requestTiles(user: TileUser, tiles: ReadonlySet<Tile>): void {
    this.users.add(user);
    this.requestedTiles.set(user, new Set(tiles));
  }

  /** Adds a tile to those that a user wants loaded. */
  requestTile(user: TileUser, tile: Tile): void {
    const tiles = this.requestedTiles.get(user);
    if (tiles) tiles.add(tile);
    else this.requestedTiles.set(user, new Set([tile]));
  }

  /** How many tiles a user waits for. */
  getNumRequestsForUser(user: TileUser): number {
    let count = 0;
    for (const tile of this.requestedTiles.get(user) ?? []) if (!isSettled(tile)) count++;
    return count;
  }

  /** Returns the tiles that a user waits for. */
  getRequestedTilesForUser(user: TileUser): readonly Tile[] {
    return [...(this.requestedTiles.get(user) ?? [])].filter((tile) => !isSettled(tile));
  }

  getTilesForUser(user: TileUser): SelectedAndReadyTiles | undefined {
    return this.usedTiles.get(user);
  }

  /** Notes which tiles a user uses. Keeps the `ready` set if it is the user's first. */
  addTilesForUser(user: TileUser, selected: Iterable<Tile>, ready: Set<Tile>, touched: Iterable<Tile>): void {
    this.lruTiles.markUsed(user.tileUserId, touched);
    this.lruTiles.markUsed(user.tileUserId, selected);
    this.lruTiles.markUsed(user.tileUserId, ready);
    if (isSceneViewport(user)) this.motionDetail.noteScene(user, this.lruTiles.sumBytes(ready));
    const tiles = this.usedTiles.get(user);
    if (tiles) {
      for (const tile of selected) tiles.selected.add(tile);
      for (const tile of ready) tiles.ready.add(tile);
    } else {
      const external = { selected: 0, requested: 0, ready: 0 };
      this.usedTiles.set(user, { ready, selected: new Set(selected), external });
    }
  }

  /** Counts tiles for a user that are loaded by others. */
  addExternalTilesForUser(user: TileUser, statistics: SelectedAndReadyTiles["external"]): void {
    const tiles = this.usedTiles.get(user);
    if (!tiles) {
      this.usedTiles.set(user, { ready: new Set(), selected: new Set(), external: { ...statistics } });
      return;
    }
    tiles.external.selected += statistics.selected;
    tiles.external.requested += statistics.requested;
    tiles.external.ready += statistics.ready;
  }

  /** Notes that a user uses no tiles, before it says again which it does. */
  clearTilesForUser(user: TileUser): void {
    this.usedTiles.delete(user);
    this.lruTiles.clearUser(user.tileUserId);
  }

  isTileInUse(marker: TileUsageMarker): boolean {
    for (const markers of this.usedMarkers.values()) if (markers.has(marker)) return true;
    return false;
  }

  markTileUsed(marker: TileUsageMarker, user: TileUser): void {
    const markers = this.usedMarkers.get(user);
    if (markers) markers.add(marker);
    else this.usedMarkers.set(user, new Set([marker]));
  }

  /** Notes that a user has marked no tiles, before it marks them again. */
  clearUsageForUser(user: TileUser): void {
    this.usedMarkers.delete(user);
  }

  /** Returns the shared set of `users` together with `user`. */
  getTileUserSet(user: TileUser, users?: ReadonlyTileUserSet): ReadonlyTileUserSet {
    return this.uniqueUserSets.getTileUserSet(user, users);
  }

  // Requests

  /** Sends no requests until the next frame is drawn, when `resumeRequests` has to be called. */
  pauseRequests(): void {
    // A hidden window draws none.
    if (globalThis.document?.visibilityState === "visible") this.pauseEnd = performance.now() + maxPause;
  }

  resumeRequests(): void {
    if (this.pauseEnd === 0) return;
    this.pauseEnd = 0;
    this.process();
  }

  /** Sends the most urgent requests, cancels those that aren't wanted any longer, and frees memory. Called once a frame. */
  process(): void {
    if (performance.now() < this.pauseEnd) return;
    this.channels.beginPass();
    // Requests share these sets: empty, they tell which requests nobody renews below.
    this.uniqueUserSets.clearAll();
    for (const [user, tiles] of this.requestedTiles) {
      if (user.varnix.isOpen) this.processRequests(user, tiles);
    }
    this.channels.process();
    if (performance.now() - this.lastMemoryUpdate > memoryUpdateInterval) {
      this.lastMemoryUpdate = performance.now();
      this.lruTiles.update();
    }
    if (this.maxTotalTileContentBytes !== undefined) this.lruTiles.freeMemory(this.maxTotalTileContentBytes);
    this.pruneAndPurge();
  }

  private processRequests(user: TileUser, tiles: Set<Tile>): void {
    for (const tile of tiles) {
      const { request } = tile;
      if (request) {
        if (request.isQueued && request.users.isEmpty) request.channel.append(request);
        request.addUser(user);
      } else if (isSettled(tile)) {
        tiles.delete(tile);
      } else {
        tile.request = new TileRequest(tile, user);
        tile.request.channel.append(tile.request);
      }
    }
  }

  /** Asks the backend for what it knows of a tree. Only some requests run at a time. */
  requestTileTreeProps(varnix: VarnixConnection, treeId: string): Promise<VarnixTileTreeProps> {
    this.initializeRpc();
    const client = getClient(varnix);
    return this.treePropsRequests.add(varnix, () => client.requestTileTreeProps(varnix.getRpcProps(), treeId));
  }

  /**
   * Fetches the content of a tile whose tree isn't known yet. `undefined` when it has to be asked for in the usual way, as
   * after a failure.
   */
  async requestContentAhead(
    varnix: VarnixConnection,
    treeId: string,
    contentId: string,
  ): Promise<Uint8Array | undefined> {
    if (this.tileStorage) return undefined;
    this.initializeRpc();
    const client = getClient(varnix);
    try {
      return await client.retrieveTileContent(varnix.getRpcProps(), { treeId, contentId, guid: "" });
    } catch {
      return undefined;
    }
  }

  /** How many trees are waited for until others are there. */
  get numWaitingTrees(): number {
    return this.treePropsRequests.numPending;
  }

  getTileRequestProps(tile: Tile): TileContentRequestProps & { readonly tokenProps: VarnixRpcProps } {
    const { tree } = tile;
    const tokenProps = tree.varnix.getRpcProps();
    const geometryId = tree.geometryGuid ?? (tokenProps.changeset?.id || "first");
    const guid = tree.contentIdQualifier ? `${geometryId}_${tree.contentIdQualifier}` : geometryId;
    return { tokenProps, treeId: tree.id, contentId: tile.contentId, guid };
  }

  /** Fetches the content of a tile from the store of finished tiles; `undefined` if it isn't there or there is no store. */
  async requestCachedTileContent(tile: Tile): Promise<Uint8Array | undefined> {
    const { varnix } = tile.tree;
    if (!varnix.varnixId) throw new Error("Provided Varnix has no varnixId");
    const { tokenProps, treeId, contentId, guid } = this.getTileRequestProps(tile);
    return this.tileStorage?.downloadTile(tokenProps, varnix.varnixId, varnix.changeset?.id, treeId, contentId, guid);
  }

  /** Makes the backend create the content of a tile, and fetches it. */
  async generateTileContent(tile: Tile): Promise<Uint8Array> {
    this.initializeRpc();
    const client = getClient(tile.tree.varnix);
    const { request } = tile;
    const { tokenProps, ...props } = this.getTileRequestProps(tile);
    // Without a store the backend sends the content once it is made: asking whether it is made would only take longer.
    if (!this.tileStorage) return client.retrieveTileContent(tokenProps, props);
    const source = await client.generateTileContent(tokenProps, props.treeId, props.contentId, props.guid);
    // The bytes of a cancelled request aren't used.
    if (request?.isCanceled) return new Uint8Array();
    if (source === TileContentSource.Backend) return client.retrieveTileContent(tokenProps, props);
    if (source !== TileContentSource.ExternalCache) {
      throw new VarnixError(CorvaneStatus.ERROR, "Invalid response from RPC backend");
    }
    const stored = await this.requestCachedTileContent(tile);
    if (stored) return stored;
    throw new VarnixError(VarnixStatus.NoContent, "Failed to fetch generated tile from external cache");
  }

  /** Asks the backend for the graphics of one element, or of geometry that isn't saved. `readElementGraphics` reads them. */
  async requestElementGraphics(
    varnix: VarnixConnection,
    props: ElementGraphicsRequestProps,
  ): Promise<Uint8Array | undefined> {
    this.initializeRpc();
    const edgeType = props.edgeType ?? (this.edgeOptions.type === "non-indexed" ? 1 : 2);
    return getClient(varnix).requestElementGraphics(varnix.getRpcProps(), {
      quantizePositions: false,
      useAbsolutePositions: false,
      ...props,
      ...(props.omitEdges ? {} : { edgeType }),
    });
  }

  /** Sets how calls for tiles are repeated and kept. */
  initializeRpc(): void {
    if (this.areRpcPoliciesSet) return;
    this.areRpcPoliciesSet = true;
    const retryInterval = () => this.retryInterval.milliseconds;
    RpcOperation.lookup(VarnixTileRpcInterface, "requestTileTreeProps").policy.retryInterval = retryInterval;
    const { policy } = RpcOperation.lookup(VarnixTileRpcInterface, "generateTileContent");
    policy.retryInterval = retryInterval;
    policy.allowResponseCaching = () => RpcResponseCacheControl.Immutable;
  }

  // What tiles, trees and the graphics card report

  /** Reloads tiles that were only on the graphics card, and redraws all views. */
  onGraphicsLost(): void {
    for (const tile of [...this.lruTiles]) tile.onGraphicsLost();
    for (const user of this.users) {
      user.invalidateScene();
      if (isSceneViewport(user)) user.onTilesChosen?.();
    }
  }

  onTilesElided(count: number): void {
    this.totalElidedTiles += count;
  }

  onTileContentLoaded(tile: Tile): void {
    if (tile.hasGraphics) this.lruTiles.add(tile);
    this.onTileLoad.raiseEvent(tile);
  }

  onTileContentDisposed(tile: Tile): void {
    this.lruTiles.drop(tile);
  }

  /**
   * Adds a listener that gets the connection whenever tiles or a tree were loaded. Returns a function that removes it.
   */
  addLoadListener(callback: (varnix: VarnixConnection) => void): () => void {
    const onTile = (tile: Tile) => callback(tile.tree.varnix);
    const removers = [
      this.onTileLoad.addListener(onTile),
      this.onTileChildrenLoad.addListener(onTile),
      this.onTileTreeLoad.addListener((owner) => callback(owner.varnix)),
    ];
    return () => {
      for (const remove of removers) remove();
    };
  }

  private onTreeLoaded(owner: TileTreeOwner): void {
    this.onTileTreeLoad.raiseEvent(owner);
    this.notifyUsersOfTree(owner);
  }

  /** Notifies all who may draw a tree that it has changed. */
  notifyUsersOfTree({ varnix }: { readonly varnix: VarnixConnection }): void {
    this.sceneUpdates.notify(
      [...this.users].filter((user) => user.varnix === varnix),
      true,
    );
  }

  // Memory

  /** Frees tiles and trees that have not been used for some time, if that is due. */
  pruneAndPurge(): void {
    const now = QoTimePoint.now();
    const needsPrune = this.nextPruneTime.before(now);
    const needsPurge = this.nextPurgeTime.before(now);
    if (!needsPrune && !needsPurge) return;
    const trees = new DisclosedTileTreeSet();
    const treesByVarnix = new Map<VarnixConnection, Set<TileTree>>();
    for (const user of this.users) {
      if (!user.varnix.isOpen) continue;
      trees.disclose(user);
      treesByVarnix.set(user.varnix, new Set());
    }
    if (needsPrune) {
      for (const tree of trees) tree.prune();
      this.nextPruneTime = now.plus(this.tileExpirationTime);
    }
    if (!needsPurge) return;
    for (const tree of trees) {
      const treesInUse = treesByVarnix.get(tree.varnix);
      if (treesInUse) treesInUse.add(tree);
      else treesByVarnix.set(tree.varnix, new Set([tree]));
    }
    const olderThan = now.minus(this.tileTreeExpirationTime);
    for (const [varnix, treesInUse] of treesByVarnix) varnix.tiles.purge(olderThan, treesInUse);
    this.nextPurgeTime = now.plus(this.tileTreeExpirationTime);
  }

  private onVarnixClosed(varnix: VarnixConnection): void {
    for (const user of this.users) if (user.varnix === varnix) this.onUserVarnixClosed(user);
    this.treePropsRequests.abandon(varnix);
    this.channels.onVarnixClosed(varnix);
  }

  /** Gives up what a user asked for, unless others want it too. */
  onUserVarnixClosed(user: TileUser): void {
    this.clearUsageForUser(user);
    this.clearTilesForUser(user);
    for (const { request } of this.requestedTiles.get(user) ?? []) {
      if (request?.users.length === 1 && request.users.get(0) === user) request.channel.cancel(request);
    }
    this.requestedTiles.delete(user);
    this.uniqueUserSets.remove(user);
  }

  onShutDown(): void {
    for (const remove of this.removeListeners.splice(0)) remove();
    this.channels.onShutDown();
    this.treePropsRequests.abandon();
    this.graphicsTimeSlices.dispose();
    this.requestedTiles.clear();
    this.uniqueUserSets.clear();
    this.usedMarkers.clear();
    this.usedTiles.clear();
    this.users.clear();
    this.lruTiles.dispose();
  }
}

/** Whether nothing more will come of a tile. */
function isSettled(tile: Tile): boolean {
  return tile.isReady || tile.isNotFound || tile.isAbandoned;
}

function getClient(varnix: VarnixConnection): VarnixTileRpcInterface {
  return VarnixTileRpcInterface.getClientForRouting(varnix.routingContext.token);
}

/** Whether the page runs on a phone or tablet, which share their memory with the graphics. */
function isMobileDevice(): boolean {
  return /Android|iPhone|iPad|Mobi/.test(globalThis.navigator?.userAgent ?? "");
}
