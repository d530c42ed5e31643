/*
 * Exercises the settings client against a real HTTP server on the loopback interface, so that URL
 * building, the token header, the retry and JSON parsing are checked together. The server keeps
 * PUT bodies in `stored` by path and notes in `requests` what it answers. Tests that compare
 * `requests` empty it first, because the whole file shares it. The port is known only once the
 * server listens, so clients are created inside the tests.
 */
import http from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type ProductSettingParams, ProductSettingsClient } from "./ProductSettingsClient.ts";

/** What the service was asked: method, path, token and body. */
const requests: unknown[][] = [];
const stored = new Map<string, string>();

/** How many requests get no answer. */
let lost = 0;

const service = http.createServer(async (request, response) => {
  // With `lost` at 1, the first request finds 1 > 0 and loses its socket before it is recorded;
  // the next finds 0 and is answered. Further requests only push the counter below zero.
  if (lost-- > 0) return void request.socket.destroy();
  const { method, url = "", headers } = request;
  const body = (await request.toArray()).join("");
  requests.push([method, url, headers.authorization]);
  if (method === "PUT") stored.set(url, body);
  if (method === "DELETE") stored.delete(url);
  const content = stored.get(url);
  // PUT and DELETE get 200 with an empty body, which the client must take as success: it turns
  // empty text into `{}`, not `undefined`.
  response.statusCode = content === undefined && method === "GET" ? 404 : 200;
  response.end(method === "GET" ? content : "");
});
let baseUrl = "";

beforeAll(async () => {
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  baseUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}/settings/`;
});

afterAll(() => {
  service.close();
  // Connections that are still open would otherwise keep the server from closing.
  service.closeAllConnections();
});

function createClient(token: string | Error = "abc"): ProductSettingsClient {
  const getAccessToken = async () => {
    if (token instanceof Error) throw token;
    return token;
  };
  return new ProductSettingsClient({ baseUrl, getAccessToken });
}

describe("ProductSettingsClient", () => {
  test("keeps, answers and deletes a setting", async () => {
    const client = createClient();
    const params = { type: "Global/Setting", namespace: "Lumaro" };
    expect(await client.getSetting(params)).toBeUndefined();
    // The PUT loses its connection once and must still succeed, as `fetchHttpClient` repeats
    // methods other than POST and PATCH.
    lost = 1;
    expect(await client.saveSetting(params, { a: 1 })).toBe(true);
    expect(await client.getSetting(params)).toEqual({ a: 1 });
    expect(await client.deleteSetting(params)).toBe(true);
    expect(await client.getSetting(params)).toBeUndefined();
    // JSON that breaks off under status 200 has to end as `undefined`, not as an exception.
    stored.set("/settings/Global/Setting/Lumaro/Lumaro", '{"properties": {"a');
    expect(await client.getSetting(params)).toBeUndefined();
  });

  // 256 characters pass and 257 are refused. Rows without a path are refused before a token is
  // fetched, so the server sees nothing. A global setting ignores `daxelId`, and the slash in
  // "d/1" is encoded to stay within one path segment.
  const longest = "a".repeat(256);
  test.each<[ProductSettingParams, string | undefined]>([
    [{ type: "Global/Setting", namespace: "n", daxelId: "d" }, "Global/Setting/n/n"],
    [{ type: "Setting", namespace: "n" }, "Setting/n/n"],
    [{ type: "Setting", namespace: "n", daxelId: "d/1" }, "Context/d%2F1/Setting/n/n"],
    [{ type: "Setting", namespace: "n", daxelId: "d", varnixId: "v" }, "Context/d/varnix/v/Setting/n/n"],
    [{ type: "Global/Setting", namespace: "n", varnixId: "v" }, undefined],
    [{ type: "Setting", namespace: longest }, `Setting/${longest}/${longest}`],
    [{ type: "Setting", namespace: `${longest}a` }, undefined],
    [{ type: "Setting", namespace: "a/b" }, undefined],
    [{ type: "Setting", namespace: "" }, undefined],
  ])("asks for %j", async (params, path) => {
    requests.length = 0;
    await createClient().getSetting(params);
    expect(requests).toEqual(path ? [["GET", `/settings/${path}`, "Bearer abc"]] : []);
  });

  // A prefix in any letter case is kept as it is; a blank token or a failing callback stops the
  // request before it is sent.
  test.each([
    ["bearer abc", "bearer abc"],
    [" ", undefined],
    [new Error("signed out"), undefined],
  ])("with the token %j", async (token, sent) => {
    requests.length = 0;
    await createClient(token).getSetting({ type: "Setting", namespace: "n" });
    expect(requests.map((request) => request[2])).toEqual(sent ? [sent] : []);
  });
});
