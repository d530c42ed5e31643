import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { Schema } from "#schema/Schema.ts";
import { type SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import type { SchemaInfo } from "./SchemaInfo.ts";
import type { ISchemaLocater } from "./SchemaLocater.ts";

interface SchemaEntry {
  readonly schemaInfo: SchemaInfo;
  readonly schema: Schema;
  /** Present while the schema is being loaded. */
  schemaPromise?: Promise<Schema>;
}

/** The schemas that are known, one of a name, some of them perhaps still being loaded. */
export class SchemaCache implements ISchemaLocater {
  private readonly entries: SchemaEntry[] = [];

  get count(): number {
    return this.entries.length;
  }

  /** Adds a schema that is still being loaded; all requests for it share the promise. */
  async addSchemaPromise(schemaInfo: SchemaInfo, schema: Schema, schemaPromise: Promise<Schema>): Promise<void> {
    this.refuseDuplicate(schemaInfo.schemaKey);
    const entry: SchemaEntry = { schemaInfo, schema, schemaPromise };
    this.entries.push(entry);
    schemaPromise.then(
      () => {
        entry.schemaPromise = undefined;
      },
      // `getSchema` hands the failure to those who ask for the schema.
      () => {},
    );
  }

  addSchemaSync(schema: Schema): void {
    this.refuseDuplicate(schema.schemaKey);
    this.entries.push({ schemaInfo: schema, schema });
  }

  async addSchema(schema: Schema): Promise<void> {
    this.addSchemaSync(schema);
  }

  private refuseDuplicate(schemaKey: SchemaKey): void {
    if (this.schemaExists(schemaKey))
      throw new EntoSchemaError(
        EntoSchemaStatus.DuplicateSchema,
        `The schema, ${schemaKey}, already exists within this cache.`,
      );
  }

  schemaExists(schemaKey: SchemaKey): boolean {
    return this.findEntry(schemaKey, SchemaMatchType.Latest) !== undefined;
  }

  findEntry(schemaKey: SchemaKey, matchType: SchemaMatchType): SchemaEntry | undefined {
    return this.entries.find((entry) => schemaKey.matches(entry.schemaInfo.schemaKey, matchType));
  }

  removeEntry(schemaKey: SchemaKey): void {
    const index = this.entries.findIndex((entry) => schemaKey.matches(entry.schemaInfo.schemaKey));
    if (index >= 0) this.entries.splice(index, 1);
  }

  getSchemaInfoSync(schemaKey: SchemaKey, matchType: SchemaMatchType = SchemaMatchType.Latest): SchemaInfo | undefined {
    return this.findEntry(schemaKey, matchType)?.schemaInfo;
  }

  async getSchemaInfo(schemaKey: SchemaKey, matchType?: SchemaMatchType): Promise<SchemaInfo | undefined> {
    return this.getSchemaInfoSync(schemaKey, matchType);
  }

  /** Waits for a schema that is being loaded. One that cannot be loaded is forgotten, and the failure passed on. */
  async getSchema(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType = SchemaMatchType.Latest,
  ): Promise<Schema | undefined> {
    const entry = this.findEntry(schemaKey, matchType);
    if (entry?.schemaPromise === undefined) return entry?.schema;
    try {
      return await entry.schemaPromise;
    } catch (error) {
      // It may have been removed already, and a new attempt taken its place.
      const index = this.entries.indexOf(entry);
      if (index >= 0) this.entries.splice(index, 1);
      throw error;
    }
  }

  getSchemaSync(schemaKey: SchemaKey, matchType: SchemaMatchType = SchemaMatchType.Latest): Schema | undefined {
    const entry = this.findEntry(schemaKey, matchType);
    if (entry?.schemaPromise !== undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.UnableToLoadSchema,
        `The Schema ${schemaKey} is partially loaded so cannot be loaded synchronously.`,
      );
    return entry?.schema;
  }
}
