import { Logger } from "#core/logging/Logger.ts";

const warnings = new Set<string>();

/** Tells those who write rulesets of a likely slip, once: trees ask for the same rules with each level. */
export function warnOfRules(warning: string): void {
  if (!warnings.has(warning)) Logger.logWarning("Presentation", warning);
  warnings.add(warning);
}
