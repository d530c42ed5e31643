import type { Ruleset } from "#common/presentation/Ruleset.ts";

/** A ruleset that requests may name by its id, until this is disposed of. */
export class RegisteredRuleset implements Disposable {
  /** Unique among rulesets with the same id. */
  readonly uniqueIdentifier: string;
  private readonly ruleset: Ruleset;
  private readonly unregister: (ruleset: RegisteredRuleset) => void;

  constructor(ruleset: Ruleset, uniqueIdentifier: string, unregister: (ruleset: RegisteredRuleset) => void) {
    this.ruleset = ruleset;
    this.uniqueIdentifier = uniqueIdentifier;
    this.unregister = unregister;
  }

  get id(): string {
    return this.ruleset.id;
  }

  get rules(): Ruleset["rules"] {
    return this.ruleset.rules;
  }

  get vars(): Ruleset["vars"] {
    return this.ruleset.vars;
  }

  get supplementationInfo(): Ruleset["supplementationInfo"] {
    return this.ruleset.supplementationInfo;
  }

  toJSON(): Ruleset {
    return this.ruleset;
  }

  [Symbol.dispose](): void {
    this.unregister(this);
  }

  /** As apps know it. */
  dispose(): void {
    this[Symbol.dispose]();
  }
}
