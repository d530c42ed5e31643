/*
 * Turns the rows of a changeset into one patch per instance, with its values before and after by
 * property path. `findInstances` goes through the changeset once and notes where the rows of each
 * instance start; `readInstancePatches` then returns to those places with the same cursor and
 * reads the columns that the class layout names. `encode` gives the values a form that JSON can
 * hold.
 */
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { type ChangedTable, ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { ClassModel, FileSchemas, Storage } from "#native/schema/FileSchemas.ts";
import { fullNameOf } from "#native/schema/readClassMetadata.ts";
import { idFromInteger, toPlainInteger } from "#native/sqlite/ids.ts";
import { quote } from "#native/sqlite/quote.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { InstanceLayouts } from "./InstanceLayouts.ts";
import type { InstancePatch, PatchValue } from "./InstancePatch.ts";

interface ChangedInstance {
  readonly id: bigint;
  readonly entoClass: ClassModel;
  /** Its rows in the changeset. */
  readonly rows: { readonly table: ChangedTable; readonly start: number }[];
}

/** Reads what a transaction does to instances. The file is as the transaction has left it. */
export function* readInstancePatches(file: EntoFile, changes: Uint8Array): Iterable<InstancePatch> {
  // As a generator this doesn't start before the first patch is asked for, so the file has to stay
  // as the transaction left it until the last one is read.
  const layouts = new InstanceLayouts(file);
  const cursor = new ChangesetCursor(changes);
  for (const { id, entoClass, rows } of findInstances(file, layouts, cursor)) {
    const { columns } = layouts.layoutOf(entoClass);
    const oldValues: Record<string, PatchValue> = {};
    const newValues: Record<string, PatchValue> = {};
    // An instance whose root row isn't in the changeset counts as updated, even if it got a new
    // row in another table.
    let opcode: DbOpcode = DbOpcode.Update;
    let isIndirect = true;
    // This needs a pass of its own: the opcode decides which values are kept below, and the root
    // row may come last. One direct row is enough to make the whole instance direct.
    for (const { table, start } of rows) {
      cursor.goTo(table, start);
      isIndirect &&= cursor.isIndirect;
      // Only the row in the root table tells whether the instance itself came or went.
      if (table.name === entoClass.tables[0]) opcode = cursor.opcode;
    }
    for (const { table, start } of rows) {
      cursor.goTo(table, start);
      for (const place of columns.get(table.name) ?? []) {
        // The layout comes from the file and may name columns that the table in the changeset
        // lacks: with 4 columns, places 0 to 3 are read.
        if (!place || place.column >= table.columnCount) continue;
        const [before, after] = [cursor.oldValue(place.column), cursor.newValue(place.column)];
        // If one side has a value, the other is written as null: clearing a 5 gives 5 before and
        // null after.
        if (isEmpty(before) && isEmpty(after)) continue;
        const toPatch = (value: SqliteValue | undefined) => encode(value ?? null, place.storage, file.schemas);
        if (opcode !== DbOpcode.Insert) oldValues[place.path] = toPatch(before);
        if (opcode !== DbOpcode.Delete) newValues[place.path] = toPatch(after);
      }
    }
    yield { id: idFromInteger(id), classFullName: fullNameOf(entoClass), opcode, isIndirect, oldValues, newValues };
  }
}

function isEmpty(value: SqliteValue | undefined): boolean {
  return value === undefined || value === null;
}

/** The changed rows by their instances, which may have some in several tables. */
function findInstances(file: EntoFile, layouts: InstanceLayouts, cursor: ChangesetCursor): Iterable<ChangedInstance> {
  // The root table is part of the key because the same id can occur in two root tables and then
  // means two instances.
  const instances = new Map<string, ChangedInstance>();
  while (cursor.next()) {
    const { table, start } = cursor;
    const { idColumn, classIdColumn } = layouts.findTable(table.name) ?? { idColumn: -1, classIdColumn: -1 };
    if (classIdColumn < 0) continue;
    const id = cursor.keyValue(idColumn) as bigint;
    // An update that leaves the class alone has it in neither its new nor its old values, and its
    // row is still in the file to ask.
    const classId =
      cursor.newValue(classIdColumn) ??
      cursor.oldValue(classIdColumn) ??
      file.connection.readRow(`SELECT EntoClassId FROM ${quote(table.name)} WHERE Id=?`, id)?.[0];
    const entoClass = file.schemas.classById(Number(classId));
    if (!entoClass)
      throw new CorvaneError(VarnixStatus.WrongClass, `The row ${id} of ${table.name} belongs to no class of the file`);
    const name = `${entoClass.tables[0]} ${id}`;
    const instance = instances.get(name) ?? { id, entoClass, rows: [] };
    instances.set(name, instance);
    instance.rows.push({ table, start });
  }
  return instances.values();
}

function encode(value: SqliteValue, storage: Storage, schemas: FileSchemas): PatchValue {
  // Buffers have a JSON form of their own.
  if (value instanceof Uint8Array) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  // JSON has no infinite numbers.
  if (typeof value === "number" && !Number.isFinite(value)) return String(value);
  if (typeof value !== "bigint") return value;
  if (storage === "id") return idFromInteger(value);
  // A class id that the file doesn't know falls through and stays a number.
  const entoClass = storage === "classId" ? schemas.classById(Number(value)) : undefined;
  if (entoClass) return fullNameOf(entoClass);
  return toPlainInteger(value);
}
