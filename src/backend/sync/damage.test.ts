/*
 * Brings a hub, a briefcase or a download into a state that trouble would leave, and checks that
 * people's work survives it or that they are told. Before each test there is a new hub and a
 * briefcase of Ann's with one change, "First", that is not pushed yet. The tests work on the hub's
 * folder directly: they copy it, put the copy back, or overwrite files in it. Other people come in
 * through `shared.openBriefcase`, which also makes their profile the current one, so the order of
 * these calls matters where `BriefcaseManager` is used.
 */
import {
  cpSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { copySample, findPart } from "#backend/sample/testing/openSample.ts";
import { ProgressStatus } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import { machine } from "#backend/state/machine.ts";
import { LockState } from "#common/element/LockState.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { BriefcaseManager } from "./BriefcaseManager.ts";
import { CheckpointManager } from "./CheckpointManager.ts";
import { FolderHub } from "./hub/FolderHub.ts";
import type { HubAccess } from "./hub/HubAccess.ts";
import { ServerBasedLocks } from "./ServerBasedLocks.ts";
import { StashManager } from "./StashManager.ts";
import { SharedSample } from "./testing/SharedSample.ts";

const id = BriefcaseDb.rootSubjectId;
const rubbish = "rubbish".repeat(10_000);
let shared: SharedSample;
let hubFolder: string;
let modelFolder: string;
let ann: BriefcaseDb;

// Leaves Ann with the exclusive lock of the root subject and one change that is not pushed. Tests
// that need a pushed changeset begin with `push`, which then makes number 1.
beforeEach(async () => {
  shared = new SharedSample();
  await shared.create();
  hubFolder = join(shared.folder, "hub");
  modelFolder = join(hubFolder, shared.varnixId);
  ann = await shared.openBriefcase("Ann");
  await rename("First");
});
afterEach(() => shared.dispose());

async function change(db: BriefcaseDb, element: Id64String, userLabel: string): Promise<void> {
  await db.locks.acquireLocks({ exclusive: element });
  withEditTxn(db, (txn) => txn.updateElement({ id: element, userLabel }));
}
const rename = (userLabel: string) => change(ann, id, userLabel);
const push = () => ann.pushChanges({ description: "Work" });

const copyHub = () => cpSync(hubFolder, `${hubFolder}.copy`, { recursive: true });
/**
 * Moves the copy, so each `copyHub` serves for one return. The hub that was in use is kept beside
 * it as `.old`, while `shared.hub` goes on as the same object and has to cope with the exchange.
 */
function putHubBack(): void {
  renameSync(hubFolder, `${hubFolder}.old`);
  renameSync(`${hubFolder}.copy`, hubFolder);
}

test("a hub that was put back from a copy gets what is pushed", async () => {
  await push();
  copyHub();
  putHubBack();
  await rename("Second");
  await push();
  // A new hub object reads what lies in the folder now. `shared.hub` would not show whether the
  // push went there or to files that had been moved away.
  const other = new FolderHub(hubFolder, "Ben");
  expect((await other.getLatestChangeset(shared)).index).toBe(2);
  other.close();
});

test("a hub that was put back from an older copy gets back what it had, and who had it", async () => {
  copyHub();
  const ben = await shared.openBriefcase("Ben");
  await push();
  await rename("Second");
  await push();
  await ben.pullChanges();
  await ben.locks.acquireLocks({ shared: id });
  withEditTxn(ben, (txn) => Subject.insert(txn, id, "Ben's"));
  const before = await shared.hub.queryChangesets(shared);
  // The copy has neither changeset and doesn't know Ben, who has both and one change of his own.
  putHubBack();
  // Nobody gets the id that Ben has, whom the copy doesn't know.
  const cem = await shared.openBriefcase("Cem");
  expect(cem.briefcaseId).not.toBe(ben.briefcaseId);
  await ben.pushChanges({ description: "Ben's" });
  const after = await shared.hub.queryChangesets(shared);
  // Ben's push has brought back Ann's two changesets with their ids and in their order, and put
  // his own after them as the third.
  expect(after.map((changeset) => changeset.id)).toEqual([
    ...before.map((changeset) => changeset.id),
    ben.changeset.id,
  ]);
  for (const db of [ann, cem]) {
    await db.pullChanges();
    expect(db.changeset).toEqual(ben.changeset);
  }
});

test("work that a hub has lost comes again although others have gone on without it", async () => {
  const cem = await shared.openBriefcase("Cem");
  const ben = await shared.openBriefcase("Ben");
  const [wall, other] = ["Wall 0.1", "Wall 0.2"].map((name) => findPart(ben, name));
  // Holds no changeset. Of what follows, it will lack "First" and Ben's changes of two walls;
  // after its return, Cem's change of one of these walls is the first that it gets.
  copyHub();
  await push();
  await ben.pullChanges();
  await change(ben, wall, "Ben's");
  await change(ben, other, "Lost");
  await ben.pushChanges({ description: "Work" });
  await ann.pullChanges();
  await rename("Second");
  putHubBack();
  // The copy knows locks that were given back since.
  await shared.hub.abandonAllLocks(ann);
  await change(cem, other, "Cem's");
  await cem.pushChanges({ description: "Work" });
  await ben.pullChanges();
  expect(ben.elements.getElementProps(wall).userLabel).toBe("Ben's");
  // His two changes were pushed once and are no longer his to undo, although they wait to be sent
  // again.
  await expect(ben.txns.reverseTxns(1)).rejects.toMatchObject({ errorNumber: VarnixStatus.NotFound });
  for (const db of [ben, ann, ben, cem]) await db.pushChanges({ description: "Work" });
  for (const db of [ann, ben, cem]) {
    // "Lost" gives way to "Cem's" on the same wall, which the hub got while it knew nothing of the
    // other.
    expect([id, wall, other].map((element) => db.elements.getElementProps(element).userLabel)).toEqual([
      "Second",
      "Ben's",
      "Cem's",
    ]);
    // Cem's change, the two lost changesets and "Second" make four: nothing was sent twice.
    expect(db.changeset.index).toBe(4);
  }
});

test("people send what the hub has lost although others have locked the same since, and all have the newer work", async () => {
  await push();
  const ben = await shared.openBriefcase("Ben");
  const cem = await shared.openBriefcase("Cem");
  const walls = ["Wall 0.1", "Wall 0.2", "Wall 0.3"].map((name) => findPart(ann, name));
  copyHub();
  for (const wall of [walls[0], walls[2]]) await change(ann, wall, "Ann's");
  await ann.pushChanges({ description: "Walls" });
  await change(ben, walls[1], "Ben's");
  await ben.pushChanges({ description: "Walls" });
  putHubBack();
  await change(cem, id, "Cem's");
  await cem.pushChanges({ description: "Site" });
  for (const db of [ann, ben]) await db.pullChanges();
  // Each takes a wall that a lost changeset of somebody else has changed: Ann takes Ben's, Ben and
  // Cem take those of Ann. The hub has forgotten both changesets and their locks, so it agrees.
  await change(ann, walls[1], "Ann's new");
  await change(ben, walls[0], "Ben's new");
  await change(cem, walls[2], "Cem's new");
  // No pull follows before the labels are compared, so the second turns of Ben and Ann also have
  // to fetch what came after their first.
  for (const db of [ann, ben, cem, ben, ann]) await db.pushChanges({ description: "New" });
  for (const db of [ann, ben, cem])
    expect([id, ...walls].map((wall) => db.elements.getElementProps(wall).userLabel)).toEqual([
      "Cem's",
      "Ben's new",
      "Ann's new",
      "Cem's new",
    ]);
  const history = await shared.hub.queryChangesets(shared);
  expect(history.map(({ description }) => description)).toEqual(["Work", "Site", "Walls", "New", "New", "New"]);
});

test("a changeset that was damaged in the hub comes back from whoever has it", async () => {
  await push();
  const ben = await shared.openBriefcase("Ben");
  await rename("Second");
  await push();
  // The hub keeps a changeset twice. The loop damages both, so that neither can stand in for the
  // other.
  const files = ["changesets", "copies"].map((folder) => join(modelFolder, folder, ann.changeset.id));
  const [bytes] = files.map((file) => readFileSync(file));
  for (const damage of [(file: string) => writeFileSync(file, rubbish), (file: string) => rmSync(file)]) {
    files.forEach(damage);
    // A change of Ben's that waits: the failed pull must leave it as it is.
    withEditTxn(ben, (txn) => txn.saveFileProperty({ namespace: "app", name: "colour" }, "red"));
    await expect(ben.pullChanges()).rejects.toThrow(`changeset 2, "Work" of Ann, is damaged`);
    expect(ben.nativeDb.txns.hasPendingTxns).toBe(true);
    await ann.pullChanges();
    for (const file of files) expect(readFileSync(file)).toEqual(bytes);
    await ben.txns.reverseAll();
  }
  // One of them is enough.
  writeFileSync(files[0], rubbish);
  await ben.pullChanges();
  expect(ben.elements.getElementProps(id).userLabel).toBe("Second");
});

test("what killed processes have left in the hub is deleted, but nothing that others may be writing", async () => {
  await push();
  const { hub, varnixId } = shared;
  const changesets = join(modelFolder, "changesets");
  const checkpoints = join(modelFolder, "checkpoints");
  const [{ id: pushed }] = await hub.queryChangesets({ varnixId });
  const [old, writing] = [Guid.createValue(), Guid.createValue()].map((model) => join(hubFolder, `${model}.new`));
  for (const folder of [old, writing]) mkdirSync(folder);
  const files = [
    [join(old, "hub.db"), 2],
    [join(writing, "hub.db"), 0],
    [join(changesets, "a1"), 31],
    [join(changesets, "a2"), 29],
    [join(checkpoints, "1.a"), 2],
    [join(checkpoints, "1.b"), 0],
  ] as const;
  const age = (path: string, days: number) => utimesSync(path, 0, Date.now() / 1000 - days * 86_400);
  for (const [path, days] of files) {
    writeFileSync(path, "");
    age(path, days);
  }
  // Comes after the files, since writing into a folder makes the folder new again. `writing` looks
  // 100 days old itself but has a new `hub.db`, which is what counts; the pushed changeset is as
  // old and must stay because it belongs to the history.
  for (const path of [old, writing, join(changesets, pushed)]) age(path, 100);
  await hub.createVarnix({ daxelId: ann.daxelId, varnixName: "Other", version0: copySample() });
  const localFile = join(shared.folder, "first.qvf");
  await CheckpointManager.downloadCheckpoint({ checkpoint: await CheckpointManager.toCheckpointProps(ann), localFile });
  await hub.uploadCheckpoint({ varnixId, changesetIndex: 1, localFile });
  expect([old, writing].map((folder) => existsSync(folder))).toEqual([false, true]);
  // "a1", 31 days old, is gone, and "a2", 29 days old, stays: a changeset file that is in no
  // history may lie there that long. The leftovers of models and checkpoints go at an age of two
  // days already.
  expect(readdirSync(changesets).sort()).toEqual(["a2", pushed].sort());
  expect(readdirSync(checkpoints).sort()).toEqual(["0", "1", "1.b"]);
});

test("a model without its records begins no new history, and hides no other model", async () => {
  await shared.hub.createVarnix({ daxelId: ann.daxelId, varnixName: "Other", version0: copySample() });
  // SQLite keeps commits in `-wal` until they are moved into the database, so the records are gone
  // only when all three files are.
  for (const end of ["", "-wal", "-shm"]) rmSync(join(modelFolder, `hub.db${end}`));
  await expect(push()).rejects.toThrow("records of model");
  expect(ann.nativeDb.txns.hasPendingTxns).toBe(true);
  // The list has just the other model: one whose records are gone is left out, and doesn't make
  // the query fail.
  expect(await shared.hub.queryVarnixs(ann)).toMatchObject([{ name: "Other" }]);
});

test("a briefcase stays while the hub can't take its locks back", async () => {
  // Ann still holds the lock of the root subject. If her briefcase went now, nobody would be left
  // to give it back.
  renameSync(hubFolder, `${hubFolder}.away`);
  await expect(BriefcaseManager.deleteBriefcase(shared.varnixId)).rejects.toThrow("can't be reached");
  expect(await BriefcaseManager.getBriefcaseProps(shared.varnixId)).toMatchObject({ fileName: ann.pathName });
});

test("whoever opens a briefcase again while a slow hub takes it back gets a new one, which stays", async () => {
  const { hub, varnixId } = shared;
  const { pathName } = ann;
  const release = hub.releaseBriefcaseId.bind(hub);
  // Holds back the hub's answer: `release` runs only when `resolve` is called, and the removal
  // waits until then.
  const { promise: answer, resolve } = Promise.withResolvers<void>();
  vi.spyOn(hub, "releaseBriefcaseId").mockImplementationOnce((arg) => answer.then(() => release(arg)));
  const removal = BriefcaseManager.deleteBriefcase(varnixId);
  // Once the briefcase is closed, the removal has begun and waits for the hub. Opening the file is
  // refused in this state, but a download may start.
  await vi.waitUntil(() => !ann.isOpen, { timeout: 60_000 });
  expect(() => BriefcaseDb.open(pathName)).toThrow("is being removed");
  const download = BriefcaseManager.downloadBriefcase({ varnixId });
  resolve();
  await removal;
  const { fileName } = await download;
  // The new briefcase has another path, so the end of the removal, which is about the old file,
  // doesn't hit it.
  expect([fileName === pathName, existsSync(fileName)]).toEqual([false, true]);
});

test("the hub is right where its records of locks and those of a briefcase differ, or the latter are damaged", async () => {
  const file = ServerBasedLocks.fileOf(ann.pathName);
  ann.close();
  const bytes = readFileSync(file);
  // Other content altogether, the first half alone, and a file of which only the first 4096 bytes
  // are intact. In the three cases the lock has to come from the hub. `Buffer.from` copies, so
  // that `bytes` stays whole.
  for (const damaged of [rubbish, bytes.subarray(0, bytes.length / 2), Buffer.from(bytes).fill(255, 4096)]) {
    writeFileSync(file, damaged);
    ann = await shared.openBriefcase("Ann");
    expect(ann.locks.holdsExclusiveLock(id)).toBe(true);
    ann.close();
  }
  ann = await shared.openBriefcase("Ann");
  // A process may end before it has noted what the hub did.
  await shared.hub.abandonAllLocks(ann);
  ann.close();
  const ben = await shared.openBriefcase("Ben");
  await ben.locks.acquireLocks({ exclusive: id });
  ann = await shared.openBriefcase("Ann");
  expect(ann.locks.holdsExclusiveLock(id)).toBe(false);
  await ben.locks.abandonAllLocks();
  // Needs the lock again, as "First" has waited all the time; Ben has just given it back.
  await push();
});

test("a damaged briefcase says that it is damaged, wherever that is noticed", () => {
  const { pathName } = ann;
  ann.close();
  const bytes = readFileSync(pathName);
  const pageSize = 4096;
  const results = new Set<unknown>();
  // Blanks 20 × 4096 = 81,920 bytes at a time. Page 0 is spared: it has the header by which SQLite
  // knows its files, and without it the error would be another.
  for (let page = 1; page * pageSize < bytes.length; page += 20) {
    const damaged = Buffer.from(bytes);
    damaged.subarray(page * pageSize, (page + 20) * pageSize).fill(0);
    writeFileSync(pathName, damaged);
    try {
      BriefcaseDb.open(pathName).close();
    } catch (error) {
      results.add((error as { errorNumber?: number }).errorNumber);
    }
  }
  // A place that nobody reads on opening gives no error and adds nothing. Where there is an error,
  // it is the same one throughout.
  expect([...results]).toEqual([DbResult.QO_SQLITE_CORRUPT]);
});

test("whoever has lost a lock doesn't write over what others have done since", async () => {
  const wall = findPart(ann, "Wall 1.1");
  await ann.locks.acquireLocks({ exclusive: wall });
  withEditTxn(ann, (txn) => txn.updateElement({ id: wall, userLabel: "Ann's" }));
  withEditTxn(ann, (txn) => {
    txn.updateElement({ id, userLabel: "Site" });
    txn.insertAspect({ classFullName: "FundoCore:ChannelRootAspect", element: { id }, owner: "app" });
  });
  // A stash replaces what others have done, but not for good.
  await StashManager.restore({ db: ann, stash: await StashManager.stash({ db: ann, description: "" }) });
  // As after an older copy of the hub is put back.
  await shared.hub.abandonAllLocks(ann);
  const ben = await shared.openBriefcase("Ben");
  await ben.locks.acquireLocks({ exclusive: id });
  // Two refusals for two reasons: now Ben holds the lock; later he has given it back with his
  // push, but has changed the same element meanwhile.
  await expect(push()).rejects.toThrow("Locked by Ben");
  withEditTxn(ben, (txn) => txn.updateElement({ id, userLabel: "Ben's" }));
  await ben.pushChanges({ description: "Work" });
  const message = expect.stringContaining("after its lock got lost");
  await expect(push()).rejects.toMatchObject({ message, elementId: id });
  expect([ann.elements.getElementProps(id).userLabel, ann.nativeDb.txns.hasPendingTxns]).toEqual(["Site", true]);
  const dropped: unknown[] = [];
  ann.txns.rebaser.onPullMergeEnd.addListener(({ unkeptChanges }) => dropped.push(...(unkeptChanges ?? [])));
  await ann.pullChanges({ keepsTheirs: true });
  const readLabel = (element: Id64String) => ann.elements.getElementProps(element).userLabel;
  // Only what clashes goes: the wall, which nobody else has changed, keeps Ann's label.
  expect([readLabel(id), readLabel(wall)]).toEqual(["Ben's", "Ann's"]);
  const aspects = ann.nativeDb.connection.readRows("SELECT Id FROM fundo_ElementAspect WHERE ElementId=1");
  expect(aspects, "what is left of the change that was given up").toEqual([]);
  expect(dropped, "which people are told").toEqual([1, 2].map(() => expect.objectContaining({ id })));
  await push();
});

test("two people who have each locked what the other has changed can send when one gives up", async () => {
  await push();
  const [ben, cem] = [await shared.openBriefcase("Ben"), await shared.openBriefcase("Cem")];
  const [wall, other] = ["Wall 0.1", "Wall 0.2"].map((name) => findPart(ann, name));
  const aspect = { classFullName: "FundoCore:ChannelRootAspect", element: { id: other }, owner: "app" };
  await change(ann, wall, "Ann's");
  await shared.hub.revokeLocks(ann);
  // While Cem has the wall, Ann's pull can't get her lost lock back. Ann then does the same to Ben
  // with the second wall.
  await cem.locks.acquireLocks({ exclusive: wall });
  await ann.pullChanges();
  await change(ben, other, "Ben's");
  withEditTxn(ben, (txn) => txn.insertAspect(aspect));
  await shared.hub.revokeLocks(ben);
  await change(ann, other, "Ann's");
  await ben.pullChanges();
  await cem.locks.abandonAllLocks();
  // Now Ben holds the lock of the first wall, Ann that of the second, and each of them has changed
  // both.
  await change(ben, wall, "Ben's");
  const send = (db: BriefcaseDb) => db.pushChanges({ description: "Work" });
  for (const db of [ann, ben]) await expect(send(db)).rejects.toThrow("Locked by");
  // Ben gives up his change of the second wall and the aspect on it, and keeps that of the first,
  // whose lock he has. After he has sent it, Ann gives up her change of the first wall.
  await ben.pullChanges({ keepsTheirs: true });
  const aspects = ben.nativeDb.connection.readRows("SELECT Id FROM fundo_ElementAspect");
  expect(aspects, "what is left of the change that was given up").toEqual([]);
  await send(ben);
  await ann.pullChanges({ keepsTheirs: true });
  for (const db of [ann, ben]) await send(db);
  for (const db of [ann, ben])
    expect([wall, other].map((id) => db.elements.getElementProps(id).userLabel)).toEqual(["Ben's", "Ann's"]);
});

// In the first case 2 ** 16 = 65,536 bytes are left. In the second only the last 100 bytes turn to
// zeros, so that the size is still right.
test.each<[string, (file: string) => void]>([
  ["has lost its end", (file) => truncateSync(file, 2 ** 16)],
  [
    "has other bytes where nobody looks at first",
    (file) => {
      const bytes = readFileSync(file);
      writeFileSync(file, bytes.fill(0, bytes.length - 100));
    },
  ],
])("a download that %s is thrown away, and made again", async (_, damage) => {
  await push();
  const { hub } = shared;
  const download = hub.downloadCheckpoint.bind(hub);
  const downloading = vi.spyOn(hub, "downloadCheckpoint").mockImplementationOnce(async (arg) => {
    // The checksum is that of the whole file: the damage is done after the hub has delivered it,
    // so the two no longer fit together.
    const checksum = await download(arg);
    damage(arg.targetFile);
    return checksum;
  });
  const ben = await shared.openBriefcase("Ben");
  expect([ben.elements.getElementProps(id).userLabel, downloading.mock.calls.length]).toEqual(["First", 2]);
});

test("downloads that were cut off or cancelled leave nothing behind", async () => {
  const { hub, varnixId, folder } = shared;
  hostState.profileDir = join(folder, "Ben");
  const path = BriefcaseManager.getVarnixPath(varnixId);
  mkdirSync(path, { recursive: true });
  // What a process leaves that was killed during a download: the id is taken at the hub, and the
  // file has only begun.
  writeFileSync(join(path, `${await hub.acquireNewBriefcaseId({ varnixId })}.new`), "");
  const acquire = hub.acquireNewBriefcaseId.bind(hub);
  vi.spyOn(hub, "acquireNewBriefcaseId").mockImplementationOnce(async (arg) => {
    await acquire(arg);
    throw new Error("The answer got lost");
  });
  await expect(BriefcaseManager.downloadBriefcase({ varnixId })).rejects.toThrow("got lost");
  const cancelled = BriefcaseManager.downloadBriefcase({ varnixId, onProgress: () => ProgressStatus.Abort });
  await expect(cancelled).rejects.toMatchObject({ errorNumber: ChangeSetStatus.DownloadCancelled });
  expect(readdirSync(path)).toEqual([]);
  // The ids that were taken at the hub for Ben would stand in the way of `deleteVarnix` if they
  // had not been given back, so only Ann's briefcase has to be deleted here.
  hostState.profileDir = join(folder, "Ann");
  await BriefcaseManager.deleteBriefcase(varnixId);
  // It would be refused if there were a briefcase.
  await hub.deleteVarnix({ varnixId });
});

test("people get the locks of their changes again when the hub has lost them, before others do", async () => {
  await push();
  const ben = await shared.openBriefcase("Ben");
  const people = [ann, ben];
  const walls = ["Wall 0.1", "Wall 0.2"].map((name) => findPart(ann, name));
  const renameWall = async (person: number, wall: Id64String) => {
    await people[person].locks.acquireLocks({ exclusive: wall });
    withEditTxn(people[person], (txn) => txn.updateElement({ id: wall, userLabel: `Wall of ${person}` }));
  };
  // Taken before the walls are locked, so the hub that comes back knows of neither lock.
  copyHub();
  for (const [person, wall] of walls.entries()) await renameWall(person, wall);
  putHubBack();
  const pullFirst = { errorNumber: VarnixHubStatus.PullIsRequired };
  // Reversed, the walls go to the wrong people: Ann asks for Ben's and Ben for hers. Before they
  // have pulled, the hub refuses both; afterwards each has their own lock again, and the same
  // attempts find the walls taken.
  for (const [person, wall] of walls.toReversed().entries())
    await expect(renameWall(person, wall)).rejects.toMatchObject(pullFirst);
  for (const db of people) await db.pullChanges();
  for (const [person, wall] of walls.toReversed().entries())
    await expect(renameWall(person, wall)).rejects.toThrow("Locked by");
  for (const db of [...people, ann]) await db.pushChanges({ description: "Walls" });
  for (const db of people)
    expect(walls.map((wall) => db.elements.getElementProps(wall).userLabel)).toEqual(["Wall of 0", "Wall of 1"]);
});

test("people get a lost lock of their changes again when others have given it back, also after they have closed the model", async () => {
  const ben = await shared.openBriefcase("Ben");
  await shared.hub.revokeLocks(ann);
  await ben.locks.acquireLocks({ exclusive: id });
  // Ann can't get the lost lock back now, because Ben has it. That she needs it must outlast the
  // closing, for it is free only when she opens the model again.
  await ann.pullChanges();
  ann.close();
  await ben.locks.abandonAllLocks();
  ann = await shared.openBriefcase("Ann");
  await expect(ben.locks.acquireLocks({ exclusive: id })).rejects.toThrow("Locked by Ann");
  // Once the changes are undone, nobody needs it.
  await shared.hub.revokeLocks(ann);
  await ben.locks.acquireLocks({ exclusive: id });
  await ann.pullChanges();
  await ann.txns.reverseAll();
  await ben.locks.abandonAllLocks();
  await ann.pullChanges();
  await ben.locks.acquireLocks({ exclusive: id });
});

test("a request that arrives late takes no lock that was given since", async () => {
  const { hub } = shared;
  const late: (() => Promise<void>)[] = [];
  // Makes a hub that differs in one operation and has the others from `hub` through its prototype.
  // It sends a call as usual and also keeps it with the same arguments, to be sent again later.
  const repeat = (operation: "releaseAllLocks" | "abandonAllLocks" | "abandonLocks") =>
    Object.assign(Object.create(hub) as HubAccess, {
      [operation]: (...args: unknown[]) => {
        const send = () => Reflect.apply(hub[operation], hub, args) as Promise<void>;
        late.push(send);
        return send();
      },
    });
  hostState.hubAccess = repeat("releaseAllLocks");
  await push();
  hostState.hubAccess = repeat("abandonAllLocks");
  await ann.locks.abandonAllLocks();
  hostState.hubAccess = repeat("abandonLocks");
  await rename("Undone");
  await ann.txns.reverseTxns(1);
  hostState.hubAccess = hub;
  // Ann takes the lock anew; the three old requests that follow must not take it away.
  await rename("Second");
  for (const send of late) await send();
  // The answer to this one gets lost: it is sent again as it was.
  const copy = { id: "Laptop", request: 1 };
  const wanted = new Map([[findPart(ann, "Wall 0.2"), LockState.Exclusive]]);
  const { varnixId, briefcaseId, changeset } = ann;
  for (let i = 0; i < 2; i++) await hub.acquireLocks({ varnixId, briefcaseId, changeset, copy }, wanted);
  expect([late.length, (await hub.queryAllLocks(ann)).get(id)]).toEqual([3, LockState.Exclusive]);
});

test("a briefcase that was put back from an older copy makes no change again that it had pushed", async () => {
  const { pathName } = ann;
  ann.close();
  // The copy is made while "First" still waits, so on its return the briefcase believes that it
  // has yet to be pushed.
  const copy = readFileSync(pathName);
  ann = await shared.openBriefcase("Ann");
  await push();
  const ben = await shared.openBriefcase("Ben");
  await ben.locks.acquireLocks({ exclusive: id });
  withEditTxn(ben, (txn) => txn.updateElement({ id, userLabel: "Ben's" }));
  await ben.pushChanges({ description: "Work" });
  ann.close();
  writeFileSync(pathName, copy);
  ann = await shared.openBriefcase("Ann");
  await push();
  // Still number 2, and not 3: "First" was in the history already, so it is not sent again and
  // doesn't cover Ben's later label.
  expect([ann.changeset.index, ann.elements.getElementProps(id).userLabel]).toEqual([2, "Ben's"]);
});

test("a briefcase that was put back from an older copy keeps work that was undone since, whatever was pushed instead", async () => {
  const { pathName } = ann;
  ann.close();
  const copy = readFileSync(pathName);
  ann = await shared.openBriefcase("Ann");
  await ann.txns.reverseAll();
  await ann.locks.acquireLocks({ shared: id });
  withEditTxn(ann, (txn) => txn.saveFileProperty({ namespace: "app", name: "colour" }, "red"));
  await push();
  ann.close();
  writeFileSync(pathName, copy);
  ann = await shared.openBriefcase("Ann");
  // The hub has a changeset of this briefcase that the copy doesn't know, but "First" isn't in it.
  // So it has to go on waiting, unlike in the test before.
  await ann.pullChanges();
  expect([ann.elements.getElementProps(id).userLabel, ann.nativeDb.txns.hasPendingTxns]).toEqual(["First", true]);
});

describe("a briefcase that was put back from an older copy", () => {
  const inserts: Record<string, (txn: EditTxn, wall: Id64String) => void> = {
    element: (txn, wall) => void Subject.insert(txn, id, `New ${wall}`),
    aspect: (txn, wall) =>
      void txn.insertAspect({ classFullName: "FundoCore:ChannelRootAspect", element: { id: wall }, owner: "app" }),
    relationship: (txn, wall) =>
      void txn.insertRelationship({ classFullName: "FundoCore:ElementGroupsMembers", sourceId: wall, targetId: id }),
  };
  const insert = async (kind: string, wall: Id64String) => {
    await ann.locks.acquireLocks({ exclusive: wall, shared: id });
    withEditTxn(ann, (txn) => inserts[kind](txn, wall));
  };
  /** Copies the closed file, or puts a copy in its place. */
  const replaceFile = async (copy?: Uint8Array) => {
    const { pathName } = ann;
    ann.close();
    const content = copy ?? readFileSync(pathName);
    writeFileSync(pathName, content);
    ann = await shared.openBriefcase("Ann");
    return content;
  };
  /** Makes one thing, and another one in an older copy of the file. */
  const insertInBoth = async (kind: string) => {
    // The copy is older than the first thing and doesn't know its id, so it could give the same id
    // to the second.
    const copy = await replaceFile();
    await insert(kind, findPart(ann, "Wall 0.1"));
    await push();
    await replaceFile(copy);
    await insert(kind, findPart(ann, "Wall 0.2"));
  };
  // Adds up three tables, so it serves for whichever kind is made. The tests compare with the
  // count from before, so rows that were there already don't matter.
  const countNew = () => {
    const sql = `SELECT (SELECT count(*) FROM fundo_Element WHERE CodeValue GLOB 'New *')
      +(SELECT count(*) FROM fundo_ElementAspect)+(SELECT count(*) FROM fundo_ElementLink)`;
    return Number(ann.nativeDb.connection.readRow(sql)?.[0]);
  };

  test.each(Object.keys(inserts))("gives no new %s an id that it has given to another one", async (kind) => {
    await push();
    const count = countNew();
    await insertInBoth(kind);
    await push();
    // With one id for both, one would have replaced the other, and the count would be higher by 1
    // and not by 2.
    expect(countNew()).toBe(count + 2);
  });

  test.each(Object.keys(inserts))("replaces no %s when it has no ids left to skip", async (kind) => {
    // Sets the last local id to 2 ** 39 = 549,755,813,888, which leaves none to skip. It is saved
    // before the file is copied, so both files go on from there.
    ann.nativeDb.saveLocalValue("lastInstanceId", Id64.fromLocalAndBriefcaseIds(2 ** 39, ann.briefcaseId));
    await push();
    const count = countNew();
    await insertInBoth(kind);
    await expect(push()).rejects.toThrow(`The new ${kind}`);
    await ann.txns.reverseAll();
    await ann.pullChanges();
    await insert(kind, findPart(ann, "Wall 0.2"));
    await push();
    expect(countNew()).toBe(count + 2);
  });
});

test("a briefcase that was put back from an older copy replaces no aspect of the same element when it has no ids left to skip", async () => {
  // Locks play no part here: two aspects of the same element can be made without one waiting for
  // the other.
  await shared.create({ usesLocks: false });
  ann = await shared.openBriefcase("Ann");
  const remarks = join(shared.folder, "Remarks.json");
  writeFileSync(
    remarks,
    JSON.stringify({
      $schema: "https://corvane.com/json_schemas/ento/32/entoschema",
      name: "Remarks",
      version: "1.0.0",
      alias: "rem",
      references: [{ name: "FundoCore", version: "1.0.0" }],
      items: {
        Remark: {
          schemaItemType: "EntityClass",
          baseClass: "FundoCore.ElementMultiAspect",
          properties: [{ name: "Text", type: "PrimitiveProperty", typeName: "string" }],
        },
      },
    }),
  );
  await ann.importSchemas([remarks]);
  await push();
  ann.nativeDb.saveLocalValue("lastInstanceId", Id64.fromLocalAndBriefcaseIds(2 ** 39, ann.briefcaseId));
  const insert = (text: string) =>
    withEditTxn(ann, (txn) => txn.insertAspect({ classFullName: "Remarks:Remark", element: { id }, text }));
  const { pathName } = ann;
  ann.close();
  const copy = readFileSync(pathName);
  ann = await shared.openBriefcase("Ann");
  insert("first");
  await push();
  ann.close();
  writeFileSync(pathName, copy);
  ann = await shared.openBriefcase("Ann");
  insert("second");
  // Both aspects have the same id and the same element, and an element may have several of this
  // class, so they look like one that was changed. Even `keepsTheirs` must not give up the new one
  // without a word.
  for (const keepsTheirs of [false, true])
    await expect(ann.pullChanges({ keepsTheirs })).rejects.toThrow("The new aspect");
});

test("people need a lock for what a copy of their briefcase has made, but not for what they have made themselves", async () => {
  await push();
  const folder = dirname(ann.pathName);
  const makeSubject = async (db: BriefcaseDb, name: string) => {
    await db.locks.acquireLocks({ shared: id });
    return withEditTxn(db, (txn) => Subject.insert(txn, id, name));
  };
  ann.close();
  cpSync(folder, `${folder}.copy`, { recursive: true });
  ann = await shared.openBriefcase("Ann");
  // Made by the briefcase that the copy then replaces. Both have the same briefcase id, so the id
  // of a subject doesn't tell which of them made it.
  const foreign = await makeSubject(ann, "Foreign");
  await push();
  ann.close();
  rmSync(folder, { recursive: true });
  renameSync(`${folder}.copy`, folder);
  ann = await shared.openBriefcase("Ann");
  const own = await makeSubject(ann, "Own");
  await ann.pullChanges();
  expect([foreign, own].map((subject) => ann.locks.holdsExclusiveLock(subject))).toEqual([false, true]);
  await push();
  expect(ann.locks.holdsExclusiveLock(own)).toBe(false);
});

describe("a briefcase whose profile", () => {
  let walls: Id64String[];
  const copyProfile = () => cpSync(join(shared.folder, "Ann"), join(shared.folder, "Laptop"), { recursive: true });
  const renameWall = async (db: BriefcaseDb, wall: Id64String) => {
    await db.locks.acquireLocks({ exclusive: wall });
    withEditTxn(db, (txn) => txn.updateElement({ id: wall, userLabel: "New" }));
  };
  // Ann is refused a lock in her own name: `areOwn` says that another copy of her briefcase has
  // it.
  const refused = { message: "Locked by Ann", areOwn: true };
  const machineId = machine.id;
  const startAnew = async (id: string) => {
    // Some tests have closed the briefcase already, so closing it twice must not throw. The id
    // changes before the model is opened, as it would after a restart.
    ann.close();
    machine.id = id;
    ann = await shared.openBriefcase("Ann");
  };
  afterEach(() => {
    machine.id = machineId;
  });

  beforeEach(async () => {
    await push();
    walls = [1, 2, 3].map((i) => findPart(ann, `Wall 0.${i}`));
  });

  test("was copied shares no exclusive lock with the copy, and both send what they had before", async () => {
    await renameWall(ann, walls[0]);
    copyProfile();
    await renameWall(ann, walls[1]);
    const laptop = await shared.openBriefcase("Laptop");
    // The first wall was changed before the copy was made, the second after it; Ann, who has used
    // the hub since, keeps both locks.
    for (const wall of walls.slice(0, 2)) await expect(renameWall(laptop, wall)).rejects.toMatchObject(refused);
    await renameWall(laptop, walls[2]);
    await expect(renameWall(ann, walls[2])).rejects.toMatchObject(refused);
    await laptop.pushChanges({ description: "Laptop" });
    const ben = await shared.openBriefcase("Ben");
    await expect(renameWall(ben, walls[1])).rejects.toThrow("Locked by Ann");
    for (const db of [ann, laptop]) await db.pushChanges({ description: "Work" });
    for (const db of [ann, laptop])
      expect(walls.map((wall) => db.elements.getElementProps(wall).userLabel)).toEqual(["New", "New", "New"]);
  });

  test("was copied to the same place on a machine of the same name shares no exclusive lock with the copy", async () => {
    const folder = join(shared.folder, "Ann");
    cpSync(folder, `${folder}.clone`, { recursive: true });
    await renameWall(ann, walls[0]);
    ann.close();
    renameSync(folder, `${folder}.first`);
    renameSync(`${folder}.clone`, folder);
    // The path and the profile are as before, and just the id of the machine differs.
    await startAnew("clone");
    await expect(renameWall(ann, walls[0])).rejects.toMatchObject(refused);
  });

  test("was put back from a backup gets the locks of what that has replaced, and keeps its own", async () => {
    await renameWall(ann, walls[0]);
    const folder = join(shared.folder, "Ann");
    cpSync(folder, `${folder}.backup`, { recursive: true });
    await renameWall(ann, walls[1]);
    ann.close();
    rmSync(folder, { recursive: true });
    renameSync(`${folder}.backup`, folder);
    await startAnew("second");
    await renameWall(ann, walls[2]);
    await expect(renameWall(ann, walls[1])).rejects.toMatchObject(refused);
    // Nobody is left to give back the lock of `walls[1]`, as its holder was replaced. This takes
    // it from there, and leaves the two that the briefcase from the backup uses.
    await ann.locks.revokeFromCopies();
    const ben = await shared.openBriefcase("Ben");
    for (const wall of [walls[0], walls[2]]) await expect(renameWall(ben, wall)).rejects.toThrow("Locked by Ann");
    await renameWall(ann, walls[1]);
    await push();
    expect(walls.map((wall) => ann.elements.getElementProps(wall).userLabel)).toEqual(["New", "New", "New"]);
  });

  test("was used offline keeps its locks although the machine has started anew several times", async () => {
    await renameWall(ann, walls[0]);
    hostState.hubAccess = undefined;
    // Without a hub, the briefcase can tell it of neither id. When the hub is back, it meets a
    // machine that is two starts further on.
    for (const id of ["second", "third"]) await startAnew(id);
    hostState.hubAccess = shared.hub;
    await startAnew("fourth");
    await renameWall(ann, walls[0]);
    await push();
  });

  test("was moved keeps its locks", async () => {
    await renameWall(ann, walls[0]);
    copyProfile();
    const moved = await shared.openBriefcase("Laptop");
    // Here the copy asks the hub before Ann has done so again, and gets the lock of the change. In
    // the first test of this group she was quicker.
    await renameWall(moved, walls[0]);
    // She has kept the old one, and goes on with it.
    await ann.pullChanges();
    await expect(renameWall(ann, walls[0])).rejects.toMatchObject(refused);
    await renameWall(ann, walls[1]);
  });
});

test("no checkpoint brings triggers of its own into a briefcase", async () => {
  await push();
  const { folder, hub, varnixId } = shared;
  const localFile = join(folder, "first.qvf");
  await CheckpointManager.downloadCheckpoint({ checkpoint: await CheckpointManager.toCheckpointProps(ann), localFile });
  const db = new DatabaseSync(localFile);
  // If it came along, the update to "Second" would set the label of every element to "Changed",
  // and the wall that nobody renamed would show that.
  db.exec(`CREATE TRIGGER more AFTER UPDATE ON fundo_Element BEGIN UPDATE fundo_Element SET UserLabel='Changed'; END`);
  db.close();
  await hub.uploadCheckpoint({ varnixId, changesetIndex: 1, localFile });
  const ben = await shared.openBriefcase("Ben");
  const other = findPart(ben, "Wall 0.1");
  await rename("Second");
  await push();
  await ben.pullChanges();
  expect([id, other].map((element) => ben.elements.getElementProps(element).userLabel)).toEqual(["Second", "Wall 0.1"]);
});

test("no briefcase is made of a damaged checkpoint, but of the one before it", async () => {
  await push();
  const { varnixId, hub, folder } = shared;
  const localFile = join(folder, "first.qvf");
  const checkpoint = await CheckpointManager.toCheckpointProps(ann);
  await CheckpointManager.downloadCheckpoint({ checkpoint, localFile });
  await hub.uploadCheckpoint({ varnixId, changesetIndex: 1, localFile });
  const damage = (index: number) => writeFileSync(join(modelFolder, "checkpoints", String(index)), rubbish);
  damage(1);
  const ben = await shared.openBriefcase("Ben");
  // Made of checkpoint 0 and changeset 1, which together give what checkpoint 1 would have.
  expect([ben.changeset.index, ben.elements.getElementProps(id).userLabel]).toEqual([1, "First"]);
  // The first one has a copy, which takes its place.
  damage(0);
  await shared.openBriefcase("Cem");
  // That Dora still gets a briefcase shows that checkpoint 0 was mended when Cem opened his.
  // Damaged again, with `version0` gone, it leaves nothing to start from.
  rmSync(join(modelFolder, "version0"));
  await shared.openBriefcase("Dora");
  damage(0);
  const damaged = { errorNumber: DbResult.QO_SQLITE_CORRUPT };
  await expect(shared.openBriefcase("Eve")).rejects.toMatchObject(damaged);
  // The failed call has made Eve's profile the current one, so the next line asks for her
  // briefcase and not for Dora's.
  expect(hostState.profileDir).toMatch("Eve");
  expect(await BriefcaseManager.getBriefcaseProps(varnixId)).toBeUndefined();
});
