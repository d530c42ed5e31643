import type { Tile } from "#frontend/tiles/Tile.ts";

/** What the choice of tiles below a tile has come to. */
export class TraversalDetails {
  /** Tiles to draw. */
  queuedChildren: Tile[] = [];
  /** Whether anything below the tile is drawn, or would be if it were loaded. */
  childrenSelected = false;
  /** Whether something is missing below the tile, which is then drawn itself. */
  shouldSelectParent = false;

  initialize(): void {
    this.queuedChildren = [];
    this.childrenSelected = false;
    this.shouldSelectParent = false;
  }
}

/** The details of a tile's children. Reused for all tiles of one depth. */
export class TraversalChildrenDetails {
  private readonly childDetails: TraversalDetails[] = [];

  initialize(): void {
    for (const details of this.childDetails) details.initialize();
  }

  getChildDetail(index: number): TraversalDetails {
    while (this.childDetails.length <= index) this.childDetails.push(new TraversalDetails());
    return this.childDetails[index];
  }

  /** Sums the children up for their parent. */
  combine(parentDetails: TraversalDetails): void {
    parentDetails.initialize();
    for (const { queuedChildren, childrenSelected, shouldSelectParent } of this.childDetails) {
      parentDetails.queuedChildren.push(...queuedChildren);
      parentDetails.childrenSelected ||= childrenSelected;
      parentDetails.shouldSelectParent ||= shouldSelectParent;
    }
  }
}
