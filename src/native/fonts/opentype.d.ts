declare module "opentype.js" {
  interface Glyph {
    readonly index: number;
    readonly advanceWidth: number;
    readonly path: { getBoundingBox(): { x1: number; y1: number; x2: number; y2: number } };
  }
  const opentype: {
    parse(bytes: ArrayBuffer): { charToGlyph(character: string): Glyph };
  };
  export default opentype;
}
