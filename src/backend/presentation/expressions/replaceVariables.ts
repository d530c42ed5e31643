import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import { quoteExpressionText } from "#common/presentation/quoteExpressionText.ts";
import type { RulesetVariable } from "#common/presentation/RulesetVariable.ts";
import { parseExpression } from "./parseExpression.ts";

/** The values of variables by their ids. */
export type VariableValues = ReadonlyMap<string, RulesetVariable["value"]>;

/** A text in quotes, which stays as it is, or a variable. */
const pattern = /"(?:[^"]|"")*"|\bVariable\(\s*"((?:[^"]|"")*)"\s*\)/g;

/** Puts the values of variables into their places in an expression. One that nobody has set is missing. */
export function replaceVariables(expression: string, variables: VariableValues): string {
  return expression.replace(pattern, (found: string, id: string | undefined) =>
    id === undefined ? found : writeConstant(variables.get(id.replaceAll('""', '"'))),
  );
}

/** Whether a rule applies: its condition reads nothing but variables. */
export function evaluateCondition(condition: string, variables: VariableValues): boolean {
  const result = parseExpression(replaceVariables(condition, variables));
  if (typeof result === "boolean") return result;
  throw new PresentationError(
    PresentationStatus.Error,
    `The condition of a rule can only read variables: ${condition}`,
  );
}

function writeConstant(value: RulesetVariable["value"] | undefined): string {
  if (value === undefined) return "NULL";
  if (typeof value === "string") return quoteExpressionText(value);
  return typeof value === "object" ? `(${value.map(writeConstant).join(", ")})` : String(value).toUpperCase();
}
