/*
 * Runs briefcases, standalone files and snapshots against real model files on disk and checks what
 * each form permits once it is open. Before a test, a fresh temporary folder and an unused file
 * path are set up, and the folder is removed afterwards, so no file carries over. The tests mostly
 * create a file first, open it through one of the classes, and read a single file property back to
 * learn whether a write was kept. The last test takes the file through a cloud container instead.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { VarnixDb } from "#backend/db/VarnixDb.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { CloudCaches } from "#backend/workspace/cloud/CloudCaches.ts";
import { CloudSqlite } from "#backend/workspace/cloud/CloudSqlite.ts";
import { DbAccess } from "#backend/workspace/cloud/DbAccess.ts";
import { startCloud } from "#backend/workspace/testing/startCloud.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Guid } from "#core/ids/Guid.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { cleanupSnapshot } from "./cleanupSnapshot.ts";
import { SnapshotDb } from "./SnapshotDb.ts";
import { StandaloneDb } from "./StandaloneDb.ts";

registerCoreClasses();

let folder: string;
let path: string;
/**
 * The last test gets this name back from the opened file.
 */
const rootSubject = { name: "Bridge" };
const property = { namespace: "test", name: "value" };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "forms-"));
  path = join(folder, "model.qvf");
});
afterEach(() => rmSync(folder, { recursive: true }));

describe("BriefcaseDb", () => {
  test("can be written to for the time of an operation, and is as before afterwards", async () => {
    VarnixNative.createModelFile(path, { rootSubject, daxelId: Guid.createValue() });
    const db = BriefcaseDb.open(path, { readonly: true });
    // Kept to compare by identity: the writable phase has another locks object, and this same one
    // must be back afterwards, also when the operation fails.
    const { locks } = db;
    await db.executeWritable(async () => {
      expect([db.isReadonly, db.locks === locks]).toEqual([false, false]);
      // There is no explicit save here, so finding "written" below shows that the end of the
      // operation keeps the change.
      db.nativeDb.properties.save(property, "written");
    });
    expect([db.isReadonly, db.locks === locks, db.queryFilePropertyString(property)]).toEqual([true, true, "written"]);
    await expect(db.executeWritable(() => Promise.reject(new Error("no")))).rejects.toThrow("no");
    expect([db.isReadonly, db.locks === locks]).toEqual([true, true]);

    // Nothing has been created at this path yet. The refusal has to come while the first file is
    // still usable, which the query after it proves.
    const other = join(folder, "other.qvf");
    expect(() => db.closeAndReopen(OpenMode.ReadWrite, other)).toThrow("There is no file");
    expect(db.queryFilePropertyString(property)).toBe("written");
    // This file gets an id of its own, so reopening under it is refused although the file exists.
    VarnixNative.createModelFile(other, { rootSubject });
    expect(() => db.closeAndReopen(OpenMode.Readonly, other)).toThrow("detected change in varnixId");
    db.close();
  });

  test("changes the way of its transactions only without local changes", () => {
    VarnixNative.createModelFile(path, { rootSubject });
    const db = BriefcaseDb.open(path);
    db._setFileBasedTxnsSetting(true);
    db.nativeDb.properties.save(property, "a");
    // Asking for the setting that already holds passes even with an unsaved change; only a real
    // switch is checked.
    db._setFileBasedTxnsSetting(true);
    expect(() => db._setFileBasedTxnsSetting(false)).toThrow("while there are unsaved changes");
    // Saving turns the unsaved change into a pending transaction, so the same call is still
    // refused, for the other reason.
    db.saveChanges();
    expect(() => db._setFileBasedTxnsSetting(false)).toThrow("while there are pending transactions");
    expect(db.isFileBasedTxnsEnabled).toBe(true);
    db.close();
  });
});

describe("StandaloneDb", () => {
  test("has nothing of a deleted file of its name, whose writer was killed", () => {
    VarnixNative.createModelFile(path, { rootSubject });
    const killed = StandaloneDb.openFile(path);
    killed.nativeDb.properties.save(property, "old");
    killed.saveChanges();
    // The log is read before closing, because SQLite normally removes it when the last connection
    // closes. Writing it back beside the missing file imitates a killed writer.
    const log = readFileSync(`${path}-wal`);
    killed.close();
    rmSync(path);
    writeFileSync(`${path}-wal`, log);
    const db = StandaloneDb.createEmpty(path, { rootSubject });
    // Had the new file taken up the old log, "old" would be found here.
    expect(db.queryFilePropertyString(property)).toBeUndefined();
    db.close();
  });

  test("belongs to no project", () => {
    const daxelId = Guid.createValue();
    VarnixNative.createModelFile(path, { rootSubject, daxelId });
    expect(() => StandaloneDb.openFile(path)).toThrow(`${path} is not a Standalone Varnix. daxelId=${daxelId}`);
    // The refused file is closed again, or this would find it in use.
    StandaloneDb.convertToStandalone(path);
    StandaloneDb.upgradeStandaloneSchemas(path);
    const db = StandaloneDb.openFile(path);
    // A standalone file counts as a briefcase too, with id 0.
    expect([db.isBriefcaseDb(), db.briefcaseId, db.nativeDb.queryLocalValue("StandaloneEdit")]).toEqual([
      true,
      0,
      '{"txns":true}',
    ]);
    db.close();
  });
});

describe("SnapshotDb", () => {
  test("is written while it is made, and then only read", () => {
    const made = SnapshotDb.createEmpty(path, { rootSubject }, { createClassViews: true });
    made.nativeDb.properties.save(property, "made");
    made.close({ optimize: true });

    const opened: VarnixDb[] = [];
    const stopListening = SnapshotDb.onOpened.addListener((snapshot) => opened.push(snapshot));
    const db = SnapshotDb.openFile(path);
    const second = SnapshotDb.openFile(path);
    const keyed = SnapshotDb.openFile(path, { key: "mine" });
    stopListening();
    expect(opened).toEqual([db, second, keyed]);
    // Without a key of its own, a snapshot's key is its id and a colon, so `db` and `second` share
    // one.
    expect([db.key, keyed.key]).toEqual([`${db.varnixId}:`, "mine"]);
    expect([db.isReadonly, db.isBriefcaseDb(), db.queryFilePropertyString(property)]).toEqual([true, false, "made"]);
    const views = "SELECT count(*) AS count FROM sqlite_schema WHERE type='view'";
    expect(db.withSqliteStatement(views, (view) => view.nextRow() && view.getValueInteger(0))).toBeGreaterThan(10);
    expect(() => db.saveChanges()).toThrow("reading only");

    second.close();
    // Closing `second` must not remove the entry that `db` has under the same key.
    expect(VarnixDb.tryFindByKey(db.key)).toBe(db);
    keyed.close();
    cleanupSnapshot({ snapshot: db });
    cleanupSnapshot({});
    expect(existsSync(path)).toBe(false);
  });

  test("is read from a container", async () => {
    using _cloud = startCloud();
    SnapshotDb.createEmpty(path, { rootSubject }).close();
    const props = await DbAccess.createBlobContainer({ scope: { daxelId: "d" }, metadata: { label: "models" } });
    const container = CloudSqlite.createCloudContainer({ ...props, writeable: true });
    await container.initialize({ blockSize: 65536 });
    await container.connect(CloudCaches.getCache({ cacheName: "models" }));
    // The upload needs the write lock, and the container has to be initialized and connected
    // before.
    await CloudSqlite.withWriteLock({ user: "me", container }, () =>
      CloudSqlite.transferDb("upload", container, { dbName: "bridge", localFileName: path }),
    );
    // Opening doesn't fetch the container's contents itself: the same call fails before `load` and
    // works after it.
    expect(() => SnapshotDb.openFile("bridge", { container })).toThrow("bridge");
    await container.load("bridge");
    const db = SnapshotDb.openFile("bridge", { container });
    // The name comes from the root subject, with a capital, not from the database name "bridge" in
    // the container.
    expect(db.name).toBe("Bridge");
    db.close();
  });
});
