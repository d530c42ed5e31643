import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { CloudContainer } from "#native/cloud/CloudContainer.ts";
import { type EmbeddedFile, embedFile, extractEmbeddedFile, queryEmbeddedFile } from "./embeddedFiles.ts";
import { SqliteConnection } from "./SqliteConnection.ts";

/** One plain SQLite file, with tables of its owner's own. */
export class SQLiteDb {
  private openFile: SqliteConnection | undefined;
  private name = "";

  /** Makes a new file and leaves it open for writing. Refuses a path that exists. */
  createDb(path: string): void {
    this.open(path, { create: true });
  }

  /** Opens a file, or a database of a container that is on this machine already. */
  openDb(name: string, mode: OpenMode, container?: CloudContainer): void {
    this.open(container?.localFile(name, mode) ?? name, { readonly: mode === OpenMode.Readonly }, name);
  }

  private open(path: string, options: { readonly?: boolean; create?: boolean }, name = path): void {
    if (this.openFile) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, `${this.getFilePath()} is open already`);
    this.openFile = new SqliteConnection(path, options);
    this.name = name;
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

  /** Returns the path of the file; for a database of a container, its name there. */
  getFilePath(): string {
    return this.name;
  }

  saveChanges(): void {
    this.connection.save();
  }

  abandonChanges(): void {
    this.connection.abandon();
  }

  /** Takes in a file of the disk under a name; what was there under this name is replaced. */
  embedFile(name: string, source: string): void {
    embedFile(this.connection, name, source);
  }

  queryEmbeddedFile(name: string): EmbeddedFile | undefined {
    return queryEmbeddedFile(this.connection, name);
  }

  /** Writes a file to the disk. The target must not exist yet, its folder must. */
  extractEmbeddedFile(name: string, target: string): void {
    extractEmbeddedFile(this.connection, name, target);
  }
}
