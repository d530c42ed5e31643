/*
 * Checks `findFiles` and `writeArchive` with real files in a temporary folder, to which
 * `XDG_STATE_HOME` points while the tests run. The setup writes more logs than an archive takes, a
 * log of another profile and two pictures of one name. The first test reads the entry names back
 * from a finished zip; the second makes the writing fail over an existing file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { openPromise } from "yauzl";
import { getOSCrashDumpDir, getOSLogDir } from "#root/files/knownPaths.ts";
import { findFiles, writeArchive } from "./collectLogs.ts";

const folder = mkdtempSync(join(tmpdir(), "logs-"));

beforeAll(() => {
  vi.stubEnv("XDG_STATE_HOME", folder);
  for (let day = 10; day < 22; day++) {
    const log = join(getOSLogDir(), `bridges-2026-12-${day}.log`);
    writeFileSync(log, `day ${day}`);
    // Plain numbers are seconds since 1970, so day 21 is the newest, however fast the loop runs.
    utimesSync(log, day, day);
  }
  writeFileSync(join(getOSCrashDumpDir(), "report.20261221.json"), "{}");
  // Newer than the logs above, so it would take one of the ten places if names were filtered after
  // the count.
  writeFileSync(join(getOSLogDir(), "roads-2026-12-21.log"), "of another profile");
  for (const name of ["a", "b"]) {
    mkdirSync(join(folder, name));
    writeFileSync(join(folder, name, "picture.png"), name);
  }
});

afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test("the archive has a profile's latest logs, and pictures of the same name from two folders", async () => {
  const path = join(folder, "Logs.zip");
  const pictures = ["a", "b"].map((name) => join(folder, name, "picture.png"));
  await writeArchive(path, await findFiles("bridges", pictures));
  const names: string[] = [];
  const zip = await openPromise(path);
  for await (const { fileName } of zip.eachEntry()) names.push(fileName);
  // Of twelve logs ten are taken: 12 to 21 stay, 10 and 11 drop out.
  const logs = Array.from({ length: 10 }, (_, i) => `bridges-2026-12-${i + 12}.log`);
  expect(names.sort()).toEqual([...logs, "picture (2).png", "picture.png", "report.20261221.json"]);
});

test("one that can't be written leaves the earlier one, and nothing else", async () => {
  const path = join(folder, "a", "Logs.zip");
  writeFileSync(path, "earlier");
  await expect(writeArchive(path, [join(folder, "gone.log")])).rejects.toThrow("gone.log");
  expect([readFileSync(path, "utf8"), readdirSync(join(folder, "a"))]).toEqual([
    "earlier",
    ["Logs.zip", "picture.png"],
  ]);
});
