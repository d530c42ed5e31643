import { createStore, type StoreApi } from "zustand/vanilla";
import { take } from "#clients/models/EntityListIterator.ts";
import type { ChangesetRecord } from "#clients/models/hubRecords.ts";
import { ConflictingLocksError } from "#common/element/ConflictingLocksError.ts";
import type { LocalChangeGroup, LocalElementChange } from "#common/host/LocalChanges.ts";
import type { DownloadProgress } from "#common/ipc/IpcAppFunctions.ts";
import { QueryBinder } from "#common/query/QueryBinder.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { timeoutResolve } from "#core/time/timeoutResolve.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import type { ChangesetStep } from "#frontend/connection/BriefcaseTxns.ts";
import { getCloudClients } from "#product/account/cloudClients.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { isUnanswered, reportFailure } from "#product/logging/reportFailure.ts";
import { useAuthorizationState } from "#product/state/useAuthorizationState.ts";
import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { forgetLockedElements, noteLockedElement } from "#product/state/useLockedElements.ts";
import { text } from "#product/texts.ts";
import { text as changesText } from "./texts.ts";

/** What others have sent, and this copy doesn't have yet. */
export interface NewerVersion extends Pick<ChangesetRecord, "id" | "index" | "description" | "pushDateTime"> {
  /** The name of who has sent it. */
  readonly sender?: string;
}

export interface ChangesState {
  /** One's own, which others don't have yet. */
  readonly local: readonly LocalElementChange[];
  /** The latest one first. */
  readonly newer: readonly NewerVersion[];
  /** Why it isn't known whether there are newer versions. */
  readonly doubt?: string;
  readonly activity?: {
    readonly kind: "sending" | "getting";
    /** The progress of downloading the versions that come first. */
    readonly progress?: DownloadProgress;
  };
  /** What the versions that came last have changed. */
  readonly received: readonly LocalElementChange[];
  /** One's own changes that the last merge had to drop, since others had changed or deleted what they need. */
  readonly dropped: readonly (LocalElementChange | undefined)[];
  /** Whether some of one's own changes are what the hub had before and has lost. */
  readonly hasRecovered: boolean;
  /** Why the last sending or getting has ended early. */
  readonly failure?: string;
  /**
   * Set where people can go on without some of their changes: others have changed the same elements, or locked them, after their
   * locks got lost here, or used the same codes.
   */
  readonly conflict?: "changed" | "locked";
}

const conflicts = [VarnixHubStatus.LockNotHeld, DbResult.QO_SQLITE_CONSTRAINT];

function findConflict(error: unknown): ChangesState["conflict"] {
  if (ConflictingLocksError.isError(error)) return "locked";
  return conflicts.some((status) => VarnixError.isError(error, status)) ? "changed" : undefined;
}

const changeKinds = { inserted: "added", updated: "changed", deleted: "deleted" } as const;
/** With more changes, elements are not named. */
const maxNamed = 100;
/** At most this many versions are listed. */
const maxVersions = 50;
/** How often to check whether others have sent changes. */
const checkMs = 60_000;
/** The end of sending or getting is shown then, also where the network doesn't answer. */
const maxLookMs = 2000;
/** After this time, people read that the hub doesn't answer. The request goes on. */
const silenceMs = 5000;

/** Knows what of a shared model this computer and others don't have in common, and exchanges it. */
export class ModelChanges implements Disposable {
  readonly store: StoreApi<ChangesState> = createStore<ChangesState>(() => ({
    local: [],
    newer: [],
    received: [],
    dropped: [],
    hasRecovered: false,
  }));
  readonly connection: BriefcaseConnection;
  /** What people have written about changes that aren't sent yet. */
  description = "";
  private readonly removals: readonly (() => void)[];
  private abortController: AbortController | undefined;
  /** Counts the requests for newer versions. Only the last one tells whether the hub answers, and none after the end. */
  private requestCount = 0;

  constructor(connection: BriefcaseConnection) {
    this.connection = connection;
    const { onCommitted, onAfterUndoRedo, onChangesApplied, onChangesPulled, onChangesPushed } = connection.txns;
    const { onPullMergeEnd, onChangesRecovered } = connection.txns;
    const readLocal = () => void this.readLocal();
    const look = () => {
      if (!document.hidden && useAuthorizationState.getState().accessToken) void this.findNewer();
    };
    /** Apps exchange changes too. */
    const lookAfterOthers = () => {
      if (!this.store.getState().activity) look();
    };
    const timer = setInterval(look, checkMs);
    window.addEventListener("focus", look);
    const stopFollowing = useConnectivityStatus.subscribe(({ isOnline }, before) => {
      if (isOnline && !before.isOnline) look();
    });
    this.removals = [
      () => clearInterval(timer),
      () => window.removeEventListener("focus", look),
      stopFollowing,
      ...[onCommitted, onAfterUndoRedo, onChangesApplied, onChangesPushed].map((event) => event.addListener(readLocal)),
      ...[onChangesPulled, onChangesPushed].map((event) => event.addListener(lookAfterOthers)),
      onPullMergeEnd.addListener((step) => this.noteDropped(step)),
      onChangesRecovered.addListener(() => this.store.setState({ hasRecovered: true })),
      onChangesPushed.addListener(() => this.store.setState({ hasRecovered: false })),
    ];
    readLocal();
    void this.findNewer();
  }

  [Symbol.dispose](): void {
    for (const remove of this.removals) remove();
    this.noteAnswer(++this.requestCount);
    forgetLockedElements();
  }

  /** Asks the hub for what others have sent. Without a network nothing changes. */
  async findNewer(): Promise<void> {
    const { varnixId } = this.connection;
    const hub = getCloudClients()?.hub;
    if (!varnixId || !hub || useConnectivityStatus.getState().isOnline === false) return;
    const request = ++this.requestCount;
    const timer = setTimeout(() => this.noteAnswer(request, text("noAnswer"), true), silenceMs);
    try {
      const urlParams = { $orderBy: "index desc", $top: maxVersions };
      const latest = await take(hub.changesets.getMinimalList({ varnixId, urlParams }), maxVersions);
      const present = this.connection.changeset?.index ?? 0;
      const newer = latest.filter(({ index }) => index > present);
      const versions = newer.map(async ({ id, index, description, pushDateTime, getCreator }) => {
        // The version counts, whoever has sent it.
        const sender = await getCreator().catch(() => undefined);
        return { id, index, description, pushDateTime, sender: sender?.displayName };
      });
      this.store.setState({ newer: await Promise.all(versions) });
      this.noteAnswer(request);
    } catch (error) {
      this.noteAnswer(request, reportFailure(error), isUnanswered(error));
    } finally {
      clearTimeout(timer);
    }
  }

  private noteAnswer(request: number, doubt?: string, isSilent = false): void {
    if (request !== this.requestCount) return;
    this.store.setState({ doubt });
    useConnectivityStatus.setState({ trouble: isSilent ? "silent" : undefined });
  }

  /**
   * Brings in what others have sent. One's own changes stay, but with `keepsTheirs` for those of elements that others have
   * changed too.
   */
  async getNewer(keepsTheirs = false): Promise<boolean> {
    const received = new Map<Id64String, LocalElementChange>();
    const stopListening = this.connection.txns.onElementsChanged.addListener((changes) => {
      for (const { id, type, metadata, label } of changes)
        received.set(id, { id, kind: changeKinds[type], classFullName: metadata.name, name: label });
    });
    const pull = this.run("getting", (options) => this.connection.pullChanges(undefined, { ...options, keepsTheirs }));
    const hasWorked = await pull.finally(stopListening);
    if (!hasWorked) return false;
    // Whether something is still locked shows when people try again.
    forgetLockedElements();
    this.store.setState({ received: await this.addNames([...received.values()]) });
    return true;
  }

  /** Many changes are listed by their classes, without names. */
  private async addNames(changes: readonly LocalElementChange[]): Promise<readonly LocalElementChange[]> {
    if (changes.length > maxNamed) return changes;
    const ids = changes.map(({ id }) => id);
    const query = `SELECT EntoInstanceId, COALESCE(UserLabel, CodeValue) FROM FundoCore.Element
      WHERE InVirtualSet(?, EntoInstanceId)`;
    const rows = await this.connection.createQueryReader(query, new QueryBinder().bindIdSet(1, ids)).toArray();
    const names = new Map(rows as [Id64String, string | undefined][]);
    return changes.map((change) => ({ ...change, name: names.get(change.id) ?? change.name }));
  }

  /** Sends one's own changes, after those of others were brought in. Returns whether others have them now. */
  async send(description: string): Promise<boolean> {
    this.description = description;
    const isSent = await this.run("sending", (options) => this.connection.pushChanges(description, options));
    if (isSent) this.description = "";
    return isSent;
  }

  cancel(): void {
    this.abortController?.abort();
  }

  private async run(
    kind: "sending" | "getting",
    work: (options: {
      readonly downloadProgressCallback: (progress: DownloadProgress) => void;
      readonly abortSignal: AbortSignal;
    }) => Promise<unknown>,
  ): Promise<boolean> {
    if (this.store.getState().activity) return false;
    this.abortController = new AbortController();
    this.store.setState({ activity: { kind }, failure: undefined, conflict: undefined, received: [], dropped: [] });
    try {
      const downloadProgressCallback = (progress: DownloadProgress) =>
        this.store.setState({ activity: { kind, progress } });
      await work({ downloadProgressCallback, abortSignal: this.abortController.signal });
      return true;
    } catch (error) {
      if (!VarnixError.isError(error, ChangeSetStatus.DownloadCancelled))
        this.store.setState({
          failure: this.describeFailure(error),
          conflict: findConflict(error),
        });
      this.noteLocked(error);
      return false;
    } finally {
      await Promise.all([this.readLocal(), timeoutResolve(this.findNewer(), maxLookMs, undefined)]);
      this.store.setState({ activity: undefined });
    }
  }

  /** Says who is changing the same, or calls an element that others have changed by the name that it has here. */
  private describeFailure(error: unknown): string {
    const failure = reportFailure(error);
    const holders = findHolders(error);
    if (holders) return changesText("conflict.locked", { holders });
    const { elementId } = Object(error);
    const name = this.store.getState().local.find(({ id }) => id === elementId)?.name;
    return name === undefined ? failure : changesText("conflict.changed", { name });
  }

  /** Lists what others have locked, with a way to free what a lost computer holds. */
  private noteLocked(error: unknown): void {
    const holders = findHolders(error);
    if (!holders || !ConflictingLocksError.isError(error)) return;
    const { conflictingLocks = [], areOwn } = error;
    const names = new Map(this.store.getState().local.map(({ id, name }) => [id, name]));
    for (const lock of conflictingLocks) noteLockedElement(names.get(lock.objectId) ?? "?", holders, [lock], areOwn);
  }

  private async readLocal(): Promise<void> {
    try {
      const groups = await LumaroIpcApp.ipcCall.getLocalChanges(this.connection.key);
      this.store.setState({ local: groups.flatMap(toElementChanges) });
    } catch (error) {
      if (this.connection.isOpen) reportFailure(error);
    }
  }

  /** The names are those from before the merge: others may have deleted the elements. */
  private noteDropped({ unkeptChanges = [] }: ChangesetStep): void {
    const { local } = this.store.getState();
    const ids = new Set(unkeptChanges.map(({ id }) => id));
    this.store.setState({ dropped: Array.from(ids, (id) => local.find((change) => change.id === id)) });
  }
}

/** Returns the names of those who have locked what was to be sent. */
function findHolders(error: unknown): string | undefined {
  if (!ConflictingLocksError.isError(error) || !error.holders) return undefined;
  return error.areOwn ? text("properties.ownCopy", { name: error.holders }) : error.holders;
}

function toElementChanges({ ids, names, ...change }: LocalChangeGroup): LocalElementChange[] {
  return Array.from(CompressedId64Set.iterable(ids), (id, i) => ({ ...change, id, name: names?.[i] ?? undefined }));
}
