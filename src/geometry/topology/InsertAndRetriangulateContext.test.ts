/*
 * Builds a triangulated square, inserts points through one context and then checks the graph as a
 * whole by its vertex count, face areas and circumcircles. Smaller cases cover a refused point,
 * the height options at an existing corner and the searches that scan the whole graph.
 */
import { describe, expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { InsertAndRetriangulateContext } from "./InsertAndRetriangulateContext.ts";
import { InsertedVertexZOptions } from "./InsertedVertexZOptions.ts";
import { Triangulator } from "./Triangulator.ts";

function createSquare(size: number): HalfEdgeGraph {
  const corners = pointsFromText(`0,0 ${size},0 ${size},${size} 0,${size}`);
  const graph = Triangulator.createTriangulatedGraphFromSingleLoop(corners);
  if (!graph) throw new Error("no graph");
  return graph;
}

describe("InsertAndRetriangulateContext", () => {
  // The grid has 21 by 21 = 441 places for 600 points, so some must repeat and land on existing
  // vertices.
  test.each([
    ["scattered", 300, (random: () => number) => 20 * random()],
    ["on a grid, so that many fall on edges and vertices", 600, (random: () => number) => Math.floor(21 * random())],
  ])("adds points %s", (_, count, coordinate) => {
    const graph = createSquare(20);
    const context = new InsertAndRetriangulateContext(graph);
    const random = seededRandom(4);
    // Starts with the corners, which are vertices already; repeated places count once, as they
    // must in the graph.
    const places = new Set(["0 0", "20 0", "20 20", "0 20"]);
    for (let i = 0; i < count; i++) {
      const point = Point3d.create(coordinate(random.next), coordinate(random.next), i);
      places.add(`${point.x} ${point.y}`);
      expect(context.insertAndRetriangulate(point)).toBe(true);
      // Flipping between insertions can leave the searcher's half-edge at another vertex, so the
      // next walk has to start from its current position.
      if (i % 3 === 0) Triangulator.flipTrianglesInEdgeSet(graph, context.edgeSet);
    }
    // This returns the set's mask to the graph, so it has to follow the last insertion.
    context.edgeSet.teardown();
    Triangulator.flipTriangles(graph);
    expect(graph.countVertexLoops()).toBe(places.size);
    // With false, a second face of negative or zero area would fail too, not just a
    // counterclockwise one with over three edges.
    expect(HalfEdgeGraphSearch.isTriangulatedCCW(graph, false)).toBe(true);
    expect(HalfEdgeGraphSearch.collectFaceAreaSummary(graph).positiveSum).toBeCloseTo(400);
    expect(graph.allHalfEdges.filter(Triangulator.computeCircumcircleDeterminantIsStrongPositive)).toEqual([]);
  });

  test("refuses points outside, and finds its way back", () => {
    const context = new InsertAndRetriangulateContext(createSquare(4));
    expect(context.insertAndRetriangulate(Point3d.create(9, 2))).toBe(false);
    // The refused point must not spoil the state that the next search starts from.
    expect(context.insertAndRetriangulate(Point3d.create(1, 2))).toBe(true);
  });

  test.each([
    ["Ignore", 3, 7, 0],
    ["ReplaceIfLarger", 3, 7, 7],
    ["ReplaceIfLarger", 3, -7, 0],
    ["ReplaceIfSmaller", 3, -7, -7],
  ] as const)("gives a vertex a height by %s", (option, offset, z, expected) => {
    const graph = createSquare(4);
    const context = new InsertAndRetriangulateContext(graph, 0.1);
    // An offset of 3 gives x = 0.03, within the tolerance of 0.1 from the corner at 0,0, so no
    // vertex is added.
    context.insertAndRetriangulate(Point3d.create(0.01 * offset, 0, z), InsertedVertexZOptions[option]);
    expect(graph.countVertexLoops()).toBe(4);
    // Each half-edge around the vertex stores its own z, so all of them must agree.
    expect(new Set(context.searcher.node?.collectAroundVertex((node) => node.z))).toEqual(new Set([expected]));
  });

  test("finds the nearest vertex and the nearest edge", () => {
    const context = new InsertAndRetriangulateContext(createSquare(4));
    // The corner 4,0 is 1 away in both x and y, while the bottom edge has a closer point straight
    // above, at 3,0.
    expect(context.searchForNearestVertex(Point3d.create(3, -1))).toMatchObject({ x: 4, y: 0, dTag: Math.SQRT2 });
    expect(context.searchForNearestEdgeOrVertex(Point3d.create(3, -1))).toMatchObject({ x: 3, y: 0, dTag: 1 });
    // The closest point on the bottom edge's line lies past its end, so the corner 4,0 is taken,
    // at offsets 3 and 4 and thus distance 5.
    const beyond = context.searchForNearestEdgeOrVertex(Point3d.create(7, -4));
    expect([beyond.isVertex(), beyond.dTag]).toEqual([true, 5]);
  });
});
