import type { DbConflictCause } from "#core/database/DbConflictCause.ts";
import type { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** What a local transaction did to an instance, and what a merge has dropped: others' changes didn't allow it. */
export interface UnkeptChange {
  /** The local transaction that the change was in. */
  readonly txnId: Id64String;
  /** The root table of the instance: "fundo_Element", "fundo_Model", … */
  readonly tableName: string;
  /** `undefined` for rows of tables that hold no instances. */
  readonly id: Id64String | undefined;
  readonly opcode: DbOpcode;
  /**
   * `ForeignKey` when the change refers to something that others have deleted, or deletes something that others refer
   * to; else the conflict that was answered with "skip".
   */
  readonly cause: DbConflictCause;
}
