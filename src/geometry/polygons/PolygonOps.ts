import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { IndexedReadWriteXYZCollection } from "#geometry/arrays/IndexedReadWriteXYZCollection.ts";
import { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { setDoubleAreaNormal } from "./areaNormal.ts";
import { closestPointOnBoundary } from "./closestPointOnBoundary.ts";
import { type PolygonPoints, packPolygon } from "./packPolygon.ts";
import { addSecondMomentAreaProducts, addSecondMomentVolumeProducts, setFirstMoments } from "./polygonMoments.ts";
import { passEdge, XYParitySearchContext } from "./XYParitySearchContext.ts";

/** Where a point lies: 1 inside, -1 outside, 0 on the boundary; no value for a polygon that is flat at its height. */
export type PointInPolygon = 1 | 0 | -1 | undefined;

/**
 * Areas, normals and tests of single polygons. The edge from the last vertex to the first is implied.
 * Areas in xy are positive when the polygon goes counterclockwise; a normal is the side from which it does.
 */
export const PolygonOps = {
  // Areas

  /** The areas of the triangles between the first vertex and each edge: of a concave polygon more than its area. */
  sumTriangleAreas(points: PolygonPoints): number {
    const packed = packPolygon(points);
    const data = packed.float64Data;
    const end = packed.float64Length;
    let sum = 0;
    let ux = 0;
    let uy = 0;
    let uz = 0;
    for (let i = 3; i < end; i += 3) {
      const vx = data[i] - data[0];
      const vy = data[i + 1] - data[1];
      const vz = data[i + 2] - data[2];
      sum += Geometry.hypotenuseXYZ(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx);
      ux = vx;
      uy = vy;
      uz = vz;
    }
    return 0.5 * sum;
  },

  /** The same as `areaXY`. */
  sumTriangleAreasXY(points: PolygonPoints): number {
    return PolygonOps.areaXY(points);
  },

  /** The area as seen from the tip of the vector, which is the z axis if it has no length. */
  sumTriangleAreasPerpendicularToUpVector(points: PolygonPoints, upVector: Vector3d): number {
    const length = upVector.magnitude();
    const normal = PolygonOps.areaNormal(points);
    return length < Geometry.smallMetricDistance ? normal.z : normal.dotProduct(upVector) / length;
  },

  areaXY(points: PolygonPoints): number {
    return packPolygon(points).areaXY();
  },

  /** The normal, as long as the area is large. The zero vector when all points lie on a line. */
  areaNormal(points: PolygonPoints, result?: Vector3d): Vector3d {
    const normal = setDoubleAreaNormal(packPolygon(points), result ?? new Vector3d());
    normal.scaleInPlace(0.5);
    return normal;
  },

  /** `areaNormal`, but no value instead of the zero vector. */
  areaNormalGo(points: IndexedXYZCollection, result?: Vector3d): Vector3d | undefined {
    const normal = PolygonOps.areaNormal(points, result);
    return normal.isZero ? undefined : normal;
  },

  /** Fills the centroid and returns the area. Without an area, the first vertex is used as the centroid. */
  centroidAndAreaXY(points: readonly XAndY[], centroid: Point2d): number | undefined {
    centroid.set(0, 0);
    if (points.length < 3) return undefined;
    const { x, y } = points[0];
    let area = 0;
    let momentX = 0;
    let momentY = 0;
    let ux = points[1].x - x;
    let uy = points[1].y - y;
    for (let i = 2; i < points.length; i++) {
      const vx = points[i].x - x;
      const vy = points[i].y - y;
      const cross = ux * vy - uy * vx;
      area += cross;
      momentX += (ux + vx) * cross;
      momentY += (uy + vy) * cross;
      ux = vx;
      uy = vy;
    }
    const scale = Geometry.conditionalDivideFraction(1, 3 * area);
    centroid.set(x, y);
    if (scale === undefined) return undefined;
    centroid.set(x + momentX * scale, y + momentY * scale);
    return 0.5 * area;
  },

  /** The centroid as origin, the unit normal as direction, and the area as `a`. No value without an area. */
  centroidAreaNormal(points: PolygonPoints, result?: Ray3d): Ray3d | undefined {
    const packed = packPolygon(points);
    const doubleArea = setDoubleAreaNormal(packed, vector0).magnitude();
    const scale = Geometry.conditionalDivideFraction(1, 3 * doubleArea);
    if (scale === undefined) return undefined;
    vector0.scaleInPlace(1 / doubleArea);
    const ray = Ray3d.create(setFirstMoments(packed, vector0, point0), vector0, result);
    ray.origin.scaleInPlace(scale);
    ray.origin.addInPlace(packed.getPoint3dAtUncheckedPointIndex(0, point0));
    ray.a = 0.5 * doubleArea;
    return ray;
  },

  /** Adds the integral of u uᵀ over the area, with u = (point - origin, 1): what `MomentData` finds axes from. */
  addSecondMomentAreaProducts,

  /** `addSecondMomentAreaProducts` over the cone from the origin to the polygon; negative if its front faces the origin. */
  addSecondMomentVolumeProducts,

  // Shape

  /** False, and no unit vector, when all points lie on a line. */
  unitNormal(points: IndexedXYZCollection, result: Vector3d): boolean {
    // For a quadrilateral this is the product of the diagonals, also when it is not flat.
    return setDoubleAreaNormal(packPolygon(points), result).normalizeInPlace();
  },

  /** Whether a polygon in space is flat enough to have a normal, and convex. */
  isConvex(polygon: PolygonPoints): boolean {
    const packed = packPolygon(polygon);
    return PolygonOps.unitNormal(packed, vector0) && turningDirection(packed, vector0) > 0;
  },

  /** Whether the polygon is convex as seen from above: 1 if it goes counterclockwise, -1 if clockwise, and 0 if not. */
  testXYPolygonTurningDirections(polygon: PolygonPoints): 1 | 0 | -1 {
    vector0.set(0, 0, 1);
    return turningDirection(packPolygon(polygon), vector0);
  },

  /** The nearest point on the edges. */
  closestPointOnBoundary,

  // Points in polygons

  classifyPointInPolygon(x: number, y: number, points: readonly XAndY[]): PointInPolygon {
    const context = new XYParitySearchContext(x, y);
    const count = points.length;
    const start = points.findIndex((point, i) => {
      const previous = points[i > 0 ? i - 1 : count - 1];
      return context.tryStartEdge(previous.x, previous.y, point.x, point.y);
    });
    if (start < 0) return undefined;
    for (let i = 1; i <= count; i++) {
      const point = points[start + i < count ? start + i : start + i - count];
      if (!context.advance(point.x, point.y)) break;
    }
    return context.classifyCounts();
  },

  classifyPointInPolygonXY(x: number, y: number, points: IndexedXYZCollection): PointInPolygon {
    const packed = packPolygon(points);
    const data = packed.float64Data;
    const end = packed.float64Length;
    let i = 1;
    while (i < end && !(data[i] < y || data[i] > y)) i += 3;
    if (i >= end) return undefined;
    let isInside = false;
    let previous = end - 3;
    for (i = 0; i < end; i += 3) {
      const passage = passEdge(x, y, data[previous], data[previous + 1], data[i], data[i + 1]);
      if (passage < 0) return 0;
      if (passage > 0) isInside = !isInside;
      // As long as the polygon stays above the point, or below it, nothing happens.
      if (data[i + 1] > y) while (i + 4 < end && data[i + 4] > y) i += 3;
      else while (i + 4 < end && data[i + 4] < y) i += 3;
      previous = i;
    }
    return isInside ? 1 : -1;
  },

  // Changes

  /** Reverses each loop that faces away from the outward normal, and returns how many. Holes are not looked for. */
  orientLoopsCCWForOutwardNormalInPlace(
    loops: IndexedReadWriteXYZCollection | readonly IndexedReadWriteXYZCollection[],
    outwardNormal: Vector3d,
  ): number {
    if (loops instanceof IndexedReadWriteXYZCollection) {
      return PolygonOps.orientLoopsCCWForOutwardNormalInPlace([loops], outwardNormal);
    }
    let count = 0;
    for (const loop of loops) {
      if (!PolygonOps.unitNormal(loop, vector0) || !(vector0.dotProduct(outwardNormal) < 0)) continue;
      loop.reverseInPlace();
      count++;
    }
    return count;
  },

  /** Makes the last point an exact copy of the first: moves it there if it is close, or else appends one. */
  forceClosure(polygon: GrowableXYZArray | Point3d[], tolerance: number = Geometry.smallMetricDistance): void {
    if (polygon instanceof GrowableXYZArray) {
      polygon.forceClosure(tolerance);
    } else if (polygon.length > 1) {
      const first = polygon[0];
      const last = polygon[polygon.length - 1];
      if (first.distance(last) > tolerance) polygon.push(first.clone());
      else last.setFromPoint3d(first);
    }
  },

  /** The polygon itself if its last point is an exact copy of the first, or else a copy that is closed. */
  ensureClosed<T extends readonly Point3d[] | IndexedXYZCollection>(
    polygon: T,
    tolerance: number = Geometry.smallMetricDistance,
  ): T | GrowableXYZArray {
    const count = polygon.length;
    if (count < 2) return polygon;
    const isClosed =
      polygon instanceof IndexedXYZCollection
        ? polygon.almostEqualUncheckedIndexIndex(0, count - 1, 0)
        : polygon[0].isExactEqual(polygon[count - 1]);
    if (isClosed) return polygon;
    const closed = GrowableXYZArray.create(polygon);
    closed.forceClosure(tolerance);
    return closed;
  },
};

/**
 * The common direction of all turns of a closed polygon: 1 for left as seen from the tip of the unit normal, -1 for
 * right, 0 when they differ or go round more than once, as those of a star do. Repeated vertices don't count, and turns
 * back that are only noise don't either.
 */
function turningDirection(points: GrowableXYZArray, unitNormal: Vector3d): 1 | 0 | -1 {
  const { x: nx, y: ny, z: nz } = unitNormal;
  const data = points.float64Data;
  const end = points.float64Length;
  let left = 0;
  let right = 0;
  let radians = 0;
  let hasIncomingEdge = false;
  let ux = 0;
  let uy = 0;
  let uz = 0;
  let stop = end;
  for (let i = 0; i < stop; i += 3) {
    const from = i < end ? i : i - end;
    const to = from + 3 < end ? from + 3 : 0;
    let vx = data[to] - data[from];
    let vy = data[to + 1] - data[from + 1];
    let vz = data[to + 2] - data[from + 2];
    const across = vx * nx + vy * ny + vz * nz;
    vx -= across * nx;
    vy -= across * ny;
    vz -= across * nz;
    if (vx === 0 && vy === 0 && vz === 0) continue;
    if (hasIncomingEdge) {
      const turn = nx * (uy * vz - uz * vy) + ny * (uz * vx - ux * vz) + nz * (ux * vy - uy * vx);
      if (turn > 0) left += turn;
      else right -= turn;
      radians += Math.atan2(turn, ux * vx + uy * vy + uz * vz);
    } else {
      // Come back to this edge after the last one.
      stop = end + i + 3;
      hasIncomingEdge = true;
    }
    ux = vx;
    uy = vy;
    uz = vz;
  }
  if (Math.abs(radians) > 3 * Math.PI) return 0;
  if (right < Geometry.smallMetricDistanceSquared * left) return 1;
  return left < Geometry.smallMetricDistanceSquared * right ? -1 : 0;
}

// Scratch space: each call overwrites these.
const vector0 = new Vector3d();
const point0 = new Point3d();
