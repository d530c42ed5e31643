import type { TextStringProps } from "#common/element/GeometryStreamProps.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { TextFonts } from "./ModelFonts.ts";
import type { TrueTypeFont } from "./TrueTypeFont.ts";

export interface TextRangesArgs {
  readonly chars: string;
  readonly fontId: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly widthFactor?: number;
  /** The height of capitals. */
  readonly textHeight: number;
}

export interface TextRanges {
  /** What the text takes up: from where it begins to where the next one may, from the descender to the ascender. */
  readonly layout: Range2d;
  /** `layout` without blanks at the end. */
  readonly justification: Range2d;
}

/** Measures a text whose base line begins at 0, 0. */
export function computeRangesForText(fonts: TextFonts, args: TextRangesArgs): TextRanges {
  const { chars, fontId, bold = false, italic = false, widthFactor = 1, textHeight } = args;
  const font = fonts.getFace(fontId, bold, italic);
  const scale = textHeight / font.capHeight;
  // Without a generator, since texts are measured by the thousand.
  let width = 0;
  let inkedWidth = 0;
  for (const character of chars.normalize("NFC")) {
    const codePoint = character.codePointAt(0) ?? 0;
    if (isInvisible(codePoint, character)) continue;
    width += font.getWidth(codePoint);
    if (character.trim() !== "") inkedWidth = width;
  }
  const rangeOf = (end: number, isEmpty: boolean) =>
    isEmpty ? new Range2d() : new Range2d(0, font.descender * scale, end * scale * widthFactor, font.ascender * scale);
  return { layout: rangeOf(width, chars === ""), justification: rangeOf(inkedWidth, inkedWidth === 0) };
}

/** Control characters and what texts from documents have between letters, such as soft hyphens: no look, no width. */
function isInvisible(codePoint: number, character: string): boolean {
  return (
    codePoint < 0x20 || codePoint === 0x7f || (codePoint > 0x7f && /\p{Default_Ignorable_Code_Point}/u.test(character))
  );
}

export interface PlacedGlyph {
  /** The one that has the glyph. */
  readonly font: TrueTypeFont;
  readonly glyph: number;
  /** How many units of the text's font one of `font` has. */
  readonly scale: number;
  /** Where it begins on the base line, and where the next one does, in units of the text's font. */
  readonly x: number;
  readonly end: number;
}

/** The glyphs of a text. Those that its font lacks come from others, as large as its own. */
export function* placeGlyphs(font: TrueTypeFont, text: string): Generator<PlacedGlyph> {
  let x = 0;
  for (const character of text.normalize("NFC")) {
    const codePoint = character.codePointAt(0) ?? 0;
    if (isInvisible(codePoint, character)) continue;
    const own = font.findFont(codePoint);
    const end = x + font.getWidth(codePoint);
    yield { font: own, glyph: own.getGlyph(codePoint), scale: font.capHeight / own.capHeight, x, end };
    x = end;
  }
}

/** The box around what a text shows, in its own coordinates; null when it shows nothing. */
export function measureGlyphs(fonts: TextFonts, textString: TextStringProps): Range2d {
  const { text, font: fontId, bold = false, italic = false, height, widthFactor = 1, underline } = textString;
  const font = fonts.getFace(fontId, bold, italic);
  const scale = height / font.capHeight;
  const range = Range2d.createNull();
  let end = 0;
  for (const placed of placeGlyphs(font, text)) {
    end = placed.end;
    const box = placed.font.getBox(placed.glyph)?.map((value) => value * placed.scale);
    if (!box) continue;
    range.extendXY((placed.x + box[0]) * scale * widthFactor, box[1] * scale);
    range.extendXY((placed.x + box[2]) * scale * widthFactor, box[3] * scale);
  }
  if (underline && end > 0) {
    const [low, high] = underlineOf(font);
    range.extendXY(0, low * scale);
    range.extendXY(end * scale * widthFactor, high * scale);
  }
  return range;
}

/** Between which heights the line below a text lies, in units of the font. */
export function underlineOf(font: TrueTypeFont): readonly [low: number, high: number] {
  return [-0.2 * font.capHeight, -0.13 * font.capHeight];
}
