/*
 * Writes generic rules as text for the rules engine. Groups are resolved recursively into
 * bracketed operands, and each single rule becomes a comparison whose form depends on its operator
 * and the kind of its value. Names are put in unquoted after a check of their form, while texts,
 * dates and ids are quoted.
 */
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import { PrimitiveValue } from "#features/presentation/access/PrimitiveValue.ts";
import {
  GenericInstanceFilter,
  type GenericInstanceFilterRule,
  type GenericInstanceFilterRuleGroup,
  type GenericInstanceFilterRuleValue,
} from "#features/presentation/filter/GenericInstanceFilter.ts";
import { widenRule } from "#features/presentation/filter/widenRule.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

/** Writes rules as an expression of the rules engine; see `Expression` in `Ruleset.ts`. */
export function createComparisonExpression(rule: GenericInstanceFilterRule | GenericInstanceFilterRuleGroup): string {
  return GenericInstanceFilter.isFilterRuleGroup(rule) ? createExpressionFromGroup(rule) : createComparison(rule);
}

function createExpressionFromGroup({ operator, rules }: GenericInstanceFilterRuleGroup): string {
  // A group without rules restricts nothing.
  if (rules.length === 0) return "TRUE";
  if (rules.length === 1) return createComparisonExpression(rules[0]);
  // A rule can itself contain "AND" or "OR", so each operand gets brackets: "(this.A = 1) AND
  // (this.B <> 2 OR this.B = NULL)".
  return rules.map((rule) => wrap(createComparisonExpression(rule))).join(operator === "and" ? " AND " : " OR ");
}

/** Makes one operand of an expression. */
export function wrap(expression: string): string {
  return `(${expression})`;
}

/** Asks for instances of some classes. */
export function createFilterClassExpression(classNames: readonly string[]): string {
  // No classes means no restriction, not that nothing matches.
  return classNames.length === 0 ? "TRUE" : `this IS (${classNames.map(expectName).join(", ")})`;
}

/**
 * The texts for true, false and null include their right side, so nothing may be written after
 * them.
 */
const ruleOperators = {
  "is-true": "= TRUE",
  "is-false": "= FALSE",
  "is-equal": "=",
  "is-not-equal": "<>",
  greater: ">",
  "greater-or-equal": ">=",
  less: "<",
  "less-or-equal": "<=",
  like: "~",
  "is-null": "= NULL",
  "is-not-null": "<> NULL",
} as const;

export function getRuleOperatorString(operator: GenericInstanceFilterRule["operator"]): string {
  return ruleOperators[operator];
}

/**
 * Must list exactly those operators whose text above is complete; a value given with them is
 * ignored.
 */
const unaryOperators: ReadonlySet<string> = new Set(["is-true", "is-false", "is-null", "is-not-null"]);

function createComparison(rule: GenericInstanceFilterRule): string {
  const comparison = createValueComparison(rule);
  // What has no value has another one than the given: people choose "empty" among the values to leave that out.
  if (rule.operator !== "is-not-equal" || !rule.value) return comparison;
  // "this.Size <> 5" becomes "this.Size <> 5 OR this.Size = NULL". A rule without a value is left
  // out above, since it is written as "<> NULL" and this addition would make it match everything.
  return `${comparison} OR ${expectName(rule.sourceAlias)}.${expectName(rule.propertyName)} = NULL`;
}

function createValueComparison(rule: GenericInstanceFilterRule): string {
  // The operator and value may differ from the given rule from here on, so everything below must
  // use these.
  const { sourceAlias, propertyName, operator, value } = widenRule(rule);
  const accessor = `${expectName(sourceAlias)}.${expectName(propertyName)}`;
  const operatorText = getRuleOperatorString(operator);
  if (unaryOperators.has(operator)) return `${accessor} ${operatorText}`;
  // To be equal to no value means to have none.
  if (!value) return `${accessor} ${operator === "is-equal" ? "= NULL" : "<> NULL"}`;
  const { rawValue, roundingError = 0 } = value;
  if (PrimitiveValue.isPoint2d(rawValue) || PrimitiveValue.isPoint3d(rawValue))
    return createPointComparison(rawValue, operatorText, accessor);
  if (typeof rawValue === "number" && roundingError > 0) {
    // A rounded 10 with an error of 0.5 is equal to anything from 9.5 to 10.5, and not equal to
    // what is below or above. Other operators compare with the number itself.
    const [from, to] = [rawValue - roundingError, rawValue + roundingError];
    if (operator === "is-equal") return `${accessor} >= ${from} AND ${accessor} <= ${to}`;
    if (operator === "is-not-equal") return `${accessor} < ${from} OR ${accessor} > ${to}`;
  }
  return `${accessor} ${operatorText} ${writeValue(rawValue)}`;
}

/** Compares the coordinates one by one, so that rounding doesn't matter. */
export function createPointComparison(point: XAndY | XYAndZ, operator: string, propertyAccessor: string): string {
  // For a point with x 1 and y 2, "=" gives "(CompareDoubles(this.P.x, 1) = 0) AND
  // (CompareDoubles(this.P.y, 2) = 0)". With "<>" the parts are joined by "OR", as one differing
  // coordinate is enough.
  const names = "z" in point ? (["x", "y", "z"] as const) : (["x", "y"] as const);
  const coordinates: Readonly<Record<string, number>> = { ...point };
  return names
    .map((name) => `(CompareDoubles(${propertyAccessor}.${name}, ${coordinates[name]}) ${operator} 0)`)
    .join(operator === "=" ? " AND " : " OR ");
}

export function writeValue(value: Exclude<GenericInstanceFilterRuleValue["rawValue"], XAndY | XYAndZ>): string {
  // Dates are objects too, so they must be handled before the next line, which takes any other
  // object for an instance and writes its id.
  if (value instanceof Date) return quoteExpressionText(value.toISOString());
  if (typeof value === "object") return quoteExpressionText(value.id);
  if (typeof value === "string") return quoteExpressionText(value);
  return typeof value === "boolean" ? String(value).toUpperCase() : String(value);
}

/** Names of classes, properties and aliases stand in expressions as they are. */
function expectName(name: string): string {
  // "Plant:Pump" and "rel_Pump_1" pass; a name with a space, a quote or a digit at its start
  // throws, as it would change the meaning of the expression.
  if (/^[\p{L}_][\p{L}\p{N}_]*([.:][\p{L}_][\p{L}\p{N}_]*)*$/u.test(name)) return name;
  throw new Error(`"${name}" is no name of a class or property`);
}
