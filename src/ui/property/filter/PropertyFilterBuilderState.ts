import { Guid, type GuidString } from "#core/ids/Guid.ts";
import type { PropertyDescription } from "#frontend/property/PropertyDescription.ts";
import type { PropertyValue } from "#frontend/property/PropertyValue.ts";
import {
  type PropertyFilterRuleGroupOperator,
  type PropertyFilterRuleOperator,
  unaryOperators,
} from "./PropertyFilter.ts";

/** While it is edited, a rule can also ask for a range. */
export type PropertyFilterBuilderRuleOperator = PropertyFilterRuleOperator | "between" | "not-between";

export interface PropertyFilterBuilderRule {
  readonly id: GuidString;
  /** The group that it is in. */
  readonly groupId: GuidString;
  readonly property?: PropertyDescription;
  readonly operator?: PropertyFilterBuilderRuleOperator;
  readonly value?: PropertyValue;
  readonly errorMessage?: string;
}

export interface PropertyFilterBuilderRuleGroup {
  readonly id: GuidString;
  /** The group that it is in; absent on the outermost one. */
  readonly groupId?: GuidString;
  readonly operator: PropertyFilterRuleGroupOperator;
  readonly items: readonly PropertyFilterBuilderRuleGroupItem[];
}

export type PropertyFilterBuilderRuleGroupItem = PropertyFilterBuilderRule | PropertyFilterBuilderRuleGroup;

/** What people edit: rules that may lack something. It is replaced, never changed. */
export interface PropertyFilterBuilderState {
  readonly rootGroup: PropertyFilterBuilderRuleGroup;
}

/** The ids that lead to an item, from the children of the outermost group on. */
export type PropertyFilterBuilderPath = readonly GuidString[];
export const ROOT_GROUP_PATH: PropertyFilterBuilderPath = [];

export function isPropertyFilterBuilderRuleGroup(
  item: PropertyFilterBuilderRuleGroupItem,
): item is PropertyFilterBuilderRuleGroup {
  return "items" in item;
}

export function isUnaryPropertyFilterBuilderOperator(operator: PropertyFilterBuilderRuleOperator): boolean {
  return unaryOperators.includes(operator);
}

export function isRangeOperator(operator: PropertyFilterBuilderRuleOperator | undefined): boolean {
  return operator === "between" || operator === "not-between";
}

/** Whether a rule compares with values that people may choose several of. */
export function isEqualityOperator(operator: PropertyFilterBuilderRuleOperator | undefined): boolean {
  return operator === "is-equal" || operator === "is-not-equal";
}

export function createEmptyRule(groupId: GuidString): PropertyFilterBuilderRule {
  return { id: Guid.createValue(), groupId };
}

/** Returns a group that asks for nothing yet. People add rules beside its one rule. */
export function createEmptyRuleGroup(): PropertyFilterBuilderRuleGroup {
  const id = Guid.createValue();
  return { id, operator: "and", items: [createEmptyRule(id)] };
}

export function findRuleGroup(
  rootGroup: PropertyFilterBuilderRuleGroup,
  path: PropertyFilterBuilderPath,
): PropertyFilterBuilderRuleGroup | undefined {
  const [id, ...rest] = path;
  if (id === undefined) return rootGroup;
  const item = rootGroup.items.find((candidate) => candidate.id === id);
  return item && isPropertyFilterBuilderRuleGroup(item) ? findRuleGroup(item, rest) : undefined;
}

export function findRule(
  rootGroup: PropertyFilterBuilderRuleGroup,
  path: PropertyFilterBuilderPath,
): PropertyFilterBuilderRule | undefined {
  const [id, ...rest] = path;
  const item = rootGroup.items.find((candidate) => candidate.id === id);
  return item && isPropertyFilterBuilderRuleGroup(item) ? findRule(item, rest) : item;
}
