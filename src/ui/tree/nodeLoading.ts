import { useEffect, useRef } from "react";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import type { TreeNodeLoader } from "./load/AbstractTreeNodeLoader.ts";
import { isTreeModelNodePlaceholder, type TreeModelNode, type TreeModelNodePlaceholder } from "./model/TreeModel.ts";
import type { VisibleTreeNodes } from "./model/visibleNodes.ts";

/** Milliseconds that a placeholder has to be in view before its node is loaded: not while people scroll past it. */
const loadDelay = 50;

/** Loads the node that a placeholder represents, unless that goes out of view before. */
export function useNodeLoading(
  node: TreeModelNode | TreeModelNodePlaceholder,
  visibleNodes: VisibleTreeNodes,
  nodeLoader: TreeNodeLoader,
): void {
  const latest = useRef({ node, visibleNodes });
  latest.current = { node, visibleNodes };
  useEffect(() => {
    let stop = () => {};
    const load = () => {
      const { node, visibleNodes } = latest.current;
      if (!isTreeModelNodePlaceholder(node)) return;
      const model = visibleNodes.getModel();
      const parent = node.parentId === undefined ? model.getRootNode() : model.getNode(node.parentId);
      if (!parent) return;
      const loading = nodeLoader.loadNode(parent, node.childIndex).subscribe({ error: UnexpectedErrors.handle });
      stop = () => loading.unsubscribe();
    };
    const timer = setTimeout(load, loadDelay);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [nodeLoader]);
}

/** Loads the nodes at the top. Returns whether they are still to be counted. */
export function useRootNodeLoader(visibleNodes: VisibleTreeNodes, nodeLoader: TreeNodeLoader): boolean {
  const isUncounted = visibleNodes.getNumRootNodes() === undefined;
  useEffect(() => {
    if (!isUncounted) return;
    const root = nodeLoader.modelSource.getModel().getRootNode();
    const loading = nodeLoader.loadNode(root, 0).subscribe({ error: UnexpectedErrors.handle });
    return () => loading.unsubscribe();
  }, [isUncounted, nodeLoader]);
  return isUncounted;
}
