import { existsSync, mkdirSync, rmSync } from "node:fs";
import { copyFile as copyUnsynced } from "node:fs/promises";
import { join } from "node:path";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { copyFile } from "#backend/state/copyFile.ts";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Logger } from "#core/logging/Logger.ts";
import { readChangesetId } from "#native/VarnixNative.ts";
import { checkChangeset, checkChangesetId } from "./checkChangeset.ts";
import { deleteLeftovers } from "./deleteLeftovers.ts";

/** The files of a hub's changesets. There is a copy of each: without one of them, nobody could get the later ones. */
export class ChangesetFiles {
  private readonly folder: string;
  private readonly copies: string;

  constructor(rootDir: string) {
    this.folder = join(rootDir, "changesets");
    this.copies = join(rootDir, "copies");
  }

  /** Records can be damaged, or somebody may have tampered with them: an id must not lead elsewhere. */
  pathOf(id: string): string {
    checkChangesetId(id);
    return join(this.folder, id);
  }

  has(id: string): boolean {
    return existsSync(this.pathOf(id));
  }

  /** Copies a changeset into the hub and returns the elements that it changes. Nothing stays of a file that isn't as it was sent. */
  async receive(changeset: Omit<ChangesetFileProps, "index">): Promise<ReadonlySet<Id64String>> {
    const { id, pathname } = changeset;
    const file = this.pathOf(id);
    await copyFile(pathname, file);
    try {
      const changed = checkChangeset(file, changeset);
      mkdirSync(this.copies, { recursive: true });
      await copyUnsynced(file, join(this.copies, id));
      return changed;
    } catch (error) {
      this.delete(id);
      throw error;
    }
  }

  /** Returns whether the file of a changeset is as it came. A damaged one is replaced by its copy. */
  async ensure(id: string): Promise<boolean> {
    const file = this.pathOf(id);
    if (await isIntact(file, id)) return true;
    const copy = join(this.copies, id);
    if (!(await isIntact(copy, id))) return false;
    Logger.logWarning(BackendLoggerCategory.VarnixDb, `${file} was damaged, and is replaced by its copy`);
    await copyFile(copy, file);
    return true;
  }

  delete(id: string): void {
    rmSync(this.pathOf(id), { force: true });
    rmSync(join(this.copies, id), { force: true });
  }

  /** Deletes the files of pushes that were cut off. */
  deleteLeftovers(known: ReadonlySet<unknown>): void {
    // Records that were put back from an older copy lack changesets that may still be wanted.
    for (const folder of [this.folder, this.copies])
      if (existsSync(folder)) deleteLeftovers(folder, (name) => !known.has(name), 30);
  }
}

/** The id of a changeset follows from all that is in its file. */
async function isIntact(path: string, id: string): Promise<boolean> {
  try {
    return (await readChangesetId(path)) === id;
  } catch {
    return false; // It is gone, or the disk can't read it.
  }
}
