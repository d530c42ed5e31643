/*
 * Tests reality tile trees from loading to drawing, with a test render system and a blank
 * connection shared by all tests. A loader that makes its ground by arithmetic replaces a real
 * data set, and single tests swap parts of it for promises they settle by hand, so that results
 * arrive at a chosen moment. Two tests check that late arrivals are disposed of. The other two
 * check what is drawn: a large tile must follow the curved earth, and the ground must be covered
 * exactly once while the view moves.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { TileTreeOwner, TileTreeSupplier } from "#frontend/connection/TileTreeRegistry.ts";
import type { Tile, TileContent } from "#frontend/tiles/Tile.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { TileRequestState } from "#frontend/tiles/TileRequest.ts";
import { TileLoadPriority } from "#frontend/tiles/TileTree.ts";
import { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { createTestViewport, drawAllTiles, drawCompleteScene, drawTiles } from "#frontend/tiles/testing/drawTiles.ts";
import { TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { RealityTile } from "./RealityTile.ts";
import type { RealityTileLoader } from "./RealityTileLoader.ts";
import { RealityTileTree, type RealityTileTreeParams } from "./RealityTileTree.ts";

/**
 * Width of the root tile. Halved six times it gives 16, the width of the finest tiles.
 */
const groundSize = 1024;
let varnix: BlankConnection;

/** A ground in four quarters, each of them in four quarters, and so on. */
const loader: RealityTileLoader = {
  priority: TileLoadPriority.Context,
  maxDepth: 6,
  // Bit 0 of the quarter chooses the half in x and bit 1 the half in y. Under the root, half is
  // 512, so quarter 3 starts at 512, 512 and is called `r3`. The geometric error stays 1/64 of the
  // width at all depths, which the last test relies on.
  async loadChildren(tile: RealityTile) {
    const { low, high } = tile.range;
    const half = (high.x - low.x) / 2;
    return [0, 1, 2, 3].map((quarter) => {
      const [x, y] = [low.x + (quarter & 1) * half, low.y + (quarter >> 1) * half];
      const range = new Range3d(x, y, 0, x + half, y + half, 1);
      const contentId = `${tile.contentId}${quarter}`;
      const isLeaf = tile.depth === 5;
      return tile.tree.createTile({
        contentId,
        range,
        maximumSize: 1,
        geometricError: half / 64,
        parent: tile,
        isLeaf,
      });
    });
  },
  getRequestChannel: (tile) => tile.tree.tileAdmin.channels.getForHttp("ground"),
  requestTileContent: async (tile) => tile.contentId,
  loadTileContent: async () => ({ graphic: new TestGraphic() }),
};

/**
 * The given parameters come last and so replace the defaults. It reads `varnix`, so it can be
 * called just after `beforeAll` has run.
 */
function createTree(params: Partial<RealityTileTreeParams> = {}): RealityTileTree {
  const range = new Range3d(0, 0, 0, groundSize, groundSize, 1);
  return new RealityTileTree({
    varnix,
    id: "ground",
    modelId: "0x1",
    location: Transform.createIdentity(),
    priority: TileLoadPriority.Context,
    loader,
    rootTile: { contentId: "r", range, maximumSize: 1, geometricError: groundSize / 64 },
    ...params,
  });
}

const supplier: TileTreeSupplier<string, RealityTileTree> = {
  compareTileTreeIds: (lhs, rhs) => lhs.localeCompare(rhs),
  createTileTree: async () => createTree(),
};

/**
 * The owner is looked up when an instance is made, so instances have to be made inside a test,
 * once the connection exists.
 */
class GroundReference extends TileTreeReference {
  readonly treeOwner: TileTreeOwner<RealityTileTree> = varnix.tiles.getTileTreeOwner("ground", supplier);
}

beforeAll(() => {
  AppServices.set({ tileAdmin: new TileAdmin(), renderSystem: new TestRenderSystem() });
  varnix = BlankConnection.create({ name: "test", projectExtents: { low: [-1e4, -1e4, 0], high: [1e4, 1e4, 100] } });
});
// The services are cleared last, because the tile admin is still fetched from them to shut it
// down.
afterAll(async () => {
  await varnix.close();
  AppServices.tileAdmin.onShutDown();
  AppServices.clear();
});

// The child is made by the ordinary loader but belongs to this tree. It is held back until the
// tree is disposed of, and must then be abandoned instead of becoming a child of the root.
test("children that arrive after their tree is gone are disposed of", async () => {
  const arrival = Promise.withResolvers<Tile[]>();
  const tree = createTree({ loader: { ...loader, loadChildren: () => arrival.promise } });
  const [child] = (await loader.loadChildren(tree.rootTile)) ?? [];
  tree.rootTile.loadChildren();
  tree.dispose();
  arrival.resolve([child]);
  await vi.waitUntil(() => child.isAbandoned);
  expect(tree.rootTile.children).toBeUndefined();
});

// Covers two late arrivals: the content of a tile whose request was dropped, and a tree whose
// owner was disposed of while it loaded.
test("tiles and trees that nobody wants any longer are given up, and disposed of when they come all the same", async () => {
  const fetched = Promise.withResolvers<string>();
  const read = Promise.withResolvers<TileContent>();
  const slowLoader = { ...loader, requestTileContent: () => fetched.promise, loadTileContent: () => read.promise };
  const tree = createTree({ loader: slowLoader });
  const { rootTile } = tree;
  const viewport = createTestViewport(varnix, rootTile.range);
  // Replaces the set of tiles the viewport asks for and lets the admin act on it at once. Without
  // arguments, nothing is wanted any more.
  const want = (...tiles: Tile[]) => {
    AppServices.tileAdmin.requestTiles(viewport, new Set(tiles));
    AppServices.tileAdmin.process();
  };
  want(rootTile);
  fetched.resolve("r");
  // The request has to be dropped in this state, when the data has been fetched but `read` is
  // still open. Dropped earlier, there would be no late graphic to dispose of.
  await vi.waitUntil(() => rootTile.request?.state === TileRequestState.Loading);
  want();
  expect(rootTile.request).toBeUndefined();
  const graphic = new TestGraphic();
  const disposals = [graphic, tree].map((late) => vi.spyOn(late, "dispose"));
  read.resolve({ graphic });
  await vi.waitUntil(() => disposals[0].mock.calls.length > 0);

  const arrival = Promise.withResolvers<RealityTileTree>();
  const owner = varnix.tiles.getTileTreeOwner("late", { ...supplier, createTileTree: () => arrival.promise });
  const loaded = owner.loadTree();
  owner.dispose();
  arrival.resolve(tree);
  await loaded;
  expect(disposals[1]).toHaveBeenCalledOnce();
});

// A plane that touches the earth at its middle is about 100000000 / (2 * 6371000), or 7.8 metres,
// above the ground 10 kilometres away. A single movement of the whole tile can't make up for that,
// so parts are needed to stay within half a metre.
test("a large tile that stays when finer ones come follows the round earth, part by part", async () => {
  const rootToEcef = EcefLocation.createFromCartographicOrigin(
    Cartographic.fromDegrees({ longitude: 8, latitude: 50 }),
  ).getTransform();
  /** Lays the earth flat, as a projection does. */
  const project = (place: Cartographic) => {
    const { x, y } = expectDefined(rootToEcef.multiplyInversePoint3d(place.toEcef()));
    return Point3d.create(x, y, place.height);
  };
  // Has to be in place before the tree is made, since the constructor of the tree fetches the
  // converter.
  vi.spyOn(varnix.geoServices, "getConverter").mockReturnValue({
    getVarnixCoordinatesFromGeoCoordinates: async (places: readonly XYAndZ[]) => ({
      varnixCoords: places.map(({ x: longitude, y: latitude, z: height }) => ({
        ...{ p: project(Cartographic.fromDegrees({ longitude, latitude, height })), s: GeoCoordStatus.Success },
      })),
    }),
  } as never);
  // Much wider than high, so the tile is divided along x and y but not along z.
  const range = new Range3d(-10_000, -10_000, 0, 10_000, 10_000, 1);
  const tree = createTree({
    ...{ loader: { ...loader, loadChildren: async () => [] }, rootToEcef },
    gcsConverterAvailable: true,
    rootTile: {
      ...{ contentId: "large", range, rangeCorners: range.corners() },
      ...{ maximumSize: 1, geometricError: 1000, additiveRefinement: true },
    },
  });
  const supplier = { isEcefDependent: true, compareTileTreeIds: () => 0, createTileTree: async () => tree };
  const treeOwner: TileTreeOwner<RealityTileTree> = varnix.tiles.getTileTreeOwner("large", supplier);
  const reference = new (class extends TileTreeReference {
    readonly treeOwner = treeOwner;
  })();
  // Hands the clip through, so that its planes can be read back from the options of the drawn
  // branches.
  vi.spyOn(AppServices.renderSystem, "createClipVolume").mockImplementation((clipVector) => ({
    clipVector,
    dispose: () => {},
  }));
  const scene = await drawCompleteScene(
    createTestViewport(varnix, new Range3d(-1e4, -1e4, -100, 1e4, 1e4, 100)),
    reference,
  );
  const parts = scene.foreground.flatMap((graphic) => (graphic as TestGraphic).graphics as TestGraphic[]);
  // The first point lies just beside the middle, where parts meet. On the border itself it would
  // satisfy the planes of both neighbours and count twice.
  for (const point of [Point3d.create(0.1, 0.1), Point3d.create(-9000, 7000), Point3d.create(9999, 9999)]) {
    // Moves the point as each part moves it, and keeps the parts whose planes all have it on their
    // inner side.
    const shown = parts
      .map(({ transform, options }) => ({ at: expectDefined(transform).multiplyPoint3d(point), options }))
      .filter(({ at, options }) =>
        options?.clipVolume?.clipVector.clips[0]
          .fetchClipPlanesRef()
          ?.convexSets[0].planes.every(
            (plane) => Vector3d.createFrom(at).dotProduct(Vector3d.createFrom(plane.inwardNormalRef)) >= plane.distance,
          ),
      );
    const place = expectDefined(Cartographic.fromEcef(rootToEcef.multiplyPoint3d(point)));
    // One comparison checks two things: a hole would give an empty list, an overlap a second
    // entry, and a wrong place `false`.
    expect(shown.map(({ at }) => at.distance(project(place)) < 0.5)).toEqual([true]);
  }
  // The supplier calls its tree dependent on the earth location, so giving the connection a new
  // one has to dispose of the tree.
  varnix.ecefLocation = EcefLocation.createFromTransform(rootToEcef);
  expect(tree.isDisposed).toBe(true);
});

/** How much of the view is drawn: 1 when each place is drawn once. */
function getCoverage(tiles: readonly Tile[], view: Range3d): number {
  let area = 0;
  // Overlaps count twice and holes not at all. A tile of 512 by 512 adds 0.25 to a view of 1024 by
  // 1024.
  for (const { range } of tiles) {
    const seen = range.intersect(view);
    if (!seen.isNull) area += seen.xLength() * seen.yLength();
  }
  return area / (view.xLength() * view.yLength());
}

test("the ground never has a hole, nor anything twice, however the view moves", async () => {
  const reference = new GroundReference();
  const lookAt = (x: number, y: number, size: number) => new Range3d(x, y, -size, x + size, y + size, size);
  // Loads the ground as seen from afar first, so that there are coarse tiles to fall back on when
  // the first view is drawn at once.
  await drawAllTiles(createTestViewport(varnix, lookAt(0, 0, groundSize)), reference);
  // Zooms in, shifts a little, jumps to another place, zooms out and ends near an edge. All views
  // lie within the ground, as coverage could not reach 1 otherwise.
  const places = [
    [0, 0, 1024],
    [10, 20, 500],
    [200, 100, 64],
    [230, 110, 64],
    [600, 700, 40],
    [0, 0, 1000],
    [3, 900, 100],
  ];
  for (const [x, y, size] of places) {
    const view = lookAt(x, y, size);
    const viewport = createTestViewport(varnix, view);
    // Drawn without waiting for finer tiles, then again when all have come. Both have to cover the
    // view.
    expect(getCoverage(drawTiles(viewport, reference), view), `at once at ${x}, ${y}`).toBeCloseTo(1, 6);
    const tiles = await drawAllTiles(viewport, reference);
    expect(getCoverage(tiles, view), `at rest at ${x}, ${y}`).toBeCloseTo(1, 6);
    // 16 pixels off at most, except for the finest tiles.
    const finest = Math.max(groundSize / 64, ((16 * size) / 512) * 64);
    for (const { range } of tiles) expect(range.xLength()).toBeLessThanOrEqual(Math.max(finest, 16));
    AppServices.tileAdmin.forgetUser(viewport);
  }
});
