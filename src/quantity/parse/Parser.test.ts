/*
 * Checks the parser from typed text to value, mostly by way of a `ParserSpec` built from format
 * JSON. Tables list texts that are read and texts that are refused, and a round trip sends random
 * values through the formatter and back. The rest calls static methods of `Parser` for units,
 * quantities, tokens and exponents. All tests share one provider, and the formats below are varied
 * by spreading them.
 */
import { describe, expect, test } from "vitest";
import { Format } from "#quantity/format/Format.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { convert } from "#quantity/units/convert.ts";
import { UNIT_EXTRA_DATA } from "#quantity/units/UnitExtraData.ts";
import type { AlternateUnitLabelsProvider } from "#quantity/units/UnitsProvider.ts";
import { Parser } from "./Parser.ts";
import { ParserSpec } from "./ParserSpec.ts";
import { ParseToken } from "./ParseToken.ts";

const provider = new BasicUnitsProvider();
const alternateLabels: AlternateUnitLabelsProvider = {
  // `slice` hands out a copy, so that adding labels to the list can't change the table that all
  // tests share.
  getAlternateUnitLabels: ({ name }) => UNIT_EXTRA_DATA.find((unit) => unit.name === name)?.altDisplayLabels?.slice(),
};

/**
 * Values come out in the unit named here, which need not be a unit of the format. The name goes
 * without its "Units." prefix.
 */
async function createSpec(props: FormatProps, unitName: string): Promise<ParserSpec> {
  const format = await Format.createFromJSON("F", provider, props);
  return ParserSpec.create(format, provider, provider.findUnitByNameSync(`Units.${unitName}`), alternateLabels);
}

/**
 * Builds a composite from short names. It gives no labels, so those of the units themselves apply.
 */
const units = (...names: string[]) => ({ units: names.map((name) => ({ name: `Units.${name}` })) });
const feet: FormatProps = { type: "Decimal", precision: 4, composite: units("FT") };
/**
 * The precision applies to the last unit: lengths are written to a sixteenth of an inch.
 */
const feetAndInches: FormatProps = {
  type: "Fractional",
  precision: 16,
  formatTraits: "showUnitLabel",
  uomSeparator: "",
  composite: {
    units: [
      { name: "Units.FT", label: "'" },
      { name: "Units.IN", label: '"' },
    ],
  },
};
/**
 * With precision 0 and seconds as the last unit, angles are written to a whole arc second.
 */
const degrees: FormatProps = {
  type: "Bearing",
  precision: 0,
  formatTraits: "showUnitLabel",
  uomSeparator: "",
  revolutionUnit: "Units.REVOLUTION",
  composite: { spacer: "", ...units("ARC_DEG", "ARC_MINUTE", "ARC_SECOND") },
};
/**
 * A station counts in hundreds unless `stationOffsetSize` says otherwise: "12+34.5" is 12 * 100 +
 * 34.5 = 1234.5, and with a size of 3, "12+034.5" is 12 * 1000 + 34.5 = 12034.5.
 */
const station: FormatProps = { type: "Station", precision: 2, composite: units("FT") };
const slope: FormatProps = { type: "Ratio", precision: 4, composite: units("RISE_PER_RUN") };

// The same text can mean different things by format. "1000000 ft" are survey feet where the format
// has those, and international feet where it has metres; the two differ by about 2 ft at this
// length. A comma before three digits separates thousands, as in "1,500", but "0,125" and "1,5"
// are decimals.
describe("reads", () => {
  // Each value is in the unit at the end of its row. Spaces and labels decide what a hyphen does:
  // `5'-3 1/2"` is 60 + 3.5 = 63.5 inches, but "5 ft - 3 in" is 60 - 3 = 57. Bearings become
  // angles clockwise from north: S 10.5 E is 180 - 10.5 = 169.5, and N45-30-15E is 162000 + 1800 +
  // 15 = 163815 seconds. With a base of 90 and counterclockwise angles, N30°E is stored as 90 - 30
  // = 60. "5 °C + 3 °C" is 8 °C, so 281.15 K: the offset counts once.
  test.each<[text: string, props: FormatProps, value: number, unit: string]>([
    ["5", feet, 5, "FT"],
    [" 1,234.5 ", feet, 1234.5, "FT"],
    [".5", feet, 0.5, "FT"],
    ["1,5 ft", feet, 1.5, "FT"],
    ["0,125", feet, 0.125, "FT"],
    ["1,500", feet, 1500, "FT"],
    ["1.25", { ...feet, decimalSeparator: "," }, 1.25, "FT"],
    ["-2.5e-3", feet, -0.0025, "FT"],
    ["1.1E4 ft", feet, 11000, "FT"],
    ["3 m", feet, 3, "M"],
    ["3 METERS", feet, 3, "M"],
    ["5 1/2 in", feet, 5.5, "IN"],
    ["5FT-2IN", feet, 58, "IN"],
    ["5 ft + 3", feet, 8, "FT"],
    ["5 ft., 3 in.", feet, 63, "IN"],
    ["−5 ft", feet, -5, "FT"],
    [" ", { ...feet, formatTraits: "zeroEmpty" }, 0, "FT"],
    ["1.234,5", { ...feet, decimalSeparator: ",", formatTraits: "use1000Separator" }, 1234.5, "FT"],
    ["1.234,5", { ...feet, decimalSeparator: "," }, 1234.5, "FT"],
    ["1.500.000 ft", { ...feet, decimalSeparator: "," }, 1.5e6, "FT"],
    ["48.775", { ...feet, decimalSeparator: ",", composite: units("ARC_DEG") }, 48.775, "ARC_DEG"],
    ["(5 ft)", { ...feet, showSignOption: "NegativeParentheses" }, -5, "FT"],
    ["-$ 5", { ...feet, composite: { units: [{ name: "Units.FT", label: "$" }] } }, -5, "FT"],

    [`5'-3 1/2"`, feetAndInches, 63.5, "IN"],
    [`5'-3-1/2"`, feetAndInches, 63.5, "IN"],
    [`-5' 3"`, feetAndInches, -63, "IN"],
    [`5' - 3"`, feetAndInches, 63, "IN"],
    ["5 ft - 3 in", feetAndInches, 57, "IN"],
    ["12'-2'", feetAndInches, 10, "FT"],
    ["5’–3½”", feetAndInches, 63.5, "IN"],
    ["5-3 1/2", feetAndInches, 63.5, "IN"],
    ["5'3", feetAndInches, 63, "IN"],
    ["5 3 1/2", feetAndInches, 63.5, "IN"],
    ["5 feet 3 inches", feetAndInches, 63, "IN"],
    ["1000000 ft", { ...feet, composite: units("US_SURVEY_FT") }, 1e6, "US_SURVEY_FT"],
    ["1000000 ft", { ...feet, composite: units("M") }, 1e6, "FT"],

    ["12+34.5", station, 1234.5, "FT"],
    ["-0+05", station, -5, "FT"],
    ["Sta. 12 + 34.5", station, 1234.5, "FT"],
    ["km 1+234", { ...station, stationOffsetSize: 3, composite: units("M") }, 1234, "M"],
    ["12+034.5", { ...station, stationOffsetSize: 3 }, 12034.5, "FT"],

    ["5 m2", { ...feet, composite: units("SQ_M") }, 5, "SQ_M"],
    ["500 m2", { ...feet, composite: units("ACRE") }, 500, "SQ_M"],
    ["5 sq ft", { ...feet, composite: units("SQ_M") }, 5, "SQ_FT"],
    ["2 MW", { ...feet, composite: units("W") }, 2, "MEGAWATT"],
    ["68° F", { ...feet, composite: units("CELSIUS") }, 20, "CELSIUS"],
    ["20 °C + 5 °C", { ...feet, composite: units("CELSIUS") }, 25, "CELSIUS"],
    ["5 °C + 3 °C", { ...feet, composite: units("CELSIUS") }, 281.15, "K"],
    ["1\u202f500\u202f000", { ...feet, thousandSeparator: "\u00a0", formatTraits: "use1000Separator" }, 1.5e6, "FT"],
    ["5 3 in", feetAndInches, 63, "IN"],
    ["1 043 239/256", { ...feet, thousandSeparator: " ", formatTraits: "use1000Separator" }, 1043 + 239 / 256, "FT"],

    [`N45°30'E`, degrees, 45.5, "ARC_DEG"],
    ["s 10.5 e", degrees, 169.5, "ARC_DEG"],
    ["S90W", degrees, 270, "ARC_DEG"],
    ["N30°W", degrees, 330, "ARC_DEG"],
    ["N45-30-15E", degrees, 163815, "ARC_SECOND"],
    [`N45º-30'-15"E`, degrees, 163815, "ARC_SECOND"],
    ["sw", degrees, 225, "ARC_DEG"],
    ["-90°", { ...degrees, type: "Azimuth" }, 270, "ARC_DEG"],
    [
      "N30°E",
      { ...degrees, azimuthBase: 90, azimuthBaseUnit: "Units.ARC_DEG", azimuthCounterClockwise: true },
      60,
      "ARC_DEG",
    ],

    ["1:2.5", slope, 0.4, "RISE_PER_RUN"],
    ["-3 : 4", slope, -0.75, "RISE_PER_RUN"],
    ["0.4", slope, 0.4, "RISE_PER_RUN"],
    ["40 %", slope, 0.4, "RISE_PER_RUN"],
    ["1:0", { ...slope, composite: units("RUN_PER_RISE") }, 0, "RISE_PER_RUN"],
    ["3in:1ft", { ...slope, composite: units("IN", "FT") }, 0.25, "RISE_PER_RUN"],
  ])("%s", async (text, props, value, unit) => {
    const spec = await createSpec(props, unit);
    const result = spec.parseToQuantityValue(text);
    // Conversions leave rounding errors, so a value may be off by up to 5e-10.
    expect(result).toEqual({ ok: true, value: expect.closeTo(value, 9) });
  });
});

// The labels differ only in case. The larger unit comes first in the list and is also the
// preferred one, so a look-up that ignored case too early would be wrong by a factor of 1e9.
test("megawatts in the format don't make megawatts of milliwatts", () => {
  const [mega, milli] = ["MW", "mW"].map((label) => ({
    name: label,
    label,
    phenomenon: "POWER",
    system: "SI",
    isValid: true,
    conversion: { factor: label === "MW" ? 1e6 : 1e-3, offset: 0 },
  }));
  // `toBe` asks for the very same object, not for one with equal numbers.
  expect(Parser.tryFindUnitConversion("mW", [mega, milli], mega)).toBe(milli.conversion);
});

// Typed text that makes no sense gives a result with an error, not an exception. "1 500 ft" is
// refused where spaces don't separate thousands, rather than read as 500 ft. "1e999" overflows to
// infinity and "1:0" divides by zero, and neither may come out as a value. "N" fails for its unit,
// as an angle can't be given in metres.
test.each<[text: string, props: FormatProps, unit: string, error: string]>([
  ["", feet, "M", "NoValueOrUnitFoundInString"],
  ["ft", feet, "M", "NoValueOrUnitFoundInString"],
  ["5 kg", feet, "M", "UnitLabelSuppliedButNotMatched"],
  ["1,2,3", feet, "M", "UnitLabelSuppliedButNotMatched"],
  ["1.500", { ...feet, decimalSeparator: "," }, "M", "UnitLabelSuppliedButNotMatched"],
  ["1.2.3", feet, "M", "UnitLabelSuppliedButNotMatched"],
  ["5 3", feet, "M", "UnableToConvertParseTokensToQuantity"],
  ["1 000 ft", feet, "M", "UnableToConvertParseTokensToQuantity"],
  ["1 500 ft", { ...feet, composite: units("M") }, "M", "UnableToConvertParseTokensToQuantity"],
  ["1 500 mm", feetAndInches, "M", "UnableToConvertParseTokensToQuantity"],
  ["1e999", feet, "M", "UnableToConvertParseTokensToQuantity"],
  ["1..2", feet, "M", "UnitLabelSuppliedButNotMatched"],
  ["5ft.3in.", feetAndInches, "M", "UnitLabelSuppliedButNotMatched"],
  ["5' 3'", feetAndInches, "M", "UnableToConvertParseTokensToQuantity"],
  ["--5", feetAndInches, "M", "UnableToConvertParseTokensToQuantity"],
  ["5 +", feet, "M", "UnableToConvertParseTokensToQuantity"],
  ["45°", degrees, "RAD", "BearingDirectionMissing"],
  ["N95E", degrees, "RAD", "BearingAngleOutOfRange"],
  ["N", degrees, "M", "UnknownUnit"],
  ["1:0", slope, "RISE_PER_RUN", "UnableToConvertParseTokensToQuantity"],
])("refuses %j", async (text, props, unit, error) => {
  expect((await createSpec(props, unit)).parseToQuantityValue(text)).toEqual({ ok: false, error });
});

// This format has no units of its own to fall back on. Unlike "5 kg" in the table above, such a
// text throws, and the message lists all unknown labels in their order.
test("a label that nothing can stand in for is an error", async () => {
  const spec = await createSpec({ type: "Decimal" }, "M");
  expect(() => spec.parseToQuantityValue("5 foo 3 bar")).toThrow(
    "The unit label(s) foo, bar could not be matched to a known unit.",
  );
});

// Writing rounds a value, so the text can't give it back exactly. What is read must lie within
// half a step of the format's precision.
test("what the formatter writes, the parser reads", async () => {
  // A fixed seed gives the same values on each run, so that a failure can be repeated.
  let seed = 7;
  const random = () => {
    // The product stays below 2 ** 53 and is therefore exact. The modulus is prime, so the seed
    // never becomes 0 and gets stuck there.
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  const withLabels = "showUnitLabel|use1000Separator";
  // `range` bounds the values on both sides of zero, and `step` is the precision, both in the unit
  // of the row. Four decimals of a foot are a step of 3.048e-5 m. In the row whose survey feet are
  // labelled "ft", reading the wrong foot would be off by as much as 2 m near the end of the
  // range, far more than its step.
  const cases: [props: FormatProps, unit: string, range: number, step: number][] = [
    [{ ...feet, formatTraits: withLabels }, "M", 1e6, convert("Units.FT", "Units.M", 1e-4)],
    [{ ...feet, decimalSeparator: ",", formatTraits: withLabels }, "M", 1e6, convert("Units.FT", "Units.M", 1e-4)],
    [{ ...feet, type: "Scientific", precision: 12 }, "M", 1e3, 1e-8],
    [feetAndInches, "M", 1e4, convert("Units.IN", "Units.M", 1 / 16)],
    [{ ...feetAndInches, formatTraits: "fractionDash" }, "M", 1e4, convert("Units.IN", "Units.M", 1 / 16)],
    [{ ...feetAndInches, showSignOption: "NegativeParentheses" }, "M", 1e4, convert("Units.IN", "Units.M", 1 / 16)],
    [
      { ...feetAndInches, composite: { spacer: ":", ...units("FT", "IN") } },
      "M",
      1e4,
      convert("Units.IN", "Units.M", 1 / 16),
    ],
    [
      { ...feetAndInches, formatTraits: "showUnitLabel|prependUnitLabel" },
      "M",
      1e4,
      convert("Units.IN", "Units.M", 1 / 16),
    ],
    [
      { ...feet, formatTraits: withLabels, composite: { units: [{ name: "Units.US_SURVEY_FT", label: "ft" }] } },
      "M",
      1e6,
      1e-4,
    ],
    [station, "M", 1e5, convert("Units.FT", "Units.M", 0.01)],
    [{ ...station, stationOffsetSize: 3, formatTraits: withLabels }, "M", 1e6, convert("Units.FT", "Units.M", 0.01)],
    [degrees, "RAD", 3, convert("Units.ARC_SECOND", "Units.RAD", 1)],
    [{ ...degrees, showSignOption: "SignAlways" }, "RAD", 3, convert("Units.ARC_SECOND", "Units.RAD", 1)],
    [{ ...degrees, type: "Azimuth" }, "RAD", 3, convert("Units.ARC_SECOND", "Units.RAD", 1)],
    [
      { ...degrees, azimuthBase: 90, azimuthBaseUnit: "Units.ARC_DEG", azimuthCounterClockwise: true },
      "RAD",
      3,
      convert("Units.ARC_SECOND", "Units.RAD", 1),
    ],
    [{ ...slope, ratioType: "NToOne" }, "RISE_PER_RUN", 10, 1e-4],
    [{ ...slope, ratioType: "NToOne", composite: units("IN", "FT") }, "RISE_PER_RUN", 10, 1e-4],
  ];
  for (const [props, unit, range, step] of cases) {
    const parser = await createSpec(props, unit);
    // The formatter takes the parser's own format and unit, so that both sides agree on what the
    // text means.
    const formatter = await FormatterSpec.create("F", parser.format, provider, parser.outUnit);
    // Directions come back within one turn: -1 radian is read as 2π - 1. The difference is then a
    // full turn, which counts as none. For other units the turn is infinite, and the plain
    // difference is the smaller one.
    const turn = unit === "RAD" ? 2 * Math.PI : Number.POSITIVE_INFINITY;
    for (let i = 0; i < 100; i++) {
      const value = (random() * 2 - 1) * range;
      const text = formatter.applyFormatting(value);
      const result = parser.parseToQuantityValue(text);
      // A text that isn't read gives NaN. `Math.min` keeps it and no comparison with it holds, so
      // the test fails.
      const difference = result.ok ? Math.abs(result.value - value) : Number.NaN;
      const message = `${value} as ${text}, ${JSON.stringify(result)}`;
      // Rounding is off by half a step at most. The little more than 0.5 leaves room for errors of
      // floating-point arithmetic.
      expect(Math.min(difference, Math.abs(turn - difference)), message).toBeLessThanOrEqual(step * 0.5001);
    }
  }
});

test("quantities are read with the units that a provider finds", async () => {
  const format = await Format.createFromJSON("F", provider, feet);
  // Reading goes in two stages: the text becomes tokens without the provider, and only then are
  // units looked up and the tokens added up.
  const read = (text: string) =>
    Parser.createQuantityFromParseTokens(Parser.parseQuantitySpecification(text, format), format, provider);
  // The sum is in the unit of the format: a yard is 3 ft and 6 inches are 0.5 ft.
  expect(await read("1 yd 6 in")).toMatchObject({ isValid: true, unit: { name: "Units.FT" }, magnitude: 3.5 });
  // A mass can't be read as a length. The promise still resolves, with a quantity that is not
  // valid.
  expect((await read("1 kg")).isValid).toBe(false);
});

describe("tokens", () => {
  // Wraps plain values in tokens, takes the first group from index 0, and unwraps it again. It
  // stays undefined where no group is found.
  const groups = (...values: (string | number)[]) =>
    Parser.getNextTokenPair(
      0,
      values.map((value) => new ParseToken(value)),
    )?.map(({ value }) => value);

  test("are taken by the value that they make up", () => {
    // Two signs in a row belong to no number.
    expect(groups("-", "-", 5)).toBeUndefined();
    // The 3 is left for the next group.
    expect(groups(5, "ft", 3)).toEqual([5, "ft"]);
    // A label may come before its number, as with currency signs. The number then takes no second
    // label.
    expect(groups("$", 5, "ft")).toEqual(["$", 5]);
    // A sign in front belongs to the group, which grows to three tokens.
    expect(groups("-", 5, "ft")).toEqual(["-", 5, "ft"]);
    // After a number, the hyphen is left to the next group.
    expect(groups(5, "-", 3)).toEqual([5]);
  });

  test.each([
    ["5E-", 1, { index: 1 }],
    ["5E-3", 1, { index: 4, exponent: "-3" }],
    ["5E3_ft", 1, { index: 3, exponent: "3" }],
    ["5E3ft", 1, { index: 2, exponent: "3" }],
  ])("an exponent in %s", (text, index, expected) => {
    // The search starts at the "E". The index returned is that of the last digit if a letter
    // follows at once, of the separator if that follows, and one past the end if the text ends
    // there. Without digits, as in "5E-", it stays at the "E" and there is no exponent.
    expect(Parser.checkForScientificNotation(index, text, "_".charCodeAt(0))).toEqual(expected);
  });
});

test("a format's own labels become labels to type, once", async () => {
  const spec = await createSpec({ ...feet, composite: { units: [{ name: "Units.FT", label: "Fuß" }] } }, "M");
  // Looks the labels up anew on each call, so that later checks see what parsing has added.
  const labels = () => spec.unitConversions.find(({ name }) => name === "Units.FT")?.parseLabels;
  // Case doesn't matter for the format's own label either: 10 ft are 3.048 m.
  expect(spec.parseToQuantityValue("10 FUß")).toEqual({ ok: true, value: expect.closeTo(3.048, 12) });
  // Counted after the first reading, which may add the label. The second must leave the list as
  // long as it is.
  const count = labels()?.length;
  spec.parseToQuantityValue("10 Fuß");
  expect(labels()?.filter((label) => label === "Fuß")).toHaveLength(1);
  expect(labels()).toHaveLength(count ?? 0);
});
