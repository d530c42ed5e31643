import type { ProgressFunction } from "#backend/state/copyFile.ts";
import type { ChangesetFileProps, ChangesetIdWithIndex, ChangesetProps } from "#common/element/ChangesetProps.ts";
import type { LockState } from "#common/element/LockState.ts";
import type { GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

export interface VarnixArg {
  readonly varnixId: GuidString;
}

/** Names one copy of a model. */
export interface BriefcaseArg extends VarnixArg {
  readonly briefcaseId: number;
  /** For requests about locks: each copy of a briefcase has its own. */
  readonly copy?: BriefcaseCopy;
}

/** Which copy of a briefcase asks. People copy their profile to other computers, and put older copies of it back. */
export interface BriefcaseCopy {
  readonly id: string;
  /** Rises with each request. One that arrives after a later one counts for nothing. */
  readonly request: number;
  /** The copy that this one was made of, with its last request until then. It is replaced unless it has sent others since. */
  readonly origin?: BriefcaseCopy;
}

/** A briefcase that asks for locks, with where in the model's history it stands. */
export interface LockingBriefcase extends BriefcaseArg {
  readonly changeset: ChangesetIdWithIndex;
  /** A lock that it counts on. If the hub has lost that, it may have lost others: a pull gets them back first. */
  readonly heldLock?: Id64String;
}

/** Both ends are included; all from the first to the last unless given. */
export interface ChangesetRange {
  readonly first?: number;
  readonly end?: number;
}

export interface NewVarnixProps {
  readonly daxelId: GuidString;
  readonly varnixName: string;
  readonly description?: string;
  /** The model file that the hub copies as the first version. */
  readonly version0: string;
  /** With false, elements can be changed without locks. Clashes are resolved when changes are merged. */
  readonly usesLocks?: boolean;
}

/** A model as the hub lists it. */
export interface HubVarnix extends VarnixArg {
  readonly daxelId: GuidString;
  readonly name: string;
  readonly description: string;
  readonly usesLocks: boolean;
}

/** A checkpoint in a cloud container. */
export interface CloudCheckpointProps {
  readonly baseUri: string;
  readonly containerId: string;
  readonly storageType: string;
  /** The name of the checkpoint's database in the container. */
  readonly dbName: string;
  /** Gives access to the container. */
  readonly sasToken: string;
}

export type LockStates = ReadonlyMap<Id64String, LockState>;

/** A model hub: keeps the history, checkpoints and locks of shared models. */
export interface HubAccess {
  // Models

  /** Takes a copy of a model file as the first version of a new model. Returns the new model's id. */
  createVarnix(props: NewVarnixProps): Promise<GuidString>;
  /** Throws `NotFound` when there is no such model. */
  getVarnix(arg: VarnixArg): Promise<HubVarnix>;
  queryVarnixs(arg: { readonly daxelId: GuidString }): Promise<HubVarnix[]>;
  /** Refused while there are briefcases of it. */
  deleteVarnix(arg: VarnixArg): Promise<void>;

  // Briefcases

  /**
   * Returns an id that no copy of the model has ever had. `alias` is what others see. A request with the `requestId` of an
   * earlier one gets the same id again: the first answer may have got lost.
   */
  acquireNewBriefcaseId(arg: VarnixArg & { readonly alias?: string; readonly requestId?: string }): Promise<number>;
  /**
   * Adds a briefcase to a hub whose older copy of the records lacks it. Does nothing when the hub knows the briefcase.
   */
  restoreBriefcase(arg: BriefcaseArg): Promise<void>;
  /** Takes an id back, and all locks of the briefcase. */
  releaseBriefcaseId(arg: BriefcaseArg): Promise<void>;

  // History

  /** The record of the state before the first changeset when there is none. */
  getLatestChangeset(arg: VarnixArg): Promise<ChangesetProps>;
  queryChangeset(arg: VarnixArg & { readonly changeset: Partial<ChangesetIdWithIndex> }): Promise<ChangesetProps>;
  queryChangesets(arg: VarnixArg & { readonly range?: ChangesetRange }): Promise<ChangesetProps[]>;
  /** Puts changeset files into a folder, and returns them in their order. The caller reads and deletes them. */
  downloadChangesets(
    arg: VarnixArg & {
      readonly range?: ChangesetRange;
      readonly targetDir: string;
      readonly onProgress?: ProgressFunction;
    },
  ): Promise<ChangesetFileProps[]>;
  /**
   * Adds a changeset to the history and returns its index. Throws `PullIsRequired` when it doesn't follow the last one.
   * One that is there already is not added again.
   */
  pushChangeset(arg: VarnixArg & { readonly changeset: Omit<ChangesetFileProps, "index"> }): Promise<number>;

  /** Returns the changesets whose files are damaged or gone: whoever has one can give it back. */
  queryLostChangesets(arg: VarnixArg): Promise<ChangesetProps[]>;
  /**
   * Gives back a changeset that the hub has lost: the file of one that it lists, or all of one that follows its last one, as
   * when an older copy of its records was put back. Returns the index, or throws like `pushChangeset`.
   */
  returnChangeset(arg: VarnixArg & { readonly changeset: Omit<ChangesetFileProps, "index"> }): Promise<number>;

  // Checkpoints

  /** Keeps a copy of the model as it was after a changeset. */
  uploadCheckpoint(arg: VarnixArg & { readonly changesetIndex: number; readonly localFile: string }): Promise<void>;
  queryCheckpoints(arg: VarnixArg & { readonly range?: ChangesetRange }): Promise<number[]>;
  /**
   * Copies a checkpoint. When there is none of the changeset itself, it is of an earlier one: the file says which. Returns the
   * checksum of the file, as `readChecksum` does, where the hub tells it.
   */
  downloadCheckpoint(
    arg: VarnixArg & {
      readonly changeset: ChangesetIdWithIndex;
      readonly targetFile: string;
      readonly onProgress?: ProgressFunction;
    },
  ): Promise<number | undefined>;

  /** A file of the hub that is the checkpoint of this very changeset, to be read where it is; `undefined` without one. */
  findCheckpointFile(arg: VarnixArg & { readonly changeset: ChangesetIdWithIndex }): Promise<string | undefined>;

  /**
   * For hubs that keep checkpoints in cloud containers; it replaces the two operations above. Returns `undefined` when there
   * is no checkpoint of the changeset, nor one before it if `allowPreceding` is set.
   */
  queryV2Checkpoint?(
    arg: VarnixArg & {
      readonly changeset: ChangesetIdWithIndex;
      /** The token of the user who asks; that of the host unless given. */
      readonly accessToken?: string;
      readonly allowPreceding?: boolean;
    },
  ): Promise<CloudCheckpointProps | undefined>;

  // Locks

  /** Gives a briefcase all locks that it asks for, or none. Throws `ConflictingLocksError` or `PullIsRequired`. */
  acquireLocks(briefcase: LockingBriefcase, locks: LockStates): Promise<void>;
  /** Lowers locks to the given states. For locks under which nothing was changed: the next holders needn't pull first. */
  abandonLocks(briefcase: BriefcaseArg, locks: LockStates): Promise<void>;
  /** Releases all locks of a briefcase after a push. The next holders have to pull that changeset first. */
  releaseAllLocks(arg: BriefcaseArg & { readonly changeset: ChangesetIdWithIndex }): Promise<void>;
  /** Like `releaseAllLocks`, when the briefcase has changed nothing. */
  abandonAllLocks(briefcase: BriefcaseArg): Promise<void>;
  /**
   * Takes all locks from a briefcase that nobody can ask any more, as of a lost computer. Should it come back, what it has
   * changed is merged unless others have changed the same. A copy of the briefcase that asks keeps its own locks.
   */
  revokeLocks(briefcase: BriefcaseArg): Promise<void>;
  queryAllLocks(briefcase: BriefcaseArg): Promise<LockStates>;
}
