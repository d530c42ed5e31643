import type { VarnixDb } from "#backend/db/VarnixDb.ts";
import { DefinitionContainer, DefinitionElement } from "#backend/elements/DefinitionElement.ts";
import { DefinitionPartition } from "#backend/elements/InformationPartitionElement.ts";
import { Subject } from "#backend/elements/Subject.ts";
import { derivesFrom } from "#backend/state/derivesFrom.ts";
import type { Id64String } from "#core/ids/Id64.ts";

/** Tells elements apart that have to be deleted one after the other. */
export const ElementPruningClassification = {
  PRUNING_CLASS_Normal: 0,
  PRUNING_CLASS_Subject: 1,
  PRUNING_CLASS_Definition: 2,
  PRUNING_CLASS_DefinitionPartition: 3,
} as const;
export type ElementPruningClassification =
  (typeof ElementPruningClassification)[keyof typeof ElementPruningClassification];

/** The first base class that an element has of these counts: a container is a definition too. */
const kinds = [
  [DefinitionContainer, ElementPruningClassification.PRUNING_CLASS_DefinitionPartition],
  [Subject, ElementPruningClassification.PRUNING_CLASS_Subject],
  [DefinitionElement, ElementPruningClassification.PRUNING_CLASS_Definition],
  [DefinitionPartition, ElementPruningClassification.PRUNING_CLASS_DefinitionPartition],
] as const;

/** Throws when there is no such element. */
export function classifyElementForPruning(varnix: VarnixDb, elementId: Id64String): ElementPruningClassification {
  return classifyClassForPruning(varnix.elements.getElement(elementId).constructor);
}

export function classifyClassForPruning(elementClass: { readonly prototype: object }): ElementPruningClassification {
  const known = kinds.find(([base]) => derivesFrom(elementClass, base));
  return known?.[1] ?? ElementPruningClassification.PRUNING_CLASS_Normal;
}
