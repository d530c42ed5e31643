import { parseFullClassName } from "./classNames.ts";
import type { EntoSchemaProvider } from "./EntoSchemaProvider.ts";
import type { EntoClassImpl } from "./schemaMetadata.ts";

/** Finds a class by its full name. Fails when the schema or the class is missing; see `isSchemaMissing`. */
export async function getClass(schemaProvider: EntoSchemaProvider, fullClassName: string): Promise<EntoClassImpl> {
  const { schemaName, className } = parseFullClassName(fullClassName);
  const schema = await schemaProvider.getSchema(schemaName);
  if (!schema) throw new Error(`Schema "${schemaName}" not found.`);
  const found = await schema.getClass(className);
  if (!found) throw new Error(`Class "${className}" not found in schema "${schemaName}".`);
  return found;
}

/** Whether `getClass` has failed because the model lacks the schema of a class. */
export function isSchemaMissing(error: unknown, fullClassName: string): boolean {
  const { schemaName } = parseFullClassName(fullClassName);
  return error instanceof Error && error.message === `Schema "${schemaName}" not found.`;
}
