import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Receives the segments between successive points of each chain. */
export class PointStreamXYZXYZHandlerBase extends PointStreamXYZHandlerBase {
  private hasPrevious = false;
  private _x0 = 0;
  private _y0 = 0;
  private _z0 = 0;

  override startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    this.hasPrevious = false;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    if (this.hasPrevious) this.handleXYZXYZ(this._x0, this._y0, this._z0, x, y, z);
    this.hasPrevious = true;
    this._x0 = x;
    this._y0 = y;
    this._z0 = z;
  }

  handleXYZXYZ(_x0: number, _y0: number, _z0: number, _x1: number, _y1: number, _z1: number): void {}
}
