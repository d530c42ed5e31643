/*
 * Checks outlines against a plain search through all boxes. The first test walks down from the
 * root and compares, for each child of a divided tile, whether it is there and what range its
 * content has; the second bounds the size of an outline for boxes that no division can separate.
 */
import { expect, test } from "vitest";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import { noNode, OutlineKind, rootNode, TreeOutline } from "#common/tile/TreeOutline.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { outlineTree } from "./outlineTree.ts";

/** Boxes that stand closer together towards one corner, a few of them large. */
function makeBoxes(count: number, is2d: boolean): Float64Array {
  let state = 7;
  const random = () => {
    // `Math.imul` keeps the low 32 bits exact, and the mask leaves a number that isn't negative.
    // The fixed start gives the same boxes in each run.
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff;
    return state / 0x7fffffff;
  };
  const boxes = new Float64Array(6 * count);
  for (let i = 0; i < boxes.length; i += 6) {
    const size = i % 60 === 0 ? 30 : 0.5;
    for (let axis = 0; axis < (is2d ? 2 : 3); axis++) {
      // The third power crowds boxes towards 0: 0.5 becomes 11.25 rather than 45.
      boxes[i + axis] = 90 * random() ** 3;
      boxes[i + axis + 3] = boxes[i + axis] + size * random();
    }
  }
  return boxes;
}

const contains = (outer: Range3d, inner: Range3d) => outer.containsPoint(inner.low) && outer.containsPoint(inner.high);

test.each([
  ["3D", false],
  ["2D", true],
])("an outline has the tiles that show something, and where: %s", (_, is2d) => {
  const boxes = makeBoxes(3000, is2d);
  const root = is2d ? new Range3d(-1, -1, -1, 130, 70, 1) : new Range3d(-1, -1, -1, 130, 130, 60);
  const outline = new TreeOutline(outlineTree(boxes, new Float32Array(boxes.length / 6).fill(1), root, is2d));
  let dividedCount = 0;
  const check = (node: number, range: Range3d) => {
    if (outline.getKind(node) !== OutlineKind.Divided) return;
    dividedCount++;
    for (const [index, { range: child, isEmpty }] of computeChildTileRanges(
      { range, emptySubRangeMask: outline.getEmptySubRangeMask(node) },
      { is2d },
    ).entries()) {
      // The bits of the index are the halves along each axis: in 3D, 5 is i = 1, j = 0, k = 1.
      const [i, j, k] = is2d ? [index >> 1, index & 1, 0] : [index >> 2, (index >> 1) & 1, index & 1];
      const found = outline.findChild(node, i, j, k);
      const shown = new Range3d();
      for (let at = 0; at < boxes.length; at += 6) {
        const [lowX, lowY, lowZ, highX, highY, highZ] = boxes.subarray(at, at + 6);
        shown.extendRange(new Range3d(lowX, lowY, lowZ, highX, highY, highZ).intersect(child));
      }
      expect([found === noNode, isEmpty]).toEqual([shown.isNull, shown.isNull]);
      if (found === noNode) continue;
      const contentRange = outline.readContentRange(found, child);
      // A stored range may be a little larger than what is shown, but never smaller, so `shown` is
      // only enlarged after the first comparison.
      const slack = child.diagonal().magnitude() / 250;
      contentRange.expandInPlace(1e-9);
      expect(contains(contentRange, shown)).toBe(true);
      shown.expandInPlace(slack);
      expect(contains(shown, contentRange)).toBe(true);
      check(found, child);
    }
  };
  check(rootNode, root);
  // Without this, an outline that never divides its root would pass unchecked.
  expect(dividedCount).toBeGreaterThan(5);
});

test("elements that all lie in one place don't make an outline endless", () => {
  const boxes = Float64Array.from({ length: 6 * 20_000 }, (_, i) => (i % 6 < 3 ? 10 : 10.1));
  const root = new Range3d(0, 0, 0, 16, 16, 16);
  expect(outlineTree(boxes, new Float32Array(boxes.length / 6).fill(1), root, false).length).toBeLessThan(100_000);
});
