/*
 * Checks the formatter from format JSON to finished text. A large table of cases runs through one
 * helper, which parses the format, builds a spec for the unit of the magnitude and writes the
 * value, so that parsing, conversion, rounding and signs are tested together. The formats before
 * the table are shared bases, which rows spread and override. The last group also listens to the
 * logger, which outlives a single test, and therefore restores it after each one.
 */
import { afterEach, describe, expect, test } from "vitest";
import { Logger } from "#core/logging/Logger.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { Format } from "./Format.ts";
import type { FormatProps } from "./FormatProps.ts";
import { FormatterSpec } from "./FormatterSpec.ts";
import { FormattingReadyCollector } from "./FormattingReadyCollector.ts";

/**
 * One provider serves both steps of each case: it finds the units that a format names, and it
 * answers the conversions that a spec asks for.
 */
const provider = new BasicUnitsProvider();

/** Writes a magnitude in the given unit of the standard schema. */
async function write(props: FormatProps, magnitude: number, unitName: string): Promise<string> {
  const format = await Format.createFromJSON("F", provider, props);
  const unit = provider.findUnitByNameSync(`Units.${unitName}`);
  // The unit found above becomes the persistence unit of the spec. Creating the spec fetches the
  // conversions from it to each unit of the format, so writing itself needs no waiting: 1500 in MM
  // reaches the writer as 1.5 in metres.
  return (await FormatterSpec.create("S", format, provider, unit)).applyFormatting(magnitude);
}

const decimal: FormatProps = { type: "Decimal", precision: 2 };
/**
 * The unit has no label of its own here, so the text shows the label that the provider knows, "m".
 */
const metres: FormatProps = { ...decimal, formatTraits: "showUnitLabel", composite: { units: [{ name: "Units.M" }] } };
/**
 * Precision 8 means eighths of an inch, the last unit; feet are always whole. Half a step is 1/16
 * inch, so 11.9375 inches is the smallest value that rounds up to twelve. The splitting has to
 * notice this while it still works on the feet, or the text would be 0'-12" instead of 1'-0".
 */
const feetAndInches: FormatProps = {
  type: "Fractional",
  precision: 8,
  formatTraits: "showUnitLabel",
  uomSeparator: "",
  composite: {
    spacer: "-",
    units: [
      { name: "Units.FT", label: "'" },
      { name: "Units.IN", label: '"' },
    ],
  },
};
/**
 * Precision 0 applies to minutes, the last unit, so 45.5 degrees become 45°30'. Directions can't
 * do without the revolution unit: azimuths are brought into one turn with it, bearings find their
 * quadrant by it, and formatting throws when its conversion is missing. For 225 degrees, which
 * lies between a quarter and three quarters of a turn and beyond half of one, the bearing is |180
 * - 225| = 45 from the south towards the west.
 */
const degrees: FormatProps = {
  type: "Decimal",
  precision: 0,
  formatTraits: "showUnitLabel",
  uomSeparator: "",
  revolutionUnit: "Units.REVOLUTION",
  composite: { spacer: "", units: [{ name: "Units.ARC_DEG" }, { name: "Units.ARC_MINUTE" }] },
};
/**
 * With degrees as the only unit, rounding to a full turn happens in degrees. At precision 1,
 * 359.95 would round to 360.0 and is written as 0°.
 */
const azimuth: FormatProps = { ...degrees, type: "Azimuth", composite: { units: [{ name: "Units.ARC_DEG" }] } };
/**
 * A single unit scales the ratio and leaves its sides without labels. Labels need a numerator and
 * a denominator unit, as in the row with inches and feet: there one foot per foot is 12 inches per
 * foot, so 0.25 becomes 3":1'.
 */
const slope: FormatProps = { type: "Ratio", precision: 2, composite: { units: [{ name: "Units.RISE_PER_RUN" }] } };

// The first text of a row names its test, and the magnitude is in the row's unit, not the
// format's. Spreading is shallow: a row that gives its own composite loses the spacer and labels
// of the base, which is why one row expects "2ft" and not 2'. Mixed units are split from the
// largest down: 5284 feet hold one mile of 5280, the remaining 4 hold one yard of 3, and 1 foot is
// left.
test.each<[what: string, props: FormatProps, magnitude: number, unit: string, text: string]>([
  ["zeros at the end are dropped", decimal, 12.5, "M", "12.5"],
  ["or kept", { ...decimal, formatTraits: "trailZeroes" }, 12.5, "M", "12.50"],
  ["or one of them", { ...decimal, formatTraits: "keepSingleZero|keepDecimalPoint" }, 12, "M", "12.0"],
  ["the point alone", { ...decimal, formatTraits: "keepDecimalPoint" }, 12, "M", "12."],
  ["zeros within the decimals stay", { ...decimal, precision: 3 }, 7.0304, "M", "7.03"],
  ["halves go up, in the decimals that people see", decimal, 1.005, "M", "1.01"],
  ["a carry reaches the whole number", decimal, 9.999, "M", "10"],
  ["no minus on zero", decimal, -0.001, "M", "0"],
  ["zero may be empty", { ...metres, formatTraits: "zeroEmpty;showUnitLabel" }, 0.001, "M", ""],
  ["thousands", { ...decimal, formatTraits: "use1000Separator" }, -1234567.891, "M", "-1,234,567.89"],
  ["three digits", { ...decimal, formatTraits: "use1000Separator" }, 999, "M", "999"],
  [
    "thousands with a comma for the point",
    { ...decimal, formatTraits: "use1000Separator", decimalSeparator: "," },
    1234.5,
    "M",
    "1.234,5",
  ],
  ["more digits than a number has", { ...decimal, precision: 12 }, 123456789012.25, "M", "123456789012.25"],
  ["beyond 1e21", decimal, 2e21, "M", "2000000000000000000000"],
  ["rounding to multiples", { ...decimal, formatTraits: "applyRounding", roundFactor: 0.25 }, 1.4, "M", "1.5"],
  ["a unit and its label", metres, 1500, "MM", "1.5 m"],
  ["label first", { ...metres, formatTraits: "showUnitLabel,prependUnitLabel" }, -2, "M", "-m 2"],
  ["the unit of the value, when the format has none", { ...decimal, formatTraits: "showUnitLabel" }, 3, "FT", "3 ft"],
  ["negative in parentheses", { ...metres, showSignOption: "NegativeParentheses" }, -2, "M", "(2 m)"],
  ["always a sign", { ...metres, showSignOption: "signalways" }, 2, "M", "+2 m"],
  [
    "a scale with its own zero",
    { ...decimal, composite: { units: [{ name: "Units.FAHRENHEIT" }] } },
    -40,
    "CELSIUS",
    "-40",
  ],

  ["feet and inches", feetAndInches, 1.6129, "M", `5'-3 1/2"`],
  ["twelve inches are a foot", feetAndInches, 1.8287, "M", `6'-0"`],
  ["half a step below a foot too", feetAndInches, 11.9375, "IN", `1'-0"`],
  ["what is no number", feetAndInches, Number.NaN, "M", "NaN'"],
  ["below a foot", feetAndInches, -0.0127, "M", `-0'-0 1/2"`],
  [
    "without what is zero",
    { ...feetAndInches, composite: { units: [{ name: "Units.FT" }, { name: "Units.IN" }], includeZero: false } },
    2,
    "FT",
    "2ft",
  ],
  [
    "zero parts stay where nothing else tells the units",
    {
      ...feetAndInches,
      formatTraits: undefined,
      composite: { units: [{ name: "Units.FT" }, { name: "Units.IN" }], spacer: " ", includeZero: false },
    },
    0.5,
    "FT",
    "0 6",
  ],
  ["dash before the fraction", { type: "Fractional", precision: 16, formatTraits: "fractionDash" }, 3.25, "M", "3-1/4"],
  [
    "three units",
    { ...metres, composite: { units: [{ name: "Units.MILE" }, { name: "Units.YRD" }, { name: "Units.FT" }] } },
    5284,
    "FT",
    "1 mi 1 yd 1 ft",
  ],
  [
    "units that don't divide evenly",
    { ...metres, composite: { units: [{ name: "Units.M" }, { name: "Units.FT" }] } },
    3,
    "M",
    "3 m 0 ft",
  ],

  ["scientific", { type: "Scientific", precision: 3 }, 123456, "M", "1.235e+5"],
  [
    "twelve inches are a foot in scientific notation too",
    { ...feetAndInches, type: "Scientific", precision: 1 },
    59.97,
    "IN",
    `5'-0e+0"`,
  ],
  [
    "scientific from zero",
    { type: "Scientific", precision: 3, scientificType: "ZeroNormalized" },
    123456,
    "M",
    "0.123e+6",
  ],
  [
    "sign of a negative exponent",
    { type: "Scientific", precision: 1, formatTraits: "exponentOnlyNegative" },
    0.00012,
    "M",
    "1.2e-4",
  ],
  [
    "no sign of a positive one",
    { type: "Scientific", precision: 1, formatTraits: "exponentOnlyNegative" },
    12000,
    "M",
    "1.2e4",
  ],

  ["station", { type: "Station", precision: 2, formatTraits: "trailZeroes" }, 1234.5, "M", "12+34.50"],
  ["station in thousands", { type: "Station", precision: 2, stationOffsetSize: 3 }, 12034.5, "M", "12+034.5"],
  ["station that rounds up", { type: "Station", precision: 1 }, 99.99, "M", "1+00"],
  ["station before the start", { type: "Station", precision: 1 }, -5, "M", "-0+05"],

  ["azimuth", { ...degrees, type: "Azimuth" }, 45.5, "ARC_DEG", "45°30'"],
  ["azimuths repeat", { ...degrees, type: "Azimuth" }, -0.5, "ARC_DEG", "359°30'"],
  ["a full turn is none", { ...degrees, type: "Azimuth" }, 359.9999, "ARC_DEG", "0°0'"],
  ["half a step below it too", { ...azimuth, precision: 1 }, 359.95, "ARC_DEG", "0°"],
  ["no direction", azimuth, Number.NaN, "ARC_DEG", "NaN"],
  ["azimuth with three digits", { ...degrees, type: "Azimuth", minWidth: 2 }, 5.05, "ARC_DEG", "05°03'"],
  [
    "azimuth of an angle that is stored from the east, against the clock",
    { ...degrees, type: "Azimuth", azimuthBase: 90, azimuthBaseUnit: "Units.ARC_DEG", azimuthCounterClockwise: true },
    Math.PI,
    "RAD",
    "270°0'",
  ],
  ["north-east", { ...degrees, type: "Bearing" }, 45.5, "ARC_DEG", "N45°30'E"],
  ["south-east", { ...degrees, type: "Bearing" }, 170, "ARC_DEG", "S10°0'E"],
  ["south-west", { ...degrees, type: "Bearing" }, Math.PI * 1.25, "RAD", "S45°0'W"],
  ["north, less what a sum has lost", { ...degrees, type: "Bearing" }, -1e-15, "ARC_DEG", "N0°0'E"],
  ["north-west", { ...degrees, type: "Bearing" }, 330, "ARC_DEG", "N30°0'W"],

  ["ratio", slope, 0.4, "RISE_PER_RUN", "1:2.5"],
  ["ratio to one", { ...slope, ratioType: "NToOne" }, -0.4, "RISE_PER_RUN", "-0.4:1"],
  ["the smaller side is one", { ...slope, ratioType: "SmallerIsOne" }, 2.5, "RISE_PER_RUN", "2.5:1"],
  ["whole numbers", { ...slope, ratioType: "WholeNumbers", precision: 0 }, 0.75, "RISE_PER_RUN", "3:4"],
  ["large ones", { ...slope, ratioType: "WholeNumbers" }, 0.0004, "RISE_PER_RUN", "1:2500"],
  ["flat", slope, 0, "RISE_PER_RUN", "0:1"],
  ["no reciprocal", { ...slope, composite: { units: [{ name: "Units.RUN_PER_RISE" }] } }, 0, "RISE_PER_RUN", "1:0"],
  [
    "units on both sides",
    {
      ...slope,
      ratioType: "NToOne",
      formatTraits: "showUnitLabel",
      composite: {
        units: [
          { name: "Units.IN", label: '"' },
          { name: "Units.FT", label: "'" },
        ],
      },
    },
    0.25,
    "M_PER_M",
    `3":1'`,
  ],
  [
    "fractions",
    { ...slope, ratioType: "NToOne", ratioFormatType: "Fractional", precision: 16 },
    0.25,
    "M_PER_M",
    "1/4:1",
  ],
])("writes %s", async (_, props, magnitude, unit, text) => {
  expect(await write(props, magnitude, unit)).toBe(text);
});

// The format must be one without units. Otherwise the spec would take the format's first unit as
// the persistence unit, and nothing would fail.
test("a spec needs to know the unit of its values", async () => {
  const format = await Format.createFromJSON("F", provider, decimal);
  // The constructor throws, but create is asynchronous, so the error arrives as a rejection and
  // the expectation has to be awaited.
  await expect(FormatterSpec.create("S", format, provider)).rejects.toThrow(
    "Formatter Spec needs persistence unit to be specified",
  );
});

describe("with the log", () => {
  // The listener and the tests share this one array, so it has to be emptied in place and never
  // replaced.
  const warnings: string[] = [];
  // Each test calls this before the work it watches. The second argument receives the warnings;
  // errors get no listener.
  const listen = () =>
    Logger.initialize(undefined, (category, message) => {
      // Requests of other tests may still fail meanwhile.
      if (category.startsWith("core-quantity.")) warnings.push(`${category}: ${message}`);
    });
  // The logger is shared by the whole module, so a listener left in place would go on collecting
  // warnings from later tests. Emptying the array lets the next test compare the full list from
  // its start.
  afterEach(() => {
    Logger.initialize();
    warnings.length = 0;
  });

  test("a conversion that can't be resolved is logged and changes nothing", async () => {
    listen();
    // A mass has no conversion to a length. The conversion that comes back with an error is used
    // as it is, and here it leaves 5 unchanged. The warning comes while the spec is built, not
    // while the value is written, and there is just one because the format asks for a single
    // conversion.
    expect(await write(metres, 5, "KG")).toBe("5 m");
    expect(warnings).toEqual([
      'core-quantity.Formatting: Unit conversion from "Units.KG" to "Units.M" could not be resolved.',
    ]);
  });

  test("formatting gets ready without the work that fails or never ends", async () => {
    listen();
    const collector = new FormattingReadyCollector();
    // With no work collected, this returns at once or at least silently: the list below has no
    // entry for it.
    await collector.awaitAll();
    collector.addPendingWork(Promise.reject(new Error("broken")));
    // A rejected promise must not reject the wait, or one broken provider would keep formatting
    // from getting ready. It only leaves a warning.
    await collector.awaitAll();
    collector.addPendingWork(new Promise(() => {}));
    // The promise added last never settles, so only the timeout can end this wait. One millisecond
    // keeps the test short.
    await collector.awaitAll(1);
    // The order follows the two waits. The timeout counts 2 providers because the rejected work is
    // still among those collected, yet its rejection is logged only once.
    expect(warnings).toEqual([
      "core-quantity.Formatting: FormattingReadyCollector: a provider's async work rejected",
      "core-quantity.Formatting: FormattingReadyCollector: timed out after 1ms waiting for 2 provider(s). Proceeding with ready signal.",
    ]);
  });
});
