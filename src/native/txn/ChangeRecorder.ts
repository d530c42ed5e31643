import type { Session } from "node:sqlite";
import { ChangeGroup } from "#native/changeset/ChangeGroup.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { isTrackedTable } from "#native/changeset/isTrackedTable.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** Records the changes of one transaction, and which of them follow from others. */
export class ChangeRecorder {
  private readonly connection: SqliteConnection;
  private session: Session | undefined;
  private parts: Uint8Array[] = [];
  private marksIndirect = false;

  constructor(connection: SqliteConnection) {
    this.connection = connection;
  }

  /** Whether changes from now on follow from others. */
  get isIndirect(): boolean {
    return this.marksIndirect;
  }

  set isIndirect(isIndirect: boolean) {
    if (isIndirect === this.marksIndirect) return;
    this.endPart();
    this.marksIndirect = isIndirect;
  }

  start(): void {
    this.stop();
    this.session = this.connection.db.createSession();
  }

  stop(): void {
    this.session?.close();
    this.session = undefined;
    this.parts = [];
  }

  /** All changes since the start, as one changeset. Recording goes on. */
  read(): Uint8Array {
    this.endPart();
    if (this.parts.length > 1) {
      const group = new ChangeGroup();
      for (const part of this.parts) group.add(part);
      this.parts = [group.toChangeset()];
    }
    return this.parts[0] ?? new Uint8Array();
  }

  /**
   * Ends the session and goes on with another one, if there is one: SQLite fails on sessions with more than 2 GB. Not
   * within a savepoint, since it could still be rolled back.
   */
  endPart(): void {
    if (!this.session) return;
    const changes = selectTracked(this.session.changeset(), this.marksIndirect);
    if (changes.length > 0) this.parts.push(changes);
    this.session.close();
    this.session = this.connection.db.createSession();
  }
}

/** The changes of those tables that belong into changesets. The bytes given are used up. */
function selectTracked(changeset: Uint8Array, isIndirect: boolean): Uint8Array {
  const cursor = new ChangesetCursor(changeset);
  const { bytes } = cursor;
  const runs: Uint8Array[] = [];
  let table = cursor.table;
  let runStart = 0;
  const endRun = (end: number) => {
    if (end > runStart && isTrackedTable(table.name)) runs.push(bytes.subarray(runStart, end));
  };
  while (cursor.next()) {
    if (cursor.table !== table) {
      const tableStart = cursor.start - cursor.table.header.length;
      endRun(tableStart);
      table = cursor.table;
      runStart = tableStart;
    }
    if (isIndirect) bytes[cursor.start + 1] = 1;
  }
  endRun(cursor.end);
  // A copy, so that the rest can go.
  return Buffer.concat(runs);
}
