import { ColorByName } from "./ColorByName.ts";

/** The JSON form of a colour: its `tbgr` number. */
export type ColorDefProps = number;

/** Red, green, blue and transparency, each from 0 to 255. */
export interface ColorComponents {
  r: number;
  g: number;
  b: number;
  t: number;
}

/**
 * An immutable colour in one unsigned 32-bit number, `tbgr`, laid out 0xTTBBGGRR. Transparency 0 is opaque, 255 can't be
 * seen; alpha is 255 minus transparency.
 */
export class ColorDef {
  readonly tbgr: number;

  static readonly black: ColorDef = new ColorDef(ColorByName.black);
  static readonly white: ColorDef = new ColorDef(ColorByName.white);
  static readonly red: ColorDef = new ColorDef(ColorByName.red);
  static readonly green: ColorDef = new ColorDef(ColorByName.green);
  static readonly blue: ColorDef = new ColorDef(ColorByName.blue);

  private constructor(tbgr: number) {
    this.tbgr = tbgr >>> 0;
  }

  static from(red: number, green: number, blue: number, transparency?: number): ColorDef {
    return ColorDef.fromTbgr(ColorDef.computeTbgrFromComponents(red, green, blue, transparency));
  }

  /** Returns the shared constant for black, white, red, green and blue. */
  static fromTbgr(tbgr: number): ColorDef {
    switch (tbgr) {
      case ColorByName.black:
        return ColorDef.black;
      case ColorByName.white:
        return ColorDef.white;
      case ColorByName.red:
        return ColorDef.red;
      case ColorByName.green:
        return ColorDef.green;
      case ColorByName.blue:
        return ColorDef.blue;
      default:
        return new ColorDef(tbgr);
    }
  }

  /** Anything that isn't a number gives black. */
  static fromJSON(json?: ColorDefProps): ColorDef {
    return typeof json === "number" ? ColorDef.fromTbgr(json) : ColorDef.black;
  }

  /** Reads a number 0xAABBGGRR, with alpha in the highest byte. */
  static fromAbgr(abgr: number): ColorDef {
    return ColorDef.fromTbgr((abgr ^ 0xff000000) >>> 0);
  }

  /**
   * Reads a CSS colour: a name in any case, "#rgb" or "#rrggbb" (both also with alpha), or `rgb()`, `rgba()`, `hsl()` or
   * `hsla()`. Throws for any other text.
   */
  static fromString(text: string): ColorDef {
    const tbgr = parseColor(text.trim().toLowerCase());
    if (tbgr === undefined) throw new Error(`"${text}" is no colour; use a name, "#00AEEF" or "rgb(0,174,239)"`);
    return ColorDef.fromTbgr(tbgr);
  }

  /** Hue, saturation and lightness go from 0 to 1. */
  static fromHSL(h: number, s: number, l: number, transparency?: number): ColorDef {
    return ColorDef.fromTbgr(ColorDef.computeTbgrFromHSL(h, s, l, transparency));
  }

  static fromHSV(hsv: HSVColor, transparency?: number): ColorDef {
    const value = Math.min(Math.max(hsv.v, 0), 100) * 2.55;
    const chroma = (value * Math.min(Math.max(hsv.s, 0), 100)) / 100;
    const sector = (((hsv.h % 360) + 360) % 360) / 60;
    // Each channel is at its highest for two sectors of the circle, and falls and rises again over one on each side.
    const channel = (offset: number): number => {
      const distance = Math.abs(((sector + offset) % 6) - 3);
      return value - chroma * Math.min(Math.max(2 - distance, 0), 1);
    };
    return ColorDef.from(channel(0), channel(4), channel(2), transparency);
  }

  /** Components are rounded and brought into the range from 0 to 255. */
  static computeTbgrFromComponents(red: number, green: number, blue: number, transparency: number = 0): number {
    return (toByte(red) | (toByte(green) << 8) | (toByte(blue) << 16) | (toByte(transparency) << 24)) >>> 0;
  }

  /** A hue outside of 0 to 1 goes round the circle again; saturation and lightness are clamped. */
  static computeTbgrFromHSL(h: number, s: number, l: number, transparency: number = 0): number {
    const hue = ((h % 1) + 1) % 1;
    const saturation = Math.min(Math.max(s, 0), 1);
    const lightness = Math.min(Math.max(l, 0), 1);
    if (saturation === 0) {
      const grey = lightness * 255;
      return ColorDef.computeTbgrFromComponents(grey, grey, grey, transparency);
    }
    const high = lightness <= 0.5 ? lightness * (1 + saturation) : lightness + saturation - lightness * saturation;
    const low = 2 * lightness - high;
    return ColorDef.computeTbgrFromComponents(
      hslChannel(low, high, hue + 1 / 3),
      hslChannel(low, high, hue),
      hslChannel(low, high, hue - 1 / 3),
      transparency,
    );
  }

  static getColors(tbgr: number): ColorComponents {
    return { r: tbgr & 0xff, g: (tbgr >>> 8) & 0xff, b: (tbgr >>> 16) & 0xff, t: tbgr >>> 24 };
  }

  /** The transparency of a `tbgr` number. */
  static getTransparency(tbgr: number): number {
    return tbgr >>> 24;
  }

  static isOpaque(tbgr: number): boolean {
    return tbgr >>> 24 === 0;
  }

  /** A new record, which the caller may change. */
  get colors(): ColorComponents {
    return ColorDef.getColors(this.tbgr);
  }

  get isOpaque(): boolean {
    return ColorDef.isOpaque(this.tbgr);
  }

  /** The number without its transparency, 0xBBGGRR. */
  getRgb(): number {
    return this.tbgr & 0xffffff;
  }

  getAlpha(): number {
    return 255 - this.getTransparency();
  }

  getTransparency(): number {
    return this.tbgr >>> 24;
  }

  withAlpha(alpha: number): ColorDef {
    return this.withTransparency(255 - alpha);
  }

  withTransparency(transparency: number): ColorDef {
    return ColorDef.fromTbgr((this.getRgb() | (toByte(transparency) << 24)) >>> 0);
  }

  equals(other: ColorDef): boolean {
    return this.tbgr === other.tbgr;
  }

  toJSON(): ColorDefProps {
    return this.tbgr;
  }

  /** "#rrggbb", without the transparency. */
  toHexString(): string {
    const { r, g, b } = this.colors;
    return `#${((r << 16) | (g << 8) | b).toString(16).padStart(6, "0")}`;
  }

  /** "rgb(r,g,b)", without the transparency. */
  toRgbString(): string {
    const { r, g, b } = this.colors;
    return `rgb(${r},${g},${b})`;
  }

  /** "rgba(r,g,b,a)", alpha from 0 to 1. */
  toRgbaString(): string {
    const { r, g, b } = this.colors;
    return `rgba(${r},${g},${b},${Math.round((this.getAlpha() / 255) * 1000) / 1000})`;
  }

  /** Drops the transparency. */
  toHSL(): HSLColor {
    const r = (this.tbgr & 0xff) / 255;
    const g = ((this.tbgr >>> 8) & 0xff) / 255;
    const b = ((this.tbgr >>> 16) & 0xff) / 255;
    const max = Math.max(r, g, b);
    const min = Math.min(r, g, b);
    const lightness = (max + min) / 2;
    if (max === min) return new HSLColor(0, 0, lightness);

    const delta = max - min;
    const saturation = lightness <= 0.5 ? delta / (max + min) : delta / (2 - max - min);
    let hue: number;
    if (r === max) hue = (g - b) / delta + (g < b ? 6 : 0);
    else if (g === max) hue = (b - r) / delta + 2;
    else hue = (r - g) / delta + 4;
    return new HSLColor(hue / 6, saturation, lightness);
  }

  /** Drops the transparency. */
  toHSV(): HSVColor {
    const { r, g, b } = this.colors;
    const max = Math.max(r, g, b);
    const delta = max - Math.min(r, g, b);
    const value = Math.floor((max / 255) * 100 + 0.5);
    const saturation = max === 0 ? 0 : Math.floor((delta / max) * 100 + 0.5);
    if (saturation === 0) return new HSVColor(0, 0, value);

    const redDistance = (max - r) / delta;
    const greenDistance = (max - g) / delta;
    const blueDistance = (max - b) / delta;
    let hue: number;
    if (r === max) hue = blueDistance - greenDistance;
    else if (g === max) hue = 2 + redDistance - blueDistance;
    else hue = 4 + greenDistance - redDistance;
    hue *= 60;
    const degrees = Math.floor((hue < 0 ? hue + 360 : hue) + 0.5);
    return new HSVColor(degrees >= 360 ? 0 : degrees, saturation, value);
  }

  /** How well this colour can be told from another: 0 for the same, 255 for black and white. */
  visibilityCheck(other: ColorDef): number {
    const a = this.colors;
    const b = other.colors;
    // The eye tells greens apart best and blues worst.
    return Math.sqrt(0.3 * (a.r - b.r) ** 2 + 0.59 * (a.g - b.g) ** 2 + 0.11 * (a.b - b.b) ** 2);
  }

  /**
   * Returns this colour where it stands out against the other, and a lighter or darker one of the same hue otherwise.
   * The result has the alpha, if one is given, and this colour's own otherwise.
   */
  adjustedForContrast(other: ColorDef, alpha?: number): ColorDef {
    const visibility = this.visibilityCheck(other);
    if (HSVConstants.VISIBILITY_GOAL <= visibility) return alpha === undefined ? this : this.withAlpha(alpha);

    const adjPercent = Math.floor(((HSVConstants.VISIBILITY_GOAL - visibility) / 255) * 100);
    const hsv = this.toHSV();
    const transparency = 255 - (alpha ?? this.getAlpha());
    const darker = ColorDef.fromHSV(hsv.adjusted(true, adjPercent), transparency);
    const brighter = ColorDef.fromHSV(hsv.adjusted(false, adjPercent), transparency);
    if (brighter.getRgb() === other.getRgb()) return darker;
    if (darker.getRgb() === other.getRgb()) return brighter;
    return brighter.visibilityCheck(other) >= darker.visibilityCheck(other) ? brighter : darker;
  }
}

/** Hue, saturation and lightness, each from 0 to 1. */
export class HSLColor {
  readonly h: number;
  readonly s: number;
  readonly l: number;

  constructor(hue: number = 0, saturation: number = 0, lightness: number = 0) {
    this.h = hue;
    this.s = saturation;
    this.l = lightness;
  }

  static fromColorDef(color: ColorDef): HSLColor {
    return color.toHSL();
  }

  /** A copy with the given values. */
  clone(h?: number, s?: number, l?: number): HSLColor {
    return new HSLColor(h ?? this.h, s ?? this.s, l ?? this.l);
  }

  toColorDef(transparency: number = 0): ColorDef {
    return ColorDef.fromHSL(this.h, this.s, this.l, transparency);
  }
}

/** How `adjustedForContrast` changes colours. */
export const HSVConstants = {
  /** Colours with this `visibilityCheck` stand out well enough. */
  VISIBILITY_GOAL: 60,
  HSV_SATURATION_WEIGHT: 4,
  HSV_VALUE_WEIGHT: 2,
} as const;

/** Hue in degrees, saturation and value in percent. */
export class HSVColor {
  readonly h: number;
  readonly s: number;
  readonly v: number;

  constructor(hue: number = 0, saturation: number = 0, value: number = 0) {
    this.h = hue;
    this.s = saturation;
    this.v = value;
  }

  static fromColorDef(color: ColorDef): HSVColor {
    return color.toHSV();
  }

  /** A copy with the given values. */
  clone(h?: number, s?: number, v?: number): HSVColor {
    return new HSVColor(h ?? this.h, s ?? this.s, v ?? this.v);
  }

  toColorDef(transparency: number = 0): ColorDef {
    return ColorDef.fromHSV(this, transparency);
  }

  /**
   * A darker or brighter colour of the same hue. Darkening lowers the value, then raises the saturation; brightening
   * lowers the saturation, then raises the value.
   */
  adjusted(darkenColor: boolean, delta: number): HSVColor {
    if (darkenColor) {
      const weighted = delta * HSVConstants.HSV_VALUE_WEIGHT;
      if (this.v >= weighted) return new HSVColor(this.h, this.s, this.v - weighted);
      return new HSVColor(this.h, Math.min(this.s + weighted - this.v, 100), 0);
    }
    const weighted = delta * HSVConstants.HSV_SATURATION_WEIGHT;
    if (this.s >= weighted) return new HSVColor(this.h, this.s - weighted, this.v);
    return new HSVColor(this.h, 0, Math.min(this.v + weighted - this.s, 100));
  }
}

/** The nearest whole number from 0 to 255; 0 for NaN. */
function toByte(value: number): number {
  return value >= 255 ? 255 : value > 0 ? (value + 0.5) | 0 : 0;
}

function hslChannel(low: number, high: number, offset: number): number {
  const t = offset < 0 ? offset + 1 : offset > 1 ? offset - 1 : offset;
  let level = low;
  if (t < 1 / 6) level = low + (high - low) * 6 * t;
  else if (t < 1 / 2) level = high;
  else if (t < 2 / 3) level = low + (high - low) * 6 * (2 / 3 - t);
  return level * 255;
}

const tbgrByLowerCaseName: ReadonlyMap<string, number> = new Map(
  Object.entries(ColorByName).map(([name, tbgr]) => [name.toLowerCase(), tbgr]),
);
const hexPattern = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/;
const functionPattern = /^(rgb|hsl)a?\(([^()]*)\)$/;
const numberPattern = /^([+-]?(?:\d+\.?\d*|\.\d+))(%|deg)?$/;

function parseColor(text: string): number | undefined {
  const named = tbgrByLowerCaseName.get(text);
  if (named !== undefined) return named;

  const hex = hexPattern.exec(text)?.[1];
  if (hex !== undefined) {
    const digits = hex.length <= 4 ? hex.replace(/./g, "$&$&") : hex;
    const [r, g, b, a = 255] = (digits.match(/../g) ?? []).map((pair) => Number.parseInt(pair, 16));
    return ColorDef.computeTbgrFromComponents(r, g, b, 255 - a);
  }

  const [, kind, list] = functionPattern.exec(text) ?? [];
  if (list === undefined) return undefined;
  const values = list.split(/\s*[,/]\s*|\s+/).filter((value) => value !== "");
  if (values.length < 3 || values.length > 4) return undefined;
  /** A number, or that part of `whole` which a percentage means. */
  const read = (index: number, whole: number): number => {
    const [, digits, unit] = numberPattern.exec(values[index]) ?? [];
    return unit === "%" ? (Number(digits) / 100) * whole : Number(digits);
  };
  const transparency = values.length === 4 ? 255 - read(3, 1) * 255 : 0;
  const [x, y, z] =
    kind === "rgb" ? [read(0, 255), read(1, 255), read(2, 255)] : [read(0, 360), read(1, 1), read(2, 1)];
  if (Number.isNaN(x + y + z + transparency)) return undefined;
  return kind === "rgb"
    ? ColorDef.computeTbgrFromComponents(x, y, z, transparency)
    : ColorDef.computeTbgrFromHSL(x / 360, y, z, transparency);
}
