/*
 * Checks how nested loops are sorted into outer boundaries and holes, and how a point inside a
 * polygon is found. Loops go through `assignParentsAndDepth` first, since `assembleLoopSets`
 * builds on the parents it sets. The interior point tests use `PolygonCarrier` directly, with
 * edges and shapes that leave little or no room inside.
 */
import { describe, expect, test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonCarrier } from "#geometry/polygons/PolygonCarrier.ts";
import { pointsFromText } from "#geometry/testing/pointsFromText.ts";
import { SortablePolygon } from "./SortablePolygon.ts";

const polygon = (text: string) => GrowableXYZArray.create(pointsFromText(text));
/** A square from its low corner, counterclockwise. */
const square = (low: number, size: number) =>
  polygon(`${low},${low} ${low + size},${low} ${low + size},${low + size} ${low},${low + size}`);

describe("SortablePolygon", () => {
  test("finds parents, and holes and what lies in them, in any order and direction", () => {
    const loops = [square(3, 1), square(0, 10), square(1, 7), square(20, 2), square(2, 4), square(8.5, 1)];
    loops[2].reverseInPlace();
    const entries = loops.map((loop) => new SortablePolygon(loop, loop.getRange()));
    SortablePolygon.assignParentsAndDepth(entries);
    // The entries are now sorted in place by falling area, and parents are indices in that new
    // order. The reversed loop still has the key 49. The square of area 1 at 3 lies in all of 100,
    // 49 and 16, but its parent is the smallest, at index 2.
    expect(entries.map(({ sortKey, parentIndex }) => [sortKey, parentIndex])).toEqual([
      [100, undefined],
      [49, 0],
      [16, 1],
      [4, undefined],
      [1, 2],
      [1, 0],
    ]);
    const sets = SortablePolygon.assembleLoopSets(entries);
    // Each set is an outer loop with its direct holes. The loop of 16 lies in the hole of 49, so
    // it starts a set of its own.
    expect(sets.map((set) => set.map((entry) => entries.indexOf(entry)))).toEqual([[0, 1, 5], [2, 4], [3]]);
    expect(entries.map(({ isHole }) => isHole)).toEqual([false, true, false, false, true, true]);
  });

  test("looks for the inside on the right side of an edge", () => {
    const ray = () => Ray3d.create(Point3d.create(1, 0, 5), Vector3d.create(3, 0, 4));
    expect(new PolygonCarrier(square(0, 2)).constructInteriorPoint(ray())?.y).toBeGreaterThan(0);
    expect(new PolygonCarrier(polygon("0,0 2,0 2,-2 0,-2")).constructInteriorPoint(ray())?.y).toBeLessThan(0);
    // Without an xy part, the direction gives no side to look on.
    const upwards = Ray3d.create(Point3d.create(1, 0, 0), Vector3d.unitZ());
    expect(new PolygonCarrier(square(0, 2)).constructInteriorPoint(upwards)).toBeUndefined();
  });

  test.each([
    ["a comb, mostly outside", "0,0 9,0 9,8 8,8 8,1 5,1 5,8 4,8 4,1 1,1 1,8 0,8", true],
    ["a sliver", "0,0 1000,0 1000,.000001", true],
    ["repeated points", "0,0 0,0 0,0 0,0 0,0 0,0 4,0 0,4", true],
    ["a line", "0,0 4,0 2,0", false],
    ["nothing", "", false],
  ])("finds a point inside %s", (_, text, isFound) => {
    const carrier = new PolygonCarrier(polygon(text));
    const point = carrier.getAnyInteriorPoint();
    // A missing point stays `undefined`, while 1 means strictly inside.
    expect(point && carrier.classifyPointXY(point)).toBe(isFound ? 1 : undefined);
  });
});
