/*
 * Checks which tiles of ground a viewport shows, with and without terrain, and how pictures for
 * layers are asked for and counted. Most tests go through openMap, which builds a blank project
 * with an off-screen viewport and returns a function that draws a frame and lists the map tiles
 * that are ready. A test moves the view, synchronizes the viewport, draws, and then examines the
 * tiles. All of them share the services set up before the first test. The terrain tests also point
 * the reality services at a MapServer, whose known ground gives the true heights. The last two
 * tests drive an ImageryMapTileTree directly.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { MapImagerySettings } from "#common/display/MapImagerySettings.ts";
import { TerrainHeightOriginMode } from "#common/display/TerrainSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { realityServices } from "#frontend/maps/reality/realityServices.ts";
import { startMaps, stopMaps } from "#frontend/maps/startMaps.ts";
import { TerrainHeights } from "#frontend/maps/terrain/terrainHeights.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TileGeometryCollector } from "#frontend/tiles/TileGeometryCollector.ts";
import { TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { OffScreenViewport } from "#frontend/viewport/OffScreenViewport.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { MapServer } from "#testing/MapServer.ts";
import { ImageryMapTileTree } from "./ImageryMapTileTree.ts";
import { MapTile } from "./MapTile.ts";

/**
 * The height matters as much as the place: openMap puts the origin of the project here, and the
 * terrain tests expect ground close to 520 m.
 */
const munich = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });

beforeAll(() => {
  const mapLayerFormatRegistry = new MapLayerFormatRegistry();
  AppServices.set({
    mapLayerFormatRegistry,
    renderSystem: new TestRenderSystem(),
    tileAdmin: new TileAdmin({ orreryIonKey: "key" }),
  });
  startMaps();
});
afterAll(() => {
  // The tile admin is reached through AppServices, so it has to shut down before they are cleared.
  AppServices.tileAdmin.onShutDown();
  AppServices.clear();
  stopMaps();
});

async function openMap(globeMode: GlobeMode = GlobeMode.Ellipsoid) {
  const ecefLocation = EcefLocation.createFromCartographicOrigin(munich).toJSON();
  const varnix = BlankConnection.create({ name: "site", ecefLocation });
  const view = SpatialViewState.createBlank(varnix, { x: 0, y: 0, z: 0 }, { x: 100, y: 100, z: 20 });
  view.displayStyle.viewFlags = view.displayStyle.viewFlags.with("backgroundMap", true);
  view.displayStyle.settings.mapImagery = new MapImagerySettings(ColorDef.white);
  // The project's origin lies 520 m above the ellipsoid, and the same bias lifts an ellipsoidal
  // ground up to it. A plane gets no bias.
  view.displayStyle.changeBackgroundMapProps({ groundBias: globeMode === GlobeMode.Plane ? 0 : 520, globeMode });
  const viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 800, 800) });
  // A reference adds nothing to a scene until its tree is loaded, so without this wait the first
  // draw could come back empty.
  await viewport.mapTileTreeRefs[0].treeOwner.loadTree();
  /** Draws a frame, and returns what it shows of the map. */
  const draw = (): MapTile[] => {
    const context = new SceneContext(viewport, AppServices.renderSystem, AppServices.tileAdmin);
    viewport.mapTileTreeRefs[0].addToScene(context);
    context.finish();
    // The tile admin may know nothing of the viewport yet, which counts as no tiles. Tiles of
    // other trees can be among the ready ones and are filtered out.
    const { ready = [] } = AppServices.tileAdmin.getTilesForUser(viewport) ?? {};
    return [...ready].filter((tile) => tile instanceof MapTile);
  };
  return { view, viewport, draw };
}

describe("the ground", () => {
  test.each([true, false])("is whole from 50 sides of the globe, with a camera: %s", async (isCameraOn) => {
    const { view, viewport, draw } = await openMap();
    if (isCameraOn) view.turnCameraOn();
    for (let side = 0; side < 50; side++) {
      // Equal steps of the sine spread the sides evenly over the sphere instead of crowding them
      // at the poles. Side 0 gives asin(0.98), about 78.5° north, and side 49 gives the same
      // latitude south.
      const latitude = Math.asin(1 - (2 * side + 1) / 50);
      // A turn of 2.4 radians per side keeps neighbours apart. The arc tangent brings the sum back
      // to -π to π: side 2 has 4.8, which becomes about -1.48.
      const longitude = Math.atan2(Math.sin(side * 2.4), Math.cos(side * 2.4));
      view.lookAtGlobalLocation(1.5e7, 0, { center: new Cartographic(longitude, latitude) });
      viewport.synchWithView();
      const tiles = draw();
      // Covering the globe with a great many small tiles would pass the check below, so their
      // number is limited too.
      expect(tiles.length).toBeLessThan(60);
      // 65° to all directions is what one sees from there, except for the rim.
      for (let i = 0; i < 60; i++) {
        // The square root spreads the places evenly over the disc: the first lies about 5.9° from
        // the centre and the last about 64.7°. The division by 180 belongs to the conversion to
        // radians.
        const [angle, distance] = [i * 2.4 + 0.1, (65 * Math.PI * Math.sqrt((i + 0.5) / 60)) / 180];
        const place = moveOnSphere(latitude, longitude, angle, distance);
        const covering = tiles.filter(({ rectangle }) => rectangle.containsXY(place.longitude, place.latitude));
        // No tile would be a hole in the ground, and two would mean that tiles overlap, such as a
        // parent drawn together with its child.
        expect(covering.length, `side ${side}, at ${place.longitudeDegrees}, ${place.latitudeDegrees}`).toBe(1);
      }
    }
  });
});

test("a long journey leaves no more tiles than its last place", async () => {
  const { view, viewport, draw } = await openMap();
  const { rootTile } = viewport.mapTileTreeRefs[0].treeOwner.tileTree ?? {};
  if (!(rootTile instanceof MapTile)) throw new Error("There is no map");
  // The sum starts at 1 for the tile itself, so a tile without children counts as 1. Tiles that
  // aren't shown at present are counted as well.
  const countTiles = (tile: Tile): number => (tile.children ?? []).reduce((sum, child) => sum + countTiles(child), 1);
  const visit = (longitude: number) => {
    view.lookAtGlobalLocation(1000, 0, { center: Cartographic.fromDegrees({ longitude, latitude: 40 }) });
    viewport.synchWithView();
    draw();
  };
  visit(0);
  const count = countTiles(rootTile);
  for (let i = 1; i < 30; i++) visit(i * 12);
  visit(0);
  // Shows that the journey really left tiles behind. Otherwise the limit after pruning would prove
  // nothing.
  expect(countTiles(rootTile)).toBeGreaterThan(3 * count);
  const shown = draw();
  // All tiles were used within the last ten minutes, so nothing in sight may go. The check
  // compares the tile objects themselves: a tile that was dropped and made anew would fail it.
  rootTile.pruneTiles(QoTimePoint.now().minus(QoDuration.fromSeconds(600)));
  expect(draw().every((tile) => shown.includes(tile))).toBe(true);
  // A moment in the future makes every use so far count as old. What remains may exceed the tiles
  // of the first visit by a fifth at most, and the next draw must still show ground.
  rootTile.pruneTiles(QoTimePoint.now().plus(QoDuration.fromSeconds(1)));
  expect(countTiles(rootTile)).toBeLessThanOrEqual(1.2 * count);
  expect(draw().length).toBeGreaterThan(0);
});

describe("terrain", () => {
  let server: MapServer;
  beforeAll(async () => {
    server = await MapServer.start();
    // The address is known once the server runs, so it can't be set earlier. It is removed again
    // afterwards, so that later tests don't turn to a server that has stopped.
    realityServices.orreryUrl = `${server.origin}/maps/terrain`;
  });
  afterAll(() => {
    delete realityServices.orreryUrl;
    server[Symbol.dispose]();
  });

  test("tells the height of the ground at a place, and around a project", async () => {
    const { getHeight } = MapServer.ground;
    const heights = new TerrainHeights();
    for (const [longitude, latitude] of [
      [11.58, 48.02],
      [11.7, 48.2],
      [11.2, 47.5],
    ]) {
      const height = await heights.getHeight(Cartographic.fromDegrees({ longitude, latitude }));
      // The place at longitude 11.2 is allowed to be 100 m off, the other two less than 1 m.
      expect(Math.abs(height - getHeight(longitude, latitude))).toBeLessThan(longitude === 11.2 ? 100 : 1);
    }
    // In Munich the sea would stand 46 m above the ellipsoid.
    expect(await heights.getHeight(munich, false)).toBeCloseTo(520 - 46, -1);
    // Rounding to metres and collecting into a set reduces any number of samples to one value. An
    // empty answer fails too, as its set would have no 520.
    expect(
      new Set((await heights.getHeights(Range2d.createXYXY(11.579, 48.139, 11.581, 48.141))).map(Math.round)),
    ).toEqual(new Set([520]));
  });

  test.each(Object.entries(TerrainHeightOriginMode))(
    "lies under the project, by its height origin %s",
    async (_, heightOriginMode) => {
      const { view } = await openMap();
      const { displayStyle: style } = view;
      style.changeBackgroundMapProps({ applyTerrain: true, terrainSettings: { heightOriginMode, heightOrigin: 2 } });
      // The bias is undefined until the height of the project's ground has been found out, and the
      // geometry read below depends on it.
      await vi.waitUntil(() => style.backgroundMapElevationBias !== undefined);
      const ground = style.getBackgroundMapGeometry()?.cartographicToDb(munich);
      // The model has its heights above the ellipsoid: measured from the sea, they are 46 m less.
      expect(ground?.z).toBeCloseTo(heightOriginMode === TerrainHeightOriginMode.Geoid ? 2 - 46 : 2, -1);
    },
  );

  test("is there for an eye just above a summit, with the heights of the ground also where tiles are missing", async () => {
    const { view, viewport, draw } = await openMap();
    view.turnCameraOn();
    view.displayStyle.changeBackgroundMapProps({ applyTerrain: true });
    // Applying terrain changes the id of the tree, so the reference now has another owner than the
    // one openMap waited for.
    await viewport.mapTileTreeRefs[0].treeOwner.loadTree();
    const { getHeight, summit } = MapServer.ground;
    const center = Cartographic.fromDegrees(summit);
    view.lookAtGlobalLocation(getHeight(summit.longitude, summit.latitude) + 30, 0, { center });
    viewport.synchWithView();
    let tiles: MapTile[] = [];
    await vi.waitUntil(
      () => {
        tiles = draw();
        AppServices.tileAdmin.process();
        // Having no requests isn't enough: that is also true before the first tile has been asked
        // for. Drawing finds out what is missing, and process() lets the requests go on, so both
        // belong in each round.
        return AppServices.tileAdmin.getNumRequestsForUser(viewport) === 0 && tiles.length > 0;
      },
      { timeout: 60_000, interval: 10 },
    );
    const below = tiles.find(({ rectangle }) => rectangle.containsXY(center.longitude, center.latitude));
    // The service ends at level 16: what is finer comes from there.
    expect(below?.quadId.level).toBeGreaterThan(16);
    for (const { terrainMesh: mesh, rectangle, heightRange } of tiles) {
      if (!mesh) throw new Error("A tile is drawn without terrain");
      // Gathers the heights that the mesh really has. The tile's own heightRange may be taller by
      // 30,000 m per radian of its width, plus 1 cm: for a tile 0.001 radians wide, that is 30.01
      // m.
      const heights = Range1d.createNull();
      for (let i = 0; i < mesh.u.length; i++) {
        // Positions and heights in the mesh run from 0 to 32767. A u of 0 is the western edge and
        // 32767 the eastern one; with heights from 500 to 700 m, a stored 32767 means 700 m.
        const longitude = rectangle.west + (mesh.u[i] / 32767) * rectangle.xLength();
        const latitude = rectangle.south + (mesh.v[i] / 32767) * rectangle.yLength();
        const height = mesh.minimumHeight + (mesh.heights[i] / 32767) * (mesh.maximumHeight - mesh.minimumHeight);
        const truth = getHeight((longitude * 180) / Math.PI, (latitude * 180) / Math.PI);
        expect(Math.abs(height - truth)).toBeLessThan(1);
        heights.extendX(height);
      }
      // Taller boxes would be in sight from all over the country.
      expect(heightRange.length() - heights.length()).toBeLessThan(30_000 * rectangle.xLength() + 0.01);
    }
  });

  test("has triangles for whoever lays something on it, also when the first question got lost", async () => {
    const { view, viewport } = await openMap();
    // Breaks off one request. The listener removes itself first, so that the next attempt gets
    // through, and it is set before terrain is applied in order to catch the first question.
    server.listener = (lost) => {
      server.listener = undefined;
      lost.destroy();
    };
    view.displayStyle.changeBackgroundMapProps({ applyTerrain: true });
    const [map] = viewport.mapTileTreeRefs;
    const range = Range3d.create({ x: -300, y: -300, z: -1000 }, { x: 300, y: 300, z: 1000 });
    const collect = () => {
      // A collector describes one attempt, so each round needs a new one. While the elevation bias
      // is unknown, the reference just marks it as loading, and the wait goes on.
      const collector = new TileGeometryCollector({ user: viewport, chordTolerance: 2, range });
      map.collectTileGeometry(collector);
      collector.requestMissingTiles();
      AppServices.tileAdmin.process();
      return collector;
    };
    await vi.waitUntil(() => collect().isAllGeometryLoaded, { timeout: 60_000, interval: 10 });
    const points = collect().polyfaces.flatMap((polyface) => polyface.data.point.getPoint3dArray());
    // The range is 600 m wide, so triangles that cover it must reach beyond that.
    expect(Range3d.createArray(points).xLength()).toBeGreaterThan(600);
    const ground = view.displayStyle.getBackgroundMapGeometry();
    for (const point of points) {
      const { longitudeDegrees, latitudeDegrees, height = 0 } = expectDefined(ground?.dbToCartographic(point));
      expect(Math.abs(height - MapServer.ground.getHeight(longitudeDegrees, latitudeDegrees))).toBeLessThan(2);
    }
  });
});

/**
 * Goes a distance along a great circle, with all angles in radians and the bearing counted from
 * north towards east. From latitude 0 and longitude 0, a bearing of π/2 and a distance of π/2 lead
 * to longitude π/2 on the equator.
 */
function moveOnSphere(latitude: number, longitude: number, bearing: number, distance: number): Cartographic {
  const sine = Math.sin(latitude) * Math.cos(distance) + Math.cos(latitude) * Math.sin(distance) * Math.cos(bearing);
  const east = Math.sin(bearing) * Math.sin(distance) * Math.cos(latitude);
  const turned = longitude + Math.atan2(east, Math.cos(distance) - Math.sin(latitude) * sine);
  // A path across the date line leaves the range of the tiles' rectangles, so the longitude is
  // wrapped: 3.5 becomes about -2.78.
  return new Cartographic(Math.atan2(Math.sin(turned), Math.cos(turned)), Math.asin(sine));
}

test("a picture that its server couldn't give is asked for again after a while", async () => {
  // Only pages have pictures.
  for (const name of ["ImageBitmap", "HTMLImageElement"]) vi.stubGlobal(name, class {});
  const { viewport } = await openMap();
  let numRequests = 0;
  // The first request fails. Later ones succeed without a picture, which is enough to count them.
  const loadTile = async () => {
    if (++numRequests === 1) throw new Error("The server is busy");
    return undefined;
  };
  const source = { tileSize: 256, minimumZoomLevel: 0, maximumZoomLevel: 0, loadTile };
  const tree = new ImageryMapTileTree({ varnix: viewport.varnix, id: "busy", source, channelName: "busy" });
  const draw = () => {
    const context = new SceneContext(viewport, AppServices.renderSystem, AppServices.tileAdmin);
    tree.findPictures({ low: { x: 0, y: 0 }, high: { x: 1, y: 1 } }, context);
    context.finish();
    AppServices.tileAdmin.process();
    return numRequests;
  };
  // The count rises before the failure has reached the tile, so the wait is also for the root to
  // be ready. Drawing again right away must not repeat the request.
  await vi.waitUntil(() => draw() === 1 && tree.rootTile.isReady);
  expect(draw()).toBe(1);
  // Just the date is faked and set a minute ahead. Timers stay real, so that waiting and loading
  // go on as usual.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 60_000 });
  await vi.waitUntil(() => draw() === 2);
  vi.useRealTimers();
  tree.dispose();
  vi.unstubAllGlobals();
});

test("a layer across the date line has its pictures on both sides", () => {
  const source = {
    ...{ tileSize: 256, minimumZoomLevel: 0, maximumZoomLevel: 20, loadTile: async () => undefined },
    cartoRange: MapCartoRectangle.fromDegrees(166, -48, -176, -34),
  };
  const varnix = BlankConnection.create({ name: "New Zealand" });
  const tree = new ImageryMapTileTree({ varnix, id: "layer", source, channelName: "layer" });
  const countPictures = (longitude: number) => {
    // There are 256 columns around the earth: longitude 174 falls into column 251, -177 into
    // column 2 and -5 into column 124. Row 160 lies at about 41° to 42° south, within the layer's
    // latitudes.
    const [column, row] = [Math.floor((longitude / 360 + 0.5) * 256), 160];
    const [low, high] = [0, 1].map((end) => ({ x: (column + end) / 256, y: (row + end) / 256 }));
    return tree.countPictures({ low, high }, 0);
  };
  // The first two places lie on either side of the date line, within 166° to -176°. The third
  // would be inside if the range were taken the wrong way round.
  expect([174, -177, -5].map(countPictures)).toEqual([1, 1, 0]);
});
