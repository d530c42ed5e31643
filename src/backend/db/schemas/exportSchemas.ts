/*
 * Has the native layer write the files: it gets the wanted names and a callback that turns one
 * name into XML through the database's schema context. The status that comes back ends in an
 * exception unless it is `Success`.
 */
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { SchemaWriteStatus } from "#native/VarnixNative.ts";
import { SchemaKey } from "#schema/SchemaKey.ts";
import { writeSchemaXml } from "#schema/xml/writeSchemaXml.ts";

/** Writes schemas into a folder as XML, a file each: those that are named, or all. */
export async function exportSchemas(db: VarnixDb, folder: string, schemaNames?: readonly string[]): Promise<void> {
  const toXml = async ({ name }: { readonly name: string }): Promise<string> => {
    const schema = await db.schemaContext.getSchema(new SchemaKey(name));
    if (!schema) throw new Error(`There is no schema ${name}`);
    return writeSchemaXml(schema);
  };
  processSchemaWriteStatus(await db.nativeDb.exportSchemas(folder, { schemaNames, toXml }));
}

const messages = new Map<number, string>([
  [SchemaWriteStatus.FailedToSaveXml, "Failed to save schema XML"],
  [SchemaWriteStatus.FailedToCreateXml, "Failed to create schema XML"],
  [SchemaWriteStatus.FailedToCreateJson, "Failed to create schema JSON"],
  [SchemaWriteStatus.FailedToWriteFile, "Failed to write schema file"],
]);

function processSchemaWriteStatus(status: number): void {
  // A failure code that the map lacks still throws, with the general text, so a new native status
  // can't pass for success.
  if (status !== SchemaWriteStatus.Success)
    throw new Error(messages.get(status) ?? "Unknown error while exporting schema");
}
