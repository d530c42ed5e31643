/*
 * Merges a loaded page, with any deeper levels that came along, into the tree model. One model
 * change covers the whole page, and within it a recursive walk goes down level by level. Open
 * nodes that kept their position are updated, the others are built anew from their items.
 */
import type { MutableTreeModel } from "#ui/tree/model/MutableTreeModel.ts";
import type { TreeModelNodeInput } from "#ui/tree/model/TreeModel.ts";
import type { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import type { LoadedNodeHierarchy, LoadedNodeHierarchyItem } from "./loadHierarchy.ts";

/** Puts a loaded page into the model, unless its parent is gone by now. */
export function handleLoadedNodeHierarchy(
  modelSource: TreeModelSource,
  { parentId, hierarchyItems, offset, numChildren }: LoadedNodeHierarchy,
): void {
  if (parentId !== undefined && !modelSource.getModel().getNode(parentId)) return;
  modelSource.modifyModel((model) => {
    updateChildren(model, parentId, hierarchyItems, offset, numChildren);
    const parent = parentId === undefined ? undefined : model.getNode(parentId);
    // While the count is unknown, the parent stays marked as loading.
    if (parent?.isLoading && parent.numChildren !== undefined) parent.isLoading = false;
  });
}

/** Puts items below a parent. Nodes that are open and still where they were keep what stands below them. */
export function updateChildren(
  model: MutableTreeModel,
  parentId: string | undefined,
  hierarchyItems: readonly LoadedNodeHierarchyItem[],
  startIndex: number,
  numChildren?: number,
): void {
  // The count goes first because setting it creates the list of children checked next. A page
  // without a count is dropped if the parent has no list, as after `clearChildren`.
  if (numChildren !== undefined) model.setNumChildren(parentId, numChildren);
  if (!model.getChildren(parentId)) return;
  for (const [i, { item, children, numChildren: numOwnChildren }] of hierarchyItems.entries()) {
    const input = convertToTreeModelNodeInput(item);
    const existing = model.getNode(item.id);
    const isInPlace = model.getChildOffset(parentId, item.id) === startIndex + i;
    // `setChildren` would remove the node with all below it, so an open one is only updated. If it
    // has become a leaf, it is replaced and its old children go.
    if (existing?.isExpanded && isInPlace && input.numChildren !== 0) {
      existing.label = item.label;
      existing.description = item.description ?? "";
      existing.item = item;
    } else model.setChildren(parentId, [input], startIndex + i);
    if (children) updateChildren(model, item.id, children, 0, numOwnChildren);
  }
}

/**
 * An empty `children` array gives 0, a leaf; `hasChildren` alone gives `undefined`, a number still
 * to be loaded.
 */
export function convertToTreeModelNodeInput(item: TreeNodeItem): TreeModelNodeInput {
  const { id, label, description, autoExpand, children, hasChildren } = item;
  return {
    id,
    item,
    label,
    description,
    isExpanded: autoExpand === true,
    isLoading: false,
    isSelected: false,
    numChildren: children ? children.length : hasChildren ? undefined : 0,
  };
}
