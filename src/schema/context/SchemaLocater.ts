import type { Schema } from "#schema/Schema.ts";
import type { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import type { SchemaContext } from "./SchemaContext.ts";
import type { SchemaInfo } from "./SchemaInfo.ts";

/**
 * Finds schemas somewhere, and reads them into the context that asks. Returns `undefined` for those it doesn't have.
 */
export interface ISchemaLocater {
  getSchema(schemaKey: SchemaKey, matchType: SchemaMatchType, context: SchemaContext): Promise<Schema | undefined>;

  getSchemaSync(schemaKey: SchemaKey, matchType: SchemaMatchType, context: SchemaContext): Schema | undefined;

  /** What is known of a schema before it is loaded, from locaters that load in stages. */
  getSchemaInfo?(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<SchemaInfo | undefined>;
}
