import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { registerTxnListeners } from "#features/presentation/access/registerTxnListeners.ts";
import { initUnifiedSelectionFromStorage } from "#features/presentation/properties/followSelection.ts";
import { stripTransientElementKeys } from "#features/presentation/requests/PresentationManager.ts";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import { EditableProperties } from "./EditableProperties.ts";

/** Of more elements, properties aren't read: they would take long, and most differ. */
export const maxElementsWithProperties = 5000;

/** What people have selected in a model, in any part of the page. */
export interface SelectedElements<Properties extends IPropertyDataProvider = IPropertyDataProvider> {
  /** Another object after each change. */
  readonly current: { readonly count: number };
  readonly onChanged: Pick<QoEvent, "addListener">;
  /** What is known of them. */
  readonly properties: Properties;
}

/** Follows the selection of a model as long as it is open. */
export function followSelectedElements(
  varnix: BriefcaseConnection,
  updateElements: FrontendToBackendMethods["updateElements"],
): SelectedElements<EditableProperties> {
  const properties = new EditableProperties(varnix, updateElements);
  const onChanged = new QoEvent();
  let current = { count: 0 };
  const stopFollowing = initUnifiedSelectionFromStorage({
    varnix,
    selectionStorage: getUnifiedSelectionStorage(),
    limit: maxElementsWithProperties,
    onError: reportFailure,
    onSelectionChanged: (selected) => {
      const selection = typeof selected === "number" ? selected : stripTransientElementKeys(selected);
      if (typeof selection !== "number") properties.keys = selection;
      current = { count: typeof selection === "number" ? selection : selection.size };
      onChanged.raiseEvent();
    },
  });
  const stopWatching = registerTxnListeners(varnix.txns, () =>
    properties.invalidateCache({ descriptor: true, content: true }),
  );
  varnix.onClose.addOnce(() => {
    stopFollowing();
    stopWatching();
    properties[Symbol.dispose]();
  });
  return {
    properties,
    onChanged,
    get current() {
      return current;
    },
  };
}
