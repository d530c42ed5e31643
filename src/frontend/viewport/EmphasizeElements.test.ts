/*
 * Checks that the emphasis, isolation, hiding and recolouring of elements reach both the
 * viewport's sets and the appearance that features end up with. Each test works on a new
 * off-screen viewport whose provider is already registered, so nothing carries over. Appearances
 * are read by letting the provider fill empty overrides, without drawing a frame.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { Feature } from "#common/render/Feature.ts";
import { FeatureAppearance } from "#common/render/FeatureAppearance.ts";
import { FeatureOverrides } from "#common/render/FeatureOverrides.ts";
import { FeatureOverrideType } from "#common/render/FeatureOverrideType.ts";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { BlankConnection } from "#frontend/connection/BlankConnection.ts";
import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { ViewRect } from "#frontend/services/ViewRect.ts";
import { TileAdmin } from "#frontend/tiles/TileAdmin.ts";
import { SpatialViewState } from "#frontend/view/SpatialViewState.ts";
import { EmphasizeElements } from "./EmphasizeElements.ts";
import { OffScreenViewport } from "./OffScreenViewport.ts";

let viewport: OffScreenViewport;
let emphasize: EmphasizeElements;

// Has to run before the first viewport is created, because `OffScreenViewport.create` takes its
// target from the render system set here.
beforeAll(() => AppServices.set({ renderSystem: new NullRenderSystem(), tileAdmin: new TileAdmin() }));
afterAll(() => AppServices.clear());
beforeEach(() => {
  const view = SpatialViewState.createBlank(
    BlankConnection.create({ name: "test" }),
    { x: 0, y: 0, z: 0 },
    { x: 1, y: 1, z: 1 },
  );
  viewport = OffScreenViewport.create({ view, viewRect: new ViewRect(0, 0, 10, 10) });
  emphasize = EmphasizeElements.getOrCreate(viewport);
});

/**
 * Asks the provider for its overrides anew with each call, so the result reflects its state at
 * that moment. Subcategories are ignored, so the ids of the subcategory and the model serve only
 * to complete the feature.
 */
function appearanceOf(elementId: string) {
  const overrides = new FeatureOverrides();
  overrides.ignoreSubCategory = true;
  emphasize.addFeatureOverrides(overrides, viewport);
  return overrides.getFeatureAppearance(new Feature(elementId, "0x9"), "0x8");
}

// A transparency of 51 becomes the key -51 / 255 = -0.2 and reads back as 51. Opaque can't be
// stored as minus zero and has a key of its own, while black with alpha has to stay apart from it.
test.each([
  [
    "half-transparent red",
    ColorDef.from(255, 0, 0, 128),
    FeatureOverrideType.ColorOnly,
    { rgb: { r: 255, g: 0, b: 0 } },
  ],
  ["transparency 51", ColorDef.from(9, 9, 9, 51), FeatureOverrideType.AlphaOnly, { transparency: 0.2 }],
  ["opaque", ColorDef.from(9, 9, 9), FeatureOverrideType.AlphaOnly, { transparency: 0 }],
  ["black", ColorDef.black, FeatureOverrideType.ColorAndAlpha, { rgb: { r: 0, g: 0, b: 0 }, transparency: 0 }],
])("%s overrides what it says, and comes back from its key", (_, color, type, expected) => {
  expect(emphasize.overrideElements("0x1", viewport, color, type)).toBe(true);
  const [key] = emphasize.getOverriddenElements()?.keys() ?? [];
  expect(emphasize.getOverrideFromKey(key).overrideType).toBe(type);
  // The round trip through JSON drops undefined fields, leaving just what is overridden.
  expect(JSON.parse(JSON.stringify(appearanceOf("0x1")))).toEqual(expected);
  expect(appearanceOf("0x2")?.overridesSymbology).toBe(false);
});

describe("a second selection of as many elements", () => {
  test("takes the place of the first when it is emphasized or isolated", () => {
    const { selectionSet } = viewport.varnix;
    for (const id of ["0x1", "0x2"]) {
      // Needed in each pass, since a successful `emphasizeSelectedElements` empties the selection.
      selectionSet.replace(id);
      expect(emphasize.emphasizeSelectedElements(viewport)).toBe(true);
      // Both selections hold one element, so a comparison by size alone would take the second for
      // no change and keep 0x1.
      expect([...(emphasize.getEmphasizedElements(viewport) ?? [])]).toEqual([id]);
      expect([appearanceOf(id)?.transparency, appearanceOf("0x3")?.transparency]).toEqual([undefined, 0.8]);
    }
    // Adding 0x2 again with an equal default appearance changes neither the set nor the look.
    expect(emphasize.emphasizeElements("0x2", viewport, undefined, false)).toBe(false);
    const glass = FeatureAppearance.fromJSON({ transparency: 0.9 });
    expect(emphasize.emphasizeElements("0x2", viewport, glass), "another look is a change").toBe(true);
    expect(appearanceOf("0x3")?.transparency).toBe(0.9);
    // The first pass turns emphasis into isolation; the second replaces one isolated element with
    // another, again at equal size.
    for (const id of ["0x1", "0x2"]) {
      expect(emphasize.isolateElements(id, viewport)).toBe(true);
      expect([...(emphasize.getIsolatedElements(viewport) ?? [])]).toEqual([id]);
    }
  });
});

test("clearing restores everything", () => {
  emphasize.hideElements(["0x1", "0x2"], viewport);
  emphasize.isolateElements(["0x2", "0x3"], viewport);
  emphasize.emphasizeElements("0x3", viewport);
  // Nothing has been recoloured, so there is nothing to clear, although 0x1 is hidden.
  expect(emphasize.clearOverriddenElements(viewport, "0x1")).toBe(false);
  EmphasizeElements.clear(viewport);
  expect([viewport.neverDrawn?.size, viewport.alwaysDrawn?.size, viewport.isAlwaysDrawnExclusive]).toEqual([
    0,
    0,
    false,
  ]);
  expect(EmphasizeElements.get(viewport)).toBeUndefined();
});
