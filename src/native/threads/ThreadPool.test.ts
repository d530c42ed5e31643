import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { ThreadPool } from "./ThreadPool.ts";

test("a task that finds all threads busy goes to the first that is free, and waits for none that starts", async () => {
  const folder = mkdtempSync(join(tmpdir(), "threads-"));
  const gate = join(folder, "gate");
  const pool = new ThreadPool({ script: { source: "native/threads/testing/gatedThread.ts", bundle: "" }, size: 2 });
  process.env.GATE_FILE = gate;
  onTestFinished(async () => {
    delete process.env.GATE_FILE;
    await pool.dispose();
    rmSync(folder, { recursive: true });
  });
  const createCell = (value: number) => new Int32Array(new SharedArrayBuffer(4)).fill(value);
  const done = createCell(1);
  await pool.run("warm up", done);

  writeFileSync(gate, "");
  const cell = createCell(0);
  const long = pool.run("long", cell);
  const next = pool.run("next", done);
  Atomics.store(cell, 0, 1);
  expect(await Promise.all([long, next])).toEqual(["long", "next"]);

  rmSync(gate);
  const held = createCell(0);
  const both = [pool.run("first", held), pool.run("second", done)];
  expect(await both[1]).toBe("second");
  Atomics.store(held, 0, 1);
  expect(await both[0]).toBe("first");
});

test.each([
  ["end the thread", "rejected"],
  ["fail after the answer", "fulfilled"],
])("the tasks after one that makes its thread %s get their own answers", async (request, status) => {
  const pool = new ThreadPool({ script: { source: "native/threads/testing/faultyThread.ts", bundle: "" }, size: 1 });
  onTestFinished(() => pool.dispose());
  const tasks = [request, "second", "third"].map((each) => pool.run("file", each));
  const answers = await Promise.allSettled(tasks);
  expect(answers).toMatchObject([{ status }, { value: "second" }, { value: "third" }]);
});

test.each([
  [true, "fulfilled", 2],
  [false, "rejected", 1],
])("a task whose thread ends runs once more if it may: %s", async (mayRepeat, status, runCount) => {
  const pool = new ThreadPool({ script: { source: "native/threads/testing/faultyThread.ts", bundle: "" }, size: 1 });
  onTestFinished(() => pool.dispose());
  const runs = new Int32Array(new SharedArrayBuffer(4));
  expect(await Promise.allSettled([pool.run("file", runs, { mayRepeat })])).toMatchObject([{ status }]);
  expect(runs[0]).toBe(runCount);
  // It ends the thread each time.
  await expect(pool.run("file", "end the thread", { mayRepeat })).rejects.toThrow("ended by itself");
});
