import { Guid, type GuidString } from "#core/ids/Guid.ts";
import { isPrimitiveValue } from "#frontend/property/PropertyValue.ts";
import { isPropertyFilterRuleGroup, type PropertyFilter, type PropertyFilterRuleGroup } from "./PropertyFilter.ts";
import { PropertyFilterBuilderRuleRangeValue } from "./PropertyFilterBuilderRuleRangeValue.ts";
import {
  createEmptyRule,
  type PropertyFilterBuilderRule,
  type PropertyFilterBuilderRuleGroupItem,
  type PropertyFilterBuilderState,
} from "./PropertyFilterBuilderState.ts";

/** Makes the rules of a filter editable again. */
export function convertFilterToState(filter: PropertyFilter): PropertyFilterBuilderState {
  const id = Guid.createValue();
  const { operator, rules } = isPropertyFilterRuleGroup(filter)
    ? filter
    : { operator: "and" as const, rules: [filter] };
  return { rootGroup: { id, operator, items: convertRules(rules, id) } };
}

/** People add rules beside others, so a group without any gets an empty one. */
function convertRules(
  rules: readonly PropertyFilter[],
  groupId: GuidString,
): readonly PropertyFilterBuilderRuleGroupItem[] {
  return rules.length > 0 ? rules.map((rule) => convertItem(rule, groupId)) : [createEmptyRule(groupId)];
}

function convertItem(filter: PropertyFilter, groupId: GuidString): PropertyFilterBuilderRuleGroupItem {
  const id = Guid.createValue();
  if (!isPropertyFilterRuleGroup(filter)) {
    const { property, operator, value } = filter;
    return { id, groupId, property, operator, value };
  }
  return (
    findRange(filter, id, groupId) ?? {
      id,
      groupId,
      operator: filter.operator,
      items: convertRules(filter.rules, id),
    }
  );
}

/** Returns the rule for a range that a group of two represents. */
function findRange(
  { operator, rules }: PropertyFilterRuleGroup,
  id: GuidString,
  groupId: GuidString,
): PropertyFilterBuilderRule | undefined {
  const [first, second] = rules;
  if (rules.length !== 2 || isPropertyFilterRuleGroup(first) || isPropertyFilterRuleGroup(second)) return undefined;
  const { property, value: from } = first;
  const { value: to } = second;
  if (property.name !== second.property.name || !from || !to || !isPrimitiveValue(from) || !isPrimitiveValue(to))
    return undefined;
  const shape = `${first.operator} ${operator} ${second.operator}`;
  const rangeOperator = { "greater-or-equal and less-or-equal": "between", "less or greater": "not-between" }[shape];
  if (rangeOperator !== "between" && rangeOperator !== "not-between") return undefined;
  const value = PropertyFilterBuilderRuleRangeValue.serialize({ from, to });
  return { id, groupId, property, operator: rangeOperator, value };
}
