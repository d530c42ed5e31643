import type { StateDb } from "#backend/sqlite/StateDb.ts";
import { Logger } from "#core/logging/Logger.ts";
import { sampleDaxelId, sampleUserId } from "./addSampleData.ts";
import { logCategory, type ServiceUser } from "./createRequestListener.ts";
import type { Models } from "./Models.ts";
import { withNewFile } from "./modelFiles.ts";

/** After this time, the process that was making the building has died. */
const patienceMs = 60_000;

/** The sample building in the sample project. It takes a second to make, and is made once: people may delete it. */
export class SampleModel {
  private readonly db: StateDb;
  private readonly models: Models;
  private readonly workFolder: string;
  private making: Promise<void> | undefined;

  constructor(db: StateDb, models: Models, workFolder: string) {
    this.db = db;
    this.models = models;
    this.workFolder = workFolder;
  }

  /** Resolves when the building is there, unless another process is still at it. A failure is only logged. */
  ensure(): Promise<void> {
    this.making ??= this.make().catch((error: unknown) => {
      Logger.logError(logCategory, error);
      // The next one who asks tries again.
      this.making = undefined;
      this.note("0");
    });
    return this.making;
  }

  private async make(): Promise<void> {
    if (!this.claim()) return;
    const [{ createSampleModel }, { saveSamplePicture }] = await Promise.all([
      import("#backend/sample/createSampleModel.ts"),
      import("#backend/sample/saveSamplePicture.ts"),
    ]);
    const user: ServiceUser = { id: sampleUserId, displayName: "Local User" };
    const description = "An office building of four storeys";
    await withNewFile(this.workFolder, async (version0) => {
      createSampleModel(version0);
      saveSamplePicture(version0);
      const props = { daxelId: sampleDaxelId, varnixName: "Sample Building", description, version0 };
      await this.models.create(user, props);
    });
    this.note("done");
  }

  /** Whether this process is the one that makes it. */
  private claim(): boolean {
    return this.db.transact(() => {
      const state = this.db.readRow("SELECT value FROM state WHERE name='sample'")?.[0];
      if (state === "done" || Date.now() - Number(state ?? 0) < patienceMs) return false;
      this.note(String(Date.now()));
      return true;
    });
  }

  private note(state: string): void {
    this.db.write("can't note the sample", "INSERT OR REPLACE INTO state(name,value) VALUES('sample',?)", state);
  }
}
