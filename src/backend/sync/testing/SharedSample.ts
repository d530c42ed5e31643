import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { copySample } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import type { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { openBriefcase } from "./openBriefcase.ts";

/** The sample building on a hub, with a briefcase for each of several profiles. */
export class SharedSample {
  readonly folder = mkdtempSync(join(tmpdir(), "shared-"));
  readonly hub = new FolderHub(join(this.folder, "hub"), "Ann");
  varnixId: GuidString = "";
  private readonly open: BriefcaseDb[] = [];

  /** `version0` is another model file to begin with. */
  async create({ usesLocks = true, version0 = "" } = {}): Promise<void> {
    hostState.hubAccess = this.hub;
    const props = {
      daxelId: Guid.createValue(),
      varnixName: "Building",
      version0: version0 || copySample(),
      usesLocks,
    };
    this.varnixId = await this.hub.createVarnix(props);
  }

  /** Opens the briefcase of a profile. */
  async openBriefcase(profile: string): Promise<BriefcaseDb> {
    const db = await openBriefcase(this.folder, this.varnixId, profile);
    this.open.push(db);
    return db;
  }

  dispose(): void {
    for (const db of this.open) db.close();
    this.hub.close();
    hostState.hubAccess = undefined;
    hostState.profileDir = "";
    rmSync(this.folder, { recursive: true });
  }
}
