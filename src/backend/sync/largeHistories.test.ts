/*
 * Makes random edits, undos, redos, fetches and sends in two copies of one small model, many of
 * them overlapping, and checks after every round that the result can be explained. Beside the real
 * databases it keeps a plain model: each action comes with a `Step`, a pure function on a `Copy`,
 * and `follow` applies the steps of a round in every order. The text that `Builders.describe`
 * reads from the databases must equal that of at least one resulting state. The states that match
 * are where the next round starts, so an order that is still uncertain stays open until later
 * rounds settle it.
 */
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { expect, onTestFinished, test } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { registerCoreClasses } from "#backend/elements/registerCoreClasses.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { BriefcaseHandler } from "#backend/host/BriefcaseHandler.ts";
import { IpcAppHandler } from "#backend/host/IpcAppHandler.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { worthThread } from "./LargeChanges.ts";
import { StandaloneDb } from "./StandaloneDb.ts";
import { SharedSample } from "./testing/SharedSample.ts";

registerCoreClasses();

const houseCount = 60;
const handler = new BriefcaseHandler();
const pages = new IpcAppHandler();
const names = ["Ann", "Ben"];

type Action = "large" | "small" | "add" | "undo" | "redo" | "cancel" | "fetch" | "send";
/**
 * An action that is listed more often is picked more often. With the three undos that `work` adds,
 * "large" has 3 chances in 12; with the one "send", 3 in 10.
 */
const usualActions: readonly Action[] = ["large", "large", "large", "small", "add", "add", "redo", "cancel", "fetch"];
/** What people read when nothing has changed. */
const refusal = /Locked by|lock required|pull is required|was cancelled|could not be (un|re)done/;

/** Gives houses a label, or adds to the one that they have. */
interface Change {
  readonly label: string;
  readonly isAdded: boolean;
  readonly first: number;
  readonly end: number;
}

interface Copy {
  /** How many changes of the hub it has. */
  readonly known: number;
  /**
   * Not sent yet, oldest first: undo takes the last one.
   */
  readonly done: readonly Change[];
  /** The next one to be redone is the first. */
  readonly undone: readonly Change[];
}

/** What the hub and the copies of two people should hold. */
interface State {
  readonly hub: readonly Change[];
  /**
   * In the order of `names`; a person is an index into both.
   */
  readonly copies: readonly Copy[];
}

/**
 * Returns only what differs in the copy. What is in `sent` goes to the end of the hub, which
 * `follow` does, as a step can't change the hub itself.
 */
type Step = (copy: Copy, hub: readonly Change[]) => Partial<Copy> & { readonly sent?: readonly Change[] };

/**
 * A new change empties the list of what can be redone.
 */
const change =
  (added: Change): Step =>
  ({ done }) => ({ done: [...done, added], undone: [] });
/**
 * With nothing done, both slices are empty and the copy stays as it is.
 */
const undo: Step = ({ done, undone }) => ({ done: done.slice(0, -1), undone: [...done.slice(-1), ...undone] });
const redo: Step = ({ done, undone }) => ({ done: [...done, ...undone.slice(0, 1)], undone: undone.slice(1) });
/**
 * Only a fetch that brings something drops what can be redone: with `known` 2 and 3 changes in the
 * hub, `undone` becomes empty; with 3 and 3, it stays.
 */
const fetch: Step = ({ known, undone }, hub) => ({ known: hub.length, undone: known < hub.length ? [] : undone });
/**
 * Sending fetches first, so the copy's own changes come after all those in the hub. With 4 in the
 * hub and 2 done, `known` becomes 6, which is the length of the hub once `follow` has added
 * `sent`.
 */
const send: Step = (copy, hub) => ({
  ...fetch(copy, hub),
  known: hub.length + copy.done.length,
  done: [],
  sent: copy.done,
});

type PersonStep = readonly [person: number, Step];

/** The states after steps that were made at the same time: as if one came after the other, in any order. */
function follow(state: State, steps: readonly PersonStep[]): State[] {
  if (steps.length === 0) return [state];
  // Each step gets its turn as the first, and the rest follow recursively: 3 steps give 6 states,
  // 5 give 120, for each state at the start. Duplicates are left in; the test removes them.
  return steps.flatMap(([person, step], i) => {
    const { sent = [], ...props } = step(state.copies[person], state.hub);
    const copies = state.copies.with(person, { ...state.copies[person], ...props });
    return follow({ hub: [...state.hub, ...sent], copies }, steps.toSpliced(i, 1));
  });
}

const describeChanges = (changes: readonly Change[]) => changes.map(({ first, end }) => `${first}-${end}`);

/** The labels in each copy, and the houses of each change that can be undone or redone there. */
function describeCopies({ hub, copies }: State): string {
  const texts = copies.map(({ known, done, undone }) => {
    const labels = Array.from({ length: houseCount }, () => "");
    // The order matters, as a label replaces what was there and an added one is appended: "3" and
    // then "+4" give "3+4", the other way round just "3".
    for (const { label, isAdded, first, end } of [...hub.slice(0, known), ...done])
      for (let i = first; i < end; i++) labels[i] = isAdded ? labels[i] + label : label;
    return `${labels} done ${describeChanges(done)} undone ${describeChanges(undone)}`;
  });
  return texts.join("\n");
}

/** Two people with a copy each of a model of houses, who change it at random. */
class Builders {
  readonly people: BriefcaseDb[] = [];
  private readonly shared = new SharedSample();
  private readonly random: SeededRandom;
  private ids: Id64String[] = [];
  private serial = 0;

  constructor(seed: number) {
    this.random = seededRandom(seed);
  }

  async start(): Promise<void> {
    const version0 = join(this.shared.folder, "town.qvf");
    const town = StandaloneDb.createEmpty(version0, { rootSubject: { name: "Town" } });
    this.ids = withEditTxn(town, (txn) =>
      Array.from({ length: houseCount }, (_, i) => Subject.insert(txn, "0x1", `House ${i}`)),
    );
    town.close();
    await this.shared.create({ version0 });
    for (const name of names) this.people.push(await this.shared.openBriefcase(name));
  }

  dispose(): void {
    this.shared.dispose();
  }

  /** Starts some actions, most of them of one person, and returns the steps of those that succeed. */
  async work(round: number, log: string[]): Promise<PersonStep[]> {
    const running: Promise<PersonStep[]>[] = [];
    for (let i = this.random.integer(1, 5); i > 0; i--) {
      // Person 0 does most in even rounds, person 1 in odd ones. Sending is possible for person 0
      // in rounds 3, 7, 11 and for person 1 in rounds 2, 6, 10, when the other one does most.
      const person = this.random.next() < 0.8 ? round % 2 : 1 - (round % 2);
      // What people undo while they send it is merged again: they do only one of both in a round.
      const others: Action[] = (round + person) % 4 === 3 ? ["send"] : ["undo", "undo", "undo"];
      const action = this.pick([...usualActions, ...others]);
      // Not awaited, so that the next action can start while this one is under way. `run` makes
      // its random choices before it first waits, which keeps their sequence dependent on the seed
      // alone.
      running.push(this.run(person, action, log));
      for (let turns = this.pick([0, 0, 10, 100, 300]); turns > 0; turns--) {
        await setImmediate();
        // Caches must not keep what is read during a change.
        this.people[person].elements.getElementProps(this.pick(this.ids));
      }
    }
    return (await Promise.all(running)).flat();
  }

  private async run(person: number, action: Action, log: string[]): Promise<PersonStep[]> {
    const [step, operation] = this.begin(this.people[person], action);
    try {
      await operation;
      log.push(`${names[person]} ${action}`);
      return [[person, step]];
    } catch (error) {
      log.push(`${names[person]} ${action} (${error})`);
      // What was refused must have left no trace, so it adds no step. Any other error makes the
      // test fail.
      if (error instanceof Error && refusal.test(error.message)) return [];
      throw error;
    }
  }

  private begin(db: BriefcaseDb, action: Action): readonly [Step, Promise<void>] {
    switch (action) {
      case "large":
        return this.rename(db, 25);
      case "small":
        return this.rename(db, 2);
      case "add":
        return this.add(db);
      case "undo":
        return [undo, pages.reverseTxns(db.key, 1)];
      case "redo":
        return [redo, pages.reinstateTxn(db.key)];
      case "cancel":
        // Cancelling changes nothing by itself. A change that it stops fails with "was cancelled"
        // and so yields no step either.
        return [() => ({}), handler.cancelChange(db.key)];
      case "fetch":
        return [fetch, db.pullChanges()];
      case "send":
        return [send, db.pushChanges({ description: "" })];
    }
  }

  private rename(db: BriefcaseDb, size: number): readonly [Step, Promise<void>] {
    const first = this.random.integer(0, houseCount - size);
    // The number is never used twice, so a label shows which change it came from.
    const label = `${++this.serial}`;
    const changes = this.ids.slice(first, first + size).map((id) => ({ id, userLabel: label }));
    return [change({ label, isAdded: false, first, end: first + size }), handler.updateElements(db.key, changes)];
  }

  /** As apps do it: they write back all that they have read. */
  private add(db: BriefcaseDb): readonly [Step, Promise<void>] {
    const first = this.random.integer(0, houseCount - 1);
    const label = `+${++this.serial}`;
    const id = this.ids[first];
    // The label is read only once the lock is held, and written without waiting in between. If it
    // were read earlier, a change made in the meantime would be overwritten.
    const write = async () => {
      await db.locks.acquireLocks({ exclusive: id });
      withEditTxn(db, (txn) => {
        const props = db.elements.getElementProps(id);
        txn.updateElement({ ...props, userLabel: (props.userLabel ?? "") + label });
      });
    };
    return [change({ label, isAdded: true, first, end: first + 1 }), write()];
  }

  /** What `describeCopies` should return. */
  describe(): string {
    const texts = this.people.map(({ elements, nativeDb: { txns } }) => {
      const labels = this.ids.map((id) => elements.getElementProps(id).userLabel ?? "");
      const describeTxns = (isUndone: boolean) =>
        txns.store.readAll(isUndone).map(({ id }) => {
          // The houses of a change are adjacent, so the lowest and the highest describe them all:
          // 25 houses from 7 on give "7-32", the same form as in `describeChanges`.
          const houses = Array.from(txns.findNeededLocks(id).exclusive, (house) => this.ids.indexOf(house));
          return `${Math.min(...houses)}-${Math.max(...houses) + 1}`;
        });
      return `${labels} done ${describeTxns(false)} undone ${describeTxns(true)}`;
    });
    return texts.join("\n");
  }

  /** The elements that somebody has changed and that others could change too. */
  findUnlocked(): Id64String[] {
    return this.people.flatMap(({ locks, nativeDb: { txns } }) =>
      txns.store
        .readAll(false)
        .flatMap(({ id }) => [...txns.findNeededLocks(id).exclusive])
        .filter((id) => !locks.holdsExclusiveLock(id)),
    );
  }

  private pick<T>(values: readonly T[]): T {
    return values[this.random.integer(0, values.length - 1)];
  }
}

test.each([6, 26, 30, 260])(
  "large and small changes at the same time lose and mix up nothing: seed %i",
  async (seed) => {
    const usual = { ...worthThread };
    // Changed in place, because the code under test reads the same object. The 25 houses of a
    // "large" change are above the limit of 20 elements, the 2 of a "small" one below it.
    Object.assign(worthThread, { elements: 20, bytes: 500 });
    const builders = new Builders(seed);
    // Registered before `start`, so that the limits are restored even when that fails.
    onTestFinished(() => {
      Object.assign(worthThread, usual);
      builders.dispose();
    });
    await builders.start();
    const { people } = builders;
    let states: State[] = [{ hub: [], copies: people.map(() => ({ known: 0, done: [], undone: [] })) }];
    for (let round = 0; round < 40; round++) {
      const log: string[] = [];
      const steps = await builders.work(round, log);
      const when = `seed ${seed}, round ${round}: ${log.join(", ")}`;
      expect(builders.findUnlocked(), `locks after ${when}`).toEqual([]);
      const possible = Map.groupBy(
        states.flatMap((state) => follow(state, steps)),
        describeCopies,
      );
      const actual = builders.describe();
      expect([...possible.keys()], `copies after ${when}`).toContain(actual);
      // Different orders can lead to the same labels.
      const matching = possible.get(actual) ?? [];
      // States with the same text can still differ in what the hub holds beyond `known`, and so
      // lead to different results later. All of them are kept, but equal ones only once, or their
      // number would multiply with each round.
      states = [...new Map(matching.map((state) => [JSON.stringify(state), state])).values()];
    }
    // The first person pushes twice: the second push brings in what the other one has sent after
    // the first.
    for (const db of [...people, people[0]]) await db.pushChanges({ description: "" });
    const [ann, ben] = people.map(({ nativeDb }) => readContent(nativeDb.connection));
    expect(ann, `seed ${seed}: Ann's copy and Ben's`).toEqual(ben);
  },
);
