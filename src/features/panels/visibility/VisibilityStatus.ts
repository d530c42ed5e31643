import { TreeWidget, type TreeWidgetTextKey } from "#features/panels/treeWidgetTexts.ts";

export type Visibility = "visible" | "hidden" | "partial";

/** Whether a view shows what a node represents. */
export interface VisibilityStatus {
  readonly state: Visibility;
  /** Whether people can't change it. */
  readonly isDisabled?: boolean;
  readonly tooltip?: string;
}

/** `reason` says more than the state does. */
export function createVisibilityStatus(state: Visibility, reason?: TreeWidgetTextKey): VisibilityStatus {
  return { state, tooltip: createTooltip(state, reason) };
}

/** The status of a node whose eye people can't change. */
export function createDisabledVisibilityStatus(reason?: TreeWidgetTextKey): VisibilityStatus {
  return { state: "hidden", isDisabled: true, tooltip: createTooltip("disabled", reason) };
}

function createTooltip(status: Visibility | "disabled", reason: TreeWidgetTextKey | undefined): string {
  const text = TreeWidget.translate(`visibilityTooltips.status.${status}`);
  return reason === undefined ? text : `${text}: ${TreeWidget.translate(reason)}`;
}

/** Joins what is known of several things; "empty" when there are none. It stops reading once the result is certain. */
export function mergeVisibilities(states: Iterable<Visibility>): Visibility | "empty" {
  let merged: Visibility | "empty" = "empty";
  for (const state of states) {
    if (merged === "empty") merged = state;
    if (state !== merged || state === "partial") return "partial";
  }
  return merged;
}
