import { defer, type Observable, of } from "rxjs";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";

/** Which of the nodes in a level are wanted. Without a size, or with 0, all from `start` on. */
export interface PageOptions {
  readonly start?: number;
  readonly size?: number;
}

/** Loads the nodes of a tree, level by level. Without a parent, those at the top. */
export interface TreePagedDataProvider {
  getNodesCount(parent?: TreeNodeItem): Promise<number>;
  getNodes(parent?: TreeNodeItem, page?: PageOptions): Promise<readonly TreeNodeItem[]>;
}

/** The nodes at the top with all below them, or what loads them. */
export type TreeDataProvider = readonly TreeNodeItem[] | TreePagedDataProvider;

export interface LoadedItems {
  /** The number of all children, if it was asked for. */
  readonly numChildren?: number;
  readonly loadedItems: readonly TreeNodeItem[];
}

/** What a loader asks for items. */
export interface TreeDataSource {
  requestItems(
    parentItem: TreeNodeItem | undefined,
    start: number,
    take: number,
    requestNumChildren: boolean,
  ): Observable<LoadedItems>;
}

const isList = (provider: TreeDataProvider): provider is readonly TreeNodeItem[] => Array.isArray(provider);

export function createTreeDataSource(provider: TreeDataProvider): TreeDataSource {
  if (isList(provider)) {
    return {
      requestItems: (parentItem, start, take) => {
        const items = (parentItem ? parentItem.children : provider) ?? [];
        return of({ numChildren: items.length, loadedItems: items.slice(start, start + take) });
      },
    };
  }
  return {
    requestItems: (parentItem, start, take, requestNumChildren) =>
      defer(async () => {
        const [numChildren, loadedItems] = await Promise.all([
          requestNumChildren ? provider.getNodesCount(parentItem) : undefined,
          provider.getNodes(parentItem, { start, size: take }),
        ]);
        return { numChildren, loadedItems };
      }),
  };
}
