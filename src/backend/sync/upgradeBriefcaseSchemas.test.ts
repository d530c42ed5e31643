/*
 * Takes one closed briefcase file through an upgrade that is needless, blocked by another's lock,
 * carried out and impossible, in an order that matters because the steps share the file and the
 * hub's locks.
 */
import { DatabaseSync } from "node:sqlite";
import { expect, onTestFinished, test } from "vitest";
import { schemaLockId } from "#backend/db/access/LockControl.ts";
import { LockState } from "#common/element/LockState.ts";
import { SchemaState } from "#common/element/SchemaState.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { SharedSample } from "./testing/SharedSample.ts";
import { upgradeBriefcaseSchemas } from "./upgradeBriefcaseSchemas.ts";

test("a shared model with older schemas is upgraded by whoever has the lock of these", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const { hub, varnixId } = shared;
  const ann = await shared.openBriefcase("Ann");
  ann.close();
  const ben = { varnixId, briefcaseId: await hub.acquireNewBriefcaseId({ varnixId, alias: "Ben" }) };
  const lockForBen = () =>
    hub.acquireLocks({ ...ben, changeset: { id: "", index: 0 } }, new Map([[schemaLockId, LockState.Exclusive]]));
  const upgrade = () => upgradeBriefcaseSchemas(ann.pathName);
  const change = (sql: string) => {
    // `using` closes the file when the function returns, before the next step opens it.
    using file = new DatabaseSync(ann.pathName);
    file.exec(sql);
  };
  expect(await upgrade()).toBe(SchemaState.UpToDate);

  change("UPDATE ento_Schema SET VersionMajor=0, Json=json_set(Json,'$.version','00.00.00') WHERE Name='Generic'");
  await lockForBen();
  await expect(upgrade()).rejects.toThrow("The schemas of the model are locked by Ben");
  // The lock is requested before the file is opened for upgrading, so the refusal left the schemas
  // old.
  expect(() => BriefcaseDb.open(ann.pathName)).toThrow("has to be upgraded");
  await hub.abandonAllLocks(ben);
  expect(await upgrade()).toBe(SchemaState.UpToDate);
  BriefcaseDb.open(ann.pathName).close();
  // The upgrade doesn't release the schema lock, so Ben is refused now.
  await expect(lockForBen()).rejects.toThrow("locked by Ann");

  // The first, plain opening finds this state, and it is returned without asking for the lock.
  change("UPDATE ento_Schema SET VersionMajor=9 WHERE Name='Generic'");
  expect(await upgrade()).toBe(SchemaState.TooNew);
});
