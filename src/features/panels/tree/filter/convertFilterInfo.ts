/*
 * Converts between the filter that the dialog works with and the one that trees store. Both
 * directions must agree on how a choice of classes without any rules is written.
 */
import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import {
  PresentationInstanceFilter,
  type PresentationInstanceFilterInfo,
} from "#features/presentation/filter/PresentationInstanceFilter.ts";

/** Makes the filter that trees keep of what people have chosen. */
export function toGenericFilter({ filter, usedClasses }: PresentationInstanceFilterInfo): GenericInstanceFilter {
  // Without rules there may still be chosen classes. They are stored by name, next to an empty
  // "and" group.
  if (filter) return PresentationInstanceFilter.toGenericInstanceFilter(filter, usedClasses);
  return {
    rules: { operator: "and", rules: [] },
    propertyClassNames: [],
    relatedInstances: [],
    filteredClassNames: usedClasses.map(({ name }) => name),
  };
}

/** Finds again what people have chosen, to change it. */
export function toFilterInfo(filter: GenericInstanceFilter, descriptor: Descriptor): PresentationInstanceFilterInfo {
  const { rules, filteredClassNames = [] } = filter;
  const classes = descriptor.selectClasses.map(({ selectClassInfo }) => selectClassInfo);
  // A single rule has no `rules` list and counts as one. The empty group written above has a list
  // of length 0, so the result then holds only classes.
  const hasRules = !("rules" in rules) || rules.rules.length > 0;
  // Names that the descriptor doesn't select are dropped.
  return {
    ...(hasRules && { filter: PresentationInstanceFilter.fromGenericInstanceFilter(descriptor, filter) }),
    usedClasses: classes.filter(({ name }) => filteredClassNames.includes(name)),
  };
}
