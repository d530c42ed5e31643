import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { EntoDb } from "#backend/sqlite/entosql/EntoDb.ts";
import type { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangedRowReader, type NativeQvfDb } from "#native/VarnixNative.ts";

interface OpenArgs {
  /** An open file that has the tables of the changes. */
  readonly db: VarnixDb | EntoDb;
  /** Reads changes of tables that have other columns than the model. */
  readonly disableSchemaCheck?: boolean;
  /** Reads them as what it takes to undo them. */
  readonly invert?: boolean;
}

/** Goes through the changed rows of changesets or local transactions. The user closes it. */
export class SqliteChangesetReader implements Disposable {
  readonly db: VarnixDb | EntoDb;
  readonly disableSchemaCheck: boolean;
  /** The current row. */
  readonly row = new ChangedRowReader();
  private readonly columnNames = new Map<string, readonly string[]>();

  private constructor({ db, disableSchemaCheck = false }: OpenArgs) {
    if (!db.isOpen) throw new Error("The model whose changes are to be read is not open");
    this.db = db;
    this.disableSchemaCheck = disableSchemaCheck;
  }

  /** Several changeset files that follow one another, as if they were one. */
  static openGroup(args: OpenArgs & { readonly changesetFiles: readonly string[] }): SqliteChangesetReader {
    const reader = new SqliteChangesetReader(args);
    if (args.changesetFiles.length === 0) throw new Error("changesetFiles must contain at least one file.");
    reader.row.openGroup(args.changesetFiles, args.invert);
    return reader;
  }

  static openTxn(args: OpenArgs & { readonly txnId: Id64String }): SqliteChangesetReader {
    const reader = new SqliteChangesetReader(args);
    reader.row.openTxn(requireModel(args.db, "openTxn"), args.txnId, args.invert);
    return reader;
  }

  /** What is not saved yet. */
  static openInMemory(args: OpenArgs): SqliteChangesetReader {
    const reader = new SqliteChangesetReader(args);
    reader.row.openInMemory(requireModel(args.db, "openInMemory"), args.invert);
    return reader;
  }

  /** What no changeset has yet. */
  static openLocalChanges(args: OpenArgs & { readonly includeInMemoryChanges?: boolean }): SqliteChangesetReader {
    const reader = new SqliteChangesetReader(args);
    reader.row.openLocalChanges(
      requireModel(args.db, "openLocalChanges"),
      args.includeInMemoryChanges === true,
      args.invert,
    );
    return reader;
  }

  /** Goes to the next row; false when there is none. */
  step(): boolean {
    return this.row.step();
  }

  get op(): DbOpcode {
    return this.row.opcode;
  }

  get tableName(): string {
    return this.row.tableName;
  }

  /** In the order in which the model has them. */
  getColumnNames(tableName: string): readonly string[] {
    let names = this.columnNames.get(tableName);
    if (names) return names;
    names = this.db.withPreparedSqliteStatement(
      "SELECT [name] FROM PRAGMA_TABLE_INFO(?) ORDER BY [cid]",
      (statement) => {
        statement.bindString(1, tableName);
        const found: string[] = [];
        while (statement.nextRow()) found.push(statement.getValueString(0));
        return found;
      },
    );
    if (names.length === 0) throw new Error(`changeset table ${tableName} does not exist in the provided db.`);
    this.columnNames.set(tableName, names);
    return names;
  }

  getPrimaryKeyColumnNames(): string[] {
    const { tableName, columnCount, primaryKeyColumns } = this.row;
    const names = this.getColumnNames(tableName);
    // Columns are added at the end: older changes just have fewer.
    if (!this.disableSchemaCheck && columnCount > names.length)
      throw new Error(
        `changeset table ${tableName} columns count does not match db declared table. ${columnCount} <> ${names.length}`,
      );
    return primaryKeyColumns.map((column) => names[column]);
  }

  close(): void {
    this.row.close();
  }

  [Symbol.dispose](): void {
    this.close();
  }
}

/** Only models record their changes. */
function requireModel(db: VarnixDb | EntoDb, operation: string): NativeQvfDb {
  if (db instanceof EntoDb) throw new Error(`EntoDb does not support ${operation}`);
  return db.nativeDb;
}
