import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { TestRpcManager } from "#common/rpc/TestRpcManager.ts";
import { parseContentId } from "#common/tile/ContentIdProvider.ts";
import { halveTileRange } from "#common/tile/childTiles.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type { TileContentRequestProps, VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { NullTarget } from "#frontend/render/NullTarget.ts";
import { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import { type RenderGeometry, RenderSystem } from "#frontend/render/RenderSystem.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import { TileAdmin, type TileAdminOptions } from "#frontend/tiles/TileAdmin.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import { nextTileUserId, type SceneViewport } from "#frontend/tiles/TileUser.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Map4d } from "#geometry/matrices/Map4d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { makeTestTile, type TestElement } from "#testing/makeTestTile.ts";
import { createTreeRef } from "./createTreeRef.ts";

const modelRange = new Range3d(0, 0, 0, 64, 64, 64);

/** One box in each of the eight parts of the model. */
const elements = [0, 1, 2, 3, 4, 5, 6, 7].map((octant): TestElement => {
  const origin = [octant & 1, (octant >> 1) & 1, octant >> 2].map((half) => half * 32 + 10);
  const geom = [{ box: { origin: [0, 0, 0], baseX: 4, baseY: 4, topOrigin: [0, 0, 4], capped: true } }];
  const placement = { origin, angles: {}, bbox: { low: [0, 0, 0], high: [4, 4, 4] } };
  return { id: `0x${20 + octant}`, category: "0x10", placement, geom: geom as unknown as TestElement["geom"] };
});

/** Serves a tree of two levels. */
class TestTiles extends VarnixTileRpcInterface {
  static requested: string[] = [];
  static isFailing = (_contentId: string) => false;

  override async requestTileTreeProps(_model: VarnixRpcProps, id: string): Promise<VarnixTileTreeProps> {
    const range = modelRange.toJSON();
    const location = [0, 1, 2].map((row) => [0, 1, 2, 3].map((column) => (row === column ? 1 : 0)));
    const rootTile = { contentId: "-1-0-0-0-0-1", range, maximumSize: 512 };
    return { id, rootTile, location, formatVersion: 0x40000, tileScreenSize: 512, geometryGuid: "a" };
  }

  override async generateTileContent(_model: VarnixRpcProps, _tree: string, id: string): Promise<TileContentSource> {
    TestTiles.requested.push(id);
    return TileContentSource.Backend;
  }

  override async retrieveTileContent(_model: VarnixRpcProps, { contentId }: TileContentRequestProps) {
    if (TestTiles.isFailing(contentId)) throw new Error("No such tile");
    const { depth, i, j, k } = parseContentId(contentId);
    const range = modelRange.clone();
    if (depth > 0) halveTileRange(range, i, j, k, false);
    const inTile = elements.filter(({ placement }) => range.containsPoint(Point3d.fromJSON(placement.origin)));
    const { bytes } = makeTestTile(inTile, {}, { range });
    const header = new DataView(bytes.buffer);
    header.setUint32(12, depth === 0 ? 0 : 1, true);
    header.setFloat64(64, 512, true);
    return bytes;
  }
}

/** Stands for graphics on a card of unlimited speed. */
class TestGraphic extends RenderGraphic {
  readonly graphics: readonly RenderGraphic[];

  constructor(graphics: readonly RenderGraphic[] = []) {
    super();
    this.graphics = graphics;
  }
  override dispose(): void {
    for (const graphic of this.graphics) graphic.dispose();
  }
  override collectStatistics(statistics: RenderMemoryStatistics): void {
    if (this.graphics.length === 0) statistics.addVertexTable(1000);
    for (const graphic of this.graphics) graphic.collectStatistics(statistics);
  }
  override unionRange(): void {}
}

/** The graphics of one tile. */
class TestBatch extends TestGraphic {
  static alive = new Set<TestBatch>();

  constructor(graphic: RenderGraphic) {
    super([graphic]);
    TestBatch.alive.add(this);
  }
  override dispose(): void {
    super.dispose();
    if (!TestBatch.alive.delete(this)) throw new Error("Disposed of twice");
  }
}

class TestRenderSystem extends RenderSystem {
  override isValid = true;
  override get maxTextureSize(): number {
    return 2048;
  }
  override createTarget = () => new NullTarget();
  override createOffscreenTarget = () => new NullTarget();
  override createGraphic = () => undefined;
  override createMeshGeometry = () => ({}) as RenderGeometry;
  override createRenderGraphic = () => new TestGraphic();
  override createGraphicList = (graphics: RenderGraphic[]) => new TestGraphic(graphics);
  override createBatch = (graphic: RenderGraphic) => new TestBatch(graphic);
  override createGraphicBranch = (branch: GraphicBranch) => new TestGraphic(branch.ownsEntries ? branch.entries : []);
  override dispose(): void {}
}

let varnix: BlankConnection;
let admin: TileAdmin;

/** Looks at a cube from above, 512 pixels wide. */
function createViewport(center: readonly number[], size: number): SceneViewport {
  const [x, y, z] = center;
  const half = size / 2;
  const range = new Range3d(x - half, y - half, z - half, x + half, y + half, z + half);
  const frustum = Frustum.fromRange(range);
  const map = Map4d.createBoxMap(range.low, range.high, Point3d.create(0, 512, 0), Point3d.create(512, 0, 1));
  if (!map) throw new Error("The view is flat");
  return {
    tileUserId: nextTileUserId(),
    varnix,
    invalidateScene: () => {},
    discloseTileTrees: () => {},
    view: { is3d: () => true, getViewClip: () => undefined },
    viewFlags: new ViewFlags(),
    isCameraOn: false,
    rotation: Matrix3d.createIdentity(),
    worldToViewMap: map,
    getWorldFrustum: () => frustum,
    tileSizeModifier: 1,
    debugBoundingBoxes: 0,
  };
}

const view = {
  is3d: () => true,
  getViewClip: () => undefined,
  displayStyle: { viewFlags: new ViewFlags(), settings: {} },
};
const whole = [[32, 32, 32], 500] as const;
const firstOctant = [[12, 12, 12], 16] as const;

function startAdmin(options: TileAdminOptions = {}): void {
  admin = new TileAdmin(options);
  AppServices.set({ tileAdmin: admin, renderSystem: new TestRenderSystem() });
}

/** Draws one frame and returns the content ids of its tiles. */
function drawFrame(viewport: SceneViewport, reference: TileTreeReference): string[] {
  const context = new SceneContext(viewport, AppServices.renderSystem, admin);
  reference.addToScene(context);
  context.finish();
  admin.process();
  return [...(admin.getTilesForUser(viewport)?.ready ?? [])].map((tile) => tile.contentId);
}

/** Draws frames until nothing is missing, and returns the last one. */
async function drawCompletely(viewport: SceneViewport, reference: TileTreeReference): Promise<string[]> {
  let drawn: string[] = [];
  await vi.waitUntil(() => {
    drawn = drawFrame(viewport, reference);
    return reference.isLoadingComplete && admin.getNumRequestsForUser(viewport) === 0;
  });
  return drawn;
}

beforeAll(() => {
  TestRpcManager.initialize([VarnixTileRpcInterface]);
  RpcManager.registerImpl(VarnixTileRpcInterface, TestTiles);
});

beforeEach(() => {
  startAdmin();
  TestTiles.requested = [];
  TestTiles.isFailing = () => false;
  varnix = BlankConnection.create({ name: "test" });
});

afterEach(async () => {
  await varnix.close();
  admin.onShutDown();
  AppServices.clear();
});

describe("the tiles of a model", () => {
  const createReference = () => createTreeRef(view, { id: "0x1", is3d: true, varnix });

  test("are as fine as the view needs, and the coarse one stays until the fine ones are there", async () => {
    const reference = createReference();
    const far = createViewport(...whole);
    expect(await drawCompletely(far, reference)).toEqual(["-1-0-0-0-0-1"]);
    expect(TestTiles.requested).toEqual(["-1-0-0-0-0-1"]);

    const near = createViewport(...firstOctant);
    expect(drawFrame(near, reference)).toEqual(["-1-0-0-0-0-1"]);
    expect(await drawCompletely(near, reference)).toEqual(["-1-1-0-0-0-1"]);
    // The others lie outside of the view.
    expect(TestTiles.requested).toHaveLength(2);
  });

  test("that fail leave the coarse one, and are asked for three times at most", async () => {
    TestTiles.isFailing = (contentId) => contentId === "-1-1-0-0-0-1";
    const reference = createReference();
    expect(await drawCompletely(createViewport(...firstOctant), reference)).toEqual(["-1-0-0-0-0-1"]);
    expect(TestTiles.requested.filter((id) => id === "-1-1-0-0-0-1")).toHaveLength(3);
  });

  test("that nobody sees any longer are freed when memory is short, and come back", async () => {
    admin.onShutDown();
    startAdmin({ gpuMemoryLimit: 2500 });
    const reference = createReference();
    const octants = elements.map(({ placement }) =>
      createViewport(
        (placement.origin as number[]).map((x) => x + 2),
        16,
      ),
    );
    for (const viewport of octants) {
      expect(await drawCompletely(viewport, reference)).toHaveLength(1);
      admin.forgetUser(viewport);
    }
    admin.process();
    expect(admin.totalTileContentBytes).toBeLessThanOrEqual(2500);
    expect(await drawCompletely(octants[0], reference)).toEqual(["-1-1-0-0-0-1"]);
  });

  test("free their graphics with the connection", async () => {
    await drawCompletely(createViewport(...firstOctant), createReference());
    expect(TestBatch.alive.size).toBe(2);
    await varnix.close();
    expect(TestBatch.alive.size).toBe(0);
  });
});
