import { IndexedXYZCollection } from "./IndexedXYZCollection.ts";

/** An indexed sequence of points that can also be changed. */
export abstract class IndexedReadWriteXYZCollection extends IndexedXYZCollection {
  abstract pushXYZ(x: number, y: number, z: number): void;
  abstract reverseInPlace(): void;

  /** Appends all points of the source, which may be this very collection, and returns their number. */
  pushIndexedXYZCollection(source: IndexedXYZCollection): number {
    const count = source.length;
    for (let i = 0; i < count; i++) {
      this.pushXYZ(
        source.getXAtUncheckedPointIndex(i),
        source.getYAtUncheckedPointIndex(i),
        source.getZAtUncheckedPointIndex(i),
      );
    }
    return count;
  }
}
