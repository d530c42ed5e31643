import type { Ruleset } from "#common/presentation/Ruleset.ts";
import { getRulesetId } from "./getRulesetId.ts";
import { RegisteredRuleset } from "./RegisteredRuleset.ts";
import type { RulesetManager } from "./RulesetManagerImpl.ts";

/** Lets a component take a ruleset or the id of one: its own ruleset is registered as long as the component needs it. */
export class RulesetRegistrationHelper implements Disposable {
  readonly rulesetId: string;
  private registered: RegisteredRuleset | undefined;

  constructor(rulesets: RulesetManager, ruleset: string | Ruleset | RegisteredRuleset) {
    this.rulesetId = getRulesetId(ruleset);
    if (typeof ruleset === "string") return;
    this.registered = rulesets.add(ruleset instanceof RegisteredRuleset ? ruleset.toJSON() : ruleset);
  }

  [Symbol.dispose](): void {
    this.registered?.[Symbol.dispose]();
    this.registered = undefined;
  }
}
