/**
 * Patterns of lines. Each is the 32 pixels of its period, the lowest bit first; a pixel is drawn where the bit is set.
 * The numbers are stored in models.
 */
export const LinePixels = {
  Solid: 0xffffffff,
  /** The same as `Solid`. */
  Code0: 0xffffffff,
  /** Dots. */
  Code1: 0x11111111,
  /** Dashes. */
  Code2: 0x1f1f1f1f,
  /** Long dashes. */
  Code3: 0x07ff07ff,
  /** Dash, dot. */
  Code4: 0x11ff11ff,
  /** Short dashes. */
  Code5: 0x33333333,
  /** Dash, dot, dot. */
  Code6: 0x333f333f,
  /** Long dash, short dash. */
  Code7: 0x3cff3cff,
  /** Edges that lie behind a surface. */
  HiddenLine: 0x0f0f0f0f,
} as const;
export type LinePixels = (typeof LinePixels)[keyof typeof LinePixels];

/** The pattern of each line code: those of the codes 0 to 7, and the one of hidden lines. */
export const linePixelsByCode: readonly LinePixels[] = [...new Set(Object.values(LinePixels))];
