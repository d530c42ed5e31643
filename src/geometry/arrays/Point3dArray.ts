import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ, XYZProps } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { IndexedXYZCollection } from "./IndexedXYZCollection.ts";
import { NumberArray, splitIntoBlocks } from "./NumberArray.ts";
import { Point3dArrayCarrier } from "./Point3dArrayCarrier.ts";

/** Reused by every evaluation: nothing is kept here between calls. */
const trilinearWeights = new Float64Array(8);

/**
 * Operations on plain arrays of points and on packed runs of x, y, z. Numbers that don't make up a whole point at the
 * end of a packed run are ignored.
 */
export const Point3dArray = {
  // From one form to another

  /** x, y, z of all points, in `result` if it is long enough. */
  packToFloat64Array(data: readonly XYAndZ[], result?: Float64Array): Float64Array {
    const packed = result && result.length >= 3 * data.length ? result : new Float64Array(3 * data.length);
    pack(data, packed);
    return packed;
  },

  /** x, y, z of all points in a plain array, which gets just that long. */
  packToNumberArray(data: readonly XYAndZ[], result: number[] = []): number[] {
    result.length = 3 * data.length;
    pack(data, result);
    return result;
  },

  /** Rows of this many numbers; the last one holds what remains. */
  unpackNumbersToNestedArrays(data: ArrayLike<number>, numPerBlock: number): number[][] {
    return splitIntoBlocks(data, numPerBlock);
  },

  /** Rows of blocks of numbers; the last block and the last row hold what remains. */
  unpackNumbersToNestedArraysIJK(data: ArrayLike<number>, numPerBlock: number, numPerRow: number): number[][][] {
    return splitIntoBlocks(splitIntoBlocks(data, numPerBlock), numPerRow);
  },

  /** New points from packed numbers, from number arrays or from anything with x, y and z. */
  clonePoint3dArray(data: Float64Array | readonly (XYAndZ | readonly number[])[]): Point3d[] {
    const points: Point3d[] = [];
    if (data instanceof Float64Array) {
      for (let i = 2; i < data.length; i += 3) points.push(new Point3d(data[i - 2], data[i - 1], data[i]));
    } else {
      for (const item of data) {
        points.push("x" in item ? new Point3d(item.x, item.y, item.z) : new Point3d(item[0], item[1], item[2]));
      }
    }
    return points;
  },

  /** The points as [x, y, z] arrays, their form in JSON. */
  cloneDeepJSONNumberArrays(data: readonly XYAndZ[]): number[][] {
    return data.map(({ x, y, z }) => [x, y, z]);
  },

  /** The points as [x, y, z] arrays. What is missing is 0. */
  cloneXYZPropsAsNumberArray(data: readonly (XYZProps | Point3d)[]): number[][] {
    return data.map((item) => {
      const { x = 0, y = 0, z = 0 } = isNumberList(item) ? { x: item[0], y: item[1], z: item[2] } : item;
      return [x, y, z];
    });
  },

  /** x, y, z of all points in one run. What is missing is 0. */
  cloneXYZPropsAsFloat64Array(data: readonly (XYZProps | Point3d)[]): Float64Array {
    return NumberArray.pack(Point3dArray.cloneXYZPropsAsNumberArray(data));
  },

  /**
   * The points with more of them on long edges, evenly spaced. An edge gets at most 101 pieces, however long it is.
   * The given points themselves are in the result, not copies.
   */
  cloneWithMaxEdgeLength(points: readonly Point3d[], maxEdgeLength: number): Point3d[] {
    const result = points.slice(0, 1);
    for (let i = 1; i < points.length; i++) {
      const start = points[i - 1];
      const count = Geometry.stepCount(maxEdgeLength, start.distance(points[i]));
      for (let k = 1; k < count; k++) result.push(start.interpolate(k / count, points[i]));
      result.push(points[i]);
    }
    return result;
  },

  /** Transforms every packed point. */
  multiplyInPlace(transform: Transform, xyz: Float64Array | number[]): void {
    const point = new Point3d();
    for (let i = 0; i + 2 < xyz.length; i += 3) {
      transform.multiplyXYZ(xyz[i], xyz[i + 1], xyz[i + 2], point);
      xyz[i] = point.x;
      xyz[i + 1] = point.y;
      xyz[i + 2] = point.z;
    }
  },

  // Interpolation between the corners of a box, numbered with x varying fastest, then y, then z

  /** Fills eight weights with the products of one u, one v and one w. */
  evaluateTrilinearWeights(
    weights: Float64Array | number[],
    u0: number,
    u1: number,
    v0: number,
    v1: number,
    w0: number,
    w1: number,
  ): void {
    for (let i = 0; i < 8; i++) weights[i] = (i & 1 ? u1 : u0) * (i & 2 ? v1 : v0) * (i & 4 ? w1 : w0);
  },

  /** The point at fractions of the way between eight corners. */
  evaluateTrilinearPoint(points: readonly Point3d[], u: number, v: number, w: number, result?: Point3d): Point3d {
    Point3dArray.evaluateTrilinearWeights(trilinearWeights, 1 - u, u, 1 - v, v, 1 - w, w);
    let x = 0;
    let y = 0;
    let z = 0;
    for (let i = 0; i < 8; i++) {
      x += trilinearWeights[i] * points[i].x;
      y += trilinearWeights[i] * points[i].y;
      z += trilinearWeights[i] * points[i].z;
    }
    return Point3d.create(x, y, z, result);
  },

  // Measures

  /** The average of the points; the origin when there are none. */
  centroid(points: IndexedXYZCollection | Point3d[], result?: Point3d): Point3d {
    const collection = points instanceof IndexedXYZCollection ? points : new Point3dArrayCarrier(points);
    const count = collection.length;
    let x = 0;
    let y = 0;
    let z = 0;
    for (let i = 0; i < count; i++) {
      x += collection.getXAtUncheckedPointIndex(i);
      y += collection.getYAtUncheckedPointIndex(i);
      z += collection.getZAtUncheckedPointIndex(i);
    }
    const scale = count > 0 ? 1 / count : 0;
    return Point3d.create(x * scale, y * scale, z * scale, result);
  },

  /** The index of the point farthest from `spacePoint`. `farVector` becomes the vector from there to it. */
  indexOfMostDistantPoint(points: readonly XYAndZ[], spacePoint: XYAndZ, farVector: Vector3d): number | undefined {
    return indexOfLargest(points, spacePoint, farVector, (vector) => vector.magnitude());
  },

  /**
   * The index of the point farthest off the line through `spacePoint` along `vector`. `farVector` becomes the vector
   * from `spacePoint` to it.
   */
  indexOfPointWithMaxCrossProductMagnitude(
    points: readonly XYAndZ[],
    spacePoint: XYAndZ,
    vector: Vector3d,
    farVector: Vector3d,
  ): number | undefined {
    return indexOfLargest(points, spacePoint, farVector, (candidate) => candidate.crossProductMagnitude(vector));
  },

  /** The index of the nearest point; -1 when there are none. */
  closestPointIndex(data: readonly XYAndZ[], spacePoint: XYAndZ): number {
    let closest = -1;
    let shortest = Infinity;
    for (let i = 0; i < data.length; i++) {
      const { x, y, z } = data[i];
      const distance = Geometry.distanceXYZXYZ(spacePoint.x, spacePoint.y, spacePoint.z, x, y, z);
      if (distance < shortest) {
        closest = i;
        shortest = distance;
      }
    }
    return closest;
  },

  isCloseToPlane(
    data: readonly XYAndZ[] | Float64Array,
    plane: Plane3d,
    tolerance: number = Geometry.smallMetricDistance,
  ): boolean {
    if (!(data instanceof Float64Array)) {
      return data.every((point) => Math.abs(plane.altitude(point)) <= tolerance);
    }
    for (let i = 0; i + 2 < data.length; i += 3) {
      if (!(Math.abs(plane.altitudeXYZ(data[i], data[i + 1], data[i + 2])) <= tolerance)) return false;
    }
    return true;
  },

  /**
   * The length of the path through the points.
   * @param addClosureEdge go back to the first point at the end
   * @param maxPointsToUse read no more than this many points
   */
  sumEdgeLengths(
    data: readonly XYAndZ[] | Float64Array,
    addClosureEdge: boolean = false,
    maxPointsToUse: number = Infinity,
  ): number {
    const xyz = data instanceof Float64Array ? data : Point3dArray.packToFloat64Array(data);
    const end = 3 * Math.min(Math.floor(xyz.length / 3), maxPointsToUse);
    if (!(end > 3)) return 0;
    let sum = 0;
    for (let i = 3; i < end; i += 3) {
      sum += Geometry.hypotenuseXYZ(xyz[i] - xyz[i - 3], xyz[i + 1] - xyz[i - 2], xyz[i + 2] - xyz[i - 1]);
    }
    if (!addClosureEdge) return sum;
    return sum + Geometry.distanceXYZXYZ(xyz[end - 3], xyz[end - 2], xyz[end - 1], xyz[0], xyz[1], xyz[2]);
  },

  /** The number of points without the last ones that repeat the first; 0 when others follow upon their like. */
  countNonDuplicates(points: readonly Point3d[], tolerance: number = Geometry.smallMetricDistance): number {
    let count = points.length;
    while (count > 1 && points[0].isAlmostEqual(points[count - 1], tolerance)) count--;
    for (let i = 1; i < count; i++) if (points[i - 1].isAlmostEqual(points[i], tolerance)) return 0;
    return count;
  },

  /** Copies of the points that reach farthest to either side in x and in y. */
  minMaxPoints(
    data: readonly Point3d[],
  ): { minXPoint: Point3d; maxXPoint: Point3d; minYPoint: Point3d; maxYPoint: Point3d } | undefined {
    if (data.length === 0) return undefined;
    let [minX] = data;
    let [maxX] = data;
    let [minY] = data;
    let [maxY] = data;
    for (const point of data) {
      if (point.x < minX.x) minX = point;
      if (point.x > maxX.x) maxX = point;
      if (point.y < minY.y) minY = point;
      if (point.y > maxY.y) maxY = point;
    }
    return { minXPoint: minX.clone(), maxXPoint: maxX.clone(), minYPoint: minY.clone(), maxYPoint: maxY.clone() };
  },

  /** The distance of point B from the segment from A to C, or from the line through them. */
  distanceIndexedPointBToSegmentAC(
    points: readonly Point3d[],
    indexA: number,
    indexB: number,
    indexC: number,
    extrapolate: boolean,
  ): number {
    const [a, b, c] = [points[indexA], points[indexB], points[indexC]];
    const fraction = SmallSystem.lineSegment3dClosestPointUnbounded(a, c, b) ?? 0;
    return b.distance(a.interpolate(extrapolate ? fraction : Geometry.clamp(fraction, 0, 1), c));
  },

  /** Whether two packed runs hold the same points within the usual tolerance. */
  isAlmostEqual(dataA?: Float64Array, dataB?: Float64Array): boolean {
    return NumberArray.isAlmostEqual(dataA, dataB);
  },
};

function pack(points: readonly XYAndZ[], packed: Float64Array | number[]): void {
  for (let i = 0; i < points.length; i++) {
    packed[3 * i] = points[i].x;
    packed[3 * i + 1] = points[i].y;
    packed[3 * i + 2] = points[i].z;
  }
}

/** The first of the points whose vector from `origin` measures most; the vector goes to `farVector`. */
function indexOfLargest(
  points: readonly XYAndZ[],
  origin: XYAndZ,
  farVector: Vector3d,
  measure: (vector: Vector3d) => number,
): number | undefined {
  const vector = new Vector3d();
  let index: number | undefined;
  let largest = -1;
  for (let i = 0; i < points.length; i++) {
    vector.setStartEnd(origin, points[i]);
    const size = measure(vector);
    if (size > largest) {
      largest = size;
      index = i;
      farVector.setFromVector3d(vector);
    }
  }
  return index;
}

function isNumberList(value: XYZProps): value is readonly number[] {
  return Array.isArray(value);
}
