import { existsSync, readdirSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Id64String } from "#core/ids/Id64.ts";
import { type InstancePatch, TxnArchive } from "#native/VarnixNative.ts";
import { deleteFolderAndContents, deleteFolderIfEmpty } from "./deleteFolders.ts";

// While a pull merges other schemas, the local transactions of a briefcase are kept in files beside it, a folder for each.

/** As much of an open briefcase as tells where its folders are. */
interface RebasingBriefcase {
  readonly pathName: string;
  readonly briefcaseId: number;
}

const REBASING_FOLDER = ".rebasing";
const txnsFolder = "txns";

function rebasingFolderOf(pathName: string, briefcaseId: number): string {
  return join(dirname(pathName), REBASING_FOLDER, String(briefcaseId));
}

/** The folder that has one for each transaction. */
export function getBasePathForSemanticRebaseLocalFiles({ pathName, briefcaseId }: RebasingBriefcase): string {
  return join(rebasingFolderOf(pathName, briefcaseId), txnsFolder);
}

export function openTxnArchive(db: RebasingBriefcase): TxnArchive {
  return new TxnArchive(getBasePathForSemanticRebaseLocalFiles(db));
}

/** The files of the schemas that a transaction has imported. Throws when it has imported none. */
export function getSchemasForTxn(db: RebasingBriefcase, txnId: Id64String): string[] {
  return openTxnArchive(db).findSchemaFiles(txnId);
}

/** What a transaction has done to instances, one after the other. */
export async function* getChangedInstancesDataForTxn(
  db: RebasingBriefcase,
  txnId: Id64String,
): AsyncGenerator<InstancePatch, void> {
  yield* openTxnArchive(db).readPatches(txnId);
}

export function deleteTxnSchemaFolder(db: RebasingBriefcase, txnId: Id64String): void {
  deletePart(openTxnArchive(db).schemasFolderOf(txnId));
}

export function deleteTxnDataFolder(db: RebasingBriefcase, txnId: Id64String): void {
  deletePart(openTxnArchive(db).dataFolderOf(txnId));
}

/** Deletes one of a transaction's folders, and the transaction's own folder with the last of them. */
function deletePart(folder: string): void {
  if (!existsSync(folder)) return;
  deleteFolderAndContents(folder);
  deleteFolderIfEmpty(dirname(folder));
}

/** Deletes the folders of a rebase. With `checkIfEmpty`, they stay while there is one of a transaction. */
export function deleteRebaseFolders(db: RebasingBriefcase, checkIfEmpty = false): void {
  const txns = getBasePathForSemanticRebaseLocalFiles(db);
  if (checkIfEmpty && existsSync(txns) && readdirSync(txns).length > 0) return;
  cleanupRebaseFolders(db.pathName, db.briefcaseId);
}

/** Deletes the folders of a briefcase that needn't be open. */
export function cleanupRebaseFolders(pathName: string, briefcaseId: number): void {
  const folder = rebasingFolderOf(pathName, briefcaseId);
  if (!existsSync(folder)) return;
  deleteFolderAndContents(folder);
  deleteFolderIfEmpty(dirname(folder));
}
