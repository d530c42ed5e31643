import { afterEach, expect, test, vi } from "vitest";
import {
  configureLaunchDarklyClient,
  type FeatureFlagClient,
  getFlagValue,
  shutdownLaunchDarklyClient,
} from "./featureFlags.ts";

afterEach(async () => {
  vi.unstubAllEnvs();
  await shutdownLaunchDarklyClient();
});

function createClient(value: unknown, initialization = Promise.resolve()): FeatureFlagClient & { closed: number } {
  return {
    closed: 0,
    waitForInitialization: () => initialization,
    variation: (key, defaultValue) => (key === "known" ? value : defaultValue),
    async close() {
      this.closed++;
    },
  };
}

test("flags have their defaults until a client knows better, and again after it is shut down", async () => {
  expect(await getFlagValue("known")).toBe(false);
  const start = Promise.withResolvers<void>();
  const first = createClient("first", start.promise);
  const second = createClient("second");
  configureLaunchDarklyClient(() => first);
  const early = getFlagValue("known");
  start.resolve();
  expect(await early).toBe("first");
  await configureLaunchDarklyClient(() => second);
  expect(await getFlagValue("known")).toBe("second");
  expect(await getFlagValue("unknown", 5)).toBe(5);
  await Promise.all([shutdownLaunchDarklyClient(), shutdownLaunchDarklyClient()]);
  expect(await getFlagValue("known", "default")).toBe("default");
  expect([first.closed, second.closed]).toEqual([1, 1]);
});

test("a client that can't start is given up", async () => {
  const broken = createClient("never", Promise.reject(new Error("no network")));
  configureLaunchDarklyClient(() => broken);
  expect(await getFlagValue("known", "default")).toBe("default");
  expect(broken.closed).toBe(1);
});

test("end-to-end tests switch flags on", async () => {
  vi.stubEnv("LUMARO_E2E_FEATURE_FLAGS", '["a", 1]');
  expect(await getFlagValue("a")).toBe(false);
  vi.stubEnv("LUMARO_IN_E2E_TESTS", "1");
  expect(await getFlagValue("a")).toBe(true);
  expect(await getFlagValue("b")).toBe(false);
});
