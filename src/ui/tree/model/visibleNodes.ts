import type { TreeModel, TreeModelNode, TreeModelNodePlaceholder, TreeModelRootNode } from "./TreeModel.ts";

type VisibleNode = TreeModelNode | TreeModelNodePlaceholder;

/** What a tree shows, from top to bottom, as it was when it was listed. */
export interface VisibleTreeNodes extends Iterable<VisibleNode> {
  getModel(): TreeModel;
  getNumNodes(): number;
  /** Absent until the nodes at the top have been counted. */
  getNumRootNodes(): number | undefined;
  getAtIndex(index: number): VisibleNode | undefined;
  /** Returns -1 for a node that isn't visible. */
  getIndexOfNode(nodeId: string): number;
}

/** Lists what a tree shows: the nodes whose parents are all open, and placeholders for those that aren't loaded. */
export function computeVisibleNodes(model: TreeModel): VisibleTreeNodes {
  const root = model.getRootNode();
  const nodes = model.getVisibleDescendants(undefined);
  const { numChildren } = root;
  return {
    getModel: () => model,
    getNumNodes: () => nodes.length,
    getNumRootNodes: () => numChildren,
    getAtIndex: (index) => nodes[index],
    getIndexOfNode: (nodeId) => nodes.findIndex((node) => "id" in node && node.id === nodeId),
    [Symbol.iterator]: () => nodes.values(),
  };
}

/** Adds what is visible below a parent to `result`. */
export function getVisibleDescendants(
  model: TreeModel,
  parent: TreeModelNode | TreeModelRootNode,
  result: VisibleNode[] = [],
): VisibleNode[] {
  for (const node of model.getVisibleDescendants(parent.id)) result.push(node);
  return result;
}
