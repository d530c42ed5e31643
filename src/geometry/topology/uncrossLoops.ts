import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "./HalfEdgeGraphMerge.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { directCreateFaceLoopFromCoordinates, type LoopData, type LoopPoint } from "./loopsFromCoordinates.ts";

/** Loops that bound the same region, the points inside an odd number of them, but touch where the given ones cross. */
export function uncrossLoops(loops: readonly LoopData[]): LoopPoint[][] {
  const graph = new HalfEdgeGraph();
  for (const loop of loops) directCreateFaceLoopFromCoordinates(graph, loop);
  HalfEdgeGraphMerge.splitIntersectingEdges(graph);
  HalfEdgeGraphMerge.clusterAndMergeXYTheta(graph);
  return HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(graph, HalfEdgeMask.EXTERIOR)
    .flat()
    .filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR))
    .map((face) => face.collectAroundFace(({ x, y, z }) => ({ x, y, z })));
}
