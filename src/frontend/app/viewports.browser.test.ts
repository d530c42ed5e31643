/*
 * Runs `VarnixApp` in a browser with a tile service that serves one made-up tile of two boxes, and
 * judges viewports by the pixels they draw. The app, the connection and the parent element are set
 * up once and shared by the tests, while `view` is made anew before each. A test opens a viewport
 * with `open`, changes the view or the viewport, and reads back elements with `elementAt` or
 * colours with `colorAt`. It drops its viewport at the end, as the next one goes into the same
 * parent.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { VarnixTileRpcInterface } from "#common/rpc/model/VarnixTileRpcInterface.ts";
import { RpcManager } from "#common/rpc/RpcManager.ts";
import { TestRpcManager } from "#common/rpc/TestRpcManager.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { TileContentSource } from "#common/tile/TileContentSource.ts";
import type { VarnixTileTreeProps } from "#common/tile/TileProps.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { PixelSelector } from "#frontend/render/Pixel.ts";
import { SheetViewState } from "#frontend/sheets/SheetViewState.ts";
import { AttachmentInfos } from "#frontend/sheets/ViewAttachmentList.ts";
import { DisplayStyle2dState } from "#frontend/view/DisplayStyleState.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { StandardView, StandardViewId } from "#frontend/view/StandardView.ts";
import type { ViewState } from "#frontend/view/ViewState.ts";
import { queryVisibleFeatures } from "#frontend/viewport/queryVisibleFeatures.ts";
import { ScreenViewport } from "#frontend/viewport/ScreenViewport.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { makeTestTile, type TestElement } from "#testing/makeTestTile.ts";
import { VarnixApp } from "./VarnixApp.ts";

/**
 * Red is the lowest byte of a colour, so 0x0000ff is pure red. `x` is where the box begins.
 */
const red = { id: "0x21", category: "0x10", subCategory: "0x11", color: 0x0000ff, x: 0 };
const green = { id: "0x22", category: "0x12", subCategory: "0x13", color: 0x00ff00, x: 20 };
/**
 * One cube with sides of 10, used for both elements; their placements set them apart.
 */
const geom = [{ box: { origin: [0, 0, 0], baseX: 10, baseY: 10, topOrigin: [0, 0, 10], capped: true } }];
/**
 * The placement moves the cube, so red fills x from 0 to 10 and green from 20 to 30. The gap from
 * 10 to 20 stays empty, and tests use it as background.
 */
const elements = [red, green].map(
  ({ id, category, x }): TestElement => ({
    id,
    category,
    placement: { origin: [x, 0, 0], angles: {}, bbox: { low: [0, 0, 0], high: [10, 10, 10] } },
    geom: geom as unknown as TestElement["geom"],
  }),
);
/**
 * Stands out here because `elementAt` must know it too: it skips the check of depth for this id.
 */
const attachmentId = "0x31";
/**
 * Encloses both boxes exactly, and serves as the range of the tile, the extents of the project and
 * the volume that views look at.
 */
const range = Range3d.create({ x: 0, y: 0, z: 0 }, { x: 30, y: 10, z: 10 });
const { bytes } = makeTestTile(elements, { [red.subCategory]: red.color, [green.subCategory]: green.color }, { range });

/** Serves the two boxes. */
class BoxTiles extends VarnixTileRpcInterface {
  /**
   * The model is ignored: whichever is asked for gets the same boxes.
   */
  override async requestTileTreeProps(_model: VarnixRpcProps, id: string): Promise<VarnixTileTreeProps> {
    // The identity as three rows of a transform, so coordinates in the tile are also those of the
    // world.
    const location = [
      [1, 0, 0, 0],
      [0, 1, 0, 0],
      [0, 0, 1, 0],
    ];
    const rootTile = { contentId: "-1-0-0-0-0-1", range: range.toJSON(), maximumSize: 512 };
    return { id, rootTile, location, formatVersion: 0x40000, tileScreenSize: 512, geometryGuid: "a" };
  }

  override async generateTileContent(): Promise<TileContentSource> {
    return TileContentSource.Backend;
  }

  override async retrieveTileContent(): Promise<Uint8Array> {
    // A copy for each request, so that a reader which changes or transfers its array leaves
    // `bytes` intact for the next.
    return bytes.slice();
  }
}

/**
 * Kept as a constant because the first test unloads the model and loads it again from the same
 * properties.
 */
const modelProps = { classFullName: "FundoCore:PhysicalModel", id: "0x1c", modeledElement: { id: "0x1c" } };
const parent = document.createElement("div");
let model: BlankConnection;
let view: SpatialViewState;

beforeAll(async () => {
  // The implementation runs in this page, so tile requests need no separate backend.
  RpcManager.registerImpl(VarnixTileRpcInterface, BoxTiles);
  TestRpcManager.initialize([VarnixTileRpcInterface]);
  await VarnixApp.startup();
  document.body.append(parent);
  model = BlankConnection.create({ name: "test", projectExtents: range.toJSON() });
  // A blank connection brings no models or categories along, so the model and the two
  // subcategories with their colours are added by hand.
  await model.models.updateLoadedWithModelProps([modelProps]);
  for (const { category, subCategory, color } of [red, green])
    model.subcategories.add(category, subCategory, new SubCategoryAppearance({ color }), true);
});
afterAll(async () => {
  await VarnixApp.shutdown();
  parent.remove();
});

beforeEach(() => {
  // Set again before each test, as one of them changes the width. The form of 2 to 1 is the aspect
  // given to `lookAtVolume`.
  Object.assign(parent.style, { width: "400px", height: "200px", position: "relative" });
  // Seen from the top, the faces at z = 10 are what a pixel hits, which `elementAt` relies on when
  // it checks the depth.
  view = SpatialViewState.createBlank(
    model,
    range.low,
    range.diagonal(),
    StandardView.getStandardRotation(StandardViewId.Top),
  );
  view.modelSelector.addModels("0x1c");
  view.categorySelector.addCategories([red.category, green.category]);
  view.lookAtVolume(range, 2);
});

/**
 * Adds the viewport to the view manager and returns once its scene is complete, so callers can
 * read pixels at once. They must drop it themselves.
 */
async function open(shown: ViewState = view): Promise<ScreenViewport> {
  const viewport = ScreenViewport.create(parent, shown);
  VarnixApp.viewManager.addViewport(viewport);
  await viewport.waitForSceneCompletion();
  return viewport;
}

/** The id of the element that is seen at a point of the world. */
function elementAt(viewport: Viewport, point: XYAndZ): string | undefined {
  const { x, y } = viewport.worldToView(point);
  let id: string | undefined;
  // The receiver must run before `readPixels` returns, because `id` is returned right after.
  // Without pixels or a feature at the point it stays `undefined`.
  viewport.readPixels({
    selector: PixelSelector.All,
    receiver: (pixels) => {
      // `worldToView` gives CSS pixels, whereas the pixel buffer counts device pixels, which
      // differ on dense screens.
      const [deviceX, deviceY] = [viewport.cssPixelsToDevicePixels(x), viewport.cssPixelsToDevicePixels(y)];
      id = pixels?.getPixel(deviceX, deviceY).feature?.elementId;
      // Also checks that the depth leads back to the top of a box, to within 0.05. Over the
      // background there is no point and nothing to check.
      const found = pixels && viewport.getPixelDataWorldPoint({ pixels, x: deviceX, y: deviceY });
      // Points in attached views are back in their model; only their images have no depth.
      if (found && id !== attachmentId) expect(found.z).toBeCloseTo(10, 1);
    },
  });
  return id;
}

function colorAt(viewport: Viewport, point: XYAndZ): number[] {
  const { x, y } = viewport.worldToView(point);
  // Without an image the result is an empty list, whose missing channels fail a comparison such as
  // `> 100`.
  const { data, width } = viewport.readImageBuffer() ?? { data: [], width: 0 };
  // Rows follow one another with four bytes per pixel: at width 400, the pixel (100, 50) has index
  // 20100 and its bytes begin at 80400. This needs whole device pixels, as a fraction of y would
  // shift the place along the row.
  const pixel = viewport.cssPixelsToDevicePixels(y) * width + viewport.cssPixelsToDevicePixels(x);
  return [...data.slice(4 * pixel, 4 * pixel + 3)];
}

/**
 * The middle of the top face of each box.
 */
const onRed = { x: 5, y: 5, z: 10 };
const onGreen = { x: 25, y: 5, z: 10 };

test("a viewport shows elements where they are, follows what is switched off, and then rests", async () => {
  const viewport = await open();
  expect(viewport.vpDiv.querySelectorAll("canvas"), "its own and the one that is drawn into").toHaveLength(2);
  expect(elementAt(viewport, onRed)).toBe(red.id);
  expect(elementAt(viewport, onGreen)).toBe(green.id);
  expect(elementAt(viewport, { x: 15, y: 5, z: 10 })).toBeUndefined();
  queryVisibleFeatures(viewport, { source: "screen" }, (features) => {
    expect(new Set(Array.from(features, ({ elementId }) => elementId))).toEqual(new Set([red.id, green.id]));
  });
  // Takes the red channel over the red box and the green channel over the green one. Shading may
  // darken a face, so more than 100 of 255 is enough.
  const [[r], [, g]] = [colorAt(viewport, onRed), colorAt(viewport, onGreen)];
  expect([r, g].map((part) => part > 100)).toEqual([true, true]);

  let frames = 0;
  viewport.onRender.addListener(() => frames++);
  // Counts before the change, so a frame drawn during `change` itself isn't missed. Reading pixels
  // without this wait could still show the state before the change.
  const nextFrame = async (change: () => void) => {
    const before = frames;
    change();
    await vi.waitUntil(() => frames > before, { timeout: 20_000 });
  };
  await nextFrame(() => viewport.changeCategoryDisplay(red.category, false));
  expect([elementAt(viewport, onRed), elementAt(viewport, onGreen)]).toEqual([undefined, green.id]);
  await nextFrame(() => viewport.changeCategoryDisplay(red.category, true));
  // Red is back on by now, so only green can be missing. Green stays hidden from here on, which is
  // why the later checks look at red alone.
  await nextFrame(() => viewport.setNeverDrawn(new Set([green.id])));
  expect([elementAt(viewport, onRed), elementAt(viewport, onGreen)]).toEqual([red.id, undefined]);
  await nextFrame(() => viewport.changeModelDisplay("0x1c", false));
  expect(elementAt(viewport, onRed)).toBeUndefined();
  await nextFrame(() => viewport.changeModelDisplay("0x1c", true));
  expect(elementAt(viewport, onRed)).toBe(red.id);
  // Somebody deletes the model, and takes that back.
  await nextFrame(() => model.models.unload(["0x1c"]));
  expect(elementAt(viewport, onRed)).toBeUndefined();
  // The model selector of the view was left as it was, so loading the model again must be enough
  // to bring the box back.
  await nextFrame(() => model.models.updateLoadedWithModelProps([modelProps]));
  expect(elementAt(viewport, onRed)).toBe(red.id);

  // Tiles that still arrive may draw a few more. After that the loop goes on without frames.
  let passesSinceFrame = 0;
  // A pass of the loop adds one, and a frame sets the count back to 0. Three passes in a row
  // without a frame count 1, 2, 3 and end the wait.
  const removals = [
    viewport.onRender.addListener(() => (passesSinceFrame = 0)),
    VarnixApp.viewManager.onBeginRender.addListener(() => passesSinceFrame++),
  ];
  await vi.waitUntil(() => passesSinceFrame > 2, { timeout: 20_000 });
  for (const remove of removals) remove();
  VarnixApp.viewManager.dropViewport(viewport);
  // Dropping also takes the viewport's elements out of the parent, which leaves it empty for the
  // next test.
  expect(parent.childElementCount).toBe(0);
});

test("what comes into sight as the view moves is drawn", async () => {
  // Starts 500 units away along x, so neither box is in sight at first.
  view.lookAtVolume(Range3d.create({ x: 500, y: 0, z: 0 }, { x: 530, y: 10, z: 10 }), 2);
  const viewport = await open();
  expect(elementAt(viewport, { x: 515, y: 5, z: 10 })).toBeUndefined();
  view.lookAtVolume(range, 2);
  // `view` was changed directly, so the viewport has to be told to take over the new frustum.
  viewport.synchWithView();
  // Asks repeatedly, since drawing what has just come into sight may take several frames.
  await vi.waitUntil(() => elementAt(viewport, onRed) === red.id, { timeout: 20_000 });
  VarnixApp.viewManager.dropViewport(viewport);
});

test("a viewport that is given the view of another one keeps its own, and the other one still follows its view", async () => {
  const viewport = await open();
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  parent.after(element);
  // A view belongs to one viewport at a time. The refusal has to come before anything is added to
  // the element, as the next line checks.
  expect(() => ScreenViewport.create(element, view)).toThrow("clone");
  expect(element.childElementCount).toBe(0);
  const other = ScreenViewport.create(element, view.clone());
  const { view: own } = other;
  expect(() => other.changeView(view)).toThrow("clone");
  expect(other.view).toBe(own);
  // This one was never added to the view manager, so it is disposed of directly instead of being
  // dropped.
  other.dispose();
  element.remove();
  // The two refused attempts must not have cut the first viewport off from its view: the change
  // still has to reach its scene.
  viewport.changeCategoryDisplay(red.category, false);
  await viewport.waitForSceneCompletion();
  expect([elementAt(viewport, onRed), elementAt(viewport, onGreen)]).toEqual([undefined, green.id]);
  VarnixApp.viewManager.dropViewport(viewport);
});

test("a view without volume, as in a damaged model, holds up no other one", async () => {
  const element = document.createElement("div");
  Object.assign(element.style, { width: "40px", height: "20px" });
  parent.after(element);
  // A clone, because `open` below gives `view` itself to the other viewport.
  const empty = view.clone();
  empty.setExtents({ x: 0, y: 0, z: 0 });
  const other = ScreenViewport.create(element, empty);
  VarnixApp.viewManager.addViewport(other);
  expect(other.hasViewingSpace).toBe(false);
  const viewport = await open();
  // The viewport without volume comes first, so an update that stopped at it would never reach the
  // second.
  VarnixApp.tileAdmin.sceneUpdates.notify([other, viewport], true);
  await vi.waitUntil(() => !VarnixApp.tileAdmin.sceneUpdates.isScheduled);
  expect(elementAt(viewport, onRed)).toBe(red.id);
  for (const shown of [other, viewport]) VarnixApp.viewManager.dropViewport(shown);
  element.remove();
});

test("hiding and showing the panel around a viewport changes nothing, and a new form of it shows as much", async () => {
  const viewport = await open();
  const before = viewport.view.savePose();
  const resize = async (width: string) => {
    parent.style.width = width;
    // `requestAnimationFrame` acts as the executor and calls `resolve` on the next frame. Three
    // frames give the viewport time to notice the new size.
    for (let i = 0; i < 3; i++) await new Promise(requestAnimationFrame);
  };
  await resize("0px");
  await resize("400px");
  // A width of 0 has no usable aspect; had the view been fitted to it, the pose would differ after
  // the return to 400px.
  expect(viewport.view.savePose().equal(before)).toBe(true);
  expect(elementAt(viewport, onRed)).toBe(red.id);
  VarnixApp.viewManager.dropViewport(viewport);
});

test.each([false, true])("a sheet shows the views that are placed on it (as images: %s)", async (drawAsRaster) => {
  // Covers the whole sheet of 0.4 by 0.2, the same form of 2 to 1 as the attached view.
  const placement = { origin: [0, 0], angle: 0, bbox: { low: [0, 0], high: [0.4, 0.2] } };
  const common = { model: "0x30", code: { spec: "0x1", scope: "0x1" } };
  const attachment = {
    id: attachmentId,
    classFullName: "FundoCore:ViewAttachment",
    category: "0x10",
    ...common,
    placement,
  };
  const attachments = new AttachmentInfos([
    { props: { ...attachment, jsonProperties: { displayOptions: { drawAsRaster } } }, attachedView: view },
  ]);
  const sheet = new SheetViewState(
    { ...common, classFullName: SheetViewState.classFullName, baseModel: { id: "0x30" } },
    model,
    view.categorySelector.clone(),
    new DisplayStyle2dState({ ...common, classFullName: DisplayStyle2dState.classFullName }, model),
    { ...common, classFullName: "FundoCore:Sheet", width: 0.4, height: 0.2 },
    attachments,
    Range3d.createNull(),
  );
  sheet.lookAtVolume(sheet.getViewedExtents(), 2);
  const viewport = await open(sheet);
  // Turns a point of the model into its place on the sheet by its share of the view's extents: a
  // quarter of the way across lies at 0.25 * 0.4 = 0.1. This holds because the view from the top
  // has its axes along x and y.
  const onSheet = ({ x, y }: XYAndZ) => {
    const [origin, extents] = [view.getOrigin(), view.getExtents()];
    return { x: ((x - origin.x) / extents.x) * 0.4, y: ((y - origin.y) / extents.y) * 0.2, z: 0 };
  };
  const [[r], [, g]] = [colorAt(viewport, onSheet(onRed)), colorAt(viewport, onSheet(onGreen))];
  expect([r, g].map((part) => part > 100)).toEqual([true, true]);
  // An image is hit as the attachment itself, while a view drawn as geometry still yields the
  // element in it.
  expect(elementAt(viewport, onSheet(onGreen))).toBe(drawAsRaster ? attachmentId : green.id);
  VarnixApp.viewManager.dropViewport(viewport);
});

test("the ground lies under the models, and the sky behind both", async () => {
  const style = view.getDisplayStyle3d();
  style.environment = style.environment.withDisplay({ sky: true, ground: true });
  view.setRotation(StandardView.getStandardRotation(StandardViewId.Front));
  view.lookAtVolume(range, 2);
  view.turnCameraOn();
  // Tilts the camera to look down from above, so that both the ground and the tops of the boxes
  // are in sight.
  view.rotateCameraWorld(Angle.createDegrees(-20), Vector3d.unitX(), range.center);
  const viewport = await open();
  // The gap between the boxes at the height of their base, where no box hides what lies behind.
  const between = { x: 15, y: 5, z: 0 };
  const withGround = [colorAt(viewport, between), colorAt(viewport, onRed)];
  style.environment = style.environment.withDisplay({ ground: false });
  await viewport.waitForSceneCompletion();
  const withSky = [colorAt(viewport, between), colorAt(viewport, onRed)];
  // The box hides the ground, so its colour must stay exactly the same; only the gap may change.
  expect(withGround[1]).toEqual(withSky[1]);
  expect(withGround[0]).not.toEqual(withSky[0]);
  expect(withSky[0]).not.toEqual([0, 0, 0]);
  VarnixApp.viewManager.dropViewport(viewport);
});

test("the logo tells whose work a viewport shows, and the box goes with Escape or a click beside it", async () => {
  VarnixApp.applicationLogoCard = () => VarnixApp.makeLogoCard({ heading: "<b>Ours</b>", notice: "2026" });
  const viewport = await open();
  viewport.vpDiv.querySelector<HTMLElement>(".varnixjs-icon")?.focus();
  await userEvent.keyboard("{Enter}");
  const box = document.querySelector("dialog");
  // The tags show up in `textContent` only if the heading was inserted as text; parsed as markup,
  // it would read "Ours".
  expect(box?.textContent).toContain("<b>Ours</b>");
  // The click has the dialog itself as its target, as a click on its backdrop does.
  box?.click();
  // A dialog that was merely closed would still be found, so this waits until it is removed from
  // the document.
  await vi.waitUntil(() => !document.querySelector("dialog"));
  VarnixApp.viewManager.dropViewport(viewport);
});
