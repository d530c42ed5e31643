import type { OrderedComparator } from "#core/collections/compare.ts";
import { OrderedSet } from "#core/collections/OrderedSet.ts";
import type { TileTree } from "./TileTree.ts";

/** Something that knows which tile trees it uses. */
export interface TileTreeDiscloser {
  discloseTileTrees(trees: DisclosedTileTreeSet): void;
}

/** Collects the tile trees that viewports, views and references use. Don't add to it while iterating over it. */
export class DisclosedTileTreeSet implements Iterable<TileTree> {
  private readonly processed = new Set<TileTreeDiscloser>();
  private readonly trees: Set<TileTree> | OrderedSet<TileTree>;

  /** Keeps the trees in the order of the comparison, or else in that of their addition. */
  constructor(compare?: OrderedComparator<TileTree>) {
    this.trees = compare ? new OrderedSet<TileTree>(compare) : new Set<TileTree>();
  }

  get size(): number {
    return this.trees.size;
  }

  has(tree: TileTree): boolean {
    return this.trees.has(tree);
  }

  add(tree: TileTree): void {
    this.trees.add(tree);
  }

  /** Adds the trees of the discloser, unless that was done before. */
  disclose(discloser: TileTreeDiscloser): void {
    if (this.processed.has(discloser)) return;
    this.processed.add(discloser);
    discloser.discloseTileTrees(this);
  }

  clear(): void {
    this.processed.clear();
    this.trees.clear();
  }

  [Symbol.iterator](): Iterator<TileTree> {
    return this.trees[Symbol.iterator]();
  }
}
