import { BatchType } from "#common/render/BatchType.ts";
import { MultiModelPackedFeatureTable } from "#common/render/MultiModelPackedFeatureTable.ts";
import { PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { TileReadError, TileReadStatus } from "#common/tile/TileReadStatus.ts";
import { VxtlHeader } from "#common/tile/VxtlHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { BatchOptions, RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { decodeVxtlGraphics, type VxtlGraphicsOptions } from "./decodeVxtlGraphics.ts";
import type { VxtlParseOptions } from "./parseVxtlDocument.ts";
import type { Bytes, VxtlDocument, VxtlFeatureTable } from "./VxtlDocument.ts";

export interface VxtlParseArgs {
  /** The whole tile. If it has a buffer of its own, that is handed over to the parser and can't be read afterwards. */
  readonly data: Uint8Array;
  readonly system: RenderSystem;
  readonly loadEdges: boolean;
  /** Whether the tile has none above it: unless it is a leaf, finer ones will soon take its place. */
  readonly isFirst?: boolean;
  readonly parse: (options: VxtlParseOptions) => Promise<VxtlDocument | TileReadStatus>;
}

export interface VxtlReadArgs extends Pick<VxtlGraphicsOptions, "schedule" | "tileData" | "isReloaded"> {
  readonly tile: ParsedVxtl;
  readonly options?: BatchOptions;
  readonly system: RenderSystem;
  readonly varnix: VarnixConnection;
  readonly modelId: string;
  readonly type?: BatchType;
  readonly isCanceled?: () => boolean;
}

/** What a tile of a model holds. */
export interface VxtlContent {
  readonly graphic?: RenderGraphic;
  readonly isLeaf: boolean;
  readonly contentRange: Range3d;
  /** Up to how many pixels the content is fine enough. */
  readonly maximumSize: number;
  readonly sizeMultiplier?: number;
  readonly emptySubRangeMask: number;
  readonly features?: PackedFeatureTable;
}

/** A tile whose bytes are being parsed, outside the page's thread where there are workers. */
export class ParsedVxtl {
  readonly header: VxtlHeader;
  /** Only there if the header is valid. */
  readonly document: Promise<VxtlDocument | TileReadStatus> | undefined;

  constructor({ data, system, loadEdges, isFirst, parse }: VxtlParseArgs) {
    this.header = new VxtlHeader(ByteStream.fromUint8Array(data));
    if (!this.header.isValid) return;
    this.document = parse({
      data: toOwnBuffer(data),
      loadEdges,
      maxVertexTableSize: system.maxTextureSize,
      isPassing: isFirst && !this.header.isLeaf,
      isSoftware: system.isSoftware,
    });
    // The error is reported when the tile is read.
    this.document.catch(() => {});
  }
}

/** Makes the content of a tile. Throws a `TileReadError` if it can't be read. */
export async function readVxtlContent(args: VxtlReadArgs): Promise<VxtlContent> {
  const { tile, system, varnix, isCanceled, type, modelId, options } = args;
  const { isLeaf, contentRange, maximumSize, sizeMultiplier, emptySubRangeMask } = tile.header;
  if (!tile.document) throw new TileReadError(TileReadStatus.InvalidHeader, "The header of a tile is damaged");
  const content = { isLeaf, contentRange, maximumSize, sizeMultiplier, emptySubRangeMask };
  const document = await tile.document;
  if (isCanceled?.()) return content;
  if (typeof document === "number") {
    throw new TileReadError(document, `A tile can't be read: ${nameOfStatus(document)}`);
  }
  const { incompleteElements } = document.json;
  if (incompleteElements) varnix.tiles.onIncompleteElements.raiseEvent(incompleteElements);
  const graphic = await decodeVxtlGraphics({
    document,
    system,
    varnix,
    modelId,
    isCanceled,
    type,
    tileData: args.tileData,
    isReloaded: args.isReloaded,
    schedule: args.schedule,
  });
  if (!graphic) return content;
  const features = convertFeatureTable(document.featureTable, modelId, type);
  const { rtcCenter } = document;
  const range = contentRange.clone();
  if (rtcCenter && !range.isNull) moveRange(range, rtcCenter);
  const batch = system.createBatch(graphic, features, range, options);
  return { ...content, features, graphic: batch && rtcCenter ? moveGraphic(batch, rtcCenter, system) : batch };
}

/** Returns the feature table of a tile's batch. */
export function convertFeatureTable(
  table: VxtlFeatureTable,
  batchModelId: string,
  type: BatchType = BatchType.Primary,
): PackedFeatureTable {
  const { data, numFeatures, numSubCategories = 0, multiModel, animationNodeIds } = table;
  if (!multiModel) return new PackedFeatureTable(data, batchModelId, numFeatures, type, animationNodeIds);
  const features = MultiModelPackedFeatureTable.create(data, batchModelId, numFeatures, type, numSubCategories);
  features.animationNodeIds = animationNodeIds;
  return features;
}

/** Returns the graphic under a translation. */
function moveGraphic(graphic: RenderGraphic, by: XYAndZ, system: RenderSystem): RenderGraphic | undefined {
  const branch = new GraphicBranch(true);
  branch.add(graphic);
  return system.createBranch(branch, Transform.createTranslationXYZ(by.x, by.y, by.z));
}

function moveRange({ low, high }: Range3d, { x, y, z }: XYAndZ): void {
  for (const corner of [low, high]) {
    corner.x -= x;
    corner.y -= y;
    corner.z -= z;
  }
}

/** A buffer that is handed over to a worker must hold nothing else. */
function toOwnBuffer(data: Uint8Array): Bytes {
  const { buffer } = data;
  return buffer instanceof ArrayBuffer && data.byteLength === buffer.byteLength
    ? new Uint8Array(buffer)
    : new Uint8Array(data);
}

function nameOfStatus(status: TileReadStatus): string {
  return Object.entries(TileReadStatus).find(([, value]) => value === status)?.[0] ?? String(status);
}
