import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/VarnixStatus.ts";
import { readSchemaFile } from "./readSchemaFile.ts";

/** Throws when schemas may not be imported now. */
export function assertCanImportSchemas(db: VarnixDb): void {
  if (!db.isBriefcaseDb()) return;
  const refuse = (reason: string) => {
    throw new VarnixError(VarnixStatus.BadRequest, `Cannot import schemas while ${reason}`);
  };
  if (db.nativeDb.txns.isReplaying) refuse("rebasing");
  if (db.txns.isIndirectChanges) refuse("in an indirect change scope");
}

/**
 * Imports the schemas of files, all of them or none, and saves them. Where other changes wait to be saved, they wait
 * with these.
 */
export function importSchemas(db: VarnixDb, fileNames: readonly string[]): void {
  if (fileNames.length === 0) return;
  assertCanImportSchemas(db);
  const schemas = fileNames.map(readSchemaFile);
  const { nativeDb } = db;
  const hadChanges = nativeDb.hasUnsavedChanges();
  // Statements that are open keep the tables as they are.
  db.clearCaches();
  try {
    nativeDb.importSchemas(schemas);
    if (!hadChanges) db.saveSchemaChanges("imported schemas");
  } catch (error) {
    if (!hadChanges) nativeDb.abandonChanges();
    throw error;
  } finally {
    db.clearCaches();
  }
}
