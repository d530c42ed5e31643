/*
 * Checks which tiles a Bing notice is credited for, where the key of Azure Maps is sent, and how
 * base maps are looked up by name. The tests share one registry, which holds a made-up key and
 * gets its formats before the first of them runs. Addresses are built but not requested.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { BackgroundMapType } from "#common/display/BackgroundMapProvider.ts";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { MapLayerSources } from "#frontend/maps/imagery/MapLayerSources.ts";
import { registerImageryFormats } from "#frontend/maps/imagery/registerImageryFormats.ts";
import { baseLayerProps } from "./AzureMapsImageryProvider.ts";
import { BingAttribution, Coverage } from "./BingAttribution.ts";

const registry = new MapLayerFormatRegistry({ AzureMaps: { key: "subscription-key", value: "secret" } });
beforeAll(() => {
  registerImageryFormats(registry);
  AppServices.set({ mapLayerFormatRegistry: registry });
});
afterAll(() => AppServices.clear());

test.each([
  ["east edge touches it", "3_3_3", true],
  ["in it", "3_4_3", true],
  ["beside it", "3_6_3", false],
  ["too coarse", "0_0_0", false],
  ["too fine", "6_32_31", false],
])("a tile is credited: %s", (_, contentId, expected) => {
  // At level 3 a column is 45 degrees wide: column 3 ends at longitude 0, where the area begins,
  // and column 6 begins at 90, beyond its end at 60. The tile of level 6 lies within the area, so
  // its level alone excludes it.
  const attribution = new BingAttribution("A", [new Coverage(0, 0, 40, 60, 1, 5)]);
  expect(attribution.matchesTile({ contentId }, new WebMercatorTilingScheme())).toBe(expected);
});

test("the app's key goes to the service alone", async () => {
  const own = baseLayerProps(BackgroundMapType.Street) ?? {};
  // Both layers have the same format and differ in their address alone, so the missing key in the
  // second result is due to the address.
  const urls = [own.url, "https://elsewhere.test/{zoom}/{x}/{y}"].map((url) =>
    registry.createImageryProvider(new ImageMapLayerSettings({ ...own, url }))?.constructUrl(3, 2, 4),
  );
  expect(await urls[0]).toMatch(/zoom=4&x=2&y=3&tilesetId=microsoft.base.road&subscription-key=secret$/);
  expect(await urls[1]).toBe("https://elsewhere.test/4/2/3");
  // Without a key the format returns no provider.
  expect(registry.createImageryProvider(new ImageMapLayerSettings({ formatId: "BingMaps" }))).toBeUndefined();
});

test("base maps are found by name", async () => {
  const sources = await MapLayerSources.create();
  // The second argument decides here: without it the same name finds nothing.
  expect(sources.findByName("azure maps: streets", true)?.formatId).toBe("AzureMaps");
  expect(sources.findByName("azure maps: streets")).toBeUndefined();
});
