/*
 * Serves a hub's interface from a folder that has one subfolder per model, by handing calls to the
 * `LocalHub` of the model they name. Calls for an existing model go through `run`, which gets the
 * hub from `open` and starts the operation again while SQLite reports that the database is busy.
 * An operation can thus run more than once, and whatever it does before a busy error must bear
 * repeating. Opened hubs stay in a map and are reused until `isInPlace` denies it or `close`
 * empties the map.
 */
import { existsSync, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { ChangesetFileProps, ChangesetProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { deleteLeftovers } from "./deleteLeftovers.ts";
import type {
  BriefcaseArg,
  HubAccess,
  HubVarnix,
  LockingBriefcase,
  LockStates,
  NewVarnixProps,
  VarnixArg,
} from "./HubAccess.ts";
import { type BriefcaseRecord, LocalHub, unfinishedExtension } from "./LocalHub.ts";

/** Another process may write for a while. */
const attempts = 10;

/** A hub in a folder that several processes write to, such as those of all profiles on a machine. */
export class FolderHub implements HubAccess {
  private readonly folder: string;
  private readonly user: string;
  private readonly userName: string;
  private readonly hubs = new Map<GuidString, LocalHub>();

  /** `user` stands in the records. `userName` is what others see. */
  constructor(folder: string, user: string, userName = user) {
    this.folder = folder;
    this.user = user;
    this.userName = userName;
  }

  /**
   * The object stays usable: the map is empty afterwards, so a later call opens its hub anew.
   */
  close(): void {
    for (const hub of this.hubs.values()) hub.close();
    this.hubs.clear();
  }

  /** Runs an operation of the hub of one model; again when another process keeps it from writing. */
  private async run<T>({ varnixId }: VarnixArg, operation: (hub: LocalHub) => T | Promise<T>): Promise<T> {
    // There is no end condition, as the loop is left only by the return or the throw.
    for (let attempt = 1; ; attempt++) {
      try {
        // Without `await`, a rejected promise would leave the method past the `catch` and never be
        // retried. `open` stands inside the `try` too, so a database that is busy while it is
        // opened also gets another attempt.
        return await operation(this.open(varnixId));
      } catch (error) {
        if (attempt === attempts || !VarnixError.isError(error, DbResult.QO_SQLITE_BUSY)) throw error;
        // The longest possible wait grows from 20 ms after the first attempt to 180 ms after the
        // ninth, which adds up to less than 900 ms. The random factor keeps two processes that
        // collided from trying again in step.
        await setTimeout(20 * attempt * Math.random());
      }
    }
  }

  private open(varnixId: GuidString): LocalHub {
    const known = this.hubs.get(varnixId);
    if (known?.isInPlace) return known;
    known?.close();
    // The entry goes before the steps that can throw, so that a failure below doesn't leave a
    // closed hub in the map.
    this.hubs.delete(varnixId);
    const rootDir = this.folderOf(varnixId);
    // That doesn't mean that the model was deleted.
    if (!existsSync(this.folder))
      throw new VarnixError(VarnixHubStatus.NoAnswer, `The folder of the hub, ${this.folder}, can't be reached`);
    const hub = new LocalHub(rootDir, varnixId, this.user);
    // A hub is kept only once its constructor has succeeded; otherwise the next call starts
    // afresh.
    this.hubs.set(varnixId, hub);
    return hub;
  }

  /**
   * The check keeps names such as ".." out of the path. Lower case gives an id the same folder
   * however it is spelled, also where the file system tells cases apart.
   */
  private folderOf(varnixId: GuidString): string {
    if (!Guid.isGuid(varnixId)) throw new VarnixError(VarnixStatus.BadArg, `"${varnixId}" is not the id of a model`);
    return join(this.folder, varnixId.toLowerCase());
  }

  // Models

  async createVarnix(props: NewVarnixProps): Promise<GuidString> {
    const varnixId = Guid.createValue();
    mkdirSync(this.folder, { recursive: true });
    // This doesn't go through `run`, as there is no hub to open yet. The first call that names the
    // new id opens it.
    await LocalHub.create(this.folderOf(varnixId), varnixId, props);
    // Left by processes that were killed while they shared a model.
    deleteLeftovers(this.folder, (name) => {
      const id = name.slice(0, -unfinishedExtension.length);
      // Only an id followed by the extension qualifies, so other entries of the folder are left
      // alone.
      return name.endsWith(unfinishedExtension) && Guid.isGuid(id);
    });
    return varnixId;
  }

  getVarnix(arg: VarnixArg): Promise<HubVarnix> {
    return this.run(arg, (hub) => hub.varnix);
  }

  /**
   * Reads the models of other projects as well and then drops them, so the cost grows with the
   * whole hub.
   */
  async queryVarnixs({ daxelId }: { readonly daxelId: GuidString }): Promise<HubVarnix[]> {
    return (await this.queryAllVarnixs()).filter((varnix) => varnix.daxelId === daxelId);
  }

  /** Returns the models of all projects. */
  async queryAllVarnixs(): Promise<HubVarnix[]> {
    // A folder that doesn't exist counts as an empty hub here, whereas `open` throws `NoAnswer`
    // for it.
    const names = existsSync(this.folder) ? readdirSync(this.folder) : [];
    // One model that fails must not hide the others: of three models with one unreadable, two are
    // returned and one error is logged. A model's absence from the result therefore doesn't prove
    // that it was deleted.
    const varnixs = await Promise.allSettled(names.filter(Guid.isGuid).map((varnixId) => this.getVarnix({ varnixId })));
    return varnixs.flatMap((result) => {
      if (result.status === "fulfilled") return [result.value];
      Logger.logError(BackendLoggerCategory.VarnixDb, "The hub has a damaged model", { error: result.reason });
      return [];
    });
  }

  updateVarnix({ name, description, ...arg }: VarnixArg & Pick<HubVarnix, "name" | "description">): Promise<void> {
    return this.run(arg, (hub) => hub.updateVarnix(name, description));
  }

  async deleteVarnix(arg: VarnixArg): Promise<void> {
    await this.run(arg, (hub) => hub.cleanup());
    // Reached only when the cleanup succeeded. After a failure the entry stays, and `open` decides
    // at the next call whether it can still be used.
    this.hubs.delete(arg.varnixId);
  }

  // Briefcases

  acquireNewBriefcaseId({
    alias,
    requestId,
    ...arg
  }: Parameters<HubAccess["acquireNewBriefcaseId"]>[0]): Promise<number> {
    return this.run(arg, (hub) => hub.acquireNewBriefcaseId(this.user, alias, this.userName, requestId));
  }

  restoreBriefcase({ briefcaseId, ...arg }: BriefcaseArg): Promise<void> {
    return this.run(arg, (hub) => hub.restoreBriefcase(briefcaseId, this.user, this.userName));
  }

  /** Also one that was given back. */
  getBriefcase({ briefcaseId, ...arg }: BriefcaseArg): Promise<BriefcaseRecord> {
    return this.run(arg, (hub) => hub.getBriefcase(briefcaseId));
  }

  releaseBriefcaseId(arg: BriefcaseArg): Promise<void> {
    return this.run(arg, (hub) => hub.releaseBriefcaseId(arg.briefcaseId));
  }

  // History

  getLatestChangeset(arg: VarnixArg): Promise<ChangesetProps> {
    return this.run(arg, (hub) => hub.getChangesetByIndex(hub.latestChangesetIndex));
  }

  queryChangeset(arg: Parameters<HubAccess["queryChangeset"]>[0]): Promise<ChangesetProps> {
    return this.run(arg, (hub) => hub.getChangesetByIndex(hub.resolveChangeset(arg.changeset)));
  }

  queryChangesets(arg: Parameters<HubAccess["queryChangesets"]>[0]): Promise<ChangesetProps[]> {
    return this.run(arg, (hub) => hub.queryChangesets(arg.range));
  }

  /** With the files as they lie in the hub: they are only read there. */
  queryChangesetFiles({ range, ...arg }: Parameters<HubAccess["queryChangesets"]>[0]): Promise<ChangesetFileProps[]> {
    return this.run(arg, (hub) => hub.queryChangesetFiles(range));
  }

  downloadChangesets(arg: Parameters<HubAccess["downloadChangesets"]>[0]): Promise<ChangesetFileProps[]> {
    return this.run(arg, (hub) => hub.downloadChangesets(arg.range, arg.targetDir, arg.onProgress));
  }

  pushChangeset(arg: Parameters<HubAccess["pushChangeset"]>[0]): Promise<number> {
    return this.run(arg, (hub) => hub.addChangeset(arg.changeset));
  }

  /** Gives a new model that began with the same file as another one the history of that one, up to a changeset. */
  async copyHistory({ sourceId, end, ...arg }: VarnixArg & { readonly sourceId: GuidString; readonly end: number }) {
    // Each changeset has a `run` of its own, so a busy database repeats one copy and not the whole
    // history. When one fails for good, those before it stay copied.
    for (const changeset of await this.queryChangesetFiles({ varnixId: sourceId, range: { end } }))
      await this.run(arg, (hub) => hub.copyChangeset(changeset));
  }

  queryLostChangesets(arg: VarnixArg): Promise<ChangesetProps[]> {
    return this.run(arg, (hub) => hub.queryLostChangesets());
  }

  returnChangeset(arg: Parameters<HubAccess["returnChangeset"]>[0]): Promise<number> {
    return this.run(arg, (hub) => hub.returnChangeset(arg.changeset));
  }

  // Checkpoints

  async uploadCheckpoint(arg: Parameters<HubAccess["uploadCheckpoint"]>[0]): Promise<void> {
    await this.run(arg, (hub) => hub.uploadCheckpoint(arg));
  }

  queryCheckpoints(arg: Parameters<HubAccess["queryCheckpoints"]>[0]): Promise<number[]> {
    return this.run(arg, (hub) => hub.getCheckpoints(arg.range));
  }

  async downloadCheckpoint(arg: Parameters<HubAccess["downloadCheckpoint"]>[0]): Promise<number> {
    return (await this.run(arg, (hub) => hub.downloadCheckpoint(arg))).checksum;
  }

  findCheckpointFile(arg: Parameters<HubAccess["findCheckpointFile"]>[0]): Promise<string | undefined> {
    return this.run(arg, (hub) => hub.findCheckpointFile(hub.resolveChangeset(arg.changeset)));
  }

  // Locks

  acquireLocks({ changeset, heldLock, ...arg }: LockingBriefcase, locks: LockStates): Promise<void> {
    return this.run(arg, (hub) => {
      const refuse = () => new VarnixError(VarnixHubStatus.PullIsRequired, "pull is required to obtain lock");
      const isDone = hub.locks.runFor(arg, (holder) => {
        // This comes before anything is acquired, so a briefcase that no longer holds the lock it
        // relies on gets none of the new ones.
        if (heldLock !== undefined && !hub.locks.isHeld(heldLock, holder)) throw refuse();
        hub.locks.acquireLocks(locks, { briefcaseId: holder, changesetIndex: hub.findPlace(changeset) });
      });
      // The result must not be ignored here, or the caller would go on working as if it had the
      // locks.
      if (!isDone) throw refuse();
    });
  }

  async abandonLocks(arg: BriefcaseArg, locks: LockStates): Promise<void> {
    // Unlike in `acquireLocks`, the result of `runFor` is dropped: giving up locks that way raises
    // no refusal.
    await this.run(arg, (hub) => hub.locks.runFor(arg, (holder) => hub.locks.abandonLocks(locks, holder)));
  }

  async releaseAllLocks(arg: Parameters<HubAccess["releaseAllLocks"]>[0]): Promise<void> {
    await this.run(arg, (hub) =>
      hub.locks.runFor(arg, (holder) => hub.locks.releaseLocksOf(holder, hub.resolveChangeset(arg.changeset))),
    );
  }

  async abandonAllLocks(arg: BriefcaseArg): Promise<void> {
    // Passes 0 where `releaseAllLocks` passes the index of the caller's changeset.
    await this.run(arg, (hub) => hub.locks.runFor(arg, (holder) => hub.locks.releaseLocksOf(holder, 0)));
  }

  revokeLocks(arg: BriefcaseArg): Promise<void> {
    return this.run(arg, (hub) => {
      // The record itself isn't needed. The call comes first so that an error from it ends the
      // operation before any lock is touched.
      hub.getBriefcase(arg.briefcaseId);
      // The locks are named by the briefcase's own id, and the holder is added only when the
      // argument names a copy.
      hub.locks.runFor(arg, (holder) => hub.locks.releaseAllLocks(arg.briefcaseId, 0, arg.copy && holder));
    });
  }

  queryAllLocks(arg: BriefcaseArg): Promise<LockStates> {
    return this.run(arg, (hub) => {
      hub.getBriefcase(arg.briefcaseId);
      // Asks `copies.note` whose locks to list instead of going through `runFor`, and turns the
      // list into a map from id to state.
      return new Map(hub.locks.queryAllLocks(hub.locks.copies.note(arg)).map(({ id, state }) => [id, state]));
    });
  }
}
