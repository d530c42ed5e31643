import type { SchemaViewClass } from "#schema/view/SchemaViewClass.ts";
import { ClassType } from "#schema/view/SchemaViewData.ts";
import type { SchemaViewProperty } from "#schema/view/SchemaViewProperty.ts";

/** The most general class that a query can read a property of `entoClass` from. Mixins have no instances of their own. */
export function findOwner(entoClass: SchemaViewClass, property: SchemaViewProperty): SchemaViewClass {
  const declaring = property.class;
  if (declaring && declaring.type !== ClassType.Mixin) return declaring;
  let owner = entoClass;
  for (let base = owner.baseClass; base; base = base.baseClass) {
    if (base.getProperty(property.name)?.class?.idx !== declaring?.idx) break;
    owner = base;
  }
  return owner;
}
