import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Collects every chain of points in a packed array of its own. Empty chains and the nesting are lost. */
export class PointStreamGrowableXYZArrayCollector extends PointStreamXYZHandlerBase {
  private _currentData: GrowableXYZArray | undefined;
  private _pointArrays: GrowableXYZArray[] | undefined;

  override startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    this._currentData = undefined;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    this._currentData ??= new GrowableXYZArray();
    this._currentData.pushXYZ(x, y, z);
  }

  override endChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    if (!this._currentData) return;
    this._pointArrays ??= [];
    this._pointArrays.push(this._currentData);
    this._currentData = undefined;
  }

  /** Hands the arrays over and forgets them. No value when there were no points. */
  claimArrayOfGrowableXYZArray(): GrowableXYZArray[] | undefined {
    const arrays = this._pointArrays;
    this._pointArrays = undefined;
    return arrays;
  }
}
