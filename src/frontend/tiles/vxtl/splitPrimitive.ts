/*
 * Divides one drawable primitive into several, by node or by another grouping of its vertices.
 * Instanced primitives are split by the feature of each instance, and the parts go on sharing one
 * vertex table. For others, a first pass lists the vertices of each group and numbers them anew
 * from 0; the vertex table, the indices and the edges are then filtered and renumbered by that
 * same list, which keeps them consistent. What needs no split is passed on uncopied, so results
 * may share arrays with the input.
 */
import { computeDimensions } from "#common/render/computeDimensions.ts";
import { FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { type EdgeTable, indexBitsBesideBreadth } from "#common/render/table/EdgeParams.ts";
import { buildEdgeTable } from "#common/render/table/edgeTable.ts";
import { encodeIndex, VertexIndices } from "#common/render/table/VertexIndices.ts";
import type {
  Bytes,
  VxtlEdgeParams,
  VxtlGeometryPrimitive,
  VxtlInstances,
  VxtlPolyline,
  VxtlSegmentEdges,
  VxtlVertexTable,
} from "./VxtlDocument.ts";

/**
 * Splits a primitive into one for each animation node. The vertices of a triangle, a line or an edge always belong to one
 * feature, and so to one node.
 * @param getNodeId Returns the node of a feature, given its index.
 */
export function splitPrimitive(
  primitive: VxtlGeometryPrimitive,
  getNodeId: (featureIndex: number) => number,
  maxTableSize: number,
): Map<number, VxtlGeometryPrimitive> {
  const { modifier } = primitive;
  if (modifier?.type === "instances") {
    const byNode = splitInstances(modifier, getNodeId);
    return new Map([...byNode].map(([nodeId, instances]) => [nodeId, { ...primitive, modifier: instances }]));
  }
  const { data, featureIndexType, uniformFeatureId, numRgbaPerVertex, qParams } = primitive.vertices;
  // Without an index per vertex the whole primitive has one feature, and a missing id counts as
  // feature 0.
  if (featureIndexType !== FeatureIndexType.NonUniform) {
    return new Map([[getNodeId(uniformFeatureId ?? 0), primitive]]);
  }
  // Byte offset of the feature index within a vertex. With `qParams` and 4 RGBA values per vertex,
  // the index of vertex 2 is read at 2 * 16 + 8 = 40.
  const featureAt = qParams ? 8 : 12;
  const findNode = (vertex: number) => getNodeId(readIndex(data, vertex * numRgbaPerVertex * 4 + featureAt));
  return splitByVertices(primitive, findNode, maxTableSize);
}

/**
 * Splits a primitive into one for each group of vertices.
 * @param findGroup Returns the group of a vertex, given its index. All vertices of a triangle, a line or an edge have the same.
 */
export function splitByVertices<T extends VxtlGeometryPrimitive>(
  primitive: T,
  findGroup: (vertex: number) => number,
  maxTableSize: number,
): Map<number, T> {
  const { vertices } = primitive;
  const groups = groupVertices(vertices.numVertices, findGroup);
  // A single group keeps the primitive itself, with its cells and animated channels. Without
  // vertices there is no group, and the result is an empty map.
  if (groups.size === 1) return new Map([...groups.keys()].map((id) => [id, primitive]));
  const result = new Map<number, T>();
  for (const [id, group] of groups) {
    const own = pickVertices(vertices, group, maxTableSize);
    const part = pickGeometry(primitive, group, maxTableSize);
    // `part` still carries the old vertex table from its own spread, so `vertices` has to come
    // last. Groups that are left without geometry get no entry.
    if (part) result.set(id, { ...primitive, ...part, vertices: own });
  }
  return result;
}

/** The vertices of one group. */
interface VertexGroup {
  /** The vertices of the primitive that is split. */
  readonly vertices: readonly number[];
  /** The new index of each vertex of the primitive; -1 for those of other groups. */
  readonly newIndices: Int32Array;
}

/**
 * Keeps the order of the vertices within a group. If vertices 0, 1 and 2 belong to A, B and A,
 * then A gets the vertices [0, 2] and the new indices [0, -1, 1]. Each group holds an array as
 * long as the whole table, so memory grows with groups times vertices.
 */
function groupVertices(numVertices: number, findGroup: (vertex: number) => number): Map<number, VertexGroup> {
  const lists = new Map<number, number[]>();
  for (let i = 0; i < numVertices; i++) {
    const id = findGroup(i);
    const list = lists.get(id);
    if (list) list.push(i);
    else lists.set(id, [i]);
  }
  const groups = new Map<number, VertexGroup>();
  for (const [id, vertices] of lists) {
    const newIndices = new Int32Array(numVertices).fill(-1);
    for (let i = 0; i < vertices.length; i++) newIndices[vertices[i]] = i;
    groups.set(id, { vertices, newIndices });
  }
  return groups;
}

/** Copies vertices into a table of their own, with all colours. */
function pickVertices(table: VxtlVertexTable, { vertices }: VertexGroup, maxTableSize: number): VxtlVertexTable {
  const { data, numVertices, numRgbaPerVertex, uniformColor } = table;
  const size = numRgbaPerVertex * 4;
  // Unless the colour is uniform, colours follow directly after the last vertex. The whole rest of
  // the data is taken in its order, so a colour keeps its position relative to the end of the
  // vertices.
  const colors = uniformColor === undefined ? data.subarray(numVertices * size) : new Uint8Array();
  const dimensions = computeDimensions(vertices.length, numRgbaPerVertex, colors.length / 4, maxTableSize);
  const picked = new Uint8Array(dimensions.width * dimensions.height * 4);
  for (let i = 0; i < vertices.length; i++) {
    picked.set(data.subarray(vertices[i] * size, (vertices[i] + 1) * size), i * size);
  }
  picked.set(colors, vertices.length * size);
  return { ...table, ...dimensions, data: picked, numVertices: vertices.length };
}

function pickGeometry(
  primitive: VxtlGeometryPrimitive,
  group: VertexGroup,
  maxTableSize: number,
): VxtlGeometryPrimitive | undefined {
  switch (primitive.type) {
    case "mesh": {
      // Packing comes first because `pickEntries` reads indices of three bytes each.
      const indices = pickIndices(VertexIndices.pack(primitive.indices).data, group);
      // A mesh is kept for its triangles: a group without any yields `undefined`, even if edges
      // were found for it.
      const edges = primitive.edges && pickEdges(primitive.edges, group, maxTableSize);
      // Animated channels of vertices have no place in a table of fewer vertices.
      return indices.length > 0
        ? { ...primitive, indices, cells: undefined, edges, auxChannels: undefined }
        : undefined;
    }
    case "polyline": {
      const polyline = pickPolyline(primitive.polyline, group);
      const distances = primitive.cumulativeDistances;
      // There is one distance per vertex, so these are picked by the vertex list, in the order of
      // the new indices, and not by the polyline's indices.
      const cumulativeDistances = distances && Float32Array.from(group.vertices, (vertex) => distances[vertex]);
      return polyline.indices.length > 0 ? { ...primitive, polyline, cumulativeDistances } : undefined;
    }
    default: {
      const indices = pickIndices(primitive.indices, group);
      return indices.length > 0 ? { ...primitive, indices } : undefined;
    }
  }
}

/**
 * Reads three bytes, the lowest first: 1, 2, 0 gives 1 + 2 * 256 = 513. A fourth byte of an entry
 * is left to the caller.
 */
function readIndex(bytes: Uint8Array, at: number): number {
  return bytes[at] | (bytes[at + 1] << 8) | (bytes[at + 2] << 16);
}

/** Returns the entries that begin with an index of the group, with this index renumbered. */
function pickEntries(bytes: Bytes, { newIndices }: VertexGroup, entrySize: number): Bytes {
  const picked = new Uint8Array(bytes.length);
  let to = 0;
  for (let from = 0; from + entrySize <= bytes.length; from += entrySize) {
    // An index beyond the table yields `undefined`, which is treated like a vertex of another
    // group.
    const index = newIndices[readIndex(bytes, from)] ?? -1;
    if (index < 0) continue;
    // The whole entry is copied before its index is overwritten; the other way round, the old
    // index would return. With new indices [0, -1, 1], the entry 2, 0, 0, 7 becomes 1, 0, 0, 7.
    picked.set(bytes.subarray(from, from + entrySize), to);
    encodeIndex(index, picked, to);
    to += entrySize;
  }
  return picked.slice(0, to);
}

const pickIndices = (bytes: Bytes, group: VertexGroup) => pickEntries(bytes, group, 3);

/**
 * Each array is filtered by its own indices. They stay in step only if the vertex, its predecessor
 * and its successor are in the same group.
 */
function pickPolyline({ indices, prevIndices, nextIndicesAndParams }: VxtlPolyline, group: VertexGroup): VxtlPolyline {
  return {
    indices: pickIndices(indices, group),
    prevIndices: pickIndices(prevIndices, group),
    nextIndicesAndParams: pickEntries(nextIndicesAndParams, group, 4),
  };
}

function pickEdges(edges: VxtlEdgeParams, group: VertexGroup, maxTableSize: number): VxtlEdgeParams {
  const { segments, silhouettes, polylines, indexed, net } = edges;
  return {
    ...edges,
    segments: segments && pickSegments(segments, group),
    silhouettes: silhouettes && {
      ...pickSegments(silhouettes, group),
      normalPairs: pickParallel(silhouettes.normalPairs, silhouettes.indices, group, 4),
    },
    polylines: polylines && pickPolyline(polylines, group),
    indexed: indexed && pickEdgeTable(indexed, group, maxTableSize),
    net: net && pickEdgeTable(net, group, maxTableSize),
  };
}

function pickSegments({ indices, endPointAndQuadIndices }: VxtlSegmentEdges, group: VertexGroup): VxtlSegmentEdges {
  return {
    indices: pickIndices(indices, group),
    endPointAndQuadIndices: pickEntries(endPointAndQuadIndices, group, 4),
  };
}

/** Returns the entries of `bytes` that go with indices of the group. */
function pickParallel(bytes: Bytes, indices: Bytes, { newIndices }: VertexGroup, entrySize: number): Bytes {
  const picked: number[] = [];
  for (let i = 0; i * 3 < indices.length; i++) {
    // These entries contain no index themselves, so the one at the same position in `indices`
    // decides. That must be the array from before the picking, or positions would no longer match.
    if (newIndices[readIndex(indices, i * 3)] >= 0) picked.push(...bytes.subarray(i * entrySize, (i + 1) * entrySize));
  }
  return Uint8Array.from(picked);
}

/**
 * Unpacks the table into plain lists, renumbers them and builds a new table, since positions in it
 * depend on the number of segments.
 */
function pickEdgeTable(table: EdgeTable, { newIndices }: VertexGroup, maxSize: number): EdgeTable | undefined {
  const { data, numSegments, numSilhouettes, silhouettePadding, hasBreadths } = table;
  // What moves has no breadths.
  const readVertex = (at: number) =>
    newIndices[hasBreadths ? readIndex(data, at) & (2 ** indexBitsBesideBreadth - 1) : readIndex(data, at)];
  const segments: number[] = [];
  const silhouettes: number[] = [];
  const normalPairs: number[] = [];
  // A segment takes six bytes, two vertex indices. The start alone decides; an end in another
  // group would put -1 into the list.
  for (let i = 0, at = 0; i < numSegments; i++, at += 6) {
    const start = readVertex(at);
    if (start >= 0) segments.push(start, readVertex(at + 3));
  }
  // Silhouettes begin after the segments and the padding: with 5 segments and a padding of 10, at
  // byte 40. Each takes ten bytes, two indices and four bytes of normals.
  for (let i = 0, at = numSegments * 6 + silhouettePadding; i < numSilhouettes; i++, at += 10) {
    const start = readVertex(at);
    if (start < 0) continue;
    silhouettes.push(start, readVertex(at + 3));
    // A top byte of 128 or more makes the result of `|` negative; `>>> 0` turns it back into an
    // unsigned number.
    normalPairs.push((readIndex(data, at + 6) | (data[at + 9] << 24)) >>> 0);
  }
  return buildEdgeTable({ segments, silhouettes, normalPairs }, maxSize);
}

function splitInstances(
  instances: VxtlInstances,
  getNodeId: (featureIndex: number) => number,
): Map<number, VxtlInstances> {
  const { count, transforms, featureIds, symbologyOverrides } = instances;
  const lists = new Map<number, number[]>();
  for (let i = 0; i < count; i++) {
    const nodeId = getNodeId(readIndex(featureIds, i * 3));
    const list = lists.get(nodeId);
    if (list) list.push(i);
    else lists.set(nodeId, [i]);
  }
  if (lists.size === 1) return new Map([...lists.keys()].map((nodeId) => [nodeId, instances]));
  const result = new Map<number, VxtlInstances>();
  for (const [nodeId, list] of lists) {
    // Copies the values of the listed instances closely packed into `to`, which must have room for
    // `size` values per instance. For the list [1, 4] and size 3, values 3 to 5 and 12 to 14 land
    // at 0 to 5.
    const pick = <T extends Uint8Array<ArrayBuffer> | Float32Array<ArrayBuffer>>(from: T, to: T, size: number): T => {
      for (const [i, instance] of list.entries()) {
        for (let k = 0; k < size; k++) to[i * size + k] = from[instance * size + k];
      }
      return to;
    };
    result.set(nodeId, {
      ...instances,
      count: list.length,
      transforms: pick(transforms, new Float32Array(list.length * 12), 12),
      featureIds: pick(featureIds, new Uint8Array(list.length * 3), 3),
      ...(symbologyOverrides && {
        symbologyOverrides: pick(symbologyOverrides, new Uint8Array(list.length * 8), 8),
      }),
    });
  }
  return result;
}
