import { ColorDef, HSVColor } from "#common/symbology/ColorDef.ts";

/** Red, green and blue from 0 to 255. */
export interface RgbColorProps {
  readonly r: number;
  readonly g: number;
  readonly b: number;
  /** The opacity, from 0 to 1; 1 when absent. */
  readonly a?: number;
}

/** The hue in degrees, saturation and lightness in percent. */
export interface HslColorProps {
  readonly h: number;
  readonly s: number;
  readonly l: number;
  readonly a?: number;
}

/** The hue in degrees, saturation and value in percent. */
export interface HsvColorProps {
  readonly h: number;
  readonly s: number;
  readonly v: number;
  readonly a?: number;
}

/** An immutable colour of the `ColorPicker`. Its `tbgr` number is that of a `ColorDef`. */
export class ColorValue {
  private readonly tbgr: number;
  /** The hue that the colour was made with: a grey has none of its own. */
  private readonly hue: number | undefined;

  private constructor(tbgr: number, hue?: number) {
    this.tbgr = tbgr;
    this.hue = hue;
  }

  /** Returns black for what isn't a colour in any form, but throws for a text that is none. */
  static create(value?: RgbColorProps | HslColorProps | HsvColorProps | string | null): ColorValue {
    if (typeof value === "string") return ColorValue.fromString(value);
    if (typeof value !== "object" || value === null) return ColorValue.fromTbgr(0);
    if ("r" in value) return ColorValue.fromRGB(value);
    if ("l" in value) return ColorValue.fromHSL(value);
    return "v" in value ? ColorValue.fromHSV(value) : ColorValue.fromTbgr(0);
  }

  static fromTbgr(tbgr: number): ColorValue {
    return new ColorValue(tbgr >>> 0);
  }

  static fromRGB({ r, g, b, a }: RgbColorProps): ColorValue {
    return new ColorValue(ColorValue.computeTbgrFromComponents(r, g, b, toTransparency(a)));
  }

  static fromHSL({ h, s, l, a }: HslColorProps): ColorValue {
    return new ColorValue(ColorValue.computeTbgrFromHSL(h / 360, s / 100, l / 100, toTransparency(a)), h);
  }

  static fromHSV({ h, s, v, a }: HsvColorProps): ColorValue {
    return new ColorValue(ColorDef.fromHSV(new HSVColor(h, s, v), toTransparency(a)).tbgr, h);
  }

  /** Reads a CSS colour, whose digits may come without "#". An empty text gives the fallback; one that is no colour throws. */
  static fromString(text: string, fallback: ColorValue = ColorValue.fromTbgr(0)): ColorValue {
    const name = text.trim();
    if (name === "") return fallback;
    return new ColorValue(ColorDef.fromString(/^[0-9a-f]{3,8}$/i.test(name) ? `#${name}` : name).tbgr);
  }

  /** Hue, saturation and lightness go from 0 to 1. */
  static readonly computeTbgrFromHSL = ColorDef.computeTbgrFromHSL;
  static readonly computeTbgrFromComponents = ColorDef.computeTbgrFromComponents;
  static readonly getColors = ColorDef.getColors;

  static getAlpha(tbgr: number): number {
    return 255 - ColorDef.getTransparency(tbgr);
  }

  static toHsl(tbgr: number): Required<HslColorProps> {
    const { hue, max, min } = measureColor(tbgr);
    const l = (max + min) / 2;
    const s = max === min ? 0 : (max - min) / (1 - Math.abs(2 * l - 1));
    return { h: toDegrees(hue), s: toPercent(s), l: toPercent(l), a: ColorValue.getAlpha(tbgr) / 255 };
  }

  static toHsv(tbgr: number): Required<HsvColorProps> {
    const { hue, max, min } = measureColor(tbgr);
    const s = max === 0 ? 0 : (max - min) / max;
    return { h: toDegrees(hue), s: toPercent(s), v: toPercent(max), a: ColorValue.getAlpha(tbgr) / 255 };
  }

  /** Writes a number with at most so many decimals. */
  static getFormattedColorNumber(value: number, decimals = 1): string {
    return String(Number(value.toFixed(decimals)));
  }

  equals(other: ColorValue): boolean {
    return this.tbgr === other.tbgr;
  }

  toTbgr(): number {
    return this.tbgr;
  }

  toRgbColor(): Required<RgbColorProps> {
    const { r, g, b } = ColorValue.getColors(this.tbgr);
    return { r, g, b, a: ColorValue.getAlpha(this.tbgr) / 255 };
  }

  toHslColor(): Required<HslColorProps> {
    return ColorValue.toHsl(this.tbgr);
  }

  toHsvColor(): Required<HsvColorProps> {
    return ColorValue.toHsv(this.tbgr);
  }

  /** "#rrggbb", or "#rrggbbaa". */
  toHexString(includeAlpha = false): string {
    const alpha = ColorValue.getAlpha(this.tbgr).toString(16).padStart(2, "0");
    return ColorDef.fromTbgr(this.tbgr).toHexString() + (includeAlpha ? alpha : "");
  }

  /** "rgb(255, 0, 0)", or "rgba(255, 0, 0, 0.5)". */
  toRgbString(includeAlpha = false): string {
    const { r, g, b } = this.toRgbColor();
    return this.write("rgb", [r, g, b], includeAlpha);
  }

  /** "hsl(120, 100%, 50%)", or "hsla(120, 100%, 50%, 0.5)". */
  toHslString(includeAlpha = false): string {
    const { h, s, l } = this.toHslColor();
    const [hue, saturation, lightness] = [this.hue ?? h, s, l].map((value) =>
      ColorValue.getFormattedColorNumber(value),
    );
    return this.write("hsl", [hue, `${saturation}%`, `${lightness}%`], includeAlpha);
  }

  /** Like `toHslString`, with the value in place of the lightness. */
  toHsvString(includeAlpha = false): string {
    const { h, s, v } = this.toHsvColor();
    return this.write("hsv", [this.hue ?? h, `${s}%`, `${v}%`], includeAlpha);
  }

  private write(form: string, parts: readonly (number | string)[], includeAlpha: boolean): string {
    if (!includeAlpha) return `${form}(${parts.join(", ")})`;
    const alpha = ColorValue.getFormattedColorNumber(ColorValue.getAlpha(this.tbgr) / 255, 2);
    return `${form}a(${[...parts, alpha].join(", ")})`;
  }
}

function toTransparency(alpha = 1): number {
  return 255 - alpha * 255;
}

function toDegrees(hue: number): number {
  return Math.round(hue) % 360;
}

/** With one decimal. */
function toPercent(fraction: number): number {
  return Math.round(fraction * 1000) / 10;
}

/** Returns the hue in degrees, 0 for a grey, and the strongest and the weakest channel from 0 to 1. */
export function measureColor(tbgr: number): { readonly hue: number; readonly max: number; readonly min: number } {
  const { r, g, b } = ColorValue.getColors(tbgr);
  const [max, min] = [Math.max(r, g, b), Math.min(r, g, b)];
  const delta = max - min || 1;
  const sector = max === r ? (g - b) / delta : max === g ? (b - r) / delta + 2 : (r - g) / delta + 4;
  return { hue: (60 * sector + 360) % 360, max: max / 255, min: min / 255 };
}
