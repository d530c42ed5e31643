import { ALong } from "#pointcloud/base/ALong.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import type { CRS } from "#pointcloud/crs/CRS.ts";
import { readCRSText } from "#pointcloud/crs/readCRSText.ts";
import type { ReadRequest } from "#pointcloud/points/ReadRequest.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import type { FileReader } from "./FileReader.ts";
import type { FileRange } from "./FileStorage.ts";
import type { BlockIndex } from "./fileRecord.ts";
import type { Grid } from "./GridIndex.ts";
import type { PointDataRaw } from "./PointDataRaw.ts";
import { createAttributeMask, readTilePoints } from "./readTilePoints.ts";
import type { TileIndex } from "./TileIndex.ts";

/** Reads the points of a file, or of some of its levels. Level 0 is the finest of them. */
export class TPCReader {
  private readonly fileReader: FileReader;
  private readonly levelOffset: number;
  private readonly levelCount: number;
  private readonly crs: CRS | undefined;

  /** @param crs is that of the file, if it is known better than the file says */
  constructor(fileReader: FileReader, levelOffset = 0, levelCount = fileReader.record.levels.length, crs?: CRS) {
    this.fileReader = fileReader;
    this.levelOffset = levelOffset;
    this.levelCount = levelCount;
    this.crs = crs;
  }

  getFileReader(): FileReader {
    return this.fileReader;
  }

  getFileBounds(): Bounds {
    return this.fileReader.record.bounds;
  }

  /** Throws if the system isn't known: those that the file names by their codes have to be in the registry. */
  getFileCRS(): CRS {
    return this.crs ?? readCRSText(this.fileReader.record.crs);
  }

  getLevelCount(): number {
    return this.levelCount;
  }

  getLevelBlockGrid(level: number): Grid {
    return this.getLevel(level).blockGrid;
  }

  getLevelTileGrid(level: number): Grid {
    return this.getLevel(level).tileGrid;
  }

  /** Returns how far apart the points of a level are. */
  getLevelSpacing(level: number): number {
    return this.getLevel(level).spacing;
  }

  private getLevel(level: number) {
    return this.fileReader.record.levels[level + this.levelOffset];
  }

  /** Returns the blocks of a level if they have been read. */
  peekBlockIndexes(level: number): readonly BlockIndex[] | undefined {
    return this.fileReader.peekBlockIndexes(level + this.levelOffset);
  }

  readBlockIndexes(level: number): Promise<readonly BlockIndex[]> {
    return this.fileReader.readBlockIndexes(level + this.levelOffset);
  }

  readTileIndexes(block: BlockIndex): Promise<TileIndex[]> {
    return this.fileReader.readTileIndexes(block);
  }

  /** Fetches all that the file has of some tiles. Those that lie together take one request. */
  async readFileContents(tiles: readonly TileIndex[]): Promise<readonly Uint8Array<ArrayBuffer>[]> {
    const { fileAccess, offset } = this.fileReader.container.getPart("points");
    const ranges = tiles.map(
      ({ location }): FileRange => ({ offset: offset.add(ALong.fromInt(location.offset)), size: location.size }),
    );
    const contents = await fileAccess.fileStorage.readFileParts(fileAccess.getFileName(), ranges);
    ASystem.assert0(contents?.length === tiles.length, "The points of a tile can't be read");
    return contents;
  }

  /** @param fileContents is what `readFileContents` returned for the tile */
  readPoints(tileIndex: TileIndex, request: ReadRequest, fileContents: Uint8Array<ArrayBuffer>): PointDataRaw {
    const readers = this.fileReader.getStaticAttributeReaders();
    const mask = createAttributeMask(readers, request);
    request.numTransactions++;
    request.dataSize = request.dataSize.addInt(fileContents.length);
    const start = ASystem.time();
    const points = readTilePoints(tileIndex, request, readers, mask, fileContents);
    request.readTime = request.readTime.addInt(Math.round(1000 * (ASystem.time() - start)));
    return points;
  }

  /** Returns a reader of some of the levels, over the same file. */
  clipToLevelRange(levelOffset: number, levelCount: number): TPCReader {
    ASystem.assert0(levelOffset >= 0, `Invalid level offset ${levelOffset}`);
    ASystem.assert0(levelCount > 0, `Invalid level count ${levelCount}`);
    const isWithin = levelOffset + levelCount <= this.levelCount;
    const range = `${levelOffset}+${levelCount}`;
    ASystem.assert0(isWithin, `Level range ${range} not possible in ${this.levelCount} levels`);
    return new TPCReader(this.fileReader, this.levelOffset + levelOffset, levelCount, this.crs);
  }

  close(): Promise<void> {
    return this.fileReader.close();
  }
}
