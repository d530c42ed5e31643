/*
 * Checks how values are written, read and ordered, mostly in tables with a row for each case. The
 * converters are fetched by type name through TypeConverterManager, so the tables also check which
 * converter a name leads to. Enumerations have a test of their own because their labels need a
 * property, and points because constructPoint and getVectorLength aren't part of the common class.
 */
import { describe, expect, test } from "vitest";
import type { RawValue } from "#frontend/property/PropertyValue.ts";
import { Point2dTypeConverter, Point3dTypeConverter } from "./PointTypeConverters.ts";
import { TypeConverterManager } from "./TypeConverterManager.ts";

/**
 * The display text of a nested composite would be "[object Object]" here. The row that expects
 * "1-2" therefore passes only if the raw value of that part is converted.
 */
const part = (rawValue: RawValue, typeName = "int") => ({ rawValue, typeName, displayValue: String(rawValue) });

describe("converters", () => {
  // "2026-12-18" is read as midnight in UTC and written in UTC, so the time zone of the machine
  // doesn't matter; its language does. "of an app" is registered nowhere and gets the fallback.
  test.each<[typeName: string, value: RawValue | undefined, text: string]>([
    ["bool", false, "No"],
    ["boolean", "false", "No"],
    ["bool", "No", "No"],
    ["bool", "anything", "Yes"],
    ["bool", undefined, ""],
    ["double", 3, "3.0"],
    ["double", 0.125, "0.13"],
    ["double", -0.125, "-0.12"],
    ["double", "-", "0.0"],
    ["int", 2.5, "3"],
    ["int", "2.7", "2"],
    ["hex", "0x1a2b", "0x1A2B"],
    ["point3d", { x: 1, y: 2 }, "1.0, 2.0, 0.0"],
    ["datetime", "2026-12-18", "Dec 18, 2026"],
    ["composite", { separator: "-", parts: [part(1), part({ separator: "+", parts: [part(2)] }, "composite")] }, "1-2"],
    ["of an app", 12, "12"],
    ["of an app", undefined, ""],
  ])("a %s is written: %j", async (typeName, value, text) => {
    // Some converters return a text and others a promise; awaiting serves both.
    expect(await TypeConverterManager.getConverter(typeName).convertToString(value)).toBe(text);
  });

  // Undefined stands for a text that is refused. "1,2,3" is no number, and "01/02/2026" is another
  // day in another country. The row with "-0.4" also guards the sign, since toEqual tells -0 from
  // 0.
  test.each<[typeName: string, text: string, value: RawValue | undefined]>([
    ["bool", "yes", true],
    ["bool", "true enough", false],
    ["double", "12.5 m", 12.5],
    ["double", "1,234.5", 1234.5],
    ["double", "1e3", 1000],
    ["double", "\u22123", -3],
    ["double", "1,5", 1.5],
    ["double", "0,125 m", 0.125],
    ["double", "1,2,3", undefined],
    ["double", "12 or 13", undefined],
    ["double", "", undefined],
    ["int", "1,234", 1234],
    ["int", "-0.4", 0],
    ["hex", "1A", "0x1a"],
    ["hex", "0x0", undefined],
    ["point2d", "(1.5, 2)", { x: 1.5, y: 2 }],
    ["point2d", "(1,5; 2)", { x: 1.5, y: 2 }],
    ["point2d", "1, 2, 3", undefined],
    ["datetime", "01/02/2026", undefined],
  ])("a %s is read: %j", (typeName, text, value) => {
    expect(TypeConverterManager.getConverter(typeName).convertFromString(text)).toEqual(value);
  });

  // Values are listed from least to greatest. Among the ids, "0x9" before "0x10" fails if they are
  // compared as plain texts.
  test.each<[typeName: string, inOrder: readonly RawValue[]]>([
    ["bool", [false, true]],
    ["enum", ["9", "10"]],
    ["string", ["Wall 2", "Wall 10"]],
    ["hex", ["0x9", "0x10", "0x20000000001"]],
    ["navigation", ["0x9", "0x10"].map((id) => ({ className: "FundoCore:Model", id }))],
    ["datetime", ["2025-12-31", new Date("2026-01-01")]],
    [
      "composite",
      [
        { separator: "-", parts: [part(9)] },
        { separator: "-", parts: [part(9), part(1)] },
        { separator: "-", parts: [part(10)] },
      ],
    ],
  ])("%s values are ordered", (typeName, inOrder) => {
    const converter = TypeConverterManager.getConverter(typeName);
    // Sorting starts from the reversed order and is stable, so a comparison that finds all values
    // equal fails too. toReversed makes a copy, which keeps the expected list from being sorted
    // along with it.
    expect(inOrder.toReversed().sort((first, second) => converter.sortCompare(first, second))).toEqual(inOrder);
  });

  test("an enumeration value is shown by its label, also when the choices come later", async () => {
    const choices = [{ label: "One", value: 1 }];
    const property = { name: "size", displayLabel: "Size", typename: "enum" };
    // Takes the choices as a list or as a promise, the two forms that a property may give them in.
    const convert = (value: RawValue, given: typeof choices | Promise<typeof choices>) =>
      TypeConverterManager.getConverter("enum").convertPropertyToString(
        { ...property, enum: { choices: given } },
        value,
      );
    expect(await convert(1, Promise.resolve(choices))).toBe("One");
    // The only choice has the number 1, so the text "1" finds no label and is written as it is.
    expect(await convert("1", choices), "a text is another value").toBe("1");
  });

  // Texts count as numbers, and three numbers make no 2D point. The length is the root of 4 + 9 +
  // 36, which is 7.
  test("points are made of what has as many numbers", () => {
    expect(new Point2dTypeConverter().constructPoint(["1", "2"])).toEqual({ x: 1, y: 2 });
    expect(new Point2dTypeConverter().constructPoint([1, 2, 3])).toBeUndefined();
    expect(new Point3dTypeConverter().getVectorLength([2, 3, 6])).toBe(7);
  });
});
