import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { MergeReferences } from "./MergeReferences.ts";

/** What has to be locked while changes are made that others may not interfere with. */
export interface NeededLocks {
  /** Elements that are changed or deleted, or whose aspects or models are. */
  readonly exclusive: ReadonlySet<Id64String>;
  /** Models and parents of new elements. */
  readonly shared: ReadonlySet<Id64String>;
  /** Whether fonts are added, whose ids all copies share. */
  readonly hasFonts: boolean;
}

/** Finds the locks that the changes of a transaction need. New elements need none themselves. */
export function findNeededLocks(file: EntoFile, changes: Uint8Array): NeededLocks {
  const exclusive = new Set<bigint>();
  const shared = new Set<bigint>();
  const inserted = new Set<bigint>();
  const references = new MergeReferences(file);
  let hasFonts = false;
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { table, opcode } = cursor;
    hasFonts ||= table.name === "qvf_Font";
    if (table.name === "fundo_Element" && opcode === DbOpcode.Insert) {
      inserted.add(cursor.keyValue(0) as bigint);
      for (const column of [modelColumn, parentColumn]) {
        const owner = cursor.newValue(column);
        if (typeof owner === "bigint") shared.add(owner);
      }
      continue;
    }
    const element = findLockedElement(file, references, cursor);
    if (element !== undefined) exclusive.add(element);
  }
  for (const id of inserted) for (const ids of [exclusive, shared]) ids.delete(id);
  return { exclusive: toIds(exclusive), shared: toIds(shared), hasFonts };
}

/** The element whose lock protects a row; `undefined` when the row needs none, or only follows other changes. */
export function findLockedElement(
  file: EntoFile,
  references: MergeReferences,
  cursor: ChangesetCursor,
): bigint | undefined {
  return cursor.isIndirect ? undefined : findChangedElement(file, references, cursor);
}

/** Like `findLockedElement`, also for a row that only follows other changes. */
export function findChangedElement(
  file: EntoFile,
  references: MergeReferences,
  cursor: ChangesetCursor,
): bigint | undefined {
  const [rootTable] = references.nameOf(cursor).split(" ");
  if (!lockedTables.has(rootTable) || isEmptyRow(cursor)) return undefined;
  const id = cursor.keyValue(0) as bigint;
  if (rootTable === "fundo_ElementAspect") return findAspectOwner(file, cursor, id);
  return cursor.opcode === DbOpcode.Update && onlyFollows(cursor) ? undefined : id;
}

/**
 * Finds elements that a changeset changes or deletes, as far as that shows without the file: not those of which only columns
 * of other schemas or aspects are updated.
 */
export function findChangedElements(changes: Uint8Array): ReadonlySet<Id64String> {
  const changed = new Set<bigint>();
  const inserted = new Set<bigint>();
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { table, opcode, isIndirect } = cursor;
    if (isIndirect || !elementTables.has(table.name)) continue;
    const id = cursor.keyValue(0) as bigint;
    if (table.name === "fundo_Element" && opcode === DbOpcode.Insert) inserted.add(id);
    else if (opcode !== DbOpcode.Update || !onlyFollows(cursor)) changed.add(id);
  }
  return toIds(changed.difference(inserted));
}

const elementTables = new Set([
  "fundo_Element",
  "fundo_GeometricElement3d",
  "fundo_GeometricElement2d",
  "fundo_Geometry",
]);

/** The root tables of what the locks of elements protect. */
const lockedTables = new Set(["fundo_Element", "fundo_ElementAspect", "fundo_Model"]);

/** Whether a new row has no values: new properties in a schema bring such rows for the elements that there are. */
function isEmptyRow(cursor: ChangesetCursor): boolean {
  if (cursor.opcode !== DbOpcode.Insert) return false;
  // Behind the ids of the element and its class.
  for (let column = 2; column < cursor.table.columnCount; column++) if (cursor.newValue(column) !== null) return false;
  return true;
}

// Places of columns in the rows of their tables.
const modelColumn = 2;
const parentColumn = 3;
const aspectOwnerColumn = 2;

/** The columns that also change when something else does: times, the mark of a model's geometry, measured boxes. */
const following: Readonly<Record<string, (column: number) => boolean>> = {
  fundo_Element: (column) => column === 10,
  fundo_Model: (column) => column === 7 || column === 9,
  fundo_GeometricElement3d: (column) => column >= 12 && column <= 23,
  fundo_GeometricElement2d: (column) => column >= 9 && column <= 16,
};

function onlyFollows(cursor: ChangesetCursor): boolean {
  const isFollowing = following[cursor.table.name];
  if (!isFollowing) return false;
  for (let column = 1; column < cursor.table.columnCount; column++)
    if (cursor.newValue(column) !== undefined && !isFollowing(column)) return false;
  return true;
}

/** An update doesn't name the element, which stays the same. */
function findAspectOwner({ connection }: EntoFile, cursor: ChangesetCursor, id: bigint): bigint {
  const known = cursor.newValue(aspectOwnerColumn) ?? cursor.oldValue(aspectOwnerColumn);
  const owner = known ?? connection.readRow("SELECT ElementId FROM fundo_ElementAspect WHERE Id=?", id)?.[0];
  return typeof owner === "bigint" ? owner : id;
}

function toIds(ids: ReadonlySet<bigint>): Set<Id64String> {
  return new Set(Array.from(ids, idFromInteger));
}
