import { presentationTexts } from "#features/presentation/presentationTexts.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { getFrameworkState, updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";

/** The scopes that every model has a use for. */
const scopeIds = ["element", "assembly", "top-assembly", "category", "model"] as const;

/** Lets people choose what a pick in a view selects, unless an app offers scopes of its own. */
export function offerSelectionScopes(): void {
  if (getFrameworkState().sessionState.availableSelectionScopes.length > 0) return;
  const scopes = scopeIds.map((id) => ({ id, label: presentationTexts.translate(`selectionScope.${id}`) }));
  updateFrameworkState(SessionStateActionId.SetAvailableSelectionScopes, scopes);
}
