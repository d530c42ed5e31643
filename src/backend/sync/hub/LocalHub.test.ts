/*
 * Exercises a hub on disk: its briefcase ids, changesets, checkpoints and element locks. Before
 * each test a new model file becomes the start of a hub in a temporary folder, and two `LocalHub`
 * objects open the same records, so what one writes has to be seen by the other. The helpers write
 * small changeset files and copies of the starting model, which the tests push, damage or upload.
 * Ids are given out from 2 upwards, and many expectations rest on that: the first briefcase a test
 * acquires is 2, the next one 3.
 */
import {
  copyFileSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { type ChangesetFileProps, type ChangesetIdWithIndex, ChangesetType } from "#common/element/ChangesetProps.ts";
import { LockState } from "#common/element/LockState.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { type ChangesetContent, readChangesetFile, writeChangesetFile } from "#native/changeset/changesetFile.ts";
import { insertInstance } from "#native/entosql/testing/tinyModel.ts";
import { QvfDb } from "#native/QvfDb.ts";
import { FileIds } from "#native/qvf/FileIds.ts";
import type { TableChange } from "#native/schema/tableChanges.ts";
import { buildings } from "#native/schema/testing/buildings.ts";
import { idFromInteger } from "#native/sqlite/ids.ts";
import { SqliteConnection } from "#native/sqlite/SqliteConnection.ts";
import { deletePart, insertModel, insertPart, renamePart } from "#native/txn/testing/modelContent.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { FolderHub } from "./FolderHub.ts";
import { LocalHub } from "./LocalHub.ts";

/**
 * How often the random test damages a changeset. It expects at least one round to be taken and one
 * to be refused, so a much lower number could leave one of the two out.
 */
const rounds = 30;

let folder: string;
/** Two processes that have the same hub open. */
let hub: LocalHub;
let other: LocalHub;

// The model file has to exist before the hub is created from it. `hub` acts for Ann and `other`
// for Ben, which decides whose locks count as the asking user's own.
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "hub-"));
  const version0 = join(folder, "bridge.qvf");
  VarnixNative.createModelFile(version0, { rootSubject: { name: "Bridge" } });
  const varnixId = Guid.createValue();
  await LocalHub.create(join(folder, "hub"), varnixId, { daxelId: Guid.createValue(), varnixName: "Bridge", version0 });
  hub = new LocalHub(join(folder, "hub"), varnixId, "Ann");
  other = new LocalHub(join(folder, "hub"), varnixId, "Ben");
});
// Both are closed before the folder goes, as some platforms, such as Windows, refuse to delete
// files that are open.
afterEach(() => {
  hub.close();
  other.close();
  rmSync(folder, { recursive: true });
});

/** The record and the file of a changeset that follows another one. */
function create(description: string, parentId: string, changes = new Uint8Array()): Omit<ChangesetFileProps, "index"> {
  // The description is also the file name, so a test that needs two files at once must give them
  // different descriptions.
  const pathname = join(folder, description);
  // Briefcase 2 is the first that a new hub gives out. A test has to acquire it before it pushes
  // one of these.
  const header = { parentId, changesType: 0, description, briefcaseId: 2 } as const;
  const { id, size } = writeChangesetFile(pathname, { ...header, tableChanges: [] }, changes);
  return { ...header, id, size, pathname, pushDate: "", userCreated: "" };
}

/** A file of the model as it was after a changeset. */
function createVersion(changeset: ChangesetIdWithIndex, varnixId = hub.varnixId): string {
  // There is one path for all calls: a second call in a test replaces the file of the first.
  const path = join(folder, "version.qvf");
  copyFileSync(join(hub.rootDir, "version0"), path);
  const connection = new SqliteConnection(path);
  const ids = new FileIds(connection);
  // Just the ids are changed, the content stays that of the first version. The result fits a
  // changeset as long as the ones pushed up to it are empty, as those of `create` are by default.
  ids.varnixId = varnixId;
  ids.changeset = changeset;
  connection.close();
  return path;
}

describe("LocalHub", () => {
  test("gives no briefcase id out twice", () => {
    expect([hub.acquireNewBriefcaseId("Ann"), other.acquireNewBriefcaseId("Ben", "Laptop")]).toEqual([2, 3]);
    hub.releaseBriefcaseId(3);
    // A released briefcase can still be looked up, so that its id keeps its owner, but the list of
    // briefcases leaves it out.
    expect(hub.getBriefcase(3)).toEqual({ id: 3, user: "Ben", alias: "Laptop", assigned: false });
    expect(hub.getBriefcases().map(({ alias }) => alias)).toEqual(["Ann (2)"]);
    // Id 3 is free again by now, and still isn't reused.
    expect(other.acquireNewBriefcaseId("Ben")).toBe(4);
    expect(() => hub.cleanup()).toThrow("Ann (2) has a briefcase");
    // The last argument names the request. Repeating it yields the same briefcase, 5, until that
    // one is released; then the same name gets a new id, 6.
    const request = () => hub.acquireNewBriefcaseId("Ann", undefined, undefined, "request");
    expect([request(), request()]).toEqual([5, 5]);
    hub.releaseBriefcaseId(5);
    expect(request()).toBe(6);
  });

  test("leaves ids out that a copy of the records may not know, once after it was put back", () => {
    const { rootDir, varnixId } = hub;
    for (const opened of [hub, other]) opened.close();
    // The content stays the same, byte for byte; what differs is the file itself. The hub has to
    // notice that without any help from its rows.
    copyFileSync(join(rootDir, "hub.db"), join(rootDir, "copy"));
    renameSync(join(rootDir, "copy"), join(rootDir, "hub.db"));
    [hub, other] = ["Ann", "Ben"].map((user) => new LocalHub(rootDir, varnixId, user));
    const first = hub.acquireNewBriefcaseId("Ann");
    // The jump happens once. Although both objects were opened on the replaced file, the second id
    // follows directly on the first.
    expect([first > 1000, other.acquireNewBriefcaseId("Ben")]).toEqual([true, first + 1]);
  });

  test("takes back briefcases that its records have lost, with ids that can have been given out", () => {
    // 1 lies below the first id given out, 4.5 is no whole number, and 1002 is just above the
    // highest one that a new hub accepts, since 1001 passes in the next line.
    for (const id of [1, 4.5, 1002]) expect(() => hub.restoreBriefcase(id, "Ann")).toThrow("can't be the id of");
    // Restoring the same briefcase twice leaves one entry. New ids then go on above it, at 1002.
    for (let i = 0; i < 2; i++) hub.restoreBriefcase(1001, "ann@corvane.com", "Ann");
    expect(other.getBriefcases()).toMatchObject([{ id: 1001, user: "ann@corvane.com", alias: "Ann (1001)" }]);
    expect(other.acquireNewBriefcaseId("Ben")).toBe(1002);
  });

  test("keeps a shared lock until the last one has given it back", () => {
    const [ann, ben, eve] = ["Ann", "Ben", "Eve"].map((user) => hub.acquireNewBriefcaseId(user));
    const lock = (briefcaseId: number, state: LockState) =>
      hub.locks.acquireLocks(new Map([["0x5", state]]), { briefcaseId, changesetIndex: 0 });
    for (const id of [ann, ben]) lock(id, LockState.Shared);
    // Index 0 records no changeset, so Eve, who is at changeset 0, isn't told to pull and the test
    // sees the sharing alone.
    hub.locks.releaseLocksOf(ann, 0);
    expect(() => lock(eve, LockState.Exclusive)).toThrow("Ben");
    expect(hub.locks.queryLocks()).toMatchObject([{ id: "0x5", level: LockState.Shared }]);
    hub.locks.releaseLocksOf(ben, 0);
    // The row outlives the last holder: its level drops to `None`, and it isn't deleted.
    expect(hub.locks.queryLocks()).toMatchObject([{ id: "0x5", level: LockState.None }]);
    lock(eve, LockState.Exclusive);
    expect(() => lock(ann, LockState.Shared)).toThrow("Eve");
  });

  test("repairs a damaged changeset from its copy", async () => {
    hub.acquireNewBriefcaseId("Ann");
    const changeset = create("a", "");
    await hub.addChangeset(changeset);
    const sent = readFileSync(changeset.pathname);
    const [{ pathname }] = await hub.queryChangesetFiles();
    // One damage leaves a file that is too short, the other leaves none. The second starts from
    // the file that the first round has repaired.
    for (const damage of [() => truncateSync(pathname, 10), () => rmSync(pathname)]) {
      damage();
      // Asking for the files is what triggers the repair, so the result isn't needed. It is the
      // other object that asks, which didn't take the push.
      await other.queryChangesetFiles();
      expect(readFileSync(pathname)).toEqual(sent);
    }
  });

  test("keeps one line of changesets, whoever pushes", async () => {
    hub.acquireNewBriefcaseId("Ann");
    // Both follow the empty start, so whichever arrives second no longer follows the latest
    // changeset.
    const first = [create("a", ""), create("b", "")];
    const results = await Promise.allSettled([hub.addChangeset(first[0]), other.addChangeset(first[1])]);
    // Either push may win, hence the sorting.
    expect(results.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(results.find(({ status }) => status === "rejected")).toMatchObject({
      reason: { errorNumber: VarnixHubStatus.PullIsRequired },
    });
    const [{ id }] = hub.queryChangesets();
    expect(await other.addChangeset(create("c", id))).toBe(2);
    // Sending the winner again returns the index it already has, 1, and adds nothing. The loser is
    // refused again; as the test doesn't know which is which, it sends both and takes the one that
    // succeeds.
    expect(await Promise.any(first.map((changeset) => other.addChangeset(changeset)))).toBe(1);
    const history = hub.queryChangesets({ first: 1 }).map(({ index, parentId }) => [index, parentId]);
    expect(history).toEqual([
      [1, ""],
      [2, id],
    ]);
  });

  test("takes no changeset that isn't as it was sent, and none of what others have locked", async () => {
    hub.acquireNewBriefcaseId("Ann");
    hub.acquireNewBriefcaseId("Ben");
    const good = create("good", "");
    const damaged = create("damaged", "");
    const bytes = readFileSync(damaged.pathname);
    // Flips a single bit and keeps the size, so comparing sizes wouldn't reveal it.
    bytes[bytes.length - 1] ^= 1;
    writeFileSync(damaged.pathname, bytes);
    // The last two have a sound file, but a record that disagrees with it: a wrong size, and
    // briefcase 3 where the file says 2. Briefcase 3 exists, so it isn't refused for being
    // unknown.
    for (const changeset of [damaged, { ...good, size: good.size + 1 }, { ...good, briefcaseId: 3 }])
      await expect(hub.addChangeset(changeset)).rejects.toThrow("not arrived at the hub as it was sent");
    expect(readdirSync(join(hub.rootDir, "changesets"))).toEqual([]);

    const db = new DatabaseSync(join(folder, "bridge.qvf"));
    // The session records what is changed after it was created, so it has to come before the
    // update. The database is the file from which the hub's first version was made, so the change
    // fits that version.
    const session = db.createSession();
    db.exec("UPDATE fundo_Element SET UserLabel='Bridge 2'");
    const change = create("change", "", session.changeset());
    const lock = new Map([["0x1", LockState.Exclusive]]);
    hub.locks.acquireLocks(lock, { briefcaseId: 3, changesetIndex: 0 });
    await expect(hub.addChangeset(change)).rejects.toThrow("Locked by Ben (3)");
    // Releasing a briefcase gives up its locks too, and the push that was just refused goes
    // through.
    hub.releaseBriefcaseId(3);
    expect(await hub.addChangeset(change)).toBe(1);
    // It was changed without a lock. Whoever locks it next needs the change all the same.
    const next = hub.acquireNewBriefcaseId("Cem");
    const lockNext = (changesetIndex: number) => hub.locks.acquireLocks(lock, { briefcaseId: next, changesetIndex });
    // The push has noted its index 1 for element 0x1. A holder at 0 is behind it, one at 1 isn't.
    expect(() => lockNext(0)).toThrow("pull is required");
    lockNext(1);
  });

  test("has no way out of its folder", async () => {
    hub.acquireNewBriefcaseId("Ann");
    await hub.addChangeset(create("a", ""));
    const db = new DatabaseSync(join(hub.rootDir, "hub.db"));
    // Seen from the hub's folder of changesets, this path leads to the model file that
    // `beforeEach` made. As that file exists, the refusal has to come from the form of the id.
    db.exec("UPDATE timeline SET csId='../../bridge.qvf'");
    db.close();
    await expect(hub.downloadChangesets({}, join(folder, "hub", "changesets"))).rejects.toThrow("not the id of");
    const all = new FolderHub(join(folder, "all"), "Ann");
    await expect(all.getVarnix({ varnixId: "../hub" })).rejects.toThrow("not the id of");
  });

  test("keeps nothing of a file that is no model", async () => {
    const version0 = join(folder, "notes.qvf");
    writeFileSync(version0, "Notes");
    const all = new FolderHub(join(folder, "all"), "Ann");
    await expect(all.createVarnix({ daxelId: "", varnixName: "Notes", version0 })).rejects.toThrow();
    // The folder for all models may stay, but nothing of the failed attempt may be left in it.
    expect(readdirSync(join(folder, "all"))).toEqual([]);
  });

  test("finds checkpoints", async () => {
    hub.acquireNewBriefcaseId("Ann");
    // Each changeset names the one before it as its parent, and the first has the empty id.
    let id = "";
    for (let index = 1; index <= 10; index++) {
      const changeset = create(String(index), id);
      await hub.addChangeset(changeset);
      id = changeset.id;
    }
    expect(hub.queryNearestCheckpoint(4)).toBe(0);
    await hub.uploadCheckpoint({ changesetIndex: 10, localFile: createVersion({ id, index: 10 }) });
    // The previous checkpoint is never above the index asked for, while the nearest may be. Index
    // 4 is 4 away from 0 and 6 away from 10, so it gets 0; 5 is equally far from both and gets the
    // later one.
    const find = (index: number) => [hub.queryPreviousCheckpoint(index), hub.queryNearestCheckpoint(index)];
    expect([4, 5, 10, 12].map(find)).toEqual([
      [0, 0],
      [0, 10],
      [10, 10],
      [10, 10],
    ]);
  });

  // The cases are functions because the table is built before any test runs, when there is neither
  // a folder nor a changeset id. Each gets the id of changeset 1 once that has been pushed. The
  // index is `unknown` since one case passes a string.
  test.each<[string, (id: string) => { readonly changesetIndex: unknown; readonly localFile: string }]>([
    [
      "with a path for an index",
      (id) => ({ changesetIndex: "../../victim", localFile: createVersion({ id, index: 1 }) }),
    ],
    ["below the first one", () => ({ changesetIndex: -1, localFile: createVersion({ id: "", index: 0 }) })],
    ["of no changeset", (id) => ({ changesetIndex: 2, localFile: createVersion({ id, index: 1 }) })],
    ["that is no model", () => ({ changesetIndex: 1, localFile: join(folder, "victim") })],
    ["of another changeset", () => ({ changesetIndex: 1, localFile: createVersion({ id: "", index: 0 }) })],
    [
      "of another model",
      (id) => ({ changesetIndex: 1, localFile: createVersion({ id, index: 1 }, Guid.createValue()) }),
    ],
    [
      "with changes that no changeset has made",
      (id) => {
        const localFile = createVersion({ id, index: 1 });
        const db = new DatabaseSync(localFile);
        // The ids match changeset 1, so only a look at the content can tell that this file is
        // wrong.
        db.exec("UPDATE fundo_Element SET UserLabel='Other'");
        db.close();
        return { changesetIndex: 1, localFile };
      },
    ],
    [
      "that is damaged",
      (id) => {
        const localFile = createVersion({ id, index: 1 });
        // Cuts 64 KiB off the end, so the file is shorter than the number of pages that its SQLite
        // header states.
        truncateSync(localFile, statSync(localFile).size - 2 ** 16);
        return { changesetIndex: 1, localFile };
      },
    ],
  ])("takes no checkpoint %s, and writes nothing outside", async (_, prepare) => {
    hub.acquireNewBriefcaseId("Ann");
    const changeset = create("a", "");
    await hub.addChangeset(changeset);
    const victim = join(folder, "victim");
    writeFileSync(victim, "mine");
    const upload = prepare(changeset.id) as Parameters<LocalHub["uploadCheckpoint"]>[0];
    await expect(hub.uploadCheckpoint(upload)).rejects.toThrow();
    expect(readFileSync(victim, "utf8")).toBe("mine");
    // Checkpoint 0 was there from the start. Neither the records nor the folder may have gained
    // anything, not even a partly written file.
    expect([hub.getCheckpoints(), readdirSync(join(hub.rootDir, "checkpoints"))]).toEqual([[0], ["0"]]);
  });

  test("keeps a sound checkpoint that is there, whatever comes for it", async () => {
    const first = join(hub.rootDir, "checkpoints", "0");
    const before = readFileSync(first);
    const localFile = createVersion({ id: "", index: 0 });
    const db = new DatabaseSync(localFile);
    db.exec("UPDATE fundo_Element SET UserLabel='Other'");
    db.close();
    // The upload succeeds without an error, yet its content is ignored because the existing
    // checkpoint is sound.
    await hub.uploadCheckpoint({ changesetIndex: 0, localFile });
    expect(readFileSync(first).equals(before)).toBe(true);
    writeFileSync(first, "damaged");
    await hub.uploadCheckpoint({ changesetIndex: 0, localFile: createVersion({ id: "", index: 0 }) });
    // Lengths are compared rather than bytes, as `createVersion` writes into its copy and so may
    // alter bytes such as SQLite's change counter.
    expect(readFileSync(first).length).toBe(before.length);
  });

  describe("takes only changesets that everybody can apply", () => {
    const column = { name: "x", type: "TEXT" } as const;

    /** A changeset with new schemas and elements, as it is written into its file. */
    function createReal(schema = buildings()): ChangesetContent {
      const path = createVersion({ id: "", index: 0 });
      const db = new QvfDb();
      db.openVarnix(path, OpenMode.ReadWrite);
      // The changeset has to come from a briefcase that the hub has given out:
      // `writeChangesetFile` and the record must both say 2.
      db.resetBriefcaseId(2);
      db.importSchemas([schema]);
      insertModel(db);
      for (let id = 0x100; id < 0x104; id++) insertPart(db, id, id, "Buildings.Wall");
      // Makes 0x101 drive 0x102 through link 2. A case below deletes this link by that number.
      insertInstance(db, 2, "FundoCore.ElementDrivesElement", { SourceId: 0x101, TargetId: 0x102 });
      db.saveChanges();
      const pathname = join(folder, "real");
      db.changesets.createChangeset(pathname, "Build");
      db.closeFile();
      return readChangesetFile(pathname);
    }

    // Drops the old id and size and takes those of the file as written anew. Altered content
    // therefore arrives exactly as it was sent, and a refusal has to come from what the changes
    // do. The path is the same each time, so a later call overwrites the file of an earlier one.
    function write({ id: _, size: __, changes, ...header }: ChangesetContent): Omit<ChangesetFileProps, "index"> {
      const pathname = join(folder, "written");
      const written = writeChangesetFile(pathname, header, changes);
      return { ...header, ...written, uncompressedSize: changes.length, pathname, pushDate: "", userCreated: "" };
    }

    // Records the rename as one that follows from other changes, then restores the mode, so that
    // later edits count as direct again.
    function renameIndirectly(db: QvfDb, id: number): void {
      db.setTxnMode("indirect");
      renamePart(db, id, "New");
      db.setTxnMode("direct");
    }

    /** Applies the whole history to a copy, which is then opened like any model. */
    function applyAll(changesets: readonly ChangesetFileProps[]): void {
      const path = createVersion({ id: "", index: 0 });
      const db = new QvfDb();
      try {
        for (const changeset of changesets) {
          // The model is closed after each changeset and opened anew, so each one has to leave a
          // file that can be opened.
          db.openVarnix(path, OpenMode.ReadWrite);
          db.applyChangeset(changeset);
          db.closeFile();
        }
        db.openVarnix(path, OpenMode.ReadWrite);
        expect(db.schemas.findClass("FundoCore", "Element")).toBeDefined();
      } finally {
        db.closeFile();
      }
    }

    // Each case has the element that briefcase 3 locks, whether the hub takes the push, and the
    // change. In SQL the ids are decimal: 256 is 0x100 and 257 is 0x101. With 0x10 locked, the
    // change touches a part rather than the locked element itself, and is refused all the same.
    test.each<[string, number, boolean, (db: QvfDb) => void]>([
      [
        "a property of another schema",
        0x100,
        false,
        (db) => db.connection.write("UPDATE b_Part SET Height=3 WHERE Id=256"),
      ],
      ["what is below a locked model", 0x10, false, (db) => renamePart(db, 0x100, "x")],
      ["what was below a locked model", 0x10, false, (db) => deletePart(db, 0x100)],
      ["what only claims to follow other changes", 0x100, false, (db) => renameIndirectly(db, 0x100)],
      [
        "what follows other changes",
        0x100,
        true,
        (db) => {
          const classId = db.schemas.findClass("FundoCore", "ElementDrivesElement")?.id ?? 0;
          // Adds a link from 0x101 to 0x100 in the same changeset. That gives the indirect rename
          // of 0x100 a cause; the case before it has none and is refused.
          db.connection.write("INSERT INTO fundo_ElementLink VALUES(1,?,257,256,NULL)", classId);
          renameIndirectly(db, 0x100);
        },
      ],
      [
        "what follows a driver that lets go",
        0x102,
        true,
        (db) => {
          db.connection.write("DELETE FROM fundo_ElementLink WHERE Id=2");
          renameIndirectly(db, 0x102);
        },
      ],
    ])("and that change nothing which others have locked: %s", async (_, locked, isTaken, change) => {
      // The promise isn't awaited here, so that either outcome can be checked below. A push that
      // is taken gets index 2, as `pushChange` has pushed the schemas and elements as 1.
      const push = pushChange(locked, change);
      if (isTaken) expect(await push).toBe(2);
      else await expect(push).rejects.toThrow("Locked by Ben (3)");
    });

    test("and with new properties for what others have locked", async () => {
      // The first changeset has walls and doors without properties, and the import of 1.1.0 adds
      // them. Element 0x100 is a wall that Ben has locked, but a new property of its class doesn't
      // count as a change to it.
      const schema = buildings();
      schema.items.Wall.properties = [];
      schema.items.Door.properties = [];
      expect(await pushChange(0x100, (db) => db.importSchemas([buildings("1.1.0")]), schema)).toBe(2);
    });

    test.each([
      ["the root subject", "DELETE FROM fundo_Element WHERE Id=1", "no root subject"],
      ["a class that has elements", "DELETE FROM ento_Class WHERE Name='Wall'", "is gone, and has elements"],
      [
        "a class that others derive from",
        "DELETE FROM ento_Class WHERE Name='Part'",
        "derives from a class that is gone",
      ],
      [
        "the column of a property",
        "UPDATE ento_Map SET TableName='fundo_Model' WHERE Path='Height'",
        "has no column for a property",
      ],
      ["the document of a class", "UPDATE ento_Class SET Json='{' WHERE Name='Wall'", "Wall is damaged"],
    ])("and that leave what everybody needs: %s", async (_, sql, message) => {
      const change = (db: QvfDb) => {
        // Has to come before the write: with foreign keys on, SQLite could refuse the deletion or
        // carry it on to other rows, and the hub wouldn't get the changeset that the case is
        // about.
        db.connection.execute("PRAGMA foreign_keys=OFF");
        db.connection.write(sql);
      };
      // The type is set by hand because plain SQL, not an import, has changed the rows of the
      // schemas.
      const push = pushChange(0x10, change, buildings(), { changesType: ChangesetType.Schema });
      await expect(push).rejects.toThrow(message);
    });

    /** Pushes a change while somebody else has locked an element. */
    async function pushChange(
      locked: number,
      change: (db: QvfDb) => void,
      schema = buildings(),
      header: Partial<ChangesetContent> = {},
    ): Promise<number> {
      hub.acquireNewBriefcaseId("Ann");
      hub.acquireNewBriefcaseId("Ben");
      const first = write(createReal(schema));
      await hub.addChangeset(first);
      const db = new QvfDb();
      db.openVarnix(createVersion({ id: "", index: 0 }), OpenMode.ReadWrite);
      // The model must catch up before the change is made. It also has to happen before the second
      // call of `write`, which overwrites the file that `first` refers to.
      db.applyChangeset({ ...first, index: 1 });
      db.resetBriefcaseId(2);
      change(db);
      db.saveChanges();
      const pathname = join(folder, "change");
      db.changesets.createChangeset(pathname, "Change");
      db.closeFile();
      // Ben locks after the first push and states index 1. That push created the element, so with
      // index 0 he would be told to pull.
      hub.locks.acquireLocks(new Map([[idFromInteger(BigInt(locked)), LockState.Exclusive]]), {
        briefcaseId: 3,
        changesetIndex: 1,
      });
      return hub.addChangeset(write({ ...readChangesetFile(pathname), ...header }));
    }

    // Each case replaces one part of a changeset that is otherwise sound. The casts let values
    // through that the types rule out, as a file can hold them nevertheless.
    test.each<[string, Partial<ChangesetContent>]>([
      ["a new column of a local table", { tableChanges: [{ table: "qvf_GoneTxn", isNew: false, columns: [column] }] }],
      ["a table that is there", { tableChanges: [{ table: "fundo_Model", isNew: true, columns: [column] }] }],
      ["a table change without columns", { tableChanges: [{ table: "fundo_Element" } as TableChange] }],
      ["no table change", { tableChanges: [null as unknown as TableChange] }],
      ["schemas in a regular changeset", { changesType: ChangesetType.Regular }],
      ["rows without their tables", { tableChanges: [] }],
      ["half a row", { changes: new Uint8Array([0x54, 1, 1]) }],
    ])("not with %s", async (_, changed) => {
      hub.acquireNewBriefcaseId("Ann");
      await expect(hub.addChangeset(write({ ...createReal(), ...changed }))).rejects.toThrow();
      const files = readdirSync(hub.rootDir, { recursive: true }).map(String);
      // The pattern asks for at least one character after the folder's name, so the empty folders
      // themselves don't count.
      expect(files.filter((name) => /^(changesets|copies)./.test(name))).toEqual([]);
      // The refusal leaves the line of changesets untouched: the sound one still becomes the
      // first.
      expect(await hub.addChangeset(write(createReal()))).toBe(1);
    });

    test("as shows by applying random damage to a copy", async () => {
      hub.acquireNewBriefcaseId("Ann");
      // The fixed seed makes each run apply the same damage, so a failure can be repeated.
      const random = seededRandom(7);
      const real = createReal();
      let taken = 0;
      for (let round = 0; round < rounds; round++) {
        // Copies the bytes, so that damage doesn't add up from round to round.
        const changes = Uint8Array.from(real.changes);
        for (let count = random.integer(1, 3); count > 0; count--)
          changes[random.integer(0, changes.length - 1)] = random.integer(0, 255);
        // Follows the latest changeset that was taken. With a fixed parent, rounds after the first
        // success would be refused for their place in the line, whatever their content.
        const parentId = hub.getChangesetByIndex(hub.latestChangesetIndex).id;
        try {
          await hub.addChangeset(write({ ...real, parentId, changes }));
        } catch {
          continue;
        }
        taken++;
        // Being refused is fine, but what the hub takes must apply. The whole history is applied
        // from the first version, since an earlier damage may show only together with a later
        // changeset.
        applyAll(await hub.queryChangesetFiles({ first: 1 }));
      }
      // Guards the test itself: if each round were refused, nothing would have been applied, and
      // if each were taken, the damage would have tested nothing.
      expect(taken).toBeGreaterThan(0);
      expect(taken).toBeLessThan(rounds);
    });
  });
});

describe("HubLocks", () => {
  const { None, Shared, Exclusive } = LockState;
  const pull = { errorNumber: VarnixHubStatus.PullIsRequired };

  /** Asks for a lock on one element; returns what is in the way. */
  function lock(briefcaseId: number, state: LockState, changesetIndex = 0, id = "0x5"): unknown {
    // Returns the error instead of throwing it, so a test can compare several attempts in one
    // array. The request goes through Ben's object, while the tests mostly read through Ann's.
    try {
      other.locks.acquireLocks(new Map([[id, state]]), { briefcaseId, changesetIndex });
      return "locked";
    } catch (error) {
      return error;
    }
  }

  beforeEach(() => {
    // Ann has briefcase 2, Ben 3 and Cem 4.
    for (const user of ["Ann", "Ben", "Cem"]) hub.acquireNewBriefcaseId(user);
  });

  test("say who is in the way", () => {
    // Asking again for a shared lock that one has changes nothing: the second row is skipped.
    expect([lock(2, Shared), lock(3, Shared), lock(3, Shared)]).toEqual(["locked", "locked", "locked"]);
    expect(hub.locks.querySharedLockHolders("0x5")).toEqual(new Set([2, 3]));
    expect(lock(2, Exclusive)).toMatchObject({
      message: "Locked by Ben (3)",
      holders: "Ben",
      // Ben asks.
      areOwn: true,
      conflictingLocks: [{ objectId: "0x5", state: Shared, briefcaseIds: [3] }],
    });
    // Only one's own.
    expect([lock(4, None), lock(3, None), lock(2, Exclusive)]).toEqual(["locked", "locked", "locked"]);
    expect(lock(3, Shared)).toMatchObject({ message: "Locked by Ann (2)", holders: "Ann", areOwn: false });
    expect(hub.locks.queryAllLocks(2)).toEqual([{ id: "0x5", state: Exclusive }]);
    // Lowers Ann's lock from exclusive to shared. Ben can then share it, but her share still keeps
    // him from having it exclusively.
    hub.locks.abandonLocks(new Map([["0x5", Shared]]), 2);
    expect([lock(3, Shared), lock(3, Exclusive)]).toMatchObject(["locked", { message: "Locked by Ann (2)" }]);
    expect(() => hub.locks.downgradeExclusiveLockToShared("0x5", 3)).toThrow("lock not held by this briefcase");
  });

  // The expected results are for a shared request at changeset 3, an exclusive one at 3 and an
  // exclusive one at 5. After an exclusive lock released with 5, both at 3 are behind. After a
  // shared one, just the exclusive request has to pull, as sharing changes nothing. Index 0 is not
  // recorded.
  test.each([
    ["exclusively", Exclusive, 5, [pull, pull, "locked"]],
    ["shared", Shared, 5, ["locked", pull, "locked"]],
    ["without changes", Exclusive, 0, ["locked", "locked", "locked"]],
  ])("that were held %s: who is behind has to pull first", (_, state, index, expected) => {
    lock(2, state);
    hub.locks.releaseAllLocks(2, index);
    const ask = (wanted: LockState, changesetIndex: number) => {
      const result = lock(3, wanted, changesetIndex);
      // Gives the lock back with index 0, so the next attempt finds no holder and the same
      // recorded indexes.
      hub.locks.releaseAllLocks(3, 0);
      return result;
    };
    expect([ask(Shared, 3), ask(Exclusive, 3), ask(Exclusive, 5)]).toMatchObject(expected);
  });

  test("that were shared need the latest changeset of all who shared them, whoever releases them last", () => {
    for (const briefcaseId of [2, 3]) lock(briefcaseId, Shared);
    // The higher index is released first. If the later release with 4 replaced the 5, briefcase 4
    // would get the lock at changeset 4 without the changes of 5.
    hub.locks.releaseAllLocks(3, 5);
    hub.locks.releaseAllLocks(2, 4);
    expect([lock(4, Exclusive, 4), lock(4, Exclusive, 5)]).toMatchObject([pull, "locked"]);
    hub.locks.releaseAllLocks(4, 0);
    // The hub itself notes who has pushed.
    lock(2, Shared, 5);
    // Raises the index while the lock is still held. The release with 0 that follows can't lower
    // it, so 5 is behind and 6 isn't.
    hub.locks.noteChangeset(2, 6);
    hub.locks.releaseAllLocks(2, 0);
    expect([lock(4, Exclusive, 5), lock(4, Exclusive, 6)]).toMatchObject([pull, "locked"]);
  });

  test("are those of a briefcase that has moved, but not those of its copy", () => {
    const ask = (id: string, request: number, origin?: { readonly id: string; readonly request: number }) => {
      // Stays undefined when the request arrives late, because `runFor` then doesn't call back.
      let holder: number | undefined;
      hub.locks.runFor({ varnixId: hub.varnixId, briefcaseId: 2, copy: { id, request, origin } }, (found) => {
        holder = found;
      });
      return holder;
    };
    // The office copy names request 1 of home as its origin, and home has asked nothing since. So
    // the briefcase has moved, and office takes over the number 2.
    expect([ask("home", 1), ask("office", 3, { id: "home", request: 1 })]).toEqual([2, 2]);
    // The same request may arrive twice, and an earlier one late.
    expect([ask("office", 3), ask("office", 2), ask("office", 5)]).toEqual([2, undefined, 2]);
    // Office has reached request 5 by now, beyond the 3 from which this one stems, so both are in
    // use. The copy gets a number of its own: 2 + 2 ** 24 = 16777218.
    const copy = ask("copy", 6, { id: "office", request: 3 }) ?? 0;
    expect(copy).toBeGreaterThan(2);
    lock(2, Exclusive, 0, "0x5");
    lock(copy, Exclusive, 0, "0x6");
    // Releases the locks of briefcase 2 under its other numbers and spares the number 2 itself, so
    // 0x5 stays and 0x6 goes.
    hub.locks.releaseAllLocks(2, 0, 2);
    expect([2, copy].map((holder) => hub.locks.queryAllLocks(holder).length)).toEqual([1, 0]);
  });

  test("give all or nothing", () => {
    lock(2, Exclusive, 0, "0x7");
    // 0x5 is free and comes first, so it is granted before 0x7 turns out to be taken. The error
    // has to undo that grant.
    const locks = new Map([
      ["0x5", Exclusive],
      ["0x7", Exclusive],
    ]);
    expect(() => hub.locks.acquireLocks(locks, { briefcaseId: 3, changesetIndex: 0 })).toThrow("Locked by Ann (2)");
    expect(hub.locks.queryAllLocks(3)).toEqual([]);
    // Asking for `None` gives back one's own lock, even an exclusive one.
    lock(2, None, 0, "0x7");
    expect(hub.locks.queryAllLocks(2)).toEqual([]);
  });
});
