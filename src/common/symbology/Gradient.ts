import { compareNumbers, comparePossiblyUndefined } from "#core/collections/compare.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import type { AngleProps } from "#geometry/foundation/XYZProps.ts";
import { ColorDef } from "./ColorDef.ts";
import { ImageBuffer, ImageBufferFormat } from "./ImageBuffer.ts";
import { KeyColor, type KeyColorProps } from "./KeyColor.ts";
import {
  ThematicGradientColorScheme,
  ThematicGradientMode,
  ThematicGradientSettings,
  type ThematicGradientSettingsProps,
} from "./ThematicGradientSettings.ts";

/**
 * How a gradient's value follows from the position in the region. `u` goes from 0 to 1 along the gradient's angle. The
 * numbers are stored in models.
 */
export const GradientMode = {
  None: 0,
  /** The value is u. */
  Linear: 1,
  /** From 0 to 1 like `Linear`, but slower at both ends. */
  Curved: 2,
  /** From 0 at both ends to 1 in the middle, like light on a tube. */
  Cylindrical: 3,
  /** From 0 at the rim of a circle to 1 in its centre. */
  Spherical: 4,
  /** Like `Spherical`, with the centre at the start of u. */
  Hemispherical: 5,
  /** For values that a renderer computes: the picture is one column of colours. */
  Thematic: 6,
} as const;
export type GradientMode = (typeof GradientMode)[keyof typeof GradientMode];

/** Bits. The numbers are stored in models. */
export const GradientFlags = {
  None: 0,
  /** The value is subtracted from 1. */
  Invert: 1,
  /** The region has an outline. */
  Outline: 2,
} as const;
/** A sum of `GradientFlags`. */
export type GradientFlags = number;

/** The JSON form of a `GradientSymb`. */
export interface GradientSymbProps {
  readonly mode: GradientMode;
  readonly flags?: GradientFlags;
  readonly angle?: AngleProps;
  readonly tint?: number;
  readonly shift?: number;
  readonly keys: readonly KeyColorProps[];
  readonly thematicSettings?: ThematicGradientSettingsProps;
}

/** A fill whose colour changes over the region. */
export class GradientSymb {
  mode: GradientMode = GradientMode.None;
  flags: GradientFlags = GradientFlags.None;
  /** The direction of u, counter-clockwise from the x axis; along it when `undefined`. */
  angle?: Angle | undefined;
  /** How much white the second colour has when there is only one key, from 0 to 1. */
  tint = 0;
  /** How far the colours are moved along u, in lengths of u. */
  shift = 0;
  /** In ascending order of their values. */
  keys: KeyColor[] = [];
  thematicSettings?: ThematicGradientSettings | undefined;

  /** Throws when the JSON has no keys. */
  static fromJSON(json?: GradientSymbProps): GradientSymb {
    const symb = new GradientSymb();
    if (!json) return symb;
    if (!Array.isArray(json.keys)) throw new Error("A gradient needs an array of keys");
    symb.mode = json.mode;
    symb.flags = json.flags ?? GradientFlags.None;
    if (json.angle) symb.angle = Angle.fromJSON(json.angle);
    symb.tint = json.tint ?? 0;
    symb.shift = json.shift ?? 0;
    symb.keys = readRecords(json.keys).map((key) => new KeyColor(key));
    if (json.thematicSettings) symb.thematicSettings = ThematicGradientSettings.fromJSON(json.thematicSettings);
    return symb;
  }

  /** Keeps the settings themselves. The custom scheme needs two keys, and has red to green without. */
  static createThematic(settings: ThematicGradientSettings): GradientSymb {
    const symb = new GradientSymb();
    symb.mode = GradientMode.Thematic;
    symb.thematicSettings = settings;
    const isCustom = settings.colorScheme === ThematicGradientColorScheme.Custom;
    symb.keys =
      isCustom && settings.customKeys.length > 1 ? [...settings.customKeys] : [...schemeKeys[settings.colorScheme]];
    return symb;
  }

  /** Gradients that compare as 0 give the same picture. */
  static compare(a: GradientSymb, b: GradientSymb): number {
    if (a === b) return 0;
    let order =
      compareNumbers(a.mode, b.mode) ||
      compareNumbers(a.flags, b.flags) ||
      compareNumbers(a.tint, b.tint) ||
      compareNumbers(a.shift, b.shift) ||
      compareNumbers(a.angle?.radians ?? 0, b.angle?.radians ?? 0) ||
      compareNumbers(a.keys.length, b.keys.length) ||
      comparePossiblyUndefined(ThematicGradientSettings.compare, a.thematicSettings, b.thematicSettings);
    for (let i = 0; order === 0 && i < a.keys.length; i++) order = KeyColor.compare(a.keys[i], b.keys[i]);
    return order;
  }

  get isOutlined(): boolean {
    return (this.flags & GradientFlags.Outline) !== 0;
  }

  /** Whether any colour of the picture can be seen through. */
  get hasTranslucency(): boolean {
    return this.keys.some((key) => !key.color.isOpaque) || this.thematicSettings?.marginColor.isOpaque === false;
  }

  equals(other: GradientSymb): boolean {
    return GradientSymb.compare(this, other) === 0;
  }

  clone(): GradientSymb {
    const symb = new GradientSymb();
    Object.assign(symb, this);
    symb.angle = this.angle?.clone();
    symb.keys = [...this.keys];
    return symb;
  }

  toJSON(): GradientSymbProps {
    return {
      mode: this.mode,
      ...(this.flags !== GradientFlags.None && { flags: this.flags }),
      ...(this.angle && { angle: this.angle.toJSON() }),
      ...(this.tint !== 0 && { tint: this.tint }),
      ...(this.shift !== 0 && { shift: this.shift }),
      keys: this.keys.map((key) => key.toJSON()),
      ...(this.thematicSettings && { thematicSettings: this.thematicSettings.toJSON() }),
    };
  }

  /**
   * The colour of a value from 0 to 1. With two keys it runs from one to the other, whatever their values; with more it
   * goes on beyond the first and the last as between the nearest two.
   */
  mapColor(value: number): ColorDef {
    return ColorDef.fromTbgr(this.mapTbgr(value));
  }

  private mapTbgr(value: number): number {
    const { keys } = this;
    const clamped = Math.min(Math.max(value, 0), 1);
    const position = (this.flags & GradientFlags.Invert) === 0 ? clamped : 1 - clamped;
    if (keys.length < 2) {
      const color = keys.at(0)?.color ?? ColorDef.white;
      return blend(color.tbgr, blend(color.tbgr, ColorDef.white.tbgr, this.tint), position);
    }
    if (keys.length === 2) return blend(keys[0].color.tbgr, keys[1].color.tbgr, position);

    let i = 0;
    while (i < keys.length - 2 && position > keys[i + 1].value) i++;
    const distance = keys[i + 1].value - keys[i].value;
    const fraction = distance < 0.0001 ? 0 : (position - keys[i].value) / distance;
    return blend(keys[i].color.tbgr, keys[i + 1].color.tbgr, fraction);
  }

  /**
   * A picture of the gradient, with alpha only where a colour can be seen through. Rows begin at v = 0. That of a
   * thematic gradient runs from the value 0 in the first row to 1 in the last one; with a margin, these two rows have
   * the margin's colour instead, and the values lie between them.
   */
  produceImage(args: {
    readonly width: number;
    readonly height: number;
    readonly includeThematicMargin?: boolean;
  }): ImageBuffer {
    const { width, height } = args;
    const hasAlpha = this.hasTranslucency;
    const format = hasAlpha ? ImageBufferFormat.Rgba : ImageBufferFormat.Rgb;
    const data = new Uint8Array(width * height * format);
    const colors = this.createColorTable(this.mode === GradientMode.Thematic ? height : 256);
    const margin = args.includeThematicMargin ? this.thematicSettings?.marginColor.tbgr : undefined;
    const toValue = this.createValueFunction();
    for (let row = 0, at = 0; row < height; row++) {
      for (let column = 0; column < width; column++) {
        let tbgr: number;
        if (this.mode === GradientMode.Thematic) {
          const isMargin = margin !== undefined && (row === 0 || row === height - 1);
          const value = margin === undefined ? row / (height - 1) : (row - 1) / (height - 3);
          tbgr = isMargin ? margin : colors[Math.round(Math.min(Math.max(value, 0), 1) * (colors.length - 1)) || 0];
        } else {
          const value = toValue((column + 0.5) / width - 0.5, (row + 0.5) / height - 0.5);
          tbgr = colors[Math.round(Math.min(Math.max(value, 0), 1) * (colors.length - 1))];
        }
        data[at++] = tbgr;
        data[at++] = tbgr >>> 8;
        data[at++] = tbgr >>> 16;
        if (hasAlpha) data[at++] = 255 - (tbgr >>> 24);
      }
    }
    return ImageBuffer.create(data, format, width);
  }

  /** The colours of evenly spaced values. Stepped gradients have the colour of the step that a value is in. */
  private createColorTable(length: number): Uint32Array {
    const settings = this.thematicSettings;
    const steps = settings && settings.mode !== ThematicGradientMode.Smooth ? settings.stepCount : undefined;
    return Uint32Array.from({ length }, (_, i) => {
      const value = length > 1 ? i / (length - 1) : 0;
      return this.mapTbgr(steps ? Math.min(Math.floor(value * steps), steps - 1) / (steps - 1) : value);
    });
  }

  /** The value at a point of the region, whose sides are at -0.5 and 0.5. */
  private createValueFunction(): (x: number, y: number) => number {
    const radians = this.angle?.radians ?? 0;
    const length = Math.abs(Math.cos(radians)) + Math.abs(Math.sin(radians));
    const [cos, sin] = [Math.cos(radians) / length, Math.sin(radians) / length];
    const { shift } = this;
    const toU = (x: number, y: number): number => x * cos + y * sin + 0.5 - shift;
    switch (this.mode) {
      case GradientMode.Curved:
        return (x, y) => 0.5 - 0.5 * Math.cos(Math.PI * Math.min(Math.max(toU(x, y), 0), 1));
      case GradientMode.Cylindrical:
        return (x, y) => Math.sqrt(Math.max(0, 1 - (2 * toU(x, y) - 1) ** 2));
      case GradientMode.Spherical:
        return (x, y) => 1 - 2 * Math.hypot(x - shift * cos, y - shift * sin);
      case GradientMode.Hemispherical:
        return (x, y) => 1 - Math.hypot(x - (shift - 0.5) * cos, y - (shift - 0.5) * sin);
      default:
        return toU;
    }
  }
}

/** Everything about gradients under one name. */
export const Gradient = {
  Mode: GradientMode,
  Flags: GradientFlags,
  KeyColor,
  Symb: GradientSymb,
  keyColorEquals: (a: KeyColor, b: KeyColor): boolean => a.equals(b),
} as const;

/** Mixes two `tbgr` numbers. Beyond the ends components stop at 0 and 255. */
function blend(start: number, end: number, fraction: number): number {
  const mix = (shift: number): number => {
    const from = (start >>> shift) & 0xff;
    return from + (((end >>> shift) & 0xff) - from) * fraction;
  };
  return ColorDef.computeTbgrFromComponents(mix(0), mix(8), mix(16), mix(24));
}

/** Keys at even distances from 0 to 1. */
function spread(...colors: readonly string[]): readonly KeyColor[] {
  return colors.map(
    (color, i) => new KeyColor({ value: i / (colors.length - 1), color: ColorDef.fromString(color).tbgr }),
  );
}

const schemeKeys: Readonly<Record<ThematicGradientColorScheme, readonly KeyColor[]>> = {
  [ThematicGradientColorScheme.BlueRed]: spread("#0000ff", "#00ffff", "#00ff00", "#ffff00", "#ff0000"),
  [ThematicGradientColorScheme.RedBlue]: spread("#ff0000", "#ffff00", "#00ff00", "#00ffff", "#0000ff"),
  [ThematicGradientColorScheme.Monochrome]: spread("#000000", "#ffffff"),
  /** Lowland green over yellow and brown to the white of peaks. */
  [ThematicGradientColorScheme.Topographic]: spread("#2e7d4f", "#9dc183", "#f0e3a1", "#c49a5a", "#8c5a3c", "#ffffff"),
  /** From the deep sea to the shore in the middle, and up to snow. */
  [ThematicGradientColorScheme.SeaMountain]: spread(
    "#0b2f5e",
    "#2f79b5",
    "#a9d7ee",
    "#5d9c59",
    "#e2d08a",
    "#96693f",
    "#ffffff",
  ),
  [ThematicGradientColorScheme.Custom]: spread("#ff0000", "#00ff00"),
};
