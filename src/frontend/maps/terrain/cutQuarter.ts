/*
 * Halves a mesh twice, first between west and east and then between south and north, so the second
 * cut also works on vertices made by the first. Each cut keeps the corners on its side, adds
 * vertices where triangle edges cross the middle, and stretches the rest to the full range of
 * coordinates. Heights stay on the scale of the whole tile, which is why its minimum and maximum
 * are passed on unchanged.
 */
import { interpolateOctEncodedNormal } from "./interpolateOctEncodedNormal.ts";
import type { TerrainMesh } from "./TerrainSource.ts";

const end = 32_767;

/** Returns a quarter of a tile's surface, as a tile of its own, for places that have no finer one. */
export function cutQuarter(mesh: TerrainMesh, isEast: boolean, isNorth: boolean): TerrainMesh {
  return cutHalf(cutHalf(mesh, "u", isEast), "v", isNorth);
}

/** Cuts along the middle of one direction and stretches what is left. */
function cutHalf(mesh: TerrainMesh, axis: "u" | "v", isHigh: boolean): TerrainMesh {
  const other = axis === "u" ? "v" : "u";
  const across = mesh[axis];
  // The middle is 16,383.5, which no whole number meets: in the high half 16,384 becomes 1 and
  // 32,767 stays. So only crossings get the coordinate of the new side.
  const toStretched = (value: number) => 2 * value - (isHigh ? end : 0);
  const isKept = (vertex: number) => (isHigh ? 2 * across[vertex] >= end : 2 * across[vertex] <= end);
  const [cut, along, heights, normals, indices]: number[][] = [[], [], [], [], []];
  const known = new Map<number, number>();
  const addVertex = (vertex: number) => {
    const present = known.get(vertex);
    if (present !== undefined) return present;
    known.set(vertex, cut.length);
    along.push(mesh[other][vertex]);
    heights.push(mesh.heights[vertex]);
    if (mesh.normals) normals.push(mesh.normals[vertex]);
    return cut.push(toStretched(across[vertex])) - 1;
  };
  /** Both triangles at an edge get the same new vertex on it. */
  const addCrossing = (one: number, two: number) => {
    // Neighboring triangles may run along their common edge in opposite directions. Sorting its
    // ends gives both the same key and the same rounding, so no gap opens between them.
    const [from, to] = one < two ? [one, two] : [two, one];
    // Negative keys can't meet the vertex numbers in the same map. Among 4 vertices, the edge from
    // 1 to 2 gets -7.
    const key = -(from * across.length + to + 1);
    const present = known.get(key);
    if (present !== undefined) return present;
    known.set(key, cut.length);
    // Never divides by zero, since the ends lie on different sides of the middle. From 0 to 32,767
    // the fraction is 0.5.
    const fraction = (end / 2 - across[from]) / (across[to] - across[from]);
    const mix = (values: Uint16Array) => Math.round(values[from] + fraction * (values[to] - values[from]));
    along.push(mix(mesh[other]));
    heights.push(mix(mesh.heights));
    if (mesh.normals) normals.push(interpolateOctEncodedNormal(mesh.normals[from], mesh.normals[to], fraction));
    return cut.push(isHigh ? 0 : end) - 1;
  };
  const polygon: number[] = [];
  for (let i = 0; i < mesh.indices.length; i += 3) {
    polygon.length = 0;
    for (let corner = 0; corner < 3; corner++) {
      const here = mesh.indices[i + corner];
      const next = mesh.indices[i + ((corner + 1) % 3)];
      if (isKept(here)) polygon.push(addVertex(here));
      if (isKept(here) !== isKept(next)) polygon.push(addCrossing(here, next));
    }
    // One kept corner leaves a triangle, two leave four points and so two triangles, none leaves
    // nothing. The fan from the first point keeps the direction of turning.
    for (let corner = 2; corner < polygon.length; corner++)
      indices.push(polygon[0], polygon[corner - 1], polygon[corner]);
  }
  const halves = { [axis]: Uint16Array.from(cut), [other]: Uint16Array.from(along) } as Record<"u" | "v", Uint16Array>;
  return {
    ...halves,
    heights: Uint16Array.from(heights),
    minimumHeight: mesh.minimumHeight,
    maximumHeight: mesh.maximumHeight,
    ...(mesh.normals && { normals: Uint16Array.from(normals) }),
    indices: cut.length > 65_536 ? Uint32Array.from(indices) : Uint16Array.from(indices),
    edges: findEdges(halves),
  };
}

/** Returns the vertices on the four sides, in the order of `TerrainMesh.edges`. */
function findEdges({ u, v }: Record<"u" | "v", Uint16Array>): Uint32Array[] {
  const find = (across: Uint16Array, side: number, along: Uint16Array) => {
    const vertices: number[] = [];
    for (let i = 0; i < across.length; i++) if (across[i] === side) vertices.push(i);
    return Uint32Array.from(vertices.sort((a, b) => along[a] - along[b]));
  };
  return [find(u, 0, v), find(v, 0, u), find(u, end, v), find(v, end, u)];
}
