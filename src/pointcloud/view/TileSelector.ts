import { AList } from "#pointcloud/base/AList.ts";
import { GridIndex } from "#pointcloud/file/GridIndex.ts";
import type { TileIndex } from "#pointcloud/file/TileIndex.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import type { DataManager } from "./DataManager.ts";
import { FrameData } from "./FrameData.ts";
import type { Block, Level, ViewRequest } from "./ViewTree.ts";

/** How a view looks at a cloud. */
export interface TileViewRequest extends ViewRequest {
  /** How many points a frame may show. */
  readonly maxPoints: number;
  /** How many pixels the points may be apart. */
  readonly maxSpacing: number;
  /** Returns how many pixels a unit of the cloud takes where a box is nearest; 0 for a box that isn't in view. */
  getPixelsPerUnit(bounds: Bounds): number;
}

interface Candidate {
  readonly tile: TileIndex;
  /** How many pixels its points are apart. */
  readonly spacing: number;
}

/** Chooses the tiles that a view shows of a cloud: where points are furthest apart in the picture, finer ones come first. */
export class TileSelector {
  private readonly manager: DataManager;
  private rootBlocks: AList<Block> | undefined;

  constructor(manager: DataManager) {
    this.manager = manager;
  }

  select(request: TileViewRequest): FrameData {
    const frame = new FrameData();
    const candidates = new CandidateQueue();
    let numPoints = 0;
    const add = (tile: TileIndex, pixels = request.getPixelsPerUnit(tile.location.bounds)) => {
      if (pixels > 0) candidates.add({ tile, spacing: pixels * this.manager.getLevelSpacing(tile.level) });
    };
    for (const tile of this.findRootTiles(request, frame)) {
      add(tile);
      numPoints += tile.pointCount;
    }
    const missing = new AList<TileIndex>();
    for (let next = candidates.take(); next; next = candidates.take()) {
      const { tile, spacing } = next;
      const data = this.manager.isTileLoaded(tile);
      if (!data) {
        if (!this.manager.isUnreadable(tile.key)) frame.tilesToLoad.add(tile);
        continue;
      }
      // Also of those that finer ones are drawn for: they are wanted on the way back.
      tile.accessTime = request.frameTime;
      const children = spacing > request.maxSpacing ? this.findChildren(tile, frame) : [];
      const seen = new AList<TileIndex>();
      let added = -tile.pointCount;
      for (const child of children) {
        if (request.getPixelsPerUnit(child.location.bounds) <= 0) continue;
        seen.add(child);
        added += child.pointCount;
      }
      const isReplaceable = children.length > 0 && numPoints + added <= request.maxPoints;
      if (isReplaceable) {
        numPoints += added;
        this.manager.getViewTree().checkDataAvailable(request, seen, missing);
        if (missing.size() === 0) {
          for (const child of seen) add(child);
          continue;
        }
        // A coarse picture is better than a hole.
        const isReadable = missing.toArray().every(({ key }) => !this.manager.isUnreadable(key));
        if (isReadable) for (const child of missing) frame.tilesToLoad.add(child);
      }
      frame.tilesToRender.add(data);
    }
    return frame;
  }

  /** Returns the tiles that no others represent. */
  private *findRootTiles(request: TileViewRequest, frame: FrameData): Iterable<TileIndex> {
    if (!this.rootBlocks) {
      const viewTree = this.manager.getViewTree();
      const levels = viewTree.getLevels();
      const wanted = levels.slice(Math.max(0, levels.length - 6));
      if (wanted.filter((level) => !this.requireLevel(level, frame)).length > 0) return;
      this.rootBlocks = viewTree.findRootBlocks();
    }
    for (const block of this.rootBlocks) {
      if (request.getPixelsPerUnit(block.getBlockIndex().bounds) <= 0) continue;
      if (this.requireBlock(block, frame)) yield* block.getTiles();
    }
  }

  /** Returns the finer tiles that show the same; none while they aren't known. */
  private findChildren(tile: TileIndex, frame: FrameData): readonly TileIndex[] {
    if (tile.children) return tile.children;
    if (tile.level === 0) return [];
    const level = this.manager.getViewTree().getLevels()[tile.level - 1];
    if (!this.requireLevel(level, frame)) return [];
    const tilesPerBlock = Math.round(level.getBlockGrid().cellSize / level.getTileGrid().cellSize);
    const children: TileIndex[] = [];
    let isComplete = true;
    for (let i = 0; i < 8; i++) {
      const { x, y, z } = tile.gridIndex;
      const child = [2 * x + (i & 1), 2 * y + ((i >> 1) & 1), 2 * z + (i >> 2)] as const;
      const [blockX, blockY, blockZ] = child.map((index) => Math.floor(index / tilesPerBlock));
      const block = level.findBlockGridIndex(new GridIndex(blockX, blockY, blockZ));
      if (!block) continue;
      if (!this.requireBlock(block, frame)) isComplete = false;
      const found = block.findTile(new GridIndex(...child));
      if (found) children.push(found);
    }
    if (!isComplete) return [];
    tile.children = children;
    return children;
  }

  private requireLevel(level: Level, { levelsToLoad }: FrameData): boolean {
    const state = this.manager.getLevelState(level);
    if (state === "missing" && !levelsToLoad.contains(level)) levelsToLoad.add(level);
    return state === "loaded";
  }

  private requireBlock(block: Block, { blocksToLoad }: FrameData): boolean {
    const state = this.manager.getBlockState(block);
    if (state === "missing" && !blocksToLoad.contains(block)) blocksToLoad.add(block);
    return state === "loaded";
  }
}

/** Gives back first what has the largest spacing. */
class CandidateQueue {
  private readonly sorted: Candidate[] = [];

  add(candidate: Candidate): void {
    let [low, high] = [0, this.sorted.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (this.sorted[middle].spacing < candidate.spacing) low = middle + 1;
      else high = middle;
    }
    this.sorted.splice(low, 0, candidate);
  }

  take(): Candidate | undefined {
    return this.sorted.pop();
  }
}
