import { CffOutlines } from "./CffOutlines.ts";

/** How many glyphs one glyph may be put together from, and how deep. Good fonts stay far below. */
const maxComponents = 64;
const maxDepth = 6;

/** The box around a glyph, in units of the font: low x and y, high x and y. */
export type GlyphBox = readonly [lowX: number, lowY: number, highX: number, highY: number];

/** A closed curve: points on it and, where `isOn` is 0, points that pull it as those of quadratic splines do. */
export interface GlyphContour {
  readonly xy: Float64Array;
  readonly isOn: Uint8Array;
}

/** Where the tables of a font are. */
interface Tables {
  readonly cmap: number;
  /** Absent, with the next one, when the outlines are in "CFF ". */
  readonly glyf: number | undefined;
  readonly loca: number | undefined;
  readonly hmtx: number;
  readonly name: number | undefined;
}

/**
 * The letters of a TrueType or OpenType font: which glyph a character has, how wide it is and what it looks like. Nothing is
 * read beyond the file, and damaged glyphs are empty, so that any file can be tried.
 */
export class TrueTypeFont {
  readonly unitsPerEm: number;
  readonly ascender: number;
  /** Negative: below the base line. */
  readonly descender: number;
  /** From the ascender of one line to that of the next. */
  readonly lineHeight: number;
  /** How high a capital H is. */
  readonly capHeight: number;
  readonly familyName: string;
  readonly isBold: boolean;
  readonly isItalic: boolean;
  private readonly view: DataView;
  private readonly tables: Tables;
  private readonly glyphCount: number;
  private readonly metricCount: number;
  private readonly hasLongOffsets: boolean;
  private readonly characters: CharacterMap;
  private readonly glyphs = new Map<number, number>();
  private readonly widths = new Map<number, number>();
  private readonly outlines: CffOutlines | undefined;
  private readonly outlineBoxes = new Map<number, GlyphBox | undefined>();
  private readonly getOthers: () => Iterable<TrueTypeFont>;

  /**
   * Throws for bytes that are no TrueType font.
   * @param getOthers returns fonts for the characters that this one lacks; called when there is one
   * @param start of the font in a file with several ones
   */
  constructor(bytes: Uint8Array, getOthers: () => Iterable<TrueTypeFont> = () => [], start = 0) {
    this.getOthers = getOthers;
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    this.view = view;
    const tables = readDirectory(view, start);
    const find = (tag: string): number => {
      const table = tables.get(tag);
      if (table === undefined) throw new Error(`The font has no table "${tag}": only TrueType fonts can be drawn`);
      return table;
    };
    const curves = tables.get("CFF ");
    this.outlines = curves === undefined ? undefined : new CffOutlines(view, curves);
    const [head, hhea] = [find("head"), find("hhea")];
    this.tables = {
      cmap: find("cmap"),
      glyf: this.outlines ? undefined : find("glyf"),
      loca: this.outlines ? undefined : find("loca"),
      hmtx: find("hmtx"),
      name: tables.get("name"),
    };
    this.glyphCount = view.getUint16(find("maxp") + 4);
    this.metricCount = view.getUint16(hhea + 34);
    this.unitsPerEm = view.getUint16(head + 18) || 1000;
    this.isBold = (view.getUint16(head + 44) & 1) !== 0;
    this.isItalic = (view.getUint16(head + 44) & 2) !== 0;
    this.hasLongOffsets = view.getInt16(head + 50) !== 0;
    this.ascender = view.getInt16(hhea + 4);
    this.descender = view.getInt16(hhea + 6);
    this.lineHeight = this.ascender - this.descender + Math.max(0, view.getInt16(hhea + 8));
    this.characters = findCharacterMap(view, this.tables.cmap);
    this.familyName = this.readFamilyName();
    const capital = this.characters.areSymbols ? undefined : this.getBox(this.getGlyph(0x48));
    this.capHeight = capital && capital[3] > 0 ? capital[3] : 0.7 * this.unitsPerEm;
  }

  /** Reads a file that may hold several fonts. Throws for bytes that are none. */
  static readCollection(bytes: Uint8Array): readonly TrueTypeFont[] {
    const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    if (view.byteLength < 12 || view.getUint32(0) !== 0x74746366) return [new TrueTypeFont(bytes)];
    const count = Math.min(view.getUint32(8), maxCollected);
    return Array.from({ length: count }, (_, i) => new TrueTypeFont(bytes, undefined, view.getUint32(12 + 4 * i)));
  }

  /** The glyph of a character; 0, which is a box, when the font has none. */
  getGlyph(codePoint: number): number {
    let glyph = this.glyphs.get(codePoint);
    if (glyph === undefined) {
      glyph = tryRead(() => this.characters.findGlyph(codePoint)) ?? 0;
      this.glyphs.set(codePoint, glyph);
    }
    return glyph;
  }

  /** This font, or another one that has the character if this one lacks it. */
  findFont(codePoint: number): TrueTypeFont {
    if (this.getGlyph(codePoint) !== 0) return this;
    for (const font of this.getOthers()) if (font.getGlyph(codePoint) !== 0) return font;
    return this;
  }

  /** How far the next glyph is from this one. */
  getAdvance(glyph: number): number {
    const metric = Math.min(glyph, this.metricCount - 1);
    return metric < 0 ? 0 : (tryRead(() => this.view.getUint16(this.tables.hmtx + 4 * metric)) ?? 0);
  }

  /** How far the next character is from this one, whichever font it comes from. */
  getWidth(codePoint: number): number {
    let width = this.widths.get(codePoint);
    if (width === undefined) {
      const font = this.findFont(codePoint);
      width = (font.getAdvance(font.getGlyph(codePoint)) * this.capHeight) / font.capHeight;
      this.widths.set(codePoint, width);
    }
    return width;
  }

  /** `undefined` for glyphs that show nothing. */
  getBox(glyph: number): GlyphBox | undefined {
    if (this.outlines) return this.getOutlineBox(glyph);
    return tryRead(() => {
      const at = this.findGlyph(glyph);
      if (at === undefined) return undefined;
      const { view } = this;
      const box: GlyphBox = [
        view.getInt16(at + 2),
        view.getInt16(at + 4),
        view.getInt16(at + 6),
        view.getInt16(at + 8),
      ];
      return box[0] <= box[2] && box[1] <= box[3] ? box : undefined;
    });
  }

  /** Contours in units of the font. Outer ones go clockwise, holes counterclockwise. */
  getContours(glyph: number): readonly GlyphContour[] {
    const { outlines } = this;
    if (outlines) return tryRead(() => outlines.getContours(glyph)) ?? [];
    const contours: GlyphContour[] = [];
    const isWhole = tryRead(() => {
      this.addContours(glyph, [1, 0, 0, 1, 0, 0], contours, { left: maxComponents }, 0);
      return true;
    });
    return isWhole ? contours : [];
  }

  private getOutlineBox(glyph: number): GlyphBox | undefined {
    if (this.outlineBoxes.has(glyph)) return this.outlineBoxes.get(glyph);
    const box: [number, number, number, number] = [Infinity, Infinity, -Infinity, -Infinity];
    for (const { xy, isOn } of this.getContours(glyph))
      for (let i = 0; i < isOn.length; i++) {
        if (!isOn[i]) continue;
        box[0] = Math.min(box[0], xy[2 * i]);
        box[1] = Math.min(box[1], xy[2 * i + 1]);
        box[2] = Math.max(box[2], xy[2 * i]);
        box[3] = Math.max(box[3], xy[2 * i + 1]);
      }
    const found = box[0] <= box[2] ? box : undefined;
    this.outlineBoxes.set(glyph, found);
    return found;
  }

  private findGlyph(glyph: number): number | undefined {
    const { view, hasLongOffsets } = this;
    const { loca, glyf } = this.tables;
    if (glyph >= this.glyphCount || loca === undefined || glyf === undefined) return undefined;
    const offsetOf = (index: number) =>
      hasLongOffsets ? view.getUint32(loca + 4 * index) : 2 * view.getUint16(loca + 2 * index);
    const start = offsetOf(glyph);
    return offsetOf(glyph + 1) > start ? glyf + start : undefined;
  }

  private addContours(
    glyph: number,
    place: Affine,
    contours: GlyphContour[],
    budget: { left: number },
    depth: number,
  ): void {
    const at = this.findGlyph(glyph);
    if (at === undefined || depth > maxDepth || budget.left-- <= 0) return;
    const count = this.view.getInt16(at);
    if (count >= 0) this.readSimple(at + 10, count, place, contours);
    else
      for (const part of this.readComponents(at + 10))
        this.addContours(part.glyph, multiply(place, part.place), contours, budget, depth + 1);
  }

  private *readComponents(start: number): Generator<{ glyph: number; place: Affine }> {
    const { view } = this;
    const fraction = (at: number) => view.getInt16(at) / 16384;
    let at = start;
    for (let flags = moreComponents; flags & moreComponents; ) {
      flags = view.getUint16(at);
      const glyph = view.getUint16(at + 2);
      at += 4;
      const hasWords = (flags & 1) !== 0;
      const isOffset = (flags & 2) !== 0;
      const x = hasWords ? view.getInt16(at) : view.getInt8(at);
      const y = hasWords ? view.getInt16(at + 2) : view.getInt8(at + 1);
      at += hasWords ? 4 : 2;
      let [a, b, c, d] = [1, 0, 0, 1];
      if (flags & 8) {
        a = fraction(at);
        d = a;
        at += 2;
      } else if (flags & 0x40) {
        [a, d] = [fraction(at), fraction(at + 2)];
        at += 4;
      } else if (flags & 0x80) {
        [a, b, c, d] = [fraction(at), fraction(at + 2), fraction(at + 4), fraction(at + 6)];
        at += 8;
      }
      yield { glyph, place: [a, b, c, d, isOffset ? x : 0, isOffset ? y : 0] };
    }
  }

  private readSimple(start: number, count: number, place: Affine, contours: GlyphContour[]): void {
    const { view } = this;
    const ends = Array.from({ length: count }, (_, i) => view.getUint16(start + 2 * i));
    if (ends.some((end, i) => i > 0 && end < ends[i - 1])) throw new RangeError("The contours are out of order");
    const pointCount = count > 0 ? ends[count - 1] + 1 : 0;
    let at = start + 2 * count;
    at += 2 + view.getUint16(at);
    const flags = new Uint8Array(pointCount);
    for (let i = 0; i < pointCount; ) {
      const flag = view.getUint8(at++);
      const repeats = flag & 8 ? view.getUint8(at++) : 0;
      flags.fill(flag, i, i + 1 + repeats);
      i += 1 + repeats;
    }
    const readCoordinates = (shortBit: number, sameBit: number): Float64Array => {
      const coordinates = new Float64Array(pointCount);
      let value = 0;
      for (let i = 0; i < pointCount; i++) {
        if (flags[i] & shortBit) value += flags[i] & sameBit ? view.getUint8(at++) : -view.getUint8(at++);
        else if (!(flags[i] & sameBit)) {
          value += view.getInt16(at);
          at += 2;
        }
        coordinates[i] = value;
      }
      return coordinates;
    };
    const xs = readCoordinates(2, 16);
    const ys = readCoordinates(4, 32);
    const [a, b, c, d, dx, dy] = place;
    let first = 0;
    for (const end of ends) {
      const length = Math.max(0, end + 1 - first);
      const xy = new Float64Array(2 * length);
      const isOn = new Uint8Array(length);
      for (let i = 0; i < length; i++) {
        const [x, y] = [xs[first + i], ys[first + i]];
        xy[2 * i] = a * x + c * y + dx;
        xy[2 * i + 1] = b * x + d * y + dy;
        isOn[i] = flags[first + i] & 1;
      }
      if (length > 2) contours.push({ xy, isOn });
      first = end + 1;
    }
  }

  private readFamilyName(): string {
    const { view } = this;
    const { name: table } = this.tables;
    if (table === undefined) return "";
    return (
      tryRead(() => {
        const texts = table + view.getUint16(table + 4);
        const names = new Map<number, string>();
        for (let i = 0; i < view.getUint16(table + 2); i++) {
          const at = table + 6 + 12 * i;
          const isUnicode = view.getUint16(at) === 3 || view.getUint16(at) === 0;
          const nameId = view.getUint16(at + 6);
          // People know the English name, also of fonts from elsewhere.
          const isKnown = names.has(nameId) && view.getUint16(at + 4) !== english;
          if (!isUnicode || (nameId !== 1 && nameId !== 16) || isKnown) continue;
          const [length, start] = [view.getUint16(at + 8), texts + view.getUint16(at + 10)];
          const units = Array.from({ length: length / 2 }, (_, unit) => view.getUint16(start + 2 * unit));
          names.set(nameId, String.fromCharCode(...units));
        }
        return names.get(16) ?? names.get(1);
      }) ?? ""
    );
  }
}

const moreComponents = 0x20;
/** As names have it. */
const english = 0x409;

/** How font files begin: most TrueType fonts, some older ones with "true", and those with other outlines with "OTTO". */
const fontKinds: ReadonlySet<number> = new Set([0x00010000, 0x74727565, 0x4f54544f]);
/** The largest files have one font for each weight and place. */
const maxCollected = 64;

/** x' = a x + c y + dx, y' = b x + d y + dy. */
type Affine = readonly [a: number, b: number, c: number, d: number, dx: number, dy: number];

function multiply([a, b, c, d, dx, dy]: Affine, inner: Affine): Affine {
  const [e, f, g, h, ex, ey] = inner;
  return [a * e + c * f, b * e + d * f, a * g + c * h, b * g + d * h, a * ex + c * ey + dx, b * ex + d * ey + dy];
}

function readDirectory(view: DataView, start: number): Map<string, number> {
  const tables = new Map<string, number>();
  const kind = view.byteLength >= start + 12 ? view.getUint32(start) : 0;
  if (!fontKinds.has(kind)) throw new Error("These bytes are no TrueType font");
  for (let i = 0; i < view.getUint16(start + 4); i++) {
    const at = start + 12 + 16 * i;
    if (at + 16 > view.byteLength) break;
    const tag = String.fromCharCode(...[0, 1, 2, 3].map((byte) => view.getUint8(at + byte)));
    tables.set(tag, view.getUint32(at + 8));
  }
  return tables;
}

interface CharacterMap {
  /** Whether letters show symbols, as in Wingdings. */
  readonly areSymbols: boolean;
  findGlyph(codePoint: number): number;
}

/** Where fonts of symbols have those for the characters up to 255. */
const firstSymbol = 0xf000;

/** The map with the most characters that the font has. */
function findCharacterMap(view: DataView, cmap: number): CharacterMap {
  const maps = new Map<number, number>();
  let symbols: number | undefined;
  for (let i = 0; i < view.getUint16(cmap + 2); i++) {
    const at = cmap + 4 + 8 * i;
    const [platform, encoding] = [view.getUint16(at), view.getUint16(at + 2)];
    const start = cmap + view.getUint32(at + 4);
    const format = tryRead(() => view.getUint16(start));
    if (platform === 3 && encoding === 0 && format === 4) symbols = start;
    else if ((platform === 0 || platform === 3) && format !== undefined) maps.set(format, start);
  }
  const [full, basic] = [maps.get(12), maps.get(4)];
  if (full !== undefined) return { areSymbols: false, findGlyph: (codePoint) => findInGroups(view, full, codePoint) };
  if (basic !== undefined)
    return { areSymbols: false, findGlyph: (codePoint) => findInSegments(view, basic, codePoint) };
  if (symbols === undefined) throw new Error("The font doesn't say which glyphs its characters have");
  const start = symbols;
  const findGlyph = (codePoint: number) =>
    findInSegments(view, start, codePoint) ||
    (codePoint <= 0xff ? findInSegments(view, start, firstSymbol + codePoint) : 0);
  return { areSymbols: true, findGlyph };
}

function findInGroups(view: DataView, start: number, codePoint: number): number {
  let [low, high] = [0, view.getUint32(start + 12) - 1];
  while (low <= high) {
    const middle = (low + high) >>> 1;
    const at = start + 16 + 12 * middle;
    if (codePoint < view.getUint32(at)) high = middle - 1;
    else if (codePoint > view.getUint32(at + 4)) low = middle + 1;
    else return view.getUint32(at + 8) + codePoint - view.getUint32(at);
  }
  return 0;
}

function findInSegments(view: DataView, start: number, codePoint: number): number {
  if (codePoint > 0xffff) return 0;
  const size = view.getUint16(start + 6);
  let [low, high] = [0, size / 2 - 1];
  while (low < high) {
    const middle = (low + high) >>> 1;
    if (view.getUint16(start + 14 + 2 * middle) < codePoint) low = middle + 1;
    else high = middle;
  }
  const first = view.getUint16(start + 16 + size + 2 * low);
  if (codePoint < first || codePoint > view.getUint16(start + 14 + 2 * low)) return 0;
  const delta = view.getUint16(start + 16 + 2 * size + 2 * low);
  const rangeAt = start + 16 + 3 * size + 2 * low;
  const rangeOffset = view.getUint16(rangeAt);
  if (rangeOffset === 0) return (codePoint + delta) & 0xffff;
  const glyph = view.getUint16(rangeAt + rangeOffset + 2 * (codePoint - first));
  return glyph === 0 ? 0 : (glyph + delta) & 0xffff;
}

/** `undefined` when something would be read beyond the end of the file. */
function tryRead<T>(read: () => T): T | undefined {
  try {
    return read();
  } catch (error) {
    if (error instanceof RangeError) return undefined;
    throw error;
  }
}
