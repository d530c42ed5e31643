/*
 * Exercises schema sharing between file copies of one model, through a container in a test cloud.
 * A test creates a model, makes a container for it and stores the container's props in the model.
 * The file is closed and copied only after that, so that both copies name the same container. What
 * one copy imports or reserves must then show in the other. The remaining tests cover the counting
 * of shared accesses and the errors for models that can't share.
 */
import { copyFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import { startCloud, type TestCloud } from "#backend/workspace/testing/startCloud.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { Guid } from "#core/ids/Guid.ts";
import { schemaSyncProperty, VarnixNative } from "#native/VarnixNative.ts";
import { SchemaSync } from "./SchemaSync.ts";

registerCoreClasses();

/**
 * Both are set anew before each test. The models, copies and schema files of a test lie in the
 * folder of this cloud.
 */
let cloud: TestCloud;
let fileName: string;
beforeEach(() => {
  cloud = startCloud();
  fileName = join(cloud.folder, "model.qvf");
});
afterEach(() => cloud[Symbol.dispose]());

/**
 * Without a `daxelId` the model belongs to no Daxel, and `createContainerForVarnix` refuses it.
 * The caller closes the model.
 */
function createModel(daxelId?: string): BriefcaseDb {
  VarnixNative.createModelFile(fileName, { rootSubject: { name: "Bridge" }, daxelId });
  return BriefcaseDb.open(fileName);
}

/**
 * The file is named after the schema alone, so writing "Pipes" again replaces the earlier version.
 * Each import must therefore finish before the next version is written.
 */
function writeSchema(name: string, version: string): string {
  const path = join(cloud.folder, `${name}.json`);
  const items = { Thing: { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" } };
  const references = [{ name: "FundoCore", version: "01.00.00" }];
  writeFileSync(path, JSON.stringify({ name, version, alias: name.toLowerCase(), references, items }));
  return path;
}

test("copies of a model share their schemas through a container", async () => {
  const one = createModel(Guid.createValue());
  expect(SchemaSync.isEnabled(one)).toBe(false);
  // Imported before sharing starts, so `initializeForVarnix` already has a schema to put into the
  // container.
  await one.importSchemas([writeSchema("Pipes", "1.0.0")]);
  const containerProps = await SchemaSync.createContainerForVarnix({ varnix: one });
  await SchemaSync.initializeForVarnix({ varnix: one, containerProps });
  const copy = join(cloud.folder, "copy.qvf");
  one.close();
  copyFileSync(fileName, copy);
  const [first, second] = [BriefcaseDb.open(fileName), BriefcaseDb.open(copy)];
  try {
    // The container holds Pipes 1.0.0 from the start of sharing, so 1.0.2 counts as newer and
    // replaces it.
    await first.importSchemas([writeSchema("Cables", "1.0.0"), writeSchema("Pipes", "1.0.2")]);
    // The other's schemas come first: an older version changes nothing any more.
    await second.importSchemas([writeSchema("Pipes", "1.0.1"), writeSchema("Wires", "1.0.0")]);
    // Wires reached the container after the first copy's import, so that copy gets it only with
    // this update.
    await SchemaSync.updateDbSchema(first);
    for (const db of [first, second]) {
      expect(db.querySchemaVersionNumbers("Pipes")?.toString()).toBe("1.0.2");
      for (const name of ["Cables", "Wires"]) expect(String(db.querySchemaVersionNumbers(name))).toBe("1.0.0");
    }
  } finally {
    first.close();
    second.close();
  }
});

test("an access is shared until the last one gives it back", async () => {
  const varnix = createModel(Guid.createValue());
  const containerProps = await SchemaSync.createContainerForVarnix({ varnix, label: "mine" });
  await SchemaSync.initializeForVarnix({ varnix, containerProps });
  varnix.close();
  const access = SchemaSync.getCloudAccess({ fileName });
  // The same container and cache name give the same key, so this call finds the first access and
  // raises its count to 2.
  expect(SchemaSync.getCloudAccess({ fileName })).toBe(access);
  // The model has only built-in schemas, and `readSchemaVersions` leaves those out, so nothing was
  // shared.
  expect(await access.reader.getSchemas()).toEqual([]);
  await SchemaSync.releaseCloudAccess(access);
  expect(access.container.isConnected).toBe(true);
  // The count goes from 1 to 0 here, which closes the access; the release before only took it from
  // 2 to 1.
  await SchemaSync.releaseCloudAccess(access);
  expect(access.container.isConnected).toBe(false);
  const next = SchemaSync.getCloudAccess({ fileName });
  expect(next).not.toBe(access);
  await SchemaSync.releaseCloudAccess(next);
});

test("of two copies, only one makes an element whose GUID both know", async () => {
  const first = createModel(Guid.createValue());
  const containerProps = await SchemaSync.createContainerForVarnix({ varnix: first });
  await SchemaSync.initializeForVarnix({ varnix: first, containerProps });
  const copy = join(cloud.folder, "copy.qvf");
  first.close();
  copyFileSync(fileName, copy);
  // Reservations tell copies apart by briefcase id, so the copies get 2 and 3 before they are
  // opened as briefcases.
  const copies = [fileName, copy].map((path, i) => {
    const nativeDb = new VarnixNative.QvfDb();
    nativeDb.openVarnix(path, OpenMode.ReadWrite);
    nativeDb.resetBriefcaseId(i + 2);
    nativeDb.closeFile();
    return BriefcaseDb.open(path);
  });
  try {
    const [mine, shared] = [Guid.createValue(), Guid.createValue()];
    const insert = (db: BriefcaseDb, federationGuid: string) =>
      withEditTxn(db, (txn) => {
        const parent = { id: "0x1", relClassName: "FundoCore:SubjectOwnsSubjects" };
        const code = { spec: "0x1", scope: "0x1", value: "" };
        txn.insertElement({ classFullName: "FundoCore:Subject", model: "0x1", parent, code, federationGuid });
      });
    await copies[0].reservations.reserveElements([shared]);
    // Reserving again is no conflict, since a GUID held under the caller's own briefcase id
    // doesn't count as taken.
    await copies[0].reservations.reserveElements([shared]);
    await expect(copies[1].reservations.reserveElements([mine, shared])).rejects.toThrow(shared);
    expect(() => insert(copies[1], shared)).toThrow("Another copy of the model makes");
    // Succeeds only because the failed call of the other copy reserved nothing, not even the GUID
    // that was free.
    await copies[0].reservations.reserveElements([mine]);
    insert(copies[0], shared);
  } finally {
    for (const db of copies) db.close();
  }
});

test("what can't be read is not taken for a model that shares nothing", async () => {
  const varnix = createModel();
  await expect(SchemaSync.createContainerForVarnix({ varnix })).rejects.toThrow("that has no Daxel");
  // A lone brace is not valid JSON, so parsing throws. Were the property taken as missing,
  // `isEnabled` would return false instead.
  withEditTxn(varnix, (txn) => txn.saveFileProperty(schemaSyncProperty, "{"));
  varnix.close();
  expect(() => SchemaSync.isEnabled({ fileName })).toThrow(
    expect.objectContaining({ errorNumber: DbResult.QO_SQLITE_CORRUPT }),
  );
  // The file was closed again.
  BriefcaseDb.open(fileName).close();
});
