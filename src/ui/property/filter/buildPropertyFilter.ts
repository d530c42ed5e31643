import { type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { isPropertyFilterRuleGroup, type PropertyFilter, type PropertyFilterRuleGroup } from "./PropertyFilter.ts";
import { PropertyFilterBuilderRuleRangeValue } from "./PropertyFilterBuilderRuleRangeValue.ts";
import {
  isPropertyFilterBuilderRuleGroup,
  isUnaryPropertyFilterBuilderOperator,
  type PropertyFilterBuilderRule,
  type PropertyFilterBuilderRuleGroupItem,
} from "./PropertyFilterBuilderState.ts";

/** Makes a filter of the rules that are complete; nothing when none is. */
export function buildPropertyFilter(item: PropertyFilterBuilderRuleGroupItem): PropertyFilter | undefined {
  if (!isPropertyFilterBuilderRuleGroup(item)) return buildRule(item);
  const rules = item.items.flatMap((child) => buildPropertyFilter(child) ?? []);
  if (rules.length === 0) return undefined;
  return rules.length === 1 && !isPropertyFilterRuleGroup(rules[0]) ? rules[0] : { operator: item.operator, rules };
}

function buildRule({ property, operator, value }: PropertyFilterBuilderRule): PropertyFilter | undefined {
  if (!property || !operator) return undefined;
  if (operator !== "between" && operator !== "not-between") {
    const isComplete = isUnaryPropertyFilterBuilderOperator(operator) || !isEmptyValue(value);
    return isComplete ? { property, operator, value } : undefined;
  }
  const { from, to } = PropertyFilterBuilderRuleRangeValue.parse(value);
  if (isEmptyValue(from) || isEmptyValue(to)) return undefined;
  const join = (
    groupOperator: PropertyFilterRuleGroup["operator"],
    first: "greater-or-equal" | "less",
    second: "less-or-equal" | "greater",
  ): PropertyFilterRuleGroup => ({
    operator: groupOperator,
    rules: [
      { property, operator: first, value: from },
      { property, operator: second, value: to },
    ],
  });
  return operator === "between" ? join("and", "greater-or-equal", "less-or-equal") : join("or", "less", "greater");
}

/** Whether people still have to give a value. 0 and false are values. */
export function isEmptyValue(value: PropertyValue | undefined): boolean {
  if (!value) return true;
  return value.valueFormat === PropertyValueFormat.Primitive && (value.value === undefined || value.value === "");
}
