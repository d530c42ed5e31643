import type { Id64String } from "#core/ids/Id64.ts";
import type { RelatedElementProps } from "./RelatedElement.ts";

// Older records have the bare id beside, or in place of, a navigation value.

export function resolveNavPropId(value: RelatedElementProps | undefined, id?: Id64String): Id64String | undefined {
  return value?.id ?? id;
}

export function resolveNavProp(
  value: RelatedElementProps | undefined,
  id?: Id64String,
): RelatedElementProps | undefined {
  return value ?? (id === undefined ? undefined : { id });
}
