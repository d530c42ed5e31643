/*
 * Checks that large meshes are snapped to, tiled, cut, measured and prepared correctly, and that
 * changes to them are noticed. One model with a slope, a part and a user of that part is set up
 * once and shared by the tests down to the one about streams and threads, so their order matters:
 * an edit that is neither saved nor undone is seen by those that follow. The last two tests open
 * models of their own with a tile folder on the disk, because meshes are prepared ahead only where
 * there is a store.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { GeometryStreamProps } from "#common/element/GeometryStreamProps.ts";
import { MassPropertiesOperation } from "#common/rpc/model/MassProperties.ts";
import { SnapMode, type SnapRequestProps } from "#common/rpc/model/SnapRequestProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { openModelFile } from "#native/entosql/testing/tinyModel.ts";
import type { QvfDb } from "#native/QvfDb.ts";
import { elementRow, insertBuilding } from "#native/qvf/instances/testing/building.ts";
import { MeshMemory } from "#native/tiles/bodies/MeshMemory.ts";
import { areSurfacesReady } from "#native/tiles/shapes/Surface.ts";
import { areaOf, decodeTile } from "#native/tiles/testing/decodeTile.ts";
import { LargeStreams } from "./LargeStreams.ts";
import { tileThreads } from "./TileGenerator.ts";
import { setMaxTileCacheSize } from "./tileCacheFolder.ts";
import type { TileTaskRequest } from "./tileTasks.ts";

const size = 90;

/** A slope of 16,200 triangles whose points lie 1 to 1.25 m apart. */
function createSlope(scale = 1): GeometryStreamProps {
  // All points lie on the plane z = 0.75x, so a step of 1 in x is 1.25 long on the slope. The
  // shift of up to 6 mm in y is the same for a whole column of points, which leaves the area at
  // 1.25 * 90 * 90 = 10,125.
  const point = Array.from({ length: (size + 1) ** 2 }, (_, i) => {
    const [x, y] = [i % (size + 1), Math.floor(i / (size + 1))];
    return [scale * x, y + (x % 7) / 1e3, 0.75 * scale * x];
  });
  const pointIndex: number[] = [];
  for (let x = 0; x < size; x++)
    for (let y = 0; y < size; y++) {
      // Indices count from 1, and 0 ends a facet. The cell at x = 0, y = 0 gives 1, -2, 92 and 2,
      // 93, -92: the minus signs stand where each triangle's side along the shared diagonal
      // starts.
      const first = x + y * (size + 1) + 1;
      pointIndex.push(first, -(first + 1), first + size + 1, 0, first + 1, first + size + 2, -(first + size + 1), 0);
    }
  return [{ indexedMesh: { point, pointIndex } }];
}

let db: QvfDb;
let close: () => void;
let place: { model: Id64String; category: Id64String };
let slope: Id64String;
let part: Id64String;
let user: Id64String;

beforeAll(() => {
  ({ db, close } = openModelFile());
  place = insertBuilding(db);
  // The origin is 100 km out along x, so the expected coordinates below have 1e5 added.
  const insert = (geom: GeometryStreamProps) =>
    db.elements.insert(
      elementRow("Generic:PhysicalObject", undefined, {
        ...place,
        geom,
        placement: { origin: [1e5, 0, 0], angles: {} },
      }),
    );
  slope = insert(createSlope());
  part = db.elements.insert(elementRow("FundoCore:GeometryPart", undefined, { geom: createSlope() }));
  user = insert([{ geomPart: { part, origin: [0, 0, 0], scale: 2 } }]);
  // Tile threads work from what is saved, and `abandonChanges` below returns to this state.
  db.saveChanges("Insert slopes");
});
afterAll(() => close());

test("snaps to a large mesh find what they find among all its facets, saved or not", async () => {
  const findSnaps = async (element: Id64String, scale: number) => {
    expect(db.geometry.isLarge(element)).toBe(true);
    const found: unknown[] = [];
    for (const [x, y] of [
      [40.1, 50.1],
      [12.45, 33.02],
      [2.5, 88.3],
    ]) {
      // The view has 50 units to a metre, so the hot distance of 12 is 0.24 m. At scale 1 the
      // first point is about 0.14 m from a corner, the second about 0.05 m from the middle of a
      // side, and the third is out of reach of any corner.
      const request: SnapRequestProps = {
        element,
        hitPoint: [1e5 + scale * x, scale * y, scale * 0.75 * x],
        worldToView: [50, 0, 0, -50e5, 0, -50, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1],
        modes: [SnapMode.Nearest, SnapMode.NearestKeypoint, SnapMode.MidPoint],
        hotDistance: 12,
        divisor: 2,
      };
      // Edits that aren't saved travel with the request, as the threads can't read them from the
      // file.
      const snap = await db.tiles.findSnap(request, db.geometry.readUnsaved([element]));
      expect(snap).toEqual(db.geometry.findSnap(request));
      found.push(snap);
    }
    return found;
  };
  const [onSlope, onUser] = [await findSnaps(slope, 1), await findSnaps(user, 2)];
  const placement = { origin: [1e5, 0.2, 0], angles: {} } as const;
  const changes: Partial<GeometricElement3dProps> = { geom: createSlope(1.01), placement };
  db.elements.update({ id: slope, ...changes });
  const changed = await findSnaps(slope, 1);
  expect(changed).not.toEqual(onSlope);
  // A second edit without a save between: if the meshes of the first edit were used again, the
  // result would equal `changed`.
  db.elements.update({ id: slope, geom: createSlope(1.02) } as Partial<GeometricElement3dProps>);
  expect(await findSnaps(slope, 1)).not.toEqual(changed);
  expect(await findSnaps(user, 2)).toEqual(onUser);
  // Only the part changes here, not the row of the element that uses it.
  db.elements.update({ id: part, geom: createSlope(1.01) } as Partial<GeometricElement3dProps>);
  expect(await findSnaps(user, 2)).not.toEqual(onUser);
  // The tests of the section and of the area need the slope at scale 1 again.
  db.abandonChanges();
  expect(await findSnaps(slope, 1)).toEqual(onSlope);
});

test("a tile with a large mesh is divided, not made finer as a whole", async () => {
  const tile = await db.tiles.requestTileContent(`4_0-E:0_${place.model}`, "-0-0-0-0-0-1");
  const { isLeaf, sizeMultiplier } = decodeTile(expectDefined(tile).content).header;
  // With a `sizeMultiplier`, the tile would be followed by one of the same volume in more detail
  // instead of by smaller ones.
  expect([isLeaf, sizeMultiplier]).toEqual([false, undefined]);
});

test("a large mesh is cut where a section cuts it", async () => {
  // Keeps what has x up to 1e5 + 40.4. That lies between two columns of points, so triangles have
  // to be cut, not just left out.
  const clip = JSON.stringify([{ planes: { clips: [[{ normal: [-1, 0, 0], dist: -1e5 - 40.4 }]] } }]);
  const treeId = `4_0-S:${Buffer.from(clip).toString("hex")}_${place.model}`;
  const tile = await db.tiles.requestTileContent(treeId, "-0-0-0-0-0-1");
  const { triangles, range } = expectDefined(decodeTile(expectDefined(tile).content).elements.get(slope));
  expect(range.high.x).toBeCloseTo(1e5 + 40.4, 1);
  // The ratio may be off by 0.005. Keeping whole cells up to column 41 would give 41 / 40.4 =
  // 1.015, and stopping at column 40 would give 0.990; both fail.
  expect(areaOf(triangles) / (1.25 * 40.4 * size)).toBeCloseTo(1, 2);
});

test("measures a large mesh", async () => {
  const { AccumulateAreas } = MassPropertiesOperation;
  const { area } = await db.geometry.measure({ operation: AccumulateAreas, candidates: [slope] });
  expect(area).toBeCloseTo(1.25 * size ** 2, 1);
});

test("a mesh is prepared anew when it changes, not when its element is moved", async () => {
  // `read` returns its result without waiting, so this has to be done before.
  await areSurfacesReady;
  const written = new Set<number>();
  const memory = new MeshMemory();
  const streams = new LargeStreams(db.connection, db.fonts);
  // Notes the part numbers that are written. `readVersion` also writes the version of a stream
  // here, as part -2, so a write alone doesn't show that a mesh was prepared.
  streams.store = {
    readMesh: (...key) => memory.readMesh(...key),
    writeMeshes(owner, version, part, levels) {
      written.add(part);
      memory.writeMeshes(owner, version, part, levels);
    },
  };
  const update = (props: Partial<GeometricElement3dProps>): boolean => {
    written.clear();
    db.elements.update({ id: slope, ...props });
    streams.read(BigInt(slope), () => ({ bodies: [], parts: [], unreadable: [] }));
    return written.has(0);
  };
  expect(update({})).toBe(true);
  // The version is computed from the bytes of the stream, which a move leaves as they are, so the
  // content kept in memory is used.
  expect(update({ placement: { origin: [5, 5, 5], angles: {} } })).toBe(false);
  expect(update({ geom: createSlope().concat(createSlope()) })).toBe(true);
});

test("a thread reads a stream anew that another one has seen changed before", () => {
  const lines = (count: number): GeometryStreamProps =>
    Array.from({ length: count }, (_, i) => ({
      lineSegment: [
        [0, 0, i],
        [1, 1, i],
      ],
    }));
  const id = db.elements.insert(elementRow("Generic:PhysicalObject", undefined, { ...place, geom: lines(6000) }));
  const store = new MeshMemory();
  // Like two threads, they share the store, but each has its own memory of versions, contents and
  // the bytes read last.
  const [own, other] = [0, 1].map(() => Object.assign(new LargeStreams(db.connection, db.fonts), { store }));
  const measure = (streams: LargeStreams) => {
    let size = 0;
    // The callback runs only if the content isn't kept already; otherwise the size stays 0.
    streams.read(BigInt(id), (bytes) => {
      size = bytes.length;
      return { bodies: [], parts: [], unreadable: [] };
    });
    return size;
  };
  const before = measure(own);
  const change: Partial<GeometricElement3dProps> = { geom: lines(7000) };
  db.elements.update({ id, ...change });
  const after = measure(other);
  expect(after).toBeGreaterThan(before);
  // `other` has stored the new version by now, so `own` learns it without reading the stream. It
  // must drop the bytes it read last, or it would take the 6000 lines for the new state.
  expect(measure(own)).toBe(after);
});

test("a mesh that can't be prepared keeps no others from being shown", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tiles-"));
  // This comes before the model is opened, since a generator looks up its store once, when it is
  // created.
  setMaxTileCacheSize(1e9, folder);
  const { db: other, close: closeOther } = openModelFile();
  try {
    const { model, category } = insertBuilding(other);
    other.elements.insert(elementRow("Generic:PhysicalObject", undefined, { model, category, geom: createSlope() }));
    other.saveChanges("Insert a slope");
    // Taken before the spy replaces the method; otherwise the mock would call itself.
    const run = tileThreads.run.bind(tileThreads);
    using spy = vi.spyOn(tileThreads, "run").mockImplementation(async (path, request, options) => {
      if ((request as TileTaskRequest).kind === "mesh") throw new Error("There is no memory");
      return run(path, request, options);
    });
    expect(await other.tiles.requestTileContent(`4_0-E:0_${model}`, "-0-0-0-0-0-1")).toBeDefined();
    // Shows that a mesh task was really sent and failed, so that the tile above didn't succeed
    // without one.
    expect(spy.mock.calls.map(([, request]) => (request as TileTaskRequest).kind)).toContain("mesh");
  } finally {
    closeOther();
    setMaxTileCacheSize(0, folder);
    rmSync(folder, { recursive: true });
  }
});

test("the first tile of a model shows its large meshes whole, although it is begun before their drafts", async () => {
  const folder = mkdtempSync(join(tmpdir(), "tiles-"));
  setMaxTileCacheSize(1e9, folder);
  const { db: other, close: closeOther } = openModelFile();
  try {
    const { model, category } = insertBuilding(other);
    const geom = createSlope();
    // Drafts are made only if the large streams take more than 4 MiB together, about 350,000 bytes
    // for each of 12. As there are more slopes than threads, of which there are at most 4, the
    // full meshes aren't begun along with the drafts.
    const slopes = Array.from({ length: 12 }, (_, i) => {
      const placement = { origin: [0, 100 * i, 0], angles: {} };
      return other.elements.insert(
        elementRow("Generic:PhysicalObject", undefined, { model, category, geom, placement }),
      );
    });
    other.saveChanges("Insert slopes");
    using spy = vi.spyOn(tileThreads, "run");
    const tile = await other.tiles.requestTileContent(`4_0-E:0_${model}`, "-0-0-0-0-0-1");
    const requests = spy.mock.calls.map(([, request]) => request as TileTaskRequest);
    expect(requests.some((request) => "contentId" in request && request.drafts)).toBe(true);
    const { elements } = decodeTile(expectDefined(tile).content);
    for (const id of slopes) {
      const { triangles } = expectDefined(elements.get(id));
      // Fewer than 8100 of the 16,200 triangles means a simplified mesh, while an area within 5%
      // of the full one means that no piece of it is missing.
      expect(triangles.length).toBeLessThan(size ** 2);
      expect(areaOf(triangles) / (1.25 * size ** 2)).toBeCloseTo(1, 1);
    }
  } finally {
    closeOther();
    setMaxTileCacheSize(0, folder);
    rmSync(folder, { recursive: true });
  }
});
