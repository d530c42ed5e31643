import { ChunkType } from "#common/tile/consumeNextChunk.ts";
import { FeatureTableHeader } from "#common/tile/FeatureTableHeader.ts";
import { TileFormat } from "#common/tile/TileHeader.ts";
import type { VxtlDocumentProps } from "#common/tile/VxtlDocumentProps.ts";
import { VxtlFlags, vxtlHeaderLength, vxtlVersion } from "#common/tile/VxtlHeader.ts";
import type { LowAndHighXYZ } from "#geometry/foundation/XYZProps.ts";
import type { BinaryBody } from "./BinaryBody.ts";

/** What the header of a tile's content says. */
export interface VxtlDescription {
  readonly isLeaf: boolean;
  /** In the tree's coordinates; absent for a tile that shows nothing. */
  readonly contentRange?: LowAndHighXYZ;
  readonly maximumSize: number;
  readonly sizeMultiplier?: number;
  readonly emptySubRangeMask: number;
}

export interface FeatureWords {
  /** As a packed feature table holds them. */
  readonly data: Uint32Array;
  readonly count: number;
  readonly numSubCategories: number;
}

/** The content of a tile, in a buffer of its own. `VxtlHeader` says how it begins. */
export function writeVxtl(
  description: VxtlDescription,
  features: FeatureWords,
  document: VxtlDocumentProps,
  body: BinaryBody,
): Uint8Array<ArrayBuffer> {
  const json = new TextEncoder().encode(JSON.stringify(document));
  const jsonLength = (json.length + 3) & ~3;
  const tableLength = FeatureTableHeader.sizeInBytes + 4 * features.data.length;
  const bodyLength = body.length === 0 ? 0 : 8 + body.length;
  const content = new Uint8Array(vxtlHeaderLength + tableLength + 8 + jsonLength + bodyLength);
  const view = new DataView(content.buffer);
  let at = 0;
  const write = (...words: number[]) => {
    for (const word of words) {
      view.setUint32(at, word, true);
      at += 4;
    }
  };

  const { isLeaf, contentRange, maximumSize, sizeMultiplier = 0, emptySubRangeMask } = description;
  write(TileFormat.Varnix, vxtlVersion, vxtlHeaderLength, isLeaf ? VxtlFlags.IsLeaf : VxtlFlags.None);
  const { low, high } = contentRange ?? nullRange;
  for (const value of [low.x, low.y, low.z, high.x, high.y, high.z, maximumSize, sizeMultiplier]) {
    view.setFloat64(at, value, true);
    at += 8;
  }
  write(emptySubRangeMask, content.length);

  write(tableLength, features.numSubCategories, features.count);
  content.set(new Uint8Array(features.data.buffer, features.data.byteOffset, features.data.byteLength), at);
  at += features.data.byteLength;

  write(jsonLength, ChunkType.Json);
  content.set(json, at);
  content.fill(0x20, at + json.length, at + jsonLength);
  at += jsonLength;
  if (bodyLength > 0) {
    write(body.length, ChunkType.Binary);
    body.writeTo(content, at);
  }
  return content;
}

const [most, least] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
const nullRange: LowAndHighXYZ = { low: { x: most, y: most, z: most }, high: { x: least, y: least, z: least } };
