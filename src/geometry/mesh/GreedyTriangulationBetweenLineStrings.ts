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
    const a = resolveToNoDuplicates(pointsA);
    const b = resolveToNoDuplicates(pointsB);
    if (a.length === 0 || b.length === 0) return;
    const steps = this.chooseSteps(a, b);
    announceTriangles(a, b, (isFlatAndFolded(a, b, steps) && findSmallestStrip(a, b)) || steps, announce);
  }

  /** For each triangle, whether its new point is one of A. */
  private chooseSteps(pointsA: IndexedXYZCollection, pointsB: IndexedXYZCollection): boolean[] {
    const a = IndexedCollectionInterval.createComplete(pointsA);
    const b = IndexedCollectionInterval.createComplete(pointsB);
    const steps: boolean[] = [];
    const advance = (isA: boolean) => {
      (isA ? a : b).begin++;
      steps.push(isA);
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
    return steps;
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

function announceTriangles(
  a: IndexedXYZCollection,
  b: IndexedXYZCollection,
  steps: readonly boolean[],
  announce: (triangle: BarycentricTriangle) => void,
): void {
  const triangle = new BarycentricTriangle(new Point3d(), new Point3d(), new Point3d());
  const [pointA, corner, pointB] = [new Point3d(), new Point3d(), new Point3d()];
  let [i, j] = [0, 0];
  for (const isA of steps) {
    a.getPoint3dAtUncheckedPointIndex(i, pointA);
    b.getPoint3dAtUncheckedPointIndex(j, pointB);
    if (isA) a.getPoint3dAtUncheckedPointIndex(++i, corner);
    else b.getPoint3dAtUncheckedPointIndex(++j, corner);
    triangle.set(pointA, corner, pointB);
    announce(triangle);
  }
}

/** Whether triangles lie in one plane, but some of them over others. */
function isFlatAndFolded(a: IndexedXYZCollection, b: IndexedXYZCollection, steps: readonly boolean[]): boolean {
  const normals: Vector3d[] = [];
  const sum = new Vector3d();
  announceTriangles(a, b, steps, ({ points: [p, q, r] }) => {
    const normal = p.crossProductToPoints(q, r);
    normals.push(normal);
    sum.addInPlace(normal);
  });
  const size = sum.magnitude();
  let area = 0;
  let upwards = 0;
  let downwards = 0;
  for (const normal of normals) {
    const height = normal.dotProduct(sum) / size;
    area += normal.magnitude();
    if (height > 0) upwards += height;
    else downwards -= height;
  }
  return downwards > 1e-9 * area && upwards + downwards > (1 - 1e-6) * area;
}

/** Above this number of possible edges, the search for the smallest strip takes too long. */
const maxEdges = 1e6;

/**
 * The strip with the least area, and of several the one with the shortest edges. In a plane it has no folds, if there is one
 * without. `undefined` for too many points.
 */
function findSmallestStrip(pointsA: IndexedXYZCollection, pointsB: IndexedXYZCollection): boolean[] | undefined {
  const [countA, countB] = [pointsA.length, pointsB.length];
  if (countA * countB > maxEdges) return undefined;
  const a = Array.from(pointsA);
  const b = Array.from(pointsB);
  // Of the strips up to each point of B and the present one of A.
  const areas = new Float64Array(countB);
  const lengths = new Float64Array(countB);
  const comesFromA = new Uint8Array(countA * countB);
  const normal = new Vector3d();
  for (let i = 0; i < countA; i++) {
    for (let j = 0; j < countB; j++) {
      if (i + j === 0) continue;
      const areaByA = i > 0 ? areas[j] + a[i - 1].crossProductToPoints(a[i], b[j], normal).magnitude() : Infinity;
      const areaByB = j > 0 ? areas[j - 1] + b[j - 1].crossProductToPoints(b[j], a[i], normal).magnitude() : Infinity;
      const isSame = Math.abs(areaByA - areaByB) <= 1e-12 * Math.min(areaByA, areaByB);
      const isByA = isSame ? lengths[j] < lengths[j - 1] : areaByA < areaByB;
      areas[j] = isByA ? areaByA : areaByB;
      lengths[j] = a[i].distance(b[j]) + (isByA ? lengths[j] : lengths[j - 1]);
      comesFromA[i * countB + j] = isByA ? 1 : 0;
    }
  }
  const steps: boolean[] = [];
  for (let i = countA - 1, j = countB - 1; i + j > 0; ) {
    const isA = comesFromA[i * countB + j] === 1;
    steps.push(isA);
    if (isA) i--;
    else j--;
  }
  return steps.reverse();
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
