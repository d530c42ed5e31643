/*
 * Runs the providers for ArcGIS feature services, ArcGIS map services and OGC API features against
 * the test map server, and compares their pictures and feature answers with known positions. The
 * positions turn on `corner`: `findTile` works out which tile holds it and at which pixel, `open`
 * prepares an ArcGIS provider for one layer and answer format, and `draw` turns a tile into RGBA
 * bytes. The tests then look at the alpha values near that pixel, or click on the corner through
 * `getFeatureInfo`. The shared `registry` is filled and put into `AppServices` before the first
 * test.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { ArcGisFeatureFormat } from "#features/maps/readers/ArcGisFeatureResponse.ts";
import type { MapSubLayerFeatureInfo } from "#features/maps/readers/toFeatureInfo.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { MapLayerSourceStatus } from "#frontend/maps/imagery/MapLayerSource.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";
import { ArcGisFeatureMapLayerFormat, ArcGisFeatureProvider } from "./ArcGisFeatureProvider.ts";
import { ArcGisMapServiceFormat } from "./ArcGisMapServiceProvider.ts";
import { OgcApiFeaturesProvider } from "./OgcApiFeaturesProvider.ts";

const url = `${mapServerOrigin}/maps/arcgis/rest/services/Marks/FeatureServer`;
const registry = new MapLayerFormatRegistry();
beforeAll(() => {
  registry.register(ArcGisFeatureMapLayerFormat);
  AppServices.set({ mapLayerFormatRegistry: registry });
});
afterAll(() => AppServices.clear());

const corner = { longitude: 11.58, latitude: 48.14 };

async function open(id: number, format: ArcGisFeatureFormat): Promise<ArcGisFeatureProvider> {
  const subLayers = [{ id, name: "layer", visible: true }];
  const provider = new ArcGisFeatureProvider(new ImageMapLayerSettings({ formatId: "ArcGISFeature", url, subLayers }));
  await provider.initialize();
  // Set after `initialize`, so nothing assigned there can replace the format under test.
  provider.format = format;
  return provider;
}

/**
 * Projects `corner` to Web Mercator and splits the result into a tile and a pixel within it. At
 * level 1, x is (11.58 / 360 + 0.5) * 2 = 1.064, which gives column 1 and pixel 16.5; y is 0.694,
 * which gives row 0 and pixel 177.7.
 */
function findTile(level: number) {
  const sine = Math.sin((corner.latitude * Math.PI) / 180);
  const x = (corner.longitude / 360 + 0.5) * 2 ** level;
  const y = (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * 2 ** level;
  return { level, column: Math.floor(x), row: Math.floor(y), x: (x % 1) * 256, y: (y % 1) * 256 };
}

async function draw(provider: ArcGisFeatureProvider, level: number): Promise<Uint8ClampedArray> {
  const { row, column } = findTile(level);
  const picture = await provider.loadTile(row, column, level);
  const context = new OffscreenCanvas(256, 256).getContext("2d");
  // A provider may return no picture for a tile. Throwing here keeps that apart from a picture
  // that is merely transparent.
  if (!picture || !context) throw new Error("There is no picture");
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, 256, 256).data;
}

test.each(["json", "pbf"] as const)("marks of features lie where they are, from %s", async (format) => {
  const provider = await open(0, format);
  for (const level of [1, 5, 18]) {
    const { x, y } = findTile(level);
    const pixels = await draw(provider, level);
    const found = { x: 0, y: 0, weight: 0 };
    for (let i = 0; i < pixels.length; i += 4) {
      // A row has 256 pixels of 4 bytes, so `i / 1024` counts rows. The added 0.5 is the centre of
      // the pixel: byte 1028 is pixel 257, at 1.5, 1.5.
      const [left, top] = [((i / 4) % 256) + 0.5, Math.floor(i / 1024) + 0.5];
      // With its white edge, the mark is ten pixels wide.
      if (Math.hypot(left - x, top - y) > 9) continue;
      // Weighting by alpha gives the centre of the mark to a fraction of a pixel, as its soft
      // edges count less.
      found.x += left * pixels[i + 3];
      found.y += top * pixels[i + 3];
      found.weight += pixels[i + 3];
    }
    // If nothing was drawn near the place, `weight` is 0 and the distance is NaN, which fails the
    // comparison as well.
    const { weight } = found;
    expect(Math.hypot(found.x / weight - x, found.y / weight - y), `level ${level}`).toBeLessThan(1);
  }
});

test("both kinds of answers give the same picture and the same attributes", async () => {
  for (const id of [0, 1, 2, 3]) {
    const [json, pbf] = await Promise.all([open(id, "json"), open(id, "pbf")]);
    const [a, b] = await Promise.all([draw(json, 17), draw(pbf, 17)]);
    // Two empty pictures would also be equal, so one of them must show something.
    expect(a.some((value) => value > 0)).toBe(true);
    expect(
      a.findIndex((value, i) => value !== b[i]),
      `layer ${id}`,
    ).toBe(-1);
  }
  const infos = await Promise.all(
    (["json", "pbf"] as const).map(async (format) => {
      const provider = await open(0, format);
      const found: MapLayerFeatureInfo[] = [];
      // Keeps degrees as x and y, so that the returned points can be compared with `corner`
      // directly.
      const toSpatial = ({ longitudeDegrees, latitudeDegrees }: Cartographic) =>
        Point3d.create(longitudeDegrees, latitudeDegrees, 0);
      await provider.getFeatureInfo(found, findTile(18), Cartographic.fromDegrees(corner), { toSpatial });
      return found;
    }),
  );
  // Once both answers are known to be equal, the checks below need only the first.
  expect(infos[0]).toEqual(infos[1]);
  const [subLayer] = infos[0].flatMap(({ subLayerInfos }) => subLayerInfos as readonly MapSubLayerFeatureInfo[]);
  expect(subLayer).toMatchObject({ subLayerName: "Marks", displayFieldName: "name" });
  const [{ attributes, geometries }] = subLayer.features;
  expect(attributes.map(({ value }) => "value" in value && value.value)).toEqual([
    1,
    "Corner 1",
    "corner",
    expect.closeTo(520, 3),
    new Date(Date.UTC(2024, 4, 1, 12)),
  ]);
  const graphic = geometries?.[0].graphic;
  const point = graphic?.type === "pointstring" ? graphic.points[0] : undefined;
  // Five digits allow a difference of 0.000005 degrees, about half a metre on the ground.
  expect(point?.x).toBeCloseTo(corner.longitude, 5);
  expect(point?.y).toBeCloseTo(corner.latitude, 5);
});

test("more features than an answer may hold are asked for in parts", async () => {
  const provider = await open(3, "pbf");
  const pixels = await draw(provider, 16);
  // 1,600 stakes, ten metres apart, cover a square of 400 m.
  const { x, y } = findTile(16);
  // The world is 2 ** 16 tiles of 256 pixels wide at level 16, hence 2 ** 24. At this latitude a
  // pixel is about 1.59 m, so neighbouring stakes are some 6 pixels apart.
  const metresPerPixel = (40_075_016 * Math.cos((corner.latitude * Math.PI) / 180)) / 2 ** 24;
  let [missing, checked] = [0, 0];
  for (let east = -190; east <= 180; east += 10)
    for (let south = -180; south <= 190; south += 10) {
      const [left, top] = [Math.round(x + east / metresPerPixel), Math.round(y + south / metresPerPixel)];
      // Leaves out places off the tile or too near its edge. The corner is about 19 pixels from
      // the west edge, so a stake 190 m to the west, 119 pixels away, isn't checked.
      if (left < 2 || top < 2 || left > 253 || top > 253) continue;
      checked++;
      if (pixels[(top * 256 + left) * 4 + 3] === 0) missing++;
    }
  // Without this, a tile on which no place was checked would pass with nothing missing.
  expect(checked).toBeGreaterThan(300);
  expect(missing).toBe(0);
});

test("a map service is no feature service", async () => {
  const mapServer = url.replace("Marks/FeatureServer", "World/MapServer");
  const answers = await Promise.all(
    [url, mapServer].map((address) => registry.validateSource("ArcGISFeature", address)),
  );
  expect(answers.map(({ status }) => status)).toEqual([
    MapLayerSourceStatus.Valid,
    MapLayerSourceStatus.IncompatibleFormat,
  ]);
});

test("a map service tells which features its picture shows at a place", async () => {
  const drawn = url.replace("Marks/FeatureServer", "Drawn/MapServer");
  // With `children`, layer 0 becomes a group; without, spreading `undefined` adds no property at
  // all.
  const ask = async (children?: number[]) => {
    const subLayers = [
      { id: 0, name: "corner", ...(children && { children }) },
      { id: 1, name: "tree" },
    ];
    const settings = new ImageMapLayerSettings({ formatId: "ArcGIS", url: drawn, name: "Drawn", subLayers });
    const provider = ArcGisMapServiceFormat.createImageryProvider(settings);
    await provider?.initialize();
    const found: MapLayerFeatureInfo[] = [];
    const toSpatial = ({ longitudeDegrees: x, latitudeDegrees: y }: Cartographic) => Point3d.create(x, y);
    // Without a provider `found` would stay empty, just as the first question expects. The second
    // question needs an entry and so rules that out.
    await provider?.getFeatureInfo(found, findTile(18), Cartographic.fromDegrees(corner), { toSpatial });
    return found.flatMap(({ subLayerInfos }) => subLayerInfos as readonly MapSubLayerFeatureInfo[]);
  };
  // Only the visible layers of a group are asked.
  expect(await ask([1])).toEqual([]);
  const [{ subLayerName, features }] = await ask();
  const [{ attributes, geometries }] = features;
  // Turned into an object by name below, so that neither the order of the attributes nor further
  // ones matter.
  const texts = attributes.map(({ property, value }) => [property.name, isPrimitiveValue(value) && value.displayValue]);
  expect([subLayerName, Object.fromEntries(texts)]).toMatchObject(["corner", { name: "Corner 1" }]);
  const graphic = geometries?.[0].graphic;
  const [point] = graphic?.type === "pointstring" ? graphic.points : [];
  expect(point.distance(Point3d.create(corner.longitude, corner.latitude))).toBeLessThan(1e-6);
});

test("collections of features are loaded page by page, whole or for each tile", async () => {
  const settings = (id: string) =>
    new ImageMapLayerSettings({ formatId: "OgcApiFeatures", url: `${mapServerOrigin}/maps/ogc/collections/${id}` });
  /** `north` is in pixels. */
  const ask = async (provider: OgcApiFeaturesProvider, north = 0) => {
    const found: MapLayerFeatureInfo[] = [];
    // Moves the click by whole pixels of level 18, where the world is 2 ** 26 pixels wide. 16
    // pixels are about 0.000057 degrees, or 6.4 m.
    const latitude = corner.latitude + (north * 360 * Math.cos((corner.latitude * Math.PI) / 180)) / 2 ** 26;
    await provider.getFeatureInfo(found, findTile(18), Cartographic.fromDegrees({ ...corner, latitude }));
    const features = found.flatMap(({ subLayerInfos }) => subLayerInfos as readonly MapSubLayerFeatureInfo[]);
    return features.flatMap((layer) =>
      layer.features.map(({ attributes: [id] }) => "value" in id.value && id.value.value),
    );
  };
  // 1,600 stakes in pages of 250.
  const stakes = new OgcApiFeaturesProvider(settings("stakes"));
  await stakes.initialize();
  expect(await ask(stakes)).toEqual([821]);
  const { longitude, latitude } = Cartographic.fromDegrees(corner);
  expect(stakes.cartoRange?.containsXY(longitude, latitude)).toBe(true);
  // The stakes stand within 400 m.
  expect(stakes.cartoRange?.xLength()).toBeLessThan(0.0002);
  const marks = new OgcApiFeaturesProvider(settings("marks"));
  await marks.initialize();
  // The mark is at the tip of its pin.
  expect([await ask(marks, 16), await ask(marks, -16)]).toEqual([[1], []]);
  const found: MapLayerFeatureInfo[] = [];
  // People may choose another language than that of the browser.
  document.documentElement.lang = "ja";
  // Has to come after the change of language, as the expected text is written for "ja".
  await marks.getFeatureInfo(found, findTile(18), Cartographic.fromDegrees(corner));
  const { attributes } = (found[0].subLayerInfos as readonly MapSubLayerFeatureInfo[])[0].features[0];
  // The service writes it in milliseconds.
  const displayValue = new Date("2024-05-01T12:00Z").toLocaleString("ja", {
    dateStyle: "medium",
    timeStyle: "short",
  });
  const surveyed = { displayValue };
  expect(attributes.at(-1)).toMatchObject({ property: { displayLabel: "Surveyed" }, value: surveyed });
  const plots = new OgcApiFeaturesProvider(settings("plots"));
  await plots.initialize();
  expect(await ask(plots)).toEqual([1]);
  const whole = await plots.loadTile(findTile(17).row, findTile(17).column, 17);
  // The first picture came from the data held as a whole. Without `staticData` the same provider
  // has to load the features for the tile, and both ways must draw alike.
  Object.assign(plots, { staticData: undefined });
  const part = await plots.loadTile(findTile(17).row, findTile(17).column, 17);
  const [a, b] = [whole, part].map((picture) => {
    const context = new OffscreenCanvas(256, 256).getContext("2d");
    if (picture) context?.drawImage(picture, 0, 0);
    return context?.getImageData(0, 0, 256, 256).data ?? [];
  });
  // A missing picture leaves the canvas transparent, which fails here before the two are compared.
  expect(a.some((value) => value > 0)).toBe(true);
  expect(a).toEqual(b);
});
