import { afterAll, beforeAll, expect, test } from "vitest";
import { MapServer } from "#testing/MapServer.ts";
import { MapServerRoute } from "./MapServerRoute.ts";

let server: MapServer;
let other: MapServer;
beforeAll(async () => {
  [server, other] = await Promise.all([MapServer.start(), MapServer.start()]);
});
afterAll(() => {
  for (const started of [server, other]) started[Symbol.dispose]();
});

function ask(route: MapServerRoute, url: string, init: RequestInit = {}): Promise<Response> {
  const headers = { "sec-fetch-dest": "empty", cookie: "key=1", authorization: "Basic abc", ...init.headers };
  return route.answer(new Request(`http://page.test/map-server?url=${encodeURIComponent(url)}`, { ...init, headers }));
}

test("fetches data of allowed servers, and nothing else", async () => {
  const route = new MapServerRoute();
  const tile = `${server.origin}/maps/tiles/0/0/0.png`;
  expect((await ask(route, tile)).status).toBe(403);
  route.allow(`${server.origin}/maps`);
  const answer = await ask(route, tile);
  expect([answer.status, answer.headers.get("content-type")]).toEqual([200, "image/png"]);
  expect(answer.headers.get("content-security-policy")).toContain("sandbox");
  expect(server.requests.at(-1)).toEqual({ url: "/maps/tiles/0/0/0.png", authorization: "Basic abc" });

  const before = server.requests.length;
  const refused = [
    ask(route, tile, { headers: { "sec-fetch-dest": "script" } }),
    ask(route, tile, { method: "DELETE" }),
    ask(route, `${other.origin}/maps/tiles/0/0/0.png`),
    ask(route, "file:///etc/passwd"),
  ];
  expect((await Promise.all(refused)).map(({ status }) => status)).toEqual([403, 400, 403, 403]);
  expect([server.requests.length, other.requests.length]).toEqual([before, 0]);
});

test("posts a password for a token, which is good for the page that has asked", async () => {
  const route = new MapServerRoute();
  route.allow(server.origin);
  const arcGis = `${server.origin}/maps/arcgis`;
  const headers = { referer: "http://page.test/index.html?key=1" };
  const body = new URLSearchParams({ password: "secret", client: "referer", referer: "http://page.test" });
  const post = { method: "POST", body, headers: { ...headers, "content-type": "application/x-www-form-urlencoded" } };
  const answer = await ask(route, `${arcGis}/sharing/rest/generateToken`, post);
  const { token } = (await answer.json()) as { token: string };
  const service = `${arcGis}/rest/services/Secured/World/MapServer?token=${token}`;
  expect(await (await ask(route, service, { headers })).json()).toMatchObject({ mapName: "World" });
});

test("goes nowhere else, and outlives a dead server", async () => {
  const route = new MapServerRoute();
  const away = `${server.origin}/maps/tiles/0/0/0.png?redirect=${encodeURIComponent(other.origin)}`;
  route.allow(server.origin);
  expect((await ask(route, away)).status).toBe(502);
  expect(other.requests).toEqual([]);
  const dead = await MapServer.start();
  route.allow(dead.origin);
  dead[Symbol.dispose]();
  expect((await ask(route, dead.origin)).status).toBe(502);
});
