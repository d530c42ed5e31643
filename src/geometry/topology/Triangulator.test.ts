/*
 * Judges triangulations by what must hold for any correct one, not by a list of expected
 * triangles: the links of the half-edges, Euler's formula, the number of triangles and their total
 * area. Loops go in as text or number arrays, and `collectInnerFaces` checks the resulting graph
 * before it hands back the faces to count and sum. Later tests call the steps one by one on a
 * graph they build, where each step relies on the links and masks that the one before left.
 */
import { describe, expect, test } from "vitest";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import type { LoopData } from "./loopsFromCoordinates.ts";
import { Triangulator } from "./Triangulator.ts";

/** The faces of a graph that aren't outside, with a check of its links and of Euler's formula. */
function collectInnerFaces(graph: HalfEdgeGraph): HalfEdge[] {
  for (const node of graph.allHalfEdges) {
    expect(node.faceSuccessor.facePredecessor).toBe(node);
    expect(node.edgeMate.edgeMate).toBe(node);
    expect(node.vertexSuccessor).toMatchObject({ x: node.x, y: node.y, z: node.z });
  }
  const faces = graph.collectFaceLoops();
  const components = HalfEdgeGraphSearch.collectConnectedComponentsWithExteriorParityMasks(graph).length;
  // A pair of half-edges is one edge, and each component brings its own outer loop, hence 2 per
  // component. A square with a diagonal gives 4 - 5 + 3 = 2.
  expect(graph.countVertexLoops() - graph.countNodes() / 2 + faces.length).toBe(2 * components);
  return faces.filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR));
}

function sumAreas(faces: HalfEdge[]): number {
  return faces.reduce((sum, face) => sum + face.signedFaceArea(), 0);
}

describe("Triangulator", () => {
  // Each row ends with the number of triangles and their area. A polygon with n corners and h
  // holes gives n + 2h - 2 triangles, so the square with a hole has 8 + 2 - 2 = 8. Only what lies
  // inside an odd number of loops counts: the hole across the outline leaves 16 + 8 - 2 * 4 = 16,
  // and the same loop twice leaves nothing.
  test.each<[string, LoopData[], number, number]>([
    ["clockwise square", [pointsFromText("0,0 0,4 4,4 4,0 0,0")], 2, 16],
    ["number arrays with repeats", [[[0, 0], [4, 0], [4, 0], [4, 3], [0, 0]]], 1, 6], // biome-ignore format: one line
    ["square with a hole", [pointsFromText("0,0 4,0 4,4 0,4"), pointsFromText("1,1 2,1 2,2 1,2")], 8, 15],
    ["wall with a door", [pointsFromText("0,0 9,0 9,5 0,5"), pointsFromText("2,0 3,0 3,2 2,2")], 6, 43],
    [
      "notch that comes out by less than rounding",
      [pointsFromText("0,0 4,0 4,4 0,4"), pointsFromText("1,6e-11 2,1 3,-6e-11")],
      5,
      15,
    ],
    ["bow tie", [pointsFromText("0,0 4,4 4,0 0,4")], 2, 8],
    ["hole across the outline", [pointsFromText("0,0 4,0 4,4 0,4"), pointsFromText("2,1 6,1 6,3 2,3")], 8, 16],
    ["the same loop twice", [pointsFromText("0,0 4,0 4,4 0,4"), pointsFromText("0,4 4,4 4,0 0,0")], 0, 0],
  ])("%s", (_, loops, count, area) => {
    const graph = Triangulator.createTriangulatedGraphFromLoops(loops);
    // No graph counts as no faces, which is what the row with 0 triangles expects.
    const faces = graph ? collectInnerFaces(graph) : [];
    expect(faces.length).toBe(count);
    expect(faces.every((face) => face.countEdgesAroundFace() === 3)).toBe(true);
    expect(sumAreas(faces)).toBeCloseTo(area);
  });

  test("meets the Delaunay condition inside an outline, whose edges it keeps", () => {
    const random = seededRandom(5);
    for (let count = 3; count < 300; count += 13) {
      // Angles only grow and the radius stays positive, so the outline can't cross itself however
      // ragged it is. The index serves as z, so a vertex that mixed up its heights would fail the
      // link check.
      const loop = Array.from({ length: count }, (_, i) => {
        const [angle, radius] = [(2 * Math.PI * i) / count, random.between(7, 10)];
        return [radius * Math.cos(angle), radius * Math.sin(angle), i];
      });
      const graph = Triangulator.createTriangulatedGraphFromSingleLoop(loop);
      if (!graph) throw new Error(`no triangles for ${count} points`);
      const faces = collectInnerFaces(graph);
      expect(faces.length).toBe(count - 2);
      expect(graph.allHalfEdges.filter((node) => node.isMaskSet(HalfEdgeMask.BOUNDARY_EDGE)).length).toBe(2 * count);
      const shouldFlip = Triangulator.computeCircumcircleDeterminantIsStrongPositive;
      const inner = graph.allHalfEdges.filter((node) => !node.isMaskSet(HalfEdgeMask.BOUNDARY_EDGE));
      // This is the test that the flips themselves use, so an empty list also shows that they
      // didn't stop early at their limit.
      expect(inner.filter(shouldFlip)).toEqual([]);
    }
  });

  // The bow tie fails here because a single loop is not uncrossed first, unlike in
  // `createTriangulatedGraphFromLoops`.
  test.each<[string, LoopData]>([
    ["no points", []],
    ["two distinct points", pointsFromText("0,0 1,0 0,0")],
    ["crossing edges", pointsFromText("0,0 4,4 4,0 0,4")],
  ])("gives no graph for %s", (_, loop) => {
    expect(Triangulator.createTriangulatedGraphFromSingleLoop(loop)).toBeUndefined();
  });

  test("joins holes to the loop around them, and triangulates that", () => {
    const graph = new HalfEdgeGraph();
    const outer = Triangulator.createFaceLoopFromCoordinates(graph, pointsFromText("0,0 9,0 9,9 5,3 0,9"), true, true);
    const holes = ["6,2 7,2 7,3 6,3", "1,1 2,1 2,2 1,2", "2,4 3,3 2,5"].map((text) => {
      const inside = Triangulator.createFaceLoopFromCoordinates(graph, pointsFromText(text), true, false);
      // Keeps the inside of the hole from being triangulated and counted later.
      inside?.setMaskAroundFace(HalfEdgeMask.EXTERIOR);
      // The other side runs around the hole within the face between the loops.
      const nodes = inside?.edgeMate.collectAroundFace((node) => node) ?? [];
      return nodes.sort(Triangulator.compareX)[0];
    });
    if (!outer) throw new Error("no loop");
    // Must come before the splice, after which all these nodes lie on one loop. The holes' sides
    // run clockwise, so their areas are negative: 54 - 1 - 1 - 0.5 = 51.5.
    const area = outer.signedFaceArea() + holes.reduce((sum, hole) => sum + hole.signedFaceArea(), 0);
    expect(Triangulator.spliceLeftMostNodesOfHoles(graph, outer, holes)).toBe(outer);
    // Each joining edge is passed once in both directions, so it adds two edges but no area. The
    // 22 edges then give 20 triangles.
    expect(outer.countEdgesAroundFace()).toBe(5 + 4 + 4 + 3 + 2 * 3);
    expect(outer.signedFaceArea()).toBeCloseTo(area);
    expect(Triangulator.triangulateAllPositiveAreaFaces(graph)).toBe(true);
    const faces = collectInnerFaces(graph);
    expect(faces.length).toBe(20);
    expect(sumAreas(faces)).toBeCloseTo(area);
  });

  test("leaves holes as they are, and their triangles outside", () => {
    const graph = new HalfEdgeGraph();
    const hole = pointsFromText("0,0 2,0 3,1 3,3 1,3 0,2");
    const face = Triangulator.createFaceLoopFromCoordinatesAndMasks(graph, hole, true, HalfEdgeMask.EXTERIOR, 0);
    if (!face) throw new Error("no loop");
    expect(Triangulator.triangulateAllPositiveAreaFaces(graph)).toBe(true);
    // The result above is true for skipped faces too; only the six edges show that nothing was
    // cut.
    expect(face.countEdgesAroundFace()).toBe(6);
    expect(Triangulator.triangulateSingleFace(graph, face)).toBe(true);
    expect(graph.allHalfEdges.every((node) => node.isMaskSet(HalfEdgeMask.EXTERIOR))).toBe(true);
  });

  test("doesn't flip the diagonal of a square", () => {
    const graph = new HalfEdgeGraph();
    const loop = pointsFromText("1000000,0 1000001,0 1000001,1 1000000,1");
    const face = Triangulator.createFaceLoopFromCoordinatesAndMasks(graph, loop, true, 0, HalfEdgeMask.EXTERIOR);
    if (!face) throw new Error("no loop");
    const corner = face.faceSuccessor.faceSuccessor;
    expect(Triangulator.splitFace(graph, face, corner)?.countEdgesAroundFace()).toBe(3);
    // All four corners lie on one circle, so the determinant is 0 and either diagonal will do.
    // Flipping on a tie could go back and forth.
    expect(Triangulator.flipTriangles(graph)).toBe(0);
    // The half-edge before `face` is now the diagonal's other side, so a second edge would lie on
    // the first.
    expect(Triangulator.splitFace(graph, face, face.facePredecessor)).toBeUndefined();
  });
});

describe("HalfEdge", () => {
  test("takes a pinch and a split back", () => {
    const graph = new HalfEdgeGraph();
    const base = Triangulator.directCreateFaceLoopFromCoordinates(graph, pointsFromText("0,0 4,0 4,4"));
    if (!base) throw new Error("no loop");
    const links = () => graph.allHalfEdges.map((node) => [node.faceSuccessor.id, node.edgeMate.id]);
    const before = links();
    const next = base.faceSuccessor;
    // A pinch is its own inverse: the same call joins and separates.
    HalfEdge.pinch(base, next);
    expect(links()).not.toEqual(before);
    HalfEdge.pinch(base, next);
    expect(links()).toEqual(before);

    // `base` runs from 4,4 to 0,0, so the split is at its middle. Healing leaves one loose edge,
    // whose two halves are then deleted.
    expect(HalfEdge.healEdge(graph.splitEdge(base, 2, 2))).toBe(base);
    expect(graph.deleteIsolatedEdges()).toBe(2);
    expect(base.collectAroundFace((node) => node.x)).toEqual([4, 0, 4]);
  });
});
