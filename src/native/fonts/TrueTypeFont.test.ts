/*
 * Tests the font reader from the bytes of a file up to the measured text. Noto Sans serves as the
 * sample, and opentype.js both as a second opinion on it and as the writer of small fonts with
 * cubic outlines. Later tests damage such files, and then go through ModelFonts and SystemFonts to
 * see which font steps in when a letter is missing.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { join } from "node:path";
import opentype from "opentype.js";
import { expect, onTestFinished, test } from "vitest";
import { ModelFonts } from "./ModelFonts.ts";
import { computeRangesForText, placeGlyphs } from "./measureText.ts";
import { SystemFonts } from "./SystemFonts.ts";
import { type GlyphContour, TrueTypeFont } from "./TrueTypeFont.ts";

const path = createRequire(import.meta.url).resolve("@expo-google-fonts/noto-sans/400Regular/NotoSans_400Regular.ttf");
/**
 * The copy owns its buffer from offset 0 on, while a Buffer may be a view into a larger one.
 * `peer` is parsed from `bytes.buffer`, so it needs exactly the file.
 */
const bytes = new Uint8Array(readFileSync(path));
const peer = opentype.parse(bytes.buffer);

test("glyphs, widths and boxes are those that another reader finds", () => {
  const font = new TrueTypeFont(bytes);
  for (const character of "Hxg1 ,Äç€Жя½ﬁ\u{1f600}中") {
    const { index, advanceWidth, path } = peer.charToGlyph(character);
    const glyph = font.getGlyph(character.codePointAt(0) ?? 0);
    expect([glyph, font.getAdvance(glyph)], character).toEqual([index, advanceWidth]);
    const { x1, y1, x2, y2 } = path.getBoundingBox();
    // A precision of -1 allows a difference of less than 5 font units. Glyphs without a box, such
    // as the space, count as all zeros.
    const box = (font.getBox(glyph) ?? [0, 0, 0, 0]).map((side) => expect.closeTo(side, -1));
    expect([x1, y1, x2, y2], character).toEqual(box);
  }
  expect(font).toMatchObject({ familyName: "Noto Sans", isBold: false, isItalic: false });
});

/** Noto Sans with few letters, whose outlines are cubic curves. */
function createOpenTypeFont(letters: string, others: ReturnType<typeof peer.charToGlyph>[] = []): Uint8Array {
  const { glyphs, unitsPerEm, ascender, descender } = peer;
  // Glyph 0 has to come first: it is the one that stands for characters the font lacks.
  const chosen = [glyphs.get(0), ...Array.from(letters, (letter) => peer.charToGlyph(letter)), ...others];
  const props = { familyName: "Cubic", styleName: "Regular", unitsPerEm, ascender, descender, glyphs: chosen };
  return new Uint8Array(new opentype.Font(props).toArrayBuffer());
}

test("cubic outlines are as large as quadratic ones, and holes go the other way round", () => {
  const letters = "Hg8é";
  const [quadratic, cubic] = [new TrueTypeFont(bytes), new TrueTypeFont(createOpenTypeFont(letters))];
  for (const letter of letters) {
    const [first, second] = [quadratic, cubic].map((font) => {
      const glyph = font.getGlyph(letter.codePointAt(0) ?? 0);
      const areas = font.getContours(glyph).map(getSignedArea);
      return { width: font.getAdvance(glyph), box: font.getBox(glyph) ?? [], areas };
    });
    expect(second.width, letter).toBe(first.width);
    expect(second.box, letter).toEqual(first.box.map((side) => expect.closeTo(side, -1)));
    // The font was written with these directions, so they are turned round.
    expect(second.areas.map(Math.sign), letter).toEqual(first.areas.map((area) => -Math.sign(area)));
  }
});

test("letters in a font of symbols show these", () => {
  const { path, advanceWidth } = peer.charToGlyph("→");
  // Fonts of symbols keep their signs from 0xf000 on, so "ü", 0xfc, has to find 0xf0fc.
  const symbol = new opentype.Glyph({ name: "check", unicode: 0xf0fc, advanceWidth, path });
  const bytes = Buffer.from(createOpenTypeFont("", [symbol]));
  // An entry of the table directory has a tag, a checksum and then the offset, each of 4 bytes,
  // hence + 8. In the map itself, version, count and platform take 6 bytes before the first
  // encoding.
  const map = bytes.readUInt32BE(bytes.indexOf("cmap") + 8);
  // The encoding of the map: 1 is Unicode.
  bytes.writeUInt16BE(0, map + 6);
  const font = new TrueTypeFont(bytes);
  expect([..."üA"].map((letter) => font.getGlyph(letter.charCodeAt(0)))).toEqual([1, 0]);
});

/**
 * The sign tells the direction: the triangle 0,0 1,0 0,1 gives +0.5, and -0.5 when reversed.
 * Control points count as corners, so the size is only approximate.
 */
function getSignedArea({ xy }: GlyphContour): number {
  let area = 0;
  for (let i = 0; i < xy.length; i += 2) {
    const next = (i + 2) % xy.length;
    area += (xy[i] * xy[next + 1] - xy[next] * xy[i + 1]) / 2;
  }
  return area;
}

test.each([
  ["quadratic", bytes],
  ["cubic", createOpenTypeFont("Äg½")],
])("damaged fonts with %s outlines are refused or leave letters out, and never hang", (_, bytes) => {
  let seed = 1;
  const random = (limit: number) => {
    // A fixed seed repeats the same damage in every run. The product stays below 2^53, so it is
    // exact.
    seed = (seed * 48271) % 2147483647;
    return seed % limit;
  };
  for (let round = 0; round < 300; round++) {
    // `slice` copies, so each round starts from the undamaged font. Every third round also cuts it
    // short; writes past the end then have no effect.
    const damaged = bytes.slice(0, round % 3 === 0 ? random(bytes.length) : bytes.length);
    // The first bytes say where all others are.
    for (let i = 0; i < 20; i++) damaged[random(round % 2 === 0 ? 400 : damaged.length)] = random(256);
    let font: TrueTypeFont;
    // Only the constructor may throw. Once a font was accepted, an error from finding or drawing a
    // glyph fails the test.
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
  // The soft hyphen and the zero-width space must add nothing.
  expect(widthOf("co\u00adop\u200b"), "as browsers show it").toBe(widthOf("coop"));
  // Trailing spaces widen the layout, but not the range used for justification.
  const { layout, justification } = computeRangesForText(fonts, { chars: "A  ", fontId: 1, textHeight: 2 });
  expect(justification.xLength()).toBeCloseTo(widthOf("A"), 9);
  expect(layout.xLength()).toBeGreaterThan(justification.xLength());
  expect([layout.low.y, layout.high.y]).toEqual([expect.closeTo(-0.82, 2), expect.closeTo(2.99, 2)]);
  expect(computeRangesForText(fonts, { chars: "", fontId: 1, textHeight: 2 }).layout.isNull).toBe(true);
});

test("letters that a font lacks come from another one, as large as its own", () => {
  // Without a connection this is the bold Noto Sans. The face for signs is tried before the
  // computer's fonts, so the result is the same on every machine.
  const [placed] = placeGlyphs(new ModelFonts().getFace(1, true, false), "→");
  expect(placed.glyph).not.toBe(0);
  expect(placed.font.familyName).toBe("Noto Sans Math");
  expect(placed.end).toBeGreaterThan(0);
});

test("letters of East Asia come from the computer's fonts, whatever else lies beside them", () => {
  const folder = mkdtempSync(join(tmpdir(), "fonts-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, "noto"));
  writeFileSync(join(folder, "noto/NotoSansCJK-Regular.ttc"), "damaged");
  writeFileSync(join(folder, "noto/DroidSansFallback.ttf"), createOpenTypeFont("é"));
  // The missing folder counts as empty, and the damaged file, though first by name, is skipped. As
  // no bold file exists, the regular one in the subfolder is all that is left.
  const fonts = new SystemFonts([join(folder, "missing"), folder]);
  expect(Array.from(fonts.getFaces(true), ({ familyName }) => familyName)).toEqual(["Cubic"]);
});
