import type { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { CheckBoxState, TreeNodeItem } from "./TreeNodeItem.ts";

/** What a node is made of. */
export interface TreeModelNodeInput {
  readonly id: string;
  readonly item: TreeNodeItem;
  readonly label: PropertyRecord;
  readonly description?: string;
  readonly isExpanded: boolean;
  readonly isLoading: boolean;
  readonly isSelected: boolean;
  /** Absent while it isn't known. */
  readonly numChildren?: number;
}

/** What a node knows while people edit its label. */
export interface TreeNodeEditing {
  readonly onCommit: (node: TreeModelNode, newValue: string) => void;
  readonly onCancel: () => void;
}

/** A loaded node. */
export interface TreeModelNode {
  readonly id: string;
  readonly parentId: string | undefined;
  /** 0 for the nodes at the top. */
  readonly depth: number;
  /** Whether its children are being loaded. */
  readonly isLoading?: boolean;
  /** Absent while it isn't known; 0 for a leaf. */
  readonly numChildren?: number;
  readonly description: string;
  readonly isExpanded: boolean;
  readonly isSelected: boolean;
  readonly isSelectionDisabled?: boolean;
  readonly label: PropertyRecord;
  readonly checkbox: { readonly state: CheckBoxState; readonly isDisabled: boolean; readonly isVisible: boolean };
  readonly item: TreeNodeItem;
  readonly editingInfo?: TreeNodeEditing;
}

/** What all nodes at the top are children of. It isn't shown. */
export interface TreeModelRootNode {
  readonly id: undefined;
  readonly depth: -1;
  readonly numChildren?: number;
}

/** Stands for a node that isn't loaded. */
export interface TreeModelNodePlaceholder {
  readonly childIndex: number;
  readonly depth: number;
  readonly parentId: string | undefined;
}

type Entry = TreeModelNode | TreeModelRootNode | TreeModelNodePlaceholder | undefined;

export const isTreeModelNode = (node: Entry): node is TreeModelNode =>
  node !== undefined && "id" in node && node.id !== undefined;
export const isTreeModelNodePlaceholder = (node: Entry): node is TreeModelNodePlaceholder =>
  node !== undefined && "childIndex" in node;
export const isTreeModelRootNode = (node: Entry): node is TreeModelRootNode =>
  node !== undefined && "id" in node && node.id === undefined;

/** The ids of a node's children by their positions. Those that aren't loaded are missing. */
export interface TreeNodeChildren extends Iterable<string | undefined> {
  readonly length: number;
  get(index: number): string | undefined;
  /** The loaded ones, each with its position. */
  iterateValues(): Iterable<[id: string, index: number]>;
}

/** The state of a tree, to be read. `TreeModelSource` has it changed. */
export interface TreeModel {
  getRootNode(): TreeModelRootNode;
  getNode(id: string): TreeModelNode | undefined;
  /** Returns a child by its position, a placeholder for one that isn't loaded. The nodes at the top have no parent id. */
  getNode(parentId: string | undefined, childIndex: number): TreeModelNode | TreeModelNodePlaceholder | undefined;
  /** Returns `undefined` until the parent has got children or their number. */
  getChildren(parentId: string | undefined): TreeNodeChildren | undefined;
  getChildOffset(parentId: string | undefined, childId: string): number | undefined;
  /** Visits the loaded nodes below a parent, each before its own children. */
  iterateTreeModelNodes(parentId?: string): Iterable<TreeModelNode>;
  /** Lists what is visible below a parent, with placeholders for what isn't loaded. */
  getVisibleDescendants(parentId: string | undefined): readonly (TreeModelNode | TreeModelNodePlaceholder)[];
}
