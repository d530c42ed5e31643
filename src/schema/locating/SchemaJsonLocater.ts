/*
 * Finds a schema's JSON by name, checks that its version suits the request, and builds the schema
 * in the asking context. The asynchronous methods first look whether the context has the schema
 * already, and only then read the JSON; the synchronous one goes straight to the JSON.
 */
import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import type { SchemaInfo } from "#schema/context/SchemaInfo.ts";
import type { ISchemaLocater } from "#schema/context/SchemaLocater.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { Schema } from "#schema/Schema.ts";
import { SchemaKey, type SchemaMatchType } from "#schema/SchemaKey.ts";

/** Reads schemas from the JSON form that a function has for their names. */
export class SchemaJsonLocater implements ISchemaLocater {
  private readonly getProps: (schemaName: string) => SchemaProps | undefined;

  constructor(getProps: (schemaName: string) => SchemaProps | undefined) {
    this.getProps = getProps;
  }

  /**
   * The function knows names only, so the version is compared here, with a key made from the
   * document's own name and version. A version that does not match gives `undefined`, just as an
   * unknown name does.
   */
  private findProps(schemaKey: SchemaKey, matchType: SchemaMatchType): SchemaProps | undefined {
    const props = this.getProps(schemaKey.name);
    if (props === undefined) return undefined;
    const found = new SchemaKey(props.name, EntoVersion.fromString(props.version));
    return schemaKey.matches(found, matchType) ? props : undefined;
  }

  getSchemaSync(schemaKey: SchemaKey, matchType: SchemaMatchType, context: SchemaContext): Schema | undefined {
    const props = this.findProps(schemaKey, matchType);
    return props && Schema.fromJsonSync(props, context);
  }

  async getSchema(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<Schema | undefined> {
    // Another call may have begun to load it since the context looked.
    if (context.schemaExists(schemaKey)) return context.getCachedSchema(schemaKey, matchType);
    const props = this.findProps(schemaKey, matchType);
    return props && Schema.fromJson(props, context);
  }

  async getSchemaInfo(
    schemaKey: SchemaKey,
    matchType: SchemaMatchType,
    context: SchemaContext,
  ): Promise<SchemaInfo | undefined> {
    // A schema that the context has, even one still loading, must not be started a second time.
    if (context.schemaExists(schemaKey)) return context.getCachedSchemaInfoSync(schemaKey, matchType);
    const props = this.findProps(schemaKey, matchType);
    if (props === undefined) return undefined;
    // Waits for the info only. The schema's own promise may still fail later, and without a
    // handler that would be an unhandled rejection.
    const schemaInfo = await Schema.startLoadingFromJson(props, context);
    // The context removes a schema that failed once the failure was reported: the next request reads it again.
    context.getCachedSchema(schemaInfo.schemaKey).catch(() => {});
    return schemaInfo;
  }
}
