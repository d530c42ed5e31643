import type { Session } from "node:sqlite";
import type { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { isTrackedTable } from "#native/changeset/isTrackedTable.ts";
import { joinChangesets } from "#native/changeset/joinChangesets.ts";
import { selectTables } from "#native/changeset/selectTables.ts";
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
    if (this.parts.length > 1) this.parts = [joinChangesets(this.parts)];
    return this.parts[0] ?? new Uint8Array();
  }

  /**
   * Ends the session and goes on with another one, if there is one: SQLite fails on sessions with more than 2 GB. Not
   * within a savepoint, since it could still be rolled back.
   */
  endPart(): void {
    if (!this.session) return;
    const changes = selectTables(
      this.session.changeset(),
      isTrackedTable,
      this.marksIndirect ? markIndirect : undefined,
    );
    if (changes.length > 0) this.parts.push(changes);
    this.session.close();
    this.session = this.connection.db.createSession();
  }
}

function markIndirect({ bytes, start }: ChangesetCursor): void {
  bytes[start + 1] = 1;
}
