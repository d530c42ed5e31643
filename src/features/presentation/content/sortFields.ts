import { StandardTypeNames } from "#frontend/property/PropertyDescription.ts";
import type { Field } from "./fields.ts";

/** Sorts fields as people look for them: by category, and plain values before those that lead to other instances. */
export function sortFields<T extends Field>(fields: readonly T[]): T[] {
  const getRank = ({ type }: Field) => Number(type.typeName === StandardTypeNames.Navigation);
  return fields.toSorted((a, b) => b.category.priority - a.category.priority || getRank(a) - getRank(b));
}
