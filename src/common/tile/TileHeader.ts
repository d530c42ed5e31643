import type { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";

/** The first four bytes of tile content, as a little-endian number. */
export const TileFormat = {
  /** None of the others. */
  Unknown: 0,
  B3dm: 0x6d643362,
  Gltf: 0x46546c67,
  /** "VXTL": content that the backend makes of a model. */
  Varnix: 0x4c545856,
  Pnts: 0x73746e70,
  Cmpt: 0x74706d63,
  I3dm: 0x6d643369,
  /** "A3x ". */
  A3x: 0x20783341,
} as const;
export type TileFormat = (typeof TileFormat)[keyof typeof TileFormat];

const formats = new Set<number>(Object.values(TileFormat));

export function isKnownTileFormat(format: number): format is TileFormat {
  return formats.has(format);
}

/** What all tile content begins with. Headers read from where the stream is and leave it behind what they read. */
export class TileHeader {
  format: TileFormat;
  readonly version: number;

  constructor(stream: ByteStream) {
    const format = stream.readUint32();
    this.format = isKnownTileFormat(format) ? format : TileFormat.Unknown;
    this.version = stream.readUint32();
  }

  /** Marks content that can't be read. */
  protected invalidate(): void {
    this.format = TileFormat.Unknown;
  }
}

/** Content that consists of other tiles. */
export class CompositeTileHeader extends TileHeader {
  /** The length of the whole tile, in bytes. */
  readonly length: number;
  readonly tileCount: number;
  /** Where the first inner tile begins. */
  readonly tilePosition: number;

  constructor(stream: ByteStream) {
    super(stream);
    this.length = stream.readUint32();
    this.tileCount = stream.readUint32();
    this.tilePosition = stream.curPos;
    if (stream.isPastTheEnd) this.invalidate();
  }

  get isValid(): boolean {
    return this.format === TileFormat.Cmpt;
  }
}

/** One glTF model at many places. Leaves the stream where the glTF begins. */
export class I3dmHeader extends TileHeader {
  readonly length: number;
  readonly featureTableJsonLength: number;
  readonly featureTableBinaryLength: number;
  readonly batchTableJsonLength: number;
  readonly batchTableBinaryLength: number;
  readonly gltfVersion: number;
  readonly featureTableJsonPosition: number;
  readonly batchTableJson: unknown;

  /** Throws when the batch table is no JSON. */
  constructor(stream: ByteStream) {
    super(stream);
    this.length = stream.readUint32();
    this.featureTableJsonLength = stream.readUint32();
    this.featureTableBinaryLength = stream.readUint32();
    this.batchTableJsonLength = stream.readUint32();
    this.batchTableBinaryLength = stream.readUint32();
    this.gltfVersion = stream.readUint32();
    this.featureTableJsonPosition = stream.curPos;
    stream.advance(this.featureTableJsonLength + this.featureTableBinaryLength);
    if (this.batchTableJsonLength !== 0) {
      const text = utf8ToString(stream.nextBytes(this.batchTableJsonLength));
      if (text) this.batchTableJson = JSON.parse(text);
    }
    stream.advance(this.batchTableBinaryLength);
    if (stream.isPastTheEnd) this.invalidate();
  }

  get isValid(): boolean {
    return this.format === TileFormat.I3dm;
  }
}

/** A point cloud. */
export class PntsHeader extends TileHeader {
  readonly length: number;
  readonly featureTableJsonLength: number;
  readonly featureTableBinaryLength: number;
  readonly batchTableJsonLength: number;
  readonly batchTableBinaryLength: number;

  constructor(stream: ByteStream) {
    super(stream);
    this.length = stream.readUint32();
    this.featureTableJsonLength = stream.readUint32();
    this.featureTableBinaryLength = stream.readUint32();
    this.batchTableJsonLength = stream.readUint32();
    this.batchTableBinaryLength = stream.readUint32();
  }

  get isValid(): boolean {
    return this.format === TileFormat.Pnts;
  }
}
