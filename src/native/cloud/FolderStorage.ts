import { randomUUID } from "node:crypto";
import { link, mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { CloudStorage, StoredRecord } from "./CloudStorage.ts";

/**
 * A container in a folder, which several processes and machines may share. Each state of a record is a file of its own,
 * "name.5.json": the writer that creates the next one first has changed the record, and a crash leaves nothing half written.
 */
export class FolderStorage implements CloudStorage {
  private readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
  }

  async readRecord(name: string): Promise<StoredRecord | undefined> {
    for (;;) {
      const state = (await this.readStates(name)).at(-1);
      if (state === undefined) return undefined;
      const text = await unlessMissing(readFile(this.pathOf(name, state), "utf8"));
      // Missing, it has been replaced in between.
      if (text !== undefined) return { text, state: String(state) };
    }
  }

  async writeRecord(name: string, text: string, knownState: string | undefined): Promise<StoredRecord | undefined> {
    const known = Number(knownState ?? 0);
    await mkdir(this.folder, { recursive: true });
    const written = join(this.folder, `${randomUUID()}.new`);
    await writeFile(written, text, { flush: true });
    try {
      // Unlike a rename, a link replaces nothing.
      await link(written, this.pathOf(name, known + 1));
    } catch (error) {
      if (codeOf(error) === "EEXIST") return undefined;
      throw error;
    } finally {
      await rm(written, { force: true });
    }
    const states = await this.readStates(name);
    // Others are so far ahead that the file of the state after ours was gone already.
    if (states.at(-1) !== known + 1) return undefined;
    // The last state stays for those who are about to read it.
    for (const state of states) if (state < known) await rm(this.pathOf(name, state), { force: true });
    return { text, state: String(known + 1) };
  }

  private async readStates(name: string): Promise<number[]> {
    const files = (await unlessMissing(readdir(this.folder))) ?? [];
    const states = files.map((file) =>
      file.startsWith(`${name}.`) ? Number.parseInt(file.slice(name.length + 1), 10) : 0,
    );
    return states.filter((state) => state > 0).sort((a, b) => a - b);
  }

  private pathOf(name: string, state: number): string {
    return join(this.folder, `${name}.${state}.json`);
  }

  readBlock(name: string): Promise<Uint8Array | undefined> {
    return unlessMissing(readFile(join(this.folder, "blocks", name)));
  }

  async writeBlock(name: string, bytes: Uint8Array): Promise<void> {
    const folder = join(this.folder, "blocks");
    await mkdir(folder, { recursive: true });
    const written = join(folder, `${randomUUID()}.new`);
    try {
      await writeFile(written, bytes, { flush: true });
      await rename(written, join(folder, name));
    } catch (error) {
      await rm(written, { force: true });
      throw error;
    }
  }

  async removeBlock(name: string): Promise<void> {
    await rm(join(this.folder, "blocks", name), { force: true });
  }
}

async function unlessMissing<T>(reading: Promise<T>): Promise<T | undefined> {
  try {
    return await reading;
  } catch (error) {
    if (codeOf(error) === "ENOENT") return undefined;
    throw error;
  }
}

function codeOf(error: unknown): unknown {
  return error instanceof Error && "code" in error ? error.code : undefined;
}
