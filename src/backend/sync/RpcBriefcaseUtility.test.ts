/*
 * Opens a shared model by its ids and checks that calls share one open, and that changes are
 * pulled only where a request needs them. One briefcase pushes changesets, and the utility
 * downloads and opens another copy of the same model, which has to follow.
 */
import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { hostState } from "#backend/state/hostState.ts";
import { RpcPendingResponse } from "#common/rpc/RpcControlResponse.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { RpcBriefcaseUtility, SyncMode } from "./RpcBriefcaseUtility.ts";
import { SharedSample } from "./testing/SharedSample.ts";

test("a model that takes long to open is opened once, and brought to the changeset that is wanted", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create({ usesLocks: false });
  const ann = await shared.openBriefcase("Ann");
  const push = async (name: string) => {
    withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
    await ann.pushChanges({ description: name });
  };
  await push("first");
  hostState.profileDir = join(shared.folder, "Ben");
  mkdirSync(hostState.profileDir);
  const open = (index?: number) => {
    const { varnixId } = shared;
    const tokenProps = { varnixId, daxelId: ann.daxelId, ...(index !== undefined && { changeset: { index } }) };
    return { tokenProps, syncMode: SyncMode.PullAndPush };
  };
  // The timeout ends only the wait. The open stays under way in the utility's map, and the calls
  // below have the same key, so they join it if it hasn't finished.
  await expect(RpcBriefcaseUtility.openWithTimeout(open(), 0)).rejects.toBeInstanceOf(RpcPendingResponse);
  const [ben, again] = await Promise.all([1, 2].map(() => RpcBriefcaseUtility.openBriefcase(open())));
  onTestFinished(() => ben.close());
  expect(again).toBe(ben);
  const indexes = [ben.changeset.index];
  await push("second");
  // Index 1 isn't above the current 1, so nothing is pulled. Without an index the latest is
  // pulled, which gives 2.
  for (const wanted of [1, undefined])
    indexes.push((await RpcBriefcaseUtility.openWithTimeout(open(wanted), 60_000)).changeset?.index);
  expect(indexes).toEqual([1, 1, 2]);
});
