/*
 * Checks how formatMagnitude writes the number 5 for a quantity whose stored unit and shown unit
 * vary from case to case. Each case builds a small schema in memory, with one unit and one
 * quantity of its own, and passes it in through hand-made formatting options. One case converts;
 * the other three must end in the bare number.
 */
import { expect, test } from "vitest";
import { BasicUnitsProvider } from "#quantity/units/BasicUnitsProvider.ts";
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaFormatsProvider } from "#schema/formats/SchemaFormatsProvider.ts";
import { SchemaJsonLocater } from "#schema/locating/SchemaJsonLocater.ts";
import { Schema } from "#schema/Schema.ts";
import { getStandardSchemaProps } from "#schema/standard/standardSchemas.ts";
import { formatMagnitude } from "./fieldFormatting.ts";

test.each([
  ["in a unit of its format", "Units.M", "Units.FT", "16.4042 ft"],
  ["plain when it is stored in a unit of its schema", "Road.PACE", "Units.FT", "5"],
  ["plain when it is shown in a unit of its schema", "Units.M", "Road.PACE", "5"],
  ["plain when it is shown in a unit of something else", "Units.M", "Units.KG", "5"],
])("a quantity is written %s", (_, persistenceUnit, shownUnit, expected) => {
  const schemaContext = new SchemaContext();
  schemaContext.addLocater(new SchemaJsonLocater(getStandardSchemaProps));
  const references = ["Units", "Formats"].map((name) => ({ name, version: getStandardSchemaProps(name)?.version }));
  // One PACE is 0.75 m. The unit belongs to the Road schema alone, so the two cases that use it
  // expect no conversion.
  const pace = { phenomenon: "Units.LENGTH", unitSystem: "Units.SI", definition: "Units.M", numerator: 0.75 };
  // The 4 asks for four decimals: 5 m / 0.3048 = 16.40419…, written as "16.4042 ft".
  const width = { relativeError: 0, persistenceUnit, presentationUnits: [`Formats.DefaultRealU(4)[${shownUnit}]`] };
  const items = {
    PACE: { schemaItemType: "Unit", ...pace },
    WIDTH: { schemaItemType: "KindOfQuantity", ...width },
  };
  Schema.fromJsonSync({ name: "Road", version: "1.0.0", alias: "r", references, items }, schemaContext);
  const defaultFormats = new SchemaFormatsProvider(schemaContext);
  const formatting = { schemaContext, unitsProvider: new BasicUnitsProvider(), defaultFormats, formatSets: new Map() };
  expect(formatMagnitude(5, "Road.WIDTH", undefined, formatting)).toBe(expected);
});
