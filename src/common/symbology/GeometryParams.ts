import type { Id64String } from "#core/ids/Id64.ts";
import type { AreaPatternParams } from "./AreaPattern.ts";
import type { ColorDef } from "./ColorDef.ts";
import { defaultSubCategoryId } from "./defaultSubCategoryId.ts";
import type { GeometryClass } from "./GeometryClass.ts";
import type { GradientSymb } from "./Gradient.ts";
import type { LineStyleInfo } from "./LineStyle.ts";

/** When closed regions are filled. The numbers are stored in models. */
export const FillDisplay = {
  Never: 0,
  /** Where the view's flag `fill` is on. */
  ByView: 1,
  /** In all views, also in wireframe ones. */
  Always: 2,
  /** Like `Always`, and behind other geometry of the element. */
  Blanking: 3,
} as const;
export type FillDisplay = (typeof FillDisplay)[keyof typeof FillDisplay];

/** Whether a region is filled with the background colour of the view. The numbers are stored in models. */
export const BackgroundFill = {
  None: 0,
  Solid: 1,
  /** With an outline in the line colour. */
  Outline: 2,
} as const;
export type BackgroundFill = (typeof BackgroundFill)[keyof typeof BackgroundFill];

/** How a piece of an element's geometry looks. What is `undefined` is as the sub-category says. */
export class GeometryParams {
  categoryId: Id64String;
  subCategoryId: Id64String;
  materialId?: Id64String | undefined;
  /** In 2D, on top of the sub-category's priority. */
  elmPriority?: number | undefined;
  weight?: number | undefined;
  lineColor?: ColorDef | undefined;
  fillColor?: ColorDef | undefined;
  backgroundFill?: BackgroundFill | undefined;
  fillDisplay?: FillDisplay | undefined;
  /** From 0, opaque, to 1. Together with that of the sub-category. */
  elmTransparency?: number | undefined;
  fillTransparency?: number | undefined;
  geometryClass?: GeometryClass | undefined;
  styleInfo?: LineStyleInfo | undefined;
  gradient?: GradientSymb | undefined;
  pattern?: AreaPatternParams | undefined;

  /** Takes the category's default sub-category when none is given. */
  constructor(categoryId: Id64String, subCategoryId: Id64String = defaultSubCategoryId(categoryId)) {
    this.categoryId = categoryId;
    this.subCategoryId = subCategoryId;
  }

  /** A copy that shares nothing that can change. */
  clone(): GeometryParams {
    const params = new GeometryParams(this.categoryId, this.subCategoryId);
    Object.assign(params, this);
    params.styleInfo = this.styleInfo?.clone();
    params.gradient = this.gradient?.clone();
    params.pattern = this.pattern?.clone();
    return params;
  }

  /** Clears everything but the category and the sub-category. */
  resetAppearance(): void {
    const { categoryId, subCategoryId } = this;
    for (const name of Object.keys(this)) Object.assign(this, { [name]: undefined });
    Object.assign(this, { categoryId, subCategoryId });
  }

  /** Whether geometry looks the same with both. */
  isEquivalent(other: GeometryParams): boolean {
    return (
      this === other ||
      (this.categoryId === other.categoryId &&
        this.subCategoryId === other.subCategoryId &&
        this.materialId === other.materialId &&
        this.elmPriority === other.elmPriority &&
        this.weight === other.weight &&
        this.lineColor?.tbgr === other.lineColor?.tbgr &&
        this.fillColor?.tbgr === other.fillColor?.tbgr &&
        this.backgroundFill === other.backgroundFill &&
        this.fillDisplay === other.fillDisplay &&
        this.elmTransparency === other.elmTransparency &&
        this.fillTransparency === other.fillTransparency &&
        this.geometryClass === other.geometryClass &&
        areEqual(this.styleInfo, other.styleInfo) &&
        areEqual(this.gradient, other.gradient) &&
        areEqual(this.pattern, other.pattern))
    );
  }
}

function areEqual<T extends { equals(other: T): boolean }>(a: T | undefined, b: T | undefined): boolean {
  return a && b ? a.equals(b) : a === b;
}
