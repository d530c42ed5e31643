import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { PolylineCompressionContext } from "./PolylineCompressionContext.ts";

/** A polyline, or polylines in any nesting. */
export type NestedPolylines = (Point3d | NestedPolylines)[];

/** Tests and changes of single polylines. */
export const PolylineOps = {
  /** A copy without points that are close to the edge between their neighbours; see the filter in place. */
  compressByPerpendicularDistance(
    source: readonly Point3d[] | IndexedXYZCollection,
    maxDistance: number,
    numPass: number = 2,
  ): Point3d[] {
    const points = GrowableXYZArray.create(source);
    for (let pass = 0; pass < numPass; pass++) {
      const count = points.length;
      PolylineCompressionContext.compressInPlaceByPerpendicularDistance(points, maxDistance);
      if (points.length === count) break;
    }
    return points.getPoint3dArray();
  },

  /** Returns the squared distance from a point to the one at a fraction of the way between two others. */
  squaredDistanceToInterpolatedPoint(pointQ: XYAndZ, point0: XYAndZ, fraction: number, point1: XYAndZ): number {
    const rest = 1 - fraction;
    return Geometry.hypotenuseSquaredXYZ(
      pointQ.x - (rest * point0.x + fraction * point1.x),
      pointQ.y - (rest * point0.y + fraction * point1.y),
      pointQ.z - (rest * point0.z + fraction * point1.z),
    );
  },

  /**
   * Whether a way that comes from Q to point A and goes on to point B runs back over itself: the shorter of the two
   * edges at A ends on the other one, or Q is at A.
   */
  isDanglerConfiguration(
    points: readonly Point3d[],
    indexA: number,
    indexB: number,
    pointQ: Point3d,
    squaredDistanceTolerance: number,
  ): boolean {
    const pointA = points[indexA];
    if (!pointA) return false;
    const squaredToQ = pointA.distanceSquared(pointQ);
    if (squaredToQ <= squaredDistanceTolerance) return true;
    const pointB = points[indexB];
    if (!pointB) return false;
    const dot = pointA.dotVectorsToTargets(pointB, pointQ);
    if (!(dot > 0)) return false;
    const squaredToB = pointA.distanceSquared(pointB);
    const squaredDistance =
      squaredToQ >= squaredToB
        ? PolylineOps.squaredDistanceToInterpolatedPoint(pointB, pointA, dot / squaredToQ, pointQ)
        : PolylineOps.squaredDistanceToInterpolatedPoint(pointQ, pointA, dot / squaredToB, pointB);
    return squaredDistance < squaredDistanceTolerance;
  },

  /** Closes every polyline whose last point isn't at its first. */
  addClosurePoint(data: NestedPolylines): void {
    visitPolylines(data, (polyline, first, last) => {
      if (!first.isAlmostEqual(last)) polyline.push(first.clone());
    });
  },

  /** Removes the last point of every polyline where it is at the first. */
  removeClosurePoint(data: NestedPolylines): void {
    visitPolylines(data, (polyline, first, last) => {
      if (first.isAlmostEqual(last)) polyline.pop();
    });
  },

  /**
   * Whether all points are within the tolerance of the line through two of them that are far apart.
   * @param xyOnly whether heights make no difference
   */
  isColinear(
    points: readonly XYAndZ[],
    tolerance: number = Geometry.smallMetricDistance,
    xyOnly: boolean = false,
  ): boolean {
    if (points.length < 3) return true;
    const placed = xyOnly ? points.map(({ x, y }) => ({ x, y, z: 0 })) : points;
    const line = Vector3d.createZero();
    const toFarthest = Vector3d.createZero();
    const start = placed[Point3dArray.indexOfMostDistantPoint(placed, placed[0], line) ?? 0];
    Point3dArray.indexOfMostDistantPoint(placed, start, line);
    Point3dArray.indexOfPointWithMaxCrossProductMagnitude(placed, start, line, toFarthest);
    return line.crossProductMagnitude(toFarthest) <= tolerance * line.magnitude();
  },
};

function visitPolylines(
  data: NestedPolylines,
  visit: (polyline: NestedPolylines, first: Point3d, last: Point3d) => void,
): void {
  const first = data[0];
  const last = data[data.length - 1];
  if (Array.isArray(first)) {
    for (const item of data) if (Array.isArray(item)) visitPolylines(item, visit);
  } else if (first instanceof Point3d && last instanceof Point3d) {
    visit(data, first, last);
  }
}
