/*
 * Tests that saved favourites can be read back by a second storage object, and that the offline
 * cache holds and retries failed saves. The second test is one sequence of connectivity changes,
 * in which each step builds on what the step before left in the cache.
 */
import { expect, test, vi } from "vitest";
import { InternetConnectivityStatus } from "#common/ipc/InternetConnectivityStatus.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { NativeApp } from "#frontend/services/NativeApp.ts";
import { startNativeApp } from "#testing/startNativeApp.ts";
import { createFavoritePropertiesStorage } from "./createFavoritePropertiesStorage.ts";
import { NoopFavoritePropertiesStorage } from "./FavoritePropertiesStorage.ts";
import { OfflineCachingFavoritePropertiesStorage } from "./OfflineCachingFavoritePropertiesStorage.ts";

startNativeApp();

test("the application keeps favourites by project and model", async () => {
  const storage = createFavoritePropertiesStorage("UserPreferencesStorage");
  const order = [{ name: "a", priority: 1, orderedTimestamp: new Date(5) }];
  await storage.saveProperties(new Set(["a", "b"]), "project");
  await storage.savePropertiesOrder(order, "project", "model");
  const later = createFavoritePropertiesStorage("UserPreferencesStorage");
  expect(await later.loadProperties("project")).toEqual(new Set(["a", "b"]));
  // Names saved for the project alone are not found for a model in it: loading does not fall back
  // to the wider scope.
  expect(await later.loadProperties("project", "model")).toBeUndefined();
  expect(await later.loadPropertiesOrder("project", "model")).toEqual(order);
});

test("what can't be saved without the internet is saved later", async () => {
  const saved: string[][] = [];
  let isReachable = false;
  // Fails until isReachable is set, and records only the writes that get through.
  const impl = new (class extends NoopFavoritePropertiesStorage {
    override async saveProperties(properties: ReadonlySet<string> = new Set()): Promise<void> {
      if (!isReachable) throw new Error("Unreachable");
      saved.push([...properties]);
    }
  })();
  await NativeApp.overrideInternetConnectivity(InternetConnectivityStatus.Offline);
  using storage = new OfflineCachingFavoritePropertiesStorage({ impl });
  // Both saves start before either has failed. The second reserves the same entry, so the first
  // can no longer store its value, and only "a" and "b" are kept.
  await Promise.all([new Set(["a"]), new Set(["a", "b"])].map((names) => storage.saveProperties(names)));
  // The internet is back before the service is.
  const report = vi.spyOn(UnexpectedErrors, "handle").mockReturnValue();
  await NativeApp.overrideInternetConnectivity(InternetConnectivityStatus.Online);
  // The failed retry ends in the error handler, so the first call of the spy shows that it is
  // over.
  await vi.waitUntil(() => report.mock.calls.length > 0);
  report.mockRestore();
  // Only a change to Online starts a retry, so the status has to leave Online first.
  await NativeApp.overrideInternetConnectivity(InternetConnectivityStatus.Offline);
  // The retry failed while online, which puts back the value held before it.
  expect([saved, await storage.loadProperties()]).toEqual([[], new Set(["a", "b"])]);
  isReachable = true;
  await NativeApp.overrideInternetConnectivity(InternetConnectivityStatus.Online);
  await vi.waitFor(() => expect(saved).toEqual([["a", "b"]]));
  isReachable = false;
  await expect(storage.saveProperties(new Set(["c"])), "a failure while online").rejects.toThrow("Unreachable");
});
