/*
 * Reads one tile: its document names materials, vertex tables and index buffers, and the binary
 * body holds their bytes. `parse` first loads the codec if a mesh needs it, then turns each mesh
 * into a node of primitives and gathers nodes of the same group. Each primitive gets its vertex
 * table first, then what its type needs: indices, edges, line joints or instances. Buffers are
 * looked up by name through `VxtlBuffers`, and a failed lookup drops the piece that depends on it.
 * Pattern symbols are parsed when an area pattern first asks for them, into a map that goes out
 * with the result.
 */
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import type { AuxChannelTable } from "#common/render/table/AuxChannelTable.ts";
import { computePolylineCumulativeDistances } from "#common/render/table/createPolylineParams.ts";
import { edgeTableFromCompactEdges, edgeTableFromNet } from "#common/render/table/edgeTable.ts";
import { SurfaceType } from "#common/render/table/MeshParams.ts";
import { sortTriangles } from "#common/render/table/sortTriangles.ts";
import { tessellatePolylines } from "#common/render/table/tessellatePolylines.ts";
import { VertexIndices } from "#common/render/table/VertexIndices.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { TileReadStatus } from "#common/tile/TileReadStatus.ts";
import {
  endOfPolyline,
  type VxtlAreaPatternProps,
  type VxtlDisplayParamsProps,
  type VxtlDocumentProps,
  type VxtlEdgesProps,
  type VxtlInstancesProps,
  type VxtlMeshProps,
  type VxtlPointStringPrimitiveProps,
  type VxtlPolylinePrimitiveProps,
  type VxtlPrimitiveProps,
  type VxtlSegmentEdgesProps,
  type VxtlSurfacePrimitiveProps,
  type VxtlVertexTableProps,
} from "#common/tile/VxtlDocumentProps.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { polylineToVxtl } from "./edgeParams.ts";
import { MeshoptDecompressor } from "./MeshoptDecompressor.ts";
import { VxtlBuffers } from "./VxtlBuffers.ts";
import type {
  Bytes,
  VxtlDocument,
  VxtlEdgeParams,
  VxtlFeatureTable,
  VxtlGeometryPrimitive,
  VxtlInstances,
  VxtlMeshPrimitive,
  VxtlNode,
  VxtlPatternPrimitive,
  VxtlPolyline,
  VxtlPrimitive,
  VxtlPrimitivesNode,
  VxtlSegmentEdges,
  VxtlVertexTable,
} from "./VxtlDocument.ts";

export interface ParserOptions {
  /** The largest width and height of a table. */
  readonly maxVertexTableSize: number;
  /** Whether edges are wanted. */
  readonly loadEdges: boolean;
  /** Whether finer tiles will soon take its place. */
  readonly isPassing?: boolean;
  /** Whether software draws, which is spared the backs of closed bodies. */
  readonly isSoftware?: boolean;
}

/**
 * Turns the document and the binary body of one tile into what graphics are made from. A piece that lacks something is
 * left out, and the rest is read.
 */
export class Parser {
  private readonly document: VxtlDocumentProps;
  private readonly buffers: VxtlBuffers;
  private readonly featureTable: VxtlFeatureTable | undefined;
  private readonly options: ParserOptions;
  /**
   * Primitives by symbol name. A symbol that yields none is held as an empty array, so that it
   * isn't parsed again.
   */
  private readonly patterns = new Map<string, VxtlGeometryPrimitive[]>();
  /**
   * Set by `parse` before it reads the nodes, and left undefined if no mesh holds packed data.
   */
  private decompressor: MeshoptDecompressor | undefined;

  constructor(
    document: VxtlDocumentProps,
    binaryData: Bytes,
    featureTable: VxtlFeatureTable | undefined,
    options: ParserOptions,
  ) {
    this.document = document;
    this.buffers = new VxtlBuffers(binaryData, document.bufferViews);
    this.featureTable = featureTable;
    this.options = options;
  }

  /**
   * Waits for the codec alone; the rest runs in one go. Without a feature table, or without a
   * codec that is needed, the result is a status. What the codec throws for damaged data isn't
   * caught here, so the promise rejects.
   */
  async parse(): Promise<VxtlDocument | TileReadStatus> {
    if (!this.featureTable) return TileReadStatus.InvalidFeatureTable;
    if (this.hasMeshoptCompression) {
      this.decompressor = await MeshoptDecompressor.load();
      if (!this.decompressor) return TileReadStatus.InvalidTileData;
    }
    const { rtcCenter } = this.document;
    const animationNodeIds = this.buffers.findWords(this.document.animationNodeIds);
    // The map of patterns is filled while the nodes are read. The result holds the map itself, not
    // a copy.
    return {
      featureTable: { ...this.featureTable, ...(animationNodeIds && { animationNodeIds }) },
      nodes: groupNodes(Object.values(this.document.meshes ?? {}), (mesh) => this.parseNode(mesh)),
      rtcCenter: rtcCenter && { x: rtcCenter[0] ?? 0, y: rtcCenter[1] ?? 0, z: rtcCenter[2] ?? 0 },
      binaryData: this.buffers.binaryData,
      json: this.document,
      patterns: this.patterns,
    };
  }

  get hasMeshoptCompression(): boolean {
    return Object.values(this.document.meshes ?? {}).some(({ primitives }) => primitives?.some(isCompressed));
  }

  /** Returns the bytes of a buffer view, without copying them; `undefined` if it is missing or empty. */
  findBuffer(id: unknown): Bytes | undefined {
    return this.buffers.find(id);
  }

  private parseNode(mesh: VxtlMeshProps): VxtlPrimitivesNode | undefined {
    const primitives: VxtlPrimitive[] = [];
    for (const props of mesh.primitives ?? []) {
      const primitive = props.type === "areaPattern" ? this.parseAreaPattern(props) : this.parsePrimitive(props);
      if (primitive) primitives.push(primitive);
    }
    // A mesh of which nothing could be read makes no node, and so opens no group either.
    if (primitives.length === 0) return undefined;
    const { layer, animationNode } = mesh;
    // Compared with `undefined`, so that an animation node 0 is kept.
    return {
      primitives,
      ...(layer !== undefined && { layerId: layer }),
      ...(animationNode !== undefined && { animationNodeId: animationNode }),
    };
  }

  private parsePrimitive(props: Exclude<VxtlPrimitiveProps, VxtlAreaPatternProps>): VxtlGeometryPrimitive | undefined {
    const displayParams = this.document.materials?.[props.material];
    const vertices = this.parseVertexTable(props.vertices);
    if (!displayParams || !vertices) return undefined;
    switch (props.type) {
      case "mesh":
        return this.parseMesh(props, displayParams, vertices);
      case "polyline":
        return this.parsePolyline(props, displayParams, vertices);
      case "pointString":
        return this.parsePointString(props, displayParams, vertices);
      // The type comes from a document, so a value that the types don't know can turn up. Its
      // primitive is left out.
      default:
        return undefined;
    }
  }

  private parseVertexTable(props: VxtlVertexTableProps | undefined): VxtlVertexTable | undefined {
    const bytes = this.findBuffer(props?.bufferView);
    if (!props || !bytes) return undefined;
    const { width, height, count, numRgbaPerVertex, range, uvRange, uniformColor } = props;
    const size = width * height * 4;
    // A `compressedSize` of 0 means the same as none: the bytes are the table itself.
    const data = props.compressedSize ? this.unpackVertices(props, bytes) : bytes;
    // The table must fill its texels of 4 bytes, and the vertices must fit into it. With 4 by 2
    // texels it takes 32 bytes: 2 vertices of 4 texels fit exactly, while 3 would need 48 and the
    // table is refused.
    const isComplete = data && data.length >= size && count * numRgbaPerVertex * 4 <= size && count > 0;
    if (!isComplete || !this.featureTable) return undefined;
    // The number of features decides how vertices get theirs: not at all, feature 0 for the whole
    // table, or an index for each vertex.
    const { numFeatures } = this.featureTable;
    // Longer data are cut to the size of the table. If the document doesn't tell about
    // translucency, the top byte of the uniform colour does: 0 counts as opaque, as does a table
    // without such a colour.
    return {
      data: data.length === size ? data : data.subarray(0, size),
      width,
      height,
      numVertices: count,
      numRgbaPerVertex,
      qParams: range && { origin: toPoint(range), scale: toScale(range, 3) },
      uvParams: uvRange && { origin: toPoint(uvRange), scale: toScale(uvRange, 2) },
      uniformColor,
      hasTranslucency: props.hasTranslucency ?? (uniformColor !== undefined && uniformColor >>> 24 !== 0),
      featureIndexType:
        numFeatures === 0
          ? FeatureIndexType.Empty
          : numFeatures === 1
            ? FeatureIndexType.Uniform
            : FeatureIndexType.NonUniform,
      ...(numFeatures === 1 && { uniformFeatureId: 0 }),
    };
  }

  /**
   * Knows two ways of packing. Without `afterVertices` the whole table is packed as texels. With
   * it, only the vertices are, and what follows them lies unpacked in a buffer of its own.
   */
  private unpackVertices(props: VxtlVertexTableProps, bytes: Bytes): Bytes | undefined {
    const { width, height, count, numRgbaPerVertex, afterVertices } = props;
    if (afterVertices === undefined) return this.decompressor?.decodeVertices(width * height, bytes);
    const rest = this.findBuffer(afterVertices);
    const table = new Uint8Array(width * height * 4);
    const end = count * numRgbaPerVertex * 4;
    // A table of 8 by 2 texels has 64 bytes. 3 vertices of 4 texels end at 48, which leaves room
    // for 16 bytes more. Without this check, `set` would throw for a longer rest and the whole
    // tile would fail.
    if (end + (rest?.length ?? 0) > table.length) return undefined;
    this.decompressor?.decodeVerticesInto(table, count, numRgbaPerVertex * 4, bytes);
    // Vertices of one colour have no colours behind them.
    if (rest) table.set(rest, end);
    return table;
  }

  private parseMesh(
    props: VxtlSurfacePrimitiveProps,
    displayParams: VxtlDisplayParamsProps,
    vertices: VxtlVertexTable,
  ): VxtlGeometryPrimitive | undefined {
    const { surface } = props;
    const bytes = this.findBuffer(surface?.indices);
    const numCompressed = surface?.compressedIndexCount;
    const indices =
      bytes && numCompressed ? this.decompressor?.decodeIndices(numCompressed, vertices.numVertices, bytes) : bytes;
    if (!indices) return undefined;
    // The edges are matched with the triangles in their stored order, so they get the indices
    // before any sorting. Packing brings both forms, stored bytes and unpacked arrays, to the
    // bytes that `parseEdges` takes.
    const edges =
      this.options.loadEdges && props.edges
        ? this.parseEdges(props.edges, displayParams, VertexIndices.pack(indices).data)
        : undefined;
    const modifier = this.parseModifier(props);
    // The last picture in a plane covers the others.
    const isOrdered = props.isPlanar && displayParams.pictures !== undefined;
    // A surface type that isn't in `surfaceTypes` is drawn as unlit.
    return {
      type: "mesh",
      vertices,
      displayParams,
      modifier,
      isPlanar: props.isPlanar === true,
      surfaceType: surfaceTypes[surface.type] ?? SurfaceType.Unlit,
      isClosed: surface.isClosed === true,
      // Only after the edges, which tell triangles apart by their order. Instances are drawn as a whole, and what is seen
      // for a moment is there the sooner.
      ...(modifier || this.options.isPassing || isOrdered
        ? { indices, cells: null }
        : sortIndices(indices, vertices, this.options.isSoftware && surface.isClosed)),
      edges,
      auxChannels: this.parseAuxChannelTable(props),
    };
  }

  private parsePolyline(
    props: VxtlPolylinePrimitiveProps,
    displayParams: VxtlDisplayParamsProps,
    vertices: VxtlVertexTable,
  ): VxtlGeometryPrimitive | undefined {
    const bytes = this.findBuffer(props.lines);
    const lines = bytes && splitLines(new VertexIndices(bytes));
    // A material that says nothing of its lines gives solid ones, 1 wide.
    const { width = 1, linePixels = LinePixels.Solid } = displayParams;
    const polyline = lines && tessellatePolylines(lines, width);
    if (!polyline) return undefined;
    // The distances along a line are needed for line patterns, so solid lines are spared the work
    // of reading their points.
    return {
      type: "polyline",
      vertices,
      displayParams,
      modifier: this.parseModifier(props),
      isPlanar: props.isPlanar === true,
      polyline: polylineToVxtl(polyline),
      ...(linePixels !== LinePixels.Solid && {
        cumulativeDistances: computePolylineCumulativeDistances(
          { points: readPoints(vertices), polylines: lines },
          props.starts === undefined ? undefined : readStarts(this.findBuffer(props.starts)),
        ),
      }),
    };
  }

  private parsePointString(
    props: VxtlPointStringPrimitiveProps,
    displayParams: VxtlDisplayParamsProps,
    vertices: VxtlVertexTable,
  ): VxtlGeometryPrimitive | undefined {
    // Points take their indices from `lines` too, but as stored: they aren't split at the ends of
    // polylines.
    const indices = this.findBuffer(props.lines);
    return indices && { type: "point", vertices, displayParams, modifier: this.parseModifier(props), indices };
  }

  /** `surface` holds the indices of the mesh. */
  parseEdges(
    props: (VxtlEdgesProps & PreparedEdgesProps) | undefined,
    displayParams: Pick<VxtlDisplayParamsProps, "width" | "linePixels">,
    surface: Bytes,
  ): VxtlEdgeParams | undefined {
    if (!props) return undefined;
    const segments = this.parseSegments(props.segments);
    const silhouetteSegments = this.parseSegments(props.silhouettes);
    const normalPairs = this.findBuffer(props.silhouettes?.normalPairs);
    // Silhouettes without normal pairs are left out, though their segments could be read.
    const silhouettes = silhouetteSegments && normalPairs && { ...silhouetteSegments, normalPairs };
    const polylines = this.parseTesselatedPolyline(props.polylines);
    // A prepared table goes first. The compact edges are converted only if there is none, as both
    // end up in the same place.
    const indexed = this.parseIndexedEdges(props.indexed) ?? this.parseCompactEdges(props.compact, surface);
    const netBits = this.findBuffer(props.net);
    const net = netBits && edgeTableFromNet(netBits, new VertexIndices(surface), this.options.maxVertexTableSize);
    // If no kind of edge could be read, the mesh counts as one without edges, whatever `bodies`
    // says.
    if (!segments && !silhouettes && !polylines && !indexed && !net) return undefined;
    const { width: weight = 1, linePixels = LinePixels.Solid } = displayParams;
    return { segments, silhouettes, polylines, indexed, net, weight, linePixels, bodies: props.bodies };
  }

  /**
   * Both buffers or nothing: one is of no use without the other. Silhouettes are read through this
   * as well, and add their normal pairs.
   */
  private parseSegments(props: VxtlSegmentEdgesProps | undefined): VxtlSegmentEdges | undefined {
    const indices = this.findBuffer(props?.indices);
    const endPointAndQuadIndices = this.findBuffer(props?.endPointAndQuadIndices);
    return indices && endPointAndQuadIndices && { indices, endPointAndQuadIndices };
  }

  parseTesselatedPolyline(props: PreparedEdgesProps["polylines"]): VxtlPolyline | undefined {
    const indices = this.findBuffer(props?.indices);
    const prevIndices = this.findBuffer(props?.prevIndices);
    const nextIndicesAndParams = this.findBuffer(props?.nextIndicesAndParams);
    return indices && prevIndices && nextIndicesAndParams && { indices, prevIndices, nextIndicesAndParams };
  }

  parseIndexedEdges(props: PreparedEdgesProps["indexed"]): VxtlEdgeParams["indexed"] {
    const data = this.findBuffer(props?.edges);
    if (!props || !data) return undefined;
    const { width, height, silhouettePadding, numSegments, numSilhouettes } = props;
    return { data, width, height, silhouettePadding, numSegments, numSilhouettes };
  }

  /**
   * Only the visibility is required. Normal pairs and breadths that are missing are passed on as
   * `undefined`.
   */
  parseCompactEdges(props: VxtlEdgesProps["compact"], surface: Bytes): VxtlEdgeParams["indexed"] {
    const visibility = this.findBuffer(props?.visibility);
    if (!props || !visibility) return undefined;
    const normalPairs = this.buffers.findWords(props.normalPairs);
    const indices = new VertexIndices(surface);
    const breadths = this.buffers.findWords(props.breadths);
    return edgeTableFromCompactEdges(visibility, indices, normalPairs, this.options.maxVertexTableSize, breadths);
  }

  /** Returns the primitives of a pattern symbol; `undefined` if there are none. */
  getPattern(name: string): readonly VxtlGeometryPrimitive[] | undefined {
    let primitives = this.patterns.get(name);
    if (!primitives) {
      primitives = [];
      const symbols = this.document.patternSymbols;
      // Looks at own properties only, so that a symbol name like "constructor" doesn't find
      // something inherited.
      const symbol = symbols && Object.hasOwn(symbols, name) ? symbols[name] : undefined;
      for (const props of symbol?.primitives ?? []) {
        // An area pattern within a symbol is skipped, so symbols can't lead to each other in a
        // circle.
        const primitive = props.type === "areaPattern" ? undefined : this.parsePrimitive(props);
        if (primitive) primitives.push(primitive);
      }
      this.patterns.set(name, primitives);
    }
    return primitives.length > 0 ? primitives : undefined;
  }

  parseAreaPattern(props: VxtlAreaPatternProps): VxtlPatternPrimitive | undefined {
    const xyOffsets = this.buffers.findFloats(props.xyOffsets);
    // The call does more than check: it puts the symbol's primitives into `patterns`, from where
    // they reach the result. The pattern itself carries just the name.
    if (!this.getPattern(props.symbolName) || !xyOffsets) return undefined;
    // The offsets take the place of the buffer name that `props` holds under the same key.
    return { type: "pattern", params: { ...props, xyOffsets } };
  }

  parseAuxChannelTable({ auxChannels }: Pick<VxtlSurfacePrimitiveProps, "auxChannels">): AuxChannelTable | undefined {
    const data = this.findBuffer(auxChannels?.bufferView);
    if (!auxChannels || !data) return undefined;
    const { width, height, count, numBytesPerVertex, displacements, normals, params } = auxChannels;
    return { data, width, height, count, numBytesPerVertex, displacements, normals, params };
  }

  private parseModifier(
    props: Pick<VxtlPolylinePrimitiveProps, "instances" | "viewIndependentOrigin">,
  ): VxtlGeometryPrimitive["modifier"] {
    const { viewIndependentOrigin: origin } = props;
    // An origin wins over instances: a primitive that has both is read without its instances.
    return origin ? { type: "viewIndependentOrigin", origin: toPoint(origin) } : this.parseInstances(props);
  }

  parseInstances({ instances }: { readonly instances?: VxtlInstancesProps }): VxtlInstances | undefined {
    const count = Math.trunc(instances?.count ?? 0);
    const center = instances?.transformCenter;
    // A count is cut to a whole number, so 0.5 becomes 0 and gives no instances. The primitive is
    // then kept as a single one, without a modifier.
    if (!instances || count < 1 || !Array.isArray(center) || center.length !== 3) return undefined;
    const featureIds = this.findBuffer(instances.featureIds);
    const transforms = this.buffers.findFloats(instances.transforms);
    // With too few of either, the shaders would read past the end.
    if (!featureIds || !transforms || featureIds.length < count * 3 || transforms.length < count * 12) return undefined;
    const symbologyOverrides = this.findBuffer(instances.symbologyOverrides);
    // Surplus transforms are cut off. Overrides take 8 bytes for each instance; if they are too
    // short they are left out, and the instances are kept.
    return {
      type: "instances",
      count,
      transforms: transforms.subarray(0, count * 12),
      transformCenter: toPoint(center),
      featureIds,
      ...(symbologyOverrides && symbologyOverrides.length >= count * 8 && { symbologyOverrides }),
    };
  }
}

/** Edges that need no conversion any more. The backend doesn't write them; tiles from other sources may hold them. */
interface PreparedEdgesProps {
  /**
   * The strings here and in `edges` below name buffer views. A polyline lacking one of its three
   * is dropped.
   */
  readonly polylines?: {
    readonly indices: string;
    readonly prevIndices: string;
    readonly nextIndicesAndParams: string;
  };
  readonly indexed?: {
    readonly edges: string;
    readonly width: number;
    readonly height: number;
    readonly silhouettePadding: number;
    readonly numSegments: number;
    readonly numSilhouettes: number;
  };
}

/**
 * From the names in the document to the types that the renderer uses.
 */
const surfaceTypes = {
  unlit: SurfaceType.Unlit,
  lit: SurfaceType.Lit,
  textured: SurfaceType.Textured,
  texturedLit: SurfaceType.TexturedLit,
} as const;

/**
 * Has to agree with what `parseVertexTable` and `parseMesh` take for packed, since the codec is
 * loaded on this answer. An area pattern has no vertices of its own to unpack.
 */
function isCompressed(props: VxtlPrimitiveProps): boolean {
  if (props.type === "areaPattern") return false;
  const hasCompressedIndices = props.type === "mesh" && (props.surface?.compressedIndexCount ?? 0) > 0;
  return hasCompressedIndices || (props.vertices?.compressedSize ?? 0) > 0;
}

/** Makes a node of each mesh. Those of one group become one node, where the first of them was. */
function groupNodes(
  meshes: readonly VxtlMeshProps[],
  parseNode: (mesh: VxtlMeshProps) => VxtlPrimitivesNode | undefined,
): VxtlNode[] {
  const nodes: VxtlNode[] = [];
  // Meshes of the groups none, 5, none, 5 become three nodes: a single one, group 5 with two
  // members, and another single one.
  const groups = new Map<number, VxtlPrimitivesNode[]>();
  for (const mesh of meshes) {
    const node = parseNode(mesh);
    if (!node) continue;
    if (mesh.group === undefined) {
      nodes.push(node);
      continue;
    }
    const group = groups.get(mesh.group);
    if (group) {
      group.push(node);
      continue;
    }
    // The map and the node share this array, so members pushed later appear in the node that is
    // already in the list.
    const members = [node];
    groups.set(mesh.group, members);
    nodes.push({ groupId: mesh.group, nodes: members });
  }
  return nodes;
}

/** Sorts the triangles of a mesh here, where the page doesn't wait for it. */
function sortIndices(
  stored: VxtlMeshPrimitive["indices"],
  vertices: VxtlVertexTable,
  hasFacings?: boolean,
): Pick<VxtlMeshPrimitive, "indices" | "cells"> {
  // Sorting needs one number for each index, so indices that are still stored bytes are unpacked
  // first.
  const indices = stored instanceof Uint8Array ? new VertexIndices(stored).decodeIndices(vertices.numVertices) : stored;
  return { indices, cells: sortTriangles(indices, vertices, hasFacings) ?? null };
}

function splitLines(indices: VertexIndices): number[][] {
  const lines: number[][] = [];
  let line: number[] = [];
  for (let i = 0; i < indices.length; i++) {
    const index = indices.decodeIndex(i);
    if (index !== endOfPolyline) line.push(index);
    // A line ends at the marker or with the last index, so the final marker may be missing. The
    // indices 4, 5, end, 7, 8 give [4, 5] and [7, 8]. Markers in a row add no empty lines.
    if (line.length > 0 && (index === endOfPolyline || i === indices.length - 1)) {
      lines.push(line);
      line = [];
    }
  }
  return lines;
}

/** See `VxtlPolylinePrimitiveProps`. */
function readStarts(bytes: Bytes | undefined): ReadonlyMap<number, number> {
  const starts = new Map<number, number>();
  if (!bytes) return starts;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Entries are 8 bytes: a number as key and a float as its value. An incomplete one at the end is
  // ignored, so 20 bytes give two entries. Of equal keys, the last counts.
  for (let at = 0; at + 8 <= bytes.length; at += 8) starts.set(view.getUint32(at, true), view.getFloat32(at + 4, true));
  return starts;
}

/** Returns the vertices, relative to their common origin. */
function readPoints({ data, numVertices, numRgbaPerVertex, qParams }: VxtlVertexTable): XYAndZ[] {
  // The data may be a stretch of the tile's body, so the view has to start at its offset and not
  // at that of the whole buffer.
  const view = new DataView(data.buffer, data.byteOffset, data.byteLength);
  const points: XYAndZ[] = [];
  for (let i = 0, at = 0; i < numVertices; i++, at += numRgbaPerVertex * 4) {
    // Quantized coordinates take 2 bytes each and are divided by the scale; the origin isn't
    // added, since distances between points don't depend on it. A scale of 0 marks an axis without
    // extent, and 1 is used to avoid dividing by zero.
    const read = (axis: number, scale = 0) =>
      qParams ? view.getUint16(at + axis * 2, true) / (scale || 1) : view.getFloat32(at + axis * 4, true);
    points.push({ x: read(0, qParams?.scale.x), y: read(1, qParams?.scale.y), z: read(2, qParams?.scale.z) });
  }
  return points;
}

/**
 * Coordinates that are missing become 0, which also gives a range of two dimensions a z.
 */
function toPoint(values: readonly number[]): XYAndZ {
  return { x: values[0] ?? 0, y: values[1] ?? 0, z: values[2] ?? 0 };
}

/** The scale by which the numbers 0 to 65535 span a range of this many dimensions, given low corner first. */
function toScale(range: readonly number[], dimensions: number): XYAndZ {
  const scale = [0, 0, 0];
  for (let i = 0; i < dimensions; i++) {
    const length = range[dimensions + i] - range[i];
    // For the range 0, 0, 0, 10, 5, 0 the scales are 6553.5, 13107 and 0. The 0 stands for an axis
    // without length, where a division would give infinity; those who read with it must check for
    // it.
    scale[i] = length > 0 ? 65535 / length : 0;
  }
  return toPoint(scale);
}
