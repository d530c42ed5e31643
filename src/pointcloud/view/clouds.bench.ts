/*
 * Times the decoding of the finest level of a made-up cloud of a million points, beside a plain
 * copy of the same bytes as a yardstick. The file is written, opened and read once before the
 * test, so that neither storage nor the reading of indexes counts in the times. Both benchmarks
 * walk the same contents, which stand in the order of the tiles.
 */
import { beforeAll, test } from "vitest";
import { FileReader } from "#pointcloud/file/FileReader.ts";
import { TPCReader } from "#pointcloud/file/TPCReader.ts";
import { writeTPC } from "#pointcloud/file/writeTPC.ts";
import { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
import { MemoryFileStorage } from "#pointcloud/testing/MemoryFileStorage.ts";

let tiles: Awaited<ReturnType<TPCReader["readTileIndexes"]>>;
let contents: readonly Uint8Array<ArrayBuffer>[];
let reader: TPCReader;
const size = 1000;

beforeAll(async () => {
  // Three values a point, in turn x, y and z. For i = 3004 the point is 1001 and the remainder 1,
  // which gives y = 1.
  const positions = Float64Array.from({ length: 3 * size * size }, (_, i) => {
    const point = Math.floor(i / 3);
    return [point % size, Math.floor(point / size), Math.sin(point)][i % 3];
  });
  const storage = new MemoryFileStorage();
  const colors = new Uint8Array(positions.length);
  await storage.writeFile("field", writeTPC({ crs: "EPSG:4326", positions, colors, spacing: 1 }));
  reader = new TPCReader(await FileReader.openFile(storage, "field", true));
  const blocks = await reader.readBlockIndexes(0);
  tiles = (await Promise.all(blocks.map((block) => reader.readTileIndexes(block)))).flat();
  contents = await reader.readFileContents(tiles);
});

test("a million points", async ({ bench }) => {
  await bench("decode", () => {
    const request = ReadRequest.create(true, false, false, 0);
    for (const [i, tile] of tiles.entries()) reader.readPoints(tile, request, contents[i]);
  }).run();
  await bench("peer: copy the bytes", () => {
    for (const bytes of contents) bytes.slice();
  }).run();
});
