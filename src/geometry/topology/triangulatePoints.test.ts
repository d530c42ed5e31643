/*
 * Checks the graphs that Triangulator builds from bare points: scattered ones, grids, points
 * closer than the tolerance, points on a line and points with a coordinate that isn't finite. The
 * seeded generator gives the same input in each run, so a failure can be repeated.
 */
import { expect, test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { InsertedVertexZOptions } from "./InsertedVertexZOptions.ts";
import { Triangulator } from "./Triangulator.ts";

test("triangulates scattered points, grids and grids turned far from the origin", () => {
  const random = seededRandom(3);
  for (let n = 0; n < 60; n++) {
    const side = random.integer(2, 20);
    // The remainder of n picks the case: 0 scatters points, 1 makes a unit grid at the origin, 2
    // turns that grid and shifts it along x.
    const [angle, x0] = n % 3 === 2 ? [random.between(0, 6), random.signed(1, 1e6)] : [0, 0];
    const points = Array.from({ length: side * side }, (_, i) => {
      const [x, y] = n % 3 === 0 ? [random.between(0, 9), random.between(0, 9)] : [i % side, Math.floor(i / side)];
      return [x0 + x * Math.cos(angle) - y * Math.sin(angle), x * Math.sin(angle) + y * Math.cos(angle), i];
    });
    const graph = Triangulator.createTriangulatedGraphFromPoints(points);
    if (!graph) throw new Error(`no triangles for ${points}`);
    expect(graph.countVertexLoops()).toBe(points.length);
    expect(HalfEdgeGraphSearch.isTriangulatedCCW(graph, false)).toBe(true);
    // The four corners of a grid square lie on one circle, so either diagonal is right and the
    // determinant is near zero. Only strongly positive values count as errors.
    expect(graph.allHalfEdges.filter(Triangulator.computeCircumcircleDeterminantIsStrongPositive)).toEqual([]);
    const exterior = graph.collectFaceLoops().filter((face) => face.isMaskSet(HalfEdgeMask.EXTERIOR));
    expect(exterior.length).toBe(1);
    // A grid with side 5 covers 4 by 4 units. The exterior face runs round it the other way, so
    // its area is -16.
    if (n % 3 > 0) expect(exterior[0].signedFaceArea()).toBeCloseTo(-((side - 1) ** 2), 6);
  }
});

test.each([
  ["Ignore", 5],
  ["ReplaceIfLarger", 7],
  ["ReplaceIfSmaller", 1],
] as const)("merges close points, with the height by %s", (option, expected) => {
  const points = [[0, 0, 5], [4, 0, 0], [0, 4, 0], [0.0009, 0, 7], [0, 0, 1]]; // biome-ignore format: one line
  const graph = Triangulator.createTriangulatedGraphFromPoints(points, InsertedVertexZOptions[option], 0.001);
  // Three vertices remain, so one triangle with 6 half edges, inside and outside. Two start at
  // each vertex, which is why the merged height comes twice.
  expect(graph?.allHalfEdges.map(({ z }) => z).sort()).toEqual([0, 0, 0, 0, expected, expected]);
});

test("gives no graph for points on a line", () => {
  expect(Triangulator.createTriangulatedGraphFromPoints([[0, 0], [1, 1], [2, 2], [2, 2]])).toBeUndefined(); // biome-ignore format: one line
});

test("leaves out points without a place, and those alone", () => {
  const points = [[0, 0], [4, 0], [4, 4], [0, 4], [1, 2]]; // biome-ignore format: one line
  for (const place of [
    [Number.NaN, 1],
    [1, Number.POSITIVE_INFINITY],
    [1, 1, Number.NaN],
  ]) {
    // In the third case x and y are finite: a height that isn't a number is enough to leave the
    // point out.
    const graph = Triangulator.createTriangulatedGraphFromPoints([place, ...points, place]);
    expect(graph?.countVertexLoops()).toBe(5);
  }
});
