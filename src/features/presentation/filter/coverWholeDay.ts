import { isDay } from "#ui/property/convert/DateTypeConverters.ts";
import type { GenericInstanceFilterRule } from "./GenericInstanceFilter.ts";

const dayLength = 86_400_000;

/** Returns a rule that reads "up to a day" and "after a day" as people mean it: what has a time on that day is part of it. */
export function coverWholeDay(rule: GenericInstanceFilterRule): GenericInstanceFilterRule {
  const { operator, value, propertyTypeName } = rule;
  if (!value || (operator !== "less-or-equal" && operator !== "greater")) return rule;
  const { rawValue } = value;
  const isDateText = /^datetime$/i.test(propertyTypeName) && typeof rawValue === "string";
  const date = isDateText ? new Date(rawValue) : rawValue;
  if (!(date instanceof Date) || !isDay(date)) return rule;
  const nextDay = new Date(date.getTime() + dayLength);
  return {
    ...rule,
    operator: operator === "greater" ? "greater-or-equal" : "less",
    value: { ...value, rawValue: nextDay },
  };
}
