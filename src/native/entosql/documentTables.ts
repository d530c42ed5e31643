import type { DocumentTable } from "#native/schema/FileSchemas.ts";
import { quote } from "#native/sqlite/quote.ts";

/**
 * Returns SQL that reads the document of a row with the function from `addFunctions`, so that a damaged document fails no
 * query.
 */
function document(table: DocumentTable, row: string, space: string): string {
  return `stored_document('${table}',${row}.Id,'${space.replaceAll("'", "''")}')`;
}

/** Queries that answer what the tables and views of schemas do, by their names. */
const queries: Readonly<Record<string, (space: string, from: string) => string>> = {
  ento_SchemaDef: (space, from) =>
    `SELECT Id,Name,Alias,VersionMajor,VersionWrite,VersionMinor,DisplayLabel,Description,"References",
      ${document("ento_Schema", "s", space)} AS Json FROM ${from}ento_SchemaDef s`,
  ento_ClassDef: (space, from) =>
    `SELECT Id,SchemaId,Name,Kind,Modifier,DisplayLabel,Description,
      iif(EXISTS (SELECT 1 FROM ${from}ento_Property p WHERE p.ClassId=c.Id), json_set(${document("ento_Class", "c", space)},
        '$.properties', json((SELECT json_group_array(json(d)) FROM (SELECT ${document("ento_Property", "p", space)} d
          FROM ${from}ento_Property p WHERE p.ClassId=c.Id ORDER BY p.Ordinal) WHERE d IS NOT NULL))),
        ${document("ento_Class", "c", space)}) AS Json FROM ${from}ento_Class c`,
  ento_Property: (space, from) =>
    `SELECT Id,ClassId,Ordinal,Name,Kind,TypeName,ExtendedTypeName,DisplayLabel,
      ${document("ento_Property", "p", space)} AS Json FROM ${from}ento_Property p`,
  ento_Item: (space, from) =>
    `SELECT Id,SchemaId,Type,Name,DisplayLabel,${document("ento_Item", "i", space)} AS Json FROM ${from}ento_Item i`,
  ento_PropertyCategoryDef: (space, from) =>
    `SELECT Id,SchemaId,Name,DisplayLabel,d->>'description' AS Description,d->>'priority' AS Priority
      FROM (SELECT *,${document("ento_Item", "i", space)} AS d FROM ${from}ento_Item i WHERE Type='PropertyCategory')`,
};

/** The columns that come out of documents. */
const documentColumns = new Set(["Json", "Description", "Priority"]);

/** Returns what to read these columns from: the table itself unless it has documents. */
export function readableTable(name: string, columns: Iterable<string>, space: string): string {
  const from = space ? `${quote(space)}.` : "";
  const query = Object.hasOwn(queries, name) ? queries[name] : undefined;
  if (query) for (const column of columns) if (documentColumns.has(column)) return `(${query(space, from)})`;
  return from + quote(name);
}
