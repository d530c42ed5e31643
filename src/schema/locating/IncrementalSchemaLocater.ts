import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaGraph } from "#schema/context/SchemaGraph.ts";
import type { SchemaInfo } from "#schema/context/SchemaInfo.ts";
import { SchemaLoadingController } from "#schema/context/SchemaLoadingController.ts";
import type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { JsonParser } from "#schema/reading/JsonParser.ts";
import { SchemaItemLoader } from "#schema/reading/SchemaItemLoader.ts";
import { SchemaReadHelper } from "#schema/reading/SchemaReadHelper.ts";
import { Schema } from "#schema/Schema.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { SchemaLoggerCategory } from "#schema/SchemaLoggerCategory.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import { SchemaInfoCache } from "./SchemaInfoCache.ts";

export interface IncrementalSchemaLocaterOptions {
  /** Leaves schemas as they are handed out, without the items that would come later. */
  readonly loadPartialSchemaOnly?: boolean;
}

/**
 * Hands schemas out before their items are there, and loads these in the background, those of referenced schemas first.
 * `getItem` of a schema waits until the item is loaded.
 */
export abstract class IncrementalSchemaLocater implements ISchemaLocater {
  protected readonly options: IncrementalSchemaLocaterOptions;
  protected readonly schemaInfoCache = new SchemaInfoCache(() => this.loadSchemaInfos());

  constructor(options: IncrementalSchemaLocaterOptions = {}) {
    this.options = options;
  }

  /** What is known of all schemas that the locater has. */
  protected abstract loadSchemaInfos(): Promise<Iterable<SchemaInfo>>;
  /** The whole document of a schema; `undefined` when it is gone. */
  protected abstract getSchemaJson(schemaKey: SchemaKey, context: SchemaContext): Promise<SchemaProps | undefined>;

  getSchemaInfo(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<SchemaInfo | undefined> {
    return this.schemaInfoCache.lookup(schemaKey, matchType, context);
  }

  async getSchema(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<Schema | undefined> {
    const schemaInfo = await this.getSchemaInfo(schemaKey, matchType, context);
    if (schemaInfo === undefined) return undefined;
    const partials = await this.createSchemaPartials(schemaInfo, context);
    for (const props of await this.sortSchemaPartials(partials, context))
      await this.startLoadingPartialSchema(props, context);
    return context.getCachedSchema(schemaInfo.schemaKey, matchType);
  }

  /** Nothing: what the locater knows has to be waited for. */
  getSchemaSync(): undefined {
    return undefined;
  }

  /** The partial documents of a schema and of all that it refers to, as far as the context lacks them. */
  private async createSchemaPartials(schemaInfo: SchemaInfo, context: SchemaContext): Promise<SchemaProps[]> {
    const missing = new Map<string, SchemaKey>();
    const visit = async ({ schemaKey, references }: SchemaInfo): Promise<void> => {
      const name = schemaKey.name.toLowerCase();
      if (missing.has(name) || context.schemaExists(schemaKey)) return;
      missing.set(name, schemaKey);
      for (const reference of references) {
        const found = await context.getSchemaInfo(reference.schemaKey);
        if (found !== undefined) await visit(found);
      }
    };
    await visit(schemaInfo);
    return Promise.all(Array.from(missing.values(), (schemaKey) => this.createSchemaProps(schemaKey, context)));
  }

  /** The document of a schema without its items. */
  protected async createSchemaProps(schemaKey: SchemaKey, schemaContext: SchemaContext): Promise<SchemaProps> {
    const schemaInfo = await findSchemaInfo(schemaKey, schemaContext);
    return {
      $schema: EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON,
      name: schemaKey.name,
      alias: schemaInfo.alias,
      version: schemaInfo.schemaKey.version.toString(),
      description: schemaInfo.description,
      label: schemaInfo.label,
      references: schemaInfo.references.map((reference) => ({
        name: reference.schemaKey.name,
        version: reference.schemaKey.version.toString(),
      })),
      items: {},
    };
  }

  /** Puts each document after those of the schemas that it refers to. */
  protected async sortSchemaPartials(
    schemaPartials: readonly SchemaProps[],
    schemaContext: SchemaContext,
  ): Promise<SchemaProps[]> {
    const schemaInfos = await Promise.all(
      schemaPartials.map(async (props) => {
        const { schemaKey, alias, references } = await findSchemaInfo(keyOf(props), schemaContext);
        return { schemaKey, alias, references, props };
      }),
    );
    return SchemaGraph.buildDependencyOrderedSchemaInfoList(schemaInfos).map(({ props }) => props);
  }

  /** Reads a schema as far as its document goes. The rest follows in the background. */
  protected async startLoadingPartialSchema(schemaProps: SchemaProps, schemaContext: SchemaContext): Promise<void> {
    if (schemaContext.schemaExists(keyOf(schemaProps))) return;
    const controller = new SchemaLoadingController();
    const schema = new Schema(schemaContext);
    schema.setLoadingController(controller);
    await new SchemaReadHelper(JsonParser, schemaContext).readSchema(schema, schemaProps);
    if (!this.options.loadPartialSchemaOnly) controller.start(this.startLoadingFullSchema(schema));
  }

  /** Completes a schema after all that it refers to. */
  protected async startLoadingFullSchema(schema: Schema): Promise<void> {
    const { loadingController } = schema;
    if (loadingController === undefined || loadingController.isComplete || loadingController.inProgress) return;
    // The documents come side by side. Only to read one, those that it refers to must be there.
    const document = this.getSchemaJson(schema.schemaKey, schema.context);
    document.catch(() => {});
    await Promise.all(schema.references.map((reference) => this.completeReference(reference)));
    await this.loadFullSchema(schema, document);
  }

  private async completeReference(reference: Schema): Promise<void> {
    const { loadingController } = reference;
    if (loadingController === undefined) return;
    if (!loadingController.isStarted) loadingController.start(this.startLoadingFullSchema(reference));
    await loadingController.wait();
  }

  /** Fills a schema with its items. One that can't be completed leaves the context, so that it may be tried again. */
  protected async loadFullSchema(schema: Schema, document: Promise<SchemaProps | undefined>): Promise<void> {
    const { context, schemaKey } = schema;
    try {
      const props = await document;
      if (props === undefined) {
        this.schemaInfoCache.remove(schemaKey, context);
        throw new EntoSchemaError(EntoSchemaStatus.UnableToLocateSchema, `Schema ${schemaKey.name} is gone.`);
      }
      const parser = new JsonParser(props);
      schema.fromJSONSync(parser.parseSchema());
      const loader = new SchemaItemLoader(schema, parser, true);
      loader.loadItems();
      loader.loadCustomAttributesSync(schema, parser.getSchemaCustomAttributeProviders());
    } catch (error) {
      context.removeSchema(schemaKey);
      // The model may have been closed meanwhile.
      const isGone = CorvaneError.isError(error, EntoSchemaStatus.UnableToLocateSchema);
      if (!isGone) Logger.logException(SchemaLoggerCategory.Locater, error);
      throw error;
    }
  }
}

function keyOf({ name, version }: SchemaProps): SchemaKey {
  return SchemaKey.parseString(`${name}.${version}`);
}

async function findSchemaInfo(schemaKey: SchemaKey, context: SchemaContext): Promise<SchemaInfo> {
  const schemaInfo = await context.getSchemaInfo(schemaKey, SchemaMatchType.Latest);
  if (schemaInfo === undefined) throw new Error(`Schema ${schemaKey.name} could not be found.`);
  return schemaInfo;
}
