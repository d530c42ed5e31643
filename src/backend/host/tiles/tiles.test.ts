/*
 * Runs the making of tiles against one sample database in a temporary folder and compares the
 * decoded tiles with its rows. Most tests go through the RPC class as a page does; those about
 * timing and indexes use the generator, its threads or the index directly. The tests share `db`
 * and leave their edits in it, so a later test sees what earlier ones inserted or deleted. The one
 * that closes the model must come after those that read it; the last test opens the file by
 * itself.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { hostState } from "#backend/state/hostState.ts";
import { TileStorage } from "#backend/state/TileStorage.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { Code } from "#common/element/Code.ts";
import type { GeometricElement2dProps, GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { ContentIdProvider } from "#common/tile/ContentIdProvider.ts";
import { computeChildTileProps } from "#common/tile/childTiles.ts";
import type { ObjectReference } from "#common/tile/getTileObjectReference.ts";
import { defaultTileOptions } from "#common/tile/TileOptions.ts";
import type { VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { BoxIndex } from "#native/tiles/serve/BoxIndex.ts";
import { createTileModel, type IdRange, readChangedModel, readModelPart } from "#native/tiles/serve/readTileModel.ts";
import { TileGenerator, tileThreads } from "#native/tiles/serve/TileGenerator.ts";
import type { TileTaskRequest } from "#native/tiles/serve/tileTasks.ts";
import { decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { VarnixTileRpcImpl } from "./VarnixTileRpcImpl.ts";

registerCoreClasses();

const folder = mkdtempSync(join(tmpdir(), "tiles-"));
const rpc = new VarnixTileRpcImpl();
let db: StandaloneDb;
let model: VarnixRpcProps;
/**
 * Kept for the last test, which runs when the database is closed and can't be queried.
 */
let firstModelId: Id64String;

beforeAll(() => {
  const path = join(folder, "sample.varnix");
  createSampleModel(path);
  db = StandaloneDb.openFile(path);
  // Damaged properties mustn't keep anything from being drawn.
  db.nativeDb.connection.execute("UPDATE fundo_Element SET JsonProperties='{' WHERE CodeValue='Brick wall'");
  // The statement above goes directly to the connection and not through `withEditTxn`, so its
  // change is saved here.
  db.saveChanges();
  model = db.getRpcProps();
  [firstModelId] = queryModels();
});

afterAll(() => {
  // The test about closing has closed it already, unless it failed or was filtered out.
  if (db.isOpen) db.close();
  rmSync(folder, { recursive: true });
});

const provider = ContentIdProvider.create(true, defaultTileOptions);

/**
 * Makes a tile and fetches it in two calls, as a page does. The first answer isn't needed: without
 * a tile storage the content is with the backend.
 */
async function readTile({ id: treeId, geometryGuid, contentIdQualifier }: VarnixTileTreeProps, contentId: string) {
  const guid = `${geometryGuid}_${contentIdQualifier}`;
  await rpc.generateTileContent(model, treeId, contentId, guid);
  return decodeTile(await rpc.retrieveTileContent(model, { treeId, contentId, guid }));
}

/** What the tiles of a level show of each element. */
async function readLevel(props: VarnixTileTreeProps, depth: number): Promise<Map<Id64String, Range3d>> {
  const ranges = new Map<Id64String, Range3d>();
  // Goes down from a tile to those of the wanted level and collects what they show. Only the tiles
  // where it stops add elements; those above just lead to their children.
  const visit = async (contentId: string, range: Range3d): Promise<void> => {
    const { header, elements } = await readTile(props, contentId);
    const { isLeaf, sizeMultiplier, emptySubRangeMask } = header;
    // A leaf has no children, so it stands for its part of the level even when it is higher up.
    if (provider.parse(contentId).depth < depth && !isLeaf) {
      const parent = { contentId, range, isLeaf, sizeMultiplier, emptySubRangeMask };
      const { children } = computeChildTileProps(parent, provider, { is2d: false });
      await Promise.all(children.map((child) => visit(child.contentId, Range3d.fromJSON(child.range))));
      return;
    }
    for (const [id, { range: shown, turnedCount }] of elements) {
      expect(turnedCount).toBe(0);
      // An element that reaches over the border of a tile is shown by several, so its ranges are
      // joined.
      ranges.set(id, shown.union(ranges.get(id) ?? new Range3d()));
    }
  };
  await visit(props.rootTile.contentId, Range3d.fromJSON(props.rootTile.range));
  return ranges;
}

/**
 * Ids come as `bigint` and are written as the hexadecimal strings that the API takes: 26 becomes
 * `0x1a`. The order is fixed because tests pick the first or second model by position.
 */
const queryModels = () =>
  db.nativeDb.connection
    .readRows("SELECT DISTINCT ModelId FROM fundo_GeometricElement3d ORDER BY 1")
    .map(([id]) => `0x${(id as bigint).toString(16)}`);

test.each([0, 2])("the tiles of level %i show each element where the database has it", async (depth) => {
  for (const modelId of queryModels()) {
    const props = await rpc.requestTileTreeProps(model, `4_0-E:5_${modelId}`);
    const shown = await readLevel(props, depth);
    const rows = db.nativeDb.connection.readRows(
      "SELECT Id,Low_X,Low_Y,Low_Z,High_X,High_Y,High_Z FROM fundo_GeometricElement3d WHERE ModelId=?",
      BigInt(modelId),
    );
    // The tolerance follows the level. With a diagonal of 1024, a pixel is 1 at level 0 and 0.5 at
    // level 2, so corners may be off by less than 3 and 1.5.
    const pixel = Range3d.fromJSON(props.rootTile.range).diagonal().magnitude() / 1024 / 2 ** (depth / 2);
    for (const [id, ...corners] of rows) {
      const [lowX, lowY, lowZ, highX, highY, highZ] = corners.map(Number);
      const stored = new Range3d(lowX, lowY, lowZ, highX, highY, highZ);
      const range = shown.get(`0x${(id as bigint).toString(16)}`);
      // Tiles may leave out what is tiny: with a pixel of 1, elements whose diagonal is below 4.
      if (!range && stored.diagonal().magnitude() < 4 * pixel) continue;
      // A larger element that is missing gets an infinite distance and so fails the check below.
      const distance = range ? Math.max(range.low.distance(stored.low), range.high.distance(stored.high)) : Infinity;
      expect(distance, `element ${id} of model ${modelId}`).toBeLessThan(3 * pixel);
    }
  }
});

test("after an edit the tiles show the new state, with another GUID", async () => {
  const [modelId] = queryModels();
  const treeId = `4_0-E:5_${modelId}`;
  const before = await rpc.requestTileTreeProps(model, treeId);
  // Taken from what the first tile shows, so the element is surely visible before it is deleted.
  const [elementId] = (await readLevel(before, 0)).keys();
  withEditTxn(db, "Delete an element", (txn) => txn.deleteElement(elementId));
  const after = await rpc.requestTileTreeProps(model, treeId);
  expect(after.geometryGuid).not.toBe(before.geometryGuid);
  expect(await readLevel(after, 0)).not.toContain(elementId);
});

test("a tile that was begun before an edit doesn't stand for the state after it", async () => {
  const [modelId] = queryModels();
  // The model's own `tiles` are used, since the memoizers and their timeouts would get in the way
  // of requests that are held up.
  const { tiles } = db.nativeDb;
  const deleteColumn = () => {
    const [id] = db.queryEntityIds({ from: "SampleBuilding.Column" });
    withEditTxn(db, "Delete a column", (txn) => txn.deleteElement(id));
    return id;
  };
  const requestRoot = async () => {
    const { id, rootTile, geometryGuid, contentIdQualifier } = await tiles.requestTileTreeProps(`4_0-E:5_${modelId}`);
    // The promise is wrapped in an object because an async function would otherwise wait for it
    // before returning. The test needs the request while it is still running.
    return { tile: tiles.requestTileContent(id, rootTile.contentId, `${geometryGuid}_${contentIdQualifier}`) };
  };
  // In this state nobody has asked for the tile yet.
  deleteColumn();
  const { promise: isEdited, resolve: finishEdit } = Promise.withResolvers<void>();
  // Bound before the spy replaces the method, so that the replacement can still do the real work.
  const run = tileThreads.run.bind(tileThreads);
  let isMade = false;
  const threads = vi.spyOn(tileThreads, "run").mockImplementation(async (path, task, options) => {
    const result = await run(path, task, options);
    // Only tasks for tiles have a `contentId`. Others, which the tree's properties may need, pass
    // without delay.
    if (!("contentId" in (task as TileTaskRequest))) return result;
    isMade = true;
    // The tile is finished at this point, but its result is held back until the edit is done.
    await isEdited;
    return result;
  });
  const before = await requestRoot();
  // Without this wait the column could be deleted before the old tile is made, and the test would
  // show nothing.
  await vi.waitUntil(() => isMade);
  // From here on new tasks run as usual, while the call that is held keeps waiting for `isEdited`.
  threads.mockRestore();
  const deleted = deleteColumn();
  const after = await requestRoot();
  // Released only after the second request has begun, so both are under way at the same time.
  finishEdit();
  const [old, current] = (await Promise.all([before.tile, after.tile])).map((tile) =>
    decodeTile(expectDefined(tile).content).elements.has(deleted),
  );
  // The old tile still has the deleted column and the new one doesn't, so neither was given in
  // place of the other.
  expect([old, current]).toEqual([true, false]);
});

type Edit = (txn: EditTxn, props: GeometricElement3dProps) => void;

/**
 * The last member tells whether `readChangedModel` can bring a known model up to date. For a
 * deletion it returns undefined, and the model has to be read anew.
 */
const edits: readonly (readonly [name: string, edit: Edit, isPatched: boolean])[] = [
  [
    "moved",
    (txn, { id, placement }) => {
      const origin = Point3d.fromJSON(placement?.origin).plusXYZ(0.1, 0, 0);
      // The order of the spreads matters: the element's own angles replace the empty ones, and the
      // new origin replaces the old.
      txn.updateElement({ id, placement: { angles: {}, ...placement, origin } });
    },
    true,
  ],
  ["copied", (txn, { id, federationGuid, ...props }) => txn.insertElement(props), true],
  ["deleted", (txn, { id = "" }) => txn.deleteElement(id), false],
];

test.each(edits)("after an element was %s, the index is what it would be anew", (_, edit, isPatched) => {
  const { connection } = db.nativeDb;
  const [, modelId] = queryModels();
  const readAnew = (...ranges: IdRange[]) => {
    const parts = ranges.map((range) => readModelPart(connection, modelId, range));
    return createTileModel(connection, modelId, parts, () => true);
  };
  // Wide enough for the ids of the sample: from 0 to 2 to the power of 62.
  const known = readAnew([0n, 2n ** 62n]);
  // Picks an element that isn't a parent, so that deleting it concerns no other. The subquery must
  // leave out NULL, as `NOT IN` is never true for a list that contains one.
  const [elementId] =
    connection.readRow(
      `SELECT Id FROM fundo_GeometricElement3d WHERE ModelId=? AND Id NOT IN
        (SELECT ParentId FROM fundo_Element WHERE ParentId IS NOT NULL)`,
      BigInt(modelId),
    ) ?? [];
  const props = db.elements.getElementProps<GeometricElement3dProps>({
    id: `0x${elementId?.toString(16)}`,
    wantGeometry: true,
  });
  withEditTxn(db, "Edit", (txn) => edit(txn, props));
  const changed = readChangedModel(connection, known);
  expect(changed !== undefined).toBe(isPatched);
  // In two parts, as threads read large models.
  const middle = BigInt(String(elementId)) + 50n;
  // Both ends of a range belong to it, so the second part begins one higher. For element 100 the
  // parts are 0 to 150 and 151 onwards.
  const anew = readAnew([0n, middle], [middle + 1n, 2n ** 62n]);
  // After a deletion there is no patched model, so two fresh ones are compared: one read whole,
  // one in two parts.
  const [index, fresh] = [changed ?? readAnew([0n, 2n ** 62n]), anew].map((read) => new BoxIndex(read.index));
  // An empty list means that the two indexes don't differ.
  expect(index.findChanges(fresh, 9)).toEqual(new Float64Array());
  const range = Range3d.fromJSON({ low: [-100, -100, -100], high: [100, 100, 100] });
  expect(index.select(range, 0, 10_000, [])).toEqual(fresh.select(range, 0, 10_000, []));
});

test("an element with a wrong number in its geometry doesn't hide the others", async () => {
  const [modelId] = queryModels();
  const treeId = `4_0-E:5_${modelId}`;
  const { rootTile } = await rpc.requestTileTreeProps(model, treeId);
  const [id] = db.queryEntityIds({ from: "SampleBuilding.Column" });
  const { federationGuid, ...props } = db.elements.getElementProps<GeometricElement3dProps>(id);
  // A radius of 1e300 is a valid number, but far beyond any real model.
  const geom = [{ sphere: { center: [0, 0, 0], radius: 1e300 } }];
  const wrong = withEditTxn(db, "Insert", (txn) => txn.insertElement({ ...props, geom }));
  const logWarning = vi.spyOn(Logger, "logWarning");
  // If the sphere counted, the range of the tree would grow enormously.
  expect((await rpc.requestTileTreeProps(model, treeId)).rootTile.range).toEqual(rootTile.range);
  const [, message, metaData] = logWarning.mock.lastCall ?? [];
  // The warning names the model, how many elements were left out and the first of them.
  expect([message, metaData]).toEqual([expect.stringContaining(modelId), { count: 1, first: wrong }]);
  logWarning.mockRestore();
  // Later tests use the same model and shouldn't meet this element.
  withEditTxn(db, "Delete it", (txn) => txn.deleteElement(wrong));
});

/** Makes a model of elements with the same geometry, and returns what its first tile shows. */
async function readFirstTile(places: readonly number[][], ...geometries: readonly (readonly object[])[]) {
  // Each call turns a column into a modelled element. One that has a model already can't be used
  // again, hence the condition.
  const [column] = db.queryEntityIds({
    from: "SampleBuilding.Column",
    where: "EntoInstanceId NOT IN (SELECT EntoInstanceId FROM FundoCore.Model)",
  });
  const { category } = db.elements.getElementProps<GeometricElement3dProps>(column);
  const modelId = withEditTxn(db, "Insert", (txn) => {
    const model = txn.insertModel({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: column } });
    for (const [i, origin] of places.entries()) {
      // Geometries take turns by index: with two of them, even places get the first and odd places
      // the second.
      const geom = geometries[i % geometries.length];
      const element = { classFullName: "Generic:PhysicalObject", model, category, code: Code.createEmpty(), geom };
      txn.insertElement({ ...element, placement: { origin, angles: {} } } as GeometricElement3dProps);
    }
    return model;
  });
  // `model` is here the token of the database again; inside the callback above, the same name
  // meant the id of the new model.
  const props = await rpc.requestTileTreeProps(model, `4_0-E:5_${modelId}`);
  return readTile(props, props.rootTile.contentId);
}

test("where all elements have too many triangles for a tile, some are shown everywhere", async () => {
  // A grid of 40 by 25 places, one unit apart: element 41 is at (1, 1, 0).
  const places = Array.from({ length: 1000 }, (_, i) => [i % 40, Math.floor(i / 40), 0]);
  // Cubes that are too thick to be left out, several in each place.
  const geom = Array.from({ length: 81 }, (_, i) => ({
    box: {
      origin: [(i % 3) / 3, (Math.floor(i / 3) % 3) / 3, (Math.floor(i / 9) % 3) / 3],
      baseX: 0.3,
      baseY: 0.3,
      height: 0.3,
    },
  }));
  const { header, elements } = await readFirstTile(places, geom);
  const shown = [...elements.values()].reduce((all, { range }) => all.union(range), new Range3d());
  // Some elements are left out, so the tile can't be a leaf: its children have to show the rest.
  expect([header.isLeaf, elements.size < places.length]).toEqual([false, true]);
  // A precision of -1 allows a difference of less than 5. The elements that are shown must
  // therefore span nearly the whole grid, and not just the corner that was read first.
  expect([shown.xLength(), shown.yLength()]).toEqual([expect.closeTo(40, -1), expect.closeTo(25, -1)]);
});

test("of a wide survey that has only tiny symbols and points, some of each are seen", async () => {
  // Twenty by twenty places, 500 apart, so the model is some 9500 wide while a symbol measures
  // 0.1. Symbols and points take turns, which makes 200 of each.
  const places = Array.from({ length: 400 }, (_, i) => [500 * (i % 20), 500 * Math.floor(i / 20), 0]);
  const symbol = [
    {
      lineString: [
        [0, 0, 0],
        [0.1, 0.1, 0],
      ],
    },
  ];
  const { elements } = await readFirstTile(places, symbol, [{ pointString: [[0, 0, 0]] }]);
  // A single point has a range without extent, which tells it from a symbol.
  const shown = Map.groupBy(elements.values(), ({ range }) =>
    range.diagonal().magnitude() > 0 ? "symbols" : "points",
  );
  // A kind that is missing altogether gives undefined, which fails as well.
  for (const kind of ["symbols", "points"] as const) expect(shown.get(kind)?.length, kind).toBeGreaterThan(40);
});

test("of a wide drawing that has only tiny symbols, some are seen", async () => {
  const drawing = withEditTxn(db, "Draw", (txn) => {
    const common = { model: "0x1", code: Code.createEmpty() };
    const id = txn.insertElement({ classFullName: "FundoCore:Drawing", ...common });
    const category = txn.insertElement({ classFullName: "FundoCore:DrawingCategory", ...common });
    // The model gets the id of the drawing that it models, so `id` serves below as the model of
    // the graphics and in the name of the tree.
    txn.insertModel({ classFullName: "FundoCore:DrawingModel", modeledElement: { id } });
    const geom = [
      {
        lineString: [
          [0, 0],
          [0.1, 0.1],
        ],
      },
    ];
    for (let i = 0; i < 400; i++) {
      const placement = { origin: [500 * (i % 20), 500 * Math.floor(i / 20)], angle: 0 };
      // `model` has to follow `common`, whose model it replaces.
      const symbol = { classFullName: "FundoCore:DrawingGraphic", ...common, model: id, category, placement, geom };
      txn.insertElement(symbol as GeometricElement2dProps);
    }
    return id;
  });
  const props = await rpc.requestTileTreeProps(model, `4_0-${drawing}`);
  const { elements } = await readTile(props, props.rootTile.contentId);
  expect(elements.size).toBeGreaterThan(40);
});

test("tiles are split by the script that their tree names, as it is at the time", async () => {
  const [modelId] = queryModels();
  const sql = "SELECT Id, CategoryId FROM fundo_GeometricElement3d WHERE ModelId=? ORDER BY High_X - Low_X DESC";
  // The element that is widest in X comes first, since a small one might be left out of the first
  // tile.
  const [id, category] = (db.nativeDb.connection.readRow(sql, BigInt(modelId)) ?? []).map(
    (value) => `0x${(value as bigint).toString(16)}`,
  );
  // Makes a script that moves one element by 1 in X. Its batch id is what the meshes later give as
  // their `animationNode`.
  const scriptOf = (batchId: number) => {
    const transformTimeline = [{ time: 0, value: { transform: Transform.createTranslationXYZ(1, 0, 0).toRows() } }];
    return JSON.stringify([{ modelId, elementTimelines: [{ batchId, elementIds: [id], transformTimeline }] }]);
  };
  const timeline = withEditTxn(db, "Animate", (txn) =>
    txn.insertElement({
      ...{ classFullName: "FundoCore:RenderTimeline", script: scriptOf(7) },
      ...{ model: db.elements.getElementProps(category).model, code: Code.createEmpty() },
    }),
  );
  // The tree's id names the timeline after `A:`.
  const props = await rpc.requestTileTreeProps(model, `4_0-E:5_A:${timeline}_${modelId}`);
  const readNodes = async () => {
    const { document } = await readTile(props, props.rootTile.contentId);
    // Meshes of elements that the script doesn't mention have no node, hence the undefined in the
    // sets below.
    return new Set(Object.values(document.meshes).map(({ animationNode }) => animationNode));
  };
  expect(await readNodes()).toEqual(new Set([undefined, 7]));
  // The tree's properties are from before this change and are used again. The 8 can thus only come
  // from the script being read anew, not from another tree or GUID.
  withEditTxn(db, "Animate", (txn) => txn.updateElement({ id: timeline, script: scriptOf(8) }));
  expect(await readNodes()).toEqual(new Set([undefined, 8]));
});

test("with a store for tiles, pages are sent there", async () => {
  const uploads: [ObjectReference, number][] = [];
  // Stands in for a store on the internet and notes where each tile would go and how long it is.
  hostState.tileStorage = new TileStorage({
    upload: async (reference, data) => void uploads.push([reference, data.length]),
  });
  const [modelId] = queryModels();
  const treeId = `4_0-E:4_${modelId}`;
  try {
    // The 1 is the source for tiles that were uploaded. The GUID is freely chosen and comes back
    // as a directory in the reference below.
    expect(await rpc.generateTileContent(model, treeId, provider.rootContentId, "a_b")).toBe(1);
  } finally {
    // Reset even after a failure, or the tests that follow would upload their tiles too.
    hostState.tileStorage = undefined;
  }
  const reference = {
    baseDirectory: db.varnixId,
    relativeDirectory: `tiles/${treeId}/a_b`,
    objectName: "-1-0-0-0-0-1",
  };
  expect(uploads).toEqual([[reference, expect.any(Number)]]);
});

test("closing a model while its tiles are made leaves one file, and ends their requests", async () => {
  const [modelId] = queryModels();
  // No other test before this one asks for tiles of an `E:6` tree, so these have to be made.
  const treeId = `4_0-E:6_${modelId}`;
  // Twenty different tiles of one level: `i % 8` and `i >> 3` give 0, 0 for the first and 3, 2 for
  // the last.
  const requests = Array.from({ length: 20 }, (_, i) =>
    rpc.generateTileContent(model, treeId, provider.computeId(3, i % 8, i >> 3, 0, 1), ""),
  );
  // Attached before the close, so that requests which fail then don't count as unhandled
  // rejections.
  const settled = Promise.allSettled(requests);
  // Once the first tile is done, the work is surely under way when the model is closed.
  await requests[0];
  db.close();
  // No side files of the database may be left in the folder.
  expect(readdirSync(folder)).toEqual(["sample.varnix"]);
  // Whether they succeed or fail doesn't matter, but a request that never ended would run into the
  // test's time limit.
  await settled;
});

test("a file that is closed while its boxes are read isn't opened again", async () => {
  const tiles = TileGenerator.open(join(folder, "sample.varnix"));
  const run = tileThreads.run.bind(tileThreads);
  // `using` puts the real method back when the test ends, even if it fails.
  using _ = vi.spyOn(tileThreads, "run").mockImplementationOnce(async (...args) => {
    const result = await run(...args);
    // Closes the file after the thread has read it, but before the generator gets the result and
    // goes on.
    tiles.close();
    return result;
  });
  await expect(tiles.requestTileTreeProps(`4_0-E:6_${firstModelId}`)).rejects.toThrow("closed");
  // Opening the file again could have left other files beside it.
  expect(readdirSync(folder)).toEqual(["sample.varnix"]);
});
