import { setImmediate } from "node:timers/promises";
import { runInThisContext } from "node:vm";
import { expect, test } from "vitest";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { provideBriefcase } from "#backend/sync/testing/provideBriefcase.ts";
import { lumaroAppPath } from "#common/host/appFiles.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { BriefcaseHandler } from "./BriefcaseHandler.ts";
import { waitForEdit, waitForSave } from "./waitForApps.ts";

registerCoreClasses();

const sample = provideBriefcase();

test("what people change follows the edit of an app that is under way", async () => {
  const { db } = sample;
  const [wall, other] = ["Wall 0.1", "Wall 0.2"].map((name) => findPart(db, name));
  await db.locks.acquireLocks({ exclusive: other });
  const edit = new EditTxn(db, "");
  edit.start();
  edit.updateElement({ id: other, userLabel: "By the app" });
  const change = new BriefcaseHandler().updateElements(db.key, [{ id: wall, userLabel: "By Ann" }]);
  // Long enough to get the lock.
  for (let turns = 0; turns < 100; turns++) await setImmediate();
  edit.end();
  await change;
  expect([wall, other].map((id) => db.elements.getElementProps(id).userLabel)).toEqual(["By Ann", "By the app"]);
});

test("people are told which app never finishes its edit", async () => {
  const { db } = sample;
  const start = runInThisContext("(edit) => edit.start()", { filename: `${lumaroAppPath}/sample%20app/index.js` });
  const edit = new EditTxn(db, "");
  start(edit);
  const failure = { errorNumber: ChangeSetStatus.HasUncommittedChanges, app: "sample app" };
  await expect(waitForEdit(db, 0)).rejects.toMatchObject(failure);
  // Nothing has changed yet that could get in the way of others.
  await waitForSave(db, 0);
  edit.saveFileProperty({ namespace: "sample", name: "state" }, "new");
  await expect(waitForSave(db, 0)).rejects.toMatchObject(failure);
});
