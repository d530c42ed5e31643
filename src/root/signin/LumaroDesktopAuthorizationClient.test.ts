/*
 * Runs whole sign-ins against a local provider, with a `fetch` in place of the browser, the real
 * loopback server and token files in a temporary folder. Clients made by `startProfile` share that
 * folder, so a new one stands for another profile or a later run and knows just what the files
 * hold. The user's name is fetched and saved after `trySigningIn` has resolved; tests that need it
 * on disk therefore poll with new clients. The loopback server belongs to its module, so it has to
 * be stopped between tests.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { SignedInUser } from "#common/host/FrontendToRootMethods.ts";
import { Logger } from "#core/logging/Logger.ts";
import { FileHandlerIO } from "#root/files/FileHandlerIO.ts";
import { SafeStorage } from "#shell/SafeStorage.ts";
import { LoopbackWebServer } from "./LoopbackWebServer.ts";
import { LumaroDesktopAuthorizationClient } from "./LumaroDesktopAuthorizationClient.ts";
import { RotatingProvider } from "./testing/RotatingProvider.ts";

let folder: string;
let provider: RotatingProvider;
let logged: string;

/** The person's browser, which follows the way back. */
const openBrowser = vi.fn(async (address: string) => void (await fetch(address)));
type Client = LumaroDesktopAuthorizationClient;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "signin-"));
  provider = new RotatingProvider();
  await provider.start();
  logged = "";
  const log = (...record: unknown[]) => {
    logged += JSON.stringify(record);
  };
  // One function serves all four levels, so `logged` holds whatever was logged and can be searched
  // for tokens.
  Logger.initialize(log, log, log, log);
  // Tests that ran before in this process may have left other levels.
  Logger.configureLevels({ defaultLevel: "Trace" });
});
afterEach(async () => {
  Logger.initialize();
  LoopbackWebServer.stop();
  await provider.stop();
  // The user's name may still be on its way into the file.
  rmSync(folder, { recursive: true, maxRetries: 5 });
});

/** The sign-in of a profile. All profiles of a person have the same files. */
function startProfile(scopes = "openid") {
  return new LumaroDesktopAuthorizationClient({
    clientId: "lumaro",
    scopes,
    issuerUrl: provider.issuer,
    redirectUris: ["http://127.0.0.1/signin-callback"],
    tokenStorePath: join(folder, "tokens"),
    safeStorage: new SafeStorage(join(folder, "key")),
    openBrowser,
  });
}

test("two profiles that renew at once stay signed in, though each token is good only once", async () => {
  // Tokens end as soon as they are issued, so each call below has to renew.
  provider.lifetime = 0;
  const profiles = [startProfile(), startProfile()];
  await profiles[0].trySigningIn();
  for (let time = 0; time < 5; time++) {
    // `share` joins calls within one client only, so these two renewals really compete for the one
    // refresh token.
    const tokens = await Promise.all(profiles.map((profile) => profile.getAccessToken()));
    expect(tokens).toEqual([expect.stringMatching(/^Bearer ann-/), expect.stringMatching(/^Bearer ann-/)]);
  }
});

test("offline, nobody is signed out and no browser opens; back online, all is as before", async () => {
  await startProfile().trySigningIn();
  // The signed-in client has its user in memory before `saveUser` is done; a new one finds
  // somebody only once the file is written.
  await vi.waitUntil(() => startProfile().getUser());
  await provider.stop();
  openBrowser.mockClear();
  const next = startProfile();
  await expect(next.trySigningIn()).rejects.toThrow("Failed to sign in");
  expect([await next.getUser(), openBrowser.mock.calls]).toEqual([{ id: "ann", displayName: "Somebody" }, []]);
  await provider.start();
  // A busy provider gives no token for now, but that mustn't count as a refusal: the kept sign-in
  // has to work again afterwards.
  provider.isBusy = true;
  expect(await next.getAccessToken()).toBe("");
  provider.isBusy = false;
  expect(await next.getAccessToken()).toMatch(/^Bearer ann-/);
});

test("people stay signed in at a local provider, which has another port at each start", async () => {
  await startProfile().trySigningIn();
  await vi.waitUntil(() => startProfile().getUser());
  await provider.stop();
  provider.issuer = "";
  await provider.start();
  expect(await startProfile().getAccessToken()).toMatch(/^Bearer ann-/);
});

test("people stay signed in when a renewed token can't be written, as on a full disk", async () => {
  provider.lifetime = 0;
  const profile = startProfile();
  await profile.trySigningIn();
  // The name has to be saved first, or its write could use up the single rejection set up below.
  await vi.waitUntil(() => startProfile().getUser());
  const write = vi.spyOn(FileHandlerIO, "writeFile").mockRejectedValueOnce(new Error("ENOSPC"));
  // The first renewal gives ann-2 though its refresh token isn't written; ann-3 then depends on
  // the copy in memory, and ann-4 on the file written with ann-3.
  const tokens = [await profile.getAccessToken(), await profile.getAccessToken()];
  write.mockRestore();
  // By the second one there was room again.
  expect([...tokens, await startProfile().getAccessToken()]).toEqual(["Bearer ann-2", "Bearer ann-3", "Bearer ann-4"]);
});

test("somebody who signs out before the name has come stays signed out", async () => {
  const profile = startProfile();
  const name = Promise.withResolvers<SignedInUser>();
  const fetchUser = vi.spyOn(profile.authorization, "fetchUser").mockReturnValueOnce(name.promise);
  await profile.trySigningIn();
  // Signing out sooner would leave no late answer to drop. Now `handleUserStateChanged` has its
  // `change` number and waits for the name.
  await vi.waitUntil(() => fetchUser.mock.calls.length > 0);
  await profile.signOut();
  name.resolve({ id: "ann" });
  await setImmediate();
  expect(await profile.getUser()).toBeUndefined();
});

test("offline, a token is used until its end", async () => {
  const profile = startProfile();
  await profile.trySigningIn();
  await provider.stop();
  // One minute before the end, as `lifetime` counts in seconds. Only `Date` is faked, so network
  // timeouts go on.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 1000 * (provider.lifetime - 60) });
  try {
    expect(await profile.getAccessToken()).toMatch(/^Bearer ann-/);
  } finally {
    vi.useRealTimers();
    await provider.start();
  }
});

test.each([-1, 1])("people sign in although the clock of the provider is %i day ahead", async (days) => {
  provider.clockOffset = days * 86_400;
  const profile = startProfile();
  await profile.trySigningIn();
  expect([await profile.getAccessToken(), await startProfile().getAccessToken()]).not.toContain("");
});

test("people have their name although a connection has broken off while they signed in", async () => {
  provider.failsToNameUser = true;
  const profile = startProfile();
  await profile.trySigningIn();
  // Until a retry succeeds, the user is the one from the ID token, who has an `id` but no
  // `displayName`.
  await vi.waitUntil(async () => (await profile.getUser())?.displayName === "Somebody");
});

test.each([
  ["a token that the provider refuses", async () => provider.forgetAll()],
  ["a sign-out", (profile: Client) => profile.signOut()],
  [
    "a sign-out without the network",
    async (profile: Client) => {
      await provider.stop();
      await profile.signOut();
      await provider.start();
    },
  ],
])("after %s people have to sign in again, as whom they like", async (_, end) => {
  // With a token still valid in memory, the client wouldn't ask the provider and `forgetAll` would
  // go unnoticed.
  provider.lifetime = 0;
  const profile = startProfile();
  await profile.trySigningIn();
  await end(profile);
  expect([await startProfile().getAccessToken(), await profile.getAccessToken()]).toEqual(["", ""]);
  provider.user = "ben";
  await profile.trySigningIn();
  await vi.waitUntil(async () => (await profile.getUser())?.id === "ben");
});

test("a token that services refuse is renewed, unless the provider has ended the sign-in: then people can sign in at once", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  try {
    const profile = startProfile();
    await profile.trySigningIn();
    const token = await profile.getAccessToken();
    // The next one would be refused as well.
    expect(await profile.getAccessToken(token)).toBe(token);
    // A refused token is renewed only once it has some age: at 0 s it came back unchanged, at 60 s
    // it is replaced.
    vi.advanceTimersByTime(60_000);
    const renewed = await profile.getAccessToken(token);
    expect(renewed).toMatch(/^Bearer ann-/);
    expect(renewed).not.toBe(token);
    // `token` is no longer the current one, so its refusal says nothing about `renewed`, which is
    // returned without another renewal.
    expect(await profile.getAccessToken(token)).toBe(renewed);
    vi.advanceTimersByTime(60_000);
    provider.forgetAll();
    expect(await profile.getAccessToken(renewed)).toBe("");
    expect(await profile.getUser()).toBeUndefined();
    await profile.trySigningIn();
    expect(await profile.getAccessToken()).toMatch(/^Bearer ann-/);
  } finally {
    vi.useRealTimers();
  }
});

test("a token that has ended is renewed although the clock was set back", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const profile = startProfile();
  await profile.trySigningIn();
  const token = await profile.getAccessToken();
  // The token now seems to be issued an hour from now, an age of -3600 s, which a bare check for a
  // recent token would take for fresh.
  vi.setSystemTime(Date.now() - 3_600_000);
  expect(await profile.getAccessToken(token)).not.toBe(token);
});

test("a token that ends soon is renewed after half its life", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  provider.lifetime = 300;
  const profile = startProfile();
  await profile.trySigningIn();
  const token = await profile.getAccessToken();
  // Half of 300 s is 150 s: at 140 s the token stays, at 160 s it is replaced.
  vi.advanceTimersByTime(140_000);
  expect(await profile.getAccessToken()).toBe(token);
  vi.advanceTimersByTime(20_000);
  expect(await profile.getAccessToken()).not.toBe(token);
});

test("whoever is known from the last run is forgotten when that sign-in has ended", async () => {
  await startProfile().trySigningIn();
  await vi.waitUntil(() => startProfile().getUser());
  provider.forgetAll();
  const next = startProfile();
  // Loading the saved user raises no event, so the listener hears only of the refused renewal.
  expect(await next.getUser()).toMatchObject({ id: "ann" });
  const onUserChanged = vi.fn();
  next.onUserChanged.addListener(onUserChanged);
  expect(await next.getAccessToken()).toBe("");
  expect(onUserChanged).toHaveBeenCalledExactlyOnceWith(undefined);
  expect(await next.getUser()).toBeUndefined();
});

test("whoever is known from the last run stays so while another profile renews the token", async () => {
  provider.lifetime = 0;
  const first = startProfile();
  await first.trySigningIn();
  await vi.waitUntil(() => startProfile().getUser());
  const next = startProfile();
  using _ = { [Symbol.dispose]: next.authorization.followOtherProfiles() };
  const onUserChanged = vi.fn();
  next.onUserChanged.addListener(onUserChanged);
  await next.getUser();
  // Rewrites the kept sign-in while `next` knows its user only from the files; that change mustn't
  // pass for a sign-out.
  await first.getAccessToken();
  expect(await next.getAccessToken()).toMatch(/^Bearer ann-/);
  expect(onUserChanged).not.toHaveBeenCalledWith(undefined);
});

test("profiles sign in and out with each other, and go on with whoever comes", async () => {
  const [first, second] = [startProfile(), startProfile()];
  using _ = { [Symbol.dispose]: second.authorization.followOtherProfiles() };
  const users: (string | undefined)[] = [];
  second.onUserChanged.addListener((user) => users.push(user?.id));
  // An empty list also gives `undefined` for its last item, so the length tells a sign-out from no
  // event yet. The long limit leaves time for the change to be noticed.
  const expectUser = (id: string | undefined) => vi.waitUntil(() => users.length > 0 && users.at(-1) === id, 60_000);
  await first.trySigningIn();
  await expectUser("ann");
  await first.signOut();
  await expectUser(undefined);
  provider.user = "ben";
  await first.trySigningIn();
  await expectUser("ben");
  expect(await second.getAccessToken()).toMatch(/^Bearer ben-/);
});

test("a profile hears of a later sign-in in another one, although somebody asks for the user meanwhile", async () => {
  // Each token that is asked for is written, and so noticed.
  provider.lifetime = 0;
  const [first, second] = [startProfile(), startProfile()];
  await second.trySigningIn();
  // `trySigningIn` would find the kept sign-in and return, so this goes straight to the browser.
  await first.authorization.signIn();
  await vi.waitUntil(() => startProfile().getUser());
  const users: (string | undefined)[] = [];
  second.onUserChanged.addListener((user) => {
    users.push(user?.id);
    // This can load the new user before the event about them comes. `handleUserStateChanged` would
    // then return early and tell nobody, were it not for `isNobodyKnown`.
    void second.getUser();
  });
  using _ = { [Symbol.dispose]: second.authorization.followOtherProfiles() };
  await first.getAccessToken();
  await vi.waitUntil(() => users.at(-1) === "ann");
  expect(users[0]).toBeUndefined();
});

test("a host starts where the kept sign-in can't be watched", () => {
  writeFileSync(join(folder, "tokens"), "no folder");
  // A file stands where the folder should be, so watching fails. The second call is the returned
  // function that stops following, which has to work all the same.
  startProfile().authorization.followOtherProfiles()();
  expect(logged).toContain("can't be watched");
});

test("the token comes before the user, for whom the services are asked at once, and goes after them", async () => {
  const profile = startProfile();
  const told: string[] = [];
  // The client's own listener was added first, in its constructor. On sign-in it awaits once
  // before `setUser`, so this one is told earlier; on sign-out it calls `setUser` directly, so the
  // user goes first.
  profile.authorization.onUserStateChanged.addListener((token) => told.push(token ? "token" : "no token"));
  profile.onUserChanged.addListener((user) => told.push(user ? "user" : "no user"));
  await profile.trySigningIn();
  await vi.waitUntil(() => told.includes("user"));
  await profile.signOut();
  expect([told.slice(0, 2), told.slice(-2)]).toEqual([
    ["token", "user"],
    ["no user", "no token"],
  ]);
});

test("a refresh token stays good when the answer brings no new one", async () => {
  provider.lifetime = 0;
  provider.keepsRefreshToken = true;
  const profile = startProfile();
  await profile.trySigningIn();
  const tokens = [
    await profile.getAccessToken(),
    await profile.getAccessToken(),
    await startProfile().getAccessToken(),
  ];
  expect(tokens).toEqual(["Bearer ann-2", "Bearer ann-3", "Bearer ann-4"]);
});

test("tokens stand neither in the log nor in the clear, and other providers and scopes never get them", async () => {
  await startProfile().trySigningIn();
  // While the user's name is added, there is more than the one file.
  const file = await vi.waitFor(() => {
    const names = readdirSync(join(folder, "tokens"));
    expect(names).toHaveLength(1);
    // Latin-1 turns each byte into one character, so a token in the clear would be found even
    // among encrypted bytes.
    return readFileSync(join(folder, "tokens", names[0]), "latin1");
  });
  expect(file + logged).not.toMatch(/refresh-|ann-\d/);
  expect(logged).toContain("handleUserStateChanged");
  expect(await startProfile("openid files").getAccessToken()).toBe("");
});

test("somebody who gives up can begin again", async () => {
  // The browser opens but never comes back, so the attempt stays open until it is cancelled.
  openBrowser.mockResolvedValueOnce(undefined);
  const profile = startProfile();
  const given = profile.trySigningIn();
  // `trySigningIn` makes a new `AbortController` after asking for a token; a cancel before that
  // would hit the old one and be lost.
  await vi.waitUntil(() => profile.authorization.signInAddress);
  profile.cancelSignIn();
  await expect(given).rejects.toThrow("Failed to sign in");
  expect(LoopbackWebServer.authorizationState.isEmpty).toBe(true);
  await profile.trySigningIn();
  expect(await profile.signedIn()).toBe(true);
});
