/*
 * Checks the 2D rectangle with ranges reduced to four plain numbers, so that they compare with
 * literals. The tables cover reading, intersecting and uniting with ordinary, touching and null
 * input; the later tests cover corner order, transformed points, distance and local coordinates.
 * One rectangle, 2 wide and 1 high, is shared by the tests, which must leave it unchanged.
 */
import { describe, expect, test } from "vitest";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Range2d } from "./Range2d.ts";

/**
 * A null range becomes undefined, whatever numbers its crossed corners hold.
 */
const ends = (range: Range2d) => (range.isNull ? undefined : [range.xLow, range.yLow, range.xHigh, range.yHigh]);
const box = Range2d.createXYXY(0, 0, 2, 1);

describe("Range2d", () => {
  test.each([
    ["corners in the wrong order", { low: [4, 5], high: [1, 2] }, [1, 2, 4, 5]],
    ["points", [{ x: 1, y: 5 }, [3, 2]], [1, 2, 3, 5]],
    ["no points", [], undefined],
    ["nothing", undefined, undefined],
    ["text", "low", [0, 0, 0, 0]],
    ["a null rectangle", JSON.parse(JSON.stringify(Range2d.createNull())), undefined],
  ])("from JSON: %s", (_, json, expected) => {
    const range = Range2d.fromJSON(json as never);
    expect(ends(range)).toEqual(expected);
    expect(ends(Range2d.fromJSON(JSON.parse(JSON.stringify(range))))).toEqual(expected);
  });

  test.each([
    ["overlap", [1, 0, 5, 5], [1, 0, 2, 1], [0, 0, 5, 5]],
    ["touch", [2, 0, 5, 5], [2, 0, 2, 1], [0, 0, 5, 5]],
    ["apart", [3, 0, 5, 5], undefined, [0, 0, 5, 5]],
    ["null", undefined, undefined, [0, 0, 2, 1]],
  ])("common part and union: %s", (_, other, common, union) => {
    const range = other ? Range2d.createXYXY(other[0], other[1], other[2], other[3]) : Range2d.createNull();
    expect(ends(box.intersect(range))).toEqual(common);
    expect(ends(range.intersect(box))).toEqual(common);
    expect(ends(range.union(box))).toEqual(union);
    // Here the range is argument and result at once, so union has to read both inputs before it
    // writes.
    expect(ends(box.union(range, range))).toEqual(union);
  });

  test("goes round its corners counterclockwise, or lists them with x varying fastest", () => {
    const loop = box.corners3d(true, 5).map((corner) => corner.toArray().join());
    expect(loop).toEqual(["0,0,5", "2,0,5", "2,1,5", "0,1,5", "0,0,5"]);
    expect(box.corners3d().map((corner) => corner.toArray().join())).toEqual(["0,0,0", "2,0,0", "0,1,0", "2,1,0"]);
  });

  test("grows by transformed points, whatever their height becomes", () => {
    const range = Range2d.createNull();
    const transform = Transform.createRowValues(1, 2, 3, 10, 4, 5, 6, 20, 7, 8, 9, 30);
    // The third row and column play no part: (1, 2) maps to 10 + 1 + 4 = 15 and 20 + 4 + 10 = 34.
    range.extendTransformedXY(transform, 0, 0);
    range.extendTransformedXY(transform, 1, 2);
    expect(ends(range)).toEqual([10, 20, 15, 34]);
  });

  test("knows where points are", () => {
    // The gaps are 5 − 2 = 3 and 5 − 1 = 4, hence 5.
    expect(box.distanceToPoint({ x: 5, y: 5 })).toBe(5);
    expect(box.worldToLocal({ x: 1, y: 2 })?.toJSON()).toEqual([0.5, 2]);
    expect(Range2d.createXYXY(0, 1, 2, 1).worldToLocal({ x: 1, y: 1 })).toBeUndefined();
  });
});
