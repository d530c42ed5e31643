import { NoReservations } from "#backend/db/access/ElementReservations.ts";
import { type LockControl, NoLocks } from "#backend/db/access/LockControl.ts";
import { closeOnFailure, type OpenDbOptions, openQvfDb } from "#backend/db/openQvfDb.ts";
import { SchemaSync } from "#backend/db/schemas/SchemaSync.ts";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { Turns } from "#backend/state/Turns.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbConflictCause } from "#core/database/DbConflictCause.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { type ChangesetConflict, idToInteger, type NativeQvfDb, type TxnDatabase } from "#native/VarnixNative.ts";
import { LargeChanges } from "./LargeChanges.ts";
import { removals } from "./localCopies.ts";
import { giveUpLocked, type PullChangesArgs, pullAndApplyChangesets } from "./pullChanges.ts";
import { type PushChangesArgs, pushChanges } from "./pushChanges.ts";
import type { RebaseConflict } from "./RebaseManager.ts";
import { SchemaSyncReservations } from "./SchemaSyncReservations.ts";
import { ServerBasedLocks } from "./ServerBasedLocks.ts";
import { TxnManager } from "./TxnManager.ts";

export interface BriefcaseDbArgs {
  readonly nativeDb: NativeQvfDb;
  readonly key: string;
  readonly openMode: OpenMode;
  readonly briefcaseId: number;
}

export interface OpenBriefcaseOptions extends OpenDbOptions {
  readonly readonly?: boolean;
}

const conflictTexts = new Map<DbConflictCause, RebaseConflict["cause"]>([
  [DbConflictCause.Data, "data"],
  [DbConflictCause.NotFound, "not found"],
  [DbConflictCause.Conflict, "conflict"],
  [DbConflictCause.Constraint, "constraint"],
  [DbConflictCause.ForeignKey, "foreign key"],
]);

/** The local value that says that transactions are kept in files. */
const fileBasedTxns = "fileBasedTxns";

/** A copy of a model that is written to, and that follows the model's history. */
export class BriefcaseDb extends VarnixDb implements TxnDatabase {
  /** As it was opened, whatever it is while an operation writes. */
  readonly openMode: OpenMode;
  /** Identifies this copy of the model. */
  readonly briefcaseId: number;
  readonly txns = new TxnManager(this);
  readonly largeChanges = new LargeChanges(this);
  /** What exchanges changesets with the hub: one at a time, since the files have one folder. */
  readonly transfers = new Turns();
  /** Whether the pull that runs gives up what clashes with others' changes of the same element. */
  keepsTheirs = false;
  /** The elements of which a merge keeps no local changes. */
  givenUp: ReadonlySet<Id64String> = new Set();
  /**
   * Whether the hub has just told the locks of this copy, and no copy of the copy has used them. What others have changed under
   * them is older then: the hub had lost it.
   */
  areLocksCertain = false;

  protected constructor(args: BriefcaseDbArgs) {
    super(args);
    this.openMode = args.openMode;
    this.briefcaseId = args.briefcaseId;
    this.locks = this.makeLockControl();
    this.initializeSharedElementReservations();
  }

  static open(fileName: string, options: OpenBriefcaseOptions = {}): BriefcaseDb {
    if (removals.has(fileName))
      throw new VarnixError(VarnixStatus.NotFound, `${fileName} is being removed from this computer`);
    const openMode = options.readonly === true ? OpenMode.Readonly : OpenMode.ReadWrite;
    const nativeDb = openQvfDb(fileName, openMode, options);
    const key = options.key ?? Guid.createValue();
    return closeOnFailure(
      nativeDb,
      () => new BriefcaseDb({ nativeDb, key, openMode, briefcaseId: nativeDb.ids.briefcaseId }),
    );
  }

  override isBriefcaseDb(): this is BriefcaseDb {
    return true;
  }

  override get isChanging(): boolean {
    return this.largeChanges.isRunning;
  }

  /** Takes changes of elements that others drive, while these are being saved. Throws at any other time. */
  getIndirectTxn(): EditTxn {
    const { indirectTxn } = this.txns;
    indirectTxn.verifyWriteable();
    return indirectTxn;
  }

  /** A read-only briefcase needs no locks. */
  protected makeLockControl(): LockControl {
    const isShared = !this.isReadonly && this.nativeDb.queryLocalValue(ServerBasedLocks.localValue) !== undefined;
    return isShared ? new ServerBasedLocks(this) : new NoLocks();
  }

  /** Copies that share their schemas also tell each other which elements they make. */
  initializeSharedElementReservations(): void {
    const isShared = sharesSchemas(this);
    if (this.reservations.isServerBased === isShared) return;
    this.reservations._close();
    this.reservations = isShared ? new SchemaSyncReservations(this) : new NoReservations();
  }

  protected override beforeClose(): void {
    super.beforeClose();
    this.txns.rebaser.dispose();
  }

  // The history of the model

  /** Brings in what others have pushed, below the changes that were made here. */
  async pullChanges(args: PullChangesArgs = {}): Promise<void> {
    const pull = async () => {
      this.keepsTheirs = args.keepsTheirs === true;
      let hasDropped = false;
      const stopListening = this.txns.rebaser.onPullMergeEnd.addListener(({ unkeptChanges = [] }) => {
        hasDropped ||= unkeptChanges.length > 0;
      });
      try {
        await pullAndApplyChangesets(this, args);
        // Others may send or free what is only locked.
        if (this.keepsTheirs && !hasDropped) await giveUpLocked(this);
      } finally {
        stopListening();
        this.keepsTheirs = false;
      }
      await SchemaSync.updateDbSchema(this);
      this.initializeVarnixDb();
      this.initializeSharedElementReservations();
    };
    await this.transfers.run(() => this.executeWritable(pull));
    this.txns._onChangesPulled(this.changeset);
  }

  /** Brings in what others have pushed, and adds the changes that were made here to the history of the model. */
  async pushChanges(args: PushChangesArgs): Promise<void> {
    await this.transfers.run(() => this.executeWritable(() => pushChanges(this, args)));
    this.txns._onChangesPushed(this.changeset);
  }

  /** Runs an operation while the model can be written to, also when it is open for reading, and saves what it wrote. */
  async executeWritable(operation: () => Promise<void>): Promise<void> {
    if (!this.isReadonly) return operation();
    const { pathName, locks } = this;
    this.closeAndReopen(OpenMode.ReadWrite, pathName);
    this.locks = this.makeLockControl();
    try {
      await operation();
      if (!this.activeTxn && this.nativeDb.hasUnsavedChanges()) this.saveChanges();
    } finally {
      this.locks.close();
      this.locks = locks;
      this.closeAndReopen(OpenMode.Readonly, pathName);
    }
  }

  /** Opens the file again in another way. When that fails, it is open as before. */
  closeAndReopen(openMode: OpenMode, fileName: string): void {
    const { nativeDb } = this;
    const oldMode = this.isReadonly ? OpenMode.Readonly : OpenMode.ReadWrite;
    if (!this.isReadonly) (this.activeTxn ?? this.implicitTxn).onClose();
    this.clearCaches();
    nativeDb.closeFile();
    try {
      nativeDb.openVarnix(fileName, openMode);
    } catch (error) {
      nativeDb.openVarnix(this.pathName, oldMode);
      throw error;
    } finally {
      if (nativeDb.isOpen) nativeDb.setVarnixDb(this);
    }
    // Another process may have written to the file.
    this.changeset = nativeDb.getCurrentChangeset();
    if (nativeDb.getVarnixId() !== this.varnixId || nativeDb.ids.daxelId !== this.daxelId)
      throw new Error("closeAndReopen detected change in varnixId and/or daxelId");
  }

  get isFileBasedTxnsEnabled(): boolean {
    return this.nativeDb.queryLocalValue(fileBasedTxns) === "1";
  }

  /** Only a model without local changes can turn to the other way of keeping transactions. */
  _setFileBasedTxnsSetting(enabled: boolean): void {
    if (enabled === this.isFileBasedTxnsEnabled) return;
    const refuse = (status: ChangeSetStatus, reason: string) => {
      throw new VarnixError(status, `Cannot change file-based transactions setting while there are ${reason}`);
    };
    if (this.nativeDb.hasUnsavedChanges()) refuse(ChangeSetStatus.HasUncommittedChanges, "unsaved changes");
    if (this.nativeDb.txns.hasPendingTxns) refuse(ChangeSetStatus.HasLocalChanges, "pending transactions");
    if (enabled) this.nativeDb.saveLocalValue(fileBasedTxns, "1");
    else this.nativeDb.deleteLocalValue(fileBasedTxns);
  }

  /** Works also in the middle of a merge. */
  private readElementName(id: Id64String): string {
    const sql = "SELECT coalesce(UserLabel,CodeValue) FROM fundo_Element WHERE Id=?";
    return String(this.nativeDb.connection.readRow(sql, idToInteger(id))?.[0] ?? "an element");
  }

  /** Asks the conflict handlers what becomes of a row that two have changed. */
  onChangesetConflict(conflict: ChangesetConflict): DbConflictResolution | undefined {
    const { cause, tableName, opcode, isIndirect, txnId, lockedElement } = conflict;
    const text = conflictTexts.get(cause) ?? "conflict";
    const resolution = this.txns.rebaser.onConflict({ ...conflict, cause: text });
    const isRecovered = txnId !== undefined && this.nativeDb.txns.store.isRecovered(txnId);
    // Others have gone on without what the hub had lost, and nobody can undo it here.
    if (
      resolution === undefined &&
      isRecovered &&
      (cause === DbConflictCause.Data || cause === DbConflictCause.Conflict)
    )
      return DbConflictResolution.Skip;
    // Locks can get lost, as when an older copy of the hub or of this file is put back. Nobody but the user can decide then.
    if (
      resolution === undefined &&
      cause === DbConflictCause.Data &&
      lockedElement !== undefined &&
      this.locks.locksElements
    ) {
      if (this.areLocksCertain && this.locks.holdsExclusiveLock(lockedElement)) return undefined;
      if (this.keepsTheirs) return DbConflictResolution.Skip;
      const name = `${this.readElementName(lockedElement)} (${lockedElement})`;
      const message = `Somebody else has changed ${name} too, after its lock got lost`;
      // This is the name that others have given it. With the id, the page finds the one that its user sees.
      throw Object.assign(new VarnixError(VarnixHubStatus.LockNotHeld, message), { elementId: lockedElement });
    }
    if (resolution === undefined)
      Logger.logWarning(BackendLoggerCategory.VarnixDb, `A change of ${tableName} has a conflict: ${text}`, {
        opcode,
        isIndirect,
        txnId,
      });
    return resolution;
  }
}

function sharesSchemas(briefcase: BriefcaseDb): boolean {
  try {
    return SchemaSync.isEnabled(briefcase);
  } catch {
    // The next import of schemas says what is wrong.
    return false;
  }
}
