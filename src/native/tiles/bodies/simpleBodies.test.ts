import { expect, test } from "vitest";
import { identityMatrix } from "#native/tiles/shapes/Shape.ts";
import type { Look } from "./Body.ts";
import { createSweepBody } from "./simpleBodies.ts";

test("a hollow girder with thin walls is seen from afar", () => {
  const outside = [-7, 0, 7, 0, 7, -0.3, 3.5, -0.6, 3, -2.8, -3, -2.8, -3.5, -0.6, -7, -0.3, -7, 0];
  const inside = [-3.1, -0.35, 3.1, -0.35, 2.65, -2.5, -2.65, -2.5, -3.1, -0.35];
  const loops = [[{ xy: outside }], [{ xy: inside }]];
  const { getShape } = createSweepBody(loops, identityMatrix.with(10, 30), true, {} as Look);
  for (const tolerance of [0.01, 0.3, 0.6, 1]) expect(getShape(tolerance), `${tolerance} m`).toBeDefined();
});
