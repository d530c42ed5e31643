import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import type { Tile } from "./Tile.ts";
import type { TileUser } from "./TileUser.ts";

export interface TileGeometryCollectorOptions {
  /** For whom missing tiles are loaded. */
  readonly user: TileUser;
  /** How far the geometry may be from the true one, in metres. */
  readonly chordTolerance: number;
  /** Where geometry is wanted, in the coordinates of the tree or, with `transform`, in those that it maps to. */
  readonly range: Range3d;
  readonly transform?: Transform;
}

/** Collects the geometry of loaded tiles within a range, and has the missing ones loaded. */
export class TileGeometryCollector {
  readonly polyfaces: IndexedPolyface[] = [];
  protected readonly _options: TileGeometryCollectorOptions;
  private readonly missing = new Set<Tile>();
  private isLoading = false;

  constructor(options: TileGeometryCollectorOptions) {
    this._options = options;
  }

  /** Whether geometry is missing that is still to come: collect again later, with a new collector. */
  get isAllGeometryLoaded(): boolean {
    return !this.isLoading && this.missing.size === 0;
  }

  /** Says what to do with a tile: take its geometry, look at its children instead, or leave it out with them. */
  collectTile(tile: Tile): "accept" | "continue" | "reject" {
    const transform = this._options.transform;
    const range = transform ? transform.multiplyRange(tile.range) : tile.range;
    if (!range.intersectsRange(this._options.range)) return "reject";
    if (!tile.isDisplayable) return "continue";
    const scale = transform ? transform.matrix.columnX().magnitude() : 1;
    const tolerance = (tile.radius * scale) / tile.maximumSize;
    return tile.isLeaf || tolerance <= this._options.chordTolerance ? "accept" : "continue";
  }

  /** Notes that tiles or a tree are being loaded. */
  markLoading(): void {
    this.isLoading = true;
  }

  addMissingTile(tile: Tile): void {
    this.missing.add(tile);
  }

  /** Asks for the tiles that were missing. */
  requestMissingTiles(): void {
    const [first] = this.missing;
    first?.tree.tileAdmin.requestTiles(this._options.user, this.missing);
  }
}
