/*
 * Lays closed copies of the polygons over each other in one graph, cuts the graph into triangles,
 * and marks the triangles that no polygon covers. Only then are convex faces expanded, with the
 * same mask given, so marking has to come first.
 */
import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "#geometry/topology/HalfEdgeGraphMerge.ts";
import { HalfEdgeGraphOps } from "#geometry/topology/HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { Triangulator } from "#geometry/topology/Triangulator.ts";

/**
 * A graph whose convex faces make up what polygons in the xy plane cover together. All other faces are `EXTERIOR`.
 * `undefined` when a polygon can't be used.
 */
export function uniteConvexPolygons(polygons: readonly GrowableXYZArray[]): HalfEdgeGraph | undefined {
  const loops = polygons.map((polygon) => {
    const loop = polygon.clone();
    loop.forceClosure();
    return loop;
  });
  const graph = HalfEdgeGraphMerge.formGraphFromChains(loops);
  if (!graph || !Triangulator.triangulateAllPositiveAreaFaces(graph)) return undefined;
  for (const face of graph.collectFaceLoops()) {
    // Three corners are enough, since the faces of positive area have just been cut into
    // triangles.
    const [a, b, c] = face.collectAroundFace((node) => node);
    const isCovered =
      face.signedFaceArea() > 0 &&
      polygons.some((polygon) => {
        // The centroid is strictly inside its triangle, away from the edges, so this one point
        // decides for the whole triangle. An `undefined` classification counts as outside.
        const [x, y] = [(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3];
        return (PolygonOps.classifyPointInPolygonXY(x, y, polygon) ?? -1) > 0;
      });
    if (!isCovered) face.setMaskAroundFace(HalfEdgeMask.EXTERIOR);
  }
  HalfEdgeGraphOps.expandConvexFaces(graph, HalfEdgeMask.EXTERIOR);
  return graph;
}
