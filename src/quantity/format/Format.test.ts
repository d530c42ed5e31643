/*
 * Checks how format JSON becomes a `Format`, which JSON is refused and with what message, and what
 * copies and written JSON contain. The tests after the `describe` block cover the error number of
 * an unknown type and the splitting of format strings. Most formats are built by `create`, with
 * one units provider shared by all tests, and `fromFile` lets through values that the type checker
 * would refuse.
 */
import { describe, expect, test } from "vitest";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { Format } from "./Format.ts";
import type { FormatProps } from "./FormatProps.ts";
import { FormatTraits } from "./FormatTraits.ts";
import { FormatType, parseFormatType } from "./FormatType.ts";
import { getItemNamesFromFormatString, type PresentationFormat, parseFormatString } from "./parseFormatString.ts";
import { resolveFormatProps, resolveFormatPropsSync } from "./resolveFormatProps.ts";

const provider = new BasicUnitsProvider();
/**
 * The fixed name "F" is part of the messages expected below.
 */
const create = (props: FormatProps) => Format.createFromJSON("F", provider, props);

/** Format JSON as a file may hold it, with values of any type. */
const fromFile = (json: object): FormatProps => JSON.parse(JSON.stringify(json));

describe("Format", () => {
  test("reads names in any case, and traits with any separator", async () => {
    // Mixes the three separators, bar, semicolon and comma, in one text.
    const format = await create({
      type: "deCIMAL",
      formatTraits: "TrailZeroes|keepSingleZero;SHOWUNITLABEL,use1000Separator",
      showSignOption: "signalways",
    });
    expect(format.type).toBe(FormatType.Decimal);
    // The parsed setting has the enumeration's spelling, not that of the JSON.
    expect(format.showSignOption).toBe("SignAlways");
    expect(format.formatTraits).toBe(
      FormatTraits.TrailZeroes |
        FormatTraits.KeepSingleZero |
        FormatTraits.ShowUnitLabel |
        FormatTraits.Use1000Separator,
    );
  });

  const invalid = (attribute: string) => `The Format F has an invalid '${attribute}' attribute.`;
  // `units("FT", "IN")` gives `{ units: [{ name: "Units.FT" }, { name: "Units.IN" }] }`.
  const units = (...names: string[]) => ({ units: names.map((name) => ({ name: `Units.${name}` })) });
  // The rows fail at different steps: some while units are resolved, others in the constructor's
  // checks. 13 is just beyond the 12 decimals that the next table accepts.
  test.each<[what: string, json: object, message: string]>([
    ["no type", {}, invalid("type")],
    ["a blank before the type", { type: " decimal" }, invalid("type")],
    ["a blank between traits", { type: "Decimal", formatTraits: "trailZeroes, zeroEmpty" }, invalid("formatTraits")],
    ["empty traits", { type: "Decimal", formatTraits: "" }, invalid("formatTraits")],
    ["traits that are null", { type: "Decimal", formatTraits: null }, invalid("formatTraits")],
    ["units that are no list", { type: "Decimal", composite: { units: {} } }, invalid("composite")],
    ["a unit that is null", { type: "Decimal", composite: { units: [null] } }, invalid("composite")],
    ["13 decimals", { type: "Decimal", precision: 13 }, invalid("precision")],
    ["a precision as text", { type: "Decimal", precision: "4" }, invalid("precision")],
    ["thirds", { type: "Fractional", precision: 3 }, invalid("precision")],
    ["13 in a ratio", { type: "Ratio", precision: 13 }, invalid("precision")],
    ["a width as text", { type: "Decimal", minWidth: "2" }, invalid("minWidth")],
    [
      "an unknown unit",
      { type: "Decimal", composite: units("FT2") },
      "Invalid unit name 'Units.FT2' for composite in Format 'F'.",
    ],
    [
      "a unit that is a number",
      { type: "Azimuth", revolutionUnit: 1 },
      "The Format F has an invalid 'revolutionUnit' attribute. It should be of type 'string'.",
    ],
    [
      "no full turn",
      { type: "Bearing" },
      "The Format F is 'Azimuth' or 'Bearing' type therefore the attribute 'revolutionUnit' is required.",
    ],
    [
      "a base without its unit",
      { type: "Azimuth", revolutionUnit: "Units.REVOLUTION", azimuthBase: 0 },
      "The Format F has an 'azimuthBase' attribute therefore the attribute 'azimuthBaseUnit' is required.",
    ],
    [
      "a ratio of a length and an area",
      { type: "Ratio", composite: units("M", "SQ_M") },
      "The Format F has 2-unit composite with different phenomena. Both units must have the same phenomenon. Found 'Units.LENGTH' and 'Units.AREA'.",
    ],
  ])("refuses %s", async (_, json, message) => {
    // `create` is async, so what the constructor throws also arrives as a rejection. `toThrow`
    // with a text looks for it anywhere in the message.
    await expect(create(fromFile(json))).rejects.toThrow(message);
  });

  // 16 is more than the 12 decimals allowed, so a ratio must take denominators too. 13 is neither,
  // and is refused above.
  test.each([
    ["Ratio", 8],
    ["Ratio", 16],
    ["Decimal", 12],
    ["Fractional", 256],
  ])("%s takes the precision %d", async (type, precision) => {
    expect((await create({ type, precision })).precision).toBe(precision);
  });

  test("finds units at once as well as later, and looks at those of directions only in directions", async () => {
    // The 5 is no unit name and would be refused in an azimuth, as the 1 is above. In a decimal
    // format both resolvers have to pass over it.
    const props = fromFile({ type: "Decimal", revolutionUnit: 5, composite: units("FT", "IN") });
    expect(resolveFormatPropsSync("F", provider, props)).toEqual(await resolveFormatProps("F", provider, props));
  });

  test("writes the JSON that it was read from", async () => {
    const props: FormatProps = {
      type: "azimuth",
      precision: 1,
      formatTraits: ["showUnitLabel"],
      azimuthBase: 90,
      azimuthBaseUnit: "Units.ARC_DEG",
      revolutionUnit: "Units.REVOLUTION",
      composite: { includeZero: false, units: [{ name: "Units.ARC_DEG", label: "d" }, { name: "Units.ARC_MINUTE" }] },
    };
    // The lower-case "azimuth" comes back as it was, because `toJSON` writes the props and not the
    // parsed fields. Units were replaced by objects in between and have to become names again.
    expect((await create(props)).toJSON()).toEqual(props);
  });

  test("a copy has the changes and all the rest", async () => {
    const format = await create({
      type: "Fractional",
      precision: 64,
      formatTraits: "showUnitLabel",
      composite: units("FT", "IN"),
    });
    const copy = format.clone({ type: FormatType.Decimal, traits: FormatTraits.ZeroEmpty, showOnlyPrimaryUnit: true });
    // 64 is a denominator that decimals can't have, so the copy's JSON has no precision. The new
    // traits replace the old ones instead of joining them, and of feet and inches only feet
    // remain.
    expect(copy.toJSON()).toEqual({ type: "Decimal", formatTraits: ["zeroEmpty"], composite: units("FT") });
    // A plain copy sets its precision explicitly, and 64 still fits the unchanged type.
    expect(format.clone().toJSON()).toEqual(format.toJSON());
  });

  test("finds traits in JSON by their very names", () => {
    // This lookup splits the names but doesn't parse them. "ShowUnitLabel" is therefore not found,
    // though `create` would accept it, and an empty text gives false where `create` refuses it.
    const has = (formatTraits: string | string[]) =>
      Format.isFormatTraitSetInProps({ type: "Decimal", formatTraits }, FormatTraits.ShowUnitLabel);
    expect([has("zeroEmpty;showUnitLabel"), has(["showUnitLabel"]), has("ShowUnitLabel"), has("")]).toEqual([
      true,
      true,
      false,
      false,
    ]);
  });
});

test("a text that is no type is a quantity error", () => {
  // 35040 is `QuantityStatus.InvalidJson`.
  expect(() => parseFormatType("Decimals", "F")).toThrow(expect.objectContaining({ errorNumber: 35040 }));
});

// Format name first, then the units in order. The precision in parentheses and everything after a
// unit's first bar are left out, so `[B|x|(y)]` gives only B.
test.each([
  ["Formats.DefaultRealU", ["Formats.DefaultRealU"]],
  ["f:DefaultRealU(2)[u:M|m][Units.FT]", ["f:DefaultRealU", "u:M", "Units.FT"]],
  ["F[A|][B|x|(y)][C][D]", ["F", "A", "B", "C", "D"]],
])("the names in %s", (formatString, names) => {
  expect(Array.from(getItemNamesFromFormatString(formatString))).toEqual(names);
});

// A unit without a bar has the label `undefined`, and one with nothing after the bar has an empty
// label. In the second text the "(3)" is a label and no precision, the first of "(2)(1)" counts,
// and the empty and the unclosed brackets are dropped. A text that begins with a bracket is taken
// whole as the name.
test.each<[text: string, format: PresentationFormat]>([
  [
    "F(8)[A|'][B][C|a|b][D|]",
    {
      name: "F",
      precision: 8,
      unitAndLabels: [
        ["A", "'"],
        ["B", undefined],
        ["C", "a|b"],
        ["D", ""],
      ],
    },
  ],
  ["F ,[][A|(3)] (2)(1)[B", { name: "F", precision: 2, unitAndLabels: [["A", "(3)"]] }],
  ["[A](2)", { name: "[A](2)" }],
  ["", { name: "" }],
])("the format string %j names a format, its precision and its units", (text, format) => {
  expect(parseFormatString(text)).toEqual(format);
});
