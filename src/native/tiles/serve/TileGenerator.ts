import { availableParallelism } from "node:os";
import { BatchType } from "#common/render/BatchType.ts";
import type { SnapRequestProps, SnapResponseProps } from "#common/rpc/model/SnapRequestProps.ts";
import { ContentIdProvider, parseContentId } from "#common/tile/ContentIdProvider.ts";
import { computeChildTileProps, defaultTileScreenSize } from "#common/tile/childTiles.ts";
import { ContentFlags, contentFlagsFromId, defaultTileOptions } from "#common/tile/TileOptions.ts";
import type { ElementGraphicsRequestProps, VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { TreeOutline } from "#common/tile/TreeOutline.ts";
import { parseVarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { VxtlHeader, vxtlVersion } from "#common/tile/VxtlHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Range3dProps } from "#geometry/foundation/XYZProps.ts";
import type { UnsavedElements } from "#native/geometry/unsavedElements.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { CancelToken } from "#native/threads/CancelToken.ts";
import { idlePriority, largeHeap, ThreadPool } from "#native/threads/ThreadPool.ts";
import type { SharedWork } from "#native/tiles/bodies/LargeMesh.ts";
import type { StageShare } from "#native/tiles/bodies/MeshStage.ts";
import { hasLevels, type StreamWork } from "#native/tiles/bodies/StreamWork.ts";
import type { PieceRecord } from "#native/tiles/build/PieceRecorder.ts";
import { computePixelSize } from "#native/tiles/build/TileContents.ts";
import { DraftedMeshes } from "./DraftedMeshes.ts";
import { RecentTiles } from "./RecentTiles.ts";
import { type IdRange, joinRanges, type LargeElement, readQualifier, type TileModel } from "./readTileModel.ts";
import { isFirstTileCrowded, readElementRow, type TileSelection } from "./TileReader.ts";
import { TileView } from "./TileView.ts";
import { findTileStore, notePageFlags, type TileStoreProps } from "./tileCacheFolder.ts";
import { computeRootRange, findTileRange, findTreeRange, isFirstTile } from "./tileRange.ts";
import type { DraftRequest, GeneratedTile, TileTaskRequest, TileTaskResults, UnpreparedTile } from "./tileTasks.ts";
import { ViewTiles } from "./ViewTiles.ts";

const threadCount = Math.max(1, Math.min(4, availableParallelism() - 1));

/** The threads that make the tiles of all open models. */
export const tileThreads = new ThreadPool({
  script: { source: "native/tiles/serve/tileThread.ts", bundle: "threads/tiles.js" },
  size: threadCount,
  maxHeap: largeHeap,
  // With less, threads spend more time on collecting; with more, they only take more memory.
  maxYoungHeap: 16,
});

const cache = new RecentTiles();

/** A first tile that is only good for fewer pixels doesn't satisfy any view. */
const minRootPixels = 128;

/** With fewer bytes in large streams, threads prepare all of them while one makes the model. */
const minDraftedSize = 4 * 2 ** 20;

/** In bytes: large streams that take less together are kept in memory from their drafts until their meshes are prepared. */
const maxReadSize = 64 * 2 ** 20;

/** The first tile begins before the drafts that it shows: other threads make those meanwhile. */
const firstTilePriority = -2;
/** Threads end the tile that they make together before they begin others. */
const piecesPriority = -0.5;

/** How much sooner than a tile the levels of detail are made that it needs. */
const levelPriority = 0.25;

/** For tiles that nobody has asked for yet. */
const aheadPriority = 1;
/** Comes after all that somebody waits for, and after tiles that are made ahead. */
const restPriority = 2;
/** How many large meshes are prepared at once while nobody waits for them. */
const restCount = Math.max(1, threadCount - 2);

/** Whether a thread may wait for drafts: if all did, nobody would make them. */
let mayWaitForDrafts = threadCount > 1;

/** Whether threads make a first tile together. Of many models, each thread makes others meanwhile: that takes less in all. */
let isSharingTile = false;

/** How many tiles of a model are made before somebody opens it: for nearly all, all that its first view shows. */
const maxPreparedTiles = 200;

type ContentRequest = TileTaskRequest & { readonly kind: "content" };

interface RunningTile {
  readonly token: CancelToken;
  readonly treeId: string;
  /** Whether it is made ahead, and nobody has asked for it yet. */
  isAhead: boolean;
  tile: Promise<GeneratedTile | undefined> | undefined;
  /** The GUID of the state of the model that it shows; `undefined` until a thread has been asked for it. */
  guid: string | undefined;
}

/** The generators in use, keyed by the paths of their files. */
const generators = new Map<string, TileGenerator>();

/** Makes the tiles of one model file, of what is saved in it. All who have the file open share it. */
export class TileGenerator {
  private readonly path: string;
  private readonly store: TileStoreProps | undefined;
  private userCount = 0;
  /** Whether nobody waits for the tiles. */
  private isIdle = true;
  private isClosed = false;
  /** Keyed by the ids of models. */
  private readonly models = new Map<Id64String, Promise<TileModel>>();
  /** Meshes of models that are opened for the first time, keyed by model id. */
  private readonly draftedMeshes = new Map<Id64String, DraftedMeshes>();
  /** Keyed by model id, while what the first tiles don't need is made. */
  private readonly finishing = new Map<Id64String, Promise<void>>();
  /** What is left to do for large meshes of which there are drafts, by their elements. */
  private readonly begunMeshes = new Map<Id64String, Promise<SharedWork | undefined>>();
  /** The tiles that are being made, keyed by tree and content id. */
  private readonly running = new Map<string, RunningTile>();

  /** Graphics that are being made, by the ids of their requests. */
  private readonly runningGraphics = new Map<string, CancelToken>();

  private constructor(path: string) {
    this.path = path;
    this.store = findTileStore(path);
  }

  /**
   * The generator of a file. Each user closes it once.
   * @param isIdle whether its work can wait until threads are idle
   */
  static open(path: string, isIdle = false): TileGenerator {
    const generator = generators.get(path) ?? new TileGenerator(path);
    generators.set(path, generator);
    generator.userCount++;
    if (!isIdle && generator.isIdle) {
      generator.isIdle = false;
      tileThreads.hurry(path);
    }
    return generator;
  }

  /** Starts the threads, so that they are there when the first tree is asked for. */
  prepare(): void {
    tileThreads.start();
  }

  /** Begins to read models whose trees will be asked for soon. */
  prepareModels(modelIds: Iterable<Id64String>): void {
    // What fails does so again, and is reported, when the tree is asked for.
    for (const modelId of modelIds) this.readModel(modelId, false).catch(() => {});
    // Another thread opens the file meanwhile: one answers with the tree then, the other with its first tile.
    this.run({ kind: "open", store: this.store }, -1).catch(() => {});
  }

  /** The tree behind an id. Throws for a malformed one. */
  async requestTileTreeProps(treeId: string): Promise<VarnixTileTreeProps> {
    const { modelId, treeId: tree } = parseVarnixTileTreeId(treeId);
    // A tree is asked for when a view opens, or when the model has changed.
    const { model, outline } =
      tree.type === BatchType.Primary
        ? await this.readOutlined(modelId)
        : { model: await this.readModel(modelId, true), outline: undefined };
    const { state, contentRange } = model;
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
        range: toProps(Range3d.toFloat64Array(findTreeRange(model, tree))),
        maximumSize: isEmpty ? 0 : defaultTileScreenSize,
        ...(isEmpty && { isLeaf: true }),
      },
      ...(contentRange && { contentRange: toProps(contentRange) }),
      geometryGuid: state.geometryGuid,
      contentIdQualifier: state.qualifier,
      maxInitialTilesToSkip: 0,
      ...(outline && { outline }),
    };
  }

  /**
   * The content of a tile; `undefined` when it was cancelled. Requests for a tile that is being made share it.
   * @param guid which state of the model the caller knows, by its tree's `geometryGuid`, "_" and `contentIdQualifier`; the
   * present one unless given
   */
  requestTileContent(treeId: string, contentId: string, guid = ""): Promise<GeneratedTile | undefined> {
    notePageFlags(contentFlagsFromId(contentId));
    const tile = this.findTile(treeId, contentId, guid, 0);
    // Others that are asked for at the same time come first.
    if (parseContentId(contentId).depth > 1) setImmediate(() => this.endAhead(treeId));
    return tile;
  }

  /**
   * Ends the making of tiles that nobody has asked for. Pages ask for coarse tiles first: one that wants finer ones looks from
   * within the model, and needs the threads for those.
   */
  private endAhead(treeId: string): void {
    for (const running of this.running.values())
      if (running.isAhead && running.treeId === treeId) running.token.cancel();
  }

  private async findTile(
    treeId: string,
    contentId: string,
    guid: string,
    priority: number,
  ): Promise<GeneratedTile | undefined> {
    const key = `${treeId} ${contentId}`;
    const cacheKey = `${this.path} ${guid} ${key}`;
    const cached = cache.get(cacheKey);
    // The GUID says nothing of animations, which may change: such a tile is only kept until it is fetched.
    if (cached && parseVarnixTileTreeId(treeId).treeId.animationId !== undefined) cache.deleteAll(cacheKey);
    if (cached) return cached;
    const running = this.running.get(key);
    // One that was begun before an edit shows what was there then.
    const isCurrent = guid === "" || running?.guid === undefined || running.guid === guid;
    const isAhead = priority >= aheadPriority;
    if (running && !running.token.isCanceled && isCurrent) {
      running.isAhead &&= isAhead;
      return running.tile;
    }
    const token = new CancelToken();
    const started: RunningTile = { token, treeId, isAhead, tile: undefined, guid: undefined };
    started.tile = this.makeTile(treeId, contentId, started, priority)
      .catch((error: unknown) => {
        // One that was still waiting for a thread.
        if (token.isCanceled) return undefined;
        throw error;
      })
      .finally(() => {
        if (this.running.get(key) === started) this.running.delete(key);
      });
    this.running.set(key, started);
    return started.tile;
  }

  cancelTileContentRequests(treeId: string, contentIds: readonly string[]): void {
    for (const contentId of contentIds) this.running.get(`${treeId} ${contentId}`)?.token.cancel();
  }

  /**
   * The graphics of one element, in the form of a tile, with changes that aren't saved yet. `undefined` when there are none
   * or the request was cancelled.
   * @param connection sees what isn't saved yet
   */
  async requestElementGraphics(
    connection: SqliteConnection,
    request: ElementGraphicsRequestProps,
  ): Promise<Uint8Array | undefined> {
    const { elementId, geometry } = request;
    const row3d = readElementRow(connection, elementId, false);
    const row = row3d ?? readElementRow(connection, elementId, true);
    const is2d = geometry?.is2d ?? (row !== undefined && !row3d);
    const source = { row, geometry: geometry?.data, is2d, qualifier: readQualifier(connection) };
    const token = new CancelToken();
    this.runningGraphics.set(request.id, token);
    try {
      const task = { kind: "graphics", source, request } as const;
      return await this.run(task, -1, token);
    } catch (error) {
      if (token.isCanceled) return undefined;
      throw error;
    } finally {
      this.runningGraphics.delete(request.id);
    }
  }

  /** Like `GeometryQueries.findSnap`, for elements with large meshes: their pieces are known here. */
  findSnap(request: SnapRequestProps, unsaved?: UnsavedElements): Promise<SnapResponseProps | undefined> {
    const elementIds = [request.element, ...(request.others ?? [])];
    const begun = this.draftedMeshes.values().flatMap((drafted) => drafted.findBegun(elementIds));
    return this.run({ kind: "snap", request, unsaved, begunMeshes: new Map(begun), store: this.store }, -1);
  }

  cancelElementGraphicsRequests(requestIds: readonly string[]): void {
    for (const id of requestIds) this.runningGraphics.get(id)?.cancel();
  }

  /**
   * Makes the tiles of a model's tree that a page will ask for first, and keeps them on the disk.
   * @param view that the page will open with; by default one of everything
   * @param isStopped ends it early
   */
  async prepareTree(
    treeId: string,
    view: TileView | undefined,
    allowInstancing: boolean,
    isStopped: () => boolean,
  ): Promise<void> {
    const { modelId } = parseVarnixTileTreeId(treeId);
    const { model, outline: outlineBytes } = await this.readOutlined(modelId);
    const guid = `${model.state.geometryGuid}_${model.state.qualifier}`;
    const outline = new TreeOutline(outlineBytes);
    const range = findTreeRange(model);
    const finder = new ViewTiles(view ?? TileView.ofEverything(range), outline, allowInstancing, model.is2d, range);
    const tiles = [finder.createRoot()];
    let count = 0;
    for (const tile of tiles) {
      if (isStopped()) return;
      if (count === maxPreparedTiles) break;
      if (!finder.isWanted(tile)) {
        tiles.push(...finder.findChildren(tile));
        continue;
      }
      count++;
      const made = await this.findTile(treeId, tile.contentId, guid, 0);
      if (made) tiles.push(...finder.findChildren(tile, new VxtlHeader(ByteStream.fromUint8Array(made.content))));
    }
    await this.finishing.get(modelId);
  }

  /** A model as the file has it now, with the outline of its tree. */
  private async readOutlined(modelId: Id64String): Promise<{ model: TileModel; outline: Uint8Array<ArrayBuffer> }> {
    for (let isStale = false; ; isStale = true) {
      const model = await this.readModel(modelId, isStale);
      await this.draftedMeshes.get(modelId)?.drafts;
      const outline = await this.run({ kind: "outline", model, store: this.store }, -1);
      if (outline !== "stale") return { model, outline };
    }
  }

  /** The last user's call ends all work with the file. Threads have closed it afterwards, unless all of it was idle work. */
  close(): void {
    if (--this.userCount > 0) return;
    this.isClosed = true;
    generators.delete(this.path);
    if (this.isIdle) tileThreads.leaveFile(this.path);
    else tileThreads.closeFile(this.path);
    cache.deleteAll(`${this.path} `);
  }

  private async run<Kind extends keyof TileTaskResults>(
    task: TileTaskRequest & { readonly kind: Kind },
    priority: number,
    token?: CancelToken,
  ): Promise<TileTaskResults[Kind]> {
    // A thread would open the file again.
    if (this.isClosed) throw new AbandonedError(`The tiles of ${this.path} are closed`);
    return tileThreads.run(this.path, task, {
      token,
      priority: this.isIdle ? idlePriority + priority : priority,
      // Pages ask again for a tile, but not for the tree of a model: all of that would stay invisible.
      mayRepeat: !("contentId" in task),
    });
  }

  private async makeTile(
    treeId: string,
    contentId: string,
    running: RunningTile,
    priority: number,
  ): Promise<GeneratedTile | undefined> {
    const { token } = running;
    const { modelId, treeId: tree } = parseVarnixTileTreeId(treeId);
    for (let isStale = false; ; isStale = true) {
      // Changes of the model may have been saved since its boxes were read.
      const model = await this.readModel(modelId, isStale);
      if (this.isClosed) return undefined;
      const guid = `${model.state.geometryGuid}_${model.state.qualifier}`;
      running.guid = guid;
      const drafted = this.draftedMeshes.get(modelId);
      const isFirst = isFirstTile(contentId);
      const drafts = isFirst && drafted ? await this.awaitDrafts(drafted) : undefined;
      const request = { kind: "content", model, treeId, contentId, drafts, store: this.store } as const;
      const range = findTileRange(findTreeRange(model, tree), parseContentId(contentId), model.is2d);
      const tile = isFirst
        ? await this.makeFirst(request, priority, token, drafted)
        : await this.makeOther(request, range, priority, token, drafted);
      if (this.isClosed) return undefined;
      if (tile !== "stale" && !isUnprepared(tile)) {
        if (tile) {
          cache.set(`${this.path} ${guid} ${treeId} ${contentId}`, tile);
          const header = new VxtlHeader(ByteStream.fromUint8Array(tile.content));
          if (isFirst && isTooCoarse(header)) this.prepareChildren(request, header);
        }
        return tile;
      }
    }
  }

  private async makeOther(
    request: ContentRequest,
    range: Range3d,
    priority: number,
    token: CancelToken,
    drafted: DraftedMeshes | undefined,
  ): Promise<TileTaskResults["content"]> {
    for (let tolerance = 0; ; ) {
      const begunMeshes = await drafted?.prepareWithin(range, priority, tolerance);
      const tile = await this.run({ ...request, begunMeshes }, priority, token);
      if (!isUnprepared(tile)) return tile;
      tolerance = tile.missingTolerance;
    }
  }

  /** Makes the first tile, which all views wait for. */
  private async makeFirst(
    request: ContentRequest,
    priority: number,
    token: CancelToken,
    drafted: DraftedMeshes | undefined,
  ): Promise<TileTaskResults["content"]> {
    const start = performance.now();
    const beginning = this.beginFirst(request, priority, token);
    if (drafted) drafted.firstTile = beginning.catch(() => {});
    const begun = await beginning;
    if (typeof begun !== "object" || "content" in begun) return begun;
    const tile = await this.run({ ...request, ...begun }, firstTilePriority, token);
    return typeof tile === "object" ? { ...tile, elapsedSeconds: (performance.now() - start) / 1000 } : tile;
  }

  /** Lets all threads make pieces of the first tile if they have no other tile to make. Otherwise one thread makes it. */
  private async beginFirst(
    request: ContentRequest,
    priority: number,
    token: CancelToken,
  ): Promise<TileTaskResults["content"] | Required<Pick<ContentRequest, "selection" | "records">>> {
    const prepareChildren = () => {
      if (isFirstTileCrowded(request.model)) this.prepareChildren(request);
    };
    // Nobody waits for the first tile of what is made ahead.
    const mayShare = !this.isIdle && !isSharingTile;
    isSharingTile ||= mayShare;
    try {
      const kind = mayShare ? "beginContent" : "content";
      const making = this.run({ ...request, kind }, request.drafts ? firstTilePriority : priority, token);
      if (!mayShare) prepareChildren();
      const begun = await making;
      const isShared = typeof begun === "object" && "selection" in begun;
      const recording = isShared ? this.recordPieces(request, begun.selection, token) : [];
      // Threads that have nothing left to do for the first tile needn't wait for it.
      if (mayShare) prepareChildren();
      return isShared ? { ...begun, records: await recording } : begun;
    } finally {
      if (mayShare) isSharingTile = false;
    }
  }

  /** Lets threads make the elements of a tile. Elements that fail are left out. */
  private recordPieces(
    { model, treeId, contentId, drafts, store }: ContentRequest,
    selection: TileSelection,
    token: CancelToken,
  ): Promise<PieceRecord[]> {
    const progress = new Int32Array(new SharedArrayBuffer(8));
    const task = { kind: "pieces", model, treeId, contentId, selection, progress, drafts, store } as const;
    const records: PieceRecord[] = [];
    let [endedCount, leftCount] = [0, threadCount];
    const { promise, resolve } = Promise.withResolvers<PieceRecord[]>();
    const end = (record: PieceRecord | undefined, hasBegun: boolean) => {
      if (record) records.push(record);
      if (hasBegun) endedCount++;
      leftCount--;
      // Threads that are busy with something else needn't begin any more.
      const [next, begunCount] = progress;
      if (leftCount === 0 || (2 * next >= selection.ids.length && endedCount === begunCount)) resolve(records);
    };
    for (let i = 0; i < threadCount; i++)
      this.run(task, piecesPriority, token).then(
        (record) => end(record, record !== undefined),
        () => end(undefined, true),
      );
    return promise;
  }

  /** Waits for the drafts that the first tile shows, unless its thread can do so: that has much to do before it needs them. */
  private async awaitDrafts({ drafts, draftCell, areDrafted }: DraftedMeshes): Promise<Int32Array> {
    if (areDrafted || this.isIdle || !mayWaitForDrafts) await drafts;
    else {
      mayWaitForDrafts = false;
      drafts.then(() => {
        mayWaitForDrafts = true;
      });
    }
    return draftCell;
  }

  /**
   * Begins to make the tiles below the first one, which every view will ask for.
   * @param header of the first tile, if that is there
   */
  private prepareChildren({ model, treeId, contentId }: ContentRequest, header?: VxtlHeader): void {
    const { state, is2d } = model;
    const allowInstancing = (contentFlagsFromId(contentId) & ContentFlags.AllowInstancing) !== 0;
    const provider = ContentIdProvider.create(allowInstancing, defaultTileOptions);
    // What fails does so again, and is reported, when the tile is asked for.
    for (const childId of findChildren(contentId, provider, is2d, header))
      this.findTile(treeId, childId, `${state.geometryGuid}_${state.qualifier}`, aheadPriority).catch(() => {});
  }

  /** @param isChecked whether it has to be as the file is now */
  private readModel(modelId: Id64String, isChecked: boolean): Promise<TileModel> {
    const known = this.models.get(modelId);
    if (known && !isChecked) return known;
    const model = this.readCurrentModel(modelId, known);
    this.models.set(modelId, model);
    model.catch(() => {
      if (this.models.get(modelId) === model) this.models.delete(modelId);
    });
    return model;
  }

  private async readCurrentModel(modelId: Id64String, before?: Promise<TileModel>): Promise<TileModel> {
    const known = await before?.catch(() => undefined);
    const task = { kind: "model", modelId, known, maxParts: threadCount, store: this.store } as const;
    const model = await this.run(task, -1);
    if (model === "current") return known as TileModel;
    return "ranges" in model ? this.readWholeModel(modelId, model.ranges) : model;
  }

  private async readWholeModel(modelId: Id64String, ranges: readonly IdRange[]): Promise<TileModel> {
    const { store } = this;
    const parts = await Promise.all(ranges.map((range) => this.run({ kind: "modelPart", modelId, range }, -1)));
    const largeElements = parts.flatMap((part) => part.largeElements);
    const largeParts = parts.flatMap((part) => part.largeParts);
    const size = largeElements.reduce((sum, element) => sum + element.size, 0);
    const draftTolerance =
      size > minDraftedSize ? computePixelSize(computeRootRange(joinRanges(parts)), 1, false) : undefined;
    // The model comes first: the first tile needs it sooner.
    const making = this.run({ kind: "model", modelId, parts, maxParts: 1, store }, -1);
    const meshes =
      draftTolerance === undefined
        ? Promise.all(largeElements.map(({ id }) => this.prepareMesh(id, () => -1)))
        : this.draftMeshes(largeElements, draftTolerance);
    const [model] = await Promise.all([
      making,
      draftTolerance === undefined && meshes,
      ...largeParts.map((id) => this.prepareMesh(id, () => -1)),
    ]);
    if (model === "current") throw new Error("Nothing was known of the model");
    // Something was saved while several threads read: one reads all of it.
    if ("ranges" in model) return this.readWholeModel(modelId, model.ranges);
    const draftedElements = draftTolerance === undefined ? [] : largeElements;
    const drafted = new DraftedMeshes(draftedElements, meshes, (id, getPriority, onProgress) =>
      this.prepareMesh(id, getPriority, undefined, onProgress),
    );
    this.draftedMeshes.set(modelId, drafted);
    this.finishing.set(modelId, this.finishModel(model, drafted));
    return model;
  }

  /**
   * Makes drafts of large meshes. Where there is a thread for each of them, it begins the rest at once.
   * @param tolerance that of the first tile, in metres
   */
  private async draftMeshes(elements: readonly LargeElement[], tolerance: number): Promise<void> {
    const goOn = elements.length < threadCount;
    const mayKeep = goOn || elements.reduce((sum, { size }) => sum + size, 0) <= maxReadSize;
    const drafting = elements.map(async ({ id }) => {
      const doneCell = goOn ? new Int32Array(new SharedArrayBuffer(4)) : undefined;
      const preparing = this.prepareMesh(id, () => -1, { tolerance, doneCell });
      if (mayKeep) this.begunMeshes.set(id, preparing);
      await Promise.race([preparing, doneCell && Atomics.waitAsync(doneCell, 0, 0).value].filter(Boolean));
    });
    await Promise.all(drafting);
  }

  /** Does what the first tile of a model doesn't need. */
  private async finishModel(model: TileModel, drafted: DraftedMeshes): Promise<void> {
    await drafted.prepareRest(restPriority, restCount);
    this.draftedMeshes.delete(model.modelId);
    // What fails costs only time.
    await this.run({ kind: "keepModel", model, store: this.store }, restPriority).catch(() => {});
    this.finishing.delete(model.modelId);
  }

  /**
   * Stores the large meshes of an element or part: tiles need them.
   * @param draft set where drafts are enough at first
   * @param onProgress see `PrepareMesh`
   * @returns what is left to do where there are only drafts
   */
  private async prepareMesh(
    elementId: Id64String,
    getPriority: () => number,
    draft?: DraftRequest,
    onProgress?: (work: StreamWork) => void,
  ): Promise<SharedWork | undefined> {
    const { store } = this;
    if (!store) return undefined;
    const mesh = { elementId, store };
    const begun = this.begunMeshes.get(elementId);
    this.begunMeshes.delete(elementId);
    try {
      let left = (await begun) ?? (await this.run({ kind: "mesh", ...mesh, draft }, getPriority()));
      while (left) {
        if (left.isDrafted && draft) return left;
        const { work, spans } = left;
        if (spans.length > 0) onProgress?.(work);
        // Where tiles don't wait for it, all that is left can.
        const canWait = onProgress && hasLevels(work);
        const findPriority = () => (canWait ? restPriority : getPriority() - levelPriority);
        const shares: StageShare[] = [];
        const remaining = spans.entries();
        const runSpans = async () => {
          for (const [i, span] of remaining)
            shares[i] = await this.run({ kind: "meshSpan", ...mesh, work, span }, findPriority());
        };
        await Promise.all(Array.from({ length: threadCount }, runSpans));
        const done = spans.length > 0 ? shares : undefined;
        left = await this.run({ kind: "mesh", ...mesh, work, shares: done }, findPriority());
      }
    } catch {
      // It does so again in the tiles that need the mesh, not in all others.
    }
    return undefined;
  }
}

function isUnprepared(tile: TileTaskResults["content"]): tile is UnpreparedTile {
  return typeof tile === "object" && "missingTolerance" in tile;
}

/** Whether no view is satisfied with a first tile. */
function isTooCoarse({ isLeaf, maximumSize }: VxtlHeader): boolean {
  return !isLeaf && maximumSize > 0 && maximumSize < minRootPixels;
}

/** The content ids of the tiles below one. */
function findChildren(contentId: string, provider: ContentIdProvider, is2d: boolean, header?: VxtlHeader): string[] {
  const parent = {
    contentId,
    range: header?.contentRange ?? new Range3d(),
    isLeaf: false,
    sizeMultiplier: header?.sizeMultiplier,
    emptySubRangeMask: header?.emptySubRangeMask,
  };
  return computeChildTileProps(parent, provider, { is2d }).children.map((child) => child.contentId);
}

function toProps([lowX, lowY, lowZ, highX, highY, highZ]: Float64Array): Range3dProps {
  return { low: [lowX, lowY, lowZ], high: [highX, highY, highZ] };
}
