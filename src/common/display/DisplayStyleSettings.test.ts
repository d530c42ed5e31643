/*
 * Tests the settings of display styles from outside, mostly by comparing the settings object with
 * the JSON it was made from. `createStyle` hands out both, and since the settings write into that
 * very JSON, a test can change one and look at the other. `changeAll` gives the broad tests
 * something to store, copy and filter. The rest deal with unreadable or older JSON, the order of
 * events, and the position of the sun.
 */
import { describe, expect, test } from "vitest";
import { Varnix } from "#common/element/Varnix.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import { EcefLocation } from "#common/geo/EcefLocation.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { ViewFlags } from "#common/render/ViewFlags.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { AmbientOcclusionSettings } from "./AmbientOcclusionSettings.ts";
import { ClipStyle } from "./ClipStyle.ts";
import { calculateSolarDirection } from "./calculateSolarDirection.ts";
import { DisplayStyle3dSettings } from "./DisplayStyle3dSettings.ts";
import type { DisplayStyle3dSettingsProps } from "./DisplayStyleSettingsProps.ts";
import { HiddenLineSettings } from "./HiddenLine.ts";
import { LightSettings } from "./LightSettings.ts";
import { MapImagerySettings } from "./MapImagerySettings.ts";
import { PlanarClipMaskSettings } from "./PlanarClipMaskSettings.ts";
import { PlanProjectionSettings } from "./PlanProjectionSettings.ts";
import { SolarShadowSettings } from "./SolarShadowSettings.ts";
import { ThematicDisplay, ThematicDisplayMode } from "./ThematicDisplay.ts";
import { WhiteOnWhiteReversalSettings } from "./WhiteOnWhiteReversalSettings.ts";

/** Members that a later version may write. */
const later = { later: { a: 1 } } as object;

/**
 * Returns the same `styles` object that the settings write to, so what a test sees in it is what
 * would be saved.
 */
function createStyle(styles: DisplayStyle3dSettingsProps = {}): {
  styles: DisplayStyle3dSettingsProps;
  settings: DisplayStyle3dSettings;
} {
  return { styles, settings: new DisplayStyle3dSettings({ styles }) };
}

/** Changes every kind of setting. */
function changeAll(settings: DisplayStyle3dSettings): void {
  // Values here have to differ from the defaults, or a setter would find nothing to change and no
  // key would be stored.
  settings.viewFlags = new ViewFlags({ shadows: true, grid: true });
  settings.backgroundColor = ColorDef.red;
  settings.monochromeColor = ColorDef.green;
  settings.monochromeMode = 0;
  settings.whiteOnWhiteReversal = WhiteOnWhiteReversalSettings.fromJSON({ ignoreBackgroundColor: true });
  settings.backgroundMap = settings.backgroundMap.clone({ groundBias: 3 });
  settings.mapImagery = new MapImagerySettings(ColorDef.blue);
  settings.clipStyle = ClipStyle.fromJSON({ produceCutGeometry: true });
  settings.analysisStyle = settings.analysisStyle.clone({ normalChannelName: "n" });
  settings.analysisFraction = 0.5;
  settings.timePoint = 5;
  settings.renderTimeline = "0x5";
  settings.scheduleScriptProps = [{ modelId: "0x1", elementTimelines: [] }];
  settings.overrideSubCategory("0x7", SubCategoryOverride.fromJSON({ weight: 3 }));
  settings.overrideModelAppearance("0x8", FeatureAppearance.fromJSON({ weight: 4 }));
  settings.planarClipMasks.set("0x9", PlanarClipMaskSettings.create({ modelIds: ["0x1"] }));
  // Given out of order on purpose, as ids are stored sorted.
  settings.addExcludedElements(["0x12", "0x11"]);
  settings.contextRealityModels.add({ tilesetUrl: "u" });
  settings.environment = settings.environment.withDisplay({ sky: true });
  settings.hiddenLineSettings = HiddenLineSettings.fromJSON({ visible: { width: 3 } });
  settings.ambientOcclusionSettings = AmbientOcclusionSettings.fromJSON({ radius: 2 });
  settings.solarShadows = SolarShadowSettings.fromJSON({ bias: 1 });
  settings.lights = LightSettings.fromJSON({ specularIntensity: 2 });
  // Range and sensors are both set because the last test checks that they stay behind.
  settings.thematic = ThematicDisplay.fromJSON({ range: [1, 2], sensorSettings: { sensors: [{ value: 1 }] } });
  settings.contours = settings.contours.clone({ displayContours: true });
  settings.setPlanProjectionSettings("0xa", PlanProjectionSettings.fromJSON({ overlay: true }));
}

describe("DisplayStyleSettings", () => {
  test("every change is stored at once, read again, and goes along to another style", () => {
    const { styles, settings } = createStyle();
    changeAll(settings);
    // A snapshot from before the settings are read again and applied elsewhere, for the comparison
    // at the end.
    const stored: unknown = JSON.parse(JSON.stringify(styles));
    // One key for each setting in `changeAll`: 18 that all styles have and 8 that 3D styles add. A
    // setting added there raises the number.
    expect(Object.keys(styles)).toHaveLength(26);
    // Cloned because a second settings object would otherwise share, and perhaps change, the JSON
    // of the first.
    const again = createStyle(structuredClone(styles));
    expect(again.settings.toOverrides({ includeAll: true })).toEqual(settings.toOverrides({ includeAll: true }));

    const other = createStyle();
    // The other route: through overrides into a style that starts empty, and so through the
    // setters instead of the constructor.
    other.settings.applyOverrides(settings.toOverrides({ includeAll: true }));
    expect(other.settings.toOverrides({ includeAll: true })).toEqual(settings.toOverrides({ includeAll: true }));
    // Neither making the overrides nor applying them may reach back into the source. This would
    // fail if the two styles shared an object that one of them changes.
    expect(JSON.parse(JSON.stringify(styles))).toEqual(stored);
  });

  test("keeps what another version wrote", () => {
    // Unknown members sit at several depths, since a setter that replaced a whole object would
    // lose the nested ones first.
    const { styles, settings } = createStyle({
      ...later,
      viewflags: { grid: true, ...later },
      hline: { visible: { width: 2, ...later }, ...later },
      subCategoryOvr: [{ subCategory: "0x7", weight: 1, ...later }],
      planProjections: { "0xa": { elevation: 1, ...later } },
      mapImagery: { overlayLayers: [{ name: "a", url: "u", visible: true, ...later }] },
    });
    changeAll(settings);
    // `toMatchObject` passes over members that aren't named here, so the many other keys from
    // `changeAll` don't matter.
    expect(styles).toMatchObject({
      ...later,
      viewflags: { shadows: true, ...later },
      hline: { visible: { width: 3, ...later }, ...later },
      subCategoryOvr: [{ subCategory: "0x7", weight: 3, ...later }],
      planProjections: { "0xa": { overlay: true, ...later } },
    });
    // `elevation` is a known member that the new settings don't have, so it has to go, while the
    // unknown `later` beside it stays.
    expect(styles.planProjections?.["0xa"]).not.toHaveProperty("elevation");
  });

  test("a member that can't be read costs no other", () => {
    // Two records for one id with a `null` between them: the gap must neither stop the reading nor
    // hide the second record.
    const overrides = [{ subCategory: "0x7", weight: 1 }, null, { subCategory: "0x7", weight: 2 }];
    // The cast to `never` lets the test pass shapes that the types forbid.
    const { styles, settings } = createStyle({
      subCategoryOvr: overrides,
      modelOvr: 5,
      excludedElements: ["0x9", null],
      contextRealityModels: [null, { tilesetUrl: "u", classifiers: {} }],
      backgroundMap: null,
      lights: { solar: null, specularIntensity: 2 },
      planProjections: "x",
      mapImagery: { overlayLayers: [null, { name: "a" }] },
      thematic: { gradientSettings: { customKeys: 3 }, sensorSettings: null },
      contours: { groups: [null, { name: "g", subCategories: null }] },
    } as never);
    expect([...settings.excludedElementIds]).toEqual(["0x9"]);
    expect(settings.lights.specularIntensity).toBe(2);
    expect(settings.mapImagery.overlayLayers).toHaveLength(1);
    // The `null` is dropped, but the group with unreadable `subCategories` is kept.
    expect(settings.contours.groups).toHaveLength(1);
    // Changing one member makes the list be written again, which shows what was kept of the broken
    // input.
    settings.contextRealityModels.models[0].invisible = true;
    // The `null` record is gone, and `classifiers`, which was no list, has no value any more.
    expect(styles.contextRealityModels).toEqual([{ tilesetUrl: "u", invisible: true }]);

    // If two records have the same id, the last one counts, before and after a change.
    expect(settings.getSubCategoryOverride("0x7")?.weight).toBe(2);
    settings.overrideSubCategory("0x7", SubCategoryOverride.fromJSON({ weight: 3 }));
    // Read from the JSON by a new settings object: had the change gone into the first of the two
    // records, the later one would still give 2.
    expect(createStyle(styles).settings.getSubCategoryOverride("0x7")?.weight).toBe(3);
  });

  test("listeners hear the new value, and see the old one", () => {
    const { styles, settings } = createStyle();
    const ignoring = WhiteOnWhiteReversalSettings.fromJSON({ ignoreBackgroundColor: true });
    const seen: boolean[] = [];
    // Adds two entries for each event: first the value passed in, then what the settings still
    // say.
    settings.onWhiteOnWhiteReversalChanged.addListener(({ ignoreBackgroundColor }) =>
      seen.push(ignoreBackgroundColor, settings.whiteOnWhiteReversal.ignoreBackgroundColor),
    );
    settings.whiteOnWhiteReversal = ignoring;
    // The same value again must raise no event, or `seen` would get two more entries.
    settings.whiteOnWhiteReversal = ignoring;
    expect(styles).toHaveProperty("whiteOnWhiteReversal");
    settings.whiteOnWhiteReversal = WhiteOnWhiteReversalSettings.fromJSON();
    // The first change gives true with false still in place, the last one false with true still in
    // place. The repeated one in between adds nothing.
    expect(seen).toEqual([true, false, false, true]);
    // Going back to the default removes the key instead of storing the default.
    expect(styles).toEqual({});
  });

  test("excluded elements of older styles are a list until the first change", () => {
    const { styles, settings } = createStyle({ excludedElements: ["0x10", "0x9", "0x9"] });
    // Sorted by the value of the id, not as text: 0x9 is 9 and 0x10 is 16, though "0x10" would
    // come first in a dictionary. The repeated id counts once.
    expect([...settings.excludedElementIds]).toEqual(["0x9", "0x10"]);
    // The stored list has been sorted, but it is still a list and still has the id twice.
    expect(styles.excludedElements).toEqual(["0x9", "0x9", "0x10"]);
    settings.dropExcludedElements(["0x9"]);
    // From the first change on, the JSON holds the compressed form in place of the list.
    expect(styles.excludedElements).toBe(settings.compressedExcludedElementIds);
    settings.clearExcludedElements();
    expect(styles).toEqual({});
  });

  test("the sun of older styles counts until there are lights", () => {
    const { settings } = createStyle({ sceneLights: { sunDir: [0, 0, -1] } });
    expect(settings.lights.solar.direction.toArray()).toEqual([0, 0, -1]);
    settings.lights = LightSettings.defaults;
    // Empty `lights` in the JSON are enough to overrule `sunDir`, which is why the setter stores
    // them even when they are as by default.
    expect(createStyle({ sceneLights: { sunDir: [0, 0, -1] }, lights: {} }).settings.lights).toEqual(settings.lights);
  });

  test("the sun follows the time, and forgets it", () => {
    const { settings } = createStyle();
    const place = Cartographic.fromDegrees({ latitude: 50, longitude: 8 });
    // Months count from 0 in `Date.UTC`, so this is 1 June 2024, 10:00.
    const time = Date.UTC(2024, 5, 1, 10);
    settings.setSunTime(time, place);
    expect(settings.sunTime).toBe(time);
    const { direction } = settings.lights.solar;
    // For a place on the earth the direction is stored without turning it into the axes of a
    // model.
    expect(direction.isAlmostEqual(calculateSolarDirection(new Date(time), place))).toBe(true);
    settings.clearSunTime();
    // The time is gone, but the direction is the one from before.
    expect([settings.sunTime, settings.lights.solar.direction]).toEqual([undefined, direction]);
  });

  // The middle is given in model coordinates. In the second row the origin lies over 5000
  // kilometres from the site, so using it as the place of the sun would give another direction.
  test.each([
    ["whose north is elsewhere", { x: 0, y: 0, z: 0 }],
    ["that count from the equator", { x: 691_928, y: 5_335_080, z: 0 }],
  ])("the sun stands where it does on the earth, in models %s", (_, middle) => {
    class Site extends Varnix {
      override getRpcProps = () => ({ key: "site" });
    }
    const place = Cartographic.fromDegrees({ latitude: 51.4779, longitude: 0 });
    const site = new Site();
    // Puts the middle of the model at the place and turns it by 90 degrees, so that its x axis
    // points north.
    site.ecefLocation = EcefLocation.createFromCartographicOrigin(place, middle, Angle.createDegrees(90));
    // The extents are a single point, which makes their centre exactly `middle`.
    site.projectExtents = Range3d.create(Point3d.createFrom(middle));
    const { settings } = createStyle();
    // At noon it is in the south, which lies along -x there.
    settings.setSunTime(Date.parse("2024-06-21T12:02:00Z"), site);
    const { x, y, z } = settings.lights.solar.direction;
    // The sun stands about 90 - 51.5 + 23.4 = 62 degrees high at the June solstice. Its light
    // travels north and down, so x is cos 62 = 0.47 and z is -sin 62 = -0.88.
    expect([x, y, z]).toEqual([0.47, 0, -0.88].map((value) => expect.closeTo(value, 2)));
  });

  test("plans that can't be read are removed", () => {
    // One entry fails by its key and the other by its value. With both gone, the member itself has
    // to go as well.
    const { styles, settings } = createStyle({ planProjections: { "0": { overlay: true }, "0x5": 3 as never } });
    expect([settings.planProjectionSettings, styles]).toEqual([undefined, {}]);
    let count = 0;
    settings.onPlanProjectionSettingsChanged.addListener(() => count++);
    settings.setPlanProjectionSettings("0x5", undefined);
    // The event comes even though the model had no settings to remove.
    expect(count).toBe(1);
  });

  test("what only makes sense in one model stays there", () => {
    const { settings } = createStyle();
    changeAll(settings);
    const overrides = settings.toOverrides();
    // `changeAll` did set sensors and a range, so their absence shows that they were filtered out.
    expect(overrides.thematic).not.toHaveProperty("sensorSettings");
    expect(overrides.thematic).not.toHaveProperty("range");
    expect(overrides.viewflags).not.toHaveProperty("grid");
    for (const key of ["planProjections", "modelOvr", "contextRealityModels", "mapImagery"]) {
      expect(overrides).not.toHaveProperty(key);
    }
    const all = settings.toOverrides({ includeVarnixSpecific: true, includeBackgroundMap: true });
    // An empty object here asks just that the member is there and is an object, whatever it holds.
    expect(all).toMatchObject({ planProjections: {}, thematic: { sensorSettings: {} }, mapImagery: {} });
    // In this mode the whole member is missing, not just its sensors.
    settings.thematic = settings.thematic.clone({ displayMode: ThematicDisplayMode.InverseDistanceWeightedSensors });
    expect(settings.toOverrides()).not.toHaveProperty("thematic");
  });
});
