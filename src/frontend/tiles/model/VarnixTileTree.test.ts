/*
 * Tests which tiles of a model are requested, drawn, replaced and freed as views, content and
 * memory limits change. A fake backend answers tile requests from a fixed set of small boxes and
 * notes each request, while a test render system keeps count of the graphics that are alive. A
 * test typically sets the static switches of the backend, makes a tree reference and a viewport,
 * draws one or more frames, and compares the content ids that were drawn or requested. The
 * connection, the tile admin and the switches are shared by the tests, so they are set anew before
 * each one and closed or cleared after it.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { LightSettings } from "#common/display/LightSettings.ts";
import { SpatialClassifier } from "#common/display/SpatialClassifiers.ts";
import type { ElementGeometryChange } from "#common/element/ElementGeometryChange.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import type { FeatureAppearanceProvider } from "#common/render/FeatureAppearanceProvider.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { PackedFeature } from "#common/render/PackedFeatureTable.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { TestRpcManager } from "#common/rpc/TestRpcManager.ts";
import { RenderScheduleScript, RenderScheduleScriptReference } from "#common/schedule/RenderScheduleScript.ts";
import { parseContentId } from "#common/tile/ContentIdProvider.ts";
import { halveTileRange } from "#common/tile/childTiles.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type {
  ElementGraphicsRequestProps,
  TileContentRequestProps,
  VarnixTileTreeProps,
} from "#common/tile/TileProps.ts";
import { OutlineKind, TreeOutlineWriter } from "#common/tile/TreeOutline.ts";
import { DbOpcode } from "#core/database/DbOpcode.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { expectDefined } from "#core/expectDefined.ts";
import { Id64 } from "#core/ids/Id64.ts";
import { QoDuration } from "#core/time/QoDuration.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import type { ModelGeometryChanges } from "#frontend/connection/GraphicalEditingScope.ts";
import { SpatialClassifiersState } from "#frontend/connection/SpatialClassifiersState.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { Scene } from "#frontend/render/Scene.ts";
import { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import { TileAdmin, type TileAdminOptions } from "#frontend/tiles/TileAdmin.ts";
import type { TileTreeReference } from "#frontend/tiles/TileTreeReference.ts";
import type { SceneViewport } from "#frontend/tiles/TileUser.ts";
import { createTestViewport, drawAllTiles, drawCompleteScene, drawTiles } from "#frontend/tiles/testing/drawTiles.ts";
import { TestBatch, TestGraphic, TestRenderSystem } from "#frontend/tiles/testing/TestRenderSystem.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { makeTestTile, type TestElement } from "#testing/makeTestTile.ts";
import { createTreeRef } from "./createTreeRef.ts";
import type { PrimaryTreeReference } from "./PrimaryTreeReference.ts";
import { RealityClassification } from "./RealityClassification.ts";
import type { TreeEditingScope, VarnixTileTree } from "./VarnixTileTree.ts";

const modelRange = new Range3d(0, 0, 0, 64, 64, 64);

/** One box in each of the eight parts of the model. */
const elements = [0, 1, 2, 3, 4, 5, 6, 7].map((octant): TestElement => {
  // The three bits of the number choose the lower or upper half along x, y and z. Number 5 is
  // binary 101, so its box starts at (42, 10, 42) and ends at (46, 14, 46). The boxes stay clear
  // of the borders at 32, so each belongs to exactly one part.
  const origin = [octant & 1, (octant >> 1) & 1, octant >> 2].map((half) => half * 32 + 10);
  const geom = [{ box: { origin: [0, 0, 0], baseX: 4, baseY: 4, topOrigin: [0, 0, 4], capped: true } }];
  const placement = { origin, angles: {}, bbox: { low: [0, 0, 0], high: [4, 4, 4] } };
  // The decimal digits go straight behind the prefix, so the ids run from 0x20 to 0x27. They have
  // the same length, so sorting them as text keeps the order of this list.
  return { id: `0x${20 + octant}`, category: "0x10", placement, geom: geom as unknown as TestElement["geom"] };
});

/** Shows the picture 0x40. */
const sign: TestElement = {
  id: "0x30",
  category: "0x10",
  placement: { origin: [20, 20, 20], angles: {}, bbox: { low: [0, 0, 0], high: [4, 4, 0] } },
  geom: [
    {
      image: {
        textureId: "0x40",
        corners: [
          [0, 0, 0],
          [4, 0, 0],
          [0, 4, 0],
          [4, 4, 0],
        ],
      },
    },
  ],
};

/** Serves a tree of two levels: below the first tile are leaves. Those below them can be asked for all the same. */
class TestTiles extends VarnixTileRpcInterface {
  /**
   * Content ids in the order in which they were asked for. Failed and repeated requests are in it
   * too, which is how tests count the attempts.
   */
  static requested: string[] = [];
  /**
   * Asked only when the answer is due, so a test can change it while a request is on its way.
   */
  static isFailing = (_contentId: string) => false;
  static isEmpty = (_contentId: string) => false;
  static hasElements = true;
  static outline: Uint8Array | undefined;
  /** Whether the first tile also shows a picture. */
  static hasPicture = false;
  /** The most tiles that were made at the same time. */
  static maxRunning = 0;
  /**
   * Belongs to the instance while the maximum is static, so the maximum is right only as long as
   * one instance answers the requests.
   */
  private numRunning = 0;

  override async requestTileTreeProps(_model: VarnixRpcProps, id: string): Promise<VarnixTileTreeProps> {
    const range = modelRange.toJSON();
    // Three rows of four numbers that form the identity: tile coordinates are the same as model
    // coordinates, and tests can compare ranges directly.
    const location = [0, 1, 2].map((row) => [0, 1, 2, 3].map((column) => (row === column ? 1 : 0)));
    // A model without elements is a single leaf with no size at which it would have to be refined.
    const size = TestTiles.hasElements ? { maximumSize: 512 } : { maximumSize: 0, isLeaf: true };
    const rootTile = { contentId: "-1-0-0-0-0-1", range, ...size };
    return {
      id,
      rootTile,
      location,
      formatVersion: 0x40000,
      tileScreenSize: 512,
      geometryGuid: "a",
      outline: TestTiles.outline,
    };
  }

  override async generateTileContent(): Promise<TileContentSource> {
    return TileContentSource.Backend;
  }

  override async requestElementGraphics(_model: VarnixRpcProps, { elementId }: ElementGraphicsRequestProps) {
    // Elements come from the fixed list, so one that a test reports as changed is served in its
    // old form. An id that isn't in the list gives a tile without elements.
    return makeTestTile(elements.filter(({ id }) => id === elementId)).bytes;
  }

  override async retrieveTileContent(_model: VarnixRpcProps, { contentId }: TileContentRequestProps) {
    // Noted before anything can fail, so that attempts that end in an error are counted as well.
    TestTiles.requested.push(contentId);
    TestTiles.maxRunning = Math.max(TestTiles.maxRunning, ++this.numRunning);
    // Gives way to other requests before answering. Without this pause each request would end
    // before the next could overlap it, and the maximum would say nothing about how many are let
    // through together.
    await new Promise((resolve) => setTimeout(resolve));
    // Lowered before the error can be thrown, or a failing tile would count as running for good.
    this.numRunning--;
    if (TestTiles.isFailing(contentId)) throw new Error("No such tile");
    const { depth, i, j, k } = parseContentId(contentId);
    const range = modelRange.clone();
    // Goes from the highest bit to the lowest, one halving a level. At depth 3 with i = 1 the bits
    // are 0, 0, 1, so x shrinks from 0..64 to 0..32, 0..16 and at last 8..16.
    for (let bit = depth - 1; bit >= 0; bit--)
      halveTileRange(range, (i >> bit) & 1, (j >> bit) & 1, (k >> bit) & 1, false);
    // An element is in a tile when its origin is, wherever the rest of it lies. This holds as no
    // box crosses a border of the tiles that are used here.
    const inTile = elements.filter(
      ({ placement }) => !TestTiles.isEmpty(contentId) && range.containsPoint(Point3d.fromJSON(placement.origin)),
    );
    if (depth === 0 && TestTiles.hasPicture) inTile.push(sign);
    const { bytes } = makeTestTile(inTile, {}, { range });
    // The finished tile is patched in place. The view starts at the beginning of the buffer, so
    // the offsets fit only while the bytes start there too. Numbers are written with the lowest
    // byte first.
    const header = new DataView(bytes.buffer);
    header.setUint32(12, depth === 0 ? 0 : 1, true);
    header.setFloat64(64, 512, true);
    // The first one is divided also where it shows nothing.
    if (depth === 0) header.setUint32(80, 0, true);
    return bytes;
  }
}

let varnix: BlankConnection;
let admin: TileAdmin;

/** Looks at a cube from above, 512 pixels wide. */
function createViewport([x, y, z]: readonly number[], size: number): SceneViewport {
  // The cube reaches half its size from the centre to each side: centre 12 and size 16 give 4 to
  // 20 on each axis.
  const half = size / 2;
  return createTestViewport(varnix, new Range3d(x - half, y - half, z - half, x + half, y + half, z + half));
}

/**
 * The least a tree reference needs to know of a view. Tests that need more spread it into an
 * object of their own, so that this one stays the same for the others.
 */
const view = {
  is3d: () => true,
  getViewClip: () => undefined,
  displayStyle: { viewFlags: new ViewFlags(), settings: {} },
};
/**
 * At 500 units on 512 pixels the model, 64 wide, takes up about 66 pixels, so its first tile is
 * fine enough.
 */
const whole = [[32, 32, 32], 500] as const;
/**
 * Covers 4 to 20 on each axis, which lies wholly in the first of the eight parts. A unit takes 32
 * pixels here, so the model would be 2048 pixels wide and its first tile is too coarse.
 */
const firstOctant = [[12, 12, 12], 16] as const;

function startAdmin(options: TileAdminOptions = {}): void {
  // Tests with limits of their own call this again, and have to do so before they make a reference
  // or draw anything.
  admin = new TileAdmin(options);
  AppServices.set({ tileAdmin: admin, renderSystem: new TestRenderSystem() });
}

const toIds = (tiles: readonly Tile[]) => tiles.map((tile) => tile.contentId);
/**
 * Draws a single frame with what is loaded at that moment, so it shows what a user sees while
 * better tiles are still missing. The next helper waits for them.
 */
const drawFrame = (viewport: SceneViewport, reference: TileTreeReference) => toIds(drawTiles(viewport, reference));
const drawCompletely = async (viewport: SceneViewport, reference: TileTreeReference) =>
  toIds(await drawAllTiles(viewport, reference));

/** The elements that a scene shows, each as often as it is drawn. */
function findVisibleElements({ foreground }: Scene): string[] {
  // Ids are gathered in a list and not in a set, so that an element drawn both in its old and its
  // new form shows up twice and fails the comparison.
  const ids: string[] = [];
  const visit = (graphic: RenderGraphic, provider?: FeatureAppearanceProvider) => {
    if (!(graphic instanceof TestGraphic)) return;
    // The nearest provider counts: one on an inner graphic takes the place of the one around it
    // and isn't combined with it.
    const own = graphic.options?.appearanceProvider ?? provider;
    for (const child of graphic.graphics) visit(child, own);
    if (!(graphic instanceof TestBatch)) return;
    // Gives the same plain appearance for each feature, so an undefined result can only mean that
    // the provider itself hides the element.
    const source = { getAppearance: () => FeatureAppearance.defaults };
    for (const { elementId } of graphic.features.iterable(PackedFeature.createWithIndex())) {
      const { lower, upper } = elementId;
      const isVisible = !own || own.getFeatureAppearance(source, lower, upper, 0, 0, 0, 1, 0, 0, 0) !== undefined;
      if (isVisible) ids.push(Id64.fromUint32Pair(lower, upper));
    }
  };
  for (const graphic of foreground) visit(graphic);
  // Makes the result independent of the order of drawing, and brings it into the order of the list
  // of elements.
  return ids.sort();
}

beforeAll(() => {
  TestRpcManager.initialize([VarnixTileRpcInterface]);
  // The class is registered once for the whole run and keeps its state in static fields, which is
  // why these must be set back before each test.
  RpcManager.registerImpl(VarnixTileRpcInterface, TestTiles);
});

beforeEach(() => {
  startAdmin();
  TestTiles.requested = [];
  TestTiles.maxRunning = 0;
  TestTiles.isFailing = TestTiles.isEmpty = () => false;
  TestTiles.outline = undefined;
  TestTiles.hasElements = true;
  TestTiles.hasPicture = false;
  varnix = BlankConnection.create({ name: "test" });
});

afterEach(async () => {
  // The connection goes first, while the admin and the render system are still there, and its
  // graphics are freed with it. The last test has closed it already, so closing has to bear being
  // done twice.
  await varnix.close();
  admin.onShutDown();
  AppServices.clear();
});

describe("the tiles of a model", () => {
  const createReference = () => createTreeRef(view, { id: "0x1", is3d: true, varnix });

  test("are coarser where many models are small, and stay until finer ones are there", async () => {
    const writer = new TreeOutlineWriter();
    // The outline tells the tree beforehand how many elements there are and which parts exist. The
    // last number has one bit for each part, so 1 stands for the first part alone.
    writer.setKind(writer.add(modelRange, modelRange, 1000), OutlineKind.Divided, 1);
    TestTiles.outline = writer.finish();
    const references = Array.from({ length: 120 }, (_, i) =>
      createTreeRef(view, { id: `0x${i + 1}`, is3d: true, varnix }),
    );
    const small = createViewport([32, 32, 32], 2000);
    const ids = toIds(await drawAllTiles(small, ...references));
    // The set has one entry only if all 120 trees chose the same coarser form of their first tile.
    expect([ids.length, new Set(ids)]).toEqual([120, new Set(["-1-0-0-0-0-010"])]);

    const near = createViewport(...firstOctant);
    // A single frame can't have the finer tile yet, so the coarser one has to fill in for it.
    expect(drawFrame(near, references[1])).toEqual(["-1-0-0-0-0-010"]);
    expect(await drawCompletely(near, references[1])).toEqual(["-1-1-0-0-0-1"]);
  });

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

  test.each([
    ["a crowd, also while others are missing", 5000, 5],
    ["few elements, once all are there", 500, 1],
  ])("are seen from among %s", async (_, count, expected) => {
    const writer = new TreeOutlineWriter();
    writer.setKind(writer.add(modelRange, modelRange, count), OutlineKind.Unknown, 0);
    TestTiles.outline = writer.finish();
    const reference = createReference();
    await drawCompletely(createViewport(...whole), reference);
    // One of the eight parts can't be had, so the moment at which all are there doesn't come. With
    // few elements the coarse tile therefore stays alone, and with a crowd the parts that did
    // arrive are shown.
    TestTiles.isFailing = (contentId) => contentId === "-1-1-1-1-1-1";
    const above = createViewport([32, 32, 32], 40);
    // A copy, so that bending it into the shape of a camera view leaves the other viewport as it
    // was.
    const frustum = above.getWorldFrustum().clone();
    // Taken once before the corners move, so that they all draw in towards the same point.
    const { frontCenter } = frustum;
    // The eye comes to lie in the model.
    for (const corner of frustum.points) if (corner.z > 32) frontCenter.interpolate(0.1, corner, corner);
    const among = { ...above, isCameraOn: true, getWorldFrustum: () => frustum };
    // Waits until no request is left and not for certain tiles, because one of them fails for
    // good. Requests are counted by user, so the same object has to be drawn and asked about.
    await vi.waitUntil(() => {
      drawFrame(among, reference);
      return admin.getNumRequestsForUser(among) === 0;
    });
    expect(drawFrame(among, reference)).toHaveLength(expected);
  });

  test("are asked for together, but for no more at a time than is allowed", async () => {
    startAdmin({ rpcConcurrency: 3 });
    // The view covers 12 to 52 on each axis and so touches all eight parts.
    expect(await drawCompletely(createViewport([32, 32, 32], 40), createReference())).toHaveLength(8);
    // An exact 3 shows both that the limit is kept and that it is used to the full.
    expect(TestTiles.maxRunning).toBe(3);
  });

  test("count as near in all of their range while everything in them is too small to be seen", async () => {
    TestTiles.isEmpty = (contentId) => contentId === "-1-0-0-0-0-1";
    const reference = createReference();
    expect(await drawCompletely(createViewport(...whole), reference)).toEqual([]);
    // With nothing in the tile its content range could have shrunk to nothing. It has to stay the
    // full range, or a view close to one part would take the tile for far away and not look below
    // it.
    const { range, contentRange } = expectDefined(reference.treeOwner.tileTree).rootTile;
    expect(contentRange).toEqual(range);
  });

  test.each([true, false])("count for views that are fitted only where there are elements: %s", async (hasElements) => {
    TestTiles.hasElements = hasElements;
    const reference = createReference();
    await drawCompletely(createViewport(...whole), reference);
    // Starts with nothing, so what is in it afterwards comes from the reference alone. A model
    // without elements must leave it like that.
    const range = Range3d.createNull();
    reference.unionFitRange(range);
    expect(range).toEqual(hasElements ? modelRange : Range3d.createNull());
  });

  test("are loaded before those that are far too coarse, which then don't take their place", async () => {
    const reference = createReference();
    // Covers 9 to 15 on each axis, just around the first box, which makes the tiles of depth 1 too
    // coarse as well.
    const viewport = createViewport([12, 12, 12], 6);
    expect(await drawCompletely(viewport, reference)).toEqual(["-1-2-0-0-0-1"]);
    // Depth 2 is asked for right after the first tile, without waiting for depth 1 in between.
    expect(TestTiles.requested.slice(0, 2)).toEqual(["-1-0-0-0-0-1", "-1-2-0-0-0-1"]);
    // The one between arrives as a leaf: what is on the screen must not be freed with its children.
    const drawn = [...TestBatch.alive];
    await vi.waitUntil(() => {
      drawFrame(viewport, reference);
      return admin.getNumRequestsForUser(viewport) === 0;
    });
    expect(TestTiles.requested).toContain("-1-1-0-0-0-1");
    expect(drawn.filter((batch) => !TestBatch.alive.has(batch))).toEqual([]);
  });

  test("are looked for below the first one as soon as a frame has shown that", async () => {
    const reference = createReference();
    // The step that chooses postponed tiles gets only the viewport, so the viewport itself has to
    // name its references.
    const viewport = { ...createViewport(...firstOctant), getTileTreeRefs: () => [reference] };
    const frame = await vi.waitUntil(() => {
      const context = new SceneContext(viewport, AppServices.renderSystem, admin);
      context.mayPostponeTiles = true;
      reference.addToScene(context);
      context.finish();
      admin.process();
      // Gives the context once tiles were put off and false until then. The frame looked at below
      // is therefore the very one that put them off.
      return context.hasPostponedTiles && context;
    });
    expect([frame.scene.foreground.length, frame.scene.isComplete]).toEqual([1, false]);
    expect(TestTiles.requested).toEqual(["-1-0-0-0-0-1"]);
    admin.sceneUpdates.choosePostponed(viewport);
    // No further frame is drawn here, so the request can only come from the choice just made.
    await vi.waitUntil(() => TestTiles.requested.includes("-1-1-0-0-0-1"));
  });

  test("are asked for while the pictures of the first one are on their way", async () => {
    const writer = new TreeOutlineWriter();
    writer.setKind(writer.add(modelRange, modelRange, 8), OutlineKind.Divided, 0xff);
    TestTiles.outline = writer.finish();
    TestTiles.hasPicture = true;
    // Stays open until the test settles it, which holds the first tile back after its bytes have
    // arrived.
    const picture = Promise.withResolvers<undefined>();
    AppServices.renderSystem.loadTexture = () => picture.promise;
    const reference = createReference();
    const viewport = createViewport(...firstOctant);
    // The finer tile must be drawn while the picture is still open; if it waited for the first
    // tile, this would run into the time limit.
    await vi.waitUntil(() => drawFrame(viewport, reference).includes("-1-1-0-0-0-1"));
    picture.resolve(undefined);
    expect(await drawCompletely(viewport, reference)).toEqual(["-1-1-0-0-0-1"]);
  });

  test("wait for the first one again if nobody wanted it any more while its pictures were on their way", async () => {
    const writer = new TreeOutlineWriter();
    writer.setKind(writer.add(modelRange, modelRange, 8), OutlineKind.Divided, 0xff);
    TestTiles.outline = writer.finish();
    TestTiles.hasPicture = true;
    // The picture doesn't ever arrive, so the first tile can't become ready through the first
    // user.
    const loadTexture = vi.fn(() => new Promise<undefined>(() => {}));
    AppServices.renderSystem.loadTexture = loadTexture;
    const reference = createReference();
    // Both look at the same place but are two users, so forgetting one leaves no wish of the other
    // behind.
    const [left, later] = [createViewport(...firstOctant), createViewport(...firstOctant)];
    await vi.waitUntil(() => {
      // Draws only until the first tile is requested. Further frames could already ask for its
      // parts, and the test is about what a later user asks for first.
      if (!reference.treeOwner.tileTree?.rootTile.request) drawFrame(left, reference);
      return loadTexture.mock.calls.length > 0;
    });
    admin.forgetUser(left);
    TestTiles.requested = [];
    drawFrame(later, reference);
    await vi.waitUntil(() => TestTiles.requested.length > 0);
    // The parts were within reach while the first request lived. With that given up, the new user
    // has to begin at the top again.
    expect(TestTiles.requested).toEqual(["-1-0-0-0-0-1"]);
  });

  test("are loaded without those above them when the backend has said where they are, even if the first one fails", async () => {
    TestTiles.isFailing = (contentId) => contentId === "-1-0-0-0-0-1";
    const writer = new TreeOutlineWriter();
    const range = modelRange.clone();
    // One tile a level, down to one that isn't divided any more.
    for (let depth = 0; depth < 4; depth++) {
      const node = writer.add(range, range, 1);
      const half = depth === 2 ? 1 : 0;
      // The mask names the one part that goes on: bit 7 for the upper half on all axes, otherwise
      // bit 0. The ranges are 0..64, 0..32, 0..16 and 8..16, and the last one still holds the
      // first box.
      writer.setKind(node, depth < 3 ? OutlineKind.Divided : OutlineKind.Refined, half ? 0x80 : 1);
      halveTileRange(range, half, half, half, false);
    }
    TestTiles.outline = writer.finish();
    const reference = createReference();
    // Covers 8 to 16 on each axis, which is just the range of the deepest tile.
    const viewport = createViewport([12, 12, 12], 8);
    await vi.waitUntil(() => drawFrame(viewport, reference).includes("-1-3-1-1-1-1"));
    // The first tile fails and may be asked for several times, so repeated ids are dropped before
    // the order is compared.
    expect([...new Set(TestTiles.requested)].slice(0, 2)).toEqual(["-1-0-0-0-0-1", "-1-3-1-1-1-1"]);
  });

  test.each([
    ["with few elements keep their detail", 100, "-0-1-0-0-0-1"],
    ["with many elements lose some", 3000, "-0-0-0-0-0-1"],
  ])("%s while a view moves that software draws", async (_, elementCount, expected) => {
    const writer = new TreeOutlineWriter();
    writer.setKind(writer.add(modelRange, modelRange, elementCount), OutlineKind.Divided, 1);
    TestTiles.outline = writer.finish();
    AppServices.set({
      renderSystem: new (class extends TestRenderSystem {
        override get isSoftware() {
          return true;
        }
      })(),
    });
    const reference = createReference();
    const viewport = createViewport([16, 16, 16], 30);
    // At rest both cases get the fine tile, whatever the number of elements. Only the movement
    // below makes a difference.
    expect(await drawCompletely(viewport, reference)).toEqual(["-0-1-0-0-0-1"]);
    admin.motionDetail.noteScene(viewport, 20e6);
    // Shifts a corner by a thousandth of a unit: enough for the view to differ from the last
    // frame, too little to change which tiles it needs. This needs the viewport to hand out the
    // same frustum object each time.
    viewport.getWorldFrustum().points[0].x += 1e-3;
    expect(drawFrame(viewport, reference)).toEqual([expected]);
  });

  test("hide others only while a view draws all elements, none of them transparent", async () => {
    const reference = createReference();
    const viewport = createViewport(...whole);
    await drawCompletely(viewport, reference);
    const tree = reference.treeOwner.tileTree as VarnixTileTree;
    const show = (change: (overrides: FeatureOverrides) => void) => {
      // New overrides for each check, so that one change doesn't carry over to the next.
      const featureOverrides = new FeatureOverrides();
      featureOverrides.ignoreSubCategory = true;
      change(featureOverrides);
      return { ...viewport, featureOverrides };
    };
    const isOpaque = (change: (overrides: FeatureOverrides) => void) => tree.isOpaqueIn(show(change));
    const [{ id: elementId }] = elements;
    expect(isOpaque(() => {})).toBe(true);
    // One hidden element among eight is enough: the tree then no longer covers all it seems to
    // cover, and what lies behind must still be drawn.
    expect(isOpaque((overrides) => overrides.setNeverDrawn(elementId))).toBe(false);
    const appearance = FeatureAppearance.fromJSON({ transparency: 0.5 });
    expect(isOpaque((overrides) => overrides.override({ elementId, appearance }))).toBe(false);
    const hideAll = (overrides: FeatureOverrides) => {
      overrides.ignoreSubCategory = false;
    };
    expect([() => {}, hideAll].map((change) => tree.isTransparentIn(show(change)))).toEqual([false, true]);
  });

  test("are drawn outside of the view where they cast shadows into it", async () => {
    const reference = createReference();
    // The direction is the way the light travels, so -1 shines down. What casts shadows then lies
    // above the view, which ends at z = 20. With 1 it would lie below z = 4, where the first part
    // is the only one.
    const shine = (z: number) => ({
      ...createViewport(...firstOctant),
      viewFlags: new ViewFlags({ shadows: true }),
      view: {
        ...view,
        displayStyle: { renderSettings: { lights: LightSettings.fromJSON({ solar: { direction: [0, 0, z] } }) } },
      },
    });
    const fromAbove = shine(-1);
    await vi.waitUntil(() => drawFrame(fromAbove, reference).length > 1);
    expect(drawFrame(fromAbove, reference).sort()).toEqual(["-1-1-0-0-0-1", "-1-1-1-0-0-1"]);
    // The tile above is loaded by now, so its absence comes from the direction of the light and
    // not from waiting.
    expect(drawFrame(shine(1), reference)).toEqual(["-1-1-0-0-0-1"]);
  });

  test("are drawn where an animation has moved their elements to", async () => {
    // Moves the first box from 10..14 to 1010..1014 along x, far outside of the range of the
    // model. Tiles chosen by that range alone would be missed.
    const value = { transform: Transform.createTranslationXYZ(1000, 0, 0).toRows() };
    const elementTimelines = [{ batchId: 1, elementIds: [elements[0].id], transformTimeline: [{ time: 0, value }] }];
    const script = RenderScheduleScript.fromJSON([{ modelId: "0x1", elementTimelines }]);
    const scheduleScriptReference = script && new RenderScheduleScriptReference(script);
    // Their tiles come without repeated bodies, which could not move apart.
    const animatedView = { ...view, displayStyle: { ...view.displayStyle, scheduleScriptReference } };
    const reference = createTreeRef(animatedView, { id: "0x1", is3d: true, varnix });
    expect(await drawCompletely(createViewport([1012, 12, 12], 16), reference)).toEqual(["-0-1-0-0-0-1"]);
    // Covers 2004 to 2020 along x, where the box would be if the shift were applied twice.
    expect(await drawCompletely(createViewport([2012, 12, 12], 16), reference)).toEqual([]);
  });

  test("of a new cut take the place of the old ones all at once", async () => {
    const cutView = { ...view, closingClip: undefined as string | undefined };
    const reference = createTreeRef(cutView, { id: "0x1", is3d: true, varnix });
    const viewport = createViewport(...firstOctant);
    const fine = await drawCompletely(viewport, reference);
    const uncut = reference.treeOwner.tileTree;
    cutView.closingClip = "[]";
    // Gathers what is drawn in the frames up to the first one from the new tree. If a coarser tile
    // of either tree were shown in between, the set would have more than the one id.
    const drawn = new Set<string>();
    await vi.waitUntil(() => {
      const tiles = drawTiles(viewport, reference);
      for (const id of toIds(tiles)) drawn.add(id);
      // The ids are the same in both trees, so only the tree of a tile tells whether the change
      // has happened.
      return tiles.length > 0 && tiles[0].tree !== uncut;
    });
    expect([...drawn]).toEqual(fine);
  });

  test("that fail leave the coarse one, and are asked for three times at most", async () => {
    TestTiles.isFailing = (contentId) => contentId === "-1-1-0-0-0-1";
    const reference = createReference();
    expect(await drawCompletely(createViewport(...firstOctant), reference)).toEqual(["-1-0-0-0-0-1"]);
    expect(TestTiles.requested.filter((id) => id === "-1-1-0-0-0-1")).toHaveLength(3);
  });

  test("that fail leave the one just above them, however short memory is", async () => {
    admin.onShutDown();
    startAdmin({ gpuMemoryLimit: 1 });
    TestTiles.isFailing = (contentId) => contentId === "-1-2-0-0-0-1";
    // Depth 1 has to stay as the best there is. If the short memory drove it out, the view would
    // fall back to the first tile, two levels above the one that fails.
    expect(await drawCompletely(createViewport([12, 12, 12], 6), createReference())).toEqual(["-1-1-0-0-0-1"]);
  });

  test("that fail after a change of the model leave no old picture, and come back with the next change", async () => {
    const reference = createReference();
    const viewport = createViewport(...whole);
    await drawCompletely(viewport, reference);
    TestTiles.isFailing = () => true;
    varnix.tiles.reloadModel("0x1");
    // Directly after the change the old picture is still shown, so that the view doesn't go blank
    // while the new one loads.
    expect(drawFrame(viewport, reference)).toEqual(["-1-0-0-0-0-1"]);
    // Once loading has failed for good, the old picture would show a state that no longer exists,
    // so nothing is drawn.
    expect(await drawCompletely(viewport, reference)).toEqual([]);
    TestTiles.isFailing = () => false;
    varnix.tiles.reloadModel("0x1");
    expect(await drawCompletely(viewport, reference)).toEqual(["-1-0-0-0-0-1"]);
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
      // Without this the viewport would still count as showing its tile, which would then have to
      // stay in memory.
      admin.forgetUser(viewport);
    }
    admin.process();
    expect(admin.totalTileContentBytes).toBeLessThanOrEqual(2500);
    // The first part was seen longest ago. Whether or not it was freed, the view must get its fine
    // tile back.
    expect(await drawCompletely(octants[0], reference)).toEqual(["-1-1-0-0-0-1"]);
  });

  test("that show nothing aren't asked for again when the tree has forgotten them", async () => {
    admin.onShutDown();
    startAdmin({ tileExpirationTime: QoDuration.fromMilliseconds(0) });
    TestTiles.isEmpty = (contentId) => contentId === "-1-1-0-0-0-1";
    const reference = createReference();
    const viewport = createViewport(...firstOctant);
    expect(await drawCompletely(viewport, reference)).toEqual([]);
    admin.forgetUser(viewport);
    // Pruning is repeated because the children may still be in use at first. Once they are gone,
    // the tree can't learn from them that one of them was empty.
    await vi.waitUntil(() => {
      reference.treeOwner.tileTree?.prune();
      return reference.treeOwner.tileTree?.rootTile.children === undefined;
    });
    expect(await drawCompletely(viewport, reference)).toEqual([]);
    // Still one request for each tile: that the part shows nothing is known without its tile
    // object.
    expect(TestTiles.requested).toEqual(["-1-0-0-0-0-1", "-1-1-0-0-0-1"]);
  });

  test("aren't loaded ahead of need when memory is short: they would be freed at once, and loaded again", async () => {
    admin.onShutDown();
    startAdmin({ gpuMemoryLimit: 1 });
    const viewport = createViewport([12, 12, 12], 6);
    expect(await drawCompletely(viewport, createReference())).toEqual(["-1-2-0-0-0-1"]);
    // With enough memory the tile between would now be loaded after the one shown, as the test of
    // that order expects. Here nothing further may be on its way.
    expect(admin.getNumRequestsForUser(viewport)).toBe(0);
  });

  test("that a view shows stay, however short memory is", async () => {
    admin.onShutDown();
    startAdmin({ gpuMemoryLimit: 1 });
    const reference = createReference();
    const viewport = createViewport(...whole);
    await drawCompletely(viewport, reference);
    admin.process();
    expect(drawFrame(viewport, reference)).toEqual(["-1-0-0-0-0-1"]);
    // One request in total proves that the tile was not freed and fetched again between the two
    // frames.
    expect(TestTiles.requested).toHaveLength(1);
  });

  test("give way to elements that change while somebody edits, and come back with the changes", async () => {
    const reference = createReference() as PrimaryTreeReference;
    const viewport = createViewport(...whole);
    const ids = elements.map(({ id }) => id);
    expect(findVisibleElements(await drawCompleteScene(viewport, reference))).toEqual(ids);

    // Stands in for an editing session with just the two events that the tree listens to.
    const scope = {
      onGeometryChanges: new QoEvent<(changes: readonly ModelGeometryChanges[]) => void>(),
      onExiting: new QoEvent<() => void>(),
    };
    const tree = reference.treeOwner.tileTree;
    tree?.enterEditingScope(scope as unknown as TreeEditingScope);
    const [moved, deleted, ...others] = ids;
    const range = new Range3d(10, 10, 10, 14, 14, 14);
    const changes = new Map<string, ElementGeometryChange>([
      [moved, { id: moved, type: DbOpcode.Update, range }],
      [deleted, { id: deleted, type: DbOpcode.Delete }],
    ]);
    scope.onGeometryChanges.raiseEvent([{ id: "0x1", geometryGuid: "b", range: modelRange, elements: changes }]);
    // The old form stays until the new one is there, and neither is ever drawn twice.
    const meanwhile = new SceneContext(viewport, AppServices.renderSystem, admin);
    reference.addToScene(meanwhile);
    // The deleted element goes at once, as nothing has to be loaded for that. The moved one is
    // still there exactly once.
    expect(findVisibleElements(meanwhile.scene)).toEqual([moved, ...others]);
    expect(findVisibleElements(await drawCompleteScene(viewport, reference))).toEqual([moved, ...others]);
    expect(tree?.editingState).toBe("dynamic");

    scope.onExiting.raiseEvent();
    // The first frame after editing must not be empty: what was shown stays until the tiles with
    // the changes are loaded.
    const atOnce = new SceneContext(viewport, AppServices.renderSystem, admin);
    reference.addToScene(atOnce);
    expect(findVisibleElements(atOnce.scene)).not.toEqual([]);
    await drawCompleteScene(viewport, reference);
    // Leaving the session gives the reference a new tree, and the old one is disposed once it has
    // been replaced.
    expect(reference.treeOwner.tileTree).not.toBe(tree);
    expect(tree?.isDisposed).toBe(true);
  });

  test("colour a reality model by their bodies when it has them as classifier", async () => {
    const viewport = createViewport(...whole);
    const classifiers = new SpatialClassifiersState({});
    const classifier = new SpatialClassifier("0x1", "zones", { isVolumeClassifier: true });
    classifiers.add(classifier);
    classifiers.setActive(classifier);
    const classification = new RealityClassification(classifiers, varnix);
    // Each try is a whole frame of its own, as a scene is filled once and then finished. The first
    // frames are empty while the tiles of the classifier load.
    const context = await vi.waitUntil(() => {
      const frame = new SceneContext(viewport, AppServices.renderSystem, admin);
      classification.addToScene(frame, "0x77");
      frame.finish();
      admin.process();
      return frame.scene.foreground.length > 0 && frame;
    });
    expect(context.scene.volumeClassifier).toEqual({ classifier, modelId: "0x1" });
    expect(findVisibleElements(context.scene)).toEqual(elements.map(({ id }) => id));
  });

  test("free their graphics with the connection", async () => {
    await drawCompletely(createViewport(...firstOctant), createReference());
    // The first tile and the one for the first part. The count covers the whole run, so it is
    // right only if the tests before have freed their graphics.
    expect(TestBatch.alive.size).toBe(2);
    await varnix.close();
    expect(TestBatch.alive.size).toBe(0);
  });
});
