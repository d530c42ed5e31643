import { FeatureAppearance, type FeatureAppearanceProps } from "#common/render/FeatureAppearance.ts";
import { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";

/** The JSON form of a `CutStyle`. */
export interface CutStyleProps {
  readonly appearance?: FeatureAppearanceProps;
}

/** How the faces are drawn that close bodies where a clip cuts them. Immutable. */
export class CutStyle {
  /** What it leaves out is as the body has it. */
  readonly appearance?: FeatureAppearance;

  static readonly defaults: CutStyle = new CutStyle({});

  private constructor(json: CutStyleProps) {
    if (json.appearance) this.appearance = FeatureAppearance.fromJSON(json.appearance);
  }

  static fromJSON(json?: CutStyleProps): CutStyle {
    return json ? new CutStyle(json) : CutStyle.defaults;
  }

  /** `undefined` when the faces look like the rest of their bodies. */
  toJSON(): CutStyleProps | undefined {
    return this.appearance && { appearance: this.appearance.toJSON() };
  }
}

/** The JSON form of a `ClipIntersectionStyle`. */
export interface ClipIntersectionStyleProps {
  readonly color?: RgbColorProps;
  readonly width?: number;
}

/** The line that is drawn on surfaces where a clip cuts them. Immutable. */
export class ClipIntersectionStyle {
  readonly color: RgbColor;
  /** In pixels. */
  readonly width: number;

  constructor(json: ClipIntersectionStyleProps = {}) {
    this.color = RgbColor.fromJSON(json.color);
    this.width = typeof json.width === "number" ? json.width : 1;
  }

  toJSON(): ClipIntersectionStyleProps {
    return { color: this.color.toJSON(), width: this.width };
  }
}

/** The JSON form of a `ClipStyle`. */
export interface ClipStyleProps {
  readonly produceCutGeometry?: boolean;
  readonly cutStyle?: CutStyleProps;
  readonly insideColor?: RgbColorProps;
  readonly outsideColor?: RgbColorProps;
  readonly colorizeIntersection?: boolean;
  readonly intersectionStyle?: ClipIntersectionStyleProps;
}

/** How a view shows what its clip does. Immutable. */
export class ClipStyle {
  /** Bodies are closed where the clip cuts them. */
  readonly produceCutGeometry: boolean;
  readonly cutStyle: CutStyle;
  /** The colour of all that lies inside of the clip. */
  readonly insideColor?: RgbColor;
  /** The colour of all that lies outside. With it the outside is drawn, rather than left out. */
  readonly outsideColor?: RgbColor;
  /** Surfaces have the line of `intersectionStyle`. */
  readonly colorizeIntersection: boolean;
  readonly intersectionStyle?: ClipIntersectionStyle;

  /** Leaves out what is outside, and nothing else. */
  static readonly defaults: ClipStyle = new ClipStyle({});

  private constructor(json: ClipStyleProps) {
    this.produceCutGeometry = json.produceCutGeometry === true;
    this.cutStyle = CutStyle.fromJSON(json.cutStyle);
    if (json.insideColor) this.insideColor = RgbColor.fromJSON(json.insideColor);
    if (json.outsideColor) this.outsideColor = RgbColor.fromJSON(json.outsideColor);
    this.colorizeIntersection = json.colorizeIntersection === true;
    if (json.intersectionStyle) this.intersectionStyle = new ClipIntersectionStyle(json.intersectionStyle);
  }

  static fromJSON(json?: ClipStyleProps): ClipStyle {
    return json ? new ClipStyle(json) : ClipStyle.defaults;
  }

  equals(other: ClipStyle): boolean {
    return this === other || JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  /** Leaves out values that are the default. */
  toJSON(): ClipStyleProps {
    const cutStyle = this.cutStyle.toJSON();
    return {
      ...(this.produceCutGeometry && { produceCutGeometry: true }),
      ...(cutStyle && { cutStyle }),
      ...(this.insideColor && { insideColor: this.insideColor.toJSON() }),
      ...(this.outsideColor && { outsideColor: this.outsideColor.toJSON() }),
      ...(this.colorizeIntersection && { colorizeIntersection: true }),
      ...(this.intersectionStyle && { intersectionStyle: this.intersectionStyle.toJSON() }),
    };
  }
}
