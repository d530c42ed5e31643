/*
 * Checks how comparisons with dates come out in the written expression, where a date without a
 * time stands for its whole day.
 */
import { expect, test } from "vitest";
import { createComparisonExpression } from "./definition/writeFilterExpression.ts";
import type { GenericInstanceFilterRule } from "./GenericInstanceFilter.ts";

// The first two rows move on to the next day, across the end of a month and a leap day. The others
// stay: one operator already includes the day, and one date has a time.
test.each<[GenericInstanceFilterRule["operator"], rawValue: string | Date, expression: string]>([
  ["less-or-equal", "2024-03-31T00:00:00.000Z", 'this.Built < "2024-04-01T00:00:00.000Z"'],
  ["greater", new Date("2024-02-29"), 'this.Built >= "2024-03-01T00:00:00.000Z"'],
  ["greater-or-equal", new Date("2024-03-01"), 'this.Built >= "2024-03-01T00:00:00.000Z"'],
  ["less-or-equal", new Date("2024-03-31T10:30Z"), 'this.Built <= "2024-03-31T10:30:00.000Z"'],
])("%s a date: %s", (operator, rawValue, expression) => {
  const value = { rawValue, displayValue: "" };
  const names = { sourceAlias: "this", propertyName: "Built", propertyTypeName: "dateTime" };
  expect(createComparisonExpression({ ...names, operator, value })).toBe(expression);
});
