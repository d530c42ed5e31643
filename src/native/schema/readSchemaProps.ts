import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type {
  ClassProps,
  PropertyProps,
  SchemaItemProps,
  SchemaProps,
  SchemaReferenceProps,
} from "#schema/json/SchemaProps.ts";
import type { DocumentTable, SchemaDocuments } from "./FileSchemas.ts";
import { parseStoredJson } from "./storedJson.ts";

/**
 * The document of one schema of the file, by its name in any case; `undefined` when the file has no such schema. Throws when a
 * part of it is damaged, unless there are `documents` to stand in for it.
 */
export function readSchemaProps(
  connection: SqliteConnection,
  schemaName: string,
  documents?: SchemaDocuments,
): SchemaProps | undefined {
  const row = connection.readRow('SELECT Id,Json,"References" FROM ento_SchemaDef WHERE Name=?', schemaName);
  if (!row) return undefined;
  const [id, json, referencesJson] = row;
  const read = <T extends object>(table: DocumentTable, rowId: SqliteValue, text: SqliteValue, name: string) =>
    documents ? documents.read<T>(table, Number(rowId)) : parseStoredJson<T>(text, name);
  const schema = read<SchemaProps>("ento_Schema", id, json, `The schema ${schemaName}`);
  if (!schema) return undefined;
  const { customAttributes, ...document } = schema;
  const references = parseStoredJson<SchemaReferenceProps[]>(referencesJson, `The schema ${schemaName}`);
  const props: SchemaProps = document;
  if (references.length > 0) props.references = references;
  if (customAttributes) props.customAttributes = customAttributes;
  const items: Record<string, SchemaItemProps> = {};
  // As `ento_ClassDef` has them, but the properties of a class come as they are stored: this is read again and again.
  const rows = connection.readRows(
    `SELECT Name,Json,Id,(SELECT group_concat(Json,',' ORDER BY Ordinal) FROM ento_Property WHERE ClassId=ento_Class.Id),'ento_Class'
      FROM ento_Class WHERE SchemaId=?1 UNION ALL SELECT Name,Json,Id,NULL,'ento_Item' FROM ento_Item WHERE SchemaId=?1 ORDER BY 3`,
    id,
  );
  for (const [name, itemJson, itemId, propertiesJson, table] of rows) {
    const fullName = `${schemaName}.${name}`;
    const item = read<ClassProps>(table as DocumentTable, itemId, itemJson, fullName);
    if (!item) continue;
    if (propertiesJson !== null)
      item.properties = documents
        ? readProperties(connection, itemId, documents)
        : parseStoredJson(`[${propertiesJson}]`, fullName);
    items[String(name)] = item;
  }
  if (rows.length > 0) props.items = items;
  return props;
}

function readProperties(
  connection: SqliteConnection,
  classId: SqliteValue,
  documents: SchemaDocuments,
): PropertyProps[] {
  const rows = connection.readRows("SELECT Id FROM ento_Property WHERE ClassId=? ORDER BY Ordinal", classId);
  return rows.flatMap(([id]) => documents.read<PropertyProps>("ento_Property", Number(id)) ?? []);
}

/** The documents of all schemas, each after those that it refers to. `documents` stand in for damaged ones. */
export function readAllSchemaProps(connection: SqliteConnection, documents?: SchemaDocuments): SchemaProps[] {
  const names = connection.readRows("SELECT Name FROM ento_Schema ORDER BY Id");
  return names
    .map(([name]) => readSchemaProps(connection, String(name), documents))
    .filter((schema) => schema !== undefined);
}
