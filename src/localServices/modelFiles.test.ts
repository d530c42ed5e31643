/*
 * Checks that a model copied from a hub holds just what had been pushed up to the changeset asked
 * for, and that a new model can take over part of another's history and go on. Each test gets a
 * fresh shared sample. Names of subjects serve as marks: push adds them, and listPushed reads back
 * which of them a file contains.
 */
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { FolderHub } from "#backend/sync/hub/FolderHub.ts";
import { SnapshotDb } from "#backend/sync/SnapshotDb.ts";
import { SharedSample } from "#backend/sync/testing/SharedSample.ts";
import { Guid } from "#core/ids/Guid.ts";
import { copyModel } from "./modelFiles.ts";

const shared = new SharedSample();
beforeEach(() => shared.create({ usesLocks: false }));
afterEach(() => shared.dispose());

/**
 * Makes one changeset per name, in order, so after "first" and "second" their indices are 1 and 2.
 */
async function push(db: BriefcaseDb, ...names: string[]): Promise<void> {
  for (const name of names) {
    withEditTxn(db, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
    await db.pushChanges({ description: name });
  }
}

/**
 * Looks for these two names only; a "third" wouldn't show up. Rows have one column, so flattening
 * gives a plain list.
 */
async function listPushed(db: VarnixDb): Promise<unknown[]> {
  const sql = "SELECT CodeValue FROM fundo.Subject WHERE CodeValue IN ('first','second') ORDER BY CodeValue";
  return (await db.createQueryReader(sql).toArray()).flat();
}

test("a copied model is as it was after the changeset that is asked for", async () => {
  await push(await shared.openBriefcase("Ann"), "first", "second");
  const copyAndList = async (name: string, changeset?: { readonly index: number }) => {
    const path = join(shared.folder, name);
    await copyModel(shared.hub, shared.varnixId, changeset, path);
    const db = SnapshotDb.openFile(path);
    const names = await listPushed(db);
    db.close();
    return names;
  };
  expect(await copyAndList("one.qvf", { index: 1 })).toEqual(["first"]);
  expect(await copyAndList("all.qvf")).toEqual(["first", "second"]);
});

test("a copy with its history goes on from there", async () => {
  const { hub, folder, varnixId: sourceId } = shared;
  const ann = await shared.openBriefcase("Ann");
  await push(ann, "first", "second");
  const version0 = join(folder, "version0.qvf");
  // Index 0 is the state before the first push, on which the copied changesets can build.
  await copyModel(hub, sourceId, { index: 0 }, version0);
  const props = { daxelId: Guid.createValue(), varnixName: "Fork", version0, usesLocks: false };
  // From here on the sample opens briefcases of the new model, while sourceId keeps the old one.
  shared.varnixId = await hub.createVarnix(props);
  const { varnixId } = shared;
  const ben = new FolderHub(join(folder, "hub"), "Ben");
  // Ends after the first changeset, so "second" must be missing from the copy.
  await ben.copyHistory({ varnixId, sourceId, end: 1 });
  ben.close();
  const copy = await shared.openBriefcase("Ben");
  // The ids of elements begin with that of their briefcase.
  expect(copy.briefcaseId).not.toBe(ann.briefcaseId);
  expect(await listPushed(copy)).toEqual(["first"]);
  await push(copy, "third");
  const [first, third] = await hub.queryChangesets({ varnixId });
  expect(first).toEqual(await hub.queryChangeset({ varnixId: sourceId, changeset: { index: 1 } }));
  // The new changeset follows the copied one directly.
  expect(third.parentId).toBe(first.id);
});
