import type { DbConflictCause } from "#core/database/DbConflictCause.ts";
import type { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import type { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";

/** Values of a row by the names of their columns. */
export type NamedValues = Readonly<Record<string, SqliteValue>>;

/** A changed row that doesn't fit what the file holds. */
export interface ChangesetConflict {
  readonly cause: DbConflictCause;
  readonly opcode: DbOpcode;
  readonly tableName: string;
  readonly isIndirect: boolean;
  /** What the change says of the row before it. */
  readonly oldValues: NamedValues;
  /** What the change makes of the row. */
  readonly newValues: NamedValues;
  /** The row in the file; `undefined` when there is none. */
  readonly currentValues: NamedValues | undefined;
  /** The local transaction that the change is from; none when it comes from a changeset. */
  readonly txnId?: Id64String;
  /** An element that others have changed too, though the lock of one side should have kept the other from it. */
  readonly lockedElement?: Id64String;
}

/** Decides what becomes of a row. With `undefined`, the change prevails where there is a row to be changed. */
export type ConflictHandler = (conflict: ChangesetConflict) => DbConflictResolution | undefined;
