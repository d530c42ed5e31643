/*
 * Checks that sweeps keep their extent at coarse tolerances, whether their walls are thin or a
 * small loop comes first or lies apart.
 */
import { expect, test } from "vitest";
import { expectDefined } from "#core/expectDefined.ts";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { identityMatrix, transformPoints } from "#native/tiles/shapes/Shape.ts";
import { type Look, plainLook } from "./Body.ts";
import { readSweep } from "./readFlatGeometry.ts";
import { createSweepBody } from "./simpleBodies.ts";

test("a hollow girder with thin walls is seen from afar", () => {
  const outside = [-7, 0, 7, 0, 7, -0.3, 3.5, -0.6, 3, -2.8, -3, -2.8, -3.5, -0.6, -7, -0.3, -7, 0];
  const inside = [-3.1, -0.35, 3.1, -0.35, 2.65, -2.5, -2.65, -2.5, -3.1, -0.35];
  const loops = [[{ xy: outside }], [{ xy: inside }]];
  const { getShape } = createSweepBody(loops, identityMatrix.with(10, 30), true, {} as Look);
  // The walls are about 0.3 thick, less than the larger tolerances, while the opening is 6.2 wide
  // and so isn't dropped as a small hole: both loops reach the triangulation.
  for (const tolerance of [0.01, 0.3, 0.6, 1]) expect(getShape(tolerance), `${tolerance} m`).toBeDefined();
});

test.each([
  {
    first: "a small opening",
    squares: [
      [2, 2.2],
      [0, 50],
    ],
  },
  {
    first: "a column beside a small one",
    squares: [
      [0, 5],
      [49.8, 50],
    ],
  },
])("a sweep that begins with $first is seen as a whole from afar", ({ squares }) => {
  const parityRegion = squares.map(([low, high]) => ({
    loop: [
      {
        lineString: [
          [low, low],
          [high, low],
          [high, high],
          [low, high],
          [low, low],
        ].map(([x, y]) => [x, y, 0]),
      },
    ],
  }));
  const sweep = { contour: { parityRegion }, vector: [0, 0, 9], capped: true };
  // The loop at index 0 counts as infinitely large in `createSweepBody`, and so does one that
  // doesn't overlap it. That keeps the column from 49.8 to 50 at tolerance 1, though it is only
  // 0.2 wide; without it the sweep would end at 5.
  const { getShape, matrix } = expectDefined(readSweep(sweep, plainLook));
  const { low, high } = measurePoints(transformPoints(expectDefined(getShape(1)).points, matrix));
  expect([low.x, low.y, high.x, high.y].map(Math.round)).toEqual([0, 0, 50, 50]);
});
