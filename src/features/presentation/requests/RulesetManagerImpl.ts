import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { Guid } from "#core/ids/Guid.ts";
import { Logger } from "#core/logging/Logger.ts";
import { RegisteredRuleset } from "./RegisteredRuleset.ts";

/** The rulesets that this page has brought. Requests may name them by their ids. */
export interface RulesetManager {
  /** Raised with the new ruleset when an id gets another one. */
  readonly onRulesetModified: QoEvent<(ruleset: RegisteredRuleset) => void>;
  /** The latest ruleset of that id. */
  get(id: string): RegisteredRuleset | undefined;
  /** Registers a ruleset. The same one may be registered by several, who each dispose of their own. */
  add(ruleset: Ruleset): RegisteredRuleset;
}

export class RulesetManagerImpl implements RulesetManager {
  readonly onRulesetModified = new QoEvent<(ruleset: RegisteredRuleset) => void>();
  private readonly rulesets = new Map<string, RegisteredRuleset[]>();

  static create(): RulesetManagerImpl {
    return new RulesetManagerImpl();
  }

  get(id: string): RegisteredRuleset | undefined {
    return this.rulesets.get(id)?.at(-1);
  }

  add(ruleset: Ruleset): RegisteredRuleset {
    const registered = new RegisteredRuleset(cleanupRuleset(ruleset), Guid.createValue(), (other) =>
      this.remove(other),
    );
    const { id } = registered;
    this.change(id, [...(this.rulesets.get(id) ?? []), registered]);
    return registered;
  }

  private remove(ruleset: RegisteredRuleset): void {
    const { id } = ruleset;
    const others = this.rulesets.get(id)?.filter((other) => other !== ruleset) ?? [];
    this.change(id, others);
  }

  private change(id: string, rulesets: RegisteredRuleset[]): void {
    const before = this.get(id);
    if (rulesets.length > 0) this.rulesets.set(id, rulesets);
    else this.rulesets.delete(id);
    const now = this.get(id);
    if (before && now && JSON.stringify(before) !== JSON.stringify(now)) this.onRulesetModified.raiseEvent(now);
  }
}

const supportedMembers: ReadonlySet<string> = new Set<keyof Ruleset>(["id", "rules", "vars", "supplementationInfo"]);

/** Leaves out what only editors need. Members that nobody knows stay, with a warning. */
export function cleanupRuleset(ruleset: Ruleset): Ruleset {
  const { $schema: _, ...cleaned } = ruleset;
  for (const name of Object.keys(cleaned))
    if (!supportedMembers.has(name))
      Logger.logWarning(
        "Presentation",
        `Provided ruleset contains unrecognized attribute '${name}'. It either doesn't exist or may be no longer supported.`,
      );
  return cleaned;
}
