import type { RulesetVariable } from "./RulesetVariable.ts";

/** Calls of the rules engine that belong to no model. */
export const PRESENTATION_IPC_CHANNEL_NAME = "presentation";

/** Channels on which the engine tells the page what happened. */
export const PresentationIpcEvents = {
  /** Brings an `UpdateReport`. */
  Update: "presentation/update",
} as const;

/** What the page may call on the channel. Variables are kept for each client and ruleset. */
export interface PresentationIpcInterface {
  setRulesetVariable(params: {
    readonly clientId: string;
    readonly rulesetId: string;
    readonly variable: RulesetVariable;
  }): Promise<void>;
  unsetRulesetVariable(params: {
    readonly clientId: string;
    readonly rulesetId: string;
    readonly variableId: string;
  }): Promise<void>;
}

/** What may look different now. "FULL" means all of it. */
export interface UpdateInfo {
  readonly content?: "FULL";
  readonly hierarchy?: "FULL";
}

/** Keyed by the key of the model, then by the id of the ruleset. */
export type UpdateReport = Readonly<Record<string, Readonly<Record<string, UpdateInfo>>>>;
