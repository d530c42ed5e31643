/*
 * Describes a finished filter as a tree: rules compare one property each, and groups join rules or
 * further groups by "and" or "or". The functions tell the two kinds of node apart and say which
 * operators stand without a value.
 */
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";

/** How a property is compared with a value. */
export type PropertyFilterRuleOperator =
  | "is-true"
  | "is-false"
  | "is-equal"
  | "is-not-equal"
  | "greater"
  | "greater-or-equal"
  | "less"
  | "less-or-equal"
  | "like"
  | "is-null"
  | "is-not-null";

/**
 * The constant and the type share a name, so `PropertyFilterRuleGroupOperator.And` and the plain
 * text "and" can stand for each other.
 */
export const PropertyFilterRuleGroupOperator = { And: "and", Or: "or" } as const;
export type PropertyFilterRuleGroupOperator =
  (typeof PropertyFilterRuleGroupOperator)[keyof typeof PropertyFilterRuleGroupOperator];

export interface PropertyFilterRule {
  readonly property: PropertyDescription;
  readonly operator: PropertyFilterRuleOperator;
  readonly value?: PropertyValue;
}

export interface PropertyFilterRuleGroup {
  readonly operator: PropertyFilterRuleGroupOperator;
  readonly rules: readonly PropertyFilter[];
}

/** What people have asked for, made of complete rules. */
export type PropertyFilter = PropertyFilterRule | PropertyFilterRuleGroup;

export function isPropertyFilterRuleGroup(filter: PropertyFilter): filter is PropertyFilterRuleGroup {
  // The key `rules` alone marks a group, so a rule must never get a field of that name.
  return "rules" in filter;
}

/** Whether an operator takes no value. */
export function isUnaryPropertyFilterOperator(operator: PropertyFilterRuleOperator): boolean {
  return unaryOperators.includes(operator);
}

export const unaryOperators: readonly string[] = ["is-true", "is-false", "is-null", "is-not-null"];
