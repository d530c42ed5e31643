/*
 * Runs the logger against real files in a temporary folder. The logger keeps its profile, open
 * file and recent records in module state, so these carry over from one test to the next.
 */
import { mkdtempDisposable, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { RootLogger } from "./RootLogger.ts";

afterEach(() => {
  Logger.initialize();
  vi.unstubAllEnvs();
});

test("records of all processes go to the day's file, and a profile's oldest files go away", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  // Both variables are set so that the logs land in the temporary folder on different systems,
  // before the first path is asked for.
  vi.stubEnv("XDG_STATE_HOME", folder.path);
  vi.stubEnv("LOCALAPPDATA", folder.path);
  const today = RootLogger.getLogPath("a");
  const logs = dirname(today);
  // Sixteen files, from day 10 to day 25. As 14 are kept, days 10 and 11 must go. The file of
  // "a-b" also begins with "a-", but what follows isn't a date, so it belongs to another profile
  // and stays.
  const old = Array.from({ length: 16 }, (_, day) => `a-2020-01-${day + 10}.log`);
  for (const name of [...old, "a-b-2020-01-01.log"]) await writeFile(join(logs, name), "");

  RootLogger.initialize("a");
  // Tests before this one may have changed the default.
  Logger.setLevel("Backend", LogLevel.Trace);
  Logger.logWarning("Root", "here", { number: 1 });
  RootLogger.logMessage({ level: LogLevel.Trace, category: "Backend", message: "there" }, "backend");
  const lines = (await readFile(today, "utf8")).trimEnd().split("\n");
  expect(lines.map((line) => line.replace(/^\S+ /, ""))).toEqual([
    'warn  Root | here {"number":1}',
    "debug Backend | there",
  ]);

  // More than a day's file may hold.
  const message = "x".repeat(100_000);
  // Each message is cut to 20,000 characters, so a line takes about 20 KB. The limit of 50 MiB is
  // reached after some 2,600 of the 3,000 records, and the notice becomes the last line.
  for (let i = 0; i < 3000; i++)
    RootLogger.logMessage({ level: LogLevel.Error, category: "Backend", message }, "backend");
  const full = await readFile(today, "utf8");
  expect(full.length).toBeLessThan(60 * 2 ** 20);
  expect(full).toMatch(/full for today\n$/);
  expect((await readdir(logs)).sort()).toEqual([...old.slice(2), "a-b-2020-01-01.log", basename(today)].sort());
});

test("a host that can't write to the folder of logs starts all the same", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  const file = join(folder.path, "file");
  await writeFile(file, "");
  vi.stubEnv("XDG_STATE_HOME", file);
  vi.stubEnv("LOCALAPPDATA", file);
  RootLogger.initialize("b");
  Logger.logWarning("Root", "unwritten");
  // A record joins the recent ones whether or not it reached a file.
  expect(RootLogger.recentRecords.at(-1)?.message).toBe("unwritten");
});
