import { Cartographic } from "#common/geo/Cartographic.ts";
import { GeoCoordStatus } from "#common/geo/GeoCoordStatus.ts";
import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import { Logger } from "#core/logging/Logger.ts";
import { LogLevel } from "#core/logging/LogLevel.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import type { GeoConverter } from "#frontend/connection/GeoServices.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { BatchedTileIdMap } from "#frontend/tiles/gltf/BatchedTileIdMap.ts";
import { createDefaultViewFlagOverrides } from "#frontend/tiles/model/viewFlagOverrides.ts";
import type { Tile } from "#frontend/tiles/Tile.ts";
import type { TileDrawArgs } from "#frontend/tiles/TileDrawArgs.ts";
import { TileTree, type TileTreeParams } from "#frontend/tiles/TileTree.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { RealityTile, type RealityTileParams } from "./RealityTile.ts";
import type { RealityTileLoader } from "./RealityTileLoader.ts";
import { RealityTilePart } from "./RealityTilePart.ts";
import { TraversalChildrenDetails, TraversalDetails } from "./TraversalDetails.ts";

const logCategory = "frontend.tiles";

export interface RealityTileTreeParams extends TileTreeParams {
  readonly loader: RealityTileLoader;
  readonly rootTile: RealityTileParams;
  readonly yAxisUp?: boolean;
  /** Whether the connection can tell where places on the earth lie in the model's projection. */
  readonly gcsConverterAvailable?: boolean;
  /** From the coordinates of the tiles to those of the earth. */
  readonly rootToEcef?: Transform;
  readonly baseUrl?: string;
  /** Whether collected geometry is moved to the model's projection too. */
  readonly reprojectGeometry?: boolean;
}

/** The tiles of a reality data set. */
export class RealityTileTree extends TileTree {
  readonly loader: RealityTileLoader;
  readonly yAxisUp: boolean;
  /** Where the model's projection is used. */
  readonly cartesianRange: Range3d;
  /** Over which distance the plane earth goes over into the round one, in metres. */
  readonly cartesianTransitionDistance: number;
  readonly baseUrl: string | undefined;
  readonly reprojectGeometry: boolean;
  readonly rootTile: RealityTile;
  private readonly geoConverter: GeoConverter | undefined;
  private readonly rootToEcef: Transform | undefined;
  private readonly ecefToDb: Transform | undefined;
  private readonly traversalByDepth: TraversalChildrenDetails[] = [];

  constructor(params: RealityTileTreeParams) {
    super(params);
    this.loader = params.loader;
    this.yAxisUp = params.yAxisUp === true;
    this.cartesianRange = getCartesianRange(params.varnix);
    this.cartesianTransitionDistance = Math.hypot(this.cartesianRange.xLength(), this.cartesianRange.yLength()) / 4;
    this.geoConverter = params.gcsConverterAvailable ? params.varnix.geoServices.getConverter("WGS84") : undefined;
    this.baseUrl = params.baseUrl;
    this.reprojectGeometry = params.reprojectGeometry === true;
    this.rootToEcef = params.rootToEcef;
    const dbToRoot = this.location.inverse();
    const dbToEcef = dbToRoot && params.rootToEcef?.multiplyTransformTransform(dbToRoot);
    this.ecefToDb = dbToEcef?.inverse();
    this.rootTile = this.createTile(params.rootTile);
  }

  /** Makes a tile of this tree. */
  createTile(params: RealityTileParams): RealityTile {
    return new RealityTile(params, this);
  }

  /** Returns tiles that each show a part of what the tile holds. */
  divideTile(tile: RealityTile): RealityTile[] {
    return RealityTilePart.divide(tile);
  }

  /** The properties of features that its tiles give ids to; absent if they have none. */
  get batchTableProperties(): BatchedTileIdMap | undefined {
    return this.loader.batchTableProperties;
  }

  override get is3d(): boolean {
    return true;
  }

  override get maxDepth(): number {
    return this.loader.maxDepth;
  }

  override get viewFlagOverrides(): ViewFlagOverrides {
    return createDefaultViewFlagOverrides({});
  }

  override get parentsAndChildrenExclusive(): boolean {
    return false;
  }

  getTraversalChildren(depth: number): TraversalChildrenDetails {
    while (this.traversalByDepth.length <= depth) this.traversalByDepth.push(new TraversalChildrenDetails());
    return this.traversalByDepth[depth];
  }

  protected override _selectTiles(args: TileDrawArgs): Tile[] {
    const { context } = args;
    const details = new TraversalDetails();
    this.rootTile.selectRealityTiles(context, args, details);
    if (this.loader.minDepth !== undefined) {
      this.rootTile.preloadRealityTilesAtDepth(this.loader.minDepth, context, args);
    }
    if (!this.tileAdmin.isMobile) this.rootTile.preloadProtectedTiles(args, context);
    return details.queuedChildren;
  }

  /** Adds what colours the tiles by other models, for trees that see to that by themselves. */
  protected collectClassifierGraphics(_args: TileDrawArgs, _selectedTiles: readonly Tile[]): void {}

  override draw(args: TileDrawArgs): void {
    const tiles = this.selectTiles(args);
    if (Logger.isEnabled(logCategory, LogLevel.Trace)) this.logTiles(`Selected in ${this.id}`, tiles);
    for (const tile of tiles) {
      args.markSelected(tile);
      tile.drawGraphics(args);
    }
    if (args.shouldCollectClassifierGraphics) this.collectClassifierGraphics(args, tiles);
    args.drawGraphics();
  }

  override prune(): void {
    const olderThan = QoTimePoint.now().minus(this.tileAdmin.tileExpirationTime);
    this.rootTile.purgeContents(olderThan, !this.tileAdmin.isMobile);
  }

  // Projection

  /** Whether the children of a tile have to be moved to where the model's projection has them. */
  doReprojectChildren(tile: Tile): boolean {
    if (!(tile instanceof RealityTile) || !this.geoConverter || !this.rootToEcef || !this.ecefToDb) return false;
    const range = this.location.isIdentity ? tile.range : this.location.multiplyRange(tile.range);
    return this.cartesianRange.intersectsRange(range);
  }

  /** Hands over the children of a tile, moved if they have to be. */
  async reprojectAndResolveChildren(
    parent: Tile,
    children: Tile[],
    resolve: (children: Tile[] | undefined) => void,
  ): Promise<void> {
    if (this.doReprojectChildren(parent)) {
      const tiles = children.filter((child) => child instanceof RealityTile);
      const transforms = await Promise.all(tiles.map((tile) => this.computeReprojection(tile)));
      for (const [index, transform] of transforms.entries()) if (transform) tiles[index].reproject(transform);
    }
    resolve(children);
  }

  /** Returns what takes a tile to the model's projection; `undefined` if it is there, or lies outside of it. */
  private async computeReprojection(tile: RealityTile): Promise<Transform | undefined> {
    const dbToRoot = this.location.inverse();
    if (!this.geoConverter || !this.rootToEcef || !dbToRoot) return undefined;
    const { center } = tile.range;
    // The middle, and a step both ways along each axis: so neighbours have the same error where they meet.
    const size = Math.max(1, tile.radius / 2);
    const steps = [1, 2, 4].flatMap((axis) =>
      [size, -size].map((step) => [axis & 1, (axis >> 1) & 1, axis >> 2].map((unit) => unit * step)),
    );
    const points = [center, ...steps.map(([x, y, z]) => Point3d.create(center.x + x, center.y + y, center.z + z))];
    const places = points.map((point) => Cartographic.fromEcef(this.rootToEcef?.multiplyPoint3d(point) ?? point));
    const found = places.filter((place) => place !== undefined);
    if (found.length < points.length) return undefined;
    const { varnixCoords } = await this.geoConverter.getVarnixCoordinatesFromGeoCoordinates(
      found.map(({ longitudeDegrees: x, latitudeDegrees: y, height: z }) => ({ x, y, z })),
    );
    if (varnixCoords.some(({ s: status }) => status !== GeoCoordStatus.Success)) return undefined;
    const projected = varnixCoords.map(({ p }) => dbToRoot.multiplyPoint3d(Point3d.fromJSON(p)));
    const columns = [1, 3, 5].map((i) => projected[i + 1].vectorTo(projected[i]).scale(0.5 / size)) as Vectors;
    return Transform.createOriginAndMatrixColumns(projected[0], ...columns).multiplyTransformTransform(
      Transform.createTranslationXYZ(-center.x, -center.y, -center.z),
    );
  }

  /** Writes how many tiles there are of each depth, to look into problems with tiles. */
  logTiles(label: string, tiles: Iterable<Tile>): void {
    const counts = new Map<number, number>();
    let count = 0;
    let min = 10_000;
    let max = -10_000;
    for (const { depth } of tiles) {
      count++;
      min = Math.min(min, depth);
      max = Math.max(max, depth);
      counts.set(depth, (counts.get(depth) ?? 0) + 1);
    }
    const depths = [...counts].map(([depth, number]) => `${depth}(x${number}), `).join("");
    Logger.logTrace(logCategory, `${label}: ${count} Min: ${min} Max: ${max} Depths: ${depths}`);
  }
}

type Vectors = [ReturnType<Point3d["vectorTo"]>, ReturnType<Point3d["vectorTo"]>, ReturnType<Point3d["vectorTo"]>];

/** How far around the project its projection is used, in metres. Places further away lie on the round earth. */
const cartesianMargin = 10_000;

/** Returns where a connection's projection is used, in the world. Whatever shows the surroundings has to agree on it. */
export function getCartesianRange({ projectExtents }: Pick<VarnixConnection, "projectExtents">): Range3d {
  const range = projectExtents.clone();
  range.expandInPlace(cartesianMargin);
  return range;
}
