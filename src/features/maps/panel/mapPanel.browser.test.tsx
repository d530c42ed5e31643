/*
 * Uses the map panel in a browser as people would, then checks the display style behind it.
 * Controls are found by the keys of their texts, which appear in the labels. Adding a layer takes
 * requests to a server, so its results are polled, while hiding, moving and removing are checked
 * at once. Each test opens its own map and closes it at the end.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { showMap } from "#features/maps/testing/showMap.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { ModalDialogRenderer } from "#ui/dialogs/DialogRenderer.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { MapPanel } from "./MapPanel.tsx";

/**
 * Answered by the replaced fetch in the last test.
 */
const origin = "https://scans.test";

// The steps build on each other: each one starts from the layers that the one before has left.
test("people add layers by address, hide, order and remove them", async () => {
  const { viewport, close } = await showMap();
  await render(
    <>
      <MapPanel />
      <ModalDialogRenderer />
    </>,
    { wrapper: ThemeProvider },
  );
  // Reads the style afresh at each call, as polling needs. False asks for the ground layers, where
  // added ones land.
  const getLayers = () => viewport.displayStyle.getMapLayers(false);
  const getNames = () => getLayers().map(({ name }) => name);
  // Returns as soon as the form is sent, without waiting for the layer, so callers have to poll
  // for the outcome.
  const add = async (path: string) => {
    await userEvent.click(page.getByRole("button", { name: /addLayer/ }));
    await userEvent.fill(page.getByRole("textbox", { name: /address/ }), `${mapServerOrigin}/maps/${path}`);
    await userEvent.keyboard("{Enter}");
  };
  await add("wms?status=500");
  await expect.element(page.getByRole("alert")).toHaveTextContent("AddLayer.problems.address");
  // The dialog is still open after the failure, so the address is replaced without pressing the
  // add button again.
  await userEvent.fill(page.getByRole("textbox", { name: /address/ }), `${mapServerOrigin}/maps/wms`);
  await userEvent.keyboard("{Enter}");
  // This name doesn't stem from the address, for which suggestLayerName would give "maps".
  await expect.poll(getNames).toEqual(["Marks"]);
  // The {z} marks it as a tile template. Parts with braces don't count as telling, which leaves
  // "tiles" as the name.
  await add("tiles/{z}/{x}/{y}{r}.png");
  await expect.poll(getNames).toEqual(["Marks", "tiles"]);
  // The panel follows with the next frame of the view.
  await expect.poll(() => page.getByRole("button", { name: /more/ }).elements().length).toBe(2);

  // Works on the first row, which is the last entry of getLayers.
  const choose = async (item: RegExp) => {
    await userEvent.click(page.getByRole("button", { name: /more/ }).first());
    await userEvent.click(page.getByRole("menuitem", { name: item }));
  };
  // The topmost is the first in the list.
  await choose(/moveDown/);
  // The layer "tiles" was topmost with index 1 and has changed places with "Marks".
  expect(getNames()).toEqual(["tiles", "Marks"]);
  await userEvent.click(page.getByRole("checkbox", { name: /hide/ }).first());
  // The first eye now belongs to "Marks", so the second entry is the hidden one.
  expect(getLayers().map(({ visible }) => visible)).toEqual([true, false]);
  await choose(/remove/);
  expect(getNames()).toEqual(["tiles"]);

  // One layer of a feature service is drawn at a time.
  await add("arcgis/rest/services/Marks/FeatureServer");
  // Looks at the layer added last. It gives false while there is no image layer, which lets a poll
  // go on.
  const getShown = () => {
    const layer = getLayers().at(-1);
    return (
      layer instanceof ImageMapLayerSettings && layer.subLayers.filter((each) => each.visible).map((each) => each.name)
    );
  };
  await expect.poll(getShown).toEqual(["Marks"]);
  // The pattern is anchored because the row of the whole layer is a list item too, and its text
  // contains "Paths" among others.
  await userEvent.click(
    page
      .getByRole("listitem")
      .filter({ hasText: /^Paths$/ })
      .getByRole("checkbox"),
  );
  // Showing one sublayer has switched the other off, as ArcGISFeature is among the single layer
  // formats.
  expect(getShown()).toEqual(["Paths"]);

  // As the address bar of a browser has them.
  await add("arcgis/rest/services/Marks/FeatureServer/2?f=html");
  await expect.poll(() => [getNames().at(-1), getShown()]).toEqual(["Plots", ["Plots"]]);
  await add("ogc/collections/stakes/items?f=json");
  // Four are "tiles", the feature service added twice, and this collection.
  await expect.poll(() => getLayers().length).toBe(4);
  await close();
});

test("a layer behind a password gets it with the address, and none is stored", async () => {
  const { viewport, close } = await showMap();
  await render(
    <>
      <MapPanel />
      <ModalDialogRenderer />
    </>,
    { wrapper: ThemeProvider },
  );
  await userEvent.click(page.getByRole("button", { name: /addLayer/ }));
  const address = `${mapServerOrigin}/maps/arcgis/rest/services/Secured/World/MapServer`;
  await userEvent.fill(page.getByRole("textbox", { name: /address/ }), address);
  // Sent without credentials first; the fields for user name and password are filled in after
  // that.
  await userEvent.keyboard("{Enter}");
  await userEvent.fill(page.getByRole("textbox", { name: /userName/ }), "ann");
  await userEvent.fill(page.getByRole("textbox", { name: /password/ }), "secret");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => viewport.displayStyle.getMapLayers(false).length).toBe(1);
  // Searches the whole serialized style, so the password may not turn up under any property.
  expect(JSON.stringify(viewport.displayStyle.toJSON())).not.toContain("secret");
  await close();
});

test("a scan that names tilesets which can't be had says so as soon as that is known", async () => {
  const { viewport, close } = await showMap();
  // Kept from before the replacement, which passes other requests on to it; calling the global
  // fetch there would call itself.
  const fetchAny = globalThis.fetch;
  // Puts the scan where the model lies, so that its bounding sphere is in the view and its tiles
  // are asked for.
  const center = viewport.varnix.ecefLocation?.origin.toArray() ?? [];
  const region = { boundingVolume: { sphere: [...center, 90] } };
  // The child points to another tileset, which the replaced fetch answers with 404. The root loads
  // well, so the scan is partly missing and not missing as a whole.
  const child = { ...region, geometricError: 50, content: { uri: "inner.json" } };
  const root = { ...region, geometricError: 100, refine: "ADD", children: [child] };
  vi.spyOn(globalThis, "fetch").mockImplementation(async (...args) => {
    const url = String(args[0] instanceof Request ? args[0].url : args[0]);
    if (!url.startsWith(origin)) return fetchAny(...args);
    return url.endsWith("tileset.json") ? Response.json({ asset: {}, root }) : new Response("", { status: 404 });
  });
  // Has to precede attaching, as the scan would otherwise count as refused.
  AppServices.mapLayerFormatRegistry.servers.allow(origin);
  viewport.displayStyle.attachRealityModel({ tilesetUrl: `${origin}/tileset.json`, name: "Yard" });
  await render(<MapPanel />, { wrapper: ThemeProvider });
  // The hint must appear without any further action, through the subscription to loaded tile
  // children.
  await expect.element(page.getByRole("listitem").filter({ hasText: "partlyMissing" })).toBeVisible();
  vi.restoreAllMocks();
  await close();
});
