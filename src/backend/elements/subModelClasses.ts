/*
 * Keeps the rules for which models may detail which elements in one table, and writes them onto
 * the element classes as `allowedSubModelClasses`. Subclasses inherit the value, and an entry for
 * a class nearer to the element wins: definitions get an empty list, but a `DefinitionContainer`
 * may have a `DefinitionModel`. The rules take effect only once the function has run, which
 * happens while the core classes are registered.
 */
import type { DomainClass } from "#backend/db/classes/BehaviorClass.ts";
import { DefinitionContainer, DefinitionElement, RecipeDefinitionElement } from "./DefinitionElement.ts";
import { Document } from "./Document.ts";
import type { Element } from "./Element.ts";
import { GeometricElement2d } from "./GeometricElement2d.ts";
import { GeometricElement3d } from "./GeometricElement3d.ts";
import * as partitions from "./InformationPartitionElement.ts";
import { InformationReferenceElement } from "./InformationReferenceElement.ts";
import { GeometricModel2d, GeometricModel3d } from "./models/GeometricModel.ts";
import * as informationModels from "./models/informationModels.ts";
import * as spatialModels from "./models/spatialModels.ts";

/** Which models may have the details of which elements. It holds for the classes below each, too. */
const subModelClasses: readonly (readonly [typeof Element, readonly DomainClass[] | undefined])[] = [
  [partitions.PhysicalPartition, [spatialModels.PhysicalModel]],
  [partitions.SpatialLocationPartition, [spatialModels.SpatialLocationModel]],
  [partitions.GraphicalPartition3d, [spatialModels.GraphicalModel3d]],
  [partitions.DefinitionPartition, [informationModels.DefinitionModel]],
  [partitions.DocumentPartition, [informationModels.DocumentListModel]],
  [partitions.GroupInformationPartition, [informationModels.GroupInformationModel]],
  [partitions.InformationRecordPartition, [informationModels.InformationRecordModel]],
  [partitions.SheetIndexPartition, [informationModels.SheetIndexModel]],
  [Document, [GeometricModel2d]],
  [DefinitionElement, []],
  [DefinitionContainer, [informationModels.DefinitionModel]],
  [RecipeDefinitionElement, undefined],
  [InformationReferenceElement, []],
  [GeometricElement3d, [GeometricModel3d]],
  [GeometricElement2d, [GeometricModel2d]],
];

/** Tells the classes of elements, which can't know those of models themselves: models are inserted with their partitions. */
export function setSubModelClasses(): void {
  // Assigns `undefined` as well, which hides a list that the class would otherwise inherit;
  // leaving the entry out would let that list through. Running it again sets the same values.
  for (const [elementClass, modelClasses] of subModelClasses) elementClass.allowedSubModelClasses = modelClasses;
}
