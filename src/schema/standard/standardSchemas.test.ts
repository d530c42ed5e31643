/*
 * Checks the bundled schemas against figures worked out independently of them. One shared context
 * finds schemas by name through `getStandardSchemaProps`, and one unit provider reads from that
 * context. The first test walks the phenomena of the Units schema and compares the conversion
 * between each ordered pair of units in a family with a result computed from the tables `sizes`
 * and `zeros`. The second takes a format for a unit system, writes a value with it and parses the
 * text back to the same value.
 */
import { describe, expect, test } from "vitest";
import { Format } from "#quantity/format/Format.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { FormatterSpec } from "#quantity/format/FormatterSpec.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import { UNIT_EXTRA_DATA } from "#quantity/units/UnitExtraData.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { Phenomenon } from "#schema/model/quantities/Phenomenon.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { SchemaUnitProvider } from "#schema/units/SchemaUnitProvider.ts";
import { getStandardSchemaProps } from "./standardSchemas.ts";

const context = new SchemaContext();
// The context has to have its locater before a test asks for a schema, since the lookup by name
// goes through it. The formats in the second test come from this same context.
context.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
const units = new SchemaUnitProvider(context, UNIT_EXTRA_DATA);

describe("the units", () => {
  // The international yard and pound (1959), the US survey foot (1893), the SI with the units accepted beside it.
  const [yard, pound, surveyFoot, standardGravity] = [0.9144, 0.45359237, 1200 / 3937, 9.80665];
  // All in metres: a foot is 0.3048 and an inch 0.0254. The two miles differ slightly, 1609.344
  // against about 1609.347, so a schema that mixed them up would miss the tolerance of 1e-12 by
  // far.
  const [foot, inch, mile, surveyMile] = [yard / 3, yard / 36, 1760 * yard, 5280 * surveyFoot];
  const [minute, hour, day] = [60, 3600, 86400];
  // In cubic metres and square metres. A mile squared over 640 gives an acre of about 4046.856
  // square metres.
  const [litre, gallon, acre] = [0.1 ** 3, 231 * inch ** 3, mile ** 2 / 640];
  // A turn is in radians and the pound-force in newtons, 0.45359237 * 9.80665, or about 4.44822.
  const [turn, poundForce] = [2 * Math.PI, pound * standardGravity];
  // Uses the calorie of the international steam table, 4.1868 joules.
  const btu = 4186.8 * pound * (5 / 9);

  /** One of each unit in the coherent units of the SI. Those that are not here are coherent units themselves. */
  const sizes: Readonly<Record<string, number>> = {
    ...{ PERCENT: 1e-2, PERMILLE: 1e-3, PERCENT_SLOPE: 1e-2 },
    ...{ KM: 1e3, DM: 0.1, CM: 1e-2, MM: 1e-3, UM: 1e-6, IN: inch, FT: foot, YRD: yard, MILE: mile, NAUT_MILE: 1852 },
    ...{ US_SURVEY_FT: surveyFoot, US_SURVEY_IN: surveyFoot / 12, US_SURVEY_YRD: 3 * surveyFoot },
    ...{ US_SURVEY_CHAIN: surveyMile / 80, US_SURVEY_MILE: surveyMile },
    ...{ SQ_KM: 1e6, SQ_CM: 1e-4, SQ_MM: 1e-6, HECTARE: 1e4, SQ_IN: inch ** 2, SQ_FT: foot ** 2, SQ_YRD: yard ** 2 },
    ...{ SQ_MILE: mile ** 2, ACRE: acre, SQ_US_SURVEY_FT: surveyFoot ** 2, US_SURVEY_ACRE: surveyMile ** 2 / 640 },
    ...{ CUB_CM: 1e-6, CUB_MM: 1e-9, LITRE: litre, MILLILITRE: litre / 1e3, CUB_IN: inch ** 3, CUB_FT: foot ** 3 },
    ...{ CUB_YRD: yard ** 3, GALLON: gallon, ACRE_FT: acre * foot, IMPERIAL_GALLON: 4.54609 * litre },
    ...{ ARC_DEG: turn / 360, ARC_MINUTE: turn / 21600, ARC_SECOND: turn / 1296000, GRAD: turn / 400 },
    ...{ REVOLUTION: turn, HORIZONTAL_DIR_ARC_DEG: turn / 360, HORIZONTAL_DIR_ARC_MINUTE: turn / 21600 },
    ...{ HORIZONTAL_DIR_ARC_SECOND: turn / 1296000, HORIZONTAL_DIR_GRAD: turn / 400, HORIZONTAL_DIR_REVOLUTION: turn },
    ...{ M_PER_KM: 1e-3, IN_PER_FT: inch / foot, FT_PER_MILE: foot / mile },
    ...{ MILLISECOND: 1e-3, MIN: minute, HR: hour, DAY: day, WEEK: 7 * day, KHZ: 1e3 },
    ...{ KM_PER_HR: 1e3 / hour, FT_PER_SEC: foot, MPH: mile / hour, KNOT: 1852 / hour, FT_PER_SEC_SQ: foot },
    ...{ DEG_PER_SEC: turn / 360, RPM: turn / minute },
    ...{ G: 1e-3, TONNE: 1e3, LBM: pound, OZM: pound / 16, SHORT_TON: 2000 * pound, LONG_TON: 2240 * pound },
    ...{ G_PER_CUB_CM: 1e3, LBM_PER_CUB_FT: pound / foot ** 3, LBM_PER_SQ_FT: pound / foot ** 2 },
    ...{ LBM_PER_FT: pound / foot, KN: 1e3, MEGANEWTON: 1e6, KGF: standardGravity, LBF: poundForce },
    ...{ KIP: 1e3 * poundForce, KN_PER_M: 1e3, LBF_PER_FT: poundForce / foot, KIP_PER_FT: (1e3 * poundForce) / foot },
    ...{ KN_M: 1e3, LBF_FT: poundForce * foot, KIP_FT: 1e3 * poundForce * foot },
    ...{ HPA: 1e2, KPA: 1e3, MPA: 1e6, BAR: 1e5, ATM: 101325, PSI: poundForce / inch ** 2 },
    ...{ KSI: (1e3 * poundForce) / inch ** 2, PSF: poundForce / foot ** 2 },
    ...{ FAHRENHEIT: 5 / 9, RANKINE: 5 / 9, DELTA_FAHRENHEIT: 5 / 9 },
    ...{ KJ: 1e3, MJ: 1e6, KWH: 1e3 * hour, BTU: btu, KW: 1e3, MEGAWATT: 1e6, HP: 550 * foot * poundForce },
    ...{ BTU_PER_HR: btu / hour, CUB_M_PER_HR: 1 / hour, LITRE_PER_SEC: litre, LITRE_PER_MIN: litre / minute },
    ...{ CUB_FT_PER_SEC: foot ** 3, CUB_FT_PER_MIN: foot ** 3 / minute, GALLON_PER_MIN: gallon / minute },
    ...{ KG_PER_HR: 1 / hour, LBM_PER_HR: pound / hour, CENTIPOISE: 1e-3 },
    ...{
      BTU_PER_HR_FT_FAHRENHEIT: (btu / hour / foot) * 1.8,
      BTU_PER_HR_SQ_FT_FAHRENHEIT: (btu / hour / foot ** 2) * 1.8,
    },
    ...{ MILLIAMPERE: 1e-3, KV: 1e3, KILOHM: 1e3, KVA: 1e3, FOOTCANDLE: 1 / foot ** 2 },
  };
  /** Where the scales that have a zero of their own begin, in kelvins. */
  const zeros: Readonly<Record<string, number>> = { CELSIUS: 273.15, FAHRENHEIT: 273.15 - 32 / 1.8 };

  test("convert to all others of their phenomenon as they are defined", async () => {
    const schema = await context.getSchema(new SchemaKey("Units"));
    const seen = new Set<string>();
    // If the schema is not found, the loop runs over nothing and no conversion is checked. The
    // test still fails then, because the last expectation finds every name of the tables unseen.
    for (const phenomenon of schema?.getItems(Phenomenon) ?? []) {
      const family = await units.getUnitsByFamily(phenomenon.fullName);
      // Pairs are taken in both directions and include a unit with itself, so a family of n units
      // makes n * n conversions.
      for (const from of family)
        for (const to of family) {
          // Cuts off the six characters of "Units.", so that "Units.KM" becomes the key "KM". The
          // names in a family must therefore all begin with that prefix.
          const [fromName, toName] = [from.name.slice(6), to.name.slice(6)];
          // This unit is the reciprocal of the others in its family, so no factor alone can
          // describe it. The value is inverted only if exactly one side is such a unit: 12.5
          // PERCENT_SLOPE is 0.125 and becomes 8.
          const isInverted = (name: string) => name === "RUN_PER_RISE";
          // Goes to the coherent unit first: 12.5 CELSIUS has no size of its own, so it is 12.5 *
          // 1 + 273.15 = 285.65 kelvins. A unit that is in neither table counts as coherent, so a
          // new one of another size has to be added to `sizes`.
          let value = 12.5 * (sizes[fromName] ?? 1) + (zeros[fromName] ?? 0);
          if (isInverted(fromName) !== isInverted(toName)) value = 1 / value;
          // Undoes the zero before the size, the reverse of the step above. For FAHRENHEIT,
          // (285.65 - 255.3722) / (5 / 9) gives 54.5.
          const expected = (value - (zeros[toName] ?? 0)) / (sizes[toName] ?? 1);
          // The error is relative, so that one tolerance suits results as far apart as those in
          // millimetres and in miles.
          const error = applyConversion(12.5, await units.getConversion(from, to)) / expected - 1;
          expect(Math.abs(error), `${fromName} to ${toName}`).toBeLessThan(1e-12);
          seen.add(fromName);
        }
    }
    // Names that no family contained are listed here, so a misspelt key or a unit gone from the
    // schema cannot slip through as a case that was never tried.
    expect(Object.keys({ ...sizes, ...zeros }).filter((name) => !seen.has(name))).toEqual([]);
  });
});

test.each<[name: string, system: UnitSystemKey, unit: string, value: number, text: string]>([
  ["DefaultToolsUnits.LENGTH", "metric", "M", 12, "12.0 m"],
  ["DefaultToolsUnits.LENGTH", "imperial", "M", 1.6129, `5'-3 1/2"`],
  ["DefaultToolsUnits.LENGTH", "usSurvey", "M", 1200, "3937.0 ft (US)"],
  ["DefaultToolsUnits.LENGTH_COORDINATE", "usCustomary", "M", -0.4572, "-1.5 ft"],
  ["DefaultToolsUnits.AREA", "metric", "SQ_M", 2.25, "2.25 m²"],
  ["DefaultToolsUnits.AREA", "imperial", "SQ_M", 0.09290304, "1.0 ft²"],
  ["DefaultToolsUnits.VOLUME", "metric", "CUB_M", 0.125, "0.125 m³"],
  ["DefaultToolsUnits.VOLUME", "usSurvey", "CUB_M", 0.764554857984, "27.0 ft³"],
  ["DefaultToolsUnits.ANGLE", "metric", "RAD", Math.PI / 8, `22°30'0"`],
  ["CivilUnits.STATION", "metric", "M", 1234.5, "1+234.50"],
  ["CivilUnits.STATION", "imperial", "M", 376.2756, "12+34.50"],
  ["CivilUnits.STATION", "usSurvey", "M", 1200, "39+37.00"],
  ["CivilUnits.LENGTH", "imperial", "M", 0.9144, "3.0 ft"],
  ["AecUnits.LENGTH", "metric", "M", 0.115, "0.115 m"],
  ["Formats.ScientificU", "metric", "M", 1250000, "1.25e+6 m"],
  ["Formats.Azimuth", "metric", "ARC_DEG", 135.5, `135°30'0"`],
  ["Formats.Bearing", "metric", "ARC_DEG", 135.5, `S44°30'0"E`],
  ["Formats.Ratio", "metric", "M_PER_M", 0.25, "0.25:1"],
])("%s in the %s system: %s %d is %s, there and back", async (name, system, unitName, value, text) => {
  const props = await new SchemaFormatsProvider(context, system).getFormat(name);
  if (props === undefined) throw new Error("There is no format");
  const format = await Format.createFromJSON(name, units, props);
  // The unit in which `value` is given and in which the parser has to return it, whatever units
  // the format shows.
  const unit = await units.findUnitByName(`Units.${unitName}`);
  expect((await FormatterSpec.create(name, format, units, unit)).applyFormatting(value)).toBe(text);
  const result = (await ParserSpec.create(format, units, unit)).parseToQuantityValue(text);
  // The text must match exactly, but the number only to nine decimals, because converting to the
  // shown unit and back can round.
  expect(result).toEqual({ ok: true, value: expect.closeTo(value, 9) });
});
