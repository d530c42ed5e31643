import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { IndexedReadWriteXYZCollection } from "./IndexedReadWriteXYZCollection.ts";

/** Shows a plain array of points as an indexed collection. It works on the caller's array itself, not on a copy. */
export class Point3dArrayCarrier extends IndexedReadWriteXYZCollection {
  readonly data: Point3d[];

  constructor(data: Point3d[]) {
    super();
    this.data = data;
  }

  get length(): number {
    return this.data.length;
  }

  isValidIndex(index: number): boolean {
    return this.isIndexValid(index);
  }

  getXAtUncheckedPointIndex(index: number): number {
    return this.data[index].x;
  }

  getYAtUncheckedPointIndex(index: number): number {
    return this.data[index].y;
  }

  getZAtUncheckedPointIndex(index: number): number {
    return this.data[index].z;
  }

  pushXYZ(x: number, y: number, z: number): void {
    this.data.push(new Point3d(x, y, z));
  }

  /** Appends a copy of the point. */
  push(point: XYAndZ): void {
    this.pushXYZ(point.x, point.y, point.z);
  }

  /** Removes the last point. */
  pop(): void {
    this.data.pop();
  }

  clear(): void {
    this.data.length = 0;
  }

  reverseInPlace(): void {
    this.data.reverse();
  }
}
