import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { BarycentricTriangle } from "#geometry/planes/BarycentricTriangle.ts";

/** Some points of a collection, from `begin` up to but not including `end`. */
export class IndexedCollectionInterval {
  points: IndexedXYZCollection;
  begin: number;
  end: number;

  private constructor(points: IndexedXYZCollection, begin: number, end: number) {
    this.points = points;
    this.begin = begin;
    this.end = end;
  }

  static createComplete(points: IndexedXYZCollection): IndexedCollectionInterval {
    return new IndexedCollectionInterval(points, 0, points.length);
  }

  setFrom(parent: IndexedCollectionInterval, begin: number, end: number): void {
    this.points = parent.points;
    this.begin = begin;
    this.end = end;
  }
}

/**
 * Fills the strip between two polylines with triangles. Each has two neighbouring points of one polyline and one point of
 * the other. Where the polylines run in one plane, the triangles stay in it; elsewhere the shorter of two possible edges is
 * taken.
 */
export class GreedyTriangulationBetweenLineStrings {
  /** Directions that differ by less than this are in one plane. */
  private readonly _turnRadians: number;
  // Scratch space: each call overwrites these.
  private readonly _xyzA = new Point3d();
  private readonly _xyzB = new Point3d();
  private readonly _perpA = new Vector3d();
  private readonly _perpB = new Vector3d();
  private readonly _forwardA = new Vector3d();
  private readonly _forwardB = new Vector3d();

  private constructor(turnRadians: number) {
    this._turnRadians = turnRadians;
  }

  static createContext(turnRadians: number = defaultTurnRadians): GreedyTriangulationBetweenLineStrings {
    return new GreedyTriangulationBetweenLineStrings(turnRadians);
  }

  /**
   * Calls back with each triangle, in order from the first points to the last ones. The triangle is reused. Seen from where
   * the second polyline is to the left of the first, they go counterclockwise.
   */
  emitTriangles(
    pointsA: IndexedXYZCollection,
    pointsB: IndexedXYZCollection,
    announce: (triangle: BarycentricTriangle) => void,
  ): void {
    const a = IndexedCollectionInterval.createComplete(resolveToNoDuplicates(pointsA));
    const b = IndexedCollectionInterval.createComplete(resolveToNoDuplicates(pointsB));
    if (a.end === 0 || b.end === 0) return;
    const triangle = new BarycentricTriangle(new Point3d(), new Point3d(), new Point3d());
    const corner = new Point3d();
    const advance = (isA: boolean) => {
      const pointA = a.points.getPoint3dAtUncheckedPointIndex(a.begin, this._xyzA);
      const pointB = b.points.getPoint3dAtUncheckedPointIndex(b.begin, this._xyzB);
      const next = isA ? a : b;
      next.points.getPoint3dAtUncheckedPointIndex(++next.begin, corner);
      triangle.set(pointA, corner, pointB);
      announce(triangle);
    };
    const planarA = IndexedCollectionInterval.createComplete(a.points);
    const planarB = IndexedCollectionInterval.createComplete(b.points);
    while (a.begin + 1 < a.end && b.begin + 1 < b.end) {
      const { _xyzA, _xyzB, _perpA, _perpB, _forwardA, _forwardB } = this;
      const isPlanar = this.isPlanarBase(
        a.points,
        a.begin,
        b.points,
        b.begin,
        _xyzA,
        _xyzB,
        _perpA,
        _perpB,
        _forwardA,
        _forwardB,
      );
      if (!isPlanar) {
        advance(isNextEdgeToAShorter(a, b));
        continue;
      }
      this.advanceToPlanarLimit(a, planarA, a.begin + 2, _xyzA, _perpA, _forwardA, _perpB, _forwardB);
      this.advanceToPlanarLimit(b, planarB, b.begin + 2, _xyzB, _perpB, _forwardB, _perpA, _forwardA);
      const normal = _perpA.clone();
      while (a.begin + 1 < planarA.end && b.begin + 1 < planarB.end) {
        const isShorter = isNextEdgeToAShorter(a, b);
        // An edge that leaves the strip would turn its triangle over.
        advance(
          isTurnedLike(normal, a, b, isShorter) || !isTurnedLike(normal, a, b, !isShorter) ? isShorter : !isShorter,
        );
      }
    }
    while (a.begin + 1 < a.end) advance(true);
    while (b.begin + 1 < b.end) advance(false);
  }

  /**
   * Whether the next segments of both polylines lie nearly in one plane with the edge between their starts. Fills the
   * objects with these starts, the normals of the edge with either segment, and the segments.
   */
  isPlanarBase(
    pointsA: IndexedXYZCollection,
    baseA: number,
    pointsB: IndexedXYZCollection,
    baseB: number,
    xyzA: Point3d,
    xyzB: Point3d,
    crossA: Vector3d,
    crossB: Vector3d,
    forwardA: Vector3d,
    forwardB: Vector3d,
  ): boolean {
    if (!pointsA.isIndexValid(baseA + 1) || !pointsB.isIndexValid(baseB + 1)) return false;
    pointsA.getPoint3dAtUncheckedPointIndex(baseA, xyzA);
    pointsB.getPoint3dAtUncheckedPointIndex(baseB, xyzB);
    pointsA.vectorUncheckedIndexIndex(baseA, baseA + 1, forwardA);
    pointsB.vectorUncheckedIndexIndex(baseB, baseB + 1, forwardB);
    const rung = Vector3d.createStartEnd(xyzA, xyzB);
    forwardA.crossProduct(rung, crossA);
    forwardB.crossProduct(rung, crossB);
    return !xyzA.isAlmostEqual(xyzB) && crossA.angleTo(crossB).radians < this._turnRadians;
  }

  /** Lets the child begin where the parent does, and end where the points leave the plane or turn back. */
  advanceToPlanarLimit(
    parent: IndexedCollectionInterval,
    child: IndexedCollectionInterval,
    trialEnd: number,
    xyzA: Point3d,
    perpA: Vector3d,
    forwardA: Vector3d,
    perpB: Vector3d,
    forwardB: Vector3d,
  ): void {
    child.setFrom(parent, parent.begin, trialEnd);
    const { points } = parent;
    const vector = new Vector3d();
    for (; child.end < parent.end; child.end++) {
      points.vectorXYAndZIndex(xyzA, child.end, vector);
      if (!this.isForwardVector(vector, forwardA, perpA) || !this.isForwardVector(vector, forwardB, perpB)) return;
      if (child.end === 0) continue;
      points.vectorUncheckedIndexIndex(child.end - 1, child.end, vector);
      if (!this.isForwardVector(vector, forwardA, perpA)) return;
    }
  }

  private isForwardVector(vector: Vector3d, forward: Vector3d, perpendicular: Vector3d): boolean {
    const limit = Math.sin(this._turnRadians) * vector.magnitude() * perpendicular.magnitude();
    return vector.dotProduct(forward) > 0 && Math.abs(vector.dotProduct(perpendicular)) <= limit;
  }
}

const defaultTurnRadians = Math.PI / 36;

/**
 * The points without those that repeat the one before: the collection itself when there are none. A polyline that closes
 * within the tolerance then ends exactly where it starts.
 */
export function resolveToNoDuplicates(
  data: IndexedXYZCollection,
  tolerance: number = Geometry.smallMetricDistance,
): IndexedXYZCollection {
  const count = data.length;
  let hasDuplicates = false;
  for (let i = 1; i < count && !hasDuplicates; i++) {
    hasDuplicates = data.distanceUncheckedIndexIndex(i - 1, i) <= tolerance;
  }
  if (!hasDuplicates) return data;
  const result = new GrowableXYZArray(count);
  const point = new Point3d();
  for (let i = 0; i < count; i++) {
    data.getPoint3dAtUncheckedPointIndex(i, point);
    const distance = result.distanceIndexToPoint(result.length - 1, point);
    if (distance === undefined || distance > tolerance) result.push(point);
  }
  if (result.length > 1 && data.distanceUncheckedIndexIndex(0, count - 1) <= tolerance) {
    result.moveIndexToIndex(0, result.length - 1);
  }
  return result;
}

/** Whether the edge to the next point of A is shorter than that to the next point of B. */
function isNextEdgeToAShorter(a: IndexedCollectionInterval, b: IndexedCollectionInterval): boolean {
  return distanceSquared(a, a.begin + 1, b, b.begin) <= distanceSquared(a, a.begin, b, b.begin + 1);
}

function distanceSquared(a: IndexedCollectionInterval, i: number, b: IndexedCollectionInterval, j: number): number {
  return a.points.distanceSquaredUncheckedIndexXYAndZ(i, b.points.getPoint3dAtUncheckedPointIndex(j, workPoint));
}

/** Whether the next triangle with a point of A, or else of B, has its normal on the given side. */
function isTurnedLike(
  normal: Vector3d,
  a: IndexedCollectionInterval,
  b: IndexedCollectionInterval,
  isA: boolean,
): boolean {
  const start = a.points.getPoint3dAtUncheckedPointIndex(a.begin);
  const next = isA
    ? a.points.getPoint3dAtUncheckedPointIndex(a.begin + 1)
    : b.points.getPoint3dAtUncheckedPointIndex(b.begin + 1);
  return start.crossProductToPoints(next, b.points.getPoint3dAtUncheckedPointIndex(b.begin)).dotProduct(normal) > 0;
}

/** Scratch space: each call overwrites it. */
const workPoint = new Point3d();
