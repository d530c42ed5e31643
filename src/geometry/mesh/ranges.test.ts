/*
 * Checks spatial searches against brute force: random boxes go into a tree or a grid, and what a
 * search finds must match a plain scan over the same boxes. Searches over pairs of trees are
 * driven by small handlers that record the pairs they receive. The tests draw from one random
 * sequence, so their order, and which of them run, decides the boxes they see.
 */
import { expect, test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { GriddedRaggedRange2dSet } from "./GriddedRaggedRange2dSet.ts";
import { RangeTree } from "./RangeTree.ts";
import { RangeTreeNode, TwoTreeDistanceMinimizationSearchHandler } from "./RangeTreeNode.ts";

const random = seededRandom(2);

/**
 * The offset shifts x alone, so two sets can be kept apart along that axis.
 */
function createRanges(count: number, offset = 0): Range3d[] {
  return Array.from({ length: count }, () => {
    const low = Point3d.create(offset + random.between(0, 10), random.between(0, 10), random.between(0, 10));
    return Range3d.create(low, low.plusXYZ(random.next(), random.next(), random.next()));
  });
}

test.each([0, 1, 16, 17, 300, 5000])("finds the same among %i boxes as looking at each", (count) => {
  const ranges = createRanges(count);
  const tree = RangeTree.create(ranges);
  expect(tree.getRange().isNull).toBe(count === 0);
  for (const range of createRanges(20)) {
    const overlapping = ranges.flatMap((other, i) => (other.intersectsRange(range) ? [i] : []));
    // The scan yields ascending indices, while the tree promises no order. The comparator is
    // needed because a plain sort would put 10 before 9.
    expect(tree.findOverlapping(range).sort((a, b) => a - b)).toEqual(overlapping);
    const distances = ranges.map((other) => other.distanceToPoint(range.low)).sort((a, b) => a - b);
    // Distances are compared instead of indices, since boxes that contain the point tie at 0 and
    // may come in any order. The result isn't sorted here, so the nearest must come first.
    const nearest = tree.findNearest(range.low, 5).map((i) => ranges[i].distanceToPoint(range.low));
    expect(nearest).toEqual(distances.slice(0, 5).map((distance) => expect.closeTo(distance, 12)));
    // Asking for one more than there are leaves the distance limit of 1, which is inclusive, as
    // the only restriction.
    expect(tree.findNearest(range.low, count + 1, 1)).toHaveLength(distances.filter((d) => d <= 1).length);
  }
});

test("finds the closest pair of two trees without looking at all", () => {
  class Closest extends TwoTreeDistanceMinimizationSearchHandler<Range3d> {
    /**
     * Starts at infinity so that no pair is too far away before the first distance is known;
     * processed pairs then lower the bound that the search reads.
     */
    distance = Number.POSITIVE_INFINITY;
    calls = 0;

    getCurrentDistance(): number {
      return this.distance;
    }

    processAppDataPair(left: Range3d, right: Range3d): void {
      this.calls++;
      this.distance = Math.min(this.distance, left.distanceToRange(right));
    }
  }
  // The shift of 13 exceeds 11, the upper bound that the grid test relies on for coordinates, so
  // the sets don't touch and the smallest distance stays above 0.
  const [left, right] = [createRanges(400), createRanges(300, 13)];
  const [leftTree, rightTree] = [RangeTreeNode.create(left, left), RangeTreeNode.create(right, right)];
  if (!leftTree || !rightTree) throw new Error("no trees");
  const closest = new Closest();
  RangeTreeNode.searchTwoTrees(leftTree, rightTree, closest);
  const expected = Math.min(...left.flatMap((a) => right.map((b) => a.distanceToRange(b))));
  // Exact equality works because both minima come from the same call with its operands in the same
  // order.
  expect(closest.distance).toBe(expected);
  // There are 400 * 300 = 120,000 pairs, so at least two thirds must be skipped.
  expect(closest.calls).toBeLessThan(40_000);
});

test("offers each pair of items once, also those at inner nodes, until the handler ends the search", () => {
  // The nodes share one range, so ranges can't tell them apart: four items on the left and two on
  // the right give 8 pairs.
  const range = Range3d.create(Point3d.create());
  const node = (name: string, ...children: RangeTreeNode<string>[]) => new RangeTreeNode(range, name, children);
  const left = node("a", node("b", node("c")), node("d"));
  const right = node("A", node("B"));
  const find = (limit: number) => {
    const pairs: string[] = [];
    RangeTreeNode.searchTwoTrees(left, right, {
      getIsAborted: () => pairs.length >= limit,
      getXYOnly: () => false,
      isRangePairActive: () => true,
      processAppDataPair: (leftItem, rightItem) => pairs.push(leftItem + rightItem),
    });
    return pairs;
  };
  expect(find(99).sort()).toEqual(["aA", "aB", "bA", "bB", "cA", "cB", "dA", "dB"]);
  expect(find(3)).toHaveLength(3);
});

test("a grid of ranges finds the same as looking at each, and refuses what is too large", () => {
  const grid = new GriddedRaggedRange2dSet<number>(Range2d.createXYXY(0, 0, 11, 11), 9, 7);
  const ranges = createRanges(500).map(({ low, high }) => Range2d.createXYXY(low.x, low.y, high.x, high.y));
  for (const [i, range] of ranges.entries()) expect(grid.conditionalInsert(range, i)).toBe(true);
  // The refusals have different causes: a length of 4, an end at 11.5 beyond the grid's 11, and a
  // null range.
  expect(grid.conditionalInsert(Range2d.createXYXY(1, 1, 5, 2), 0)).toBe(false);
  expect(grid.conditionalInsert(Range2d.createXYXY(10.5, 1, 11.5, 2), 0)).toBe(false);
  expect(grid.conditionalInsert(Range2d.createNull(), 0)).toBe(false);
  for (const area of ranges.slice(0, 30)) {
    const found: number[] = [];
    const { x, y } = area.low;
    // `push` returns the new length, so the callback gives true and the search goes on to its end.
    expect(grid.searchXY(x, y, (_, tag) => found.push(tag) > 0)).toBe(true);
    expect(found.sort((a, b) => a - b)).toEqual(ranges.flatMap((range, i) => (range.containsXY(x, y) ? [i] : [])));
    found.length = 0;
    expect(grid.searchRange2d(area, (_, tag) => found.push(tag) > 0)).toBe(true);
    expect(found.sort((a, b) => a - b)).toEqual(ranges.flatMap((range, i) => (range.intersectsRange(area) ? [i] : [])));
    // The area is itself in the grid, so the callback is sure to be called, and its false must
    // come back as the result.
    expect(grid.searchRange2d(area, () => false)).toBe(false);
  }
  const total = Range2d.createNull();
  for (const range of ranges) total.extendRange(range);
  expect(grid.totalRange()).toEqual(total);
});
