import { EntityChanges, type EntityChangesProps } from "#common/element/EntityChanges.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import type { VarnixProps } from "#common/element/VarnixProps.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeographicCRS } from "#common/geo/GeographicCRS.ts";
import type { DownloadProgress, TxnState } from "#common/ipc/IpcAppFunctions.ts";
import type { IpcListener } from "#common/ipc/IpcSocket.ts";
import { getTxnsIpcChannel } from "#common/ipc/ipcChannels.ts";
import type { IDisposable } from "#core/disposal/dispose.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { BriefcaseConnection } from "./BriefcaseConnection.ts";

/** A model whose geometry has changed. */
export interface ModelIdAndGeometryGuid {
  readonly id: Id64String;
  readonly guid: string;
}

/** A local change that a merge has dropped. */
export interface UnkeptChangeProps {
  /** The local transaction that the change was in. */
  readonly txnId: Id64String;
  /** The changed element or other instance, and the table that it is in. */
  readonly id?: Id64String;
  readonly tableName: string;
}

/** Where a pull or push is: changesets are named by their index and id. */
export interface ChangesetStep {
  readonly parentChangeSetIndex?: number;
  readonly parentChangesetId?: string;
  /** At the end of a merge: the local changes that it had to drop because of changes by others. */
  readonly unkeptChanges?: readonly UnkeptChangeProps[];
}

/** Tells what happens to a briefcase's content, and undoes and redoes it. */
export class BriefcaseTxns implements IDisposable {
  /** With whether it was an undo. */
  readonly onAfterUndoRedo = new QoEvent<(isUndo: boolean) => void>();
  readonly onApplyIncomingChangesBegin = new QoEvent<(changesets: readonly ChangesetStep[]) => void>();
  readonly onApplyIncomingChangesEnd = new QoEvent<(changesets: readonly ChangesetStep[]) => void>();
  readonly onBeforeUndoRedo = new QoEvent<(isUndo: boolean) => void>();
  /** After undo, redo or a changeset have changed the model. */
  readonly onChangesApplied = new QoEvent();
  /** The hub had lost what was pushed before. It counts as local changes now. */
  readonly onChangesRecovered = new QoEvent();
  /**
   * Raised now and then while a change, an undo or a redo takes more than a second, with how much of it is done. At its end,
   * there is nothing to tell.
   */
  readonly onChangeProgress = new QoEvent<(progress?: DownloadProgress) => void>();
  readonly onChangesPulled = new QoEvent<(parentChangeset: ChangesetStep) => void>();
  readonly onChangesPushed = new QoEvent<(parentChangeset: ChangesetStep) => void>();
  /** While changes are being saved. */
  readonly onCommit = new QoEvent();
  readonly onCommitted = new QoEvent<(hasPendingTxns: boolean, time: number) => void>();
  readonly onDownloadChangesetsBegin = new QoEvent();
  readonly onDownloadChangesetsEnd = new QoEvent();
  readonly onElementsChanged = new QoEvent<(changes: EntityChanges) => void>();
  /** Raised with the models that look different from before, also when only a colour or a shared part has changed. */
  readonly onModelGeometryChanged = new QoEvent<(changes: readonly ModelIdAndGeometryGuid[]) => void>();
  readonly onModelsChanged = new QoEvent<(changes: EntityChanges) => void>();
  readonly onPullMergeBegin = new QoEvent<(changeset: ChangesetStep) => void>();
  readonly onPullMergeEnd = new QoEvent<(changeset: ChangesetStep) => void>();
  readonly onRebaseBegin = new QoEvent<(txnIds: readonly Id64String[]) => void>();
  readonly onRebaseEnd = new QoEvent();
  readonly onRebaseTxnBegin = new QoEvent<(txn: object) => void>();
  readonly onRebaseTxnEnd = new QoEvent<(txn: object) => void>();
  readonly onReverseLocalChangesBegin = new QoEvent();
  readonly onReverseLocalChangesEnd = new QoEvent<(txns: readonly object[]) => void>();

  private readonly varnix: BriefcaseConnection;
  private cleanup: (() => void) | undefined;
  private state: TxnState;

  /** @param state as it was when the model was opened; absent without a history */
  constructor(varnix: BriefcaseConnection, state?: TxnState) {
    this.varnix = varnix;
    this.state = state ?? { isUndoPossible: false, isRedoPossible: false, hasPendingTxns: false };
    const notifications = new Map(Object.entries(this.createNotifications()));
    const listener: IpcListener = (_event, methodName, ...args) => {
      // The names are those of the backend. What the page doesn't know yet is ignored.
      const notify = notifications.get(String(methodName)) as ((...values: unknown[]) => void) | undefined;
      notify?.(...args);
    };
    this.cleanup = IpcApp.addListener(getTxnsIpcChannel(varnix.key), listener);
    // Something may have changed before it listened.
    if (state) void this.tryRefreshState();
  }

  dispose(): void {
    if (!this.cleanup) return;
    this.cleanup();
    this.cleanup = undefined;
    for (const event of Object.values(this)) if (event instanceof QoEvent) event.clear();
  }

  get isUndoPossible(): boolean {
    return this.state.isUndoPossible;
  }

  get isRedoPossible(): boolean {
    return this.state.isRedoPossible;
  }

  /** Whether there are changes that no changeset has yet. */
  get hasPendingTxns(): boolean {
    return this.state.hasPendingTxns;
  }

  /** Asks the backend what can be undone. Done by itself after each change. */
  async refreshState(): Promise<void> {
    const state = await IpcApp.appFunctionIpc.getTxnState(this.varnix.key);
    if (this.cleanup) this.state = state;
  }

  /** Listeners are notified of a change even when the backend can't say what can be undone now. */
  private async tryRefreshState(): Promise<void> {
    try {
      await this.refreshState();
    } catch (error) {
      if (this.varnix.isOpen) Logger.logError(FrontendLoggerCategory.VarnixConnection, error);
    }
  }

  /** Undoes the last transaction. */
  async reverseSingleTxnAsync(): Promise<void> {
    await this.reverseTxnsAsync(1);
  }

  async reverseTxnsAsync(count: number): Promise<void> {
    await IpcApp.appFunctionIpc.reverseTxns(this.varnix.key, count);
    await this.refreshState();
  }

  /** Undoes all changes that no changeset has yet. */
  async reverseAllAsync(): Promise<void> {
    await IpcApp.appFunctionIpc.reverseAllTxn(this.varnix.key);
    await this.refreshState();
  }

  /** Redoes the transaction that was undone last. */
  async reinstateTxnAsync(): Promise<void> {
    await IpcApp.appFunctionIpc.reinstateTxn(this.varnix.key);
    await this.refreshState();
  }

  /** What to do for each of the backend's notifications. */
  private createNotifications() {
    const { varnix } = this;
    const forward =
      <Args extends unknown[]>(event: QoEvent<(...args: Args) => void>) =>
      (...args: Args) =>
        event.raiseEvent(...(args as Parameters<(...values: Args) => void>));
    /** Raises the event once it is known what can be undone now. */
    const update =
      <Args extends unknown[]>(event: QoEvent<(...args: Args) => void>) =>
      (...args: Args) => {
        void this.tryRefreshState().then(() => forward(event)(...args));
      };
    return {
      notifyAfterUndoRedo: update(this.onAfterUndoRedo),
      notifyApplyIncomingChangesBegin: forward(this.onApplyIncomingChangesBegin),
      notifyApplyIncomingChangesEnd: forward(this.onApplyIncomingChangesEnd),
      notifyBeforeUndoRedo: forward(this.onBeforeUndoRedo),
      notifyChangeProgress: forward(this.onChangeProgress),
      notifyChangesApplied: update(this.onChangesApplied),
      notifyChangesRecovered: forward(this.onChangesRecovered),
      notifyChangesPulled: update(this.onChangesPulled),
      notifyChangesPushed: update(this.onChangesPushed),
      notifyCommit: forward(this.onCommit),
      notifyCommitted: () => {
        const tell = () => this.onCommitted.raiseEvent(this.hasPendingTxns, Date.now());
        void this.tryRefreshState().then(tell);
      },
      notifyDownloadChangesetsBegin: forward(this.onDownloadChangesetsBegin),
      notifyDownloadChangesetsEnd: forward(this.onDownloadChangesetsEnd),
      notifyElementsChanged: (props: EntityChangesProps) => this.onElementsChanged.raiseEvent(new EntityChanges(props)),
      notifyModelsChanged: (props: EntityChangesProps) => this.onModelsChanged.raiseEvent(new EntityChanges(props)),
      notifyGeometryChanged: (models: readonly ModelGeometryChangesProps[]) => {
        varnix.editingScope?.notifyGeometryChanged(models);
        this.onModelGeometryChanged.raiseEvent(models.map(({ id, geometryGuid }) => ({ id, guid: geometryGuid })));
      },
      notifyPullMergeBegin: forward(this.onPullMergeBegin),
      notifyPullMergeEnd: forward(this.onPullMergeEnd),
      notifyRebaseBegin: forward(this.onRebaseBegin),
      notifyRebaseEnd: forward(this.onRebaseEnd),
      notifyRebaseTxnBegin: forward(this.onRebaseTxnBegin),
      notifyRebaseTxnEnd: forward(this.onRebaseTxnEnd),
      notifyReverseLocalChangesBegin: forward(this.onReverseLocalChangesBegin),
      notifyReverseLocalChangesEnd: forward(this.onReverseLocalChangesEnd),
      // What holds for the model as a whole.
      notifyVarnixNameChanged: (name: string) => {
        varnix.name = name;
      },
      notifyRootSubjectChanged: (subject: VarnixProps["rootSubject"]) => {
        varnix.rootSubject = subject;
      },
      notifyProjectExtentsChanged: (extents: VarnixProps["projectExtents"]) => {
        varnix.projectExtents = Range3d.fromJSON(extents);
      },
      notifyGlobalOriginChanged: (origin: VarnixProps["globalOrigin"]) => {
        varnix.globalOrigin = Point3d.fromJSON(origin);
      },
      notifyEcefLocationChanged: (location: VarnixProps["ecefLocation"]) => {
        varnix.ecefLocation = location && new EcefLocation(location);
      },
      notifyGeographicCoordinateSystemChanged: (system: VarnixProps["geographicCoordinateSystem"]) => {
        varnix.geographicCoordinateSystem = system && new GeographicCRS(system);
      },
    };
  }
}
