import { Feature } from "#common/render/Feature.ts";
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { TileFormat, TileHeader } from "#common/tile/TileHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { utf8ToString } from "#core/bytes/utf8ToString.ts";
import { isRecord } from "#core/json/isRecord.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { InstancedGraphicParams, RenderSystem } from "#frontend/render/RenderSystem.ts";
import type { TileContent } from "#frontend/tiles/Tile.ts";
import type { Bytes } from "#frontend/tiles/vxtl/VxtlDocument.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { BatchedTileIdMap } from "./BatchedTileIdMap.ts";
import { type GltfMeshData, getMeshRange } from "./GltfMeshData.ts";
import { GltfReader } from "./GltfReader.ts";
import { createGltfReaderProps, type GltfReaderProps } from "./GltfReaderProps.ts";
import { GltfDataType, type GltfMeshPrimitive } from "./gltfSchema.ts";
import { readBatchTable } from "./tileTables.ts";

export interface B3dmArgs {
  readonly varnix: VarnixConnection;
  readonly modelId: string;
  readonly system: RenderSystem;
  readonly isLeaf: boolean;
  readonly yAxisUp?: boolean;
  readonly baseUrl?: URL;
  readonly transformToRoot?: Transform;
  readonly shouldAbort?: () => boolean;
  readonly idMap?: BatchedTileIdMap;
  readonly deduplicateVertices?: boolean;
  readonly tileData?: unknown;
}

/** The batches of a tile: its features, by the numbers that vertices have. */
export interface B3dmBatches {
  readonly length: number;
  /** A list of values for each property. The property "color" has a CSS colour for each batch. */
  readonly table: Readonly<Record<string, unknown>> | undefined;
}

/** What a b3dm tile consists of. */
export interface B3dmParts {
  readonly gltf: Bytes;
  readonly batches: B3dmBatches;
  /** What the coordinates are relative to. */
  readonly rtcCenter: Vector3d | undefined;
}

/** Takes a b3dm tile apart; `undefined` if it is none, or cut short. */
export function parseB3dm(bytes: Bytes): B3dmParts | undefined {
  const stream = ByteStream.fromUint8Array(bytes);
  const { format } = new TileHeader(stream);
  const length = stream.readUint32();
  const lengths = [stream.readUint32(), stream.readUint32(), stream.readUint32(), stream.readUint32()];
  if (format !== TileFormat.B3dm || length > bytes.length) return undefined;
  const [features, , batchTable, batchData] = lengths.map((size) => stream.nextBytes(size));
  if (stream.isPastTheEnd) return undefined;
  const featureProps = parseJson(features);
  const { BATCH_LENGTH: batchLength, RTC_CENTER: center } = featureProps ?? {};
  const count = typeof batchLength === "number" ? batchLength : 0;
  // Each batch has vertices, which take more than a byte.
  if (!Number.isInteger(count) || count < 0 || count > length) return undefined;
  const table = parseJson(batchTable);
  const isCenter = Array.isArray(center) && center.length === 3 && center.every(Number.isFinite);
  return {
    gltf: bytes.subarray(stream.curPos, length),
    batches: { length: count, table: table && readBatchTable(table, batchData, count) },
    rtcCenter: isCenter ? Vector3d.create(center[0], center[1], center[2]) : undefined,
  };
}

/** Returns the object that a text is; `undefined` for anything else. */
export function parseJson(bytes: Uint8Array): Readonly<Record<string, unknown>> | undefined {
  try {
    const value: unknown = JSON.parse(utf8ToString(bytes) ?? "");
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Makes the content of a b3dm tile. Throws if it can't be read. */
export async function readB3dmContent(bytes: Bytes, args: B3dmArgs): Promise<TileContent> {
  const parts = parseB3dm(bytes);
  const props = parts && createGltfReaderProps(parts.gltf, args.yAxisUp ?? true, args.baseUrl);
  if (!parts || !props) throw new Error("A b3dm tile is damaged");
  return new B3dmReader(props, parts.batches, args).readContent(parts.rtcCenter);
}

/** Returns `undefined` unless there is a colour for each batch. */
function readBatchColors(values: unknown, count: number): number[] | undefined {
  if (!Array.isArray(values) || values.length !== count || count === 0) return undefined;
  try {
    return values.map((text) => ColorDef.fromString(String(text)).tbgr);
  } catch {
    // The property means something else.
    return undefined;
  }
}

/** Reads the glTF in a b3dm tile, whose vertices say which batch they belong to. */
export class B3dmReader extends GltfReader {
  private readonly b3dmArgs: B3dmArgs;
  protected readonly features: FeatureTable;
  /** The index of each batch's feature. */
  private readonly featureOfBatch: readonly number[];
  /** A `ColorDef.tbgr` number for each batch. */
  private readonly colorOfBatch: readonly number[] | undefined;

  constructor(props: GltfReaderProps, batches: B3dmBatches, args: B3dmArgs) {
    super({ ...args, props });
    this.b3dmArgs = args;
    this.features = new FeatureTable(Math.max(1, batches.length), args.modelId);
    const { table } = batches;
    this.featureOfBatch = table ? Array.from({ length: batches.length }, (_, i) => this.insertBatch(table, i)) : [];
    this.colorOfBatch = readBatchColors(table?.color, batches.length);
    if (this.featureOfBatch.length === 0) this.features.insert(new Feature(args.modelId));
  }

  private insertBatch(table: Readonly<Record<string, unknown>>, batch: number): number {
    const properties: Record<string, unknown> = {};
    for (const [name, values] of Object.entries(table)) if (Array.isArray(values)) properties[name] = values[batch];
    const id = this.b3dmArgs.idMap?.getBatchId(properties) ?? this.b3dmArgs.modelId;
    return this.features.insert(new Feature(id));
  }

  /** The feature of a batch; that of the first for one that isn't known. */
  protected getBatchFeature(batch: number): Feature | undefined {
    return this.features.getFeature(this.featureOfBatch[batch] ?? 0);
  }

  /** Where a mesh is shown; `undefined` for once, as it is. */
  protected getInstances({ instances }: GltfMeshData): InstancedGraphicParams | undefined {
    return instances;
  }

  /** Sets the feature and the colour of each vertex. Vertices without a batch that is known belong to the first. */
  protected override readBatchTable(mesh: GltfMeshData, primitive: GltfMeshPrimitive): void {
    const { features, colorMap, texture } = mesh;
    features.type = FeatureIndexType.Uniform;
    if (this.featureOfBatch.length === 0) return;
    const view = this.getAttribute(primitive, "_BATCHID");
    const data = view?.toBufferData(GltfDataType.UInt32) ?? view?.toBufferData(GltfDataType.Float);
    if (!view || !data) return;
    features.type = FeatureIndexType.NonUniform;
    features.featureIDs = Uint32Array.from(
      { length: view.count },
      (_, i) => this.featureOfBatch[data.buffer[i * view.stride]] ?? 0,
    );
    const colors = texture ? undefined : this.colorOfBatch?.map((color) => colorMap.insert(color));
    if (colors) mesh.colors = Array.from({ length: view.count }, (_, i) => colors[data.buffer[i * view.stride]] ?? 0);
  }

  async readContent(rtcCenter?: Vector3d): Promise<TileContent> {
    const { isLeaf, transformToRoot, system } = this.b3dmArgs;
    await this.resolveResources();
    const graphics: RenderGraphic[] = [];
    const range = Range3d.createNull();
    if (!this.isAborted) {
      for (const mesh of this.readMeshes(true)) {
        const instances = this.getInstances(mesh);
        const parts = this.createGeometries(mesh).map((geometry) => system.createRenderGraphic(geometry, instances));
        const drawn = parts.filter((part) => part !== undefined);
        if (drawn.length === 0) continue;
        graphics.push(...drawn);
        range.extendRange(getMeshRange({ ...mesh, instances }));
      }
      const reason = graphics.length === 0 ? this.explainEmptiness() : undefined;
      if (reason) throw new Error(reason);
    }
    const graphic = graphics.length > 1 ? system.createGraphicList(graphics) : graphics[0];
    if (!graphic) return { isLeaf };
    const transform = this.getTileTransform(transformToRoot, rtcCenter) ?? Transform.createIdentity();
    const branch = new GraphicBranch(true);
    branch.add(system.createBatch(graphic, PackedFeatureTable.pack(this.features), range) ?? graphic);
    return { isLeaf, graphic: system.createBranch(branch, transform), contentRange: transform.multiplyRange(range) };
  }
}
