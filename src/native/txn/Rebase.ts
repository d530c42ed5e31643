import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import type { ConflictRules } from "#native/changeset/ChangeApplier.ts";
import { ChangeGroup } from "#native/changeset/ChangeGroup.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { idFromInteger } from "#native/ids.ts";
import { deleteBelongings } from "#native/qvf/instances/elements.ts";
import type { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { InstanceName, MergeReferences } from "./MergeReferences.ts";
import { findDuplicateAspects, findParentCycles, moveChildrenToParents } from "./mergedStructure.ts";
import { findMissingTableChanges, makeChanges, takeChangesBack } from "./replayChanges.ts";
import type { TxnChanges, TxnProps } from "./TxnStore.ts";
import type { Txns } from "./Txns.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";
import { updateDrivenElements } from "./updateDrivenElements.ts";

/**
 * Makes local transactions again on top of what a merge has brought. The changes of an instance, which may span several
 * tables, are made as a whole or left out as a whole, and nothing in the file refers to what is gone.
 */
export class Rebase {
  private readonly file: EntoFile;
  private readonly txns: Txns;
  private readonly instances: InstanceStore;
  private readonly references: MergeReferences;
  /** The transactions that still have to be made, in order. */
  private readonly waiting: TxnProps[];
  private readonly unkept: UnkeptChange[] = [];
  /** The instances whose changes by the current transaction are left out. */
  private leftOut = new Set<InstanceName>();

  constructor(
    file: EntoFile,
    txns: Txns,
    instances: InstanceStore,
    references: MergeReferences,
    local: readonly TxnProps[],
  ) {
    this.file = file;
    this.txns = txns;
    this.instances = instances;
    this.references = references;
    this.waiting = [...local];
  }

  /** Returns what couldn't be kept. */
  run(noUpdateLoop: boolean): UnkeptChange[] {
    for (let txn = this.waiting.shift(); txn; txn = this.waiting.shift()) {
      const listener = this.txns.database?.txns;
      listener?._onRebaseTxnBegin?.(txn);
      this.rebase(txn, noUpdateLoop);
      listener?._onRebaseTxnEnd?.(txn);
    }
    return this.unkept;
  }

  /** Makes a transaction again and stores what it changes now. */
  private rebase(txn: TxnProps, noUpdateLoop: boolean): void {
    const { txns, file } = this;
    const { store, recorder, database } = txns;
    const { original, tableChanges } = this.makeAgain(txn);
    if (database?.txns && !noUpdateLoop) updateDrivenElements(file, recorder, database.txns);
    const changes = recorder.read();

    recorder.stop();
    copyIndirectMarks(original, changes);
    if (changes.length === 0 && tableChanges.length === 0) store.delete(txn.id);
    else store.writeChanges(txn.id, { tableChanges, changes });
    txns.noteChanges(changes);
  }

  /** Repeats a transaction until everything in it fits. The recorder is left running. */
  private makeAgain(txn: TxnProps): { readonly original: Uint8Array } & Pick<TxnChanges, "tableChanges"> {
    const { recorder, store } = this.txns;
    const answers = new Map<string, DbConflictResolution | undefined>();
    let { type } = txn;
    let original = store.readChanges(txn.id);
    this.leftOut = new Set();
    for (;;) {
      // Others may have imported the same schemas.
      const tableChanges = findMissingTableChanges(this.file.connection, original.tableChanges);
      const { changes } = original;
      this.leaveOutBroken(changes, txn);
      const countBefore = this.leftOut.size;
      let next = -1;
      const onRefused: ConflictRules["onRefused"] = (rows) => {
        next = this.findNextChange(new Set(Array.from(rows, rowName)));
        return next >= 0;
      };
      recorder.start();
      makeChanges(this.file, { type, tableChanges, changes }, { ...this.rulesFor(txn, answers), onRefused });
      if (next < 0 && !this.hasFaults(txn, changes, countBefore)) return { original: changes, tableChanges };
      const made = recorder.read();
      recorder.stop();
      takeChangesBack(this.file, { type, tableChanges, changes: made });
      if (next < 0) continue;
      // A later transaction may have made room already: what they add up to has to fit, not each of them.
      const joined = this.waiting.splice(0, next + 1);
      original = this.join(original, joined);
      if (joined.some((other) => other.type === "Schema")) type = "Schema";
    }
  }

  private rulesFor(txn: TxnProps, answers: Map<string, DbConflictResolution | undefined>): ConflictRules {
    const { references, leftOut } = this;
    const { database } = this.txns;
    return {
      isLeftOut: (cursor) => leftOut.size > 0 && leftOut.has(references.nameOf(cursor)),
      onConflict: (conflict, cursor) => {
        // A transaction may have to be repeated: the handler decides once for each row.
        const question = `${conflict.cause} ${rowName(cursor)}`;
        if (!answers.has(question))
          answers.set(question, database?.onChangesetConflict?.({ ...conflict, txnId: txn.id }));
        const answer = answers.get(question);
        // Others have related the same two elements in the same way.
        const isSameLink = conflict.tableName === "fundo_ElementLink" && conflict.cause === DbConflictCause.Constraint;
        return answer ?? (isSameLink ? DbConflictResolution.Skip : undefined);
      },
      onSkipped: (cursor, cause) => this.leaveOut(references.nameOf(cursor), cursor.opcode, cause, txn),
    };
  }

  private leaveOut(name: InstanceName, opcode: DbOpcode, cause: DbConflictCause, txn: TxnProps): void {
    if (this.leftOut.has(name)) return;
    this.leftOut.add(name);
    const [tableName, id] = name.split(" ");
    const isInstance = /^-?\d+$/.test(id);
    this.unkept.push({
      txnId: txn.id,
      tableName,
      id: isInstance ? idFromInteger(BigInt(id)) : undefined,
      opcode,
      cause,
    });
  }

  /** Leaves out what refers to things that are gone, what refers to that in turn, and so on. */
  private leaveOutBroken(changes: Uint8Array, txn: TxnProps): void {
    const { references, leftOut } = this;
    const isCategory = (classId: number) => this.instances.isA(classId, "Category");
    for (let count = -1; count !== leftOut.size + references.goneCount; ) {
      count = leftOut.size + references.goneCount;
      if (count === 0) return;
      const cursor = new ChangesetCursor(changes);
      while (cursor.next()) {
        const name = references.nameOf(cursor);
        if (references.isLost(name)) leftOut.add(name);
        else if (references.refersToGone(cursor)) this.leaveOut(name, cursor.opcode, DbConflictCause.ForeignKey, txn);
        if (leftOut.has(name)) references.noteLeftOut(cursor, isCategory);
      }
    }
  }

  /** Looks for faults in what has just been made, and leaves out their causes for the next time. */
  private hasFaults(txn: TxnProps, changes: Uint8Array, countBefore: number): boolean {
    const { references, leftOut, instances } = this;
    const { recorder } = this.txns;
    if (leftOut.size > countBefore) {
      // Rows of these may have been changed in other tables before the conflict came up.
      const cursor = new ChangesetCursor(recorder.read());
      while (cursor.next()) if (leftOut.has(references.nameOf(cursor))) return true;
      const count = leftOut.size;
      this.leaveOutBroken(changes, txn);
      if (leftOut.size > count) return true;
    }
    const count = leftOut.size;
    const leaveOut = (name: InstanceName, opcode: DbOpcode, cause: DbConflictCause) =>
      this.leaveOut(name, opcode, cause, txn);
    for (const { name, isOwned } of references.findMissing()) {
      if (isOwned) deleteBelongings(instances, BigInt(name.split(" ")[1]));
      else leaveOut(name, DbOpcode.Delete, DbConflictCause.ForeignKey);
    }
    if (references.hasForeignStructure) {
      const made = recorder.read();
      for (const name of findDuplicateAspects(instances, made))
        leaveOut(name, DbOpcode.Insert, DbConflictCause.Constraint);
      for (const name of findParentCycles(instances, made)) leaveOut(name, DbOpcode.Update, DbConflictCause.Constraint);
      if (leftOut.size === count) moveChildrenToParents(instances, made);
    }
    return leftOut.size > count;
  }

  /**
   * The place of the first waiting transaction that deletes one of the rows or changes a value that only one row may
   * have; -1 when there is none.
   */
  private findNextChange(rows: ReadonlySet<string>): number {
    const uniqueColumns = new Map<string, readonly number[]>();
    return this.waiting.findIndex(({ id }) => {
      const cursor = new ChangesetCursor(this.txns.store.readChanges(id).changes);
      while (cursor.next()) {
        if (!rows.has(rowName(cursor))) continue;
        const { name } = cursor.table;
        const columns = uniqueColumns.get(name) ?? this.readUniqueColumns(name);
        uniqueColumns.set(name, columns);
        if (cursor.opcode !== DbOpcode.Update || columns.some((column) => cursor.newValue(column) !== undefined))
          return true;
      }
      return false;
    });
  }

  private readUniqueColumns(table: string): number[] {
    const sql = `SELECT DISTINCT c.cid FROM pragma_index_list(?) i JOIN pragma_index_info(i.name) c WHERE i."unique"`;
    return this.file.connection.readRows(sql, table).map(([column]) => Number(column));
  }

  /** Makes one transaction of several: the first one stays, with the changes of all. */
  private join(first: TxnChanges, others: readonly TxnProps[]): TxnChanges {
    const { store } = this.txns;
    const tableChanges = [...first.tableChanges];
    const group = new ChangeGroup();
    group.add(first.changes);
    for (const { id } of others) {
      const txn = store.readChanges(id);
      tableChanges.push(...txn.tableChanges);
      group.add(txn.changes);
      store.delete(id);
    }
    return { tableChanges, changes: group.toChangeset() };
  }
}

function rowName({ table, key }: ChangesetCursor): string {
  return `${table.name} ${key}`;
}

/** Marks the changes that were indirect when they were made first. */
function copyIndirectMarks(from: Uint8Array, to: Uint8Array): void {
  const indirect = new Set<string>();
  const original = new ChangesetCursor(from);
  while (original.next()) if (original.isIndirect) indirect.add(rowName(original));
  if (indirect.size === 0) return;
  const repeated = new ChangesetCursor(to);
  while (repeated.next()) if (indirect.has(rowName(repeated))) repeated.bytes[repeated.start + 1] = 1;
}
