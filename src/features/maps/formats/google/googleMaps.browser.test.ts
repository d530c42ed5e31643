/*
 * Runs the Google Maps imagery provider in a browser against the test map server instead of the
 * real service. The first test injects a session manager whose sessions point both tiles and
 * credits at that server and note each credits request in `asked`. The other two need no server:
 * one checks the query that the native session builds, the other how the provider fails without a
 * key.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { GoogleMapsImageryProvider } from "./GoogleMapsImageryProvider.ts";
import { BaseGoogleMapsSession, GoogleMapsSessionManager, NativeGoogleMapsSession } from "./GoogleMapsSession.ts";

beforeAll(() => VarnixApp.startup({ noRender: true }));
afterAll(() => VarnixApp.shutdown());

/**
 * Gets one entry of the form "level: columns" for each credits request, in the order in which the
 * requests are built.
 */
const asked: string[] = [];

class Session extends BaseGoogleMapsSession {
  override getTileSize = () => 512;
  override getTileApiBaseUrl = () => `${mapServerOrigin}/maps/tiles/`;
  override getTileRequest(position: QuadId) {
    const url = this.getTilePositionUrl(position);
    // Extends the path, not the whole address, so that a query string would keep its place behind
    // it.
    url.pathname += ".png";
    return { url };
  }
  override getViewportInfoRequest({ low, high }: MapCartoRectangle, zoomLevel: number) {
    // Turns the width of the box into tile columns: a full circle of 2π holds 2 ** zoomLevel of
    // them. Columns 5 and 6 of level 12 therefore give "12: 2", and the single tile of level 13
    // gives "13: 1". Rounding removes the error of the floating-point division.
    asked.push(`${zoomLevel}: ${(((high.x - low.x) / (2 * Math.PI)) * 2 ** zoomLevel).toFixed()}`);
    return { url: new URL(`${mapServerOrigin}/maps/tiles/credits?zoom=${zoomLevel}`) };
  }
}

class Sessions extends GoogleMapsSessionManager {
  override createSession = async () => new Session();
}

const settings = new ImageMapLayerSettings({ formatId: "GoogleMaps", accessKey: { key: "key", value: "unused" } });

test("tiles come from the session, with one question for the credits of each level", async () => {
  const provider = new GoogleMapsImageryProvider(settings, new Sessions());
  await provider.initialize();
  expect([provider.tileSize, await provider.loadTile(0, 0, 0)]).toEqual([512, expect.anything()]);
  const tiles = [
    { level: 12, column: 5, row: 1 },
    { level: 13, column: 1, row: 1 },
    { level: 12, column: 6, row: 1 },
  ];
  const cards = document.createElement("table");
  await provider.addAttributions(cards, {}, tiles);
  expect(asked).toEqual(["12: 2", "13: 1"]);
  const text = cards.textContent ?? "";
  // Splitting gives two parts only when the text occurs exactly once, so this fails for a missing
  // credit as well as for a repeated one.
  for (const part of ["Google Maps", "Made-up place", "Surveyors 12", "Surveyors 13"])
    expect(text.split(part)).toHaveLength(2);
});

test("the service is asked for the credits of a box in degrees", () => {
  const session = new NativeGoogleMapsSession({ session: "1", tileWidth: 256, tileHeight: 256 }, "key");
  // Corners are in radians, x for longitude and y for latitude: -π/2 must come out as west -90,
  // and π/4 as north 45.
  const low = { x: -Math.PI / 2, y: 0 };
  const high = { x: Math.PI, y: Math.PI / 4 };
  const { url } = session.getViewportInfoRequest({ low, high } as MapCartoRectangle, 3);
  expect(["north", "south", "east", "west"].map((name) => Number(url.searchParams.get(name)))).toEqual([
    45, 0, 180, -90,
  ]);
});

test("a layer without a key says so", async () => {
  const provider = new GoogleMapsImageryProvider(new ImageMapLayerSettings({ formatId: "GoogleMaps" }));
  await expect(provider.initialize()).rejects.toThrow("Missing GoogleMaps api key");
  await expect(provider.fetchViewportInfo({} as MapCartoRectangle, 1)).rejects.toThrow("Session is not initialized");
});
