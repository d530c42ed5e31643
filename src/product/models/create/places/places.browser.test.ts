/*
 * Runs imagery, address search and view rectangles in a browser against a made-up service. A
 * replaced `fetch` notes each request to an `.example` host and answers it from `answers`, which
 * each test fills before it acts. The tests then compare the notes, and so check addresses, tokens
 * and headers together with the results. The app is started once and shared by the tests.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import type { HostBridge } from "#common/host/HostBridge.ts";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { fetchAddressLocation, fetchAddressSuggestions, getSearchViewRect } from "./addressSearch.ts";
import { createCuratedImagery } from "./createCuratedImagery.ts";

/** What the service was asked, with the token that it got. */
const asked: string[] = [];
/** Its answers, by the ends of paths. */
let answers: Record<string, Response>;

beforeAll(async () => {
  const initOptions = { env: {}, services: getLocalServiceAddresses("https://api.example") };
  // Must be in place before requests are made: `getCuratedContentUrl` reads the address of the
  // service from it.
  Object.assign(globalThis, { _rootProcess: { initOptions } } as unknown as HostBridge);
  await VarnixApp.startup({
    noRender: true,
    authorizationClient: { getAccessToken: async () => "Bearer user" },
  });
  // Taken before the spy replaces it, or the call below would end up in the spy again. It is bound
  // because browsers refuse a `fetch` that is called on another object.
  const realFetch = globalThis.fetch.bind(globalThis);
  vi.spyOn(globalThis, "fetch").mockImplementation(async (input, init) => {
    const { hostname, pathname, search } = new URL(String(input), location.href);
    // Requests to other hosts, such as for files of the app itself, go through as usual.
    if (!hostname.endsWith(".example")) return realFetch(input, init);
    // `Headers` turns names into lower case, hence the spelling here.
    const { authorization, "x-goog-fieldmask": mask = "" } = Object.fromEntries(new Headers(init?.headers));
    // Without a field mask the note would end in a space, which `trim` removes.
    asked.push(`${authorization} ${hostname}${pathname}${search} ${mask}`.trim());
    // The first key that the path ends with wins; without one, the result is a 404.
    const [, answer] = Object.entries(answers).find(([end]) => pathname.endsWith(end)) ?? [];
    // A body can be read only once, so a copy is handed out and the answer stays usable for the
    // next request.
    return answer?.clone() ?? new Response(null, { status: 404, statusText: "Unknown" });
  });
});
beforeEach(() => {
  // Emptied in place, since the array is a constant that the spy writes to.
  asked.length = 0;
  answers = {};
});
afterAll(() => VarnixApp.shutdown());

test("photos of the earth come with the token of their session", async () => {
  const picture = new Response(Uint8Array.of(0xff, 0xd8, 1), { headers: { "content-type": "image/jpeg" } });
  answers = {
    "/map-tiles/2d": Response.json({
      session: { tileWidth: 256, tileHeight: 512, token: "a b" },
      tileBaseUrl: "https://tiles.example/2d/",
      viewportBaseUrl: "https://tiles.example/viewport",
      accessToken: "curated",
    }),
    "/3/2/1": picture,
    "/viewport": Response.json({ copyright: "Surveyors" }),
  };
  const imagery = createCuratedImagery();
  await imagery.initialize();
  // The tiles are 256 by 512, and the larger side counts.
  expect(imagery.tileSize).toBe(512);
  // The numbers appear in reverse in the path: 1, 2, 3 asks for "/3/2/1".
  expect(await imagery.loadTile(1, 2, 3)).toMatchObject({ data: Uint8Array.of(0xff, 0xd8, 1) });
  const cards = document.createElement("table");
  // At level 1 the earth is two tiles wide and two high. Column 1 in row 0 is the north-eastern
  // one, from 0 to 180 degrees east and from the equator up to about 85.05 degrees north.
  await imagery.addAttributions(cards, {}, [{ level: 1, column: 1, row: 0 }]);
  expect(cards.textContent).toContain("Surveyors");
  // The person's token opens the session, and the tile is then asked for with the token from the
  // answer. The space in "a b" is encoded as a plus.
  expect(asked.slice(0, 2)).toEqual([
    "Bearer user api.example/curated-content/google/map-tiles/2d",
    "Bearer curated tiles.example/2d/3/2/1?session=a+b",
  ]);
  // A pattern, because the northern edge has a long fraction after 85.05.
  expect(asked[2]).toMatch(/^Bearer curated .*viewport\?zoom=1&north=85\.05\d+&south=0&east=180&west=0&session=a\+b$/);
});

// `answers` is empty here, so the spy replies with its 404.
test("a service without photos says so", async () => {
  await expect(createCuratedImagery().initialize()).rejects.toThrow("CreateSession request failed: 404 - Unknown");
});

test("an address has a place, and what a map shows of it when the service knows that", async () => {
  // The slash in the id shows whether it is encoded in the path.
  const data = { formattedAddress: "Quay 1, Ulm", placeId: "a/b" };
  const corner = { latitude: 48, longitude: 9 };
  const location = { latitude: 48.4, longitude: 10 };
  answers = { "/places": Response.json({ places: [data] }) };
  const [suggestion] = await fetchAddressSuggestions("Quay");
  expect(suggestion).toEqual({ label: "Quay 1, Ulm", data });
  answers = { "/a%2Fb": Response.json({ location, viewport: { low: corner, high: location } }) };
  const place = await fetchAddressLocation(suggestion);
  expect(place).toMatchObject({ label: "Quay 1, Ulm", viewport: { south: 48, west: 9, north: 48.4, east: 10 } });
  // The values went from degrees to radians and back, so they are compared to nine decimals and
  // not exactly.
  expect([place.latitude, place.longitude]).toEqual([expect.closeTo(48.4, 9), expect.closeTo(10, 9)]);
  // With just one corner the viewport is dropped, but the place itself is still found.
  answers = { "/a%2Fb": Response.json({ location, viewport: { low: corner } }) };
  expect((await fetchAddressLocation(suggestion)).viewport).toBeUndefined();
  // The 404 has no body, which leads to the error about the location and not to one about parsing.
  answers = {};
  await expect(fetchAddressLocation(suggestion)).rejects.toThrow("Invalid location data");
  // No view is selected, so the search covers the whole earth. Only the request for a place
  // carries the field mask.
  expect(asked.slice(0, 2)).toEqual([
    "Bearer user api.example/curated-content/google/places?query=Quay&west=-180&south=-90&east=180&north=90",
    "Bearer user api.example/curated-content/google/places/a%2Fb location,viewport",
  ]);
});

// Turned models matter because their corners no longer lie along north: two opposite corners alone
// could miss part of the view.
test.each([0, 70, 130, 250])(
  "addresses are looked for where the view is, in a model turned by %d degrees",
  (degrees) => {
    const origin = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14 });
    const ecefLocation = EcefLocation.createFromCartographicOrigin(origin, undefined, Angle.createDegrees(degrees));
    const extents = { x: 1000, y: 500, z: 20 };
    const model = BlankConnection.create({
      name: "test",
      ecefLocation: ecefLocation.toJSON(),
      projectExtents: [{ x: 0, y: 0, z: 0 }, extents],
    });
    const view = SpatialViewState.createBlank(model, { x: 0, y: 0, z: 0 }, extents);
    const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 400, 200) });
    const { west, south, east, north } = getSearchViewRect(viewport);
    // Covers the view with a grid of ten by ten points at half its depth. For example, 37 gives x
    // = 7/9 and y = 3/9, and both run from 0 to 1, edges included.
    for (let i = 0; i < 100; i++) {
      const point = viewport.npcToWorld({ x: (i % 10) / 9, y: Math.floor(i / 10) / 9, z: 0.5 });
      const { longitude, latitude } = model.spatialToCartographicFromEcef(point);
      const isInside = longitude >= west && longitude <= east && latitude >= south && latitude <= north;
      expect(isInside, `point ${i}`).toBe(true);
    }
    viewport.dispose();
  },
);
