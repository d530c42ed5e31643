import type { LinePixels } from "#common/symbology/LinePixels.ts";
import { RgbColor, type RgbColorProps } from "#common/symbology/RgbColor.ts";
import type { SubCategoryOverride } from "#common/symbology/SubCategoryOverride.ts";
import { Id64 } from "#core/ids/Id64.ts";

/** The JSON form of a `FeatureAppearance`; see there. */
export interface FeatureAppearanceProps {
  readonly rgb?: RgbColorProps | undefined;
  readonly weight?: number | undefined;
  readonly transparency?: number | undefined;
  readonly viewDependentTransparency?: boolean | undefined;
  readonly linePixels?: LinePixels | undefined;
  readonly ignoresMaterial?: boolean | undefined;
  readonly nonLocatable?: boolean | undefined;
  readonly emphasized?: boolean | undefined;
  readonly lineTransparency?: number | false | undefined;
  readonly lineRgb?: RgbColorProps | false | undefined;
}

/**
 * Changes to how a feature looks. What is `undefined` stays as the feature's geometry says. Immutable, so the same object
 * serves many features. It can't hide a feature: a hidden one has no appearance.
 */
export class FeatureAppearance {
  readonly rgb?: RgbColor | undefined;
  /**
   * The colour of lines and edges. `undefined` leaves it to `rgb`; `false` keeps the lines' own colour in spite of
   * `rgb`.
   */
  readonly lineRgb?: RgbColor | false | undefined;
  /** From 0, opaque, to 1. */
  readonly transparency?: number | undefined;
  /**
   * The transparency of lines and edges. `undefined` leaves it to `transparency`; `false` keeps the lines' own in spite
   * of that.
   */
  readonly lineTransparency?: number | false | undefined;
  /** From 1 to 32 pixels. */
  readonly weight?: number | undefined;
  readonly linePixels?: LinePixels | undefined;
  readonly ignoresMaterial?: boolean | undefined;
  /** Tools can't pick the feature. */
  readonly nonLocatable?: boolean | undefined;
  readonly emphasized?: boolean | undefined;
  /** The transparency counts only where the view's flags allow transparency. Never without a transparency. */
  readonly viewDependentTransparency?: true | undefined;

  /** Changes nothing. */
  static readonly defaults: FeatureAppearance = new FeatureAppearance({});

  private constructor(props: FeatureAppearanceProps) {
    this.rgb = colorFromJSON(props.rgb);
    this.lineRgb = colorFromJSON(props.lineRgb) ?? falseOrUndefined(props.lineRgb);
    this.transparency = transparencyFromJSON(props.transparency);
    this.lineTransparency = transparencyFromJSON(props.lineTransparency) ?? falseOrUndefined(props.lineTransparency);
    this.weight = typeof props.weight === "number" ? Math.min(Math.max(props.weight, 1), 32) : undefined;
    this.linePixels = props.linePixels;
    this.ignoresMaterial = props.ignoresMaterial;
    this.nonLocatable = props.nonLocatable;
    this.emphasized = props.emphasized;
    const hasTransparency = this.transparency !== undefined || this.getLineTransparency() !== undefined;
    this.viewDependentTransparency = props.viewDependentTransparency === true && hasTransparency ? true : undefined;
  }

  static fromJSON(props?: FeatureAppearanceProps): FeatureAppearance {
    return props ? new FeatureAppearance(props) : FeatureAppearance.defaults;
  }

  /** The changes that an override of a sub-category makes to its features. */
  static fromSubCategoryOverride(override: SubCategoryOverride): FeatureAppearance {
    return FeatureAppearance.fromJSON({
      rgb: override.color && RgbColor.fromColorDef(override.color),
      transparency: override.transparency,
      weight: override.weight,
      ignoresMaterial: Id64.isValid(override.material) ? true : undefined,
      viewDependentTransparency: true,
    });
  }

  get overridesRgb(): boolean {
    return this.rgb !== undefined;
  }

  get overridesTransparency(): boolean {
    return this.transparency !== undefined;
  }

  get overridesWeight(): boolean {
    return this.weight !== undefined;
  }

  get overridesLinePixels(): boolean {
    return this.linePixels !== undefined;
  }

  get overridesNonLocatable(): boolean {
    return this.nonLocatable === true;
  }

  /** Whether it changes anything. */
  get overridesSymbology(): boolean {
    return (
      this.overridesRgb ||
      this.overridesTransparency ||
      this.overridesWeight ||
      this.overridesLinePixels ||
      this.ignoresMaterial === true ||
      this.emphasized === true ||
      this.overridesNonLocatable ||
      this.getLineRgb() !== undefined ||
      this.getLineTransparency() !== undefined
    );
  }

  /** The colour that lines and edges get; `undefined` when they keep their own. */
  getLineRgb(): RgbColor | undefined {
    return this.lineRgb === undefined ? this.rgb : this.lineRgb || undefined;
  }

  /** The transparency that lines and edges get; `undefined` when they keep their own. */
  getLineTransparency(): number | undefined {
    if (this.lineTransparency === undefined) return this.transparency;
    return this.lineTransparency === false ? undefined : this.lineTransparency;
  }

  equals(other: FeatureAppearance): boolean {
    return (
      this === other ||
      (isSameColor(this.rgb, other.rgb) &&
        isSameColor(this.lineRgb, other.lineRgb) &&
        this.weight === other.weight &&
        this.transparency === other.transparency &&
        this.lineTransparency === other.lineTransparency &&
        this.linePixels === other.linePixels &&
        this.ignoresMaterial === other.ignoresMaterial &&
        this.nonLocatable === other.nonLocatable &&
        this.emphasized === other.emphasized &&
        this.viewDependentTransparency === other.viewDependentTransparency)
    );
  }

  /** The base, with this appearance's changes where the base has none of its own. */
  extendAppearance(base: FeatureAppearance): FeatureAppearance {
    if (!this.overridesSymbology) return base;
    const transparency = base.transparency ?? this.transparency;
    const lineTransparency = base.lineTransparency ?? this.lineTransparency;
    const hasTransparency = transparency !== undefined || lineTransparency !== undefined;
    return new FeatureAppearance({
      rgb: base.rgb ?? this.rgb,
      lineRgb: base.lineRgb ?? this.lineRgb,
      transparency,
      lineTransparency,
      weight: base.weight ?? this.weight,
      linePixels: base.linePixels ?? this.linePixels,
      ignoresMaterial: base.ignoresMaterial || this.ignoresMaterial || undefined,
      nonLocatable: base.nonLocatable || this.nonLocatable || undefined,
      emphasized: base.emphasized || this.emphasized || undefined,
      viewDependentTransparency:
        base.viewDependentTransparency || (this.viewDependentTransparency && hasTransparency) || undefined,
    });
  }

  /** A copy with other values. A member that is `undefined` is changed no longer. */
  clone(changes: FeatureAppearanceProps): FeatureAppearance {
    return new FeatureAppearance({ ...this.toJSON(), ...changes });
  }

  /** Leaves out what is `undefined`, and flags that are off. */
  toJSON(): FeatureAppearanceProps {
    const isTransparent = this.transparency !== undefined;
    const viewDependent = this.viewDependentTransparency && { viewDependentTransparency: true };
    return {
      ...(this.rgb && { rgb: this.rgb.toJSON() }),
      ...(this.weight !== undefined && { weight: this.weight }),
      ...(isTransparent && { transparency: this.transparency, ...viewDependent }),
      ...(this.linePixels !== undefined && { linePixels: this.linePixels }),
      ...(this.ignoresMaterial && { ignoresMaterial: true }),
      ...(this.nonLocatable && { nonLocatable: true }),
      ...(this.emphasized && { emphasized: true }),
      ...(this.lineTransparency !== undefined && { lineTransparency: this.lineTransparency }),
      ...(this.lineRgb !== undefined && { lineRgb: this.lineRgb === false ? false : this.lineRgb.toJSON() }),
      ...(!isTransparent && viewDependent),
    };
  }
}

function isSameColor(a: RgbColor | false | undefined, b: RgbColor | false | undefined): boolean {
  return a && b ? a.equals(b) : a === b;
}

function colorFromJSON(value: RgbColorProps | false | undefined): RgbColor | undefined {
  return typeof value === "object" && value !== null ? RgbColor.fromJSON(value) : undefined;
}

function falseOrUndefined(value: unknown): false | undefined {
  return value === false ? false : undefined;
}

/** Brings a number into the range from 0 to 1, and what is all but at an end to that end. */
function transparencyFromJSON(value: unknown): number | undefined {
  if (typeof value !== "number") return undefined;
  const transparency = Math.min(Math.max(value, 0), 1);
  if (1 - transparency < 0.0001) return 1;
  return transparency < 0.0001 ? 0 : transparency;
}
