import { Angle } from "#geometry/foundation/Angle.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { SineCosinePolynomial } from "#geometry/numerics/roots/SineCosinePolynomial.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { ArcAxes, ArcVectors } from "./ArcVectors.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import { ellipseArcLength } from "./ellipseArcLength.ts";
/**
 * An elliptic arc as numbers: what it is made of, its shape, its points, length and range. What makes arcs, and what is
 * asked of them, is in `Arc3d`.
 */
export abstract class Arc3dBase extends CurvePrimitive {
  protected readonly _center: Point3d;
  /** The columns are vector0, vector90 and the unit normal, which is zero when they are parallel. */
  protected readonly _matrix: Matrix3d;
  protected readonly _sweep: AngleSweep;

  protected constructor(center: Point3d, matrix: Matrix3d, sweep: AngleSweep) {
    super();
    this._center = center;
    this._matrix = matrix;
    this._sweep = sweep;
  }

  setVector0Vector90(vector0: XYAndZ, vector90: XYAndZ): void {
    this._matrix.setColumns(vector0, vector90, unitNormal(vector0, vector90, scratchVector));
  }

  // What it is made of

  get center(): Point3d {
    return this._center.clone();
  }
  set center(center: XYAndZ) {
    this._center.setFromPoint3d(center);
  }

  /** The center itself, to be moved in place. */
  get centerRef(): Point3d {
    return this._center;
  }

  get vector0(): Vector3d {
    return this._matrix.columnX();
  }

  get vector90(): Vector3d {
    return this._matrix.columnY();
  }

  /** The unit normal; zero for parallel vectors. */
  get perpendicularVector(): Vector3d {
    return this._matrix.columnZ();
  }

  /** The unit normal on the side from which the arc turns counterclockwise. */
  binormalVector(): Vector3d {
    const normal = this._matrix.columnZ();
    if (!this._sweep.isCCW) normal.scaleInPlace(-1);
    return normal;
  }

  /** The matrix itself, to be changed in place. */
  get matrixRef(): Matrix3d {
    return this._matrix;
  }

  /** The sweep itself, to be changed in place. */
  get sweep(): AngleSweep {
    return this._sweep;
  }

  maxVectorLength(): number {
    return Math.max(this._matrix.columnXMagnitude(), this._matrix.columnYMagnitude());
  }

  toVectors(): ArcVectors {
    return { center: this.center, vector0: this.vector0, vector90: this.vector90, sweep: this._sweep.clone() };
  }

  toTransformedVectors(transform?: Transform): ArcVectors {
    const vectors = this.toVectors();
    if (transform) {
      transform.multiplyPoint3d(vectors.center, vectors.center);
      transform.multiplyVector(vectors.vector0, vectors.vector0);
      transform.multiplyVector(vectors.vector90, vectors.vector90);
    }
    return vectors;
  }

  /**
   * The same arc by the perpendicular axes of its ellipse: `createScaledXYColumns` makes an arc from them with the same
   * points at the same fractions.
   */
  toScaledMatrix3d(): ArcAxes {
    const { vector0, vector90 } = this;
    const angle = Angle.dotProductsToHalfAngleTrigValues(
      vector0.magnitudeSquared(),
      vector90.magnitudeSquared(),
      vector0.dotProduct(vector90),
    );
    const major = Vector3d.createAdd2Scaled(vector0, angle.c, vector90, angle.s);
    const minor = Vector3d.createAdd2Scaled(vector0, -angle.s, vector90, angle.c);
    return {
      center: this.center,
      axes: Matrix3d.createRigidFromColumns(major, minor, AxisOrder.XYZ) ?? Matrix3d.createIdentity(),
      r0: major.magnitude(),
      r90: minor.magnitude(),
      sweep: this._sweep.cloneMinusRadians(angle.radians),
    };
  }

  /**
   * Another arc in the coordinates in which this one is the unit circle, with the sweep of this arc. `undefined` when the
   * vectors of this arc are parallel.
   */
  otherArcAsLocalVectors(other: Arc3dBase): ArcVectors | undefined {
    const { _center: origin, _matrix: matrix } = this;
    const { x, y, z } = other._center;
    const center = matrix.multiplyInverseXYZAsPoint3d(x - origin.x, y - origin.y, z - origin.z);
    const vector0 = matrix.multiplyInverse(other.vector0);
    const vector90 = matrix.multiplyInverse(other.vector90);
    return center && vector0 && vector90 && { center, vector0, vector90, sweep: this._sweep.clone() };
  }

  // Shape

  /** Whether this is an arc of a circle. */
  get isCircular(): boolean {
    const { _matrix: matrix } = this;
    return isCircle(matrix.columnXMagnitudeSquared(), matrix.columnYMagnitudeSquared(), matrix.columnXDotColumnY());
  }

  /** Whether it is one as seen in the xy plane. */
  get isCircularXY(): boolean {
    return this.circularRadiusXY() !== undefined;
  }

  /** The radius as seen in the xy plane; `undefined` when the arc is no circle there. */
  circularRadiusXY(): number | undefined {
    const { coffs } = this._matrix;
    const ux = coffs[0];
    const vx = coffs[1];
    const uy = coffs[3];
    const vy = coffs[4];
    return isCircle(ux * ux + uy * uy, vx * vx + vy * vy, ux * vx + uy * vy)
      ? Geometry.hypotenuseXY(ux, uy)
      : undefined;
  }

  /** How round the ellipse is: for perpendicular vectors the smaller length over the larger one, 0 for parallel ones. */
  quickEccentricity(): number {
    const size = this.maxVectorLength();
    return Geometry.safeDivideFraction(this._matrix.columnXYCrossProductMagnitude(), size * size, 0);
  }

  // Evaluation

  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    return this.radiansToPoint(this._sweep.fractionToRadians(fraction), result);
  }

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const ray = this.radiansToPointAndDerivative(this._sweep.fractionToRadians(fraction), result);
    ray.direction.scaleInPlace(this._sweep.sweepRadians);
    return ray;
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const { _center: center } = this;
    const { coffs } = this._matrix;
    const radians = this._sweep.fractionToRadians(fraction);
    const speed = this._sweep.sweepRadians;
    const c = Math.cos(radians);
    const s = Math.sin(radians);
    const x = c * coffs[0] + s * coffs[1];
    const y = c * coffs[3] + s * coffs[4];
    const z = c * coffs[6] + s * coffs[7];
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      center.x + x,
      center.y + y,
      center.z + z,
      speed * (c * coffs[1] - s * coffs[0]),
      speed * (c * coffs[4] - s * coffs[3]),
      speed * (c * coffs[7] - s * coffs[6]),
      -speed * speed * x,
      -speed * speed * y,
      -speed * speed * z,
      result,
    );
  }

  /** The point at an angle, which may lie outside the sweep. */
  radiansToPoint(radians: number, result?: Point3d): Point3d {
    const { _center: center } = this;
    const { coffs } = this._matrix;
    const c = Math.cos(radians);
    const s = Math.sin(radians);
    return Point3d.create(
      center.x + c * coffs[0] + s * coffs[1],
      center.y + c * coffs[3] + s * coffs[4],
      center.z + c * coffs[6] + s * coffs[7],
      result,
    );
  }

  /** The derivative is with respect to the angle. */
  radiansToPointAndDerivative(radians: number, result?: Ray3d): Ray3d {
    return this.trigValuesToPointAndDerivative(Math.cos(radians), Math.sin(radians), result);
  }

  angleToPointAndDerivative(angle: Angle, result?: Ray3d): Ray3d {
    return this.trigValuesToPointAndDerivative(angle.cos(), angle.sin(), result);
  }

  private trigValuesToPointAndDerivative(c: number, s: number, result?: Ray3d): Ray3d {
    const { _center: center } = this;
    const { coffs } = this._matrix;
    return Ray3d.createXYZUVW(
      center.x + c * coffs[0] + s * coffs[1],
      center.y + c * coffs[3] + s * coffs[4],
      center.z + c * coffs[6] + s * coffs[7],
      c * coffs[1] - s * coffs[0],
      c * coffs[4] - s * coffs[3],
      c * coffs[7] - s * coffs[6],
      result,
    );
  }

  /** The center with the vectors to the point at an angle and to the point 90 degrees further. */
  radiansToRotatedBasis(radians: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const { _center: center } = this;
    const { coffs } = this._matrix;
    const c = Math.cos(radians);
    const s = Math.sin(radians);
    return Plane3dByOriginAndVectors.createOriginAndVectorsXYZ(
      center.x,
      center.y,
      center.z,
      c * coffs[0] + s * coffs[1],
      c * coffs[3] + s * coffs[4],
      c * coffs[6] + s * coffs[7],
      c * coffs[1] - s * coffs[0],
      c * coffs[4] - s * coffs[3],
      c * coffs[7] - s * coffs[6],
      result,
    );
  }

  // Length and area

  override getFractionToDistanceScale(): number | undefined {
    return this.isCircular ? this._matrix.columnXMagnitude() * Math.abs(this._sweep.sweepRadians) : undefined;
  }

  override curveLengthBetweenFractions(fraction0: number, fraction1: number): number {
    const scale = this.getFractionToDistanceScale();
    if (scale !== undefined) return scale * Math.abs(fraction1 - fraction0);
    const { r0, r90, sweep } = this.toScaledMatrix3d();
    const radians0 = sweep.fractionToRadians(fraction0);
    const radians1 = sweep.fractionToRadians(fraction1);
    return ellipseArcLength(r0, r90, Math.min(radians0, radians1), Math.max(radians0, radians1));
  }

  /** The length of a few chords, corrected by what a circular arc is longer: within about 3 percent. */
  override quickLength(): number {
    const total = Math.abs(this._sweep.sweepRadians);
    let numChords = Math.max(1, Math.ceil((4 * total) / Math.PI));
    if (numChords < 4) numChords += 3;
    else if (numChords < 6) numChords += 2;
    let sum = 0;
    let start = this.fractionToPoint(0, scratchPointA);
    let end = scratchPointB;
    for (let i = 1; i <= numChords; i++) {
      this.fractionToPoint(i / numChords, end);
      sum += start.distance(end);
      [start, end] = [end, start];
    }
    const step = total / numChords;
    return step > 0 ? (sum * step) / (2 * Math.sin(0.5 * step)) : 0;
  }

  /** The area between the arc and its chord as seen in the xy plane: positive when the arc turns left. */
  areaToChordXY(fraction0: number, fraction1: number): number {
    const { coffs } = this._matrix;
    const half = 0.5 * (this._sweep.fractionToRadians(fraction1) - this._sweep.fractionToRadians(fraction0));
    return (half - Math.cos(half) * Math.sin(half)) * Geometry.crossProductXYXY(coffs[0], coffs[3], coffs[1], coffs[4]);
  }

  // Range

  extendRange(range: Range3d, transform?: Transform): void {
    this.extendRangeInSweep(range, this._sweep, transform);
  }

  override rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    const range = Range3d.createNull();
    const sweep = AngleSweep.createStartEndRadians(
      this._sweep.fractionToRadians(fraction0),
      this._sweep.fractionToRadians(fraction1),
    );
    this.extendRangeInSweep(range, sweep, transform);
    return range;
  }

  /** Grows a box until it holds the part of the ellipse in a sweep of angles. */
  extendRangeInSweep(range: Range3d, sweep: AngleSweep, transform?: Transform): void {
    const center = this._center.clone(scratchPointA);
    const vector0 = this._matrix.columnX(scratchVector);
    const vector90 = this._matrix.columnY(scratchVectorV);
    if (transform) {
      transform.multiplyPoint3d(center, center);
      transform.multiplyVector(vector0, vector0);
      transform.multiplyVector(vector90, vector90);
    }
    const x = coordinateRange(center.x, vector0.x, vector90.x, sweep, scratchRangeX);
    const y = coordinateRange(center.y, vector0.y, vector90.y, sweep, scratchRangeY);
    const z = coordinateRange(center.z, vector0.z, vector90.z, sweep, scratchRangeZ);
    range.extendXYZ(x.low, y.low, z.low);
    range.extendXYZ(x.high, y.high, z.high);
  }
}

/** Whether two vectors with these dot products are perpendicular and of equal length. */
export function isCircle(uu: number, vv: number, uv: number): boolean {
  return Angle.isPerpendicularDotSet(uu, vv, uv) && Geometry.isSameCoordinateSquared(uu, vv);
}

/** The unit normal of two vectors of any size; zero for parallel ones. */
function unitNormal(vectorU: XYAndZ, vectorV: XYAndZ, result: Vector3d): Vector3d {
  const { x: ux, y: uy, z: uz } = vectorU;
  const { x: vx, y: vy, z: vz } = vectorV;
  const sizes = Geometry.hypotenuseXYZ(ux, uy, uz) * Geometry.hypotenuseXYZ(vx, vy, vz);
  Vector3d.createCrossProduct(ux, uy, uz, vx, vy, vz, result);
  const area = result.magnitude();
  result.scaleInPlace(area > Geometry.smallAngleRadians * sizes ? 1 / area : 0);
  return result;
}

function coordinateRange(a: number, u: number, v: number, sweep: AngleSweep, result: Range1d): Range1d {
  scratchPolynomial.set(a, u, v);
  return scratchPolynomial.rangeInSweep(sweep, result);
}

// Scratch space: each call overwrites these.
const scratchPointA = new Point3d();
const scratchPointB = new Point3d();
const scratchVector = new Vector3d();
const scratchVectorV = new Vector3d();
const scratchPolynomial = new SineCosinePolynomial(0, 0, 0);
const scratchRangeX = Range1d.createNull();
const scratchRangeY = Range1d.createNull();
const scratchRangeZ = Range1d.createNull();
