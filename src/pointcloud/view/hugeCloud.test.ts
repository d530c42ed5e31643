/*
 * Builds a cloud of 50 million points and moves a close view across it, to show that memory stays
 * within its limit while the finest level is drawn. The file is put together by hand from index
 * records, with a pyramid of levels in which each block has one tile. At each of a hundred places
 * the test loads until nothing is missing, limits the memory and selects once more. The sizes
 * noted after each limiting are compared with the maximum at the end.
 */
import { expect, test } from "vitest";
import { BytesOutStream } from "#pointcloud/base/ABufferInStream.ts";
import { writeContainer } from "#pointcloud/file/Container.ts";
import { FileReader } from "#pointcloud/file/FileReader.ts";
import { type LevelRecord, writeBlockIndex, writeFileRecord, writeTileIndex } from "#pointcloud/file/fileRecord.ts";
import { GridIndex } from "#pointcloud/file/GridIndex.ts";
import { TileIndex } from "#pointcloud/file/TileIndex.ts";
import { TPCReader } from "#pointcloud/file/TPCReader.ts";
import { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { MemoryFileStorage } from "#pointcloud/testing/MemoryFileStorage.ts";
import { DataManager } from "./DataManager.ts";
import { TileSelector } from "./TileSelector.ts";

const pointCount = 49_000;
const tileSize = 100;
/** Along each side of the finest level. */
const numTiles = 32;

function createBounds(x: number, y: number, size: number): Bounds {
  const bounds = new Bounds();
  bounds.add(new Coordinate(x, y, 0));
  bounds.add(new Coordinate(x + size, y + size, 1));
  return bounds;
}

/** Writes 50 million points. All tiles share the same bytes, so that the file is small. */
function writeHugeCloud(): Uint8Array {
  const [file, blocks, tiles] = [new BytesOutStream(), new BytesOutStream(), new BytesOutStream()];
  const levels: LevelRecord[] = [];
  for (let level = 0; level < 7; level++) {
    // Gives 32, 16, 8, 4, 2, 1 and 1 tiles a side. For level 6 the shift yields 0, so the maximum
    // keeps one tile. That extra level matters, as the coarsest one isn't drawn.
    const count = Math.max(1, numTiles >> level);
    const cellSize = tileSize * 2 ** level;
    const grid = { cellSize, size: new GridIndex(count, count, 1) };
    // Has to come before the blocks of this level are written, since the length of the stream is
    // where they will start.
    levels.push({
      ...{ spacing: 0.45 * 2 ** level, tileGrid: grid, blockGrid: grid },
      ...{ blockCount: count ** 2, blocksOffset: blocks.length },
    });
    for (let i = 0; i < count ** 2; i++) {
      const gridIndex = new GridIndex(i % count, Math.floor(i / count), 0);
      const bounds = createBounds(gridIndex.x * cellSize, gridIndex.y * cellSize, cellSize);
      const first = { firstTile: i, firstPoint: i * pointCount };
      // The offset is taken before the tile is written below, so it points at this block's own
      // tile. Swapping the two writes would make it point at the next one.
      writeBlockIndex(blocks, { level, gridIndex, tileCount: 1, ...first, tilesOffset: tiles.length, bounds });
      // Six bytes a point make 294,000 bytes, just the size of the "points" part, and offset 0
      // holds for every tile.
      const location = { offset: 0, size: 6 * pointCount, bounds };
      writeTileIndex(tiles, new TileIndex(level, i, gridIndex, first.firstPoint, pointCount, location));
    }
  }
  const bounds = createBounds(0, 0, numTiles * tileSize);
  writeFileRecord(file, { crs: "EPSG:4326", bounds, attributes: [], levels });
  return writeContainer("TPC3", [
    { name: "file", bytes: file.toBytes() },
    { name: "blocks", bytes: blocks.toBytes() },
    { name: "tiles", bytes: tiles.toBytes() },
    { name: "points", bytes: new Uint8Array(6 * pointCount) },
  ]);
}

test("50 million points stay within fixed memory, wherever one looks", async () => {
  const storage = new MemoryFileStorage();
  await storage.writeFile("huge", writeHugeCloud());
  const manager = new DataManager(new TPCReader(await FileReader.openFile(storage, "huge", true)));
  manager.maxDataSize = 10_000_000;
  const selector = new TileSelector(manager);
  const sizes: number[] = [];
  for (let place = 1; place <= 100; place++) {
    // The steps wrap around at the 3200 m side of the cloud, so the view jumps about: place 1 is
    // at (617, 1229), place 6 at (502, 974).
    const [x, y] = [(place * 617) % 3200, (place * 1229) % 3200];
    // What is within 100 m is seen from close up.
    const getPixelsPerUnit = ({ low, high }: Bounds) =>
      low.x < x + 100 && high.x > x - 100 && low.y < y + 100 && high.y > y - 100 ? 10 : 0;
    // The close square is 200 m wide and touches at most 3 * 3 tiles of the finest level, or
    // 441,000 points. The limit of points therefore never forces a coarser level.
    const request = { frameTime: place, maxPoints: 3_000_000, maxSpacing: 1, getPixelsPerUnit };
    for (let frame = selector.select(request); frame.hasMissingData(); frame = selector.select(request)) {
      const { promise, resolve } = Promise.withResolvers<void>();
      manager.onDataLoaded = resolve;
      manager.load(frame);
      await promise;
    }
    // Passes the time of this frame, so that the tiles just used are told from those of earlier
    // places. The selection after it shows whether the visible ones are still there.
    manager.limitDataSize(place);
    const { tilesToRender } = selector.select(request);
    expect(tilesToRender.size(), `place ${place}`).toBeGreaterThan(0);
    for (const { tileIndex } of tilesToRender) expect(tileIndex.level).toBe(0);
    sizes.push(manager.getLoadedDataSize().toNumber());
  }
  expect(Math.max(...sizes)).toBeLessThanOrEqual(manager.maxDataSize);
});
