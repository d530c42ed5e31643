import type { PresentationIpcInterface } from "#common/presentation/presentationChannel.ts";
import type { RulesetVariable } from "#common/presentation/RulesetVariable.ts";

/** The variables that clients have set, by client and ruleset, then by their own ids. */
const variablesSet = new Map<string, Map<string, RulesetVariable>>();

/** Keeps the variables of rulesets for the pages that set them. */
export class RulesetVariables implements PresentationIpcInterface {
  async setRulesetVariable({
    clientId,
    rulesetId,
    variable,
  }: Parameters<PresentationIpcInterface["setRulesetVariable"]>[0]): Promise<void> {
    const key = createKey(clientId, rulesetId);
    const variables = variablesSet.get(key) ?? new Map<string, RulesetVariable>();
    variablesSet.set(key, variables.set(variable.id, variable));
  }

  async unsetRulesetVariable({
    clientId,
    rulesetId,
    variableId,
  }: Parameters<PresentationIpcInterface["unsetRulesetVariable"]>[0]): Promise<void> {
    variablesSet.get(createKey(clientId, rulesetId))?.delete(variableId);
  }
}

export function getRulesetVariables(clientId: string, rulesetId: string): Iterable<RulesetVariable> {
  return variablesSet.get(createKey(clientId, rulesetId))?.values() ?? [];
}

function createKey(clientId: string, rulesetId: string): string {
  return JSON.stringify([clientId, rulesetId]);
}
