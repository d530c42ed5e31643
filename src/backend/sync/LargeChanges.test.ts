/*
 * Checks how a model behaves while a large change, undo or pull runs beside the process. `folder`,
 * `db` and `ids` are built anew before each test: a model in a temporary folder, with enough
 * subjects that renaming them all goes to `LargeChanges`. Many tests start such a change without
 * awaiting it, poll until it runs or holds the file lock, do something else meanwhile, and await
 * the change before they compare labels. A test that closes the model early may put another one
 * into `db`, which the cleanup then closes. The last two work on briefcases of a `SharedSample`
 * instead.
 */
import { copyFileSync, mkdtempSync, renameSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { BriefcaseHandler } from "#backend/host/BriefcaseHandler.ts";
import { IpcAppHandler } from "#backend/host/IpcAppHandler.ts";
import { hostState } from "#backend/state/hostState.ts";
import { OpenMode } from "#core/database/OpenMode.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { buildings } from "#native/schema/testing/buildings.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { StandaloneDb } from "./StandaloneDb.ts";
import { SharedSample } from "./testing/SharedSample.ts";

registerCoreClasses();

/**
 * Above the 5000 of `worthThread.elements`; with fewer, `LargeChanges.updateElements` returns
 * false at once. The labels are 6000 × 300 = 1,800,000 characters long in all, compared with the
 * 1,048,576 bytes from which an undo goes to a thread.
 */
const count = 6000;
const handler = new BriefcaseHandler();
let folder: string;
let db: StandaloneDb;
let ids: Id64String[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "large-"));
  db = StandaloneDb.createEmpty(join(folder, "model.qvf"), { rootSubject: { name: "Town" } });
  // Only the names are set, so every `userLabel` is undefined until a test renames something.
  // Inserting all of them in one `withEditTxn` leaves a single transaction, which the test of
  // cancelling counts on.
  ids = withEditTxn(db, (txn) => Array.from({ length: count }, (_, i) => Subject.insert(txn, "0x1", `House ${i}`)));
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true });
});

const label = (id: Id64String) => db.elements.getElement(id).userLabel;
/** Long enough that undo is a large change too. */
const rename = (name: string) =>
  handler.updateElements(
    db.key,
    ids.map((id) => ({ id, userLabel: name.repeat(100) })),
  );

/** What is read of the first and the last element while a thread changes the model, in the order of first sight. */
async function watch(change: Promise<unknown>): Promise<string[]> {
  const seen = new Set<string>();
  // The change takes its turn first, so it may not run yet when this is called. Each
  // `setImmediate` lets the event loop go on, without which neither the change nor the thread's
  // answer would get through. A change that never runs would keep this waiting until the test
  // times out.
  while (!db.largeChanges.isRunning) await setImmediate();
  while (db.largeChanges.isRunning) {
    // An undefined label joins as an empty string: "," means that neither element has one,
    // "Ann,Ann" that both are renamed, and "Ann," would be a change seen half done.
    seen.add([ids[0], ids[count - 1]].map((id) => label(id)?.slice(0, 3)).join());
    await setImmediate();
  }
  // A change that failed rejects here, so the caller doesn't go on with labels from a failed run.
  await change;
  return [...seen];
}

function isFileLocked(): boolean {
  // With a timeout of 0, SQLite reports a lock at once instead of waiting for it. `BEGIN
  // IMMEDIATE` asks for the write lock without writing anything, and the rollback gives it back.
  const other = new DatabaseSync(db.pathName, { timeout: 0 });
  try {
    other.exec("BEGIN IMMEDIATE; ROLLBACK");
    return false;
  } catch {
    return true;
  } finally {
    other.close();
  }
}

/** Once the change is saved, its events are still to come. */
function expectAllOrNothing(seen: readonly string[], before: string, after: string): void {
  expect(seen[0]).toBe(before);
  // Passes when each state in `seen` is one of the two. It doesn't ask for `after`, since the
  // change may be over before anybody reads it.
  expect([before, after]).toEqual(expect.arrayContaining([...seen]));
}

test("others see the model as it was until a large change, undo or redo is over, and write after it", async () => {
  const told = { changed: 0, committed: 0, applied: 0 };
  db.txns.onElementsChanged.addListener((changes) => {
    told.changed += [...changes].length;
  });
  db.txns.onCommitted.addListener(() => told.committed++);
  db.txns.onChangesApplied.addListener(() => told.applied++);
  const first = rename("Ann");
  // Asked for while the first change is under way. "Ben" on the first element in the end shows
  // that this was written after it and not overwritten.
  const second = handler.updateElements(db.key, [{ id: ids[0], userLabel: "Ben" }]);
  expectAllOrNothing(await watch(first), ",", "Ann,Ann");
  await second;
  expect([label(ids[0]), label(ids[count - 1])?.slice(0, 3)]).toEqual(["Ben", "Ann"]);
  // 6000 elements from the first change and one from the second, in two commits. Undo and redo
  // alone count as applied.
  expect(told).toEqual({ changed: count + 1, committed: 2, applied: 0 });
  // The elements were inserted and then updated, both locally, so they are listed once, as added.
  const [{ kind, ids: added }] = await handler.getLocalChanges(db.key);
  expect([kind, [...CompressedId64Set.iterable(added)]]).toEqual(["added", ids]);

  // Takes back only "Ben", so that both elements read "Ann" before the large undo that is watched
  // next.
  await db.txns.reverseTxns(1);
  const undo = db.txns.reverseTxns(1);
  expectAllOrNothing(await watch(undo), "Ann,Ann", ",");
  expect([label(ids[0]), label(ids[count - 1])]).toEqual([undefined, undefined]);
  await db.txns.reinstateTxn();
  expect([label(ids[0])?.slice(0, 3), label(ids[count - 1])?.slice(0, 3)]).toEqual(["Ann", "Ann"]);
  // Two undos and one redo.
  expect(told.applied).toBe(3);
});

test("writes wait for threads, and these for each other, in the order of their start", async () => {
  const log: string[] = [];
  const work = async (name: string) => {
    log.push(`begin ${name}`);
    await setImmediate();
    log.push(`end ${name}`);
  };
  const { largeChanges } = db;
  await Promise.all([
    largeChanges.run(() => work("pull")),
    largeChanges.run(() => work("undo")),
    largeChanges.write(() => log.push("write")),
    largeChanges.run(() => work("redo")),
  ]);
  // Those that wait resume in the order in which they began to wait. The first of them sets
  // `running` before the next one looks, so the others wait again: "write" comes between "undo"
  // and "redo" though all four were started at once.
  expect(log).toEqual(["begin pull", "end pull", "begin undo", "end undo", "write", "begin redo", "end redo"]);
});

test("an edit during a large change adds to what that has written", async () => {
  const change = rename("Ann");
  // The thread has begun to write.
  while (!isFileLocked()) await setImmediate();
  withEditTxn(db, (txn) => {
    // The label is read inside the transaction. "Ann" is there only once the thread has saved, so
    // the expected text shows that the edit waited and then read anew.
    txn.updateElement({ id: ids[0], userLabel: `${label(ids[0])?.slice(0, 3)} and Ben` });
  });
  await change;
  expect(label(ids[0])).toBe("Ann and Ben");
});

test("what was read before a large change, undo or merge is not written back over it", async () => {
  await rename("Ann");
  const change = rename("Ben");
  while (!isFileLocked()) await setImmediate();
  // Read while the thread holds the lock, so these properties still say "Ann". Written after the
  // thread has saved, they would put "Ann" back over "Ben", which `refuseOldValues` prevents by
  // throwing.
  const old = db.elements.getElementProps(ids[0]);
  expect(() => db.implicitTxn.updateElement({ ...old, jsonProperties: { a: 1 } })).toThrow("has just changed");
  await change;
  const edit = new EditTxn(db, "An edit that takes its time");
  edit.start();
  // With an edit begun, `isWorthThread` returns false, so this undo isn't given to a thread. If
  // the edit wrote back properties from before the undo, the label would be "Ben" in the end.
  const undo = db.txns.reverseTxns(1);
  edit.updateElement({ ...db.elements.getElementProps(ids[0]), jsonProperties: { a: 1 } });
  edit.end();
  await undo;
  expect(label(ids[0])?.slice(0, 3)).toBe("Ann");
});

test("classes that are undone after a large change are gone, also when they were read during it", async () => {
  db.nativeDb.importSchemas([buildings()]);
  db.saveChanges();
  // The import is the newest transaction at this point. Undoing back to it takes the rename along.
  const [imported] = db.nativeDb.txns.store.readAll(false).slice(-1);
  const change = rename("Ann");
  while (!db.largeChanges.isRunning) await setImmediate();
  const undo = db.txns.reverseTo(imported.id);
  // The class still exists here. If what is read now were remembered beyond the undo, the last
  // check would still find it.
  db.getMetaData("Buildings:Wall");
  await Promise.all([change, undo]);
  expect(() => db.getMetaData("Buildings:Wall")).toThrow("no class");
});

test("a model that is open for reading only stays as it is", async () => {
  await rename("Ann");
  const { pathName } = db;
  db.close();
  db = StandaloneDb.openFile(pathName, OpenMode.Readonly);
  await expect(rename("Ben")).rejects.toThrow("reading only");
  expect(label(ids[0])?.slice(0, 3)).toBe("Ann");
});

test("a large change is kept when people leave the model meanwhile", async () => {
  const pages = new IpcAppHandler();
  hostState.snapshotFileNameResolver = { tryResolveFileName: (path) => path };
  const change = rename("Ann");
  // Not awaited, so that the model is opened again while the closing still waits for the change.
  const leaving = pages.closeVarnix(db.key);
  await pages.openBriefcase({ fileName: db.pathName });
  await Promise.all([change, leaving]);
  expect(db.isOpen, "open again").toBe(true);
  const next = rename("Ben");
  // Closing comes before `next` is awaited. The label is then read from the file opened anew,
  // which shows that closing waited for the change instead of cancelling it.
  await pages.closeVarnix(db.key);
  await next;
  db = StandaloneDb.openFile(db.pathName);
  expect(label(ids[count - 1])?.slice(0, 3)).toBe("Ben");
  hostState.snapshotFileNameResolver = undefined;
});

test("a large change goes on when the file was opened a second time and closes there, but not in a file that was replaced", async () => {
  const change = rename("Ann");
  while (!isFileLocked()) await setImmediate();
  // On POSIX systems, closing one descriptor of a file can drop the locks that the process holds
  // through others. The thread has to keep its lock all the same.
  StandaloneDb.openFile(db.pathName, OpenMode.Readonly).close();
  await change;
  expect(label(ids[0])?.slice(0, 3)).toBe("Ann");
  copyFileSync(db.pathName, join(folder, "copy.qvf"));
  // The copy has the same content but is another file. The open connection still belongs to the
  // old one, while the path now leads to the new one.
  renameSync(join(folder, "copy.qvf"), db.pathName);
  await expect(rename("Ben")).rejects.toThrow("moved or deleted");
});

test("a large undo and an edit at the same time come one after the other", async () => {
  await rename("Ann");
  const undo = db.txns.reverseTxns(1);
  withEditTxn(db, (txn) => txn.updateElement({ id: ids[0], userLabel: "Ben" }));
  await undo;
  // It depends on the thread which of them is the first. The undo takes back what was saved last.
  expect(["Ann,Ann", "Ben,"]).toContain([ids[0], ids[1]].map((id) => label(id)?.slice(0, 3)).join());
});

test("a large change that is cancelled, or fails at its end, leaves nothing behind", async () => {
  const change = rename("Ann");
  while (!db.largeChanges.isRunning) await setImmediate();
  await handler.cancelChange(db.key);
  await expect(change).rejects.toThrow("cancelled");
  const changes = ids.map((id) => ({ id, userLabel: "Ann" }));
  // Comes after 6000 valid changes, so the failure happens when all the others have been dealt
  // with.
  const belowItself = { id: ids[count - 1], parent: { id: ids[count - 1] } };
  await expect(handler.updateElements(db.key, [...changes, belowItself])).rejects.toThrow("below itself");
  // The one transaction left is the one that inserted the elements.
  expect([label(ids[0]), db.nativeDb.hasUnsavedChanges(), db.nativeDb.txns.store.readAll(false).length]).toEqual([
    undefined,
    false,
    1,
  ]);
});

test("listeners can read a large change before it is saved, and driven elements follow it", async () => {
  const drives = { classFullName: "FundoCore:ElementDrivesElement", sourceId: ids[0], targetId: ids[1] };
  withEditTxn(db, (txn) => txn.insertRelationship(drives));
  const followed: Id64String[] = [];
  const following = vi
    .spyOn(Subject, "onAllInputsHandledArg")
    .mockImplementation(({ elId }) => void followed.push(elId));
  await rename("Ann");
  following.mockRestore();
  // The driven element is told once, although it is itself among the renamed ones.
  expect(followed).toEqual([ids[1]]);

  let changed = 0;
  // With a listener on `onCommit`, `LargeChanges.updateElements` returns false, and the change is
  // made where the listener can still read it unsaved.
  db.txns.onCommit.addListener(() => {
    changed = db.nativeDb.txns.readChangedEntities("Element").length;
  });
  await rename("Ben");
  expect(changed).toBe(count);
});

test("nobody writes with a lock while a change that failed gives it back", async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create({ version0: db.pathName });
  const ann = await shared.openBriefcase("Ann");
  // Taken before the spy replaces the method, and bound because it is called without its object.
  const abandonLocks = shared.hub.abandonLocks.bind(shared.hub);
  const held: boolean[] = [];
  vi.spyOn(shared.hub, "abandonLocks").mockImplementation(async (...args) => {
    await abandonLocks(...args);
    // Noted just after the hub has given the locks back. The briefcase must have forgotten its
    // lock by then, or it could still write with one that others may get.
    held.push(ann.locks.holdsExclusiveLock(ids[0]));
  });
  const belowItself = { id: ids[0], parent: { id: ids[0] } };
  await expect(handler.updateElements(ann.key, [belowItself])).rejects.toThrow("below itself");
  expect(held).toEqual([false]);
});

test("a large pull leaves local changes on top, and what clashes to conflict handlers", async () => {
  db.close();
  const shared = new SharedSample();
  try {
    // Without locks, both briefcases can edit the same element, which the clash below needs.
    await shared.create({ usesLocks: false, version0: db.pathName });
    const [ann, ben] = [await shared.openBriefcase("Ann"), await shared.openBriefcase("Ben")];
    const edit = (briefcase: BriefcaseDb, id: Id64String, userLabel: string) =>
      withEditTxn(briefcase, (txn) => txn.updateElement({ id, userLabel }));
    const labels = () => ids.slice(0, 3).map((id) => ben.elements.getElement(id).userLabel?.slice(0, 3));
    let turns = 0;
    ben.txns.rebaser.onApplyIncomingChangesBegin.addListener(async () => {
      // Counts how often the event loop turns during the pull. A pull that kept the process busy
      // throughout would leave hardly any turns.
      for (turns = 0; !isOver; turns++) await setImmediate();
    });
    let isOver = false;
    const pull = async () => {
      isOver = false;
      // Set also when the pull fails, since the counting loop would otherwise never end.
      await ben.pullChanges().finally(() => {
        isOver = true;
      });
    };

    // One label of 1,200,000 characters exceeds the 1,048,576 bytes of `worthThread` with a single
    // element.
    edit(ann, ids[0], "Ann".repeat(400_000));
    await ann.pushChanges({ description: "" });
    edit(ben, ids[1], "Ben");
    await pull();
    expect(turns, "turns of others").toBeGreaterThan(1);
    expect([labels(), ben.nativeDb.txns.hasPendingTxns]).toEqual([["Ann", "Ben", undefined], true]);

    edit(ann, ids[1], "Ann".repeat(400_000));
    await ann.pushChanges({ description: "" });
    const clashes: string[] = [];
    const handler = ({ cause }: { cause: string }) => {
      clashes.push(cause);
      // Leaves the decision open, so the change made last stays: "Ben", which is made again on top
      // of what was pulled.
      return undefined;
    };
    ben.txns.rebaser.addConflictHandler({ id: "test", handler });
    await pull();
    expect([labels(), clashes]).toEqual([["Ann", "Ben", undefined], ["data"]]);
    // Without a handler, `isFollowed` is false here, as the listener that counts turns isn't on an
    // event it looks at. The next pull covers that case, and "Ben" has to stay there too.
    ben.txns.rebaser.removeConflictHandler("test");

    // One repetition more than before, so that the label really differs from the one already
    // pushed.
    edit(ann, ids[1], "Ann".repeat(400_001));
    await ann.pushChanges({ description: "" });
    await pull();
    expect(labels()).toEqual(["Ann", "Ben", undefined]);
    await ben.pushChanges({ description: "" });
    await ann.pullChanges();
    expect(readContent(ann.nativeDb.connection)).toEqual(readContent(ben.nativeDb.connection));
  } finally {
    shared.dispose();
  }
});
