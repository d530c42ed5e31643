/*
 * Checks the lock first with real processes, then within one. The first test kills a holder so
 * that its socket file stays behind, lets twelve forked children go for it together, and compares
 * what the winner hears with the names of the others. The second takes and releases one path twice
 * in this process. The last gives a refusing folder less time than the 10 s for which a held lock
 * is retried.
 */
import { fork } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { SingleInstance } from "./SingleInstance.ts";

const folder = mkdtempSync(join(tmpdir(), "instance-"));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test("of 12 simultaneous starts on a killed one's socket one wins, and hears the others", async () => {
  const socketPath = join(folder, "lock");
  // Resolves at the child's first message, before it is told to go, so that the time it takes to
  // load doesn't spread the starts out.
  const start = async (name: string) => {
    const child = fork(join(import.meta.dirname, "testing/startInstance.ts"), [socketPath, name]);
    await once(child, "message");
    return { name, child };
  };
  const { child: killed } = await start("killed");
  killed.send("go");
  await once(killed, "message");
  // A process killed this way can't close its server, which would remove the socket file.
  killed.kill("SIGKILL");
  await once(killed, "exit");
  expect(existsSync(socketPath), "a stale socket file").toBe(true);

  const names = Array.from({ length: 12 }, (_, i) => `start ${i}`);
  const starts = await Promise.all(names.map(start));
  const heard: unknown[] = [];
  const outcomes = await Promise.all(
    starts.map(({ child }) => {
      child.send("go");
      return new Promise<boolean>((resolve, reject) => {
        // Rejecting a settled promise does nothing, so this matters only until the outcome is
        // known.
        child.once("exit", () => reject(new Error("A start has failed")));
        child.on("message", (message: { hasWon?: boolean; secondStart?: unknown }) => {
          if (message.hasWon === undefined) heard.push(message.secondStart);
          else resolve(message.hasWon);
        });
      });
    }),
  );
  const [winner, ...more] = starts.filter((_, i) => outcomes[i]);
  expect(more).toEqual([]);
  // The losers may report before the winner has passed on the last of their messages.
  await vi.waitUntil(() => heard.length === 11);
  expect(heard.toSorted()).toEqual(names.filter((name) => name !== winner.name).toSorted());
  winner.child.kill("SIGKILL");
  await once(winner.child, "exit");
});

test("a second start is heard once, and a released lock is free at once and leaves no file", async () => {
  const socketPath = join(folder, "released");
  for (let i = 0; i < 2; i++) {
    const instance = await SingleInstance.acquire(socketPath, i);
    expect(instance).toBeDefined();
    expect(await SingleInstance.acquire(socketPath, i)).toBeUndefined();
    const listeners = [vi.fn(), vi.fn()];
    for (const listener of listeners) instance?.onSecondStart.addListener(listener);
    // The message came before there was a listener and was kept. In round 0 the first listener
    // gets it as [[0]], and the second finds nothing left.
    expect(listeners.map(({ mock }) => mock.calls)).toEqual([[[i]], []]);
    await instance?.release();
    expect([existsSync(socketPath), existsSync(`${socketPath}.lock`)]).toEqual([false, false]);
  }
});

// The limit ends a wait for what won't get better. Not even root may write there.
test.runIf(process.platform === "linux")("a folder that can't be written is named at once", { timeout: 8000 }, () =>
  expect(SingleInstance.acquire("/sys/lock", "start")).rejects.toThrow("/sys/lock"),
);
