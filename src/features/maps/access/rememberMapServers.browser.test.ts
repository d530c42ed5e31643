/*
 * Runs a real map in a browser to check that `rememberMapServers` puts the servers of twenty
 * imagery layers and a reality model into one question. The question is answered with "No", so a
 * server that turns up afterwards must be refused without another one.
 */
import { afterEach, expect, test, vi } from "vitest";
import { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { showMap } from "#features/maps/testing/showMap.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { rememberMapServers } from "./rememberMapServers.ts";

// Answers are kept in `localStorage` and would otherwise decide the next test.
afterEach(() => localStorage.clear());

test("people are asked once about all servers of a model", async () => {
  const { viewport, close } = await showMap();
  const { servers } = VarnixApp.mapLayerFormatRegistry;
  const ask = vi.fn(async (_origins: readonly string[]) => false);
  rememberMapServers(servers, ask);
  const origins = Array.from({ length: 20 }, (_, i) => `https://s${i}.test`);
  const imagery = new MapImagerySettings(ColorDef.white);
  for (const origin of origins) {
    const url = `${origin}/{level}/{column}/{row}`;
    imagery.backgroundLayers.push(new ImageMapLayerSettings({ formatId: "TileURL", url, name: origin }));
  }
  viewport.displayStyle.settings.mapImagery = imagery;
  viewport.displayStyle.attachRealityModel({ tilesetUrl: "https://scans.test/tileset.json" });
  await viewport.waitForSceneCompletion();
  // Such as one that a tileset names.
  await expect(servers.fetch("https://late.test/a.b3dm")).rejects.toThrow("Nobody has allowed");
  // The late server has been refused by now without a second call. Both lists are sorted because
  // their order doesn't matter.
  expect(ask).toHaveBeenCalledTimes(1);
  expect(ask.mock.calls[0][0].toSorted()).toEqual([...origins, "https://scans.test"].toSorted());
  await close();
});
