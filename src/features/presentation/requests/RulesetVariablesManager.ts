/*
 * Keeps a local copy of a ruleset's variables in step with the backend. A change is made in the
 * local map first, then sent through the optional handler, which adds the client id, and listeners
 * hear of it only after that call has succeeded. When sending fails, the local change is taken
 * back and the caller gets the error.
 */
import {
  PRESENTATION_IPC_CHANNEL_NAME,
  type PresentationIpcInterface,
} from "#common/presentation/presentationChannel.ts";
import type { RulesetVariable } from "#common/presentation/RulesetVariable.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { IpcApp } from "#frontend/services/IpcApp.ts";

/** Keeps the variables of rulesets in the backend, where they hold for all requests of this client. */
export class IpcRequestsHandler {
  readonly clientId: string;
  private readonly ipc = IpcApp.makeIpcProxy<PresentationIpcInterface>(PRESENTATION_IPC_CHANNEL_NAME);

  constructor(clientId: string) {
    this.clientId = clientId;
  }

  setRulesetVariable(params: { readonly rulesetId: string; readonly variable: RulesetVariable }): Promise<void> {
    return this.ipc.setRulesetVariable({ ...params, clientId: this.clientId });
  }

  unsetRulesetVariable(params: { readonly rulesetId: string; readonly variableId: string }): Promise<void> {
    return this.ipc.unsetRulesetVariable({ ...params, clientId: this.clientId });
  }
}

/** The variables of one ruleset. */
export class RulesetVariablesManager {
  /** Raised with the id of a variable whose value has changed. */
  readonly onVariableChanged = new QoEvent<(variableId: string) => void>();
  private readonly rulesetId: string;
  private readonly ipcHandler: IpcRequestsHandler | undefined;
  /**
   * Keyed by variable id. While a call is under way, this map is already ahead of the backend.
   */
  private readonly variables = new Map<string, RulesetVariable>();

  /** Without a handler, requests have to carry the variables. */
  constructor(rulesetId: string, ipcHandler?: IpcRequestsHandler) {
    this.rulesetId = rulesetId;
    this.ipcHandler = ipcHandler;
  }

  getAllVariables(): RulesetVariable[] {
    return [...this.variables.values()];
  }

  get(variableId: string): RulesetVariable | undefined {
    return this.variables.get(variableId);
  }

  async set(variable: RulesetVariable): Promise<void> {
    const known = this.variables.get(variable.id);
    // An equal value causes neither a call nor an event, so setting `true` twice raises one event.
    if (known && variablesEqual(known, variable)) return;
    this.variables.set(variable.id, variable);
    try {
      await this.ipcHandler?.setRulesetVariable({ rulesetId: this.rulesetId, variable });
    } catch (error) {
      // The backend still has the value before.
      if (this.variables.get(variable.id) === variable) this.restore(variable.id, known);
      throw error;
    }
    this.onVariableChanged.raiseEvent(variable.id);
  }

  async unset(variableId: string): Promise<void> {
    const known = this.variables.get(variableId);
    // An id that isn't known has nothing to take back, so the backend isn't asked.
    if (!known) return;
    this.variables.delete(variableId);
    try {
      await this.ipcHandler?.unsetRulesetVariable({ rulesetId: this.rulesetId, variableId });
    } catch (error) {
      // A value that was set while the call was under way is newer than `known` and has to stay.
      if (!this.variables.has(variableId)) this.restore(variableId, known);
      throw error;
    }
    this.onVariableChanged.raiseEvent(variableId);
  }

  /**
   * Without an earlier value the variable was new, so it is removed again.
   */
  private restore(variableId: string, known: RulesetVariable | undefined): void {
    if (known) this.variables.set(variableId, known);
    else this.variables.delete(variableId);
  }
}

export function variablesEqual(lhs: RulesetVariable, rhs: RulesetVariable): boolean {
  if (lhs.type !== rhs.type) return false;
  const [a, b] = [lhs.value, rhs.value];
  // Lists are equal when they have the same entries in the same order: [1, 2] and [2, 1] differ. A
  // list never equals a single value.
  if (!Array.isArray(a) || !Array.isArray(b)) return a === b;
  return a.length === b.length && a.every((entry, index) => entry === b[index]);
}
