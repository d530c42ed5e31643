/*
 * Checks unit conversion from the outside in: values and conversions of the standard units, lookup
 * by label, the parsing of definitions and names, and the loading of a schema. The conversion
 * tests share the process-wide store, which works the standard units out at its first use and
 * keeps them. The tests of loading create stores of their own, so their small schema never
 * replaces the standard units for the others.
 */
import { describe, expect, test } from "vitest";
import { applyConversion } from "./applyConversion.ts";
import { BasicUnitsProvider } from "./BasicUnitsProvider.ts";
import { BasicUnitsStore, basicUnitConversionData } from "./basicUnitConversionData.ts";
import { convert, getConversion, isCompatible } from "./convert.ts";
import { parseDefinition } from "./parseDefinition.ts";
import { qualifyItemName } from "./qualifyItemName.ts";
import { BasicUnit } from "./UnitProps.ts";

describe("the standard units", () => {
  // From the definitions of the SI, of the international yard and pound, and of the US survey foot.
  test.each([
    [1, "FT", 0.3048, "M"],
    [1, "MILE", 1609.344, "M"],
    [3937, "US_SURVEY_FT", 1200, "M"],
    [1, "NAUT_MILE", 1852, "M"],
    [1, "ACRE", 4046.8564224, "SQ_M"],
    [1, "GALLON", 3.785411784, "LITRE"],
    [1, "CUB_YRD", 0.764554857984, "CUB_M"],
    [180, "ARC_DEG", Math.PI, "RAD"],
    [100, "GRAD", 90, "ARC_DEG"],
    [1, "LBM", 0.45359237, "KG"],
    [1, "LBF", 4.4482216152605, "N"],
    [1, "PSI", 6894.757293168, "PA"],
    [100, "CELSIUS", 212, "FAHRENHEIT"],
    [0, "K", -273.15, "CELSIUS"],
    [1, "KWH", 3600000, "J"],
    [1, "HP", 745.69987158227, "W"],
    [1, "LBM_PER_CUB_FT", 16.018463373960142, "KG_PER_CUB_M"],
    [60, "RPM", 360, "DEG_PER_SEC"],
    [2, "PERCENT_SLOPE", 50, "RUN_PER_RISE"],
    [50, "RUN_PER_RISE", 2, "PERCENT_SLOPE"],
  ])("%d %s are %d %s", (value, from, expected, to) => {
    // The tolerance is absolute, 5e-10, whatever the size of the number. Around 3,600,000
    // neighbouring doubles lie about 4.7e-10 apart, so that row allows one step of rounding at
    // most.
    expect(convert(`Units.${from}`, `Units.${to}`, value)).toBeCloseTo(expected, 9);
  });

  // An inverted unit takes its phenomenon from the unit it inverts, so these pairs also cover
  // reciprocals. The value must not be zero, which has no reciprocal and would throw.
  test("all units of a phenomenon convert there and back", () => {
    const units = Array.from(basicUnitConversionData().values());
    for (const from of units)
      for (const to of units.filter(({ phenomenon }) => phenomenon === from.phenomenon)) {
        const back = convert(to.name, from.name, convert(from.name, to.name, 12.5));
        // The second argument names the failing pair, which the loop would otherwise hide.
        expect(Math.abs(back - 12.5), `${from.name} to ${to.name}`).toBeLessThan(1e-9);
      }
  });

  test("an inverted unit converts by the reciprocal", () => {
    const [inverted, plain] = ["Units.RUN_PER_RISE", "Units.RISE_PER_RUN"];
    // The inverted unit is the source, so its value is turned over before factor and offset apply.
    expect(getConversion(inverted, plain)).toEqual({ factor: 1, offset: 0, inversion: "InvertPreConversion" });
    // Between two inverted units the reciprocals cancel out, and no inversion is set.
    expect(getConversion(inverted, inverted)).toEqual({ factor: 1, offset: 0 });
    expect(isCompatible(inverted, plain)).toBe(true);
    // Here the inversion comes last: 0 * 1 + 0 is still 0, and taking its reciprocal throws even
    // in the lenient `applyConversion`.
    expect(() => applyConversion(0, getConversion(plain, inverted))).toThrow(
      expect.objectContaining({ errorNumber: 35049 }),
    );
  });

  test("what measures something else does not convert", () => {
    // Factor 1 and offset 0 go with the error, so that `applyConversion` returns the value
    // unchanged.
    expect(getConversion("Units.M", "Units.KG")).toEqual({ factor: 1, offset: 0, error: true });
    expect(() => convert("Units.M", "Units.NONE", 1)).toThrow(
      'Cannot convert value from "Units.M" to "Units.NONE" using invalid conversion metadata.',
    );
  });
});

test.each([
  ["ft", "Units.LENGTH", undefined, "Units.FT"],
  ["FEET", "Units.LENGTH", undefined, "Units.FT"],
  ["'", "Units.LENGTH", undefined, "Units.FT"],
  ["'", "Units.ANGLE", undefined, "Units.ARC_MINUTE"],
  ["MW", undefined, undefined, "Units.MEGAWATT"],
  ["ft", "Units.LENGTH", "Units.SI", ""],
])("finds the unit of %s in %s and %s", async (label, phenomenon, system, name) => {
  // A foot is not in the SI, so the last row gets an invalid unit, whose name is empty, instead of
  // an exception.
  expect((await new BasicUnitsProvider().findUnit(label, phenomenon, system)).name).toBe(name);
});

test("a unit without a label keeps nothing of what it was given", () => {
  // The constructor returns before its first assignment, so even the given system is dropped and
  // stays "unknown".
  expect(new BasicUnit("Units.ARC_DEG", "", "Units.ANGLE", "Units.SI")).toEqual(new BasicUnit());
  expect(new BasicUnit("Units.ARC_DEG", "°", "Units.ANGLE")).toMatchObject({ isValid: true, system: "unknown" });
});

describe("definitions", () => {
  test("sum the exponents of a name that comes twice", () => {
    // M keeps the place of its first mention and gets 1 + 1 = 2. The alias in "u:S" stays, because
    // the parser does not qualify names.
    expect(Array.from(parseDefinition("[KILO]*M*u:S(-2)*M").values())).toEqual([
      { name: "KILO", exponent: 1, constant: true },
      { name: "M", exponent: 2, constant: false },
      { name: "u:S", exponent: -2, constant: false },
    ]);
  });

  test.each(["", "M*", "M(x)", "[M", "M S"])("refuse %j", (definition) => {
    // Splitting at "*" leaves an empty text for "" and after "M*", and an empty text is no term.
    expect(() => parseDefinition(definition)).toThrow("Invalid definition expression.");
  });

  test("name items of their own schema or of another", () => {
    expect(["Units.FT", "FT", "u:FT"].map((name) => qualifyItemName(name, "Units"))).toEqual(Array(3).fill("Units.FT"));
  });
});

describe("a schema of units", () => {
  const unit = (definition: string) => ({ schemaItemType: "Unit", phenomenon: "Own.P", definition });
  // A is defined by itself, which makes it the base unit with factor 1. One B is 4 A, so a value
  // in B is a quarter of that in A: factor 0.25.
  const schema = { name: "Own", items: { A: unit("A"), B: { ...unit("A(2)"), numerator: 4 } } };

  test("is loaded once for all who wait, and again after a failure", async () => {
    const store = new BasicUnitsStore();
    // The failed attempt must be forgotten, or the loads below would get its rejection again.
    await expect(store.resolve(() => Promise.reject(new Error("offline")))).rejects.toThrow("offline");
    let loads = 0;
    const load = async () => {
      loads++;
      return schema;
    };
    // The second call comes while the first is still loading and joins its attempt, hence one load
    // and the very same map.
    const [first, second] = await Promise.all([store.resolve(load), store.resolve(load)]);
    expect(loads).toBe(1);
    expect(second).toBe(first);
    expect(first.get("Own.B")?.factor).toBe(0.25);
  });

  test("must not define units by each other", async () => {
    // Working out A asks for B, which asks for A again while A is still among its dependents.
    const items = { A: unit("B"), B: unit("A") };
    await expect(new BasicUnitsStore().resolve(async () => ({ name: "Own", items }))).rejects.toThrow("leads back");
  });
});
