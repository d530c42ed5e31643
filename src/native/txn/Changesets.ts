import { type ChangesetFileProps, ChangesetType } from "#common/element/ChangesetProps.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ConflictRules } from "#native/changeset/ChangeApplier.ts";
import { ChangesetCursor } from "#native/changeset/ChangesetCursor.ts";
import { type ChangesetContent, readChangesetFile, writeChangesetFile } from "#native/changeset/changesetFile.ts";
import { joinChangesets } from "#native/changeset/joinChangesets.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import { checkFileFormat } from "#native/qvf/fileFormat.ts";
import type { InstanceStore } from "#native/qvf/instances/InstanceStore.ts";
import { deleteLocalValue, queryLocalValue, saveLocalValue } from "#native/qvf/localValues.ts";
import { isSchemaSyncEnabled } from "#native/qvf/schemaSync.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { findLockedElement } from "./findNeededLocks.ts";
import { MergeReferences } from "./MergeReferences.ts";
import { Rebase } from "./Rebase.ts";
import { makeChanges, takeChangesBack } from "./replayChanges.ts";
import { takeTxnsFromStash } from "./stashedTxns.ts";
import type { TxnArchive } from "./TxnArchive.ts";
import type { TxnProps } from "./TxnStore.ts";
import type { Txns } from "./Txns.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";

/** A changeset as it is made here: its place and time in the history of the model come when it is taken there. */
export type NewChangesetProps = Omit<ChangesetFileProps, "index" | "pushDate" | "userCreated">;

/** A changeset that was made here and may be in the history of the model by now. */
interface CreatedChangeset {
  readonly id: string;
  /** The marks of the transactions in it. */
  readonly txns: readonly string[];
}

const createdChangesets = "createdChangesets";

/**
 * Makes changesets of the local transactions of a model file, and merges those of others: local transactions are taken
 * back, the changesets applied, and the local transactions made again on top. All of that is saved at once or not
 * at all.
 */
export class Changesets {
  private readonly file: EntoFile;
  private readonly txns: Txns;
  private readonly instances: InstanceStore;
  private readonly ids: FileIds;
  /** The local transactions that are taken back during a merge, in order. */
  private local: TxnProps[] = [];
  /** The marks of these, which are read once: each changeset is compared with them. */
  private readonly localMarks = new Map<Id64String, readonly string[]>();
  private references: MergeReferences | undefined;
  private archive: TxnArchive | undefined;
  /** Whether the local transactions are those of a stash: they replace what others have done to the same elements. */
  private isRestoring = false;

  constructor(file: EntoFile, txns: Txns, instances: InstanceStore) {
    this.file = file;
    this.txns = txns;
    this.instances = instances;
    this.ids = new FileIds(file.connection);
  }

  private get connection(): SqliteConnection {
    return this.file.connection;
  }

  // Making changesets

  /** Writes local transactions into a changeset file: the first `count`, all unless given. They stay until `changesetPushed`. */
  createChangeset(pathname: string, description: string, count?: number): NewChangesetProps {
    const { store, hasUnsavedChanges } = this.txns;
    const { path } = this.connection;
    if (hasUnsavedChanges) throw new CorvaneError(ChangeSetStatus.HasUncommittedChanges, `${path} has unsaved changes`);
    const txns = store.readAll(false).slice(0, count);
    if (txns.length === 0) throw new CorvaneError(VarnixStatus.BadRequest, `${path} has no local changes`);
    const parts = txns.map(({ id }) => store.readChanges(id));
    const tableChanges = parts.flatMap((txn) => txn.tableChanges);
    const changes = joinChangesets(parts.map((txn) => txn.changes));
    const marks = txns.flatMap((txn) => store.readMarks(txn.id));
    const header = {
      parentId: this.ids.changeset.id,
      changesType: this.typeOf(txns),
      description,
      briefcaseId: this.ids.briefcaseId,
    };
    const { id, size } = writeChangesetFile(pathname, { ...header, txns: marks, tableChanges }, changes);
    // Earlier ones may be in the history already: the confirmation can get lost.
    const created = [...this.readCreated(), { id, txns: marks }];
    saveLocalValue(this.connection, createdChangesets, JSON.stringify(created));
    return { ...header, id, size, pathname, uncompressedSize: changes.length };
  }

  private typeOf(txns: readonly TxnProps[]): ChangesetType {
    if (!txns.some(({ type }) => type === "Schema")) return ChangesetType.Regular;
    return isSchemaSyncEnabled(this.connection) ? ChangesetType.SchemaSync : ChangesetType.Schema;
  }

  /** Call this once the changeset that was made last is in the history of the model: its transactions are done with. */
  changesetPushed(index: number): void {
    const { store } = this.txns;
    const last = this.readCreated().at(-1);
    const included = this.findListed(store.readAll(false), last?.txns);
    const marks = included.flatMap((id) => store.readMarks(id));
    // There may have been an undo since.
    if (!last || marks.length !== last.txns.length)
      throw new CorvaneError(
        VarnixStatus.BadRequest,
        `The local changes of ${this.connection.path} are not those of the changeset any more: merge it like others`,
      );
    this.txns.replay(() => {
      store.keepNextId();
      for (const id of included) store.delete(id);
      this.noteCurrent(last.id, index);
    });
  }

  /** The changesets that were made here and can be the next one for this file, in the order in which they were made. */
  private readCreated(): CreatedChangeset[] {
    const json = queryLocalValue(this.connection, createdChangesets);
    return json === undefined ? [] : JSON.parse(json);
  }

  /** The changesets that were made of local transactions while it isn't known whether the history of the model has them. */
  get createdIds(): readonly string[] {
    return this.readCreated().map(({ id }) => id);
  }

  private noteCurrent(id: string, index: number): void {
    this.ids.changeset = { id, index };
    deleteLocalValue(this.connection, createdChangesets);
  }

  // Merging changesets

  /**
   * Applies the next changeset. Between `beginMerge` and `endMerge` that is all; else it is a merge of its own. With
   * `fastForward`, there must be no local transactions to be merged; with `noUpdateLoop`, driven elements are not told.
   * Returns the local changes that couldn't be kept, as `endMerge` does.
   */
  applyChangeset(props: ChangesetFileProps, fastForward = false, noUpdateLoop = false): UnkeptChange[] {
    return this.merge(() => this.apply(props), fastForward, noUpdateLoop);
  }

  /** Goes back to before the changeset that was applied last. Returns the local changes that couldn't be kept. */
  reverseChangeset(props: ChangesetFileProps): UnkeptChange[] {
    return this.merge(() => {
      const content = this.readContent(props);
      if (content.id !== this.ids.changeset.id) throw this.refuse(content, "is not the last one");
      this.noteForeign(takeChangesBack(this.file, replayed(content)));
      this.noteCurrent(content.parentId, props.index - 1);
    });
  }

  /** Runs a step of a merge. When it fails, the whole merge is abandoned: some rows may have changed already. */
  private merge(work: () => void, fastForward = false, noUpdateLoop = false): UnkeptChange[] {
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
    if (!isPart) return this.endMerge(noUpdateLoop);
    this.pause();
    return [];
  }

  /**
   * Makes local transactions of the changesets that were merged last, for a history that has lost them. What they changed
   * stays. `index` is that of the changeset before them.
   */
  recover(paths: readonly string[], index: number): void {
    const { store } = this.txns;
    this.txns.replay(() => {
      let { id } = this.ids.changeset;
      for (const path of paths.toReversed()) {
        const content = readChangesetFile(path);
        if (content.id !== id) throw this.refuse(content, `isn't "${id}", which was merged last`);
        // Older changesets list no transactions.
        const marks = content.txns?.length ? content.txns : [id];
        store.recover({ ...replayed(content), description: content.description }, marks);
        id = content.parentId;
      }
      this.noteCurrent(id, index);
    });
  }

  private noteForeign(changes: Uint8Array): void {
    this.txns.noteChanges(changes);
    // Nothing has to fit together where there are no local changes.
    if (this.local.length > 0) this.references?.noteForeign(changes);
  }

  /**
   * Takes the local transactions back until `endMerge`, so that any number of changesets can be applied. Nobody else
   * can write meanwhile. `abandonChanges` ends the merge with everything as it was.
   *
   * With an `archive`, schemas can differ on both sides: it takes down what the local transactions mean, and they are
   * made again from that. Its files are in use until the merge ends, and the caller deletes them.
   */
  beginMerge(archive?: TxnArchive): void {
    const { txns } = this;
    const { store } = txns;
    txns.beginReplay();
    try {
      this.local = store.readAll(false);
      this.localMarks.clear();
      this.references = new MergeReferences(this.file);
      this.archive = archive;
      this.isRestoring = false;
      store.deleteReversed();
      for (const txn of this.local.toReversed()) {
        const changes = store.readChanges(txn.id);
        archive?.write(this.file, txn, changes);
        this.references.noteLocal(changes.changes);
        txns.noteChanges(takeChangesBack(this.file, { ...txn, ...changes }));
      }
      this.pause();
    } catch (error) {
      txns.abandonChanges();
      throw error;
    }
  }

  /** Takes down what the local transactions mean. They stay as they are. */
  archiveLocalTxns(archive: TxnArchive): void {
    this.beginMerge(archive);
    this.txns.abandonChanges();
  }

  /**
   * Between `beginMerge` and `endMerge`: the transactions of the attached stash take the place of the local ones. The file
   * is at the changeset that they were made on, and `archive` has them all. Returns how many there are.
   */
  replaceLocalTxns(archive: TxnArchive): number {
    this.merge(() => {
      this.archive = archive;
      this.isRestoring = true;
      takeTxnsFromStash(this.connection);
      this.txns.store.forgetRecovered();
      this.local = this.txns.store.readAll(false);
      this.localMarks.clear();
      this.references = new MergeReferences(this.file);
      for (const { id } of this.local) this.references.noteLocal(this.txns.store.readChanges(id).changes);
    });
    return this.local.length;
  }

  /**
   * Makes the local transactions again and saves. When anything fails, the file is as it was before the merge. Returns
   * the local changes that couldn't be kept because of what others have changed.
   */
  endMerge(noUpdateLoop = false): UnkeptChange[] {
    const { references, local, archive, txns } = this;
    this.connection.refusal = undefined;
    this.references = undefined;
    this.archive = undefined;
    this.local = [];
    try {
      const rebase = references && new Rebase(this.file, txns, this.instances, references, local, archive);
      const unkept = rebase?.run(noUpdateLoop) ?? [];
      txns.endReplay();
      return unkept;
    } catch (error) {
      txns.abandonChanges();
      throw error;
    }
  }

  private pause(): void {
    this.connection.refusal = `${this.connection.path} is being merged with changesets`;
  }

  private apply(props: ChangesetFileProps): void {
    const content = this.readContent(props);
    const current = this.ids.changeset.id;
    if (content.parentId !== current) throw this.refuse(content, `follows "${content.parentId}", not "${current}"`);
    const { database, store } = this.txns;
    const onConflict: ConflictRules["onConflict"] = (conflict) => database?.onChangesetConflict?.(conflict);
    const changes = makeChanges(this.file, replayed(content), { onConflict });
    // A newer program may have made it. This one couldn't open the file again, with all that was never pushed.
    if (content.changesType !== ChangesetType.Regular) checkFileFormat(this.connection);
    this.noteForeign(changes);
    if (!this.isRestoring && this.local.length > 0 && !this.createdIds.includes(content.id))
      this.noteForeignElements(changes);
    const included = new Set(this.findListed(this.local, content.txns, this.localMarks));
    for (const id of included) {
      this.references?.noteArrived(store.readChanges(id).changes);
      store.delete(id);
    }
    this.local = this.local.filter(({ id }) => !included.has(id));
    // It may have elements that a copy of this file has made.
    this.instances.ids.reset();
    this.noteCurrent(content.id, props.index);
  }

  /** Returns the transactions that a changeset lists, with all that was joined into them. */
  private findListed(
    txns: readonly TxnProps[],
    marks: readonly string[] = [],
    known = new Map<Id64String, readonly string[]>(),
  ): Id64String[] {
    const listed = new Set(marks);
    const isListed = (id: Id64String) => {
      const own = known.get(id) ?? this.txns.store.readMarks(id);
      known.set(id, own);
      return own.every((mark) => listed.has(mark));
    };
    return listed.size === 0 ? [] : txns.map(({ id }) => id).filter(isListed);
  }

  /** A push that was cut off is no reason to ask whose change stays. */
  private noteForeignElements(changes: Uint8Array): void {
    const { file, references } = this;
    const cursor = new ChangesetCursor(changes);
    while (references && cursor.next()) {
      const element = findLockedElement(file, references, cursor);
      if (element !== undefined) references.foreignElements.add(element);
    }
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
}

function replayed({ changesType, tableChanges, changes }: ChangesetContent) {
  const type = changesType === ChangesetType.Regular ? "Data" : "Schema";
  return { type, tableChanges, changes } as const;
}
