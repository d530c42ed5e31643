import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";

/** A table in a changeset: it stands before the rows of that table. */
export interface ChangedTable {
  readonly name: string;
  readonly columnCount: number;
  /** Other than 0 for the columns of the primary key. */
  readonly keyFlags: Uint8Array;
  /** The table's own bytes in the changeset. */
  readonly header: Buffer;
}

/** The first byte of a value in a changeset. */
export const ValueType = { None: 0, Integer: 1, Double: 2, Text: 3, Blob: 4, Null: 5 } as const;

/** "T", with which the changes of each table begin. */
const tableMark = 0x54;
const noTable: ChangedTable = { name: "", columnCount: 0, keyFlags: new Uint8Array(), header: Buffer.alloc(0) };

/**
 * Goes through the changed rows of a changeset, in the format of SQLite's session extension. An inserted row has new
 * values, a deleted one old values; an updated one has both for the columns that changed, and the old ones of its key.
 */
export class ChangesetCursor {
  readonly bytes: Buffer;
  table = noTable;
  opcode: DbOpcode = DbOpcode.Insert;
  /** Whether the row changed only because something else did. */
  isIndirect = false;
  /** Where the row lies in the bytes. */
  start = 0;
  end = 0;
  /** Where each value begins, and where the last one ends. */
  oldAt = new Float64Array(1);
  newAt = new Float64Array(1);

  constructor(changeset: Uint8Array) {
    this.bytes = Buffer.from(changeset.buffer, changeset.byteOffset, changeset.byteLength);
  }

  /** Goes to the next row. Throws where the changeset is damaged. */
  next(): boolean {
    const { bytes } = this;
    let at = this.end;
    while (bytes[at] === tableMark) at = this.readTable(at);
    if (at === bytes.length) return false;
    this.start = at;
    this.opcode = this.readOpcode(at);
    this.isIndirect = bytes[at + 1] !== 0;
    at += 2;
    if (this.opcode !== DbOpcode.Insert) at = findValues(bytes, at, this.table.columnCount, this.oldAt);
    if (this.opcode !== DbOpcode.Delete) at = findValues(bytes, at, this.table.columnCount, this.newAt);
    this.end = at;
    return true;
  }

  /** Goes back to a row that it was at before. */
  goTo(table: ChangedTable, start: number): void {
    this.setTable(table);
    this.end = start;
    this.next();
  }

  /** The value of a column before the change; `undefined` when the change doesn't say. */
  oldValue(column: number): SqliteValue | undefined {
    return this.opcode === DbOpcode.Insert ? undefined : this.readValue(this.oldAt[column]);
  }

  /** The value of a column after the change; `undefined` when the change doesn't say. */
  newValue(column: number): SqliteValue | undefined {
    return this.opcode === DbOpcode.Delete ? undefined : this.readValue(this.newAt[column]);
  }

  /** The value of a column that identifies the row. */
  keyValue(column: number): SqliteValue {
    return this.readValue((this.opcode === DbOpcode.Insert ? this.newAt : this.oldAt)[column]) ?? null;
  }

  /** A text that only this row of the table has. */
  get key(): string {
    const { keyFlags } = this.table;
    const at = this.opcode === DbOpcode.Insert ? this.newAt : this.oldAt;
    let key = "";
    for (let column = 0; column < keyFlags.length; column++)
      if (keyFlags[column] !== 0) key += this.bytes.toString("latin1", at[column], at[column + 1]);
    return key;
  }

  private readTable(start: number): number {
    const { bytes } = this;
    let at = start + 1;
    const columnCount = readVarint(bytes, at);
    at += varintSize(columnCount);
    const keyFlags = bytes.subarray(at, at + columnCount);
    at += columnCount;
    const end = bytes.indexOf(0, at);
    if (columnCount === 0 || end < 0) throw damaged();
    const name = bytes.toString("utf8", at, end);
    this.setTable({ name, columnCount, keyFlags, header: bytes.subarray(start, end + 1) });
    return end + 1;
  }

  private setTable(table: ChangedTable): void {
    this.table = table;
    if (this.oldAt.length === table.columnCount + 1) return;
    this.oldAt = new Float64Array(table.columnCount + 1);
    this.newAt = new Float64Array(table.columnCount + 1);
  }

  private readOpcode(at: number): DbOpcode {
    const opcode = this.bytes[at];
    if (
      this.table === noTable ||
      (opcode !== DbOpcode.Insert && opcode !== DbOpcode.Update && opcode !== DbOpcode.Delete)
    )
      throw damaged();
    return opcode;
  }

  private readValue(start: number): SqliteValue | undefined {
    const { bytes } = this;
    const type = bytes[start];
    if (type === ValueType.None) return undefined;
    if (type === ValueType.Null) return null;
    if (type === ValueType.Integer) return bytes.readBigInt64BE(start + 1);
    if (type === ValueType.Double) return bytes.readDoubleBE(start + 1);
    const length = readVarint(bytes, start + 1);
    const at = start + 1 + varintSize(length);
    return type === ValueType.Text ? bytes.toString("utf8", at, at + length) : bytes.subarray(at, at + length);
  }
}

/** Notes where the values of a row begin, and returns where the last one ends. */
export function findValues(bytes: Buffer, start: number, columnCount: number, values: Float64Array): number {
  let at = start;
  for (let column = 0; column < columnCount; column++) {
    values[column] = at;
    const type = bytes[at++];
    if (type === ValueType.Integer || type === ValueType.Double) at += 8;
    else if (type === ValueType.Text || type === ValueType.Blob) {
      const length = readVarint(bytes, at);
      at += varintSize(length) + length;
    } else if (type !== ValueType.None && type !== ValueType.Null) throw damaged();
  }
  if (at > bytes.length) throw damaged();
  values[columnCount] = at;
  return at;
}

/** A number in groups of 7 bits, the highest first; all bytes but the last have the top bit. */
function readVarint(bytes: Buffer, start: number): number {
  let value = 0;
  for (let at = start; at < start + 8; at++) {
    const byte = bytes[at];
    if (byte === undefined) break;
    value = value * 128 + (byte & 127);
    if (byte < 128) return value;
  }
  throw damaged();
}

function varintSize(value: number): number {
  let size = 1;
  for (let rest = value; rest >= 128; rest /= 128) size++;
  return size;
}

function damaged(): CorvaneError {
  return new CorvaneError(DbResult.QO_SQLITE_CORRUPT, "The changeset is damaged");
}
