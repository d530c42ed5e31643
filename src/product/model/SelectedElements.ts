import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { createElementAccess, type ElementAccess } from "#features/panels/properties/ElementAccess.ts";
import { type InstanceKey, Key } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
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
  readonly current: CurrentSelection;
  readonly onChanged: Pick<QoEvent, "addListener">;
  /** What is known of them. */
  readonly properties: Properties;
  /** Leads to single elements. */
  readonly access?: ElementAccess;
}

interface CurrentSelection {
  readonly count: number;
  /** Absent for more elements than have their properties read. */
  readonly instanceKeys?: readonly InstanceKey[];
}

/** Follows the selection of a model as long as it is open. */
export function followSelectedElements(
  varnix: BriefcaseConnection,
  updateElements: FrontendToBackendMethods["updateElements"],
): SelectedElements<EditableProperties> {
  const properties = new EditableProperties(varnix, updateElements);
  const onChanged = new QoEvent();
  let current: CurrentSelection = { count: 0 };
  const stopFollowing = initUnifiedSelectionFromStorage({
    varnix,
    selectionStorage: getUnifiedSelectionStorage(),
    limit: maxElementsWithProperties,
    onError: reportFailure,
    onSelectionChanged: (selected) => {
      const selection = typeof selected === "number" ? selected : stripTransientElementKeys(selected);
      if (typeof selection === "number") current = { count: selection };
      else {
        properties.keys = selection;
        current = { count: selection.size, instanceKeys: [...selection].filter(Key.isInstanceKey) };
      }
      onChanged.raiseEvent();
    },
  });
  varnix.onClose.addOnce(() => {
    stopFollowing();
    properties[Symbol.dispose]();
  });
  return {
    properties,
    access: createElementAccess(varnix, (key) => {
      const single = new EditableProperties(varnix, updateElements);
      single.keys = new KeySet(key);
      return single;
    }),
    onChanged,
    get current() {
      return current;
    },
  };
}
