/*
 * Checks display styles of a 3D view against a blank connection, without a server. Before each
 * test a new style is made on a model at longitude 9, and a counter starts that rises with each
 * `onChanged`. The tests change the style through its own methods or its settings, then read back
 * what it would draw. Loading runs asynchronously, so the tests of ground heights and timelines
 * have to wait before their last checks.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { BackgroundMapProvider } from "#common/display/BackgroundMapProvider.ts";
import { ImageMapLayerSettings } from "#common/display/MapLayerSettings.ts";
import { TerrainHeightOriginMode } from "#common/display/TerrainSettings.ts";
import { ThematicDisplay } from "#common/display/ThematicDisplay.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { Interpolation } from "#common/schedule/RenderScheduleProps.ts";
import { RenderScheduleScript } from "#common/schedule/RenderScheduleScript.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { heightProviders } from "#frontend/connection/ProjectHeights.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { DisplayStyle3dState } from "./DisplayStyleState.ts";

let style: DisplayStyle3dState;
let changes: number;

beforeEach(() => {
  const ecefLocation = EcefLocation.createFromCartographicOrigin(Cartographic.fromDegrees({ longitude: 9 })).toJSON();
  const model = BlankConnection.create({ name: "test", ecefLocation });
  const props = { classFullName: DisplayStyle3dState.classFullName, model: "0x1", code: { spec: "0x1", scope: "0x1" } };
  style = new DisplayStyle3dState(props, model);
  changes = 0;
  // Added after construction, so what the constructor does isn't counted.
  style.onChanged.addListener(() => changes++);
});

/**
 * Layer names are single letters, so the joined string shows the order of the background layers.
 */
const names = () =>
  style
    .getMapLayers(false)
    .map(({ name }) => name)
    .join("");
const attach = (name: string, index: number) =>
  style.attachMapLayer({
    settings: ImageMapLayerSettings.fromJSON({ name, formatId: "WMS", url: `https://${name}.test/` }),
    mapLayerIndex: { index, isOverlay: false },
  });

test("map layers move within their list, and what isn't there changes nothing", () => {
  // Both -1 and an index past the end append, while 0 inserts in front: "b", then "bc", then
  // "abc".
  attach("b", -1);
  attach("c", 9);
  attach("a", 0);
  expect(names()).toBe("abc");
  // The target index counts after removal: "abc" without "a" is "bc", and inserting at 2 gives
  // "bca".
  style.moveMapLayerToIndex(0, 2, false);
  expect(names()).toBe("bca");
  const before = changes;
  // With three layers the valid indices are 0 to 2. The first pair moves a layer onto itself, the
  // others have one index out of range. None may raise `onChanged`.
  for (const [from, to] of [
    [1, 1],
    [3, 0],
    [0, 4],
    [-1, 0],
  ])
    style.moveMapLayerToIndex(from, to, false);
  expect([names(), changes]).toEqual(["bca", before]);
  expect(style.clone().getMapLayers(false)).toHaveLength(3);
  // Index -1 detaches the whole list here, not just the last layer.
  style.detachMapLayerByIndex({ index: -1, isOverlay: false });
  expect(names()).toBe("");
});

test("the base of the map keeps what isn't changed, whether it is a map or a colour", () => {
  style.changeBaseMapTransparency(0.5);
  style.changeBackgroundMapProvider({ name: "BingProvider" });
  expect(style.backgroundMapBase).toMatchObject({ transparency: 0.5 });
  style.backgroundMapBase = ColorDef.red;
  style.changeBaseMapTransparency(0.2);
  // Transparency 0.2 becomes 0.2 × 255 = 51 in the colour, and the red stays.
  expect(style.backgroundMapBase).toEqual(ColorDef.from(255, 0, 0, 51));
  style.changeBackgroundMapProvider(new BackgroundMapProvider().toJSON());
  expect(style.backgroundMapBase).not.toBeInstanceOf(ColorDef);
});

test("the map is raised only by heights that are known", async () => {
  style.changeBackgroundMapProps({ groundBias: 7 });
  expect(style.backgroundMapElevationBias).toBe(7);
  // With terrain on, the height origin of 3 replaces the ground bias of 7. In `Ground` mode it is
  // relative to the ground at the project, so the bias is `undefined` until that height is known.
  const terrain = (heightOriginMode: TerrainHeightOriginMode) =>
    style.changeBackgroundMapProps({ applyTerrain: true, terrainSettings: { heightOrigin: 3, heightOriginMode } });
  terrain(TerrainHeightOriginMode.Geodetic);
  expect(style.backgroundMapElevationBias).toBe(3);
  terrain(TerrainHeightOriginMode.Ground);
  expect(style.backgroundMapElevationBias).toBeUndefined();
  await new Promise<unknown>((resolve) => style.varnix.onMapElevationLoaded.addOnce(resolve));
  expect(style.backgroundMapElevationBias).toBe(3);

  // The ground is higher where the model is placed next.
  heightProviders.elevation = { getHeight: async () => 100 };
  // The providers are shared by the whole module, so this has to be undone even when an
  // expectation fails.
  onTestFinished(() => {
    heightProviders.elevation = undefined;
  });
  // A new location makes the known ground height invalid. The next one is 100, so the bias becomes
  // 3 - 100 = -97.
  style.varnix.ecefLocation = EcefLocation.createFromCartographicOrigin(Cartographic.fromDegrees({ longitude: 8 }));
  expect(style.backgroundMapElevationBias).toBeUndefined();
  await vi.waitUntil(() => style.backgroundMapElevationBias !== undefined);
  expect(style.backgroundMapElevationBias).toBeCloseTo(-97);
});

test("colours by height go over the whole project, unless the style says between which heights", () => {
  style.varnix.projectExtents = Range3d.create({ x: 0, y: 0, z: 510 }, { x: 50, y: 50, z: 540 });
  expect(style.renderSettings.thematic?.range).toMatchObject({ low: 510, high: 540 });
  // The axis is normalized to (0, 0, -1) before the corners are projected on it. Heights 510 and
  // 540 become -510 and -540, so the top of the project is now the low end.
  style.settings.thematic = ThematicDisplay.fromJSON({ axis: [0, 0, -2] });
  expect(style.renderSettings.thematic?.range).toMatchObject({ low: -540, high: -510 });
  style.settings.thematic = ThematicDisplay.fromJSON({ range: [1, 2] });
  expect(style.renderSettings.thematic?.range).toMatchObject({ low: 1, high: 2 });
});

test("a sub-category is shown and hidden, and keeps its other overrides", () => {
  style.varnix.subcategories.add("0x5", "0x6", new SubCategoryAppearance({ color: 1 }), true);
  // Nothing changes in either case: "0x6" is already visible, and "0x7" isn't loaded.
  expect([style.setSubCategoryVisible("0x6", true), style.setSubCategoryVisible("0x7", false)]).toEqual([false, false]);
  expect([style.setSubCategoryVisible("0x6", false), style.isSubCategoryVisible("0x6")]).toEqual([true, false]);
  // "0x9" has no loaded sub-categories and is passed over. The call comes first in the array, so
  // the second entry reads the state after it.
  expect([style.enableAllLoadedSubCategories(["0x5", "0x9"]), style.isSubCategoryVisible("0x6")]).toEqual([true, true]);
});

test("an animation of the style itself is kept with it", () => {
  const script = [
    {
      modelId: "0x5",
      elementTimelines: [
        {
          batchId: 1,
          elementIds: ["0x6"],
          visibilityTimeline: [
            { time: 1, interpolation: Interpolation.Linear, value: 50 },
            { time: 9, interpolation: Interpolation.Linear, value: 100 },
          ],
        },
      ],
    },
  ];
  // Props that are set directly on the settings reach the style through its listener. Nothing is
  // awaited for them, so the script is there on the next line.
  style.settings.scheduleScriptProps = script;
  expect(style.scheduleScript?.duration.low).toBe(1);
  expect(style.clone().scheduleScriptReference).toBe(style.scheduleScriptReference);
  style.scheduleScript = undefined;
  expect([style.settings.scheduleScriptProps, style.scheduleScript]).toEqual([undefined, undefined]);
});

test.each<[string, () => unknown]>([
  ["brings another animation", () => [{ script: "[]" }]],
  ["fails", () => Promise.reject(new Error("offline"))],
])("an animation that is set while a timeline loads stays when that %s", async (_, load) => {
  // Holds the timeline's answer back until another script has been set.
  const answer = Promise.withResolvers<void>();
  vi.spyOn(style.varnix.elements, "loadProps").mockImplementation(async () => {
    await answer.promise;
    return load() as never;
  });
  style.settings.renderTimeline = "0x99";
  const script = RenderScheduleScript.fromJSON([
    { modelId: "0x5", elementTimelines: [], visibilityTimeline: [{ time: 1, interpolation: Interpolation.Linear }] },
  ]);
  // This makes the pending request outdated. Otherwise its result would replace the script, and a
  // failed load would remove it.
  style.scheduleScript = script;
  answer.resolve();
  // A timer fires after the pending promise callbacks, so the late answer has been handled by
  // then. Without this wait the check would pass too early to prove anything.
  await new Promise((resolve) => setTimeout(resolve));
  expect(style.scheduleScript).toBe(script);
});
