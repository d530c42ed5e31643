/*
 * Draws maps in a real viewport and reads its pixels, its picked hits or the calls it makes, to
 * check that imagery, terrain and ground work together. One app and one connection serve all
 * tests. Each test gets a new view from `beforeEach`, changes it if need be, and then makes its
 * viewport with `show` or `open`. Pictures come from a local map server, and most checks of
 * position go through `measureMark`.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { BaseMapLayerSettings, ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { createMapLayerFormat } from "#frontend/maps/imagery/ImageryMapLayerFormat.ts";
import { TileUrlImageryProvider } from "#frontend/maps/imagery/TileUrlImageryProvider.ts";
import { realityServices } from "#frontend/maps/reality/realityServices.ts";
import { reloadMissingTerrain } from "#frontend/maps/reloadMissingTerrain.ts";
import { MapTileTree } from "#frontend/maps/tree/MapTileTree.ts";
import { SceneUpdates } from "#frontend/tiles/SceneUpdates.ts";
import { HitSource } from "#frontend/tools/input/HitDetail.ts";
import { LocateOptions } from "#frontend/tools/locate/LocateOptions.ts";
import { MapTileTreeScaleRangeVisibility } from "#frontend/view/mapServices.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { mapServerOrigin } from "#testing/mapServerOrigin.ts";

/**
 * The origin of the site's coordinates. Its height returns as `groundBias` in `beforeEach`, which
 * brings the ground to z = 0.
 */
const place = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });
const parent = document.createElement("div");
let varnix: BlankConnection;
let view: SpatialViewState;
let viewport: ScreenViewport;

/**
 * The path is also the layer's name, which the test of clicks compares. Without `subLayer` the
 * property is left out altogether.
 */
const createLayer = (formatId: string, path: string, subLayer?: string) =>
  new ImageMapLayerSettings({
    ...{ formatId, name: path, url: `${mapServerOrigin}/maps/${path}` },
    ...(subLayer && { subLayers: [{ name: subLayer, visible: true }] }),
  });
const tiles = createLayer("TileURL", "tiles");
const corners = createLayer("WMS", "wms", "corners");

beforeAll(async () => {
  await VarnixApp.startup();
  Object.assign(parent.style, { width: "500px", height: "400px", position: "relative" });
  document.body.append(parent);
  const ecefLocation = EcefLocation.createFromCartographicOrigin(place).toJSON();
  varnix = BlankConnection.create({ name: "site", ecefLocation });
});
afterAll(async () => {
  await VarnixApp.shutdown();
  parent.remove();
});

// Looks straight down on 30 by 24 metres around the origin, so that the mark comes to lie in the
// middle.
beforeEach(async () => {
  const range = new Range3d(-15, -12, 0, 15, 12, 10);
  const rotation = StandardView.getStandardRotation(StandardViewId.Top);
  view = SpatialViewState.createBlank(varnix, range.low, range.diagonal(), rotation);
  view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("backgroundMap", true);
  view.displayStyle.changeBackgroundMapProps({ groundBias: 520 });
  // Unset before the first test, and afterwards the viewport of the test before. It has to go
  // before another one is made in the same `parent`.
  if (viewport) VarnixApp.viewManager.dropViewport(viewport);
});

/**
 * Waits until all tiles are there, so it suits only servers that answer every request; otherwise
 * use `open`.
 */
async function show(...layers: ImageMapLayerSettings[]): Promise<void> {
  open(...layers);
  await viewport.waitForSceneCompletion();
}

function open(...layers: ImageMapLayerSettings[]): void {
  // White ground can't be mistaken for the red mark, because `measureMark` passes over pixels with
  // much green.
  const imagery = new MapImagerySettings(ColorDef.white);
  imagery.backgroundLayers.push(...layers);
  view.displayStyle.settings.mapImagery = imagery;
  viewport = ScreenViewport.create(parent, view);
  VarnixApp.viewManager.addViewport(viewport);
}

/** Returns how far the red mark in the middle of the view is from the corner of the building, in pixels. */
function measureMark(): number {
  // Without an image there are no pixels to go through, and the result is infinite, as it is
  // without a mark.
  const { data, width, height } = viewport.readImageBuffer() ?? { data: [], width: 0, height: 0 };
  const corner = viewport.worldToView({ x: 0, y: 0, z: 0 });
  let [sumX, sumY, count] = [0, 0, 0];
  for (let y = 0; y < height; y++)
    for (let x = 0; x < width; x++) {
      const at = 4 * (y * width + x);
      // Takes only pixels near the corner, with at least 150 of red and at most 110 of green, so
      // that red elsewhere in the picture doesn't shift the mean.
      if (Math.hypot(x - corner.x, y - corner.y) > 30 || data[at] < 150 || data[at + 1] > 110) continue;
      // Adds half a pixel to get the middle of each: a mark in columns 249 and 250 has its centre
      // at (249.5 + 250.5) / 2 = 250.
      sumX += x + 0.5;
      sumY += y + 0.5;
      count++;
    }
  // Infinity fails every upper limit, so a missing mark never passes for one in the right place.
  return count === 0 ? Number.POSITIVE_INFINITY : Math.hypot(sumX / count - corner.x, sumY / count - corner.y);
}

test.each([
  ["globe", GlobeMode.Ellipsoid, 520],
  ["plane", GlobeMode.Plane, 0],
])("pictures lie where they belong on the %s", async (_, globeMode, groundBias) => {
  view.displayStyle.changeBackgroundMapProps({ globeMode, groundBias });
  await show(tiles);
  expect(measureMark()).toBeLessThan(1.5);
  const layer = { index: 0, isOverlay: false };
  expect(viewport.getMapLayerScaleRangeVisibility(layer)).toBe(MapTileTreeScaleRangeVisibility.Visible);
});

test("a frame that comes while tiles are loaded shows none that are gone", async () => {
  await show(tiles);
  const changeScene = vi.spyOn(viewport.target, "changeScene");
  // Pretends that one tile is still on its way, however fast the server was.
  const countRequests = vi.spyOn(AppServices.tileAdmin, "getNumRequestsForUser").mockReturnValue(1);
  new SceneUpdates().notify([viewport], false);
  // The count may be asked for only after `notify` has returned, so the pretence has to last until
  // then.
  await vi.waitUntil(() => countRequests.mock.calls.length > 0);
  countRequests.mockRestore();
  viewport.renderFrame();
  // The first frame has to leave the target's scene as it is. Once the decorations are invalid,
  // the next one sets it, and just once.
  expect(changeScene).not.toHaveBeenCalled();
  viewport.invalidateDecorations();
  viewport.renderFrame();
  expect(changeScene).toHaveBeenCalledOnce();
});

test("a click names the layer that is seen, wherever it has moved", async () => {
  await show(tiles, corners);
  // Returns whether the layer seen at the origin is the base, its index and its name; `undefined`
  // if nothing is hit. It waits first, because each change of the style may need other tiles.
  const getLayer = async () => {
    await viewport.waitForSceneCompletion();
    const options = Object.assign(new LocateOptions(), { allowDecorations: true, hitSource: HitSource.DataPoint });
    const { picker } = VarnixApp.locateManager;
    if (picker.doPick(viewport, { x: 0, y: 0, z: 0 }, 1, options) === 0) return undefined;
    const [hit] = picker.getHitList(true).hits;
    expect(hit?.isMapHit).toBe(true);
    const [layer] = hit ? view.mapLayerFromHit(hit) : [];
    return layer && [layer.isBaseLayer, layer.index?.index, layer.settings.name];
  };
  const { displayStyle: style } = view;
  expect(await getLayer()).toEqual([false, 1, "wms"]);
  // The list is now wms, tiles, so "tiles" is on top at index 1. Hiding it uncovers "wms" at index
  // 0.
  style.moveMapLayerToIndex(1, 0, false);
  expect(await getLayer()).toEqual([false, 1, "tiles"]);
  style.changeMapLayerProps({ visible: false }, { index: 1, isOverlay: false });
  expect(await getLayer()).toEqual([false, 0, "wms"]);
  style.backgroundMapBase = BaseMapLayerSettings.fromJSON(tiles.toJSON());
  // Removes "wms". The hidden "tiles" layer moves to index 0 and isn't hit, which leaves the base,
  // and a base has no index. The last step removes that hidden layer too and makes the base a mere
  // colour.
  style.detachMapLayerByIndex({ index: 0, isOverlay: false });
  expect(await getLayer()).toEqual([true, undefined, "tiles"]);
  style.backgroundMapBase = ColorDef.white;
  style.detachMapLayerByIndex({ index: 0, isOverlay: false });
  expect(await getLayer()).toBeUndefined();
});

test("the ground's own colour isn't seen between pictures", async () => {
  class PlainPictures extends TileUrlImageryProvider {
    /**
     * Every tile is plain black, so anything brighter in the image must come from the ground
     * beneath.
     */
    override async loadTile(): Promise<ImageBitmap> {
      const canvas = new OffscreenCanvas(8, 8);
      canvas.getContext("2d")?.fillRect(0, 0, 8, 8);
      return canvas.transferToImageBitmap();
    }
  }
  const createImageryProvider = (settings: ImageMapLayerSettings) => new PlainPictures(settings);
  VarnixApp.mapLayerFormatRegistry.register(createMapLayerFormat({ formatId: "Plain", createImageryProvider }));
  view.setExtents({ x: 2000, y: 1600, z: 10 });
  // Askew, so that the borders of tiles run through pixels.
  view.setRotationAboutPoint(Matrix3d.createRotationAroundAxisIndex(2, Angle.createDegrees(10)));
  // Waits for multisampled buffers, since with them a pixel on the border of two tiles can mix in
  // what lies behind.
  const smooth = vi.spyOn(WebGL2RenderingContext.prototype, "renderbufferStorageMultisample");
  await show(createLayer("Plain", "tiles"));
  await vi.waitUntil(() => smooth.mock.calls.length > 0, { timeout: 60_000 });
  smooth.mockRestore();
  // The substitute is one bright value, so the test fails if no image can be read.
  const { data } = viewport.readImageBuffer() ?? { data: Uint8Array.of(255) };
  // Skips every fourth value, the opacity, which is high in any covered pixel. Up to 5 of 255 is
  // allowed for rounding.
  expect(data.filter((part, i) => i % 4 !== 3 && part > 5)).toHaveLength(0);
});

test("ground without pictures takes another colour at once", async () => {
  await show();
  for (const color of [ColorDef.red, ColorDef.green]) {
    view.displayStyle.backgroundMapBase = color;
    await viewport.waitForSceneCompletion();
    const { r, g, b } = color.colors;
    // The first pixel is enough, as the ground has one colour. Without an image the list is empty
    // and the check fails.
    expect([...(viewport.readImageBuffer()?.data.subarray(0, 3) ?? [])]).toEqual([r, g, b]);
  }
});

test("a service whose layers are all hidden shows none of them", async () => {
  await show(createLayer("WMTS", "wmts", "marks"));
  // Makes sure that the mark was there, or its absence below would prove nothing.
  expect(measureMark()).toBeLessThan(1.5);
  const subLayers = [{ name: "marks", visible: false }];
  view.displayStyle.changeMapLayerProps({ subLayers }, { index: 0, isOverlay: false });
  await viewport.waitForSceneCompletion();
  expect(measureMark()).toBe(Number.POSITIVE_INFINITY);
});

test("terrain whose key comes late is shown without being asked for anew", async () => {
  view.displayStyle.changeBackgroundMapProps({ applyTerrain: true });
  await show(tiles);
  // Looks up the tree at each call, since the reload may put another in its place. `undefined`
  // would fail both checks.
  const getHeight = () => {
    const tree = viewport.mapTileTreeRefs[0].treeOwner.tileTree;
    return tree instanceof MapTileTree ? tree.getLoadedHeight(place.longitude, place.latitude) : undefined;
  };
  expect(getHeight()).toBe(0);
  // The address and the key both have to be set before the reload: without either, the lookup of
  // an asset gives an empty answer and no terrain.
  realityServices.orreryUrl = `${mapServerOrigin}/maps/terrain`;
  VarnixApp.tileAdmin.orreryIonKey = "key";
  reloadMissingTerrain();
  await viewport.waitForSceneCompletion();
  expect(getHeight()).toBeCloseTo(520, 0);
});

test("a picture is seen as soon as it is there, whatever else is on its way", async () => {
  const scheme = new WebMercatorTilingScheme();
  // Answers only for the tile that holds the place, at each level; the other requests stay open
  // for ever.
  class HalfDeadServer extends TileUrlImageryProvider {
    override loadTile(row: number, column: number, level: number) {
      const { x, y } = scheme.cartographicToFraction(place.latitude, place.longitude);
      // Scales the place's fraction of the map to tiles: x is about 0.532, so at level 3 the
      // column is floor(0.532 * 8) = 4.
      const hasMark = column === Math.floor(x * 2 ** level) && row === Math.floor(y * 2 ** level);
      return hasMark ? super.loadTile(row, column, level) : new Promise<undefined>(() => {});
    }
  }
  const createImageryProvider = (settings: ImageMapLayerSettings) => new HalfDeadServer(settings);
  VarnixApp.mapLayerFormatRegistry.register(createMapLayerFormat({ formatId: "HalfDead", createImageryProvider }));
  // `show` would wait for tiles that never come, so the mark is polled for instead.
  open(createLayer("HalfDead", "tiles"));
  await expect.poll(measureMark, { timeout: 60_000 }).toBeLessThan(10);
});
