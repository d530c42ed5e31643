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

/** Finds the locks that the changes of a transaction need. New elements need none themselves, nor does what only follows. */
export function findNeededLocks(file: EntoFile, changes: Uint8Array): NeededLocks {
  const exclusive = new Set<bigint>();
  const shared = new Set<bigint>();
  const inserted = new Set<bigint>();
  const names = new MergeReferences(file);
  let hasFonts = false;
  const cursor = new ChangesetCursor(changes);
  while (cursor.next()) {
    const { table, opcode } = cursor;
    hasFonts ||= table.name === "qvf_Font";
    const [rootTable] = names.nameOf(cursor).split(" ");
    if (cursor.isIndirect || !lockedTables.has(rootTable)) continue;
    const id = cursor.keyValue(0) as bigint;
    if (table.name === "fundo_Element" && opcode === DbOpcode.Insert) {
      inserted.add(id);
      for (const column of [modelColumn, parentColumn]) {
        const owner = cursor.newValue(column);
        if (typeof owner === "bigint") shared.add(owner);
      }
    } else if (rootTable === "fundo_ElementAspect") exclusive.add(findAspectOwner(file, cursor, id));
    else if (opcode !== DbOpcode.Update || !onlyFollows(cursor)) exclusive.add(id);
  }
  for (const id of inserted) for (const ids of [exclusive, shared]) ids.delete(id);
  return { exclusive: toIds(exclusive), shared: toIds(shared), hasFonts };
}

/** The root tables of what the locks of elements protect. */
const lockedTables = new Set(["fundo_Element", "fundo_ElementAspect", "fundo_Model"]);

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
