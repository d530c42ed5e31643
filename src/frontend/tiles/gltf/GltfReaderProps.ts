import { ChunkType, consumeNextChunk } from "#common/tile/consumeNextChunk.ts";
import { TileFormat, TileHeader } from "#common/tile/TileHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import type { Gltf } from "./gltfSchema.ts";
import type { FetchFile } from "./resolveGltfResources.ts";

/** A glTF document with its binary chunk. */
export interface GltfReaderProps {
  readonly glTF: Gltf;
  readonly version: 1 | 2;
  /** Whether up is y, and not z. */
  readonly yAxisUp: boolean;
  /** What relative addresses are relative to. */
  readonly baseUrl?: URL;
  readonly binaryData?: Bytes;
  /** Fetches a file of the document from the web. `fetch` unless given. */
  readonly fetchFile?: FetchFile;
}

/** Reads the container of a glTF: binary, JSON text or parsed JSON. `undefined` if it is none, or of an unknown version. */
export function createGltfReaderProps(
  source: Uint8Array | object,
  yAxisUp = false,
  baseUrl?: URL,
): GltfReaderProps | undefined {
  if (!(source instanceof Uint8Array)) return fromJson(source, yAxisUp, baseUrl);
  const bytes = source as Bytes;
  const stream = ByteStream.fromUint8Array(bytes);
  const { format, version } = new TileHeader(stream);
  if (format !== TileFormat.Gltf) return fromJson(parseJson(bytes), yAxisUp, baseUrl);
  stream.advance(4);
  let json: Bytes | undefined;
  let binaryData: Bytes | undefined;
  if (version === 1) {
    const length = stream.readUint32();
    // The format of the scene; JSON is the only one.
    stream.advance(4);
    json = bytes.subarray(stream.curPos, stream.curPos + length);
    binaryData = bytes.subarray(stream.curPos + length);
  } else {
    for (let chunk = consumeNextChunk(stream); chunk; chunk = consumeNextChunk(stream)) {
      const data = bytes.subarray(chunk.offset, chunk.offset + chunk.length);
      if (chunk.type === ChunkType.Json) json ??= data;
      else if (chunk.type === ChunkType.Binary) binaryData ??= data;
    }
  }
  const glTF = json && parseJson(json);
  if (!isRecord(glTF) || (version !== 1 && version !== 2)) return undefined;
  return { glTF, version, yAxisUp, baseUrl, binaryData };
}

function fromJson(json: unknown, yAxisUp: boolean, baseUrl: URL | undefined): GltfReaderProps | undefined {
  if (!isRecord(json)) return undefined;
  const asset = isRecord(json.asset) ? json.asset : {};
  const version = Number.parseInt(String(asset.version ?? 2), 10);
  return version === 1 || version === 2 ? { glTF: json as Gltf, version, yAxisUp, baseUrl } : undefined;
}

function parseJson(bytes: Uint8Array): unknown {
  try {
    return JSON.parse(utf8ToString(bytes) ?? "");
  } catch {
    return undefined;
  }
}
