import type { SchemaContext } from "#schema/context/SchemaContext.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { createEntoSchema, type EntoSchema } from "./schemaMetadata.ts";

export interface EntoSchemaProvider {
  /** The schema of that name; `undefined` when the model has none. */
  getSchema(schemaName: string): Promise<EntoSchema | undefined>;
}

/** Loads each schema once. A load that fails is tried anew by the next call. */
export function createEntoSchemaProvider(schemaContext: SchemaContext): EntoSchemaProvider {
  const schemas = new Map<string, Promise<EntoSchema | undefined>>();
  return {
    getSchema(schemaName) {
      const known = schemas.get(schemaName);
      if (known) return known;
      const loading = loadSchema(schemaContext, schemaName);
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
