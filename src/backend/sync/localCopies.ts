import { randomUUID } from "node:crypto";
import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { deleteFolderAndContents } from "./deleteFolders.ts";

/** A briefcase of a person who signs in here. */
export interface LocalCopy {
  readonly briefcaseId: number;
  readonly fileName: string;
  /** The id of the person who has downloaded it. Unknown for those of older versions, and where nobody signs in. */
  readonly userId: string | undefined;
}

export const briefcaseExtension = ".qvf";
/** The extension of a briefcase that isn't complete yet. */
export const unfinishedExtension = ".new";

/** The briefcases that are being deleted, by the paths of their files. The hub may take long to take their locks back. */
export const removals = new Map<string, Promise<void>>();

/** The files in a folder with an extension. There may be no such folder. */
export function listCopies(folder: string, extension = briefcaseExtension): LocalCopy[] {
  const names = existsSync(folder) ? readdirSync(folder) : [];
  return names
    .filter((name) => name.endsWith(extension))
    .map((name) => {
      const briefcaseId = Number(basename(name, extension));
      return { briefcaseId, fileName: join(folder, name), userId: readOwner(folder, briefcaseId) };
    });
}

/**
 * Finds the copy of a person; one of an unknown person will do. People who haven't signed in get the copy that was changed
 * last.
 */
export function findCopy(folder: string, userId: string | undefined): LocalCopy | undefined {
  if (userId !== undefined) {
    const copies = [folderOfPerson(folder, userId), folder].flatMap((path) => listCopies(path));
    return copies.find((copy) => copy.userId === userId) ?? copies.find((copy) => copy.userId === undefined);
  }
  const copies = listFolders(folder).flatMap((path) => listCopies(path));
  if (copies.length < 2) return copies[0];
  const times = new Map(copies.map((copy) => [copy, statSync(copy.fileName).mtimeMs]));
  return copies.reduce((a, b) => ((times.get(b) ?? 0) > (times.get(a) ?? 0) ? b : a));
}

/**
 * Returns where a person's next copy of a model belongs: in the folder of the model, or beside it when somebody else has a copy
 * there. Older versions know one copy of each model, and delete it with the whole folder.
 */
export function chooseFolder(folder: string, userId: string | undefined): string {
  return userId !== undefined && isUsed(folder) ? folderOfPerson(folder, userId) : folder;
}

function folderOfPerson(folder: string, userId: string): string {
  return `${folder}.${encodeURIComponent(userId)}`;
}

/** The folder of a model, and those of further people beside it. */
function listFolders(folder: string): string[] {
  const [parent, name] = [dirname(folder), basename(folder)];
  const names = existsSync(parent) ? readdirSync(parent) : [];
  return names.filter((other) => other === name || other.startsWith(`${name}.`)).map((other) => join(parent, other));
}

/** The ids of all models of which people have copies in this folder. */
export function listModels(modelDir: string): GuidString[] {
  const names = existsSync(modelDir) ? readdirSync(modelDir) : [];
  return [...new Set(names.map((name) => name.split(".")[0]))].filter(Guid.isGuid);
}

/** Notes whose a briefcase is, in a file beside it: the briefcase itself may get damaged. */
export function noteOwner(folder: string, briefcaseId: number, userId: string | undefined): void {
  if (userId !== undefined) writeFileSync(ownerFileOf(folder, briefcaseId), userId);
}

/**
 * Returns the id of a person's request for a new briefcase: the same one until `forgetRequest` is called. The hub may have given
 * the briefcase already, and the answer got lost.
 */
export function noteRequest(folder: string, userId: string | undefined): string {
  const path = requestFileOf(folder, userId);
  const known = existsSync(path) && readFileSync(path, "utf8");
  if (known) return known;
  const requestId = randomUUID();
  writeFileSync(path, requestId);
  return requestId;
}

/** Call it when the briefcase has a file. */
export function forgetRequest(folder: string, userId: string | undefined): void {
  rmSync(requestFileOf(folder, userId), { force: true });
}

function requestFileOf(folder: string, userId = ""): string {
  return join(folder, `request-${encodeURIComponent(userId)}`);
}

/** Deletes all files of a briefcase. */
export function deleteCopy(folder: string, briefcaseId: number): void {
  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    if (name.startsWith(`${briefcaseId}.`)) rmSync(path, { recursive: true, force: true });
    // Stashes and unfinished merges have a folder for each briefcase.
    else if (name.startsWith(".")) rmSync(join(path, String(briefcaseId)), { recursive: true, force: true });
  }
}

/** Deletes a folder in which nobody has a copy any more. */
export function deleteUnusedFolder(folder: string): void {
  if (!isUsed(folder)) deleteFolderAndContents(folder);
}

function isUsed(folder: string): boolean {
  return [briefcaseExtension, unfinishedExtension].some((extension) => listCopies(folder, extension).length > 0);
}

function ownerFileOf(folder: string, briefcaseId: number): string {
  return join(folder, `${briefcaseId}.owner`);
}

/** `undefined` when nobody has noted it, or a power failure has left a file without text. */
export function readOwner(folder: string, briefcaseId: number): string | undefined {
  const path = ownerFileOf(folder, briefcaseId);
  const userId = existsSync(path) ? readFileSync(path, "utf8") : "";
  return userId === "" || userId.includes("\0") ? undefined : userId;
}
