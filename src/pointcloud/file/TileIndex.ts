import type { Bounds } from "#pointcloud/space/Bounds.ts";
import type { GridIndex } from "./GridIndex.ts";

/** Where the data of a tile are, and the box that its points lie in. */
export interface TileLocation {
  /** From the beginning of the part "points". */
  readonly offset: number;
  readonly size: number;
  readonly bounds: Bounds;
}

/** Names a tile: a run of points that lie together. */
export class TileIndex {
  readonly level: number;
  readonly key: string;
  readonly index: number;
  readonly gridIndex: GridIndex;
  /** The index of its first point among those of its level. */
  readonly pointIndex: number;
  readonly pointCount: number;
  readonly location: TileLocation;
  /** The tiles of the next finer level that show the same more closely, once they are known. */
  children: readonly TileIndex[] | undefined;
  /** When a frame last used its points, in seconds of `ASystem.time`. */
  accessTime = 0;

  constructor(
    level: number,
    index: number,
    gridIndex: GridIndex,
    pointIndex: number,
    pointCount: number,
    location: TileLocation,
  ) {
    this.level = level;
    this.key = `L${level},T:${index}`;
    this.index = index;
    this.gridIndex = gridIndex;
    this.pointIndex = pointIndex;
    this.pointCount = pointCount;
    this.location = location;
  }

  /** The key of the tile in its file. */
  getKey(): string {
    return `T${this.level}/${this.gridIndex}`;
  }

  same(other: TileIndex): boolean {
    return this.level === other.level && this.index === other.index;
  }
}
