/*
 * Turns patches, which name classes and properties, into a changeset of table rows that fits the
 * schemas the file has now. For each patch it looks up the class, sorts the values into tables and
 * columns, picks what happens to each row, and hands the row to a builder. Values without a place
 * are reported instead of stopping the work, and the changeset is returned as bytes.
 */
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangesetBuilder } from "#native/changeset/ChangesetBuilder.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { ClassModel, FileSchemas, Storage } from "#native/schema/FileSchemas.ts";
import { idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { InstanceLayouts } from "./InstanceLayouts.ts";
import type { InstancePatch, PatchValue } from "./InstancePatch.ts";

interface ChangedRow {
  /**
   * The index is the column. A gap or `undefined` is a column that the patch doesn't mention,
   * which differs from null.
   */
  readonly oldValues: (SqliteValue | undefined)[];
  readonly newValues: (SqliteValue | undefined)[];
}

/**
 * Writes patches as a changeset for the file with the schemas that it has now. `onLost` is called with those that can't be
 * kept whole: `entoClass` is `undefined` when their class is gone; else a property is gone, and the rest is kept.
 */
export function writeInstancePatches(
  file: EntoFile,
  patches: Iterable<InstancePatch>,
  onLost: (patch: InstancePatch, entoClass: ClassModel | undefined) => void,
): Uint8Array {
  const layouts = new InstanceLayouts(file);
  const changes = new ChangesetBuilder(file.connection);
  for (const patch of patches) {
    const entoClass = file.schemas.findClassByFullName(patch.classFullName);
    if (!entoClass || entoClass.tables.length === 0) {
      onLost(patch, undefined);
      continue;
    }
    const { rows, isWhole } = findRows(patch, entoClass, layouts, file.schemas);
    if (!isWhole) onLost(patch, entoClass);
    for (const [table, row] of rows) {
      // In a table outside the class's own list, updating an instance can also add or remove its
      // row, so the values decide.
      const opcode = entoClass.tables.includes(table) ? patch.opcode : opcodeOf(row);
      const complete = (values: ChangedRow["newValues"]) => completeRow(values, layouts, table, patch, entoClass);
      if (opcode === DbOpcode.Update) {
        const { columnCount = 0, idColumn = 0 } = layouts.findTable(table) ?? {};
        // The old side names the row by its id; the new side needs no id, as it stays the same.
        row.oldValues[idColumn] = idToInteger(patch.id);
        // Setting the length pads with gaps, which Array.from turns into `undefined`. With four
        // columns, the id in 0 and a change in 2, the new side becomes undefined, undefined,
        // value, undefined.
        for (const values of [row.oldValues, row.newValues]) values.length = columnCount;
        changes.add(table, opcode, patch.isIndirect, Array.from(row.oldValues), Array.from(row.newValues));
      } else changes.add(table, opcode, patch.isIndirect, complete(row.oldValues), complete(row.newValues));
    }
  }
  return changes.toChangeset();
}

/** The values of a patch by their tables and columns. */
function findRows(
  patch: InstancePatch,
  entoClass: ClassModel,
  layouts: InstanceLayouts,
  schemas: FileSchemas,
): { readonly rows: ReadonlyMap<string, ChangedRow>; readonly isWhole: boolean } {
  const { places } = layouts.layoutOf(entoClass);
  const rows = new Map<string, ChangedRow>();
  let isWhole = true;
  const rowOf = (table: string): ChangedRow => {
    let row = rows.get(table);
    if (!row) {
      row = { oldValues: [], newValues: [] };
      rows.set(table, row);
    }
    return row;
  };
  // An instance has a row in each table of its class, with or without values.
  if (patch.opcode !== DbOpcode.Update) for (const table of entoClass.tables) rowOf(table);
  for (const side of ["oldValues", "newValues"] as const)
    for (const [path, value] of Object.entries(patch[side])) {
      const place = places.get(path.toLowerCase());
      // A property that is gone but was null loses nothing, so the patch still counts as whole.
      if (place) rowOf(place.table)[side][place.column] = decode(value, place.storage, schemas);
      else if (value !== null) isWhole = false;
    }
  return { rows, isWhole };
}

function completeRow(
  values: ChangedRow["newValues"],
  layouts: InstanceLayouts,
  table: string,
  { id }: InstancePatch,
  entoClass: ClassModel,
): SqliteValue[] {
  const { columnCount = 0, idColumn = 0, classIdColumn = 0 } = layouts.findTable(table) ?? {};
  const row: SqliteValue[] = [];
  for (let column = 0; column < columnCount; column++) row.push(values[column] ?? null);
  // The ids come after the loop, so that they replace whatever it put there. The class id is the
  // one in the present schemas.
  row[idColumn] = idToInteger(id);
  row[classIdColumn] = BigInt(entoClass.id);
  return row;
}

/** What happens to a row in a table where only some instances have one: that of the geometry. */
function opcodeOf({ oldValues, newValues }: ChangedRow): DbOpcode {
  const isThere = (value: SqliteValue | undefined) => value !== undefined && value !== null;
  // Values on both sides make an update, values only on the old side a deletion, and values only
  // on the new side an insertion.
  if (!oldValues.some(isThere)) return DbOpcode.Insert;
  return newValues.some(isThere) ? DbOpcode.Update : DbOpcode.Delete;
}

function decode(value: PatchValue, storage: Storage, schemas: FileSchemas): SqliteValue {
  if (value === null || value instanceof Uint8Array) return value;
  switch (storage) {
    // The patch carries the class by name, and the present schemas give the number. A name that
    // isn't found becomes null.
    case "classId": {
      const entoClass = schemas.findClassByFullName(String(value));
      return entoClass ? BigInt(entoClass.id) : null;
    }
    case "id":
      return idToInteger(String(value));
    case "integer":
    case "boolean":
      // Both "12" and 12 become 12n. A fraction such as 1.5 is kept as it is, because BigInt would
      // throw.
      return typeof value === "string" || Number.isSafeInteger(value) ? BigInt(value) : value;
    case "double":
    case "dateTime":
      return Number(value);
    default:
      return value;
  }
}
