import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { Schema } from "#schema/Schema.ts";
import { parseFullName } from "#schema/SchemaItemKey.ts";

/**
 * The schema and the item that a name means: "Units.M", or "u:M" with the alias that `schema` knows Units by.
 * The schema's name is empty for an item of the schema itself.
 */
export function resolveSchemaAndItemName(name: string, schema?: Schema): [schemaName: string, itemName: string] {
  const [schemaName, itemName] = parseFullName(name);
  if (schema === undefined || !name.includes(":")) return [schemaName, itemName];
  const referenceName = schema.getReferenceNameByAlias(schemaName);
  if (referenceName === undefined)
    throw new EntoSchemaError(
      EntoSchemaStatus.UnableToLocateSchema,
      `Could not resolve schema alias '${schemaName}' for schema item '${itemName}.`,
    );
  return [referenceName, itemName];
}
