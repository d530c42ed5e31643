import { type ChangesetFileProps, ChangesetType } from "#common/element/ChangesetProps.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { ChangeGroup } from "#native/changeset/ChangeGroup.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { type ChangesetContent, readChangesetFile, writeChangesetFile } from "#native/changeset/changesetFile.ts";
import { readCurrentChangeset, readFileIds, writeCurrentChangeset } from "#native/qvf/fileIds.ts";
import { deleteBelongings } from "#native/qvf/instances/elements.ts";
import type { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { deleteLooseRelationship } from "#native/qvf/instances/relationships.ts";
import { deleteLocalValue, queryLocalValue, saveLocalValue } from "#native/qvf/localValues.ts";
import { isSchemaSyncEnabled } from "#native/qvf/schemaSync.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { findMissingTableChanges, makeChanges, takeChangesBack } from "./replayChanges.ts";
import type { TxnProps } from "./TxnStore.ts";
import type { Txns } from "./Txns.ts";
import { updateDrivenElements } from "./updateDrivenElements.ts";

/** A changeset as it is made here: its place and time in the history of the model come when it is taken there. */
export type NewChangesetProps = Omit<ChangesetFileProps, "index" | "pushDate" | "userCreated">;

/** The changeset that was made last, and the last transaction in it. */
interface CreatedChangeset {
  readonly id: string;
  readonly parentId: string;
  readonly lastTxn: Pick<TxnProps, "id" | "timestamp">;
}

const createdChangeset = "createdChangeset";

/**
 * Makes changesets of the local transactions of a model file, and merges those of others: local transactions are taken
 * back, the changesets applied, and the local transactions made again on top. All of that is saved at once or not
 * at all.
 */
export class Changesets {
  private readonly file: EntoFile;
  private readonly txns: Txns;
  private readonly instances: InstanceStore;
  /** The local transactions that are taken back during a merge, in order. */
  private local: TxnProps[] = [];

  constructor(file: EntoFile, txns: Txns, instances: InstanceStore) {
    this.file = file;
    this.txns = txns;
    this.instances = instances;
  }

  private get connection(): SqliteConnection {
    return this.file.connection;
  }

  // Making changesets

  /** Writes all local transactions into a changeset file. They stay until `changesetPushed`. */
  createChangeset(pathname: string, description: string): NewChangesetProps {
    const { store, hasUnsavedChanges } = this.txns;
    const { path } = this.connection;
    if (hasUnsavedChanges) throw new CorvaneError(ChangeSetStatus.HasUncommittedChanges, `${path} has unsaved changes`);
    const txns = store.readAll(false);
    const lastTxn = txns.at(-1);
    if (!lastTxn) throw new CorvaneError(VarnixStatus.BadRequest, `${path} has no local changes`);
    const group = new ChangeGroup();
    const tableChanges = txns.flatMap(({ id }) => {
      const txn = store.readChanges(id);
      group.add(txn.changes);
      return txn.tableChanges;
    });
    const changes = group.toChangeset();
    const header = {
      parentId: readCurrentChangeset(this.connection).id,
      changesType: this.typeOf(txns),
      description,
      briefcaseId: readFileIds(this.connection).briefcaseId,
    };
    const { id, size } = writeChangesetFile(pathname, { ...header, tableChanges }, changes);
    const created: CreatedChangeset = { id, parentId: header.parentId, lastTxn };
    saveLocalValue(this.connection, createdChangeset, JSON.stringify(created));
    return { ...header, id, size, pathname, uncompressedSize: changes.length };
  }

  private typeOf(txns: readonly TxnProps[]): ChangesetType {
    if (!txns.some(({ type }) => type === "Schema")) return ChangesetType.Regular;
    return isSchemaSyncEnabled(this.connection) ? ChangesetType.SchemaSync : ChangesetType.Schema;
  }

  /** To be told once the changeset that was made last is in the history of the model: its transactions are done with. */
  changesetPushed(index: number): void {
    const created = this.findCreated();
    const last = created && this.txns.getTxnProps(created.lastTxn.id);
    // There may have been an undo since.
    if (!last || last.isReversed || last.timestamp !== created.lastTxn.timestamp)
      throw new CorvaneError(
        VarnixStatus.BadRequest,
        `The local changes of ${this.connection.path} are not those of the changeset any more: merge it like others`,
      );
    this.txns.replay(() => {
      this.txns.store.deleteTo(last.id);
      this.noteCurrent(created.id, index);
    });
  }

  /** The changeset that was made last, if it is the next one for this file. */
  private findCreated(): CreatedChangeset | undefined {
    const json = queryLocalValue(this.connection, createdChangeset);
    const created: CreatedChangeset | undefined = json === undefined ? undefined : JSON.parse(json);
    return created?.parentId === readCurrentChangeset(this.connection).id ? created : undefined;
  }

  private noteCurrent(id: string, index: number): void {
    writeCurrentChangeset(this.connection, { id, index });
    deleteLocalValue(this.connection, createdChangeset);
  }

  // Merging changesets

  /**
   * Applies the next changeset. Between `beginMerge` and `endMerge` that is all; else it is a merge of its own. With
   * `fastForward`, there must be no local transactions to be merged; with `noUpdateLoop`, driven elements are not told.
   */
  applyChangeset(props: ChangesetFileProps, fastForward = false, noUpdateLoop = false): void {
    this.merge(() => this.apply(props), fastForward, noUpdateLoop);
  }

  /** Goes back to before the changeset that was applied last. */
  reverseChangeset(props: ChangesetFileProps): void {
    this.merge(() => {
      const content = this.readContent(props);
      if (content.id !== readCurrentChangeset(this.connection).id) throw this.refuse(content, "is not the last one");
      this.txns.noteChanges(takeChangesBack(this.file, replayed(content)));
      this.noteCurrent(content.parentId, props.index - 1);
    });
  }

  /** Runs a step of a merge. When it fails, the whole merge is abandoned: some rows may have changed already. */
  private merge(work: () => void, fastForward = false, noUpdateLoop = false): void {
    const isPart = this.txns.isReplaying;
    if (!isPart && fastForward && this.txns.hasPendingTxns)
      throw new CorvaneError(ChangeSetStatus.HasLocalChanges, `${this.connection.path} has local changes`);
    if (!isPart) this.beginMerge();
    this.connection.refusal = undefined;
    try {
      work();
    } catch (error) {
      this.txns.abandonChanges();
      throw error;
    }
    if (isPart) this.pause();
    else this.endMerge(noUpdateLoop);
  }

  /**
   * Takes the local transactions back until `endMerge`, so that any number of changesets can be applied. Nobody else
   * can write meanwhile. `abandonChanges` ends the merge with everything as it was.
   */
  beginMerge(): void {
    const { txns } = this;
    const { store } = txns;
    txns.beginReplay();
    try {
      this.local = store.readAll(false);
      store.deleteReversed();
      for (const txn of this.local.toReversed())
        txns.noteChanges(takeChangesBack(this.file, { ...txn, ...store.readChanges(txn.id) }));
      this.pause();
    } catch (error) {
      txns.abandonChanges();
      throw error;
    }
  }

  /** Makes the local transactions again and saves. When anything fails, the file is as it was before the merge. */
  endMerge(noUpdateLoop = false): void {
    this.connection.refusal = undefined;
    try {
      for (const txn of this.local) this.rebase(txn, noUpdateLoop);
      this.txns.endReplay();
    } catch (error) {
      this.txns.abandonChanges();
      throw error;
    }
  }

  private pause(): void {
    this.connection.refusal = `${this.connection.path} is being merged with changesets`;
  }

  private apply(props: ChangesetFileProps): void {
    const content = this.readContent(props);
    const current = readCurrentChangeset(this.connection).id;
    if (content.parentId !== current) throw this.refuse(content, `follows "${content.parentId}", not "${current}"`);
    const { database } = this.txns;
    const changes = makeChanges(this.file, replayed(content), (conflict) => database?.onChangesetConflict?.(conflict));
    this.txns.noteChanges(changes);
    const created = this.findCreated();
    if (created?.id === content.id) {
      // It is our own, and its transactions are in the file with it.
      const { store } = this.txns;
      for (const { id } of this.local.filter((txn) => txn.id <= created.lastTxn.id)) store.delete(id);
      this.local = this.local.filter((txn) => txn.id > created.lastTxn.id);
    }
    this.noteCurrent(content.id, props.index);
  }

  private readContent(props: ChangesetFileProps): ChangesetContent {
    const content = readChangesetFile(props.pathname);
    if (content.id !== props.id) throw this.refuse(content, `should be "${props.id}"`);
    return content;
  }

  private refuse({ id }: ChangesetContent, reason: string): CorvaneError {
    return new CorvaneError(
      VarnixStatus.BadRequest,
      `The changeset "${id}" can't be applied to ${this.connection.path}: it ${reason}`,
    );
  }

  /** Makes a local transaction again, and keeps it as what it changes now. */
  private rebase(txn: TxnProps, noUpdateLoop: boolean): void {
    const { txns, file } = this;
    const { store, recorder, database } = txns;
    const listener = database?.txns;
    listener?._onRebaseTxnBegin?.(txn);
    const original = store.readChanges(txn.id);
    // Others may have imported the same schemas.
    const tableChanges = findMissingTableChanges(this.connection, original.tableChanges);
    recorder.start();
    makeChanges(file, { ...txn, tableChanges, changes: original.changes }, (conflict) =>
      database?.onChangesetConflict?.({ ...conflict, txnId: txn.id }),
    );
    this.removeLooseEnds(original.changes);
    if (listener && !noUpdateLoop) updateDrivenElements(file, recorder, listener);
    const changes = recorder.read();
    recorder.stop();
    copyIndirectMarks(original.changes, changes);
    if (changes.length === 0 && tableChanges.length === 0) store.delete(txn.id);
    else store.writeChanges(txn.id, { tableChanges, changes });
    txns.noteChanges(changes);
    listener?._onRebaseTxnEnd?.(txn);
  }

  /** Others may have related an element that a local transaction deletes, or deleted one that it relates. */
  private removeLooseEnds(changes: Uint8Array): void {
    const { instances } = this;
    const cursor = new ChangesetCursor(changes);
    while (cursor.next()) {
      const { table, opcode } = cursor;
      const id = cursor.keyValue(0) as bigint;
      if (table.name === "fundo_ElementLink" && opcode === DbOpcode.Insert) deleteLooseRelationship(instances, id);
      if (table.name !== "fundo_Element" || opcode !== DbOpcode.Delete) continue;
      // Somebody may have decided that it stays.
      if (instances.findClassId(table.name, id) === undefined) deleteBelongings(instances, id);
    }
  }
}

function replayed({ changesType, tableChanges, changes }: ChangesetContent) {
  const type = changesType === ChangesetType.Regular ? "Data" : "Schema";
  return { type, tableChanges, changes } as const;
}

/** Marks the changes that were indirect when they were made first. */
function copyIndirectMarks(from: Uint8Array, to: Uint8Array): void {
  const indirect = new Set<string>();
  const original = new ChangesetCursor(from);
  while (original.next()) if (original.isIndirect) indirect.add(`${original.table.name} ${original.key}`);
  if (indirect.size === 0) return;
  const repeated = new ChangesetCursor(to);
  while (repeated.next())
    if (indirect.has(`${repeated.table.name} ${repeated.key}`)) repeated.bytes[repeated.start + 1] = 1;
}
