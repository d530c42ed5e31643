/*
 * Checks what becomes of closed, open and wrongly turned cubes, and of random polygons that cross
 * themselves. The cubes test closedness and vertex sharing. The polygons go through both
 * `createMeshShape` and `readSurface`, whose triangles must match a separately summed area and an
 * even-odd test at random places.
 */
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { createPolyface } from "#native/geometry/createPolyface.ts";
import { sumAreas } from "#native/geometry/sumFacets.ts";
import { readSurface } from "#native/tiles/bodies/readSurface.ts";
import { createMeshShape } from "./meshShapes.ts";
import { measureArea } from "./Surface.ts";

/**
 * Bit k of a point's number sets coordinate k to 5 or 6: index 6 means point 5, binary 101, at (6,
 * 5, 6).
 */
const cube = Float64Array.from({ length: 24 }, (_, i) => 5 + ((Math.floor(i / 3) >> (i % 3)) & 1));
const facets = [
  [1, 3, 4, 2],
  [5, 6, 8, 7],
  [1, 2, 6, 5],
  [3, 7, 8, 4],
  [1, 5, 7, 3],
  // Two triangles in one plane.
  [2, 4, 8],
  [2, 8, 6],
];

// Six planes with four corners give 24 vertices, because the two coplanar triangles share theirs.
// `isClosed` is absent, not false, on an open shape.
test.each([
  ["a body", facets, true, 24],
  ["without one of its facets", facets.slice(1), undefined, 20],
  ["with one facet turned", [facets[0].toReversed(), ...facets.slice(1)], undefined, 24],
  ["turned inside out", facets.map((facet) => facet.toReversed()), undefined, 24],
])("only the fronts of a closed mesh are seen: %s", (_, chosen, isClosed, vertexCount) => {
  const shape = createMeshShape(
    cube,
    chosen.flatMap((facet) => [...facet, 0]),
  );
  expect(shape?.isClosed).toBe(isClosed);
  expect((shape?.points.length ?? 0) / 3).toBe(vertexCount);
});

test("a facet that crosses itself covers the places that it goes round an odd number of times", () => {
  const random = seededRandom(2);
  const place = () => [random.between(0, 4), random.between(0, 4)] as const;
  for (let round = 0; round < 60; round++) {
    const corners = Array.from({ length: random.integer(4, 7) }, place);
    const points = Float64Array.from(corners.flatMap(([x, y]) => [5, x, y]));
    const pointIndex = Int32Array.from([...corners.map((_, i) => i + 1), 0]);
    const shapes = [createMeshShape(points, [...pointIndex]), readSurface(points, pointIndex)].map((shape) =>
      expectDefined(shape),
    );
    const area = sumAreas(expectDefined(createPolyface({ points, pointIndex, hasNormals: false })))?.amount;
    for (const shape of shapes) {
      // The polygons lie in the plane x = 5, so y and z serve as the flat coordinates.
      const flat = Array.from(shape.triangles, (vertex) => shape.points.subarray(3 * vertex + 1, 3 * vertex + 3));
      const triangles = Array.from({ length: flat.length / 3 }, (_, i) => flat.slice(3 * i, 3 * i + 3));
      expect(measureArea(shape.points, shape.triangles) / 2, `round ${round}`).toBeCloseTo(area ?? 0, 6);
      for (let i = 0; i < 20; i++) {
        const [x, y] = place();
        const covering = triangles.filter((triangle) => isInside(triangle, x, y)).length;
        // Exactly one triangle may cover a place inside, which rules out overlaps as well as gaps.
        expect(covering, `round ${round}, at ${x},${y}`).toBe(isInside(corners, x, y) ? 1 : 0);
      }
    }
  }
});

/** Whether an odd number of edges lies to the right of a place. */
function isInside(polygon: readonly ArrayLike<number>[], x: number, y: number): boolean {
  const crossed = polygon.filter((from, i) => {
    const to = polygon[(i + 1) % polygon.length];
    // The strict comparison at both ends skips level edges, so the division is never by zero.
    return from[1] > y !== to[1] > y && x < from[0] + ((y - from[1]) / (to[1] - from[1])) * (to[0] - from[0]);
  });
  return crossed.length % 2 === 1;
}
