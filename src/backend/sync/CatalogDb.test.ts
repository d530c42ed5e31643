/*
 * Publishes a catalog in a cloud that runs for the test, then adds a minor version under the write
 * lock and edits it. Readers are checked before the release of the lock and after it, because the
 * release is what uploads the edit.
 */
import { expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { copySample } from "#backend/sample/testing/openSample.ts";
import { startCloud } from "#backend/workspace/testing/startCloud.ts";
import { CatalogDb } from "./CatalogDb.ts";

test("a catalog is published in versions, which stay as they are", async () => {
  using _cloud = startCloud();
  const manifest = { catalogName: "Doors" };
  const { containerId } = await CatalogDb.createNewContainer({
    daxelId: "d",
    label: "Doors",
    manifest,
    localCatalogFile: copySample(),
    version: "1.0.0",
  });
  const readLabel = async (version?: string) => {
    const db = await CatalogDb.openReadonly({ containerId, version, syncWithCloud: true });
    const { userLabel } = db.elements.getElementProps("0x1");
    const info = db.getInfo();
    db.close();
    return [userLabel, info.version, info.manifest?.lastEditedBy];
  };
  expect(await readLabel()).toEqual([undefined, "1.0.0", undefined]);

  const next = { containerId, versionType: "minor" } as const;
  // Creating a version checks for the lock and doesn't take it, so Ann has to acquire it first.
  await expect(CatalogDb.createNewVersion(next)).rejects.toThrow("must be held to create a new version");
  await CatalogDb.acquireWriteLock({ containerId, username: "Ann" });
  expect((await CatalogDb.createNewVersion(next)).newDb.version).toBe("1.1.0");
  const editable = await CatalogDb.openEditable({ containerId });
  withEditTxn(editable, (txn) => txn.updateElement({ id: "0x1", userLabel: "New" }));
  editable.close();
  // The new version can be found already, and `^1.0.0` picks 1.1.0 over 1.0.0. Its label and last
  // editor are still the old ones, since nothing has uploaded the edit yet.
  expect(await readLabel("^1.0.0")).toEqual([undefined, "1.1.0", undefined]);
  await CatalogDb.releaseWriteLock({ containerId });
  expect([await readLabel(), await readLabel("1.0.0")]).toEqual([
    ["New", "1.1.0", "Ann"],
    [undefined, "1.0.0", undefined],
  ]);
});
