import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { VarnixHost } from "#backend/host/VarnixHost.ts";
import { createSampleModel } from "#backend/sample/createSampleModel.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { BriefcaseManager } from "#backend/sync/BriefcaseManager.ts";
import { getHub } from "#backend/sync/getHub.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** A second host with a profile of its own on the same machine. It runs in the test's process and has no page. */
export class Colleague {
  private db: BriefcaseDb | undefined;

  async start(cacheDir: string): Promise<void> {
    await VarnixHost.startup({ cacheDir, profileName: "colleague" });
  }

  /** Puts the sample building where others find it. */
  async shareSample(): Promise<GuidString> {
    const version0 = join(VarnixHost.profileDir, "sample.qvf");
    createSampleModel(version0);
    const varnixId = await getHub().createVarnix({ daxelId: Guid.createValue(), varnixName: "Building", version0 });
    const { fileName } = await BriefcaseManager.downloadBriefcase({ varnixId, alias: "Colleague" });
    this.db = BriefcaseDb.open(fileName);
    return varnixId;
  }

  /** Begins to change an element, the root subject unless given, and returns what ends it without a change. */
  async lock(id: Id64String = BriefcaseDb.rootSubjectId): Promise<() => Promise<void>> {
    const { locks } = this.sharedDb;
    await locks.acquireLocks({ exclusive: id });
    return () => locks.abandonAllLocks();
  }

  private get sharedDb(): BriefcaseDb {
    return expectDefined(this.db, "shareSample is due first");
  }

  /** Gives the root subject a label, and pushes that. Returns the size of the changeset. */
  async pushLabel(userLabel: string): Promise<number> {
    const db = this.sharedDb;
    const id = BriefcaseDb.rootSubjectId;
    await db.locks.acquireLocks({ exclusive: id });
    withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
    await db.pushChanges({ description: userLabel });
    return (await getHub().getLatestChangeset(db)).size;
  }

  /** Adds a class of columns to the schema of the sample, and pushes that. */
  async pushClass(name: string): Promise<void> {
    const db = this.sharedDb;
    const schema = expectDefined(db.tryGetSchemaProps("SampleBuilding"));
    const file = join(VarnixHost.profileDir, "schema.json");
    const [read, write, minor] = schema.version.split(".").map(Number);
    const items = { ...schema.items, [name]: { schemaItemType: "EntityClass", baseClass: "SampleBuilding.Column" } };
    await writeFile(file, JSON.stringify({ ...schema, version: `${read}.${write}.${minor + 1}`, items }));
    await db.importSchemas([file]);
    await db.pushChanges({ description: name });
  }

  async end(): Promise<void> {
    await VarnixHost.shutdown();
  }
}
