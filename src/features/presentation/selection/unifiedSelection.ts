import { createVarnixKey } from "#features/presentation/access/createVarnixKey.ts";
import { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { findFeatureProperties } from "#frontend/maps/reality/findFeatureProperties.ts";
import { SessionStateActionId } from "#ui/stage/state/frameworkReducer.ts";
import { getFrameworkState, updateFrameworkState } from "#ui/stage/state/frameworkStore.ts";
import { Selectables } from "./Selectables.ts";
import { mapPresentationFrontendSelectionScopeToUnifiedSelectionScope, type SelectionScope } from "./SelectionScope.ts";
import { createStorage, type SelectionStorage } from "./SelectionStorage.ts";
import { TRANSIENT_ELEMENT_CLASSNAME } from "./transientElements.ts";
import { VarnixSelectionHandler } from "./VarnixSelectionHandler.ts";

let storage: SelectionStorage | undefined;

/** The selection that all parts of the page share. It forgets models that are closed. */
export function getUnifiedSelectionStorage(): SelectionStorage {
  if (storage) return storage;
  const created = createStorage();
  VarnixConnection.onClose.addListener((varnix) => created.clearStorage({ varnixKey: createVarnixKey(varnix) }));
  storage = created;
  return created;
}

/** What a pick in a view selects, as people have chosen it. */
export function getActiveSelectionScope(): SelectionScope {
  const { activeSelectionScope = "element" } = getFrameworkState().sessionState;
  return mapPresentationFrontendSelectionScopeToUnifiedSelectionScope(activeSelectionScope);
}

/** Says how many things people have selected: more than that may stand out in the views. */
function tellCount(varnix: VarnixConnection, selected: Selectables): void {
  if (getFrameworkState().sessionState.varnixConnection !== varnix) return;
  const transientIds = selected.instanceKeys.get(TRANSIENT_ELEMENT_CLASSNAME) ?? new Set();
  const toolGraphicsCount = [...transientIds].filter((id) => !findFeatureProperties(varnix, id)).length;
  updateFrameworkState(SessionStateActionId.SetNumItemsSelected, Selectables.size(selected) - toolGraphicsCount);
}

/** A handler that several parts of the page hold. */
interface SharedHandler {
  readonly handler: VarnixSelectionHandler;
  holderCount: number;
}

const handlers = new WeakMap<SelectionStorage, Map<VarnixConnection, SharedHandler>>();

export interface HeldSelectionHandler extends Disposable {
  readonly handler: VarnixSelectionHandler;
}

/**
 * Keeps the views of a model and the selection the same until the result is disposed of. All callers share one handler.
 */
export function holdSelectionHandler(
  varnix: VarnixConnection,
  selectionStorage = getUnifiedSelectionStorage(),
): HeldSelectionHandler {
  const ofStorage = handlers.get(selectionStorage) ?? new Map<VarnixConnection, SharedHandler>();
  handlers.set(selectionStorage, ofStorage);
  const shared = ofStorage.get(varnix) ?? {
    handler: new VarnixSelectionHandler({
      varnix,
      selectionStorage,
      getActiveScope: getActiveSelectionScope,
      onShown: (selected) => tellCount(varnix, selected),
    }),
    holderCount: 0,
  };
  ofStorage.set(varnix, shared);
  shared.holderCount++;
  let isHeld = true;
  return {
    handler: shared.handler,
    [Symbol.dispose]: () => {
      if (!isHeld) return;
      isHeld = false;
      if (--shared.holderCount > 0) return;
      ofStorage.delete(varnix);
      shared.handler[Symbol.dispose]();
    },
  };
}
