/*
 * Runs a real `TileStore` on database files in a temporary folder that each test gets anew.
 * `createModel` builds small models whose boxes and versions are known, so that a test can tell
 * which stored tiles must outlive a new model state. The other tests fill, lock or damage the
 * files, then open them again and read. Since the store logs errors of its database instead of
 * throwing them, a failure shows only as a missing tile or model.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { BoxIndex } from "./BoxIndex.ts";
import type { TileModel } from "./readTileModel.ts";
import { TileStore } from "./TileStore.ts";
import { setMaxTileCacheSize } from "./tileCacheFolder.ts";

/**
 * Has to name the model of `createModel`: `writeTile` takes a tile's model from this id, and
 * `writeModel` looks up the tiles to keep by it.
 */
const treeId = "4_0-E:5_0x1c";
/** The lower and the upper half of the tree, which is twice as long along x. */
const [lowerTile, upperTile] = ["-1-1-0-0-0-1", "-1-1-1-1-1-1"];

/** Elements are unit boxes at a place along x, with a version. */
function createModel(
  guid: string,
  elements: readonly (readonly [id: number, x: number, version: number])[],
): TileModel {
  const root = new Range3d(0, 0, 0, 16, 8, 8);
  // An element at x = 12 reaches from (12, 6, 6) to (13, 7, 7), so it lies wholly in the upper
  // half, which begins at x = 8.
  const boxes = Float64Array.from(elements.flatMap(([, x]) => [x, x / 2, x / 2, x + 1, x / 2 + 1, x / 2 + 1]));
  const ids = Uint32Array.from(elements.flatMap(([id, , version]) => [id, 0, version]));
  return {
    modelId: "0x1c",
    is2d: false,
    state: { geometryGuid: guid, qualifier: "q" },
    contentRange: undefined,
    rootRange: Range3d.toFloat64Array(root),
    index: BoxIndex.create(boxes, ids, [8, 4, 4]).data,
    leastSizes: { points: 0, others: 0 },
    versions: { sum: "0", latest: 0 },
  };
}

describe("TileStore", () => {
  let folder: string;
  let store: TileStore;
  // `readModel` leaves the boxes empty until `readBoxes` has filled them. A model without them
  // can't serve as the `before` of `writeModel`.
  const readWhole = (modelId: string) => {
    const model = store.readModel(modelId);
    return model && store.readBoxes(model) ? model : undefined;
  };
  beforeEach(() => {
    folder = mkdtempSync(join(tmpdir(), "tile-store-"));
    store = new TileStore(join(folder, "a.tiles"), 2 ** 30);
  });
  afterEach(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });

  // Each change is the new x and version of element 2, which starts at x = 12 with version 1. Last
  // come the tiles still found under the new state. A move from 12 to 2 touches both halves, so
  // neither tile stays.
  test.each([
    ["moved within the upper half", [13, 1], [lowerTile]],
    ["changed where it is", [12, 2], [lowerTile]],
    ["moved from the upper half to the lower one", [2, 2], []],
    ["deleted", undefined, [lowerTile]],
  ] as const)("tiles stay good that an element wasn't and isn't in: %s", (_, change, expected) => {
    const before = createModel("a", [
      [1, 1, 1],
      [2, 12, 1],
    ]);
    store.writeModel(before);
    for (const id of [lowerTile, upperTile]) store.writeTile(treeId, id, before.state, Uint8Array.of(1, 2, 3));
    const after = createModel(
      "b",
      change
        ? [
            [1, 1, 1],
            [2, ...change],
          ]
        : [[1, 1, 1]],
    );
    // The argument is read before the write replaces the stored row, so it is still state "a",
    // with its boxes.
    store.writeModel(after, readWhole("0x1c"));
    expect([lowerTile, upperTile].filter((id) => store.readTile(treeId, id, after.state))).toEqual(expected);
    expect(store.readTile(treeId, lowerTile, before.state)).toBeUndefined();
    // If the read fails, `before` stands in, which differs in element 2, so the test can't pass by
    // accident.
    expect(new BoxIndex(after.index).findChanges(new BoxIndex(readWhole("0x1c")?.index ?? before.index), 9)).toEqual(
      new Float64Array(),
    );
  });

  test("the oldest tiles go when the file gets too large", () => {
    const small = new TileStore(join(folder, "small.tiles"), 2 ** 20);
    const { state } = createModel("a", []);
    const tiles = Array.from({ length: 20 }, (_, i) => `-1-${i}-0-0-0-1`);
    // Together 20 × 128 KiB = 2.5 MiB, well above the limit of 1 MiB.
    for (const id of tiles) small.writeTile(treeId, id, state, new Uint8Array(2 ** 17));
    // The file grows when its log is written to it.
    small.close();
    const reopened = new TileStore(join(folder, "small.tiles"), 2 ** 20);
    // The size is checked after the insert. With 21 tiles the offset is 5, so the six lowest
    // numbers go and this newest one stays.
    reopened.writeTile(treeId, lowerTile, state, Uint8Array.of(1));
    const isThere = (id: string) => reopened.readTile(treeId, id, state) !== undefined;
    expect([tiles[0], lowerTile].map(isThere)).toEqual([false, true]);
    reopened.close();
  });

  test("models open also where no tiles can be kept", () => {
    const file = join(folder, "file");
    writeFileSync(file, "");
    setMaxTileCacheSize(1e9, file);
    setMaxTileCacheSize(0, file);
  });

  test("tiles of another version stay for a day", () => {
    const [recent, old] = ["a.1.tiles", "b.1.tiles"].map((name) => join(folder, name));
    for (const path of [recent, old]) writeFileSync(path, "");
    utimesSync(old, 0, 0);
    setMaxTileCacheSize(1e9, folder);
    setMaxTileCacheSize(0, folder);
    expect([recent, old].map((path) => existsSync(path))).toEqual([true, false]);
  });

  test("a damaged file is made anew", () => {
    const path = join(folder, "b.tiles");
    // Not a lock but an unreadable file, so the store deletes it and opens a new one.
    writeFileSync(path, "no database".repeat(1000));
    const damaged = new TileStore(path, 2 ** 30);
    const { state } = createModel("a", []);
    damaged.writeTile(treeId, lowerTile, state, Uint8Array.of(4));
    expect(damaged.readTile(treeId, lowerTile, state)).toEqual(Uint8Array.of(4));
    damaged.close();
  });

  test("a file that others lock for longer than one waits stays as it is", () => {
    const path = join(folder, "a.tiles");
    const { state } = createModel("a", []);
    store.writeTile(treeId, lowerTile, state, Uint8Array.of(5));
    const other = new DatabaseSync(path);
    other.exec("BEGIN IMMEDIATE");
    // Waits for about ten seconds or longer, then gives up without a database, and `close` has
    // nothing to do.
    new TileStore(path, 2 ** 30).close();
    other.exec("COMMIT");
    other.close();
    const reopened = new TileStore(path, 2 ** 30);
    expect(reopened.readTile(treeId, lowerTile, state)).toEqual(Uint8Array.of(5));
    reopened.close();
  });

  test("tiles and models with damaged bytes are made anew, the others stay", () => {
    const path = join(folder, "a.tiles");
    const model = createModel("a", [[1, 1, 1]]);
    const tiles = [lowerTile, upperTile].map((id, i) => ({ id, content: Buffer.from(`content ${i}`) }));
    store.writeModel(model);
    for (const { id, content } of tiles) store.writeTile(treeId, id, model.state, content);
    // Closing writes the log into the main file, where the bytes are searched next.
    store.close();
    const bytes = readFileSync(path);
    // Flips one bit in each content, which only the checksums can notice.
    for (const part of [tiles[1].content, Buffer.from(model.index.boxes)]) bytes[bytes.indexOf(part)] ^= 1;
    writeFileSync(path, bytes);
    store = new TileStore(path, 2 ** 30);
    expect(tiles.map(({ id }) => store.readTile(treeId, id, model.state) !== undefined)).toEqual([true, false]);
    expect(readWhole("0x1c")).toBeUndefined();
  });
});
