/*
 * Checks `moveShapeSide` on a square and a triangle, both 3 high, by comparing the corners and the
 * heights that come out. The anchors come from `readClipSides`, so the numbering of sides has to
 * agree between the two functions.
 */
import { expect, test } from "vitest";
import { ClipShape } from "#geometry/clip/ClipPrimitive.ts";
import { ClipVector } from "#geometry/clip/ClipVector.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { readClipSides } from "./ClipSides.ts";
import { moveShapeSide } from "./moveShapeSide.ts";

const square = [
  [0, 0],
  [4, 0],
  [4, 4],
  [0, 4],
];
const triangle = [
  [0, 0],
  [4, 0],
  [0, 4],
];

// In the triangle, edge 0 moves down by 1: its start slides along the upright side to 0,-1 and its
// end along the slope to 5,-1. Rows without heights expect `undefined` throughout.
test.each([
  ["a side", square, 1, 1, "0,0 5,0 5,4 0,4", 0, 3],
  ["the side that closes it", square, 3, 1, "-1,0 4,0 4,4 -1,4", 0, 3],
  ["clockwise", square.toReversed(), 0, 1, "0,5 4,5 4,0 0,0", 0, 3],
  ["neighbours keep their directions", triangle, 0, 1, "0,-1 5,-1 0,4", 0, 3],
  ["the lower end", square, 4, 1, "0,0 4,0 4,4 0,4", -1, 3],
  ["the upper end", square, 5, -1, "0,0 4,0 4,4 0,4", 0, 2],
  ["past the other side", square, 1, -5, undefined],
  ["past the tip", triangle, 0, -5, undefined],
  ["past the other end", square, 5, -4, undefined],
])("%s", (_, polygon, index, distance, corners, zLow?: number, zHigh?: number) => {
  const shape = ClipShape.createShape(
    polygon.map(([x, y]) => Point3d.create(x, y)),
    0,
    3,
  );
  const sides = shape && readClipSides(ClipVector.createCapture([shape]), Range3d.createNull());
  const moved = shape && sides && moveShapeSide(shape, index, sides.anchors[index], distance);
  // Drops the last corner, which repeats the first.
  const found = moved?.polygon.slice(0, -1).map(({ x, y }) => `${Math.round(x)},${Math.round(y)}`);
  expect([found?.join(" "), moved?.zLow, moved?.zHigh]).toEqual([corners, zLow, zHigh]);
});
