import type { Id64String } from "#core/ids/Id64.ts";

/** The kinds of entities that others refer to. */
export type ConcreteEntityType = "element" | "model" | "aspect" | "relationship" | "codeSpec";

/** The id of an entity together with its kind: a model has the id of the element that it details. */
export type EntityReference = `${ConcreteEntityType}:${Id64String}`;

export const EntityReferences = {
  fromEntityType: (id: Id64String, type: ConcreteEntityType): EntityReference => `${type}:${id}`,

  split(reference: EntityReference): { readonly type: ConcreteEntityType; readonly id: Id64String } {
    const separator = reference.indexOf(":");
    return { type: reference.slice(0, separator) as ConcreteEntityType, id: reference.slice(separator + 1) };
  },
} as const;

export class EntityReferenceSet extends Set<EntityReference> {
  addElement(id: Id64String): void {
    this.add(EntityReferences.fromEntityType(id, "element"));
  }

  addModel(id: Id64String): void {
    this.add(EntityReferences.fromEntityType(id, "model"));
  }
}
