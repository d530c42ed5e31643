import { GrowableXYZArray } from "./GrowableXYZArray.ts";
import type { MultiLineStringDataVariant } from "./MultiLineStringDataVariant.ts";
import { ReusableObjectCache } from "./ReusableObjectCache.ts";

/** Lends packed arrays to clippers, which would otherwise make one for every fragment of every facet. */
export class GrowableXYZArrayCache extends ReusableObjectCache<GrowableXYZArray> {
  createForCache(numPoints: number = 10, growthFactor: number = 1.5): GrowableXYZArray {
    return new GrowableXYZArray(numPoints, growthFactor);
  }

  clearForCache(array: GrowableXYZArray): void {
    array.clear();
  }

  grabAndFill(data: MultiLineStringDataVariant): GrowableXYZArray {
    const array = this.grabFromCache();
    array.pushFrom(data);
    return array;
  }
}
