import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { IndexedXYZCollection } from "./IndexedXYZCollection.ts";

/** Walks a collection in index order. The collection may grow or shrink on the way. */
export class PointsIterator implements IterableIterator<Point3d, undefined> {
  private readonly _collection: IndexedXYZCollection;
  /** The point last returned. */
  private _curIndex = -1;

  constructor(collection: IndexedXYZCollection) {
    this._collection = collection;
  }

  next(): IteratorResult<Point3d, undefined> {
    this._curIndex++;
    if (this._curIndex >= this._collection.length) return { done: true, value: undefined };
    return { done: false, value: this._collection.getPoint3dAtUncheckedPointIndex(this._curIndex) };
  }

  [Symbol.iterator](): this {
    return this;
  }
}
