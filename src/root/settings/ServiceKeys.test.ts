/*
 * Checks the encrypted key cache over several starts of the host. Each `ServiceKeys` plays one
 * start and shares nothing with the others but the temporary folder and, where the test passes it
 * on, the storage. The environment variable has to be set before the cache is used, since it leads
 * the cache path into that folder.
 */
import { mkdtempDisposable, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import type { LumaroApiKeys } from "#common/host/LumaroApiKeys.ts";
import { Logger } from "#core/logging/Logger.ts";
import { SafeStorage } from "#shell/SafeStorage.ts";
import { ServiceKeys } from "./ServiceKeys.ts";

const secret = "a secret key";

afterEach(() => {
  Logger.initialize();
  vi.unstubAllEnvs();
});

/**
 * Without `settings` the service has nothing to give, as when offline: `refresh` then returns
 * early and leaves the cache and the keys in force alone.
 */
function createKeys(safeStorage: SafeStorage, settings?: object) {
  const told: LumaroApiKeys[] = [];
  const keys = new ServiceKeys({
    safeStorage,
    settingsClient: { getSetting: async () => settings },
    getProfile: () => ({
      launchedRenderer: {
        send: { onLumaroApiKeysChanged: (changed) => told.push(changed), onConnectionStatusChange: () => {} },
      },
    }),
  });
  return { keys, told };
}

test("the next start has the keys at once, and nobody finds them on disk or in the log", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder.path);
  const log: string[] = [];
  const write = (...record: unknown[]) => {
    // Metadata may come as a function. Left uncalled, it would become `null` in the JSON, and the
    // search for the secret would miss what it returns.
    const metaData = typeof record[2] === "function" ? record[2]() : record[2];
    log.push(JSON.stringify([record[1], metaData]));
  };
  Logger.initialize(write, write, write, write);
  const path = join(folder.path, "v99", "apiKeys");
  const storage = new SafeStorage(join(folder.path, "key"));

  await createKeys(storage, { bingMapsKey: secret, other: 1 }).keys.refresh();
  const offline = createKeys(storage);
  await offline.keys.loadCached();
  await offline.keys.refresh();
  // One notification, from `loadCached`; `other` was cached too but is no known key name.
  expect(offline.told).toEqual([{ bingMapsKey: secret }]);
  const stored = await readFile(path, "utf8");
  // Latin-1 maps each byte to one character, so a secret merely wrapped in Base64 would show up
  // here.
  expect(Buffer.from(stored, "base64").toString("latin1")).not.toContain(secret);

  // This decrypts well, but the JSON breaks off right after the secret, where a parser's message
  // could quote it.
  await writeFile(path, Buffer.from(storage.encryptString(`{"bingMapsKey": "${secret}`)).toString("base64"));
  expect(await createKeys(storage).keys.readCache()).toBeUndefined();
  expect(log.join()).toContain("failed to read cached keys");
  expect(log.join()).not.toContain(secret);
});

test("keys that another user has encrypted are deleted, and new ones take their place", async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), "lumaro-"));
  vi.stubEnv("LUMARO_IN_E2E_TESTS_TEMP_DIR", folder.path);
  const { keys } = createKeys(new SafeStorage(join(folder.path, "key")));
  await createKeys(new SafeStorage(join(folder.path, "other key"))).keys.writeCache({ bingMapsKey: secret });
  expect(await keys.readCache()).toBeUndefined();
  // The failed read has started a deletion that nobody awaited. `writeCache` waits for it;
  // otherwise it could remove the new file.
  await keys.writeCache({});
  expect(await readdir(join(folder.path, "v99"))).toEqual(["apiKeys"]);
  expect(await keys.readCache()).toEqual({});
});
