import { initUnifiedSelectionFromStorage } from "#features/presentation/properties/followSelection.ts";
import { PresentationPropertyDataProvider } from "#features/presentation/properties/PresentationPropertyDataProvider.ts";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";

/** Of more elements, properties aren't read: they would take long, and most differ. */
export const maxElementsWithProperties = 5000;

/** Returns what is known of the elements that are selected in the whole page, as long as the model is open. */
export function createSelectedProperties(varnix: VarnixConnection): PresentationPropertyDataProvider {
  const provider = new PresentationPropertyDataProvider({ varnix });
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
  varnix.onClose.addOnce(() => {
    stopFollowing();
    provider[Symbol.dispose]();
  });
  return provider;
}
