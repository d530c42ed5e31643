/*
 * Checks reading, converting and adjusting colours, mostly through exact `tbgr` numbers. A grid of
 * 216 opaque colours, with channels in steps of 51, feeds the round trips and the contrast test;
 * the other tests use hand-picked edge values. `toBe` stands where the shared constant itself must
 * come back, `toEqual` where equal content is enough.
 */
import { describe, expect, test } from "vitest";
import { ColorByName } from "./ColorByName.ts";
import { ColorDef, HSLColor, HSVColor, HSVConstants } from "./ColorDef.ts";

/** Colours all over the cube, the corners among them. */
const samples = Array.from({ length: 6 ** 3 }, (_, i) =>
  ColorDef.from((i % 6) * 51, (Math.floor(i / 6) % 6) * 51, Math.floor(i / 36) * 51),
);

describe("ColorDef", () => {
  test("a number gives the shared constant only when it is exactly that colour", () => {
    expect(ColorDef.fromTbgr(ColorByName.white)).toBe(ColorDef.white);
    expect(ColorDef.fromTbgr(0x80ffffff)).not.toBe(ColorDef.white);
    // The constructor's unsigned shift turns -1 into 0xffffffff.
    expect(ColorDef.fromTbgr(-1).tbgr).toBe(0xffffffff);
  });

  test.each([
    ["#00AEEF", 0xefae00],
    ["#0f08", 0x7700ff00],
    ["CornflowerBlue", ColorByName.cornflowerBlue],
    [" rgb(1, 2, 3) ", 0x030201],
    ["rgba(255,0,0,0.5)", 0x800000ff],
    ["hsl(240 100% 50% / 100%)", 0xff0000],
  ])("reads %s", (text, tbgr) => {
    // Short hex digits are doubled, so "#0f08" has alpha 0x88, which is stored as transparency 255
    // - 136 = 119, or 0x77.
    expect(ColorDef.fromString(text).tbgr).toBe(tbgr);
  });

  test.each(["", "#12345", "rgb(1,2)", "rgb(a,b,c)", "reddish"])("%j is no colour", (text) => {
    expect(() => ColorDef.fromString(text)).toThrow("is no colour");
  });

  test("texts and colour spaces give the colour back", () => {
    for (const color of samples) {
      const { r, g, b } = color.colors;
      expect(color.toHSL().toColorDef()).toEqual(color);
      expect(ColorDef.fromString(color.toHexString())).toEqual(color);
      // Red doubles as alpha, so six alphas from 0 to 255 are covered; each is a multiple of 0.2
      // and survives the rounding to three decimals.
      const translucent = color.withAlpha(r);
      expect(ColorDef.fromString(translucent.toRgbaString())).toEqual(translucent);
      // Whole percentages and degrees are coarser than bytes.
      const { r: r1, g: g1, b: b1 } = color.toHSV().toColorDef().colors;
      expect(Math.max(Math.abs(r - r1), Math.abs(g - g1), Math.abs(b - b1))).toBeLessThanOrEqual(4);
    }
  });

  test("hues go round, saturation and lightness are clamped", () => {
    expect(ColorDef.fromHSL(1.25, 2, 0.5)).toEqual(ColorDef.fromHSL(0.25, 1, 0.5));
    expect(ColorDef.fromHSL(-0.25, 1, 0.5)).toEqual(ColorDef.fromHSL(0.75, 1, 0.5));
    expect(new HSLColor(2 / 3, 1, 0.5).toColorDef()).toBe(ColorDef.blue);
    // Value 1/255 rounds to 0 percent, yet saturation stays 100.
    expect(ColorDef.from(1, 0, 0).toHSV()).toEqual(new HSVColor(0, 100, 0));
    expect(ColorDef.from(255, 254, 254).toHSV()).toEqual(new HSVColor(0, 0, 100));
  });

  test("darkens and brightens", () => {
    const [darker, brighter] = [30 / HSVConstants.HSV_VALUE_WEIGHT, 30 / HSVConstants.HSV_SATURATION_WEIGHT];
    // The weight turns 15 into 30: value gives up its 10, and the remaining 20 raise saturation
    // from 50 to 70.
    expect(new HSVColor(9, 50, 10).adjusted(true, darker)).toEqual(new HSVColor(9, 70, 0));
    expect(new HSVColor(9, 10, 50).adjusted(false, brighter)).toEqual(new HSVColor(9, 0, 70));
  });

  test("a colour adjusted for contrast can be told from what lies behind it", () => {
    for (const color of samples) {
      // Against itself a colour has visibility 0, which forces the largest adjustment, 23 percent
      // before weighting.
      const adjusted = color.adjustedForContrast(color, 100);
      expect(adjusted.getAlpha()).toBe(100);
      expect(adjusted.visibilityCheck(color), color.toHexString()).toBeGreaterThan(HSVConstants.VISIBILITY_GOAL / 2);
    }
    expect(ColorDef.white.adjustedForContrast(ColorDef.black)).toBe(ColorDef.white);
  });
});
