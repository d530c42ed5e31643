/*
 * Kills processes that are pushing, then lets their briefcases go on and checks that nothing was
 * lost, doubled or left locked. `crash` starts a worker for a profile and kills it shortly after
 * its first output; the three profiles run side by side, so that they also compete for the hub.
 * Afterwards this process opens the same briefcases, pushes what is left and compares contents and
 * history.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { findPart } from "#backend/sample/testing/openSample.ts";
import { readContent } from "#native/txn/testing/modelContent.ts";
import type { BriefcaseDb } from "./BriefcaseDb.ts";
import { SharedSample } from "./testing/SharedSample.ts";

const profiles = ["Ann", "Ben", "Cem"];

test("three processes that push and are killed at any moment end with the same model", {
  timeout: 300_000,
}, async () => {
  const shared = new SharedSample();
  onTestFinished(() => shared.dispose());
  await shared.create();
  const { folder, varnixId, hub } = shared;
  const first = await shared.openBriefcase("Ann");
  const element = findPart(first, "Wall 0.1");
  first.close();

  const script = join(import.meta.dirname, "testing", "keepPushing.ts");
  const env = { ...process.env, NODE_COMPILE_CACHE: join(folder, "compiled") };
  const crash = async (profile: string) => {
    const worker = spawn(process.execPath, [script, folder, varnixId, profile, element], {
      env,
      stdio: ["ignore", "pipe", "inherit"],
    });
    const ended = once(worker, "exit");
    // Whichever comes first: a worker that fails before it prints anything would otherwise keep
    // the test waiting until its timeout.
    await Promise.race([once(worker.stdout, "data"), ended]);
    await new Promise((resolve) => setTimeout(resolve, Math.random() * 50));
    worker.kill("SIGKILL");
    // `exit` gives the code and the signal. A worker that ended by itself has no signal, so its
    // failure shows here.
    expect((await ended)[1]).toBe("SIGKILL");
  };
  await Promise.all(
    profiles.map(async (profile) => {
      // One after the other, since both rounds use the same briefcase.
      for (let round = 0; round < 2; round++) await crash(profile);
    }),
  );

  const briefcases: BriefcaseDb[] = [];
  for (const profile of profiles) {
    const db = await shared.openBriefcase(profile);
    await db.pushChanges({ description: "The rest" });
    // A process may have ended between getting a lock and using it.
    await db.locks.abandonAllLocks();
    expect(await hub.queryAllLocks(db)).toEqual(new Map());
    briefcases.push(db);
  }
  // Those opened first lack what the later ones have pushed.
  for (const db of briefcases) await db.pullChanges();
  const [content, ...others] = briefcases.map((db) => readContent(db.nativeDb.connection));
  for (const other of others) expect(other).toEqual(content);
  const history = await hub.queryChangesets({ varnixId });
  expect(history.map(({ index }) => index)).toEqual(history.map((_, i) => i + 1));
  // Names of subjects are unique: none of them came twice, and none is missing.
  for (const profile of profiles) {
    const subjects = briefcases[0].queryEntityIds({
      from: "FundoCore.Subject",
      where: `CodeValue LIKE '${profile} %'`,
    });
    const names = Array.from(subjects, (id) => briefcases[0].elements.getElementProps(id).code.value);
    expect(names.sort()).toEqual(names.map((_, i) => `${profile} ${i + 1}`).sort());
    expect(names.length).toBeGreaterThanOrEqual(2);
  }
});
