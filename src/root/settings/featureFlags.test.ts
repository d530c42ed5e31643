import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import type { LumaroApiKeys } from "#common/host/LumaroApiKeys.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import {
  configureLaunchDarklyClient,
  type FeatureFlagClient,
  getFlagValue,
  shutdownLaunchDarklyClient,
} from "./featureFlags.ts";
import { followFeatureFlags } from "./followFeatureFlags.ts";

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

test("flags are those of the signed-in user, as soon as there is a key", async () => {
  const asked: unknown[] = [];
  const service = createServer(({ url = "" }, response) => {
    const [key, , context] = url.split("/").slice(3);
    const user = JSON.parse(Buffer.from(context.split("?")[0], "base64url").toString());
    asked.push([key, user.key]);
    // The service is down at first.
    if (asked.length === 1) response.statusCode = 500;
    response.setHeader("Content-Type", "application/json");
    response.end(JSON.stringify({ known: { value: `for ${user.organization}`, version: 1 } }));
  });
  await once(service.listen(0, "127.0.0.1"), "listening");
  try {
    const { port } = service.address() as AddressInfo;
    const keys = { keys: {}, onLumaroApiKeysChanged: new QoEvent<(keys: LumaroApiKeys) => void>() };
    let user: SignedInUser | undefined = { id: "ada", organizationName: "Bridges" };
    const authorization = { onUserStateChanged: new QoEvent<(accessToken: string) => void>() };
    const onUserChanged = new QoEvent<(user?: SignedInUser) => void>();
    const signIn = { getUser: async () => user, onUserChanged, authorization };
    followFeatureFlags({ keys, signIn, baseUrl: `http://127.0.0.1:${port}` });
    signIn.onUserChanged.raiseEvent(user);
    expect(await getFlagValue("known")).toBe(false);
    keys.keys = { launchDarklyKey: "key" };
    keys.onLumaroApiKeysChanged.raiseEvent(keys.keys);
    await vi.waitFor(() => expect(asked).toHaveLength(1), 60_000);
    expect(await getFlagValue("known")).toBe(false);
    authorization.onUserStateChanged.raiseEvent("token");
    await vi.waitFor(async () => expect(await getFlagValue("known")).toBe("for Bridges"), 60_000);
    expect(await getFlagValue("unknown", 5)).toBe(5);
    // Another access token changes nothing now.
    authorization.onUserStateChanged.raiseEvent("token 2");
    user = undefined;
    signIn.onUserChanged.raiseEvent(user);
    await vi.waitFor(async () => expect(await getFlagValue("known")).toBe(false), 60_000);
    expect(asked).toEqual([
      ["key", "ada"],
      ["key", "ada"],
    ]);
  } finally {
    service.close();
  }
});
