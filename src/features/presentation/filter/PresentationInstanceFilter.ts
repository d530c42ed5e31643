import type { ClassInfo } from "#common/presentation/DescriptorProps.ts";
import type { PropertiesField } from "#features/presentation/content/fields.ts";
import type { PrimitiveValue } from "#frontend/property/PropertyValue.ts";
import type {
  PropertyFilterRuleGroupOperator,
  PropertyFilterRuleOperator,
} from "#ui/property/filter/PropertyFilter.ts";
import { fromComponentsPropertyFilter, toComponentsPropertyFilter } from "./convert/componentsFilters.ts";
import { parseGenericFilter } from "./convert/parseGenericFilter.ts";
import { toGenericInstanceFilter } from "./convert/toGenericInstanceFilter.ts";

export interface PresentationInstanceFilterCondition {
  readonly field: PropertiesField;
  readonly operator: PropertyFilterRuleOperator;
  /** For "is-equal" and "is-not-equal" it can hold several values: see `serializeUniqueValues`. */
  readonly value?: PrimitiveValue;
}

export interface PresentationInstanceFilterConditionGroup {
  readonly operator: PropertyFilterRuleGroupOperator;
  readonly conditions: readonly PresentationInstanceFilter[];
}

/** Says which instances are wanted, by the fields of a descriptor. */
export type PresentationInstanceFilter = PresentationInstanceFilterCondition | PresentationInstanceFilterConditionGroup;

/** What people have chosen: rules, kinds of things, or both. */
export interface PresentationInstanceFilterInfo {
  readonly filter?: PresentationInstanceFilter;
  /** Only instances of these classes are wanted; all when there are none. */
  readonly usedClasses: readonly ClassInfo[];
}

export const PresentationInstanceFilter = {
  isConditionGroup: (filter: PresentationInstanceFilter): filter is PresentationInstanceFilterConditionGroup =>
    "conditions" in filter,
  /** For `PropertyFilterBuilder` and the like. */
  toComponentsPropertyFilter,
  fromComponentsPropertyFilter,
  /** For what knows no descriptors, such as trees. */
  toGenericInstanceFilter,
  /** Fails when the descriptor has no field for a rule. */
  fromGenericInstanceFilter: parseGenericFilter,
} as const;
