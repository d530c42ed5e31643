/*
 * Reads a tile from front to back: the header, the feature table, then chunks of JSON and binary
 * data, which a `Parser` turns into a document. What can't be read is answered with a
 * `TileReadStatus` instead of an exception, so callers must tell a number from an object. With a
 * timeline, the finished document is split by animation nodes at the end.
 */
import type { ModelTimeline } from "#common/schedule/timelines.ts";
import { ChunkType, consumeNextChunk } from "#common/tile/consumeNextChunk.ts";
import { FeatureTableHeader } from "#common/tile/FeatureTableHeader.ts";
import { TileReadStatus } from "#common/tile/TileReadStatus.ts";
import type { VxtlDocumentProps } from "#common/tile/VxtlDocumentProps.ts";
import { VxtlFlags, VxtlHeader } from "#common/tile/VxtlHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { Parser, type ParserOptions } from "./Parser.ts";
import type { Bytes, VxtlDocument, VxtlFeatureTable } from "./VxtlDocument.ts";

export interface VxtlParseOptions extends ParserOptions {
  /** The timeline whose nodes split the content. */
  readonly timeline?: ModelTimeline;
  /** The whole tile, in a buffer of its own. */
  readonly data: Bytes;
}

/** Parses the content of a model's tile. */
export async function parseVxtlDocument(options: VxtlParseOptions): Promise<VxtlDocument | TileReadStatus> {
  const { data } = options;
  const stream = ByteStream.fromUint8Array(data);
  const header = new VxtlHeader(stream);
  if (!header.isValid) return TileReadStatus.InvalidHeader;
  if (!header.isReadableVersion) return TileReadStatus.NewMajorVersion;

  // The length in the table's header counts from here and includes that header, hence the check
  // against its size.
  const tableStart = stream.curPos;
  const tableHeader = FeatureTableHeader.readFrom(stream);
  if (!tableHeader || tableHeader.length < FeatureTableHeader.sizeInBytes) return TileReadStatus.InvalidFeatureTable;
  const multiModel = (header.flags & VxtlFlags.HasMultiModelFeatureTable) !== 0;
  const featureTable = readFeatureTable(data, tableStart, tableHeader, multiModel);
  // Continues right behind the table, wherever reading its header has left the stream.
  stream.curPos = tableStart + tableHeader.length;

  let document: VxtlDocumentProps | undefined;
  let binaryData: Bytes = new Uint8Array();
  // `undefined` is the regular end of the chunks, `false` a damaged one. If a type comes twice,
  // the last chunk counts.
  for (let chunk = consumeNextChunk(stream); chunk !== undefined; chunk = consumeNextChunk(stream)) {
    if (chunk === false) return TileReadStatus.InvalidTileData;
    // A view into the tile, not a copy, so `data` must stay unchanged while the parser works.
    const bytes = data.subarray(chunk.offset, chunk.offset + chunk.length);
    if (chunk.type === ChunkType.Json) document = parseJson(bytes);
    else if (chunk.type === ChunkType.Binary) binaryData = bytes;
  }
  if (!document) return TileReadStatus.InvalidScene;
  const parsed = await new Parser(document, binaryData, featureTable, options).parse();
  const { timeline, maxVertexTableSize } = options;
  // A status from the parser is passed on as it is. The code for splitting is loaded only once
  // there is a timeline.
  if (!timeline || typeof parsed !== "object") return parsed;
  const { splitByTimeline } = await import("./splitByTimeline.ts");
  return splitByTimeline(parsed, timeline, maxVertexTableSize);
}

function readFeatureTable(
  data: Bytes,
  start: number,
  { length, count, numSubCategories }: FeatureTableHeader,
  multiModel: boolean,
): VxtlFeatureTable | undefined {
  // Rounds down to whole words of 4 bytes. A feature takes 3 words, so 10 features need at least
  // 30; further words stay in the table. A table that is too short or reaches past the tile gives
  // `undefined`.
  const numWords = (length - FeatureTableHeader.sizeInBytes) >> 2;
  const wordsPerFeature = 3;
  if (numWords < count * wordsPerFeature || start + length > data.length) return undefined;
  const bytes = data.subarray(start + FeatureTableHeader.sizeInBytes, start + length);
  // A copy, as the page keeps it for long, and with it the buffer that it is in.
  const words = new Uint32Array(bytes.slice().buffer, 0, numWords);
  return { multiModel, data: words, numFeatures: count, ...(multiModel && { numSubCategories }) };
}

function parseJson(bytes: Bytes): VxtlDocumentProps | undefined {
  // Text that isn't JSON ends as `undefined`, which the caller answers with `InvalidScene` unless
  // a later chunk can be read.
  try {
    return JSON.parse(utf8ToString(bytes) ?? "");
  } catch {
    return undefined;
  }
}
