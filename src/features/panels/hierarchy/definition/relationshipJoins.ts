/*
 * Turns a path of relationship steps into the LEFT JOINs of a query. Aliases are assigned first,
 * and the joins are then written with them in the order of the path, since each join refers to an
 * alias that an earlier one brought in. A step whose relationship has a navigation property takes
 * one join; any other takes two, by way of the relationship's own class.
 */
import type { EntoSchemaProvider } from "#features/presentation/access/EntoSchemaProvider.ts";
import {
  getNavigationProperty,
  getRelationshipPathStepClasses,
  type RelationshipPathStep,
} from "#features/presentation/access/relationshipPaths.ts";
import type { GenericInstanceFilterRelationshipStep } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { quoteClassName } from "./quoteClassName.ts";

/** A step with what a query calls its classes. */
export interface JoinedRelationshipStep extends RelationshipPathStep {
  readonly sourceAlias: string;
  readonly relationshipAlias: string;
  readonly targetAlias: string;
}

/** Gives aliases to the steps of a path; `pathIndex` tells apart those of several paths in one query. */
export function assignRelationshipPathAliases(
  path: readonly GenericInstanceFilterRelationshipStep[],
  pathIndex: number,
  sourceAlias: string,
  targetAlias: string,
): JoinedRelationshipStep[] {
  // Step 0 of path 1 to "Own:Check" gets "rel_1_Own_Check_0". The index tells apart a class that
  // occurs twice in one path.
  const createAlias = (className: string, index: number) =>
    `rel_${pathIndex}_${className.replaceAll(/[.:]/g, "_")}_${index}`;
  const joined: JoinedRelationshipStep[] = [];
  // Each step starts at the alias where the previous one ended, so they are built in order. The
  // last step gets the caller's `targetAlias`, by which the rest of the query can refer to the end
  // of the path.
  for (const [index, step] of path.entries())
    joined.push({
      sourceClassName: step.sourceClassName,
      relationshipName: step.relationshipClassName,
      targetClassName: step.targetClassName,
      relationshipReverse: !step.isForwardRelationship,
      sourceAlias: joined.at(-1)?.targetAlias ?? sourceAlias,
      relationshipAlias: createAlias(step.relationshipClassName, index),
      targetAlias: index === path.length - 1 ? targetAlias : createAlias(step.targetClassName, index),
    });
  return joined;
}

/** Writes the joins along a path. Instances from which the path leads nowhere stay in the query. */
export async function createRelationshipPathJoinClause(
  schemaProvider: EntoSchemaProvider,
  path: readonly JoinedRelationshipStep[],
): Promise<string> {
  // The lookups run side by side, but the joins keep the order of the path. An empty path gives an
  // empty string.
  return (await Promise.all(path.map((step) => createJoinClause(schemaProvider, step)))).join(" ");
}

async function createJoinClause(schemaProvider: EntoSchemaProvider, step: JoinedRelationshipStep): Promise<string> {
  const { sourceAlias, relationshipAlias, targetAlias, relationshipReverse } = step;
  const classes = await getRelationshipPathStepClasses(schemaProvider, step);
  const target = quoteClassName(classes.target.fullName);
  const property = await getNavigationProperty(classes);
  if (property) {
    // A "Forward" property is on the source of the relationship, which is the step's target when
    // the step goes in reverse. The side with the property compares its `Id` with the other side's
    // instance id.
    const isOfSource = (property.direction === "Forward") !== relationshipReverse;
    const [owner, other] = isOfSource ? [sourceAlias, targetAlias] : [targetAlias, sourceAlias];
    return `LEFT JOIN ${target} [${targetAlias}]
      ON [${owner}].[${property.name}].[Id] = [${other}].[EntoInstanceId]`;
  }
  const [from, to] = relationshipReverse
    ? ["TargetEntoInstanceId", "SourceEntoInstanceId"]
    : ["SourceEntoInstanceId", "TargetEntoInstanceId"];
  return `LEFT JOIN ${quoteClassName(classes.relationship.fullName)} [${relationshipAlias}]
      ON [${relationshipAlias}].[${from}] = [${sourceAlias}].[EntoInstanceId]
    LEFT JOIN ${target} [${targetAlias}] ON [${targetAlias}].[EntoInstanceId] = [${relationshipAlias}].[${to}]`;
}
