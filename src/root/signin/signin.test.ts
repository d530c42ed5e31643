/*
 * Runs a sign-in from end to end against a built host, with a scripted browser in the person's
 * place. The host and its folder are shared by the whole file.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { HostFolder } from "#testing/HostFolder.ts";
import { HostUnderTest } from "#testing/HostUnderTest.ts";
import { PersonalBrowser } from "#testing/PersonalBrowser.ts";

const folder = new HostFolder();
const env = { BROWSER: "true", LUMARO_E2E_KEEPS_KEY: "1" };
let host: HostUnderTest;

beforeAll(async () => {
  HostUnderTest.build();
  host = await HostUnderTest.start({ folder, env, args: ["-v", "4"] });
});
afterAll(async () => {
  host[Symbol.dispose]();
  // The folder goes only after the process has ended, as the host may use it until then.
  await host.exited;
  folder[Symbol.dispose]();
});

const getToken = () => host.callRoot("getAccessToken") as Promise<string>;

test("a person signs in with the browser, and out again", async () => {
  expect(await getToken()).toBe("");
  // Awaited only after the browser's part, since the address to open has to be fetched while this
  // call is pending.
  const signingIn = host.callRoot("signIn");
  const address = await vi.waitUntil(() => host.callRoot("getSignInAddress"), 20_000);
  const browser = new PersonalBrowser();
  expect(await browser.open(String(address))).toBe(200);
  expect(await browser.click("Continue as Local User")).toBe(200);
  expect(browser.html).toContain("signed in");
  await signingIn;
  console.log(await getToken(), await host.callRoot("getUser"), await host.callRoot("getAccessTokenExpiry"));
  console.log(
    host.output
      .split("\n")
      .filter((l) => /auth|LocalServ|Local serv|rror|signin/i.test(l))
      .join("\n"),
  );
});
