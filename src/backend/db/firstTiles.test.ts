/*
 * Prepares tiles for a generated plant model and checks which ones are made, what the store keeps
 * and what a reader gets back. The model file is made once and shared, so edits outlast a test:
 * the first moves the default view, and a later one deletes an element. Each test begins with
 * `useCache`, so that it starts without stored tiles. Results are then watched through a spy
 * around `tileThreads.run`, or by reading the SQLite store while threads may still write to it.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { hostState } from "#backend/state/hostState.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import type { ViewDefinition3dProps } from "#common/element/ViewStateProps.ts";
import { parseContentId } from "#common/tile/ContentIdProvider.ts";
import { VxtlHeader } from "#common/tile/VxtlHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { StandardViewIndex, standardViewRotation } from "#geometry/matrices/StandardViewIndex.ts";
import { tileThreads } from "#native/tiles/serve/TileGenerator.ts";
import { findTileStore } from "#native/tiles/serve/tileCacheFolder.ts";
import { findTileRange } from "#native/tiles/serve/tileRange.ts";
import type { GeneratedTile, TileTaskRequest } from "#native/tiles/serve/tileTasks.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { createPlantModel } from "#testing/createPlantModel.ts";
import { withEditTxn } from "./txn/withEditTxn.ts";

registerCoreClasses();

const projectFolder = join(import.meta.dirname, "../../..");
const folder = mkdtempSync(join(tmpdir(), "first-tiles-"));
/**
 * Also written into the code of the child process below, so that both processes work with the same
 * limit.
 */
const maxSize = 2 ** 30;
let path: string;
let modelId: Id64String;

beforeAll(() => {
  vi.spyOn(hostState, "modelDir", "get").mockReturnValue(folder);
  path = join(folder, "plant.qvf");
  modelId = createPlantModel(path, { columns: 10, levels: 4, rows: 10 });
}, 120_000);
afterAll(() => rmSync(folder, { recursive: true }));

/** Keeps tiles in a new folder from now on. */
function useCache(name: string): string {
  // `mkdtempSync` adds random characters, so a test that runs twice under one name still gets an
  // empty folder. It goes away with `folder`.
  const cache = mkdtempSync(join(folder, name));
  VarnixNative.setMaxTileCacheSize(maxSize, cache);
  return cache;
}

interface StoredTile {
  readonly id: string;
  readonly number: number;
  readonly checksum: number;
}

function readStoredTiles(): StoredTile[] {
  // Any failure counts as "no tiles", a store or table that is missing included, so that callers
  // can poll from the start.
  try {
    // Threads may still be closing it.
    using db = new DatabaseSync(expectDefined(findTileStore(path)).path, { readOnly: true, timeout: 5000 });
    const rows = db.prepare("SELECT Tree || ' ' || Id AS id, Number AS number, Checksum AS checksum FROM Tile").all();
    return rows as unknown as StoredTile[];
  } catch {
    return []; // It isn't there yet.
  }
}

/** What the first tile of the model shows, as the page asks for it. */
async function readRoot({ nativeDb: { tiles } }: StandaloneDb) {
  const tree = await tiles.requestTileTreeProps(`4_0-E:5_${modelId}`);
  const guid = `${tree.geometryGuid}_${tree.contentIdQualifier}`;
  const tile = await tiles.requestTileContent(tree.id, tree.rootTile.contentId, guid);
  return decodeTile(expectDefined(tile).content).elements;
}

test("what the default view shows is prepared as fine as that needs, and nothing else", {
  timeout: 120_000,
}, async () => {
  useCache("view");
  const [width, height] = [16, 9];
  const db = StandaloneDb.openFile(path);
  const tree = await db.nativeDb.tiles.requestTileTreeProps(`4_0-E:5_${modelId}`);
  const treeRange = Range3d.fromJSON(tree.rootTile.range);
  const { center } = treeRange;
  const rotation = standardViewRotation(StandardViewIndex.Iso);
  // From view coordinates, measured from the middle of the model, to world coordinates: the
  // transpose undoes the rotation, and (0, 0, 0) gives `center`.
  const toWorld = (x: number, y: number, z: number) => center.plus(rotation.multiplyTransposeXYZ(x, y, z));
  const view = db.elements.getElementProps<ViewDefinition3dProps>(db.views.getDefaultViewId());
  // The origin is a corner of the view box, half of each extent from the middle: (-8, -4.5, -50)
  // for 16 by 9 by 100. The angles stay as they were, so the checks below need a default view that
  // already looks from `Iso`.
  const props = { ...view, origin: toWorld(-width / 2, -height / 2, -50), extents: { x: width, y: height, z: 100 } };
  withEditTxn(db, "Look at the middle", (txn) => txn.updateElement(props));
  db.close();

  // Bound before the spy takes its place; otherwise the mock would call itself.
  const run = tileThreads.run.bind(tileThreads);
  const tiles: { readonly depth: number; readonly range: Range3d; readonly header: VxtlHeader }[] = [];
  using _ = vi.spyOn(tileThreads, "run").mockImplementation(async (...args) => {
    const result = await run(...args);
    const request = args[1] as TileTaskRequest;
    if (request.kind === "content") {
      const position = parseContentId(request.contentId);
      const header = new VxtlHeader(ByteStream.fromUint8Array((result as GeneratedTile).content));
      tiles.push({ depth: position.depth, range: findTileRange(treeRange, position, false), header });
    }
    return result;
  });
  await VarnixNative.prepareTiles(path).done;

  const measureRadius = ({ low, high }: Range3d) => low.distance(high) / 2;
  // The root is left out: it is centred on the view, so it would pass the checks below wherever
  // the view ends.
  const below = tiles.filter(({ depth }) => depth > 0);
  expect(below.length).toBeGreaterThan(3);
  for (const { range } of below) {
    // Treats a tile as a sphere around its centre. With a radius of 2, it can touch the view only
    // where |x| < 8 + 2 and |y| < 4.5 + 2.
    const { x, y } = rotation.multiplyPoint(range.center.minus(center));
    expect(Math.abs(x)).toBeLessThan(width / 2 + measureRadius(range));
    expect(Math.abs(y)).toBeLessThan(height / 2 + measureRadius(range));
  }
  // As large as the view shows them.
  const isFineEnough = ({ range, header }: (typeof tiles)[number]) =>
    header.isLeaf || header.maximumSize >= (measureRadius(range) * 1600) / width;
  // Samples 16 by 9 points, one unit apart, on the plane through the middle of the model; all lie
  // within the view.
  for (let x = -7.5; x < 8; x++)
    for (let y = -4; y <= 4; y++) {
      const found = tiles.filter(({ range }) => range.containsPoint(toWorld(x, y, 0)));
      // One tile is enough, as coarser ones may cover the same point. With a radius of 2, it needs
      // a `maximumSize` of at least 2 * 1600 / 16 = 200, unless it is a leaf.
      expect(found.some(isFineEnough)).toBe(true);
    }
});

/**
 * The short interval matters: a test has to step in while the preparation is still going on.
 */
const waitLong = { timeout: 60_000, interval: 5 };

test("a preparation goes on where a killed process has left it", { timeout: 120_000 }, async () => {
  const cache = useCache("killed");
  const code = `import { VarnixNative } from "#native/VarnixNative.ts";
    VarnixNative.setMaxTileCacheSize(${maxSize}, ${JSON.stringify(cache)});
    await VarnixNative.prepareTiles(${JSON.stringify(path)}).done;`;
  // The `#native` import is resolved from the working directory, hence `cwd`.
  const worker = spawn(process.execPath, ["--input-type=module", "-e", code], { cwd: projectFolder, stdio: "inherit" });
  const ended = once(worker, "exit");
  await vi.waitUntil(() => readStoredTiles().length >= 3, waitLong);
  worker.kill("SIGKILL");
  // The second argument of "exit" is the signal. It would be null if the process had finished by
  // itself, and nothing would be left to go on with.
  expect((await ended)[1]).toBe("SIGKILL");
  const before = readStoredTiles();
  await VarnixNative.prepareTiles(path).done;
  const after = readStoredTiles();
  expect(after.length).toBeGreaterThan(before.length);
  const withoutNumber = ({ id, checksum }: StoredTile) => ({ id, checksum });
  expect(after.map(withoutNumber)).toEqual(expect.arrayContaining(before.map(withoutNumber)));
  // A tile that is made again gets a new number. That may happen to those that were on their way when it was killed.
  expect(before.some((tile) => after.some(({ number, id }) => number === tile.number && id === tile.id))).toBe(true);
});

test("who opens, edits and closes a file meanwhile finds its tiles made once, and as it is now", {
  timeout: 120_000,
}, async () => {
  useCache("edited");
  const made: string[] = [];
  const run = tileThreads.run.bind(tileThreads);
  using _ = vi.spyOn(tileThreads, "run").mockImplementation(async (...args) => {
    const result = await run(...args);
    const { treeId, contentId, model } = args[1] as TileTaskRequest & { readonly kind: "content" };
    if ((result as GeneratedTile | undefined)?.elapsedSeconds)
      made.push(JSON.stringify([treeId, contentId, model.state]));
    return result;
  });
  // Nothing here asks for tiles, so those awaited next come from work that opening and closing has
  // set off.
  StandaloneDb.openFile(path).close();
  await vi.waitUntil(() => made.length >= 2, waitLong);

  const db = StandaloneDb.openFile(path);
  const [shown] = (await readRoot(db)).keys();
  withEditTxn(db, "Delete an element", (txn) => txn.deleteElement(shown));
  db.close();

  const count = made.length;
  // Waits for tiles that are finished after the edit, so that the check for duplicates covers both
  // states.
  await vi.waitUntil(() => made.length >= count + 2, waitLong);
  const again = StandaloneDb.openFile(path);
  expect(await readRoot(again)).not.toContain(shown);
  again.close();
  // A set drops repetitions, so a tile made twice for one state leaves the left list longer.
  expect(made.toSorted()).toEqual([...new Set(made)].sort());
});

test.each([
  ["as it was stored", ""],
  ["anew, where what was stored is damaged", "UPDATE Model SET Boxes=zeroblob(length(Boxes))"],
])("a model of which no tiles are left is read %s", { timeout: 120_000 }, async (_, damage) => {
  useCache("lost");
  const before = StandaloneDb.openFile(path);
  const shown = await readRoot(before);
  const openStore = () => new DatabaseSync(expectDefined(findTileStore(path)).path, { timeout: 5000 });
  // The model is stored some time after its first tile is served. Without its row, there would be
  // nothing to read back or to damage.
  await vi.waitUntil(() => {
    using store = openStore();
    return store.prepare("SELECT 1 FROM Model").get();
  }, waitLong);
  before.close();
  using store = openStore();
  // With tiles and outlines gone, the root has to be made again. The damage keeps the length of
  // `Boxes` and zeroes its bytes, so the length alone can't give it away.
  store.exec(`DELETE FROM Tile; DELETE FROM Outline; ${damage}`);
  const db = StandaloneDb.openFile(path);
  expect(await readRoot(db)).toEqual(shown);
  db.close();
});
