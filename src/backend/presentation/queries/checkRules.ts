/*
 * Checks the shape of a ruleset before its rules are used, since one that arrives as plain data
 * needn't match its declared type. The first unreadable rule ends the check with an error.
 */
import { PresentationError } from "#common/presentation/PresentationError.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { Rule, Ruleset } from "#common/presentation/Ruleset.ts";
import { warnOfRules } from "./warnOfRules.ts";

type SpecType<Type extends Rule["ruleType"]> = Extract<Rule, { ruleType: Type }>["specifications"][number]["specType"];

/**
 * The mapped type demands an entry for each rule type, and allows only specification types that
 * belong to it.
 */
const specTypes: { readonly [Type in Rule["ruleType"]]: readonly SpecType<Type>[] } = {
  Content: ["SelectedNodeInstances", "ContentInstancesOfSpecificClasses", "RelatedInstances", "InstancesOfLevel"],
  Nodes: ["NodesOfClasses", "RelatedNodes", "FixedNode"],
};

/** Throws for rules that can't be read. Those of an unknown type are left out, with one warning. */
export function checkRules({ id, rules }: Ruleset): void {
  if (!Array.isArray(rules)) throw new PresentationError(PresentationStatus.Error, `The ruleset "${id}" has no rules`);
  for (const { ruleType, specifications } of rules as Ruleset["rules"]) {
    const known: readonly string[] | undefined = specTypes[ruleType];
    if (!known) {
      warnOfRules(
        `Unknown type "${ruleType}" of a rule in ruleset "${id}"; known: ${Object.keys(specTypes).join(", ")}`,
      );
      // `findRules` compares types exactly, so it passes over such a rule.
      continue;
    }
    // Missing specifications also leave `unknown` undefined, hence the separate test below. An
    // empty list is accepted.
    const unknown = specifications?.find(({ specType }) => !known.includes(specType));
    if (!specifications || unknown)
      throw new PresentationError(
        PresentationStatus.Error,
        `A rule of ruleset "${id}" has ${unknown ? `the unknown specification "${unknown.specType}"` : "no specifications"}; known: ${known.join(", ")}`,
      );
  }
}
