/*
 * Runs providers of the "TileURL" format against two local web servers, and checks what each
 * server was asked and what the provider made of the answer. `beforeEach` gives every test a new
 * registry, empty request lists and a server that answers with a picture, so a test may change
 * these without putting them back. Tests that call `makeRequest` get the plain answer; those that
 * go through `loadTile` also meet the wait for the first request and the rules by which a failure
 * becomes a missing picture or a rejection. The last two tests send no request.
 */
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { MapServer } from "#testing/MapServer.ts";
import { appendQueryParams } from "./appendQueryParams.ts";
import { MapLayerFormatRegistry } from "./MapLayerFormatRegistry.ts";
import { type MapLayerImageryProvider, MapLayerImageryProviderStatus } from "./MapLayerImageryProvider.ts";
import { registerImageryFormats } from "./registerImageryFormats.ts";

let server: MapServer;
let other: MapServer;
let registry: MapLayerFormatRegistry;
const png = Buffer.from("iVBORw0KGgo=", "base64");

beforeAll(async () => {
  [server, other] = await Promise.all([MapServer.start(), MapServer.start()]);
});
afterAll(() => {
  for (const started of [server, other]) started[Symbol.dispose]();
  AppServices.clear();
});
beforeEach(() => {
  registry = new MapLayerFormatRegistry();
  registerImageryFormats(registry);
  const localization = new EmptyLocalization();
  const notifications = new NotificationManager(localization);
  // Providers look the registry up here at each request instead of keeping the one that made them,
  // so it has to be set before any of them loads something.
  AppServices.set({ mapLayerFormatRegistry: registry, localization, notifications });
  for (const started of [server, other]) {
    started.requests.length = 0;
    started.listener = (_request, response) => void response.writeHead(200, { "content-type": "image/png" }).end(png);
  }
});

function createProvider(url = server.origin): MapLayerImageryProvider {
  const settings = new ImageMapLayerSettings({ formatId: "TileURL", url, name: "Streets" });
  // With credentials on every layer, a request that carries them to the wrong server shows up in
  // that server's list.
  settings.setCredentials("ann", "secret");
  const provider = registry.createImageryProvider(settings);
  if (!provider) throw new Error("The format is unknown");
  return provider;
}

describe("passwords", () => {
  const secret = `Basic ${Buffer.from("ann:secret").toString("base64")}`;

  test("go to the layer's own server, and not where that sends the request", async () => {
    // `makeRequest` decides about the header by the first address alone, so the header has to get
    // lost on the way to the second server.
    server.listener = (_request, response) =>
      void response.writeHead(302, { location: `${other.origin}/elsewhere` }).end();
    await createProvider().loadTile(0, 0, 0);
    expect(server.requests.map(({ authorization }) => authorization)).toEqual([secret]);
    // `toEqual` passes over keys that are undefined, but an `authorization` with a value would
    // fail here.
    expect(other.requests).toEqual([{ url: "/elsewhere" }]);
  });

  test("go to other servers only when those are trusted", async () => {
    const provider = createProvider();
    await provider.makeRequest(`${other.origin}/a`);
    // Only the middle entry stays, cut down to its origin. The provider exists already: trust is
    // looked up for each request, so the change counts for it too.
    registry.trustedCredentialsOrigins = ["ftp://files.test", `${other.origin}/any/path`, "nothing"];
    expect(registry.trustedCredentialsOrigins).toEqual([other.origin]);
    await provider.makeRequest(`${other.origin}/b`);
    expect(other.requests).toEqual([{ url: "/a" }, { url: "/b", authorization: secret }]);
  });

  test("that the server refuses are asked for, and a warning comes after earlier success", async () => {
    const warn = vi.spyOn(AppServices.notifications, "outputMessage");
    const [first, later] = [createProvider(), createProvider()];
    // Marks only this provider as one that has had a picture, which is what `onUnauthorized`
    // requires before it shows a message.
    await later.loadTile(0, 0, 0);
    // Without a "www-authenticate" header there is no second try with the computer's account: the
    // 401 goes straight to `onTileFailed`.
    server.listener = (_request, response) => void response.writeHead(401).end();
    for (const provider of [first, later]) {
      expect(await provider.loadTile(0, 0, 1)).toBeUndefined();
      expect(provider.status).toBe(MapLayerImageryProviderStatus.RequireAuth);
    }
    expect(warn).toHaveBeenCalledTimes(1);
  });

  test("of the computer's account stay from other servers that want them", async () => {
    other.listener = (_request, response) =>
      void response.writeHead(401, { "www-authenticate": "Negotiate, NTLM" }).end();
    const provider = createProvider();
    const onStatusChanged = vi.fn();
    provider.onStatusChanged.addListener(onStatusChanged);
    // The second round finds the origin in `blockedOrigins` and the status already set, so it must
    // not raise the event again.
    for (let i = 0; i < 2; i++) await provider.makeRequest(other.origin);
    expect(provider.status).toBe(MapLayerImageryProviderStatus.UntrustedOrigin);
    expect([...provider.blockedOrigins]).toEqual([other.origin]);
    expect(onStatusChanged).toHaveBeenCalledTimes(1);
  });
});

describe("servers", () => {
  test("the second request waits for the first one, even when that fails", async () => {
    const waiting: (() => void)[] = [];
    // Holds each answer back until the test calls the stored function, so that the order of
    // requests can be seen.
    server.listener = (_request, response) => void waiting.push(() => void response.writeHead(500).end());
    const provider = createProvider();
    // A 500 counts as temporary and makes `loadTile` reject; the `catch` keeps that from failing
    // the test.
    const tiles = [0, 1, 2].map((column) => provider.loadTile(0, column, 2).catch(String));
    await vi.waitUntil(() => waiting.length === 1);
    expect(server.requests).toHaveLength(1);
    // The failure must still raise `onFirstRequestCompleted`, or the other two tiles would wait
    // forever.
    waiting[0]();
    await vi.waitUntil(() => waiting.length === 3);
    for (const answer of waiting.slice(1)) answer();
    await Promise.all(tiles);
  });

  // A 404 is final and gives nothing even with a picture in it, while 503 rejects so that the tile
  // can be asked for again. In the last row the type tells nothing, and the first two bytes
  // decide.
  test.each([
    ["an error with a picture", 404, "image/png", png, "nothing"],
    ["a busy server", 503, "image/png", png, "failure"],
    ["a page", 200, "text/html", "<h1>Sign in</h1>", "nothing"],
    ["no content", 204, "image/png", "", "nothing"],
    ["a type with parameters", 200, "image/PNG; q=1", png, "picture"],
    ["a picture without its type", 200, "application/octet-stream", png, "picture"],
  ])("%s", async (_, status, type, body, expected) => {
    server.listener = (_request, response) => void response.writeHead(status, { "content-type": type }).end(body);
    const tile = createProvider().loadTile(0, 0, 0);
    const found = await tile.then((picture) => (picture ? "picture" : "nothing")).catch(() => "failure");
    expect(found).toBe(expected);
  });

  test("a picture that unpacks to more than any tile is no picture", async () => {
    // Unpacked this is over 64 MiB, twice the 2 ** 25 bytes that a provider accepts, but packed it
    // is tiny. So the limit has to count unpacked bytes; without it the start and the type would
    // pass for a picture.
    const packed = gzipSync(Buffer.concat([png, Buffer.alloc(2 ** 26)]));
    const headers = { "content-type": "image/png", "content-encoding": "gzip" };
    server.listener = (_request, response) => void response.writeHead(200, headers).end(packed);
    // A message about the picture itself would have to list all its bytes.
    expect((await createProvider().loadTile(0, 0, 0)) === undefined).toBe(true);
  });

  test("one that never answers fails in time, and is asked again", async () => {
    server.listener = () => {};
    const provider = createProvider();
    // Waits 50 milliseconds at most. The direct call leaves the turn of the first tile request to
    // `loadTile` below.
    await expect(provider.makeRequest(server.origin, 50)).rejects.toMatchObject({ name: "TimeoutError" });
    server.listener = (_request, response) => void response.writeHead(200, { "content-type": "image/png" }).end(png);
    expect(await provider.loadTile(0, 0, 0)).toBeDefined();
  });

  test("people are asked once for each, and a refused one gets no request", async () => {
    const confirm = vi.fn(async (origin: string) => origin === server.origin);
    registry.servers.confirm = confirm;
    const pictures = [server, other].map(({ origin }) => {
      const provider = createProvider(origin);
      // `allSettled`, because the tiles of the refused server reject.
      return Promise.allSettled([0, 1].map((column) => provider.loadTile(0, column, 1)));
    });
    const [allowed, refused] = await Promise.all(pictures);
    expect(allowed.every(({ status }) => status === "fulfilled")).toBe(true);
    expect(refused.every(({ status }) => status === "rejected")).toBe(true);
    // Four tiles on two servers make two questions: the second tile of each has to reuse the
    // answer given for the first.
    expect(confirm).toHaveBeenCalledTimes(2);
    expect(other.requests).toEqual([]);
  });
});

// A lone "?" gets no second one, a space becomes "+", and a parameter that the address has already
// stays as it is, whatever its case: "Q=2" keeps out "q=1".
test.each([
  ["http://a/b", "http://a/b?q=1&r=x+y"],
  ["http://a/b?", "http://a/b?q=1&r=x+y"],
  ["http://a/b?Q=2", "http://a/b?Q=2&r=x+y"],
])("adds parameters to %s", (url, expected) => {
  expect(appendQueryParams(url, { q: "1", r: "x y" })).toBe(expected);
  expect(appendQueryParams(url, {})).toBe(url);
});

// The map is cut off where it becomes a square, at atan(sinh(π)), about 85.0511 degrees. In metres
// each side lies π times the earth radius of 6378137 from the middle, which is 20037508.34.
test("tiles have the borders of the map's square", () => {
  const provider = createProvider();
  const { latitudeTop, latitudeBottom, longitudeRight } = provider.getEPSG4326Extent(0, 0, 0);
  expect([latitudeTop, latitudeBottom, longitudeRight].map((angle) => angle.toFixed(4))).toEqual([
    "85.0511",
    "-85.0511",
    "180.0000",
  ]);
  expect(provider.getEPSG3857ExtentString(0, 0, 0)).toBe("-20037508.34,-20037508.34,20037508.34,20037508.34");
  // Column 1 of row 0 at level 1 is the north-eastern quarter. With longitude first the text
  // starts with left 0, bottom 0 and right 180; rounding may leave the equator a hair below zero,
  // hence the optional minus.
  expect(provider.getEPSG4326ExtentString(provider.getEPSG4326Extent(0, 1, 1), false)).toMatch(
    /^0\.00000000,-?0\.00000000,180/,
  );
});
