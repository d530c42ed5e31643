import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

export type EntityKind = "Element" | "Model";

export interface ChangedEntity {
  readonly id: Id64String;
  readonly opcode: DbOpcode;
  /** "Schema:Class". */
  readonly classFullName: string;
  /** What people knew a deleted element by. */
  readonly label?: string;
}

/** What a changeset does to a row of a root table, and the class id where it says that. */
interface RowChange {
  opcode: DbOpcode;
  classId: bigint | undefined;
  label?: string;
}

const rootTables: Readonly<Record<EntityKind, string>> = { Element: "fundo_Element", Model: "fundo_Model" };

/** The elements or models that a changeset changes, whichever of their tables that is in. */
export function readChangedEntities(file: EntoFile, changes: Uint8Array, kind: EntityKind): ChangedEntity[] {
  const { connection, schemas } = file;
  const rows = readChangedRows(connection, changes, kind);
  if (kind === "Element") addLabelsOfDeleted(connection, changes, rows);
  const updated: bigint[] = [];
  for (const [id, { classId }] of rows) if (classId === undefined) updated.push(id);
  // In their order: looking for 100,000s of ids takes longer than reading them.
  const classIds = connection
    .readRows(
      `SELECT e.EntoClassId FROM json_each(?) j LEFT JOIN ${rootTables[kind]} e ON e.Id=j.value`,
      `[${updated}]`,
    )
    .values();
  const names = new Map<unknown, string | undefined>();
  const entities: ChangedEntity[] = [];
  for (const [id, { opcode, classId = classIds.next().value?.[0], label }] of rows) {
    if (!names.has(classId)) {
      const entoClass = schemas.classById(Number(classId));
      names.set(classId, entoClass && fullNameOf(entoClass));
    }
    const classFullName = names.get(classId);
    if (classFullName !== undefined) entities.push({ id: idFromInteger(id), opcode, classFullName, label });
  }
  return entities;
}

/** Like `readChangedEntities`, by ids alone and without a look into the file. */
export function readChangedRows(
  connection: SqliteConnection,
  changes: Uint8Array,
  kind: EntityKind,
): Map<bigint, RowChange> {
  const rows = new Map<bigint, RowChange>();
  const tables = readTables(connection, kind);
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { table, opcode } = cursor;
    if (!tables.has(table.name)) continue;
    const id = cursor.keyValue(0);
    if (typeof id !== "bigint") continue;
    // Only the row in the root table tells whether the entity itself came or went.
    const isRoot = table.name === rootTables[kind];
    if (!isRoot && rows.has(id)) continue;
    const classId = isRoot && opcode !== DbOpcode.Update ? (cursor.newValue(1) ?? cursor.oldValue(1)) : undefined;
    rows.set(id, {
      opcode: isRoot ? opcode : DbOpcode.Update,
      classId: typeof classId === "bigint" ? classId : undefined,
    });
  }
  return rows;
}

function addLabelsOfDeleted(
  connection: SqliteConnection,
  changes: Uint8Array,
  rows: ReadonlyMap<bigint, RowChange>,
): void {
  if (!rows.values().some(({ opcode }) => opcode === DbOpcode.Delete)) return;
  const readLabel = createLabelReader(connection);
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    if (cursor.opcode !== DbOpcode.Delete || cursor.table.name !== rootTables.Element) continue;
    const row = rows.get(cursor.keyValue(0) as bigint);
    if (row) row.label = readLabel(cursor);
  }
}

/** Returns what reads from a deleted row of an element what people knew that by; `undefined` for one without a name. */
export function createLabelReader(connection: SqliteConnection): (cursor: ChangesetCursor) => string | undefined {
  const columns = connection.readRows("SELECT name FROM pragma_table_info('fundo_Element')").flat();
  const labelColumns = ["UserLabel", "CodeValue"].map((name) => columns.indexOf(name));
  return (cursor) => {
    const label = labelColumns.map((column) => cursor.oldValue(column)).find((value) => value);
    return label ? String(label) : undefined;
  };
}

/** The tables that have a row for each element or model of some class; their first column is its id. */
function readTables(connection: SqliteConnection, kind: EntityKind): Set<string> {
  const rows = connection.readRows(
    `SELECT DISTINCT m.TableName FROM ento_Map m JOIN ento_cache_ClassHierarchy h ON h.ClassId=m.ClassId
      JOIN ento_Class c ON c.Id=h.BaseClassId JOIN ento_Schema s ON s.Id=c.SchemaId
      WHERE s.Name='FundoCore' AND c.Name=? AND (m.Path='' OR m.Path LIKE '.%')`,
    kind,
  );
  const tables = new Set(rows.map(([name]) => String(name)));
  if (kind === "Element") tables.add("fundo_Geometry");
  return tables;
}
