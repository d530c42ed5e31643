/*
 * Answers whether a tree node is selected and changes the selection, while the selection itself
 * stays in the SelectionStorage. Each node is first turned into selectables grouped by varnixKey,
 * because the storage is read and changed for one such key at a time. The hook listens for changes
 * at level 0 and then builds a new TreeSelection, so that consumers comparing by identity notice a
 * change that happened outside React state.
 */
import { useEffect, useMemo, useState } from "react";
import { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { VarnixInstanceKey } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { TreeModelHierarchyNode } from "#features/panels/tree/state/TreeModel.ts";
import { type Selectable, Selectables } from "#features/presentation/selection/Selectables.ts";
import type { SelectionStorage } from "#features/presentation/selection/SelectionStorage.ts";
import type { SelectionChangeType } from "./getSelectionAction.ts";

export interface TreeSelection {
  isNodeSelected(node: TreeModelHierarchyNode): boolean;
  selectNodes(nodes: readonly TreeModelHierarchyNode[], changeType: SelectionChangeType): void;
}

export interface UnifiedTreeSelectionProps {
  /** Names the tree as the source of its changes. */
  readonly sourceName: string;
  readonly selectionStorage: SelectionStorage;
  /** What a node represents that has no instances; nothing without this. */
  readonly createSelectableForGenericNode?: (node: TreeModelHierarchyNode) => Selectable;
  /** Says which nodes people can select; all without this. Keep it the same between renders. */
  readonly selectionPredicate?: (node: HierarchyNode) => boolean;
}

/** Connects a tree with the selection that all parts of the page share. Returns a new object after each change. */
export function useUnifiedTreeSelection(props: UnifiedTreeSelectionProps): TreeSelection {
  const { sourceName, selectionStorage, createSelectableForGenericNode, selectionPredicate } = props;
  // Its content is never read. A new args object only serves as a changed dependency of the memo
  // below.
  const [change, setChange] = useState<object>();
  // Changes at other levels are ignored and cause no render here. What addListener returns becomes
  // the effect's cleanup, which React runs before listening to another storage.
  useEffect(
    () => selectionStorage.selectionChangeEvent.addListener((args) => args.level === 0 && setChange(args)),
    [selectionStorage],
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the storage has changed
  return useMemo(
    () => createTreeSelection({ sourceName, selectionStorage, createSelectableForGenericNode, selectionPredicate }),
    [sourceName, selectionStorage, createSelectableForGenericNode, selectionPredicate, change],
  );
}

function createTreeSelection({
  sourceName: source,
  selectionStorage,
  createSelectableForGenericNode,
  selectionPredicate = () => true,
}: UnifiedTreeSelectionProps): TreeSelection {
  const getSelectables = (node: TreeModelHierarchyNode) =>
    groupNodeSelectablesByVarnixKey(node, createSelectableForGenericNode);
  return {
    isNodeSelected(node) {
      // One match is enough: a node that stands for three instances counts as selected when one of
      // them is.
      for (const [varnixKey, selectables] of getSelectables(node)) {
        const selected = selectionStorage.getSelection({ varnixKey });
        if (selectables.some((selectable) => Selectables.has(selected, selectable))) return true;
      }
      return false;
    },
    selectNodes(nodes, changeType) {
      // Selectables of all nodes are collected before the storage is touched. With "replace"
      // called per node, the second node of a model would push out the first; this way two nodes
      // of one model end in a single call with both.
      const byModel = new Map<string, Selectable[]>();
      for (const node of nodes.filter(({ nodeData }) => selectionPredicate(nodeData)))
        for (const [varnixKey, selectables] of getSelectables(node)) {
          // The known array was built by getSelectables for an earlier node in this call, so
          // growing it doesn't alter the node's own keys.
          const known = byModel.get(varnixKey);
          if (known) known.push(...selectables);
          else byModel.set(varnixKey, selectables);
        }
      for (const [varnixKey, selectables] of byModel) {
        const selection = { source, varnixKey, selectables };
        if (changeType === "add") selectionStorage.addToSelection(selection);
        else if (changeType === "remove") selectionStorage.removeFromSelection(selection);
        else selectionStorage.replaceSelection(selection);
      }
    },
  };
}

/** Returns what a node represents in the selection of each model: its instances, or one selectable for all of a group. */
export function groupNodeSelectablesByVarnixKey(
  node: TreeModelHierarchyNode,
  createSelectableForGenericNode?: UnifiedTreeSelectionProps["createSelectableForGenericNode"],
): Map<string, Selectable[]> {
  const { id, nodeData } = node;
  if (HierarchyNode.isInstancesNode(nodeData)) return groupVarnixInstanceKeys(nodeData.key.instanceKeys);
  // Without the callback the Map constructor gets undefined and gives an empty map, so such a node
  // is never selected and adds nothing to a change.
  if (!HierarchyNode.isGroupingNode(nodeData))
    return new Map(createSelectableForGenericNode && [["", [createSelectableForGenericNode(node)]]]);
  // A group gives one selectable per model, not one per instance. Three grouped keys, two of model
  // x and one of y, become two entries with the same identifier, whose loadInstanceKeys yield two
  // keys and one.
  const groups = groupVarnixInstanceKeys(nodeData.groupedInstanceKeys);
  return new Map(
    Array.from(groups, ([varnixKey, keys]) => [
      varnixKey,
      [{ identifier: id, data: nodeData, loadInstanceKeys: () => iterate(keys) }],
    ]),
  );
}

export function groupVarnixInstanceKeys(keys: readonly VarnixInstanceKey[]): Map<string, VarnixInstanceKey[]> {
  // Keys that lack a varnixKey are gathered under one default entry instead of being dropped.
  return Map.groupBy(keys, ({ varnixKey = "" }) => varnixKey);
}

/**
 * Each call starts a fresh generator, so the keys of a group can be read more than once.
 */
async function* iterate<T>(items: readonly T[]): AsyncGenerator<T, void, undefined> {
  yield* items;
}
