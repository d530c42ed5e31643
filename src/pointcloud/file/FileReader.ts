/*
 * Opens a container of points and leads from its levels to their blocks, and from a block to its
 * tiles. Opening reads the part "file" first, because the record in it says where the blocks of
 * each level lie; each block in turn says where its tiles lie. Blocks are kept by level once they
 * are read, while tiles are read anew on every call.
 */
import { ASystem } from "#pointcloud/base/ASystem.ts";
import { AttributeReader } from "#pointcloud/points/AttributeReader.ts";
import { Container, readFromPart } from "./Container.ts";
import type { FileStorage } from "./FileStorage.ts";
import {
  type BlockIndex,
  blockRecordSize,
  type FileRecord,
  readBlockIndexes,
  readFileRecord,
  readTileIndexes,
  tileRecordSize,
} from "./fileRecord.ts";
import type { TileIndex } from "./TileIndex.ts";

/** An open file of points. */
export class FileReader {
  readonly fileStorage: FileStorage;
  readonly fileName: string;
  readonly container: Container;
  readonly record: FileRecord;
  private readonly attributeReaders: readonly AttributeReader[];
  /**
   * Filled by `readBlockIndexes` and emptied by `close`. The keys count the levels of the whole
   * file, so `TPCReader` adds its level offset before it asks.
   */
  private readonly blocksByLevel = new Map<number, readonly BlockIndex[]>();

  private constructor(fileStorage: FileStorage, fileName: string, container: Container, record: FileRecord) {
    this.fileStorage = fileStorage;
    this.fileName = fileName;
    this.container = container;
    this.record = record;
    this.attributeReaders = record.attributes.map((attribute) => new AttributeReader(attribute));
  }

  /** @param lazyLoading reads the blocks of a level only when they are wanted, to keep memory low */
  static async openFile(fileStorage: FileStorage, fileName: string, lazyLoading: boolean): Promise<FileReader> {
    const container = await Container.read(fileStorage, fileName, "TPC3");
    const part = container.getPart("file");
    const record = readFileRecord(await readFromPart(part, 0, part.size));
    const reader = new FileReader(fileStorage, fileName, container, record);
    // After this, `peekBlockIndexes` finds every level. One level that can't be read makes the
    // opening fail.
    if (!lazyLoading) await Promise.all(record.levels.map((_, level) => reader.readBlockIndexes(level)));
    return reader;
  }

  /** Returns the readers of all attributes, in the order of the file. */
  getStaticAttributeReaders(): readonly AttributeReader[] {
    return this.attributeReaders;
  }

  /** Returns the blocks of a level if they have been read. */
  peekBlockIndexes(level: number): readonly BlockIndex[] | undefined {
    return this.blocksByLevel.get(level);
  }

  /**
   * Stores a level only after its bytes were read and decoded, so a failed read leaves nothing
   * behind and the next call tries again.
   */
  async readBlockIndexes(level: number): Promise<readonly BlockIndex[]> {
    const known = this.blocksByLevel.get(level);
    if (known) return known;
    const { blocksOffset, blockCount } = this.record.levels[level];
    const bytes = await readFromPart(this.container.getPart("blocks"), blocksOffset, blockCount * blockRecordSize);
    const blocks = readBlockIndexes(bytes, level);
    this.blocksByLevel.set(level, blocks);
    return blocks;
  }

  async readTileIndexes(block: BlockIndex): Promise<TileIndex[]> {
    const part = this.container.getPart("tiles");
    const bytes = await readFromPart(part, block.tilesOffset, block.tileCount * tileRecordSize);
    const tiles = readTileIndexes(bytes, block);
    const points = this.container.getPart("points");
    for (const { location, pointCount } of tiles) {
      // Checked here because `TPCReader.readFileContents` adds these offsets to that of the part
      // without comparing them with its size.
      const isWithin = location.offset >= 0 && location.offset + location.size <= points.size;
      ASystem.assert0(isWithin && this.getTileSize(pointCount) === location.size, "A tile of a point cloud is damaged");
    }
    return tiles;
  }

  /** Returns how many bytes a tile takes: its positions, and a block for each attribute. */
  getTileSize(pointCount: number): number {
    // A position is three numbers of 16 bits, so 100 points take 600 bytes before the attributes
    // are added.
    return this.attributeReaders.reduce((sum, reader) => sum + reader.getBlockSize(pointCount), 6 * pointCount);
  }

  async close(): Promise<void> {
    this.blocksByLevel.clear();
    await this.fileStorage.close();
  }
}
