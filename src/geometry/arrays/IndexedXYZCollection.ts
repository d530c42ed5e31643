import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { PointsIterator } from "./PointsIterator.ts";

/**
 * A sequence of points that is read by index, however it is stored. Code on polygons and polylines is written against
 * this, once for packed points and for plain arrays of points.
 *
 * A member with "Unchecked" in its name, and the three coordinate getters, trust their indices. All others give no
 * value for an index outside 0 to `length` - 1.
 */
export abstract class IndexedXYZCollection {
  /** The number of points. */
  abstract get length(): number;
  abstract getXAtUncheckedPointIndex(index: number): number;
  abstract getYAtUncheckedPointIndex(index: number): number;
  abstract getZAtUncheckedPointIndex(index: number): number;

  isIndexValid(index: number): boolean {
    return index >= 0 && index < this.length;
  }

  /** Any whole number as an index: `length` is 0 again, -1 is the last point. */
  cyclicIndex(index: number): number {
    return Geometry.modulo(index, this.length);
  }

  /** Walks the points in order, with a new object for each. */
  [Symbol.iterator](): PointsIterator {
    return new PointsIterator(this);
  }

  // Points and vectors

  getPoint3dAtUncheckedPointIndex(index: number, result?: Point3d): Point3d {
    return Point3d.create(
      this.getXAtUncheckedPointIndex(index),
      this.getYAtUncheckedPointIndex(index),
      this.getZAtUncheckedPointIndex(index),
      result,
    );
  }

  getPoint3dAtCheckedPointIndex(index: number, result?: Point3d): Point3d | undefined {
    return this.isIndexValid(index) ? this.getPoint3dAtUncheckedPointIndex(index, result) : undefined;
  }

  /** The coordinates of a point as a vector. */
  getVector3dAtCheckedVectorIndex(index: number, result?: Vector3d): Vector3d | undefined {
    if (!this.isIndexValid(index)) return undefined;
    return Vector3d.create(
      this.getXAtUncheckedPointIndex(index),
      this.getYAtUncheckedPointIndex(index),
      this.getZAtUncheckedPointIndex(index),
      result,
    );
  }

  /** Returns the vector from point A to point B. */
  vectorIndexIndex(indexA: number, indexB: number, result?: Vector3d): Vector3d | undefined {
    if (!this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return undefined;
    return this.vectorUncheckedIndexIndex(indexA, indexB, result);
  }

  vectorUncheckedIndexIndex(indexA: number, indexB: number, result?: Vector3d): Vector3d {
    return Vector3d.create(
      this.getXAtUncheckedPointIndex(indexB) - this.getXAtUncheckedPointIndex(indexA),
      this.getYAtUncheckedPointIndex(indexB) - this.getYAtUncheckedPointIndex(indexA),
      this.getZAtUncheckedPointIndex(indexB) - this.getZAtUncheckedPointIndex(indexA),
      result,
    );
  }

  /** Returns the vector from the origin to point B. */
  vectorXYAndZIndex(origin: XYAndZ, indexB: number, result?: Vector3d): Vector3d | undefined {
    if (!this.isIndexValid(indexB)) return undefined;
    return Vector3d.create(
      this.getXAtUncheckedPointIndex(indexB) - origin.x,
      this.getYAtUncheckedPointIndex(indexB) - origin.y,
      this.getZAtUncheckedPointIndex(indexB) - origin.z,
      result,
    );
  }

  interpolateIndexIndex(index0: number, fraction: number, index1: number, result?: Point3d): Point3d | undefined {
    if (!this.isIndexValid(index0) || !this.isIndexValid(index1)) return undefined;
    return this.interpolateUncheckedIndexIndex(index0, fraction, index1, result);
  }

  interpolateUncheckedIndexIndex(index0: number, fraction: number, index1: number, result?: Point3d): Point3d {
    return Point3d.create(
      Geometry.interpolate(this.getXAtUncheckedPointIndex(index0), fraction, this.getXAtUncheckedPointIndex(index1)),
      Geometry.interpolate(this.getYAtUncheckedPointIndex(index0), fraction, this.getYAtUncheckedPointIndex(index1)),
      Geometry.interpolate(this.getZAtUncheckedPointIndex(index0), fraction, this.getZAtUncheckedPointIndex(index1)),
      result,
    );
  }

  /** The sum of scale i times point i, over as many as there are of both. */
  linearCombination(scales: ArrayLike<number>, result?: Point3d): Point3d;
  linearCombination(scales: ArrayLike<number>, result: Vector3d): Vector3d;
  linearCombination(scales: ArrayLike<number>, result: Point3d | Vector3d = new Point3d()): Point3d | Vector3d {
    const count = Math.min(this.length, scales.length);
    let x = 0;
    let y = 0;
    let z = 0;
    for (let i = 0; i < count; i++) {
      const scale = scales[i];
      x += scale * this.getXAtUncheckedPointIndex(i);
      y += scale * this.getYAtUncheckedPointIndex(i);
      z += scale * this.getZAtUncheckedPointIndex(i);
    }
    result.set(x, y, z);
    return result;
  }

  /** The box around all points, transformed first if asked; null without points. */
  getRange(transform?: Transform, result?: Range3d): Range3d {
    const range = Range3d.createNull(result);
    range.extendArray(this, transform);
    return range;
  }

  // Products of the vectors from an origin O to two targets A and B

  /** (A − O) · (B − O) */
  dotProductIndexIndexIndex(originIndex: number, indexA: number, indexB: number): number | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return undefined;
    const x = this.getXAtUncheckedPointIndex(originIndex);
    const y = this.getYAtUncheckedPointIndex(originIndex);
    const z = this.getZAtUncheckedPointIndex(originIndex);
    return (
      (this.getXAtUncheckedPointIndex(indexA) - x) * (this.getXAtUncheckedPointIndex(indexB) - x) +
      (this.getYAtUncheckedPointIndex(indexA) - y) * (this.getYAtUncheckedPointIndex(indexB) - y) +
      (this.getZAtUncheckedPointIndex(indexA) - z) * (this.getZAtUncheckedPointIndex(indexB) - z)
    );
  }

  /** (A − O) · (B − O) */
  dotProductIndexIndexXYAndZ(originIndex: number, indexA: number, targetB: XYAndZ): number | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA)) return undefined;
    return this.dotProductUncheckedIndexIndexXYAndZ(originIndex, indexA, targetB);
  }

  dotProductUncheckedIndexIndexXYAndZ(originIndex: number, indexA: number, targetB: XYAndZ): number {
    const x = this.getXAtUncheckedPointIndex(originIndex);
    const y = this.getYAtUncheckedPointIndex(originIndex);
    const z = this.getZAtUncheckedPointIndex(originIndex);
    return (
      (this.getXAtUncheckedPointIndex(indexA) - x) * (targetB.x - x) +
      (this.getYAtUncheckedPointIndex(indexA) - y) * (targetB.y - y) +
      (this.getZAtUncheckedPointIndex(indexA) - z) * (targetB.z - z)
    );
  }

  /** (A − O) × (B − O): seen from its tip, O, A and B go counterclockwise. */
  crossProductIndexIndexIndex(
    originIndex: number,
    indexA: number,
    indexB: number,
    result?: Vector3d,
  ): Vector3d | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return undefined;
    return this.crossProductUncheckedIndexIndexIndex(originIndex, indexA, indexB, result);
  }

  crossProductUncheckedIndexIndexIndex(
    originIndex: number,
    indexA: number,
    indexB: number,
    result?: Vector3d,
  ): Vector3d {
    const x = this.getXAtUncheckedPointIndex(originIndex);
    const y = this.getYAtUncheckedPointIndex(originIndex);
    const z = this.getZAtUncheckedPointIndex(originIndex);
    return Vector3d.createCrossProduct(
      this.getXAtUncheckedPointIndex(indexA) - x,
      this.getYAtUncheckedPointIndex(indexA) - y,
      this.getZAtUncheckedPointIndex(indexA) - z,
      this.getXAtUncheckedPointIndex(indexB) - x,
      this.getYAtUncheckedPointIndex(indexB) - y,
      this.getZAtUncheckedPointIndex(indexB) - z,
      result,
    );
  }

  /** (A − O) × (B − O) */
  crossProductIndexIndexXYAndZ(
    originIndex: number,
    indexA: number,
    targetB: XYAndZ,
    result?: Vector3d,
  ): Vector3d | undefined {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA)) return undefined;
    return this.crossProductUncheckedIndexIndexXYAndZ(originIndex, indexA, targetB, result);
  }

  crossProductUncheckedIndexIndexXYAndZ(
    originIndex: number,
    indexA: number,
    targetB: XYAndZ,
    result?: Vector3d,
  ): Vector3d {
    const x = this.getXAtUncheckedPointIndex(originIndex);
    const y = this.getYAtUncheckedPointIndex(originIndex);
    const z = this.getZAtUncheckedPointIndex(originIndex);
    return Vector3d.createCrossProduct(
      this.getXAtUncheckedPointIndex(indexA) - x,
      this.getYAtUncheckedPointIndex(indexA) - y,
      this.getZAtUncheckedPointIndex(indexA) - z,
      targetB.x - x,
      targetB.y - y,
      targetB.z - z,
      result,
    );
  }

  /** (A − origin) × (B − origin) */
  crossProductXYAndZIndexIndex(
    origin: XYAndZ,
    indexA: number,
    indexB: number,
    result?: Vector3d,
  ): Vector3d | undefined {
    if (!this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return undefined;
    return Vector3d.createCrossProduct(
      this.getXAtUncheckedPointIndex(indexA) - origin.x,
      this.getYAtUncheckedPointIndex(indexA) - origin.y,
      this.getZAtUncheckedPointIndex(indexA) - origin.z,
      this.getXAtUncheckedPointIndex(indexB) - origin.x,
      this.getYAtUncheckedPointIndex(indexB) - origin.y,
      this.getZAtUncheckedPointIndex(indexB) - origin.z,
      result,
    );
  }

  /** Adds (A − O) × (B − O) to the result; with an invalid index, nothing. */
  accumulateCrossProductIndexIndexIndex(originIndex: number, indexA: number, indexB: number, result: Vector3d): void {
    if (!this.isIndexValid(originIndex) || !this.isIndexValid(indexA) || !this.isIndexValid(indexB)) return;
    result.addCrossProductToTargetsInPlace(
      this.getXAtUncheckedPointIndex(originIndex),
      this.getYAtUncheckedPointIndex(originIndex),
      this.getZAtUncheckedPointIndex(originIndex),
      this.getXAtUncheckedPointIndex(indexA),
      this.getYAtUncheckedPointIndex(indexA),
      this.getZAtUncheckedPointIndex(indexA),
      this.getXAtUncheckedPointIndex(indexB),
      this.getYAtUncheckedPointIndex(indexB),
      this.getZAtUncheckedPointIndex(indexB),
    );
  }

  // Distances

  distanceIndexIndex(index0: number, index1: number): number | undefined {
    if (!this.isIndexValid(index0) || !this.isIndexValid(index1)) return undefined;
    return this.distanceUncheckedIndexIndex(index0, index1);
  }

  distanceUncheckedIndexIndex(index0: number, index1: number): number {
    return Math.sqrt(this.distanceSquaredUncheckedIndexIndex(index0, index1));
  }

  distanceSquaredIndexIndex(index0: number, index1: number): number | undefined {
    if (!this.isIndexValid(index0) || !this.isIndexValid(index1)) return undefined;
    return this.distanceSquaredUncheckedIndexIndex(index0, index1);
  }

  distanceSquaredUncheckedIndexIndex(index0: number, index1: number): number {
    return Geometry.hypotenuseSquaredXYZ(
      this.getXAtUncheckedPointIndex(index1) - this.getXAtUncheckedPointIndex(index0),
      this.getYAtUncheckedPointIndex(index1) - this.getYAtUncheckedPointIndex(index0),
      this.getZAtUncheckedPointIndex(index1) - this.getZAtUncheckedPointIndex(index0),
    );
  }

  distanceIndexToPoint(index: number, point: XYAndZ): number | undefined {
    return this.isIndexValid(index) ? Math.sqrt(this.distanceSquaredUncheckedIndexXYAndZ(index, point)) : undefined;
  }

  distanceSquaredUncheckedIndexXYAndZ(index: number, point: XYAndZ): number {
    return Geometry.hypotenuseSquaredXYZ(
      point.x - this.getXAtUncheckedPointIndex(index),
      point.y - this.getYAtUncheckedPointIndex(index),
      point.z - this.getZAtUncheckedPointIndex(index),
    );
  }

  /** The signed distance of a point from the plane. */
  evaluateUncheckedIndexPlaneAltitude(index: number, plane: Plane3d): number {
    return plane.altitudeXYZ(
      this.getXAtUncheckedPointIndex(index),
      this.getYAtUncheckedPointIndex(index),
      this.getZAtUncheckedPointIndex(index),
    );
  }

  // Equality, coordinate by coordinate; a tolerance of 0 makes it exact

  /** False for an invalid index. */
  almostEqualIndexIndex(index0: number, index1: number, tolerance?: number): boolean {
    if (!this.isIndexValid(index0) || !this.isIndexValid(index1)) return false;
    return this.almostEqualUncheckedIndexIndex(index0, index1, tolerance);
  }

  almostEqualUncheckedIndexIndex(index0: number, index1: number, tolerance?: number): boolean {
    return (
      this.almostEqualXYUncheckedIndexIndex(index0, index1, tolerance) &&
      Geometry.isSameCoordinate(
        this.getZAtUncheckedPointIndex(index0),
        this.getZAtUncheckedPointIndex(index1),
        tolerance,
      )
    );
  }

  /** False for an invalid index. */
  almostEqualXYIndexIndex(index0: number, index1: number, tolerance?: number): boolean {
    if (!this.isIndexValid(index0) || !this.isIndexValid(index1)) return false;
    return this.almostEqualXYUncheckedIndexIndex(index0, index1, tolerance);
  }

  almostEqualXYUncheckedIndexIndex(index0: number, index1: number, tolerance?: number): boolean {
    return (
      Geometry.isSameCoordinate(
        this.getXAtUncheckedPointIndex(index0),
        this.getXAtUncheckedPointIndex(index1),
        tolerance,
      ) &&
      Geometry.isSameCoordinate(
        this.getYAtUncheckedPointIndex(index0),
        this.getYAtUncheckedPointIndex(index1),
        tolerance,
      )
    );
  }

  /**
   * The points to drop so that no point repeats the one before it: their indices, ascending, never the first.
   * Each point is compared with the last one that stays, so that many tiny steps don't shrink to nothing.
   * @param preserveLast keep the last point, and drop those before it that it repeats
   */
  findOrderedDuplicates(tolerance?: number, preserveLast: boolean = false): number[] {
    const duplicates: number[] = [];
    const last = this.length - 1;
    const end = preserveLast ? last : last + 1;
    let kept = 0;
    for (let i = 1; i < end; i++) {
      if (this.almostEqualUncheckedIndexIndex(kept, i, tolerance)) duplicates.push(i);
      else kept = i;
    }
    if (!preserveLast) return duplicates;

    let first = last;
    let listed = duplicates.length;
    while (first > 1) {
      if (duplicates[listed - 1] === first - 1) listed--;
      else if (!this.almostEqualUncheckedIndexIndex(first - 1, last, tolerance)) break;
      first--;
    }
    duplicates.length = listed;
    for (let i = first; i < last; i++) duplicates.push(i);
    return duplicates;
  }
}
