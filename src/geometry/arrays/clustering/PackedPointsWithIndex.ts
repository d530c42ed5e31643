import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** Where each of many values went when repeated ones were removed. */
class IndexMap {
  /** Stands for a value that went nowhere. */
  static readonly invalidIndex: number = 0xffffffff;

  /** For the index of each value before, its index among those that remain. */
  readonly oldToNew: Uint32Array;

  constructor(numOldIndexEntry: number) {
    this.oldToNew = new Uint32Array(numOldIndexEntry).fill(IndexMap.invalidIndex);
  }

  /** Replaces old indices by new ones. False when some don't exist, which become `invalidIndex`. */
  updateIndices(indices: number[]): boolean {
    let isValid = true;
    for (let i = 0; i < indices.length; i++) {
      const index: number | undefined = this.oldToNew[indices[i]];
      if (index === undefined) isValid = false;
      indices[i] = index ?? IndexMap.invalidIndex;
    }
    return isValid;
  }
}

/** Numbers that remain of many. */
export class PackedNumbersWithIndex extends IndexMap {
  readonly packedNumbers: number[] = [];
}

/** Points in the plane that remain of many. */
export class PackedPoint2dsWithIndex extends IndexMap {
  readonly growablePackedPoints: GrowableXYArray;

  constructor(numOldIndexEntry: number, numPackedPoints: number) {
    super(numOldIndexEntry);
    this.growablePackedPoints = new GrowableXYArray(numPackedPoints);
  }
}

/** Points that remain of many: in the list or in the packed array, whichever they came in. */
export class PackedPointsWithIndex extends IndexMap {
  readonly packedPoints: Point3d[] = [];
  readonly growablePackedPoints: GrowableXYZArray;

  constructor(numOldIndexEntry: number, numPackedPoints: number) {
    super(numOldIndexEntry);
    this.growablePackedPoints = new GrowableXYZArray(numPackedPoints);
  }
}
