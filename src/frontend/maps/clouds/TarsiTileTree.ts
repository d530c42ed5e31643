/*
 * Draws a point cloud as a tree with a single root tile, while a `DataManager` holds and loads the
 * real tiles. Each frame, `draw` has the selector pick tiles, turns them into graphics, starts
 * loading what is missing and frees what went out of use; when data arrives, the tree's users are
 * notified. Points go from the corner of their tile to the middle of the cloud, in a large cloud
 * through a correction of the tile's own, and then by `location` to the model. `findPointAt`
 * searches the tiles that views showed last.
 */
import type { RealityDataSourceKey } from "#common/display/RealityDataSourceKey.ts";
import { Frustum } from "#common/frustum/Frustum.ts";
import { Feature } from "#common/render/Feature.ts";
import { FeatureTable, PackedFeatureTable } from "#common/render/PackedFeatureTable.ts";
import { QParams3d } from "#common/render/QPoint3d.ts";
import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import { RealityDataSource } from "#frontend/maps/reality/RealityDataSource.ts";
import { TPCFormatInterpreter } from "#frontend/maps/reality/TPCFormatInterpreter.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import type { RenderGraphic } from "#frontend/render/RenderGraphic.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { TileLoadPriority, TileTree, type TileTreeParams } from "#frontend/tiles/TileTree.ts";
import type { TileUser } from "#frontend/tiles/TileUser.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { ASystem } from "#pointcloud/base/ASystem.ts";
import type { PointDataRaw } from "#pointcloud/file/PointDataRaw.ts";
import type { Bounds } from "#pointcloud/space/Bounds.ts";
import { Coordinate } from "#pointcloud/space/Coordinate.ts";
import { DataManager } from "#pointcloud/view/DataManager.ts";
import { TileSelector } from "#pointcloud/view/TileSelector.ts";
import { CloudPlacement } from "./CloudPlacement.ts";
import { TarsiRootTile } from "./TarsiRootTile.ts";
import { TileSortProjector } from "./TileSortProjector.ts";

/** How many points a view shows at most. Without a graphics card, they cost as much as everything else together. */
const maxPoints = { card: 3_000_000, software: 200_000 };
/** How wide points are, in distances between them: where they don't lie evenly, the surface is to look closed. */
const pointSize = 1.5;
/** How many pixels points may be apart. */
const maxSpacing = 1.5;
/** Up to this size, in metres, one transform places a cloud to a millimetre. */
const maxPlainSize = 1000;

/**
 * The tree takes the manager over and closes it in `dispose`.
 */
export interface TarsiTileTreeParams extends TileTreeParams {
  readonly manager: DataManager;
  readonly placement: CloudPlacement;
}

/** A tile of points on the graphics card. */
interface TileGraphic {
  /**
   * Kept to tell by identity whether the graphic still belongs to the data that is loaded now.
   */
  readonly points: PointDataRaw;
  readonly graphic: RenderGraphic;
}

/** A point cloud as views draw it. Its coordinates count from the middle of the cloud, in the cloud's own units. */
export class TarsiTileTree extends TileTree {
  readonly rootTile: TarsiRootTile;
  private readonly manager: DataManager;
  private readonly selector: TileSelector;
  private readonly placement: CloudPlacement;
  private readonly center: Coordinate;
  /**
   * One table for the tiles together: its only feature is the model, so points are told apart by
   * model and no finer.
   */
  private readonly features: PackedFeatureTable;
  /** How long a horizontal unit of the cloud is, in metres. */
  private readonly unit: number;
  private readonly graphics = new Map<string, TileGraphic>();
  /** What each view showed last: that stays, however long the view stands still. */
  private readonly shown = new Map<TileUser, readonly PointDataRaw[]>();
  /** How far tiles of a large cloud lie from where the cloud as a whole says, keyed by tile. */
  private readonly transforms = new Map<string, Transform>();

  constructor(params: TarsiTileTreeParams) {
    super(params);
    const { manager, placement, location } = params;
    this.manager = manager;
    this.placement = placement;
    this.selector = new TileSelector(manager);
    // Must be set before `toRange` is called, which subtracts it. `placement` counts from the
    // middle of the file's bounds, so `location` only fits if both middles are the same point.
    this.center = manager.getViewTree().getDataBounds().getCenter();
    // The first column is what one step along the cloud's x becomes in the model: about 0.3048 for
    // a cloud in feet.
    this.unit = location.matrix.columnX().magnitude();
    const range = this.toRange(manager.getViewTree().getDataBounds());
    // The diagonal in the model decides, not the longer side: a flat cloud of 800 by 800 m has
    // about 1131 m and so gets a transform for each tile.
    if (location.multiplyRange(range).diagonal().magnitude() > maxPlainSize)
      manager.prepareTile = (points) => this.findTransform(points);
    this.rootTile = new TarsiRootTile({ contentId: "", range, maximumSize: 0 }, this);
    const features = new FeatureTable(1, params.modelId);
    features.insert(new Feature(params.modelId));
    this.features = PackedFeatureTable.pack(features);
    manager.onDataLoaded = () => this.tileAdmin.notifyUsersOfTree(this);
  }

  /** Resolves to `undefined` when nobody knows the cloud. */
  static async createTarsiTileTree(
    sourceKey: RealityDataSourceKey,
    varnix: VarnixConnection,
    modelId: string,
  ): Promise<TarsiTileTree | undefined> {
    const source = await RealityDataSource.fromKey(sourceKey, varnix.daxelId);
    const url = await source?.getBlobUrl();
    if (!source || !url) return undefined;
    // The callback lets the reader ask for the URL again later. If the source has none by then,
    // the first one stays in use.
    const reader = await TPCFormatInterpreter.getFileReaderFromBlobFileURL(
      url,
      async () => (await source.getBlobUrl()) ?? url,
    );
    const manager = new DataManager(reader);
    try {
      const placement = new CloudPlacement(manager.pointCloudCRS, varnix, reader.getFileBounds());
      const { provider, format, id, daxelId } = sourceKey;
      return new TarsiTileTree({
        ...{ varnix, modelId, manager, placement, priority: TileLoadPriority.Context },
        id: [provider, format, id, daxelId ?? "none"].join(":"),
        location: await placement.computeTransform(reader.getFileBounds()),
      });
    } catch (error) {
      // No tree exists yet whose `dispose` would close the manager, so a failed placement has to
      // do it here.
      manager.close();
      throw error;
    }
  }

  override get is3d(): boolean {
    return true;
  }

  override get maxDepth(): number {
    return 0;
  }

  override get viewFlagOverrides(): ViewFlagOverrides {
    return {};
  }

  override get contentRange(): Range3d {
    return this.rootTile.range;
  }

  /**
   * Shifts file coordinates so that they count from the middle: with the middle at x = 500600, a
   * low x of 500100 becomes -500.
   */
  private toRange({ low, high }: Bounds): Range3d {
    const { x, y, z } = this.center;
    return new Range3d(low.x - x, low.y - y, low.z - z, high.x - x, high.y - y, high.z - z);
  }

  // Drawing

  protected override _selectTiles(): Tile[] {
    return [this.rootTile];
  }

  override draw(args: TileDrawArgs): void {
    for (const tile of this.selectTiles(args)) {
      args.markUsed(tile);
      // `freeMemory` looks for this mark to learn whether a view still shows the cloud. Without
      // it, what the view showed would be forgotten while another one draws.
      args.markSelected(tile);
    }
    const frameTime = ASystem.time();
    const { viewport } = args.context;
    const frame = this.selector.select({
      frameTime,
      maxSpacing,
      // Fewer while the view moves.
      maxPoints: args.context.adjustPixelSizeForLOD(
        AppServices.renderSystem.isSoftware ? maxPoints.software : maxPoints.card,
      ),
      getPixelsPerUnit: (bounds) => this.getPixelsPerUnit(bounds, args),
    });
    const points = frame.tilesToRender.toArray();
    this.shown.set(viewport, points);
    for (const tile of this.sortByDistance(points, args)) {
      const graphic = this.getGraphic(tile);
      if (graphic) args.graphics.add(graphic);
    }
    // The view must know that the scene isn't complete yet. Loading isn't awaited: this frame
    // draws what is there.
    if (frame.hasMissingData()) args.markChildrenLoading();
    this.manager.load(frame);
    // Has to follow the update of `shown`: that way the tiles of this frame get a fresh access
    // time before the manager collects what is old.
    this.freeMemory(frameTime, viewport);
    args.drawGraphics();
  }

  /** Returns 0 for a box that isn't in view. */
  private getPixelsPerUnit(bounds: Bounds, args: TileDrawArgs): number {
    const range = this.toRange(bounds);
    if (this.rootTile.isFrustumCulled(Frustum.fromRange(range, scratchFrustum), args, false)) return 0;
    // Takes the box as a sphere around its centre with half its diagonal as radius, so that the
    // part closest to the eye decides how much detail the tile gets.
    const { low, high } = args.location.multiplyRange(range, scratchRange);
    const center = low.interpolate(0.5, high, scratchPoint);
    const metres = args.computePixelSizeInMetersAtClosestPoint(center, low.distance(high) / 2);
    // With 0.05 m to a pixel, a cloud in feet gets 0.3048 / 0.05, about 6.1 pixels per unit,
    // before the adjustment. A size of zero or less is replaced by the smallest positive number,
    // so the quotient becomes Infinity and not negative.
    return args.context.adjustPixelSizeForLOD(this.unit / Math.max(metres, Number.MIN_VALUE));
  }

  /** Puts the nearest first: what they cover needn't be painted. */
  private sortByDistance(tiles: readonly PointDataRaw[], { context, location }: TileDrawArgs): readonly PointDataRaw[] {
    const { viewingSpace } = context.viewport;
    if (!viewingSpace) return tiles;
    const { x, y, z } = this.center;
    // The bounds of tiles are in file coordinates but `location` expects them to count from the
    // middle, hence the negative centre as offset.
    const projector = new TileSortProjector(location, viewingSpace, { x: -x, y: -y, z: -z });
    return tiles
      .map((tile) => {
        const place = tile.bounds.getCenter();
        // Overwrites `place`: its z is a depth in the view from here on. Larger is nearer, so the
        // sort below goes downwards.
        projector.projectToViewForSort(place);
        return { tile, depth: place.z };
      })
      .sort((a, b) => b.depth - a.depth)
      .map(({ tile }) => tile);
  }

  /** `undefined` if the system draws nothing. */
  private getGraphic(points: PointDataRaw): RenderGraphic | undefined {
    const { key } = points.tileIndex;
    const known = this.graphics.get(key);
    // The key alone isn't enough: a tile that was dropped and loaded again has the same key but
    // new data, and its old graphic must go.
    if (known?.points === points) return known.graphic;
    known?.graphic.dispose();
    // Removed before the new graphic is made, as `createGraphic` may return nothing and the map
    // would then keep a disposed one.
    this.graphics.delete(key);
    const graphic = this.createGraphic(points);
    if (graphic) this.graphics.set(key, { points, graphic });
    return graphic;
  }

  private createGraphic({ positions, colors, bounds, tileIndex }: PointDataRaw): RenderGraphic | undefined {
    const { renderSystem } = AppServices;
    // The points are quantized over a box that starts at 0 in the tile's low corner. The branch
    // below moves them from there to their place in the tree.
    const { low } = this.toRange(bounds);
    const size = bounds.high.subtract(bounds.low);
    const range = new Range3d(0, 0, 0, size.x, size.y, size.z);
    // In metres: points 2 feet apart give 1.5 * 0.3048 * 2, about 0.91.
    const voxelSize = pointSize * this.unit * this.manager.getLevelSpacing(tileIndex.level);
    const cloud = renderSystem.createPointCloud({
      points: positions,
      colors,
      params: QParams3d.fromRange(range),
      voxelSize,
    });
    if (!cloud) return undefined;
    const branch = new GraphicBranch(true);
    branch.add(renderSystem.createBatch(cloud, this.features, range) ?? cloud);
    const toTree = Transform.createTranslation(low);
    // Missing for small clouds, where the shift to the corner is enough. Otherwise the shift comes
    // first and the correction second.
    const own = this.transforms.get(tileIndex.key);
    return renderSystem.createBranch(branch, own?.multiplyTransformTransform(toTree) ?? toTree);
  }

  /**
   * Stores the exact transform of the tile with `location` taken out. As the tree is drawn with
   * `location` on top, the two together give the exact one again. Entries stay when a tile's data
   * is dropped, so loading it again needs no second conversion. If `location` has no inverse,
   * nothing is stored and the tile is drawn like one of a small cloud.
   */
  private async findTransform({ tileIndex: { key }, bounds }: PointDataRaw): Promise<void> {
    const toTree = this.transforms.has(key) ? undefined : this.location.inverse();
    if (toTree)
      this.transforms.set(key, toTree.multiplyTransformTransform(await this.placement.computeTransform(bounds)));
  }

  // Measuring

  override findPointAt(place: XYAndZ): Point3d | undefined {
    // Here `place` and the result count from the middle of the cloud, in its units. The set keeps
    // a tile that several views show from being searched twice.
    const tiles = [...new Set([...this.shown.values()].flat())].map((points) => {
      const own = this.transforms.get(points.tileIndex.key);
      // Undoes the tile's correction, so that the box and the points can be compared with the
      // place as they are stored.
      const inTile = own?.multiplyInversePoint3d(place) ?? place;
      return { points, own, inTile, distance: this.toRange(points.bounds).distanceToPoint(inTile) };
    });
    let found: Point3d | undefined;
    let nearest = Infinity;
    for (const { points, own, inTile, distance } of tiles.sort((a, b) => a.distance - b.distance)) {
      // `nearest` is a squared distance. No point is closer than its box, and the boxes are
      // sorted, so the search can end here: with a point found at 3 units, `nearest` is 9, and a
      // box 4 units away (16) and those after it can't do better.
      if (distance ** 2 >= nearest) break;
      const { x, y, z } = this.center;
      // Points are stored in file coordinates, so the centre is added for the search and taken off
      // the result again.
      const { index, square } = points.findNearest(new Coordinate(inTile.x + x, inTile.y + y, inTile.z + z));
      if (square >= nearest) continue;
      nearest = square;
      const point = points.getPoint(index);
      const inTree = Point3d.create(point.x - x, point.y - y, point.z - z);
      found = own?.multiplyPoint3d(inTree) ?? inTree;
    }
    return found;
  }

  // Memory

  /** Drops what no view shows. Does its work with each frame, as `prune` may come late. */
  private freeMemory(time: number, current?: TileUser): void {
    // Refreshes the access time of what views still show, as a view that stands still doesn't draw
    // and so wouldn't do it itself. This must come before the manager collects.
    for (const [user, points] of this.shown) {
      // A view that shows something else by now, or is gone, has let go of the root tile.
      const isShown = user === current || this.tileAdmin.getTilesForUser(user)?.selected.has(this.rootTile);
      if (!isShown) this.shown.delete(user);
      else for (const { tileIndex } of points) tileIndex.accessTime = time;
    }
    this.manager.doGarbageCollect(time);
    this.manager.limitDataSize(time);
    // Runs after the manager has dropped data, so graphics go in the same pass as their points.
    // The comparison by identity also catches tiles that have been loaded anew since.
    for (const [key, { points, graphic }] of this.graphics) {
      if (this.manager.isTileLoaded(points.tileIndex) === points) continue;
      graphic.dispose();
      this.graphics.delete(key);
    }
  }

  /**
   * No view is drawing here, so whether each one still shows the cloud depends on its selected
   * tiles alone.
   */
  override prune(): void {
    this.freeMemory(ASystem.time());
  }

  override collectStatistics(statistics: RenderMemoryStatistics): void {
    for (const { graphic } of this.graphics.values()) graphic.collectStatistics(statistics);
  }

  override dispose(): void {
    // A second call must not close the manager or dispose the graphics again.
    if (this.isDisposed) return;
    super.dispose();
    this.manager.close();
    for (const { graphic } of this.graphics.values()) graphic.dispose();
    this.graphics.clear();
    this.shown.clear();
  }
}

// None of these holds anything between calls.
const scratchFrustum = new Frustum();
const scratchPoint = Point3d.createZero();
const scratchRange = Range3d.createNull();
