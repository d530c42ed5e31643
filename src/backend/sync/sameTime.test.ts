/*
 * Lets three people do random things to one shared model, several at a time, through a hub whose
 * answers are delayed, and then checks that all copies are equal and that no inserted subject is
 * missing. The actions, the delays and the choice of walls all draw from one seeded generator. The
 * workers of one person share one object, because closing and reopening replaces the briefcase in
 * it for the others too.
 */
import { setImmediate } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { BriefcaseHandler } from "#backend/host/BriefcaseHandler.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import type { HubAccess } from "./hub/HubAccess.ts";
import { SharedSample } from "./testing/SharedSample.ts";

/** What people read when they have to wait for others or for themselves, or have just left the model. */
const expected = /Locked by|pull is required|not open|contains local changes/;

test.each([1, 2])("people who do several things at the same time lose nothing: seed %i", async (seed) => {
  const random = seededRandom(seed);
  const pick = <T>(values: readonly T[]) => values[random.integer(0, values.length - 1)];
  const wait = async () => {
    for (let turns = random.integer(0, 20); turns > 0; turns--) await setImmediate();
  };
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const people: { readonly name: string; db: BriefcaseDb }[] = [];
  for (const name of ["Ann", "Ben", "Cem"]) people.push({ name, db: await shared.openBriefcase(name) });
  const walls = [1, 2, 3].map((i) => findPart(people[0].db, `Wall 0.${i}`));
  const added = new Set<string>();
  const actions: readonly ((person: (typeof people)[number]) => Promise<unknown>)[] = [
    async ({ name, db }) => {
      await db.locks.acquireLocks({ shared: "0x1" });
      // There is no wait between reading the size and adding the name, so two runs can't come up
      // with the same subject.
      const subject = `${name}'s ${added.size}`;
      withEditTxn(db, (txn) => Subject.insert(txn, "0x1", subject));
      added.add(subject);
    },
    ({ name, db }) => new BriefcaseHandler().updateElements(db.key, [{ id: pick(walls), userLabel: name }]),
    ({ db }) => db.pushChanges({ description: "Work" }),
    ({ db }) => db.pullChanges(),
    ({ db }) => db.locks.abandonAllLocks(),
    async (person) => {
      // Another worker of the same person may have closed it and still be waiting for the new one.
      if (!person.db.isOpen) return;
      person.db.close();
      person.db = await shared.openBriefcase(person.name);
    },
  ];
  // The hub answers slowly.
  hostState.hubAccess = new Proxy<HubAccess>(shared.hub, {
    get: (hub, name) => {
      const operation = Reflect.get(hub, name);
      if (typeof operation !== "function") return operation;
      return async (...args: unknown[]) => {
        await wait();
        // Calls the real hub as `this`, so what the hub calls on itself isn't delayed again.
        const answer = await Reflect.apply(operation, hub, args);
        await wait();
        return answer;
      };
    },
  });
  const work = async (person: (typeof people)[number]) => {
    for (let step = 0; step < 10; step++) {
      await wait();
      await pick(actions)(person).catch((error: Error) => expect(error.message).toMatch(expected));
    }
  };
  // Three workers for each person, with 10 steps each, make 90 actions.
  await Promise.all([...people, ...people, ...people].map(work));

  // After one round, Ann still lacks what Ben and Cem have pushed after her. The second round
  // brings it.
  for (const { db } of [...people, ...people]) await db.pushChanges({ description: "The rest" });
  const [first, ...others] = people.map(({ db }) => readContent(db.nativeDb.connection));
  for (const other of others) expect(other).toEqual(first);
  const rows = people[0].db.nativeDb.connection.readRows("SELECT CodeValue FROM fundo_Element WHERE ParentId=1");
  expect([...added.difference(new Set(rows.flat()))]).toEqual([]);
});
