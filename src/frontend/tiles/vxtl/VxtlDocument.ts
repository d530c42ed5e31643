import type { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import type { EdgeTable, LittleBodies } from "#common/render/table/EdgeParams.ts";
import type { TriangleCells } from "#common/render/table/sortTriangles.ts";
import type { IndexArray } from "#common/render/table/VertexIndices.ts";
import type { VertexTable } from "#common/render/table/VertexTable.ts";
import type { VxtlDisplayParamsProps, VxtlDocumentProps } from "#common/tile/VxtlDocumentProps.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Bytes that travel between threads. Lists of indices take 3 bytes an index. */
export type Bytes = Uint8Array<ArrayBuffer>;

/**
 * The content of a model's tile as the parser hands it on: only plain records and typed arrays, so that it can come from
 * a worker. Most arrays are stretches of `binaryData`.
 */
export interface VxtlDocument {
  readonly featureTable: VxtlFeatureTable;
  readonly nodes: readonly VxtlNode[];
  /** What all coordinates are relative to. */
  readonly rtcCenter?: XYAndZ;
  readonly binaryData: Bytes;
  readonly json: VxtlDocumentProps;
  /** What area patterns repeat, by the name of the symbol. */
  readonly patterns: ReadonlyMap<string, readonly VxtlGeometryPrimitive[]>;
}

/** The words of a `PackedFeatureTable`. */
export interface VxtlFeatureTable {
  /** Whether the features belong to several models. */
  readonly multiModel: boolean;
  readonly data: Uint32Array<ArrayBuffer>;
  readonly numFeatures: number;
  readonly numSubCategories?: number;
  /** The animation node of each feature. */
  readonly animationNodeIds?: Uint8Array | Uint16Array | Uint32Array;
}

export type VxtlNode = VxtlPrimitivesNode | VxtlGroupNode;

export interface VxtlGroupNode {
  readonly groupId: number;
  readonly nodes: readonly VxtlPrimitivesNode[];
}

export interface VxtlPrimitivesNode {
  readonly primitives: readonly VxtlPrimitive[];
  /** The sub-category whose layer of a plan the primitives belong to. */
  readonly layerId?: string;
  /** What moves the primitives, and the animation that it belongs to. */
  readonly animationNodeId?: number;
  readonly animationId?: string;
}

export type VxtlPrimitive = VxtlGeometryPrimitive | VxtlPatternPrimitive;

/** Copies of a symbol all over an area. */
export interface VxtlPatternPrimitive {
  readonly type: "pattern";
  readonly params: VxtlPatternParams;
}

export interface VxtlPatternParams {
  readonly symbolName: string;
  /** An x and a y for each copy. */
  readonly xyOffsets: Float32Array<ArrayBuffer>;
  readonly transform?: readonly (readonly number[])[];
  readonly featureIndex?: number;
  readonly [key: string]: unknown;
}

export type VxtlGeometryPrimitive = VxtlMeshPrimitive | VxtlPolylinePrimitive | VxtlPointPrimitive;

interface VxtlPrimitiveBase {
  readonly vertices: VxtlVertexTable;
  readonly displayParams: VxtlDisplayParamsProps;
  readonly modifier?: VxtlInstances | VxtlViewIndependentOrigin;
}

export interface VxtlMeshPrimitive extends VxtlPrimitiveBase {
  readonly type: "mesh";
  readonly isPlanar: boolean;
  /** One of `SurfaceType`. */
  readonly surfaceType: 0 | 1 | 2 | 3;
  /** Whether the triangles are the outsides of closed bodies. */
  readonly isClosed?: boolean;
  readonly indices: Bytes | IndexArray;
  /** See `sortTriangles`; `null` when the triangles needn't be sorted. */
  readonly cells?: TriangleCells | null;
  readonly edges?: VxtlEdgeParams;
  readonly auxChannels?: AuxChannelTable;
}

export interface VxtlPolylinePrimitive extends VxtlPrimitiveBase {
  readonly type: "polyline";
  readonly isPlanar: boolean;
  readonly polyline: VxtlPolyline;
  readonly cumulativeDistances?: Float32Array<ArrayBuffer>;
}

export interface VxtlPointPrimitive extends VxtlPrimitiveBase {
  readonly type: "point";
  readonly indices: Bytes;
}

/** A `VertexTable` with its colour as the number of `ColorDef`. */
export interface VxtlVertexTable extends Omit<VertexTable, "uniformColor"> {
  readonly uniformColor?: number;
}

/** A `PolylineStrip` with its indices as bytes. */
export interface VxtlPolyline {
  readonly indices: Bytes;
  readonly prevIndices: Bytes;
  readonly nextIndicesAndParams: Bytes;
}

/** `EdgeParams` with all indices as bytes. */
export interface VxtlEdgeParams {
  readonly segments?: VxtlSegmentEdges;
  readonly silhouettes?: VxtlSegmentEdges & { readonly normalPairs: Bytes };
  readonly polylines?: VxtlPolyline;
  readonly indexed?: EdgeTable;
  readonly net?: EdgeTable;
  readonly weight: number;
  readonly linePixels: number;
  readonly bodies?: LittleBodies;
}

export interface VxtlSegmentEdges {
  readonly indices: Bytes;
  readonly endPointAndQuadIndices: Bytes;
}

/** The same geometry at many places. */
export interface VxtlInstances {
  readonly type: "instances";
  readonly count: number;
  /** 12 numbers an instance: three rows of a matrix, each with a coordinate of the origin. */
  readonly transforms: Float32Array<ArrayBuffer>;
  readonly transformCenter: XYAndZ;
  readonly featureIds: Bytes;
  readonly symbologyOverrides?: Bytes;
}

/** The point about which the geometry turns to face the viewer. */
export interface VxtlViewIndependentOrigin {
  readonly type: "viewIndependentOrigin";
  readonly origin: XYAndZ;
}
