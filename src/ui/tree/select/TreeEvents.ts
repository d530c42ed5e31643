import type { Observable } from "rxjs";
import type { CheckBoxState, TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";

export interface SelectionChange {
  readonly selectedNodeItems: readonly TreeNodeItem[];
  readonly deselectedNodeItems: readonly TreeNodeItem[];
}

export interface CheckboxStateChange {
  readonly nodeItem: TreeNodeItem;
  readonly newState: CheckBoxState;
}

export interface TreeNodeEventArgs {
  readonly nodeId: string;
}

export interface TreeSelectionModificationEventArgs {
  /** Goes on while nodes of a range are being loaded, or the pointer is dragged. Unsubscribing stops the loading. */
  readonly modifications: Observable<SelectionChange>;
}

export interface TreeSelectionReplacementEventArgs {
  /** What is to be selected alone: the first list replaces the selection, the others are added. */
  readonly replacements: Observable<{ readonly selectedNodeItems: readonly TreeNodeItem[] }>;
}

export interface TreeCheckboxStateChangeEventArgs {
  /** Goes on while selected nodes are being loaded, since they get the same state. */
  readonly stateChanges: Observable<readonly CheckboxStateChange[]>;
}

/** What people do to a tree. Nothing changes unless the owner changes it. */
export interface TreeEvents {
  onNodeExpanded?(args: TreeNodeEventArgs): void;
  onNodeCollapsed?(args: TreeNodeEventArgs): void;
  onSelectionModified?(args: TreeSelectionModificationEventArgs): void;
  onSelectionReplaced?(args: TreeSelectionReplacementEventArgs): void;
  onCheckboxStateChanged?(args: TreeCheckboxStateChangeEventArgs): void;
  onNodeDoubleClick?(args: TreeNodeEventArgs): void;
  /** Raised when a node that is selected already is clicked. */
  onDelayedNodeClick?(args: TreeNodeEventArgs): void;
  /** Raised by the key that edits a label. */
  onNodeEditorActivated?(args: TreeNodeEventArgs): void;
}
