/*
 * Gives synchronous access to schemas by bare name, through a context of its own whose locater
 * reads JSON from the function passed in. Schemas read by one loader share that context, so a
 * later request can find what an earlier one loaded.
 */
import { SchemaContext } from "#schema/context/SchemaContext.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { Schema } from "#schema/Schema.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { SchemaJsonLocater } from "./SchemaJsonLocater.ts";

/** Schemas by name, in whatever version their owner has them, read when first asked for. */
export class SchemaLoader {
  readonly context = new SchemaContext();

  constructor(getSchemaProps: (schemaName: string) => SchemaProps | undefined) {
    this.context.addLocater(new SchemaJsonLocater(getSchemaProps));
  }

  tryGetSchema(schemaName: string): Schema | undefined {
    // A key needs a version, so 1.0.0 stands in it; `Latest` is what keeps a schema of, say,
    // version 2.0.1 from being turned down.
    return this.context.getSchemaSync(new SchemaKey(schemaName, new EntoVersion(1, 0, 0)), SchemaMatchType.Latest);
  }

  getSchema(schemaName: string): Schema {
    const schema = this.tryGetSchema(schemaName);
    if (schema === undefined)
      throw new EntoSchemaError(EntoSchemaStatus.UnableToLocateSchema, `reading schema=${schemaName}`);
    return schema;
  }
}
