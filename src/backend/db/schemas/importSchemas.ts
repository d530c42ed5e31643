import { schemaLockId } from "#backend/db/access/LockControl.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { readSchemaFiles } from "#backend/sqlite/entosql/readSchemaFiles.ts";
import { BackendLoggerCategory } from "#backend/state/BackendLoggerCategory.ts";
import { hostState } from "#backend/state/hostState.ts";
import { LockState } from "#common/element/LockState.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { EntoVersion } from "#schema/EntoVersion.ts";
import type { ClassProps, SchemaProps } from "#schema/json/SchemaProps.ts";
import { SchemaSync } from "./SchemaSync.ts";

/** Throws when schemas may not be imported now. */
export function assertCanImportSchemas(db: VarnixDb): void {
  if (!db.isBriefcaseDb()) return;
  const { nativeDb } = db;
  const refuse = (reason: string) => {
    throw new VarnixError(VarnixStatus.BadRequest, `Cannot import schemas ${reason}`);
  };
  if (nativeDb.txns.isReplaying) refuse("while rebasing");
  if (db.txns.isIndirectChanges) refuse("while in an indirect change scope");
  if (!hostState.configuration?.useSemanticRebase) return;
  if (nativeDb.hasUnsavedChanges()) refuse("with unsaved changes when useSemanticRebase flag is on");
  if (nativeDb.isSchemaSyncEnabled) refuse("when schema sync is enabled and also useSemanticRebase flag is on");
}

/**
 * Imports the schemas of files, all of them or none, and saves them. Where other changes wait to be saved, they wait
 * with these. The copies of a model that share their schemas get them too.
 */
export async function importSchemas(db: VarnixDb, fileNames: readonly string[]): Promise<void> {
  if (fileNames.length === 0) return;
  assertCanImportSchemas(db);
  await acquireLock(db);
  const importFiles = () => {
    const schemas = readSchemaFiles(fileNames, (name) => db.tryGetSchemaProps(name));
    for (const schema of schemas) warnOfLeftOut(schema, db.tryGetSchemaProps(schema.name));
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
  };
  if (db.nativeDb.isSchemaSyncEnabled) await SchemaSync.withSharedSchemas(db, importFiles);
  else importFiles();
}

/**
 * Where a pull imports local schemas again, others can import theirs at the same time. Only those who need the schemas to
 * stay as they are have to wait.
 */
async function acquireLock({ locks, nativeDb }: VarnixDb): Promise<void> {
  try {
    if (!hostState.configuration?.useSemanticRebase) await locks.acquireSchemaLock();
    else await locks.reacquireLocks(new Map([[schemaLockId, LockState.Shared]]));
  } catch (error) {
    // The lock of earlier imports got lost, and others have imported schemas too. A pull may need these before it can bring
    // both together.
    const hasSchemas = nativeDb.txns.store.readAll(false).some(({ type }) => type === "Schema");
    if (!hasSchemas || !VarnixError.isError(error, VarnixHubStatus.PullIsRequired)) throw error;
  }
}

/**
 * A schema that the file has in the same version is left alone. Without this warning, people who have changed it would look
 * for the fault elsewhere.
 */
function warnOfLeftOut({ name, version, items = {} }: SchemaProps, known: SchemaProps | undefined): void {
  if (!known || EntoVersion.fromString(version).compare(EntoVersion.fromString(known.version)) !== 0) return;
  const names = new Set(listMembers(known.items));
  const news = listMembers(items).filter((member) => !names.has(member));
  if (news.length === 0) return;
  const message = `${name} ${version} is in the file already, without ${news.join(", ")}: give what has changed a higher version`;
  Logger.logWarning(BackendLoggerCategory.VarnixDb, message);
}

/** All items, and the properties of classes as "Class.Property". */
function listMembers(items: SchemaProps["items"] = {}): string[] {
  return Object.entries(items).flatMap(([name, { properties = [] }]: [string, ClassProps]) => [
    name,
    ...properties.map((property) => `${name}.${property.name}`),
  ]);
}
