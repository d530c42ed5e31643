/*
 * Streams small nested inputs through `VariantPointDataStream.streamXYZ` into one collector per
 * test and compares what the collector gives back. The cases cover the nesting, the splitting into
 * chains, the range and the segments. Points are turned into short strings where possible, so that
 * order and nesting can be read from the expected values. The collectors keep state between calls,
 * so each test makes its own.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { pointsFromText, pointsToText } from "#geometry/testing/pointsFromText.ts";
import { PointStreamGrowableXYZArrayCollector } from "./PointStreamGrowableXYZArrayCollector.ts";
import { PointStreamRangeCollector } from "./PointStreamRangeCollector.ts";
import { PointStreamXYZXYZHandlerBase } from "./PointStreamXYZXYZHandlerBase.ts";
import { PointStringDeepXYZArrayCollector } from "./PointStringDeepXYZArrayCollector.ts";
import { VariantPointDataStream } from "./VariantPointDataStream.ts";

const path = pointsFromText("1,2,3 4,5,6");
const packed = GrowableXYZArray.create(path);

describe("VariantPointDataStream", () => {
  // Each row holds a title, the data and the expected nesting. A coordinate left out is expected
  // as 0, and a point beside an array as a list of its own.
  test.each<[string, MultiLineStringDataVariant, unknown]>([
    ["a path", path, ["1,2,3", "4,5,6"]],
    [
      "number arrays",
      [
        [1, 2],
        [3, 4, 5],
      ],
      ["1,2,0", "3,4,5"],
    ],
    ["packed points", packed, ["1,2,3", "4,5,6"]],
    ["several paths", [path, packed, []], [["1,2,3", "4,5,6"], ["1,2,3", "4,5,6"], []]],
    ["deeper ones, and a point on its own", [[path], { x: 7, y: 8 }], [[["1,2,3", "4,5,6"]], ["7,8,0"]]],
    ["nothing", [], []],
  ])("keeps the nesting of %s", (_, data, expected) => {
    // Joins the three coordinates with commas, so (1, 2, 0) becomes "1,2,0".
    const collector = new PointStringDeepXYZArrayCollector((...xyz) => xyz.join());
    VariantPointDataStream.streamXYZ(data, collector);
    expect(collector.claimResult()).toEqual(expected);
  });

  test("collects every path that has points, once", () => {
    const collector = new PointStreamGrowableXYZArrayCollector();
    VariantPointDataStream.streamXYZ([[path], [], path.slice(1)], collector);
    // The outer chains and the empty one receive no points of their own and so leave no array.
    expect(collector.claimArrayOfGrowableXYZArray()?.map(pointsToText)).toEqual(["1,2,3 4,5,6", "4,5,6"]);
    expect(collector.claimArrayOfGrowableXYZArray()).toBeUndefined();
  });

  test("extends a range by moved points", () => {
    const range = Range3d.create(Point3d.createZero());
    const collector = new PointStreamRangeCollector(Transform.createTranslationXYZ(1, 1, 1), range);
    VariantPointDataStream.streamXYZ([path], collector);
    // The very object passed in comes back, not a copy.
    expect(collector.claimResult()).toBe(range);
    // The points move to (2, 3, 4) and (5, 6, 7); the low corner stays at the origin, which the
    // range held before.
    expect(range).toEqual(Range3d.create(Point3d.createZero(), Point3d.create(5, 6, 7)));
    // The first claim let go of the range, so the second gives a new, empty one.
    expect(collector.claimResult().isNull).toBe(true);
  });

  test("pairs the points of each path, not across paths", () => {
    const pairs: string[] = [];
    class Pairs extends PointStreamXYZXYZHandlerBase {
      override handleXYZXYZ(x0: number, _y0: number, _z0: number, x1: number): void {
        pairs.push(`${x0}-${x1}`);
      }
    }
    VariantPointDataStream.streamXYZ([pointsFromText("1,0 2,0 3,0"), pointsFromText("4,0 5,0")], new Pairs());
    // Only the x values are recorded; a "3-4" would be a segment across two paths.
    expect(pairs).toEqual(["1-2", "2-3", "4-5"]);
  });
});
