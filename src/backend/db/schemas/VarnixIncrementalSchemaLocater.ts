/*
 * Ties the general schema locater to one open model: its queries run through the model's query
 * reader, whole schemas come from the model itself, and partial loading depends on the EntoDbMeta
 * schema being there.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { EntoSqlSchemaLocaterOptions } from "#schema/locating/EntoSqlSchemaLocater.ts";
import { QueriedSchemaLocater } from "#schema/locating/QueriedSchemaLocater.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";

/** Finds the schemas of an open model, and reads their items in the background. */
export class VarnixIncrementalSchemaLocater extends QueriedSchemaLocater {
  private readonly varnix: VarnixDb;

  constructor(varnix: VarnixDb, options?: EntoSqlSchemaLocaterOptions) {
    // Uses the parameter because `this.varnix` is not set until the base constructor has returned.
    super((...args) => varnix.createQueryReader(...args), options);
    this.varnix = varnix;
  }

  protected override async getSchemaProps(schemaKey: SchemaKey): Promise<SchemaProps> {
    return this.varnix.getSchemaProps(schemaKey.name);
  }

  protected override async supportPartialSchemaLoading(): Promise<boolean> {
    return this.varnix.querySchemaVersionNumbers("EntoDbMeta") !== undefined;
  }
}
