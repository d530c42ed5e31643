import { concatMap, from, map, type Observable, of, toArray } from "rxjs";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import type { TreeDataSource } from "./TreeDataProvider.ts";

/** A loaded item, with its children if they were loaded along with it. */
export interface LoadedNodeHierarchyItem {
  readonly item: TreeNodeItem;
  readonly children?: readonly LoadedNodeHierarchyItem[];
  readonly numChildren?: number;
}

/** A page of children. */
export interface LoadedNodeHierarchy {
  /** Absent for the nodes at the top. */
  readonly parentId?: string;
  /** Where the first item stands among the children. */
  readonly offset: number;
  readonly hierarchyItems: readonly LoadedNodeHierarchyItem[];
  /** The number of all children, if it was asked for. */
  readonly numChildren?: number;
}

/** Loads a page of children, and with it the first page below each one that is open at first. */
export function requestLoadedHierarchy(
  parentItem: TreeNodeItem | undefined,
  dataSource: TreeDataSource,
  start: number,
  take: number,
  requestNumChildren: boolean,
): Observable<LoadedNodeHierarchy> {
  const page = dataSource.requestItems(parentItem, start, take, requestNumChildren);
  return page.pipe(
    concatMap(({ loadedItems, numChildren }) =>
      loadHierarchy(loadedItems, dataSource, take).pipe(
        map((hierarchyItems) => ({ parentId: parentItem?.id, offset: start, hierarchyItems, numChildren })),
      ),
    ),
  );
}

/** Loads what stands below items that are open at first. */
export function loadHierarchy(
  rootItems: readonly TreeNodeItem[],
  dataSource: TreeDataSource,
  take: number,
): Observable<LoadedNodeHierarchyItem[]> {
  return from(rootItems).pipe(
    concatMap((item) => {
      if (!item.autoExpand || item.children) return of(toHierarchyItem(item));
      return requestLoadedHierarchy(item, dataSource, 0, take, true).pipe(
        map(({ hierarchyItems, numChildren }) => ({ item, children: hierarchyItems, numChildren })),
      );
    }),
    toArray(),
  );
}

function toHierarchyItem(item: TreeNodeItem): LoadedNodeHierarchyItem {
  if (!item.children) return { item };
  return { item, children: item.children.map(toHierarchyItem), numChildren: item.children.length };
}

/** Lists the items, each before those below it. */
export function collectItems(hierarchyItems: readonly LoadedNodeHierarchyItem[]): TreeNodeItem[] {
  return hierarchyItems.flatMap(({ item, children }) => [item, ...collectItems(children ?? [])]);
}
