/*
 * Gives access to parts of a stored value through ordinary SQL statements, with no SQLite blob
 * handle kept open. `open` looks the value up once and remembers its place and size; `read` and
 * `write` check their range against that size and then query the row anew. After `close` the same
 * object can be opened for another value.
 */
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { quote } from "./quote.ts";
import type { SqliteConnection } from "./SqliteConnection.ts";

/** Names one stored value. The row is its SQLite row id. */
export interface BlobAddress {
  readonly tableName: string;
  readonly columnName: string;
  readonly row: number;
  /** Allows `write`. */
  readonly writeable?: boolean;
}

/** Reads and overwrites stretches of the bytes of one stored value, whose length stays the same. */
export class BlobIO {
  private connection: SqliteConnection | undefined;
  private row = 0;
  private isWriteable = false;
  private size = 0;
  private column = "";
  private table = "";

  /**
   * The fields are set only after every check has passed, so a failed `open` leaves the object
   * closed and ready for another try.
   */
  open(db: { readonly connection: SqliteConnection }, address: BlobAddress): void {
    if (this.connection) throw new CorvaneError(VarnixStatus.AlreadyOpen, "The blob is open already");
    const { tableName, columnName, row, writeable = false } = address;
    const column = quote(columnName);
    const table = quote(tableName);
    const found = db.connection.readRow(`SELECT typeof(${column}),length(${column}) FROM ${table} WHERE rowid=?`, row);
    // A missing row, NULL, text and numbers all end here, because `typeof` gives "blob" for bytes
    // alone.
    if (found?.[0] !== "blob")
      throw new CorvaneError(VarnixStatus.NotFound, `There are no bytes in row ${row} of ${tableName}.${columnName}`);
    this.connection = db.connection;
    this.column = column;
    this.table = table;
    this.row = row;
    this.isWriteable = writeable;
    this.size = Number(found[1]);
  }

  get isValid(): boolean {
    return this.connection !== undefined;
  }

  /** The length of the value. */
  getNumBytes(): number {
    return this.size;
  }

  read(offset: number, length: number): Uint8Array {
    const connection = this.check(offset, length);
    // `substr` counts from 1: four bytes at offset 0 are `substr(column,1,4)`.
    const sql = `SELECT substr(${this.column},?,?) FROM ${this.table} WHERE rowid=?`;
    const bytes = connection.readRow(sql, offset + 1, length, this.row)?.[0];
    // If a value of 10 bytes has shrunk to 6, reading 4 at offset 4 yields only 2, which is
    // refused here.
    if (bytes instanceof Uint8Array && bytes.length === length) return bytes;
    throw new CorvaneError(DbResult.QO_SQLITE_ABORT, "The value has changed since it was opened");
  }

  write(offset: number, bytes: Uint8Array): void {
    const connection = this.check(offset, bytes.length);
    if (!this.isWriteable) throw new CorvaneError(DbResult.QO_SQLITE_READONLY, "The blob is open for reading only");
    const { column, table } = this;
    // SQL can only replace the value as a whole, so even a change of two bytes reads and stores
    // all of it. The copy keeps the array that `read` returned unchanged.
    const whole = this.read(0, this.size).slice();
    whole.set(bytes, offset);
    connection.write(`UPDATE ${table} SET ${column}=? WHERE rowid=?`, whole, this.row);
  }

  close(): void {
    this.connection = undefined;
    this.size = 0;
  }

  private check(offset: number, length: number): SqliteConnection {
    if (!this.connection) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The blob is not open");
    // The condition is negated so that NaN fails too. Of 10 bytes, 2 at offset 8 pass, and 3 give
    // 11 and throw.
    if (!(offset >= 0 && length >= 0 && offset + length <= this.size))
      throw new CorvaneError(
        DbResult.QO_SQLITE_RANGE,
        `${length} bytes at ${offset} are not all within the ${this.size} bytes`,
      );
    return this.connection;
  }
}
