/*
 * Takes one client through a missing addon, a silent sign-in, an ended companion session and a
 * sign-out, using fakes that note each call. The steps build on each other, because the loaded
 * addon stays in static fields of the class.
 */
import { expect, test } from "vitest";
import { type KavelClientAddon, KCAuthorizationClient } from "./KCAuthorizationClient.ts";

test("people are signed in while the companion and the host both know them, and else get the browser", async () => {
  let hasCompanion = false;
  let isActive = false;
  let token = "";
  const calls: string[] = [];
  class KCApi {
    initialize() {}
    isUserSessionActive = () => isActive;
  }
  const addon: KavelClientAddon = {
    NativeLibrary: { staticInitialize: () => calls.push("load") },
    KCApi,
    OidcHelper: {},
    OidcListener: {},
  };
  const client = new KCAuthorizationClient({
    loadAddon() {
      if (hasCompanion) return addon;
      throw new Error("Not installed");
    },
    root: {
      async signIn() {
        calls.push("browser");
        token = "Bearer ann";
      },
      async signOut() {
        token = "";
      },
      getAccessToken: async () => token,
    },
  });

  await client.trySigningIn();
  // The host has a token by now, yet nobody counts as signed in, since no addon has loaded.
  // `splice(0)` also empties the list for the next check.
  expect([calls.splice(0), await client.signedIn()]).toEqual([["browser"], false]);
  hasCompanion = true;
  isActive = true;
  await client.trySigningIn();
  expect([calls.splice(0), await client.getAccessToken()]).toEqual([["load"], "Bearer ann"]);
  isActive = false;
  expect([await client.signedIn(), await client.getAccessToken()]).toEqual([false, ""]);
  isActive = true;
  await client.signOut();
  expect(await client.signedIn()).toBe(false);
  // No second "load": the addon is kept, and only the host's token is gone, so the browser has to
  // help.
  await client.trySigningIn();
  expect([calls, await client.signedIn()]).toEqual([["browser"], true]);
});
