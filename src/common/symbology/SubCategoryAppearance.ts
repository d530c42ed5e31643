import { Id64, type Id64String } from "#core/ids/Id64.ts";
import { ColorDef, type ColorDefProps } from "./ColorDef.ts";

/** The JSON form of what a sub-category's elements look like. What is left out has its default. */
export interface SubCategoryAppearanceProps {
  color?: ColorDefProps;
  /** The fill of closed shapes; the colour unless given. */
  fill?: ColorDefProps;
  /** The width of lines in pixels, 0 for 1. */
  weight?: number;
  /** What lies in one plane is drawn in the order of this number, the highest on top. */
  priority?: number;
  /** From 0 (opaque) to 1. */
  transp?: number;
  transpFill?: number;
  /** The id of a line style. */
  style?: Id64String;
  /** The id of a render material. */
  material?: Id64String;
  invisible?: boolean;
  dontPlot?: boolean;
  /** Whether tools find no exact points of the elements. */
  dontSnap?: boolean;
  /** Whether the elements can't be picked. */
  dontLocate?: boolean;
}

/** What the elements of a sub-category look like, unless they say otherwise themselves. */
export class SubCategoryAppearance {
  /** Black and opaque, with thin lines. */
  static readonly defaults: SubCategoryAppearance = new SubCategoryAppearance();

  readonly color: ColorDef;
  readonly weight: number;
  readonly priority: number;
  /** From 0 (opaque) to 1. */
  readonly transparency: number;
  /** The invalid id for solid lines. */
  readonly styleId: Id64String;
  /** The invalid id without a material. */
  readonly materialId: Id64String;
  readonly invisible: boolean;
  readonly dontPlot: boolean;
  readonly dontSnap: boolean;
  readonly dontLocate: boolean;
  private readonly _fillColor?: ColorDef;
  private readonly _fillTransparency?: number;

  constructor(props: SubCategoryAppearanceProps = {}) {
    this.color = ColorDef.fromJSON(props.color);
    this.weight = readNumber(props.weight);
    this.priority = readNumber(props.priority);
    this.transparency = readNumber(props.transp);
    this.styleId = Id64.fromJSON(props.style);
    this.materialId = Id64.fromJSON(props.material);
    this.invisible = props.invisible === true;
    this.dontPlot = props.dontPlot === true;
    this.dontSnap = props.dontSnap === true;
    this.dontLocate = props.dontLocate === true;
    if (typeof props.fill === "number") this._fillColor = ColorDef.fromJSON(props.fill);
    if (typeof props.transpFill === "number") this._fillTransparency = props.transpFill;
  }

  get fillColor(): ColorDef {
    return this._fillColor ?? this.color;
  }

  get fillTransparency(): number {
    return this._fillTransparency ?? this.transparency;
  }

  equals(other: SubCategoryAppearance): boolean {
    return JSON.stringify(this.toJSON()) === JSON.stringify(other.toJSON());
  }

  /** The colour is always written, everything else only where it differs from the default. */
  toJSON(): SubCategoryAppearanceProps {
    return {
      color: this.color.toJSON(),
      ...(this._fillColor && { fill: this._fillColor.toJSON() }),
      ...(this.weight !== 0 && { weight: this.weight }),
      ...(this.priority !== 0 && { priority: this.priority }),
      ...(this.transparency !== 0 && { transp: this.transparency }),
      ...(this._fillTransparency !== undefined && { transpFill: this._fillTransparency }),
      ...(Id64.isValid(this.styleId) && { style: this.styleId }),
      ...(Id64.isValid(this.materialId) && { material: this.materialId }),
      ...(this.invisible && { invisible: true }),
      ...(this.dontPlot && { dontPlot: true }),
      ...(this.dontSnap && { dontSnap: true }),
      ...(this.dontLocate && { dontLocate: true }),
    };
  }
}

function readNumber(value: unknown): number {
  return typeof value === "number" ? value : 0;
}
