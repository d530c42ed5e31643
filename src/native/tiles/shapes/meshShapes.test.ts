import { expect, test } from "vitest";
import { createMeshShape } from "./meshShapes.ts";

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
