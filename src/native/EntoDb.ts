import { rmSync } from "node:fs";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { metaSchemas } from "#native/builtin/builtInSchemas.ts";
import type { RowOptions } from "#native/entosql/RowReader.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { ChangedInstances } from "#native/txn/ChangedInstances.ts";
import type { SchemaProps } from "#schema/json/SchemaProps.ts";
import type { SchemaSelection } from "#schema/view/SchemaSelection.ts";
import type { SchemaViewBlob } from "#schema/view/SchemaViewBlob.ts";
import { EntoFile } from "./schema/EntoFile.ts";
import type { FileSchemas, PropertyModel } from "./schema/FileSchemas.ts";
import { schemaTables } from "./schema/schemaTables.ts";

/** A file with schemas and instances that is no model: it has no elements and records no changes. */
export class EntoDb {
  private openFile: EntoFile | undefined;

  /** Makes a new file and leaves it open for writing. Refuses a path that exists. */
  createDb(path: string): DbResult {
    return resultOf(() => {
      this.refuseSecond();
      const connection = new SqliteConnection(path, { create: true });
      try {
        connection.startWriting();
        connection.execute(schemaTables);
        this.openFile = new EntoFile(connection);
        this.openFile.importSchemas(metaSchemas);
        connection.save();
      } catch (error) {
        this.closeDb();
        rmSync(path, { force: true });
        throw error;
      }
    });
  }

  /** Opens a file of this kind or a model. `canUpgrade` lets it take over newer versions of the built-in schemas. */
  openDb(path: string, mode: OpenMode, canUpgrade = false): DbResult {
    return resultOf(() => {
      this.refuseSecond();
      const connection = new SqliteConnection(path, { readonly: mode === OpenMode.Readonly });
      try {
        if (!connection.readRow("SELECT 1 FROM sqlite_schema WHERE name='ento_Schema'"))
          throw new CorvaneError(DbResult.QO_SQLITE_NOTADB, `${path} has no schemas`);
        const file = new EntoFile(connection);
        if (canUpgrade) file.importSchemas(metaSchemas);
        connection.save();
        this.openFile = file;
      } catch (error) {
        connection.close();
        throw error;
      }
    });
  }

  private refuseSecond(): void {
    if (this.openFile) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, `${this.connection.path} is open already`);
  }

  /** What was not saved is lost. */
  closeDb(): void {
    this.openFile?.connection.close();
    this.openFile = undefined;
  }

  get isOpen(): boolean {
    return this.openFile !== undefined;
  }

  get connection(): SqliteConnection {
    return this.file.connection;
  }

  /** The schemas as they are now: ask for them each time. */
  get schemas(): FileSchemas {
    return this.file.schemas;
  }

  private get file(): EntoFile {
    if (!this.openFile) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "The file is not open");
    return this.openFile;
  }

  attachDb(path: string, alias: string): void {
    this.file.attached.attach(path, alias);
  }

  detachDb(alias: string): void {
    this.file.attached.detach(alias);
  }

  /** The schemas of an attached file; `undefined` for an alias that is not in use. */
  schemasOf(alias: string): FileSchemas | undefined {
    return this.file.schemasOf(alias);
  }

  lookForNewSchemas(): void {
    this.file.lookForNewSchemas();
  }

  /** Reads changed rows as parts of instances, with the properties that `isWanted` lets through. */
  readChangedInstances(options: RowOptions, isWanted: (property: PropertyModel) => boolean): ChangedInstances {
    return new ChangedInstances(this.file, options, isWanted);
  }

  readSchemaView(selection: SchemaSelection): SchemaViewBlob {
    return this.file.readSchemaView(selection);
  }

  /** Imports schemas and saves them. The connection tells what was wrong. */
  importSchemas(schemas: readonly SchemaProps[]): DbResult {
    const { file } = this;
    return resultOf(() => {
      file.importSchemas(schemas);
      file.connection.save();
    }, file.connection);
  }

  /** Throws when one of them is needed; then none is dropped. */
  dropSchemas(names: readonly string[]): void {
    this.file.dropSchemas(names);
  }

  saveChanges(): void {
    this.connection.save();
  }

  abandonChanges(): void {
    this.connection.abandon();
    this.file.clearCache();
  }
}

/** Runs an operation whose callers ask for a result code. */
function resultOf(operation: () => void, connection?: SqliteConnection): DbResult {
  try {
    operation();
    return DbResult.QO_SQLITE_OK;
  } catch (error) {
    if (!(error instanceof CorvaneError)) throw error;
    connection?.noteError(error);
    const isDbResult = Object.values<number>(DbResult).includes(error.errorNumber);
    return isDbResult ? (error.errorNumber as DbResult) : DbResult.QO_SQLITE_ERROR;
  }
}
