/*
 * Checks the visitor with a 4 by 3 square of two triangles, as a source that is read and as a
 * target that facets are pushed to.
 */
import { expect, test } from "vitest";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import { type ExportGraphicsMesh, ExportGraphicsMeshVisitor } from "./ExportGraphicsMeshVisitor.ts";

const square: ExportGraphicsMesh = {
  indices: [0, 1, 2, 0, 2, 3],
  points: [0, 0, 0, 4, 0, 0, 4, 3, 0, 0, 3, 0],
  normals: [0, 0, 1, 0, 0, 1, 0, 1, 0],
  params: [0, 0, 1, 0, 1, 1, 0, 1],
  isTwoSided: true,
};

test("operations on meshes work with exported ones, and build facets from them", () => {
  expect(PolyfaceQuery.sumFacetAreas(ExportGraphicsMeshVisitor.create(square))).toBe(12);
  // One extra vertex closes the loop: facet 1 has vertices 0, 2 and 3, then 0 again. Index 2 is
  // refused since there are only facets 0 and 1.
  const source = ExportGraphicsMeshVisitor.create(square, 1);
  expect([source.moveToReadIndex(2), source.moveToReadIndex(1), source.pointIndex]).toEqual([
    false,
    true,
    [0, 2, 3, 0],
  ]);
  const target = ExportGraphicsMeshVisitor.create({ ...square, params: [] });
  target.pushDataFrom(source, 1);
  target.pushInterpolatedDataFrom(source, 1, 0.25, 0);
  expect([target.pointCount, target.normalCount, target.paramCount]).toEqual([2, 2, 0]);
  expect(target.point.getPoint3dArray().map((point) => point.toArray())).toEqual([
    [4, 3, 0],
    [3, 2.25, 0],
  ]);
  // A quarter of the way from (0, 1, 0) to (0, 0, 1): the result isn't scaled back to unit length.
  expect(target.normal?.getPoint3dArray()[1].toArray()).toEqual([0, 0.75, 0.25]);
});
