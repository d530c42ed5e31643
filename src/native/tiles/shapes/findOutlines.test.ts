/*
 * Checks which edges become silhouettes and which way their normals point. Swept bodies are judged
 * as `getShape` returns them, while hand-made meshes go through `createMeshShape` and then
 * `findOutlines`. The tests rely on two entries in `silhouettes` for each silhouette edge.
 */
import { expect, test } from "vitest";
import { VxtlEdgeVisibility } from "#common/tile/VxtlDocumentProps.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { plainLook } from "#native/tiles/bodies/Body.ts";
import { readAnyGeometry } from "#native/tiles/bodies/geometryBodies.ts";
import { findOutlines } from "./findOutlines.ts";
import { createMeshShape } from "./meshShapes.ts";
import type { Shape } from "./Shape.ts";

const circle = (z: number, radius: number) => ({
  loop: [{ arc: { center: [0, 0, z], vectorX: [radius, 0, 0], vectorY: [0, radius, 0], sweepStartEnd: [0, 360] } }],
});
const profile = [
  [1, 0, 0],
  [2, 0, 0],
  [2, 0, 3],
  [1, 0, 3],
  [1, 0, 0],
];

test.each([
  [
    "rotationalSweep",
    {
      axis: [0, 0, 1],
      center: [0, 0, 0],
      contour: { loop: [{ lineString: profile }] },
      capped: false,
      sweepAngle: 360,
    },
  ],
  ["ruledSweep", { contour: [circle(0, 2), circle(3, 1)], capped: true }],
])("of a %s, only edges around it are seen from all sides", (kind, value) => {
  const { points, triangles, edges, silhouettes } = expectDefined(readAnyGeometry(kind, value, plainLook)).getShape(
    0.1,
  ) as Shape;
  const levels = new Set<string>();
  for (const [corner, edge] of edges.entries()) {
    if (edge !== VxtlEdgeVisibility.Visible) continue;
    // An edge leads to the next corner of its own triangle, so the one from corner 5 ends at 3.
    const ends = [corner, corner % 3 === 2 ? corner - 2 : corner + 1];
    levels.add(ends.map((end) => Math.round(points[3 * triangles[end] + 2])).join(" "));
  }
  // A visible edge between bottom and top would add "0 3" or "3 0".
  expect([...levels].sort()).toEqual(["0 0", "3 3"]);
  const count = edges.filter((edge) => edge === VxtlEdgeVisibility.Silhouette).length;
  expect([count > 0, silhouettes.length]).toEqual([true, 2 * count]);
});

test("a mesh that hides all its edges is outlined along those that turn", () => {
  // The bits of each number are x, y and z: 5 gives 1, 0, 1.
  const corners = [0, 1, 2, 3, 4, 5, 6, 7].flatMap((i) => [i & 1, (i >> 1) & 1, i >> 2]);
  const sides = [0, 2, 3, 1, 4, 5, 7, 6, 0, 1, 5, 4, 2, 6, 7, 3, 0, 4, 6, 2, 1, 3, 7, 5];
  // Mesh indices count from 1, a minus hides the edge that starts there, and 0 ends a face: 0, 2,
  // 3, 1 become -1, -3, -4, -2, 0.
  const pointIndex = sides.flatMap((corner, i) => (i % 4 === 3 ? [-1 - corner, 0] : [-1 - corner]));
  const cube = expectDefined(createMeshShape(Float64Array.from(corners), pointIndex));
  const { edges, silhouettes } = findOutlines(cube);
  // The diagonals that split the faces lie between facets in one plane, so they stay hidden and
  // only the 12 edges of the cube count.
  expect([edges.filter((edge) => edge === VxtlEdgeVisibility.Silhouette).length, silhouettes.length]).toEqual([12, 24]);
});

test("silhouettes of a folded sheet lie beside it on both of its sides", () => {
  // Four strips along y, whose edges lie high and low in turn.
  const heights = [0, 1, 0, 1, 0];
  const corners = heights.flatMap((z, x) => [x, 0, z, x, 9, z]);
  const pointIndex = [1, 3, 5, 7].flatMap((i) => [-i, -i - 2, -i - 3, -i - 1, 0]);
  const { normals, silhouettes } = findOutlines(expectDefined(createMeshShape(Float64Array.from(corners), pointIndex)));
  const directions: number[] = [];
  for (let i = 0; i < silhouettes.length; i += 2)
    directions.push(Math.sign(normals[3 * silhouettes[i] + 2] + normals[3 * silhouettes[i + 1] + 2]));
  // The folds at x = 1 and 3 are ridges with normals upwards. The one at x = 2 is hollow, and
  // since the sheet is open, its normals are turned down.
  expect(directions.sort()).toEqual([-1, 1, 1]);
});
