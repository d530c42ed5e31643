/*
 * Checks that loose segments, polylines and curves become a planar graph, and that the steps which
 * add or remove edges afterwards keep its faces sound. Fixed cases compare counts of vertices,
 * edges and faces, while pseudo-random polylines go through `findFault`, which tests geometry and
 * topology without knowing the expected result. `findFault` relies on merged ends having identical
 * coordinates, so it fits a graph only after the merge has run. The later suites build small
 * graphs directly and look at convex expansion and regularization on their own.
 */
import { describe, expect, test } from "vitest";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "./HalfEdgeGraphMerge.ts";
import { HalfEdgeGraphOps } from "./HalfEdgeGraphOps.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { RegularizationContext } from "./RegularizationContext.ts";
import { Triangulator } from "./Triangulator.ts";

/** What is wrong with a graph that should be planar; the empty text if nothing is. */
function findFault(graph: HalfEdgeGraph): string {
  // Of the two half-edges of an edge, the one with the lower id stands for both, so each pair of
  // edges is compared once.
  const edges = graph.allHalfEdges.filter((node) => node.id < node.edgeMate.id);
  for (let i = 0; i < edges.length; i++) {
    for (let j = 0; j < i; j++) if (areCrossing(edges[i], edges[j])) return "crossing edges";
  }
  // Exact text is enough as a key, because the merge copies one set of coordinates to all ends it
  // joins. Fewer places than vertex loops means that ends coincide without being linked.
  const places = new Set(graph.allHalfEdges.map(({ x, y }) => `${x} ${y}`));
  if (places.size !== graph.countVertexLoops()) return "a place with several vertices";
  const components = HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(graph);
  for (const faces of components) {
    // Bounded faces count positive and the outside negative, so a closed component adds up to zero
    // but for rounding.
    const area = faces.reduce((sum, face) => sum + face.signedFaceArea(), 0);
    if (Math.abs(area) > 1e-6) return `a component with areas that add up to ${area}`;
    if (faces.filter((face) => face.signedFaceArea() < -1e-9).length > 1) return "a component with two outsides";
  }
  // Each component brings its own outside face, so the sum is 2 for each: two separate triangles
  // give 6 - 6 + 4 = 4.
  const euler = places.size - edges.length + graph.countFaceLoops();
  return euler === 2 * components.length ? "" : `${euler} by Euler's formula for ${components.length} components`;
}

/** Whether the ends of each edge are on both sides of the other, by more than merged ends may be off. */
function areCrossing(a: HalfEdge, b: HalfEdge): boolean {
  const isCut = (edge: HalfEdge, other: HalfEdge) => {
    // The cross product is the edge's length times the distance from its line, so scaling by the
    // length makes this a distance of 1e-5.
    const limit = 1e-5 * edge.distanceXY(edge.edgeMate);
    const side0 = HalfEdgeGraphOps.crossProductToTargets(edge, edge.edgeMate, other);
    const side1 = HalfEdgeGraphOps.crossProductToTargets(edge, edge.edgeMate, other.edgeMate);
    return Math.min(side0, side1) < -limit && Math.max(side0, side1) > limit;
  };
  // Both directions are needed, since an edge can straddle the line through another one far beyond
  // its ends.
  return isCut(a, b) && isCut(b, a);
}

/**
 * Takes points in pairs, so the text needs an even number of them; consecutive segments share no
 * end.
 */
function createSegments(text: string): LineSegment3d[] {
  const points = pointsFromText(text);
  return points.flatMap((point, i) => (i % 2 === 0 ? LineSegment3d.create(point, points[i + 1]) : []));
}

describe("HalfEdgeGraphMerge", () => {
  // The numbers are vertices, edges and faces, with the outside counted as a face. The cross gains
  // a vertex at (1, 1), hence 5, 4 and 1. Overlapping pieces stay doubled here: the part from 2 to
  // 4 is there twice and encloses a face without area.
  test.each<[string, string, number, number, number]>([
    ["a triangle with gaps below the tolerance", "0,0 4,0 4,0.0000005 0,4 0,4 0.0000004,0", 3, 3, 2],
    ["a cross", "0,0 2,2 0,2 2,0", 5, 4, 1],
    ["a segment that ends on another", "0,0 4,0 2,0 2,2", 4, 3, 1],
    ["segments that overlap", "0,0 4,0 6,0 2,0", 4, 4, 2],
    ["one segment twice and one without length", "0,0 4,0 4,0 0,0 1,1 1,1", 2, 2, 2],
  ])("merges %s", (_, text, vertices, edges, faces) => {
    const graph = HalfEdgeGraphMerge.formGraphFromSegments(createSegments(text));
    expect(findFault(graph)).toBe("");
    expect([graph.countVertexLoops(), graph.countNodes() / 2, graph.countFaceLoops()]).toEqual([
      vertices,
      edges,
      faces,
    ]);
  });

  test("makes a planar graph of anything, and monotone faces of that", () => {
    const random = seededRandom(11);
    for (let n = 0; n < 150; n++) {
      // On a coarse grid, most ends and crossings fall together.
      const size = random.integer(3, 30);
      const coordinate = () => (n % 3 === 0 ? random.between(0, size) : random.integer(0, size));
      const createPoint = () => [coordinate(), coordinate()];
      const chains = Array.from({ length: random.integer(1, 8) }, () =>
        Array.from({ length: random.integer(2, 6) }, createPoint),
      );
      for (const chain of chains) if (random.next() < 0.5) chain.push(chain[0]);
      const graph = HalfEdgeGraphMerge.formGraphFromChains(chains, false);
      if (!graph) throw new Error("no graph");
      expect(findFault(graph), JSON.stringify(chains)).toBe("");

      // Built anew from the chains, with doubled edges removed and others added. An undefined
      // graph fails here too, as it isn't the empty text.
      const regularized = HalfEdgeGraphMerge.formGraphFromChains(chains);
      expect(regularized && findFault(regularized), `regularized ${JSON.stringify(chains)}`).toBe("");
      // Leaves out the outsides, which are negative, and faces without area; monotony is asked of
      // bounded faces only.
      const inner = (regularized ?? graph).collectFaceLoops().filter((face) => face.signedFaceArea() > 1e-9);
      expect(inner.filter((face) => !RegularizationContext.isMonotoneFace(face)).length, JSON.stringify(chains)).toBe(
        0,
      );
    }
  });

  test("orders curves that leave in one direction by how they turn", () => {
    const start = Point3d.createZero();
    const createArc = (radius: number, isLeft: boolean) => {
      // The point halfway along a quarter circle that leaves the origin along +x. Radius 1 gives
      // about (0.707, 0.293) on the way to (1, 1); a right turn mirrors y.
      const [x, y] = [radius * Math.SQRT1_2, radius * (1 - Math.SQRT1_2)];
      const [middle, end] = [Point3d.create(x, isLeft ? y : -y), Point3d.create(radius, isLeft ? radius : -radius)];
      return Arc3d.createCircularStartMiddleEnd(start, middle, end) as CurvePrimitive;
    };
    const curves: CurvePrimitive[] = [
      createArc(3, true),
      createArc(1, false),
      LineSegment3d.create(start, Point3d.create(5, 0)),
      createArc(1, true),
      createArc(3, false),
    ];
    const graph = new HalfEdgeGraph();
    const nodes = curves.map((curve) => {
      const end = curve.endPoint();
      const node = graph.addEdgeXY(0, 0, end.x, end.y);
      for (const [side, sortData] of [
        [node, 1],
        [node.edgeMate, -1],
      ] as const) {
        // Both sides share the curve, and the sign of `sortData` tells the merge which end is
        // theirs: a negative one reads the second fraction and reverses the direction. Without the
        // tag, the direction would be that to the far end, 45 degrees for both left arcs.
        side.edgeTag = CurveLocationDetail.createCurveEvaluatedFractionFraction(curve, 0, 1);
        side.sortData = sortData;
      }
      return node;
    });
    // Isn't in `nodes`, so it shows up as -1. It leaves at 90 degrees and marks where the run of
    // equal directions ends.
    graph.addEdgeXY(0, 0, 0, 9);
    HalfEdgeGraphMerge.clusterAndMergeXYTheta(graph);
    const order = nodes[1].collectAroundVertex((node) => nodes.indexOf(node));
    // Counterclockwise from the sharpest right turn, the curvatures are -1, -1/3, 0, 1/3 and 1.
    expect(order).toEqual([1, 4, 2, 0, 3, -1]);
  });
});

describe("HalfEdgeGraphOps", () => {
  test("expandConvexFaces leaves no edge that ends inside a face", () => {
    const grid = Array.from({ length: 25 }, (_, i) => Point3d.create(i % 5, Math.floor(i / 5)));
    const graph = Triangulator.createTriangulatedGraphFromPoints(grid);
    if (!graph) throw new Error("no graph");
    HalfEdgeGraphOps.expandConvexFaces(graph, HalfEdgeMask.EXTERIOR);
    // A half-edge that succeeds itself is alone at its vertex. `isSectorConvexAfterEdgeRemoval`
    // refuses a removal that would leave a single edge there.
    expect(graph.allHalfEdges.filter((node) => node.vertexSuccessor === node)).toEqual([]);
  });

  test("expandConvexFaces leaves convex faces, and barriers alone", () => {
    const outline = pointsFromText("0,0 2,0 4,0 4,2 2,2 2,4 0,4");
    const graph = Triangulator.createTriangulatedGraphFromSingleLoop(outline);
    if (!graph) throw new Error("no graph");
    // Has to come before the expansion, which deletes these edges. Collecting clears its marks
    // again, so the expansion starts from the same graph and makes the same choices.
    const removable = HalfEdgeGraphOps.collectRemovableEdgesToExpandConvexFaces(graph);
    expect(HalfEdgeGraphOps.expandConvexFaces(graph)).toBe(removable.length);
    // The L has one inward corner, at (2, 2), so a single remaining cut gives two convex faces.
    expect(graph.collectFaceLoops().filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR)).length).toBe(2);
    expect(HalfEdgeGraphOps.isEveryFaceConvex(graph)).toBe(true);
    graph.setMask(HalfEdgeMask.BOUNDARY_EDGE);
    expect(HalfEdgeGraphOps.expandConvexFaces(graph)).toBe(0);
  });
});

describe("RegularizationContext", () => {
  test("joins a notch to the highest vertex below it", () => {
    const graph = new HalfEdgeGraph();
    const notched = pointsFromText("0,0 4,0 4,4 2,2 0,4");
    const face = Triangulator.createFaceLoopFromCoordinates(graph, notched, true, true);
    if (!face) throw new Error("no loop");
    new RegularizationContext(graph).regularizeGraph(true, true);
    const added = graph.allHalfEdges.filter((node) => node.isMaskSet(HalfEdgeMask.REGULARIZED_EDGE));
    // The notch at (2, 2) lies below both its neighbours. (0, 0) and (4, 0) are equally low, and
    // at one height the point further right ranks higher, so the edge goes to (4, 0). Both its
    // sides carry the mask, hence two entries.
    expect(added.map(({ x, y }) => [x, y])).toEqual([[2, 2], [4, 0]]); // biome-ignore format: one line
  });
});
