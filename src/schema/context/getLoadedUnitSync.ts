import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { UnitReference } from "#schema/model/quantities/Format.ts";
import { InvertedUnit } from "#schema/model/quantities/InvertedUnit.ts";
import { Unit } from "#schema/model/quantities/Unit.ts";
import type { Schema } from "#schema/Schema.ts";
import { type SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import type { SchemaContext } from "./SchemaContext.ts";

/** The unit that a loaded item refers to; `undefined` when it isn't loaded. */
export function getLoadedUnitSync(
  context: SchemaContext,
  { schemaKey, name }: Pick<UnitReference, "schemaKey" | "name">,
): Unit | InvertedUnit | undefined {
  const unit = getCachedSchemaSync(context, schemaKey, SchemaMatchType.Exact)?.getItemSync(name);
  return Unit.isUnit(unit) || InvertedUnit.isInvertedUnit(unit) ? unit : undefined;
}

/** A schema that the context has already; `undefined` for one that is still being loaded. */
export function getCachedSchemaSync(
  context: SchemaContext,
  schemaKey: SchemaKey,
  matchType: SchemaMatchType,
): Schema | undefined {
  try {
    return context.getCachedSchemaSync(schemaKey, matchType);
  } catch (error) {
    if (error instanceof EntoSchemaError && error.errorNumber === EntoSchemaStatus.UnableToLoadSchema) return undefined;
    throw error;
  }
}
