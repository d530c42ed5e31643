import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { PointStreamXYZHandlerBase } from "./PointStreamXYZHandlerBase.ts";

/** Collects every chain of points in a packed array of its own. Empty chains and the nesting are lost. */
export class PointStreamGrowableXYZArrayCollector extends PointStreamXYZHandlerBase {
  private currentData: GrowableXYZArray | undefined;
  private pointArrays: GrowableXYZArray[] | undefined;

  override startChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    this.currentData = undefined;
  }

  override handleXYZ(x: number, y: number, z: number): void {
    this.currentData ??= new GrowableXYZArray();
    this.currentData.pushXYZ(x, y, z);
  }

  override endChain(_chainData: MultiLineStringDataVariant, _isLeaf: boolean): void {
    if (!this.currentData) return;
    this.pointArrays ??= [];
    this.pointArrays.push(this.currentData);
    this.currentData = undefined;
  }

  /** Hands the arrays over and forgets them. No value when there were no points. */
  claimArrayOfGrowableXYZArray(): GrowableXYZArray[] | undefined {
    const arrays = this.pointArrays;
    this.pointArrays = undefined;
    return arrays;
  }
}
