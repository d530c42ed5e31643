import { BriefcaseIdValue } from "#common/element/BriefcaseIdValue.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ConflictRules } from "#native/changeset/ChangeApplier.ts";
import { joinChangesets } from "#native/changeset/joinChangesets.ts";
import { rebuildSpatialIndex } from "#native/qvf/coreTables.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import type { EntoFile } from "#native/schema/EntoFile.ts";
import type { SchemaImport } from "#native/schema/importSchemas.ts";
import type { TableChange } from "#native/schema/tableChanges.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import type { TransactionListener } from "#native/sqlite/SqliteConnection.ts";
import { ChangeRecorder } from "./ChangeRecorder.ts";
import { type ChangedEntity, type EntityKind, readChangedEntities } from "./changedEntities.ts";
import { findNeededLocks, type NeededLocks } from "./findNeededLocks.ts";
import { listPendingElements, type PendingElementGroup, PendingElements } from "./PendingElements.ts";
import { readGeometryChanges } from "./readGeometryChanges.ts";
import { makeChanges, takeChangesBack } from "./replayChanges.ts";
import type { TxnDatabase } from "./TxnListener.ts";
import { type TxnProps, TxnStore } from "./TxnStore.ts";
import { updateDrivenElements } from "./updateDrivenElements.ts";

/** Whether changes are made by a caller, or follow from other changes. */
export type TxnMode = "direct" | "indirect";

/**
 * The transactions of an open model file. What is written between two saves is one of them: it can be undone and
 * redone until a changeset takes it up.
 */
export class Txns implements TransactionListener {
  /** The open model above the file, which is notified of changes. */
  database: TxnDatabase | undefined;
  readonly store: TxnStore;
  readonly recorder: ChangeRecorder;
  private readonly pendingElements: PendingElements;
  private readonly file: EntoFile;
  private description = "";
  private tableChanges: TableChange[] = [];
  private hasNewSchemas = false;
  private savedId: Id64String | undefined;
  /** What listeners can read of the changes that they are being told of, in order. */
  private told: Uint8Array[] = [];
  private replayState: "none" | "running" | "ending" = "none";
  /** Called before each save: what it writes is saved with the rest. */
  beforeSaving: (() => void) | undefined;
  /** Whether the listener is notified of changed geometry, model by model. */
  isTrackingGeometry = false;

  constructor(file: EntoFile) {
    this.file = file;
    this.store = new TxnStore(file.connection);
    this.recorder = new ChangeRecorder(file.connection);
    this.pendingElements = new PendingElements(file.connection, this.store);
    file.connection.listener = this;
    file.connection.repair = () => rebuildSpatialIndex(file.connection);
  }

  get mode(): TxnMode {
    return this.recorder.isIndirect ? "indirect" : "direct";
  }

  set mode(mode: TxnMode) {
    this.recorder.isIndirect = mode === "indirect";
  }

  get hasUnsavedChanges(): boolean {
    return this.file.connection.isInTransaction;
  }

  /** Saves all changes as one transaction. `args` is its description, or a JSON record that has one. */
  saveChanges(args = ""): void {
    this.description = readDescription(args);
    try {
      this.file.connection.save();
    } finally {
      this.description = "";
    }
  }

  abandonChanges(): void {
    this.file.connection.abandon();
  }

  /** Call this for each import into the current transaction: no changeset records what happens to tables. */
  noteSchemaImport({ imported, tableChanges }: SchemaImport): void {
    if (imported.length > 0) this.hasNewSchemas = true;
    this.tableChanges.push(...tableChanges);
  }

  // The file's own transactions

  onStarted(): void {
    if (this.replayState === "none") this.recorder.start();
  }

  onGrown(): void {
    this.recorder.endPart();
  }

  onSaving(): void {
    this.beforeSaving?.();
    if (this.replayState === "ending") return;
    if (this.replayState === "running")
      throw new CorvaneError(VarnixStatus.BadRequest, `${this.file.connection.path} is being merged with changesets`);
    const listener = this.database?.txns;
    if (listener) updateDrivenElements(this.file, this.recorder, listener);
    // A save that failed before may have left its entry.
    if (this.savedId) this.store.delete(this.savedId);
    this.savedId = undefined;
    this.told = [this.recorder.read()];
    // Changes of tables are also in the rows that describe the schemas.
    if (this.told[0].length === 0) return;
    if (listener?._onCommit) {
      listener._onCommit();
      // It may have changed something itself.
      this.told = [this.recorder.read()];
    }
    const [changes] = this.told;
    const type = this.hasNewSchemas ? "Schema" : "Data";
    this.savedId = this.store.add({ type, description: this.description, tableChanges: this.tableChanges, changes });
  }

  onEnded(isSaved: boolean): void {
    const { savedId, hasNewSchemas, replayState } = this;
    this.recorder.stop();
    this.savedId = undefined;
    this.tableChanges = [];
    this.hasNewSchemas = false;
    this.replayState = "none";
    this.file.connection.refusal = undefined;
    if (!isSaved && (hasNewSchemas || replayState !== "none")) this.file.clearCache();
    if (isSaved && savedId) this.tell(() => this.database?.txns?._onCommitted?.());
    else if (!isSaved) this.told = [];
  }

  // Undo and redo

  /** Whether there are transactions that no changeset has yet. */
  get hasPendingTxns(): boolean {
    return this.store.hasAny;
  }

  /** The elements that these have changed, in sum, as people know them. */
  listPendingElements(): PendingElementGroup[] {
    return listPendingElements(this.file, this.pendingElements.read());
  }

  /** The id that the next transaction gets; after an undo, that of the earliest transaction taken back. */
  get currentTxnId(): Id64String {
    return idFromInteger(this.store.currentId);
  }

  /** `undefined` when there is no such transaction, or no longer. */
  getTxnProps(id: Id64String): TxnProps | undefined {
    return this.store.readProps(id);
  }

  /** The locks that the changes of a transaction need, as the file is before or after them. */
  findNeededLocks(id: Id64String): NeededLocks {
    return findNeededLocks(this.file, this.store.readChanges(id).changes);
  }

  /**
   * The last transactions, as many as wanted or as there are, in the order in which they are undone. An import of
   * schemas is where it ends: an open model goes on with the schemas that it knows. So does what was recovered: others
   * may have made it.
   */
  findLast(count: number): TxnProps[] {
    const txns = this.store.readAll(false);
    const data = txns.slice(txns.findLastIndex((txn) => this.endsUndo(txn)) + 1);
    return data.slice(Math.max(data.length - count, 0)).toReversed();
  }

  /** Whether `findLast` finds any. */
  get isUndoPossible(): boolean {
    const last = this.store.readLast();
    return last !== undefined && !this.endsUndo(last);
  }

  private endsUndo({ id, type }: TxnProps): boolean {
    return type === "Schema" || this.store.isRecovered(id);
  }

  /** A transaction and all that came after it, in the order in which they are undone. There may be schemas among them. */
  findFrom(id: Id64String): TxnProps[] {
    const txns = this.store.readAll(false);
    const first = txns.findIndex((txn) => txn.id === id);
    return first < 0 ? [] : txns.slice(first).toReversed();
  }

  /** All transactions that no changeset has yet, except what was recovered, in the order in which they are undone. */
  findAll(): TxnProps[] {
    const isRecovered = ({ id }: TxnProps) => this.store.isRecovered(id);
    return this.store
      .readAll(false)
      .filter((txn) => !isRecovered(txn))
      .toReversed();
  }

  /** The transaction that was undone last, if it can be redone. */
  findReversed(): TxnProps[] {
    return this.store.readAll(true).slice(0, 1);
  }

  /** Undoes or redoes transactions in this order. `onRow` is called before each row: throwing leaves all as it was. */
  replayTxns(txns: readonly TxnProps[], isUndo: boolean, onRow?: ConflictRules["onRow"]): VarnixStatus {
    if (this.hasUnsavedChanges) return VarnixStatus.BadRequest;
    if (txns.length === 0) return VarnixStatus.NotFound;
    const listener = this.database?.txns;
    listener?._onBeforeUndoRedo?.(isUndo);
    this.replay(() => {
      if (!this.areNext(txns, isUndo))
        throw new CorvaneError(
          VarnixStatus.BadRequest,
          `"${txns[0].description}" isn't the next change to be undone or redone any more`,
        );
      for (const txn of txns) this.replayTxn(txn, isUndo, onRow);
    });
    listener?._onAfterUndoRedo?.(isUndo);
    return VarnixStatus.Success;
  }

  /** Whether transactions can be undone or redone in this order: nothing was saved or undone since they were looked for. */
  areNext(txns: readonly TxnProps[], isUndo: boolean): boolean {
    const next = isUndo ? this.findFrom(txns[txns.length - 1].id) : this.findReversed();
    const isSame = ({ id, timestamp }: TxnProps, i: number) => txns[i]?.id === id && txns[i].timestamp === timestamp;
    return next.length === txns.length && next.every(isSame);
  }

  private replayTxn(txn: TxnProps, isUndo: boolean, onRow?: ConflictRules["onRow"]): void {
    const changes = { ...txn, ...this.store.readChanges(txn.id) };
    const replay = isUndo ? takeChangesBack : makeChanges;
    this.noteChanges(replay(this.file, changes, { onRow }));
    this.store.setReversed(txn.id, isUndo);
  }

  /** Forgets all transactions. What they changed stays, and will be in no changeset. */
  deleteAllTxns(): void {
    this.replay(() => this.store.deleteAll());
  }

  /**
   * Call this before the file closes. What was not saved is lost. Only a briefcase keeps its transactions: it will make
   * changesets of them, and in other files they would pile up for ever.
   */
  close(): void {
    const { connection } = this.file;
    if (connection.isReadonly) return;
    this.abandonChanges();
    try {
      if (new FileIds(connection).briefcaseId === BriefcaseIdValue.Unassigned && !this.store.isEmpty)
        this.deleteAllTxns();
      connection.shrink();
    } catch (error) {
      // Another process is writing. The next close tries again.
      connection.noteError(error);
    }
  }

  /** Runs changes that are no new transaction and saves them. When anything fails, the file stays as it was. */
  replay(work: () => void): void {
    this.beginReplay();
    try {
      work();
      this.endReplay();
    } catch (error) {
      this.abandonChanges();
      throw error;
    }
  }

  get isReplaying(): boolean {
    return this.replayState !== "none";
  }

  /** Until `endReplay`, changes are no new transaction. `abandonChanges` drops them. */
  beginReplay(): void {
    const { connection } = this.file;
    if (this.hasUnsavedChanges)
      throw new CorvaneError(ChangeSetStatus.HasUncommittedChanges, `${connection.path} has unsaved changes`);
    this.replayState = "running";
    this.told = [];
    try {
      connection.startWriting();
    } catch (error) {
      this.replayState = "none";
      throw error;
    }
  }

  endReplay(): void {
    this.replayState = "ending";
    try {
      if (this.told.length > 0) this.database?.txns?._onChangesReady?.();
      this.file.connection.save();
    } catch (error) {
      this.replayState = "running";
      throw error;
    }
    if (this.told.length > 0) this.tell(() => this.database?.txns?._onChangesApplied?.());
  }

  /** Adds changes that listeners are notified of at the end of the replay. */
  noteChanges(changes: Uint8Array): void {
    if (this.database?.txns) this.told.push(changes);
  }

  private tell(notify: () => void): void {
    const listener = this.database?.txns;
    try {
      notify();
      if (!this.isTrackingGeometry || !listener?._onGeometryChanged) return;
      const models = this.readChangedGeometry();
      if (models.length > 0) listener._onGeometryChanged(models);
    } finally {
      this.told = [];
    }
  }

  /** The elements or models that have changed, while a listener is being told of it. */
  readChangedEntities(kind: EntityKind): ChangedEntity[] {
    return readChangedEntities(this.file, this.joinTold(), kind);
  }

  /** Returns what has changed in the geometry, model by model. */
  readChangedGeometry(): ModelGeometryChangesProps[] {
    return readGeometryChanges(this.file, this.joinTold());
  }

  private joinTold(): Uint8Array {
    if (this.told.length > 1) this.told = [joinChangesets(this.told)];
    return this.told[0] ?? new Uint8Array();
  }
}

function readDescription(args: string): string {
  if (!args.startsWith("{")) return args;
  try {
    const { description }: { description?: unknown } = JSON.parse(args);
    return typeof description === "string" ? description : "";
  } catch {
    return args; // A description that begins with a brace.
  }
}
