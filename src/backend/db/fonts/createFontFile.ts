import { FontType } from "#common/text/FontMap.ts";
import { TrueTypeFont } from "#native/VarnixNative.ts";
import type { FontFile } from "./VarnixDbFonts.ts";

/** A font file to embed, from its bytes. Throws for anything that isn't a TrueType font. */
export function createFontFile(bytes: Uint8Array): FontFile {
  const { familyName, isBold, isItalic } = new TrueTypeFont(bytes);
  const face = { type: FontType.TrueType, familyName, ...(isBold && { isBold }), ...(isItalic && { isItalic }) };
  return { type: FontType.TrueType, faces: [face], readBytes: () => bytes };
}
