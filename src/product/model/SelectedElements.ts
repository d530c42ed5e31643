/*
 * Keeps the selection of an open model at hand for the page. Each change in the unified selection
 * storage replaces `current`, hands the new keys to the shared editable properties and then raises
 * `onChanged`. Above the limit only a count is known, without keys. All of it ends when the
 * connection closes.
 */
import type { FrontendToBackendMethods } from "#common/host/FrontendToBackendMethods.ts";
import { QoEvent } from "#core/events/QoEvent.ts";
import { createElementAccess, type ElementAccess } from "#features/panels/properties/ElementAccess.ts";
import { listSelected } from "#features/panels/properties/MultiElementPropertyGrid.tsx";
import type { InstanceKey } from "#features/presentation/keys/Key.ts";
import { KeySet } from "#features/presentation/keys/KeySet.ts";
import { initUnifiedSelectionFromStorage } from "#features/presentation/properties/followSelection.ts";
import { DEFAULT_REQUESTED_CONTENT_INSTANCES_LIMIT } from "#features/presentation/properties/usePropertyDataProviderWithUnifiedSelection.ts";
import { getUnifiedSelectionStorage } from "#features/presentation/selection/unifiedSelection.ts";
import { stripToolGraphics } from "#features/presentation/selection/viewFeatures.ts";
import type { BriefcaseConnection } from "#frontend/connection/BriefcaseConnection.ts";
import { reportFailure } from "#product/logging/reportFailure.ts";
import type { IPropertyDataProvider } from "#ui/property/grid/PropertyData.ts";
import { EditableProperties } from "./EditableProperties.ts";

/** Properties of more elements than this aren't read. */
export const maxElementsWithProperties = DEFAULT_REQUESTED_CONTENT_INSTANCES_LIMIT;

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

/**
 * Replaced as a whole and not altered, so comparing references is enough to notice a change.
 */
interface CurrentSelection {
  readonly count: number;
  /** `undefined` for more elements than people can look through. */
  readonly instanceKeys?: readonly InstanceKey[] | undefined;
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
      // A number stands for a selection known only by its size. Keys are first rid of the graphics
      // of tools, so the count below covers what remains.
      const selection = typeof selected === "number" ? selected : stripToolGraphics(varnix, selected);
      if (typeof selection === "number") current = { count: selection };
      else {
        // Keys and `current` are both set before the event is raised, so that listeners who read
        // either find the new selection.
        properties.keys = selection;
        current = { count: selection.size, instanceKeys: listSelected(selection) };
      }
      onChanged.raiseEvent();
    },
  });
  // Following stops before the properties are disposed of, so no later change of the selection can
  // set keys on them.
  varnix.onClose.addOnce(() => {
    stopFollowing();
    properties[Symbol.dispose]();
  });
  return {
    properties,
    access: createElementAccess(varnix, (key) => {
      // Each single element gets properties of its own. Setting its key on the shared ones would
      // replace what is shown for the whole selection.
      const single = new EditableProperties(varnix, updateElements);
      single.keys = new KeySet(key);
      return single;
    }),
    onChanged,
    // A getter, because `current` is reassigned with each change; a plain field would stay at the
    // count of 0 from the start.
    get current() {
      return current;
    },
  };
}
