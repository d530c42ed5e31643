import { GlobeMode } from "#common/display/BackgroundMapSettings.ts";
import { Cartographic } from "#common/geo/Cartographic.ts";
import type { MapCartoRectangle } from "#common/geo/MapCartoRectangle.ts";
import { WebMercatorTilingScheme } from "#common/geo/MapTilingScheme.ts";
import { QuadId } from "#common/geo/QuadId.ts";
import type { ColorDef } from "#common/symbology/ColorDef.ts";
import { Logger } from "#core/logging/Logger.ts";
import type { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import { TileTreeLoadStatus } from "#frontend/connection/TileTreeRegistry.ts";
import { type CornerShifts, GroundProjection } from "#frontend/maps/ground/GroundProjection.ts";
import type { MercatorArea } from "#frontend/maps/imagery/ImageryTree.ts";
import type { TerrainMesh } from "#frontend/maps/terrain/TerrainSource.ts";
import { GraphicBranch } from "#frontend/render/GraphicBranch.ts";
import { RealityMeshParams } from "#frontend/render/RealityMeshParams.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { DrapedPicture, RenderGeometry, RenderSystem } from "#frontend/render/RenderSystem.ts";
import { RealityTile, type RealityTileParams } from "#frontend/tiles/reality/RealityTile.ts";
import type { RealityTileGeometry } from "#frontend/tiles/reality/RealityTileLoader.ts";
import type { TraversalDetails } from "#frontend/tiles/reality/TraversalDetails.ts";
import type { SceneContext } from "#frontend/tiles/SceneContext.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import type { TileGeometryCollector } from "#frontend/tiles/TileGeometryCollector.ts";
import { EllipsoidPatch } from "#geometry/ellipsoid/EllipsoidPatch.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { Constant } from "#geometry/foundation/Constant.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { createTileMesh } from "./createTileMesh.ts";
import type { MapTileTree } from "./MapTileTree.ts";

/** Up to how many pixels a tile is sharp enough. */
const maximumSize = 362;
/** Corners of coarser tiles say nothing of their size: those of the coarsest coincide. */
const firstLevelWithCorners = 3;
const mercator = new WebMercatorTilingScheme();
const unitSquare = [
  [0, 0],
  [1, 0],
  [1, 1],
  [0, 1],
] as const;
const earthRadius = Constant.earthRadiusWGS84.equator;

/** A part of the ground, with the pictures of the map's layers on it. */
export class MapTile extends RealityTile {
  declare readonly tree: MapTileTree;
  readonly quadId: QuadId;
  readonly rectangle: MapCartoRectangle;
  readonly projection: GroundProjection;
  /** The part of the map that pictures are taken from. */
  private readonly mercatorArea: MercatorArea;
  /** On the ground: low-low, high-low, high-high, low-high. */
  private corners: readonly Point3d[];
  private readonly shifts: CornerShifts | undefined;
  private ownHeightRange: Range1d | undefined;
  /** The shape of the ground, for tiles below that have none of their own. */
  terrainMesh: TerrainMesh | undefined;
  private mesh: RenderGeometry | undefined;
  /** What the mesh is relative to: far from the project its points would have too few digits. */
  private meshOrigin = Point3d.createZero();
  private triangles: RealityTileGeometry | undefined;
  private pictures: readonly DrapedPicture[] = [];
  private drawnPictures: readonly DrapedPicture[] | undefined;
  private drawnColor: ColorDef | undefined;

  /** Makes the root, which has no content of its own and represents the whole earth. */
  static createRoot(params: RealityTileParams, tree: MapTileTree): MapTile {
    return new MapTile(params, tree, { level: -1, column: 0, row: 0 });
  }

  static createChild(parent: MapTile, quadId: QuadId, shifts?: CornerShifts): MapTile {
    const { loader } = parent.tree;
    const rectangle = getRectangle(parent.tree, quadId);
    const range = computeRange(parent.tree, rectangle, parent.heightRange, shifts);
    const isLeaf = parent.depth + 1 >= loader.maxDepth;
    const params = {
      ...{ parent, contentId: QuadId.getContentId(quadId), range, isLeaf },
      maximumSize: quadId.level < firstLevelWithCorners ? getSizeOfBox(parent.tree, quadId, range) : maximumSize,
    };
    return new MapTile(params, parent.tree, quadId, rectangle, shifts);
  }

  private constructor(
    params: RealityTileParams,
    tree: MapTileTree,
    quadId: QuadId,
    rectangle: MapCartoRectangle = getRectangle(tree, quadId),
    shifts?: CornerShifts,
  ) {
    super(params, tree);
    this.quadId = quadId;
    this.rectangle = rectangle;
    this.shifts = shifts;
    this.projection = new GroundProjection(tree.loader.geometry, rectangle, shifts);
    const { low, high } = rectangle.getTileFractionRange(mercator);
    this.mercatorArea = { low: { x: low.x, y: high.y }, high: { x: high.x, y: low.y } };
    this.corners = this.computeCorners();
  }

  /** Half way between the lowest and the highest ground. */
  private computeCorners(): Point3d[] {
    const { low, high } = this.heightRange;
    const height = (this.tree.loader.exaggeration * (low + high)) / 2;
    return unitSquare.map(([u, v]) => this.projection.getPoint(u, v, height));
  }

  /** Takes the heights that the ground has. What is known of a tile above holds for this one too. */
  adjustHeights(minimumHeight: number, maximumHeight: number): void {
    this.ownHeightRange = Range1d.createXX(minimumHeight, maximumHeight);
    this.range.setFrom(computeRange(this.tree, this.rectangle, this.ownHeightRange, this.shifts));
    const { low, high } = this.range;
    this.boundingSphere.center.setFrom(low.interpolate(0.5, high));
    this.boundingSphere.radius = 0.5 * low.distance(high);
    this.corners = this.computeCorners();
  }

  /** Between which heights the ground lies, as far as that is known. */
  get heightRange(): Range1d {
    let tile: RealityTile | undefined = this;
    while (tile instanceof MapTile) {
      if (tile.ownHeightRange) return tile.ownHeightRange;
      tile = tile.realityParent;
    }
    return this.tree.loader.globalHeightRange;
  }

  /** Flat ground is made when it is drawn: that takes no longer than to ask for it. */
  private get isFlat(): boolean {
    return !this.tree.loader.terrain;
  }

  override get isReady(): boolean {
    return this.isFlat || super.isReady;
  }

  override get hasGraphics(): boolean {
    return this.mesh !== undefined || (this.isFlat && this.quadId.level >= 0);
  }

  protected override _loadChildren(resolve: (children: Tile[] | undefined) => void): void {
    const { level, column, row } = this.quadId;
    const { sourceTilingScheme } = this.tree.loader;
    const isRoot = level < 0;
    const [numColumns, numRows] = isRoot
      ? [sourceTilingScheme.numberOfLevelZeroTilesX, sourceTilingScheme.numberOfLevelZeroTilesY]
      : [2, 2];
    const quads: QuadId[] = [];
    for (let j = 0; j < numRows; j++)
      for (let i = 0; i < numColumns; i++) quads.push({ level: level + 1, column: 2 * column + i, row: 2 * row + j });
    const create = (shifts: readonly Vector3d[] = []) =>
      resolve(
        quads.map((quadId, i) => {
          const [southWest, southEast, northWest, northEast] = shifts.slice(4 * i);
          return MapTile.createChild(this, quadId, northEast && [southWest, southEast, northWest, northEast]);
        }),
      );
    const { followsGcs, geometry } = this.tree.loader;
    const places = followsGcs ? quads.flatMap((quadId) => getCorners(getRectangle(this.tree, quadId))) : [];
    if (!places.some((place) => geometry.isNearProject(place))) {
      create();
      return;
    }
    geometry.getGcsShifts(places).then(create, (error: unknown) => {
      Logger.logWarning("frontend.maps", `A part of a map lies a little off: ${error}`, this.getLogIds());
      create();
    });
  }

  /** Below a tile without known heights there would be too many others in sight, or too few. */
  private get hasCertainChildren(): boolean {
    return this.isFlat || this.quadId.level < 0 || this.ownHeightRange !== undefined;
  }

  override selectRealityChildren(context: SceneContext, args: TileDrawArgs, details: TraversalDetails): void {
    if (this.hasCertainChildren) {
      super.selectRealityChildren(context, args, details);
      return;
    }
    args.insertMissing(this);
    details.shouldSelectParent = true;
  }

  // Choosing

  override getSizeProjectionCorners(): readonly Point3d[] | undefined {
    return this.quadId.level < firstLevelWithCorners ? undefined : this.corners;
  }

  override computeVisibilityFactor(args: TileDrawArgs): number {
    const factor = super.computeVisibilityFactor(args);
    return factor >= 0 && this.isOccluded() ? -1 : factor;
  }

  /** Whether the tile lies on the far side of the globe. */
  isOccluded(): boolean {
    const { eye, loader } = this.tree;
    if (this.quadId.level < 1 || !eye || loader.geometry.globeMode === GlobeMode.Plane) return false;
    const { west, south, east, north } = this.rectangle;
    // The nearest point to the eye: between the corners of a tile below the eye, the ground faces it though they don't.
    const longitude = clampLongitude(eye.place.longitude, west, east);
    const turn = Math.cos(longitude - eye.place.longitude);
    const latitude = Math.atan2(Math.sin(eye.place.latitude), Math.cos(eye.place.latitude) * turn);
    const places = [
      [longitude, Math.min(Math.max(latitude, south), north)],
      [west, south],
      [east, south],
      [west, north],
      [east, north],
    ];
    // Mountains are seen beyond the horizon.
    const limit = Math.max(0.01, Math.sqrt((2 * Math.max(0, this.heightRange.high)) / earthRadius));
    return places.every(([x, y]) => {
      scratchPlace.longitude = x;
      scratchPlace.latitude = y;
      scratchPlace.height = 0;
      const point = loader.geometry.cartographicToDb(scratchPlace, scratchPoint);
      const normal = loader.geometry.globeOrigin.vectorTo(point).normalize();
      const direction = eye.point ? eye.point.vectorTo(point).normalize() : eye.direction;
      return normal !== undefined && direction !== undefined && direction.dotProduct(normal) >= limit;
    });
  }

  /** Neighbours are made in no time. With their pictures they would be most of what is loaded. */
  override preloadProtectedTiles(): boolean {
    return true;
  }

  /** The finest first: people wait for those, and coarser ones are only drawn until they are there. */
  override computeLoadPriority(): number {
    return -this.depth;
  }

  // Content

  /** Takes the shape of the ground. */
  setMesh(mesh: TerrainMesh, system: RenderSystem): void {
    const { geometry, sourceTilingScheme, exaggeration, hasSkirts, isLit, terrain } = this.tree.loader;
    const width = (2 * Math.PI * earthRadius) / sourceTilingScheme.getNumberOfXTilesAtLevel(this.quadId.level);
    const { params, origin } = createTileMesh(mesh, {
      rectangle: this.rectangle,
      projection: this.projection,
      // Wide enough for what a parent may be off.
      skirtHeight: hasSkirts ? width * (terrain ? 0.02 : 0.002) : 0,
      width,
      exaggeration,
      normalTransform: isLit ? geometry.ecefToDb.matrix : undefined,
    });
    this.disposeMesh();
    if (terrain) {
      this.terrainMesh = mesh;
      // Finer tiles may be a little higher and lower.
      const slack = Math.min(1000, 0.002 * width);
      const { low, high } = findHeights(mesh);
      this.adjustHeights(low - slack, high + slack);
    }
    this.meshOrigin = origin;
    this.mesh = system.createRealityMesh(params);
  }

  /** The triangles of the ground in the coordinates of the model, without what hides cracks. */
  override get geometry(): RealityTileGeometry | undefined {
    const { loader } = this.tree;
    const mesh = this.terrainMesh ?? (this.isFlat ? loader.createFlatMesh(this.quadId) : undefined);
    if (!mesh || this.triangles) return this.triangles;
    const { rectangle, projection } = this;
    const { exaggeration } = loader;
    const { params, origin } = createTileMesh(mesh, { rectangle, projection, exaggeration, skirtHeight: 0, width: 1 });
    const polyface = RealityMeshParams.toPolyface(params, { transform: Transform.createTranslation(origin) });
    this.triangles = { polyfaces: polyface ? [polyface] : [] };
    return this.triangles;
  }

  override collectTileGeometry(collector: TileGeometryCollector): void {
    if (this.hasCertainChildren) super.collectTileGeometry(collector);
    else if (collector.collectTile(this) !== "reject") collector.addMissingTile(this);
  }

  override drawGraphics(args: TileDrawArgs): void {
    if (this.isFlat && !this.mesh) {
      this.setMesh(this.tree.loader.createFlatMesh(this.quadId), AppServices.renderSystem);
      this.tree.tileAdmin.onTileContentLoaded(this);
    }
    this.pictures = this.tree.findPictures(this.mercatorArea, args.context);
    super.drawGraphics(args);
  }

  /** Returns the graphic with the pictures that are there. It stays the same until others come, or another base colour. */
  override produceGraphics(): ReturnType<RealityTile["produceGraphics"]> {
    if (!this.mesh) return undefined;
    const { baseColor } = this.tree;
    const hasSameColor = this.drawnColor?.tbgr === baseColor?.tbgr;
    if (this._graphic && this.drawnPictures && hasSameColor && areSame(this.pictures, this.drawnPictures))
      return super.produceGraphics();
    const { renderSystem } = AppServices;
    const graphic = renderSystem.createRealityMeshGraphic({
      realityMesh: this.mesh,
      baseColor,
      pictures: this.pictures,
      features: this.tree.features,
      tileId: this.contentId,
      disableClipStyle: true,
    });
    if (!graphic) return undefined;
    this.drawnPictures = this.pictures;
    this.drawnColor = baseColor;
    const branch = new GraphicBranch(true);
    branch.add(graphic);
    this.disposeReprojectedGraphic();
    this.setGraphic(renderSystem.createBranch(branch, Transform.createTranslation(this.meshOrigin)));
    return super.produceGraphics();
  }

  override disposeContents(): void {
    super.disposeContents();
    this.drawnPictures = undefined;
    this.disposeMesh();
  }

  /** Forgets the tiles below that nobody has used since the time given. Returns whether this one is still of use. */
  pruneTiles(olderThan: QoTimePoint): boolean {
    let isUsed = !this.usageMarker.isExpired(olderThan);
    for (const child of this._children ?? [])
      if (child instanceof MapTile && child.pruneTiles(olderThan)) isUsed = true;
    if (isUsed || !this._children) return isUsed;
    this.disposeChildren();
    this._childrenLoadStatus = TileTreeLoadStatus.NotLoaded;
    return false;
  }

  override onGraphicsLost(): void {
    this.disposeContents();
  }

  private disposeMesh(): void {
    this.mesh?.dispose();
    this.mesh = undefined;
    this.terrainMesh = undefined;
    this.triangles = undefined;
    this.drawnPictures = undefined;
  }

  protected override _collectStatistics(statistics: RenderMemoryStatistics): void {
    this.mesh?.collectStatistics(statistics);
  }
}

/** Returns what a tile covers. Those at the edge of a map that ends before the pole go on to it. */
function getRectangle({ loader }: MapTileTree, { level, column, row }: QuadId): MapCartoRectangle {
  const scheme = loader.sourceTilingScheme;
  const rectangle = scheme.tileXYToRectangle(column, row, level);
  const lastRow = scheme.getNumberOfYTilesAtLevel(level) - 1;
  const [northRow, southRow] = scheme.rowZeroAtNorthPole ? [0, lastRow] : [lastRow, 0];
  if (row === northRow) rectangle.high.y = Math.PI / 2;
  if (row === southRow) rectangle.low.y = -Math.PI / 2;
  return rectangle;
}

/** Returns how large the box of a coarse tile is, by its radius, when the tile itself is as large as it may be. */
function getSizeOfBox({ loader }: MapTileTree, { level }: QuadId, range: Range3d): number {
  const width = (2 * Math.PI * earthRadius) / loader.sourceTilingScheme.getNumberOfXTilesAtLevel(level);
  return (maximumSize * range.diagonal().magnitude()) / (2 * width);
}

/** In the order of `CornerShifts`. */
function getCorners({ west, south, east, north }: MapCartoRectangle): Cartographic[] {
  return [
    new Cartographic(west, south),
    new Cartographic(east, south),
    new Cartographic(west, north),
    new Cartographic(east, north),
  ];
}

/** Returns a box around the ground of a tile at all heights that it may have. */
function computeRange(
  tree: MapTileTree,
  rectangle: MapCartoRectangle,
  heights: Range1d,
  shifts: readonly Vector3d[] = [],
): Range3d {
  const range = computeUnmovedRange(tree, rectangle, heights);
  if (shifts.length === 0) return range;
  const [low, high] = [range.low.clone(), range.high.clone()];
  range.setNull();
  for (const shift of shifts) {
    range.extendPoint(low.plus(shift));
    range.extendPoint(high.plus(shift));
  }
  return range;
}

function computeUnmovedRange({ loader }: MapTileTree, rectangle: MapCartoRectangle, heights: Range1d): Range3d {
  const { geometry, exaggeration } = loader;
  const { west, south, east, north } = rectangle;
  const range = Range3d.createNull();
  const ends = [
    [west, south],
    [east, south],
    [west, north],
    [east, north],
    [(west + east) / 2, (south + north) / 2],
  ].map(([longitude, latitude]) =>
    [0, heights.low, heights.high].map((height) =>
      geometry.cartographicToDb(new Cartographic(longitude, latitude, exaggeration * height)),
    ),
  );
  if (geometry.globeMode === GlobeMode.Plane) {
    for (const point of ends.flat()) range.extendPoint(point);
    return range;
  }
  // The patch counts latitudes on the sphere that the ellipsoid is a picture of.
  const toSphere = (latitude: number) => Math.atan(polarRatio * Math.tan(latitude));
  const patch = EllipsoidPatch.createCapture(
    geometry.earthEllipsoid,
    AngleSweep.createStartEndRadians(west, east),
    AngleSweep.createStartEndRadians(toSphere(south), toSphere(north)),
  ).range();
  // Its ground at a height is the patch, moved by the directions that are "up" on it.
  for (const [ground, low, high] of ends)
    for (const end of [low, high]) {
      const [x, y, z] = [end.x - ground.x, end.y - ground.y, end.z - ground.z];
      range.extendXYZ(patch.low.x + x, patch.low.y + y, patch.low.z + z);
      range.extendXYZ(patch.high.x + x, patch.high.y + y, patch.high.z + z);
    }
  return range;
}

/** Returns between which heights a surface lies. One that was cut out of a larger one doesn't reach its ends. */
function findHeights({ heights, minimumHeight, maximumHeight }: TerrainMesh): Range1d {
  let [lowest, highest] = [32_767, 0];
  for (const height of heights) {
    if (height < lowest) lowest = height;
    if (height > highest) highest = height;
  }
  const scale = (maximumHeight - minimumHeight) / 32_767;
  return Range1d.createXX(minimumHeight + lowest * scale, minimumHeight + highest * scale);
}

/** Returns the longitude between two others that is nearest to a third one, around the earth. */
function clampLongitude(longitude: number, west: number, east: number): number {
  if (longitude >= west && longitude <= east) return longitude;
  const getDistance = (other: number) => Math.abs(Math.atan2(Math.sin(other - longitude), Math.cos(other - longitude)));
  return getDistance(west) < getDistance(east) ? west : east;
}

function areSame(some: readonly DrapedPicture[], others: readonly DrapedPicture[]): boolean {
  return (
    some === others ||
    (some.length === others.length &&
      some.every((picture, i) => {
        const other = others[i];
        return (
          picture.texture === other.texture &&
          picture.transparency === other.transparency &&
          picture.featureIndex === other.featureIndex &&
          isSameArea(picture.rectangle, other.rectangle) &&
          isSameArea(picture.clip ?? picture.rectangle, other.clip ?? other.rectangle)
        );
      }))
  );
}

function isSameArea(a: MercatorArea, b: MercatorArea): boolean {
  return a.low.x === b.low.x && a.low.y === b.low.y && a.high.x === b.high.x && a.high.y === b.high.y;
}

const polarRatio = Constant.earthRadiusWGS84.polar / earthRadius;
const scratchPlace = new Cartographic();
const scratchPoint = Point3d.createZero();
