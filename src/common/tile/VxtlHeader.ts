import type { ByteStream } from "#core/bytes/ByteStream.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { TileFormat, TileHeader } from "./TileHeader.ts";
import { CurrentVxtlVersion } from "./TileOptions.ts";

/** Bits of the header's flags. */
export const VxtlFlags = {
  None: 0,
  /** The tile has no children. */
  IsLeaf: 1,
  /** The feature table says for each feature which model it belongs to. The backend never sets it. */
  HasMultiModelFeatureTable: 2,
} as const;

/** The version word of what this code writes: the major version in the upper 16 bits. */
export const vxtlVersion = CurrentVxtlVersion.Major * 0x10000 + CurrentVxtlVersion.Minor;

/** How much `VxtlHeader` reads. Later minor versions may append to it. */
export const vxtlHeaderLength = 88;

/**
 * What stands before the feature table and the two chunks in the content of a model's tile. All numbers are
 * little-endian.
 *
 * | offset | type | |
 * |---|---|---|
 * | 0 | u32 | `TileFormat.Varnix` |
 * | 4 | u32 | version |
 * | 8 | u32 | header length |
 * | 12 | u32 | `VxtlFlags` |
 * | 16 | 6 × f64 | content range, low then high |
 * | 64 | f64 | maximum size |
 * | 72 | f64 | size multiplier, 0 for none |
 * | 80 | u32 | mask of empty sub-ranges |
 * | 84 | u32 | length of the whole tile |
 */
export class VxtlHeader extends TileHeader {
  readonly headerLength: number;
  readonly flags: number;
  /** Around what the tile shows, in the tree's coordinates; null when it shows nothing. */
  readonly contentRange: Range3d;
  /** Up to how many pixels the tile is fine enough. */
  readonly maximumSize: number;
  /** Set when only finer curves remain: the tile then has one child, with the same range and twice this multiplier. */
  readonly sizeMultiplier: number | undefined;
  /** Bit i + 2j + 4k is set when the child (i, j, k) is empty. */
  readonly emptySubRangeMask: number;
  /** The length of the whole tile, in bytes. */
  readonly length: number;

  /** Leaves the stream where the feature table begins. */
  constructor(stream: ByteStream) {
    super(stream);
    const start = stream.curPos - 8;
    this.headerLength = stream.readUint32();
    this.flags = stream.readUint32();
    const numbers = readFloat64s(stream, 8);
    this.contentRange = new Range3d(numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]);
    this.maximumSize = numbers[6];
    this.sizeMultiplier = numbers[7] || undefined;
    this.emptySubRangeMask = stream.readUint32();
    this.length = stream.readUint32();
    if (stream.isPastTheEnd || this.headerLength < vxtlHeaderLength || start + this.length > stream.length)
      this.invalidate();
    else stream.curPos = start + this.headerLength;
  }

  get isValid(): boolean {
    return this.format === TileFormat.Varnix;
  }

  /** Whether this code knows the major version. */
  get isReadableVersion(): boolean {
    return this.version >>> 16 <= CurrentVxtlVersion.Major;
  }

  get isLeaf(): boolean {
    return (this.flags & VxtlFlags.IsLeaf) !== 0;
  }
}

function readFloat64s(stream: ByteStream, count: number): Float64Array {
  const bytes = new Uint8Array(8 * count);
  // Data that ends too early leaves zeros; the header is invalid then.
  bytes.set(stream.nextBytes(bytes.length));
  return new Float64Array(bytes.buffer);
}
