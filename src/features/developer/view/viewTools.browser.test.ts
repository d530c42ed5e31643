/*
 * Runs key-ins as text through `VarnixApp.tools.parseAndRun` against a viewport that shows two
 * boxes, then reads from the viewport, its view or the app what has changed. That one viewport is
 * opened before the first test and closed after the last, so what a key-in sets stays set for the
 * tests and table rows that follow. Only the messages and the selection are cleared between tests.
 * A row that is moved, added or left out can therefore change what later ones should expect.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { Feature } from "#common/render/Feature.ts";
import { FrontendDevTools } from "#features/developer/FrontendDevTools.ts";
import { VarnixApp } from "#frontend/app/VarnixApp.ts";
import { FlashSettings } from "#frontend/render/FlashSettings.ts";
import { NotificationManager, type NotifyMessageDetails } from "#frontend/services/NotificationManager.ts";
import { ParseAndRunResult } from "#frontend/tools/ToolRegistry.ts";
import { showBoxes } from "#frontend/tools/testing/showBoxes.ts";
import type { CameraViewState } from "#frontend/view/CameraViewState.ts";
import type { DisplayStyle3dState } from "#frontend/view/DisplayStyleState.ts";
import { queryVisibleFeatures } from "#frontend/viewport/queryVisibleFeatures.ts";
import type { Viewport } from "#frontend/viewport/Viewport.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { reverseTimeline } from "./SetScheduleScriptTool.ts";
import { viewTools } from "./viewTools.ts";

/**
 * Filled by `Messages` with what tools report, and read by the test of saved rendering styles.
 */
const messages: string[] = [];

class Messages extends NotificationManager {
  /**
   * Joins both parts of a message into one string, so each message is one entry whichever part
   * holds the text that a test looks for.
   */
  override outputMessage({ briefMessage, detailedMessage }: NotifyMessageDetails): void {
    messages.push(`${briefMessage} ${detailedMessage ?? ""}`);
  }
}

/**
 * Ids of the elements with where they stand, 20 apart along x. The test of what is on the screen
 * looks from x to x + 10 and counts on finding one box at 0 and the other at 20.
 */
const elements = { "0x21": [0, 0, 0], "0x22": [20, 0, 0] } as const;
let shown: Awaited<ReturnType<typeof showBoxes>>;

beforeAll(async () => {
  shown = await showBoxes(elements, { notifications: new Messages(new EmptyLocalization()) });
  await FrontendDevTools.initialize();
});
beforeEach(() => {
  // Emptied in place, because `Messages` pushes to this same array.
  messages.length = 0;
  shown.model.selectionSet.emptyAll();
});
afterAll(() => shown.close());

/**
 * Any result but `Success` counts as false, so a row that expects false doesn't tell in which way
 * the key-in failed.
 */
const run = async (keyin: string) => (await VarnixApp.tools.parseAndRun(keyin)) === ParseAndRunResult.Success;

/**
 * The cast isn't checked at run time; it gives access to settings of 3D styles, such as the
 * environment.
 */
const getStyle = ({ displayStyle }: Viewport) => (displayStyle as DisplayStyle3dState).settings;

/**
 * `read` is called after the key-in has run. It gets the viewport, but may look at the app
 * instead, as the row for units does.
 */
type Case = [keyin: string, read: (viewport: Viewport) => unknown];

test.each<Case>([
  ["Toggle3dManipulations", ({ view }) => view.allow3dManipulations()],
  ["ToggleViewAttachmentBoundaries", (viewport) => viewport.wantViewAttachmentBoundaries],
  ["ToggleViewAttachmentClipShapes", (viewport) => viewport.wantViewAttachmentClipShapes],
  ["ToggleSectionCut", (viewport) => getStyle(viewport).clipStyle.produceCutGeometry],
  ["ToggleWiremesh", ({ viewFlags }) => viewFlags.wiremesh],
  ["WoWIgnoreBackground", (viewport) => getStyle(viewport).whiteOnWhiteReversal.ignoreBackgroundColor],
  ["ChangeUnits", () => VarnixApp.quantityFormatter.activeUnitSystem === "metric"],
])("%s: on, off, the other way round and back, and nothing for nonsense", async (keyin, read) => {
  // The value from the start is kept so that the last step can put it back for the tests that
  // follow.
  const { viewport } = shown;
  const before = read(viewport);
  // Traced from any start: "on" gives true, "ON" shows that case doesn't matter and that a
  // repeated "on" doesn't flip, "off" gives false, then no argument flips to true and back to
  // false. "sideways" has to leave that false alone.
  for (const [argument, expected] of [
    ["on", true],
    ["ON", true],
    ["off", false],
    ["", true],
    ["", false],
    ["sideways", false],
    [before ? "on" : "off", before],
  ] as const) {
    // The result isn't looked at here, just the state, because tools differ in whether they report
    // nonsense as a failure.
    await run(`${keyin} ${argument}`);
    expect(read(viewport), `after "${keyin} ${argument}"`).toBe(expected);
  }
});

// Rows run from top to bottom and build on each other. The third `ShowTileVolumes` gives 0 because
// the rows before left 1, and "RESET" gives 3 because `DefaultTileSizeMod 3` came earlier.
// `result` is true unless a row says otherwise. A refused key-in expects the value from the row
// before, and so do some that succeed without an effect, such as `DefaultTileSizeMod abc`.
test.each<[...Case, expected: unknown, result?: boolean]>([
  ["ShowTileVolumes", (viewport) => viewport.debugBoundingBoxes, 1],
  ["ShowTileVolumes cubes", (viewport) => viewport.debugBoundingBoxes, 1],
  ["ShowTileVolumes", (viewport) => viewport.debugBoundingBoxes, 0],
  ["ShowTileVolumes Sphere", (viewport) => viewport.debugBoundingBoxes, 5],
  ["ShowTileVolumes none", (viewport) => viewport.debugBoundingBoxes, 0],
  ["SetAspectRatioSkew 2", ({ view }) => view.getAspectRatioSkew(), 2],
  ["SetAspectRatioSkew wide", ({ view }) => view.getAspectRatioSkew(), 2, false],
  ["SetAspectRatioSkew", ({ view }) => view.getAspectRatioSkew(), 1],
  ["ChangeHiliteMode intersection", ({ varnix }) => varnix.hilited.modelSubCategoryMode, "intersection"],
  ["ChangeHiliteMode both", ({ varnix }) => varnix.hilited.modelSubCategoryMode, "intersection"],
  ["ChangeFlashSettings i=0.5", (viewport) => viewport.flashSettings, new FlashSettings({ maxIntensity: 0.5 })],
  ["ChangeFlashSettings i=1 m=z", (viewport) => viewport.flashSettings.maxIntensity, 0.5, false],
  [
    "ChangeFlashSettings mode=h dur=2",
    ({ flashSettings: f }) => [f.litMode, f.duration.seconds, f.maxIntensity],
    [0, 2, 0.5],
  ],
  ["ChangeFlashSettings DEFAULT", (viewport) => viewport.flashSettings, new FlashSettings()],
  ["DefaultTileSizeMod 3", (viewport) => viewport.tileSizeModifier, 3],
  ["DefaultTileSizeMod abc", (viewport) => viewport.tileSizeModifier, 3],
  ["DefaultTileSizeMod 0", (viewport) => viewport.tileSizeModifier, 3],
  ["ViewportTileSizeMod 2", (viewport) => viewport.tileSizeModifier, 2],
  ["ViewportTileSizeMod much", (viewport) => viewport.tileSizeModifier, 2],
  ["ViewportTileSizeMod RESET", (viewport) => viewport.tileSizeModifier, 3],
  ["AnimationInterval 500", () => VarnixApp.animationInterval?.milliseconds, 500],
  ["AnimationInterval never", () => VarnixApp.animationInterval, undefined],
  ["ToggleSkybox", (viewport) => getStyle(viewport).environment.displaySky, true],
  ["ToggleSkybox", (viewport) => getStyle(viewport).environment.displaySky, false],
  ["ChangeBackgroundColor #00AEEF", ({ view }) => view.backgroundColor.toHexString(), "#00aeef"],
  ["ChangeBackgroundColor gloomy", ({ view }) => view.backgroundColor.toHexString(), "#00aeef", false],
  [`ApplyRenderingStyle "{""backgroundColor"": 255}"`, ({ view }) => view.backgroundColor.tbgr, 255],
  ["ApplyRenderingStyle {", ({ view }) => view.backgroundColor.tbgr, 255, false],
  ["ApplyRenderingStyle null", ({ view }) => view.backgroundColor.tbgr, 255, false],
  ["OverrideSubCategory i=0x11,sky v=0", ({ view }) => view.displayStyle.isSubCategoryVisible("0x11"), false],
  [
    "OverrideSubCategory i=0x11 v=yes w=3",
    (viewport) => getStyle(viewport).getSubCategoryOverride("0x11")?.toJSON(),
    { weight: 3 },
  ],
  ["OverrideSubCategory i=0x11", (viewport) => getStyle(viewport).getSubCategoryOverride("0x11"), undefined],
  ["SetScheduleScript {", ({ view }) => view.scheduleScript, undefined, false],
  ["SetScheduleScript 5", ({ view }) => view.scheduleScript, undefined, false],
  [
    `SetScheduleScript "[{""modelId"":""0x1c"",""elementTimelines"":[]}]"`,
    ({ view }) => view.scheduleScript?.modelTimelines.length,
    1,
  ],
  ["SetScheduleScript", ({ view }) => view.scheduleScript, undefined],
  [
    "ViewportAddRealityModel https://example.com/tileset.json",
    ({ displayStyle }) => displayStyle.contextRealityModelStates.map(({ url }) => url),
    ["https://example.com/tileset.json"],
  ],
])("%s", async (keyin, read, expected, result = true) => {
  expect(await run(keyin)).toBe(result);
  // Compares by content, since rows expect new arrays and new `FlashSettings` that are never the
  // same object as the one read.
  expect(read(shown.viewport)).toEqual(expected);
});

test("each tool runs without a view", async () => {
  const { viewManager } = VarnixApp;
  // From here `selectedView` is undefined, which takes the tools down their paths for a missing
  // viewport.
  viewManager.clearSelectedView();
  const { Success, FailedToRun } = ParseAndRunResult;
  for (const { toolId, minArgs } of viewTools) {
    // Gives each tool as many arguments as it needs at least, so that their number is no reason to
    // turn the key-in away: for `minArgs` of 2 the text ends in "1 1 ".
    const result = await VarnixApp.tools.parseAndRun(`${toolId} ${"1 ".repeat(minArgs)}`);
    // A tool may do nothing and succeed, or refuse; both are fine without a view, and any other
    // result fails the test.
    expect([Success, FailedToRun], toolId).toContain(result);
  }
  // The tests below work on the selected view, so there has to be one again.
  await viewManager.setSelectedView();
});

test("a camera with a wider lens sees more from where it is, and one that can't be is refused", async () => {
  const { viewport } = shown;
  // With the camera on, `ChangeCamera` has the view look anew from the eye, which is what changes
  // its extents; with it off, the tool merely stores the camera.
  viewport.turnCameraOn();
  // Read afresh at each call, because the tool hands the viewport a changed clone of the view.
  const getCamera = () => (viewport.view as CameraViewState).camera;
  // The eye is copied and the width read before the key-in, to have something to compare with.
  const [eye, width] = [getCamera().eye.clone(), viewport.view.getExtents().x];
  expect(await run("ChangeCamera lens=120")).toBe(true);
  // The view takes its time to change.
  await vi.waitUntil(() => getCamera().lens.degrees > 119.99);
  expect(getCamera().eye.isAlmostEqual(eye)).toBe(true);
  // At the same focus distance the width grows with the tangent of half the lens angle: from 90 to
  // 120 degrees that is from 1 to about 1.73.
  expect(viewport.view.getExtents().x).toBeGreaterThan(1.5 * width);
  // The first two give a camera that isn't valid, the third names neither lens nor distance. The
  // lens checked afterwards shows that none of them left a trace.
  for (const refused of ["lens=0", "distance=-1", "wide"]) expect(await run(`ChangeCamera ${refused}`)).toBe(false);
  expect(getCamera().lens.degrees).toBeCloseTo(120, 1);
});

test("models are left out and shown again by their references", async () => {
  const { viewport } = shown;
  const countShown = () => {
    // The key-in only marks the scene as outdated, so a frame has to be drawn before the visible
    // features are asked for.
    viewport.renderFrame();
    // A set, so that an element that turns up in more than one feature counts once.
    const ids = new Set<string>();
    queryVisibleFeatures(viewport, { source: "tiles" }, (features) => {
      for (const { elementId } of features) ids.add(elementId);
    });
    return ids.size;
  };
  // Each row starts from the state the last one left. "all" flips, so twice gives 0 and then 2. In
  // "0,x off" the "x" is dropped and index 0 remains. In "primary 0x1d" the second word is no
  // toggle and is taken as a model id; flipping that model leaves both boxes in view.
  for (const [keyin, result, count] of [
    ["all", true, 0],
    ["all", true, 2],
    ["0,x off", true, 0],
    ["primary off 0x1D", true, 0],
    ["all on 0x1C", true, 2],
    ["primary 0x1d", true, 2],
    ["nonsense", false, 2],
  ] as const) {
    expect(await run(`ToggleTileTreeReferences ${keyin}`), keyin).toBe(result);
    expect(countShown(), keyin).toBe(count);
  }
});

test("selected elements stand out as they are told, and an empty selection ends that", async () => {
  const { viewport, model } = shown;
  // Computes the overrides anew at each call, so the answer reflects the last key-in.
  const getAppearance = (id: string) =>
    viewport.computeFeatureOverrides().getFeatureAppearance(new Feature(id, "0x11"), "0x1c");
  const white = { r: 255, g: 255, b: 255 };
  for (const [kind, rgb, emphasized] of [
    ["", undefined, undefined],
    ["emphasis", undefined, true],
    ["Color", white, undefined],
    ["both", white, true],
  ] as const) {
    // Selected again in every round, because the tool empties the selection when it is done.
    model.selectionSet.replace("0x21");
    expect(await run(`EmphasizeSelectedElements ${kind}`)).toBe(true);
    // `toEqual` passes over keys that are undefined, so for the first kind an appearance without
    // colour and emphasis matches.
    expect(getAppearance("0x21")?.toJSON(), kind).toEqual({ rgb, emphasized });
    // The box that wasn't selected is faded.
    expect(getAppearance("0x22")?.transparency, kind).toBe(0.8);
    expect([viewport.isFadeOutActive, model.selectionSet.isActive]).toEqual([true, false]);
  }
  // The last round left the selection empty, so this run ends the emphasis where the same words
  // set it before.
  expect(await run("EmphasizeSelectedElements both")).toBe(true);
  expect(getAppearance("0x21")?.toJSON()).toEqual({});
  expect(viewport.isFadeOutActive).toBe(false);
});

test("what is on the screen stands out, also when the view has moved since", async () => {
  const { viewport } = shown;
  const look = (x: number) => {
    // Without the camera there is no perspective, so the view shows just the volume it is given.
    (viewport.view as CameraViewState).turnCameraOff();
    viewport.view.lookAtVolume(new Range3d(x, 0, 0, x + 10, 10, 10), 2);
    // Without animation the next frame is drawn from the new place and not from somewhere on the
    // way.
    viewport.synchWithView({ animateFrustumChange: false });
    viewport.renderFrame();
  };
  for (const [x, id] of [
    [0, "0x21"],
    [20, "0x22"],
  ] as const) {
    // Until its tiles are there, the view shows less.
    await vi.waitFor(async () => {
      // Looks again at every attempt, so that each one draws a new frame with the tiles that have
      // come in since.
      look(x);
      expect(await run("EmphasizeVisibleElements Screen")).toBe(true);
      expect(viewport.alwaysDrawn).toEqual(new Set([id]));
    });
  }
  // Going by tiles finds both boxes, though the view still looks at the second one alone.
  expect(await run("EmphasizeVisibleElements tiles")).toBe(true);
  expect(viewport.alwaysDrawn).toEqual(new Set(["0x21", "0x22"]));
  expect(await run("EmphasizeVisibleElements pixels")).toBe(false);
});

test("a rendering style is saved as one argument that applies it again", async () => {
  const { viewport } = shown;
  await run("ChangeBackgroundColor steelblue");
  expect(await run("SaveRenderingStyle q=1 a=1")).toBe(true);
  // Takes the first message from its first quotation mark on, which drops the words before the
  // quoted argument.
  const [saved] = messages.map((text) => text.slice(text.indexOf('"')));
  // Another colour in between, or the last check would hold even if applying the style did
  // nothing.
  await run("ChangeBackgroundColor red");
  expect(await run(`ApplyRenderingStyle ${saved}`)).toBe(true);
  // The hexadecimal form of steelblue.
  expect(viewport.view.backgroundColor.toHexString()).toBe("#4682b4");
});

test("a reversed timeline has its times in order and its entries backwards", () => {
  const entries = [0, 5, 10].map((time, index) => ({ time, value: "ABC"[index] }));
  const reversed: string[] = [];
  reverseTimeline({ length: 3, getEntry: (index) => entries[index] }, (time, { value }) => reversed.push(time + value));
  // Without a timeline the callback must not be called, or "none" would show up in the result.
  reverseTimeline(undefined, () => reversed.push("none"));
  // The times still rise from 0 to 10, while the values run from C to A.
  expect(reversed).toEqual(["0C", "5B", "10A"]);
});
