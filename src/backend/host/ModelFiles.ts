import { existsSync, mkdirSync, realpathSync, renameSync, rmSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import { createSampleModel, removeUnfinishedSamples } from "#backend/sample/createSampleModel.ts";
import type { SnapshotFileNameResolver } from "#backend/state/hostState.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { DomainOptions } from "#common/element/upgradeOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Logger } from "#core/logging/Logger.ts";
import { dbResultOf } from "#native/sqlite/errors.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";

/** The model files that pages may open: those in one folder, which they name by their names there. */
export class ModelFiles implements SnapshotFileNameResolver {
  private readonly folder: string;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.folder = realpathSync(folder);
  }

  tryResolveFileName(name: string): string | undefined {
    const path = resolve(this.folder, name);
    if (path === join(this.folder, sampleModelName)) prepareSample(path);
    try {
      const target = realpathSync(path);
      // A link may lead out of the folder.
      return target.startsWith(join(this.folder, sep)) ? target : undefined;
    } catch {
      return undefined;
    }
  }
}

/** The sample is the host's own: it is created when first opened, or when it is damaged, and upgraded by a newer host. */
function prepareSample(path: string): void {
  if (existsSync(path) && isDamaged(path)) {
    Logger.logWarning(LogCategory.Backend, "The sample model is damaged, and made anew", { kept: `${path}.damaged` });
    renameSync(path, `${path}.damaged`);
    // The log of the old file would be written to the new one.
    for (const suffix of ["-wal", "-shm", "-journal"]) rmSync(path + suffix, { force: true });
  }
  if (!existsSync(path)) {
    removeUnfinishedSamples(path);
    createSampleModel(path);
    return;
  }
  try {
    const upgrade = { domain: DomainOptions.Upgrade, schemaLockHeld: true };
    StandaloneDb.openFile(path, OpenMode.ReadWrite, { upgrade }).close();
  } catch (error) {
    // Opening it reports what is wrong, or the file can be read as it is.
    Logger.logWarning(LogCategory.Backend, `The sample model can't be upgraded: ${error}`);
  }
}

function isDamaged(path: string): boolean {
  try {
    const connection = new SqliteConnection(path, { readonly: true });
    try {
      return connection.readRow("PRAGMA quick_check(1)")?.[0] !== "ok";
    } finally {
      connection.close();
    }
  } catch (error) {
    const result = dbResultOf(error);
    return result === DbResult.QO_SQLITE_CORRUPT || result === DbResult.QO_SQLITE_NOTADB;
  }
}
