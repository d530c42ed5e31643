import { lastValueFrom, Observable } from "rxjs";
import type { PresentationTreeDataProvider } from "#features/presentation/tree/PresentationTreeDataProvider.ts";
import {
  isFilterablePresentationTreeNodeItem,
  withActiveFilter,
} from "#features/presentation/tree/PresentationTreeNodeItem.ts";
import { PagedTreeNodeLoader } from "#ui/tree/load/PagedTreeNodeLoader.ts";
import { isTreeModelNode, isTreeModelNodePlaceholder, type TreeModel } from "#ui/tree/model/TreeModel.ts";
import { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import { computeVisibleNodes, type VisibleTreeNodes } from "#ui/tree/model/visibleNodes.ts";
import type { RenderedRowsRange } from "#ui/tree/rows/useRowWindow.ts";

/** A node that people have opened. */
export interface ExpandedNode {
  readonly id: string;
  readonly parentId?: string | undefined;
  /** Its place among its siblings. */
  readonly index: number;
  readonly expandedChildren: readonly ExpandedNode[];
}

/** The rows that people see, both ends included. */
export type RenderedItemsRange = Pick<RenderedRowsRange, "visibleStartIndex" | "visibleStopIndex">;

/** Lists the nodes that are open below a parent. */
export function collectExpandedNodes(parentId: string | undefined, treeModel: TreeModel): ExpandedNode[] {
  return Array.from(treeModel.getChildren(parentId)?.iterateValues() ?? []).flatMap(([id, index]) =>
    treeModel.getNode(id)?.isExpanded
      ? [{ id, parentId, index, expandedChildren: collectExpandedNodes(id, treeModel) }]
      : [],
  );
}

/** Returns the rows that people will see. In a tree that has become shorter, these are its last ones. */
export function getVisibleRange(
  { visibleStartIndex, visibleStopIndex }: RenderedItemsRange,
  visibleNodes: Pick<VisibleTreeNodes, "getNumNodes">,
): { readonly start: number; readonly end: number } {
  const count = visibleNodes.getNumNodes();
  if (visibleStopIndex < count) return { start: visibleStartIndex, end: visibleStopIndex };
  const end = count - 1;
  return { start: Math.max(end - (visibleStopIndex - visibleStartIndex), 0), end: Math.max(end, 0) };
}

/**
 * Loads a tree again by another provider. Emits it once it is as people have left the old one: with the same nodes open, and
 * with all that they see. Unsubscribing ends the work.
 */
export function reloadTree(
  treeModel: TreeModel,
  dataProvider: PresentationTreeDataProvider,
  pageSize: number,
  itemsRange?: RenderedItemsRange,
): Observable<TreeModelSource> {
  return new Observable((subscriber) => {
    const reload = new Reload(treeModel, dataProvider, pageSize, () => !subscriber.closed);
    reload.run(itemsRange).then(
      (modelSource) => {
        subscriber.next(modelSource);
        subscriber.complete();
      },
      (error: unknown) => subscriber.error(error),
    );
  });
}

class Reload {
  private readonly before: TreeModel;
  private readonly modelSource = new TreeModelSource();
  private readonly nodeLoader: PagedTreeNodeLoader<PresentationTreeDataProvider>;
  private readonly isWanted: () => boolean;

  constructor(
    before: TreeModel,
    dataProvider: PresentationTreeDataProvider,
    pageSize: number,
    isWanted: () => boolean,
  ) {
    this.before = before;
    this.nodeLoader = new PagedTreeNodeLoader(dataProvider, this.modelSource, pageSize);
    this.isWanted = isWanted;
  }

  async run(itemsRange: RenderedItemsRange | undefined): Promise<TreeModelSource> {
    await this.loadLevel(undefined, collectExpandedNodes(undefined, this.before));
    if (itemsRange) await this.loadVisible(itemsRange);
    return this.modelSource;
  }

  private get model(): TreeModel {
    return this.modelSource.getModel();
  }

  /** Loads the first children of a node, and opens those that were open. */
  private async loadLevel(parentId: string | undefined, expanded: readonly ExpandedNode[]): Promise<void> {
    await this.loadChild(parentId, 0);
    this.restoreNodes(parentId);
    for (const { id, index, expandedChildren } of expanded) {
      if (!(await this.findChild(parentId, id, index))) continue;
      this.modelSource.modifyModel((model) => {
        const node = model.getNode(id);
        if (node) node.isExpanded = true;
      });
      await this.loadLevel(id, expandedChildren);
    }
  }

  /** Nodes that are open at first may have been closed by people, and levels filtered. */
  private restoreNodes(parentId: string | undefined): void {
    this.modelSource.modifyModel((model) => {
      for (const [id] of this.model.getChildren(parentId)?.iterateValues() ?? []) {
        const node = model.getNode(id);
        const before = this.before.getNode(id);
        if (!node || !before) continue;
        if (!before.isExpanded) node.isExpanded = false;
        const active = isFilterablePresentationTreeNodeItem(before.item) && before.item.filtering.active;
        if (!active) continue;
        node.item = withActiveFilter(node.item, active);
        model.clearChildren(id);
      }
    });
  }

  /** Looks where a node was, then on the pages beside that: others may have come or gone before it. */
  private async findChild(parentId: string | undefined, id: string, index: number): Promise<boolean> {
    const { pageSize } = this.nodeLoader;
    for (const offset of [0, -pageSize, pageSize]) {
      if (this.model.getNode(id)) break;
      await this.loadChild(parentId, index + offset);
    }
    return this.model.getNode(id)?.parentId === parentId;
  }

  private async loadChild(parentId: string | undefined, index: number): Promise<void> {
    const parent = parentId === undefined ? this.model.getRootNode() : this.model.getNode(parentId);
    const count = parent?.numChildren;
    if (!this.isWanted() || !parent || index < 0 || (count !== undefined && index >= count)) return;
    if (count !== undefined && isTreeModelNode(this.model.getNode(parentId, index))) return;
    await lastValueFrom(this.nodeLoader.loadNode(parent, index), { defaultValue: undefined });
  }

  private async loadVisible(itemsRange: RenderedItemsRange): Promise<void> {
    const { start, end } = getVisibleRange(itemsRange, computeVisibleNodes(this.model));
    for (let index = start; index <= end && this.isWanted(); index++) {
      const node = computeVisibleNodes(this.model).getAtIndex(index);
      if (isTreeModelNodePlaceholder(node)) await this.loadChild(node.parentId, node.childIndex);
    }
  }
}
