import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import type { ChangesetFileProps } from "#common/element/ChangesetProps.ts";
import { LockState } from "#common/element/LockState.ts";
import { VarnixHubStatus } from "#core/errors/VarnixHubStatus.ts";
import { Guid } from "#core/ids/Guid.ts";
import { writeChangesetFile } from "#native/changeset/changesetFile.ts";
import { VarnixNative } from "#native/VarnixNative.ts";
import { LocalHub } from "./LocalHub.ts";

let folder: string;
/** Two processes that have the same hub open. */
let hub: LocalHub;
let other: LocalHub;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "hub-"));
  const version0 = join(folder, "bridge.qvf");
  VarnixNative.createModelFile(version0, { rootSubject: { name: "Bridge" } });
  const varnixId = Guid.createValue();
  LocalHub.create(join(folder, "hub"), varnixId, { daxelId: Guid.createValue(), varnixName: "Bridge", version0 });
  hub = new LocalHub(join(folder, "hub"), varnixId, "Ann");
  other = new LocalHub(join(folder, "hub"), varnixId, "Ben");
});
afterEach(() => {
  hub.close();
  other.close();
  rmSync(folder, { recursive: true });
});

/** The record and the file of a changeset that follows another one. */
function create(description: string, parentId: string, changes = new Uint8Array()): Omit<ChangesetFileProps, "index"> {
  const pathname = join(folder, description);
  const header = { parentId, changesType: 0, description, briefcaseId: 2 } as const;
  const { id, size } = writeChangesetFile(pathname, { ...header, tableChanges: [] }, changes);
  return { ...header, id, size, pathname, pushDate: "", userCreated: "" };
}

describe("LocalHub", () => {
  test("gives no briefcase id out twice", () => {
    expect([hub.acquireNewBriefcaseId("Ann"), other.acquireNewBriefcaseId("Ben", "Laptop")]).toEqual([2, 3]);
    hub.releaseBriefcaseId(3);
    expect(hub.getBriefcase(3)).toEqual({ id: 3, user: "Ben", alias: "Laptop", assigned: false });
    expect(hub.getBriefcases().map(({ alias }) => alias)).toEqual(["Ann (2)"]);
    expect(other.acquireNewBriefcaseId("Ben")).toBe(4);
    expect(() => hub.cleanup()).toThrow("Ann (2) has a briefcase");
  });

  test("keeps one line of changesets, whoever pushes", async () => {
    hub.acquireNewBriefcaseId("Ann");
    const first = [create("a", ""), create("b", "")];
    const results = await Promise.allSettled([hub.addChangeset(first[0]), other.addChangeset(first[1])]);
    expect(results.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
    expect(results.find(({ status }) => status === "rejected")).toMatchObject({
      reason: { errorNumber: VarnixHubStatus.PullIsRequired },
    });
    const [{ id }] = hub.queryChangesets();
    expect(await other.addChangeset(create("c", id))).toBe(2);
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
    bytes[bytes.length - 1] ^= 1;
    writeFileSync(damaged.pathname, bytes);
    for (const changeset of [damaged, { ...good, size: good.size + 1 }, { ...good, briefcaseId: 3 }])
      await expect(hub.addChangeset(changeset)).rejects.toThrow("not arrived at the hub as it was sent");
    expect(readdirSync(join(hub.rootDir, "changesets"))).toEqual([]);

    const db = new DatabaseSync(":memory:");
    db.exec("CREATE TABLE fundo_Element(Id INTEGER PRIMARY KEY, x); INSERT INTO fundo_Element VALUES(5,1)");
    const session = db.createSession();
    db.exec("UPDATE fundo_Element SET x=2");
    const change = create("change", "", session.changeset());
    const lock = new Map([["0x5", LockState.Exclusive]]);
    hub.locks.acquireLocks(lock, { briefcaseId: 3, changesetIndex: 0 });
    await expect(hub.addChangeset(change)).rejects.toThrow("Locked by Ben (3)");
    hub.releaseBriefcaseId(3);
    expect(await hub.addChangeset(change)).toBe(1);
  });

  test("has no way out of its folder", async () => {
    hub.acquireNewBriefcaseId("Ann");
    await hub.addChangeset(create("a", ""));
    const db = new DatabaseSync(join(hub.rootDir, "hub.db"));
    db.exec("UPDATE timeline SET csId='../../bridge.qvf'");
    db.close();
    await expect(hub.downloadChangesets({}, join(folder, "hub", "changesets"))).rejects.toThrow("not the id of");
  });

  test("finds checkpoints", async () => {
    hub.acquireNewBriefcaseId("Ann");
    const localFile = join(folder, "bridge.qvf");
    expect(hub.queryNearestCheckpoint(4)).toBe(0);
    await hub.uploadCheckpoint({ changesetIndex: 10, localFile });
    const find = (index: number) => [hub.queryPreviousCheckpoint(index), hub.queryNearestCheckpoint(index)];
    expect([4, 5, 10, 12].map(find)).toEqual([
      [0, 0],
      [0, 10],
      [10, 10],
      [10, 10],
    ]);
  });
});

describe("HubLocks", () => {
  const { None, Shared, Exclusive } = LockState;
  const pull = { errorNumber: VarnixHubStatus.PullIsRequired };

  /** Asks for a lock on one element; returns what is in the way. */
  function lock(briefcaseId: number, state: LockState, changesetIndex = 0, id = "0x5"): unknown {
    try {
      other.locks.acquireLocks(new Map([[id, state]]), { briefcaseId, changesetIndex });
      return "locked";
    } catch (error) {
      return error;
    }
  }

  beforeEach(() => {
    for (const user of ["Ann", "Ben", "Cem"]) hub.acquireNewBriefcaseId(user);
  });

  test("say who is in the way", () => {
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
    hub.locks.abandonLocks(new Map([["0x5", Shared]]), 2);
    expect([lock(3, Shared), lock(3, Exclusive)]).toMatchObject(["locked", { message: "Locked by Ann (2)" }]);
    expect(() => hub.locks.downgradeExclusiveLockToShared("0x5", 3)).toThrow("lock not held by this briefcase");
  });

  test.each([
    ["exclusively", Exclusive, 5, [pull, pull, "locked"]],
    ["shared", Shared, 5, ["locked", pull, "locked"]],
    ["without changes", Exclusive, 0, ["locked", "locked", "locked"]],
  ])("that were held %s: who is behind has to pull first", (_, state, index, expected) => {
    lock(2, state);
    hub.locks.releaseAllLocks(2, index);
    const ask = (wanted: LockState, changesetIndex: number) => {
      const result = lock(3, wanted, changesetIndex);
      hub.locks.releaseAllLocks(3, 0);
      return result;
    };
    expect([ask(Shared, 3), ask(Exclusive, 3), ask(Exclusive, 5)]).toMatchObject(expected);
  });

  test("that were shared need the latest changeset of all who shared them, whoever releases them last", () => {
    for (const briefcaseId of [2, 3]) lock(briefcaseId, Shared);
    hub.locks.releaseAllLocks(3, 5);
    hub.locks.releaseAllLocks(2, 4);
    expect([lock(4, Exclusive, 4), lock(4, Exclusive, 5)]).toMatchObject([pull, "locked"]);
  });

  test("give all or nothing", () => {
    lock(2, Exclusive, 0, "0x7");
    const locks = new Map([
      ["0x5", Exclusive],
      ["0x7", Exclusive],
    ]);
    expect(() => hub.locks.acquireLocks(locks, { briefcaseId: 3, changesetIndex: 0 })).toThrow("Locked by Ann (2)");
    expect(hub.locks.queryAllLocks(3)).toEqual([]);
  });
});
