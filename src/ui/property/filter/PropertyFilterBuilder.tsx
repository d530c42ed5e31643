import { useEffect, useMemo, useRef } from "react";
import { buildPropertyFilter } from "./buildPropertyFilter.ts";
import { isPropertyFilterRuleGroup, type PropertyFilter } from "./PropertyFilter.ts";
import {
  PropertyFilterBuilderRenderer,
  type PropertyFilterBuilderRendererProps,
} from "./PropertyFilterBuilderRenderer.tsx";
import { usePropertyFilterBuilder } from "./usePropertyFilterBuilder.ts";

export interface PropertyFilterBuilderProps extends Omit<PropertyFilterBuilderRendererProps, "rootGroup" | "actions"> {
  /** Only the first value is used. */
  readonly initialFilter?: PropertyFilter;
  /** Called when the complete rules have become others: with nothing when there is none. */
  readonly onFilterChanged: (filter: PropertyFilter | undefined) => void;
}

/** Lets people say which things they want to see, by rules about their properties. */
export function PropertyFilterBuilder({ initialFilter, onFilterChanged, ...props }: PropertyFilterBuilderProps) {
  const { rootGroup, actions } = usePropertyFilterBuilder({ initialFilter });
  const filter = useMemo(() => buildPropertyFilter(rootGroup), [rootGroup]);
  const reported = useRef({ filter, onFilterChanged });
  useEffect(() => {
    const last = reported.current;
    reported.current = { filter, onFilterChanged };
    if (!isSameFilter(last.filter, filter) || last.onFilterChanged !== onFilterChanged) onFilterChanged(filter);
  }, [filter, onFilterChanged]);
  return <PropertyFilterBuilderRenderer {...props} rootGroup={rootGroup} actions={actions} />;
}

/** Rules that lack something come and go without changing the filter. */
function isSameFilter(first: PropertyFilter | undefined, second: PropertyFilter | undefined): boolean {
  if (!first || !second) return first === second;
  if (first.operator !== second.operator) return false;
  if (isPropertyFilterRuleGroup(first))
    return (
      isPropertyFilterRuleGroup(second) &&
      first.rules.length === second.rules.length &&
      first.rules.every((rule, index) => isSameFilter(rule, second.rules[index]))
    );
  return (
    !isPropertyFilterRuleGroup(second) &&
    first.property === second.property &&
    JSON.stringify(first.value) === JSON.stringify(second.value)
  );
}
