import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { createEntoSchema, type EntoSchema } from "./schemaMetadata.ts";

export interface EntoSchemaProvider {
  /** The schema of that name; `undefined` when the model has none. */
  getSchema(schemaName: string): Promise<EntoSchema | undefined>;
}

/**
 * Loads each schema once. A load that fails is tried again by the next call. Give a function for a model whose schemas may
 * change: it then has another context.
 */
export function createEntoSchemaProvider(schemaContext: SchemaContext | (() => SchemaContext)): EntoSchemaProvider {
  const getContext = typeof schemaContext === "function" ? schemaContext : () => schemaContext;
  const loads = new WeakMap<SchemaContext, Map<string, Promise<EntoSchema | undefined>>>();
  return {
    getSchema(schemaName) {
      const context = getContext();
      const schemas = loads.get(context) ?? new Map<string, Promise<EntoSchema | undefined>>();
      loads.set(context, schemas);
      const known = schemas.get(schemaName);
      if (known) return known;
      const loading = loadSchema(context, schemaName);
      schemas.set(schemaName, loading);
      loading.catch(() => schemas.delete(schemaName));
      return loading;
    },
  };
}

async function loadSchema(context: SchemaContext, schemaName: string): Promise<EntoSchema | undefined> {
  const load = () => context.getSchema(new SchemaKey(schemaName));
  try {
    const schema = await load().catch((error: unknown) => {
      // Somebody else has asked the context for the same schema, and got it first.
      if (messageOf(error).includes("already exists within this cache")) return load();
      throw error;
    });
    return schema && createEntoSchema(schema);
  } catch (error) {
    if (messageOf(error).includes("schema not found")) return undefined;
    throw error;
  }
}

function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
