/*
 * Checks the widening of dates and measures by the expressions that `createComparisonExpression`
 * writes, not by calling `widenRule` itself. Dates are compared as whole texts, measures by
 * whether 0.35 falls on the expected side of the limit.
 */
import { expect, test } from "vitest";
import { createComparisonExpression } from "./definition/writeFilterExpression.ts";
import type { GenericInstanceFilterRule } from "./GenericInstanceFilter.ts";

// A whole day moves to the start of the next one: up to March 31 becomes before April 1, and after
// February 29, 2024 becomes from March 1. A time such as 10:30 stays as it is.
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

test.each<[GenericInstanceFilterRule["operator"], finds035: boolean]>([
  ["greater-or-equal", true],
  ["less-or-equal", true],
  ["greater", false],
  ["less", false],
])("35 cm are 0.35 m: %s", (operator, isFound) => {
  // As 35 cm and 350 mm are converted.
  for (const rawValue of [35 * 0.01, 350 * 0.001, 0.35 - 1e-16]) {
    const value = { rawValue, displayValue: "" };
    const rule = { sourceAlias: "this", propertyName: "Width", propertyTypeName: "double", operator, value };
    const [, sign, limit] = createComparisonExpression(rule).split(" ");
    // For "greater-or-equal" the limit is about 0.35 - 0.35e-9, so 0.35 lies above it and is
    // found. For "greater" it is about 0.35 + 0.35e-9, and 0.35 is left out.
    const isAbove = 0.35 > Number(limit);
    expect(sign.startsWith(">") ? isAbove : !isAbove, `${rawValue}`).toBe(isFound);
  }
});
