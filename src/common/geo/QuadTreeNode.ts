import { SortedArray } from "#core/collections/SortedArray.ts";
import type { MapCartoRectangle } from "./MapCartoRectangle.ts";
import type { MapTilingScheme } from "./MapTilingScheme.ts";

/** A part of the earth that has tiles of a level. */
export interface LevelRectangle extends MapCartoRectangle {
  readonly level: number;
}

/**
 * Keeps rectangles by where they are, each at the smallest tile that contains it. A node of level n represents a tile of
 * level n + 1; so a root has level −1.
 */
export class QuadTreeNode {
  readonly scheme: MapTilingScheme;
  readonly parent: QuadTreeNode | undefined;
  readonly level: number;
  readonly x: number;
  readonly y: number;
  readonly extent: MapCartoRectangle;
  /** The coarsest level first. */
  readonly rectangles = new SortedArray<LevelRectangle>((a, b) => a.level - b.level, true);
  private readonly children: QuadTreeNode[] = [];

  constructor(scheme: MapTilingScheme, parent: QuadTreeNode | undefined, level: number, x: number, y: number) {
    this.scheme = scheme;
    this.parent = parent;
    this.level = level;
    this.x = x;
    this.y = y;
    this.extent = scheme.tileXYToRectangle(x, y, level + 1);
  }

  // The children are made when they are first asked for. Their names hold where row 0 is in the north.

  get nw(): QuadTreeNode {
    return this.getChild(0, 0);
  }

  get ne(): QuadTreeNode {
    return this.getChild(1, 0);
  }

  get sw(): QuadTreeNode {
    return this.getChild(0, 1);
  }

  get se(): QuadTreeNode {
    return this.getChild(1, 1);
  }

  /** Returns the finest level that tiles of a place have; −1 for none. */
  findMaximumLevel(longitude: number, latitude: number): number {
    let level = -1;
    for (const rectangle of this.rectangles)
      if (rectangle.containsXY(longitude, latitude)) level = Math.max(level, rectangle.level);
    for (const child of this.children)
      if (child?.extent.containsXY(longitude, latitude))
        level = Math.max(level, child.findMaximumLevel(longitude, latitude));
    return level;
  }

  private getChild(column: number, row: number): QuadTreeNode {
    const index = 2 * row + column;
    this.children[index] ??= new QuadTreeNode(this.scheme, this, this.level + 1, 2 * this.x + column, 2 * this.y + row);
    return this.children[index];
  }
}

/** Files a rectangle at the smallest tile that contains it, at most at a node of `maxDepth`. */
export function putRectangleInQuadtree(maxDepth: number, root: QuadTreeNode, rectangle: LevelRectangle): void {
  let node = root;
  while (node.level < maxDepth) {
    const child = [node.nw, node.ne, node.sw, node.se].find(({ extent }) => extent.containsRange(rectangle));
    if (!child) break;
    node = child;
  }
  node.rectangles.insert(rectangle);
}
