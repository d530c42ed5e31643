/*
 * Checks how values become plain JSON data, and how nested data becomes pairs of a dotted path and
 * a value.
 */
import { expect, test } from "vitest";
import { getFlatEntries } from "./getFlatEntries.ts";
import { JsonUtils } from "./JsonUtils.ts";

test("toObject keeps what has a JSON form", () => {
  const value = {
    name: "a",
    action: () => {},
    list: [1, () => {}, null, "x"],
    date: new Date(0),
    nested: { flag: false, none: undefined },
  };
  // The strict comparison tells a member that is left out from one that is `undefined`, as
  // `toEqual` would not.
  expect(JsonUtils.toObject(value)).toStrictEqual({
    name: "a",
    list: [1, undefined, undefined, "x"],
    date: "1970-01-01T00:00:00.000Z",
    nested: { flag: false },
  });
  // `JSON.parse` makes `__proto__` an own member; a copy by assignment would inherit `isAdmin`
  // from it.
  const outside = JsonUtils.toObject(JSON.parse('{"__proto__": {"isAdmin": true}}'));
  expect(outside).not.toHaveProperty("isAdmin");
});

// In `[1, "x"]` the first member sets the type to number, so "x" splits the list into `m.0` and
// `m.1`; gaps set no type.
test.each<[string, unknown, unknown[]]>([
  [
    "paths",
    { a: { b: 1, c: [1, 2] }, d: {} },
    [
      ["a.b", 1],
      ["a.c", [1, 2]],
      ["d", []],
    ],
  ],
  [
    "a list of mixed types",
    { m: [1, "x"] },
    [
      ["m.0", 1],
      ["m.1", "x"],
    ],
  ],
  ["a list with gaps", { m: [null, "x", undefined] }, [["m", [null, "x", undefined]]]],
  ["a list of objects", [{ a: 1 }], [["0.a", 1]]],
  ["a date", { at: new Date(0) }, [["at", '"1970-01-01T00:00:00.000Z"']]],
])("flattens %s", (_, value, expected) => {
  expect([...getFlatEntries(value)]).toEqual(expected);
});
