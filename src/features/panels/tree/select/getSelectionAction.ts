/** How people select: nothing, one node, each by a click of its own, or with Ctrl and Shift. */
export type SelectionMode = "none" | "single" | "multiple" | "extended";

export type SelectionChangeType = "add" | "remove" | "replace";

/**
 * Returns what choosing a node does to the selection; "range" selects all from the last chosen node to this one, and
 * `undefined` leaves the selection as it is.
 */
export function getSelectionAction(
  mode: SelectionMode,
  isSelected: boolean,
  { shiftKey, ctrlKey, metaKey }: Pick<KeyboardEvent, "shiftKey" | "ctrlKey" | "metaKey">,
): SelectionChangeType | "range" | undefined {
  const toggle = isSelected ? "remove" : "add";
  switch (mode) {
    case "none":
      return undefined;
    case "single":
      return isSelected ? "remove" : "replace";
    case "multiple":
      return toggle;
    case "extended":
      if (shiftKey) return "range";
      return ctrlKey || metaKey ? toggle : "replace";
  }
}
