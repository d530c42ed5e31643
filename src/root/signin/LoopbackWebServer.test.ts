/*
 * Checks one running loopback server from the browser's side: which requests it turns away, that
 * it outlives its idle timer while a sign-in is open, and a full round trip to a map server. The
 * tests share the server and its redirect URI, so none may stop it before the last has run.
 */
import { once } from "node:events";
import { get } from "node:http";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { DesktopAuthorizationEvents } from "./AuthorizationState.ts";
import { LoopbackWebServer } from "./LoopbackWebServer.ts";
import { signInAtMapServer } from "./signInAtMapServer.ts";

let redirectUri: URL;

beforeAll(async () => {
  redirectUri = new URL(await LoopbackWebServer.start(["http://127.0.0.1/callback"]));
});
afterAll(LoopbackWebServer.stop);

test.each([
  ["a browser that comes too late is told so", "/callback?state=old", undefined, 400],
  ["another path leads nowhere", "/other?state=old", undefined, 404],
  ["no page gets in whose name leads to this machine", "/callback?state=old", "elsewhere.test", 404],
])("%s", async (_, path, name, status) => {
  const { hostname: host, port } = redirectUri;
  // The third case connects to the same address and differs only in this header, which `receive`
  // compares with its own host and port.
  const headers = { host: `${name ?? host}:${port}` };
  const [response] = await once(get({ host, port, path, headers }), "response");
  response.resume();
  expect(response.statusCode).toBe(status);
});

test("browsers can come back as long as somebody signs in", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const { authorizationState } = LoopbackWebServer;
  authorizationState.addState("slow", new DesktopAuthorizationEvents());
  LoopbackWebServer.release();
  // An hour is far beyond the ten minutes of `lingerMs`, but `release` has set no timer, since
  // "slow" is still registered.
  vi.advanceTimersByTime(3_600_000);
  expect(await LoopbackWebServer.start()).toBe(redirectUri.href);
  authorizationState.removeState("slow");
});

test("a server of maps sends the browser back with its answer", async () => {
  let shown: Promise<Response> | undefined;
  const answer = await signInAtMapServer("https://maps.test/authorize?client_id=lumaro&state=42", async (page) => {
    const { searchParams } = new URL(page);
    shown = fetch(`${searchParams.get("redirect_uri")}?state=${searchParams.get("state")}&code=secret`);
  });
  expect(answer).toBe(`${redirectUri}?state=42&code=secret`);
  expect((await shown)?.status).toBe(200);
  await expect(signInAtMapServer("file:///etc/passwd?state=42")).rejects.toThrow(TypeError);
});
