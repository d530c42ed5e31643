/*
 * Plays two people who take turns on one profile folder, against services that really run, and
 * checks that each sees, changes and deletes only their own copy of a model. The variable `user`
 * says whose turn it is; the token and the user's id are looked up through it at each call, so
 * assigning it is all that signing in takes. The steps build on each other: the unsent change made
 * at the start has to survive until it is pushed near the end.
 */
import { existsSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { copySample } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { BriefcaseManager } from "#backend/sync/BriefcaseManager.ts";
import { HttpHub } from "#backend/sync/hub/HttpHub.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { sampleDaxelId } from "./addSampleData.ts";
import { Rights } from "./Rights.ts";
import { ServicesUnderTest } from "./testing/ServicesUnderTest.ts";

/**
 * The root subject is in each model, so the test has something to rename without inserting it.
 */
const id = BriefcaseDb.rootSubjectId;

test("people who sign in to one profile have a copy of a model each, and never see or lose each other's changes", async () => {
  registerCoreClasses();
  const services = await ServicesUnderTest.start();
  // A token finds its user by a join with this table, so Ben needs a row before he signs in.
  services.db.write("can't add", "INSERT INTO users(id,displayName) VALUES('ben','Ben')");
  new Rights(services.db).grant("ben", sampleDaxelId, ["daxels_read", "varnixs_read", "varnixs_write"]);
  const tokens = new Map([
    ["local-user", await services.signIn()],
    ["ben", await services.signIn("ben")],
  ]);
  let user: string | undefined;
  // With nobody signed in the token is an empty string, not a failure.
  const getAccessToken = async () => tokens.get(user ?? "") ?? "";
  hostState.hubAccess = new HttpHub(`${services.origin}/hub`, getAccessToken);
  hostState.configuration = { authorizationClient: { getAccessToken, getUserId: async () => user } };
  hostState.profileDir = join(services.folder, "profile");
  // The host's state is shared by whatever runs in this process, so it is put back even when the
  // test fails.
  onTestFinished(() => {
    hostState.hubAccess = undefined;
    hostState.configuration = undefined;
    hostState.profileDir = "";
    services[Symbol.dispose]();
  });

  /** Changes the person's copy without sending it. */
  const rename = async (fileName: string, userLabel: string) => {
    const db = BriefcaseDb.open(fileName);
    // The lock has to be held before the element is updated.
    await db.locks.acquireLocks({ exclusive: id });
    withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
    db.close();
  };
  // One number for each copy that the present user can see.
  const countUnsent = async () =>
    (await BriefcaseManager.readBriefcaseStates()).map(({ changedElementCount }) => changedElementCount);

  user = "local-user";
  const varnixId = await hostState.hubAccess.createVarnix({
    daxelId: sampleDaxelId,
    varnixName: "Town hall",
    version0: copySample(),
  });
  const hers = await BriefcaseManager.downloadBriefcase({ varnixId });
  await rename(hers.fileName, "Ann's");
  // As those of older versions, which didn't note whose a copy is.
  const ownerFile = join(BriefcaseManager.getVarnixPath(varnixId), `${hers.briefcaseId}.owner`);
  rmSync(ownerFile);

  user = "ben";
  // With the note of its owner gone, her copy is still not Ben's to delete.
  await expect(BriefcaseManager.deleteBriefcase(varnixId)).rejects.toMatchObject({
    errorNumber: VarnixHubStatus.ForeignBriefcase,
  });
  const his = await BriefcaseManager.downloadBriefcase({ varnixId });
  // Older versions know one copy, and delete it with its folder.
  expect(dirname(his.fileName)).not.toBe(dirname(hers.fileName));
  // Ben's list has one copy with 0 changes; her copy with its 1 change doesn't show up in it.
  expect([await BriefcaseManager.getBriefcaseProps(varnixId), await countUnsent()]).toEqual([his, [0]]);

  user = "local-user";
  // A power failure may leave this of a file.
  for (const text of ["", "\0\0\0"]) {
    writeFileSync(ownerFile, text);
    // A damaged note must lead back to the copy she has, not to a second one without her change.
    expect(await BriefcaseManager.downloadBriefcase({ varnixId })).toEqual(hers);
  }
  user = "ben";
  await BriefcaseManager.deleteBriefcase(varnixId);
  expect([await BriefcaseManager.getBriefcaseProps(varnixId), await countUnsent()]).toEqual([undefined, []]);

  // Nobody in particular: a sign-in that has run out keeps nobody from the work.
  user = undefined;
  // The 1 proves that her change outlived Ben's copy and its deletion.
  expect([await BriefcaseManager.getBriefcaseProps(varnixId), await countUnsent()]).toEqual([hers, [1]]);
  user = "local-user";
  const db = BriefcaseDb.open(hers.fileName);
  await db.pushChanges({ description: "Name the building" });
  db.close();
  await BriefcaseManager.deleteBriefcase(varnixId);
  // The last copy takes the model's folder with it.
  expect(existsSync(BriefcaseManager.getVarnixPath(varnixId))).toBe(false);

  // Also a copy of a model that is gone.
  await BriefcaseManager.downloadBriefcase({ varnixId });
  // The hub no longer knows the model, and deleting the local copy has to work nonetheless.
  rmSync(join(services.folder, "hub", varnixId), { recursive: true });
  await BriefcaseManager.deleteBriefcase(varnixId);
  expect(await BriefcaseManager.getBriefcaseProps(varnixId)).toBeUndefined();
});
