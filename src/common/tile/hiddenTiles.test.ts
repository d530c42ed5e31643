/*
 * Checks when a tile counts as hidden, on an artificial outline of a cube 80 long. Elements are
 * spread evenly at each depth, and the verdict must turn false when a tile towards the eye is
 * sparse or lies outside the cube.
 */
import { expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { findEyeSides, isTileHidden } from "./hiddenTiles.ts";
import { OutlineKind, TreeOutline, TreeOutlineWriter } from "./TreeOutline.ts";

const root = new Range3d(0, 0, 0, 80, 80, 80);

/** The outline of a cube that is evenly full, except for one of the tiles that are a quarter as long. */
function outlineCube(elementCount: number, sparseTile?: number): TreeOutline {
  const writer = new TreeOutlineWriter();
  for (let depth = 0; depth <= 3; depth++)
    for (let i = 0; i < 8 ** depth; i++) {
      // Eight tiles of depth 3 share a parent, so `i >> 3` is the parent's place in depth 2. Place
      // 7 spans 20 to 40 on each axis, diagonally beside `lowest`.
      const isSparse = depth === 3 && i >> 3 === sparseTile;
      const node = writer.add(root, root, isSparse ? 1 : elementCount / 8 ** depth);
      if (depth < 3) writer.setKind(node, OutlineKind.Divided, 0xff);
    }
  return new TreeOutline(writer.finish());
}

const lowest = new Range3d(0, 0, 0, 20, 20, 20);
const highest = new Range3d(60, 60, 60, 80, 80, 80);
const above = Point3d.create(500, 500, 500);

// With 1e5 elements each eighth still passes for evenly full, about 195 against a least of 98, so
// that case fails on how much the elements cover.
test.each([
  ["behind crowds", 1e6, undefined, lowest, above, true],
  ["that the eye sees between two others", 1e6, 7, lowest, above, false],
  ["that the eye sees first", 1e6, undefined, highest, above, false],
  ["seen from the other side", 1e6, undefined, lowest, Point3d.create(-500, 10, 10), false],
  ["around the eye", 1e6, undefined, lowest, lowest.center, false],
  ["that an eye in the crowd sees from near", 1e6, undefined, lowest, Point3d.create(21, 10, 10), false],
  ["far behind others for an eye in the crowd", 1e6, undefined, lowest, Point3d.create(50, 10, 10), true],
  ["behind few elements", 1e5, undefined, lowest, above, false],
])("a tile is hidden only behind crowds: one %s", (_, elementCount, sparseTile, tile, eye, expected) => {
  const outline = outlineCube(elementCount, sparseTile);
  expect(isTileHidden(outline, root, tile, 2, findEyeSides(tile, eye))).toBe(expected);
});
