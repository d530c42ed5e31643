import { createHash, randomUUID } from "node:crypto";
import { createReadStream } from "node:fs";
import { copyFile, mkdir, readdir, rename, rm, rmdir, stat, writeFile } from "node:fs/promises";
import { dirname, extname, join, relative, sep } from "node:path";
import { pipeline } from "node:stream/promises";
import { LogCategory } from "#common/host/LogCategory.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { isRecord } from "#core/json/isRecord.ts";
import { Logger } from "#core/logging/Logger.ts";

/** Files of an app that other programs may hold open, by the end of their names. They are moved aside, not written over. */
export interface IncrementalUpdatePolicy {
  /** In lower case, each with its dot. */
  readonly protectedExtensions: ReadonlySet<string>;
}

interface FoundFile {
  readonly absolute: string;
  /** To the folder that was searched. */
  readonly relative: string;
  readonly size: number;
}

/** What a merge has done so far. */
interface MergeChanges {
  readonly quarantined: { readonly original: string; readonly quarantinePath: string }[];
  readonly createdFiles: string[];
  readonly createdDirs: string[];
}

/** Both belong to the merge, not to the app. */
const REMOVED_FILES_DIR = ".removed";
const IN_PROGRESS_MARKER = ".updating";

const defaultProtectedExtensions = [".dll", ".exe", ".node"];

/** Returns how an app wants its folder updated on Windows; `undefined` when the whole folder is to be replaced. */
export function resolveIncrementalUpdatePolicy(appConfig: object): IncrementalUpdatePolicy | undefined {
  const { windows } = appConfig as { readonly windows?: unknown };
  const wish = isRecord(windows) ? windows.incrementalUpdates : undefined;
  if (wish !== true && !isRecord(wish)) return undefined;
  const listed = isRecord(wish) && Array.isArray(wish.protectedExtensions) ? wish.protectedExtensions.map(String) : [];
  const extensions = listed.length > 0 ? listed : defaultProtectedExtensions;
  const normalize = (extension: string) => extension.toLowerCase().replace(/^\.?/, ".");
  return { protectedExtensions: new Set(extensions.map(normalize)) };
}

/**
 * Brings a folder in line with another one. Files that are the same stay as they are, for programs that hold them open. When
 * it fails, the folder is as before.
 */
export async function syncDirectoryPreservingIdentity(
  source: string,
  target: string,
  { protectedExtensions }: IncrementalUpdatePolicy,
): Promise<void> {
  const removedFiles = join(target, REMOVED_FILES_DIR);
  const marker = join(target, IN_PROGRESS_MARKER);
  // What could not be removed the last time may be free by now.
  await rm(removedFiles, { recursive: true, force: true }).catch(() => {});
  const changes: MergeChanges = { quarantined: [], createdFiles: [], createdDirs: [] };
  const [wanted, present] = await Promise.all([collectFiles(source), collectFiles(target)]);
  const presentByName = new Map(present.map((file) => [file.relative, file]));
  try {
    await writeFile(marker, "");
    // Obsolete files go first: a new file may have the same name in another letter case, or a new folder the same name.
    const names = new Set(wanted.map((file) => file.relative));
    const gone = present.filter((file) => !names.has(file.relative));
    for (const file of gone) await quarantine(file, removedFiles, changes);
    await pruneEmptyDirs(
      gone.map(({ absolute }) => dirname(absolute)),
      target,
    );
    for (const file of wanted) {
      const old = presentByName.get(file.relative);
      if (old && (await areEqual(file, old))) continue;
      if (old) await quarantine(old, removedFiles, changes);
      const path = join(target, file.relative);
      const created = await mkdir(dirname(path), { recursive: true });
      if (created) changes.createdDirs.push(dirname(path));
      changes.createdFiles.push(path);
      await copyFile(file.absolute, path);
    }
  } catch (error) {
    await undoMergeChanges(changes, target);
    throw error;
  } finally {
    await rm(marker, { force: true });
  }
  const isProtected = ({ original }: { original: string }) => protectedExtensions.has(extname(original).toLowerCase());
  // Running programs go on with protected files, which the next update removes.
  for (const file of changes.quarantined)
    if (!isProtected(file)) await rm(file.quarantinePath, { force: true }).catch(() => {});
  await rmdir(removedFiles).catch(() => {});
}

/** Lists the plain files of a folder, those in its folders too. A folder that isn't there has none. */
export async function collectFiles(root: string, folder = root): Promise<FoundFile[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return [];
    throw error;
  });
  const found = entries.map(async (entry): Promise<FoundFile[]> => {
    const absolute = join(folder, entry.name);
    const path = relative(root, absolute);
    if (entry.isDirectory()) return path === REMOVED_FILES_DIR ? [] : collectFiles(root, absolute);
    if (!entry.isFile() || path === IN_PROGRESS_MARKER) return [];
    return [{ absolute, relative: path, size: (await stat(absolute)).size }];
  });
  return (await Promise.all(found)).flat();
}

/** Removes folders that are empty, and those above them that get empty by that, but not the root. */
export async function pruneEmptyDirs(dirs: readonly string[], root: string): Promise<void> {
  const visited = new Set<string>();
  for (const dir of dirs)
    for (let current = dir; current.startsWith(root + sep) && !visited.has(current); current = dirname(current)) {
      visited.add(current);
      try {
        await rmdir(current);
      } catch {
        // It isn't empty, or somebody holds on to it.
        break;
      }
    }
}

async function undoMergeChanges({ quarantined, createdFiles, createdDirs }: MergeChanges, root: string): Promise<void> {
  const logFailure = (message: string) => (error: unknown) =>
    Logger.logError(LogCategory.Common, message, { error: CorvaneError.getErrorMessage(error) });
  // A new file may stand in place of an old one.
  await Promise.all(
    createdFiles.map((path) =>
      rm(path, { force: true }).catch(logFailure(`Failed to remove '${path}' after a failed update`)),
    ),
  );
  await pruneEmptyDirs(createdDirs, root);
  await Promise.all(
    quarantined.map(({ original, quarantinePath }) =>
      mkdir(dirname(original), { recursive: true })
        .then(() => rename(quarantinePath, original))
        .catch(logFailure(`Failed to restore '${original}' after a failed update`)),
    ),
  );
  await pruneEmptyDirs([join(root, REMOVED_FILES_DIR)], root);
}

async function quarantine({ absolute }: FoundFile, folder: string, changes: MergeChanges): Promise<void> {
  await mkdir(folder, { recursive: true });
  const quarantinePath = join(folder, randomUUID());
  await rename(absolute, quarantinePath);
  changes.quarantined.push({ original: absolute, quarantinePath });
}

async function areEqual(first: FoundFile, second: FoundFile): Promise<boolean> {
  if (first.size !== second.size) return false;
  const [firstHash, secondHash] = await Promise.all([hashFile(first.absolute), hashFile(second.absolute)]);
  return firstHash === secondHash;
}

async function hashFile(path: string): Promise<string> {
  const hash = createHash("sha256");
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}
