import { once } from "node:events";
import { get } from "node:http";
import { afterAll, beforeAll, expect, test } from "vitest";
import { LoopbackWebServer } from "./LoopbackWebServer.ts";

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
  const headers = { host: `${name ?? host}:${port}` };
  const [response] = await once(get({ host, port, path, headers }), "response");
  response.resume();
  expect(response.statusCode).toBe(status);
});
