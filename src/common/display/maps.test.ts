/*
 * Checks how settings of background maps, image layers and whole imagery are stored, cloned and
 * compared. The shared `props` objects are never changed: tests spread them or read them into new
 * settings. Because storing leaves out defaults, equality with `props` also proves that its values
 * were not mistaken for defaults.
 */
import { describe, expect, test } from "vitest";
import { BackgroundMapType } from "./BackgroundMapProvider.ts";
import { BackgroundMapSettings, GlobeMode, type PersistentBackgroundMapProps } from "./BackgroundMapSettings.ts";
import { MapImagerySettings } from "./MapImagerySettings.ts";
import { BaseMapLayerSettings, type ImageMapLayerProps, ImageMapLayerSettings } from "./MapLayerSettings.ts";

describe("BackgroundMapSettings", () => {
  // No value here is a default, or the round trip would drop it. `transparency: 0` matters most:
  // it is a number that was set, and must not be confused with `false`.
  const props: PersistentBackgroundMapProps = {
    groundBias: 5,
    applyTerrain: true,
    transparency: 0,
    globeMode: GlobeMode.Plane,
    useDepthBuffer: true,
    nonLocatable: true,
    terrainSettings: { exaggeration: 2 },
    planarClipMask: { mode: 1, priority: 7 },
    providerName: "Other",
    providerData: { mapType: BackgroundMapType.Aerial },
  };

  test("keeps what isn't default, and the map of older versions", () => {
    expect(BackgroundMapSettings.fromPersistentJSON(props).toPersistentJSON()).toEqual(props);
    expect(BackgroundMapSettings.fromJSON({}).toPersistentJSON()).toEqual({});
    // The provider's name belongs to the persistent form only, so the plain form must not carry
    // it.
    expect(BackgroundMapSettings.fromPersistentJSON(props).toJSON()).not.toHaveProperty("providerName");
  });

  test("a clone changes only what it is told", () => {
    const settings = BackgroundMapSettings.fromPersistentJSON(props);
    expect(settings.clone()).toBe(settings);
    // Three kinds of change at once: `false` resets the transparency to its default, nested
    // terrain settings are merged with the present ones, and `undefined` leaves the ground bias at
    // 5.
    const clone = settings.clone({ transparency: false, terrainSettings: { heightOrigin: 3 }, groundBias: undefined });
    const { transparency, ...rest } = props;
    // `transparency` is missing because its default isn't stored, while the exaggeration of 2
    // survives beside the new height origin.
    expect(clone.toPersistentJSON()).toEqual({ ...rest, terrainSettings: { exaggeration: 2, heightOrigin: 3 } });
  });

  test("terrain that can't be picked hides the map from tools", () => {
    const isLocatable = (applyTerrain: boolean): boolean =>
      BackgroundMapSettings.fromJSON({ applyTerrain, terrainSettings: { nonLocatable: true } }).locatable;
    // The terrain's `nonLocatable` counts only while terrain is applied; flat ground stays
    // pickable.
    expect([isLocatable(false), isLocatable(true)]).toEqual([true, false]);
  });
});

describe("ImageMapLayerSettings", () => {
  const props: ImageMapLayerProps = {
    name: "Roads",
    visible: false,
    transparency: 0.5,
    url: "https://maps.example/wms",
    formatId: "WMS",
    subLayers: [{ id: 1, name: "a", visible: true }],
    queryParams: { map: "x" },
    properties: { style: ["b"] },
  };

  test("stores all but secrets, which a clone keeps", () => {
    const layer = ImageMapLayerSettings.fromJSON({ ...props, accessKey: { key: "k", value: "v" } });
    layer.setCredentials("ann", "secret");
    layer.unsavedQueryParams = { token: "t" };
    // The access key, the user name, the password and the unsaved parameters must not reach the
    // stored JSON, so the result equals `props` without them.
    expect(layer.toJSON()).toEqual(props);
    const clone = layer.clone({ queryParams: { map: "y" } });
    expect(clone).toMatchObject({ userName: "ann", password: "secret", accessKey: { key: "k" } });
    // The saved parameters are replaced by the clone's change, then joined with the unsaved ones
    // that were carried over.
    expect(clone.collectQueryParams()).toEqual({ map: "y", token: "t" });
  });

  test.each<[string, ImageMapLayerProps]>([
    ["url", { url: "https://other.example" }],
    ["format", { formatId: "WMTS" }],
    ["query parameters", { queryParams: { map: "y" } }],
    ["visible sub-layers", { subLayers: [{ id: 1, name: "a", visible: false }] }],
  ])("another %s looks different", (_, changes) => {
    const layer = ImageMapLayerSettings.fromJSON(props);
    // Establishes that an unchanged clone matches, so that the mismatch below can only come from
    // `changes`.
    expect(layer.displayMatches(layer.clone({}))).toBe(true);
    expect(layer.displayMatches(layer.clone(changes))).toBe(false);
  });

  test("only groups hide their sub-layers, however deep", () => {
    const isHidden = (name: string): boolean => {
      // The first sub-layer is a group only when its name is empty. Its child 9 doesn't exist and
      // must be skipped, and the empty record at the end must be dropped.
      const subLayers = [
        { id: 1, name, title: "A", visible: false, children: [2, 9] },
        { id: 2, name: "B", parent: 1, children: [3] },
        { id: 3, name: "C", parent: 2 },
        {},
      ];
      const layer = ImageMapLayerSettings.fromJSON({ subLayers });
      expect(layer.subLayers).toHaveLength(3);
      expect(layer.getSubLayerChildren(layer.subLayers[0])).toEqual([layer.subLayers[1]]);
      // Goes from C through its parent B to the first sub-layer, so looking at the direct parent
      // alone would not find the invisible one.
      return layer.hasInvisibleAncestors(layer.subLayers[2]);
    };
    expect([isHidden(""), isHidden("A")]).toEqual([true, false]);
  });
});

test("imagery goes through JSON and back, and takes its base from older styles", () => {
  // `as const` keeps the literal type of `drapeTarget`, which would otherwise widen to `number`.
  const props = {
    backgroundBase: 0xff,
    backgroundLayers: [{ name: "m", visible: true, modelId: "0x5", drapeTarget: 2 as const }],
    overlayLayers: [{ name: "i", visible: true, url: "u", formatId: "f" }],
  };
  expect(MapImagerySettings.fromJSON(props).toJSON()).toEqual(props);
  // There is no imagery JSON here, so the base is derived from the map type in the second
  // argument.
  const old = MapImagerySettings.fromJSON(undefined, { providerData: { mapType: BackgroundMapType.Street } });
  expect(old.backgroundBase).toMatchObject({ name: "Streets", provider: { type: BackgroundMapType.Street } });
  // Once written, the derived base is part of the imagery's own JSON, and reading it again needs
  // no second argument.
  expect(MapImagerySettings.fromJSON(old.toJSON()).equals(old)).toBe(true);
  expect(old.backgroundBase).toBeInstanceOf(BaseMapLayerSettings);
});
