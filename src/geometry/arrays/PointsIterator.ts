import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedXYZCollection } from "./IndexedXYZCollection.ts";

/** Walks a collection in index order. The collection may grow or shrink on the way. */
export class PointsIterator implements IterableIterator<Point3d, undefined> {
  private readonly collection: IndexedXYZCollection;
  /** The point last returned. */
  private curIndex = -1;

  constructor(collection: IndexedXYZCollection) {
    this.collection = collection;
  }

  next(): IteratorResult<Point3d, undefined> {
    this.curIndex++;
    if (this.curIndex >= this.collection.length) return { done: true, value: undefined };
    return { done: false, value: this.collection.getPoint3dAtUncheckedPointIndex(this.curIndex) };
  }

  [Symbol.iterator](): this {
    return this;
  }
}
