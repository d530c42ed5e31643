import { rmSync, statSync } from "node:fs";
import { DatabaseSync } from "node:sqlite";
import { crc32 } from "node:zlib";
import { BatchType } from "#common/render/BatchType.ts";
import { parseContentId } from "#common/tile/ContentIdProvider.ts";
import { parseVarnixTileTreeId } from "#common/tile/VarnixTileTreeId.ts";
import { DbResult } from "#core/database/DbResult.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import { meetsTile } from "#native/tiles/build/TileContents.ts";
import { BoxesState, BoxIndex, type BoxIndexData } from "./BoxIndex.ts";
import { isSameState, type TileModel, type TileModelState } from "./readTileModel.ts";
import { findTileRange, findTreeRange, toRange } from "./tileRange.ts";

const logCategory = "VarnixNative.Tiles";

/** How long a thread waits for others that write, in milliseconds. */
const lockTimeout = 10_000;

/** After this time, in milliseconds, a thread reads what another one should have read. */
const longestReading = 2000;

/** After more changed elements, all tiles of a model are made again. */
const maxChanges = 2000;

/**
 * Tiles of one model file that were made before, and the boxes of its elements, in a file of their own. It can be deleted
 * at any time. Several threads use it at once; what fails is only slower.
 */
export class TileStore {
  private readonly path: string;
  /** In bytes. */
  private readonly maxSize: number;
  private db: DatabaseSync | undefined;

  constructor(path: string, maxSize: number) {
    this.path = path;
    this.maxSize = maxSize;
    this.db = this.attempt(() => openOrReplace(path));
  }

  close(): void {
    this.db?.close();
    this.db = undefined;
  }

  readTile(treeId: string, contentId: string, state: TileModelState): Uint8Array<ArrayBuffer> | undefined {
    const row = this.attempt((db) =>
      db
        ?.prepare("SELECT Content,Checksum FROM Tile WHERE Tree=? AND Id=? AND State=?")
        .get(treeId, contentId, keyOf(state)),
    );
    const content = row?.Content as Uint8Array | undefined;
    if (!content || row?.Checksum !== computeChecksum(content)) return undefined;
    // In a buffer of its own, which moves to another thread.
    return new Uint8Array(content);
  }

  writeTile(treeId: string, contentId: string, state: TileModelState, content: Uint8Array): void {
    const { modelId } = parseVarnixTileTreeId(treeId);
    this.attempt((db) => {
      db?.prepare("INSERT OR REPLACE INTO Tile(Tree,Id,State,Model,Content,Checksum) VALUES(?,?,?,?,?,?)").run(
        treeId,
        contentId,
        keyOf(state),
        modelId,
        content,
        computeChecksum(content),
      );
      if (db && statSync(this.path).size > this.maxSize) dropOldest(db);
    });
  }

  readOutline(modelId: Id64String, state: TileModelState): Uint8Array<ArrayBuffer> | undefined {
    const row = this.attempt((db) =>
      db?.prepare("SELECT Content,Checksum FROM Outline WHERE Model=? AND State=?").get(modelId, keyOf(state)),
    );
    const content = row?.Content as Uint8Array | undefined;
    return content && row?.Checksum === computeChecksum(content) ? new Uint8Array(content) : undefined;
  }

  /** Stores where the tree of a model has tiles, in place of what it had before. */
  writeOutline(modelId: Id64String, state: TileModelState, content: Uint8Array): void {
    this.attempt((db) =>
      db
        ?.prepare("INSERT OR REPLACE INTO Outline(Model,State,Content,Checksum) VALUES(?,?,?,?)")
        .run(modelId, keyOf(state), content, computeChecksum(content)),
    );
  }

  /** What is kept of a mesh, see `MeshStore`. */
  readMesh(owner: string, version: number, part: number, level: number): Uint8Array | undefined {
    const row = this.attempt((db) =>
      db
        ?.prepare("SELECT Content,Checksum FROM Mesh WHERE Owner=? AND Part=? AND Level=? AND Version=?")
        .get(owner, part, level, version),
    );
    const content = row?.Content as Uint8Array | undefined;
    return content && row?.Checksum === computeChecksum(content) ? content : undefined;
  }

  writeMeshes(owner: string, version: number, part: number, levels: ReadonlyMap<number, Uint8Array>): void {
    const rows = [...levels].map(([level, content]) => [level, content, computeChecksum(content)] as const);
    this.attempt((db) => {
      if (!db) return;
      db.exec("BEGIN IMMEDIATE");
      try {
        const insert = db.prepare(
          "INSERT OR REPLACE INTO Mesh(Owner,Part,Version,Level,Content,Checksum) VALUES(?,?,?,?,?,?)",
        );
        for (const row of rows) insert.run(owner, part, version, ...row);
        db.exec("COMMIT");
        if (statSync(this.path).size > this.maxSize) dropOldest(db);
      } catch (error) {
        if (db.isTransaction) db.exec("ROLLBACK");
        throw error;
      }
    });
  }

  /**
   * The model as it was stored last, in whatever state. Its boxes are still missing: who needs them calls `readBoxes`. Where all
   * tiles of a view are stored, nobody does.
   */
  readModel(modelId: Id64String): TileModel | undefined {
    const row = this.attempt((db) =>
      db
        ?.prepare("SELECT Props,PropsChecksum,length(Boxes) AS boxes,length(Blocks) AS blocks FROM Model WHERE Id=?")
        .get(modelId),
    ) as { Props: string; PropsChecksum: number; boxes: number; blocks: number } | undefined;
    if (!row || row.PropsChecksum !== computeChecksum(row.Props)) return undefined;
    const { index, contentRange, rootRange, ...props } = JSON.parse(row.Props) as StoredModel;
    const boxes = new SharedArrayBuffer(row.boxes);
    const blocks = new SharedArrayBuffer(row.blocks);
    return {
      ...props,
      contentRange: contentRange && Float64Array.from(contentRange),
      rootRange: Float64Array.from(rootRange),
      index: { ...index, boxes, blocks, boxesState: new Int32Array(new SharedArrayBuffer(4)) },
    };
  }

  /**
   * Reads the boxes of a model, unless they are there. Where another thread does so, this one waits for it.
   * @returns false when the store has others by now, or damaged ones; the model is of no use then
   */
  readBoxes(model: TileModel): boolean {
    const { boxesState } = model.index;
    if (!boxesState) return true;
    const { Unread, Reading, Read, Lost } = BoxesState;
    if (Atomics.compareExchange(boxesState, 0, Unread, Reading) === Reading)
      // One that has failed never tells: to read them once more does no harm.
      Atomics.wait(boxesState, 0, Reading, longestReading);
    const known = Atomics.load(boxesState, 0);
    if (known !== Reading) return known === Read;
    const isRead = this.copyBoxes(model);
    Atomics.store(boxesState, 0, isRead ? Read : Lost);
    Atomics.notify(boxesState, 0);
    return isRead;
  }

  private copyBoxes({ modelId, state, index }: TileModel): boolean {
    const row = this.attempt((db) =>
      db?.prepare("SELECT Props,Boxes,Blocks,BoxesChecksum FROM Model WHERE Id=?").get(modelId),
    ) as { Props: string; Boxes: Uint8Array; Blocks: Uint8Array; BoxesChecksum: number } | undefined;
    if (!row || row.BoxesChecksum !== computeChecksum(row.Boxes, row.Blocks)) return false;
    if (!isSameState((JSON.parse(row.Props) as StoredModel).state, state)) return false;
    new Uint8Array(index.boxes).set(row.Boxes);
    new Uint8Array(index.blocks).set(row.Blocks);
    return true;
  }

  /**
   * Stores the new state of a model. Tiles of the one before that show nothing that has changed belong to it too.
   * @param before with its boxes
   */
  writeModel(model: TileModel, before?: TileModel): void {
    const { index, contentRange, rootRange, ...props } = model;
    const { boxes, blocks, boxesState, ...indexProps } = index;
    const stored: StoredModel = {
      ...props,
      contentRange: contentRange && Array.from(contentRange),
      rootRange: Array.from(rootRange),
      index: indexProps,
    };
    this.attempt((db) => {
      if (!db) return;
      db.exec("BEGIN IMMEDIATE");
      try {
        if (before) moveTiles(db, before, model);
        const props = JSON.stringify(stored);
        const lists = [new Uint8Array(boxes), new Uint8Array(blocks)] as const;
        db.prepare(
          "INSERT OR REPLACE INTO Model(Id,Props,PropsChecksum,BoxesChecksum,Boxes,Blocks) VALUES(?,?,?,?,?,?)",
        ).run(model.modelId, props, computeChecksum(props), computeChecksum(...lists), ...lists);
        db.exec("COMMIT");
      } catch (error) {
        if (db.isTransaction) db.exec("ROLLBACK");
        throw error;
      }
    });
  }

  private attempt<T>(work: (db: DatabaseSync | undefined) => T): T | undefined {
    try {
      return work(this.db);
    } catch (error) {
      Logger.logWarning(logCategory, `The tile cache ${this.path} can't be used`, { error: String(error) });
      return undefined;
    }
  }
}

interface StoredModel extends Omit<TileModel, "contentRange" | "rootRange" | "index"> {
  readonly contentRange?: readonly number[];
  readonly rootRange: readonly number[];
  readonly index: Omit<BoxIndexData, "boxes" | "blocks" | "boxesState">;
}

/** A damaged file is of no use. One that is locked is in use by other threads: that passes. */
function openOrReplace(path: string): DatabaseSync {
  const end = performance.now() + lockTimeout;
  let isReplaced = false;
  while (true) {
    try {
      return open(path);
    } catch (error) {
      const isLocked = (dbResultOf(error) & 255) === DbResult.QO_SQLITE_BUSY;
      if (isLocked ? performance.now() > end : isReplaced) throw error;
      if (isLocked) {
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 2);
      } else {
        for (const suffix of ["", "-wal", "-shm"]) rmSync(path + suffix, { force: true });
        isReplaced = true;
      }
    }
  }
}

function open(path: string): DatabaseSync {
  const db = new DatabaseSync(path, { timeout: lockTimeout });
  try {
    // Most contents are long: with large pages they are written in half the time. What a crash costs can be made again.
    db.exec("PRAGMA page_size=32768; PRAGMA auto_vacuum=INCREMENTAL; PRAGMA journal_mode=WAL; PRAGMA synchronous=OFF");
    db.exec(`BEGIN IMMEDIATE;
      CREATE TABLE IF NOT EXISTS Tile(Number INTEGER PRIMARY KEY, Tree TEXT NOT NULL, Id TEXT NOT NULL, State TEXT NOT NULL,
        Model TEXT NOT NULL, Content BLOB NOT NULL, Checksum INT NOT NULL, UNIQUE(Tree,Id,State));
      CREATE TABLE IF NOT EXISTS Model(Id TEXT PRIMARY KEY, Props TEXT NOT NULL, PropsChecksum INT NOT NULL,
        BoxesChecksum INT NOT NULL, Boxes BLOB NOT NULL, Blocks BLOB NOT NULL);
      CREATE TABLE IF NOT EXISTS Outline(Model TEXT PRIMARY KEY, State TEXT NOT NULL, Content BLOB NOT NULL,
        Checksum INT NOT NULL);
      CREATE TABLE IF NOT EXISTS Mesh(Number INTEGER PRIMARY KEY, Owner TEXT NOT NULL, Part INT NOT NULL, Level INT NOT NULL,
        Version REAL NOT NULL, Content BLOB NOT NULL, Checksum INT NOT NULL, UNIQUE(Owner,Part,Level));
      COMMIT`);
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

/** SQLite doesn't notice when bytes of its file have changed. */
function computeChecksum(...parts: readonly (string | Uint8Array)[]): number {
  return parts.reduce<number>((sum, part) => crc32(part, sum), 0);
}

function keyOf({ geometryGuid, qualifier }: TileModelState): string {
  return `${geometryGuid}_${qualifier}`;
}

function moveTiles(db: DatabaseSync, before: TileModel, after: TileModel): void {
  const isSameTree =
    before.state.qualifier === after.state.qualifier && String(before.rootRange) === String(after.rootRange);
  const changes = isSameTree
    ? new BoxIndex(after.index).findChanges(new BoxIndex(before.index), maxChanges)
    : undefined;
  if (changes) {
    const boxes = Array.from({ length: changes.length / 6 }, (_, i) => toRange(changes.subarray(6 * i, 6 * i + 6)));
    const rows = db
      .prepare("SELECT Number,Tree,Id FROM Tile WHERE Model=? AND State=?")
      .all(after.modelId, keyOf(before.state));
    const move = db.prepare("UPDATE OR REPLACE Tile SET State=? WHERE Number=?");
    for (const row of rows) {
      const { treeId: tree } = parseVarnixTileTreeId(String(row.Tree));
      const range = findTileRange(findTreeRange(after, tree), parseContentId(String(row.Id)), after.is2d);
      if (tree.type !== BatchType.Primary) range.expandInPlace(tree.expansion);
      if (!boxes.some((box) => meetsTile(box, range))) move.run(keyOf(after.state), Number(row.Number));
    }
  }
  db.prepare("DELETE FROM Tile WHERE Model=? AND State<>?").run(after.modelId, keyOf(after.state));
}

/** A quarter of the tiles and of the meshes, so that it takes a while until there are too many again. */
function dropOldest(db: DatabaseSync): void {
  db.exec(`DELETE FROM Tile WHERE Number <= (SELECT Number FROM Tile ORDER BY Number LIMIT 1
    OFFSET (SELECT count(*) / 4 FROM Tile));
    DELETE FROM Mesh WHERE Number <= (SELECT Number FROM Mesh ORDER BY Number LIMIT 1
    OFFSET (SELECT count(*) / 4 FROM Mesh));
    PRAGMA incremental_vacuum`);
}
