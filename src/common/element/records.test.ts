/*
 * Checks that placements and element references read from JSON work out the right values, and that
 * missing or unreadable input ends in an invalid object or the id "0" instead of an exception.
 */
import { describe, expect, test } from "vitest";
import { Code } from "./Code.ts";
import { Placement2d } from "./Placement2d.ts";
import { Placement3d } from "./Placement3d.ts";
import { RelatedElement } from "./RelatedElement.ts";

describe("Placement", () => {
  test("a turned and moved element has the box around its corners in the world", () => {
    const placement = Placement3d.fromJSON({
      origin: [10, 0, 0],
      angles: { yaw: 90 },
      bbox: { low: [0, 0, 0], high: [4, 1, 2] },
    });
    // The 90 degree yaw turns the box's x side of 4 along y and its y side of 1 along negative x,
    // so from the origin at x = 10 it covers x 9 to 10 and y 0 to 4.
    const range = placement.calculateRange();
    expect(range.isAlmostEqual({ low: { x: 9, y: 0, z: 0 }, high: { x: 10, y: 4, z: 2 } })).toBe(true);
    expect(Placement3d.fromJSON(placement.toJSON()).toJSON()).toEqual(placement.toJSON());

    const flat = Placement2d.fromJSON({ origin: [10, 0], angle: 90, bbox: { low: [0, 0], high: [4, 1] } });
    expect(flat.calculateRange().isAlmostEqual({ low: { x: 9, y: 0, z: 0 }, high: { x: 10, y: 4, z: 0 } })).toBe(true);
  });

  test("without a record there is no size, and none comes back from JSON", () => {
    for (const placement of [Placement3d.fromJSON(), Placement2d.fromJSON()]) {
      expect(placement.isValid).toBe(false);
      expect(placement.calculateRange().isNull).toBe(true);
      expect(placement.toJSON()).not.toHaveProperty("bbox");
    }
  });
});

test("what can't be read as an id makes a code or a reference invalid", () => {
  expect(Code.fromJSON({ spec: "0x1c", scope: "none", value: "A1" }).isValid).toBe(false);
  expect(Code.createEmpty().isValid).toBe(true);
  expect(RelatedElement.idFromJson({ id: "0x1C" })).toBe(RelatedElement.idFromJson("0x1c"));
  // A record without `id` is itself read as the id, whatever its other fields hold, and so gives
  // "0".
  expect(RelatedElement.idFromJson({ name: "0x1c" })).toBe("0");
  expect(RelatedElement.none.toJSON()).toEqual({ id: "0" });
});
