import { isDay } from "#ui/property/convert/DateTypeConverters.ts";
import type { GenericInstanceFilterRule, GenericInstanceFilterRuleOperator } from "./GenericInstanceFilter.ts";

/** In milliseconds. */
const dayLength = 86_400_000;
/** How far numbers may be apart that count as equal, as a part of them. */
const relativeTolerance = 1e-9;

/** Where the limit goes, so that what is equal to the given value falls on its side. */
const directions: Partial<Record<GenericInstanceFilterRuleOperator, number>> = {
  "greater-or-equal": -1,
  less: -1,
  "less-or-equal": 1,
  greater: 1,
};

/**
 * Returns a rule that compares dates and measures as people mean it. What has a time on a day is part of that day. 35 cm
 * are as much as 0.35 m, though they are converted to 0.35000000000000003.
 */
export function widenRule(rule: GenericInstanceFilterRule): GenericInstanceFilterRule {
  const { operator, value, propertyTypeName } = rule;
  const direction = directions[operator];
  if (!value || direction === undefined) return rule;
  const { rawValue } = value;
  if (typeof rawValue === "number" && /^double$/i.test(propertyTypeName)) {
    const limit = rawValue + direction * Math.abs(rawValue) * relativeTolerance;
    return { ...rule, value: { ...value, rawValue: limit } };
  }
  const isDateText = /^datetime$/i.test(propertyTypeName) && typeof rawValue === "string";
  const date = isDateText ? new Date(rawValue) : rawValue;
  if (!(date instanceof Date) || !isDay(date) || direction < 0) return rule;
  const nextDay = new Date(date.getTime() + dayLength);
  return {
    ...rule,
    operator: operator === "greater" ? "greater-or-equal" : "less",
    value: { ...value, rawValue: nextDay },
  };
}
