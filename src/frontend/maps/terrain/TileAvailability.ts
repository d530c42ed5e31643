/*
 * Keeps one quadtree for each tile of level zero and puts into them the rectangles a service
 * lists, each with its level. A query looks up the tile's center in the tree whose extent holds it
 * and compares the level found there with the tile's own. Ranges have to be added before the tiles
 * in them count as available.
 */
import { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import type { MapTilingScheme } from "#common/geo/MapTilingScheme.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import { type LevelRectangle, putRectangleInQuadtree, QuadTreeNode } from "#common/geo/QuadTreeNode.ts";
import type { TileRange } from "./readQuantizedMesh.ts";

/** Knows which tiles a service has. */
export class TileAvailability {
  private readonly scheme: MapTilingScheme;
  private readonly maximumLevel: number;
  private readonly roots: readonly QuadTreeNode[];

  constructor(scheme: MapTilingScheme, maximumLevel: number) {
    this.scheme = scheme;
    this.maximumLevel = maximumLevel;
    const { numberOfLevelZeroTilesX: numColumns, numberOfLevelZeroTilesY: numRows } = scheme;
    this.roots = Array.from(
      { length: numColumns * numRows },
      (_, i) => new QuadTreeNode(scheme, undefined, -1, i % numColumns, Math.floor(i / numColumns)),
    );
  }

  add(level: number, { startX, startY, endX, endY }: TileRange): void {
    // The union of both corner tiles spans the whole range, whichever way the scheme counts its
    // rows.
    const first = this.scheme.tileXYToRectangle(startX, startY, level);
    const last = this.scheme.tileXYToRectangle(endX, endY, level);
    for (const root of this.roots) {
      // A part for each root, as what lies in several has no place in the trees.
      const { low, high } = first.union(last).intersect(root.extent);
      // Parts without any width or height, as where a range only touches a root's side, are
      // dropped.
      if (!(low.x < high.x && low.y < high.y)) continue;
      const rectangle = MapCartoRectangle.fromRadians(low.x, low.y, high.x, high.y);
      putRectangleInQuadtree(this.maximumLevel, root, Object.assign(rectangle, { level }) satisfies LevelRectangle);
    }
  }

  isTileAvailable({ level, column, row }: QuadId): boolean {
    if (level > this.maximumLevel) return false;
    const { x, y } = this.scheme.tileXYToRectangle(column, row, level).center;
    // A finer level found counts for coarser tiles too: where 12 is known, a tile of level 5 is
    // available.
    return this.roots.some((root) => root.extent.containsXY(x, y) && root.findMaximumLevel(x, y) >= level);
  }
}
