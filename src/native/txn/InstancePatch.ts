import type { DbOpcode } from "#core/database/DbOpcode.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Ids are texts, and so are numbers that JSON can't hold. */
export type PatchValue = string | number | Uint8Array | null;

/**
 * What a transaction does to an instance, in names that hold in every copy of the model: ids of classes, tables and
 * columns depend on the order in which schemas were imported.
 */
export interface InstancePatch {
  readonly id: Id64String;
  /** "Schema:Class". */
  readonly classFullName: string;
  readonly opcode: DbOpcode;
  readonly isIndirect: boolean;
  /**
   * The values before the change by where they stand in the instance: "CodeValue", "Origin.X". Those that no property
   * has are named by table and column. Inserted instances have none.
   */
  readonly oldValues: Readonly<Record<string, PatchValue>>;
  /** The values after the change. Deleted instances have none. */
  readonly newValues: Readonly<Record<string, PatchValue>>;
}
