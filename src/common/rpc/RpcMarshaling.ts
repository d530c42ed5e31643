import { type Bytes, parseBinaryJson, stringifyBinaryJson } from "#common/ipc/binaryJson.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import type { RpcProtocol } from "./RpcProtocol.ts";

/** A value as it crosses the wire. */
export interface RpcSerializedValue {
  /** JSON text; empty for an absent value. */
  objects: string;
  /** Bytes that the text refers to. */
  data: Bytes[];
  /** A body that a transport may send instead. */
  stream?: AsyncIterable<Uint8Array>;
}

export const RpcSerializedValue = {
  create: (objects = "", data: Bytes[] = []): RpcSerializedValue => ({ objects, data }),
} as const;

type ChunkThreshold = Pick<RpcProtocol, "transferChunkThreshold">;

export const RpcMarshaling = {
  /** Byte values above the protocol's threshold leave the text. Without a protocol, or with threshold 0, none does. */
  serialize(protocol: ChunkThreshold | undefined, value: unknown): RpcSerializedValue {
    const serialized = RpcSerializedValue.create();
    const threshold = protocol?.transferChunkThreshold || Number.POSITIVE_INFINITY;
    serialized.objects = stringifyBinaryJson(value, serialized.data, threshold) ?? "";
    return serialized;
  },

  deserialize(_protocol: ChunkThreshold | undefined, { objects, data }: RpcSerializedValue): unknown {
    if (objects === "") return undefined;
    try {
      return parseBinaryJson(objects, data);
    } catch (error) {
      if (error instanceof SyntaxError) throw new VarnixError(CorvaneStatus.ERROR, `Invalid JSON: "${objects}"`);
      throw error;
    }
  },
} as const;
