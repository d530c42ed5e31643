/*
 * Checks which format a kind of quantity gets in each unit system, that the synchronous look-up
 * agrees with the asynchronous one once the schemas are loaded, and which changes are told. The
 * tests load a small schema "Pipes" next to the standard ones, in a new context each time, so that
 * nothing is loaded before a test asks for it.
 */
import { expect, test } from "vitest";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { KindOfQuantityProps, SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
import { SchemaFormatsProvider } from "./SchemaFormatsProvider.ts";

function length(persistenceUnit: string, ...presentationUnits: string[]): KindOfQuantityProps {
  const schemaItemType = "KindOfQuantity";
  return { schemaItemType, label: "Length", relativeError: 0.001, persistenceUnit, presentationUnits };
}

/**
 * Each is an override of "DefaultRealU" with precision 2 and one unit. A precision of 6 in a
 * result therefore shows that none of these was chosen.
 */
const [metres, feet, surveyFeet] = ["M", "FT", "US_SURVEY_FT"].map((unit) => `Formats.DefaultRealU(2)[Units.${unit}]`);
/**
 * The order of the presentation units matters: the first is the default. BOTH begins with feet, so
 * an answer in metres proves that the unit system decided.
 */
const pipes: SchemaProps = {
  name: "Pipes",
  version: "1.0.0",
  alias: "p",
  references: ["Units", "Formats"].map((name) => ({ name, version: "1.0.0" })),
  items: {
    BOTH: length("Units.MM", feet, metres),
    SURVEYED: length("Units.M", metres, feet, surveyFeet),
    ONLY_FEET: length("Units.M", feet),
    ANY_UNIT: length("Units.FT", "Formats.DefaultRealU"),
  },
};

function createContext(): SchemaContext {
  const context = new SchemaContext();
  context.addLocater(new SchemaJsonLocater((name) => (name === "Pipes" ? pipes : getStandardSchemaProps(name))));
  return context;
}

// ANY_UNIT shows both ends of the search. Its format has no unit and so suits no system; stored in
// feet, it gets the stored unit for "imperial", but for "metric" it falls through to the default
// format, which names no unit.
test.each<[name: string, system: string | undefined, unit: string | undefined, precision: number]>([
  ["BOTH", "metric", "Units.M", 2],
  ["BOTH", "imperial", "Units.FT", 2],
  ["BOTH", "usCustomary", "Units.FT", 2],
  ["BOTH", "usSurvey", "Units.FT", 2],
  ["SURVEYED", "usSurvey", "Units.US_SURVEY_FT", 2],
  // No format suits, so the values are shown as they are stored.
  ["ONLY_FEET", "metric", "Units.M", 6],
  ["ANY_UNIT", "metric", undefined, 6],
  ["ANY_UNIT", "imperial", "Units.FT", 6],
  // Nothing to choose by, so the first format does.
  ["BOTH", undefined, "Units.FT", 2],
  ["BOTH", "", "Units.FT", 2],
  ["SURVEYED", "nautical", "Units.M", 2],
])("%s in the system %s is written in %s", async (item, system, unit, precision) => {
  const provider = new SchemaFormatsProvider(createContext());
  const name = `Pipes.${item}`;
  // Nothing is loaded yet, so the synchronous look-up has no answer. The asynchronous one below
  // loads the schemas, after which both must agree.
  expect(provider.getFormatSync(name, system as UnitSystemKey)).toBeUndefined();
  const format = await provider.getFormat(name, system as UnitSystemKey);
  expect(format).toMatchObject({ type: "Decimal", name, label: "Length", precision });
  expect(format).not.toHaveProperty("schemaItemType");
  expect(format?.composite?.units[0].name).toBe(unit);
  expect(provider.getFormatSync(name, system as UnitSystemKey)).toEqual(format);
});

test("formats go by their own names, as their schema has them", async () => {
  const provider = new SchemaFormatsProvider(createContext(), "metric");
  const format = await provider.getFormat("Formats.DefaultRealU");
  expect(format).toMatchObject({ schema: "Formats", schemaItemType: "Format", name: "DefaultRealU", type: "Decimal" });
  expect(provider.getFormatSync("Formats:DefaultRealU")).toEqual(format);
  // In turn: a missing format, an item that is no kind of quantity, a missing item, a missing
  // schema and a name without a schema. Each must resolve to `undefined` rather than reject.
  for (const name of ["Formats.NONE", "Units.M", "Pipes.NONE", "None.BOTH", "BOTH"])
    expect(await provider.getFormat(name), name).toBeUndefined();
});

test("another unit system changes the formats that were answered", async () => {
  const provider = new SchemaFormatsProvider(createContext(), "metric");
  const changes: unknown[] = [];
  provider.onFormatsChanged.addListener((args) => changes.push(args));
  for (const name of ["Pipes.BOTH", "Pipes.BOTH", "Formats.DefaultRealU"]) await provider.getFormat(name);
  provider.unitSystem = "metric";
  provider.unitSystem = "imperial";
  // One event with one name: the second request adds nothing to the set, formats of "Formats" are
  // not recorded because no unit system affects them, and setting "metric" again changes nothing.
  expect(changes).toEqual([{ formatsChanged: ["Pipes.BOTH"] }]);
  expect(provider.getFormatSync("Pipes.BOTH")?.composite?.units[0].name).toBe("Units.FT");
});

test("a schema that is still being loaded has no formats yet", async () => {
  const context = createContext();
  const provider = new SchemaFormatsProvider(context, "metric");
  const loading = context.getSchema(new SchemaKey("Pipes"));
  // Lets the context take note of the schema before the loading ends, which the next line
  // confirms. The synchronous look-up must then answer `undefined` rather than throw.
  await Promise.resolve();
  expect(context.schemaExists(new SchemaKey("Pipes"))).toBe(true);
  expect(provider.getFormatSync("Pipes.BOTH")).toBeUndefined();
  await loading;
  expect(provider.getFormatSync("Pipes.BOTH")).toBeDefined();
});
