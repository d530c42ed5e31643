/*
 * Turns the record of a point file and its indexes of blocks and tiles into bytes and back.
 * Nothing in the bytes names a field, so a reader has to take the values in the order and widths
 * in which its writer put them. The record gives the offsets and counts needed to fetch a level's
 * blocks, and a block gives those for its tiles. The numbers of tiles and their first points
 * aren't stored with the tiles but worked out while reading.
 */
import { ABufferInStream, type InStream, type OutStream } from "#pointcloud/base/ABufferInStream.ts";
import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { LittleEndian } from "#pointcloud/base/LittleEndian.ts";
import { PointAttribute } from "#pointcloud/points/PointAttribute.ts";
import { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { type Grid, GridIndex } from "./GridIndex.ts";
import { TileIndex } from "./TileIndex.ts";

/** A level of the pyramid. Level 0 is the finest. */
export interface LevelRecord {
  /** How far apart its points are. */
  readonly spacing: number;
  readonly blockGrid: Grid;
  readonly tileGrid: Grid;
  readonly blockCount: number;
  /** Where its blocks are in the part "blocks". */
  readonly blocksOffset: number;
}

/** What the part "file" says. */
export interface FileRecord {
  /** The coordinate system, as a code or as well-known text. */
  readonly crs: string;
  readonly bounds: Bounds;
  readonly attributes: readonly PointAttribute[];
  /**
   * The place in this list is the number of the level.
   */
  readonly levels: readonly LevelRecord[];
}

/** A block of tiles that lie together, in space and in the file. */
export interface BlockIndex {
  readonly level: number;
  readonly gridIndex: GridIndex;
  /**
   * Times `tileRecordSize`, this is the length of the range that `FileReader.readTileIndexes`
   * fetches.
   */
  readonly tileCount: number;
  /** The number of its first tile in the level. */
  readonly firstTile: number;
  /** The number of its first point in the level. */
  readonly firstPoint: number;
  /** Where its tiles are in the part "tiles". */
  readonly tilesOffset: number;
  readonly bounds: Bounds;
}

/** Bytes of a block and of a tile in the file's indexes. */
export const blockRecordSize = 3 * 4 + 4 + 4 + 8 + 8 + 48;
/**
 * Comes to 76: three integers of the grid index, the point count, an offset of 8 bytes, the size,
 * and six doubles of the box. It has to change together with `writeTileIndex` and
 * `readTileIndexes`, which gets its number of tiles by dividing by it.
 */
export const tileRecordSize = 3 * 4 + 4 + 8 + 4 + 48;

/** More would only come from a damaged file. */
const maxLevels = 64;

export function writeFileRecord(stream: OutStream, { crs, bounds, attributes, levels }: FileRecord): void {
  LittleEndian.writeStreamString(stream, crs);
  writeBounds(stream, bounds);
  LittleEndian.writeStreamInteger(stream, attributes.length);
  for (const { name, description, type, isStandard } of attributes) {
    LittleEndian.writeStreamString(stream, name);
    LittleEndian.writeStreamString(stream, description);
    LittleEndian.writeStreamInteger(stream, type);
    LittleEndian.writeStreamByte(stream, isStandard ? 1 : 0);
  }
  LittleEndian.writeStreamInteger(stream, levels.length);
  for (const { spacing, blockGrid, tileGrid, blockCount, blocksOffset } of levels) {
    LittleEndian.writeStreamDouble(stream, spacing);
    for (const { cellSize, size } of [blockGrid, tileGrid]) {
      LittleEndian.writeStreamDouble(stream, cellSize);
      writeGridIndex(stream, size);
    }
    LittleEndian.writeStreamInteger(stream, blockCount);
    writeOffset(stream, blocksOffset);
  }
}

export function readFileRecord(bytes: Uint8Array): FileRecord {
  const stream = new ABufferInStream(bytes, 0, bytes.length);
  const crs = LittleEndian.readStreamString(stream) ?? "";
  const bounds = readBounds(stream);
  // An attribute takes more than one byte, so a count above the number of bytes can't be true.
  const attributes = readList(stream, bytes.length, () => {
    const name = LittleEndian.readStreamString(stream) ?? "";
    const description = LittleEndian.readStreamString(stream) ?? "";
    const attribute = new PointAttribute(name, description, LittleEndian.readStreamInteger(stream));
    attribute.isStandard = LittleEndian.readStreamByte(stream) !== 0;
    return attribute;
  });
  const levels = readList(stream, maxLevels, () => {
    const spacing = LittleEndian.readStreamDouble(stream);
    // The array is filled from left to right, so the grid of the blocks is read first, as it was
    // written.
    const [blockGrid, tileGrid] = [readGrid(stream), readGrid(stream)];
    const blockCount = LittleEndian.readStreamInteger(stream);
    return { spacing, blockGrid, tileGrid, blockCount, blocksOffset: readOffset(stream) };
  });
  return { crs, bounds, attributes, levels };
}

export function writeBlockIndex(stream: OutStream, block: BlockIndex): void {
  writeGridIndex(stream, block.gridIndex);
  LittleEndian.writeStreamInteger(stream, block.tileCount);
  LittleEndian.writeStreamInteger(stream, block.firstTile);
  writeOffset(stream, block.firstPoint);
  writeOffset(stream, block.tilesOffset);
  writeBounds(stream, block.bounds);
}

/**
 * The level isn't in the bytes, so the caller names it. Properties are evaluated from top to
 * bottom, which makes their order here the order of reading. 168 bytes give two blocks of 84, and
 * no bytes give an empty list.
 */
export function readBlockIndexes(bytes: Uint8Array, level: number): BlockIndex[] {
  const stream = new ABufferInStream(bytes, 0, bytes.length);
  return Array.from({ length: bytes.length / blockRecordSize }, () => ({
    level,
    gridIndex: readGridIndex(stream),
    tileCount: LittleEndian.readStreamInteger(stream),
    firstTile: LittleEndian.readStreamInteger(stream),
    firstPoint: readOffset(stream),
    tilesOffset: readOffset(stream),
    bounds: readBounds(stream),
  }));
}

/**
 * Leaves out `index` and `pointIndex`. `readTileIndexes` counts them up from the block's first
 * ones, so the tiles of a block have to be written in their order.
 */
export function writeTileIndex(stream: OutStream, { gridIndex, pointCount, location }: TileIndex): void {
  writeGridIndex(stream, gridIndex);
  LittleEndian.writeStreamInteger(stream, pointCount);
  writeOffset(stream, location.offset);
  LittleEndian.writeStreamInteger(stream, location.size);
  writeBounds(stream, location.bounds);
}

export function readTileIndexes(bytes: Uint8Array, { level, firstTile, firstPoint }: BlockIndex): TileIndex[] {
  const stream = new ABufferInStream(bytes, 0, bytes.length);
  // Moves on with each tile. In a block with `firstTile` 40 and `firstPoint` 1000, tiles of 300
  // and 200 points become tile 40 from point 1000 and tile 41 from point 1300.
  let pointIndex = firstPoint;
  return Array.from({ length: bytes.length / tileRecordSize }, (_, i) => {
    const gridIndex = readGridIndex(stream);
    const pointCount = LittleEndian.readStreamInteger(stream);
    const offset = readOffset(stream);
    const location = { offset, size: LittleEndian.readStreamInteger(stream), bounds: readBounds(stream) };
    const tile = new TileIndex(level, firstTile + i, gridIndex, pointIndex, pointCount, location);
    pointIndex += pointCount;
    return tile;
  });
}

/**
 * Offsets take eight bytes in the file but are plain numbers in memory, where integers are exact
 * up to 2^53.
 */
const writeOffset = (stream: OutStream, offset: number) => LittleEndian.writeStreamLong(stream, ALong.fromInt(offset));
const readOffset = (stream: InStream) => LittleEndian.readStreamLong(stream).toNumber();

function writeBounds(stream: OutStream, { low, high }: Bounds): void {
  for (const value of [low.x, low.y, low.z, high.x, high.y, high.z]) LittleEndian.writeStreamDouble(stream, value);
}

function readBounds(stream: InStream): Bounds {
  const bounds = new Bounds();
  for (let i = 0; i < 2; i++) {
    const [x, y, z] = [0, 1, 2].map(() => LittleEndian.readStreamDouble(stream));
    // A NaN or an infinity in one coordinate carries over to the sum, so a single test covers all
    // three.
    ASystem.assert0(Number.isFinite(x + y + z), "A box in a point cloud is damaged");
    bounds.add(new Coordinate(x, y, z));
  }
  return bounds;
}

function writeGridIndex(stream: OutStream, { x, y, z }: GridIndex): void {
  for (const value of [x, y, z]) LittleEndian.writeStreamInteger(stream, value);
}

function readGridIndex(stream: InStream): GridIndex {
  const [x, y, z] = [0, 1, 2].map(() => LittleEndian.readStreamInteger(stream));
  return new GridIndex(x, y, z);
}

function readGrid(stream: InStream): Grid {
  return { cellSize: LittleEndian.readStreamDouble(stream), size: readGridIndex(stream) };
}

function readList<T>(stream: InStream, maxLength: number, read: () => T): T[] {
  const length = LittleEndian.readStreamInteger(stream);
  // Comes before the list is made, so that a damaged count can't ask for a huge one. A count of 0
  // gives an empty list.
  ASystem.assert0(length >= 0 && length <= maxLength, "The record of a point cloud is damaged");
  return Array.from({ length }, read);
}
