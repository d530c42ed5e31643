import type { ViewFlagOverrides } from "#common/render/ViewFlags.ts";
import { QoTimePoint } from "#core/time/QoTimePoint.ts";
import { AppServices } from "#frontend/AppServices.ts";
import type { RegisteredTree } from "#frontend/connection/TileTreeRegistry.ts";
import type { VarnixConnection } from "#frontend/connection/VarnixConnection.ts";
import type { RenderClipVolume } from "#frontend/render/RenderClipVolume.ts";
import type { RenderMemoryStatistics } from "#frontend/render/RenderMemoryStatistics.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Tile } from "./Tile.ts";
import type { TileAdmin } from "./TileAdmin.ts";
import type { TileDrawArgs } from "./TileDrawArgs.ts";
import type { TileGeometryCollector } from "./TileGeometryCollector.ts";

/** Which requests go first: all of a smaller number before any of a greater one. */
export const TileLoadPriority = {
  /** The graphics of elements that change while the user edits. */
  Dynamic: 0,
  /** Models. */
  Primary: 1,
  /** Terrain below the models. */
  Terrain: 2,
  /** Images and reality data around the models. */
  Context: 3,
  Map: 4,
  /** Models that only colour others. */
  Classifier: 5,
} as const;
export type TileLoadPriority = (typeof TileLoadPriority)[keyof typeof TileLoadPriority];

export interface TileTreeParams {
  readonly varnix: VarnixConnection;
  readonly id: string;
  readonly modelId: string;
  /** From the coordinates of the tree to the world. */
  readonly location: Transform;
  readonly priority: TileLoadPriority;
}

/** The tiles that show one model, reality data set or graphic. Several views draw from one tree. */
export abstract class TileTree implements RegisteredTree {
  readonly varnix: VarnixConnection;
  readonly tileAdmin: TileAdmin;
  readonly id: string;
  readonly modelId: string;
  readonly location: Transform;
  readonly priority: TileLoadPriority;
  lastDrawn = QoTimePoint.now();
  private _isDisposed = false;

  protected constructor(params: TileTreeParams) {
    this.varnix = params.varnix;
    this.tileAdmin = AppServices.tileAdmin;
    this.id = params.id;
    this.modelId = params.modelId;
    this.location = params.location;
    this.priority = params.priority;
  }

  abstract get rootTile(): Tile;
  abstract get is3d(): boolean;
  /** The depth from which on tiles have no children; `undefined` when the tree doesn't limit it. */
  abstract get maxDepth(): number | undefined;
  /** View flags that hold for this tree whatever the view says. */
  abstract get viewFlagOverrides(): ViewFlagOverrides;

  /** Chooses the tiles to draw, nearest first if their order doesn't matter. */
  protected abstract _selectTiles(args: TileDrawArgs): Tile[];
  /** Selects tiles and adds their graphics to the scene. */
  abstract draw(args: TileDrawArgs): void;
  /** Frees tiles that have not been used for a while. */
  abstract prune(): void;

  get is2d(): boolean {
    return !this.is3d;
  }

  get isDisposed(): boolean {
    return this._isDisposed;
  }

  /** What the tree covers, in its own coordinates. */
  get range(): Range3d {
    return this.rootTile.range;
  }

  /** What the tree's content covers, if that is known to be less than `range`. */
  get contentRange(): Range3d | undefined {
    return this.rootTile.hasContentRange ? this.rootTile.contentRange : undefined;
  }

  /** From the coordinates of the connection's model to the world: reality data may lie elsewhere. */
  get varnixTransform(): Transform {
    return this.location;
  }

  /** Cuts the tree in every view. */
  get clipVolume(): RenderClipVolume | undefined {
    return undefined;
  }

  /** Changes whenever the geometry of the model does; `undefined` for trees that aren't made by the backend. */
  get geometryGuid(): string | undefined {
    return undefined;
  }

  /** Changes whenever something else does that tiles show. */
  get contentIdQualifier(): string | undefined {
    return undefined;
  }

  /** Whether the tree follows the changes of its model by itself for now. */
  get isBeingEdited(): boolean {
    return false;
  }

  /** Whether a tile and its children are never drawn together. */
  get parentsAndChildrenExclusive(): boolean {
    return true;
  }

  /** Chooses the tiles to draw for a view. Reports those that are missing to the scene context. */
  selectTiles(args: TileDrawArgs): Tile[] {
    this.lastDrawn = args.now;
    return this._selectTiles(args);
  }

  /** Hands the collector the geometry of loaded tiles. Only some kinds of trees keep geometry. */
  collectTileGeometry(collector: TileGeometryCollector): void {
    this.rootTile.collectTileGeometry(collector);
  }

  /** Returns the measured point that is drawn at a place, in the tree's coordinates. Only scans have some. */
  findPointAt(_place: XYAndZ): Point3d | undefined {
    return undefined;
  }

  collectStatistics(statistics: RenderMemoryStatistics): void {
    this.rootTile.collectStatistics(statistics);
  }

  dispose(): void {
    if (this._isDisposed) return;
    this._isDisposed = true;
    this.rootTile.dispose();
  }
}
