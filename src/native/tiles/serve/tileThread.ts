/*
 * Answers tile tasks for model files, with one connection, reader and optional store per open
 * file. The thread waits for the mesh encoder and the surfaces, then serves requests through
 * `TileFile.run`, which picks the work by `kind` inside a read transaction. Models, outlines and
 * tiles are tied to a model state: work for a state that the file no longer has ends as "stale" or
 * `undefined`. Long jobs are split over several tasks, and threads coordinate through shared
 * integer cells. The reader's `largeStreams` carries settings from `run` into the methods, so they
 * are set before each use.
 */
import { MeshoptEncoder } from "meshoptimizer";
import { parseVarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { findSnap } from "#native/geometry/findSnap.ts";
import type { SnapView } from "#native/geometry/SnapView.ts";
import type { StreamReader } from "#native/geometry/walkElement.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { serveThread, type ThreadResult } from "#native/threads/serveThread.ts";
import type { PieceRecord } from "#native/tiles/build/PieceRecorder.ts";
import { areSurfacesReady } from "#native/tiles/shapes/Surface.ts";
import { BoxesState } from "./BoxIndex.ts";
import type { LargeStreams } from "./LargeStreams.ts";
import {
  createTileModel,
  divideModel,
  isSameState,
  type ModelPart,
  readChangedModel,
  readModelPart,
  readTileModelState,
  type TileModel,
} from "./readTileModel.ts";
import { TileReader } from "./TileReader.ts";
import { TileStore } from "./TileStore.ts";
import { isFirstTile } from "./tileRange.ts";
import type { DraftRequest, TileTaskRequest, TileTaskResults } from "./tileTasks.ts";
import { warmUp } from "./warmUp.ts";

/** How much of a file each connection keeps in memory, in KB. The system keeps it too: more takes memory and saves no time. */
const pageCacheSize = 8 * 1024;
/** `pageCacheSize` while a whole model is read, each page once. */
const scanCacheSize = 2 * 1024;
/** Fewer elements aren't worth the work to join what several threads made of them. */
const minSharedElements = 1000;

/** A model file as one thread has it open. */
class TileFile {
  private readonly connection: SqliteConnection;
  private readonly reader: TileReader;
  /**
   * Opened by the first task that brings store properties and kept until `close`; properties in
   * later tasks change nothing. Without it, everything is made anew and nothing is written.
   */
  private store: TileStore | undefined;

  constructor(path: string) {
    this.connection = new SqliteConnection(path, { readonly: true });
    // A negative `cache_size` counts KiB instead of pages: -8192 allows 8 MiB.
    this.connection.execute(`PRAGMA cache_size=-${pageCacheSize}`);
    this.reader = new TileReader(this.connection, MeshoptEncoder);
  }

  close(): void {
    this.store?.close();
    this.connection.close();
  }

  /**
   * Tasks that hand over large byte arrays list their buffers in `transfer`, so that they move to
   * the receiver without a copy. "open" returns before the transaction, as it reads nothing.
   */
  run(task: TileTaskRequest, isCanceled: () => boolean): ThreadResult {
    if (task.store && !this.store) {
      this.store = new TileStore(task.store.path, task.store.maxSize);
      this.reader.meshStore = this.store;
    }
    if (task.kind === "open") return { result: undefined };
    // Nothing that is saved meanwhile gets into half of a tile.
    this.connection.execute("BEGIN");
    try {
      if (task.kind === "model") return { result: this.readModel(task, isCanceled) };
      if (task.kind === "keepModel") {
        this.store?.writeModel(task.model, this.withBoxes(this.store.readModel(task.model.modelId)));
        return { result: undefined };
      }
      if (task.kind === "modelPart") return { result: this.readPart(task, isCanceled) };
      const { largeStreams } = this.reader;
      if (task.kind === "mesh") {
        const { elementId, work, shares, draft } = task;
        const id = BigInt(elementId);
        // A request for drafts takes precedence: `work` and `shares` are ignored then.
        if (draft) return { result: prepareDrafts(largeStreams, id, draft) };
        return { result: largeStreams.prepare(id, work, shares) };
      }
      if (task.kind === "meshSpan")
        return { result: largeStreams.prepareSpan(BigInt(task.elementId), task.work, task.span) };
      // Both settings stay on the shared `largeStreams` object from task to task, so they are set
      // anew here, before anything below reads a large mesh.
      largeStreams.takesDrafts = findUseOfDrafts(task);
      largeStreams.begun = "begunMeshes" in task ? task.begunMeshes : undefined;
      if (task.kind === "snap") {
        const { request, unsaved } = task;
        const createReader =
          (view: SnapView): StreamReader =>
          (id, toWorld) =>
            largeStreams.readNear(id, view.createBoxFilter(toWorld), unsaved?.get(id)?.stream);
        return { result: findSnap(this.connection, request, createReader, unsaved) };
      }
      if (task.kind === "outline") return this.makeOutline(task.model);
      if (task.kind === "content" || task.kind === "beginContent") return this.makeContent(task, isCanceled);
      if (task.kind === "pieces") return { result: this.recordPieces(task, isCanceled) };
      const graphics = this.reader.makeElementGraphics(task.source, task.request);
      return { result: graphics, transfer: graphics ? [graphics.buffer] : [] };
    } finally {
      // This runs on every way out, also after a throw. SQLite doesn't nest transactions: if this
      // one stayed open, the next task's BEGIN would fail.
      this.reader.largeStreams.begun = undefined;
      this.connection.execute("COMMIT");
    }
  }

  private readPart({ modelId, range }: TileTaskRequest & { kind: "modelPart" }, isCanceled: () => boolean): ModelPart {
    // Each page is read once: to keep them all takes longer than to read them.
    this.connection.execute(`PRAGMA cache_size=-${scanCacheSize}`);
    try {
      return readModelPart(this.connection, modelId, range, isCanceled);
    } finally {
      this.connection.execute(`PRAGMA cache_size=-${pageCacheSize}`);
    }
  }

  /**
   * Tries the cheapest source first: the known model, parts that threads have read, the stored
   * model, then an update of an older one. If none will do, it returns id ranges; once these are
   * read as "modelPart" tasks, the model is asked for again with `parts`.
   */
  private readModel(
    { modelId, known, parts, maxParts }: TileTaskRequest & { kind: "model" },
    isCanceled: () => boolean,
  ): TileTaskResults["model"] {
    const state = readTileModelState(this.connection, modelId);
    // A model whose boxes are lost can't be confirmed as current, even if its state still matches,
    // and the stored one isn't consulted either.
    const isLost = known?.index.boxesState?.[0] === BoxesState.Lost;
    if (known && !isLost && isSameState(known.state, state)) return "current";
    if (haveSameState(parts))
      return createTileModel(this.connection, modelId, parts, (id) => this.reader.hasSurfaces(id));
    const stored = isLost ? undefined : this.store?.readModel(modelId);
    if (stored && isSameState(stored.state, state)) return stored;
    const before = this.withBoxes(known ?? stored);
    // `before` is missing when there is no older model or its boxes can't be had; then there is
    // nothing to update.
    const model = before && readChangedModel(this.connection, before, isCanceled);
    // Something was saved while several threads read.
    if (!model) return { ranges: divideModel(this.connection, modelId, parts ? 1 : maxParts) };
    this.store?.writeModel(model, this.withBoxes(stored));
    return model;
  }

  /** `undefined` for a model whose boxes are lost. */
  private withBoxes(model: TileModel | undefined): TileModel | undefined {
    return model && this.hasBoxes(model) ? model : undefined;
  }

  /**
   * A model without `boxesState` needs no look into the store. With one, its boxes have to be read
   * from there, so the answer is false when there is no store.
   */
  private hasBoxes(model: TileModel): boolean {
    return !model.index.boxesState || this.store?.readBoxes(model) === true;
  }

  private makeOutline(model: TileModel): ThreadResult {
    const { modelId, state } = model;
    if (!isSameState(readTileModelState(this.connection, modelId), state)) return { result: "stale" };
    // Looked up before the boxes are, because a stored outline can be returned without them.
    const stored = this.store?.readOutline(modelId, state);
    if (stored) return { result: stored, transfer: [stored.buffer] };
    if (!this.hasBoxes(model)) return { result: "stale" };
    const outline = this.reader.makeOutline(model);
    // The transfer detaches the buffer of `outline`, so the later write to the store needs bytes
    // of its own.
    const kept = outline.slice();
    const afterwards = () => this.store?.writeOutline(modelId, state, kept);
    return { result: outline, transfer: [outline.buffer], afterwards };
  }

  private recordPieces(
    { model, treeId, contentId, selection, progress, drafts }: TileTaskRequest & { kind: "pieces" },
    isCanceled: () => boolean,
  ): PieceRecord | undefined {
    // `ids` has two entries per element, while `progress` counts elements: with 3000 elements it
    // has 6000 entries, and nothing is left once the first cell reaches 3000.
    if (2 * Atomics.load(progress, 0) >= selection.ids.length) return undefined;
    if (!isSameState(readTileModelState(this.connection, model.modelId), model.state)) return undefined;
    if (!this.hasBoxes(model)) return undefined;
    // Counted only after the checks above, so that a thread that returns early isn't taken for one
    // that has begun.
    Atomics.add(progress, 1, 1);
    const areDrafted = () => !drafts || Atomics.load(drafts, 0) === 1;
    return this.reader.recordPieces(model, treeId, contentId, selection, progress, areDrafted, isCanceled);
  }

  private makeContent(
    {
      kind,
      model,
      treeId,
      contentId,
      drafts,
      ...begun
    }: TileTaskRequest & {
      kind: "beginContent" | "content";
    },
    isCanceled: () => boolean,
  ): ThreadResult {
    // Of the possible results, just a finished tile has bytes to transfer; "stale", `undefined`, a
    // selection and a missing tolerance are sent without.
    const answer = (result: TileTaskResults["beginContent"], afterwards?: () => void): ThreadResult => ({
      result,
      transfer: typeof result === "object" && "content" in result ? [result.content.buffer] : [],
      afterwards,
    });
    const { state, modelId } = model;
    if (!isSameState(readTileModelState(this.connection, modelId), state)) return answer("stale");
    // The state says nothing of animations, which may change.
    const store = parseVarnixTileTreeId(treeId).treeId.animationId === undefined ? this.store : undefined;
    const stored = store?.readTile(treeId, contentId, state);
    if (stored) return answer({ content: stored, elapsedSeconds: 0 });
    if (!this.hasBoxes(model)) return answer("stale");
    const start = performance.now();
    const selection = begun.selection ?? this.reader.selectElements(model, treeId, contentId);
    // With two entries per element, the limit is 2000 entries: 1000 elements or more are handed
    // back for several threads to share, while 999 are made into a tile right here.
    if (kind === "beginContent" && selection.ids.length >= 2 * minSharedElements) return answer({ selection });
    const { largeStreams } = this.reader;
    const awaitLarge = drafts && (() => awaitDrafts(drafts, isCanceled));
    const options = {
      selection,
      records: begun.records,
      awaitLarge,
      // Once a needed level of detail turns out to be missing, the tile can't be finished, so this
      // stops the work as a cancellation would.
      isCanceled: () => largeStreams.missingTolerance !== undefined || isCanceled(),
    };
    const content = this.reader.makeContent(model, treeId, contentId, options);
    const { missingTolerance } = largeStreams;
    // Has to come before the check of `content`: a missing level also stops the work, and would
    // otherwise be reported as a cancelled tile.
    if (missingTolerance !== undefined) return answer({ missingTolerance });
    if (!content) return answer(undefined);
    const elapsedSeconds = (performance.now() - start) / 1000;
    if (!store) return answer({ content, elapsedSeconds });
    // The answer takes the bytes along.
    const kept = content.slice();
    return answer({ content, elapsedSeconds }, () => store.writeTile(treeId, contentId, state, kept));
  }
}

/**
 * Snaps and element graphics have no `contentId` and so get "never". An outline has none either,
 * which is why it is handled first.
 */
function findUseOfDrafts(task: TileTaskRequest): LargeStreams["takesDrafts"] {
  if (task.kind === "outline") return "missing";
  if (!("contentId" in task)) return "never";
  // While other threads prepare the meshes, drafts are there sooner.
  if (task.drafts) return "always";
  return isFirstTile(task.contentId) ? "missing" : "never";
}

function prepareDrafts(streams: LargeStreams, id: bigint, { tolerance, doneCell }: DraftRequest) {
  const onDrafted = doneCell && (() => tellDone(doneCell));
  return streams.prepareDrafts(id, tolerance, onDrafted);
}

/**
 * The value is stored before the wake-up: a thread that starts to wait in between finds 1 instead
 * of 0 and doesn't sleep.
 */
function tellDone(cell: Int32Array): void {
  Atomics.store(cell, 0, 1);
  Atomics.notify(cell, 0);
}

/** Other threads make them. */
function awaitDrafts(drafts: Int32Array, isCanceled: () => boolean): void {
  // Sleeps while the cell is 0, for 20 ms at most, then looks whether the tile was cancelled and
  // sleeps again. A wake-up or a cell that is already 1 ends the loop at once. After a
  // cancellation it returns although drafts may be missing.
  while (!isCanceled() && Atomics.wait(drafts, 0, 0, 20) === "timed-out");
}

/**
 * Compares the parts with each other, not with the file. A single part agrees with itself, which
 * is why `readModel` asks for one range after parts have disagreed. An empty list passes, too.
 */
function haveSameState(parts: readonly ModelPart[] | undefined): parts is readonly ModelPart[] {
  return parts?.every(({ state }) => isSameState(state, parts[0].state)) === true;
}

await MeshoptEncoder.ready;
await areSurfacesReady;
// The script of a thread that makes tiles. It reads what is saved, through a connection of its own.
serveThread({
  open: (path) => new TileFile(path),
  close: (file) => file.close(),
  // The token is read anew at each call, so that a cancellation during the task is noticed.
  run: (file, request, token) => file.run(request as TileTaskRequest, () => token.isCanceled),
  preparation: warmUp(MeshoptEncoder),
});
