import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";

/** In bytes. A manifest that names more is refused. */
const maxBlockSize = 64 * 1024 * 1024;

/** A database as a container keeps it: its bytes in blocks of the container's block size, the last one shorter. */
export interface StoredDatabase {
  readonly size: number;
  /** The names of the blocks, in order. */
  readonly blocks: readonly string[];
}

/** Blocks that no database has any more. They stay for a while, for those who still know the old state. */
export interface UnusedBlocks {
  /** In milliseconds since 1970. */
  readonly since: number;
  readonly blocks: readonly string[];
}

/** What a container holds. */
export interface ContainerManifest {
  readonly blockSize: number;
  readonly databases: ReadonlyMap<string, StoredDatabase>;
  readonly unused: readonly UnusedBlocks[];
}

export function formatManifest({ blockSize, databases, unused }: ContainerManifest): string {
  return JSON.stringify({ version: 1, blockSize, databases: [...databases], unused });
}

/** Reads a manifest that others have written: what it names ends up in paths and addresses. */
export function parseManifest(text: string): ContainerManifest {
  try {
    const { version, blockSize, databases, unused } = JSON.parse(text);
    if (version !== 1) throw new Error(`its form ${version} is not known here`);
    if (!(Number.isInteger(blockSize) && blockSize > 0 && blockSize <= maxBlockSize))
      throw new Error(`${blockSize} is no block size`);
    const entries: [string, StoredDatabase][] = databases;
    for (const [name, { size, blocks }] of entries) {
      checkBlocks(blocks);
      if (typeof name !== "string" || Math.ceil(size / blockSize) !== blocks.length)
        throw new Error(`database ${name} is not complete`);
    }
    for (const { blocks } of unused as UnusedBlocks[]) checkBlocks(blocks);
    return { blockSize, databases: new Map(entries), unused };
  } catch (error) {
    const reason = error instanceof Error ? error.message : error;
    throw new CorvaneError(
      DbResult.QO_SQLITE_CORRUPT,
      `The list of the container's databases can't be read: ${reason}`,
    );
  }
}

function checkBlocks(blocks: readonly unknown[]): void {
  if (!blocks.every((block) => typeof block === "string" && /^[0-9a-f]{64}$/.test(block)))
    throw new Error("a block has no proper name");
}

/** Returns the manifest for a container that is emptied, whatever it held: `oldText` may be unreadable. */
export function makeEmptyManifest(blockSize: number, oldText: string | undefined): ContainerManifest {
  const empty: ContainerManifest = { blockSize, databases: new Map(), unused: [] };
  try {
    return oldText ? withDatabases({ ...parseManifest(oldText), blockSize }, empty.databases) : empty;
  } catch {
    return empty;
  }
}

/** The manifest with other databases; blocks that this leaves without a user become unused. */
export function withDatabases(
  manifest: ContainerManifest,
  databases: ReadonlyMap<string, StoredDatabase>,
): ContainerManifest {
  const before = blocksOf(manifest);
  const after = blocksOf({ databases });
  const blocks = [...before].filter((block) => !after.has(block));
  const stillUnused = manifest.unused.map((old) => ({
    ...old,
    blocks: old.blocks.filter((block) => !after.has(block)),
  }));
  const unused = [...stillUnused, { since: Date.now(), blocks }].filter((entry) => entry.blocks.length > 0);
  return { ...manifest, databases, unused };
}

export function blocksOf({ databases }: Pick<ContainerManifest, "databases">): Set<string> {
  return new Set([...databases.values()].flatMap(({ blocks }) => blocks));
}
