import type { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";

export type HierarchyLevelSizeLimit = number | "unbounded";

/** How the level below a node is read. */
export interface HierarchyLevelOptions {
  readonly instanceFilter?: GenericInstanceFilter;
  /** How many nodes the level may have; as many as the model access allows unless this says otherwise. */
  readonly hierarchyLimit?: HierarchyLevelSizeLimit;
}

interface LevelOwner extends HierarchyLevelOptions {
  /** Whether the level below is being read. */
  readonly isLoading?: boolean;
}

/** What the root nodes lie below. It isn't shown. */
export interface TreeModelRootNode extends LevelOwner {
  readonly id?: undefined;
  readonly nodeData?: undefined;
}

export interface TreeModelHierarchyNode extends LevelOwner {
  /** Stays the same when the tree is read again. */
  readonly id: string;
  readonly parentId: string | undefined;
  readonly label: string;
  readonly children: boolean;
  readonly nodeData: HierarchyNode;
  readonly isExpanded?: boolean;
}

interface InfoNode {
  readonly id: string;
  readonly parentId: string | undefined;
}

/** Stands in place of the nodes of a level that has none to show, and says why. */
export type TreeModelInfoNode =
  | (InfoNode & { readonly type: "ResultSetTooLarge"; readonly resultSetSizeLimit: number })
  | (InfoNode & { readonly type: "NoFilterMatches" })
  | (InfoNode & { readonly type: "Unknown" | "Timeout"; readonly message: string });

export type TreeModelNode = TreeModelHierarchyNode | TreeModelInfoNode;

export function isTreeModelHierarchyNode(node: TreeModelNode | undefined): node is TreeModelHierarchyNode {
  return node !== undefined && !("type" in node);
}

/** The nodes that a tree has loaded. Nodes never change: a changed one is replaced by another object. */
export class TreeModel {
  private root: TreeModelRootNode = {};
  private readonly idToNode = new Map<string, TreeModelNode>();
  /** The ids of the nodes of each level that was loaded, by those of their parents. */
  private readonly parentChildMap = new Map<string | undefined, readonly string[]>();

  get rootNode(): TreeModelRootNode {
    return this.root;
  }

  getNode(id: string): TreeModelNode | undefined {
    return this.idToNode.get(id);
  }

  /** Returns the root node without an id, and nothing for a node that has no level below. */
  getLevelOwner(id: string | undefined): TreeModelRootNode | TreeModelHierarchyNode | undefined {
    if (id === undefined) return this.root;
    const node = this.idToNode.get(id);
    return isTreeModelHierarchyNode(node) ? node : undefined;
  }

  /** The nodes below a node, or the root nodes; `undefined` while they aren't loaded. */
  getChildren(parentId: string | undefined): readonly TreeModelNode[] | undefined {
    return this.parentChildMap.get(parentId)?.flatMap((id) => this.idToNode.get(id) ?? []);
  }

  /** Changes a node, or the root node. */
  update(id: string | undefined, changes: Partial<Omit<TreeModelHierarchyNode, "id" | "nodeData">>): void {
    const owner = this.getLevelOwner(id);
    if (!owner) return;
    if (owner.id === undefined) this.root = { ...owner, ...changes };
    else this.idToNode.set(owner.id, { ...owner, ...changes });
  }

  setChildren(parentId: string | undefined, nodes: readonly TreeModelNode[]): void {
    for (const node of nodes) this.idToNode.set(node.id, node);
    this.parentChildMap.set(
      parentId,
      nodes.map(({ id }) => id),
    );
  }

  /** Forgets all below a node, or all nodes. */
  removeSubTree(parentId: string | undefined): void {
    const ids = this.parentChildMap.get(parentId) ?? [];
    this.parentChildMap.delete(parentId);
    for (const id of ids) {
      this.removeSubTree(id);
      this.idToNode.delete(id);
    }
  }

  isBelow(id: string | undefined, ancestorId: string | undefined): boolean {
    for (let next = id; next !== undefined; next = this.idToNode.get(next)?.parentId)
      if (next === ancestorId) return true;
    return ancestorId === undefined;
  }
}
