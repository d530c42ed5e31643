/*
 * Keeps the last point of the current chain, so that each later point reaches `handleXYZXYZ` as
 * the end of a segment.
 */
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Receives the segments between successive points of each chain. */
export class PointStreamXYZXYZHandlerBase extends PointStreamXYZHandlerBase {
  private hasPrevious = false;
  private x0 = 0;
  private y0 = 0;
  private z0 = 0;

  override startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    // Otherwise a segment would join the end of one chain to the start of the next.
    this.hasPrevious = false;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    // A chain of n points gives n - 1 segments, a single point none.
    if (this.hasPrevious) this.handleXYZXYZ(this.x0, this.y0, this.z0, x, y, z);
    this.hasPrevious = true;
    this.x0 = x;
    this.y0 = y;
    this.z0 = z;
  }

  handleXYZXYZ(_x0: number, _y0: number, _z0: number, _x1: number, _y1: number, _z1: number): void {}
}
