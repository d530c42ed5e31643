import { expect, test } from "vitest";
import { computeChildTileRanges } from "#common/tile/childTiles.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { identityMatrix } from "#native/tiles/shapes/Shape.ts";
import { BoxIndex } from "./BoxIndex.ts";
import { measureSeen } from "./measureSeen.ts";
import { standForCrowd } from "./standIns.ts";

test.each([0.4, 0.7, 1.9])("few elements stand for many that are too small, and cover as much: %d m", (size) => {
  const count = 8000;
  const boxes = Float64Array.from({ length: 6 * count }, (_, i) => {
    const [box, value] = [Math.floor(i / 6), i % 6];
    return 5 * (Math.floor(box / 20 ** (value % 3)) % 20) + (value < 3 ? 0 : size);
  });
  const ids = Uint32Array.from({ length: 3 * count }, (_, i) => (i % 3 === 0 ? i / 3 + 1 : 0));
  const range = new Range3d(-1, -1, -1, 101, 101, 101);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const minSize = 2;
  const { scales, ownCount, leftOutSize } = BoxIndex.create(boxes, ids, [50, 50, 50]).select(
    range,
    minSize,
    count,
    children,
  );
  expect([ownCount, leftOutSize > 0]).toEqual([0, true]);
  expect(scales.length).toBeLessThan(0.95 * count);
  expect(scales.reduce((sum, scale) => sum + scale ** 2, 0) / count).toBeCloseTo(1, 0);
  // Each is about as large as what is just seen.
  expect(Math.max(...scales) * size).toBeLessThan(1.6 * minSize);
});

test("small ones are shown too where there isn't room for all that stand for others", () => {
  const count = 8000;
  const sizeOf = (box: number) => (box % 2 === 0 ? 1.8 : 0.9);
  const boxes = Float64Array.from({ length: 6 * count }, (_, i) => {
    const [box, value] = [Math.floor(i / 6), i % 6];
    return 5 * (Math.floor(box / 20 ** (value % 3)) % 20) + (value < 3 ? 0 : sizeOf(box));
  });
  const ids = Uint32Array.from({ length: 3 * count }, (_, i) => (i % 3 === 0 ? i / 3 : 0));
  const range = new Range3d(-1, -1, -1, 101, 101, 101);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const chosen = BoxIndex.create(boxes, ids, [50, 50, 50]).select(range, 2, 500, children);
  const smallCount = chosen.ids.filter((id, i) => i % 2 === 0 && id % 2 === 1).length;
  expect([chosen.scales.length, smallCount]).toEqual([expect.closeTo(500, -1), expect.closeTo(100, -1)]);
});

test.each([
  ["bars", [6, 0.3, 0.3]],
  ["slabs", [4, 4, 0.2]],
])("where there are too many %s, some of them cover as much as all", (_, sides) => {
  const count = 4000;
  const boxes = Float64Array.from({ length: 6 * count }, (_, i) => {
    const corner = i % 3 === 2 ? 0 : 7 * (Math.floor(Math.floor(i / 6) / 64 ** (i % 3)) % 64);
    return i % 6 < 3 ? corner : corner + sides[i % 3];
  });
  const ids = Uint32Array.from({ length: 3 * count }, (_, i) => (i % 3 === 0 ? i / 3 + 1 : 0));
  const range = new Range3d(-1, -1, -1, 450, 450, 450);
  const chosen = BoxIndex.create(boxes, ids, [0, 0, 0]).select(range, 1, count / 4, []);
  expect(chosen.shownShare).toBeLessThan(0.5);
  expect(chosen.crowds.length).toBeLessThanOrEqual(count / 4);

  const [x, y, z] = sides;
  const element = {
    id: { lower: 1, upper: 0 },
    category: { lower: 1, upper: 0 },
    range: new Range3d(0, 0, 0, x, y, z),
    matrix: identityMatrix,
    content: { bodies: [], parts: [], unreadable: [] },
  };
  const shown = chosen.crowds.reduce((sum, crowd) => {
    const { range } = standForCrowd(element, crowd);
    return sum + range.xLength() * range.yLength();
  }, 0);
  expect(shown / (count * x * y)).toBeGreaterThan(0.5);
  expect(shown / (count * x * y)).toBeLessThan(1.3);
});

test("counts the boxes in a range that are large enough", () => {
  const count = 3000;
  const boxes = Float64Array.from({ length: 6 * count }, (_, i) => {
    const box = Math.floor(i / 6);
    return (((7 + 4 * (i % 3)) * box) % 101) + (i % 6 < 3 ? 0 : (((5 + (i % 3)) * box) % 37) / 8);
  });
  const ids = Uint32Array.from({ length: 3 * count }, (_, i) => (i % 3 === 0 ? i / 3 : 0));
  const index = BoxIndex.create(boxes, ids, [0, 0, 0]);
  const high = 40.5;
  for (const minSize of [0.3, 1, 2.1, 4.3, 9]) {
    const expected = Array.from({ length: count }, (_, box) => boxes.subarray(6 * box, 6 * box + 6)).filter(
      (box) => box.subarray(0, 3).every((low) => low <= high) && [0, 1, 2].some((i) => box[i + 3] - box[i] >= minSize),
    );
    expect(index.countLarge(new Range3d(-1, -1, -1, high, high, high), minSize)).toBe(expected.length);
  }
});

test("what stands below or between others hardly stands for them", () => {
  // 30 x 30 stacks of five boxes each, one beside the other.
  const boxes = Float64Array.from({ length: 6 * 4500 }, (_, i) => {
    const box = Math.floor(i / 6);
    const corner = [12.5 * (Math.floor(box / 5) % 30), 2.6 * Math.floor(box / 150), 2.6 * (box % 5)][i % 3];
    return corner + (i % 6 < 3 ? 0 : [12, 2.5, 2.6][i % 3]);
  });
  const ids = Uint32Array.from({ length: 3 * 4500 }, (_, i) => (i % 3 === 0 ? i / 3 : 0));
  const range = new Range3d(-1, -1, -1, 400, 100, 14);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const { ids: chosen } = BoxIndex.create(boxes, ids, [0, 0, 0]).select(range, 20, 1000, children);
  const levels = chosen.filter((_, i) => i % 2 === 0).map((id) => id % 5);
  expect(levels.filter((level) => level === 4).length / levels.length).toBeGreaterThan(0.3);
});

test("of a dense crowd, a tile shows what is seen from outside, and little of what lies deep within", () => {
  const side = 24;
  const depthOf = (box: number) => {
    const place = [box % side, Math.floor(box / side) % side, Math.floor(box / side ** 2)];
    return Math.min(...place.map((value) => Math.min(value, side - 1 - value)));
  };
  const boxes = Float64Array.from({ length: 6 * side ** 3 }, (_, i) => {
    const place = Math.floor(Math.floor(i / 6) / side ** (i % 3)) % side;
    return place + (i % 6 < 3 ? 0 : 0.95);
  });
  const ids = Uint32Array.from({ length: 3 * side ** 3 }, (_, i) => (i % 3 === 0 ? i / 3 : 0));
  const range = new Range3d(-1, -1, -1, 25, 25, 25);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const index = BoxIndex.create(boxes, ids, [0, 0, 0]);
  const { ids: chosen, hidesSome } = index.select(range, 0.5, side ** 3, children, true);
  const countFrom = (depth: number) => chosen.filter((id, i) => i % 2 === 0 && depthOf(id) >= depth).length;
  const isOutermost = (_: unknown, box: number) => depthOf(box) === 0 && box >= side ** 2;
  expect(hidesSome).toBe(true);
  // All but those below, which few people see.
  expect(chosen.filter((id, i) => i % 2 === 0 && isOutermost(undefined, id)).length).toBe(
    Array.from({ length: side ** 3 }).filter(isOutermost).length,
  );
  expect(countFrom(7) / (side - 14) ** 3).toBeLessThan(0.1);
  expect(index.select(range, 0.5, side ** 3, children).ids).toHaveLength(2 * side ** 3);
});

test("plates without a height stay before short bars, and all are shown where there is just enough room", () => {
  const count = 4000;
  const sidesOf = (box: number) => (box === 0 ? [1e-4, 1e-4, 0] : box % 10 === 0 ? [6, 6, 0] : [0.8, 0.01, 0]);
  const boxes = Float64Array.from({ length: 6 * count }, (_, i) => {
    const box = Math.floor(i / 6);
    const corner = i % 3 === 2 ? 0 : 7 * (Math.floor(box / 64 ** (i % 3)) % 64);
    return corner + (i % 6 < 3 ? 0 : sidesOf(box)[i % 3]);
  });
  const ids = Uint32Array.from({ length: 3 * count }, (_, i) => (i % 3 === 0 ? i / 3 : 0));
  const range = new Range3d(-1, -1, -1, 450, 450, 450);
  const children = computeChildTileRanges({ range }, { is2d: false }).map((child) => child.range);
  const index = BoxIndex.create(boxes, ids, [0, 0, 0]);
  const few = index.select(range, 0.7, 1300, children);
  expect(few.ids.filter((id, i) => i % 2 === 0 && id % 10 === 0)).toHaveLength(count / 10 - 1);
  const { ownCount, leftOutSize } = index.select(range, 0.7, count - 1, children);
  expect([ownCount, leftOutSize]).toEqual([count - 1, 0.7]);
});

test("neighbours of the same height don't hide each other", () => {
  const corners = Array.from({ length: 1600 }, (_, i) => [500 + (i % 40), 500 + Math.floor(i / 40), 123.456]);
  const site = [0, 0, 0, 1, 1, 1, 1000, 1000, 0, 1001, 1001, 1];
  const boxes = corners.flatMap((corner) => [...corner, ...corner.map((value) => value + 1)]);
  expect(new Set(measureSeen(Float64Array.from([...site, ...boxes])))).toEqual(new Set([1]));
});
