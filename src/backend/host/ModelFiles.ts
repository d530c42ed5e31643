import { existsSync, mkdirSync, realpathSync } from "node:fs";
import { join, resolve, sep } from "node:path";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { sampleModelName } from "#common/host/sampleModelName.ts";
import type { SnapshotFileNameResolver } from "./hostState.ts";

/** The model files that pages may open: those in one folder, which they name by their names there. */
export class ModelFiles implements SnapshotFileNameResolver {
  private readonly folder: string;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    this.folder = realpathSync(folder);
  }

  tryResolveFileName(name: string): string | undefined {
    const path = resolve(this.folder, name);
    // It is made when somebody first asks for it.
    if (path === join(this.folder, sampleModelName) && !existsSync(path)) createSampleModel(path);
    try {
      const target = realpathSync(path);
      // A link may lead out of the folder.
      return target.startsWith(join(this.folder, sep)) ? target : undefined;
    } catch {
      return undefined;
    }
  }
}
