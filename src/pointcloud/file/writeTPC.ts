/*
 * Turns points in memory into a file with several levels of detail, each cut into a grid of tiles
 * that are grouped into blocks. Level 0 takes all points; each later one thins the indices of the
 * one before and doubles the cells. Only indices travel from step to step, while coordinates and
 * values stay in the source until a tile is written. Blocks, tiles and points grow side by side as
 * separate outputs, and the records hold offsets into them, so nothing may be reordered after it
 * is written. The file record is made last, once all levels are known.
 */
import { BytesOutStream } from "#pointcloud/base/ABufferInStream.ts";
import { AttributeTypes } from "#pointcloud/points/AttributeTypes.ts";
import { PointAttribute } from "#pointcloud/points/PointAttribute.ts";
import { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { writeContainer } from "./Container.ts";
import { type BlockIndex, type LevelRecord, writeBlockIndex, writeFileRecord, writeTileIndex } from "./fileRecord.ts";
import { type Grid, GridIndex } from "./GridIndex.ts";
import { TileIndex } from "./TileIndex.ts";

/** Points to write into a file. */
export interface PointSource {
  /** The code of the coordinate system, as in "EPSG:25832", or its well-known text. */
  readonly crs: string;
  /** Three for each point. */
  readonly positions: Float64Array;
  /** Red, green and blue for each point. */
  readonly colors?: Uint8Array;
  readonly intensities?: Uint16Array;
  /** Further values, as `AttributeTypes` says: a block of bytes for all points. No booleans. */
  readonly attributes?: readonly { readonly attribute: PointAttribute; readonly bytes: Uint8Array }[];
  /** How far apart the points are, about. */
  readonly spacing: number;
  /** How many points a tile may have; 50,000 unless given. */
  readonly maxTilePoints?: number;
}

/** How many points may be drawn from far away. */
const maxFirstPoints = 2000;
/** How many tiles a block has along each side. */
const tilesPerBlock = 4;

/** Writes a point cloud with all its levels. Each is a thinned copy of the one before, with cells twice as large. */
export function writeTPC(source: PointSource): Uint8Array<ArrayBuffer> {
  const { positions, spacing, maxTilePoints = 50_000 } = source;
  const bounds = getBounds(positions);
  const blocks = collectAttributes(source);
  const [blockStream, tileStream] = [new BytesOutStream(), new BytesOutStream()];
  const points = new PointWriter(source, blocks);
  const levels: LevelRecord[] = [];
  let indices: Uint32Array = Uint32Array.from({ length: positions.length / 3 }, (_, i) => i);
  let cellSize = findCellSize(positions, bounds, spacing, maxTilePoints);
  // Offsets reached in the streams of blocks and tiles. They run on through all levels, and
  // `writeLevel` moves the one for tiles.
  const counters = { blocks: 0, tiles: 0 };
  let isFirstPicture = false;
  for (let level = 0; ; level++) {
    const levelSpacing = spacing * 2 ** level;
    // Thinning what is already thinned makes the points of a level a subset of those before. They
    // are written again in full for each level.
    if (level > 0) indices = thin(positions, indices, bounds.low, levelSpacing);
    const tileGrid = createGrid(bounds, cellSize);
    const blockGrid = createGrid(bounds, cellSize * tilesPerBlock);
    const tiles = divide(positions, indices, bounds.low, tileGrid);
    const written = writeLevel(level, tiles, points, counters, tileStream);
    for (const block of written) writeBlockIndex(blockStream, block);
    levels.push({
      spacing: levelSpacing,
      blockGrid,
      tileGrid,
      blockCount: written.length,
      blocksOffset: counters.blocks,
    });
    counters.blocks = blockStream.length;
    // The coarsest level is never drawn: the one below it is the first picture, and has to be there soon.
    if (level > 0 && isFirstPicture) break;
    // With 9000, 3000 and 800 points left, level 2 is the first within the limit, so level 3 is
    // still written and the loop ends there. Even a single point gets two levels.
    isFirstPicture = indices.length <= maxFirstPoints;
    cellSize *= 2;
  }
  const file = new BytesOutStream();
  const attributes = blocks.map(({ attribute }) => attribute);
  writeFileRecord(file, { crs: source.crs, bounds, attributes, levels });
  return writeContainer("TPC3", [
    { name: "file", bytes: file.toBytes() },
    { name: "blocks", bytes: blockStream.toBytes() },
    { name: "tiles", bytes: tileStream.toBytes() },
    { name: "points", bytes: points.toBytes() },
  ]);
}

interface AttributeSource {
  readonly attribute: PointAttribute;
  readonly bytes: Uint8Array;
}

/**
 * The order made here is that of the blocks in each tile and of the attributes in the file record.
 * The two have to agree, as a reader finds a block by adding up the sizes of those before it.
 */
function collectAttributes({ colors, intensities, attributes = [] }: PointSource): AttributeSource[] {
  const standard = (name: string, type: number, bytes: Uint8Array | undefined) => {
    if (!bytes) return [];
    const attribute = new PointAttribute(name, "", type);
    attribute.isStandard = true;
    return [{ attribute, bytes }];
  };
  // The array may be a view of part of a larger buffer, so offset and length are needed to get
  // just its own bytes.
  const intensityBytes =
    intensities && new Uint8Array(intensities.buffer, intensities.byteOffset, intensities.byteLength);
  return [
    ...standard("color", AttributeTypes.TYPE_COLOR, colors),
    ...standard("intensity", AttributeTypes.TYPE_INT2, intensityBytes),
    ...attributes,
  ];
}

/** Writes the points of one tile after the other. */
class PointWriter {
  private readonly positions: Float64Array;
  private readonly attributes: readonly AttributeSource[];
  private readonly pieces: Uint8Array[] = [];
  private length = 0;

  constructor({ positions }: PointSource, attributes: readonly AttributeSource[]) {
    this.positions = positions;
    this.attributes = attributes;
  }

  /** Returns where the tile is. */
  write(indices: readonly number[]) {
    // The box fits the tile's own points, not its grid cell, which makes the steps of the numbers
    // as fine as the points allow.
    const bounds = new Bounds();
    const point = new Coordinate();
    for (const index of indices) {
      point.setXYZ(this.positions[3 * index], this.positions[3 * index + 1], this.positions[3 * index + 2]);
      bounds.add(point);
    }
    const { low, high } = bounds;
    const lows = [low.x, low.y, low.z];
    // A tile 100 wide has 655.35 steps to the unit, so a point 25 from the low side becomes 16384
    // after rounding. An axis without extent gets 0, which avoids a division by zero and makes all
    // its numbers 0.
    const scales = [high.x - low.x, high.y - low.y, high.z - low.z].map((size) => (size > 0 ? 65535 / size : 0));
    const numbers = new Uint16Array(3 * indices.length);
    for (let i = 0; i < numbers.length; i++) {
      const value = this.positions[3 * indices[Math.floor(i / 3)] + (i % 3)];
      numbers[i] = Math.round((value - lows[i % 3]) * scales[i % 3]);
    }
    const start = this.length;
    this.add(new Uint8Array(numbers.buffer));
    for (const { attribute, bytes } of this.attributes) {
      // Each value takes whole bytes here. A boolean would fill a byte where a reader looks for a
      // bit, hence sources may have none.
      const size = AttributeTypes.getByteSize(attribute.type, 1);
      const block = new Uint8Array(size * indices.length);
      for (const [i, index] of indices.entries()) block.set(bytes.subarray(size * index, size * (index + 1)), size * i);
      this.add(block);
    }
    return { offset: start, size: this.length - start, bounds };
  }

  private add(bytes: Uint8Array): void {
    this.pieces.push(bytes);
    this.length += bytes.length;
  }

  toBytes(): Uint8Array {
    const all = new Uint8Array(this.length);
    let offset = 0;
    for (const piece of this.pieces) {
      all.set(piece, offset);
      offset += piece.length;
    }
    return all;
  }
}

/** Writes the tiles of a level block by block, and returns the blocks. */
function writeLevel(
  level: number,
  tiles: readonly GridTile[],
  points: PointWriter,
  counters: { tiles: number },
  tileStream: BytesOutStream,
): BlockIndex[] {
  // The tiles of a block have to stand together, since a block names only its first tile and a
  // count. `divide` returns them in the order of their first points, so they are gathered by block
  // before any is written.
  const byBlock = new Map<string, { gridIndex: GridIndex; tiles: GridTile[] }>();
  for (const tile of tiles) {
    const { x, y, z } = tile.gridIndex;
    const [blockX, blockY, blockZ] = [x, y, z].map((index) => Math.floor(index / tilesPerBlock));
    const gridIndex = new GridIndex(blockX, blockY, blockZ);
    // The text serves as key because a Map compares objects by identity, and a new index is made
    // for each tile.
    const block = byBlock.get(String(gridIndex)) ?? { gridIndex, tiles: [] };
    byBlock.set(String(gridIndex), block);
    block.tiles.push(tile);
  }
  // Both start from 0 in each level, unlike the offsets. If the first block has 3 tiles with 1000
  // points, the second starts at tile 3 and point 1000. Each record has to take them before its
  // tiles move them on.
  let [firstTile, firstPoint] = [0, 0];
  return [...byBlock.values()].map((block) => {
    const bounds = new Bounds();
    const record = { level, gridIndex: block.gridIndex, tileCount: block.tiles.length, firstTile, firstPoint };
    const tilesOffset = counters.tiles;
    for (const { gridIndex, indices } of block.tiles) {
      const location = points.write(indices);
      bounds.add(location.bounds.low);
      bounds.add(location.bounds.high);
      writeTileIndex(tileStream, new TileIndex(level, firstTile++, gridIndex, firstPoint, indices.length, location));
      firstPoint += indices.length;
    }
    counters.tiles = tileStream.length;
    return { ...record, tilesOffset, bounds };
  });
}

function getBounds(positions: Float64Array): Bounds {
  const bounds = new Bounds();
  const point = new Coordinate();
  for (let i = 0; i < positions.length; i += 3) {
    point.setXYZ(positions[i], positions[i + 1], positions[i + 2]);
    bounds.add(point);
  }
  if (!bounds.isValid()) throw new Error("A point cloud needs points");
  return bounds;
}

/** Returns the largest size of tiles at which none has too many points. */
function findCellSize(positions: Float64Array, bounds: Bounds, spacing: number, maxTilePoints: number): number {
  const { low, high } = bounds;
  // The tiny excess keeps the farthest point in the first cell: 100 / 100 would give index 1 and a
  // second cell. With `spacing` among the sizes, points all in one place still get a cell of some
  // size.
  let cellSize = Math.max(high.x - low.x, high.y - low.y, high.z - low.z, spacing) * (1 + 1e-9);
  // Halving ends at the spacing even if a tile is still too full, because points in the same place
  // could never be parted. The result is thus more than half the spacing.
  while (cellSize > spacing && countFullest(positions, low, createGrid(bounds, cellSize)) > maxTilePoints)
    cellSize /= 2;
  return cellSize;
}

function createGrid({ low, high }: Bounds, cellSize: number): Grid {
  // One more than the highest index, as a point at the upper edge needs a cell too: an extent of
  // 100 in cells of 40 has indices 0 to 2.
  const count = (from: number, to: number) => Math.floor((to - from) / cellSize) + 1;
  return { cellSize, size: new GridIndex(count(low.x, high.x), count(low.y, high.y), count(low.z, high.z)) };
}

interface GridTile {
  readonly gridIndex: GridIndex;
  readonly indices: readonly number[];
}

/** Sorts points into the cells of a grid. */
function divide(positions: Float64Array, indices: Uint32Array, low: Coordinate, { cellSize, size }: Grid): GridTile[] {
  const tiles = new Map<number, GridTile & { readonly indices: number[] }>();
  for (const index of indices) {
    const x = Math.floor((positions[3 * index] - low.x) / cellSize);
    const y = Math.floor((positions[3 * index + 1] - low.y) / cellSize);
    const z = Math.floor((positions[3 * index + 2] - low.z) / cellSize);
    // Unique as long as y and z stay below the grid's size, so the grid has to come from the same
    // bounds and cell size. With 10 by 4 cells in y and z, cell 2, 3, 1 has key 93.
    const key = (x * size.y + y) * size.z + z;
    const tile = tiles.get(key);
    if (tile) tile.indices.push(index);
    else tiles.set(key, { gridIndex: new GridIndex(x, y, z), indices: [index] });
  }
  return [...tiles.values()];
}

/** Returns how many points the fullest cell of a grid has. */
function countFullest(positions: Float64Array, low: Coordinate, { cellSize, size }: Grid): number {
  // The cells must be those of `divide`, or the limit checked here would say nothing about level
  // 0. Only counts are kept, as this runs for each size tried.
  const counts = new Map<number, number>();
  let fullest = 0;
  for (let i = 0; i < positions.length; i += 3) {
    const x = Math.floor((positions[i] - low.x) / cellSize);
    const y = Math.floor((positions[i + 1] - low.y) / cellSize);
    const z = Math.floor((positions[i + 2] - low.z) / cellSize);
    const key = (x * size.y + y) * size.z + z;
    const count = (counts.get(key) ?? 0) + 1;
    counts.set(key, count);
    if (count > fullest) fullest = count;
  }
  return fullest;
}

/** Keeps the first point in each cube of the spacing. */
function thin(positions: Float64Array, indices: Uint32Array, low: Coordinate, spacing: number): Uint32Array {
  const taken = new Set<number>();
  // Numbers hold 17 bits for each axis.
  const limit = 2 ** 17;
  // The first in the order of `indices` wins, so the result keeps that order.
  return indices.filter((index) => {
    const x = Math.floor((positions[3 * index] - low.x) / spacing) % limit;
    const y = Math.floor((positions[3 * index + 1] - low.y) / spacing) % limit;
    const z = Math.floor((positions[3 * index + 2] - low.z) / spacing) % limit;
    // Three times 17 bits make 51, below the 53 up to which a number is exact, so no two sets of
    // reduced x, y and z share a key.
    const key = (x * limit + y) * limit + z;
    if (taken.has(key)) return false;
    taken.add(key);
    return true;
  });
}
