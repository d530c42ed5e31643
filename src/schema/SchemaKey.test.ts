/*
 * Checks how a full name splits into schema and item, how a schema key survives the way to text
 * and back, which found versions satisfy a wanted one, and which full names an item key accepts.
 * The checks work on bare keys, without a context or a schema.
 */
import { describe, expect, test } from "vitest";
import { EntoVersion } from "./EntoVersion.ts";
import { parseFullName, SchemaItemKey } from "./SchemaItemKey.ts";
import { SchemaKey, SchemaMatchType } from "./SchemaKey.ts";

describe("schema keys", () => {
  // A text that cannot be split comes back whole as the item name, with an empty schema name.
  test.each([
    ["Fundo:Element", "Fundo", "Element"],
    ["Element", "", "Element"],
    ["1Schema.Item", "", "1Schema.Item"],
    ["A.B.C", "", "A.B.C"],
    ["S.1.2.3.I", "S.1.2.3", "I"],
  ])("%s splits into its schema and item", (fullName, schemaName, itemName) => {
    expect(parseFullName(fullName)).toEqual([schemaName, itemName]);
  });

  test("a key reads back from both of its texts", () => {
    const key = new SchemaKey("Units", new EntoVersion(1, 0, 7));
    expect([key.toString(), key.toString(true)]).toEqual(["Units.1.0.7", "Units.01.00.07"]);
    for (const padded of [false, true])
      expect(SchemaKey.parseString(key.toString(padded)).matches(key, SchemaMatchType.Exact)).toBe(true);
    // The pattern asks for three numbers, and the error quotes the refused text.
    expect(() => SchemaKey.parseString("Units.1.0")).toThrow('"Units.1.0"');
  });

  test.each([
    ["1.0.7", true, true],
    ["1.0.8", false, true],
    ["1.0.6", false, false],
    ["1.1.7", false, false],
    ["2.0.7", false, false],
  ])("1.0.7 is wanted and %s is there", (found, isExact, isWriteCompatible) => {
    const wanted = SchemaKey.parseString("Units.1.0.7");
    const key = SchemaKey.parseString(`UNITS.${found}`);
    expect(wanted.matches(key)).toBe(true);
    expect(wanted.matches(key, SchemaMatchType.Exact)).toBe(isExact);
    // 1.0.8 will do because 7 <= 8, 1.0.6 fails because 7 > 6, and 1.1.7 already fails on its
    // write version.
    expect(wanted.matches(key, SchemaMatchType.LatestWriteCompatible)).toBe(isWriteCompatible);
  });

  test.each([
    ["S.I", true],
    ["s:i", true],
    ["S.1.0.7.I", true],
    ["S.1.0.7:I", true],
    ["S.01.00.07.I", false],
    ["S.1.0.8.I", false],
    ["SI", false],
    ["S.II", false],
    ["T.I", false],
  ])("%s names the item I of S 1.0.7: %s", (text, expected) => {
    const key = new SchemaItemKey("I", SchemaKey.parseString("S.1.0.7"));
    // The text may leave out the version, but one that is given has to be the key's own without
    // padding, so 01.00.07 is refused.
    expect(key.matchesFullName(text)).toBe(expected);
  });
});
