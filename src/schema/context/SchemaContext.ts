import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { SchemaItem, SchemaItemFilter } from "#schema/model/SchemaItem.ts";
import type { Schema } from "#schema/Schema.ts";
import { parseFullName, type SchemaItemKey } from "#schema/SchemaItemKey.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { EntoClassHierarchy } from "./EntoClassHierarchy.ts";
import { SchemaCache } from "./SchemaCache.ts";
import type { SchemaInfo } from "./SchemaInfo.ts";
import type { ISchemaLocater } from "./SchemaLocater.ts";

/**
 * Where schemas are found: first among those that are known already, then through each locater in the order
 * in which they were added. A context can itself be a locater of another one.
 */
export class SchemaContext implements ISchemaLocater {
  /** Which class derives from which, for all schemas of the context. */
  readonly classHierarchy = new EntoClassHierarchy();
  private readonly knownSchemas = new SchemaCache();
  private readonly _locaters: ISchemaLocater[] = [this.knownSchemas];

  get locaters(): readonly ISchemaLocater[] {
    return this._locaters;
  }

  addLocater(locater: ISchemaLocater): void {
    this._locaters.push(locater);
  }

  async addSchema(schema: Schema): Promise<void> {
    this.knownSchemas.addSchemaSync(schema);
  }

  addSchemaSync(schema: Schema): void {
    this.knownSchemas.addSchemaSync(schema);
  }

  /** Adds a schema that is still being loaded. */
  async addSchemaPromise(schemaInfo: SchemaInfo, schema: Schema, schemaPromise: Promise<Schema>): Promise<void> {
    await this.knownSchemas.addSchemaPromise(schemaInfo, schema, schemaPromise);
  }

  /** Forgets a schema and what its classes derive from: for a reader that added a schema and cannot complete it. */
  removeSchema(schemaKey: SchemaKey): void {
    this.knownSchemas.removeEntry(schemaKey);
    this.classHierarchy.removeSchema(schemaKey);
  }

  /** Whether a schema of that name is known, be it still being loaded. */
  schemaExists(schemaKey: SchemaKey): boolean {
    return this.knownSchemas.schemaExists(schemaKey);
  }

  async getCachedSchema(schemaKey: SchemaKey, matchType?: SchemaMatchType): Promise<Schema | undefined> {
    return this.knownSchemas.getSchema(schemaKey, matchType);
  }

  getCachedSchemaSync(schemaKey: SchemaKey, matchType?: SchemaMatchType): Schema | undefined {
    return this.knownSchemas.getSchemaSync(schemaKey, matchType);
  }

  getCachedSchemaInfoSync(schemaKey: SchemaKey, matchType?: SchemaMatchType): SchemaInfo | undefined {
    return this.knownSchemas.getSchemaInfoSync(schemaKey, matchType);
  }

  /** What is known of a schema without its items. A locater that can't tell loads the schema for it. */
  async getSchemaInfo(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType = SchemaMatchType.Latest,
  ): Promise<SchemaInfo | undefined> {
    for (const locater of this._locaters) {
      const schemaInfo =
        locater.getSchemaInfo !== undefined
          ? await locater.getSchemaInfo(schemaKey, matchType, this)
          : await locater.getSchema(schemaKey, matchType, this);
      if (schemaInfo !== undefined) return schemaInfo;
    }
    return undefined;
  }

  async getSchema(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType = SchemaMatchType.Latest,
  ): Promise<Schema | undefined> {
    for (const locater of this._locaters) {
      const schema = await locater.getSchema(schemaKey, matchType, this);
      if (schema !== undefined) return schema;
    }
    return undefined;
  }

  getSchemaSync(schemaKey: SchemaKey, matchType: SchemaMatchType = SchemaMatchType.Latest): Schema | undefined {
    for (const locater of this._locaters) {
      const schema = locater.getSchemaSync(schemaKey, matchType, this);
      if (schema !== undefined) return schema;
    }
    return undefined;
  }

  /** Finds an item by the name of its schema and its own, by full name, or by key; whatever the schema's version. */
  async getSchemaItem<T extends SchemaItem = SchemaItem>(
    schemaName: string,
    itemName: string,
    itemClass?: SchemaItemFilter<T>,
  ): Promise<T | undefined>;
  async getSchemaItem<T extends SchemaItem = SchemaItem>(
    fullNameOrKey: string | SchemaItemKey,
    itemClass?: SchemaItemFilter<T>,
  ): Promise<T | undefined>;
  async getSchemaItem<T extends SchemaItem>(
    schemaOrItem: string | SchemaItemKey,
    nameOrClass?: string | SchemaItemFilter<T>,
    itemClass?: SchemaItemFilter<T>,
  ): Promise<T | undefined> {
    const schema = await this.getSchema(schemaKeyOf(schemaOrItem));
    if (typeof nameOrClass === "string") return schema?.getItem(nameOrClass, itemClass);
    if (typeof schemaOrItem === "string") return schema?.lookupItem(schemaOrItem, nameOrClass);
    return schema?.getItem(schemaOrItem.name, nameOrClass);
  }

  /** Like `getSchemaItem`, from what is loaded or can be loaded at once. */
  getSchemaItemSync<T extends SchemaItem = SchemaItem>(
    schemaName: string,
    itemName: string,
    itemClass?: SchemaItemFilter<T>,
  ): T | undefined;
  getSchemaItemSync<T extends SchemaItem = SchemaItem>(
    fullNameOrKey: string | SchemaItemKey,
    itemClass?: SchemaItemFilter<T>,
  ): T | undefined;
  getSchemaItemSync<T extends SchemaItem>(
    schemaOrItem: string | SchemaItemKey,
    nameOrClass?: string | SchemaItemFilter<T>,
    itemClass?: SchemaItemFilter<T>,
  ): T | undefined {
    const schema = this.getSchemaSync(schemaKeyOf(schemaOrItem));
    if (typeof nameOrClass === "string") return schema?.getItemSync(nameOrClass, itemClass);
    if (typeof schemaOrItem === "string") return schema?.lookupItemSync(schemaOrItem, nameOrClass);
    return schema?.getItemSync(schemaOrItem.name, nameOrClass);
  }

  /** @deprecated Add the item to its schema. */
  async addSchemaItem(item: SchemaItem): Promise<void> {
    const { schemaKey } = item.key;
    const schema = await this.getSchema(schemaKey, SchemaMatchType.Exact);
    if (schema === undefined)
      throw new EntoSchemaError(
        EntoSchemaStatus.UnableToLocateSchema,
        `Unable to add the schema item ${item.name} to the schema ${schemaKey} because the schema could not be located.`,
      );
    schema.addItem(item);
  }
}

function schemaKeyOf(schemaOrItem: string | SchemaItemKey): SchemaKey {
  if (typeof schemaOrItem !== "string") return schemaOrItem.schemaKey;
  const [schemaName] = parseFullName(schemaOrItem);
  return new SchemaKey(schemaName === "" ? schemaOrItem : schemaName);
}
