/*
 * Checks reading and viewing on clouds that are written into memory first. The first group opens a
 * file and decodes whole levels, comparing them with the source arrays, and also tries damaged
 * files and clipped ranges of levels. The second group puts a data manager and a tile selector on
 * top of a reader, and repeats selecting and loading until a frame lacks nothing. Its tests then
 * look at the number of points shown, at the levels they come from and at the data kept in memory.
 */
import { describe, expect, test, vi } from "vitest";
import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { FileReader } from "#pointcloud/file/FileReader.ts";
import { TPCReader } from "#pointcloud/file/TPCReader.ts";
import { type PointSource, writeTPC } from "#pointcloud/file/writeTPC.ts";
import { AttributeTypes } from "#pointcloud/points/AttributeTypes.ts";
import { PointAttribute } from "#pointcloud/points/PointAttribute.ts";
import { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
import { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { MemoryFileStorage } from "#pointcloud/testing/MemoryFileStorage.ts";
import { DataManager } from "./DataManager.ts";
import { TileSelector, type TileViewRequest } from "./TileSelector.ts";

/** A hilly field of points, so many along each side, 10 cm apart. */
function createField(size: number): PointSource {
  const positions = new Float64Array(3 * size * size);
  const colors = new Uint8Array(positions.length);
  const numbers = new Int32Array(size * size);
  for (let i = 0; i < numbers.length; i++) {
    const [x, y] = [(i % size) / 10, Math.floor(i / size) / 10];
    positions.set([500_000 + x, 5_300_000 + y, 520 + Math.sin(x / 5)], 3 * i);
    // The array keeps the low byte of each value, so the three colours together spell the index of
    // the point. Point 70,000 gets 112, 17 and 1, and 112 + 17 * 256 + 65,536 is 70,000 again.
    // That is how a test can check a colour against the number of its point.
    colors.set([i, i >> 8, i >> 16], 3 * i);
    numbers[i] = i;
  }
  const attribute = new PointAttribute("number", "The place in the list", AttributeTypes.TYPE_INT4);
  // A view of the same memory, four bytes a point, not a copy.
  const attributes = [{ attribute, bytes: new Uint8Array(numbers.buffer) }];
  return { crs: "EPSG:4326", positions, colors, attributes, spacing: 0.1 };
}

async function open(source: PointSource, lazyLoading = true) {
  const storage = new MemoryFileStorage();
  await storage.writeFile("field", writeTPC(source));
  return new TPCReader(await FileReader.openFile(storage, "field", lazyLoading));
}

/**
 * Reads a whole level in the steps the reader needs: blocks, then their tiles, then the bytes,
 * then the points. The bytes are matched to the tiles by position, so neither list may be
 * reordered or filtered in between.
 */
async function readLevel(reader: TPCReader, level: number, request: ReadRequest) {
  const blocks = await reader.readBlockIndexes(level);
  const tiles = (await Promise.all(blocks.map((block) => reader.readTileIndexes(block)))).flat();
  const contents = await reader.readFileContents(tiles);
  return tiles.map((tile, index) => reader.readPoints(tile, request, contents[index]));
}

/**
 * Shared by the tests below, which count on its 400 * 400 = 160,000 points.
 */
const field = createField(400);

describe("files", () => {
  test("the finest level has all points, with their colours and further values", async () => {
    const reader = await open(field);
    const tiles = await readLevel(reader, 0, new ReadRequest());
    const found = new Set<number>();
    let worst = 0;
    for (const tile of tiles) {
      expect(tile.pointCount).toBeLessThanOrEqual(50_000);
      // Looks at every seventh point to save time. A tile of n points gives at least n / 7 of
      // them, so if no number comes twice, more than 160,000 / 7 - 1 different ones are found.
      for (let i = 0; i < tile.pointCount; i += 7) {
        const point = tile.getPoint(i);
        // Without further values this is -1, which no colour equals, so the test fails instead of
        // passing by accident.
        const number = point.values?.[0].getInt4() ?? -1;
        expect(point.color).toBe(number);
        found.add(number);
        const [x, y, z] = field.positions.subarray(3 * number, 3 * number + 3);
        // The numbers lead back to the source, since points come in the order of the tiles and not
        // in that of the list. The largest distance has to stay below a millimetre.
        worst = Math.max(worst, Math.hypot(point.x - x, point.y - y, point.z - z));
      }
    }
    expect(tiles.reduce((sum, { pointCount }) => sum + pointCount, 0)).toBe(160_000);
    expect(found.size).toBeGreaterThan(160_000 / 7 - 1);
    expect(worst).toBeLessThan(0.001);
  });

  test("each level has about a quarter of the points", async () => {
    const reader = await open(field);
    const counts: number[] = [];
    for (let level = 0; level < reader.getLevelCount(); level++) {
      const tiles = await readLevel(reader, level, new ReadRequest());
      counts.push(tiles.reduce((sum, { pointCount }) => sum + pointCount, 0));
    }
    // The slice starts at level 1 but its entries count from 0, so `counts[i]` is the next finer
    // level: for i = 0, level 1 is divided by level 0. One digit of precision accepts ratios from
    // about 0.22 to 0.32.
    for (const [i, count] of counts.slice(1, 4).entries()) expect(count / counts[i]).toBeCloseTo(0.27, 1);
  });

  test("an area, thinned, without colours", async () => {
    const reader = await open(field);
    const request = ReadRequest.create(false, false, false, 1);
    // Read before the area is set on the same request, so that this is the whole level, with half
    // of its 160,000 points.
    const [all] = [await readLevel(reader, 0, request)];
    request.areaFilter = new Bounds();
    for (const [x, z] of [
      [10, 0],
      [20, 1000],
    ])
      request.areaFilter.add(new Coordinate(500_000 + x, 5_300_000 + x, z));
    const tiles = (await readLevel(reader, 0, request)).filter(({ pointCount }) => pointCount > 0);
    const count = (list: typeof all) => list.reduce((sum, { pointCount }) => sum + pointCount, 0);
    expect(count(all)).toBe(80_000);
    // The area is 10 m wide both ways, which at 10 cm makes about 101 * 101 = 10,201 points. Half
    // of them are about 5100. The heights, between 519 and 521, lie well within 0 and 1000, so z
    // leaves out none.
    expect(count(tiles)).toBeGreaterThan(4900);
    expect(count(tiles)).toBeLessThan(5300);
    for (const tile of tiles) {
      expect(tile.colors).toBeUndefined();
      const { x, y } = tile.getPoint(tile.pointCount - 1);
      expect(Math.min(x - 500_010, y - 5_300_010)).toBeGreaterThan(-0.01);
      expect(Math.max(x - 500_020, y - 5_300_020)).toBeLessThan(0.01);
    }
  });

  test("damaged files are refused, wherever the damage is", async () => {
    const file = writeTPC(createField(20));
    for (let i = 0; i < 400; i++) {
      // Every fourth copy is also cut short: for i = 100 a quarter of the file is left, for i = 0
      // nothing. In a copy of full length one to five bytes are overwritten. For i = 3 these are
      // the four from 21 on, which become 3.
      const damaged = file.slice(0, i % 4 === 0 ? (file.length * i) / 400 : undefined);
      // Most of it within the tables.
      damaged.fill(i, (i * 7) % Math.min(damaged.length, 3000), ((i * 7) % 3000) + 1 + (i % 5));
      const storage = new MemoryFileStorage();
      await storage.writeFile("damaged", damaged);
      try {
        const reader = new TPCReader(await FileReader.openFile(storage, "damaged", false));
        // Goes through all levels down to the points, since damage in a later table shows only
        // when that table is read.
        for (let level = 0; level < reader.getLevelCount(); level++) await readLevel(reader, level, new ReadRequest());
      } catch (error) {
        // A copy that can be read without an error passes too. What is thrown, though, has to be
        // one of these messages and not, say, a RangeError from deep within the decoding.
        expect(error, `damage ${i}`).toMatchObject({
          message: expect.stringMatching(/Assert|damaged" has no|Cannot create/),
        });
      }
    }
  });

  test("a part of the levels", async () => {
    const reader = await open(field);
    const count = reader.getLevelCount();
    // Level 0 of the clipped reader is level 1 of the file, whose spacing is twice 0.1. Starting
    // at 1, `count` levels would reach one past the last.
    expect(reader.clipToLevelRange(1, count - 1).getLevelSpacing(0)).toBe(0.2);
    expect(() => reader.clipToLevelRange(1, count)).toThrow(
      `Assert failed: Level range 1+${count} not possible in ${count} levels`,
    );
  });
});

/** Looks at all of a cloud from above, with this many pixels a metre; from close up only at the corner of the field. */
function createRequest(pixelsPerMetre: number, frameTime = 1, maxPoints = 1e9): TileViewRequest {
  return {
    frameTime,
    maxPoints,
    maxSpacing: 1,
    getPixelsPerUnit: ({ low }) => (pixelsPerMetre > 10 && low.x > 500_010 ? 0 : pixelsPerMetre),
  };
}

/**
 * Loads in rounds, because what one round brings can make the selector ask for more. The callback
 * is set before loading starts, so that a quick answer isn't missed, and each round needs a new
 * promise, as one settles only once. The loop also relies on being called after a failed load and
 * on frames that then stop asking for the data.
 */
async function loadAll(manager: DataManager, selector: TileSelector, request: TileViewRequest) {
  for (;;) {
    const frame = selector.select(request);
    if (!frame.hasMissingData()) return frame;
    const { promise, resolve } = Promise.withResolvers<void>();
    manager.onDataLoaded = resolve;
    manager.load(frame);
    await promise;
  }
}

const countPoints = (frame: Awaited<ReturnType<typeof loadAll>>) =>
  frame.tilesToRender.toArray().reduce((sum, { pointCount }) => sum + pointCount, 0);

describe("what a view shows", () => {
  test("is finer from close up, within the limit of points", async () => {
    const manager = new DataManager(await open(field));
    const selector = new TileSelector(manager);
    const far = await loadAll(manager, selector, createRequest(1));
    const near = await loadAll(manager, selector, createRequest(10));
    // A million pixels wouldn't help here: the scale is the same as before, and only the limit of
    // points makes the selection coarser.
    const limited = await loadAll(manager, selector, createRequest(10, 1, 50_000));
    expect(countPoints(far)).toBeLessThan(5000);
    expect(countPoints(near)).toBe(160_000);
    expect(countPoints(limited)).toBeLessThanOrEqual(50_000);
    expect(countPoints(limited)).toBeGreaterThan(10_000);
    for (const { tileIndex } of near.tilesToRender) expect(tileIndex.level).toBe(0);
  });

  test("is coarse where the file can't be read, and complete all the same", async () => {
    const storage = new MemoryFileStorage();
    const file = writeTPC(field);
    await storage.writeFile("field", file);
    const manager = new DataManager(new TPCReader(await FileReader.openFile(storage, "field", true)));
    const selector = new TileSelector(manager);
    const far = await loadAll(manager, selector, createRequest(1));
    // The coarse tiles have been loaded by now, so they are what the near view can fall back on.
    vi.spyOn(storage, "readFileParts").mockRejectedValue(new Error("The server is gone"));
    const near = await loadAll(manager, selector, createRequest(10));
    expect(countPoints(near)).toBe(countPoints(far));
    // Has to come before the clock is changed, as it would undo that as well.
    vi.restoreAllMocks();
    // After a minute the server is asked again.
    vi.spyOn(ASystem, "time").mockReturnValue(ASystem.time() + 61);
    expect(countPoints(await loadAll(manager, selector, createRequest(10)))).toBe(160_000);
    vi.restoreAllMocks();
  });

  test("stays within its memory, and comes back", async () => {
    const manager = new DataManager(await open(field));
    const selector = new TileSelector(manager);
    manager.maxDataSize = 500_000;
    await loadAll(manager, selector, createRequest(10, 1));
    expect(manager.getLoadedDataSize().isLargerThanOrEqualTo(ALong.fromInt(1_440_000))).toBe(true);
    // The tiles were used in frame 1, so limiting for the same frame must leave them, although
    // they are over the limit. The last comparison of sizes needs this.
    manager.limitDataSize(1);
    const before = manager.getLoadedDataSize().toNumber();
    const far = await loadAll(manager, selector, createRequest(1, 2));
    // Frame 2 used just the coarse tiles, so the fine ones can go now.
    manager.limitDataSize(2);
    expect(manager.getLoadedDataSize().toNumber()).toBeLessThanOrEqual(500_000);
    expect(countPoints(await loadAll(manager, selector, createRequest(10, 3)))).toBe(160_000);
    expect(manager.getLoadedDataSize().toNumber()).toBe(before);
    for (const { tileIndex } of far.tilesToRender) expect(manager.isTileLoaded(tileIndex)).toBeDefined();
  });

  test("drops points after a while without use, looking once a minute", async () => {
    const manager = new DataManager(await open(field));
    await loadAll(manager, new TileSelector(manager), createRequest(1, 10));
    const size = manager.getLoadedDataSize();
    // The points were last used at 10. At 70 they are 60 seconds old and still stay; at 131 they
    // are 121 seconds old and go.
    for (const time of [10, 69, 70]) manager.doGarbageCollect(time);
    // Compares the objects themselves, so the manager must not even have replaced its sum.
    expect(manager.getLoadedDataSize()).toBe(size);
    manager.doGarbageCollect(131);
    expect(manager.getLoadedDataSize().isZero()).toBe(true);
  });
});
