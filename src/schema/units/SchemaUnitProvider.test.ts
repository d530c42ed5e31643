/*
 * Tries `SchemaUnitProvider` on a small Roads schema whose units build on the standard ones and on
 * each other. The locater serves Roads from `items` and leaves other names to the standard
 * schemas. The tests cover conversions, the messages for units that cannot be converted,
 * definitions that run in a circle, and the search by name, label and phenomenon. Each case makes
 * a provider of its own, so what it finds does not depend on the cases before it.
 */
import { describe, expect, test } from "vitest";
import { Format } from "#quantity/format/Format.ts";
import { ParserSpec } from "#quantity/parse/ParserSpec.ts";
import { applyConversion } from "#quantity/units/applyConversion.ts";
import { BadUnit } from "#quantity/units/UnitProps.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
import { SchemaUnitProvider } from "./SchemaUnitProvider.ts";

/**
 * The system is Units.METRIC for all units made here, which the search for "wheels" by system
 * relies on.
 */
function unit(phenomenon: string, definition: string, numerator = 1) {
  return { schemaItemType: "Unit", phenomenon, unitSystem: "Units.METRIC", definition, numerator };
}

/** Units of a domain, some made of the standard ones, some faulty. */
const items = {
  PACE: { ...unit("Units.LENGTH", "u:CM", 75), label: "pace" },
  SQ_PACE: unit("Units.AREA", "PACE*r:PACE"),
  PACE_PER_PACE: unit("Units.SLOPE", "PACE*PACE(-1)"),
  WEAR: { schemaItemType: "Phenomenon", definition: "WEAR" },
  AXLE: unit("Roads.WEAR", "AXLE"),
  TRUCK: unit("Roads.WEAR", "AXLE", 4),
  PER_TRUCK: {
    schemaItemType: "InvertedUnit",
    label: "/truck",
    invertsUnit: "Roads.TRUCK",
    unitSystem: "Units.SI",
  },
  PER_AXLE: { schemaItemType: "InvertedUnit", invertsUnit: "Roads.AXLE", unitSystem: "Units.SI" },
  /** Counts half degrees from 5 °C. */
  FROST: { ...unit("Units.TEMPERATURE", "u:CELSIUS", 0.5), offset: 10 },
  GUESS: { ...unit("Units.LENGTH", "GUESS"), label: "guesses" },
  HEN: unit("Roads.WEAR", "EGG"),
  EGG: unit("Roads.WEAR", "HEN"),
  LOST: unit("Roads.WEAR", "NOWHERE"),
};
const references = [{ name: "Units", version: "1.0.0" }];
/**
 * The alias lets SQ_PACE name a unit of its own schema as "r:PACE", while "u:CM" goes through the
 * reference to Units.
 */
const roads: SchemaProps = { name: "Roads", version: "1.0.0", alias: "r", references, items };
const locater = new SchemaJsonLocater((name) => (name === "Roads" ? roads : getStandardSchemaProps(name)));

async function convert(provider: SchemaUnitProvider, value: number, from: string, to: string): Promise<number> {
  const [fromUnit, toUnit] = [await provider.findUnitByName(from), await provider.findUnitByName(to)];
  return applyConversion(value, await provider.getConversion(fromUnit, toUnit));
}

// A pace is 75 cm, so 4 are 3 m and a square pace is 0.75 * 0.75 = 0.5625 m². For FROST, 20 °C are
// 40 half degrees, less the offset of 10, which gives 30. Inverted units need a reciprocal: 8
// axles are 2 trucks, hence 0.5 PER_TRUCK.
test.each([
  [4, "Roads.PACE", 3, "Units.M"],
  [1, "Roads.SQ_PACE", 0.5625, "Units.SQ_M"],
  [0.5, "Roads.PACE_PER_PACE", 50, "Units.PERCENT_SLOPE"],
  [20, "Units.CELSIUS", 30, "Roads.FROST"],
  [1, "Roads.TRUCK", 4, "Roads.AXLE"],
  [8, "Roads.AXLE", 0.5, "Roads.PER_TRUCK"],
  [0.5, "Roads.PER_TRUCK", 8, "Roads.AXLE"],
  [4, "Roads.PER_TRUCK", 1, "Roads.PER_AXLE"],
])("%d %s are %d %s", async (value, from, expected, to) => {
  expect(await convert(new SchemaUnitProvider(locater), value, from, to)).toBeCloseTo(expected, 12);
});

// Units convert only if their definitions end in the same base units. A name that does not exist
// and an item that is no unit, here a phenomenon, give the same message.
test.each([
  ["Roads.TRUCK", "Units.M", "one is made of Roads.AXLE, the other of Units.M"],
  ["Roads.LOST", "Roads.AXLE", '"NOWHERE", which is no unit'],
  ["Roads.NONE", "Roads.AXLE", "Both provided units must be valid."],
  ["Roads.WEAR", "Roads.AXLE", "Both provided units must be valid."],
])("%s does not convert to %s", async (from, to, message) => {
  // Made outside the loop, so that the second attempt meets whatever the first one left in it and
  // must still fail with the same message.
  const provider = new SchemaUnitProvider(locater);
  // The second time there is something of the first attempt left.
  for (let i = 0; i < 2; i++) await expect(convert(provider, 1, from, to)).rejects.toThrow(message);
});

test("units that are defined by each other fail for all who ask at once", async () => {
  const provider = new SchemaUnitProvider(locater);
  // Both conversions start before either is awaited, so the two lookups overlap in one provider.
  // If HEN and EGG just waited for each other, neither promise would settle and the test would
  // time out.
  const conversions = ["HEN", "EGG"].map((name) => convert(provider, 1, `Roads.${name}`, "Roads.AXLE"));
  for (const result of await Promise.allSettled(conversions))
    expect(result).toMatchObject({ status: "rejected", reason: { message: expect.stringContaining("leads back") } });
});

describe("finds", () => {
  // Two entries mean the same unit, as names are compared without regard to case. The search by
  // label still finds PACE by "steps" from the earlier entry, while `getAlternateDisplayLabels`
  // returns those of the last one only.
  const extraData = [
    { name: "Roads.AXLE", altDisplayLabels: ["Wheels"] },
    { name: "Roads.PACE", altDisplayLabels: ["Steps"] },
    { name: "roads.pace", altDisplayLabels: ["Strides"] },
  ];

  test("an inverted unit with what its unit measures, at once when it is loaded", async () => {
    const provider = new SchemaUnitProvider(locater);
    // The synchronous lookup does not load anything, so it answers with a bad unit until the
    // asynchronous one has brought in the schema. PER_TRUCK names no phenomenon itself and takes
    // Roads.WEAR from TRUCK.
    expect(provider.findUnitByNameSync("Roads.PER_TRUCK")).toEqual(new BadUnit());
    const found = await provider.findUnitByName("Roads.PER_TRUCK");
    expect(found).toEqual({
      name: "Roads.PER_TRUCK",
      label: "/truck",
      phenomenon: "Roads.WEAR",
      isValid: true,
      system: "Units.SI",
    });
    expect(provider.findUnitByNameSync("Roads.PER_TRUCK")).toEqual(found);
  });

  test.each([
    ["mm", "Units.LENGTH", undefined, "Units.MM"],
    ["PACE", "Units.LENGTH", undefined, "Roads.PACE"],
    ["steps", undefined, undefined, "Roads.PACE"],
    ["wheels", "Units.LENGTH", undefined, ""],
    ["wheels", "Roads.WEAR", "Units.METRIC", "Roads.AXLE"],
    ["ft", "Units.LENGTH", "Units.SI", ""],
  ])("the unit of %s in %s and %s", async (label, phenomenon, system, name) => {
    const provider = new SchemaUnitProvider(locater, extraData);
    // Nothing in "Units.LENGTH" leads to Roads, so this lookup loads that schema before the search
    // by label.
    await provider.findUnitByName("Roads.PACE");
    expect((await provider.findUnit(label, phenomenon, system)).name).toBe(name);
  });

  test("the units of a phenomenon in all schemas, of which a faulty one spoils no other", async () => {
    const provider = new SchemaUnitProvider(locater);
    const pace = await provider.findUnitByName("Roads.PACE");
    const format = await Format.createFromJSON("F", provider, { type: "Decimal" });
    // The format names no units, so the parser takes its labels from the units of the pace's
    // phenomenon. It returns paces: 3 m / 0.75 is 4. GUESS is defined by itself and not by the
    // metre, so its label stays unknown without stopping the others.
    const spec = await ParserSpec.create(format, provider, pace);
    expect(spec.parseToQuantityValue("3 m")).toEqual({ ok: true, value: 4 });
    expect(spec.parseToQuantityValue("3 guesses")).toEqual({ ok: false, error: "UnknownUnit" });
  });

  test("the last of the further labels of a unit", () => {
    expect(new SchemaUnitProvider(locater, extraData).getAlternateDisplayLabels("Roads.PACE")).toEqual(["Strides"]);
  });
});
