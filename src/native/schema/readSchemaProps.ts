import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { ClassProps, SchemaItemProps, SchemaProps, SchemaReferenceProps } from "#schema/json/SchemaProps.ts";
import { parseStoredJson } from "./storedJson.ts";

/** The document of one schema of the file, by its name in any case; `undefined` when the file has no such schema. */
export function readSchemaProps(connection: SqliteConnection, schemaName: string): SchemaProps | undefined {
  const row = connection.readRow('SELECT Id,Json,"References" FROM ento_SchemaDef WHERE Name=?', schemaName);
  if (!row) return undefined;
  const [id, json, referencesJson] = row;
  const { customAttributes, ...document } = parseStoredJson<SchemaProps>(json, `The schema ${schemaName}`);
  const references = parseStoredJson<SchemaReferenceProps[]>(referencesJson, `The schema ${schemaName}`);
  const props: SchemaProps = document;
  if (references.length > 0) props.references = references;
  if (customAttributes) props.customAttributes = customAttributes;
  const items: Record<string, SchemaItemProps> = {};
  // As `ento_ClassDef` has them, but the properties of a class come as they are stored: this is read again and again.
  const rows = connection.readRows(
    `SELECT Name,Json,Id,(SELECT group_concat(Json,',' ORDER BY Ordinal) FROM ento_Property WHERE ClassId=ento_Class.Id)
      FROM ento_Class WHERE SchemaId=?1 UNION ALL SELECT Name,Json,Id,NULL FROM ento_Item WHERE SchemaId=?1 ORDER BY 3`,
    id,
  );
  for (const [name, itemJson, , propertiesJson] of rows) {
    const fullName = `${schemaName}.${name}`;
    const item = parseStoredJson<ClassProps>(itemJson, fullName);
    if (propertiesJson !== null) item.properties = parseStoredJson(`[${propertiesJson}]`, fullName);
    items[String(name)] = item;
  }
  if (rows.length > 0) props.items = items;
  return props;
}

/** The documents of all schemas, each after those that it refers to. */
export function readAllSchemaProps(connection: SqliteConnection): SchemaProps[] {
  const names = connection.readRows("SELECT Name FROM ento_Schema ORDER BY Id");
  return names.map(([name]) => readSchemaProps(connection, String(name))).filter((schema) => schema !== undefined);
}
