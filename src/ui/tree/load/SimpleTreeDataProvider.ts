import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import type { PageOptions, TreePagedDataProvider } from "./TreeDataProvider.ts";

/** The children of each node by its id; those at the top by `undefined`. */
export type SimpleTreeDataProviderHierarchy = ReadonlyMap<string | undefined, readonly TreeNodeItem[]>;

/** Provides nodes that are all at hand. */
export class SimpleTreeDataProvider implements TreePagedDataProvider {
  private readonly hierarchy: SimpleTreeDataProviderHierarchy;

  constructor(hierarchy: SimpleTreeDataProviderHierarchy) {
    this.hierarchy = hierarchy;
  }

  getNodesByParentId(parentId: string | undefined, { start = 0, size }: PageOptions = {}): TreeNodeItem[] {
    const items = this.hierarchy.get(parentId) ?? [];
    return items.slice(start, size ? start + size : undefined);
  }

  async getNodes(parent?: TreeNodeItem, page?: PageOptions): Promise<TreeNodeItem[]> {
    return this.getNodesByParentId(parent?.id, page);
  }

  async getNodesCount(parent?: TreeNodeItem): Promise<number> {
    return this.hierarchy.get(parent?.id)?.length ?? 0;
  }
}
