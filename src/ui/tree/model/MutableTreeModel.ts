import type {
  TreeModel,
  TreeModelNode,
  TreeModelNodeInput,
  TreeModelNodePlaceholder,
  TreeModelRootNode,
  TreeNodeChildren,
} from "./TreeModel.ts";
import { CheckBoxState } from "./TreeNodeItem.ts";

type Mutable<T> = { -readonly [K in keyof T]: T[K] };

/** A node that may be changed: what is shown of it, not where it stands. */
export interface MutableTreeModelNode extends Omit<Mutable<TreeModelNode>, "id" | "parentId" | "depth" | "checkbox"> {
  readonly id: string;
  readonly parentId: string | undefined;
  readonly depth: number;
  checkbox: Mutable<TreeModelNode["checkbox"]>;
}

type VisibleNode = TreeModelNode | TreeModelNodePlaceholder;

interface ParentPlace {
  children?: ChildList;
  /** What is visible below it, as it was last listed. It goes with every change of that, and with it those further up. */
  visible?: readonly VisibleNode[];
}

interface NodePlace extends ParentPlace {
  node: Mutable<MutableTreeModelNode>;
  readonly parent: NodePlace | RootPlace;
  /** The last change in which the node was replaced. */
  change: number;
  /** Where it was found last among its siblings. */
  offset: number;
}

interface RootPlace extends ParentPlace {
  readonly node: Mutable<TreeModelRootNode>;
}

/** The nodes of a tree, which all its versions share. */
interface Store {
  readonly root: RootPlace;
  readonly places: Map<string, NodePlace>;
  /** Counts the changes. */
  change: number;
  isChanging: boolean;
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
      root: { node: { id: undefined, depth: -1 } },
      places: new Map(),
      change: 0,
      isChanging: false,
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
    this.store.change++;
    this.store.isChanging = true;
    try {
      callback(this);
    } finally {
      this.store.isChanging = false;
    }
  }

  getRootNode(): TreeModelRootNode {
    return this.store.root.node;
  }

  getNode(id: string): MutableTreeModelNode | undefined;
  getNode(
    parentId: string | undefined,
    childIndex: number,
  ): MutableTreeModelNode | TreeModelNodePlaceholder | undefined;
  getNode(id: string | undefined, childIndex?: number): MutableTreeModelNode | TreeModelNodePlaceholder | undefined {
    const place = this.findPlace(id);
    if (childIndex === undefined) return place && "change" in place ? this.getOwnNode(place) : undefined;
    const child = place?.children?.places[childIndex];
    if (child) return this.getOwnNode(child);
    return place && { childIndex, depth: place.node.depth + 1, parentId: id };
  }

  private findPlace(id: string | undefined): NodePlace | RootPlace | undefined {
    return id === undefined ? this.store.root : this.store.places.get(id);
  }

  /** Returns the node at a place, during a change one that may be written to. */
  private getOwnNode(place: NodePlace): Mutable<MutableTreeModelNode> {
    const { isChanging, change } = this.store;
    // Without a source, whoever asks for a node may write to it at any time.
    if (change === 0) forgetVisible(place.parent);
    if (isChanging && place.change !== change) {
      // Several times as fast as one literal with both.
      place.node = { ...place.node };
      place.node.checkbox = { ...place.node.checkbox };
      place.change = change;
      forgetVisible(place.parent);
    }
    return place.node;
  }

  private setCount(place: NodePlace | RootPlace, numChildren: number | undefined): void {
    const node = "change" in place ? this.getOwnNode(place) : place.node;
    node.numChildren = numChildren;
    forgetVisible(place);
  }

  getChildren(parentId: string | undefined): TreeNodeChildren | undefined {
    return this.findPlace(parentId)?.children;
  }

  getChildOffset(parentId: string | undefined, childId: string): number | undefined {
    const child = this.store.places.get(childId);
    const siblings = this.findPlace(parentId)?.children?.places;
    if (!child || !siblings) return undefined;
    if (siblings[child.offset] !== child) child.offset = siblings.indexOf(child);
    return child.offset < 0 ? undefined : child.offset;
  }

  /** Puts new nodes at the positions from `offset` on, in place of those that stand there. */
  setChildren(parentId: string | undefined, inputs: readonly TreeModelNodeInput[], offset: number): void {
    const parent = this.findPlace(parentId);
    if (!parent) return;
    parent.children ??= new ChildList();
    const siblings = parent.children.places;
    for (const [i, input] of inputs.entries()) {
      this.remove(siblings[offset + i]);
      siblings[offset + i] = this.createPlace(parent, input, offset + i);
    }
    this.setCount(parent, siblings.length);
  }

  /** Puts a new node between its siblings. */
  insertChild(parentId: string | undefined, input: TreeModelNodeInput, offset: number): void {
    const parent = this.findPlace(parentId);
    if (!parent) return;
    parent.children ??= new ChildList();
    const siblings = parent.children.places;
    const place = this.createPlace(parent, input, offset);
    if (offset < siblings.length) siblings.splice(offset, 0, place);
    else siblings[offset] = place;
    this.setCount(parent, siblings.length);
  }

  /** Says how many children there are. Loaded ones behind that number are removed. */
  setNumChildren(parentId: string | undefined, count: number): void {
    const parent = this.findPlace(parentId);
    if (!parent) return;
    parent.children ??= new ChildList();
    const siblings = parent.children.places;
    for (let index = count; index < siblings.length; index++) this.remove(siblings[index]);
    siblings.length = count;
    this.setCount(parent, count);
  }

  /** Forgets the children and their number, so that they are reloaded. */
  clearChildren(parentId: string | undefined): void {
    const parent = this.findPlace(parentId);
    if (!parent) return;
    for (const child of parent.children?.places ?? []) this.remove(child);
    parent.children = undefined;
    this.setCount(parent, undefined);
  }

  /** Returns whether the node has the new id now. It doesn't get one that another node has. */
  changeNodeId(currentId: string, newId: string): boolean {
    const { places } = this.store;
    const place = places.get(currentId);
    if (!place) return false;
    if (currentId === newId) return true;
    if (places.has(newId)) return false;
    places.delete(currentId);
    places.set(newId, place);
    this.getOwnNode(place).id = newId;
    for (const child of place.children?.places ?? []) if (child) this.getOwnNode(child).parentId = newId;
    return true;
  }

  *iterateTreeModelNodes(parentId?: string): Iterable<MutableTreeModelNode> {
    const levels = [{ places: this.findPlace(parentId)?.children?.places ?? [], next: 0 }];
    for (let level = levels.at(-1); level; level = levels.at(-1)) {
      if (level.next === level.places.length) {
        levels.pop();
        continue;
      }
      const place = level.places[level.next++];
      if (!place) continue;
      yield this.getOwnNode(place);
      if (place.children) levels.push({ places: place.children.places, next: 0 });
    }
  }

  getVisibleDescendants(parentId: string | undefined): readonly (TreeModelNode | TreeModelNodePlaceholder)[] {
    const parent = this.findPlace(parentId);
    return parent ? listVisible(parent) : [];
  }

  private createPlace(parent: NodePlace | RootPlace, input: TreeModelNodeInput, offset: number): NodePlace {
    const { places, change } = this.store;
    const before = places.get(input.id);
    if (before) {
      // An id is there once: its old position is empty now.
      const offsetBefore = this.getChildOffset(before.node.parentId, input.id);
      const siblings = before.parent.children?.places;
      if (siblings && offsetBefore !== undefined) siblings[offsetBefore] = undefined;
      forgetVisible(before.parent);
      this.remove(before);
    }
    const place = { node: MutableTreeModel.createTreeModelNode(parent.node, input), parent, change, offset };
    places.set(input.id, place);
    return place;
  }

  /** Forgets a node with all below it. */
  private remove(place: NodePlace | undefined): void {
    if (!place) return;
    this.store.places.delete(place.node.id);
    for (const child of place.children?.places ?? []) this.remove(child);
  }
}

class ChildList implements TreeNodeChildren {
  readonly places: (NodePlace | undefined)[] = [];

  get length(): number {
    return this.places.length;
  }

  get(index: number): string | undefined {
    return this.places[index]?.node.id;
  }

  *[Symbol.iterator](): Iterator<string | undefined> {
    for (const place of this.places) yield place?.node.id;
  }

  *iterateValues(): Iterable<[id: string, index: number]> {
    for (const [index, place] of this.places.entries()) if (place) yield [place.node.id, index];
  }
}

function listVisible(parent: NodePlace | RootPlace): readonly VisibleNode[] {
  if (parent.visible) return parent.visible;
  const { node, children } = parent;
  const visible: VisibleNode[] = [];
  const places = children?.places ?? [];
  for (let childIndex = 0; childIndex < places.length; childIndex++) {
    const child = places[childIndex];
    if (!child) {
      visible.push({ childIndex, depth: node.depth + 1, parentId: node.id });
      continue;
    }
    visible.push(child.node);
    if (!child.node.isExpanded || child.node.numChildren === undefined) continue;
    const below = listVisible(child);
    for (let i = 0; i < below.length; i++) visible.push(below[i]);
  }
  parent.visible = visible;
  return visible;
}

/**
 * Clears the lists of visible nodes of a parent and all its ancestors. Where a list is missing, those further up are
 * too.
 */
function forgetVisible(parent: NodePlace | RootPlace): void {
  let place: NodePlace | RootPlace | undefined = parent;
  while (place?.visible) {
    place.visible = undefined;
    place = "parent" in place ? place.parent : undefined;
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
