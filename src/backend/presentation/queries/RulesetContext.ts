/*
 * Bundles what the reading of a ruleset depends on, and picks the rules that apply: first by type,
 * then by their condition under the given variables. A rule without a condition applies.
 */
import { evaluateCondition, type VariableValues } from "#backend/presentation/expressions/replaceVariables.ts";
import type { Rule, Ruleset } from "#common/presentation/Ruleset.ts";
import type { UnitSystemKey } from "#quantity/format/FormatsProvider.ts";
import type { Separators } from "#quantity/format/Separators.ts";
import type { QueriedModel } from "./QueriedModel.ts";

/** What the specifications of a ruleset are read with. */
export interface RulesetContext {
  readonly model: QueriedModel;
  readonly ruleset: Ruleset;
  readonly variables: VariableValues;
  readonly locale?: string | undefined;
  readonly unitSystem?: UnitSystemKey | undefined;
  readonly separators?: Separators | undefined;
}

/** The rules of a type whose condition holds. */
export function findRules<Type extends Rule["ruleType"]>(
  { model, ruleset, variables }: RulesetContext,
  type: Type,
): Extract<Rule, { ruleType: Type }>[] {
  const isOfType = (rule: Rule): rule is Extract<Rule, { ruleType: Type }> => rule.ruleType === type;
  // The index in the log counts rules of this type only: a Nodes rule behind two Content rules is
  // number 0.
  return ruleset.rules.filter(isOfType).filter(({ condition }, index) => {
    const applies = condition === undefined || evaluateCondition(condition, variables);
    // The message is passed as a function, so its text is built only if the request wants debug
    // messages.
    model.log.add("debug", () => `${type} rule ${index} of "${ruleset.id}" ${applies ? "applies" : "doesn't apply"}`);
    return applies;
  });
}
