import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";

/** Where the hosts of a test keep their data and logs. Several profiles can share one. */
export class HostFolder {
  readonly path = mkdtempSync(join(tmpdir(), "lumaro-"));

  /** Makes hosts and commands run as under end-to-end tests, with all their files in this folder. */
  get env(): NodeJS.ProcessEnv {
    return {
      ...process.env,
      LUMARO_IN_E2E_TESTS: "1",
      LUMARO_IN_E2E_TESTS_TEMP_DIR: this.path,
      XDG_STATE_HOME: join(this.path, "state"),
      XDG_RUNTIME_DIR: undefined,
      TMPDIR: this.path,
      VRNX_URL_PREFIX: undefined,
    };
  }

  /** Where the browser of a profile keeps its data. */
  getSessionFolder(profile: string): string {
    return join(this.path, "v99", "profiles", profile);
  }

  [Symbol.dispose](): void {
    rmSync(this.path, { recursive: true, force: true, maxRetries: 3 });
  }
}
