/*
 * Checks model files from the outside: what survives closing and reopening, which files and values
 * are refused, how older schemas are upgraded, and what a crash leaves. Each test works in a
 * temporary folder of its own, so a listing of that folder also shows stray logs or half-made
 * files. Files are spoiled through a plain `SqliteConnection` or the file system, because `QvfDb`
 * would refuse or change them on opening.
 */
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { DomainOptions } from "#common/element/upgradeOptions.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { createModelFile } from "./createModelFile.ts";
import { QvfDb } from "./QvfDb.ts";

let folder: string;
let path: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "qvf-"));
  path = join(folder, "model.qvf");
});
afterEach(() => rmSync(folder, { recursive: true }));

/**
 * The default for `file` is evaluated at each call, so it is the path that `beforeEach` made for
 * the running test.
 */
function open(mode: OpenMode = OpenMode.ReadWrite, file = path): QvfDb {
  const db = new QvfDb();
  db.openVarnix(file, mode);
  return db;
}

describe("model file", () => {
  test("opens again with the ids, properties and values that it was closed with", () => {
    const varnixId = Guid.createValue();
    const daxelId = Guid.createValue();
    createModelFile(path, {
      rootSubject: { name: "Bridge" },
      varnixId,
      ecefLocation: { origin: [1, 2, 3], orientation: { yaw: 5 } },
    });
    let db = open();
    db.ids.daxelId = daxelId;
    // Throws when there are unsaved changes or stored transactions, so it comes before the updates
    // below, which wait for a save.
    db.resetBriefcaseId(12);
    db.saveLocalValue("kept", "at once");
    db.updateVarnixProps({
      rootSubject: { name: "Bridge", description: "Over the river" },
      projectExtents: [
        [0, 0, 0],
        [9, 9, 9],
      ],
      ecefLocation: undefined,
    });
    db.properties.save({ namespace: "a", name: "b", id: 4 }, "text", new Uint8Array([1, 2]));
    db.connection.save();
    // Written after the save and so dropped by `closeFile`; id 4 above is its saved counterpart.
    db.properties.save({ namespace: "a", name: "b", id: 5 }, "lost");
    db.closeFile();
    // A write-ahead log beside the file would show up here, so this proves that closing merged and
    // removed it.
    expect(readdirSync(folder)).toEqual(["model.qvf"]);

    db = open(OpenMode.Readonly);
    expect([db.getVarnixId(), db.ids.daxelId, db.ids.briefcaseId]).toEqual([varnixId, daxelId, 12]);
    expect(db.queryLocalValue("kept")).toBe("at once");
    // The extents went in as two points and come back as `low` and `high`. `ecefLocation` is
    // absent because passing it as `undefined` removed the one set at creation.
    expect(db.getVarnixProps()).toEqual({
      name: "Bridge",
      rootSubject: { name: "Bridge", description: "Over the river" },
      projectExtents: { low: [0, 0, 0], high: [9, 9, 9] },
      globalOrigin: [0, 0, 0],
    });
    expect(db.properties.queryBlob({ namespace: "a", name: "b", id: 4 })).toEqual(new Uint8Array([1, 2]));
    expect(db.properties.queryString({ namespace: "a", name: "b", id: 5 })).toBeUndefined();
    expect(() => db.saveLocalValue("kept", "not")).toThrow("reading only");
    db.closeFile();
  });

  test("refuses properties that are no extents, no point or no name, and keeps the old ones", () => {
    createModelFile(path, { rootSubject: { name: "Bridge" } });
    const db = open();
    const before = db.getVarnixProps();
    // One bad value for each case: no points, a number that is NaN, an infinite one, an empty
    // name. The JSON text tells which case failed, though NaN and Infinity appear in it as null.
    for (const props of [
      { projectExtents: [] },
      { projectExtents: { low: [Number.NaN, 0, 0], high: [1, 1, 1] } },
      { globalOrigin: [Number.POSITIVE_INFINITY, 0, 0] },
      { rootSubject: { name: "" } },
    ])
      expect(() => db.updateVarnixProps(props), JSON.stringify(props)).toThrow(CorvaneError);
    expect(db.getVarnixProps()).toEqual(before);
    db.closeFile();
  });

  test("is made whole or not at all, and over nothing that is there", () => {
    expect(() => createModelFile(path, { rootSubject: { name: "Bridge" }, varnixId: "no id" })).toThrow("not a GUID");
    // The bad id makes creation fail, and the empty folder shows that no partial file stays
    // behind.
    expect(readdirSync(folder)).toEqual([]);
    writeFileSync(path, "precious");
    expect(() => createModelFile(path, { rootSubject: { name: "Bridge" } })).toThrow("exists already");
    expect(readFileSync(path, "utf8")).toBe("precious");
  });

  type Spoil = (file: string) => void;
  // Each row holds the end of the test's name, the error number expected in both modes, and the
  // way to spoil a good file.
  test.each<[string, number, Spoil]>([
    ["is missing", DbResult.QO_SQLITE_CANTOPEN, (file) => rmSync(file)],
    ["is a text", DbResult.QO_SQLITE_NOTADB, (file) => writeFileSync(file, "Not a database. ".repeat(100))],
    ["is empty", DbResult.QO_SQLITE_NOTADB, (file) => writeFileSync(file, "")],
    ["is cut short", DbResult.QO_SQLITE_CORRUPT, (file) => truncateSync(file, 20_000)],
    ["is another SQLite file", DbResult.QO_SQLITE_NOTADB, (file) => change(file, "PRAGMA application_id=1")],
    [
      "was written by a newer program",
      VarnixStatus.VersionTooNew,
      (file) => change(file, "PRAGMA user_version=131072"),
    ],
    [
      "has newer core schemas",
      VarnixStatus.VersionTooNew,
      (file) => change(file, "UPDATE ento_Schema SET VersionMajor=9"),
    ],
  ])("that %s is refused, and nothing stays open", (_, errorNumber, spoil) => {
    createModelFile(path, { rootSubject: { name: "Bridge" } });
    spoil(path);
    // Taken after spoiling and before opening, so the comparison at the end catches a refused open
    // that changed a byte or left another file. For the missing file the list is empty, and
    // opening must not create one.
    const before = readdirSync(folder).map((name) => readFileSync(join(folder, name)));
    // Opening for writing takes steps that reading skips, such as restoring rows and keeping a
    // log, so each mode must clean up by itself.
    for (const mode of [OpenMode.Readonly, OpenMode.ReadWrite]) {
      const db = new QvfDb();
      expect(() => db.openVarnix(path, mode)).toThrow(expect.objectContaining({ errorNumber }));
      expect(db.isOpen).toBe(false);
      expect(openFiles()).toEqual([]);
    }
    expect(readdirSync(folder).map((name) => readFileSync(join(folder, name)))).toEqual(before);
  });

  test("with older schemas is read as it is, and written only after an upgrade under the schema lock", () => {
    createModelFile(path, { rootSubject: { name: "Bridge" } });
    // The version stands both in a column and in the schema's JSON, so both are set to keep them
    // in agreement.
    change(
      path,
      "UPDATE ento_Schema SET VersionMajor=0, Json=json_set(Json,'$.version','00.00.00') WHERE Name='Generic'",
    );
    // Four steps in order: reading works without an upgrade, plain writing is refused, an upgrade
    // without the lock is refused, and with the lock it succeeds. The last open passes no options,
    // which shows that the upgrade was saved.
    open(OpenMode.Readonly).closeFile();
    expect(() => open()).toThrow(expect.objectContaining({ errorNumber: VarnixStatus.VersionTooOld }));
    const db = new QvfDb();
    const upgrade = { domain: DomainOptions.Upgrade };
    expect(() => db.openVarnix(path, OpenMode.ReadWrite, upgrade)).toThrow("schema lock");
    // The same object can try again, since a failed open leaves it closed; otherwise this would
    // throw that a file is open already.
    db.openVarnix(path, OpenMode.ReadWrite, { ...upgrade, schemaLockHeld: true });
    db.closeFile();
    open().closeFile();
  });

  test("is whole in one file after a crash of its writer, and can be read while it is written", () => {
    createModelFile(path, { rootSubject: { name: "Bridge" } });
    const writer = open();
    const reader = open(OpenMode.Readonly);
    writer.updateVarnixProps({ rootSubject: { name: "Tunnel" } });
    // The writer has not saved yet, so the reader still sees the old name; after the save the same
    // open reader sees the new one.
    expect(reader.getVarnixProps().name).toBe("Bridge");
    writer.connection.save();
    expect(reader.getVarnixProps().name).toBe("Tunnel");
    // What a crash leaves behind: the file and its log, with a transaction that never ended.
    writer.updateVarnixProps({ rootSubject: { name: "Lost" } });
    const crashed = join(folder, "crashed.qvf");
    // Copied while the writer is open, because the last connection to close merges the log and
    // deletes it. SQLite rebuilds the log's index from the log, so that file needs no copy.
    // Opening the copy then yields "Tunnel", the last saved name, and not "Lost".
    for (const suffix of ["", "-wal"]) copyFileSync(path + suffix, crashed + suffix);
    writer.closeFile();
    reader.closeFile();
    const db = open(OpenMode.ReadWrite, crashed);
    expect(db.getVarnixProps().name).toBe("Tunnel");
    db.closeFile();
    expect(readdirSync(folder).filter((name) => name.startsWith("crashed"))).toEqual(["crashed.qvf"]);
  });
});

function change(file: string, sql: string): void {
  const connection = new SqliteConnection(file);
  connection.execute(sql);
  connection.close();
}

/** The files of the test's folder that this process has open, where the system tells. */
function openFiles(): string[] {
  // Elsewhere the list is empty, so the check for open files passes there without testing
  // anything.
  if (process.platform !== "linux") return [];
  return readdirSync("/proc/self/fd").flatMap((name) => {
    // The listing includes the descriptor that was used to read the directory itself, which may be
    // gone when its link is read.
    try {
      const target = readlinkSync(`/proc/self/fd/${name}`);
      return target.startsWith(folder) ? [target] : [];
    } catch {
      return []; // Closed meanwhile.
    }
  });
}
