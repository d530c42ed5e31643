import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/**
 * A sequence of points in the plane that is read by index, however it is stored. The coordinate getters and members
 * with "Unchecked" in their names trust their indices; all others give no value for an invalid one.
 */
export abstract class IndexedXYCollection {
  /** The number of points. */
  abstract get length(): number;
  abstract getXAtUncheckedPointIndex(index: number): number;
  abstract getYAtUncheckedPointIndex(index: number): number;

  isIndexValid(index: number): boolean {
    return index >= 0 && index < this.length;
  }

  getPoint2dAtUncheckedPointIndex(index: number, result?: Point2d): Point2d {
    return Point2d.create(this.getXAtUncheckedPointIndex(index), this.getYAtUncheckedPointIndex(index), result);
  }

  /** The point at a fraction of the way from point i to point j. */
  interpolate(i: number, fraction: number, j: number, result?: Point2d): Point2d | undefined {
    if (!this.isIndexValid(i) || !this.isIndexValid(j)) return undefined;
    const rest = 1 - fraction;
    return Point2d.create(
      rest * this.getXAtUncheckedPointIndex(i) + fraction * this.getXAtUncheckedPointIndex(j),
      rest * this.getYAtUncheckedPointIndex(i) + fraction * this.getYAtUncheckedPointIndex(j),
      result,
    );
  }

  /** Twice the area of the triangle of three points, positive when they are counterclockwise. */
  crossProductIndexIndexIndex(originIndex: number, targetAIndex: number, targetBIndex: number): number | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(targetAIndex) || !this.isIndexValid(targetBIndex)) {
      return undefined;
    }
    return this.crossProductFrom(
      this.getXAtUncheckedPointIndex(originIndex),
      this.getYAtUncheckedPointIndex(originIndex),
      targetAIndex,
      targetBIndex,
    );
  }

  /** Twice the area of the triangle of the origin and two points, positive when they are counterclockwise. */
  crossProductXAndYIndexIndex(origin: XAndY, targetAIndex: number, targetBIndex: number): number | undefined {
    if (!this.isIndexValid(targetAIndex) || !this.isIndexValid(targetBIndex)) return undefined;
    return this.crossProductFrom(origin.x, origin.y, targetAIndex, targetBIndex);
  }

  private crossProductFrom(x: number, y: number, indexA: number, indexB: number): number {
    return Geometry.crossProductXYXY(
      this.getXAtUncheckedPointIndex(indexA) - x,
      this.getYAtUncheckedPointIndex(indexA) - y,
      this.getXAtUncheckedPointIndex(indexB) - x,
      this.getYAtUncheckedPointIndex(indexB) - y,
    );
  }
}
