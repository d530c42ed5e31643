/*
 * Checks that edits through `BriefcaseHandler` still succeed when the hub's state has changed
 * behind the briefcase. The cases take away locks or a pushed version between two edits, or give
 * locks back in the middle of one.
 */
import { cpSync, renameSync, rmSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { provideBriefcase } from "#backend/sync/testing/provideBriefcase.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { BriefcaseHandler } from "./BriefcaseHandler.ts";

const sample = provideBriefcase();

test.each([
  ["locks", () => sample.shared.hub.revokeLocks(sample.db)],
  [
    "versions",
    async () => {
      // The folder copied before this push replaces the hub's, so the hub no longer knows a
      // version that the briefcase already has.
      await sample.db.pushChanges({ description: "First" });
      const hub = join(sample.shared.folder, "hub");
      rmSync(hub, { recursive: true });
      renameSync(`${hub}.copy`, hub);
    },
  ],
])("people go on when the hub has lost %s, with nothing newer that they could get", async (_, lose) => {
  const { shared, db } = sample;
  const walls = ["Wall 0.1", "Wall 0.2"].map((name) => findPart(db, name));
  const rename = (id: Id64String) => new BriefcaseHandler().updateElements(db.key, [{ id, userLabel: "New" }]);
  // Copied before the first edit, so that the copy has neither its lock nor its version.
  cpSync(join(shared.folder, "hub"), join(shared.folder, "hub.copy"), { recursive: true });
  await rename(walls[0]);
  await lose();
  await rename(walls[1]);
  await db.pushChanges({ description: "Second" });
  expect(walls.map((id) => db.elements.getElementProps(id).userLabel)).toEqual(["New", "New"]);
});

test("a change gets its lock again when that goes back with changes that people have just sent", async () => {
  const { db } = sample;
  const id = findPart(db, "Wall 0.1");
  const { largeChanges } = db;
  // Gives up the locks once, just before the changes are written. The edit can then succeed only
  // by getting its lock again.
  vi.spyOn(largeChanges, "write").mockImplementationOnce(async (operation) => {
    await db.locks.abandonAllLocks();
    return operation();
  });
  await new BriefcaseHandler().updateElements(db.key, [{ id, userLabel: "New" }]);
  expect(db.elements.getElementProps(id).userLabel).toBe("New");
  await db.pushChanges({ description: "New" });
});
