import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import { initUnifiedSelectionFromStorage } from "#features/presentation/properties/followSelection.ts";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import { EditableProperties } from "./EditableProperties.ts";

/** Of more elements, properties aren't read: they would take long, and most differ. */
export const maxElementsWithProperties = 5000;

/** Returns what is known of the elements that are selected in the whole page, as long as the model is open. */
export function createSelectedProperties(
  varnix: BriefcaseConnection,
  updateElements: FrontendToBackendMethods["updateElements"],
): EditableProperties {
  const provider = new EditableProperties(varnix, updateElements);
  provider.includeFieldsWithNoValues = false;
  const stopFollowing = initUnifiedSelectionFromStorage({
    varnix,
    selectionStorage: getUnifiedSelectionStorage(),
    limit: maxElementsWithProperties,
    onError: reportFailure,
    onSelectionChanged: (selection) => {
      if (typeof selection !== "number") provider.keys = selection;
    },
  });
  const stopWatching = registerTxnListeners(varnix.txns, () =>
    provider.invalidateCache({ descriptor: true, content: true }),
  );
  varnix.onClose.addOnce(() => {
    stopFollowing();
    stopWatching();
    provider[Symbol.dispose]();
  });
  return provider;
}
