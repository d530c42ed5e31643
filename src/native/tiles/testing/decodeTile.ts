/*
 * Decodes the bytes of a tile into the triangles, lines, ranges and colors of its elements, and
 * measures the area, cover and volume of such triangles. `decodeTile` has to read header, feature
 * table, JSON and binary chunk in this order, as they share one stream position. The JSON document
 * then tells which bytes of the binary chunk hold vertices, indices and instances. Vertices are
 * decoded first, because triangles and lines refer to them by index. Primitives add to a shared
 * map of elements, so one element can gather geometry from several.
 */
import { MeshoptDecoder } from "meshoptimizer";
import { OctEncodedNormal } from "#common/render/OctEncodedNormal.ts";
import { ChunkType, consumeNextChunk } from "#common/tile/consumeNextChunk.ts";
import { FeatureTableHeader } from "#common/tile/FeatureTableHeader.ts";
import {
  endOfPolyline,
  type VxtlDocumentProps,
  type VxtlSurfaceProps,
  type VxtlVertexTableProps,
} from "#common/tile/VxtlDocumentProps.ts";
import { VxtlHeader } from "#common/tile/VxtlHeader.ts";
import { ByteStream } from "#core/bytes/ByteStream.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";

// The decoder is WebAssembly that loads asynchronously. Waiting here lets `decodeTile` and its
// callers stay synchronous.
await MeshoptDecoder.ready;

/** What a tile shows of one element. */
export interface DecodedElement {
  /** Three points with x, y and z for each triangle, in the tree's coordinates. */
  readonly triangles: number[];
  /** The points of each polyline, x, y and z. */
  readonly lines: number[][];
  readonly range: Range3d;
  /** The numbers of `ColorDef`s. */
  readonly colors: Set<number>;
  /** How many triangles have their front where their normals don't point to. */
  turnedCount: number;
}

/**
 * A feature that no mesh or line refers to has no entry in `elements`, even though the feature
 * table lists it.
 */
export interface DecodedTile {
  readonly header: VxtlHeader;
  readonly document: VxtlDocumentProps;
  /** Keyed by the ids of the elements. */
  readonly elements: Map<string, DecodedElement>;
  /** Returns the bytes of a buffer view. */
  viewBytes(name: string): Uint8Array<ArrayBuffer>;
}

/** Reads the content of a tile in the plainest way, to compare it with what it was made from. */
export function decodeTile(content: Uint8Array): DecodedTile {
  const stream = ByteStream.fromUint8Array(content);
  const header = new VxtlHeader(stream);
  if (!header.isValid) throw new Error("This is no tile");
  const tableStart = stream.curPos;
  const { count, length } = expectDefined(FeatureTableHeader.readFrom(stream));
  // `length` counts from the start of the table, header included. `slice` copies, so that the
  // buffer holds nothing but the features, three words for each.
  const features = new Uint32Array(content.slice(stream.curPos, tableStart + length).buffer);
  stream.curPos = tableStart + length;
  const json = consumeNextChunk(stream);
  const binary = consumeNextChunk(stream);
  // Only `false` counts as a missing binary chunk here; another empty result leads to an empty
  // body below.
  if (!json || json.type !== ChunkType.Json || binary === false) throw new Error("A chunk is missing");
  const text = new TextDecoder().decode(content.subarray(json.offset, json.offset + json.length));
  const document = JSON.parse(text) as VxtlDocumentProps;
  const body = binary ? content.slice(binary.offset, binary.offset + binary.length) : new Uint8Array();

  // Returns a copy, not a window into `body`: callers put typed arrays over its `buffer`, which
  // must begin with the first byte of the view.
  const viewBytes = (name: string) => {
    const { byteOffset, byteLength } = expectDefined(document.bufferViews?.[name]);
    return body.slice(byteOffset, byteOffset + byteLength);
  };
  // The vertex table as it is before compression. Only the vertices are compressed; what follows
  // them is stored apart and goes right behind them. With 10 vertices of 3 texels, the vertices
  // fill bytes 0 to 119 and the rest starts at 120, where `readVertices` looks for colors.
  const tableOf = ({
    bufferView,
    width,
    height,
    count,
    numRgbaPerVertex,
    compressedSize,
    afterVertices,
  }: VxtlVertexTableProps) => {
    const bytes = viewBytes(bufferView);
    if (!compressedSize) return bytes;
    const table = new Uint8Array(width * height * 4);
    const stride = numRgbaPerVertex * 4;
    MeshoptDecoder.decodeVertexBuffer(table.subarray(0, count * stride), count, stride, bytes);
    if (afterVertices) table.set(viewBytes(afterVertices), count * stride);
    return table;
  };
  const indicesOf = ({ indices, compressedIndexCount }: VxtlSurfaceProps): number[] => {
    const bytes = viewBytes(indices);
    if (!compressedIndexCount) {
      // Three bytes for each index, the lowest first: 1, 2, 0 gives 1 + 2 * 256 = 513.
      const indexAt = (i: number) => bytes[3 * i] | (bytes[3 * i + 1] << 8) | (bytes[3 * i + 2] << 16);
      return Array.from({ length: bytes.length / 3 }, (_, i) => indexAt(i));
    }
    const words = new Uint32Array(compressedIndexCount);
    MeshoptDecoder.decodeIndexBuffer(new Uint8Array(words.buffer), compressedIndexCount, 4, bytes);
    return Array.from(words);
  };
  const elements = new Map<string, DecodedElement>();
  const elementOf = (feature: number) => {
    if (feature >= count) throw new Error(`There is no feature ${feature}`);
    // The low half of the id comes first, then the high one. They are joined as `BigInt`s because
    // bitwise operators on numbers end at 32 bits: low 0x11 and high 0x200 give 0x20000000011.
    // Features with the same id share one element.
    const id = `0x${((BigInt(features[3 * feature + 1]) << 32n) | BigInt(features[3 * feature])).toString(16)}`;
    let element = elements.get(id);
    if (!element) {
      element = { triangles: [], lines: [], range: new Range3d(), colors: new Set(), turnedCount: 0 };
      elements.set(id, element);
    }
    return element;
  };
  for (const { primitives } of Object.values(document.meshes))
    for (const primitive of primitives) {
      if (primitive.type === "areaPattern") continue;
      const vertices = readVertices(primitive.vertices, tableOf(primitive.vertices), document.rtcCenter);
      if (primitive.type !== "mesh") {
        addLines(vertices, viewBytes(primitive.lines), elementOf);
        continue;
      }
      const corners = indicesOf(primitive.surface).map((index) => expectDefined(vertices[index]));
      const { instances } = primitive;
      const places = instances && new Float32Array(viewBytes(instances.transforms).buffer);
      const featureIds = instances && viewBytes(instances.featureIds);
      // A mesh without instances runs through once, with neither matrix nor feature of its own.
      for (let instance = 0; instance < (instances?.count ?? 1); instance++) {
        const matrix = places?.subarray(12 * instance, 12 * instance + 12);
        const ids = featureIds?.subarray(3 * instance);
        // The feature of an instance takes precedence over those of the vertices. Feature 0 does
        // so too, since `??` below only passes over `undefined`.
        const feature = ids && ids[0] | (ids[1] << 8) | (ids[2] << 16);
        for (let i = 0; i < corners.length; i += 3)
          addTriangle(
            elementOf(feature ?? corners[i].feature),
            corners.slice(i, i + 3).map((corner) => placeVertex(corner, matrix, document.rtcCenter)),
          );
      }
    }
  return { header, document, elements, viewBytes };
}

function addLines(
  vertices: readonly Vertex[],
  bytes: Uint8Array,
  elementOf: (feature: number) => DecodedElement,
): void {
  let line: number[] = [];
  for (let i = 0; i < bytes.length; i += 3) {
    const index = bytes[i] | (bytes[i + 1] << 8) | (bytes[i + 2] << 16);
    if (index === endOfPolyline) {
      line = [];
      continue;
    }
    const { point, feature, color } = expectDefined(vertices[index]);
    const element = elementOf(feature);
    // A line joins its element with its first point, so two ends in a row leave no empty line. It
    // stays with the element of that point.
    if (line.length === 0) element.lines.push(line);
    line.push(...point);
    element.colors.add(color);
    element.range.extendXYZ(point[0], point[1], point[2]);
  }
}

function addTriangle(element: DecodedElement, corners: readonly Vertex[]): void {
  const normal = Vector3d.createZero();
  for (const { point, normal: own, color } of corners) {
    element.triangles.push(...point);
    element.range.extendXYZ(point[0], point[1], point[2]);
    element.colors.add(color);
    normal.addInPlace(own);
  }
  const [a, b, c] = corners.map(({ point }) => Vector3d.create(point[0], point[1], point[2]));
  const front = b.minus(a).crossProduct(c.minus(a));
  // Both sides grow with the size of the triangle, so the limit depends on direction only, and
  // normals that are almost perpendicular to the front don't count as turned. A triangle without
  // area has a zero `front` and is never counted.
  if (front.dotProduct(normal) < -1e-3 * front.magnitude()) element.turnedCount++;
}

/** Where an instance has a vertex. Its own coordinates count from the middle of the tile too. */
function placeVertex(vertex: Vertex, m: Float32Array | undefined, center: readonly number[] = [0, 0, 0]): Vertex {
  if (!m) return vertex;
  // `readVertices` has already added the center, but the matrix applies to coordinates without it.
  // So it is taken off here and added again after the matrix.
  const [x, y, z] = vertex.point.map((value, axis) => value - center[axis]);
  const { normal } = vertex;
  // `row` is the index at which a row of four numbers starts, 0, 4 or 8, so `row / 4` is the axis.
  const place = (row: number) => m[row] * x + m[row + 1] * y + m[row + 2] * z + m[row + 3] + center[row / 4];
  // Normals are directions and leave out the translation in the fourth column.
  const turn = (row: number) => m[row] * normal.x + m[row + 1] * normal.y + m[row + 2] * normal.z;
  return {
    ...vertex,
    point: [place(0), place(4), place(8)],
    normal: Vector3d.create(turn(0), turn(4), turn(8)),
  };
}

interface Vertex {
  readonly point: readonly number[];
  readonly feature: number;
  readonly normal: Vector3d;
  readonly color: number;
}

/**
 * Tells two layouts apart: with `range`, coordinates are 16-bit steps within it, otherwise floats.
 * In both, the place of the normal depends on whether the table has colors, as the index of a
 * color takes up half a word.
 */
function readVertices(
  { count, numRgbaPerVertex: texels, range, uniformColor }: VxtlVertexTableProps,
  bytes: Uint8Array,
  center: readonly number[] = [0, 0, 0],
): Vertex[] {
  const words = new Uint32Array(bytes.buffer);
  const floats = new Float32Array(bytes.buffer);
  // Colors follow the vertices, one word each, with channels multiplied by alpha. That is undone
  // here, and the top byte turns from opacity into transparency: alpha 128 and channel 64 give
  // 127.5, rounded to 128, and a top byte of 127. `>>> 0` keeps the result positive when the
  // highest bit is set.
  const colorOf = (index: number) => {
    if (uniformColor !== undefined) return uniformColor;
    const texel = words[texels * count + index];
    const alpha = texel >>> 24;
    const channel = (shift: number) => Math.round((((texel >>> shift) & 0xff) * 255) / alpha) << shift;
    return (channel(0) | channel(8) | channel(16) | ((255 - alpha) << 24)) >>> 0;
  };
  return Array.from({ length: count }, (_, i) => {
    const at = i * texels;
    if (!range) {
      const normal = uniformColor === undefined ? words[at + 4] >>> 16 : words[at + 5];
      return {
        point: center.map((middle, axis) => middle + floats[at + axis]),
        feature: words[at + 3] & 0xffffff,
        normal: OctEncodedNormal.decodeValue(normal),
        color: colorOf(words[at + 4] & 0xffff),
      };
    }
    // x and y share the first word. 0 stands for the low end of the range and 65535 for the high
    // one: in a range from 2 to 4, 13107 is a fifth of the way, thus 2.4 from the center.
    const quantized = [words[at] & 0xffff, words[at] >>> 16, words[at + 1] & 0xffff];
    const normal = uniformColor === undefined ? words[at + 3] : words[at + 1] >>> 16;
    return {
      point: quantized.map((q, axis) => center[axis] + range[axis] + (q * (range[axis + 3] - range[axis])) / 65535),
      feature: words[at + 2] & 0xffffff,
      normal: OctEncodedNormal.decodeValue(normal),
      color: colorOf(words[at + 1] >>> 16),
    };
  });
}

/** The area of all triangles. */
export function areaOf(triangles: readonly number[]): number {
  // Nine numbers make a triangle. Where triangles overlap, each counts in full, unlike in
  // `coverOf`.
  let area = 0;
  for (let i = 0; i < triangles.length; i += 9) area += crossOf(triangles, i).magnitude() / 2;
  return area;
}

/** The area that triangles cover together, seen across two unit vectors. It is measured at 100 by 100 points. */
export function coverOf(triangles: readonly number[], right: readonly number[], up: readonly number[]): number {
  const flat: [x: number, y: number][] = [];
  const project = (at: number, [x, y, z]: readonly number[]) =>
    triangles[at] * x + triangles[at + 1] * y + triangles[at + 2] * z;
  for (let at = 0; at < triangles.length; at += 3) flat.push([project(at, right), project(at, up)]);
  // The rectangle around all projected points, over which the samples are spread. Without
  // triangles it has no finite size and the result is `NaN`.
  const [lowX, highX] = [Math.min, Math.max].map((find) => find(...flat.map(([x]) => x)));
  const [lowY, highY] = [Math.min, Math.max].map((find) => find(...flat.map(([, y]) => y)));
  const isLeft = (from: number, to: number, x: number, y: number) =>
    (flat[to][0] - flat[from][0]) * (y - flat[from][1]) > (flat[to][1] - flat[from][1]) * (x - flat[from][0]);
  const isCovered = (x: number, y: number) => {
    for (let i = 0; i < flat.length; i += 3) {
      // A point is inside if it is on the same side of all three edges. Which side doesn't matter,
      // so triangles seen from behind cover as well.
      const side = isLeft(i, i + 1, x, y);
      if (isLeft(i + 1, i + 2, x, y) === side && isLeft(i + 2, i, x, y) === side) return true;
    }
    return false;
  };
  let count = 0;
  // Samples sit in the middle of their cells, from 0.5 to 99.5. If 5000 of them are covered in a
  // rectangle of 2 by 3, the area is 3.
  for (let i = 0.5; i < 100; i++)
    for (let j = 0.5; j < 100; j++)
      if (isCovered(lowX + ((highX - lowX) * i) / 100, lowY + ((highY - lowY) * j) / 100)) count++;
  return (count * (highX - lowX) * (highY - lowY)) / 10_000;
}

/** What a closed surface encloses. */
export function volumeOf(triangles: readonly number[]): number {
  // Adds up the signed tetrahedra between the origin and each triangle; what lies outside the body
  // cancels out. The corners (1, 0, 0), (0, 1, 0), (0, 0, 1) add 1/6. The sum is positive if
  // fronts point outwards, and depends on the origin if the surface isn't closed.
  let volume = 0;
  for (let i = 0; i < triangles.length; i += 9)
    volume += crossOf(triangles, i).dotProductXYZ(triangles[i], triangles[i + 1], triangles[i + 2]) / 6;
  return volume;
}

/**
 * Twice as long as the area of the triangle whose nine numbers start at `i`, and pointing to the
 * side from which its corners run counterclockwise.
 */
function crossOf(t: readonly number[], i: number): Vector3d {
  const edge = (to: number) => Vector3d.create(t[to] - t[i], t[to + 1] - t[i + 1], t[to + 2] - t[i + 2]);
  return edge(i + 3).crossProduct(edge(i + 6));
}
