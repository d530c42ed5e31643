/*
 * Checks that copies of display parameters compare as equal yet stay independent, and that area
 * patterns survive JSON and follow transforms. A single props constant feeds both halves: it
 * becomes the pattern inside each set of parameters, and it is the expected result of the JSON
 * round trip. Parameters are built afresh for each use, so a test can change one set and still
 * compare with an untouched one.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AreaPattern, type AreaPatternProps } from "./AreaPattern.ts";
import { ColorDef } from "./ColorDef.ts";
import { BackgroundFill, FillDisplay, GeometryParams } from "./GeometryParams.ts";
import { Gradient } from "./Gradient.ts";
import { LineStyle } from "./LineStyle.ts";

/**
 * Zeros, `false` and an empty definition line are here on purpose: a conversion that tests for
 * truthiness instead of `undefined` would drop them, and the round trip below would fail.
 */
const patternProps: AreaPatternProps = {
  origin: [1, 2, 3],
  rotation: { yaw: { degrees: 10 }, pitch: { degrees: 20 }, roll: { degrees: 30 } },
  space1: 0,
  space2: 2,
  angle1: { degrees: 0 },
  angle2: { degrees: 90 },
  scale: 3,
  color: 0,
  weight: 4,
  invisibleBoundary: false,
  snappable: true,
  symbolId: "0x5",
  defLines: [{ angle: { degrees: 45 }, through: [1, 2], offset: [3, 4], dashes: [] }, {}],
};

/**
 * Sets every optional field that `isEquivalent` compares, so that a field lost by `clone` shows up
 * as a difference.
 */
function createParams(): GeometryParams {
  return Object.assign(new GeometryParams("0x10"), {
    materialId: "0x1",
    elmPriority: 1,
    weight: 2,
    lineColor: ColorDef.red,
    fillColor: ColorDef.blue,
    backgroundFill: BackgroundFill.Solid,
    fillDisplay: FillDisplay.Always,
    elmTransparency: 0.5,
    fillTransparency: 0.25,
    geometryClass: 1,
    styleInfo: new LineStyle.Info("0x7", new LineStyle.Modifier({ scale: 2, normal: [0, 0, 1], rotation: { yaw: 5 } })),
    gradient: Gradient.Symb.fromJSON({ mode: Gradient.Mode.Linear, keys: [{ value: 0, color: 1 }] }),
    pattern: AreaPattern.Params.fromJSON(patternProps),
  });
}

describe("GeometryParams", () => {
  // The first three changes reach into nested objects, which a shallow copy would share. If the
  // optional chaining found nothing, the clone would stay equal and the test would fail.
  test.each<[string, (params: GeometryParams) => void]>([
    ["the line style", ({ styleInfo }) => Object.assign(styleInfo?.styleMod ?? {}, { scale: 9 })],
    ["the gradient", ({ gradient }) => gradient?.keys.pop()],
    ["the pattern", ({ pattern }) => pattern?.defLines?.[0].dashes?.push(1)],
    ["the weight", (params) => Object.assign(params, { weight: 9 })],
  ])("a clone is equal, and keeps %s to itself", (_, change) => {
    const params = createParams();
    const clone = params.clone();
    expect(clone.isEquivalent(params)).toBe(true);
    change(clone);
    expect(clone.isEquivalent(params)).toBe(false);
    expect(params.isEquivalent(createParams())).toBe(true);
  });

  test("a reset leaves the category and sub-category", () => {
    const params = createParams();
    params.resetAppearance();
    expect(params.subCategoryId).toBe("0x11");
    // `toEqual` ignores properties that are `undefined`, which is how a reset leaves the cleared
    // ones.
    expect(params.clone()).toEqual(new GeometryParams("0x10", "0x11"));
  });
});

describe("AreaPattern", () => {
  test("goes through JSON and back, black and zeros too", () => {
    expect(AreaPattern.Params.fromJSON(patternProps).toJSON()).toEqual(patternProps);
    expect(AreaPattern.Params.fromJSON().toJSON()).toEqual({});
  });

  test("spacing and scale follow a transform", () => {
    // Taken off the class, both functions are called without `this`, so they must not depend on
    // it.
    const { transformPatternSpace, getTransformPatternScale } = AreaPattern.Params;
    const stretch = Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(3, 1, 1));
    const identity = Matrix3d.createIdentity();
    // The stretch acts on x alone. At angle 0 the spacing of 2 is unaffected; turned by 90 degrees
    // it lies along x and becomes 2 * 3 = 6.
    expect(transformPatternSpace(stretch, 2, identity)).toBe(2);
    expect(transformPatternSpace(stretch, 2, identity, Angle.createDegrees(90))).toBeCloseTo(6);
    expect(getTransformPatternScale(stretch)).toBe(3);
    // A scale of 0 along x must give 1, not 0.
    expect(getTransformPatternScale(Transform.createOriginAndMatrix(undefined, Matrix3d.createScale(0, 1, 1)))).toBe(1);
  });
});
