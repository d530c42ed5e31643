import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { RelatedPath, RelatedStep } from "#common/presentation/Ruleset.ts";
import { StrengthDirection } from "#schema/EntoObjects.ts";
import type { SchemaView } from "#schema/view/SchemaView.ts";
import type { SchemaViewClass, SchemaViewRelationshipClass } from "#schema/view/SchemaViewClass.ts";
import { SchemaViewNavigationProperty } from "#schema/view/SchemaViewProperty.ts";
import { entoSql, QueryText, writeName } from "./entoSql.ts";
import { findRoot, type InstanceSet, writeFrom } from "./InstanceSet.ts";
import { type QueriedModel, writeClass } from "./QueriedModel.ts";

/** Where a path leads to. */
export interface PathEnd {
  /** The most that is known of all instances there. */
  readonly targetClass: SchemaViewClass;
  /** Gives rows of `origin`, the instance that the path began at, and `id`, an instance that it leads to. */
  readonly pairs: QueryText;
}

/**
 * Goes from each instance of a set to those that it is related to. `undefined` when the model lacks a relationship, or
 * when instances of the set can't have it.
 */
export function followPath(model: QueriedModel, start: InstanceSet, path: RelatedPath): PathEnd | undefined {
  let pairs = entoSql`SELECT this.EntoInstanceId origin, this.EntoInstanceId id ${writeFrom(start)}`;
  let targetClass = start.root;
  for (const [index, step] of path.entries()) {
    const relationship = model.schemas.findClass(step.relationship);
    if (!relationship) return undefined;
    if (!relationship.isRelationship())
      throw new PresentationError(PresentationStatus.Error, `"${step.relationship}" is no relationship`);
    // A model has the id of an element: without this test, it would get what belongs to that.
    const isForward = step.direction === "Forward";
    if (findRoot(getRelationshipEnd(relationship, !isForward)).idx !== findRoot(targetClass).idx) return undefined;
    pairs = takeStep(pairs, step, relationship, index);
    // Any number of steps may also be none.
    targetClass = step.isRecursive ? findRoot(targetClass) : getRelationshipEnd(relationship, isForward);
  }
  return { targetClass, pairs };
}

/** The instances that a path leads to from those of a set, each of them once. */
export function selectRelated(model: QueriedModel, start: InstanceSet, path: RelatedPath): InstanceSet | undefined {
  const end = followPath(model, start, path);
  return (
    end && {
      root: findRoot(end.targetClass),
      condition: entoSql`this.EntoInstanceId IN (SELECT id FROM (${end.pairs}))`,
    }
  );
}

/** The way back from where a path leads. */
export function reversePath(path: RelatedPath): RelatedPath {
  return path
    .toReversed()
    .map((step) => ({ ...step, direction: step.direction === "Forward" ? "Backward" : "Forward" }));
}

/** The class that all instances at one end of a relationship have in common. */
export function getRelationshipEnd(relationship: SchemaViewRelationshipClass, isTarget: boolean): SchemaViewClass {
  const end = isTarget ? relationship.target : relationship.source;
  const found = end?.abstractConstraint ?? end?.constraintClasses.at(0);
  if (!found)
    throw new PresentationError(PresentationStatus.Error, `"${relationship.fullName}" has no classes at one end`);
  return found;
}

/** `undefined` for a property of a relationship that the model doesn't have. */
export function findNavigationTarget({
  relationshipClass,
  direction,
}: SchemaViewNavigationProperty): SchemaViewClass | undefined {
  if (!relationshipClass?.isRelationship()) return undefined;
  return getRelationshipEnd(relationshipClass, direction === StrengthDirection.Forward);
}

function takeStep(
  pairs: QueryText,
  step: RelatedStep,
  relationship: SchemaViewRelationshipClass,
  index: number,
): QueryText {
  const { join, to } = findLink(relationship, step.direction, entoSql`link`, entoSql`previous.id`);
  const rows = (previous: QueryText) => entoSql`SELECT previous.origin, ${to} id
    FROM ${previous} previous JOIN ${join} WHERE ${to} IS NOT NULL`;
  if (!step.isRecursive) return rows(entoSql`(${pairs})`);
  // The steps before are in `pairs`, with tables of their own.
  const reached = new QueryText(`reached${index}`);
  return entoSql`WITH RECURSIVE ${reached}(origin, id) AS (${pairs} UNION ${rows(reached)}) SELECT origin, id FROM ${reached}`;
}

/** The rows that hold a relationship. */
export interface Link {
  /** What stands behind `JOIN`: the rows with their alias, and the condition that they belong to an instance. */
  readonly join: QueryText;
  /** The instance that they lead to. */
  readonly to: QueryText;
}

/** `alias` is what the query calls the rows, `from` the id of the instance that the step begins at. */
export function findLink(
  relationship: SchemaViewClass,
  direction: RelatedStep["direction"],
  alias: QueryText,
  from: QueryText,
): Link {
  const navigation = getNavigations(relationship.view).find((property) => {
    const { relationshipClass } = property;
    return relationshipClass !== undefined && relationship.is(relationshipClass);
  });
  const owner = navigation?.class;
  if (!navigation?.relationshipClass || !owner) {
    const ends = [entoSql`${alias}.SourceEntoInstanceId`, entoSql`${alias}.TargetEntoInstanceId`];
    const [start, to] = direction === "Forward" ? ends : ends.reverse();
    return { join: entoSql`${writeClass(relationship)} ${alias} ON ${start}=${from}`, to };
  }
  const property = entoSql`${alias}.${writeName(navigation.name)}`;
  const ends = [entoSql`${alias}.EntoInstanceId`, entoSql`${property}.Id`];
  const isFromOwner = (navigation.direction === StrengthDirection.Forward) === (direction === "Forward");
  const [start, to] = isFromOwner ? ends : ends.reverse();
  const isExact = navigation.relationshipClass.idx === relationship.idx;
  // The same property holds all relationships that derive from its own.
  const condition = isExact ? entoSql`` : entoSql` AND ${property}.RelEntoClassId IS (${writeClass(relationship)})`;
  return { join: entoSql`${writeClass(owner)} ${alias} ON ${start}=${from}${condition}`, to };
}

const navigationsOfViews = new WeakMap<SchemaView, readonly SchemaViewNavigationProperty[]>();

/** All navigation properties, each where it is declared. */
function getNavigations(schemas: SchemaView): readonly SchemaViewNavigationProperty[] {
  let navigations = navigationsOfViews.get(schemas);
  if (!navigations) {
    navigations = schemas.schemas
      .flatMap(({ classes }) => classes)
      .flatMap((entoClass) => entoClass.getOwnProperties())
      .filter((property) => property instanceof SchemaViewNavigationProperty);
    navigationsOfViews.set(schemas, navigations);
  }
  return navigations;
}
