/*
 * Splits a mesh whose vertices exceed one vertex table into smaller meshes, walking the triangles
 * in order and filling one piece at a time. A shared array gives each vertex its number in the
 * present piece, and triangles and edges are both rewritten through it. A vertex used by triangles
 * of several pieces is copied into each. Edges are taken when a piece is finished, and sets kept
 * across pieces stop an edge from being drawn twice.
 */
import { ColorIndex } from "#common/render/ColorIndex.ts";
import { FeatureIndex, FeatureIndexType } from "#common/render/FeatureIndex.ts";
import { QPoint3dList } from "#common/render/QPoint3d.ts";
import type { MeshArgs } from "./createMeshParams.ts";
import type { EdgeLists } from "./edgeTable.ts";
import { countRgbaPerVertex, maxVerticesOfTable } from "./VertexTable.ts";

/**
 * Returns a mesh in as many pieces as its vertices need tables; mostly that is the mesh itself. Each edge is in one piece.
 * Animated meshes stay whole.
 * @param maxDimension the largest width and height of a texture
 */
export function divideMesh(args: MeshArgs, maxDimension: number): MeshArgs[] {
  const { points, vertIndices, normals, colors, textureMapping } = args;
  const isQuantized = points instanceof QPoint3dList;
  const numRgba = countRgbaPerVertex(isQuantized, !!normals, !!textureMapping, colors.isUniform);
  const maxVertices = maxVerticesOfTable(maxDimension, numRgba, colors.numColors);
  // With room for fewer than three vertices no piece could hold a triangle, so the mesh is
  // returned undivided.
  if (points.length <= maxVertices || maxVertices < 3 || args.auxChannels) return [args];

  const pieces: MeshArgs[] = [];
  // These hold positions in the edge lists, not vertices, and outlive the single piece.
  const drawnEdges = { segments: new Set<number>(), silhouettes: new Set<number>() };
  /** One more than the index of each vertex in the present piece; 0 for vertices that it lacks. */
  const numbers = new Uint32Array(points.length);
  let vertices: number[] = [];
  let triangles: number[] = [];
  const finishPiece = () => {
    // The edges are looked up through `numbers`, so this must come before the numbers are cleared
    // below.
    pieces.push({
      ...takeVertices(args, vertices),
      vertIndices: triangles,
      edges: takeEdges(args, numbers, drawnEdges),
    });
    for (const vertex of vertices) numbers[vertex] = 0;
    vertices = [];
    triangles = [];
  };
  for (let i = 0; i + 2 < vertIndices.length; i += 3) {
    // Counts all three corners as new, even if the piece has them already. With room for 100
    // vertices, a piece that has 98 is finished here.
    if (vertices.length + 3 > maxVertices) finishPiece();
    for (let corner = i; corner < i + 3; corner++) {
      const vertex = vertIndices[corner];
      // `push` returns the new length, which is the index plus one. If vertex 7 comes first, it
      // gets number 1 and the triangle stores 0.
      if (numbers[vertex] === 0) numbers[vertex] = vertices.push(vertex);
      triangles.push(numbers[vertex] - 1);
    }
  }
  if (triangles.length > 0) finishPiece();
  return pieces;
}

/** Returns the mesh with these vertices only. */
function takeVertices({ points, normals, textureMapping, colors, features, ...args }: MeshArgs, vertices: number[]) {
  const takeFrom = (values: ArrayLike<number>) => Uint32Array.from(vertices, (vertex) => values[vertex]);
  const taken = { colors, features };
  const { nonUniform } = colors;
  if (nonUniform) {
    // A new object, as the given one still serves the whole mesh. The list of colors stays
    // complete, so color indices keep their meaning and the limit computed from `numColors` holds
    // for each piece.
    taken.colors = new ColorIndex();
    taken.colors.initNonUniform(nonUniform.colors, takeFrom(nonUniform.indices), colors.hasAlpha);
  }
  if (features.featureIDs) {
    taken.features = new FeatureIndex();
    taken.features.type = FeatureIndexType.NonUniform;
    taken.features.featureIDs = takeFrom(features.featureIDs);
  }
  return {
    ...args,
    ...taken,
    points: points instanceof QPoint3dList ? takePoints(points, vertices) : vertices.map((vertex) => points[vertex]),
    normals: normals && takeFrom(normals),
    textureMapping: textureMapping && {
      ...textureMapping,
      uvParams: vertices.map((vertex) => textureMapping.uvParams[vertex]),
    },
  };
}

function takePoints(points: QPoint3dList, vertices: readonly number[]): QPoint3dList {
  const all = points.toTypedArray();
  const coordinates = new Uint16Array(3 * vertices.length);
  for (const [i, vertex] of vertices.entries()) coordinates.set(all.subarray(3 * vertex, 3 * vertex + 3), 3 * i);
  // The quantization parameters are kept, so the copied 16-bit values still stand for the same
  // positions.
  return QPoint3dList.fromTypedArray(points.params, coordinates);
}

/** Returns the edges between vertices that have a number, except for those that are in `drawn`, and adds them to that. */
function takeEdges(
  { edges }: MeshArgs,
  numbers: Uint32Array,
  drawn: { readonly segments: Set<number>; readonly silhouettes: Set<number> },
): MeshArgs["edges"] {
  if (!edges) return undefined;
  const take = (ends: ArrayLike<number>, taken: Set<number>) => {
    const edgesOfPiece: number[] = [];
    for (let edge = 0; 2 * edge < ends.length; edge++) {
      // An edge goes to the first piece that has both its ends. Edge 1 has its ends at positions 2
      // and 3 of the list.
      if (taken.has(edge) || numbers[ends[2 * edge]] === 0 || numbers[ends[2 * edge + 1]] === 0) continue;
      taken.add(edge);
      edgesOfPiece.push(edge);
    }
    const toNumbers = (edge: number) => [numbers[ends[2 * edge]] - 1, numbers[ends[2 * edge + 1]] - 1];
    return { edges: edgesOfPiece, ends: edgesOfPiece.flatMap(toNumbers) };
  };
  const lists: EdgeLists = { segments: take(edges.segments, drawn.segments).ends };
  if (!edges.silhouettes) return { ...edges, ...lists };
  const silhouettes = take(edges.silhouettes, drawn.silhouettes);
  // Picked by the same edge positions as the ends, so that pairs and silhouettes stay in step.
  const normalPairs = edges.normalPairs && silhouettes.edges.map((edge) => edges.normalPairs?.[edge] ?? 0);
  return { ...edges, ...lists, silhouettes: silhouettes.ends, normalPairs };
}
