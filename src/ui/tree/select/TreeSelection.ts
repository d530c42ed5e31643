export const SelectionMode = {
  None: 0,
  /** One node, or none at first. */
  Single: 1,
  /** As `Single`; a click on the selected node deselects it. */
  SingleAllowDeselect: 2,
  /** Each click adds a node or takes it away. */
  Multiple: 3,
  /** A click selects one node; Ctrl adds or takes away, Shift selects all up to a node. */
  Extended: 4,
} as const;
export type SelectionMode = (typeof SelectionMode)[keyof typeof SelectionMode];

/** All nodes from one to another, both included. Some may not be loaded yet. */
export interface RangeSelection {
  readonly from: string;
  readonly to: string;
}

/** Ids of nodes. */
export type TreeSelection = readonly string[] | RangeSelection;

export const isRangeSelection = (selection: TreeSelection): selection is RangeSelection => "from" in selection;

export interface TreeSelectionChange {
  readonly selectedNodes: TreeSelection;
  readonly deselectedNodes: readonly string[];
}
