/*
 * Translates changes of a connection's selection set into what the selection storage takes: one
 * function gives the kind of change, the other the ids that go with it. Both switch over the same
 * event types and have no default, so a new type needs a case in each.
 */
import { CompactIdSet } from "#core/ids/CompactIdSet.ts";
import {
  type SelectableIds,
  type SelectionSetEvent,
  SelectionSetEventType,
  toChangedSets,
} from "#frontend/connection/SelectionSet.ts";
import type { StorageSelectionChangeEventArgs } from "./SelectionStorage.ts";

export function getUnifiedSelectionChangeType(
  type: SelectionSetEventType,
): StorageSelectionChangeEventArgs["changeType"] {
  switch (type) {
    case SelectionSetEventType.Add:
      return "add";
    case SelectionSetEventType.Remove:
      return "remove";
    case SelectionSetEventType.Replace:
      return "replace";
    case SelectionSetEventType.Clear:
      return "clear";
  }
}

/** The ids that a change of the selection set brings to the storage. A replacement brings all that is selected now. */
export function getSelectionSetChangeIds(event: SelectionSetEvent): SelectableIds {
  switch (event.type) {
    case SelectionSetEventType.Add:
      return toChangedSets(event.additions);
    case SelectionSetEventType.Remove:
      return toChangedSets(event.removals);
    case SelectionSetEventType.Replace: {
      // Read from the set and not from the event, so the result is right only while the event is
      // being handled. A later call would return whatever is selected by then.
      const { elements, models, subcategories } = event.set.active;
      // The sets go on changing.
      return {
        elements: CompactIdSet.copy(elements),
        models: CompactIdSet.copy(models),
        subcategories: CompactIdSet.copy(subcategories),
      };
    }
    case SelectionSetEventType.Clear:
      return {};
  }
}
