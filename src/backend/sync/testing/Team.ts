import { cpSync, existsSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect } from "vitest";
import { withEditTxn } from "#backend/db/txn/withEditTxn.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { hostState } from "#backend/state/hostState.ts";
import { BriefcaseDb } from "#backend/sync/BriefcaseDb.ts";
import type { HubAccess } from "#backend/sync/hub/HubAccess.ts";
import { findKeptChangeset } from "#backend/sync/keptChangesets.ts";
import { StashManager } from "#backend/sync/StashManager.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { type SeededRandom, seededRandom } from "#geometry/testing/seededRandom.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import { SharedSample } from "./SharedSample.ts";

const { rootSubjectId } = BriefcaseDb;

/** What people read when they have to wait for others, or to ask them for something. */
const waiting = /Locked by|pull is required|is damaged|lacks changeset|no answer|push these before/;
/** What people read when they have to undo their changes, and to make them again. */
const undoing = /Undo the local changes/;

/** What people read when others have changed the same since their lock got lost. */
const lostLock = /after its lock got lost/;

/** The message when others have locked it since, and may wait themselves. */
const mutualLock = /Locked by/;

/** What people are told when two things have one name. */
const usedCode = /used the code "(.+)" meanwhile: give the element (0x\w+) another one/;

interface Person {
  readonly name: string;
  db: BriefcaseDb;
}

type Action = (person: Person) => Promise<void> | void;

/**
 * People who work on one model at random while accidents happen: processes are killed, answers get lost, profiles and the hub
 * are put back from older copies, profiles are used on two computers, files of the hub are damaged. They do what errors tell them to do, and know what they have
 * made.
 */
export class Team {
  /** All that has happened, for whoever looks for the cause of a failure. */
  readonly log: string[] = [];
  private readonly shared = new SharedSample();
  private readonly random: SeededRandom;
  private readonly people: Person[] = [];
  /** The subjects that have to be there in the end. */
  private readonly subjects = new Set<string>();
  /** The elements that the hub has for certain, and below, those that its copy has. */
  private inHub: ReadonlySet<string> = new Set();
  private inHubCopy: ReadonlySet<string> = new Set();
  /** The labels that nobody can have changed since. */
  private readonly labels = new Map<Id64String, string>();
  private walls: Id64String[] = [];
  /** The names of those who come later. */
  private readonly others = ["Dan", "Eve", "Fay", "Gus", "Hal", "Ida"];
  private serial = 0;
  /** Happens before or after one of the next calls of the hub. */
  private accident: { calls: number; readonly isBefore: boolean; readonly happen: () => void } | undefined;
  /** Whether people have waited for each other for long. */
  private isStuck = false;
  /** Whether the process that is at work was killed. */
  private isDead = false;

  constructor(seed: number) {
    this.random = seededRandom(seed);
  }

  async start(names: readonly string[]): Promise<void> {
    await this.shared.create();
    hostState.hubAccess = this.watch(this.shared.hub);
    for (const name of names) this.people.push({ name, db: await this.shared.openBriefcase(name) });
    this.walls = ["Wall 0.1", "Wall 0.2", "Wall 0.3"].map((name) => findPart(this.people[0].db, name));
  }

  dispose(): void {
    this.shared.dispose();
  }

  async work(steps: number): Promise<void> {
    const actions: readonly (readonly [weight: number, Action])[] = [
      [30, this.insert],
      [20, this.rename],
      [15, this.push],
      [10, this.pull],
      [5, this.undo],
      [3, this.stash],
      [3, this.restore],
      [5, this.kill],
      [4, this.loseAnswer],
      [3, this.copyProfile],
      [2, this.putProfileBack],
      [2, this.useTwoComputers],
      [3, this.copyHub],
      [3, this.putHubBack],
      [1, this.damageHub],
    ];
    const all = actions.flatMap(([weight, action]) => Array.from({ length: weight }, () => action));
    for (let step = 0; step < steps; step++) await this.run(this.pick(this.people), this.pick(all));
  }

  /** The hub loses what everybody has just sent. Before they send again, they lock what others have lost. */
  async loseLastVersions(): Promise<void> {
    const [first] = this.people;
    await this.run(first, this.copyHub);
    for (const action of [this.rename, this.push]) await this.runForAll(action);
    await this.run(first, this.putHubBack);
    for (const action of [this.pull, this.rename]) await this.runForAll(action);
  }

  private async runForAll(action: Action): Promise<void> {
    for (const person of [...this.people]) await this.run(person, action);
  }

  /** Everybody sends all there is until nobody has anything new, and throws unless all is there and the same everywhere. */
  async finish(): Promise<void> {
    for (let round = 0; ; round++) {
      let isQuiet = true;
      for (const person of this.people) {
        if (!(await this.run(person, this.push))) isQuiet = false;
        const { db } = person;
        if (db.nativeDb.txns.hasPendingTxns) isQuiet = false;
        else await db.locks.abandonAllLocks();
      }
      const indexes = new Set(this.people.map(({ db }) => db.changeset.id));
      if (isQuiet && indexes.size === 1) break;
      this.isStuck = round >= 10;
      if (round === 20) throw new Error("They can't come together");
    }
    const late = await this.openLate();
    const content = readContent(late.nativeDb.connection);
    for (const { db } of this.people) expect(readContent(db.nativeDb.connection)).toEqual(content);
    expect([...this.subjects.difference(this.readSubjects(late))]).toEqual([]);
    for (const [wall, label] of this.labels) expect(late.elements.getElementProps(wall).userLabel).toBe(label);
  }

  /** Files of the hub may be damaged that nobody has needed since. */
  private async openLate(): Promise<BriefcaseDb> {
    try {
      return await this.shared.openBriefcase("Late");
    } catch (error) {
      if (!(error instanceof Error && waiting.test(error.message))) throw error;
      this.log.push(`Late: ${error.message}`);
      for (const person of this.people) await this.run(person, this.pull);
      return this.openLate();
    }
  }

  // What people do

  private readonly insert: Action = ({ name, db }) => this.insertSubject(db, `${name} ${++this.serial}`);

  private async insertSubject(db: BriefcaseDb, subject: string): Promise<void> {
    await db.locks.acquireLocks({ shared: rootSubjectId });
    withEditTxn(db, (txn) => Subject.insert(txn, rootSubjectId, subject));
    this.subjects.add(subject);
  }

  private readonly rename: Action = async ({ name, db }) => {
    const id = this.pick(this.walls);
    await db.locks.acquireLocks({ exclusive: id });
    const userLabel = `${name}'s ${++this.serial}`;
    withEditTxn(db, (txn) => txn.updateElement({ id, userLabel }));
    this.labels.set(id, userLabel);
  };

  private readonly push: Action = async ({ db }) => {
    await db.pushChanges({ description: "Work" });
    this.inHub = this.readSubjects(db);
  };

  private readonly pull: Action = ({ db }) => db.pullChanges();

  private readonly undo: Action = async ({ db }) => {
    if (!db.nativeDb.txns.hasPendingTxns || db.nativeDb.txns.store.hasRecovered) return;
    await this.replace(db, () => db.txns.reverseTxns(1));
  };

  private readonly stash: Action = async ({ db }) => {
    if (db.nativeDb.txns.hasPendingTxns) await StashManager.stash({ db, description: "Later" });
  };

  private readonly restore: Action = async ({ db }) => {
    const stashes = StashManager.getStashes(db);
    if (stashes.length === 0) return;
    await this.replace(db, () => StashManager.restore({ db, stash: this.pick(stashes) }));
  };

  /** Runs an operation that may take work back which others don't have. */
  private async replace(db: BriefcaseDb, operation: () => Promise<void>): Promise<void> {
    const labels = this.readLabels(db);
    await operation();
    for (const name of this.readSubjects(db)) this.subjects.add(name);
    this.forgetGone();
    this.forgetLabels(db, labels);
  }

  /** What is neither in the hub nor on any computer can't come again. */
  private forgetGone(): void {
    const present = this.people.map(({ db }) => this.readSubjects(db));
    for (const name of this.subjects)
      if (!this.inHub.has(name) && !present.some((subjects) => subjects.has(name))) this.subjects.delete(name);
  }

  private forgetLabels(db: BriefcaseDb, before: ReadonlyMap<Id64String, string | undefined>): void {
    for (const [wall, label] of this.readLabels(db)) if (before.get(wall) !== label) this.labels.delete(wall);
  }

  /** Undoes what is in the way, and makes it again where others don't have it by now. */
  private async makeAgain({ db }: Person): Promise<void> {
    const names = this.readSubjects(db);
    const labels = this.readLabels(db);
    // What is in the way may be in a stash, which stays as it is.
    const { store } = db.nativeDb.txns;
    if (store.readAll(false).some(({ id }) => !store.isRecovered(id))) await db.txns.reverseAll();
    this.forgetLabels(db, labels);
    await db.pullChanges();
    const present = this.readSubjects(db);
    for (const name of names) if (!present.has(name)) await this.insertSubject(db, name);
  }

  /** Gives up what others have changed too. */
  private readonly keepTheirs: Action = ({ db }) => this.replace(db, () => db.pullChanges({ keepsTheirs: true }));

  /** The element may be one of a stash, which stays as it is then. */
  private async giveOtherCode({ db }: Person, message: string): Promise<void> {
    const [, code, id] = usedCode.exec(message) ?? [];
    const props = db.elements.tryGetElementProps(id);
    if (props?.code.value !== code) return;
    await db.locks.acquireLocks({ exclusive: id });
    withEditTxn(db, (txn) => txn.updateElement({ id, code: { ...props.code, value: `${code} too` } }));
  }

  // Accidents

  private readonly kill: Action = async (person) => {
    const { name } = person;
    const killed = this.folderOf(`${name}.killed`);
    this.plan(() => {
      this.isDead = true;
      cpSync(this.folderOf(name), killed, { recursive: true });
    });
    const action = this.pick([this.push, this.push, this.pull, this.rename, this.restore]);
    this.log.push(`  ${this.nameOf(action)}`);
    try {
      await action(person);
    } catch (error) {
      if (!this.isDead) throw error;
    } finally {
      this.isDead = false;
      if (existsSync(killed)) await this.replaceProfile(person, killed);
    }
  };

  private readonly loseAnswer: Action = async (person) => {
    this.plan(() => {
      throw new VarnixError(VarnixHubStatus.NoAnswer, "There was no answer");
    });
    await this.pick([this.push, this.push, this.pull, this.rename])(person);
  };

  private readonly copyProfile: Action = ({ name }) => {
    const copy = this.folderOf(`${name}.copy`);
    rmSync(copy, { recursive: true, force: true });
    cpSync(this.folderOf(name), copy, { recursive: true });
  };

  private readonly putProfileBack: Action = async (person) => {
    const copy = this.folderOf(`${person.name}.copy`);
    if (existsSync(copy) && !this.isIncomplete) await this.replaceProfile(person, copy);
  };

  /** Somebody goes on with a copy of their profile elsewhere, and also here. */
  private readonly useTwoComputers: Action = async ({ name }) => {
    const double = this.others.pop();
    if (double === undefined) return;
    cpSync(this.folderOf(name), this.folderOf(double), { recursive: true });
    await this.join(double);
  };

  private async join(name: string): Promise<Person> {
    const person = { name, db: await this.shared.openBriefcase(name) };
    this.people.push(person);
    return person;
  }

  private async replaceProfile(person: Person, copy: string): Promise<void> {
    const labels = this.readLabels(person.db);
    person.db.close();
    rmSync(this.folderOf(person.name), { recursive: true });
    renameSync(copy, this.folderOf(person.name));
    person.db = await this.shared.openBriefcase(person.name);
    this.forgetGone();
    this.forgetLabels(person.db, labels);
  }

  private readonly copyHub: Action = () => {
    if (this.isIncomplete) return;
    rmSync(this.folderOf("hub.copy"), { recursive: true, force: true });
    cpSync(this.folderOf("hub"), this.folderOf("hub.copy"), { recursive: true });
    this.inHubCopy = this.inHub;
  };

  private readonly putHubBack: Action = async () => {
    if (!existsSync(this.folderOf("hub.copy")) || this.isIncomplete) return;
    rmSync(this.folderOf("hub"), { recursive: true });
    renameSync(this.folderOf("hub.copy"), this.folderOf("hub"));
    this.inHub = this.inHubCopy;
    this.forgetGone();
    // Locks are lost, and some that were given back are there again.
    this.labels.clear();
    // Somebody new goes on without what it has lost.
    const name = this.others.pop();
    if (name === undefined) return;
    const newcomer = await this.join(name);
    for (const action of [this.insert, this.push]) await this.run(newcomer, action);
  };

  /** Damages a file with or without its copy. */
  private readonly damageHub: Action = () => {
    const folder = join(this.folderOf("hub"), this.shared.varnixId);
    const files = readdirSync(join(folder, "changesets")).sort();
    if (files.length === 0) return;
    const file = this.pick(files);
    const paths = ["changesets", "copies"].map((name) => join(folder, name, file));
    // What nobody has any more can't come again.
    const isKept = this.people.some(({ db }) => findKeptChangeset(db.pathName, file) !== undefined);
    if (!isKept || this.random.next() < 0.5) writeFileSync(paths[0], "rubbish");
    else for (const path of paths) writeFileSync(path, "rubbish");
  };

  /** Whether a changeset is nowhere but on somebody's computer. */
  private get isIncomplete(): boolean {
    const folder = join(this.folderOf("hub"), this.shared.varnixId, "copies");
    return existsSync(folder) && readdirSync(folder).some((name) => statSync(join(folder, name)).size < 10);
  }

  private plan(happen: () => void): void {
    this.accident = { calls: this.random.integer(1, 6), isBefore: this.random.next() < 0.5, happen };
  }

  private watch(hub: HubAccess): HubAccess {
    return new Proxy(hub, {
      get: (_, name) => {
        const operation = Reflect.get(hub, name);
        if (typeof operation !== "function") return operation;
        return async (...args: unknown[]) => {
          const due = this.accident && --this.accident.calls === 0 ? this.accident : undefined;
          if (due?.isBefore) due.happen();
          if (this.isDead) throw new Error("The process was killed");
          const result = await Reflect.apply(operation, hub, args);
          if (due && !due.isBefore) due.happen();
          if (this.isDead) throw new Error("The process was killed");
          return result;
        };
      },
    });
  }

  // Steps

  /** Returns whether the action could be done. */
  private async run(person: Person, action: Action): Promise<boolean> {
    this.log.push(`${person.name}: ${this.nameOf(action)}`);
    const before = this.readSubjects(person.db);
    // Whoever is told that a change is gone can make it again.
    const stop = person.db.txns.rebaser.onPullMergeEnd.addListener(({ unkeptChanges = [] }) => {
      if (unkeptChanges.length === 0) return;
      for (const name of before.difference(this.readSubjects(person.db))) this.subjects.delete(name);
    });
    try {
      await action(person);
      const after = this.readSubjects(person.db);
      const gone = before.difference(after);
      this.log.push(`  at ${person.db.changeset.index}, new: ${[...after.difference(before)]}, gone: ${[...gone]}`);
      if ([this.push, this.pull].includes(action)) {
        const expected = new Set(this.subjects);
        this.forgetGone();
        const lost = expected.difference(this.subjects);
        if (lost.size > 0) throw new Error(`Lost without a word: ${[...lost]}`);
      }
      return true;
    } catch (error) {
      this.accident = undefined;
      const message = error instanceof Error ? error.message : String(error);
      this.log.push(`  ${message}`);
      if (undoing.test(message)) await this.run(person, this.makeAgain.bind(this));
      else if (lostLock.test(message) || (this.isStuck && mutualLock.test(message)))
        await this.run(person, this.keepTheirs);
      else if (usedCode.test(message)) await this.giveOtherCode(person, message);
      else if (!waiting.test(message)) throw error;
      return false;
    } finally {
      stop();
      this.accident = undefined;
    }
  }

  private nameOf(action: Action): string {
    return Object.entries(this).find(([, value]) => value === action)?.[0] ?? "makeAgain";
  }

  private pick<T>(values: readonly T[]): T {
    return values[this.random.integer(0, values.length - 1)];
  }

  private folderOf(name: string): string {
    return join(this.shared.folder, name);
  }

  private readSubjects(db: BriefcaseDb): Set<string> {
    const rows = db.nativeDb.connection.readRows("SELECT CodeValue FROM fundo_Element WHERE ParentId=1");
    return new Set(rows.map(([name]) => String(name)).filter((name) => /^[A-Z][a-z]+ \d+$/.test(name)));
  }

  private readLabels(db: BriefcaseDb): Map<Id64String, string | undefined> {
    return new Map(this.walls.map((wall) => [wall, db.elements.getElementProps(wall).userLabel]));
  }
}
