import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ConflictHandler } from "#native/changeset/ChangesetConflict.ts";
import type { TxnProps } from "./TxnStore.ts";

/** The open model above a file, as far as it follows transactions. */
export interface TxnDatabase {
  readonly onChangesetConflict?: ConflictHandler;
  readonly txns?: TxnListener;
  /** Whether a merge drops all that a local transaction does to an element of which it skips a change. */
  readonly keepsTheirs?: boolean;
  /** The elements of which a merge keeps no local changes. */
  readonly givenUp?: ReadonlySet<Id64String>;
}

/** A relationship by which one element drives another. */
export interface DrivingRelationship {
  readonly id: Id64String;
  /** "Schema:Class". */
  readonly classFullName: string;
  readonly sourceId: Id64String;
  readonly targetId: Id64String;
}

export interface TxnListener {
  /** While a transaction is being saved: throwing refuses it. Its changes can be read. */
  _onCommit?(): void;
  _onCommitted?(): void;
  _onBeforeUndoRedo?(isUndo: boolean): void;
  /** Before what an undo, a redo or a merge has changed is saved. Throwing leaves the file as it was. */
  _onChangesReady?(): void;
  _onAfterUndoRedo?(isUndo: boolean): void;
  /** After changes were made by undo, redo or a changeset. They can be read meanwhile. */
  _onChangesApplied?(): void;

  /** After changes were saved, while geometry is tracked. */
  _onGeometryChanged?(models: ModelGeometryChangesProps[]): void;

  // The update of driven elements: their drivers first. What these change belongs to the same transaction.
  /** The element or what drives it has changed; what it drives comes next. */
  _onBeforeOutputsHandled?(classFullName: string, elementId: Id64String): void;
  /** The source of a relationship has changed, or the relationship itself; it may also be gone. */
  _onDriverChanged?(relationship: DrivingRelationship, isDeleted: boolean): void;
  /** All that drives the element and has changed has been reported. */
  _onAllInputsHandled?(classFullName: string, elementId: Id64String): void;

  // Local transactions that are made again on top of a changeset
  _onRebaseTxnBegin?(txn: TxnProps): void;
  /** Whether the instances that it changed are changed again. */
  _isTxnKept?(txn: TxnProps): boolean;
  /** Its changes have been made again. What is changed now belongs to it. */
  _onTxnMade?(txn: TxnProps): void;
  _onRebaseTxnEnd?(txn: TxnProps): void;
}
