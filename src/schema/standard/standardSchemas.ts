import unitsSchema from "#quantity/units/Units.json" with { type: "json" };
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import aecUnitsSchema from "./AecUnits.json" with { type: "json" };
import civilUnitsSchema from "./CivilUnits.json" with { type: "json" };
import defaultToolsUnitsSchema from "./DefaultToolsUnits.json" with { type: "json" };
import formatsSchema from "./Formats.json" with { type: "json" };

/**
 * The units, the formats and the kinds of quantity that the system brings along, each schema after those that it
 * refers to.
 */
export const standardSchemas: readonly SchemaProps[] = [
  unitsSchema,
  formatsSchema,
  defaultToolsUnitsSchema,
  civilUnitsSchema,
  aecUnitsSchema,
];

/** Returns a standard schema by its name, in any case. For a `SchemaJsonLocater`. */
export function getStandardSchemaProps(schemaName: string): SchemaProps | undefined {
  const lowerCase = schemaName.toLowerCase();
  return standardSchemas.find(({ name }) => name.toLowerCase() === lowerCase);
}
