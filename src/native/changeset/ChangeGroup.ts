import { DbOpcode } from "#core/database/DbOpcode.ts";
import { type ChangedTable, ChangesetCursor, findValues, ValueType } from "./ChangesetCursor.ts";

interface Change {
  /** A changeset that has the change from `start` to `end`, with as many columns as the table had then. */
  readonly bytes: Buffer;
  readonly start: number;
  readonly end: number;
  readonly columnCount: number;
}

/** The values of a change column by column, as they are written. */
interface Row {
  readonly opcode: DbOpcode;
  readonly isIndirect: boolean;
  readonly old: readonly Uint8Array[];
  readonly new: readonly Uint8Array[];
}

interface GroupedTable {
  table: ChangedTable;
  readonly changes: Map<string, Change>;
}

const none = Uint8Array.of(ValueType.None);
const nothing = Uint8Array.of(ValueType.Null);

/** Joins changesets that follow one another into one, with a single change for each row that ends up different. */
export class ChangeGroup {
  private readonly tables = new Map<string, GroupedTable>();

  add(changeset: Uint8Array): void {
    const cursor = new ChangesetCursor(changeset);
    let last: ChangedTable | undefined;
    let grouped: GroupedTable | undefined;
    while (cursor.next()) {
      const { table, bytes, start, end } = cursor;
      if (table !== last || !grouped) {
        grouped = this.findTable(table);
        last = table;
      }
      const change = { bytes, start, end, columnCount: table.columnCount };
      const { key } = cursor;
      const before = grouped.changes.get(key);
      const joined = before ? join(before, change, grouped.table) : change;
      if (joined) grouped.changes.set(key, joined);
      else grouped.changes.delete(key);
    }
  }

  toChangeset(): Uint8Array {
    const parts: Uint8Array[] = [];
    for (const { table, changes } of this.tables.values()) {
      if (changes.size === 0) continue;
      parts.push(table.header);
      // Most changes still lie side by side: they are copied in one go.
      let run: Change | undefined;
      let runEnd = 0;
      const endRun = () => {
        if (run) parts.push(run.bytes.subarray(run.start, runEnd));
      };
      for (const given of changes.values()) {
        const change = given.columnCount === table.columnCount ? given : toChange(rowOf(given, table), table);
        if (change.bytes !== run?.bytes || change.start !== runEnd) {
          endRun();
          run = change;
        }
        runEnd = change.end;
      }
      endRun();
    }
    return Buffer.concat(parts);
  }

  /** A table may have got more columns from one changeset to the next. */
  private findTable(table: ChangedTable): GroupedTable {
    let grouped = this.tables.get(table.name);
    if (!grouped) {
      grouped = { table, changes: new Map() };
      this.tables.set(table.name, grouped);
    } else if (table.columnCount > grouped.table.columnCount) grouped.table = table;
    return grouped;
  }
}

/** One change in place of two; `undefined` when the row ends up as it was. */
function join(first: Change, second: Change, table: ChangedTable): Change | undefined {
  const row = joinRows(rowOf(first, table), rowOf(second, table), table.keyFlags);
  return row && toChange(row, table);
}

function joinRows(first: Row, second: Row, keyFlags: Uint8Array): Row | undefined {
  const isIndirect = first.isIndirect && second.isIndirect;
  const wasThere = first.opcode !== DbOpcode.Insert;
  const isThere = second.opcode !== DbOpcode.Delete;
  // Two changes that can't follow one another: whatever made them, the first one stands.
  if ((first.opcode === DbOpcode.Delete) !== (second.opcode === DbOpcode.Insert)) return first;
  const oldValues = wasThere ? first.old.map((value, i) => (isNone(value) ? (second.old[i] ?? none) : value)) : [];
  const newValues = isThere ? second.new.map((value, i) => (isNone(value) ? (first.new[i] ?? none) : value)) : [];
  if (!wasThere) return isThere ? { opcode: DbOpcode.Insert, isIndirect, old: [], new: newValues } : undefined;
  if (!isThere) return { opcode: DbOpcode.Delete, isIndirect, old: oldValues, new: [] };
  let isChanged = false;
  for (let column = 0; column < keyFlags.length; column++) {
    if (keyFlags[column] !== 0) newValues[column] = none;
    else if (Buffer.compare(oldValues[column], newValues[column]) === 0) {
      oldValues[column] = none;
      newValues[column] = none;
    } else isChanged = true;
  }
  return isChanged ? { opcode: DbOpcode.Update, isIndirect, old: oldValues, new: newValues } : undefined;
}

function isNone(value: Uint8Array): boolean {
  return value[0] === ValueType.None;
}

/** Splits a change into its values. Columns that came later are empty in it. */
function rowOf({ bytes, start, columnCount }: Change, table: ChangedTable): Row {
  const opcode = bytes[start] as DbOpcode;
  const isIndirect = bytes[start + 1] !== 0;
  const missing = Array<Uint8Array>(table.columnCount - columnCount).fill(opcode === DbOpcode.Update ? none : nothing);
  const at = new Float64Array(columnCount + 1);
  const split = (from: number): Uint8Array[] => {
    findValues(bytes, from, columnCount, at);
    const found = Array.from({ length: columnCount }, (_, column) => bytes.subarray(at[column], at[column + 1]));
    return [...found, ...missing];
  };
  const first = split(start + 2);
  if (opcode === DbOpcode.Insert) return { opcode, isIndirect, old: [], new: first };
  return { opcode, isIndirect, old: first, new: opcode === DbOpcode.Update ? split(at[columnCount]) : [] };
}

function toChange({ opcode, isIndirect, old, new: newValues }: Row, { columnCount }: ChangedTable): Change {
  const bytes = Buffer.concat([Uint8Array.of(opcode, isIndirect ? 1 : 0), ...old, ...newValues]);
  return { bytes, start: 0, end: bytes.length, columnCount };
}
