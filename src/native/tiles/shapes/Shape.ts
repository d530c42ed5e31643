import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { AuxChannel } from "#geometry/mesh/AuxChannel.ts";
import { briefArrays } from "./ShortArrays.ts";

/**
 * Triangles, in coordinates of their own. Shapes are shared and never change. Vertices have one normal each, so that
 * facets that meet at an edge have vertices of their own.
 */
export interface Shape {
  /** x, y, z of each vertex. */
  readonly points: Float64Array;
  /** Distinct unit normals. */
  readonly normals: Float64Array;
  /** The index in `normals` for each vertex. */
  readonly normalOfVertex: Uint32Array;
  /** Three vertices each, counterclockwise as seen from outside. */
  readonly triangles: Uint32Array;
  /**
   * A `VxtlEdgeVisibility` or `netEdge` for each entry of `triangles`: the edge from its vertex to the next of the triangle.
   */
  readonly edges: Uint8Array;
  /** For each edge that is a silhouette, in the order of `edges`: indices in `normals` of its two facets. */
  readonly silhouettes: Uint32Array;
  /**
   * Whether it encloses a body, except for ends that are too small to be seen: then nobody sees the backs of its triangles.
   */
  readonly isClosed?: boolean;
  /** Results of an analysis at the vertices. Its triangles are never cut, nor joined with others. */
  readonly analysis?: ShapeAnalysis;
  /** How far it is from what it represents, in metres, if that is known. */
  readonly deviation?: number;
  /** Whether it lacks edges and normals that would be seen from nearer. */
  readonly isPlain?: boolean;
  /** Whether it represents a straight body that is hardly broader than a line. It has one edge, along its middle. */
  readonly isBar?: boolean;
}

/**
 * An edge of the net that wireframe views show, see `EdgeParams`. In the other triangle at the edge it may be a silhouette.
 */
export const netEdge = 4;

export interface ShapeAnalysis {
  readonly channels: readonly AuxChannel[];
  /** Which of the channels' values each vertex has. */
  readonly indexOfVertex: ArrayLike<number>;
}

/** Lines or points, in coordinates of their own. */
export interface LineShape {
  readonly points: Float64Array;
  /** Vertex indices; `endOfPolyline` stands behind each polyline. For points, one index each. */
  readonly lines: Uint32Array;
  readonly isPoints: boolean;
  /** See `VxtlPolylinePrimitiveProps`. */
  readonly starts?: readonly LineStart[];
}

/** Where what is left of a line begins: its first vertex, and how far along the whole line that is, in metres. */
export type LineStart = readonly [vertex: number, distance: number];

/** Rows of a 3 by 4 matrix: x' = m[0] x + m[1] y + m[2] z + m[3], and so on. */
export type Matrix3x4 = readonly number[];

export const identityMatrix: Matrix3x4 = [1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0];

export function toMatrix3x4({ matrix: { coffs }, origin }: Transform): Matrix3x4 {
  const [a, b, c, d, e, f, g, h, i] = coffs;
  return [a, b, c, origin.x, d, e, f, origin.y, g, h, i, origin.z];
}

export function toTransform([a, b, c, x, d, e, f, y, g, h, i, z]: Matrix3x4): Transform {
  return Transform.createRowValues(a, b, c, x, d, e, f, y, g, h, i, z);
}

/** Places by `b` first, then by `a`. */
export function multiplyMatrices(a: Matrix3x4, b: Matrix3x4): Matrix3x4 {
  // A plain array: small typed ones take much longer to make.
  return [
    a[0] * b[0] + a[1] * b[4] + a[2] * b[8],
    a[0] * b[1] + a[1] * b[5] + a[2] * b[9],
    a[0] * b[2] + a[1] * b[6] + a[2] * b[10],
    a[0] * b[3] + a[1] * b[7] + a[2] * b[11] + a[3],
    a[4] * b[0] + a[5] * b[4] + a[6] * b[8],
    a[4] * b[1] + a[5] * b[5] + a[6] * b[9],
    a[4] * b[2] + a[5] * b[6] + a[6] * b[10],
    a[4] * b[3] + a[5] * b[7] + a[6] * b[11] + a[7],
    a[8] * b[0] + a[9] * b[4] + a[10] * b[8],
    a[8] * b[1] + a[9] * b[5] + a[10] * b[9],
    a[8] * b[2] + a[9] * b[6] + a[10] * b[10],
    a[8] * b[3] + a[9] * b[7] + a[10] * b[11] + a[11],
  ];
}

/** What takes normals along with a matrix, by its nine cofactors. Mirrors are taken care of by `determinant`. */
export function cofactorsOf(m: Matrix3x4, result: Float64Array = new Float64Array(9)): Float64Array {
  result[0] = m[5] * m[10] - m[6] * m[9];
  result[1] = m[6] * m[8] - m[4] * m[10];
  result[2] = m[4] * m[9] - m[5] * m[8];
  result[3] = m[2] * m[9] - m[1] * m[10];
  result[4] = m[0] * m[10] - m[2] * m[8];
  result[5] = m[1] * m[8] - m[0] * m[9];
  result[6] = m[1] * m[6] - m[2] * m[5];
  result[7] = m[2] * m[4] - m[0] * m[6];
  result[8] = m[0] * m[5] - m[1] * m[4];
  return result;
}

/** Negative for a matrix that mirrors. */
export function determinantOf(m: Matrix3x4): number {
  return m[0] * (m[5] * m[10] - m[6] * m[9]) + m[1] * (m[6] * m[8] - m[4] * m[10]) + m[2] * (m[4] * m[9] - m[5] * m[8]);
}

/** Returns a copy of the points, x, y, z each, in the coordinates that the matrix leads to. */
export function transformPoints(points: Float64Array, m: Matrix3x4): Float64Array {
  const placed = briefArrays.createFloats(points.length);
  for (let i = 0; i < points.length; i += 3) {
    const x = points[i];
    const y = points[i + 1];
    const z = points[i + 2];
    placed[i] = m[0] * x + m[1] * y + m[2] * z + m[3];
    placed[i + 1] = m[4] * x + m[5] * y + m[6] * z + m[7];
    placed[i + 2] = m[8] * x + m[9] * y + m[10] * z + m[11];
  }
  return placed;
}

/** The same triangles with their fronts turned back, for matrices that mirror. */
export function turnInsideOut(shape: Shape): Shape {
  const { triangles, edges } = shape;
  const turnedTriangles = new Uint32Array(triangles.length);
  const turnedEdges = new Uint8Array(edges.length);
  const silhouettes: number[] = [];
  let silhouette = 0;
  const pairs = [0, 0, 0];
  for (let i = 0; i < triangles.length; i += 3) {
    for (let corner = 0; corner < 3; corner++)
      if (edges[i + corner] === VxtlEdgeVisibility.Silhouette) pairs[corner] = silhouette++;
    turnedTriangles[i] = triangles[i];
    turnedTriangles[i + 1] = triangles[i + 2];
    turnedTriangles[i + 2] = triangles[i + 1];
    for (let corner = 0; corner < 3; corner++) {
      const edge = edges[i + 2 - corner];
      turnedEdges[i + corner] = edge;
      if (edge !== VxtlEdgeVisibility.Silhouette) continue;
      const pair = 2 * pairs[2 - corner];
      silhouettes.push(shape.silhouettes[pair], shape.silhouettes[pair + 1]);
    }
  }
  const normals = shape.normals.map((value) => -value);
  return {
    ...shape,
    normals,
    triangles: turnedTriangles,
    edges: turnedEdges,
    silhouettes: Uint32Array.from(silhouettes),
  };
}
