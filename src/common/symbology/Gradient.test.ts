/*
 * Checks the colours that gradients compute, the pictures drawn from them and the thematic
 * settings that shape those pictures. Expected values are plain colour numbers or single bytes of
 * a pixel, so most inputs are greys or vary in red alone. Picture tests go the whole way from JSON
 * through the colour table to the image buffer, and their numbers therefore include the rounding
 * on that way.
 */
import { describe, expect, test } from "vitest";
import { ColorDef } from "./ColorDef.ts";
import { Gradient, GradientMode, GradientSymb, type GradientSymbProps } from "./Gradient.ts";
import { ImageBufferFormat } from "./ImageBuffer.ts";
import { TextureTransparency } from "./TextureTransparency.ts";
import {
  ThematicGradientColorScheme,
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
} from "./ThematicGradientSettings.ts";

const black = 0;
const white = 0xffffff;
/**
 * The highest byte is transparency, not opacity: 0xff there is fully transparent, and a plain 0 is
 * opaque black. Red is the lowest byte.
 */
const clear = 0xff000000;

function createGradient(props: Partial<GradientSymbProps>): GradientSymb {
  return GradientSymb.fromJSON({ mode: GradientMode.Linear, keys: [], ...props });
}

describe("GradientSymb", () => {
  // Colours up to 255 differ in red alone, so interpolated results can be read as ordinary
  // numbers.
  const three = [
    { value: 0, color: 0 },
    { value: 0.5, color: 100 },
    { value: 1, color: 200 },
  ];
  // Each row has a name, the gradient, a value and the expected colour. Inverted, 0.25 becomes
  // 0.75, halfway from 100 to 200, so 150. With two keys at 0.5, the distance of 0 would be a
  // divisor; the fraction is set to 0 instead and the first colour, 7, is kept.
  test.each<[string, Partial<GradientSymbProps>, number, number]>([
    [
      "two keys, whatever their values",
      {
        keys: [
          { value: 0.2, color: 0 },
          { value: 0.8, color: 100 },
        ],
      },
      0.5,
      50,
    ],
    ["between the nearest of three keys", { keys: three }, 0.75, 150],
    ["inverted", { keys: three, flags: Gradient.Flags.Invert }, 0.25, 150],
    ["above 1", { keys: three }, 1.5, 200],
    [
      "two keys at one place",
      {
        keys: [
          { value: 0.5, color: 7 },
          { value: 0.5, color: 100 },
          { value: 1, color: 200 },
        ],
      },
      0.4,
      7,
    ],
    [
      "beyond the last key",
      {
        keys: [
          { value: 0, color: 0 },
          { value: 0.1, color: 0 },
          { value: 0.2, color: 200 },
        ],
      },
      1,
      255,
    ],
    ["one key and a tint", { keys: [{ value: 0, color: 0 }], tint: 0.2 }, 1, 0x333333],
  ])("colour with %s", (_, props, value, expected) => {
    // Beyond the last key the fraction is (1 - 0.1) / 0.1 = 9, and 200 * 9 stops at 255 instead of
    // spilling into green. A single black key with tint 0.2 ends at 0.2 * 255 = 51, which is 0x33
    // in each component.
    expect(createGradient(props).mapColor(value).tbgr).toBe(expected);
  });

  test("goes through JSON and back, and tells gradients apart by the places of their keys", () => {
    // No optional field has its default, since `toJSON` leaves defaults out.
    const props = {
      mode: GradientMode.Spherical,
      keys: three,
      flags: 3,
      angle: { degrees: 30 },
      tint: 0.5,
      shift: 0.1,
      thematicSettings: { stepCount: 5 },
    };
    const symb = createGradient(props);
    expect(symb.toJSON()).toEqual(props);
    expect(symb.clone().equals(symb)).toBe(true);
    // Only the middle key's place differs, so `compare` finds the difference in its last step, the
    // loop over the keys.
    const moved = createGradient({ ...props, keys: [three[0], { value: 0.6, color: 100 }, three[2]] });
    expect(moved.equals(symb)).toBe(false);
    expect(() => GradientSymb.fromJSON({ mode: 1 } as never)).toThrow("needs an array of keys");
  });

  test("draws its shape", () => {
    const keys = [
      { value: 0, color: black },
      { value: 1, color: white },
    ];
    const sample = (mode: GradientMode, angle = 0): number[] => {
      const { data, format, height } = createGradient({ mode, keys, angle }).produceImage({ width: 5, height: 5 });
      // The index `pixel * 3` holds only for three bytes per pixel, which opaque keys give. It
      // picks the red byte, enough for greys.
      expect([format, height]).toEqual([ImageBufferFormat.Rgb, 5]);
      // left, middle, right, then the middle of the first and of the last row
      return [10, 12, 14, 2, 22].map((pixel) => data[pixel * 3]);
    };
    // Pixel centres lie at u = 0.1, 0.5 and 0.9. Times 255 and rounded, that gives 25, 128 and
    // 230; the first product falls just below 25.5 in floating point.
    expect(sample(GradientMode.Linear)).toEqual([25, 128, 230, 128, 128]);
    expect(sample(GradientMode.Linear, 90)).toEqual([128, 128, 128, 25, 230]);
    // The outer centres are 0.4 from the middle: 1 - 2 * 0.4 = 0.2, or 51.
    expect(sample(GradientMode.Spherical)).toEqual([51, 255, 51, 51, 51]);
    const [left, middle, right, first] = sample(GradientMode.Cylindrical);
    expect([left < middle, right < middle, first === middle]).toEqual([true, true, true]);
  });

  test("draws a thematic column, with its margin and its steps", () => {
    // The transparent margin is what gives this picture an alpha channel; the monochrome keys are
    // opaque.
    const settings = ThematicGradientSettings.fromJSON({
      colorScheme: ThematicGradientColorScheme.Monochrome,
      marginColor: clear,
      mode: 1,
      stepCount: 3,
    });
    const image = Gradient.Symb.createThematic(settings).produceImage({
      width: 1,
      height: 8,
      includeThematicMargin: true,
    });
    expect(image.format).toBe(ImageBufferFormat.Rgba);
    // Reads four bytes as one number, with alpha on top on little-endian platforms.
    const pixels = new Uint32Array(image.data.buffer);
    // Rows 1 to 6 have the values 0, 0.2, 0.4, 0.6, 0.8 and 1. Three steps put two rows each into
    // the colours at 0, 0.5 and 1.
    expect([...pixels].map((pixel) => (pixel >>> 24 === 0 ? "margin" : pixel & 0xff))).toEqual([
      "margin",
      0,
      0,
      128,
      128,
      255,
      255,
      "margin",
    ]);
  });
});

describe("ThematicGradientSettings", () => {
  // The index serves as the key's place, so two colours lie at 0 and 1.
  const keys = (...colors: readonly number[]) => colors.map((color, value) => ({ color, value }));
  const Custom = ThematicGradientColorScheme.Custom;

  test("goes through JSON and back without defaults", () => {
    const props = {
      mode: 2,
      stepCount: 12,
      marginColor: 5,
      colorScheme: Custom,
      colorMix: 0.5,
      transparencyMode: 1,
      customKeys: keys(1, 2),
    } as const;
    expect(ThematicGradientSettings.fromJSON(props).toJSON()).toEqual(props);
    // A step count of 10 is the default and an unknown mode falls back to the default one, so
    // nothing is written.
    expect(ThematicGradientSettings.fromJSON({ stepCount: 10, mode: 99 as never }).toJSON()).toEqual({});
    // An explicit `undefined` keeps the existing mode rather than resetting it.
    expect(ThematicGradientSettings.fromJSON(props).clone({ stepCount: 5, mode: undefined }).toJSON()).toEqual({
      ...props,
      stepCount: 5,
    });
  });

  // The margin counts along with the keys: transparent keys beside the default margin are `Mixed`,
  // and only a transparent margin makes them `Translucent`.
  test.each<[ThematicGradientSettingsProps, TextureTransparency]>([
    [{}, TextureTransparency.Opaque],
    [{ marginColor: clear }, TextureTransparency.Mixed],
    [{ colorScheme: Custom, customKeys: keys(black, clear), marginColor: clear }, TextureTransparency.Mixed],
    [{ colorScheme: Custom, customKeys: keys(clear, clear), marginColor: clear }, TextureTransparency.Translucent],
    [{ colorScheme: Custom, customKeys: keys(clear, clear) }, TextureTransparency.Mixed],
    [{ colorScheme: Custom, customKeys: keys(black, white) }, TextureTransparency.Opaque],
  ])("transparency of %o", (props, expected) => {
    expect(ThematicGradientSettings.fromJSON(props).textureTransparency).toBe(expected);
  });

  test("settings whose keys have other places are others, but have the same order", () => {
    const a = ThematicGradientSettings.fromJSON({ customKeys: keys(1, 2) });
    const moved = a.clone({
      customKeys: [
        { color: 1, value: 0.5 },
        { color: 2, value: 1 },
      ],
    });
    expect(a.equals(moved)).toBe(false);
    // An order of 0 is therefore no proof of equality; use `equals` where the places of keys
    // matter.
    expect(ThematicGradientSettings.compare(a, moved)).toBe(0);
    expect(ColorDef.fromJSON(a.customKeys[0].toJSON().color).tbgr).toBe(1);
  });
});
