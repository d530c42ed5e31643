import { CorvaneError } from "#core/CorvaneError.ts";
import { DbResult } from "#core/DbResult.ts";
import { OpenMode } from "#core/OpenMode.ts";
import { SqliteConnection } from "./SqliteConnection.ts";

/** One plain SQLite file, with tables of its owner's own. */
export class SQLiteDb {
  private openFile: SqliteConnection | undefined;

  /** Makes a new file and leaves it open for writing. Refuses a path that exists. */
  createDb(path: string): void {
    this.open(path, { create: true });
  }

  openDb(path: string, mode: OpenMode): void {
    this.open(path, { readonly: mode === OpenMode.Readonly });
  }

  private open(path: string, options: { readonly?: boolean; create?: boolean }): void {
    if (this.openFile) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, `${this.getFilePath()} is open already`);
    this.openFile = new SqliteConnection(path, options);
  }

  /** What was not saved is lost. */
  closeDb(): void {
    this.openFile?.close();
    this.openFile = undefined;
  }

  get isOpen(): boolean {
    return this.openFile !== undefined;
  }

  get isReadonly(): boolean {
    return this.connection.isReadonly;
  }

  get connection(): SqliteConnection {
    if (!this.openFile) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The database is not open");
    return this.openFile;
  }

  getFilePath(): string {
    return this.connection.path;
  }

  saveChanges(): void {
    this.connection.save();
  }

  abandonChanges(): void {
    this.connection.abandon();
  }
}
