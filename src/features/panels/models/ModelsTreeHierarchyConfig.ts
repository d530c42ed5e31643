/** What the tree of models shows. */
export interface ModelsTreeHierarchyConfig {
  /** The class of the elements, "Schema.Class". */
  readonly elementClassSpecification: string;
  /** Whether elements of several classes come in groups. */
  readonly elementClassGrouping: boolean;
  /** Whether models without elements are listed. */
  readonly showEmptyModels: boolean;
  /** Begins the tree below the root subject. */
  readonly hideRootSubject: boolean;
}

export const defaultModelsTreeHierarchyConfig: ModelsTreeHierarchyConfig = {
  elementClassSpecification: "FundoCore.GeometricElement3d",
  elementClassGrouping: true,
  showEmptyModels: false,
  hideRootSubject: false,
};

/** The classes by which the tree knows its nodes. */
export const modelsTreeClasses = {
  subject: "FundoCore.Subject",
  model: "FundoCore.GeometricModel3d",
  category: "FundoCore.SpatialCategory",
  element: "FundoCore.GeometricElement3d",
} as const;
