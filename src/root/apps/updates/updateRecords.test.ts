import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { recordFailedAppUpdate, recordInstalledUpdate, takeAppUpdateInfo } from "./updateRecords.ts";

const folder = new HostFolder();
beforeAll(() => {
  for (const name of ["LUMARO_IN_E2E_TESTS", "LUMARO_IN_E2E_TESTS_TEMP_DIR"]) vi.stubEnv(name, folder.env[name]);
});
afterAll(() => {
  vi.unstubAllEnvs();
  folder[Symbol.dispose]();
});

test("each profile hears once of a newer version, and the first one of an update that failed", async () => {
  const ask = (profile: string, version: string) => takeAppUpdateInfo(profile, "notes", version);
  expect([await ask("own", "1.0.0"), await ask("other", "1.0.0")]).toEqual([undefined, undefined]);
  await recordInstalledUpdate("notes", { version: "1.1.0", displayVersion: "Spring" });
  const news = { hasUpdated: true, rolledBack: false, version: "1.1.0", displayVersion: "Spring" };
  expect([await ask("own", "1.1.0"), await ask("own", "1.1.0")]).toEqual([news, undefined]);

  await recordFailedAppUpdate("notes", "1.2.0", "The disk is full");
  const failure = { hasUpdated: true, rolledBack: true, rollbackReason: "The disk is full", version: "1.1.0" };
  expect([await ask("own", "1.1.0"), await ask("own", "1.1.0")]).toEqual([failure, undefined]);
  // What is known of another version doesn't count, and neither does going back.
  expect(await ask("other", "1.2.0")).toEqual({ ...news, version: "1.2.0", displayVersion: undefined });
  expect(await ask("other", "1.1.0")).toBeUndefined();
});
