/*
 * Runs the map layer formats in a browser, mostly against a map server for tests. Providers come
 * from one shared registry, as they do in the app, and are initialized before they are asked for
 * anything. The central check loads the tile that holds a known place and measures how far the
 * drawn mark is from where Web Mercator puts it. Other tests cover reading capabilities, hiding
 * sublayers, asking what is at a place, the limits of tiles, and what a server is reported to be.
 */
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { type ImageMapLayerProps, ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { ImageSource } from "#common/render/ImageSource.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { NotificationManager } from "#frontend/services/NotificationManager.ts";
import type { MapLayerFeatureInfo } from "#frontend/view/mapServices.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { mapServerOrigin as origin } from "#testing/mapServerOrigin.ts";
import { ArcGISTileMap } from "./arcgis/ArcGISTileMap.ts";
import { ArcGisUtilities } from "./arcgis/ArcGisUtilities.ts";
import { getServiceDirectorySources } from "./arcgis/findArcGisSources.ts";
import { MapLayerFormatRegistry } from "./MapLayerFormatRegistry.ts";
import type { MapLayerImageryProvider } from "./MapLayerImageryProvider.ts";
import { MapLayerSourceStatus } from "./MapLayerSource.ts";
import { rangeFromJSON, WmsCapabilities } from "./ogc/WmsCapabilities.ts";
import { TileMatrixSet } from "./ogc/WmtsCapabilities.ts";
import { registerImageryFormats } from "./registerImageryFormats.ts";

const registry = new MapLayerFormatRegistry();

beforeAll(() => {
  registerImageryFormats(registry);
  const localization = new EmptyLocalization();
  const notifications = new NotificationManager(localization);
  AppServices.set({ mapLayerFormatRegistry: registry, localization, notifications });
});
afterAll(() => AppServices.clear());

async function open(formatId: string, path: string, props: ImageMapLayerProps = {}): Promise<MapLayerImageryProvider> {
  const url = `${origin}/maps/${path}`;
  // The given properties are spread last, so a test can replace the address or name as well as add
  // sublayers.
  const provider = registry.createImageryProvider(
    new ImageMapLayerSettings({ formatId, url, name: "Marks", ...props }),
  );
  if (!provider) throw new Error(`The format "${formatId}" is unknown`);
  // Tests get the provider with its metadata loaded, and a failure to load it fails the test here.
  await provider.initialize();
  return provider;
}

/** The corner of the building, which all services show as a red square of five pixels. */
const corner = { longitude: 11.58, latitude: 48.14 };

/**
 * Returns the tile that holds the corner and the corner's place in it, for tiles of 256 pixels. At
 * level 1 the map is two tiles wide: x is 1.064 and y 0.694, so the corner is in column 1 and row
 * 0, about 16.5 pixels from the left and 177.7 from the top.
 */
function findTile(level: number): { row: number; column: number; x: number; y: number } {
  const sine = Math.sin((corner.latitude * Math.PI) / 180);
  const x = (corner.longitude / 360 + 0.5) * 2 ** level;
  const y = (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * 2 ** level;
  return { column: Math.floor(x), row: Math.floor(y), x: (x % 1) * 256, y: (y % 1) * 256 };
}

/** Returns how far a mark of a colour is from where it should be, in pixels. */
async function measure(provider: MapLayerImageryProvider, level: number, color: readonly number[]): Promise<number> {
  const { row, column, x, y } = findTile(level);
  const picture = await provider.loadTile(row, column, level);
  // A missing tile counts as infinitely far off, so that the comparison fails and names the level.
  if (!picture) return Number.POSITIVE_INFINITY;
  const isEncoded = picture instanceof ImageSource;
  // Some providers return the encoded file, others a picture that is drawn already. Both end up on
  // the canvas, where pixels can be read.
  const bitmap = isEncoded ? await createImageBitmap(new Blob([picture.data])) : picture;
  const context = new OffscreenCanvas(256, 256).getContext("2d");
  context?.drawImage(bitmap, 0, 0);
  const pixels = context?.getImageData(0, 0, 256, 256).data ?? [];
  const found = { x: 0, y: 0, count: 0 };
  for (let i = 0; i < pixels.length; i += 4) {
    // Each pixel takes four bytes: index 1028 is pixel 257, which is at left 1 and top 1.
    const [left, top] = [(i / 4) % 256, Math.floor(i / 4 / 256)];
    // Only pixels near the expected place count, lest another mark of the same colour shift the
    // mean. A mark that is wholly outside this circle is not found.
    const isNear = Math.hypot(left - x, top - y) < 8;
    // A small difference in each channel is let pass. Alpha isn't compared, as the colours have
    // three channels.
    if (!isNear || !color.every((value, channel) => Math.abs(pixels[i + channel] - value) < 3)) continue;
    // Half a pixel is added to get the pixel's centre. A square over columns 14 to 18 then has its
    // middle at 16.5, not 16.
    found.x += left + 0.5;
    found.y += top + 0.5;
    found.count++;
  }
  return found.count === 0
    ? Number.POSITIVE_INFINITY
    : Math.hypot(found.x / found.count - x, found.y / found.count - y);
}

const red = [200, 30, 30];
const blue = [20, 60, 200];
const subLayer = (name: string) => ({ subLayers: [{ name, visible: true }] });

describe("marks lie where they are", () => {
  test.each([
    ["TileURL", "tiles", {}, red],
    ["WMS", "wms", subLayer("corners"), red],
    ["WMTS", "wmts", subLayer("marks"), red],
    ["WMTS", "wmts", subLayer("near"), red],
    ["ArcGIS", "arcgis/rest/services/World/MapServer", {}, red],
    ["ArcGIS", "arcgis/rest/services/Drawn/MapServer", {}, red],
    // Its only system has other rows than the map. At these levels the well lies less than a pixel from the corner.
    ["WMS", "wms", subLayer("wells"), blue],
  ])("%s, %s %j", async (formatId, path, props, color) => {
    const provider = await open(formatId, path, props);
    // Distances in pixels double with each level, so the gap between well and corner is 8192 times
    // as wide at level 18 as at level 5. That is why the well is measured at coarse levels alone.
    for (const level of color === blue ? [1, 5] : [1, 5, 18])
      expect(await measure(provider, level, color), `level ${level}`).toBeLessThan(1);
  });
});

test("the tiles of a WMTS are found by their scale: sets may begin at a finer level, and list the finest first", () => {
  // The first matrix is "b", with half the scale of "a", so the finer one is listed first. In Web
  // Mercator with tiles of 256 pixels, level 0 has a scale of about 559082264; a sixteenth of it
  // is level 4 and half of that level 5.
  const matrices = [17471320.75, 34942641.5].map(
    (scale, i) =>
      `<TileMatrix><Identifier>${"ba"[i]}</Identifier><ScaleDenominator>${scale}</ScaleDenominator></TileMatrix>`,
  );
  const xml = `<TileMatrixSet><Identifier>fine</Identifier><SupportedCRS>EPSG:3857</SupportedCRS>${matrices.join("")}</TileMatrixSet>`;
  const set = new TileMatrixSet(new DOMParser().parseFromString(xml, "application/xml").documentElement);
  // Going by position in the list would give level 0 a matrix, though the set has none for it.
  expect([0, 4, 5].map((level) => set.findMatrix(level)?.identifier)).toEqual([undefined, "a", "b"]);
});

test.each([
  ["1.3", { crs: "EPSG:4326", extent: [48, 11, 49, 12] }],
  ["1.1", { srs: "EPSG:4326", extent: [11, 48, 12, 49] }],
])("a WMS %s says where a layer lies", (_, box) => {
  // Both boxes describe the same area. The key `crs` marks the one with latitude first, whose
  // pairs are swapped; `srs` leaves the order as it is. So both give west 11 and south 48.
  const range = rangeFromJSON({ BoundingBox: [box] });
  expect(range && [range.west, range.south].map((angle) => Math.round((angle * 180) / Math.PI))).toEqual([11, 48]);
});

test.each([
  [["image/jpeg", "image/png; mode=24bit", "image/png"], "image/png"],
  [["image/jpeg", "image/png; mode=8bit"], "image/png; mode=8bit"],
  [["image/tiff", "image/jpeg"], "image/jpeg"],
])("of %j, a WMS is asked for %s", (formats, expected) => {
  // Plain PNG wins even when listed last, then PNG with parameters, then JPEG. The order in which
  // the server lists them matters only within one kind.
  expect(new WmsCapabilities("1.3.0", undefined, [], formats).pictureFormat).toBe(expected);
});

test("people can hide a layer of a WMS whose groups are layers themselves", async () => {
  const group = { Title: "Sites", Layer: [{ Name: "bridges" }] };
  const { subLayers } = new ImageMapLayerSettings({
    ...{ formatId: "WMS", url: origin, name: "Marks" },
    subLayers: new WmsCapabilities("1.3.0", { Name: "all", Layer: [group, { Name: "roads" }] }).getSubLayers(),
  });
  // Parents come before their children. "all" has a name and children, so it begins hidden;
  // "Sites" has no name to be drawn by, so it is an empty name here and stays visible.
  expect(subLayers.map(({ name, visible }) => [name, visible])).toEqual([
    ["all", false],
    ["", true],
    ["bridges", true],
    ["roads", true],
  ]);
  // This hides the group without a name and leaves "bridges" itself visible.
  const withoutGroup = subLayers.map((layer) => ({ ...layer.toJSON(), visible: layer.visible && layer.name !== "" }));
  const settings = new ImageMapLayerSettings({ formatId: "WMS", url: origin, subLayers: withoutGroup });
  const address = await registry.createImageryProvider(settings)?.constructUrl(0, 0, 0);
  // "bridges" is left out because its group is hidden, yet "roads" is drawn although "all" above
  // it is hidden too. A hidden group that is itself a layer must not hide what it holds.
  expect(new URL(address ?? "").searchParams.get("LAYERS")).toBe("roads");
});

test("a WMS answers what is at a place, and no markup of it harms the page", async () => {
  const provider = await open("WMS", "wms", subLayer("corners"));
  expect(provider.supportsMapFeatureInfo).toBe(true);
  const { row, column } = findTile(18);
  const place = Cartographic.fromDegrees(corner);
  const found: MapLayerFeatureInfo[] = [];
  await provider.getFeatureInfo(found, { level: 18, row, column }, place);
  // Anything but an element gives `false` here and fails the comparison.
  expect(found.map(({ subLayerInfos }) => subLayerInfos instanceof HTMLElement && subLayerInfos.textContent)).toEqual([
    "Corner 1",
  ]);
  const strings: string[] = [];
  await provider.getToolTip(strings, { level: 18, row, column }, place);
  // The tooltip is markup rather than plain text, so the bold tag is expected to survive.
  expect(strings).toEqual(["<b>Corner 1</b>"]);
});

test("a map service has only the tiles of its tile map, and more when that can't be had", async () => {
  const path = "arcgis/rest/services/World/MapServer";
  const provider = await open("ArcGIS", path);
  const far = { level: 14, column: 0, row: 0 };
  const { row, column } = findTile(14);
  const count = async (quad: QuadId) => (await provider.getChildIds(quad)).length;
  // At the building all four children exist. The tile in the north-west corner of the map has
  // none.
  expect([await count({ level: 14, column, row }), await count(far)]).toEqual([4, 0]);
  // Each request of this tile map is made to fail with status 503. Its tiles then count as
  // available, since refusing them would leave the map empty for want of an answer.
  const failing = new ArcGISTileMap(`${origin}/maps/${path}`, (url) => fetch(`${url}&status=503`));
  expect(await failing.getChildrenAvailability([far])).toEqual([true]);
  // This has to follow the request above: it shows that the failure was not stored as an answer
  // for the tile.
  expect(failing.collectTilesMissingFromCache([far])).toEqual([far]);
});

test("a map service answers what is at a place", async () => {
  const provider = await open("ArcGIS", "arcgis/rest/services/Drawn/MapServer");
  const { row, column } = findTile(18);
  const strings: string[] = [];
  await provider.getToolTip(strings, { level: 18, row, column }, Cartographic.fromDegrees(corner));
  // Here the answer is made of a field's name and value, unlike the markup of a WMS.
  expect(strings).toEqual(["name: Corner 1"]);
});

test("lists the services of a server with its folders", async () => {
  const sources = await getServiceDirectorySources(`${origin}/maps/arcgis/rest/services`);
  const path = `${origin}/maps/arcgis/rest/services`;
  // Services in folders come before those at the root. The common start of the addresses is cut
  // off, as it depends on where the test server runs.
  expect(sources.map(({ url }) => url.replace(path, ""))).toEqual([
    "/Secured/World/MapServer",
    "/Secured/Drawn/MapServer",
    "/World/MapServer",
    "/Drawn/MapServer",
  ]);
});

test("levels follow scales", () => {
  const [first, second] = ArcGisUtilities.computeZoomLevelsScales(0, 1, 0, 256).map(({ scale }) => scale);
  expect(first / second).toBeCloseTo(2);
  expect(ArcGisUtilities.getZoomLevelsScales(20, 256, 0, 0)).toEqual({});
  // A limit coarser than level 0 gives level 0, and a limit equal to the scale of level 1 gives
  // level 1.
  expect(ArcGisUtilities.getZoomLevelsScales(20, 256, first * 2, second)).toEqual({ minLod: 0, maxLod: 1 });
  // The limit is 1 below the scale of level 1, less than the 2 passed last, so level 1 still
  // counts. Without the other limit there is no `maxLod`.
  expect(ArcGisUtilities.getZoomLevelsScales(20, 256, second - 1, undefined, 2)).toEqual({ minLod: 1 });
});

// Sublayer names are expected for valid sources alone. The two empty names of the WMS are groups.
// A 401 without a user asks for credentials, whereas a 404 or an answer of the wrong kind makes
// the address invalid.
test.each([
  ["ArcGIS", "arcgis/rest/services/World/MapServer", MapLayerSourceStatus.Valid, ["Marks"]],
  ["ArcGIS", "arcgis/REST/services/Marks/featureserver", MapLayerSourceStatus.IncompatibleFormat, undefined],
  ["ArcGIS", "World/MapServer", MapLayerSourceStatus.InvalidUrl, undefined],
  ["ArcGIS", "arcgis/rest/services/Secured/World/MapServer", MapLayerSourceStatus.RequireAuth, undefined],
  ["WMS", "wms", MapLayerSourceStatus.Valid, ["", "", "corners", "trees", "wells"]],
  ["WMTS", "wmts", MapLayerSourceStatus.Valid, ["marks", "near"]],
  ["WMS", "wmts", MapLayerSourceStatus.InvalidUrl, undefined],
  ["WMTS", "wmts?status=404", MapLayerSourceStatus.InvalidUrl, undefined],
  ["WMS", "wms?status=401", MapLayerSourceStatus.RequireAuth, undefined],
  ["TileURL", "tiles", MapLayerSourceStatus.InvalidUrl, undefined],
])("asks %s at %s what it is", async (formatId, path, status, names) => {
  const answer = await registry.validateSource(formatId, `${origin}/maps/${path}`);
  expect([answer.status, answer.subLayers?.map(({ name }) => name)]).toEqual([status, names]);
});

test("a layer that ends at a level's limits has only the tiles within", async () => {
  const provider = await open("WMTS", "wmts", subLayer("near"));
  const { row, column } = findTile(10);
  const children = await provider.getChildIds({ level: 10, row, column });
  const child = findTile(11);
  // Of four possible children, the one that holds the corner remains. The parent is column 544 and
  // row 355, the child column 1089 and row 710: the right half and the upper one.
  expect(children).toEqual([{ level: 11, row: child.row, column: child.column }]);
});
