import { compareNumbers } from "#core/collections/compare.ts";
import { readRecords } from "#core/json/readRecords.ts";
import { ColorDef, type ColorDefProps } from "./ColorDef.ts";
import { KeyColor, type KeyColorProps } from "./KeyColor.ts";
import { TextureTransparency } from "./TextureTransparency.ts";

/** How colours follow each other. The numbers are stored in display styles. */
export const ThematicGradientMode = {
  Smooth: 0,
  /** Bands of one colour each. */
  Stepped: 1,
  /** Bands with lines between them. */
  SteppedWithDelimiter: 2,
  /** Lines alone, each in the colour of its value. */
  IsoLines: 3,
} as const;
export type ThematicGradientMode = (typeof ThematicGradientMode)[keyof typeof ThematicGradientMode];

export const ThematicGradientColorScheme = {
  BlueRed: 0,
  RedBlue: 1,
  /** Black to white. */
  Monochrome: 2,
  Topographic: 3,
  SeaMountain: 4,
  /** The keys of the settings. */
  Custom: 5,
} as const;
export type ThematicGradientColorScheme =
  (typeof ThematicGradientColorScheme)[keyof typeof ThematicGradientColorScheme];

/** Where the transparency of coloured surfaces comes from. The numbers are stored in display styles. */
export const ThematicGradientTransparencyMode = {
  /** From the surface alone. */
  SurfaceOnly: 0,
  /** The surface's opacity times the gradient's. */
  MultiplySurfaceAndGradient: 1,
} as const;
export type ThematicGradientTransparencyMode =
  (typeof ThematicGradientTransparencyMode)[keyof typeof ThematicGradientTransparencyMode];

/** The JSON form of `ThematicGradientSettings`. What is left out has its default. */
export interface ThematicGradientSettingsProps {
  readonly mode?: ThematicGradientMode | undefined;
  readonly stepCount?: number | undefined;
  readonly marginColor?: ColorDefProps | undefined;
  readonly colorScheme?: ThematicGradientColorScheme | undefined;
  readonly customKeys?: readonly KeyColorProps[] | undefined;
  readonly colorMix?: number | undefined;
  readonly transparencyMode?: ThematicGradientTransparencyMode | undefined;
}

const defaultStepCount = 10;

/** The colours for values from 0 to 1. Immutable. */
export class ThematicGradientSettings {
  readonly mode: ThematicGradientMode;
  /** How many bands a stepped gradient has, at least 2. */
  readonly stepCount: number;
  /** The colour of values outside of the range. */
  readonly marginColor: ColorDef;
  readonly colorScheme: ThematicGradientColorScheme;
  readonly customKeys: readonly KeyColor[];
  /** From 0, the gradient's colour alone, to 1, the surface's own colour alone. */
  readonly colorMix: number;
  readonly transparencyMode: ThematicGradientTransparencyMode;

  static readonly defaults: ThematicGradientSettings = new ThematicGradientSettings({});

  private constructor(props: ThematicGradientSettingsProps) {
    this.mode = memberOr(ThematicGradientMode, props.mode, ThematicGradientMode.Smooth);
    const { stepCount, colorMix } = props;
    this.stepCount = typeof stepCount === "number" ? Math.max(2, Math.round(stepCount)) : defaultStepCount;
    this.marginColor = ColorDef.fromJSON(props.marginColor);
    this.colorScheme = memberOr(ThematicGradientColorScheme, props.colorScheme, ThematicGradientColorScheme.BlueRed);
    this.customKeys = readRecords(props.customKeys).map((key) => new KeyColor(key));
    this.colorMix = typeof colorMix === "number" ? Math.min(Math.max(colorMix, 0), 1) : 0;
    this.transparencyMode = memberOr(
      ThematicGradientTransparencyMode,
      props.transparencyMode,
      ThematicGradientTransparencyMode.SurfaceOnly,
    );
  }

  static fromJSON(props?: ThematicGradientSettingsProps): ThematicGradientSettings {
    return props ? new ThematicGradientSettings(props) : ThematicGradientSettings.defaults;
  }

  /** Orders settings. Custom keys count by their colours alone, not by their values. */
  static compare(a: ThematicGradientSettings, b: ThematicGradientSettings): number {
    if (a === b) return 0;
    let order =
      compareNumbers(a.mode, b.mode) ||
      compareNumbers(a.stepCount, b.stepCount) ||
      compareNumbers(a.marginColor.tbgr, b.marginColor.tbgr) ||
      compareNumbers(a.colorScheme, b.colorScheme) ||
      compareNumbers(a.colorMix, b.colorMix) ||
      compareNumbers(a.customKeys.length, b.customKeys.length) ||
      compareNumbers(a.transparencyMode, b.transparencyMode);
    for (let i = 0; order === 0 && i < a.customKeys.length; i++) {
      order = compareNumbers(a.customKeys[i].color.tbgr, b.customKeys[i].color.tbgr);
    }
    return order;
  }

  /** Whether the gradient's colours, its margin among them, can be seen through. */
  get textureTransparency(): TextureTransparency {
    const colors =
      this.colorScheme === ThematicGradientColorScheme.Custom ? this.customKeys.map((key) => key.color) : [];
    // Fixed schemes are opaque.
    const areOpaque = [this.marginColor, colors.length > 0 ? colors : ColorDef.black].flat().map((c) => c.isOpaque);
    if (areOpaque.every((isOpaque) => isOpaque)) return TextureTransparency.Opaque;
    return areOpaque.some((isOpaque) => isOpaque) ? TextureTransparency.Mixed : TextureTransparency.Translucent;
  }

  equals(other: ThematicGradientSettings): boolean {
    return (
      ThematicGradientSettings.compare(this, other) === 0 &&
      this.customKeys.every((key, i) => key.equals(other.customKeys[i]))
    );
  }

  /** A copy with other values. Members that are `undefined` stay as they are. */
  clone(changes: ThematicGradientSettingsProps = {}): ThematicGradientSettings {
    return new ThematicGradientSettings({
      mode: changes.mode ?? this.mode,
      stepCount: changes.stepCount ?? this.stepCount,
      marginColor: changes.marginColor ?? this.marginColor.toJSON(),
      colorScheme: changes.colorScheme ?? this.colorScheme,
      customKeys: changes.customKeys ?? this.customKeys.map((key) => key.toJSON()),
      colorMix: changes.colorMix ?? this.colorMix,
      transparencyMode: changes.transparencyMode ?? this.transparencyMode,
    });
  }

  /** Leaves out values that are the default. */
  toJSON(): ThematicGradientSettingsProps {
    return {
      ...(this.mode !== ThematicGradientMode.Smooth && { mode: this.mode }),
      ...(this.stepCount !== defaultStepCount && { stepCount: this.stepCount }),
      ...(this.marginColor.tbgr !== 0 && { marginColor: this.marginColor.toJSON() }),
      ...(this.colorScheme !== ThematicGradientColorScheme.BlueRed && { colorScheme: this.colorScheme }),
      ...(this.colorMix !== 0 && { colorMix: this.colorMix }),
      ...(this.transparencyMode !== ThematicGradientTransparencyMode.SurfaceOnly && {
        transparencyMode: this.transparencyMode,
      }),
      ...(this.customKeys.length > 0 && { customKeys: this.customKeys.map((key) => key.toJSON()) }),
    };
  }
}

/** The value if it is one of the members, else `fallback`. */
function memberOr<T extends number>(members: Readonly<Record<string, T>>, value: unknown, fallback: T): T {
  return Object.values(members).find((member) => member === value) ?? fallback;
}
