import type { ByteStream } from "#core/bytes/ByteStream.ts";

/** Stands before the words of the feature table in the content of a tile. */
export interface FeatureTableHeader {
  /** The length of the whole table in bytes, with this header. */
  readonly length: number;
  /** Right only for tables that span several models. */
  readonly numSubCategories: number;
  /** How many features the table has. */
  readonly count: number;
}

export const FeatureTableHeader = {
  sizeInBytes: 12,

  /** `undefined` when the data ends before the header does. */
  readFrom(stream: ByteStream): FeatureTableHeader | undefined {
    const header = {
      length: stream.readUint32(),
      numSubCategories: stream.readUint32(),
      count: stream.readUint32(),
    };
    return stream.isPastTheEnd ? undefined : header;
  },
};
