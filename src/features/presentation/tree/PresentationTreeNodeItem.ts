import type { Descriptor } from "#features/presentation/content/Descriptor.ts";
import type { PresentationInstanceFilterInfo } from "#features/presentation/filter/PresentationInstanceFilter.ts";
import type { NodeKey } from "#features/presentation/keys/Key.ts";
import { PropertyRecord } from "#frontend/property/PropertyRecord.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";

/** How the level below a node is filtered. */
export interface HierarchyLevelFiltering {
  /** How the instances of the level look, or what finds that out. */
  readonly descriptor: Descriptor | (() => Promise<Descriptor>);
  /** Filters of the levels above that hold for this one too: it lies in a group of theirs. */
  readonly ancestorFilters: readonly PresentationInstanceFilterInfo[];
  /** What people have chosen for this level. */
  readonly active?: PresentationInstanceFilterInfo | undefined;
}

/** A node of the rules engine in a tree. */
export interface PresentationTreeNodeItem extends TreeNodeItem {
  readonly key: NodeKey;
  /** Absent when the level below can't be filtered. */
  readonly filtering?: HierarchyLevelFiltering;
}

export interface FilterablePresentationTreeNodeItem extends PresentationTreeNodeItem {
  readonly filtering: HierarchyLevelFiltering;
}

export function isPresentationTreeNodeItem(item: TreeNodeItem): item is PresentationTreeNodeItem {
  return "key" in item;
}

export function isFilterablePresentationTreeNodeItem(item: TreeNodeItem): item is FilterablePresentationTreeNodeItem {
  return isPresentationTreeNodeItem(item) && item.filtering !== undefined;
}

/** Returns the item with another filter for the level below it, or without one. Items that can't be filtered stay as they are. */
export function withActiveFilter(item: TreeNodeItem, info: PresentationInstanceFilterInfo | undefined): TreeNodeItem {
  if (!isFilterablePresentationTreeNodeItem(item)) return item;
  const { active: _, ...filtering } = item.filtering;
  const changed: FilterablePresentationTreeNodeItem = {
    ...item,
    filtering: info ? { ...filtering, active: info } : filtering,
  };
  return changed;
}

/** Why a message stands in place of nodes. */
export const InfoTreeNodeItemType = { Unset: 0, ResultSetTooLarge: 1, NoChildren: 2 } as const;
export type InfoTreeNodeItemType = (typeof InfoTreeNodeItemType)[keyof typeof InfoTreeNodeItemType];

/** A message in place of nodes. */
export interface PresentationInfoTreeNodeItem extends TreeNodeItem {
  readonly message: string;
  readonly type: InfoTreeNodeItemType;
}

export function createInfoNode(
  parentItem: TreeNodeItem | undefined,
  message: string,
  type: InfoTreeNodeItemType = InfoTreeNodeItemType.Unset,
): PresentationInfoTreeNodeItem {
  return {
    id: parentItem ? `${parentItem.id}/info-node` : `/info-node/${message}`,
    ...(parentItem && { parentId: parentItem.id }),
    label: PropertyRecord.fromString(message),
    message,
    isSelectionDisabled: true,
    type,
  };
}
