/*
 * Reads one level of a hierarchy from a provider and turns it into tree nodes that know their
 * parent's id. Failures while reading don't reject: they come back as a level with a single info
 * node plus the error, so a caller that reads several levels together keeps the others.
 */
import { DbQueryError } from "#common/query/DbQueryError.ts";
import { DbResponseStatus } from "#common/query/DbResponse.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { createHierarchyNodeId } from "#features/panels/hierarchy/HierarchyNodeKey.ts";
import type { HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import { RowsLimitExceededError } from "#features/panels/hierarchy/reading/RowsLimitExceededError.ts";
import type { HierarchyLevelOptions, TreeModelHierarchyNode, TreeModelNode, TreeModelRootNode } from "./TreeModel.ts";

export interface TreeLevelRequest {
  readonly provider: HierarchyProvider;
  readonly parent: TreeModelRootNode | TreeModelHierarchyNode;
  /**
   * Given apart from the parent, since TreeActions reads the level below a group with the options
   * of the node whose level the group divides.
   */
  readonly options: HierarchyLevelOptions;
  readonly ignoreCache: boolean;
}

export interface TreeLevel {
  readonly parentId: string | undefined;
  readonly nodes: readonly TreeModelNode[];
  /** Why there are no nodes. */
  readonly error?: unknown;
}

/** Reads a level as the nodes of a tree. What keeps it from being shown is a node too. */
export async function readTreeLevel({ provider, parent, options, ignoreCache }: TreeLevelRequest): Promise<TreeLevel> {
  const { id: parentId, nodeData: parentNode } = parent;
  const { instanceFilter, hierarchyLimit: hierarchyLevelSizeLimit } = options;
  // The id derives from the parent's, so info nodes of different levels don't collide in the
  // model: below "x" it is "x/info".
  const infoNode = { id: `${parentId ?? ""}/info`, parentId };
  try {
    const nodes: TreeModelNode[] = [];
    const level = provider.getNodes({ parentNode, instanceFilter, hierarchyLevelSizeLimit, ignoreCache });
    // The loop has to stay inside the try, as errors of an async iterable surface while it is
    // consumed. Nodes collected before a failure are dropped.
    for await (const nodeData of level) {
      const { label, children } = nodeData;
      nodes.push({ id: createHierarchyNodeId(nodeData), parentId, label, children, nodeData });
    }
    // An empty level without a filter stays empty. This info node comes without an error, so it
    // isn't reported as a failed load.
    if (nodes.length === 0 && instanceFilter) nodes.push({ ...infoNode, type: "NoFilterMatches" });
    return { parentId, nodes };
  } catch (error) {
    const node: TreeModelNode =
      error instanceof RowsLimitExceededError
        ? { ...infoNode, type: "ResultSetTooLarge", resultSetSizeLimit: error.limit }
        : {
            ...infoNode,
            type: isTimeout(error) ? "Timeout" : "Unknown",
            message: error instanceof Error ? error.message : CorvaneError.getErrorMessage(error),
          };
    return { parentId, nodes: [node], error };
  }
}

function isTimeout(error: unknown): boolean {
  // A DbQueryError with another status counts as "Unknown".
  return error instanceof DbQueryError && error.response.status === DbResponseStatus.Timeout;
}
