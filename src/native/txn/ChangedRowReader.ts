import type { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { readChangesetFile } from "#native/changeset/changesetFile.ts";
import { invertChangeset } from "#native/changeset/invertChangeset.ts";
import { joinChangesets } from "#native/changeset/joinChangesets.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type { Txns } from "./Txns.ts";

/** An open model file, as far as its changes are read. */
interface ChangedFile {
  readonly txns: Txns;
}

/** Goes through the changed rows of changesets or of local transactions, one at a time. */
export class ChangedRowReader {
  private cursor: ChangesetCursor | undefined;

  /** The changes of several changeset files that follow one another, as if they were one. */
  openGroup(paths: readonly string[], isInverted = false): void {
    this.open(
      paths.map((path) => readChangesetFile(path).changes),
      isInverted,
    );
  }

  openTxn({ txns }: ChangedFile, txnId: Id64String, isInverted = false): void {
    this.open([txns.store.readChanges(txnId).changes], isInverted);
  }

  /** The changes that are not saved yet. */
  openInMemory({ txns }: ChangedFile, isInverted = false): void {
    this.open([txns.recorder.read()], isInverted);
  }

  /** The changes that no changeset has yet. */
  openLocalChanges({ txns }: ChangedFile, includesInMemory: boolean, isInverted = false): void {
    const changes = txns.store.readAll(false).map(({ id }) => txns.store.readChanges(id).changes);
    this.open(includesInMemory ? [...changes, txns.recorder.read()] : changes, isInverted);
  }

  private open(changesets: readonly Uint8Array[], isInverted: boolean): void {
    const changes = joinChangesets(changesets);
    this.cursor = new ChangesetCursor(isInverted ? invertChangeset(changes) : changes);
  }

  close(): void {
    this.cursor = undefined;
  }

  /** Goes to the next row; `false` when there is none. */
  step(): boolean {
    return this.current.next();
  }

  get tableName(): string {
    return this.current.table.name;
  }

  /** The columns that the table had when the change was made: it may have more now. */
  get columnCount(): number {
    return this.current.table.columnCount;
  }

  get primaryKeyColumns(): number[] {
    return Array.from(this.current.table.keyFlags.keys()).filter((column) => this.current.table.keyFlags[column] !== 0);
  }

  get opcode(): DbOpcode {
    return this.current.opcode;
  }

  get isIndirect(): boolean {
    return this.current.isIndirect;
  }

  /** `undefined` when the change doesn't say. */
  getOldValue(column: number): SqliteValue | undefined {
    return this.current.oldValue(column);
  }

  getNewValue(column: number): SqliteValue | undefined {
    return this.current.newValue(column);
  }

  private get current(): ChangesetCursor {
    if (!this.cursor) throw new CorvaneError(DbResult.QO_SQLITE_MISUSE, "No changes are open");
    return this.cursor;
  }
}
