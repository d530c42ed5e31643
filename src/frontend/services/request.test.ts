/*
 * Checks `request` against a local HTTP server, whose listeners count attempts to tell retries
 * from final answers, and `normalizeHostname` on its own.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test } from "vitest";
import { normalizeHostname } from "./normalizeHostname.ts";
import { request } from "./request.ts";

let server: Server | undefined;
afterEach(() => server?.close());

async function serve(listener: RequestListener): Promise<string> {
  const started = createServer(listener);
  server = started;
  // Port 0 lets the system pick a free one, known only once the server listens.
  await new Promise<void>((resolve) => started.listen(0, "127.0.0.1", resolve));
  return `http://127.0.0.1:${(started.address() as AddressInfo).port}/`;
}

test("asks again while there is no answer, as often as it may", async () => {
  let attempts = 0;
  const url = await serve(({ headers, socket }, response) => {
    if (++attempts < 5) socket.destroy();
    else response.end(JSON.stringify(headers.authorization));
  });
  const auth = { user: "Zoë", password: "a:b" };
  // One try and 2 retries use up attempts 1 to 3. The next request fails on the 4th and is
  // answered on the 5th.
  await expect(request(url, "json", { auth, retryCount: 2 })).rejects.toThrow();
  expect(attempts).toBe(3);
  expect(await request(url, "json", { auth })).toBe(`Basic ${Buffer.from("Zoë:a:b").toString("base64")}`);
});

test("takes an error for an answer, and gives up in time", async () => {
  let attempts = 0;
  const url = await serve(({ url: path }, response) => {
    attempts++;
    // Other paths get no answer, so that only the timeout ends the request.
    if (path === "/missing") response.writeHead(404).end("gone");
  });
  await expect(request(`${url}missing`, "text")).rejects.toMatchObject({
    status: 404,
    message: "HTTP response status code: 404. Response body: gone",
  });
  expect(attempts).toBe(1);
  // An abort is not retried, though 4 retries are left: the count goes from 1 to 2.
  await expect(request(url, "text", { timeout: 50 })).rejects.toMatchObject({ name: "AbortError" });
  expect(attempts).toBe(2);
});

test.each([
  ["WWW.Example.com/path", "example.com"],
  ["http://localhost:3000", "localhost"],
  ["", undefined],
  ["a b", undefined],
])("the host of %j is %j", (input, host) => {
  if (host === undefined) expect(() => normalizeHostname(input)).toThrow("is not a valid URL or hostname");
  else expect(normalizeHostname(input)).toBe(host);
});
