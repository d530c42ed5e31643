/*
 * Times measuring the same 10,000 short texts with `computeRangesForText` and with a plain sum of
 * advance widths from opentype.js.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import opentype from "opentype.js";
import { test } from "vitest";
import { ModelFonts } from "./ModelFonts.ts";
import { computeRangesForText } from "./measureText.ts";

const path = createRequire(import.meta.url).resolve("@expo-google-fonts/noto-sans/400Regular/NotoSans_400Regular.ttf");
/**
 * The copy gives `parse` a buffer that holds the file's bytes alone, since a Node `Buffer` may be
 * a view into a larger one.
 */
const peer = opentype.parse(new Uint8Array(readFileSync(path)).buffer);
const fonts = new ModelFonts();
const texts = Array.from({ length: 10_000 }, (_, i) => `Wall ${i}, +${i / 100} m`);

const widths: number[] = [];

test("measure 10,000 texts", async ({ bench }) => {
  await bench("ours", () => {
    for (const chars of texts) computeRangesForText(fonts, { chars, fontId: 0, textHeight: 1 });
  }).run();
  await bench("peer: opentype.js", () => {
    for (const chars of texts) {
      let width = 0;
      for (const character of chars) width += peer.charToGlyph(character).advanceWidth ?? 0;
      widths.push(width);
    }
    // Emptied after each pass, so the sums don't pile up.
    widths.length = 0;
  }).run();
});
