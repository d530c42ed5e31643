import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { dbResultOf, withDbErrors } from "#native/sqlite/errors.ts";
import type { SqliteConnection, SqliteRow, SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import type { ChangesetConflict } from "./ChangesetConflict.ts";
import { ChangesetCursor } from "./ChangesetCursor.ts";
import { TableWriter } from "./TableWriter.ts";

/** What happens to a conflict without a handler's decision. Rows of schemas always abort: versions can't be mixed. */
const defaultResolutions: Readonly<Record<DbConflictCause, DbConflictResolution>> = {
  [DbConflictCause.Data]: DbConflictResolution.Replace,
  [DbConflictCause.Conflict]: DbConflictResolution.Replace,
  [DbConflictCause.NotFound]: DbConflictResolution.Skip,
  [DbConflictCause.Constraint]: DbConflictResolution.Abort,
  [DbConflictCause.ForeignKey]: DbConflictResolution.Abort,
};

/** A change that another row stands in the way of, for now. */
interface WaitingChange {
  readonly writer: TableWriter;
  readonly start: number;
  readonly isForced: boolean;
}

/** How conflicts are dealt with while changes are made. */
export interface ConflictRules {
  /** Called before each row. Throwing ends it all. */
  readonly onRow?: ((cursor: ChangesetCursor) => void) | undefined;
  /** Also gets the cursor at the row, which is valid during the call. */
  readonly onConflict?: (conflict: ChangesetConflict, cursor: ChangesetCursor) => DbConflictResolution | undefined;
  /** Called for each row that stays as it is because of a conflict. */
  readonly onSkipped?: (cursor: ChangesetCursor, cause: DbConflictCause) => void;
  /** Returns whether a row is left out from the start. */
  readonly isLeftOut?: (cursor: ChangesetCursor) => boolean;
  /**
   * Called with the rows that a constraint refuses, before `onConflict` is asked about them. Returning `true` ends
   * `apply` at once.
   */
  readonly onRefused?: (rows: Iterable<ChangesetCursor>) => boolean;
}

/**
 * Makes the changes of changesets in a file, within the current transaction. That is left to the caller to roll back
 * when `apply` throws.
 *
 * This is faster than SQLite's own way, which runs in a savepoint: there, each trigger that writes the spatial index
 * has all its pages kept until the end.
 */
export class ChangeApplier {
  private readonly connection: SqliteConnection;
  private readonly rules: ConflictRules;
  private readonly waiting: WaitingChange[] = [];

  constructor(connection: SqliteConnection, rules: ConflictRules = {}) {
    this.connection = connection;
    this.rules = rules;
  }

  /** To be called once. Returns `false` when `onRefused` has ended it; the caller then takes back what was changed. */
  apply(changeset: Uint8Array): boolean {
    const { isLeftOut, onRow } = this.rules;
    return withDbErrors(() => {
      const cursor = new ChangesetCursor(changeset);
      let writer: TableWriter | undefined;
      while (cursor.next()) {
        if (writer?.table !== cursor.table) writer = new TableWriter(this.connection, cursor.table);
        onRow?.(cursor);
        if (!isLeftOut?.(cursor)) this.applyRow(cursor, writer);
      }
      return this.waiting.length === 0 || this.applyWaiting(cursor);
    });
  }

  private applyRow(cursor: ChangesetCursor, writer: TableWriter): void {
    const outcome = tryRow(cursor, writer, false);
    if (outcome === "done") return;
    const row = writer.readRow(cursor);
    if (isMade(cursor, row)) return;
    const isThere = row !== undefined;
    const isInsert = cursor.opcode === DbOpcode.Insert;
    if (outcome === "blocked" && !(isInsert && isThere)) {
      this.waiting.push({ writer, start: cursor.start, isForced: false });
      return;
    }
    let cause: DbConflictCause = isThere ? DbConflictCause.Data : DbConflictCause.NotFound;
    if (isInsert) cause = DbConflictCause.Conflict;
    if (this.resolve(cause, cursor, writer) !== DbConflictResolution.Replace) return;
    if (tryRow(cursor, writer, true) === "blocked") this.waiting.push({ writer, start: cursor.start, isForced: true });
  }

  /** Tries again what another row stood in the way of, as long as that helps. */
  private applyWaiting(cursor: ChangesetCursor): boolean {
    let left = this.waiting;
    for (let count = left.length + 1; left.length < count; ) {
      count = left.length;
      left = left.filter(({ writer, start, isForced }) => {
        cursor.goTo(writer.table, start);
        return tryRow(cursor, writer, isForced) === "blocked";
      });
    }
    if (left.length === 0 || this.applyTogether(cursor, left)) return true;
    if (this.rules.onRefused?.(goThrough(cursor, left))) return false;
    for (const { writer, start } of left) {
      cursor.goTo(writer.table, start);
      this.resolve(DbConflictCause.Constraint, cursor, writer);
    }
    return true;
  }

  /** Takes rows out before it puts all of them back, changed: that is how two elements exchange their codes. */
  private applyTogether(cursor: ChangesetCursor, changes: readonly WaitingChange[]): boolean {
    try {
      this.connection.writeTogether(() => {
        const rows = changes.map(({ writer, start }) => {
          cursor.goTo(writer.table, start);
          const row = writer.readRow(cursor) ?? [];
          writer.deleteRow(cursor);
          for (let column = 0; column < writer.table.columnCount; column++) {
            const value = cursor.newValue(column);
            if (value !== undefined) row[column] = value;
          }
          return row;
        });
        for (const [i, row] of rows.entries()) changes[i].writer.insertRow(row);
      });
      return true;
    } catch (error) {
      if (!isConstraint(error)) throw error;
      return false;
    }
  }

  /** Asks what becomes of the row at the cursor. Throws when that is the end of it all. */
  private resolve(cause: DbConflictCause, cursor: ChangesetCursor, writer: TableWriter): DbConflictResolution {
    const { opcode, isIndirect } = cursor;
    const tableName = writer.table.name;
    const current = writer.readRow(cursor);
    const conflict: ChangesetConflict = {
      cause,
      opcode,
      isIndirect,
      tableName,
      oldValues: writer.nameValues((column) => cursor.oldValue(column)),
      newValues: writer.nameValues((column) => cursor.newValue(column)),
      currentValues: current && writer.nameValues((column) => current[column]),
    };
    const answer = this.rules.onConflict?.(conflict, cursor);
    const resolution =
      answer ?? (tableName.startsWith("ento_") ? DbConflictResolution.Abort : defaultResolutions[cause]);
    // No change can be forced against a constraint.
    const isForced = resolution === DbConflictResolution.Replace && cause === DbConflictCause.Constraint;
    if (resolution === DbConflictResolution.Skip) this.rules.onSkipped?.(cursor, cause);
    if (resolution !== DbConflictResolution.Abort && !isForced) return resolution;
    const row = `The row of ${tableName} with ${writer.describe(cursor)}`;
    if (cause === DbConflictCause.Constraint)
      throw new CorvaneError(
        DbResult.QO_SQLITE_CONSTRAINT,
        `${row} can't be changed as the changeset wants: another row has values that it needs`,
      );
    throw new CorvaneError(DbResult.QO_SQLITE_ABORT, `${row} is not as the changeset expects it`);
  }
}

function* goThrough(cursor: ChangesetCursor, changes: readonly WaitingChange[]): Iterable<ChangesetCursor> {
  for (const { writer, start } of changes) {
    cursor.goTo(writer.table, start);
    yield cursor;
  }
}

/** `missing`: no row has the key and the values that the change is about. `blocked`: a constraint refuses the change. */
function tryRow(cursor: ChangesetCursor, writer: TableWriter, isForced: boolean): "done" | "missing" | "blocked" {
  try {
    return writer.write(cursor, isForced) ? "done" : "missing";
  } catch (error) {
    if (isConstraint(error)) return "blocked";
    if (!writer.connection.repairAfter(error)) throw error;
    return writer.write(cursor, isForced) ? "done" : "missing";
  }
}

/** Whether the row already is as the change wants it. */
function isMade(cursor: ChangesetCursor, row: SqliteRow | undefined): boolean {
  if (cursor.opcode === DbOpcode.Delete || !row) return cursor.opcode === DbOpcode.Delete && !row;
  for (let column = 0; column < cursor.table.columnCount; column++) {
    const wanted = cursor.newValue(column);
    if (wanted !== undefined && !isSame(wanted, row[column])) return false;
  }
  return true;
}

function isSame(a: SqliteValue, b: SqliteValue): boolean {
  return a instanceof Uint8Array && b instanceof Uint8Array ? Buffer.compare(a, b) === 0 : a === b;
}

function isConstraint(error: unknown): boolean {
  return (dbResultOf(error) & 0xff) === DbResult.QO_SQLITE_CONSTRAINT;
}
