/*
 * Turns a request for one child into a request for the whole page around it, sent to a data source
 * that hides whether the provider is an array or loads asynchronously.
 */
import type { Observable } from "rxjs";
import type { TreeModelNode, TreeModelRootNode } from "#ui/tree/model/TreeModel.ts";
import type { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { AbstractTreeNodeLoader } from "./AbstractTreeNodeLoader.ts";
import { type LoadedNodeHierarchy, requestLoadedHierarchy } from "./loadHierarchy.ts";
import { createTreeDataSource, type TreeDataProvider, type TreeDataSource } from "./TreeDataProvider.ts";

/** Loads children page by page. */
export class PagedTreeNodeLoader<T extends TreeDataProvider = TreeDataProvider> extends AbstractTreeNodeLoader {
  readonly dataProvider: T;
  readonly pageSize: number;
  private readonly dataSource: TreeDataSource;

  constructor(dataProvider: T, modelSource: TreeModelSource, pageSize = 100) {
    super(modelSource);
    this.dataProvider = dataProvider;
    this.pageSize = pageSize;
    this.dataSource = createTreeDataSource(dataProvider);
  }

  protected override getFirstIndex(childIndex: number): number {
    // With pages of 100, child 250 gives 250 - 50 = 200, so each index from 200 to 299 leads to
    // the same page.
    return childIndex - (childIndex % this.pageSize);
  }

  protected override load(
    parent: TreeModelNode | TreeModelRootNode,
    childIndex: number,
  ): Observable<LoadedNodeHierarchy> {
    const item = parent.id === undefined ? undefined : parent.item;
    // The count is asked for only while the parent has none, which spares later pages a second
    // call to a provider that loads.
    const isUncounted = parent.numChildren === undefined;
    return requestLoadedHierarchy(item, this.dataSource, this.getFirstIndex(childIndex), this.pageSize, isUncounted);
  }
}
