import { defer, finalize, from, map, type Observable, type ObservableInput, share } from "rxjs";
import type { TreeModelNode, TreeModelRootNode } from "#ui/tree/model/TreeModel.ts";
import type { TreeModelSource } from "#ui/tree/model/TreeModelSource.ts";
import type { TreeNodeItem } from "#ui/tree/model/TreeNodeItem.ts";
import { handleLoadedNodeHierarchy } from "./handleLoadedNodeHierarchy.ts";
import { LoadScheduler } from "./LoadScheduler.ts";
import { collectItems, type LoadedNodeHierarchy } from "./loadHierarchy.ts";

export interface TreeNodeLoadResult {
  /** All items that were loaded, those below others too. */
  readonly loadedNodes: readonly TreeNodeItem[];
}

/** Loads nodes into a tree. */
export interface TreeNodeLoader {
  readonly modelSource: TreeModelSource;
  /** Loads a child of a node, and what comes along with it, once somebody subscribes. Unsubscribing cancels that. */
  loadNode(parent: TreeModelNode | TreeModelRootNode, childIndex: number): Observable<TreeNodeLoadResult>;
}

/** How many levels are loaded at the same time. */
const maxLoads = 3;

/** Puts the nodes that subclasses load into the model. Loads nothing twice at the same time. */
export abstract class AbstractTreeNodeLoader implements TreeNodeLoader {
  readonly modelSource: TreeModelSource;
  private readonly scheduler = new LoadScheduler(maxLoads);
  /** What is being loaded. */
  private readonly loads = new Map<string, Observable<TreeNodeLoadResult>>();

  constructor(modelSource: TreeModelSource) {
    this.modelSource = modelSource;
  }

  loadNode(parent: TreeModelNode | TreeModelRootNode, childIndex: number): Observable<TreeNodeLoadResult> {
    return defer(() => {
      const key = JSON.stringify([parent.id, this.getFirstIndex(childIndex)]);
      const known = this.loads.get(key);
      if (known) return known;
      this.setLoading(parent.id, true);
      const loading = this.scheduler.schedule(defer(() => from(this.load(parent, childIndex))));
      const result = loading.pipe(
        map((loaded) => {
          this.updateModel(loaded);
          return { loadedNodes: collectItems(loaded.hierarchyItems) };
        }),
        finalize(() => {
          this.loads.delete(key);
          // After a failure, and when nobody waits any more.
          this.setLoading(parent.id, false);
        }),
        share(),
      );
      this.loads.set(key, result);
      return result;
    });
  }

  /** Marks a node whose children aren't known yet. */
  private setLoading(nodeId: string | undefined, isLoading: boolean): void {
    const known = nodeId === undefined ? undefined : this.modelSource.getModel().getNode(nodeId);
    if (!known || known.numChildren !== undefined || known.isLoading === isLoading) return;
    this.modelSource.modifyModel((model) => {
      const node = model.getNode(known.id);
      if (node) node.isLoading = isLoading;
    });
  }

  /** Emits what was loaded once. */
  protected abstract load(
    parent: TreeModelNode | TreeModelRootNode,
    childIndex: number,
  ): ObservableInput<LoadedNodeHierarchy>;

  /** The first of the children that are loaded together with this one. */
  protected getFirstIndex(childIndex: number): number {
    return childIndex;
  }

  protected updateModel(loaded: LoadedNodeHierarchy): void {
    handleLoadedNodeHierarchy(this.modelSource, loaded);
  }
}
