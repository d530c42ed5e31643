import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { UtilityProcess } from "#shell/UtilityProcess.ts";

/** A process in which the backend runs what mustn't harm itself. */
export class ProfileSandbox {
  readonly sandboxId: GuidString;
  /** Where it listens for the backend, which others can't reach. */
  readonly sandboxInternalPort: string;
  readonly process: UtilityProcess;

  private constructor(file: string, folder: string) {
    this.sandboxId = Guid.createValue();
    const isWindows = process.platform === "win32";
    this.sandboxInternalPort = isWindows ? `\\\\.\\pipe\\lumaro-${this.sandboxId}` : join(folder, "port");
    this.process = new UtilityProcess(file, { args: [this.sandboxInternalPort] });
    this.process.onExit.addOnce(() => rmSync(folder, { recursive: true, force: true }));
  }

  /** Resolves when the process listens. */
  static async create(file: string): Promise<ProfileSandbox> {
    const sandbox = new ProfileSandbox(file, mkdtempSync(join(tmpdir(), "sandbox-")));
    await new Promise((resolve, reject) => {
      sandbox.process.onMessage.addOnce(resolve);
      sandbox.process.onExit.addOnce((code) => reject(new Error(`The sandbox has ended at its start, with ${code}`)));
    });
    return sandbox;
  }
}
