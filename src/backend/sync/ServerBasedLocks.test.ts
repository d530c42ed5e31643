/*
 * Runs random edits, undos, redos and pushes on two briefcases of one model, and after each step
 * compares the acquired locks that each has on record with those of the hub. The lists of done and
 * undone changes mirror Ann's history, so that an undo can be checked against the locks she had
 * before. An action may fail only with one of the expected refusals, and must then leave her locks
 * on the hub as they were.
 */
import { expect, onTestFinished, test } from "vitest";
import { LockOrigin } from "#backend/db/access/LockControl.ts";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { BriefcaseDb } from "./BriefcaseDb.ts";
import type { HubAccess, LockStates } from "./hub/HubAccess.ts";
import { SharedSample } from "./testing/SharedSample.ts";

const { rootSubjectId } = BriefcaseDb;
const refusals = /Locked by|pull is required|refused|nothing to undo/;

test.each([0, 1, 2])("locks come and go with the changes that need them: seed %i", async (seed) => {
  const random = seededRandom(seed);
  const pick = <T>(values: readonly T[]) => values[random.integer(0, values.length - 1)];
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const ann = await shared.openBriefcase("Ann");
  const ben = await shared.openBriefcase("Ben");
  const names = ["Wall 0.1", "Wall 0.2", "Hot main 1", "Hot branch 1.1", "Hot branch 1.2"];
  const ids = names.map((name) => findPart(ann, name));
  // An exclusive lock on the model covers the elements in it, so edits also meet locks that come
  // from an owner.
  ids.push(ann.elements.getElementProps(ids[0]).model);

  /** The locks of Ann before each of her changes, with what she has changed. */
  let done: { readonly before: LockStates; readonly changed: readonly Id64String[] }[] = [];
  let undone: (typeof done)[number][] = [];
  const readLocks = () => shared.hub.queryAllLocks(ann);
  /** Changes elements, or adds one when it returns none. */
  const edit = async (db: BriefcaseDb) => {
    // Cutting off 0, 1 or 2 of the two picks leaves two, one or no elements. Both picks can be the
    // same one.
    const changed = [pick(ids), pick(ids)].slice(random.integer(0, 2));
    await db.locks.acquireLocks({ exclusive: changed, shared: rootSubjectId });
    withEditTxn(db, (txn) => {
      for (const id of changed) txn.updateElement({ id, userLabel: `${random.next()}` });
      if (changed.length === 0) Subject.insert(txn, rootSubjectId, `${random.next()}`);
    });
    return changed;
  };
  const redo = async () => {
    const before = await readLocks();
    await ann.txns.reinstateTxn();
    // Taken off only after the redo has succeeded, so a refused one keeps its entry for the next
    // attempt.
    const { changed = [] } = undone.pop() ?? {};
    done.push({ before, changed });
    for (const id of changed) expect(ann.locks.holdsExclusiveLock(id)).toBe(true);
    expect(ann.locks.holdsSharedLock(rootSubjectId)).toBe(true);
  };
  const actions: readonly (() => Promise<unknown>)[] = [
    async () => {
      const before = await readLocks();
      // The edit is awaited before the entry is added, so a refused edit leaves both lists alone.
      done.push({ before, changed: await edit(ann) });
      undone = [];
    },
    async () => {
      if (done.length === 0) return;
      const count = random.integer(1, done.length);
      await ann.txns.reverseTxns(count);
      const reversed = done.splice(done.length - count);
      // The last entry has to be the one that is redone first. Undoing B and C of A, B, C adds C,
      // then B, and `pop` returns B.
      undone.push(...reversed.toReversed());
      expect(await readLocks()).toEqual(reversed[0].before);
    },
    redo,
    async () => {
      await ann.pushChanges({ description: "Work" });
      done = [];
      expect(await readLocks()).toEqual(new Map());
    },
    async () => {
      const pushChangeset = () => Promise.reject(new VarnixError(VarnixStatus.ValidationFailed, "refused"));
      // Only the push is refused: the other calls go through the prototype to the real hub, which
      // is put back after the step.
      hostState.hubAccess = Object.assign(Object.create(shared.hub) as HubAccess, { pushChangeset });
      await ann.pushChanges({ description: "Work" });
    },
    () => edit(ben),
    () => ben.pushChanges({ description: "Work" }),
    () => ben.txns.reverseAll(),
  ];
  const log: string[] = [];
  for (let step = 0; step < 60; step++) {
    const locks = await readLocks();
    const action = undone.length > 0 && random.next() < 0.5 ? redo : pick(actions);
    log.push(String(actions.indexOf(action)));
    try {
      await action();
    } catch (error) {
      if (!(error instanceof Error && refusals.test(error.message))) throw new Error(log.join(" "), { cause: error });
      log.push(error.message);
      // Nothing is held for what was refused.
      expect(await readLocks(), log.join("\n")).toEqual(locks);
    }
    hostState.hubAccess = shared.hub;
    for (const db of [ann, ben]) {
      // Elements that are new in a briefcase count as locked there without the hub knowing of
      // them, so only acquired locks can be compared.
      const own = db.locks.queryLocks().filter(({ origin }) => origin === LockOrigin.Acquired);
      const held = new Map<Id64String, unknown>(own.map(({ id, state }) => [id, state]));
      expect(held, log.join("\n")).toEqual(await shared.hub.queryAllLocks(db));
    }
  }
});
