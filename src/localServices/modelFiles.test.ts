import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { SnapshotDb } from "#backend/sync/SnapshotDb.ts";
import { SharedSample } from "#backend/sync/testing/SharedSample.ts";
import { copyModel } from "./modelFiles.ts";

const shared = new SharedSample();
beforeEach(() => shared.create({ usesLocks: false }));
afterEach(() => shared.dispose());

test("a copied model is as it was after the changeset that is asked for", async () => {
  const ann = await shared.openBriefcase("Ann");
  for (const name of ["first", "second"]) {
    withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
    await ann.pushChanges({ description: name });
  }
  const copyAndList = async (name: string, changeset?: { readonly index: number }) => {
    const path = join(shared.folder, name);
    await copyModel(shared.hub, shared.varnixId, changeset, path);
    const db = SnapshotDb.openFile(path);
    const sql = "SELECT CodeValue FROM fundo.Subject WHERE CodeValue IN ('first','second') ORDER BY CodeValue";
    const names = await db.createQueryReader(sql).toArray();
    db.close();
    return names;
  };
  expect(await copyAndList("one.qvf", { index: 1 })).toEqual([["first"]]);
  expect(await copyAndList("all.qvf")).toEqual([["first"], ["second"]]);
});
