/*
 * Checks how appearances are read from JSON, corrected, merged and written back, and how they are
 * derived from the override of a sub-category. Most cases compare the result of `toJSON`, where
 * unset members and flags that are off don't appear. The last test covers when a feature counts as
 * defined, and the order of features.
 */
import { describe, expect, test } from "vitest";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { GeometryClass } from "#common/symbology/GeometryClass.ts";
import { LinePixels } from "#common/symbology/LinePixels.ts";
import { SubCategoryAppearance } from "#common/symbology/SubCategoryAppearance.ts";
import { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { Feature } from "./Feature.ts";
import { FeatureAppearance, type FeatureAppearanceProps } from "./FeatureAppearance.ts";

const red = { r: 255, g: 0, b: 0 };
const blue = { r: 0, g: 0, b: 255 };
/**
 * Can be called without its class, because its body refers to `FeatureAppearance` by name and not
 * through `this`.
 */
const { fromJSON } = FeatureAppearance;

describe("FeatureAppearance", () => {
  // Each case has a title, the input, and the corrections that are laid over the input to get the
  // expected JSON. A weight of 40 comes back as 32, and a transparency of 0.99995 as 1, since it
  // is less than 0.0001 from the end.
  test.each<[string, FeatureAppearanceProps, FeatureAppearanceProps]>([
    [
      "all members",
      {
        rgb: red,
        weight: 2.5,
        transparency: 0.5,
        viewDependentTransparency: true,
        linePixels: LinePixels.Code1,
        ignoresMaterial: true,
        nonLocatable: true,
        emphasized: true,
        lineTransparency: 0.25,
        lineRgb: blue,
      },
      {},
    ],
    ["lines that keep their own looks", { lineTransparency: false, lineRgb: false }, {}],
    ["transparency of lines alone", { lineTransparency: 0.25, viewDependentTransparency: true }, {}],
    [
      "numbers out of range",
      { transparency: 1.7, lineTransparency: -0.5, weight: 40 },
      { transparency: 1, lineTransparency: 0, weight: 32 },
    ],
    [
      "numbers next to the ends",
      { transparency: 0.99995, lineTransparency: 0.00005 },
      { transparency: 1, lineTransparency: 0 },
    ],
  ])("keeps %s", (_, props, corrections) => {
    expect(fromJSON(props).toJSON()).toEqual({ ...props, ...corrections });
    expect(fromJSON(fromJSON(props).toJSON()).equals(fromJSON(props))).toBe(true);
  });

  // View dependence is dropped when there is no transparency for it to apply to, and `false` for
  // lines only keeps their own looks.
  test.each<[FeatureAppearanceProps]>([
    [{ viewDependentTransparency: true }],
    [{ viewDependentTransparency: true, transparency: undefined, lineTransparency: false, lineRgb: undefined }],
    [{ ignoresMaterial: false, nonLocatable: false, emphasized: false }],
  ])("%o changes nothing", (props) => {
    const base = fromJSON({ rgb: blue });
    expect(fromJSON(props).overridesSymbology).toBe(false);
    // `toBe` asks for the same object: an extension that changes nothing returns its base without
    // making a copy.
    expect(fromJSON(props).extendAppearance(base)).toBe(base);
  });

  test("the base of an extension keeps what it has", () => {
    const extension = fromJSON({
      rgb: red,
      weight: 3,
      lineRgb: red,
      transparency: 0.5,
      lineTransparency: 0.5,
      viewDependentTransparency: true,
    });
    const base = fromJSON({
      rgb: blue,
      lineRgb: false,
      lineTransparency: false,
      emphasized: false,
      nonLocatable: true,
    });
    // `false` for the lines is a choice of the base and stays, because only `undefined` is filled
    // in. Flags are joined by "or", so `emphasized: false` can't be told from an unset one and is
    // left out. The transparency of 0.5 comes from the extension and brings its view dependence
    // along.
    expect(extension.extendAppearance(base).toJSON()).toEqual({
      rgb: blue,
      lineRgb: false,
      lineTransparency: false,
      weight: 3,
      transparency: 0.5,
      viewDependentTransparency: true,
      nonLocatable: true,
    });
  });

  test("a clone drops what is undefined", () => {
    // An explicit `undefined` overwrites the red when the changes are spread over the old members,
    // whereas a member that is left out, like `weight`, is kept.
    expect(fromJSON({ rgb: red, weight: 3, lineRgb: false }).clone({ rgb: undefined }).toJSON()).toEqual({
      weight: 3,
      lineRgb: false,
    });
  });
});

test("the override of a sub-category keeps its colour, not the colour's transparency", () => {
  const color = ColorDef.from(255, 0, 0, 128);
  const override = SubCategoryOverride.fromJSON({ color: color.toJSON(), material: "0x1" });
  // Without a transparency of its own, the override also loses the view dependence that the
  // conversion asks for.
  expect(FeatureAppearance.fromSubCategoryOverride(override).toJSON()).toEqual({ rgb: red, ignoresMaterial: true });
  const appearance = new SubCategoryAppearance({ color: 5, weight: 2, style: "0x3", transpFill: 0.5 });
  expect(override.override(appearance).toJSON()).toEqual({
    ...appearance.toJSON(),
    color: color.toJSON(),
    material: "0x1",
  });
});

test("features are defined by an id or a class, and ordered by class first", () => {
  expect(new Feature().isDefined).toBe(false);
  expect(new Feature(undefined, undefined, GeometryClass.Construction).isDefined).toBe(true);
  // The first has class 1 and so comes last, despite its id. The others compare as text, where
  // "0x10" precedes "0x9". The two with element "0x10" are decided by the sub-category, with the
  // invalid id before "0x2".
  const features = [new Feature("0x1", "0", 1), new Feature("0x9"), new Feature("0x10", "0x2"), new Feature("0x10")];
  expect(features.toSorted((a, b) => a.compare(b))).toEqual([3, 2, 1, 0].map((i) => features[i]));
});
