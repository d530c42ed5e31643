/** What a view shows: a drawing, or what is in space. */
export type CategoriesViewType = "2d" | "3d";

export interface CategoryClasses {
  readonly category: string;
  readonly element: string;
}

/**
 * Both names come from one choice, so a drawing category isn't paired with a spatial element: "2d"
 * gives DrawingCategory with GeometricElement2d, and 3D gives the other pair.
 */
export function getCategoryClasses(viewType: CategoriesViewType): CategoryClasses {
  return viewType === "2d"
    ? { category: "FundoCore.DrawingCategory", element: "FundoCore.GeometricElement2d" }
    : { category: "FundoCore.SpatialCategory", element: "FundoCore.GeometricElement3d" };
}

export const subCategoryClass = "FundoCore.SubCategory";
export const definitionContainerClass = "FundoCore.DefinitionContainer";
