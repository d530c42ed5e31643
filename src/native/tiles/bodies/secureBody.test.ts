/*
 * Checks that a damaged quick shape is replaced by the general one in the quick body's own
 * coordinates, and that drawing nothing is an error only for bodies that aren't optional.
 */
import { expect, test } from "vitest";
import { measurePoints } from "#native/tiles/shapes/measurePoints.ts";
import { identityMatrix, type Shape } from "#native/tiles/shapes/Shape.ts";
import { areSurfacesReady } from "#native/tiles/shapes/Surface.ts";
import { plainLook } from "./Body.ts";
import { readAnyGeometry } from "./geometryBodies.ts";
import { drawBody, secureBody } from "./secureBody.ts";

const box = { origin: [1, 1, 1], baseX: 2, baseY: 3, topOrigin: [1, 1, 5], capped: true };

test.each([
  [
    "throws",
    () => {
      throw new Error("Damaged");
    },
  ],
  ["gives nothing", () => undefined],
])("a quick way that %s is followed by the general one, at the same place", async (_, getShape) => {
  await areSurfacesReady;
  // Twice as large, so that its own coordinates are others.
  const matrix = identityMatrix.map((value) => 2 * value);
  // `secureBody` must keep this matrix, so `moveShape` has to undo its factor of 2 on the general
  // shape.
  const quick = { look: plainLook, matrix, breadth: 1, isCurved: false, getShape };
  const shape = secureBody(quick, () => readAnyGeometry("box", box, plainLook)).getShape(0.01) as Shape;
  const { low, high } = measurePoints(shape.points);
  // The box runs from (1, 1, 1) to (3, 4, 5), and halving that gives these corners.
  expect([low.toArray(), high.toArray()]).toEqual([
    [0.5, 0.5, 0.5],
    [1.5, 2, 2.5],
  ]);
});

test("a body without a shape is an error, unless it may have none", () => {
  const empty = { look: plainLook, matrix: identityMatrix, breadth: 1, isCurved: false, getShape: () => undefined };
  // There is no `getOutline` to fall back on either.
  expect(() => drawBody(empty, 0.01)).toThrow("nothing to draw");
  expect(drawBody({ ...empty, isOptional: true }, 0.01)).toBeUndefined();
});
