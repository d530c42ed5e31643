import { SparseArray } from "./SparseArray.ts";
import type {
  TreeModel,
  TreeModelNode,
  TreeModelNodeInput,
  TreeModelNodePlaceholder,
  TreeModelRootNode,
} from "./TreeModel.ts";
import { CheckBoxState } from "./TreeNodeItem.ts";

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** A node that may be changed: what is shown of it, not where it stands. */
export interface MutableTreeModelNode extends Omit<Mutable<TreeModelNode>, "checkbox"> {
  readonly id: string;
  readonly parentId: string | undefined;
  readonly depth: number;
  checkbox: Mutable<TreeModelNode["checkbox"]>;
}

interface MutableRootNode extends TreeModelRootNode {
  numChildren?: number;
}

/** The nodes of a tree, which all its versions share. */
interface Store {
  readonly root: MutableRootNode;
  readonly nodes: Map<string, Mutable<MutableTreeModelNode>>;
  /** By the id of the parent; `undefined` for the top. */
  readonly children: Map<string | undefined, SparseArray>;
  /** Where a child was found last. */
  readonly offsets: Map<string, number>;
  /** During a change: the nodes that have got a copy of their own, which may be written to. */
  copied: Set<string> | undefined;
}

/**
 * The state of a tree: its loaded nodes, and for each parent a list of children that may be longer than what is loaded.
 * It is changed in place, which takes no longer in a large tree than in a small one.
 */
export class MutableTreeModel implements TreeModel {
  private readonly store: Store;

  /** Creates an empty model, or the next version of one. Versions share their nodes: only the last one may be used. */
  constructor(previous?: MutableTreeModel) {
    this.store = previous?.store ?? {
      root: { id: undefined, depth: -1 },
      nodes: new Map(),
      children: new Map(),
      offsets: new Map(),
      copied: undefined,
    };
  }

  static createTreeModelNode(
    parent: TreeModelNode | TreeModelRootNode,
    { id, item, label, description, isExpanded, isLoading, isSelected, numChildren }: TreeModelNodeInput,
  ): MutableTreeModelNode {
    return {
      id,
      parentId: parent.id,
      depth: parent.depth + 1,
      isLoading,
      numChildren,
      description: description ?? "",
      isExpanded,
      isSelected,
      isSelectionDisabled: item.isSelectionDisabled,
      label,
      checkbox: {
        state: item.checkBoxState ?? CheckBoxState.Off,
        isDisabled: item.isCheckboxDisabled === true,
        isVisible: item.isCheckboxVisible === true,
      },
      item,
      editingInfo: undefined,
    };
  }

  /**
   * Changes the tree. Each node that the callback asks for is replaced by a copy, so that whoever holds the one before
   * notices the change.
   */
  change(callback: (model: MutableTreeModel) => void): void {
    this.store.copied = new Set();
    try {
      callback(this);
    } finally {
      this.store.copied = undefined;
    }
  }

  getRootNode(): TreeModelRootNode {
    return this.store.root;
  }

  getNode(id: string): MutableTreeModelNode | undefined;
  getNode(
    parentId: string | undefined,
    childIndex: number,
  ): MutableTreeModelNode | TreeModelNodePlaceholder | undefined;
  getNode(id: string | undefined, childIndex?: number): MutableTreeModelNode | TreeModelNodePlaceholder | undefined {
    if (childIndex === undefined) return id === undefined ? undefined : this.getOwnNode(id);
    const childId = this.store.children.get(id)?.get(childIndex);
    const child = childId === undefined ? undefined : this.getOwnNode(childId);
    if (child) return child;
    const parent = this.findParent(id);
    return parent && { childIndex, depth: parent.depth + 1, parentId: id };
  }

  private getOwnNode(id: string): Mutable<MutableTreeModelNode> | undefined {
    const { nodes, copied } = this.store;
    const node = nodes.get(id);
    if (!node || !copied || copied.has(id)) return node;
    const copy = { ...node, checkbox: { ...node.checkbox } };
    nodes.set(id, copy);
    copied.add(id);
    return copy;
  }

  private findParent(id: string | undefined): MutableRootNode | Mutable<MutableTreeModelNode> | undefined {
    return id === undefined ? this.store.root : this.getOwnNode(id);
  }

  getChildren(parentId: string | undefined): SparseArray | undefined {
    return this.store.children.get(parentId);
  }

  getChildOffset(parentId: string | undefined, childId: string): number | undefined {
    const { children, offsets } = this.store;
    const offset = children.get(parentId)?.indexOf(childId, offsets.get(childId)) ?? -1;
    if (offset < 0) return undefined;
    offsets.set(childId, offset);
    return offset;
  }

  /** Puts new nodes at the positions from `offset` on, in place of those that stand there. */
  setChildren(parentId: string | undefined, inputs: readonly TreeModelNodeInput[], offset: number): void {
    const parent = this.findParent(parentId);
    if (!parent) return;
    const children = this.getOrCreateChildren(parentId);
    for (const [i, input] of inputs.entries()) {
      this.removeAt(children, offset + i);
      this.takeOut(input.id);
      this.store.nodes.set(input.id, MutableTreeModel.createTreeModelNode(parent, input));
      this.store.copied?.add(input.id);
      this.store.offsets.set(input.id, offset + i);
      children.set(offset + i, input.id);
    }
    parent.numChildren = children.length;
  }

  /** Puts a new node between its siblings. */
  insertChild(parentId: string | undefined, input: TreeModelNodeInput, offset: number): void {
    const parent = this.findParent(parentId);
    if (!parent) return;
    const children = this.getOrCreateChildren(parentId);
    this.takeOut(input.id);
    this.store.nodes.set(input.id, MutableTreeModel.createTreeModelNode(parent, input));
    this.store.copied?.add(input.id);
    children.insert(offset, input.id);
    parent.numChildren = children.length;
  }

  /** Says how many children there are. Loaded ones behind that number are removed. */
  setNumChildren(parentId: string | undefined, count: number): void {
    const parent = this.findParent(parentId);
    if (!parent) return;
    const children = this.getOrCreateChildren(parentId);
    for (let index = children.length - 1; index >= count; index--) this.removeAt(children, index);
    children.length = count;
    parent.numChildren = count;
  }

  /** Forgets the children and their number, so that they are loaded again. */
  clearChildren(parentId: string | undefined): void {
    const parent = this.findParent(parentId);
    if (!parent) return;
    this.removeChildren(parentId);
    parent.numChildren = undefined;
  }

  /** Returns whether the node has the new id now. It doesn't get one that another node has. */
  changeNodeId(currentId: string, newId: string): boolean {
    const { nodes, children, copied } = this.store;
    const node = this.getOwnNode(currentId);
    if (!node) return false;
    if (currentId === newId) return true;
    const offset = this.getChildOffset(node.parentId, currentId);
    if (offset === undefined || nodes.has(newId)) return false;
    children.get(node.parentId)?.set(offset, newId);
    nodes.delete(currentId);
    nodes.set(newId, node);
    copied?.add(newId);
    node.id = newId;
    const own = children.get(currentId);
    if (!own) return true;
    children.delete(currentId);
    children.set(newId, own);
    for (const [id] of own.iterateValues()) {
      const child = this.getOwnNode(id);
      if (child) child.parentId = newId;
    }
    return true;
  }

  *iterateTreeModelNodes(parentId?: string): Iterable<MutableTreeModelNode> {
    const levels = [this.store.children.get(parentId)?.iterateValues()[Symbol.iterator]()];
    while (levels.length > 0) {
      const next = levels.at(-1)?.next();
      if (!next || next.done) {
        levels.pop();
        continue;
      }
      const node = this.getOwnNode(next.value[0]);
      if (!node) continue;
      yield node;
      levels.push(this.store.children.get(node.id)?.iterateValues()[Symbol.iterator]());
    }
  }

  private getOrCreateChildren(parentId: string | undefined): SparseArray {
    const { children } = this.store;
    const known = children.get(parentId);
    if (known) return known;
    const created = new SparseArray();
    children.set(parentId, created);
    return created;
  }

  private removeAt(siblings: SparseArray, index: number): void {
    const id = siblings.get(index);
    if (id === undefined) return;
    siblings.set(index, undefined);
    this.forget(id);
  }

  /** Leaves an empty position where a node stands, since its id is about to be used elsewhere. */
  private takeOut(id: string): void {
    const node = this.store.nodes.get(id);
    if (!node) return;
    const offset = this.getChildOffset(node.parentId, id);
    if (offset !== undefined) this.store.children.get(node.parentId)?.set(offset, undefined);
    this.forget(id);
  }

  private forget(id: string): void {
    this.removeChildren(id);
    this.store.nodes.delete(id);
    this.store.offsets.delete(id);
    this.store.copied?.delete(id);
  }

  private removeChildren(parentId: string | undefined): void {
    const { children } = this.store;
    const pending = [parentId];
    while (pending.length > 0) {
      const id = pending.pop();
      const own = children.get(id);
      children.delete(id);
      for (const [childId] of own?.iterateValues() ?? []) {
        this.store.nodes.delete(childId);
        this.store.offsets.delete(childId);
        this.store.copied?.delete(childId);
        pending.push(childId);
      }
    }
  }
}

/** Copies what stands below a parent into another model, to the same place. */
export function cloneSubtree(source: TreeModel, target: MutableTreeModel, parentId?: string): void {
  const parent = parentId === undefined ? source.getRootNode() : source.getNode(parentId);
  if (parent?.numChildren === undefined) return;
  target.setNumChildren(parentId, parent.numChildren);
  for (const [id, offset] of source.getChildren(parentId)?.iterateValues() ?? []) {
    const node = source.getNode(id);
    if (!node) continue;
    target.setChildren(parentId, [{ ...node, isLoading: node.isLoading === true }], offset);
    cloneSubtree(source, target, id);
  }
}
