/** The schema whose classes have tables of their own making; see `qvf/coreTables.ts`. */
export const coreSchemaName = "FundoCore";

/** The ready-made tables of classes, by full name. Classes that derive from them may open tables of their own. */
const classTables: Readonly<Record<string, string>> = {
  "FundoCore.CodeSpec": "fundo_CodeSpec",
  "FundoCore.Element": "fundo_Element",
  "FundoCore.GeometricElement3d": "fundo_GeometricElement3d",
  "FundoCore.PhysicalElement": "fundo_GeometricElement3d",
  "FundoCore.GeometricElement2d": "fundo_GeometricElement2d",
  "FundoCore.Model": "fundo_Model",
  "FundoCore.GeometricModel": "fundo_Model",
  "FundoCore.GeometricModel3d": "fundo_Model",
  "FundoCore.GeometricModel2d": "fundo_Model",
  "FundoCore.ElementAspect": "fundo_ElementAspect",
  "FundoCore.ChannelRootAspect": "fundo_ElementAspect",
  "FundoCore.ElementRefersToElements": "fundo_ElementLink",
  "FundoCore.ElementGroupsMembers": "fundo_ElementLink",
  "FundoCore.ElementDrivesElement": "fundo_ElementLink",
  "EntoDbMeta.EntoSchemaDef": "ento_SchemaDef",
  "EntoDbMeta.EntoClassDef": "ento_ClassDef",
  "EntoDbMeta.EntoPropertyDef": "ento_Property",
  "EntoDbMeta.EntoItemDef": "ento_Item",
  "EntoDbMeta.EntoPropertyCategoryDef": "ento_PropertyCategoryDef",
};

export function coreTableOf(classFullName: string): string | undefined {
  return Object.hasOwn(classTables, classFullName) ? classTables[classFullName] : undefined;
}

/** Geometry has a table to itself, so that scans over elements needn't pass it. */
export const geometryColumn = { path: "GeometryStream", table: "fundo_Geometry", column: "Stream" } as const;
