import { computeDimensions } from "#common/render/computeDimensions.ts";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { type LittleBodies, toBreadthCode } from "#common/render/table/EdgeParams.ts";
import { countRgbaPerVertex } from "#common/render/table/VertexTable.ts";
import {
  endOfPolyline,
  type VxtlEdgesProps,
  VxtlEdgeVisibility,
  type VxtlInstancesProps,
  type VxtlPrimitiveProps,
  type VxtlVertexTableProps,
} from "#common/tile/VxtlDocumentProps.ts";
import {
  cofactorsOf,
  type LineShape,
  type LineStart,
  type Matrix3x4,
  netEdge,
  type Shape,
} from "#native/tiles/shapes/Shape.ts";
import type { BinaryBody } from "./BinaryBody.ts";
import { minPackedVertices, type TableEncoder } from "./TableEncoder.ts";

/** Every WebGL 2 device takes textures this wide and high. */
export const maxTableSize = 2048;
/** So that the table of any mesh keeps within that, with colours. */
const maxMeshVertices = 900_000;
/** Colour indices have 16 bits; the table ends earlier, so that it stays small compared with the vertices. */
const maxColors = 60_000;

/** Takes half as long as the usual one, for tables that are 2 % larger. */
const packingLevel = 0;

/** How the positions of a tile become 16-bit numbers: what each axis begins at, and the steps in a metre. */
export interface TableScale {
  readonly origin: readonly [x: number, y: number, z: number];
  readonly scale: readonly [x: number, y: number, z: number];
}

/**
 * The edges of a body: its breadth in metres; which kind of body it is where only some views show them, see `EdgeParams`; false
 * for none.
 */
export type BodyEdges = number | LittleBodies | false;

type SegmentVisitor = (x0: number, y0: number, x1: number, y1: number, from: number, to: number, color: number) => void;

/**
 * Shapes that are drawn as one: they look alike, except for their colours. Points are kept as what the vertex table holds,
 * 16-bit numbers within the tile's box or 32-bit floats.
 */
export class TileMesh {
  private tableScale: TableScale | undefined;
  private readonly wantsEdges: boolean;
  private readonly isClosed: boolean;
  private readonly bodies: LittleBodies | undefined;
  /**
   * Quantized, four words a vertex: x and y; z and the colour's index; the feature; the normal. Else six: x, y and z as
   * floats; the feature; the colour's index; the normal.
   */
  private vertices: Uint32Array<ArrayBuffer>;
  private wordsPerVertex: number;
  private vertexCount = 0;
  /** Packed, 3 bytes an index. */
  private indices: Uint8Array<ArrayBuffer>;
  private indexCount = 0;
  /** Two bits an index. */
  private visibility = new Uint8Array(256);
  private visibleEdgeCount = 0;
  /** See `VxtlEdgesProps`; absent without such edges. */
  private net: Uint8Array<ArrayBuffer> | undefined;
  /** See `EdgeBreadths`. */
  private readonly breadths: number[] = [];
  private normalPairs = new Uint32Array(64);
  private normalPairCount = 0;
  private readonly colorIndices = new Map<number, number>();
  private hasNormals = false;
  private readonly lineStarts: LineStart[] = [];

  /**
   * @param tableScale absent for positions that aren't quantized
   * @param isClosed whether all shapes are closed
   * @param bodies set when all are little, see `EdgeParams`
   */
  constructor(tableScale: TableScale | undefined, wantsEdges: boolean, isClosed = false, bodies?: LittleBodies) {
    this.tableScale = tableScale;
    this.wantsEdges = wantsEdges;
    this.isClosed = isClosed;
    this.bodies = bodies;
    this.wordsPerVertex = tableScale ? 4 : 6;
    this.vertices = vertexBuffers.pop() ?? new Uint32Array(2 ** 12);
    this.indices = indexBuffers.pop() ?? new Uint8Array(2 ** 12);
  }

  /** Whether there is room for this many more vertices and another colour. */
  hasRoomFor(vertexCount: number): boolean {
    return this.vertexCount + vertexCount <= maxMeshVertices && this.colorIndices.size < maxColors;
  }

  /**
   * @param matrix from the shape's coordinates to the tree's, without mirroring
   * @param edges as in `TileBuilder.addShape`
   */
  addShape(shape: Shape, matrix: Matrix3x4, color: number, feature: number, edges: BodyEdges): void {
    const { points, normals, normalOfVertex, triangles, silhouettes } = shape;
    this.hasNormals = true;
    const first = this.addPoints(points, matrix, color, feature);
    const encoded = encodeNormals(normals, matrix);
    const { vertices, wordsPerVertex: step } = this;
    for (let i = 0, at = step * (first + 1) - 1; i < normalOfVertex.length; i++, at += step)
      vertices[at] = encoded[normalOfVertex[i]];

    const start = this.indexCount;
    this.reserveIndices(triangles.length);
    const { indices } = this;
    for (let i = 0, at = 3 * start; i < triangles.length; i++, at += 3) {
      const index = first + triangles[i];
      indices[at] = index;
      indices[at + 1] = index >>> 8;
      indices[at + 2] = index >>> 16;
    }
    this.indexCount = start + triangles.length;
    if (!this.wantsEdges || edges === false) return;
    if (typeof edges === "number") this.noteBreadth(start, toBreadthCode(edges));
    const { visibility } = this;
    for (let i = 0; i < shape.edges.length; i++) {
      const edge = shape.edges[i];
      if (edge === VxtlEdgeVisibility.Hidden) continue;
      const at = start + i;
      if (edge === netEdge) {
        this.addToNet(at);
        continue;
      }
      visibility[at >>> 2] |= edge << (2 * (at & 3));
      if (edge !== VxtlEdgeVisibility.VisibleDuplicate) this.visibleEdgeCount++;
    }
    this.reserveNormalPairs(silhouettes.length / 2);
    for (let i = 0; i < silhouettes.length; i += 2)
      this.normalPairs[this.normalPairCount++] = (encoded[silhouettes[i]] | (encoded[silhouettes[i + 1]] << 16)) >>> 0;
  }

  private noteBreadth(start: number, code: number): void {
    if (this.breadths.length === 0 || this.breadths[this.breadths.length - 1] >>> 24 !== code)
      this.breadths.push((start | (code << 24)) >>> 0);
  }

  private addToNet(corner: number): void {
    const at = corner >>> 3;
    this.net ??= new Uint8Array(at + 256);
    if (at >= this.net.length) this.net = grow(this.net, at + 1, Uint8Array);
    this.net[at] |= 1 << (corner & 7);
  }

  addLines({ points, lines, starts = [] }: LineShape, matrix: Matrix3x4, color: number, feature: number): void {
    const first = this.addPoints(points, matrix, color, feature);
    for (const [vertex, distance] of starts) this.lineStarts.push([first + vertex, distance]);
    this.reserveIndices(lines.length);
    const { indices } = this;
    for (let i = 0, at = 3 * this.indexCount; i < lines.length; i++, at += 3) {
      const index = lines[i] === endOfPolyline ? endOfPolyline : first + lines[i];
      indices[at] = index;
      indices[at + 1] = index >>> 8;
      indices[at + 2] = index >>> 16;
    }
    this.indexCount += lines.length;
  }

  /** Calls `visit` for each segment of the lines, with its ends in plan, the indices of its vertices and that of its colour. */
  forEachSegment(visit: SegmentVisitor): void {
    const { indices, vertices, tableScale, wordsPerVertex } = this;
    const floats = new Float32Array(vertices.buffer);
    let lastX = 0;
    let lastY = 0;
    let last = endOfPolyline;
    for (let i = 0; i < 3 * this.indexCount; i += 3) {
      const index = indices[i] | (indices[i + 1] << 8) | (indices[i + 2] << 16);
      if (index !== endOfPolyline) {
        const at = wordsPerVertex * index;
        const x = tableScale ? tableScale.origin[0] + (vertices[at] & 0xffff) / tableScale.scale[0] : floats[at];
        const y = tableScale ? tableScale.origin[1] + (vertices[at] >>> 16) / tableScale.scale[1] : floats[at + 1];
        const color = tableScale ? vertices[at + 1] >>> 16 : vertices[at + 4];
        if (last !== endOfPolyline) visit(lastX, lastY, x, y, last, index, color);
        lastX = x;
        lastY = y;
      }
      last = index;
    }
  }

  /** Gives a vertex the highest bits of the number that holds its feature, which are 0 until then. */
  setRank(vertex: number, rank: number): void {
    const at = this.wordsPerVertex * vertex + (this.tableScale ? 2 : 3);
    this.vertices[at] = (this.vertices[at] & 0x7ffffff) | (rank << 27);
  }

  /** Returns the index of the first one. */
  private addPoints(points: Float64Array, matrix: Matrix3x4, color: number, feature: number): number {
    const first = this.vertexCount;
    const count = points.length / 3;
    this.reserveVertices(count);
    const colorIndex = this.indexOfColor(color);
    if (this.tableScale) this.addQuantized(points, matrix, this.tableScale, colorIndex, feature);
    else this.addFloats(points, matrix, colorIndex, feature);
    this.vertexCount += count;
    return first;
  }

  private addQuantized(
    points: Float64Array,
    m: Matrix3x4,
    { origin, scale }: TableScale,
    colorIndex: number,
    feature: number,
  ): void {
    const [scaleX, scaleY, scaleZ] = scale;
    const m0 = m[0] * scaleX;
    const m1 = m[1] * scaleX;
    const m2 = m[2] * scaleX;
    const m4 = m[4] * scaleY;
    const m5 = m[5] * scaleY;
    const m6 = m[6] * scaleY;
    const m8 = m[8] * scaleZ;
    const m9 = m[9] * scaleZ;
    const m10 = m[10] * scaleZ;
    // Half a step more, so that cutting off the fraction rounds.
    const m3 = (m[3] - origin[0]) * scaleX + 0.5;
    const m7 = (m[7] - origin[1]) * scaleY + 0.5;
    const m11 = (m[11] - origin[2]) * scaleZ + 0.5;
    const { vertices } = this;
    const colorBits = colorIndex << 16;
    for (let i = 0, at = 4 * this.vertexCount; i < points.length; i += 3, at += 4) {
      const x = points[i];
      const y = points[i + 1];
      const z = points[i + 2];
      const tableX = toTable(m0 * x + m1 * y + m2 * z + m3);
      const tableY = toTable(m4 * x + m5 * y + m6 * z + m7);
      vertices[at] = tableX | (tableY << 16);
      vertices[at + 1] = toTable(m8 * x + m9 * y + m10 * z + m11) | colorBits;
      vertices[at + 2] = feature;
      vertices[at + 3] = 0;
    }
  }

  private addFloats(points: Float64Array, m: Matrix3x4, colorIndex: number, feature: number): void {
    const { vertices } = this;
    const floats = new Float32Array(vertices.buffer);
    for (let i = 0, at = 6 * this.vertexCount; i < points.length; i += 3, at += 6) {
      const x = points[i];
      const y = points[i + 1];
      const z = points[i + 2];
      floats[at] = m[0] * x + m[1] * y + m[2] * z + m[3];
      floats[at + 1] = m[4] * x + m[5] * y + m[6] * z + m[7];
      floats[at + 2] = m[8] * x + m[9] * y + m[10] * z + m[11];
      vertices[at + 3] = feature;
      vertices[at + 4] = colorIndex;
      vertices[at + 5] = 0;
    }
  }

  /** Makes floats 16-bit numbers. Nothing can be added afterwards. */
  quantize(tableScale: TableScale): void {
    const { vertices, vertexCount } = this;
    const floats = new Float32Array(vertices.buffer);
    const [lowX, lowY, lowZ] = tableScale.origin;
    const [scaleX, scaleY, scaleZ] = tableScale.scale;
    for (let i = 0, from = 0, at = 0; i < vertexCount; i++, from += 6, at += 4) {
      const x = toTable((floats[from] - lowX) * scaleX + 0.5);
      const y = toTable((floats[from + 1] - lowY) * scaleY + 0.5);
      const z = toTable((floats[from + 2] - lowZ) * scaleZ + 0.5);
      const [feature, color, normal] = [vertices[from + 3], vertices[from + 4], vertices[from + 5]];
      vertices[at] = x | (y << 16);
      vertices[at + 1] = z | (color << 16);
      vertices[at + 2] = feature;
      vertices[at + 3] = normal;
    }
    this.tableScale = tableScale;
    this.wordsPerVertex = 4;
  }

  private indexOfColor(color: number): number {
    let index = this.colorIndices.get(color);
    if (index === undefined) {
      index = this.colorIndices.size;
      this.colorIndices.set(color, index);
    }
    return index;
  }

  private reserveVertices(count: number): void {
    const needed = this.wordsPerVertex * (this.vertexCount + count);
    if (needed > this.vertices.length) this.vertices = grow(this.vertices, needed, Uint32Array);
  }

  private reserveIndices(count: number): void {
    const needed = this.indexCount + count;
    if (3 * needed > this.indices.length) this.indices = grow(this.indices, 3 * needed, Uint8Array);
    if (this.wantsEdges && needed > 4 * this.visibility.length)
      this.visibility = grow(this.visibility, (needed >>> 2) + 1, Uint8Array);
  }

  private reserveNormalPairs(count: number): void {
    const needed = this.normalPairCount + count;
    if (needed > this.normalPairs.length) this.normalPairs = grow(this.normalPairs, needed, Uint32Array);
  }

  /** Writes the tables into the body. */
  toProps(
    body: BinaryBody,
    material: string,
    type: "mesh" | "polyline" | "pointString",
    { instances, encoder }: { readonly instances?: VxtlInstancesProps; readonly encoder?: TableEncoder } = {},
  ): VxtlPrimitiveProps {
    const usedEncoder = this.vertexCount >= minPackedVertices ? encoder : undefined;
    const vertices = this.writeVertices(body, usedEncoder);
    const rest = { vertices, material, ...(instances && { instances }) };
    const indices = this.indices.subarray(0, 3 * this.indexCount);
    if (type !== "mesh") {
      const starts = this.lineStarts.length > 0 && { starts: body.add(packStarts(this.lineStarts)) };
      return { type, lines: body.add(indices), ...starts, ...rest };
    }
    const edges = this.writeEdges(body);
    // Packing may turn triangles, whose edges are counted from their first corners.
    const surface =
      usedEncoder && !edges
        ? { indices: body.add(packIndices(indices, usedEncoder)), compressedIndexCount: this.indexCount }
        : { indices: body.add(indices) };
    return {
      type,
      surface: { type: "lit", ...surface, ...(this.isClosed && { isClosed: true }) },
      ...(edges && { edges }),
      ...rest,
    };
  }

  private writeVertices(body: BinaryBody, encoder: TableEncoder | undefined): VxtlVertexTableProps {
    const { vertexCount: count, colorIndices, tableScale, hasNormals } = this;
    const colors = [...colorIndices.keys()];
    const isUniform = colors.length === 1;
    const numRgbaPerVertex = countRgbaPerVertex(tableScale !== undefined, hasNormals, false, isUniform);
    const extra = isUniform ? 0 : colors.length;
    const { width, height } = computeDimensions(count, numRgbaPerVertex, extra, maxTableSize);
    const table = this.arrangeTable(width * height, numRgbaPerVertex, isUniform);
    if (!isUniform) for (const [i, color] of colors.entries()) table[numRgbaPerVertex * count + i] = toTexel(color);
    const bytes = new Uint8Array(table.buffer, 0, table.byteLength);
    const stride = 4 * numRgbaPerVertex;
    const packed = encoder?.encodeVertexBufferLevel(bytes.subarray(0, stride * count), count, stride, packingLevel);
    const afterVertices = bytes.subarray(stride * count, stride * count + 4 * extra);
    return {
      ...(packed
        ? { bufferView: body.add(packed), compressedSize: packed.length, afterVertices: body.add(afterVertices) }
        : { bufferView: body.add(bytes) }),
      count,
      width,
      height,
      numRgbaPerVertex,
      ...(tableScale && {
        range: [...tableScale.origin, ...tableScale.origin.map((low, i) => low + 65535 / tableScale.scale[i])],
      }),
      ...(isUniform && { uniformColor: colors[0] }),
      ...(colors[0] >>> 24 !== 0 && { hasTranslucency: true }),
    };
  }

  /** Moves what vertices have to the places where the table has it: never further back than it is. */
  private arrangeTable(size: number, numRgbaPerVertex: number, isUniform: boolean): Uint32Array<ArrayBuffer> {
    if (size > this.vertices.length) this.vertices = grow(this.vertices, size, Uint32Array);
    const { vertices, vertexCount: count, tableScale } = this;
    if (!tableScale) {
      for (let i = 0, from = 0, at = 0; i < count; i++, from += 6, at += numRgbaPerVertex) {
        const [color, normal] = [vertices[from + 4], vertices[from + 5]];
        vertices.copyWithin(at, from, from + 4);
        if (!isUniform) vertices[at + 4] = color | (normal << 16);
        else if (numRgbaPerVertex === 6) vertices[at + 5] = normal;
      }
    } else if (numRgbaPerVertex === 3) {
      for (let i = 0, from = 0, at = 0; i < count; i++, from += 4, at += 3) {
        vertices[at] = vertices[from];
        // With one colour its index is 0, and the normal takes its place.
        vertices[at + 1] = vertices[from + 1] | (isUniform ? vertices[from + 3] << 16 : 0);
        vertices[at + 2] = vertices[from + 2];
      }
    }
    return vertices.fill(0, numRgbaPerVertex * count, size).subarray(0, size);
  }

  /** Gives its buffers to the next mesh, once the tile is written. */
  release(): void {
    if (vertexBuffers.length >= maxSpareBuffers) return;
    vertexBuffers.push(this.vertices);
    indexBuffers.push(this.indices);
  }

  private writeEdges(body: BinaryBody): VxtlEdgesProps | undefined {
    const { visibleEdgeCount: numVisible, net } = this;
    if (numVisible === 0 && !net) return undefined;
    const pairs = this.normalPairs.subarray(0, this.normalPairCount);
    return {
      ...(numVisible > 0 && {
        compact: {
          visibility: body.add(this.visibility.subarray(0, Math.ceil(this.indexCount / 4))),
          ...(pairs.length > 0 && { normalPairs: body.add(new Uint8Array(pairs.buffer, 0, 4 * pairs.length)) }),
          numVisible,
          ...(this.breadths.length > 0 && {
            breadths: body.add(new Uint8Array(Uint32Array.from(this.breadths).buffer)),
          }),
        },
      }),
      ...(net && { net: body.add(net.subarray(0, Math.ceil(this.indexCount / 8))) }),
      ...(this.bodies && { bodies: this.bodies }),
    };
  }
}

/** Buffers of tiles that were written: large new arrays cost more than filling them. */
const vertexBuffers: Uint32Array<ArrayBuffer>[] = [];
const indexBuffers: Uint8Array<ArrayBuffer>[] = [];
const maxSpareBuffers = 3;

function packStarts(starts: readonly LineStart[]): Uint8Array<ArrayBuffer> {
  const words = new Uint32Array(2 * starts.length);
  const floats = new Float32Array(words.buffer);
  for (const [i, [vertex, distance]] of starts.entries()) {
    words[2 * i] = vertex;
    floats[2 * i + 1] = distance;
  }
  return new Uint8Array(words.buffer);
}

function toTable(value: number): number {
  return value < 0 ? 0 : value > 65535 ? 65535 : value | 0;
}

function packIndices(indices: Uint8Array, encoder: TableEncoder): Uint8Array {
  const words = new Uint32Array(indices.length / 3);
  for (let i = 0, at = 0; i < words.length; i++, at += 3)
    words[i] = indices[at] | (indices[at + 1] << 8) | (indices[at + 2] << 16);
  return encoder.encodeIndexBuffer(new Uint8Array(words.buffer), words.length, 4);
}

let encodedNormals = new Uint16Array(64);
const cofactors = new Float64Array(9);

/** The result is good until the next call. */
function encodeNormals(normals: Float64Array, matrix: Matrix3x4): Uint16Array {
  const count = normals.length / 3;
  if (count > encodedNormals.length) encodedNormals = new Uint16Array(2 * count);
  const c = cofactorsOf(matrix, cofactors);
  for (let i = 0, at = 0; i < count; i++, at += 3) {
    const x = normals[at];
    const y = normals[at + 1];
    const z = normals[at + 2];
    encodedNormals[i] = OctEncodedNormal.encodeXYZ(
      c[0] * x + c[1] * y + c[2] * z,
      c[3] * x + c[4] * y + c[5] * z,
      c[6] * x + c[7] * y + c[8] * z,
    );
  }
  return encodedNormals;
}

/**
 * Converts the number of a colour, with transparency in the highest byte, to red, green, blue, alpha, premultiplied.
 */
function toTexel(color: number): number {
  const alpha = 255 - (color >>> 24);
  const premultiply = (value: number) => Math.round((value * alpha) / 255);
  const red = premultiply(color & 0xff);
  const green = premultiply((color >>> 8) & 0xff);
  const blue = premultiply((color >>> 16) & 0xff);
  return (red | (green << 8) | (blue << 16) | (alpha << 24)) >>> 0;
}

function grow<T extends Uint8Array<ArrayBuffer> | Uint32Array<ArrayBuffer>>(
  array: T,
  needed: number,
  Type: new (length: number) => T,
): T {
  const larger = new Type(Math.max(needed, 2 * array.length));
  larger.set(array);
  return larger;
}
