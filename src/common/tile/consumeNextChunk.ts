import type { ByteStream } from "#core/bytes/ByteStream.ts";

/** A stretch of data as binary glTF and tiles of models have them: length, type, then the data. */
export interface TileChunk {
  /** Where its data begins in the stream. */
  readonly offset: number;
  readonly length: number;
  readonly type: number;
}

/** "JSON" and "BIN": the types of binary glTF. */
export const ChunkType = { Json: 0x4e4f534a, Binary: 0x004e4942 } as const;

/** Moves behind the next chunk and describes it. `undefined` at the end of the data, false for a chunk cut short. */
export function consumeNextChunk(stream: ByteStream): TileChunk | undefined | false {
  if (stream.isAtTheEnd) return undefined;
  const offset = stream.curPos + 8;
  const length = stream.readUint32();
  if (stream.isAtTheEnd) return undefined;
  const type = stream.readUint32();
  stream.advance(length);
  return stream.isPastTheEnd ? false : { offset, length, type };
}
