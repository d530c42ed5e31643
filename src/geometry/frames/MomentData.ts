import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Point4d } from "#geometry/foundation/Point4d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/**
 * Sums of products of coordinates over points, wires, areas or volumes, and what follows from them: centroid, principal
 * axes and radii of gyration.
 */
export class MomentData {
  /** The point about which the sums are taken. */
  readonly origin: Point3d = Point3d.createZero();
  /** Whether the next accumulation makes its first point the origin. */
  needOrigin: boolean = false;
  /**
   * The sum of m u uᵀ with u = (point - origin, 1) and m the count, length, area or volume. So the last entry is the
   * total quantity, the rest of its row the first moments. Clockwise areas count negative.
   */
  readonly sums: Matrix4d = new Matrix4d();

  /** For principal axes: the centroid, and the axes as columns. */
  readonly localToWorldMap: Transform = Transform.createIdentity();
  /** For principal axes: the radius of gyration about each of them, the smallest first. */
  readonly radiusOfGyration: Vector3d = Vector3d.createZero();
  /** For principal axes: the total count, length, area or volume. */
  absoluteQuantity: number | undefined = undefined;

  /** Starts again about an origin, or without one about the next point to come. */
  clearSums(origin?: XYAndZ): void {
    Matrix4d.createZero(this.sums);
    this.needOrigin = origin === undefined;
    if (origin) this.origin.setFromPoint3d(origin);
  }

  setOriginXYZIfNeeded(x: number, y: number, z: number): void {
    if (!this.needOrigin) return;
    this.origin.set(x, y, z);
    this.needOrigin = false;
  }

  /** Adds points that count 1 each. */
  accumulatePointMomentsFromOrigin(points: readonly XYAndZ[]): void {
    if (points.length > 0) this.setOriginXYZIfNeeded(points[0].x, points[0].y, points[0].z);
    const { x, y, z } = this.origin;
    for (const point of points) this.sums.addMomentsInPlace(point.x - x, point.y - y, point.z - z, 1);
  }

  /** Adds a point that counts `scaleFactor`. An origin taken from it lies in the xy plane. */
  accumulateScaledOuterProduct(point: XYAndZ, scaleFactor: number): void {
    this.setOriginXYZIfNeeded(point.x, point.y, 0);
    const vector = this.vectorFromOrigin(point, vectorA);
    this.sums.addScaledOuterProductInPlace(vector, vector, scaleFactor);
  }

  /** Adds a line segment, which counts its length. */
  accumulateLineMomentsXYZ(pointA: XYAndZ, pointB: XYAndZ): void {
    this.setOriginXYZIfNeeded(pointA.x, pointA.y, pointA.z);
    const a = this.vectorFromOrigin(pointA, vectorA);
    const b = this.vectorFromOrigin(pointB, vectorB);
    const length = Geometry.distanceXYZXYZ(pointA.x, pointA.y, pointA.z, pointB.x, pointB.y, pointB.z);
    this.sums.addScaledOuterProductInPlace(a, a, length / 3);
    this.sums.addScaledOuterProductInPlace(a, b, length / 6);
    this.sums.addScaledOuterProductInPlace(b, a, length / 6);
    this.sums.addScaledOuterProductInPlace(b, b, length / 3);
  }

  /**
   * Adds the triangles from an apex to the edges of a line string, in the xy plane. Of a closed one they make up the
   * polygon, whatever the apex; without one it is the origin.
   */
  accumulateTriangleToLineStringMomentsXY(sweepBase: XYAndZ | undefined, points: IndexedXYZCollection): void {
    for (let i = 1; i < points.length; i++) {
      points.getPoint3dAtUncheckedPointIndex(i - 1, point0);
      points.getPoint3dAtUncheckedPointIndex(i, point1);
      this.accumulateTriangleMomentsXY(sweepBase, point0, point1);
    }
  }

  /** Adds a triangle in the xy plane, which counts its area: positive when it is counterclockwise. */
  accumulateTriangleMomentsXY(sweepBase: XYAndZ | undefined, point0: XYAndZ, point1: XYAndZ): void {
    this.setOriginXYZIfNeeded(point0.x, point0.y, point0.z);
    const { x, y } = this.origin;
    const ax = sweepBase ? sweepBase.x - x : 0;
    const ay = sweepBase ? sweepBase.y - y : 0;
    const bx = point0.x - x;
    const by = point0.y - y;
    const cx = point1.x - x;
    const cy = point1.y - y;
    const area = 0.5 * Geometry.crossProductXYXY(bx - ax, by - ay, cx - ax, cy - ay);
    // The products at the middles of the edges, a third of the area each, give the exact integral.
    this.addXY(0.5 * (ax + bx), 0.5 * (ay + by), area / 3);
    this.addXY(0.5 * (bx + cx), 0.5 * (by + cy), area / 3);
    this.addXY(0.5 * (cx + ax), 0.5 * (cy + ay), area / 3);
  }

  private addXY(x: number, y: number, scale: number): void {
    const vector = vectorA.set(x, y, 0, 1);
    this.sums.addScaledOuterProductInPlace(vector, vector, scale);
  }

  private vectorFromOrigin(point: XYAndZ, result: Point4d): Point4d {
    const { x, y, z } = this.origin;
    return result.set(point.x - x, point.y - y, point.z - z, 1);
  }

  /** Nothing changes when the quantity is zero, and there is no centroid. */
  shiftOriginAndSumsToCentroidOfSums(): void {
    this.tryShiftToCentroid();
  }

  private tryShiftToCentroid(): boolean {
    const sums = this.sums._coffs;
    const total = this.sums.weight();
    const x = Geometry.conditionalDivideCoordinate(sums[3], total);
    const y = Geometry.conditionalDivideCoordinate(sums[7], total);
    const z = Geometry.conditionalDivideCoordinate(sums[11], total);
    if (x === undefined || y === undefined || z === undefined) return false;
    this.origin.addInPlace(vectorA.set(x, y, z, 0));
    this.sums.addScaledOuterProductInPlace(vectorA, vectorA, -total);
    for (const firstMoment of [3, 7, 11, 12, 13, 14]) sums[firstMoment] = 0;
    return true;
  }

  /**
   * The principal axes of sums about an origin. Neither argument changes.
   * @returns nothing when the quantity is zero
   */
  static inertiaProductsToPrincipalAxes(origin: XYAndZ, sums: Matrix4d): MomentData | undefined {
    const moments = new MomentData();
    moments.origin.setFromPoint3d(origin);
    sums.clone(moments.sums);
    if (!moments.tryShiftToCentroid()) return undefined;
    const total = sums.weight();
    // Per unit of quantity, so that clockwise areas come out like the others.
    const [[xx, xy, xz], [, yy, yz], [, , zz]] = moments.sums.rowArrays((product) => product / total);
    const products = Matrix3d.createRowValues(xx, xy, xz, xy, yy, yz, xz, yz, zz);
    const axes = Matrix3d.createIdentity();
    const spread = Vector3d.createZero();
    if (!products.symmetricEigenvectors(axes, spread)) return undefined;
    // What turns about an axis is what is spread along the other two. Rounding leaves traces below zero.
    const x = Math.max(spread.x, 0);
    const y = Math.max(spread.y, 0);
    const z = Math.max(spread.z, 0);
    const squaredRadii = Vector3d.create(y + z, z + x, x + y);
    MomentData.sortColumnsForIncreasingMoments(axes, squaredRadii);
    Transform.createOriginAndMatrix(moments.origin, axes, moments.localToWorldMap);
    moments.radiusOfGyration.set(Math.sqrt(squaredRadii.x), Math.sqrt(squaredRadii.y), Math.sqrt(squaredRadii.z));
    moments.absoluteQuantity = Math.abs(total);
    return moments;
  }

  /** The principal axes of points that count 1 each. Without points, all is as in new moment data. */
  static pointsToPrincipalAxes(points: readonly XYAndZ[]): MomentData | undefined {
    const moments = new MomentData();
    if (points.length === 0) return moments;
    moments.clearSums(points[0]);
    moments.accumulatePointMomentsFromOrigin(points);
    return MomentData.inertiaProductsToPrincipalAxes(moments.origin, moments.sums);
  }

  /**
   * Sorts axes by their moments, the smallest first, and turns them to a right-handed frame whose first and third axis
   * point to positive x and z where they can.
   */
  static sortColumnsForIncreasingMoments(axes: Matrix3d, moments: Vector3d): void {
    const columns = [moments.x, moments.y, moments.z].map((moment, i) => axes.indexedColumnWithWeight(i, moment));
    const [a, b, c] = columns.sort((left, right) => left.w - right.w);
    axes.setColumnsPoint4dXYZ(a, b, c);
    if (axes.determinant() < 0) axes.scaleColumnsInPlace(-1, -1, -1);
    if (axes.at(0, 0) < 0) axes.scaleColumnsInPlace(-1, -1, 1);
    if (axes.at(2, 2) < 0) axes.scaleColumnsInPlace(1, -1, -1);
    moments.set(a.w, b.w, c.w);
  }
}

// Scratch space: each call overwrites these.
const vectorA = new Point4d();
const vectorB = new Point4d();
const point0 = Point3d.createZero();
const point1 = Point3d.createZero();
