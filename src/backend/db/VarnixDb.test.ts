/*
 * Tests an open model against real files. Before each test a new folder gets a model whose only
 * element is the root subject, "Bridge"; afterwards the model is closed and the folder removed.
 * `db` can be replaced: a test that needs the model reopened closes it and assigns the new object,
 * and the clean-up closes whichever is there. The tests go through look-up, queries, properties of
 * the model as a whole, settings, attached files, schemas and code specs.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, onTestFinished, test } from "vitest";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { hostState } from "#backend/state/hostState.ts";
import { pageConnection } from "#backend/state/pageConnection.ts";
import { StandaloneDb } from "#backend/sync/StandaloneDb.ts";
import { SettingsImpl } from "#backend/workspace/SettingsImpl.ts";
import { WorkspaceImpl } from "#backend/workspace/WorkspaceImpl.ts";
import { FundoCodeSpec } from "#common/element/FundoCodeSpec.ts";
import { getTxnsIpcChannel } from "#common/ipc/ipcChannels.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { undo } from "#native/txn/testing/undo.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import { performQuickIntegrityCheck } from "./performQuickIntegrityCheck.ts";
import { VarnixDb } from "./VarnixDb.ts";

// No model can be constructed until FundoCore is registered, so this runs before the hooks do.
registerCoreClasses();

let folder: string;
let path: string;
let db: StandaloneDb;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "varnix-"));
  path = join(folder, "model.qvf");
  db = StandaloneDb.createEmpty(path, { rootSubject: { name: "Bridge" } });
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true });
});

describe("VarnixDb", () => {
  test("is found while it is open", () => {
    expect([VarnixDb.findByKey(db.key), VarnixDb.findByFilename(path)]).toEqual([db, db]);
    db.close();
    // The second call returns at once because the file is no longer open. The clean-up relies on
    // the same when it closes the model once more.
    db.close();
    expect([VarnixDb.tryFindByKey(db.key), VarnixDb.findByFilename(path)]).toEqual([undefined, undefined]);
    expect(() => VarnixDb.findByKey(db.key)).toThrow("not open");
  });

  test("reads rows at once and page by page", async () => {
    const sql = "SELECT EntoInstanceId, CodeValue FROM FundoCore.Element";
    expect(db.withQueryReader(sql, (reader) => [...reader])).toEqual([["0x1", "Bridge"]]);
    expect(await db.createQueryReader(sql).toArray()).toEqual([["0x1", "Bridge"]]);
    expect(() => db.withQueryReader("SELECT x FROM y", () => {})).toThrow("y");
    expect(() => db.withQueryReader("INSERT INTO FundoCore.Element(UserLabel) VALUES('x')", () => {})).toThrow();
    // The same wrong text that makes `withQueryReader` throw gives `undefined` here.
    expect(db.tryPrepareStatement("SELECT x FROM y")).toBeUndefined();
    expect(db.tryPrepareStatement(sql)?.dispose()).toBeUndefined();
  });

  test.each([
    ["all", {}, ["0x1"]],
    ["a condition", { where: "CodeValue='Bridge' OR CodeValue=')'", limit: 1 }, ["0x1"]],
    ["none", { where: "CodeValue='x'" }, []],
    ["past the end", { offset: 1 }, []],
    ["more than a condition", { where: "1=1) UNION SELECT 7 WHERE (1=1" }, "not a condition"],
    ["a comment", { where: "1=1) -- " }, "not a condition"],
    ["another query", { from: "FundoCore.Element WHERE 1=1" }, "not the name of a class"],
  ])("finds the ids of instances: %s", (_, params, expected) => {
    // Runs the query only when called, so that an error is thrown within `expect`. An expected
    // string is part of a message, an array holds the ids. The quoted bracket in the second case
    // belongs to the condition, but a bracket that closes more than was opened is refused, even
    // where the text balances in the end.
    const query = () => [...db.queryEntityIds({ from: "FundoCore.Element", ...params })];
    if (typeof expected === "string") expect(query).toThrow(expected);
    else expect(query()).toEqual(expected);
  });

  test("tells the page what has changed for the model as a whole", () => {
    const told: unknown[] = [];
    const ignore = () => () => {};
    const send = (...message: unknown[]) => void told.push(message);
    // Comes before the model is opened, since the forwarding of changes is set up when a model is
    // first initialised, and only if the page connection is valid by then.
    pageConnection.open({ send, handle: ignore, addListener: ignore, removeListener: ignore });
    onTestFinished(() => pageConnection.close());
    db.close();
    db = StandaloneDb.openFile(path, undefined, { key: "a" });
    // Writes to the file past the setters of the model; `initializeVarnixDb` then compares old
    // with new. The model takes its name from the root subject, so one new name gives two
    // messages, and the unchanged extents give none.
    db.nativeDb.updateVarnixProps({ rootSubject: { name: "Road" }, globalOrigin: [1, 2, 3] });
    db.initializeVarnixDb();
    const channel = getTxnsIpcChannel("a");
    expect(told).toEqual([
      [channel, "notifyVarnixNameChanged", "Road"],
      [channel, "notifyRootSubjectChanged", { name: "Road" }],
      [channel, "notifyGlobalOriginChanged", [1, 2, 3]],
    ]);
  });

  test("holds what the file holds for the model as a whole, whatever becomes of a change", () => {
    // Keeps the old extents through all that follows, because the setter replaces the frozen range
    // and does not alter it.
    const before = db.projectExtents;
    const change = () => db.implicitTxn.updateProjectExtents({ low: [0, 0, 0], high: [9, 9, 9] });
    change();
    expect(db.projectExtents).not.toEqual(before);
    db.abandonChanges();
    expect(db.projectExtents).toEqual(before);
    change();
    db.saveChanges();
    // Goes past the model, which learns of it through `_onChangesApplied` and reads its properties
    // again.
    undo(db.nativeDb);
    expect(db.projectExtents).toEqual(before);
  });

  test("has the settings that its file holds, before those of the application", () => {
    withEditTxn(db, (txn) => {
      txn.saveSettingDictionary("units", { "app/length": "m" });
      // This is not valid JSON; the dictionaries beside it must load all the same.
      txn.saveFileProperty({ namespace: EditTxn.settingNamespace, name: "broken" }, "{");
      txn.saveFileProperty({ namespace: EditTxn.settingNamespace, name: "sizes", id: 1 }, '{"app/size":2}');
    });
    db.close();
    // The constructor loads the settings of the file, so reopening shows what was really stored.
    db = StandaloneDb.openFile(path);
    const { settings } = db.workspace;
    const appSettings = new SettingsImpl();
    appSettings.addDictionary({ name: "app", priority: 200 }, { "app/length": "ft", "app/colour": "red" });
    // Set after the model was opened, and still found. The file's "m" wins over "ft", so only the
    // colour comes from the application.
    hostState.appWorkspace = new WorkspaceImpl(appSettings);
    onTestFinished(() => {
      hostState.appWorkspace = undefined;
    });
    expect(["app/length", "app/size", "app/colour"].map((name) => settings.getSetting(name))).toEqual(["m", 2, "red"]);
    expect(() => settings.addDictionary({ name: "app", priority: 200 }, {})).toThrow("Use VarnixHost.appSettings");
  });

  test("attaches other models under names that are free", () => {
    const other = join(folder, "other.qvf");
    StandaloneDb.createEmpty(other, { rootSubject: { name: "Road" } }).close();
    for (const change of [() => db.attachDb(other, "EntoChange"), () => db.detachDb("Temp")])
      expect(change).toThrow("Reserved tablespace name cannot be used");
    db.attachDb(other, "other");
    const read = () =>
      db.withQueryReader("SELECT CodeValue FROM other.FundoCore.Subject", (reader) => reader.step() && reader.current);
    expect(read()).toEqual(["Road"]);
    // Detaching clears the statements first, since an open one keeps the file busy. The query that
    // worked a moment ago has to be prepared again, and fails for want of `other`.
    db.detachDb("other");
    expect(read).toThrow("other");
  });

  test("finds no fault in a new file", async () => {
    const results = await performQuickIntegrityCheck(db);
    expect(results.length).toBeGreaterThan(3);
    for (const result of results) expect(result).toMatchObject({ passed: true, elapsedSeconds: expect.any(Number) });
  });
});

describe("schemas of a VarnixDb", () => {
  const road = { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" };

  // Writes a file named after the schema, so a second schema of the same name replaces the first.
  // The name serves as alias too, and each reference asks for version 1.0.0.
  function writeSchema(name: string, items: object, ...references: string[]): string {
    const file = join(folder, `${name}.json`);
    const schema = {
      $schema: EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON,
      name,
      version: "1.0.0",
      alias: name,
      references: ["FundoCore", ...references].map((reference) => ({ name: reference, version: "1.0.0" })),
      items,
    };
    writeFileSync(file, JSON.stringify(schema));
    return file;
  }

  test("are imported all or not at all, and known at once", async () => {
    const good = writeSchema("Roads", { Road: road });
    const bad = writeSchema("Paths", { Path: { ...road, baseClass: "Paths.Missing" } });
    // The valid schema comes first, and the failure of the second must not leave it behind.
    await expect(db.importSchemas([good, bad])).rejects.toThrow("Missing");
    await expect(db.importSchemas([good, good])).rejects.toThrow("There is another Roads");
    const latin1 = join(folder, "latin1.json");
    // In Latin-1 the ß is the single byte 0xDF. UTF-8 would need a continuation byte after it, but
    // an "e" follows.
    writeFileSync(latin1, Buffer.from('{"name":"Stra\u00dfen"}', "latin1"));
    await expect(db.importSchemas([latin1])).rejects.toThrow("not saved as UTF-8");
    expect(db.nativeDb.hasUnsavedChanges()).toBe(false);
    expect(db.querySchemaVersionNumbers("Roads")).toBeUndefined();
    // The same name is asked for again after the import, so this miss must not stick.
    expect(db.schemaContext.getSchemaItemSync("Roads.Road")).toBeUndefined();

    await db.importSchemas([good]);
    expect(String(db.querySchemaVersionNumbers("Roads"))).toBe("1.0.0");
    expect(await db.schemaContext.getSchemaItem("Roads.Road")).toMatchObject({ name: "Road" });
    expect(db.txns.withIndirectTxnMode(() => db.nativeDb.getTxnMode())).toBe("indirect");
    await expect(db.txns.withIndirectTxnMode(() => db.importSchemas([good]))).rejects.toThrow(
      "Cannot import schemas while in an indirect change scope",
    );
    // The scope has ended and reset the mode although its callback failed.
    expect(db.nativeDb.getTxnMode()).toBe("direct");
  });

  test("go into XML files, and from there into other models", async () => {
    const streets = { Street: { ...road, baseClass: "Roads.Road" } };
    // Streets is named before Roads, on which it builds: the order of the files does not matter.
    await db.importSchemas([writeSchema("Streets", streets, "Roads"), writeSchema("Roads", { Road: road })]);
    await db.exportSchemas(folder, ["Streets", "Roads"]);
    await expect(db.exportSchemas(join(folder, "missing"))).rejects.toThrow("Failed to save schema XML");

    const other = StandaloneDb.createEmpty(join(folder, "other.qvf"), { rootSubject: { name: "Town" } });
    onTestFinished(() => other.close());
    // File names carry the version with two digits for each part, so 1.0.0 becomes 01.00.00.
    const files = ["Streets", "Roads"].map((name) => join(folder, `${name}.01.00.00.entoschema.xml`));
    await expect(other.importSchemas(files.slice(0, 1))).rejects.toThrow("Roads");
    await other.importSchemas(files);
    // The way through XML changes nothing but how the version is written.
    expect(other.getSchemaProps("Streets")).toEqual({ ...db.getSchemaProps("Streets"), version: "01.00.00" });
  });

  test("have ids for their classes", () => {
    const classId = db.withQueryReader(
      "SELECT EntoClassId FROM FundoCore.Subject",
      (reader) => reader.step() && String(reader.current[0]),
    );
    expect(db.getClassNameFromId(classId || "")).toBe("FundoCore:Subject");
    // "0" is no valid id and is refused before the file is asked; 0xfffff is well formed but
    // belongs to no class.
    expect(() => db.getClassNameFromId("0")).toThrow("Class Id 0 is invalid");
    expect(() => db.getClassNameFromId("0xfffff")).toThrow("Class not found: 0xfffff");
  });
});

test("code specs are found by id and by exact name, and read once", () => {
  const { codeSpecs } = db;
  const subject = codeSpecs.getByName(FundoCodeSpec.subject);
  // `toBe` asks for the very same object, so the second look-up may not build a new one.
  expect(codeSpecs.getById(subject.id)).toBe(subject);
  // A malformed id and an unknown one share a status and differ in the message, while an unknown
  // name has a status of its own.
  for (const [find, message, errorNumber] of [
    [() => codeSpecs.getById("0"), "Invalid codeSpecId", VarnixStatus.InvalidId],
    [() => codeSpecs.getById("0xffff"), "CodeSpec not found", VarnixStatus.InvalidId],
    [() => codeSpecs.getByName("FUNDO:Subject"), "CodeSpec not found", VarnixStatus.NotFound],
  ] as const)
    expect(find).toThrow(expect.objectContaining({ message, errorNumber }));

  withEditTxn(db, (txn) => {
    const id = codeSpecs.insert(txn, "app:Pump", { scope: "model" });
    // A new code spec is found at once, while its transaction is still open.
    expect(codeSpecs.getByName("app:Pump")).toMatchObject({ id, properties: { scope: "model" } });
    expect(() => codeSpecs.insert(txn, "app:Pump")).toThrow("already");
  });
});
