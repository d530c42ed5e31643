import type { ClassModel } from "#native/schema/FileSchemas.ts";
import { findReferenceColumns, holdsReference } from "#native/schema/referenceColumns.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteRow } from "#native/sqlite/SqliteConnection.ts";
import type { QueriedFile } from "./QueriedFile.ts";

/** Queries that find what is broken; each gives a row for a fault. */
type Check = (file: QueriedFile) => Iterable<string>;

const checks: Readonly<Record<string, Check>> = {
  columns: () => [
    `SELECT 1 FROM ento_Map m WHERE NOT EXISTS
      (SELECT 1 FROM pragma_table_info(m.TableName) c WHERE c.name=m.ColumnName COLLATE NOCASE)`,
  ],
  class_ids: findUnknownClasses,
  rows: findMissingRows,
  navigation_ids: findDanglingNavigation,
  link_ids: findDanglingLinks,
};

/** Looks for faults, one kind after the other: the name of the check, whether all is well, and the seconds it took. */
export function* checkIntegrity(file: QueriedFile): Generator<SqliteRow> {
  const { connection } = file;
  const run = (name: string, isSound: () => boolean): SqliteRow => {
    const start = performance.now();
    let result = 0n;
    try {
      if (isSound()) result = 1n;
    } catch (error) {
      // What can't even be read is broken too.
      connection.noteError(error);
    }
    return [name, result, (performance.now() - start) / 1000];
  };
  yield run("file", () => connection.readRow("PRAGMA quick_check(1)")?.[0] === "ok");
  for (const [name, findFaults] of Object.entries(checks))
    yield run(name, () => {
      for (const sql of findFaults(file)) if (connection.readRow(`${sql} LIMIT 1`)) return false;
      return true;
    });
}

function* findUnknownClasses({ schemas }: QueriedFile): Iterable<string> {
  for (const table of new Set(storedClasses(schemas).flatMap(({ tables }) => tables)))
    yield `SELECT 1 FROM ${quote(table)} WHERE EntoClassId NOT IN (SELECT Id FROM ento_Class)`;
}

/** An instance has a row in each table of its class, and none without one in the first. */
function* findMissingRows({ schemas }: QueriedFile): Iterable<string> {
  const followers = new Map<string, { root: string; classIds: number[] }>();
  for (const { id, tables } of storedClasses(schemas)) {
    const [root, ...others] = tables;
    for (const table of others) {
      const follower = followers.get(table) ?? { root, classIds: [] };
      follower.classIds.push(id);
      followers.set(table, follower);
    }
  }
  for (const [table, { root, classIds }] of followers) {
    yield `SELECT 1 FROM ${quote(table)} t WHERE NOT EXISTS (SELECT 1 FROM ${quote(root)} r WHERE r.Id=t.Id)`;
    yield `SELECT 1 FROM ${quote(root)} r WHERE r.EntoClassId IN (${classIds.join()})
      AND NOT EXISTS (SELECT 1 FROM ${quote(table)} t WHERE t.Id=r.Id)`;
  }
}

function* findDanglingNavigation({ schemas }: QueriedFile): Iterable<string> {
  // These say where references lead.
  for (const table of ["ento_Class", "ento_Property"]) yield `SELECT 1 FROM ${table} WHERE NOT json_valid(Json)`;
  for (const reference of findReferenceColumns(schemas))
    yield `SELECT 1 FROM ${quote(reference.table)} t WHERE ${holdsReference(reference, "t")}
      AND NOT EXISTS (SELECT 1 FROM ${quote(reference.target.table)} r WHERE r.Id=t.${quote(reference.column)})`;
}

function* findDanglingLinks({ schemas }: QueriedFile): Iterable<string> {
  const links = new Set(
    storedClasses(schemas).flatMap(({ kind, tables }) => (kind === "Relationship" ? tables[0] : [])),
  );
  for (const table of links)
    for (const end of ["SourceId", "TargetId"])
      yield `SELECT 1 FROM ${quote(table)} t WHERE NOT EXISTS (SELECT 1 FROM fundo_Element e WHERE e.Id=t.${end})`;
}

/** The classes with rows that say which class they are of. */
function storedClasses({ schemas }: QueriedFile["schemas"]): ClassModel[] {
  return schemas
    .flatMap(({ classes }) => [...classes.values()])
    .filter(({ tables, classIdColumn }) => tables.length > 0 && classIdColumn !== undefined);
}
