import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { SqliteConnection, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { ValueType } from "./ChangesetCursor.ts";

/** The values of a row, column by column; `undefined` where the change doesn't say. */
export type RowValues = readonly (SqliteValue | undefined)[];

/** Writes a changeset from single rows. Their tables are in the file, and each row comes once. */
export class ChangesetBuilder {
  private readonly connection: SqliteConnection;
  /** The table's own bytes, then those of its rows. */
  private readonly tables = new Map<string, ByteWriter>();

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** An updated row has old and new values for what changes, and old ones for its key. */
  add(table: string, opcode: DbOpcode, isIndirect: boolean, oldValues: RowValues, newValues: RowValues): void {
    let writer = this.tables.get(table);
    if (!writer) {
      writer = this.beginTable(table);
      this.tables.set(table, writer);
    }
    writer.writeByte(opcode);
    writer.writeByte(isIndirect ? 1 : 0);
    if (opcode !== DbOpcode.Insert) for (const value of oldValues) writer.writeValue(value);
    if (opcode !== DbOpcode.Delete) for (const value of newValues) writer.writeValue(value);
  }

  toChangeset(): Uint8Array {
    return Buffer.concat(Array.from(this.tables.values(), (writer) => writer.written));
  }

  private beginTable(name: string): ByteWriter {
    const keys = this.connection.readRows("SELECT pk FROM pragma_table_info(?) ORDER BY cid", name);
    const writer = new ByteWriter();
    writer.writeBytes(Buffer.from("T"));
    writer.writeVarint(keys.length);
    writer.writeBytes(Uint8Array.from(keys, ([key]) => Number(key)));
    writer.writeBytes(Buffer.from(`${name}\0`));
    return writer;
  }
}

/** Bytes that grow as needed. */
class ByteWriter {
  private bytes = Buffer.allocUnsafe(2 ** 12);
  private length = 0;

  get written(): Uint8Array {
    return this.bytes.subarray(0, this.length);
  }

  /** Makes room for more bytes, and returns where they begin. */
  private grow(count: number): number {
    const start = this.length;
    this.length += count;
    if (this.length > this.bytes.length) {
      const bytes = Buffer.allocUnsafe(Math.max(this.length, this.bytes.length * 2));
      bytes.set(this.bytes.subarray(0, start));
      this.bytes = bytes;
    }
    return start;
  }

  writeByte(byte: number): void {
    const at = this.grow(1);
    this.bytes[at] = byte;
  }

  writeBytes(bytes: Uint8Array): void {
    const at = this.grow(bytes.length);
    this.bytes.set(bytes, at);
  }

  /** A number in groups of 7 bits, the highest first; all bytes but the last have the top bit. */
  writeVarint(value: number): void {
    let unit = 1;
    while (value >= unit * 128) unit *= 128;
    for (; unit > 1; unit /= 128) this.writeByte((Math.floor(value / unit) % 128) + 128);
    this.writeByte(value % 128);
  }

  writeValue(value: SqliteValue | undefined): void {
    if (value === undefined) this.writeByte(ValueType.None);
    else if (value === null) this.writeByte(ValueType.Null);
    else if (typeof value === "bigint") {
      this.writeByte(ValueType.Integer);
      const at = this.grow(8);
      this.bytes.writeBigInt64BE(value, at);
    } else if (typeof value === "number") {
      this.writeByte(ValueType.Double);
      const at = this.grow(8);
      this.bytes.writeDoubleBE(value, at);
    } else {
      const isText = typeof value === "string";
      const content = isText ? Buffer.from(value) : value;
      this.writeByte(isText ? ValueType.Text : ValueType.Blob);
      this.writeVarint(content.length);
      this.writeBytes(content);
    }
  }
}
