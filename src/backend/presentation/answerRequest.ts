import { VarnixDb } from "#backend/db/VarnixDb.ts";
import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { PresentationError } from "#common/presentation/PresentationError.ts";
import type { PresentationRequest, PresentationResponse } from "#common/presentation/PresentationRequests.ts";
import { PresentationStatus } from "#common/presentation/PresentationStatus.ts";
import type { Ruleset } from "#common/presentation/Ruleset.ts";
import type { RulesetVariable } from "#common/presentation/RulesetVariable.ts";
import { ELEMENT_PROPERTIES_RULESET } from "#common/presentation/rulesets/ELEMENT_PROPERTIES_RULESET.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { VariableValues } from "./expressions/replaceVariables.ts";
import { checkRules } from "./queries/checkRules.ts";
import { QueriedModel } from "./queries/QueriedModel.ts";
import { RequestLog } from "./queries/RequestLog.ts";
import type { RulesetContext } from "./queries/RulesetContext.ts";
import { getRulesetVariables } from "./RulesetVariables.ts";
import { reportUpdates } from "./reportUpdates.ts";

/** Rulesets that requests can name without bringing them along. */
const knownRulesets = new Map([ELEMENT_PROPERTIES_RULESET].map((ruleset) => [ruleset.id, ruleset]));

/** Handles a request that needs no rules. Whatever goes wrong fails with a status of `PresentationStatus`. */
export async function answerRequest<Result>(
  { key }: VarnixRpcProps,
  { diagnostics: options }: PresentationRequest,
  answer: (model: QueriedModel) => Promise<Result | undefined>,
): Promise<PresentationResponse<Result>> {
  const db = VarnixDb.findByKey(key);
  const log = new RequestLog(options);
  try {
    const result = await answer(new QueriedModel(db, await db.getSchemaView(), log));
    const diagnostics = log.toDiagnostics();
    return { ...(result !== undefined && { result }), ...(diagnostics && { diagnostics }) };
  } catch (error) {
    if (CorvaneError.isError(error) && error.errorNumber === PresentationStatus.ResultSetTooLarge) throw error;
    // The message alone: people read it where they filter and group.
    const message = (error instanceof Error && error.message) || CorvaneError.getErrorMessage(error);
    throw Object.assign(new PresentationError(PresentationStatus.Error, message), { cause: error });
  }
}

/**
 * Handles a request by the rules that it names. From then on, the page is notified when the result may have changed.
 */
export function answerByRules<Result>(
  model: VarnixRpcProps,
  request: PresentationRequest,
  answer: (context: RulesetContext) => Promise<Result | undefined>,
): Promise<PresentationResponse<Result>> {
  return answerRequest(model, request, async (queriedModel) => {
    const ruleset = findRuleset(request.rulesetOrId);
    checkRules(ruleset);
    reportUpdates(queriedModel.db, ruleset.id);
    const { locale, unitSystem, separators } = request;
    const variables = getVariables(request, ruleset);
    return answer({ model: queriedModel, ruleset, variables, locale, unitSystem, separators });
  });
}

function findRuleset(rulesetOrId: PresentationRequest["rulesetOrId"]): Ruleset {
  const ruleset = typeof rulesetOrId === "object" ? rulesetOrId : knownRulesets.get(rulesetOrId ?? "");
  if (ruleset) return ruleset;
  throw new PresentationError(
    PresentationStatus.Error,
    rulesetOrId === undefined ? "The request has no ruleset" : `Unknown ruleset "${rulesetOrId}"`,
  );
}

/**
 * Returns the variables of a request. Of those with the same id the first counts: the request's, then the client's,
 * then the ruleset's own.
 */
function getVariables({ rulesetVariables = [], clientId = "" }: PresentationRequest, ruleset: Ruleset): VariableValues {
  const values = new Map<string, RulesetVariable["value"]>();
  for (const { id, value } of [
    ...rulesetVariables,
    ...getRulesetVariables(clientId, ruleset.id),
    ...(ruleset.vars ?? []),
  ])
    if (!values.has(id)) values.set(id, value);
  return values;
}
