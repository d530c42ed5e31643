import type { Id64String } from "#core/ids/Id64.ts";
import { HierarchyNode } from "#features/panels/hierarchy/HierarchyNode.ts";
import type { HierarchyProvider } from "#features/panels/hierarchy/HierarchyProvider.ts";
import type { GenericInstanceFilter } from "#features/presentation/filter/GenericInstanceFilter.ts";
import { readTreeLevel, type TreeLevel } from "./readTreeLevel.ts";
import {
  type HierarchyLevelOptions,
  type HierarchyLevelSizeLimit,
  isTreeModelHierarchyNode,
  TreeModel,
  type TreeModelHierarchyNode,
  type TreeModelNode,
  type TreeModelRootNode,
} from "./TreeModel.ts";

export type TreeLoadType = "initial-load" | "hierarchy-level-load" | "reload";

/** What a tree tells of its loading. */
export interface TreeLoadListener {
  /** Called with the time in milliseconds; `Number.MAX_SAFE_INTEGER` when there was no answer in time. */
  onLoad?(type: TreeLoadType, duration: number): void;
  onHierarchyLimitExceeded?(args: {
    readonly parentId: string | undefined;
    readonly filter: GenericInstanceFilter | undefined;
    readonly limit: number;
  }): void;
  onHierarchyLoadError?(args: {
    readonly parentId: string | undefined;
    readonly type: "timeout" | "unknown";
    readonly error: unknown;
  }): void;
}

export interface ReloadTreeOptions {
  /** The node whose level is read again; the whole tree without it. */
  readonly parentNodeId?: string;
  /**
   * Nodes that are open stay so, and the tree is shown as it was until all is read. "discard" closes them, "reset" also
   * empties the tree first and reads from the model what was kept.
   */
  readonly state?: "keep" | "discard" | "reset";
}

interface LoadOptions {
  readonly type: TreeLoadType;
  readonly ignoreCache?: boolean;
  readonly isStateKept?: boolean;
}

/** Changes the state of a tree, and reads the levels that people reach. */
export class TreeActions {
  model = new TreeModel();
  private readonly onModelChanged: (model: TreeModel) => void;
  private readonly listener: TreeLoadListener;
  private provider: HierarchyProvider | undefined;
  private isFirstLoad = true;
  /** The latest load of each level. Others are out of date. */
  private readonly loads = new Map<string | undefined, object>();

  /** `onModelChanged` mostly gets the same object again. */
  constructor(onModelChanged: (model: TreeModel) => void, listener: TreeLoadListener = {}) {
    this.onModelChanged = onModelChanged;
    this.listener = listener;
  }

  /** Sets the provider that reads levels from now on. */
  setHierarchyProvider(provider: HierarchyProvider | undefined): void {
    this.provider = provider;
    this.loads.clear();
  }

  /** Goes on with the nodes of a tree that was there before. */
  setModel(model: TreeModel): void {
    this.model = model;
    this.onModelChanged(model);
  }

  /** Forgets all nodes. */
  clear(): void {
    if (!this.model.getChildren(undefined)) return;
    this.model.removeSubTree(undefined);
    this.onModelChanged(this.model);
  }

  /** Opens or closes a node. Resolves when its children are there. */
  async expandNode(nodeId: string, isExpanded: boolean): Promise<void> {
    const node = this.model.getLevelOwner(nodeId);
    if (node?.id === undefined || Boolean(node.isExpanded) === isExpanded) return;
    this.model.update(nodeId, { isExpanded });
    const children = this.model.getChildren(nodeId);
    // What has failed is tried again.
    const hasFailed = children?.some((child) => "message" in child) ?? false;
    if (isExpanded && (!children || hasFailed) && !this.loads.has(nodeId))
      return this.load(nodeId, { type: "hierarchy-level-load", ignoreCache: hasFailed });
    this.onModelChanged(this.model);
  }

  /** Changes how many nodes the level below a node may have; below the root without an id. */
  setHierarchyLimit(nodeId: string | undefined, hierarchyLimit: HierarchyLevelSizeLimit | undefined): Promise<void> {
    return this.changeLevel(nodeId, { hierarchyLimit });
  }

  /** Leaves only some instances in the level below a node, and opens it. Without a filter, all are there again. */
  async setInstanceFilter(
    nodeId: string | undefined,
    instanceFilter: GenericInstanceFilter | undefined,
  ): Promise<void> {
    const owner = this.model.getLevelOwner(nodeId);
    if (!owner || owner.instanceFilter === instanceFilter) return;
    if (owner.id === undefined || instanceFilter || owner.isExpanded)
      return this.changeLevel(nodeId, { instanceFilter, ...(owner.id !== undefined && { isExpanded: true }) });
    // It is read when people open the node.
    this.loads.delete(nodeId);
    this.model.update(nodeId, { instanceFilter, isLoading: false });
    this.model.removeSubTree(nodeId);
    this.onModelChanged(this.model);
  }

  reloadTree({ parentNodeId, state = "keep" }: ReloadTreeOptions = {}): Promise<void> {
    if (state === "reset") this.model.removeSubTree(parentNodeId);
    const type = this.isFirstLoad ? "initial-load" : "reload";
    return this.load(parentNodeId, { type, ignoreCache: state === "reset", isStateKept: state === "keep" });
  }

  /**
   * Opens all that lies on the way to a node, given by the ids of an instance in each node from the root on. Steps that the
   * tree doesn't show are passed over. Returns the id of the node; `undefined` when it isn't in the tree.
   */
  async revealNode(path: readonly Id64String[]): Promise<string | undefined> {
    let reached: string | undefined;
    let isFound = false;
    for (const instanceId of path) {
      let next = await this.findChild(reached, instanceId);
      isFound = next !== undefined;
      while (next && isGroup(next)) {
        reached = next.id;
        next = await this.findChild(reached, instanceId);
      }
      reached = next?.id ?? reached;
    }
    return isFound ? reached : undefined;
  }

  /** Returns the node whose level people see below another one: groups divide the level of a node further up. */
  getLevelParent(nodeId: string | undefined): TreeModelHierarchyNode | undefined {
    let owner = this.model.getLevelOwner(nodeId);
    while (owner?.id !== undefined && isGroup(owner)) owner = this.model.getLevelOwner(owner.parentId);
    return owner?.id === undefined ? undefined : owner;
  }

  private async findChild(
    parentId: string | undefined,
    instanceId: Id64String,
  ): Promise<TreeModelHierarchyNode | undefined> {
    if (parentId !== undefined) await this.expandNode(parentId, true);
    return this.model
      .getChildren(parentId)
      ?.filter(isTreeModelHierarchyNode)
      .find(({ nodeData }) => hasInstance(nodeData, instanceId));
  }

  private async changeLevel(
    nodeId: string | undefined,
    changes: HierarchyLevelOptions & { readonly isExpanded?: boolean },
  ): Promise<void> {
    if (!this.model.getLevelOwner(nodeId)) return;
    this.model.update(nodeId, changes);
    await this.load(nodeId, { type: "hierarchy-level-load", isStateKept: true });
  }

  /** Reads the level below a node, and those of all nodes in it that are open. They show together. */
  private async load(parentId: string | undefined, options: LoadOptions): Promise<void> {
    const { model, provider } = this;
    const parent = model.getLevelOwner(parentId);
    if (!parent || !provider) return;
    for (const id of this.loads.keys()) if (model.isBelow(id, parentId)) this.loads.delete(id);
    const load = {};
    this.loads.set(parentId, load);
    model.update(parentId, { isLoading: true });
    this.onModelChanged(model);

    const start = performance.now();
    const levels = await this.readLevels(provider, parent, this.getLevelOptions(parent), options);
    if (this.loads.get(parentId) !== load) return;
    this.loads.delete(parentId);
    this.isFirstLoad = false;
    this.tell(levels, options.type, performance.now() - start);
    this.replaceLevels(parentId, levels, options.isStateKept ?? false);
  }

  private async readLevels(
    provider: HierarchyProvider,
    parent: TreeModelRootNode | TreeModelHierarchyNode,
    levelOptions: HierarchyLevelOptions,
    options: LoadOptions,
  ): Promise<TreeLevel[]> {
    const { ignoreCache = false, isStateKept } = options;
    const level = await readTreeLevel({ provider, parent, options: levelOptions, ignoreCache });
    const open = level.nodes.filter(
      (node) => isTreeModelHierarchyNode(node) && this.isOpen(node, isStateKept),
    ) as TreeModelHierarchyNode[];
    const below = await Promise.all(
      open.map((node) => {
        const own = isStateKept ? (this.model.getLevelOwner(node.id) ?? node) : node;
        return this.readLevels(provider, node, isGroup(node) ? levelOptions : own, options);
      }),
    );
    return [level, ...below.flat()];
  }

  private replaceLevels(parentId: string | undefined, levels: readonly TreeLevel[], isStateKept: boolean): void {
    const { model } = this;
    // People may have opened and closed nodes meanwhile.
    const nodesOf = levels.map(({ nodes }) => nodes.map((node) => this.restore(node, isStateKept)));
    model.removeSubTree(parentId);
    for (const [index, level] of levels.entries()) model.setChildren(level.parentId, nodesOf[index]);
    model.update(parentId, { isLoading: false });
    const missing = nodesOf
      .flat()
      .filter((node) => "isExpanded" in node && node.isExpanded && !model.getChildren(node.id));
    this.onModelChanged(model);
    for (const { id } of missing) void this.load(id, { type: "hierarchy-level-load" });
  }

  private restore(node: TreeModelNode, isStateKept: boolean): TreeModelNode {
    if (!isTreeModelHierarchyNode(node)) return node;
    const before = isStateKept ? this.model.getLevelOwner(node.id) : undefined;
    const { instanceFilter, hierarchyLimit } = before ?? {};
    return { ...node, instanceFilter, hierarchyLimit, isExpanded: this.isOpen(node, isStateKept) };
  }

  private isOpen(node: TreeModelHierarchyNode, isStateKept = false): boolean {
    const before = isStateKept ? this.model.getNode(node.id) : undefined;
    const isExpanded = isTreeModelHierarchyNode(before) ? before.isExpanded : node.nodeData.autoExpand;
    return node.children && Boolean(isExpanded);
  }

  /** Groups have those of the node whose level they divide. */
  private getLevelOptions(parent: TreeModelRootNode | TreeModelHierarchyNode): HierarchyLevelOptions {
    return parent.id === undefined ? parent : (this.getLevelParent(parent.id) ?? this.model.rootNode);
  }

  private tell(levels: readonly TreeLevel[], type: TreeLoadType, duration: number): void {
    const { listener, model } = this;
    const hasTimedOut = levels.some(({ nodes: [first] }) => first && "type" in first && first.type === "Timeout");
    listener.onLoad?.(type, hasTimedOut ? Number.MAX_SAFE_INTEGER : duration);
    for (const { parentId, nodes, error } of levels) {
      const [node] = nodes;
      if (error === undefined || isTreeModelHierarchyNode(node)) continue;
      if (node.type === "ResultSetTooLarge") {
        const filter = model.getLevelOwner(parentId)?.instanceFilter;
        listener.onHierarchyLimitExceeded?.({ parentId, filter, limit: node.resultSetSizeLimit });
      } else
        listener.onHierarchyLoadError?.({ parentId, type: node.type === "Timeout" ? "timeout" : "unknown", error });
    }
  }
}

function hasInstance(node: HierarchyNode, instanceId: Id64String): boolean {
  const keys = HierarchyNode.isGroupingNode(node)
    ? node.groupedInstanceKeys
    : HierarchyNode.isInstancesNode(node)
      ? node.key.instanceKeys
      : [];
  return keys.some(({ id }) => id === instanceId);
}

function isGroup({ nodeData }: TreeModelHierarchyNode): boolean {
  return HierarchyNode.isGroupingNode(nodeData);
}
