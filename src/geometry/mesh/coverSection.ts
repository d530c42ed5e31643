import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { ClipPlane } from "#geometry/clip/ClipPlane.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { Triangulator } from "#geometry/topology/Triangulator.ts";
import { triangulateLoops } from "#geometry/topology/triangulateLoops.ts";

/** Meshes may have up to so many vertices, so that two indices make one number. */
const vertexLimit = 2 ** 26;

/** One number for an edge, whichever way it goes. */
export function getEdgeKey(a: number, b: number): number {
  return a < b ? a * vertexLimit + b : b * vertexLimit + a;
}

export function getEdgeEnds(key: number): [number, number] {
  const low = Math.floor(key / vertexLimit);
  return [low, key - low * vertexLimit];
}

/** Edges of facets in one plane. An edge and its reverse cancel out, so that the boundary remains. */
export class SectionEdges {
  /** How often an edge was added from its lower to its higher vertex, less the reverse, keyed by the edge. */
  private readonly counts = new Map<number, number>();

  add(start: number, end: number): void {
    if (start === end) return;
    const key = getEdgeKey(start, end);
    const count = (this.counts.get(key) ?? 0) + (start < end ? 1 : -1);
    if (count === 0) this.counts.delete(key);
    else this.counts.set(key, count);
  }

  /** Calls the function for each edge of the boundary. */
  forEach(f: (start: number, end: number) => void): void {
    for (const [key, count] of this.counts) {
      const [low, high] = getEdgeEnds(key);
      for (let i = Math.abs(count); i > 0; i--) {
        if (count > 0) f(low, high);
        else f(high, low);
      }
    }
  }

  /** The same edges between the vertices that represent those at the same place. */
  mergeVertices(points: GrowableXYZArray): { edges: SectionEdges; hasMerged: boolean } {
    const vertices = new Set<number>();
    this.forEach((start, end) => {
      vertices.add(start).add(end);
    });
    const { merged, hasMerged } = mergeVertices(points, [...vertices]);
    if (!hasMerged) return { edges: this, hasMerged };
    const edges = new SectionEdges();
    this.forEach((start, end) => {
      edges.add(merged.get(start) ?? start, merged.get(end) ?? end);
    });
    return { edges, hasMerged };
  }
}

/** Returns for each vertex the one that represents all at the same place. */
export function mergeVertices(
  points: GrowableXYZArray,
  vertices: readonly number[],
): { merged: Map<number, number>; hasMerged: boolean } {
  const table = new ClusterableArray(3, 0, vertices.length);
  for (const vertex of vertices) table.addPoint3d(points.getPoint3dAtUncheckedPointIndex(vertex));
  const merged = new Map<number, number>();
  let first: number | undefined;
  let hasMerged = false;
  for (const index of table.clusterIndicesLexical()) {
    if (ClusterableArray.isClusterTerminator(index)) {
      first = undefined;
      continue;
    }
    if (first !== undefined) hasMerged = true;
    first ??= vertices[index];
    merged.set(vertices[index], first);
  }
  return { merged, hasMerged };
}

/** Takes the vertices of a triangle, and a bit for each edge that is on the boundary: 1, 2 and 4. */
type AddTriangle = (a: number, b: number, c: number, boundary: number) => void;

/**
 * Covers the region inside the edges with triangles that face out of what is inside the plane. Edges that don't belong to a
 * closed loop are left out.
 * @param points get new ones where loops cross
 * @returns whether edges met at different vertices at the same place
 */
export function coverSection(
  section: SectionEdges,
  plane: ClipPlane,
  points: GrowableXYZArray,
  addTriangle: AddTriangle,
): boolean {
  let loops = findLoops(section);
  let hasMerged = false;
  if (loops.isAnyOpen) {
    const merged = section.mergeVertices(points);
    hasMerged = merged.hasMerged;
    loops = findLoops(merged.edges, points);
  }
  // What triangles leave of the boundary has no area, such as several vertices on a line. It gets triangles without area.
  const rest = new SectionEdges();
  forEachEdge(loops, (start, end) => {
    rest.add(start, end);
  });
  triangulate(loops, plane, points, (a, b, c, boundary) => {
    addTriangle(a, b, c, boundary);
    rest.add(a, b);
    rest.add(b, c);
    rest.add(c, a);
  });
  const { vertices, loopStarts } = findLoops(rest);
  loopStarts.forEach((start, i) => {
    const end = loopStarts[i + 1] ?? vertices.length;
    for (let k = start + 2; k < end; k++) addTriangle(vertices[start], vertices[k], vertices[k - 1], 0);
  });
  return hasMerged;
}

function forEachEdge({ vertices, loopStarts }: Loops, f: (start: number, end: number) => void): void {
  loopStarts.forEach((start, i) => {
    const end = loopStarts[i + 1] ?? vertices.length;
    for (let k = start; k < end; k++) f(vertices[k], vertices[k + 1 < end ? k + 1 : start]);
  });
}

function triangulate(loops: Loops, plane: ClipPlane, points: GrowableXYZArray, addTriangle: AddTriangle): void {
  const { vertices, loopStarts } = loops;
  if (vertices.length < 3) return;
  const origin = points.getPoint3dAtUncheckedPointIndex(vertices[0]);
  const axes = plane.getFrame().matrix;
  const [axisX, axisY] = [axes.columnX(), axes.columnY()];
  const coordinates = new Float64Array(2 * vertices.length);
  vertices.forEach((vertex, i) => {
    const offset = origin.vectorTo(points.getPoint3dAtUncheckedPointIndex(vertex));
    coordinates[2 * i] = axisX.dotProduct(offset);
    coordinates[2 * i + 1] = axisY.dotProduct(offset);
  });
  const triangles =
    triangulateLoops(coordinates, loopStarts) ??
    triangulateLoops(coordinates, loopStarts, 2, Geometry.smallMetricDistance);
  if (triangles) {
    const boundary = new Set<number>();
    forEachEdge(loops, (start, end) => {
      boundary.add(getEdgeKey(start, end));
    });
    const isBoundary = (a: number, b: number) => boundary.has(getEdgeKey(a, b));
    for (let i = 0; i < triangles.length; i += 3) {
      // Counterclockwise triangles face into what is inside.
      const [a, c, b] = [vertices[triangles[i]], vertices[triangles[i + 1]], vertices[triangles[i + 2]]];
      addTriangle(a, b, c, (isBoundary(a, b) ? 1 : 0) | (isBoundary(b, c) ? 2 : 0) | (isBoundary(c, a) ? 4 : 0));
    }
    return;
  }

  // Loops that cross need new vertices.
  const xyLoops = loopStarts.map((start, i) =>
    Array.from({ length: (loopStarts[i + 1] ?? vertices.length) - start }, (_, k) => ({
      x: coordinates[2 * (start + k)],
      y: coordinates[2 * (start + k) + 1],
    })),
  );
  const known = new Map(vertices.map((vertex, i) => [`${coordinates[2 * i]},${coordinates[2 * i + 1]}`, vertex]));
  const findVertex = (x: number, y: number) => {
    const key = `${x},${y}`;
    let vertex = known.get(key);
    if (vertex === undefined) {
      vertex = points.length;
      points.push(origin.plus2Scaled(axisX, x, axisY, y));
      known.set(key, vertex);
    }
    return vertex;
  };
  for (const face of Triangulator.createTriangulatedGraphFromLoops(xyLoops)?.collectFaceLoops() ?? []) {
    if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) continue;
    const [a, c, b] = face.collectAroundFace(({ x, y }) => findVertex(x, y));
    const [ac, cb, ba] = face.collectAroundFace((node) => node.isMaskSet(HalfEdgeMask.BOUNDARY_EDGE));
    addTriangle(a, b, c, (ba ? 1 : 0) | (cb ? 2 : 0) | (ac ? 4 : 0));
  }
}

interface Loops {
  /** The vertices of all loops, one after the other */
  readonly vertices: number[];
  readonly loopStarts: number[];
  readonly isAnyOpen: boolean;
}

/** @param points if given, chains that are open by a very small gap count as closed */
function findLoops(section: SectionEdges, points?: GrowableXYZArray): Loops {
  const outgoing = new Map<number, number[]>();
  const balance = new Map<number, number>();
  section.forEach((start, end) => {
    const ends = outgoing.get(start);
    if (ends) ends.push(end);
    else outgoing.set(start, [end]);
    balance.set(start, (balance.get(start) ?? 0) + 1);
    balance.set(end, (balance.get(end) ?? 0) - 1);
  });
  const vertices: number[] = [];
  const loopStarts: number[] = [];
  // Chains that begin somewhere also end somewhere. Without them, each edge belongs to a loop.
  let isAnyOpen = false;
  for (const [first, count] of balance) {
    for (let i = 0; i < count; i++) {
      isAnyOpen = true;
      const chain = [first];
      for (let next = outgoing.get(first)?.pop(); next !== undefined; next = outgoing.get(next)?.pop())
        chain.push(next);
      if (!points || !isNearlyClosed(chain, points)) continue;
      loopStarts.push(vertices.length);
      for (const vertex of chain) vertices.push(vertex);
    }
  }
  for (const [first, ends] of outgoing) {
    while (ends.length > 0) {
      loopStarts.push(vertices.length);
      let vertex = first;
      do {
        vertices.push(vertex);
        vertex = outgoing.get(vertex)?.pop() ?? first;
      } while (vertex !== first);
    }
  }
  return { vertices, loopStarts, isAnyOpen };
}

/** Small faults of a mesh leave such gaps. */
function isNearlyClosed(chain: readonly number[], points: GrowableXYZArray): boolean {
  let length = 0;
  for (let i = 1; i < chain.length; i++) length += points.distanceUncheckedIndexIndex(chain[i - 1], chain[i]);
  return points.distanceUncheckedIndexIndex(chain[0], chain[chain.length - 1]) < 1e-3 * length;
}
