/*
 * Checks the rounding error of typed quantities against a table of texts, formats and persistence
 * units. Each row builds a format and a parser into its persistence unit, then compares the result
 * with the expected error.
 */
import { expect, test } from "vitest";
import { Format } from "#quantity/format/Format.ts";
import type { FormatProps } from "#quantity/format/FormatProps.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { getPersistenceUnitRoundingError } from "./roundingError.ts";

const units = new BasicUnitsProvider();
/**
 * The given props are spread last, so a row can replace the type and precision or add a decimal
 * separator.
 */
const withUnit = (name: string, props: Partial<FormatProps> = {}): FormatProps => ({
  type: "Decimal",
  precision: 4,
  composite: { units: [{ name: `Units.${name}` }] },
  ...props,
});
const inches = withUnit("IN", { type: "Fractional", precision: 16 });
const scientific = withUnit("M", { type: "Scientific", scientificType: "Normalized" });

// Half of the last typed step is expected, converted to the unit: 1.25 m shows hundredths, so
// 0.005 m or 5 mm. 1 3/8 counts in eighths, so 1/16 in. "1,250" is a thousand with groups (0.5)
// unless the format's decimal separator is a comma (0.0005).
test.each<[text: string, format: FormatProps, unit: string, expected: number | undefined]>([
  ["1.25 m", withUnit("M"), "M", 0.005],
  ["1.25 m", withUnit("M"), "MM", 5],
  ["1,25 m", withUnit("M"), "M", 0.005],
  ["1,250 m", withUnit("M", { decimalSeparator: "," }), "M", 0.0005],
  ["1,250 m", withUnit("M"), "M", 0.5],
  ["12 m", withUnit("M"), "M", 0.5],
  ["1.000000", withUnit("M"), "M", 5e-7],
  ["1.5e3", withUnit("M"), "M", 0.5],
  ["m", withUnit("M"), "M", undefined],
  ["1 3/8 in", inches, "MM", 25.4 / 16],
  ["1 3/8", withUnit("IN"), "MM", 25.4 / 16],
  ["4", inches, "IN", 0.5],
  ["4/0", inches, "IN", undefined],
  ["12", scientific, "M", undefined],
  ["21.5 °C", withUnit("CELSIUS"), "K", 0.05],
])("%s may be off by rounding: in %o as %s", async (text, props, unit, expected) => {
  const format = await Format.createFromJSON("test", units, props);
  const parser = await ParserSpec.create(format, units, units.findUnitByNameSync(`Units.${unit}`));
  const error = getPersistenceUnitRoundingError(text, parser);
  // Ten digits are needed for small errors: with the default of two, 5e-7 would pass as 0.
  if (expected === undefined) expect(error).toBeUndefined();
  else expect(error).toBeCloseTo(expected, 10);
});
