import { isTreeModelHierarchyNode, type TreeModel, type TreeModelNode } from "./TreeModel.ts";

export interface TreeRow {
  readonly node: TreeModelNode;
  /** 0 for root nodes. */
  readonly depth: number;
}

/** Lists the nodes that people see, from top to bottom; `undefined` while the root nodes aren't loaded. */
export function listTreeRows(model: TreeModel): readonly TreeRow[] | undefined {
  const rootNodes = model.getChildren(undefined);
  if (!rootNodes) return undefined;
  const rows: TreeRow[] = [];
  const add = (nodes: readonly TreeModelNode[], depth: number) => {
    for (const node of nodes) {
      rows.push({ node, depth });
      if (isTreeModelHierarchyNode(node) && node.isExpanded) add(model.getChildren(node.id) ?? [], depth + 1);
    }
  };
  add(rootNodes, 0);
  return rows;
}
