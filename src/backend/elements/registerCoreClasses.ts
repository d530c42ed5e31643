/*
 * Makes the core classes known to the class registry, once in a process. The call first tells
 * element classes which models may detail them, then registers two lists of classes, one for the
 * core schema and one for the generic schema. Module namespaces supply most of the lists, so a
 * class newly exported from one of those modules is registered without a change here.
 */
import type { DomainClass } from "#backend/db/classes/BehaviorClass.ts";
import { ClassRegistry } from "#backend/db/classes/ClassRegistry.ts";
import { AnnotationTextStyle } from "./AnnotationTextStyle.ts";
import * as coordSystems from "./AuxCoordSystem.ts";
import { FundoCoreSchema, GenericSchema } from "./coreSchemas.ts";
import * as definitions from "./DefinitionElement.ts";
import * as documents from "./Document.ts";
import { Element } from "./Element.ts";
import * as aspects from "./ElementAspect.ts";
import { ElementDrivesTextAnnotation } from "./ElementDrivesTextAnnotation.ts";
import { Entity } from "./Entity.ts";
import { GeometricElement } from "./GeometricElement.ts";
import * as elements2d from "./GeometricElement2d.ts";
import * as elements3d from "./GeometricElement3d.ts";
import * as partitions from "./InformationPartitionElement.ts";
import * as references from "./InformationReferenceElement.ts";
import * as geometricModels from "./models/GeometricModel.ts";
import * as informationModels from "./models/informationModels.ts";
import { Model } from "./models/Model.ts";
import * as spatialModels from "./models/spatialModels.ts";
import * as relationships from "./Relationship.ts";
import { RenderMaterialElement } from "./RenderMaterialElement.ts";
import * as sheetIndex from "./SheetIndexEntry.ts";
import { Subject } from "./Subject.ts";
import { setSubModelClasses } from "./subModelClasses.ts";
import { TextAnnotation2d, TextAnnotation3d } from "./TextAnnotationElement.ts";
import * as types from "./TypeDefinitionElement.ts";
import { ViewAttachment } from "./ViewAttachment.ts";
import * as views from "./ViewDefinition.ts";

/**
 * Takes out the class that goes to the generic schema. What remains goes to the core schema, so
 * another generic class in that module has to be named here too.
 */
const { GroupModel, ...fundoInformationModels } = informationModels;
const { GenericGraphicalModel3d, ...fundoSpatialModels } = spatialModels;
/**
 * Keeps `Relationship` itself out of the list for the core schema.
 */
const { Relationship, ...fundoRelationships } = relationships;

/**
 * Flattens objects into one list of their values: `{ Entity, Element }` gives both classes. Names
 * are dropped, so each value must be a class to register.
 */
const entityClasses = (...groups: readonly Readonly<Record<string, DomainClass>>[]) =>
  groups.flatMap((group) => Object.values(group));

let isDone = false;

/**
 * Registers the classes that give core elements and models their behaviour in this process. Call this before the first
 * model is opened; further calls do nothing. Ento classes that have no class here behave like their base class.
 */
export function registerCoreClasses(): void {
  if (isDone) return;
  // Set before the work, so a call after one that threw returns at once and registers nothing
  // twice.
  isDone = true;
  setSubModelClasses();
  ClassRegistry.registerSchema(
    FundoCoreSchema,
    entityClasses(
      { Entity, Element, GeometricElement, RenderMaterialElement, Subject, Model, ViewAttachment },
      { AnnotationTextStyle, TextAnnotation2d, TextAnnotation3d, ElementDrivesTextAnnotation },
      ...[elements2d, elements3d, references, partitions, documents, sheetIndex, definitions, types],
      ...[views, coordSystems],
      ...[geometricModels, fundoSpatialModels, fundoInformationModels, fundoRelationships, aspects],
    ),
  );
  // `GenericGraphicalModel3d` has the same `className` as the core `GraphicalModel3d`; only the
  // schema tells the two apart.
  ClassRegistry.registerSchema(GenericSchema, entityClasses({ GenericGraphicalModel3d, GroupModel }));
}
