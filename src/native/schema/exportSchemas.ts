import { writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import { readAllSchemaProps } from "./readSchemaProps.ts";

/** How an export of schemas ended. */
export const SchemaWriteStatus = {
  Success: 0,
  FailedToSaveXml: 1,
  FailedToCreateXml: 2,
  FailedToCreateJson: 3,
  FailedToWriteFile: 4,
} as const;
export type SchemaWriteStatus = (typeof SchemaWriteStatus)[keyof typeof SchemaWriteStatus];

/** Writes one schema as XML text; `schemas` are all that it may refer to. */
export type SchemaXmlWriter = (schema: SchemaProps, schemas: readonly SchemaProps[]) => Promise<string>;

export interface SchemaExportOptions {
  /** All when left out. */
  readonly schemaNames?: readonly string[];
  readonly toXml?: SchemaXmlWriter;
}

/**
 * Writes schemas into a folder, a file each: "Roads.01.00.02.entoschema.xml", or ".json" without a writer for XML.
 * The connection tells what was wrong.
 */
export async function exportSchemas(
  connection: SqliteConnection,
  folder: string,
  { schemaNames, toXml }: SchemaExportOptions = {},
): Promise<SchemaWriteStatus> {
  let status: SchemaWriteStatus = SchemaWriteStatus.FailedToCreateJson;
  try {
    const schemas = readAllSchemaProps(connection);
    const names = new Set(schemaNames?.map((name) => name.toLowerCase()));
    const wanted = schemas.filter(({ name }) => !schemaNames || names.has(name.toLowerCase()));
    if (schemaNames && wanted.length < names.size) throw new Error(`There is not each of ${schemaNames.join(", ")}`);
    for (const schema of wanted) {
      status = toXml ? SchemaWriteStatus.FailedToCreateXml : SchemaWriteStatus.FailedToCreateJson;
      const text = toXml ? await toXml(schema, schemas) : `${JSON.stringify(schema, undefined, 2)}\n`;
      status = toXml ? SchemaWriteStatus.FailedToSaveXml : SchemaWriteStatus.FailedToWriteFile;
      const version = EntoVersion.fromString(schema.version).toString(true);
      writeFileSync(join(folder, `${schema.name}.${version}.entoschema.${toXml ? "xml" : "json"}`), text);
    }
    return SchemaWriteStatus.Success;
  } catch (error) {
    connection.noteError(error);
    return status;
  }
}
