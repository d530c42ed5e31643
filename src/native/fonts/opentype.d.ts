/**
 * Types for two uses of opentype.js: `parse` turns bytes into a `ParsedFont` whose glyphs are
 * found by index or character, and a `Font` built from `Glyph` objects becomes bytes through
 * `toArrayBuffer`.
 */
declare module "opentype.js" {
  class Glyph {
    /**
     * `Pick` ties these two props to the fields below, so their types can't drift apart.
     */
    constructor(props: Pick<Glyph, "advanceWidth" | "path"> & { name: string; unicode: number });
    readonly index: number;
    readonly advanceWidth: number;
    readonly path: { getBoundingBox(): { x1: number; y1: number; x2: number; y2: number } };
  }
  interface FontProps {
    readonly unitsPerEm: number;
    readonly ascender: number;
    readonly descender: number;
  }
  class Font {
    constructor(props: FontProps & { familyName: string; styleName: string; glyphs: readonly Glyph[] });
    toArrayBuffer(): ArrayBuffer;
  }
  interface ParsedFont extends FontProps {
    readonly glyphs: { get(index: number): Glyph };
    charToGlyph(character: string): Glyph;
  }
  const opentype: {
    readonly Font: typeof Font;
    readonly Glyph: typeof Glyph;
    parse(bytes: ArrayBuffer): ParsedFont;
  };
  export default opentype;
}
