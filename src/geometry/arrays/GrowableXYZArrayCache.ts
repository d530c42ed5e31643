import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { GrowableXYZArray } from "./GrowableXYZArray.ts";

/** Keeps objects that are expensive to make for their next use. A grabbed object belongs to the caller until it is dropped. */
abstract class ReusableObjectCache<T> {
  private readonly idle: T[] = [];

  protected abstract createForCache(): T;
  /** Empties an object that was dropped. */
  protected abstract clearForCache(object: T): void;

  /** An empty object, new only when none is idle. */
  grabFromCache(): T {
    return this.idle.pop() ?? this.createForCache();
  }

  /** Takes an object back. The caller must not use it any more. */
  dropToCache(object: T): void {
    this.clearForCache(object);
    this.idle.push(object);
  }

  /** Takes all objects of the list back and leaves the list empty. */
  dropAllToCache(objects: T[]): void {
    for (const object of objects) this.dropToCache(object);
    objects.length = 0;
  }
}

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
