import { describe, expect, test } from "vitest";
import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { ClusterableArray } from "./ClusterableArray.ts";
import { GrowableBlockedArray } from "./GrowableBlockedArray.ts";
import { PackedNumbersWithIndex } from "./PackedPointsWithIndex.ts";
import { sortNearly } from "./sortNearly.ts";

const T = ClusterableArray.clusterTerminator;
const { invalidIndex } = PackedNumbersWithIndex;

describe("blocks", () => {
  test("grow by whole blocks and sort by their numbers, equal ones by index", () => {
    const blocks = new ClusterableArray(2, 0, 1);
    for (const [x, y] of [
      [2, 1],
      [1, 5],
      [2, 0],
      [1, 5],
    ])
      blocks.addDirect(x, y);
    blocks.ensureBlockCapacity(9, false);
    // Asking for less than there is must not shrink the capacity, which stays at 9.
    blocks.ensureBlockCapacity(5);
    expect([blocks.numBlocks, blocks.blockCapacity]).toEqual([4, 9]);
    expect([...blocks.sortIndicesLexical()]).toEqual([1, 3, 2, 0]);
    // Negating the comparison also turns round the order of equal blocks, so 3 now comes before 1.
    const downward = blocks.sortIndicesLexical((...block) => -GrowableBlockedArray.compareLexicalBlock(...block));
    expect([...downward]).toEqual([0, 2, 3, 1]);
    expect(blocks.distanceBetweenBlocks(0, 1)).toBe(Math.sqrt(17));
    // Position 0 is the sort key, so 2 is y, and the end 3 is exclusive: the distance is that from
    // 1 to 5.
    expect(blocks.distanceBetweenSubBlocks(0, 1, 2, 3)).toBe(4);
    expect([...new GrowableBlockedArray(3).sortIndicesLexical()]).toEqual([]);
  });

  test("hold coordinates, then extra values", () => {
    const blocks = new ClusterableArray(2, 3);
    blocks.addPoint2d(Point2d.create(1, 2), 10, 11, 12);
    const blocks3d = new ClusterableArray(3, 3);
    // The third extra value of a 3d point takes a path of its own, as `addDirect` has room for
    // only five numbers.
    blocks3d.addPoint3d(Point3d.create(1, 2, 3), 10, 11, 12);
    for (const array of [blocks, blocks3d])
      expect([0, 1, 2].map((i) => array.getExtraData(0, i))).toEqual([10, 11, 12]);
    expect(blocks.toJSON()).toEqual([[0, 0, [1, 2], 10, 11, 12]]);
  });
});

// Split evenly, a range up to 1e15 would give each of 200,001 numbers a share of about 5e9, and
// all but the last would fall together. As the numbers are 0.01 apart, a precision of 1e-6 leaves
// just one valid order.
test("one point that is far off keeps nobody from being sorted finely", () => {
  const count = 200_000;
  const numbers = Float64Array.from({ length: count + 1 }, (_, i) => (i < count ? i * 0.01 : 1e15));
  const { order, precision } = sortNearly(numbers, 1e-6);
  expect(precision).toBeLessThanOrEqual(1e-6);
  expect(order.every((index, i) => index === i)).toBe(true);
});

describe("cluster lists", () => {
  // Both tests share these blocks, which is fine because only the cluster lists are changed.
  const blocks = new ClusterableArray(1, 1);
  for (const extra of [5, 9, 7, 6]) blocks.addDirect(0, extra);

  test("give maps from blocks and clusters", () => {
    const clusters = Uint32Array.of(0, 2, T, 1, T);
    // Block 3 is in no cluster, so its entry is the terminator.
    expect([...blocks.createIndexBlockToClusterIndex(clusters)]).toEqual([0, 1, 0, T]);
    expect([...blocks.createIndexBlockToClusterStart(clusters)]).toEqual([0, 3, 0, T]);
    expect([...blocks.createIndexClusterToClusterStart(clusters)]).toEqual([0, 3]);
  });

  test("sort each cluster that is closed", () => {
    const clusters = Uint32Array.of(1, 2, 0, T, 3, T, 2, 0);
    // Counting starts at the coordinates, so with one coordinate 1 is the first extra value.
    // Blocks 1, 2 and 0 have 9, 7 and 5 there and are turned round; the last two have no
    // terminator after them and stay.
    blocks.sortSubsetsBySingleKey(clusters, 1);
    expect([...clusters]).toEqual([0, 2, 1, T, 3, T, 2, 0]);
  });
});

describe("values without repeats", () => {
  // In the first row 0.9 comes first in order and takes in 1 and 1.05, both within 0.2 of it, so
  // the value kept is 0.9 and no average. NaN is within reach of nothing, not even another NaN, so
  // each one stays.
  test.each([
    ["close ones", [5, 1, 5.05, 1.05, 0.9], [0.9, 5], [1, 0, 1, 0, 0]],
    ["none", [], [], []],
    ["all the same", [3, 3, 3], [3], [0, 0, 0]],
    ["not finite", [Number.NaN, 2, Infinity, 2, Number.NaN], [2, Number.NaN, Infinity, Number.NaN], [1, 0, 2, 0, 3]],
  ])("%s", (_, numbers, packed, oldToNew) => {
    const result = ClusterableArray.clusterNumberArray(numbers, 0.2);
    expect(result.packedNumbers).toEqual(packed);
    expect([...result.oldToNew]).toEqual(oldToNew);
  });

  test("are close to what they stand for, and far from each other", () => {
    const random = seededRandom(61);
    for (let round = 0; round < 60; round++) {
      const size = Math.abs(random.signed());
      const tolerance = size * random.between(0, 0.1);
      // Two points around the same grid place can differ by up to 1.2 times the tolerance in a
      // coordinate, so some pairs merge and others must not.
      const coordinate = () => (size * random.integer(-20, 20)) / 20 + tolerance * random.between(-0.6, 0.6);
      // A large offset makes the sort keys coarser through rounding, which the search has to allow
      // for.
      const offset = size * random.integer(0, 100);
      const points = Array.from({ length: 200 }, () =>
        Point3d.create(offset + coordinate(), coordinate(), coordinate() / 10),
      );
      const list = ClusterableArray.clusterPoint3dArray(points, tolerance);
      points.forEach((point, i) => {
        expect(point.distance(list.packedPoints[list.oldToNew[i]]), `round ${round}`).toBeLessThanOrEqual(tolerance);
      });
      const closest = Math.min(
        ...list.packedPoints.flatMap((a, i) => list.packedPoints.slice(i + 1).map((b) => a.distance(b))),
      );
      expect(closest, `round ${round}`).toBeGreaterThan(tolerance);

      // Both ways of storing points must give the same clusters in the same order.
      const packed = ClusterableArray.clusterGrowablePoint3dArray(GrowableXYZArray.create(points), tolerance);
      expect(packed.oldToNew).toEqual(list.oldToNew);
      expect(packed.growablePackedPoints.getPoint3dArray()).toEqual(list.packedPoints);
    }
  });

  test("in the plane", () => {
    const points = GrowableXYArray.create([
      [1, 1],
      [4, 4],
      [1, 1],
    ]);
    const { growablePackedPoints, oldToNew } = ClusterableArray.clusterGrowablePoint2dArray(points);
    expect(
      GrowableXYArray.isAlmostEqual(
        growablePackedPoints,
        GrowableXYArray.create([
          [1, 1],
          [4, 4],
        ]),
      ),
    ).toBe(true);
    expect([...oldToNew]).toEqual([0, 1, 0]);
  });

  test("update indices of the old ones", () => {
    const result = ClusterableArray.clusterNumberArray([7, 3, 7]);
    // The packed numbers are 3 and 7, so the old indices 2, 1 and 0 become 1, 0 and 1.
    const indices = [2, 1, 0];
    expect(result.updateIndices(indices)).toBe(true);
    expect(indices).toEqual([1, 0, 1]);
    // An index out of range makes the result false, yet the valid one beside it is still replaced.
    const unknown = [0, 3, -1];
    expect(result.updateIndices(unknown)).toBe(false);
    expect(unknown).toEqual([1, invalidIndex, invalidIndex]);
  });
});
