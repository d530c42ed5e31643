import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { ModelGeometryChangesProps } from "#common/element/ModelGeometryChangesProps.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import type { ElementsUpdate } from "#native/qvf/instances/ElementUpdates.ts";
import type { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import type { CancelToken } from "#native/threads/CancelToken.ts";
import { ThreadPool } from "#native/threads/ThreadPool.ts";
import type { NewChangesetProps } from "./Changesets.ts";
import type { TouchedElements } from "./findTouchedElements.ts";
import type { PendingElementGroup } from "./PendingElements.ts";
import type { TxnProps } from "./TxnStore.ts";
import type { UnkeptChange } from "./UnkeptChange.ts";

/** The thread that works on large changes. */
const changeThreads = new ThreadPool({
  script: { source: "native/txn/changeThread.ts", bundle: "threads/changes.js" },
  size: 1,
});

/** Starts the thread, so that it is there when a change has been prepared. */
export function startChangeThread(): void {
  changeThreads.start();
}

/** Transactions that are undone or redone, in this order. */
export interface TxnReplay {
  readonly txns: readonly TxnProps[];
  readonly isUndo: boolean;
}

export interface ThreadChange {
  readonly work: TxnReplay | { readonly updates: readonly ElementsUpdate[]; readonly description: string };
  /** Shared with the thread, which adds the elements that it has updated, or the bytes of changes that it has replayed. */
  readonly done: Float64Array;
  /** Whether the report has the changed geometry. */
  readonly isTrackingGeometry: boolean;
}

export interface ThreadMerge {
  readonly changesets: readonly ChangesetFileProps[];
  /** The local transactions that may be made again: a thread can't ask anybody about others. */
  readonly local: readonly TxnProps[];
  readonly isTrackingGeometry: boolean;
}

/** A changeset to be made of local transactions. */
export interface ThreadChangeset {
  readonly changesetPath: string;
  readonly description: string;
  /** The number of transactions; all unless given. */
  readonly count?: number;
}

export interface FirstVersionProps {
  /** The model file that is copied. It can be in use. */
  readonly source: string;
  readonly varnixId: GuidString;
  readonly daxelId: GuidString;
}

export interface ModelVersion {
  readonly varnixId: GuidString;
  readonly changesetId: string;
}

/** How a copy of a model gets to the place in its history where it is needed. */
export interface EarlierHistory {
  /** The changesets that lead there, in order. The file may have some of them already. */
  readonly earlier: readonly ChangesetFileProps[];
  /** Whether the file is a checkpoint on which nothing was tried yet. */
  readonly isNew: boolean;
}

export interface ChangesetTrial extends EarlierHistory {
  readonly changeset: ChangesetFileProps;
}

export interface VersionComparison extends EarlierHistory {
  /** The file that should have the same content. */
  readonly other: string;
}

/** What a hub does with whole files. */
export type HubTask =
  | { readonly firstVersion: FirstVersionProps }
  | { readonly version: ModelVersion }
  | { readonly trial: ChangesetTrial }
  | { readonly comparison: VersionComparison };

export type ThreadTask =
  ThreadChange | ThreadMerge | ThreadChangeset | { readonly listsPending: true } | { readonly hubTask: HubTask };

/** What a change in a thread has done, for those who follow the model. */
export interface ChangeReport {
  /** The new transaction, if it was saved as one. */
  readonly txnId: Id64String | undefined;
  /** The changed elements and models, each text a JSON list of some `ChangedEntity`: all at once would take long to read. */
  readonly elements: readonly string[];
  readonly models: readonly string[];
  readonly geometry: ModelGeometryChangesProps[] | undefined;
  /** The local changes that a merge couldn't keep. */
  readonly unkeptChanges: readonly UnkeptChange[] | undefined;
}

/** In milliseconds: how long a write waits for a thread. */
const patience = 10 * 60_000;

/**
 * Changes a file in one transaction. The process can read the file as it was meanwhile, and a write waits. When anything fails,
 * or people cancel it, the file stays as it was. So it does when the classes or listeners of the open model above the file have
 * a say in the change, as for elements that others drive: nothing is returned then.
 */
export function changeInThread(
  connection: SqliteConnection,
  change: ThreadChange,
  token: CancelToken,
): Promise<ChangeReport | undefined> {
  return runPatiently(connection, () => run(connection, change, token));
}

/**
 * Merges changesets without new schemas, as `changeInThread` does. Listeners also have a say in what clashes with local
 * transactions, and in local transactions that are new by now.
 */
export function mergeInThread(connection: SqliteConnection, merge: ThreadMerge): Promise<ChangeReport | undefined> {
  return runPatiently(connection, () => run(connection, merge));
}

/** Writes local transactions into a changeset file, as `Changesets.createChangeset` does. */
export function createChangesetInThread(
  connection: SqliteConnection,
  changeset: ThreadChangeset,
): Promise<NewChangesetProps> {
  return run(connection, changeset);
}

/** Returns the elements that local transactions have changed. */
export function listPendingInThread(connection: SqliteConnection): Promise<PendingElementGroup[]> {
  return run(connection, { listsPending: true });
}

/** Does what `runHubTask` does. */
export function runHubTaskInThread(path: string, hubTask: HubTask): Promise<TouchedElements | undefined> {
  return changeThreads.run(path, { hubTask } satisfies ThreadTask);
}

/** The connections whose files the thread works on, once for each task. */
const served: SqliteConnection[] = [];

async function run<T>(connection: SqliteConnection, task: ThreadTask, token?: CancelToken): Promise<T> {
  // The thread would open what is there now.
  connection.checkInPlace();
  served.push(connection);
  try {
    return await changeThreads.run<T>(connection.path, task, { token });
  } finally {
    served.splice(served.indexOf(connection), 1);
  }
}

/** Cancels what the thread does for a connection. Call this before it closes. Others may have the same file open. */
export function cancelChanges(connection: SqliteConnection): void {
  if (served.includes(connection)) changeThreads.closeFile(connection.path);
}

/** Runs a task that writes to the file. */
async function runPatiently<T>(connection: SqliteConnection, operation: () => Promise<T>): Promise<T> {
  // The thread has a connection of its own.
  connection.checkWriteable();
  const [usual] = connection.readRow("PRAGMA busy_timeout") ?? [];
  connection.execute(`PRAGMA busy_timeout=${patience}`);
  try {
    return await operation();
  } finally {
    if (connection.isOpen) connection.execute(`PRAGMA busy_timeout=${usual}`);
  }
}
