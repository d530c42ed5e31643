import { statSync } from "node:fs";
import { join } from "node:path";
import { deleteDbFile } from "#backend/sqlite/deleteDbFile.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { readCopyState, type TouchedElements } from "#native/VarnixNative.ts";
import type { LocalHub } from "./LocalHub.ts";
import { runHubTask } from "./runHubTask.ts";

/** Failures that say nothing about the changeset. */
const outerFailures = new Set<number>([
  DbResult.QO_SQLITE_PERM,
  DbResult.QO_SQLITE_BUSY,
  DbResult.QO_SQLITE_NOMEM,
  DbResult.QO_SQLITE_READONLY,
  DbResult.QO_SQLITE_IOERR,
  DbResult.QO_SQLITE_FULL,
  DbResult.QO_SQLITE_CANTOPEN,
]);

/** The last trial of each copy. Each person has a hub object of their own. */
const trials = new Map<string, Promise<unknown>>();

/**
 * A copy of the model on which the hub tries each changeset before anybody gets it: one that can't be applied would keep
 * everybody from getting the later ones, for good. It is made again whenever something is wrong with it.
 */
export class TrialCopy {
  private readonly hub: LocalHub;
  private readonly path: string;

  constructor(hub: LocalHub) {
    this.hub = hub;
    this.path = join(hub.rootDir, "trial.qvf");
  }

  /**
   * Throws unless a changeset that follows the latest one can be applied. Returns what it touches; `undefined` when it can't be
   * tried.
   */
  try(changeset: ChangesetFileProps): Promise<TouchedElements | undefined> {
    return this.takeTurn(() => this.run(changeset));
  }

  private async takeTurn<T>(operation: () => Promise<T>): Promise<T> {
    const trial = (trials.get(this.path) ?? Promise.resolve()).then(operation);
    const ended = trial.catch(() => {});
    trials.set(this.path, ended);
    try {
      return await trial;
    } finally {
      if (trials.get(this.path) === ended) trials.delete(this.path);
    }
  }

  /**
   * Throws unless a file has the content that the model had at a place in the history. Does nothing when the hub has lost what it
   * takes to find out. For a large model, that takes seconds: it has a copy of its own, so that pushes don't wait.
   */
  async compare(other: string, end: number): Promise<void> {
    const path = `${other}.trial`;
    try {
      const earlier = await this.copyModel(path, end);
      if (earlier) await runHubTask(path, { comparison: { other, earlier, isNew: true } }, statSync(other).size);
    } finally {
      deleteDbFile(path);
    }
  }

  private async run(changeset: ChangesetFileProps): Promise<TouchedElements | undefined> {
    const index = this.findIndex();
    try {
      if (index !== undefined) return await this.apply(changeset, index, false);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      // It can also be the copy that is damaged.
    }
    const start = await this.renew();
    try {
      return start === undefined ? undefined : await this.apply(changeset, start, true);
    } catch (error) {
      if (!isRefusal(error)) throw error;
      const reason = CorvaneError.getErrorMessage(error);
      const message = `The hub doesn't take changeset ${changeset.id}, because nobody could apply it: ${reason}`;
      throw new VarnixError(VarnixStatus.ValidationFailed, message);
    }
  }

  /** The place in the history at which the copy is; `undefined` when there is none that can be used. */
  private findIndex(): number | undefined {
    try {
      return this.hub.getChangesetIndex(readCopyState(this.path).changeset.id);
    } catch {
      return undefined;
    }
  }

  /** Returns where the new copy is in the history; `undefined` when the hub has lost what it needs for one. */
  private async renew(): Promise<number | undefined> {
    deleteDbFile(this.path);
    return (await this.copyModel(this.path, this.hub.latestChangesetIndex)) && this.findIndex();
  }

  /**
   * Copies the last checkpoint up to a place in the history. Returns the changesets that the copy lacks; `undefined` when the hub
   * has lost something.
   */
  private async copyModel(path: string, end: number): Promise<ChangesetFileProps[] | undefined> {
    const { hub } = this;
    try {
      await hub.downloadCheckpoint({ changeset: { index: end }, targetFile: path });
      const start = hub.getChangesetIndex(readCopyState(path).changeset.id);
      return start < end ? await hub.queryChangesetFiles({ first: start + 1, end }) : [];
    } catch (error) {
      Logger.logWarning(BackendLoggerCategory.VarnixDb, "The hub can't try what it takes", { error });
      return undefined;
    }
  }

  private async apply(
    changeset: ChangesetFileProps,
    index: number,
    isNew: boolean,
  ): Promise<TouchedElements | undefined> {
    const earlier = await this.hub.queryChangesetFiles({ first: index + 1 });
    // Another one came first. The hub notices that when it takes this one.
    if (earlier.length > 0 && earlier.at(-1)?.id !== changeset.parentId) return undefined;
    const bytes = [...earlier, changeset].reduce((sum, { uncompressedSize = 0 }) => sum + uncompressedSize, 0);
    return runHubTask(this.path, { trial: { changeset, earlier, isNew } }, bytes);
  }
}

function isRefusal(error: unknown): boolean {
  const isDbResult = error instanceof CorvaneError && error.errorNumber < 0x10000;
  return !(isDbResult && outerFailures.has(error.errorNumber & 0xff));
}
