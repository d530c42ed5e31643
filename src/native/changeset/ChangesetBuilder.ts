import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { ValueType } from "./ChangesetCursor.ts";

/** The values of a row, column by column; `undefined` where the change doesn't say. */
export type RowValues = readonly (SqliteValue | undefined)[];

/** Writes a changeset from single rows. Their tables are in the file, and each row comes once. */
export class ChangesetBuilder {
  private readonly connection: SqliteConnection;
  /** The table's own bytes, then those of its rows. */
  private readonly tables = new Map<string, Uint8Array[]>();

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** An updated row has old and new values for what changes, and old ones for its key. */
  add(table: string, opcode: DbOpcode, isIndirect: boolean, oldValues: RowValues, newValues: RowValues): void {
    let parts = this.tables.get(table);
    if (!parts) {
      parts = [this.writeTable(table)];
      this.tables.set(table, parts);
    }
    parts.push(Uint8Array.of(opcode, isIndirect ? 1 : 0));
    if (opcode !== DbOpcode.Insert) for (const value of oldValues) parts.push(toBytes(value));
    if (opcode !== DbOpcode.Delete) for (const value of newValues) parts.push(toBytes(value));
  }

  toChangeset(): Uint8Array {
    return Buffer.concat([...this.tables.values()].flat());
  }

  private writeTable(name: string): Uint8Array {
    const keys = this.connection.readRows("SELECT pk FROM pragma_table_info(?) ORDER BY cid", name);
    return Buffer.concat([
      Buffer.from("T"),
      toVarint(keys.length),
      Uint8Array.from(keys, ([key]) => Number(key)),
      Buffer.from(`${name}\0`),
    ]);
  }
}

const none = Uint8Array.of(ValueType.None);
const nothing = Uint8Array.of(ValueType.Null);

function toBytes(value: SqliteValue | undefined): Uint8Array {
  if (value === undefined) return none;
  if (value === null) return nothing;
  if (typeof value === "bigint" || typeof value === "number") {
    const bytes = Buffer.allocUnsafe(9);
    bytes[0] = typeof value === "bigint" ? ValueType.Integer : ValueType.Double;
    if (typeof value === "bigint") bytes.writeBigInt64BE(value, 1);
    else bytes.writeDoubleBE(value, 1);
    return bytes;
  }
  const type = typeof value === "string" ? ValueType.Text : ValueType.Blob;
  const content = typeof value === "string" ? Buffer.from(value) : value;
  return Buffer.concat([Uint8Array.of(type), toVarint(content.length), content]);
}

/** A number in groups of 7 bits, the highest first; all bytes but the last have the top bit. */
function toVarint(value: number): Uint8Array {
  const bytes = [value % 128];
  for (let rest = Math.floor(value / 128); rest > 0; rest = Math.floor(rest / 128)) bytes.unshift((rest % 128) + 128);
  return Uint8Array.from(bytes);
}
