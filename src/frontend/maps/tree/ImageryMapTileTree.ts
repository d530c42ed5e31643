import type { CartographicProps } from "#common/geo/Cartographic.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { meetsOnEarth } from "#common/geo/meetsOnEarth.ts";
import type { QuadId } from "#common/geo/QuadId.ts";
import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import type { Id64String } from "#core/ids/Id64.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { ImagerySource } from "#frontend/maps/imagery/ImagerySource.ts";
import type { ImageryTree, MercatorArea } from "#frontend/maps/imagery/ImageryTree.ts";
import type { DrapedPicture } from "#frontend/render/RenderSystem.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileRequestChannel } from "#frontend/tiles/TileRequestChannel.ts";
import { TileLoadPriority, TileTree } from "#frontend/tiles/TileTree.ts";
import { MapTileTreeScaleRangeVisibility } from "#frontend/view/mapServices.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { LowAndHighXY } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ImageryMapTile } from "./ImageryMapTile.ts";

export interface ImageryMapTileTreeParams {
  readonly varnix: VarnixConnection;
  readonly id: string;
  readonly source: ImagerySource;
  /** What requests to the same server wait in line for. */
  readonly channelName: string;
}

/** How many pixels a map tile is made for, along each side. */
const mapTileSize = 256;
const scheme = new WebMercatorTilingScheme();
/** Sides of tiles that lie on each other are the same except for rounding. */
const tolerance = 1e-6;

/** The pictures of one map layer, which map tiles of all views show. Its coordinates are fractions of the map. */
export class ImageryMapTileTree extends TileTree implements ImageryTree {
  readonly source: ImagerySource;
  readonly channel: TileRequestChannel;
  readonly rootTile: ImageryMapTile;
  /** Where there are pictures, in fractions of the map. */
  private readonly extent: Range2d | undefined;

  constructor({ varnix, id, source, channelName }: ImageryMapTileTreeParams) {
    const modelId: Id64String = varnix.transientIds.getNext();
    super({ varnix, id, modelId, location: Transform.createIdentity(), priority: TileLoadPriority.Map });
    this.source = source;
    this.channel = this.tileAdmin.channels.getForHttp(channelName);
    if (source.cartoRange) {
      const { low, high } = source.cartoRange.getTileFractionRange(scheme);
      this.extent = Range2d.createXYXY(low.x, low.y, high.x, high.y);
    }
    this.rootTile = new ImageryMapTile(this, { level: 0, column: 0, row: 0 });
  }

  override get is3d(): boolean {
    return true;
  }

  override get maxDepth(): number {
    return this.source.maximumZoomLevel;
  }

  override get viewFlagOverrides(): ViewFlagOverrides {
    return {};
  }

  /** Whether there are pictures for a part of the map, from as near or far as it is seen. */
  getScaleRangeVisibility(area: MercatorArea): MapTileTreeScaleRangeVisibility {
    const { minimumZoomLevel } = this.source;
    return this.getLevel(area) < minimumZoomLevel
      ? MapTileTreeScaleRangeVisibility.Hidden
      : MapTileTreeScaleRangeVisibility.Visible;
  }

  /** Returns the level whose pictures have about one texel for each pixel. */
  private getLevel({ low, high }: MercatorArea): number {
    return Math.round(Math.log2(mapTileSize / (this.source.tileSize * (high.x - low.x))));
  }

  countPictures(area: MercatorArea, coarseness: number): number {
    const grid = this.findGrid(area, coarseness);
    return grid ? (grid.lastColumn - grid.firstColumn + 1) * (grid.lastRow - grid.firstRow + 1) : 0;
  }

  /** Returns the pictures that lie on a part of the map, if there are any. */
  private findGrid(area: MercatorArea, coarseness: number) {
    const { minimumZoomLevel, maximumZoomLevel } = this.source;
    const wanted = this.getLevel(area);
    if (wanted < minimumZoomLevel || (this.extent && !meetsOnEarth(this.extent, area, 1))) return undefined;
    const level = Math.max(minimumZoomLevel, Math.min(wanted, maximumZoomLevel) - coarseness);
    const numTiles = 2 ** level;
    const toFirst = (fraction: number) => Math.max(0, Math.floor(fraction * numTiles + tolerance));
    const toLast = (fraction: number) => Math.min(numTiles, Math.ceil(fraction * numTiles - tolerance)) - 1;
    return {
      level,
      firstColumn: toFirst(area.low.x),
      lastColumn: toLast(area.high.x),
      firstRow: toFirst(area.low.y),
      lastRow: toLast(area.high.y),
    };
  }

  findPictures(area: MercatorArea, context: SceneContext, coarseness = 0): readonly DrapedPicture[] {
    this.lastDrawn = QoTimePoint.now();
    const grid = this.findGrid(area, coarseness);
    if (!grid) return [];
    const { level, firstColumn, lastColumn, firstRow, lastRow } = grid;
    const numTiles = 2 ** level;
    const pictures = new Map<ImageryMapTile, Range2d>();
    for (let row = firstRow; row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++) {
        const range = new Range2d(column, row, column + 1, row + 1);
        range.low.scaleInPlace(1 / numTiles);
        range.high.scaleInPlace(1 / numTiles);
        if (this.extent && !meetsOnEarth(this.extent, range, 1)) continue;
        const tile = this.findBest(level, column, row, context);
        if (!tile) continue;
        const shown = pictures.get(tile);
        if (shown) shown.extendRange(range);
        else pictures.set(tile, range);
      }
    // The coarse ones first: where they stand in for one tile, they may cover others.
    return [...pictures]
      .toSorted(([a], [b]) => a.depth - b.depth)
      .flatMap(([{ texture, range }, shown]) =>
        texture ? [{ texture, rectangle: toTile(range, area), clip: toTile(shown, area) }] : [],
      );
  }

  /** Returns the finest tile that has a picture at a place, and asks for the one that is wanted. */
  private findBest(level: number, column: number, row: number, context: SceneContext): ImageryMapTile | undefined {
    let best: ImageryMapTile | undefined;
    let tile: ImageryMapTile | undefined = this.rootTile;
    for (let depth = 0; tile; depth++) {
      tile.usageMarker.mark(context.viewport, this.lastDrawn);
      if (tile.texture) best = tile;
      if (depth === level) {
        tile.retryIfDue(this.lastDrawn);
        context.insertMissingTile(tile);
        break;
      }
      const shift = level - depth - 1;
      const child: ImageryMapTile | undefined = tile.getChild(column >> shift, row >> shift);
      // Where the source has nothing finer, this is what is wanted.
      if (!child && tile.children) context.insertMissingTile(tile);
      else if (!child) context.markChildrenLoading();
      tile = child;
    }
    if (best) context.markTouched(best);
    return best;
  }

  /** Returns the finest tile at a place whose picture a viewport shows. */
  findShownTile({ longitude, latitude }: CartographicProps): ImageryMapTile | undefined {
    const { x, y } = scheme.cartographicToFraction(latitude, longitude);
    let shown: ImageryMapTile | undefined;
    let tile: ImageryMapTile | undefined = this.rootTile;
    while (tile?.usageMarker.getIsTileInUse()) {
      if (tile.texture) shown = tile;
      const numTiles: number = 2 ** (tile.quadId.level + 1);
      tile = tile.children && tile.getChild(Math.floor(x * numTiles), Math.floor(y * numTiles));
    }
    return shown;
  }

  /** Returns the tiles whose pictures viewports show, and those that they lie in. */
  getShownQuads(): QuadId[] {
    const quads: QuadId[] = [];
    const visit = (tile: ImageryMapTile) => {
      if (!tile.usageMarker.getIsTileInUse()) return;
      if (tile.texture) quads.push(tile.quadId);
      for (const child of tile.children ?? []) if (child instanceof ImageryMapTile) visit(child);
    };
    visit(this.rootTile);
    return quads;
  }

  protected override _selectTiles(): Tile[] {
    return [];
  }

  override draw(): void {}

  override prune(): void {
    this.rootTile.prune(QoTimePoint.now().minus(this.tileAdmin.tileExpirationTime));
  }
}

/** Returns a part of the map in the texture coordinates of a tile, which go up. */
function toTile({ low, high }: LowAndHighXY, area: MercatorArea): LowAndHighXY {
  const width = area.high.x - area.low.x;
  const height = area.high.y - area.low.y;
  const left = (low.x - area.low.x) / width;
  const right = (high.x - area.low.x) / width;
  const bottom = (area.high.y - high.y) / height;
  const top = (area.high.y - low.y) / height;
  // A hair larger: at the very edge of a tile, rounding must not leave a line without a picture.
  return {
    low: { x: left - tolerance * 10, y: bottom - tolerance * 10 },
    high: { x: right + tolerance * 10, y: top + tolerance * 10 },
  };
}
