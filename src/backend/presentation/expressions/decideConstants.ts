/*
 * Settles the parts of an expression that compare constants only, so that just conditions on
 * instances remain open.
 */
import type { Comparand, ComparisonOperator, Constant, ExpressionGroup, ExpressionNode } from "./ExpressionTree.ts";

/** Joins conditions, without those that are decided already. */
export function joinExpressions(
  operator: ExpressionGroup["operator"],
  members: readonly ExpressionNode[],
): ExpressionNode {
  // A true member decides OR and a false one decides AND. If none is left open, the opposite
  // holds: AND of two true members is true.
  const deciding = operator === "OR";
  if (members.includes(deciding)) return deciding;
  const open = members.filter((member) => typeof member !== "boolean");
  if (open.length === 0) return !deciding;
  return open.length === 1 ? open[0] : { kind: "group", operator, members: open };
}

export function compareConstants(left: Constant, operator: ComparisonOperator, right: Comparand): boolean {
  // A list works with `=` alone; any other operator gives false.
  if (isList(right)) return operator === "=" && right.includes(left);
  // Missing values have no order: `null < 5` is false, while `null <> 5` is true.
  if (left === null || right === null)
    return operator === "=" ? left === right : operator === "<>" ? left !== right : false;
  switch (operator) {
    case "=":
      return left === right;
    case "<>":
      return left !== right;
    case "~":
      return String(left).toLowerCase().includes(String(right).toLowerCase());
    case ">":
      return left > right;
    case ">=":
      return left >= right;
    case "<":
      return left < right;
    case "<=":
      return left <= right;
  }
}

export function isList(value: Comparand): value is readonly Constant[] {
  return Array.isArray(value);
}
