import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { createCycleError, SchemaGraph } from "#schema/context/SchemaGraph.ts";
import type { SchemaInfo } from "#schema/context/SchemaInfo.ts";
import { EntoSchemaError, EntoSchemaStatus } from "#schema/EntoSchemaError.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaReferenceProps } from "#schema/json/SchemaProps.ts";
import { EntoClass } from "#schema/model/classes/EntoClass.ts";
import type { Schema } from "#schema/Schema.ts";
import { SchemaKey, SchemaMatchType } from "#schema/SchemaKey.ts";
import { isEntoSpecVersionNewer } from "#schema/SchemaNamespaces.ts";
import type { AbstractParser, ParserType } from "./AbstractParser.ts";
import { resolveSchemaAndItemName } from "./resolveSchemaAndItemName.ts";
import { SchemaItemLoader } from "./SchemaItemLoader.ts";
import { type ISchemaPartVisitor, SchemaPartVisitorDelegate } from "./SchemaPartVisitorDelegate.ts";

/** The schemas that are being read synchronously, outermost first: a reference to one of them closes a circle. */
const schemasBeingRead = new Set<Schema>();

/**
 * Reads schema documents of one form into a context: the schema itself, the schemas that it refers to, its items.
 * A schema that can't be completed leaves the context as it was.
 */
export class SchemaReadHelper<Document, Raw> {
  static readonly resolveSchemaAndItemName = resolveSchemaAndItemName;
  static readonly isEntoSpecVersionNewer = isEntoSpecVersionNewer;

  private readonly parserType: ParserType<Document, Raw>;
  private readonly context: SchemaContext;
  private readonly visitor: SchemaPartVisitorDelegate | undefined;

  constructor(parserType: ParserType<Document, Raw>, context: SchemaContext, visitor?: ISchemaPartVisitor) {
    this.parserType = parserType;
    this.context = context;
    this.visitor = visitor && new SchemaPartVisitorDelegate(visitor);
  }

  // At once

  /** Fills an empty schema of the context. When the context has a version of it already, that one stays there. */
  readSchemaSync(schema: Schema, document: Document): Schema {
    const parser = new this.parserType(document);
    const loader = new SchemaItemLoader(schema, parser, false);
    try {
      schema.fromJSONSync(parser.parseSchema());
      this.checkForReadVersionConflict(schema.schemaKey);
      this.readContentsSync(schema, parser, loader);
      return schema;
    } catch (error) {
      throw parser.locateError(error, loader.place);
    }
  }

  private readContentsSync<R>(schema: Schema, parser: AbstractParser<R>, loader: SchemaItemLoader<R>): void {
    const { context, visitor } = this;
    const known = context.getCachedSchemaSync(new SchemaKey(schema.name));
    if (known === undefined) context.addSchemaSync(schema);
    schemasBeingRead.add(schema);
    try {
      for (const reference of parser.getReferences()) this.loadSchemaReferenceSync(schema, reference);
      visitor?.visitSchemaSync(schema, false);
      const items = loader.loadItems();
      if (visitor !== undefined) for (const item of items) visitor.visitSchemaPartSync(item);
      loader.loadCustomAttributesSync(schema, parser.getSchemaCustomAttributeProviders());
      visitor?.visitSchemaSync(schema);
    } catch (error) {
      if (known === undefined) context.removeSchema(schema.schemaKey);
      else this.restoreHierarchy(known);
      throw error;
    } finally {
      schemasBeingRead.delete(schema);
    }
  }

  /** Classes are known by name, whatever the version of their schema: another version may have changed their bases. */
  private restoreHierarchy(schema: Schema): void {
    this.context.classHierarchy.removeSchema(schema.schemaKey);
    for (const entoClass of schema.getItems(EntoClass)) entoClass.enterHierarchy();
  }

  private loadSchemaReferenceSync(schema: Schema, { name, version }: SchemaReferenceProps): void {
    const schemaKey = new SchemaKey(name, EntoVersion.fromString(version));
    const reference = this.context.getSchemaSync(schemaKey, SchemaMatchType.LatestWriteCompatible);
    if (reference === undefined) throw missingReference(`${name}.${version}`, schema);
    if (schemasBeingRead.has(reference)) {
      const path = [...schemasBeingRead];
      throw createCycleError(path.slice(path.indexOf(reference)));
    }
    schema.addReferenceSync(reference);
    SchemaGraph.generateGraphSync(schema).throwIfCycles();
    this.refuseInvalidReferences(schema);
  }

  // In the background

  /** Like `readSchemaSync`, but waits for the schemas that the document refers to. */
  async readSchema(schema: Schema, document: Document): Promise<Schema> {
    const { schemaKey } = await this.readSchemaInfo(schema, document);
    // Reporting the failure of a schema removes it from the context.
    await this.context.getCachedSchema(schemaKey);
    return schema;
  }

  /** Returns as soon as the references are known. The context hands out the schema when the rest is there. */
  async readSchemaInfo(schema: Schema, document: Document): Promise<SchemaInfo> {
    const parser = new this.parserType(document);
    const schemaInfo = this.parseSchemaInfo(schema, parser);
    const { promise, resolve } = Promise.withResolvers<Schema>();
    await this.context.addSchemaPromise(schemaInfo, schema, promise);
    resolve(this.loadSchema(schemaInfo, schema, parser));
    return schemaInfo;
  }

  private parseSchemaInfo(schema: Schema, parser: AbstractParser<Raw>): SchemaInfo {
    try {
      schema.fromJSONSync(parser.parseSchema());
      const { schemaKey, alias, label, description } = schema;
      const references = Array.from(parser.getReferences(), ({ name, version }) => ({
        schemaKey: new SchemaKey(name, EntoVersion.fromString(version)),
      }));
      this.checkForReadVersionConflict(schemaKey);
      return { schemaKey, alias, label, description, references };
    } catch (error) {
      throw parser.locateError(error);
    }
  }

  private async loadSchema(schemaInfo: SchemaInfo, schema: Schema, parser: AbstractParser<Raw>): Promise<Schema> {
    const { visitor } = this;
    const loader = new SchemaItemLoader(schema, parser, true);
    try {
      const graph = await SchemaGraph.generateGraph(schemaInfo, this.context);
      graph.throwIfCycles();
      for (const { schemaKey } of schemaInfo.references) await this.loadSchemaReference(schema, schemaKey);
      await visitor?.visitSchema(schema, false);
      const items = loader.loadItems();
      if (visitor !== undefined) for (const item of items) await visitor.visitSchemaPart(item);
      loader.loadCustomAttributesSync(schema, parser.getSchemaCustomAttributeProviders());
      await visitor?.visitSchema(schema);
      return schema;
    } catch (error) {
      this.context.classHierarchy.removeSchema(schema.schemaKey);
      throw parser.locateError(error, loader.place);
    }
  }

  private async loadSchemaReference(schema: Schema, schemaKey: SchemaKey): Promise<void> {
    const reference = await this.context.getSchema(schemaKey, SchemaMatchType.LatestWriteCompatible);
    if (reference === undefined) throw missingReference(String(schemaKey), schema);
    // A schema that is itself loaded in stages needs the items of its references later.
    if (schema.loadingController === undefined) await reference.loadingController?.wait();
    if (schema.references.some((present) => present.schemaKey.matches(reference.schemaKey))) return;
    await schema.addReference(reference);
    this.refuseInvalidReferences(schema);
  }

  // Rules

  /** A graph of schemas can't have two versions of one that shut out each other's readers. */
  checkForReadVersionConflict(schemaKey: SchemaKey): void {
    const known = this.context.getCachedSchemaInfoSync(new SchemaKey(schemaKey.name))?.schemaKey;
    if (known === undefined || known.readVersion === schemaKey.readVersion) return;
    throw new EntoSchemaError(
      EntoSchemaStatus.DuplicateSchema,
      `The schema '${schemaKey.toString(true)}' cannot be loaded: the read-incompatible version '${known.toString(true)}' is already loaded in this context. A schema graph cannot require two read-incompatible versions of the same schema.`,
    );
  }

  /** One message for each rule that a reference of the schema breaks. */
  *validateSchemaReferences(schema: Schema): Generator<string, void> {
    const byAlias = new Map<string, Schema>();
    for (const reference of schema.references) {
      if (reference.customAttributes?.has("CoreCustomAttributes.SupplementalSchema"))
        yield `Referenced schema '${reference.name}' of schema '${schema.name}' is a supplemental schema. Supplemental schemas are not allowed to be referenced.`;
      if (reference.schemaKey.matches(schema.schemaKey))
        yield `Schema '${schema.name}' has reference cycles: '${schema.name} --> ${reference.name}'`;
      const first = byAlias.get(reference.alias);
      if (first === undefined) byAlias.set(reference.alias, reference);
      else
        yield `Schema '${schema.name}' has multiple schema references (${first.name}, ${reference.name}) with the same alias '${reference.alias}', which is not allowed.`;
    }
  }

  private refuseInvalidReferences(schema: Schema): void {
    const messages = Array.from(this.validateSchemaReferences(schema), (message) => `${message}\r\n`);
    if (messages.length > 0) throw new EntoSchemaError(EntoSchemaStatus.InvalidEntoJson, messages.join(""));
  }
}

function missingReference(reference: string, schema: Schema): EntoSchemaError {
  return new EntoSchemaError(
    EntoSchemaStatus.UnableToLocateSchema,
    `Could not locate the referenced schema, ${reference}, of ${schema.name}`,
  );
}
