import type { EntoSchemaProvider } from "./EntoSchemaProvider.ts";
import { getClass } from "./getClass.ts";
import type { EntoClassImpl, EntoNavigationPropertyImpl } from "./schemaMetadata.ts";

/** A step from one class to another. */
export interface RelationshipPathStep {
  readonly sourceClassName: string;
  readonly relationshipName: string;
  readonly targetClassName: string;
  /** Whether the step leads from the relationship's target to its source. */
  readonly relationshipReverse?: boolean;
}

type WithClasses<T extends RelationshipPathStep> = Omit<
  T,
  "sourceClassName" | "relationshipName" | "targetClassName"
> & {
  readonly source: EntoClassImpl;
  readonly relationship: EntoClassImpl;
  readonly target: EntoClassImpl;
};

/** Replaces the names of a step by their classes. */
export async function getRelationshipPathStepClasses<T extends RelationshipPathStep>(
  schemaProvider: EntoSchemaProvider,
  step: T,
): Promise<WithClasses<T>> {
  const { sourceClassName, relationshipName, targetClassName, ...rest } = step;
  return {
    ...rest,
    source: await getClass(schemaProvider, sourceClassName),
    relationship: await getClass(schemaProvider, relationshipName),
    target: await getClass(schemaProvider, targetClassName),
  };
}

/** The navigation property that leads along a step, of either class; `undefined` when neither has one. */
export async function getNavigationProperty(
  step: WithClasses<RelationshipPathStep>,
): Promise<EntoNavigationPropertyImpl | undefined> {
  const { relationship, relationshipReverse = false } = step;
  const [source, target] = relationshipReverse ? [step.target, step.source] : [step.source, step.target];
  return (
    (await findNavigationProperty(source, relationship, "Forward")) ??
    (await findNavigationProperty(target, relationship, "Backward"))
  );
}

async function findNavigationProperty(
  owner: EntoClassImpl,
  relationship: EntoClassImpl,
  direction: EntoNavigationPropertyImpl["direction"],
): Promise<EntoNavigationPropertyImpl | undefined> {
  for (const property of await owner.getProperties()) {
    if (!property.isNavigation() || property.direction !== direction) continue;
    if ((await property.relationshipClass).fullName === relationship.fullName) return property;
  }
  return undefined;
}
