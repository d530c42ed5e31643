/*
 * Pins down what each kind of value is bound as, how a range is laid out in bytes, and which
 * parameters are refused. The tests bind through the public methods and compare what `serialize`
 * returns, so they fix the keys as well: lists count from 1, and a skipped value leaves a gap.
 */
import { expect, test } from "vitest";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { QueryBinder } from "./QueryBinder.ts";
import { QueryParamType } from "./QueryParamType.ts";

test("values are bound as what they are", () => {
  const point = Point2d.create(1, 2);
  const values = [1, null, "a", true, new Uint8Array([1, 2]), point, ["0x20", "0x3"], [], { a: 1 }];
  // Entry 7 is built from the same ids in the opposite order, which gives an equal value because
  // ids are sorted when they are bound. An empty list counts as a list of ids.
  const expected = {
    1: { type: QueryParamType.Double, value: 1 },
    2: { type: QueryParamType.Null, value: null },
    3: { type: QueryParamType.String, value: "a" },
    4: { type: QueryParamType.Boolean, value: true },
    5: { type: QueryParamType.Blob, value: "AQI=" },
    6: { type: QueryParamType.Point2d, value: point },
    7: new QueryBinder().bindIdSet("ids", ["0x3", "0x20"]).serialize().ids,
    8: { type: QueryParamType.IdSet, value: "" },
    9: { type: QueryParamType.Struct, value: { a: 1 } },
  };
  expect(QueryBinder.from(values).serialize()).toEqual(expected);
  const { 2: _, ...withoutNull } = expected;
  expect(QueryBinder.fromSkippingNullish(values).serialize()).toEqual(withoutNull);
  // A list of length 2 whose first place is a hole. The hole is read as `undefined` and skipped,
  // yet "a" stays parameter 2.
  const withHole = Object.assign([], { 1: "a" });
  expect(Object.keys(QueryBinder.fromSkippingNullish(withHole).serialize())).toEqual(["2"]);
});

test("a range travels as the bytes of its corners", () => {
  const { value } = new QueryBinder()
    .bindRange3d("box", Range3d.create(Point3d.create(1, 2, 3), Point3d.create(4, 5, 6)))
    .serialize().box;
  const bytes = Buffer.from(String(value), "base64");
  // A double takes 8 bytes, so the 4 that starts the high corner is read at byte 24.
  expect(Array.from({ length: 6 }, (_, index) => bytes.readDoubleLE(index * 8))).toEqual([1, 2, 3, 4, 5, 6]);
});

test("faulty parameters are refused when they are bound", () => {
  for (const [bind, message] of [
    [(binder: QueryBinder) => binder.bindInt(0, 1), "expect index to be >= 1"],
    [(binder: QueryBinder) => binder.bindInt("1a", 1), "identifier specification"],
    [(binder: QueryBinder) => binder.bindInt("a", 1).bindInt("a", 1), "bound already"],
    [(binder: QueryBinder) => binder.bindIdSet("ids", ["0x1", "x"]), 'entry "x" for parameter "ids" is not a valid'],
    [() => QueryBinder.from([["x"]]), "unsupported type"],
  ] as const)
    expect(() => bind(new QueryBinder())).toThrow(message);
});
