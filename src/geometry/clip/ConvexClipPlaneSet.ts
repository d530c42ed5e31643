import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXYZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { IndexedXYZCollectionPolygonOps } from "#geometry/polygons/IndexedXYZCollectionPolygonOps.ts";
import { ClipPlane, findArcCrossings, findCurveCrossings } from "./ClipPlane.ts";
import type { ConvexClipPlaneSetProps } from "./ClipProps.ts";
import { ClipPlaneContainment, type PolygonClipper } from "./PolygonClipper.ts";
import { selectIntervals01 } from "./selectIntervals01.ts";

/** How far a point may be off a plane and count as on it, when whole polygons are classified. */
const containmentTolerance = 1e-8;

/** What lies inside all of some planes: a box, a slab, a prism, or all of space without planes. It may be unbounded. */
export class ConvexClipPlaneSet implements Clipper, PolygonClipper {
  private readonly _planes: ClipPlane[];

  /** Adopts the array without copying. */
  constructor(planes: ClipPlane[] = []) {
    this._planes = planes;
  }

  // Creators

  static createEmpty(result?: ConvexClipPlaneSet): ConvexClipPlaneSet {
    if (!result) return new ConvexClipPlaneSet();
    result._planes.length = 0;
    return result;
  }

  /**
   * Holds the clip planes themselves, not copies.
   * @param result keeps the planes that it has
   */
  static createPlanes(
    planes: readonly (ClipPlane | Plane3dByOriginAndUnitNormal)[],
    result: ConvexClipPlaneSet = new ConvexClipPlaneSet(),
  ): ConvexClipPlaneSet {
    for (const plane of planes) {
      if (plane instanceof ClipPlane) result._planes.push(plane);
      else if (plane instanceof Plane3dByOriginAndUnitNormal) result._planes.push(ClipPlane.createPlane(plane));
    }
    return result;
  }

  /**
   * The space over a rectangle, to cut things along a grid: its planes are `interior`, so cut meshes stay open there.
   * Nothing is inside when an end is before its start.
   */
  static createXYBox(x0: number, y0: number, x1: number, y1: number, result?: ConvexClipPlaneSet): ConvexClipPlaneSet {
    const set = ConvexClipPlaneSet.createEmpty(result);
    set._planes.push(
      new ClipPlane(Vector3d.create(-1, 0, 0), -x1, false, true),
      new ClipPlane(Vector3d.create(1, 0, 0), x0, false, true),
      new ClipPlane(Vector3d.create(0, -1, 0), -y1, false, true),
      new ClipPlane(Vector3d.create(0, 1, 0), y0, false, true),
    );
    return set;
  }

  /**
   * One vertical plane through each edge of a polyline that turns to one side only. Nothing closes the polyline.
   * @param interior for each edge, whether its plane is `interior` and `invisible`
   */
  static createXYPolyLine(
    points: readonly XYAndZ[],
    interior: readonly boolean[] | undefined,
    leftIsInside: boolean,
    result?: ConvexClipPlaneSet,
  ): ConvexClipPlaneSet {
    const set = ConvexClipPlaneSet.createEmpty(result);
    const sign = leftIsInside ? 1 : -1;
    for (let i = 0; i + 1 < points.length; i++) {
      const { x, y } = points[i];
      const flag = interior?.[i] ?? false;
      const normal = Vector3d.create(-sign * (points[i + 1].y - y), sign * (points[i + 1].x - x), 0);
      set.addPlaneToConvexSet(ClipPlane.createNormalAndPoint(normal, points[i], flag, flag));
    }
    return set;
  }

  static createXYPolyLineInsideLeft(points: readonly XYAndZ[], result?: ConvexClipPlaneSet): ConvexClipPlaneSet {
    return ConvexClipPlaneSet.createXYPolyLine(points, undefined, true, result);
  }

  /**
   * The vertical planes through the edges of a convex polygon, whose inside is on the left, and the plane of the polygon,
   * whose inside is below it when the polygon is counterclockwise. For a polygon without area, the set is empty and the
   * plane as it was.
   */
  static setPlaneAndXYLoopCCW(points: GrowableXYZArray, planeOfPolygon: ClipPlane, frustum: ConvexClipPlaneSet): void {
    frustum._planes.length = 0;
    const last = points.length - 1;
    const normal = last < 2 ? undefined : points.crossProductIndexIndexIndex(0, 2, 1);
    if (!normal?.normalizeInPlace()) return;
    let { x: x0, y: y0 } = points.getPoint3dAtUncheckedPointIndex(last);
    const z0 = points.getZAtUncheckedPointIndex(last);
    ClipPlane.createNormalAndPointXYZXYZ(normal.x, normal.y, normal.z, x0, y0, z0, false, false, planeOfPolygon);
    for (let i = 0; i <= last; i++) {
      const x1 = points.getXAtUncheckedPointIndex(i);
      const y1 = points.getYAtUncheckedPointIndex(i);
      frustum.addPlaneToConvexSet(ClipPlane.createNormalAndPointXYZXYZ(y0 - y1, x1 - x0, 0, x1, y1, z0));
      x0 = x1;
      y0 = y1;
    }
  }

  /** The chosen sides of a box. */
  static createRange3dPlanes(
    range: LowAndHighXYZ,
    lowX: boolean = true,
    highX: boolean = true,
    lowY: boolean = true,
    highY: boolean = true,
    lowZ: boolean = true,
    highZ: boolean = true,
  ): ConvexClipPlaneSet {
    const { low, high } = range;
    const set = new ConvexClipPlaneSet();
    if (lowX) set._planes.push(new ClipPlane(Vector3d.create(1, 0, 0), low.x));
    if (highX) set._planes.push(new ClipPlane(Vector3d.create(-1, 0, 0), -high.x));
    if (lowY) set._planes.push(new ClipPlane(Vector3d.create(0, 1, 0), low.y));
    if (highY) set._planes.push(new ClipPlane(Vector3d.create(0, -1, 0), -high.y));
    if (lowZ) set._planes.push(new ClipPlane(Vector3d.create(0, 0, 1), low.z));
    if (highZ) set._planes.push(new ClipPlane(Vector3d.create(0, 0, -1), -high.z));
    return set;
  }

  /** An empty set for what isn't an array. Planes whose normal has no length are left out. */
  static fromJSON(json?: unknown, result?: ConvexClipPlaneSet): ConvexClipPlaneSet {
    const set = ConvexClipPlaneSet.createEmpty(result);
    if (Array.isArray(json)) for (const plane of json) set.addPlaneToConvexSet(ClipPlane.fromJSON(plane));
    return set;
  }

  toJSON(): ConvexClipPlaneSetProps {
    return this._planes.map((plane) => plane.toJSON());
  }

  clone(result?: ConvexClipPlaneSet): ConvexClipPlaneSet {
    const planes = this._planes.map((plane) => plane.clone());
    return ConvexClipPlaneSet.createPlanes(planes, ConvexClipPlaneSet.createEmpty(result));
  }

  // Planes

  /** The set's own array, which may be changed in place. */
  get planes(): ClipPlane[] {
    return this._planes;
  }

  /** Appends the plane itself, not a copy. Without one, nothing happens. */
  addPlaneToConvexSet(plane: ClipPlane | undefined): void {
    if (plane) this._planes.push(plane);
  }

  /** Adds the planes of a slab. */
  addZClipPlanes(invisible: boolean, zLow?: number, zHigh?: number): void {
    if (zLow !== undefined) this._planes.push(new ClipPlane(Vector3d.create(0, 0, 1), zLow, invisible));
    if (zHigh !== undefined) this._planes.push(new ClipPlane(Vector3d.create(0, 0, -1), -zHigh, invisible));
  }

  // Points

  /** @param tolerance counts without its sign on `interior` planes, so that seams between sets have no gap */
  isPointOnOrInside(point: XYAndZ, tolerance: number = Geometry.smallMetricDistance): boolean {
    for (const plane of this._planes) {
      if (!plane.isPointOnOrInside(point, plane.interior ? Math.abs(tolerance) : tolerance)) return false;
    }
    return true;
  }

  /**
   * A quick test of a polygon or body by its corners. It is `Ambiguous` too for one that is outside, but of no single plane.
   * @param onIsOutside whether points on a plane are outside. Those on `interior` planes never are.
   */
  classifyPointContainment(points: readonly XYAndZ[], onIsOutside: boolean): ClipPlaneContainment {
    let isAllInside = true;
    for (const plane of this._planes) {
      const limit = onIsOutside && !plane.interior ? containmentTolerance : -containmentTolerance;
      let outside = 0;
      for (const { x, y, z } of points) if (plane.altitudeXYZ(x, y, z) < limit) outside++;
      if (outside === points.length) return ClipPlaneContainment.StronglyOutside;
      if (outside > 0) isAllInside = false;
    }
    return isAllInside ? ClipPlaneContainment.StronglyInside : ClipPlaneContainment.Ambiguous;
  }

  /**
   * Appends the points where three planes meet.
   * @param rangeToExtend grows by the points
   * @param transform moves the points
   * @param testContainment leave out points outside the set, and so keep its corners only
   * @returns the number of points
   */
  computePlanePlanePlaneIntersections(
    points: Point3d[] | undefined,
    rangeToExtend: Range3d | undefined,
    transform?: Transform,
    testContainment: boolean = true,
  ): number {
    const planes = this._planes;
    const origins = planes.map((plane) => plane.getAnyPointOnPlane());
    const normals = planes.map((plane) => plane.inwardNormalRef);
    let count = 0;
    for (let i = 0; i < planes.length; i++) {
      for (let j = i + 1; j < planes.length; j++) {
        for (let k = j + 1; k < planes.length; k++) {
          const { intersect3Planes } = SmallSystem;
          const meeting = intersect3Planes(origins[i], normals[i], origins[j], normals[j], origins[k], normals[k]);
          if (!meeting || (testContainment && !this.isPointOnOrInside(meeting))) continue;
          const point = Point3d.createFrom(meeting);
          transform?.multiplyPoint3d(point, point);
          points?.push(point);
          rangeToExtend?.extendPoint(point);
          count++;
        }
      }
    }
    return count;
  }

  // Curves

  /**
   * Whether the whole line of a ray, behind its origin too, meets the set.
   * @param result becomes the stretch inside, in lengths of the ray's direction
   */
  hasIntersectionWithRay(ray: Ray3d, result?: Range1d, tolerance: number = Geometry.smallMetricDistance): boolean {
    let start = -Geometry.largeCoordinateResult;
    let end = Geometry.largeCoordinateResult;
    result?.setNull();
    for (const plane of this._planes) {
      const speed = plane.velocity(ray.direction);
      const altitude = plane.altitude(ray.origin);
      if (Math.abs(speed) <= 1e-13) {
        if (altitude < -tolerance) return false;
      } else if (speed < 0) {
        end = Math.min(end, -altitude / speed);
      } else {
        start = Math.max(start, -altitude / speed);
      }
    }
    if (end < start) return false;
    result?.extendX(start);
    result?.extendX(end);
    return true;
  }

  isAnyPointInOrOnFromSegment(segment: LineSegment3d): boolean {
    return this.announceClippedSegmentIntervals(0, 1, segment.point0Ref, segment.point1Ref);
  }

  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    let start = fraction0;
    let end = fraction1;
    if (end < start) return false;
    for (const plane of this._planes) {
      const altitudeA = plane.altitude(pointA);
      const climb = plane.altitude(pointB) - altitudeA;
      const crossing = Geometry.conditionalDivideFraction(-altitudeA, climb);
      if (crossing === undefined) {
        if (altitudeA < 0) return false;
      } else if (climb < 0) {
        end = Math.min(end, crossing);
      } else {
        start = Math.max(start, crossing);
      }
      if (end < start) return false;
    }
    announce?.(start, end);
    return true;
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(arc, findArcCrossings(arc, this._planes), this, announce);
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(curve, findCurveCrossings(curve, this._planes), this, announce);
  }

  // Polygons

  /**
   * Fills `output` with the part of a convex polygon inside the set.
   * @param work lends its room
   * @param planeToSkip one of the set's own planes that doesn't cut
   */
  polygonClip(
    input: GrowableXYZArray | readonly XYAndZ[],
    output: GrowableXYZArray,
    work: GrowableXYZArray = new GrowableXYZArray(),
    planeToSkip?: ClipPlane,
    tolerance: number = Geometry.smallMetricDistance,
  ): void {
    if (input instanceof GrowableXYZArray) {
      input.clone(output);
    } else {
      output.clear();
      for (const { x, y, z } of input) output.pushXYZ(x, y, z);
    }
    for (const plane of this._planes) {
      if (plane === planeToSkip) continue;
      if (output.length === 0) return;
      plane.clipConvexPolygonInPlace(output, work, true, tolerance);
    }
  }

  /** Reduces a convex polygon to its part inside the set, and to nothing if that has no area. */
  clipConvexPolygonInPlace(xyz: GrowableXYZArray, work: GrowableXYZArray, tolerance?: number): void {
    for (const plane of this._planes) {
      if (xyz.length === 0) return;
      plane.clipConvexPolygonInPlace(xyz, work, true, tolerance);
    }
  }

  /**
   * The part of a convex polygon inside the set, lent by the cache. `undefined` when there is none.
   * @param outsideFragments gets the rest in convex pieces. A polygon that is all outside comes as one.
   */
  clipInsidePushOutside(
    xyz: GrowableXYZArray,
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): GrowableXYZArray | undefined {
    const fragmentCount = outsideFragments.length;
    let inside = arrayCache.grabAndFill(xyz);
    let next = arrayCache.grabFromCache();
    let outside = arrayCache.grabFromCache();
    for (const plane of this._planes) {
      IndexedXYZCollectionPolygonOps.splitConvexPolygonInsideOutsidePlane(plane, inside, next, outside);
      if (next.length < 3) {
        while (outsideFragments.length > fragmentCount) {
          const fragment = outsideFragments.pop();
          if (fragment) arrayCache.dropToCache(fragment);
        }
        outsideFragments.push(arrayCache.grabAndFill(xyz));
        for (const array of [inside, next, outside]) arrayCache.dropToCache(array);
        return undefined;
      }
      if (outside.length >= 3) {
        outsideFragments.push(outside);
        outside = arrayCache.grabFromCache();
      }
      [inside, next] = [next, inside];
    }
    arrayCache.dropToCache(next);
    arrayCache.dropToCache(outside);
    return inside;
  }

  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    const inside = this.clipInsidePushOutside(xyz, outsideFragments, arrayCache);
    if (inside) insideFragments.push(inside);
  }

  // Movement

  /** Moves the planes with space. False, with nothing changed, for a singular transform. */
  transformInPlace(transform: Transform): boolean {
    if (!transform.computeCachedInverse()) return false;
    for (const plane of this._planes) plane.transformInPlace(transform);
    return true;
  }

  /** See `ClipPlane.multiplyPlaneByMatrix4d`. */
  multiplyPlanesByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    const factor = invert ? matrix.createInverse() : matrix;
    if (!factor) return false;
    for (const plane of this._planes) plane.multiplyPlaneByMatrix4d(factor, false, transpose);
    return true;
  }
}
