import type { Id64Arg } from "#core/ids/Id64.ts";
import { createEntoSqlQueryExecutor } from "#features/presentation/access/EntoSqlQueryExecutor.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { getFrameworkState, updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { computeSelectedClasses } from "./computeSelection.ts";
import { mapPresentationFrontendSelectionScopeToUnifiedSelectionScope } from "./SelectionScope.ts";

/** Knows the scopes, which say what a pick selects: the element itself, its assembly or something else around it. */
export class SelectionScopesManager {
  /** The id of the scope that people have chosen in the status bar. */
  get activeScope(): string {
    const { activeSelectionScope = "element" } = getFrameworkState().sessionState;
    return activeSelectionScope;
  }

  set activeScope(id: string) {
    updateFrameworkState(SessionStateActionId.SetSelectionScope, id);
  }

  /** The scopes that people can choose from. */
  getSelectionScopes(): readonly { readonly id: string; readonly label?: string }[] {
    return getFrameworkState().sessionState.availableSelectionScopes;
  }

  /** Finds what a pick of elements selects in a scope, for changing the selection. */
  async computeSelection(varnix: VarnixConnection, elementIds: Id64Arg, scopeId = this.activeScope): Promise<KeySet> {
    const scope = mapPresentationFrontendSelectionScopeToUnifiedSelectionScope(scopeId);
    const queryExecutor = createEntoSqlQueryExecutor(varnix);
    const keys = new KeySet();
    for await (const { className, ids } of computeSelectedClasses({ queryExecutor, elementIds, scope }))
      keys.addIds(className, ids);
    return keys;
  }
}
