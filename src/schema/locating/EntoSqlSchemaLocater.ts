/*
 * Answers the two questions of the incremental locater, which schemas there are and what a whole
 * schema holds, with queries that a subclass executes. The infos come from one query over all
 * schemas. A whole document comes from a single query, from one query per kind of item, or from
 * the subclass itself when the tables can't be queried. Rows carry JSON, which `SchemaParser`
 * turns into the props that the base class reads into the schema.
 */
import { Logger } from "#core/logging/Logger.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaInfo, SchemaReferenceInfo } from "#schema/context/SchemaInfo.ts";
import { SchemaItemType } from "#schema/EntoObjects.ts";
import type { SchemaItemProps, SchemaProps, SchemaReferenceProps } from "#schema/json/SchemaProps.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import { IncrementalSchemaLocater, type IncrementalSchemaLocaterOptions } from "./IncrementalSchemaLocater.ts";
import { keyByName, type QueriedSchema, SchemaParser } from "./SchemaParser.ts";
import { createItemQuery, FullSchemaQueries, SchemaStubQueries } from "./schemaQueries.ts";

export interface EntoSqlSchemaLocaterOptions extends IncrementalSchemaLocaterOptions {
  /** Reads a schema with one query for each kind of item, side by side, instead of one for all. */
  readonly useMultipleQueries?: boolean;
}

export interface SchemaQueryOptions {
  /** Values for the `:name`s in the query. */
  readonly parameters?: Readonly<Record<string, string>>;
}

interface SchemaInfoRow {
  readonly name: string;
  readonly version: string;
  readonly alias: string;
  readonly label?: string;
  readonly description?: string;
  /**
   * JSON text of an array of names and versions. It has to be an array even for a schema without
   * references, because `loadSchemaInfos` maps over the parsed value.
   */
  readonly references: string;
}

interface SchemaRow {
  readonly schema: string;
}

interface ItemRow {
  /**
   * Either JSON text or an object that is already parsed; `querySchemaItem` takes both.
   */
  readonly item: string | SchemaItemProps;
}

/** Finds the schemas of a model by queries over its schema tables. The owner of the model runs them. */
export abstract class EntoSqlSchemaLocater extends IncrementalSchemaLocater {
  /**
   * `declare` narrows the type without creating a field. A real field could be initialized to
   * `undefined` after the base constructor has set the options.
   */
  declare protected readonly options: EntoSqlSchemaLocaterOptions;

  constructor(options?: EntoSqlSchemaLocaterOptions) {
    // When `options` is `undefined`, the default of the base class applies, so `this.options` is
    // an object in any case.
    super(options);
  }

  /** All rows, each as an object by the names of its columns. */
  protected abstract executeQuery<Row extends object>(query: string, options?: SchemaQueryOptions): Promise<Row[]>;
  /** Returns the whole document of a schema by other means, for models whose tables can't be queried. */
  protected abstract getSchemaProps(schemaKey: SchemaKey): Promise<SchemaProps | undefined>;
  /**
   * When this resolves to false, `getSchemaJson` runs no query and relies on `getSchemaProps`.
   */
  protected abstract supportPartialSchemaLoading(context: SchemaContext): Promise<boolean>;

  protected async loadSchemaInfos(): Promise<SchemaInfo[]> {
    const rows = await this.executeQuery<SchemaInfoRow>(SchemaStubQueries.schemaInfoQuery);
    // Name and version are joined to one key text, such as "Rooms.01.02.03". A row that can't be
    // parsed fails the whole list.
    return rows.map(({ name, version, alias, label, description, references }) => ({
      schemaKey: SchemaKey.parseString(`${name}.${version}`),
      alias,
      label,
      description,
      references: JSON.parse(references).map(parseReference),
    }));
  }

  /**
   * An `undefined` result makes the base class drop the schema's info and fail the load as a
   * schema that is gone.
   */
  protected async getSchemaJson(schemaKey: SchemaKey, context: SchemaContext): Promise<SchemaProps | undefined> {
    if (!(await this.supportPartialSchemaLoading(context))) return this.getSchemaProps(schemaKey);
    const { useMultipleQueries = false } = this.options;
    const start = performance.now();
    const schemaProps = await (useMultipleQueries
      ? this.getFullSchemaMultipleQueries(schemaKey)
      : this.getFullSchema(schemaKey));
    // Covers the queries and the parsing, unlike the duration in `querySchemaItem`, which is taken
    // before the rows are parsed.
    const duration = Math.round(performance.now() - start);
    Logger.logTrace(SchemaLoggerCategory.Locater, `Recieved SchemaProps for ${schemaKey.name} in ${duration}ms`, {
      schemaName: schemaKey.name,
      queryMode: useMultipleQueries ? "parallel" : "single",
      duration,
    });
    return schemaProps;
  }

  protected async getFullSchema(schemaKey: SchemaKey): Promise<SchemaProps | undefined> {
    const schema = await this.querySchema(FullSchemaQueries.schemaQuery, schemaKey.name);
    if (schema === undefined) return undefined;
    // The query wraps each item as `{ item: … }`; the parser gets them unwrapped. A schema without
    // items keeps `undefined` here.
    const items = (schema.items as readonly { readonly item: SchemaItemProps }[] | undefined)?.map(({ item }) => item);
    return SchemaParser.parse({ ...schema, items });
  }

  protected async getSchemaNoItems(schemaName: string): Promise<SchemaProps | undefined> {
    const schema = await this.querySchema(FullSchemaQueries.schemaNoItemsQuery, schemaName);
    return schema && SchemaParser.parse(schema);
  }

  private async querySchema(query: string, schemaName: string): Promise<QueriedSchema | undefined> {
    // Only the first row is used; without one the result is `undefined`. The name travels as a
    // parameter and isn't written into the query.
    const [row] = await this.executeQuery<SchemaRow>(query, { parameters: { schemaName } });
    return row && JSON.parse(row.schema);
  }

  protected async getFullSchemaMultipleQueries(schemaKey: SchemaKey): Promise<SchemaProps | undefined> {
    // The queries start together, and `Promise.all` keeps their order: the schema comes first,
    // then one array per item type. If one fails, the whole load fails.
    const [schema, ...items] = await Promise.all([
      this.getSchemaNoItems(schemaKey.name),
      ...Object.values(SchemaItemType).map((type) => this.querySchemaItem(schemaKey.name, createItemQuery(type), type)),
    ]);
    // Without a schema row the items are dropped and the result is `undefined`.
    return schema && { ...schema, items: keyByName(items.flat()) };
  }

  protected async querySchemaItem(
    schemaName: string,
    query: string,
    schemaType: SchemaItemType,
  ): Promise<SchemaItemProps[]> {
    const start = performance.now();
    const rows = await this.executeQuery<ItemRow>(query, { parameters: { schemaName } });
    const duration = Math.round(performance.now() - start);
    Logger.logTrace(
      SchemaLoggerCategory.Locater,
      `Recieved rows of ${schemaType} items for ${schemaName} in ${duration}ms`,
      { schemaName, itemCount: rows.length, itemType: schemaType, duration },
    );
    return SchemaParser.parseSchemaItems(rows.map(({ item }) => (typeof item === "string" ? JSON.parse(item) : item)));
  }
}

function parseReference({ name, version }: SchemaReferenceProps): SchemaReferenceInfo {
  return { schemaKey: SchemaKey.parseString(`${name}.${version}`) };
}
