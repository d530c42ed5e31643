import { parseStrengthDirection, StrengthDirection } from "#schema/EntoObjects.ts";
import type {
  NavigationPropertyProps,
  RelationshipClassProps,
  RelationshipConstraintProps,
} from "#schema/json/SchemaProps.ts";
import type { ClassModel, FileSchemas, PropertyModel } from "./FileSchemas.ts";

/** What may be at one end of a relationship. */
export interface RelationshipEnd {
  /** The classes as the relationship names them: "SpatialCategory". */
  readonly classNames: readonly string[];
  /** The ids of these classes and all that derive from them. */
  readonly classIds: ReadonlySet<number>;
  /** The table with a row for each of the instances. */
  readonly table: string;
}

export interface NavigationTarget extends RelationshipEnd {
  /** Whether the instance with the property belongs to the one that it points at. */
  readonly isOwner: boolean;
}

/** What a navigation property may point at; `undefined` where that isn't stored. */
export function findNavigationTarget(schemas: FileSchemas, property: PropertyModel): NavigationTarget | undefined {
  const direction = schemas.documents.read<NavigationPropertyProps>("ento_Property", property.id)?.direction;
  const relationship = readRelationship(schemas, property.relationship);
  if (!relationship || direction === undefined) return undefined;
  const { source, target, strength } = relationship;
  const isForward = parseStrengthDirection(direction) === StrengthDirection.Forward;
  const end = toEnd(schemas, isForward ? target : source);
  return end && { ...end, isOwner: !isForward && strength?.toLowerCase() === "embedding" };
}

export function findRelationshipEnds(
  schemas: FileSchemas,
  entoClass: ClassModel,
): { source: RelationshipEnd | undefined; target: RelationshipEnd | undefined } {
  const relationship = readRelationship(schemas, entoClass);
  return { source: toEnd(schemas, relationship?.source), target: toEnd(schemas, relationship?.target) };
}

function readRelationship({ documents }: FileSchemas, entoClass?: ClassModel): RelationshipClassProps | undefined {
  return entoClass && documents.read("ento_Class", entoClass.id);
}

function toEnd(schemas: FileSchemas, constraint?: RelationshipConstraintProps): RelationshipEnd | undefined {
  const classes = (constraint?.constraintClasses ?? [])
    .map((name) => schemas.findClassByFullName(name))
    .filter((entoClass): entoClass is ClassModel => entoClass !== undefined);
  const table = classes.at(0)?.tables.at(0);
  if (table === undefined) return undefined;
  const classIds = new Set(classes.flatMap(({ descendants }) => [...descendants]));
  return { classNames: classes.map(({ name }) => name), classIds, table };
}
