import { Range3d } from "#geometry/foundation/Range3d.ts";
import { orderBySpace } from "./orderBySpace.ts";

/** Nothing, one item, or several. */
export type FlexData<T> = T | readonly T[] | undefined;

/** Decides where a search in one tree goes on. */
export interface SingleTreeSearchHandler<AppData> {
  /** Whether to look into a node with this range. */
  isRangeActive(range: Range3d): boolean;
  processAppData(item: AppData): void;
  /** True when the search is over. */
  getIsAborted(): boolean;
}

/** Decides where a search for pairs of items goes on, one from each of two trees. */
export abstract class TwoTreeSearchHandler<AppData> {
  getIsAborted(): boolean {
    return false;
  }

  /** Whether distances are those seen from above. */
  getXYOnly(): boolean {
    return false;
  }

  abstract isRangePairActive(leftRange: Range3d, rightRange: Range3d): boolean;
  abstract processAppDataPair(leftItem: AppData, rightItem: AppData): void;
}

/** Leaves out what is farther apart than the best pair so far. */
export abstract class TwoTreeDistanceMinimizationSearchHandler<AppData> extends TwoTreeSearchHandler<AppData> {
  /** The smallest distance found so far. */
  abstract getCurrentDistance(): number;

  isRangePairActive(leftRange: Range3d, rightRange: Range3d): boolean {
    const distance = this.getXYOnly() ? leftRange.distanceToRangeXY(rightRange) : leftRange.distanceToRange(rightRange);
    return distance <= this.getCurrentDistance();
  }
}

/**
 * A tree of ranges with items at any of its nodes. The range of a node holds everything below it. To find boxes by their
 * numbers alone, `RangeTree` is faster.
 */
export class RangeTreeNode<AppData> {
  readonly range: Range3d;
  private readonly appData: FlexData<AppData>;
  private readonly children: FlexData<RangeTreeNode<AppData>>;
  /** Tells nodes apart while debugging. */
  readonly id: number;
  private static idCount = 0;

  /** Adopts everything without copying. */
  constructor(range: Range3d, appData?: FlexData<AppData>, children?: FlexData<RangeTreeNode<AppData>>) {
    this.range = range;
    this.appData = appData;
    this.children = children;
    this.id = RangeTreeNode.idCount++;
  }

  /**
   * A tree with the items at its leaves, so that those which are close together share a leaf. `undefined` without items.
   * @param ranges of the items
   * @param maxPerNode how many items or children a node has at most
   */
  static create<AppData>(
    ranges: readonly Range3d[],
    appData: readonly AppData[],
    maxPerNode: number = 8,
  ): RangeTreeNode<AppData> | undefined {
    if (ranges.length === 0) return undefined;
    const size = Math.max(2, Math.floor(maxPerNode));
    const order = orderBySpace(Float64Array.from(ranges.flatMap(listCoordinates)), size);
    let nodes: RangeTreeNode<AppData>[] = [];
    for (let i = 0; i < order.length; i += size) {
      const places = Array.from(order.subarray(i, i + size));
      const range = uniteRanges(places.map((place) => ranges[place]));
      nodes.push(
        new RangeTreeNode(
          range,
          places.map((place) => appData[place]),
        ),
      );
    }
    while (nodes.length > 1) {
      const parents: RangeTreeNode<AppData>[] = [];
      for (let i = 0; i < nodes.length; i += size) {
        const children = nodes.slice(i, i + size);
        const range = uniteRanges(children.map((child) => child.range));
        parents.push(new RangeTreeNode<AppData>(range, undefined, children));
      }
      nodes = parents;
    }
    return nodes[0];
  }

  // One tree

  /** Announces the node, and all below it as long as the function returns true. */
  recurseIntoTree(announceNode: (node: RangeTreeNode<AppData>) => boolean): void {
    if (!announceNode(this)) return;
    for (const child of listItems(this.children)) child.recurseIntoTree(announceNode);
  }

  searchTopDown(handler: SingleTreeSearchHandler<AppData>): void {
    if (!handler.isRangeActive(this.range)) return;
    for (const item of listItems(this.appData)) {
      handler.processAppData(item);
      if (handler.getIsAborted()) return;
    }
    for (const child of listItems(this.children)) child.searchTopDown(handler);
  }

  // Two trees

  /** Offers each pair of items from two trees once, as long as the ranges around them are active. */
  static searchTwoTrees<AppData>(
    left: RangeTreeNode<AppData>,
    right: RangeTreeNode<AppData>,
    handler: TwoTreeSearchHandler<AppData>,
  ): void {
    if (handler.getIsAborted() || !handler.isRangePairActive(left.range, right.range)) return;
    const leftChildren = left.listParts();
    const rightChildren = right.listParts();
    if (rightChildren.length === 0 || leftChildren.length === 0) {
      const isReversed = rightChildren.length > 0;
      const [tree, leaf] = isReversed ? [right, left] : [left, right];
      RangeTreeNode.processAppDataAndAppData(tree.appData, leaf.appData, isReversed, handler);
      RangeTreeNode.leftRecursivePairSearch(tree, leaf, [], isReversed, handler);
      return;
    }
    for (const leftChild of leftChildren) {
      for (const rightChild of rightChildren) RangeTreeNode.searchTwoTrees(leftChild, rightChild, handler);
    }
  }

  /** The children, with the node's own items as a child. A node without children has none. */
  private listParts(): readonly RangeTreeNode<AppData>[] {
    const children = listItems(this.children);
    if (children.length === 0 || this.appData === undefined) return children;
    return [...children, new RangeTreeNode(this.range, this.appData)];
  }

  /** @param reverseArgs pass the items of the right list first */
  static processAppDataAndAppData<AppData>(
    leftAppData: FlexData<AppData>,
    rightAppData: FlexData<AppData>,
    reverseArgs: boolean,
    handler: TwoTreeSearchHandler<AppData>,
  ): void {
    const leftItems = listItems(leftAppData);
    for (const right of listItems(rightAppData)) {
      for (const left of leftItems) {
        if (reverseArgs) handler.processAppDataPair(right, left);
        else handler.processAppDataPair(left, right);
        if (handler.getIsAborted()) return;
      }
    }
  }

  /** Like `processAppDataAndAppData`, with the items of several nodes, from the last one to the first. */
  static processAppDataAndAppDataStack<AppData>(
    leftAppData: FlexData<AppData>,
    rightStack: readonly RangeTreeNode<AppData>[],
    reverseArgs: boolean,
    handler: TwoTreeSearchHandler<AppData>,
  ): void {
    for (let i = rightStack.length - 1; i >= 0; i--) {
      RangeTreeNode.processAppDataAndAppData(leftAppData, rightStack[i].appData, reverseArgs, handler);
      if (handler.getIsAborted()) return;
    }
  }

  /** Pairs all items below a node with those of a node without children, and of further nodes. */
  static leftRecursivePairSearch<AppData>(
    leftTip: RangeTreeNode<AppData>,
    rightTip: RangeTreeNode<AppData>,
    rightStackWithAppData: readonly RangeTreeNode<AppData>[],
    reverseArgs: boolean,
    handler: TwoTreeSearchHandler<AppData>,
  ): void {
    for (const child of listItems(leftTip.children)) {
      if (handler.getIsAborted()) return;
      const [range0, range1] = reverseArgs ? [rightTip.range, child.range] : [child.range, rightTip.range];
      if (!handler.isRangePairActive(range0, range1)) continue;
      RangeTreeNode.processAppDataAndAppData(child.appData, rightTip.appData, reverseArgs, handler);
      RangeTreeNode.processAppDataAndAppDataStack(child.appData, rightStackWithAppData, reverseArgs, handler);
      RangeTreeNode.leftRecursivePairSearch(child, rightTip, rightStackWithAppData, reverseArgs, handler);
    }
  }
}

function listItems<T>(data: FlexData<T>): readonly T[] {
  if (data === undefined) return [];
  return Array.isArray(data) ? data : [data as T];
}

function listCoordinates({ low, high }: Range3d): number[] {
  return [low.x, low.y, low.z, high.x, high.y, high.z];
}

function uniteRanges(ranges: readonly Range3d[]): Range3d {
  const union = Range3d.createNull();
  for (const range of ranges) union.extendRange(range);
  return union;
}
