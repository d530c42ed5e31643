import { describe, expect, test } from "vitest";
import { identityMatrix, type Shape, transformPoints } from "#native/tiles/shapes/Shape.ts";
import type { Look } from "./Body.ts";
import { createBoxBody, createCylinderBody, createSweepBody } from "./simpleBodies.ts";

test("a hollow girder with thin walls is seen from afar", () => {
  const outside = [-7, 0, 7, 0, 7, -0.3, 3.5, -0.6, 3, -2.8, -3, -2.8, -3.5, -0.6, -7, -0.3, -7, 0];
  const inside = [-3.1, -0.35, 3.1, -0.35, 2.65, -2.5, -2.65, -2.5, -3.1, -0.35];
  const loops = [[{ xy: outside }], [{ xy: inside }]];
  const { getShape } = createSweepBody(loops, identityMatrix.with(10, 30), true, {} as Look);
  for (const tolerance of [0.01, 0.3, 0.6, 1]) expect(getShape(tolerance), `${tolerance} m`).toBeDefined();
});

describe("posts are seen from exactly above at each distance", () => {
  const look = {} as Look;
  const matrix = [...[0.2, 0, 0, 0], ...[0, 0.2, 0, 0], ...[0, 0, 4, 0]];
  const loop = [{ xy: [0, 0, 0.2, 0, 0.2, 0.2, 0, 0.2, 0, 0] }];
  test.each([
    ["a box", createBoxBody(matrix, true, look), 0.04],
    ["a cylinder", createCylinderBody(matrix, 0.2, true, look), 0.13],
    ["a swept area", createSweepBody([loop], identityMatrix.with(10, 4), true, look), 0.04],
  ])("%s", (_, body, area) => {
    for (const tolerance of [0.01, 0.06, 0.3]) {
      const shape = body.getShape(tolerance) as Shape;
      const covered = areaFromAbove({ ...shape, points: transformPoints(shape.points, body.matrix) });
      expect(covered / area, `${tolerance} m`).toBeGreaterThan(0.6);
    }
  });
});

function areaFromAbove({ points, triangles }: Shape): number {
  let sum = 0;
  for (let i = 0; i < triangles.length; i += 3) {
    const [a, b, c] = [0, 1, 2].map((corner) => 3 * triangles[i + corner]);
    const [x, y] = [points[b] - points[a], points[b + 1] - points[a + 1]];
    sum += Math.max((x * (points[c + 1] - points[a + 1]) - y * (points[c] - points[a])) / 2, 0);
  }
  return sum;
}
