import { AList } from "#pointcloud/base/AList.ts";
import type { PointDataRaw } from "#pointcloud/file/PointDataRaw.ts";
import type { TileIndex } from "#pointcloud/file/TileIndex.ts";
import type { Block, Level } from "./ViewTree.ts";

/** What a frame can draw, and what it lacks, the most wanted first. */
export class FrameData {
  readonly tilesToRender = new AList<PointDataRaw>();
  /** Their blocks aren't known. */
  readonly levelsToLoad = new AList<Level>();
  /** Their tiles aren't known. */
  readonly blocksToLoad = new AList<Block>();
  /** Their points aren't loaded. */
  readonly tilesToLoad = new AList<TileIndex>();

  hasMissingData(): boolean {
    return this.levelsToLoad.size() > 0 || this.blocksToLoad.size() > 0 || this.tilesToLoad.size() > 0;
  }
}
