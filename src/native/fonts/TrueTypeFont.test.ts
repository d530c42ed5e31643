import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import opentype from "opentype.js";
import { expect, test } from "vitest";
import { ModelFonts } from "./ModelFonts.ts";
import { computeRangesForText, placeGlyphs } from "./measureText.ts";
import { TrueTypeFont } from "./TrueTypeFont.ts";

const path = createRequire(import.meta.url).resolve("@expo-google-fonts/noto-sans/400Regular/NotoSans_400Regular.ttf");
const bytes = new Uint8Array(readFileSync(path));

test("glyphs, widths and boxes are those that another reader finds", () => {
  const font = new TrueTypeFont(bytes);
  const peer = opentype.parse(bytes.buffer);
  for (const character of "Hxg1 ,Äç€Жя½ﬁ\u{1f600}中") {
    const { index, advanceWidth, path } = peer.charToGlyph(character);
    const glyph = font.getGlyph(character.codePointAt(0) ?? 0);
    expect([glyph, font.getAdvance(glyph)], character).toEqual([index, advanceWidth]);
    const { x1, y1, x2, y2 } = path.getBoundingBox();
    const box = (font.getBox(glyph) ?? [0, 0, 0, 0]).map((side) => expect.closeTo(side, -1));
    expect([x1, y1, x2, y2], character).toEqual(box);
  }
  expect(font).toMatchObject({ familyName: "Noto Sans", isBold: false, isItalic: false });
});

test("damaged fonts are refused or leave letters out, and never hang", () => {
  let seed = 1;
  const random = (limit: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % limit;
  };
  for (let round = 0; round < 300; round++) {
    const damaged = bytes.slice(0, round % 3 === 0 ? random(bytes.length) : bytes.length);
    // The first bytes say where all others are.
    for (let i = 0; i < 20; i++) damaged[random(round % 2 === 0 ? 400 : damaged.length)] = random(256);
    let font: TrueTypeFont;
    try {
      font = new TrueTypeFont(damaged);
    } catch {
      continue;
    }
    for (const character of "Äg½") font.getContours(font.getGlyph(character.codePointAt(0) ?? 0));
  }
});

test("texts are as wide as their letters, and capitals as high as was asked for", () => {
  const fonts = new ModelFonts();
  const widthOf = (chars: string, more = {}) =>
    computeRangesForText(fonts, { chars, fontId: 1, textHeight: 2, ...more }).layout.xLength();
  expect(widthOf("AB")).toBeCloseTo(widthOf("A") + widthOf("B"), 9);
  expect(widthOf("AB", { widthFactor: 0.5 })).toBeCloseTo(widthOf("AB") / 2, 9);
  expect(widthOf("AB", { bold: true })).toBeGreaterThan(widthOf("AB"));
  const { layout, justification } = computeRangesForText(fonts, { chars: "A  ", fontId: 1, textHeight: 2 });
  expect(justification.xLength()).toBeCloseTo(widthOf("A"), 9);
  expect(layout.xLength()).toBeGreaterThan(justification.xLength());
  expect([layout.low.y, layout.high.y]).toEqual([expect.closeTo(-0.82, 2), expect.closeTo(2.99, 2)]);
  expect(computeRangesForText(fonts, { chars: "", fontId: 1, textHeight: 2 }).layout.isNull).toBe(true);
});

test("letters that a font lacks come from another one, as large as its own", () => {
  const [placed] = placeGlyphs(new ModelFonts().getFace(1, true, false), "→");
  expect(placed.glyph).not.toBe(0);
  expect(placed.font.familyName).toBe("Noto Sans Math");
  expect(placed.end).toBeGreaterThan(0);
});
