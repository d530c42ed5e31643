/*
 * Gives stored classes SQL views with readable column names, and takes such views away again.
 * Creation drops the old views first, then builds a SELECT for a class from its mapping: the first
 * table is the root and the others join to it by Id. Rows are picked through
 * ento_cache_ClassHierarchy, so a view follows what that table holds when it is queried.
 */
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { ClassModel, ColumnModel, FileSchemas, PropertyModel } from "./FileSchemas.ts";

const partNames = { "": "", x: ".X", y: ".Y", z: ".Z", id: ".Id", relClassId: ".RelEntoClassId" } as const;

/**
 * Makes a view for each class with instances, so that any SQLite tool can show them: "FundoCore.Element" with the
 * columns "EntoInstanceId", "EntoClassId", "CodeValue", "Model.Id" and so on. Views of before are replaced.
 */
export function createClassViews(connection: SqliteConnection, schemas: FileSchemas): void {
  connection.startWriting();
  dropClassViews(connection);
  for (const schema of schemas.schemas)
    for (const entoClass of schema.classes.values())
      if (entoClass.tables.length > 0 && entoClass.classIdColumn)
        connection.execute(`CREATE VIEW ${quote(`${schema.name}.${entoClass.name}`)} AS ${selectAll(entoClass)}`);
}

/** Returns whether there were any. */
export function dropClassViews(connection: SqliteConnection): boolean {
  connection.clearStatements();
  // The dot between schema and class marks these views; one without a dot in its name stays.
  const views = connection.readRows("SELECT name FROM sqlite_schema WHERE type='view' AND instr(name,'.')>0");
  for (const [name] of views) connection.execute(`DROP VIEW ${quote(String(name))}`);
  return views.length > 0;
}

function selectAll(entoClass: ClassModel): string {
  const [root, ...others] = entoClass.tables;
  const columns = [`${quote(root)}.Id AS EntoInstanceId`, `${quote(root)}.EntoClassId`];
  const optional = new Set<string>();
  const add = (path: string, { members, columns: own }: PropertyModel) => {
    if (members && own[0]?.storage !== "json") for (const member of members) add(`${path}.${member.name}`, member);
    else for (const column of own) columns.push(`${nameOf(column)} AS ${quote(path + partNames[column.part])}`);
    for (const { table } of own) if (!entoClass.tables.includes(table)) optional.add(table);
  };
  for (const property of entoClass.properties.values()) add(property.name, property);
  // The class's own tables are joined plainly, so an instance needs a row in each. Tables outside
  // that list, such as the one for geometry, may have no row for it, and LEFT JOIN keeps the
  // instance in the view.
  const joins = [
    ...others.map((table) => `JOIN ${quote(table)} ON ${quote(table)}.Id=${quote(root)}.Id`),
    ...Array.from(optional, (table) => `LEFT JOIN ${quote(table)} ON ${quote(table)}.Id=${quote(root)}.Id`),
  ];
  // A view can't hold bound parameters, so the id is written into the text. Subclasses match too,
  // as the hierarchy lists them under this base.
  return `SELECT ${columns.join()} FROM ${quote(root)} ${joins.join(" ")} WHERE ${quote(root)}.EntoClassId IN
    (SELECT ClassId FROM ento_cache_ClassHierarchy WHERE BaseClassId=${entoClass.id})`;
}

function nameOf({ table, name }: ColumnModel): string {
  return `${quote(table)}.${quote(name)}`;
}
