import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { QueryRowFormat } from "#common/query/QueryRowFormat.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import {
  EntoSqlSchemaLocater,
  type EntoSqlSchemaLocaterOptions,
  type SchemaQueryOptions,
} from "#schema/locating/EntoSqlSchemaLocater.ts";
import type { SchemaKey } from "#schema/SchemaKey.ts";

/** Finds the schemas of an open model, and reads their items in the background. */
export class VarnixIncrementalSchemaLocater extends EntoSqlSchemaLocater {
  private readonly varnix: VarnixDb;

  constructor(varnix: VarnixDb, options?: EntoSqlSchemaLocaterOptions) {
    super(options);
    this.varnix = varnix;
  }

  protected async executeQuery<Row extends object>(query: string, options: SchemaQueryOptions = {}): Promise<Row[]> {
    const binder = new QueryBinder();
    for (const [name, value] of Object.entries(options.parameters ?? {})) binder.bindString(name, value);
    const reader = this.varnix.createQueryReader(query, binder, { rowFormat: QueryRowFormat.UseEntoSqlPropertyNames });
    return (await reader.toArray()) as Row[];
  }

  protected async getSchemaProps(schemaKey: SchemaKey): Promise<SchemaProps> {
    return this.varnix.getSchemaProps(schemaKey.name);
  }

  protected async supportPartialSchemaLoading(): Promise<boolean> {
    return this.varnix.querySchemaVersionNumbers("EntoDbMeta") !== undefined;
  }
}
