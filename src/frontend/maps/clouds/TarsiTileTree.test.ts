/*
 * Writes a point cloud file in memory, serves it through a stubbed `fetch`, and checks that the
 * tree draws and finds its points where they were put in the model. The test render system keeps
 * the arguments of each point cloud instead of drawing it, so `getPoints` can walk the finished
 * scene and compute positions from them. `serve` has to run before the scene is drawn, as the file
 * is requested on the way there.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { RealityDataFormat, RealityDataProvider } from "#common/display/RealityDataSourceKey.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { TileTreeOwner } from "#frontend/connection/TileTreeRegistry.ts";
import { MapLayerFormatRegistry } from "#frontend/maps/imagery/MapLayerFormatRegistry.ts";
import { startRealityModels } from "#frontend/maps/startRealityModels.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { PointCloudArgs } from "#frontend/render/RenderSystem.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { createTestViewport, drawCompleteScene } from "#frontend/tiles/testing/drawTiles.ts";
import { TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createKnownCRS } from "#pointcloud/crs/createKnownCRS.ts";
import { writeTPC } from "#pointcloud/file/writeTPC.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { TarsiTileTree } from "./TarsiTileTree.ts";
import { type TarsiTreeId, tarsiTreeSupplier } from "./TarsiTreeSupplier.ts";

class CloudGraphic extends TestGraphic {
  readonly cloud: PointCloudArgs;

  constructor(cloud: PointCloudArgs) {
    super();
    this.cloud = cloud;
  }
}

const renderSystem = new TestRenderSystem();
renderSystem.createPointCloud = (args) => new CloudGraphic(args);

const usFeet = { name: "In feet", proj4: "+proj=utm +zone=32 +ellps=GRS80 +units=us-ft" };
/**
 * The file names this system only by the code it is registered under here. A US foot is about
 * 0.3048 m, so a forgotten conversion would miss the tolerance by far.
 */
const crs = createKnownCRS(990_001, usFeet);
let varnix: BlankConnection;

beforeAll(() => {
  AppServices.set({
    tileAdmin: new TileAdmin(),
    renderSystem,
    mapLayerFormatRegistry: new MapLayerFormatRegistry(),
  });
  startRealityModels({});
  const origin = Cartographic.fromDegrees({ longitude: 11.58, latitude: 48.14, height: 520 });
  const ecefLocation = EcefLocation.createFromCartographicOrigin(origin).toJSON();
  const projectExtents = { low: [-5000, -5000, 0], high: [5000, 5000, 100] };
  varnix = BlankConnection.create({ name: "test", ecefLocation, projectExtents });
});
afterAll(async () => {
  vi.unstubAllGlobals();
  await varnix.close();
  AppServices.tileAdmin.onShutDown();
  AppServices.clear();
});

/** Serves a file by ranges of bytes. */
function serve(file: Uint8Array<ArrayBuffer>): string[] {
  const requests: string[] = [];
  vi.stubGlobal("fetch", async (url: string, { method, headers }: RequestInit) => {
    const [, from, to] = /bytes=(\d+)-(\d+)/.exec(new Headers(headers).get("range") ?? "") ?? [];
    requests.push(`${method} ${url} ${from}`);
    if (method === "HEAD") return new Response(null, { headers: { "content-length": String(file.length) } });
    // The end of an HTTP range is included and that of `slice` is not: bytes 0-99 are `slice(0,
    // 100)`.
    return new Response(file.slice(Number(from), Number(to) + 1), { status: 206 });
  });
  return requests;
}

class CloudReference extends TileTreeReference {
  readonly treeOwner: TileTreeOwner<TarsiTileTree, TarsiTreeId>;

  constructor(id: string) {
    super();
    const rdSourceKey = { provider: RealityDataProvider.TarsiBlob, format: RealityDataFormat.TPC, id };
    this.treeOwner = tarsiTreeSupplier.getOwner({ rdSourceKey, modelId: "0x1" }, varnix);
  }
}

/** Returns where the scene draws points, in the model. */
function* getPoints(graphic: RenderGraphic, outer = Transform.createIdentity()): Generator<Point3d> {
  if (!(graphic instanceof TestGraphic)) return;
  // Branches nest, so the outer transform is applied last: the product takes a point from this
  // graphic to the model.
  const toWorld = graphic.transform ? outer.multiplyTransformTransform(graphic.transform) : outer;
  if (graphic instanceof CloudGraphic) {
    const { points, params } = graphic.cloud;
    // Each point is three quantized numbers in a row, which `params` turns back into coordinates.
    for (let i = 0; i < points.length; i += 3)
      yield toWorld.multiplyPoint3d(params.unquantize(points[i], points[i + 1], points[i + 2]));
  }
  for (const inner of graphic.graphics) yield* getPoints(inner, toWorld);
}

test("a cloud in feet, 8 km long, lies where it was measured", async () => {
  // A grid of 20 by 20 points, 400 m apart, from -3800 to 3800: index 21 gives (-3400, -3400, 5).
  const places = Array.from({ length: 400 }, (_, i) =>
    Point3d.create((i % 20) * 400 - 3800, Math.floor(i / 20) * 400 - 3800, 5),
  );
  const positions = new Float64Array(3 * places.length);
  for (const [i, place] of places.entries()) {
    // Goes from the model to degrees and on to feet, the opposite of the way the tree has to take.
    const { longitudeDegrees, latitudeDegrees, height } = varnix.spatialToCartographicFromEcef(place);
    const { x, y, z } = crs.toProjected(new Coordinate(longitudeDegrees, latitudeDegrees, height));
    positions.set([x, y, z], 3 * i);
  }
  // Few points a tile give many tiles, and the cloud's diagonal is far above the 1000 m up to
  // which the tree uses one transform, so this puts the tiles' own transforms to the test.
  const requests = serve(writeTPC({ crs: "EPSG:990001", positions, spacing: 1300, maxTilePoints: 4 }));
  const reference = new CloudReference("https://clouds.test/field.tpc?sig=1");
  const viewport = createTestViewport(varnix, new Range3d(-4000, -4000, -100, 4000, 4000, 100), 20_000);
  const scene = await drawCompleteScene(viewport, reference);
  const found = scene.foreground.flatMap((graphic) => [...getPoints(graphic)]);
  expect(found).toHaveLength(places.length);
  for (const place of places) {
    const nearest = found.reduce((a, b) => (a.distance(place) < b.distance(place) ? a : b));
    expect(nearest.distance(place)).toBeLessThan(0.02);
    // People point beside it.
    const caught = reference.findPointAt(place.plusXYZ(150, -120, 60));
    // The place asked for is about 201 m away from `place` and about 284 m from the next point of
    // the grid, so `place` is still the nearest.
    expect(caught?.distance(place)).toBeLessThan(0.02);
  }
  // 400 points at up to 4 a tile need at least 100 tiles, so one request has to bring several.
  expect(requests.length).toBeLessThan(30);
});
