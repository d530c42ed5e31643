import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import type { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import type { ClassifiedFaces } from "./classifyFaces.ts";
import { healSplitEdgeAndCurve, isHealableEdgeOrNullFace } from "./healEdges.ts";
import { PlanarSubdivision, type SignedLoops } from "./PlanarSubdivision.ts";
import { type AnyRegion, createRegion, uniteRegions } from "./uniteRegions.ts";

/**
 * The regions that the faces of a graph make up which aren't `EXTERIOR`. The graph is used up: edges inside and outside the
 * regions are removed, and curves that were cut there are whole again. `undefined` when there is no region.
 * @param mergeTolerance with which the curves were merged in the graph
 */
export function extractRegions(
  graph: HalfEdgeGraph,
  { faces, nestedComponents }: ClassifiedFaces,
  mergeTolerance: number = Geometry.smallMetricDistance,
): AnyRegion | undefined {
  const findRegion = numberRegions(graph, faces, nestedComponents);
  const isOut = (node: HalfEdge) => node.isMaskSet(HalfEdgeMask.EXTERIOR);
  graph.yankAndDeleteEdges((node) => isOut(node) === isOut(node.edgeMate));
  healVertices(graph);

  const regions = new Map<number, SignedLoops>();
  graph.announceFaceLoops((_, face) => {
    if (isOut(face)) return true;
    const loop = createLoop(face, mergeTolerance);
    if (!loop) return true;
    const region = findRegion(face.i);
    let loops = regions.get(region);
    if (!loops) {
      loops = { positiveAreaLoops: [], negativeAreaLoops: [], slivers: [] };
      regions.set(region, loops);
    }
    PlanarSubdivision.collectSignedLoop(loop, loops);
    return true;
  });
  const result = Array.from(regions.values(), ({ positiveAreaLoops: outer, negativeAreaLoops: holes }) =>
    outer.length > 0 ? createRegion(outer.concat(holes)) : undefined,
  ).filter((region) => region !== undefined);
  return result.length > 0 ? uniteRegions(result) : undefined;
}

/** Numbers the faces as `i` of their half-edges. Returns a function that gives the same number for all of one region. */
function numberRegions(
  graph: HalfEdgeGraph,
  faces: readonly HalfEdge[],
  nestedComponents: ClassifiedFaces["nestedComponents"],
): (face: number) => number {
  faces.forEach((face, i) => {
    face.announceEdgesInFace((node) => {
      node.i = i;
    });
  });
  const parents = Uint32Array.from(faces, (_, i) => i);
  const findRoot = (face: number): number => {
    let root = face;
    while (parents[root] !== root) {
      parents[root] = parents[parents[root]];
      root = parents[root];
    }
    return root;
  };
  const join = (a: HalfEdge, b: HalfEdge) => {
    if (a.isMaskSet(HalfEdgeMask.EXTERIOR) || b.isMaskSet(HalfEdgeMask.EXTERIOR)) return;
    parents[findRoot(a.i)] = findRoot(b.i);
  };
  for (const node of graph.allHalfEdges) join(node, node.edgeMate);
  for (const { vertex, seen } of nestedComponents) join(vertex, seen);
  return findRoot;
}

function healVertices(graph: HalfEdgeGraph): void {
  for (const node of graph.allHalfEdges) {
    if (node.edgeTag instanceof CurveLocationDetail && isHealableEdgeOrNullFace(node)) healSplitEdgeAndCurve(node);
  }
  graph.deleteIsolatedEdges();
}

function createLoop(face: HalfEdge, mergeTolerance: number): Loop | undefined {
  // Curves that meet in one vertex may end a few tolerances apart.
  if (face.edgeTag instanceof CurveLocationDetail)
    return PlanarSubdivision.createLoopInFace(face, { compress: true, closureTol: 10 * mergeTolerance });
  const points = new GrowableXYZArray(face.countEdgesAroundFace() + 1);
  face.announceEdgesInFace(({ x, y, z }) => points.pushXYZ(x, y, z));
  points.forceClosure();
  return Loop.create(LineString3d.createCapture(points));
}
