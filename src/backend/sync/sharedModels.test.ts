/*
 * Drives two briefcases, Ann's and Ben's, against one hub in a folder, and checks what each of
 * them sees, may change and has locked after pushes, pulls, undos, stashes and failures. The tests
 * share the variables `shared`, `ann` and `ben`, which are set anew before each test, so a test
 * that reopens a briefcase has to assign it again. Trouble with the hub is staged by an object in
 * `hostState.hubAccess` that inherits from the real hub and replaces one operation. The first
 * group works with locks, the other two without, and the last one also turns on the semantic
 * rebase.
 */
import { copyFileSync, existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { schemaLockId } from "#backend/db/access/LockControl.ts";
import { EditTxn } from "#backend/db/txn/EditTxn.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { LineStyleDefinition } from "#backend/elements/LineStyleDefinition.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { ProgressStatus } from "#backend/state/copyFile.ts";
import { hostState } from "#backend/state/hostState.ts";
import { Code } from "#common/element/Code.ts";
import type { GeometricElement3dProps } from "#common/element/ElementProps.ts";
import type { LockState } from "#common/element/LockState.ts";
import type { GeometricModelProps } from "#common/element/ModelProps.ts";
import { FontType } from "#common/text/FontMap.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { DbConflictResolution } from "#core/database/DbConflictResolution.ts";
import { ChangeSetStatus } from "#core/errors/ChangeSetStatus.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import { undo } from "#native/txn/testing/undo.ts";
import { EntoSchemaNamespaceUris } from "#schema/SchemaNamespaces.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import { BriefcaseManager } from "./BriefcaseManager.ts";
import type { HubAccess } from "./hub/HubAccess.ts";
import { StashManager } from "./StashManager.ts";
import { SharedSample } from "./testing/SharedSample.ts";

/**
 * The tests spread this schema and replace its name, version or classes, so that two people can
 * have different schemas under one name, or the same class under two names.
 */
const roads = {
  $schema: EntoSchemaNamespaceUris.SCHEMAURL3_2_JSON,
  name: "Roads",
  version: "1.0.0",
  alias: "r",
  references: [{ name: "FundoCore", version: "1.0.0" }],
  items: { Road: { schemaItemType: "EntityClass", baseClass: "FundoCore.PhysicalElement" } },
};

let shared: SharedSample;
let ann: BriefcaseDb;
let ben: BriefcaseDb;

/**
 * Both briefcases start from the same state with changeset index 0, so the first push of a test
 * gives index 1. Options go to the hub's model, and without them changes need locks.
 */
async function share(options?: { readonly usesLocks?: boolean }): Promise<void> {
  shared = new SharedSample();
  await shared.create(options);
  ann = await shared.openBriefcase("Ann");
  ben = await shared.openBriefcase("Ben");
}
afterEach(() => shared.dispose());

const label = (db: BriefcaseDb, id: Id64String) => db.elements.getElementProps(id).userLabel;
/**
 * Makes one transaction, so `reverseTxns(1)` takes back exactly one rename. It runs synchronously:
 * a missing lock is thrown at once and not as a rejection, which is why the tests wrap the call in
 * a function for `toThrow`.
 */
const rename = (db: BriefcaseDb, id: Id64String, userLabel: string) =>
  withEditTxn(db, "Rename", (txn) => txn.updateElement({ id, userLabel }));
const content = (db: BriefcaseDb) => readContent(db.nativeDb.connection);
const push = (db: BriefcaseDb) => db.pushChanges({ description: "Work" });

/** Runs something while the hub does all that it is asked, but its answers to one operation get lost. */
async function loseAnswers(operation: keyof HubAccess, work: () => Promise<void>): Promise<void> {
  const { hub } = shared;
  const cutOff = async (...args: unknown[]) => {
    // Waits for the real operation before it fails. So the hub has already done the work when the
    // caller gets the error, and the two disagree about what has happened.
    await Reflect.apply(hub[operation as keyof typeof hub], hub, args);
    throw new Error("cut off");
  };
  // What isn't replaced is found on the prototype, the real hub. So one operation gets cut off
  // while the rest of the same push, pull or undo goes through.
  hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, { [operation]: cutOff });
  await work();
  // From here on the hub answers again, so what a test does after `loseAnswers` shows how the
  // briefcase recovers.
  hostState.hubAccess = hub;
}

/** Pushes, but the news that the hub has taken the changes gets lost. */
const cutPushOff = (db: BriefcaseDb) => loseAnswers("pushChangeset", () => expect(push(db)).rejects.toThrow("cut off"));

describe("two people with a briefcase each", () => {
  beforeEach(() => share());

  test("see what the other has pushed", async () => {
    const wall = findPart(ann, "Wall 0.1");
    const [child] = ann.queryEntityIds({ from: "FundoCore.PhysicalElement", where: "Parent.Id IS NOT NULL", limit: 1 });
    await ann.locks.acquireLocks({ exclusive: [wall, child] });
    withEditTxn(ann, "Edit", (txn) => {
      // The id and the federation GUID belong to the existing wall, so the copy is inserted
      // without them. The update below puts the id back in to reach the old wall with the same
      // properties.
      const { id: _, federationGuid: __, ...props } = ann.elements.getElementProps<GeometricElement3dProps>(wall);
      txn.insertElement({ ...props, userLabel: "New wall" });
      txn.updateElement({ ...props, id: wall, placement: { ...props.placement, origin: [100, 0, 0], angles: {} } });
      txn.deleteElement(child);
    });
    const schema = join(shared.folder, "Roads.json");
    writeFileSync(schema, JSON.stringify(roads));
    await ann.importSchemas([schema]);
    // An import takes the lock of the schemas by itself. Ann hasn't pushed hers yet, so Ben's
    // import of the very same file is turned down.
    await expect(ben.importSchemas([schema])).rejects.toThrow("schemas of the model are locked by Ann");
    await push(ann);
    expect([ann.changeset.index, ann.nativeDb.txns.hasPendingTxns]).toEqual([1, false]);
    await ben.pullChanges();
    expect(ben.changeset).toEqual(ann.changeset);
    expect(content(ben)).toEqual(content(ann));
  });

  test("hold locks: who holds one is told, and nobody works on what is old", async () => {
    const wall = findPart(ann, "Wall 0.1");
    // With the lock of the root, everything is locked, and nothing without it.
    await ann.locks.acquireLocks({ exclusive: BriefcaseDb.rootSubjectId });
    rename(ann, wall, "Ann's wall");
    // Nothing of Ann's is left after this undo, so the lock of the root goes back. The rename that
    // worked a moment ago now fails until she asks for a lock again.
    await ann.txns.reverseTxns(1);
    expect(() => rename(ann, wall, "x")).toThrow("exclusive lock required to update");
    await ann.locks.acquireLocks({ exclusive: wall });
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    rename(ann, wall, "Ann's wall");
    // Nor may others delete what an element is a part of.
    const [child] = ann.queryEntityIds({ from: "FundoCore.PhysicalElement", where: "Parent.Id IS NOT NULL", limit: 1 });
    // Ann locks just the child, yet Ben is refused the parent: deleting the parent would take the
    // locked child with it.
    const parent = ann.elements.getElementProps(child).parent?.id ?? "";
    await ann.locks.acquireLocks({ exclusive: child });
    await expect(ben.locks.acquireLocks({ exclusive: parent })).rejects.toThrow("Locked by Ann");
    // What was undone changes nothing for others.
    await ann.txns.reverseTxns(1);
    await ben.locks.acquireLocks({ exclusive: wall });
    // The undo has given the wall's lock back, so the redo has to get it again. It fails as long
    // as Ben has it and works once he has given it back.
    await expect(ann.txns.reinstateTxn()).rejects.toThrow("Locked by Ben");
    await ben.locks.abandonAllLocks();
    await ann.txns.reinstateTxn();
    expect(label(ann, wall)).toBe("Ann's wall");
    await push(ann);
    // Ann's push has freed the lock, but Ben's copy is older than her changeset. A free lock isn't
    // enough: the hub wants him to pull first, or he would edit a wall that has changed since.
    const pullFirst = { errorNumber: VarnixHubStatus.PullIsRequired };
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toMatchObject(pullFirst);
    await ben.pullChanges();
    await ben.locks.acquireLocks({ exclusive: wall });
    rename(ben, wall, "Ben's wall");
    // Ben's rename is neither pushed nor undone. If its lock went back now, somebody else could
    // change the wall beneath it.
    await expect(ben.locks.abandonAllLocks()).rejects.toThrow("while the briefcase contains local changes");
  });

  test("bring schemas together that they have imported after the lock of these got lost", async () => {
    const importRoads = async (db: BriefcaseDb, version: string, ...classes: string[]) => {
      const file = join(shared.folder, "Roads.json");
      const items = Object.fromEntries(classes.map((name) => [name, roads.items.Road]));
      writeFileSync(file, JSON.stringify({ ...roads, version, items }));
      await db.importSchemas([file]);
    };
    await importRoads(ben, "1.0.0", "Path");
    // Takes the locks from Ben at the hub while his import is still local. That lets Ann import
    // too, and leaves two schemas Roads 1.0.0 with different classes: Path in his briefcase, Lane
    // in hers.
    await shared.hub.revokeLocks(ben);
    await importRoads(ann, "1.0.0", "Lane");
    await push(ann);
    // Neither of the two schemas contains the other, and their versions are equal, so the push
    // can't tell which one to keep and leaves that to Ben.
    await expect(push(ben)).rejects.toThrow("Import a version that has all of both");
    // Version 1.0.1 has both Path and Lane, so it can follow either of the two schemas. After that
    // the push that was refused goes through.
    await importRoads(ben, "1.0.1", "Path", "Lane");
    await push(ben);
    await ann.pullChanges();
    expect(content(ann)).toEqual(content(ben));
  });

  test("undo offline once, and give the locks back later", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann's wall");
    const hub = join(shared.folder, "hub");
    // Moving the folder away makes the hub unreachable. Undo and redo have to work all the same,
    // as Ann still has the lock from before.
    renameSync(hub, `${hub}.away`);
    await ann.txns.reverseTxns(1);
    expect([label(ann, wall), ann.nativeDb.txns.hasPendingTxns]).toEqual(["Wall 0.1", false]);
    await ann.txns.reinstateTxn();
    await ann.txns.reverseTxns(1);
    const others = [wall, findPart(ann, "Wall 0.2")];
    // A new lock can't be had without the hub, even though Ann already had one of the two.
    await expect(ann.locks.acquireLocks({ exclusive: others })).rejects.toThrow();
    renameSync(`${hub}.away`, hub);
    // The hub knows nothing of the undo yet, so it still refuses the wall to Ben. The refresh
    // tells it what Ann no longer needs.
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    await ann.locks.refresh();
    await ben.locks.acquireLocks({ exclusive: wall });
  });

  test("go back to what they had, on top of what has come since", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First try");
    // The second restore point has the same name as the first and takes its place, so one stash is
    // left and not two.
    for (let i = 0; i < 2; i++) await BriefcaseManager.createRestorePoint(ann, "try");
    expect(StashManager.getStashes(ann)).toHaveLength(1);
    // One that can't be made leaves the earlier one.
    const txn = new EditTxn(ann, "");
    txn.start();
    txn.updateElement({ id: wall, userLabel: "Half a try" });
    // The transaction above is still open with half a change in it, and a restore point can't hold
    // that. The earlier one has to survive the failure, as the label "First try" shows further
    // down.
    await expect(BriefcaseManager.createRestorePoint(ann, "try")).rejects.toThrow("unsaved");
    txn.end("abandon");
    rename(ann, wall, "Second try");
    const { pathName } = ann;
    await ben.locks.acquireLocks({ exclusive: other });
    rename(ben, other, "Ben's wall");
    await push(ben);
    await ann.pullChanges();
    await ann.txns.reverseAll();
    expect(BriefcaseManager.containsRestorePoint(ann, "try")).toBe(true);
    // Puts the stashed work on top of what has been pulled since: the wall gets "First try" and
    // not "Second try", while the other wall keeps the label that Ben has pushed.
    await BriefcaseManager.restorePoint(ann, "try");
    // Restoring uses the point up, unlike a plain stash, which stays in the list until it is
    // dropped. A second attempt therefore finds nothing.
    expect(BriefcaseManager.containsRestorePoint(ann, "try")).toBe(false);
    expect([label(ann, wall), label(ann, other)]).toEqual(["First try", "Ben's wall"]);
    // The lock had gone back with `reverseAll`, so restoring has to get it again. Without that,
    // Ben could change the wall beneath Ann's restored work.
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    await expect(BriefcaseManager.restorePoint(ann, "try")).rejects.toThrow("Restore point not found: try");
    // The restored work is an ordinary transaction again, so it can be undone, which leads back to
    // the label before the first try.
    await ann.txns.reverseTxns(1);
    expect(label(ann, wall)).toBe("Wall 0.1");
    expect(existsSync(pathName)).toBe(true);
  });

  test("finish a push that was cut off after the hub had taken it", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann's wall");
    const { hub, varnixId } = shared;
    await cutPushOff(ann);
    ann.close();
    // Opening the briefcase anew shows that what is needed to finish the push is kept with the
    // file and not just in memory.
    ann = await shared.openBriefcase("Ann");
    // The hub has the changeset, but Ann doesn't know that yet, so the work still counts as
    // pending.
    expect(ann.nativeDb.txns.hasPendingTxns).toBe(true);
    // What was done since keeps its lock.
    rename(ann, wall, "Later");
    // The pull meets Ann's own changeset at the hub and takes "Ann's wall" as pushed. "Later"
    // isn't part of it, so it stays pending, and the wall stays locked.
    await ann.pullChanges();
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    await ann.txns.reverseTxns(1, { retainLocks: true });
    expect([ann.nativeDb.txns.hasPendingTxns, label(ann, wall)]).toEqual([false, "Ann's wall"]);
    await ann.locks.abandonAllLocks();
    // One changeset shows that the work wasn't sent a second time after the failure.
    expect(await hub.queryChangesets({ varnixId })).toHaveLength(1);
    // Without later work, the locks go back.
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann again");
    await cutPushOff(ann);
    // Now nothing has been done since the push that was cut off. So this pull completes it, gives
    // the lock back, and lets Ben have the wall after his own pull.
    await ann.pullChanges();
    await ben.pullChanges();
    await ben.locks.acquireLocks({ exclusive: wall });
  });

  // Each row names the operation whose answer gets lost and the call that runs into it. The undo
  // is the one that still succeeds, since it doesn't depend on the hub's answer.
  test.each<[keyof HubAccess, () => Promise<void>]>([
    ["pushChangeset", () => expect(push(ann)).rejects.toThrow("cut off")],
    ["releaseAllLocks", () => expect(push(ann)).rejects.toThrow("cut off")],
    ["abandonLocks", () => ann.txns.reverseTxns(1)],
    ["abandonAllLocks", () => expect(ann.locks.abandonAllLocks()).rejects.toThrow("cut off")],
  ])("never hold the same lock, whatever becomes of the answer to %s", async (operation, work) => {
    const { rootSubjectId } = BriefcaseDb;
    await ann.locks.acquireLocks({ shared: rootSubjectId });
    const subject = withEditTxn(ann, (txn) => Subject.insert(txn, rootSubjectId, "New"));
    // In the first row the insertion itself is what gets pushed. In the others the hub already has
    // the subject, so its exclusive lock is what is at stake. Giving all locks back is refused
    // while there are local changes, so that row goes without the rename.
    if (operation !== "pushChangeset") {
      await push(ann);
      await ann.locks.acquireLocks({ exclusive: subject });
      if (operation !== "abandonAllLocks") rename(ann, subject, "Ann's");
    }
    await loseAnswers(operation, work);
    await ben.pullChanges();
    await ben.locks.acquireLocks({ exclusive: subject });
    // The hub has already freed the lock and given it to Ben. If Ann's side still believed that it
    // had the lock after the error, both could change the subject. So it has to ask again, and a
    // rename without asking fails locally.
    await expect(ann.locks.acquireLocks({ exclusive: subject })).rejects.toThrow("Locked by Ben");
    expect(() => rename(ann, subject, "Ann's too")).toThrow("exclusive lock required");
    expect(ann.locks.holdsExclusiveLock(schemaLockId)).toBe(false);
  });

  test("need no lock for what they have made when the hub hasn't got it", async () => {
    const { rootSubjectId } = BriefcaseDb;
    await ann.locks.acquireLocks({ shared: rootSubjectId });
    const subject = withEditTxn(ann, (txn) => Subject.insert(txn, rootSubjectId, "New"));
    const { hub } = shared;
    // Here the hub never gets the changeset, unlike in `loseAnswers`, where it does and just the
    // answer is lost. Everything else still reaches the real hub.
    const fail = (error: Error) => {
      hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
        pushChangeset: () => Promise.reject(error),
      });
      return expect(push(ann)).rejects.toThrow(error.message);
    };
    // This refusal is a clear answer: the hub hasn't taken the subject. It still counts as new, so
    // Ann holds it without a lock, even after she has opened the briefcase again.
    await fail(new VarnixError(VarnixStatus.ValidationFailed, "refused"));
    ann.close();
    ann = await shared.openBriefcase("Ann");
    expect(ann.locks.holdsExclusiveLock(subject)).toBe(true);
    // This error leaves open whether the hub has the subject by now. If it has, others could lock
    // it, so Ann may no longer count it as her own.
    await fail(new Error("cut off"));
    expect(ann.locks.holdsExclusiveLock(subject)).toBe(false);
    await ann.locks.acquireLocks({ exclusive: subject });
    // The pull settles the question: the hub has no such changeset, so the subject is new again
    // and needs no lock.
    await ann.pullChanges();
    expect(ann.locks.holdsExclusiveLock(subject)).toBe(true);
    await StashManager.stash({ db: ann, description: "New" });
  });

  test("undo in vain what the hub has taken, and nobody works on what is old", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann's wall");
    await cutPushOff(ann);
    // Takes back in Ann's copy what is already a changeset at the hub. The undo also gives the
    // lock back, so Ben is no longer held off by a lock but by his old copy.
    await ann.txns.reverseTxns(1);
    const pullFirst = { errorNumber: VarnixHubStatus.PullIsRequired };
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toMatchObject(pullFirst);
    for (const db of [ann, ben]) await db.pullChanges();
    await ben.locks.acquireLocks({ exclusive: wall });
    // The hub's history wins over Ann's undo: the pull brings her own rename back, and both copies
    // agree.
    expect([label(ann, wall), label(ben, wall)]).toEqual(["Ann's wall", "Ann's wall"]);
  });

  test("restore a stash as if nothing had happened after a push that was cut off", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: [wall, other] });
    rename(ann, wall, "First");
    const stash = await StashManager.stash({ db: ann, description: "First" });
    rename(ann, wall, "Second");
    rename(ann, other, "Second");
    await cutPushOff(ann);
    // The stash has "First", the push has gone on to "Second", and the stashed rename is a part of
    // what was pushed. Restoring must notice this. Otherwise it would put the older label on top
    // of the newer one.
    await StashManager.restore({ db: ann, stash });
    expect([label(ann, wall), label(ann, other), ann.nativeDb.txns.hasPendingTxns]).toEqual([
      "Second",
      "Second",
      false,
    ]);
  });

  test("restore nothing of a stash that was pushed, undone and pulled again", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann's wall");
    const stash = await StashManager.stash({ db: ann, description: "Pushed" });
    await cutPushOff(ann);
    await ann.txns.reverseTxns(1);
    for (const db of [ann, ben]) await db.pullChanges();
    await ben.locks.acquireLocks({ exclusive: wall });
    rename(ben, wall, "Ben's wall");
    await push(ben);
    await ann.pullChanges();
    // Ann has undone the stashed rename, but the hub had it already, and Ben has changed the wall
    // since. Restoring it as new work would overwrite his label, so nothing may become pending.
    await StashManager.restore({ db: ann, stash });
    expect([label(ann, wall), ann.nativeDb.txns.hasPendingTxns]).toEqual(["Ben's wall", false]);
  });

  test("find fonts and line styles in a stash that have taken no id of others", async () => {
    // Makes a font and a line style of the same name in two transactions and returns the ids they
    // got. The bytes of the font file are the name too, so the file can be recognized later.
    const addAll = async (db: BriefcaseDb, name: string) => {
      const faces = [{ type: FontType.TrueType, familyName: name }];
      await db.fonts.embedFontFile({ file: { type: FontType.TrueType, faces, readBytes: () => Buffer.from(name) } });
      db.saveChanges("Add a font");
      return withEditTxn(db, (txn) => ({
        font: db.fonts.findId({ name }),
        style: LineStyleDefinition.Utils.createStrokePatternComponent(txn, { descr: name, strokes: [] }).compId,
      }));
    };
    const names = ["Stashed", "Ann's", "Ben's"];
    const stashed = await addAll(ann, names[0]);
    const stash = await StashManager.stash({ db: ann, description: "Fonts" });
    // The first font and style are gone from Ann's copy now, and so are their ids, but the stash
    // still refers to them. What is added next must not get the same ids, or a restored text would
    // show another font.
    await ann.txns.reverseAll();
    const added = [stashed, await addAll(ann, names[1])];
    await push(ann);
    await ben.pullChanges();
    added.push(await addAll(ben, names[2]));
    await push(ben);
    await ann.pullChanges();
    await StashManager.restore({ db: ann, stash });
    await push(ann);
    await ben.pullChanges();
    // Looks up each id as it was when the font or style was made. If a merge or the restoring had
    // given an id to something else, the name found in Ben's copy would differ from the one
    // recorded.
    const read = ({ font = 0, style }: (typeof added)[0]) => [
      ben.fonts.findDescriptor(font)?.name,
      JSON.parse(ben.queryFilePropertyString({ namespace: "qvf_LStyle", name: "LineCodeV1", id: style }) ?? "").descr,
    ];
    expect(added.map(read)).toEqual(names.map((name) => [name, name]));
    const files = ben.fonts.queryEmbeddedFontFiles().map((file) => Buffer.from(file.readBytes()).toString());
    // The order in which the files come back doesn't matter, so both sides are sorted. Three names
    // show that no file was lost or embedded twice.
    expect(files.sort()).toEqual(names.toSorted());
  });

  test("go on working while a push is under way", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First");
    const { hub } = shared;
    let subject = "";
    hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
      pushChangeset: async (arg: Parameters<HubAccess["pushChangeset"]>[0]) => {
        // The edits below come after the hub has taken the changeset, but before Ann's push hears
        // of it. So they can't be in the changeset, and the push must not count them as sent.
        const index = await hub.pushChangeset(arg);
        rename(ann, wall, "Second");
        subject = withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, "Meanwhile"));
        return index;
      },
    });
    await push(ann);
    hostState.hubAccess = hub;
    // The first rename has become changeset 1, while "Second" and the new subject are still
    // pending. The wall stays locked because of them, although the push would otherwise give its
    // lock back.
    expect([ann.changeset.index, ann.nativeDb.txns.hasPendingTxns]).toEqual([1, true]);
    await ben.pullChanges();
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    // It is in no changeset yet, so it takes no lock.
    rename(ann, subject, "Mine");
    await push(ann);
    await ben.pullChanges();
    expect([label(ben, wall), label(ben, subject)]).toEqual(["Second", "Mine"]);
    // The second push has put the subject into a changeset. From now on it is like any other
    // element: Ann needs a lock for it, and Ben can get one.
    expect(() => rename(ann, subject, "Still mine")).toThrow("exclusive lock required");
    await ben.locks.acquireLocks({ exclusive: [wall, subject] });
  });

  test("undo in vain while the locks of a push go back", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Pushed");
    const { hub } = shared;
    hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
      releaseAllLocks: async (arg: Parameters<HubAccess["releaseAllLocks"]>[0]) => {
        // Puts the real hub back first, so the trick works once and later calls aren't caught by
        // it.
        hostState.hubAccess = hub;
        await hub.releaseAllLocks(arg);
        // Undoes in the native database directly, past `ann.txns` and its handling of locks. At
        // this moment the rename already belongs to changeset 1, so the undo must change nothing.
        undo(ann.nativeDb);
      },
    });
    await push(ann);
    expect([label(ann, wall), ann.changeset.index]).toEqual(["Pushed", 1]);
  });

  test("keep what has taken the place of a change during its push", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First");
    const { hub } = shared;
    hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
      pushChangeset: async (arg: Parameters<HubAccess["pushChangeset"]>[0]) => {
        const index = await hub.pushChangeset(arg);
        // Takes away the very transaction that is being pushed and puts another in its place. The
        // hub has "First" by now, while Ann's copy says "Instead", with the lock kept throughout.
        await ann.txns.reverseTxns(1, { retainLocks: true });
        rename(ann, wall, "Instead");
        return index;
      },
    });
    // This push must not take "Instead" for what it has sent. The change stays pending, and the
    // next push sends it, so both copies end with the same label.
    await push(ann);
    hostState.hubAccess = hub;
    await push(ann);
    await ben.pullChanges();
    expect([label(ann, wall), label(ben, wall)]).toEqual(["Instead", "Instead"]);
  });

  test("redo without the locks of what was undone for good", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    // The rename of the second wall comes after the undo of the first one, so it discards the redo
    // of the first for good. What can still be redone concerns the second wall alone.
    for (const id of [wall, other]) {
      await ann.locks.acquireLocks({ exclusive: id });
      rename(ann, id, "Ann's wall");
      await ann.txns.reverseTxns(1);
    }
    await ben.locks.acquireLocks({ exclusive: wall });
    // Succeeds although Ben has locked the first wall. Asking for the locks of discarded work as
    // well would fail here.
    await ann.txns.reinstateTxn();
    expect(label(ann, other)).toBe("Ann's wall");
  });

  test.each([
    ["a push", true],
    ["giving all locks back", false],
  ])("redo after %s only with the locks of what was undone", async (_, isPushed) => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: [wall, other] });
    // Gives the push something to send. Without a push this rename is left out, as all locks can't
    // be given back while there are local changes.
    if (isPushed) rename(ann, wall, "Pushed");
    rename(ann, other, "Undone");
    await ann.txns.reverseTxns(1);
    // Either way Ann no longer has the lock of the second wall, but the redo of its rename is
    // still there. So Ben can lock it and change it in the meantime.
    await (isPushed ? push(ann) : ann.locks.abandonAllLocks());
    await ben.pullChanges();
    await ben.locks.acquireLocks({ exclusive: other });
    rename(ben, other, "Ben's wall");
    await expect(ann.txns.reinstateTxn()).rejects.toThrow("Locked by Ben");
    await push(ben);
    // Ben's push has freed the lock, so the reason for the refusal changes: now Ann's copy is too
    // old for the redo.
    await expect(ann.txns.reinstateTxn()).rejects.toMatchObject({ errorNumber: VarnixHubStatus.PullIsRequired });
    // Two redos have failed, and neither may leave a lock behind that would keep others away for
    // nothing.
    expect((await shared.hub.queryAllLocks(ann)).size).toBe(0);
  });

  test("keep no lock for a redo that lacks another one", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First");
    await ann.locks.acquireLocks({ exclusive: other });
    withEditTxn(ann, (txn) => {
      for (const id of [wall, other]) txn.updateElement({ id, userLabel: "Second" });
    });
    // The undone transaction concerns both walls, so its redo needs both locks. The first rename
    // of the first wall is still there.
    await ann.txns.reverseTxns(1);
    await shared.hub.revokeLocks(ann);
    await ben.locks.acquireLocks({ exclusive: wall });
    // The hub has taken Ann's locks away and Ben has one of them now. Ann's side learns of this
    // here, so the redo has to ask for both anew.
    await ann.locks.refresh();
    await expect(ann.txns.reinstateTxn()).rejects.toThrow("Locked by Ben");
    // The redo got as far as needing both locks and was refused one. The other must be free for
    // Ben, and Ann must not believe that she has it.
    await ben.locks.acquireLocks({ exclusive: other });
    expect(() => rename(ann, other, "Third")).toThrow("exclusive lock required");
  });

  test("redo a new font only with the lock of schemas", async () => {
    const faces = [{ type: FontType.TrueType, familyName: "New" }];
    await ann.fonts.embedFontFile({ file: { type: FontType.TrueType, faces, readBytes: () => Buffer.from("New") } });
    ann.saveChanges("Add a font");
    await ann.txns.reverseTxns(1);
    await ann.locks.abandonAllLocks();
    await ben.locks.acquireSchemaLock();
    // A font belongs to what the lock of the schemas protects, so redoing it needs that lock
    // again, as embedding it did. Ben has it, so the redo is refused.
    await expect(ann.txns.reinstateTxn()).rejects.toThrow("locked by Ben");
  });

  test("keep the locks of what they change while an undo gives its own back", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First");
    // Not awaited on purpose: the undo below starts while the request for the second lock is under
    // way. The undo gives back what it no longer needs, and must not count this lock among that,
    // as the rename that follows depends on it.
    const locking = ann.locks.acquireLocks({ exclusive: other }).then(() => rename(ann, other, "Second"));
    await ann.txns.reverseTxns(1);
    await locking;
    await expect(ben.locks.acquireLocks({ exclusive: other })).rejects.toThrow("Locked by Ann");
  });

  test("keep the locks that they have used since a change asked for them, also when it fails", async () => {
    const wall = findPart(ann, "Wall 0.1");
    const before = new Map<Id64String, LockState>();
    // `before` takes down how the locks were before this request. A change that fails hands it to
    // `abandonLocks`, to give back what it has got and nothing more.
    await ann.locks.acquireLocks({ exclusive: wall, before });
    rename(ann, wall, "Meanwhile");
    // Acts like the end of a failed change. The rename has used the same lock in the meantime, so
    // the lock has to stay although `before` says that it wasn't there earlier.
    await ann.locks.abandonLocks(before);
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
  });

  test("keep no lock for a change that failed, except what they have asked for since", async () => {
    const [main, branch, sibling] = ["Hot main 1", "Hot branch 1.1", "Hot branch 1.2"].map((name) =>
      findPart(ann, name),
    );
    // Plays a change that gets its lock, fails, and gives it back. In between, somebody asks for
    // `asked` without `before`, so that request is meant to last beyond the failure.
    const fail = async (changed: Id64String, asked: Id64String[] = []) => {
      const before = new Map<Id64String, LockState>();
      await ann.locks.acquireLocks({ exclusive: changed, before });
      await ann.locks.acquireLocks({ exclusive: asked });
      await ann.locks.abandonLocks(before);
    };
    await fail(branch);
    expect((await shared.hub.queryAllLocks(ann)).size).toBe(0);
    // The columns are what the failed change locked, what was asked for meanwhile, and what Ben
    // must still be refused. In the first row, a lock on the sibling also keeps him from their
    // parent. In the second, the same lock was asked for twice, so the failure of one must not
    // take it from the other.
    for (const [changed, asked, kept] of [
      [branch, sibling, main],
      [branch, branch, branch],
      [branch, main, main],
      [main, branch, branch],
    ]) {
      await fail(changed, [asked]);
      // In the last row the lock of the parent covers the branch too, but it goes back with the
      // failed change. The branch must then be held by a lock of its own.
      expect(ann.locks.holdsExclusiveLock(asked)).toBe(true);
      await expect(ben.locks.acquireLocks({ exclusive: kept })).rejects.toThrow("Locked by Ann");
      await ann.locks.abandonAllLocks();
    }
    await ann.locks.acquireLocks({ exclusive: branch });
    rename(ann, branch, "Redone");
    await ann.txns.reverseTxns(1);
    // The failed change to the parent comes between undo and redo. The redo still has to get the
    // lock of the branch, which again keeps Ben from the parent.
    await fail(main);
    await ann.txns.reinstateTxn();
    await expect(ben.locks.acquireLocks({ exclusive: main })).rejects.toThrow("Locked by Ann");
  });

  test("keep the lock of a parent as long as that of a child, whichever change had brought it", async () => {
    const [main, branch, sibling] = ["Hot main 1", "Hot branch 1.1", "Hot branch 1.2"].map((name) =>
      findPart(ann, name),
    );
    // The lock of the branch is taken first and brings that of their parent along. When the
    // sibling is locked, the parent is held already, so it is the first change that has brought
    // it.
    for (const id of [branch, sibling]) {
      await ann.locks.acquireLocks({ exclusive: id });
      rename(ann, id, "First");
    }
    // Not awaited, so that the rename below falls into the time of the undo. In this test the name
    // hides the imported `undo`.
    const undo = ann.txns.reverseTxns(1);
    // With an edit at the same time, the undo keeps the lock of the sibling.
    rename(ann, branch, "Second");
    await undo;
    // Takes back "Second" and the first rename of the branch, so no change is left. The sibling's
    // lock has stayed because of the edit during the undo, and so must the parent's, although it
    // came with the branch.
    await ann.txns.reverseTxns(2);
    expect(ann.locks.holdsExclusiveLock(sibling)).toBe(true);
    await expect(ben.locks.acquireLocks({ exclusive: main })).rejects.toThrow("Locked by Ann");
    // So it does with one that isn't saved yet.
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "First");
    const undoWall = ann.txns.reverseTxns(1);
    const txn = new EditTxn(ann, "");
    txn.start();
    // The edit comes while the undo is still giving locks back, and isn't saved. The undo has to
    // see it all the same, or the wall would be free for Ben with Ann's change in it.
    txn.updateElement({ id: wall, userLabel: "Second" });
    await undoWall;
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    // Comes after Ben's attempt, since the change has to be open while he asks for the lock.
    txn.end("abandon");
  });

  test("keep the locks of a restored stash while a part of it is left", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: [wall, other] });
    rename(ann, wall, "First");
    rename(ann, other, "Second");
    const stash = await StashManager.stash({ db: ann, description: "" });
    await ann.txns.reverseAll();
    await StashManager.restore({ db: ann, stash });
    // The stash had two transactions, and they come back as two. This undo takes back the second,
    // so the first still needs the lock of its wall, and the next undo frees it.
    await ann.txns.reverseTxns(1);
    await expect(ben.locks.acquireLocks({ exclusive: wall })).rejects.toThrow("Locked by Ann");
    await ann.txns.reverseTxns(1);
    await ben.locks.acquireLocks({ exclusive: wall });
  });

  test("change nothing around elements that others have locked", async () => {
    const [wall, other] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    const { model } = ann.elements.getElementProps(wall);
    // The edit of the model below flips this value, so that it really changes something.
    const isPrivate = ann.models.getModelProps(model).isPrivate === true;
    const aspect = (id: Id64String) => ({
      classFullName: "FundoCore:ChannelRootAspect",
      element: { id },
      owner: "app",
    });
    const relation = { classFullName: "FundoCore:ElementRefersToElements", sourceId: wall, targetId: model };
    const partition = { classFullName: "FundoCore:PhysicalPartition", model: "0x1", parent: { id: "0x1" } };
    const isAspect = "FundoCore.ChannelRootAspect";
    // Edits that Ben tries one by one. They don't change a locked element itself, but what belongs
    // to it: its aspects, its relationships and its model.
    const edits: ((txn: EditTxn) => void)[] = [
      (txn) => void txn.insertAspect(aspect(wall)),
      (txn) => txn.updateAspect({ id: [...txn.varnix.queryEntityIds({ from: isAspect })][0] }),
      (txn) => txn.deleteAspect(txn.varnix.queryEntityIds({ from: isAspect })),
      (txn) => void txn.insertRelationship({ ...relation }),
      (txn) => txn.updateModel({ id: model, isPrivate: !isPrivate }),
    ];
    await ann.locks.acquireLocks({ exclusive: BriefcaseDb.rootSubjectId });
    const place = withEditTxn(ann, (txn) => txn.insertElement({ ...partition, code: Code.createEmpty() }));
    // Ann runs the first edit herself, so there is an aspect in both copies after the push and
    // pull. The edits that update and delete an aspect look for one and would have nothing to work
    // on otherwise.
    withEditTxn(ann, edits[0]);
    await push(ann);
    await ben.pullChanges();
    // Ben has one lock, that of the second wall. The last edit changes just this wall, but makes
    // it a part of the first one, which is Ann's, so that has to fail too.
    await ben.locks.acquireLocks({ exclusive: other });
    await ann.locks.acquireLocks({ exclusive: [wall, place], shared: model });
    // Added here because they need `place`, which has come into being with Ann's push.
    edits.push(
      (txn) => void txn.insertModel({ classFullName: "FundoCore:PhysicalModel", modeledElement: { id: place } }),
      (txn) => txn.updateElement({ id: other, parent: { id: wall } }),
    );
    // The source text of the edit is the message, so a failure shows which of them went through.
    for (const edit of edits) expect(() => withEditTxn(ben, edit), String(edit)).toThrow(/lock required to/);
  });

  test("give one code to two elements: the second one gets another, or goes", async () => {
    const insert = async (db: BriefcaseDb, name: string) => {
      // A shared lock of the root is enough to insert below it, and two people can have it at
      // once. That is how the same code can come about twice.
      await db.locks.acquireLocks({ shared: BriefcaseDb.rootSubjectId });
      return withEditTxn(db, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
    };
    const names = ["Wing", "Yard"];
    const [wing, yard] = [await insert(ben, names[0]), await insert(ben, names[1])];
    for (const name of names) await insert(ann, name);
    await push(ann);
    // Ann was first with both names. The push names the clashing code and the id of Ben's element,
    // so he can tell which one to change.
    await expect(push(ben)).rejects.toThrow(`the code "Wing" meanwhile: give the element ${wing} another one`);
    const { code } = ben.elements.getElementProps(wing);
    withEditTxn(ben, (txn) => txn.updateElement({ id: wing, code: { ...code, value: "New wing" } }));
    // The first clash is gone, and the next one is reported: they come up one at a time.
    await expect(push(ben)).rejects.toThrow('the code "Yard" meanwhile');
    // Settles the remaining clash by giving up Ben's own element: Ann's "Yard" stays, and his
    // goes. That is why his id finds nothing in Ann's copy at the end.
    await ben.pullChanges({ keepsTheirs: true });
    await push(ben);
    await ann.pullChanges();
    expect(content(ann)).toEqual(content(ben));
    expect([wing, yard].map((id) => ann.elements.tryGetElementProps(id)?.code.value)).toEqual(["New wing", undefined]);
  });

  test("go on with an older program while others have a newer one", async () => {
    const wall = findPart(ben, "Wall 0.1");
    const core = join(shared.folder, "FundoCore.json");
    writeFileSync(core, JSON.stringify({ ...ann.tryGetSchemaProps("FundoCore"), version: "1.99.0" }));
    await ann.importSchemas([core]);
    // Ann's own program doesn't let the newer FundoCore out, so the test can't get it to the hub
    // by a push.
    await expect(push(ann)).rejects.toThrow("a newer program is needed");
    // The hub of a newer program takes it.
    const hubFolder = join(shared.folder, "hub", shared.varnixId);
    const pathname = join(shared.folder, "newer");
    // Makes the changeset file without pushing it. The lines below copy it into the hub's folder
    // under its id and enter the id, size and type returned here, so the hub lists it as changeset
    // 1.
    const { id, size, changesType } = ann.nativeDb.changesets.createChangeset(pathname, "");
    copyFileSync(pathname, join(hubFolder, "changesets", id));
    const db = new DatabaseSync(join(hubFolder, "hub.db"));
    db.prepare("INSERT INTO timeline VALUES(1,?,'',?,?,'','Ann',?,0)").run(id, size, changesType, ann.briefcaseId);
    db.close();
    await ben.locks.acquireLocks({ exclusive: wall });
    rename(ben, wall, "Ben's wall");
    await expect(ben.pullChanges()).rejects.toMatchObject({ errorNumber: VarnixStatus.VersionTooNew });
    ben.close();
    ben = await shared.openBriefcase("Ben");
    // The pull that was refused has left Ben's rename and his old changeset, index 0, as they
    // were, and the briefcase can still be opened.
    expect([label(ben, wall), ben.changeset.index]).toEqual(["Ben's wall", 0]);
  });

  test("pull into a model that is open for reading", async () => {
    const { pathName } = ben;
    ben.close();
    const reader = BriefcaseDb.open(pathName, { readonly: true });
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, "Ann's wall");
    await push(ann);
    await reader.pullChanges();
    // The pull has to write to a file that was opened for reading. It brings the changeset in, and
    // afterwards the briefcase is still read-only for its user.
    expect([reader.isReadonly, reader.changeset.index, label(reader, wall)]).toEqual([true, 1, "Ann's wall"]);
    reader.close();
  });

  test("stash work that others know by now only as far as it is still new", async () => {
    const wall = findPart(ann, "Wall 0.1");
    await ann.locks.acquireLocks({ exclusive: wall });
    const subject = withEditTxn(ann, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, "Pushed"));
    const stash = await StashManager.stash({ db: ann, description: "Before the push" });
    await push(ann);
    // By now the stashed subject is in changeset 1, so nothing of the stash is new. If it were
    // restored as a new element, Ann could change it without a lock, which the rename below rules
    // out.
    await StashManager.restore({ db: ann, stash });
    expect([ann.nativeDb.txns.hasPendingTxns, ann.elements.getElementProps(subject).code.value]).toEqual([
      false,
      "Pushed",
    ]);
    expect(() => rename(ann, subject, "Still mine")).toThrow("exclusive lock required");
    expect(StashManager.getStashes(ann).map(({ description }) => description)).toEqual(["Before the push"]);
    // Restoring has left the stash in the list. The first call removes it, and the second finds
    // nothing and says so instead of failing.
    expect([StashManager.dropStash({ db: ann, stash }), StashManager.dropStash({ db: ann, stash })]).toEqual([
      true,
      false,
    ]);
  });

  test("find stashed work again after other work was pushed in its place", async () => {
    const walls = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    await ann.locks.acquireLocks({ exclusive: walls });
    rename(ann, walls[0], "Stashed");
    rename(ann, walls[1], "Undone");
    await ann.txns.reverseTxns(1, { retainLocks: true });
    // The rename to "Undone" was taken back before, so it isn't in the stash, which has just the
    // first wall's new label.
    const stash = await StashManager.stash({ db: ann, description: "For later" });
    await ann.txns.reverseTxns(1, { retainLocks: true });
    // Stands in the place where the stashed rename was before it was undone. After the push,
    // restoring must not take the stashed work for pushed just because a changeset now covers that
    // place.
    rename(ann, walls[1], "Pushed");
    await push(ann);
    await StashManager.restore({ db: ann, stash });
    expect(walls.map((wall) => label(ann, wall))).toEqual(["Stashed", "Pushed"]);
  });

  test("lose nothing when a pull fails, whatever the reason", async () => {
    const wall = findPart(ann, "Wall 0.1");
    // 11 characters, 100,000 times over, make a label of 1.1 million characters. The database has
    // to grow for it, so the page limit further down makes the merge fail.
    const longLabel = "Ann's wall ".repeat(100_000);
    await ann.locks.acquireLocks({ exclusive: wall });
    rename(ann, wall, longLabel);
    await push(ann);
    await ben.locks.acquireLocks({ shared: BriefcaseDb.rootSubjectId });
    withEditTxn(ben, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, "Ben's subject"));
    const before = content(ben);
    const hub = join(shared.folder, "hub", shared.varnixId);
    // The hub keeps the changeset in two folders. The test damages both files, so that neither can
    // stand in for the other.
    const files = ["changesets", "copies"].map((folder) => join(hub, folder, ann.changeset.id));
    const [bytes] = files.map((file) => readFileSync(file));

    const cancelled = ben.pullChanges({ onProgress: () => ProgressStatus.Abort });
    await expect(cancelled).rejects.toMatchObject({ errorNumber: ChangeSetStatus.DownloadCancelled });
    // Cuts the last 9 bytes off. The original bytes are written back after the attempt, so the
    // next failure has a cause of its own.
    for (const file of files) writeFileSync(file, bytes.subarray(0, bytes.length - 9));
    await expect(ben.pullChanges()).rejects.toThrow("is damaged");
    for (const file of files) writeFileSync(file, bytes);
    const { rebaser } = ben.txns;
    // Aborts in the middle of the merge, when Ben's local changes have been taken back and not yet
    // put on again. That is where they could get lost most easily.
    const stopAborting = rebaser.onReverseLocalChangesEnd.addListener(() => void rebaser.abort());
    await expect(ben.pullChanges()).rejects.toThrow("The merge was aborted");
    stopAborting();
    // As if the disk were full. That goes for one connection, so no thread may merge: it can't ask conflict handlers.
    rebaser.addConflictHandler({ id: "test", handler: () => undefined });
    const { connection } = ben.nativeDb;
    const [pageCount] = connection.readRow("PRAGMA page_count") ?? [];
    // Allows no more pages than the database has now, so the merge can't store the long label.
    // SQLite then reports a full disk.
    connection.execute(`PRAGMA max_page_count=${pageCount}`);
    await expect(ben.pullChanges()).rejects.toThrow("disk is full");
    connection.execute("PRAGMA max_page_count=1000000");
    rebaser.removeConflictHandler("test");
    // Four pulls have failed in four ways: cancelled, damaged, aborted and out of space. After all
    // of them, Ben has the same content, changeset 0 and his pending subject.
    expect([content(ben), ben.changeset.index, ben.nativeDb.txns.hasPendingTxns]).toEqual([before, 0, true]);

    // The same pull works now, so no failure has left anything behind that blocks it. The check of
    // the folder below also finds no downloads left lying around.
    await ben.pullChanges();
    expect(label(ben, wall)).toBe(longLabel);
    expect(readdirSync(dirname(ben.pathName)).filter((name) => name.includes("changesets"))).toEqual([]);
    const sending = ben.pushChanges({ description: "", onProgress: () => ProgressStatus.Abort });
    await expect(sending).rejects.toMatchObject({ errorNumber: ChangeSetStatus.DownloadCancelled });
    expect(ben.nativeDb.txns.hasPendingTxns, "nothing is sent").toBe(true);
  });
});

describe("people without locks", () => {
  beforeEach(() => share({ usesLocks: false }));

  test("push what a merge has joined, and find nothing of it in an older stash", async () => {
    const insert = (db: BriefcaseDb, name: string) =>
      withEditTxn(db, (txn) => Subject.insert(txn, BriefcaseDb.rootSubjectId, name));
    // Two transactions for one subject: it is inserted as "Wing" and then gets the code "East
    // wing". Ben's "Wing" clashes with the first one but not with the outcome.
    const subject = insert(ann, "Wing");
    const { code } = ann.elements.getElementProps(subject);
    withEditTxn(ann, (txn) => txn.updateElement({ id: subject, code: { ...code, value: "East wing" } }));
    const stash = await StashManager.stash({ db: ann, description: "Both" });
    insert(ben, "Wing");
    await push(ben);
    await ann.pullChanges();
    await push(ann);
    rename(ann, subject, "Later");
    await push(ann);
    // The stash has the two steps as they were before the merge, while the hub has them joined.
    // Restoring must recognize them as pushed, or it would disturb the label "Later".
    await StashManager.restore({ db: ann, stash });
    expect([ann.nativeDb.txns.hasPendingTxns, label(ann, subject)]).toEqual([false, "Later"]);
  });

  test("decide what becomes of clashes", async () => {
    const wall = findPart(ann, "Wall 0.1");
    rename(ann, wall, "Ann's wall");
    await push(ann);
    rename(ben, wall, "Ben's wall");
    const conflicts: unknown[] = [];
    const { rebaser } = ben.txns;
    // Would drop Ben's label, but isn't decisive: the handler added after it answers first, and
    // its `Replace` stands.
    rebaser.addConflictHandler({ id: "first", handler: () => DbConflictResolution.Skip });
    rebaser.addConflictHandler({
      id: "second",
      handler: ({ cause, tableName, newValues }) => {
        conflicts.push([cause, tableName, newValues.UserLabel]);
        return DbConflictResolution.Replace;
      },
    });
    await push(ben);
    // One entry shows that the handler is asked once, for the label that both have changed. The
    // push has merged Ann's changeset before sending Ben's.
    expect(conflicts).toEqual([["data", "fundo_Element", "Ben's wall"]]);
    await ann.pullChanges();
    expect([label(ann, wall), content(ann)]).toEqual(["Ben's wall", content(ben)]);

    rename(ann, wall, "Ann again");
    await push(ann);
    rename(ben, wall, "Ben again");
    await ben.pullChanges();
    // The merge has put Ben's rename on top of Ann's. Undoing it therefore leads to "Ann again"
    // and not to "Ben's wall", which he had before the pull.
    await ben.txns.reverseTxns(1);
    expect(label(ben, wall)).toBe("Ann again");
  });

  test("see anew what both have changed in one model, without being asked", async () => {
    const [first, second] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    const { model } = ann.elements.getElementProps(first);
    const geometryOf = (db: BriefcaseDb) => (db.models.getModelProps(model) as GeometricModelProps).geometryGuid;
    const move = (db: BriefcaseDb, id: Id64String) => {
      const { placement } = db.elements.getElementProps<GeometricElement3dProps>(id);
      withEditTxn(db, (txn) => txn.updateElement({ id, placement: { ...placement, origin: [100, 0, 0], angles: {} } }));
    };
    move(ann, first);
    move(ben, second);
    await push(ben);
    // Any question to this handler fails the test. Both moves give the model a new geometry GUID,
    // so the two values clash in every such merge, and nobody could choose sensibly between them.
    ann.txns.rebaser.addConflictHandler({ id: "none", handler: () => expect.unreachable() });
    const before = [geometryOf(ann), geometryOf(ben)];
    await ann.pullChanges();
    // The merged model has both walls moved, which neither copy had before. So it needs a third
    // GUID: with one of the old two, geometry kept under that GUID would pass for current.
    expect(before).not.toContain(geometryOf(ann));
  });

  test("place a part that the other changes: elements are as large as it is in the end", async () => {
    const { category, model, code } = ann.elements.getElementProps<GeometricElement3dProps>(findPart(ann, "Wall 0.1"));
    // The first base length is what the test varies. It becomes the width of the part and thereby
    // of the elements that place it.
    const box = (baseX: number) => [{ box: { origin: [0, 0, 0], baseX, baseY: 1, topOrigin: [0, 0, 1] } }];
    const definitions = ann.elements.getElementProps(category).model;
    const partProps = { classFullName: "FundoCore:GeometryPart", model: definitions, code, geom: box(1) };
    const part = withEditTxn(ann, (txn) => txn.insertElement(partProps));
    const resize = (db: BriefcaseDb, size: number) =>
      withEditTxn(db, (txn) => txn.updateElement({ ...partProps, id: part, geom: box(size) }));
    const place = (db: BriefcaseDb) => {
      const geom = [{ geomPart: { part } }];
      const props = { classFullName: "Generic:PhysicalObject", model, category, code, geom };
      return withEditTxn(db, (txn) => txn.insertElement(props));
    };
    await push(ann);
    await ben.pullChanges();
    const first = place(ben);
    resize(ann, 9);
    await push(ann);
    // Ben placed the part when it was 1 wide, and Ann has made it 9 wide meanwhile. His element
    // has to be measured again in the merge, or its box would stay at 1.
    await push(ben);
    const widthOf = (id: Id64String) => {
      const { placement } = ben.elements.getElementProps<GeometricElement3dProps>(id);
      return Range3d.fromJSON(placement?.bbox).xLength();
    };
    expect(widthOf(first)).toBe(9);
    await ann.pullChanges();
    const second = place(ann);
    await push(ann);
    resize(ben, 4);
    // The other way round: Ann's new element was placed at 9, and Ben's resize to 4 is merged with
    // it. Both elements have to end up 4 wide.
    await push(ben);
    expect([widthOf(first), widthOf(second)]).toEqual([4, 4]);
  });

  test("go on working while a large pull is merged", async () => {
    const [first, second] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    // 10 characters, 200,000 times over, make 2 million characters, so the merge takes long enough
    // for something else to happen meanwhile.
    rename(ann, first, "Ann's wall".repeat(200_000));
    await push(ann);
    const edited = new Promise((resolve) => {
      ben.txns.rebaser.onApplyIncomingChangesBegin.addOnce(() => {
        // Puts the rename into a later turn of the event loop. It gets its turn during the merge
        // only if the merge doesn't block the thread. The changeset index taken down with it,
        // still 0, proves that.
        setImmediate(() => {
          rename(ben, second, "Ben's wall");
          resolve(ben.changeset.index);
        });
      });
    });
    const told: string[] = [];
    ben.txns.onElementsChanged.addListener((changes) => told.push(...Array.from(changes, ({ id }) => id)));
    await ben.pullChanges();
    // The merge was still under way.
    expect(await edited).toBe(0);
    // Ben's own rename is told first, when he makes it, and Ann's wall follows when the merge is
    // through. Neither is told twice.
    expect(told).toEqual([second, first]);
    await push(ben);
    await ann.pullChanges();
    expect([label(ann, second), content(ann)]).toEqual(["Ben's wall", content(ben)]);
  });

  test("push although somebody else comes first", async () => {
    const { hub } = shared;
    hostState.hubAccess = Object.assign(Object.create(hub) as HubAccess, {
      pushChangeset: async (arg: Parameters<HubAccess["pushChangeset"]>[0]) => {
        // Has to come before Ben's push. That would otherwise run into this same function, which
        // would push for Ben again, without end.
        hostState.hubAccess = hub;
        await push(ben);
        // Ann's changeset follows on index 0, but Ben's has just become number 1. Her push has to
        // merge his and try again, which makes hers number 2.
        return hub.pushChangeset(arg);
      },
    });
    rename(ann, findPart(ann, "Wall 0.1"), "Ann's wall");
    rename(ben, findPart(ben, "Wall 0.2"), "Ben's wall");
    await push(ann);
    await ben.pullChanges();
    expect([ann.changeset.index, content(ann)]).toEqual([2, content(ben)]);
  });

  test("add fonts one after the other, so that each text keeps its own", async () => {
    const [first, second] = ["Ann's font", "Ben's font"].map((name) => ({ name, type: FontType.TrueType }));
    const id = await ann.fonts.acquireId(first);
    ann.saveChanges("Add a font");
    // Even in a model without locks, adding a font takes the lock of the schemas. Two fonts added
    // at the same time could get the same id, and texts refer to fonts by id.
    await expect(ben.fonts.acquireId(second)).rejects.toThrow("schemas of the model are locked by Ann");
    await push(ann);
    await ben.pullChanges();
    expect(ben.fonts.findId(first)).toBe(id);
    // Ben has pulled Ann's font by now, so his gets another id, and both ids still mean the same
    // fonts in her copy.
    const other = await ben.fonts.acquireId(second);
    ben.saveChanges("Add a font");
    await push(ben);
    await ann.pullChanges();
    expect([other === id, ann.fonts.findId(second)]).toEqual([false, other]);
  });

  test("add line styles and code specs at the same time", async () => {
    const ids = [ann, ben].map((db, i) =>
      withEditTxn(db, (txn) => {
        // Both insert a code spec of the same name without knowing of each other. The second push
        // has to cope with that instead of failing on the duplicate.
        db.codeSpecs.insert(txn, "app:Pump");
        return LineStyleDefinition.Utils.createStrokePatternComponent(txn, { strokes: [{ length: i + 1 }] }).compId;
      }),
    );
    for (const db of [ann, ben]) await push(db);
    await ann.pullChanges();
    const read = (id: number) => ann.queryFilePropertyString({ namespace: "qvf_LStyle", name: "LineCodeV1", id });
    // The stroke lengths 1 and 2 tell the two styles apart. Had both got the same id, one of them
    // would have replaced the other.
    expect(ids.map(read)).toEqual(['{"strokes":[{"length":1}]}', '{"strokes":[{"length":2}]}']);
    expect(content(ann)).toEqual(content(ben));
  });
});

describe("people who import schemas at the same time", () => {
  // Uses `properties`, which is declared below. That works because the function isn't called
  // before a test runs.
  const schemaOf = (name: string) => ({
    ...roads,
    name,
    alias: name,
    items: { Road: { ...roads.items.Road, properties } },
  });
  const properties = [{ name: "Width", type: "PrimitiveProperty", typeName: "double" }];

  /** Imports a schema of one's own, and builds a road of it. */
  async function buildRoad(db: BriefcaseDb, schemaName: string): Promise<Id64String> {
    const file = join(shared.folder, `${schemaName}.json`);
    writeFileSync(file, JSON.stringify(schemaOf(schemaName)));
    await db.importSchemas([file]);
    const { model, category } = db.elements.getElementProps<GeometricElement3dProps>(findPart(db, "Wall 0.1"));
    // The width is a property of the imported class. Reading 7 back later shows that the schema
    // and the road's data have both come through the merge.
    const props = { classFullName: `${schemaName}:Road`, model, category, code: Code.createEmpty(), width: 7 };
    return withEditTxn(db, "Build", (txn) => txn.insertElement(props));
  }
  const widths = (db: BriefcaseDb, ...ids: Id64String[]) =>
    ids.map((id) => (db.elements.getElementProps(id) as { width?: number }).width);

  beforeEach(async () => {
    // Set before `share`, so that both briefcases are opened with it. It is global, so it is taken
    // back after each test.
    hostState.configuration = { useSemanticRebase: true };
    await share({ usesLocks: false });
  });
  afterEach(() => {
    hostState.configuration = undefined;
  });

  test("have both in the end, with all that was made of them", async () => {
    const [first, second] = [await buildRoad(ann, "Ann"), await buildRoad(ben, "Ben")];
    await push(ann);
    const files: unknown[] = [];
    // Looks into what is kept for each transaction while the rebase runs: the schema files of an
    // import, and the changed instances of the others.
    ben.txns.rebaser.onRebaseTxnBegin.addListener(async ({ id, type }) => {
      if (type === "Schema") files.push(BriefcaseManager.getSchemasForTxn(ben, id).map((path) => basename(path)));
      for await (const patch of BriefcaseManager.getChangedInstancesDataForTxn(ben, id))
        files.push(patch.classFullName);
    });
    await push(ben);
    await ann.pullChanges();
    for (const db of [ann, ben]) expect(widths(db, first, second)).toEqual([7, 7]);
    expect(content(ann)).toEqual(content(ben));
    // Ben's import is put on again before the road that needs its class. The road's transaction
    // also has its model, which changes along with its geometry.
    expect(files).toEqual([["Ben.json"], "Ben:Road", "FundoCore:PhysicalModel"]);
    // The folder with the kept data is needed during the rebase and has to be gone after it.
    expect(existsSync(join(dirname(ben.pathName), ".rebasing"))).toBe(false);
  });

  test("get back what they have stashed", async () => {
    const road = await buildRoad(ben, "Ben");
    const stash = await StashManager.stash({ db: ben, description: "Road" });
    // Takes back the import as well as the road, so Ben's copy no longer has the class. Restoring
    // has to bring the schema back before the road, on top of Ann's schema that came with the
    // pull.
    await ben.txns.reverseAll();
    const other = await buildRoad(ann, "Ann");
    await push(ann);
    await ben.pullChanges();
    await StashManager.restore({ db: ben, stash });
    expect(widths(ben, road, other)).toEqual([7, 7]);
    await push(ben);
    await ann.pullChanges();
    expect(content(ann)).toEqual(content(ben));
  });

  test("can have values computed anew from what others have changed", async () => {
    const [source, result] = [findPart(ann, "Wall 0.1"), findPart(ann, "Wall 0.2")];
    // The label of one wall is derived from that of the other. A merge would see no clash, since
    // the two people change different walls, but the result would be out of date.
    const compute = (db: BriefcaseDb, txn: EditTxn) =>
      txn.updateElement({ id: result, userLabel: `Beside ${label(db, source)}` });
    withEditTxn(ben, "Compute", (txn) => compute(ben, txn));
    rename(ann, source, "Ann's wall");
    await push(ann);
    let disposed = 0;
    const recompute = (_: unknown, txn: EditTxn) => compute(ben, txn);
    // Declines to keep the old changes, so the merge calls `recompute` on top of Ann's rename
    // instead. "Beside Wall 0.1" thus becomes "Beside Ann's wall", and that is what Ben's push
    // sends.
    ben.txns.rebaser.setCustomHandler({ keepsChanges: () => false, recompute, dispose: () => disposed++ });
    await push(ben);
    await ann.pullChanges();
    expect([label(ben, result), label(ann, result)]).toEqual(["Beside Ann's wall", "Beside Ann's wall"]);
    ben.close();
    // Closing a second time must do nothing, so the handler is disposed of once and not twice.
    ben.close();
    expect(disposed).toBe(1);
  });
});
