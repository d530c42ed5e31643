import { existsSync, mkdirSync, realpathSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import type { SnapshotFileNameResolver } from "#backend/state/hostState.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { DomainOptions } from "#common/element/upgradeOptions.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Logger } from "#core/logging/Logger.ts";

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

/** The sample is the host's own: it is created when first opened, and upgraded by a newer host. */
function prepareSample(path: string): void {
  if (!existsSync(path)) {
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
