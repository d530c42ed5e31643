import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { SchemaItemProps, SchemaProps, SchemaReferenceProps } from "#schema/json/SchemaProps.ts";

/** The document of one schema of the file, by its name in any case; nothing when the file has no such schema. */
export function readSchemaProps(connection: SqliteConnection, schemaName: string): SchemaProps | undefined {
  const row = connection.readRow('SELECT Id,Json,"References" FROM ento_SchemaDef WHERE Name=?', schemaName);
  if (!row) return undefined;
  const [id, json, referencesJson] = row;
  const { customAttributes, ...document } = JSON.parse(String(json)) as SchemaProps;
  const references = JSON.parse(String(referencesJson)) as SchemaReferenceProps[];
  const props: SchemaProps = document;
  if (references.length > 0) props.references = references;
  if (customAttributes) props.customAttributes = customAttributes;
  const items: Record<string, SchemaItemProps> = {};
  const rows = connection.readRows(
    "SELECT Name,Json,Id FROM ento_ClassDef WHERE SchemaId=?1 UNION ALL SELECT Name,Json,Id FROM ento_Item WHERE SchemaId=?1 ORDER BY 3",
    id,
  );
  for (const [name, itemJson] of rows) items[String(name)] = JSON.parse(String(itemJson));
  if (rows.length > 0) props.items = items;
  return props;
}

/** The documents of all schemas, each after those that it refers to. */
export function readAllSchemaProps(connection: SqliteConnection): SchemaProps[] {
  const names = connection.readRows("SELECT Name FROM ento_Schema ORDER BY Id");
  return names.map(([name]) => readSchemaProps(connection, String(name))).filter((schema) => schema !== undefined);
}
