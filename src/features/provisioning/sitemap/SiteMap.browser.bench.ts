/*
 * Measures how long it takes to open a map with many pins and to hide and show them, next to the
 * same pins drawn with MapLibre GL alone. The records feed both sides: a function in place of the
 * network answers the site client with them, and the bare map gets them as GeoJSON. Each side
 * waits for the map's idle event, so drawing counts too.
 */
import { type GeoJSONSource, Map as MapControl } from "maplibre-gl";
import { test } from "vitest";
import { SiteClient } from "#clients/site/SiteClient.ts";
import type { PinRecord } from "#clients/site/siteRecords.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { SiteMap } from "./SiteMap.ts";
import "./GeoIndexingServiceMap.css";

/**
 * With both times at zero the counts decide how long a benchmark runs.
 */
const options = { iterations: 5, warmupIterations: 1, warmupTime: 0, time: 0 };

// Both show 10,000 pins in and around a town, near ones as bubbles with their number.

const center = { longitude: 11.58, latitude: 48.14 };
/**
 * Positions come from the index, so they are the same each time. Pin 1 lies (37 - 500) / 5000 =
 * -0.0926 degrees from the centre's longitude. As 1000 and 997 share no factor, no two pins
 * coincide.
 */
const records = Array.from(
  { length: 10_000 },
  (_, i): PinRecord => ({
    id: `pin ${i}`,
    formId: `${i}`,
    title: `Pin ${i}`,
    location: {
      longitude: center.longitude + (((i * 37) % 1000) - 500) / 5000,
      latitude: center.latitude + (((i * 91) % 997) - 500) / 8000,
    },
    assignedTo: "",
    priority: "",
    status: "",
    dueDate: "",
    isSynced: true,
    isClosed: false,
  }),
);

/** The map service: it knows one layer. */
async function send(_service: string, path: string): Promise<Response> {
  const name = path.split("/").at(-1);
  if (name === "boundary") {
    // The first corner comes again at the end to close the ring.
    const corners = [records[0], records[250], records[500], records[0]].map(({ location }) => location);
    return Response.json({ coordinates: corners });
  }
  // The second test hides and shows this layer by its id.
  if (name === "layers") return Response.json({ layers: [{ type: "symbol", layerId: "issues", name: "Issues" }] });
  return Response.json({ pins: records, photos: [] });
}

function createContainer(): HTMLElement {
  const container = document.body.appendChild(document.createElement("div"));
  container.className = "mapls-map-wrapper";
  container.style.cssText = "height: 700px; width: 1000px";
  return container;
}

async function createOurs(signal: AbortSignal): Promise<SiteMap> {
  const props = {
    site: new SiteClient(send),
    getImageUrl: () => "data:,",
    daxelId: "1",
    userId: "1",
    isOnline: () => true,
    getEvents: () => ({}),
  };
  const siteMap = await SiteMap.create(createContainer(), props, signal);
  // The layers come first, as an idle event before them would leave the pins out of the
  // measurement.
  await siteMap.loadLayers();
  await siteMap.map.control.once("idle");
  return siteMap;
}

async function createBare(): Promise<MapControl> {
  const features = records.map(
    ({ id, location }): GeoJSON.Feature => ({
      type: "Feature",
      properties: { id },
      geometry: { type: "Point", coordinates: [location.longitude, location.latitude] },
    }),
  );
  // Without fading, labels don't hold back the idle event.
  const map = new MapControl({
    container: createContainer(),
    center: [center.longitude, center.latitude],
    zoom: 11.5,
    fadeDuration: 0,
    style: {
      version: 8,
      sources: { pins: { type: "geojson", cluster: true, data: { type: "FeatureCollection", features } } },
      layers: [
        { id: "pins", type: "circle", source: "pins", paint: { "circle-radius": 12 } },
        {
          id: "counts",
          type: "symbol",
          source: "pins",
          layout: { "text-field": ["get", "point_count_abbreviated"], "text-allow-overlap": true },
        },
      ],
    },
  });
  await map.once("idle");
  return map;
}

test("open a map with 10,000 pins", async ({ bench }) => {
  await bench("ours", async () => {
    // Removing the map is part of the timed run on both sides.
    const controller = new AbortController();
    const { map } = await createOurs(controller.signal);
    map.control.getContainer().remove();
    controller.abort();
  }).run(options);
  await bench("peer: the bare library", async () => {
    const map = await createBare();
    map.getContainer().remove();
    map.remove();
  }).run(options);
});

test("hide and show 10,000 pins", async ({ bench }) => {
  const controller = new AbortController();
  const { layers, map } = await createOurs(controller.signal);
  let isVisible = true;
  await bench("ours", async () => {
    // Each run flips this, so hiding and showing take turns.
    isVisible = !isVisible;
    layers.setVisible("issues", isVisible);
    await map.control.once("idle");
  }).run(options);
  const bare = await createBare();
  const { data } = bare.getStyle().sources.pins as { readonly data: GeoJSON.FeatureCollection };
  const source = expectDefined(bare.getSource<GeoJSONSource>("pins"));
  await bench("peer: the bare library", async () => {
    isVisible = !isVisible;
    // The bare map hides its pins by giving up their data, so showing them builds the clusters
    // again.
    void source.setData(isVisible ? data : { type: "FeatureCollection", features: [] });
    await bare.once("idle");
  }).run(options);
  bare.remove();
  controller.abort();
});
