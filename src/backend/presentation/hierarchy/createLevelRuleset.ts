import type { RulesetContext } from "#backend/presentation/queries/RulesetContext.ts";
import type { NodeKeyProps } from "#common/presentation/NodeProps.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { elementDetails } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { findLevelParts } from "./findLevelParts.ts";

/** Makes a ruleset whose content are the instances below a node, whatever keys it is asked for. */
export function createLevelRuleset(context: RulesetContext, parentKey: NodeKeyProps | undefined): Ruleset {
  const levels = findLevelParts(context, parentKey).flatMap(({ level }) => level ?? []);
  const specifications = levels.map(
    (level) => ({ specType: "InstancesOfLevel", level, relatedProperties: elementDetails }) as const,
  );
  return { id: context.ruleset.id, rules: specifications.length > 0 ? [{ ruleType: "Content", specifications }] : [] };
}
