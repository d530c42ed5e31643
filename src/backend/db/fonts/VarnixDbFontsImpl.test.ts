/*
 * Checks how the fonts of a sample model get their ids and how an embedded font file changes the
 * measured width of text. The first test works with ids counted up in the model itself and with a
 * real bold italic font. The second puts a service in place that hands out the ids, and calls it
 * twice at once.
 */
import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { expect, test } from "vitest";
import { openSample } from "#backend/sample/testing/openSample.ts";
import { FontType } from "#common/text/FontMap.ts";
import { createFontFile } from "./createFontFile.ts";

const path = "@expo-google-fonts/noto-sans/700Bold_Italic/NotoSans_700Bold_Italic.ttf";
const bytes = readFileSync(createRequire(import.meta.url).resolve(path));

test("a model's texts are measured with the font file that travels with it", async () => {
  const db = openSample();
  const { fonts } = db;
  expect(await fonts.acquireId({ name: "Arial", type: FontType.TrueType })).toBe(1);
  expect(await fonts.acquireId({ name: "Arial", type: FontType.Shx })).toBe(2);
  expect(await fonts.acquireId({ name: "Arial", type: FontType.TrueType })).toBe(1);
  expect([fonts.findId({ name: "Arial" }), fonts.findDescriptor(2)?.type]).toEqual([1, FontType.Shx]);

  // Arial took ids 1 and 2, so the next font gets 3. The first measurement runs before that id is
  // in the model.
  const widthOf = (bold = false) =>
    db.computeRangesForText({ chars: "Wide", fontId: 3, bold, italic: bold, textHeight: 1 }).layout.xLength();
  const plain = widthOf();
  const file = createFontFile(bytes);
  await fonts.embedFontFile({ file });
  // The second call finds the same faces in the model and adds neither a file nor a font.
  await fonts.embedFontFile({ file });
  expect(fonts.fontMap.getFont("noto SANS")?.id).toBe(3);
  // The file has only a bold face, which now serves for all.
  expect(widthOf()).not.toBeCloseTo(plain, 2);
  expect(widthOf()).toBe(widthOf(true));
  const [embedded, ...more] = fonts.queryEmbeddedFontFiles();
  expect([more.length, embedded.faces, embedded.readBytes().length]).toEqual([0, file.faces, bytes.length]);

  const save = (id: number, text: string) =>
    db.nativeDb.properties.save({ namespace: "qvf_Font", name: "EmbeddedFaceData", id }, text);
  // Three rows with unusable faces: an empty list, text that doesn't parse, and a list with
  // something other than an object. Each is skipped, and the good file is still found and used.
  save(7, "[]");
  save(8, "no JSON");
  save(9, "[null]");
  expect(fonts.queryEmbeddedFontFiles()).toHaveLength(1);
  expect(widthOf()).toBe(widthOf(true));
  expect(() => createFontFile(Buffer.from("no font"))).toThrow("no TrueType font");
});

test("a service that numbers the fonts of all copies is asked, and concurrent calls get one id", async () => {
  const db = openSample();
  let last = 40;
  const reserveFontId = async () => ++last;
  db.codeService = { verifyCode: () => {}, close: () => {}, internalCodes: { writeLocker: { reserveFontId } } };
  const font = { name: "Arial", type: FontType.TrueType };
  // Both calls look for the font before either has added it, so 41 and 42 are reserved. The first
  // inserts 41; the second looks again, finds 41 and leaves 42 unused.
  const ids = await Promise.all([db.fonts.acquireId(font), db.fonts.acquireId(font)]);
  expect(ids).toEqual([41, 41]);
  expect(db.fonts.findDescriptor(41)).toEqual(font);
});
