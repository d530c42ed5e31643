import { Angle } from "./Angle.ts";
import {
  correctSmallFraction,
  interpolate,
  isSameCoordinate,
  smallAngleRadiansSquared,
  smallMetricDistance,
  smallMetricDistanceSquared,
} from "./tolerances.ts";
import { coordinateFromJSON, type PerpParallelOptions, type XAndY, type XYAndZ, type XYZProps } from "./XYZProps.ts";

/** Three coordinates, and what 3D points and vectors share. */
export class XYZ implements XYAndZ {
  // Without first values the engine would box the numbers, which makes everything here five times slower.
  x = 0;
  y = 0;
  z = 0;

  constructor(x: number = 0, y: number = 0, z: number = 0) {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  /** Whether the value is an object with numbers x and y. */
  static isXAndY(value: unknown): value is XAndY {
    return (
      typeof value === "object" &&
      value !== null &&
      typeof (value as Partial<XAndY>).x === "number" &&
      typeof (value as Partial<XAndY>).y === "number"
    );
  }

  /** Whether the value is an object with numbers x, y and z. */
  static isXYAndZ(value: unknown): value is XYAndZ {
    return XYZ.isXAndY(value) && XYZ.hasZ(value);
  }

  static hasZ(value: XAndY): value is XYAndZ {
    return typeof (value as Partial<XYAndZ>).z === "number";
  }

  static accessZ(value: XAndY, defaultZ: number): number;
  static accessZ(value: XAndY, defaultZ?: number): number | undefined;
  static accessZ(value: XAndY, defaultZ?: number): number | undefined {
    return XYZ.hasZ(value) ? value.z : defaultZ;
  }

  set(x: number = 0, y: number = 0, z: number = 0): void {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  setZero(): void {
    this.x = 0;
    this.y = 0;
    this.z = 0;
  }

  /** Copies a point, a vector or the first three numbers of an array. A missing z is 0, and so is everything without a value. */
  setFrom(other?: XAndY | Float64Array | readonly number[]): void {
    if (other === undefined || other === null) this.setZero();
    else if (XYZ.isXAndY(other)) this.set(other.x, other.y, XYZ.accessZ(other, 0));
    else this.set(other[0], other[1], other[2]);
  }

  setFromPoint3d(other: XYAndZ): void {
    this.x = other.x;
    this.y = other.y;
    this.z = other.z;
  }

  /** Reads [x, y], [x, y, z] or a record with x, y and maybe z; everything else gives zeros. */
  setFromJSON(json?: XYZProps): void {
    if (Array.isArray(json)) {
      if (json.length >= 2)
        this.set(coordinateFromJSON(json[0]), coordinateFromJSON(json[1]), coordinateFromJSON(json[2]));
      else this.setZero();
    } else if (typeof json === "object" && json !== null && "x" in json && "y" in json) {
      this.set(coordinateFromJSON(json.x), coordinateFromJSON(json.y), coordinateFromJSON(json.z));
    } else {
      this.setZero();
    }
  }

  toJSON(): XYZProps {
    return this.toArray();
  }

  toArray(): number[] {
    return [this.x, this.y, this.z];
  }

  cloneAsPoint3d(result?: Point3d): Point3d {
    return Point3d.create(this.x, this.y, this.z, result);
  }

  /** The coordinate at an index: 0 is x, 1 is y, 2 is z. */
  at(index: number): number {
    return index === 0 ? this.x : index === 1 ? this.y : this.z;
  }

  setAt(index: number, value: number): void {
    if (index === 0) this.x = value;
    else if (index === 1) this.y = value;
    else this.z = value;
  }

  isAlmostEqual(other: XYAndZ, tolerance?: number): boolean {
    return this.isAlmostEqualXYZ(other.x, other.y, other.z, tolerance);
  }

  isAlmostEqualXY(other: XAndY, tolerance?: number): boolean {
    return isSameCoordinate(this.x, other.x, tolerance) && isSameCoordinate(this.y, other.y, tolerance);
  }

  isAlmostEqualXYZ(x: number, y: number, z: number, tolerance?: number): boolean {
    return (
      isSameCoordinate(this.x, x, tolerance) &&
      isSameCoordinate(this.y, y, tolerance) &&
      isSameCoordinate(this.z, z, tolerance)
    );
  }

  isAlmostEqualMetric(other: XYAndZ): boolean {
    return this.isAlmostEqualXYZ(other.x, other.y, other.z, smallMetricDistance);
  }

  /** Whether this is where `other` gets to by going `scale` times along the vector. */
  isAlmostEqualPointPlusScaledVector(other: XYAndZ, vector: XYAndZ, scale: number, tolerance?: number): boolean {
    return this.isAlmostEqualXYZ(
      other.x + vector.x * scale,
      other.y + vector.y * scale,
      other.z + vector.z * scale,
      tolerance,
    );
  }

  isExactEqual(other: XYAndZ): boolean {
    return this.x === other.x && this.y === other.y && this.z === other.z;
  }

  /** Whether all coordinates are exactly zero. */
  get isZero(): boolean {
    return this.x === 0 && this.y === 0 && this.z === 0;
  }

  get isAlmostZero(): boolean {
    return this.isAlmostEqualXYZ(0, 0, 0);
  }

  /** The largest coordinate by size. */
  maxAbs(): number {
    return Math.max(Math.abs(this.x), Math.abs(this.y), Math.abs(this.z));
  }

  magnitude(): number {
    return Math.sqrt(this.x * this.x + this.y * this.y + this.z * this.z);
  }

  magnitudeSquared(): number {
    return this.x * this.x + this.y * this.y + this.z * this.z;
  }

  magnitudeXY(): number {
    return Math.sqrt(this.x * this.x + this.y * this.y);
  }

  magnitudeSquaredXY(): number {
    return this.x * this.x + this.y * this.y;
  }

  distance(other: XYAndZ): number {
    return Math.sqrt(this.distanceSquared(other));
  }

  distanceSquared(other: XYAndZ): number {
    const dx = other.x - this.x;
    const dy = other.y - this.y;
    const dz = other.z - this.z;
    return dx * dx + dy * dy + dz * dz;
  }

  distanceXY(other: XAndY): number {
    return Math.sqrt(this.distanceSquaredXY(other));
  }

  distanceSquaredXY(other: XAndY): number {
    const dx = other.x - this.x;
    const dy = other.y - this.y;
    return dx * dx + dy * dy;
  }

  addInPlace(other: XYAndZ): void {
    this.x += other.x;
    this.y += other.y;
    this.z += other.z;
  }

  subtractInPlace(other: XYAndZ): void {
    this.x -= other.x;
    this.y -= other.y;
    this.z -= other.z;
  }

  addScaledInPlace(other: XYAndZ, scale: number): void {
    this.x += other.x * scale;
    this.y += other.y * scale;
    this.z += other.z * scale;
  }

  scaleInPlace(scale: number): void {
    this.x *= scale;
    this.y *= scale;
    this.z *= scale;
  }
}

/** A position in space. */
export class Point3d extends XYZ {
  static create(x: number = 0, y: number = 0, z: number = 0, result?: Point3d): Point3d {
    if (!result) return new Point3d(x, y, z);
    result.x = x;
    result.y = y;
    result.z = z;
    return result;
  }

  static createZero(result?: Point3d): Point3d {
    return Point3d.create(0, 0, 0, result);
  }

  /** Creates a point from anything with x, y and maybe z, or from the first three numbers of a packed array. */
  static createFrom(data: XAndY | Float64Array, result?: Point3d): Point3d {
    if (data instanceof Float64Array) return Point3d.create(data[0] ?? 0, data[1] ?? 0, data[2] ?? 0, result);
    return Point3d.create(data.x, data.y, XYZ.accessZ(data, 0), result);
  }

  static fromJSON(json?: XYZProps): Point3d {
    const point = new Point3d();
    point.setFromJSON(json);
    return point;
  }

  /**
   * The point at an index of packed weighted points (x·w, y·w, z·w, w).
   * No value for an index outside the data or a weight of about zero.
   */
  static createFromPackedXYZW(data: Float64Array, pointIndex: number, result?: Point3d): Point3d | undefined {
    const i = 4 * pointIndex;
    if (!(i >= 0 && i + 3 < data.length)) return undefined;
    const weight = data[i + 3];
    if (isSameCoordinate(weight, 0)) return undefined;
    const scale = 1 / weight;
    return Point3d.create(data[i] * scale, data[i + 1] * scale, data[i + 2] * scale, result);
  }

  static createScale(source: XYAndZ, scale: number, result?: Point3d): Point3d {
    return Point3d.create(source.x * scale, source.y * scale, source.z * scale, result);
  }

  static createAdd2Scaled(a: XYAndZ, scaleA: number, b: XYAndZ, scaleB: number, result?: Point3d): Point3d {
    return Point3d.create(
      a.x * scaleA + b.x * scaleB,
      a.y * scaleA + b.y * scaleB,
      a.z * scaleA + b.z * scaleB,
      result,
    );
  }

  static createAdd3Scaled(
    a: XYAndZ,
    scaleA: number,
    b: XYAndZ,
    scaleB: number,
    c: XYAndZ,
    scaleC: number,
    result?: Point3d,
  ): Point3d {
    return Point3d.create(
      a.x * scaleA + b.x * scaleB + c.x * scaleC,
      a.y * scaleA + b.y * scaleB + c.y * scaleC,
      a.z * scaleA + b.z * scaleB + c.z * scaleC,
      result,
    );
  }

  clone(result?: Point3d): Point3d {
    return Point3d.create(this.x, this.y, this.z, result);
  }

  plus(vector: XYAndZ, result?: Point3d): Point3d {
    return Point3d.create(this.x + vector.x, this.y + vector.y, this.z + vector.z, result);
  }

  minus(vector: XYAndZ, result?: Point3d): Point3d {
    return Point3d.create(this.x - vector.x, this.y - vector.y, this.z - vector.z, result);
  }

  plusXYZ(dx: number = 0, dy: number = 0, dz: number = 0, result?: Point3d): Point3d {
    return Point3d.create(this.x + dx, this.y + dy, this.z + dz, result);
  }

  plusScaled(vector: XYAndZ, scale: number, result?: Point3d): Point3d {
    return Point3d.create(this.x + vector.x * scale, this.y + vector.y * scale, this.z + vector.z * scale, result);
  }

  plus2Scaled(vectorA: XYAndZ, scaleA: number, vectorB: XYAndZ, scaleB: number, result?: Point3d): Point3d {
    return Point3d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB,
      this.z + vectorA.z * scaleA + vectorB.z * scaleB,
      result,
    );
  }

  plus3Scaled(
    vectorA: XYAndZ,
    scaleA: number,
    vectorB: XYAndZ,
    scaleB: number,
    vectorC: XYAndZ,
    scaleC: number,
    result?: Point3d,
  ): Point3d {
    return Point3d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB + vectorC.x * scaleC,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB + vectorC.y * scaleC,
      this.z + vectorA.z * scaleA + vectorB.z * scaleB + vectorC.z * scaleC,
      result,
    );
  }

  vectorTo(target: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.createStartEnd(this, target, result);
  }

  /** No value when the two points are too close to have a direction. */
  unitVectorTo(target: XYAndZ, result?: Vector3d): Vector3d | undefined {
    const vector = this.vectorTo(target, result);
    return vector.normalize(vector);
  }

  interpolate(fraction: number, other: XYAndZ, result?: Point3d): Point3d {
    return Point3d.create(
      interpolate(this.x, fraction, other.x),
      interpolate(this.y, fraction, other.y),
      interpolate(this.z, fraction, other.z),
      result,
    );
  }

  /** Interpolates, then moves to the left in xy by a fraction of the xy distance to the other point. */
  interpolatePerpendicularXY(fraction: number, pointB: XYAndZ, fractionXYPerp: number, result?: Point3d): Point3d {
    const dx = pointB.x - this.x;
    const dy = pointB.y - this.y;
    const point = this.interpolate(fraction, pointB, result);
    point.x -= fractionXYPerp * dy;
    point.y += fractionXYPerp * dx;
    return point;
  }

  /** Where this point projects to on a line: 0 at its start, 1 at its end. */
  fractionOfProjectionToLine(startPoint: XYAndZ, endPoint: XYAndZ, defaultFraction: number = 0): number {
    const dx = endPoint.x - startPoint.x;
    const dy = endPoint.y - startPoint.y;
    const dz = endPoint.z - startPoint.z;
    const lengthSquared = dx * dx + dy * dy + dz * dz;
    if (lengthSquared < smallMetricDistanceSquared) return defaultFraction;
    return (dx * (this.x - startPoint.x) + dy * (this.y - startPoint.y) + dz * (this.z - startPoint.z)) / lengthSquared;
  }

  dotVectorsToTargets(targetA: XYAndZ, targetB: XYAndZ): number {
    return (
      (targetA.x - this.x) * (targetB.x - this.x) +
      (targetA.y - this.y) * (targetB.y - this.y) +
      (targetA.z - this.z) * (targetB.z - this.z)
    );
  }

  crossProductToPoints(targetA: XYAndZ, targetB: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.createCrossProductToPoints(this, targetA, targetB, result);
  }

  /** Twice the xy area of the triangle to the two points, positive when they are counterclockwise. */
  crossProductToPointsXY(targetA: XAndY, targetB: XAndY): number {
    return (targetA.x - this.x) * (targetB.y - this.y) - (targetA.y - this.y) * (targetB.x - this.x);
  }

  /** Six times the signed volume of the tetrahedron to the three points. */
  tripleProductToPoints(targetA: XYAndZ, targetB: XYAndZ, targetC: XYAndZ): number {
    const bx = targetB.x - this.x;
    const by = targetB.y - this.y;
    const bz = targetB.z - this.z;
    const cx = targetC.x - this.x;
    const cy = targetC.y - this.y;
    const cz = targetC.z - this.z;
    return (
      (targetA.x - this.x) * (by * cz - bz * cy) +
      (targetA.y - this.y) * (bz * cx - bx * cz) +
      (targetA.z - this.z) * (bx * cy - by * cx)
    );
  }
}

/** A displacement or direction in space. */
export class Vector3d extends XYZ {
  static create(x: number = 0, y: number = 0, z: number = 0, result?: Vector3d): Vector3d {
    if (!result) return new Vector3d(x, y, z);
    result.x = x;
    result.y = y;
    result.z = z;
    return result;
  }

  static createZero(result?: Vector3d): Vector3d {
    return Vector3d.create(0, 0, 0, result);
  }

  static unitX(): Vector3d {
    return new Vector3d(1, 0, 0);
  }

  static unitY(): Vector3d {
    return new Vector3d(0, 1, 0);
  }

  static unitZ(): Vector3d {
    return new Vector3d(0, 0, 1);
  }

  /** Creates a vector from anything with x, y and maybe z, or from the first three numbers of an array. */
  static createFrom(data: XAndY | Float64Array | readonly number[], result?: Vector3d): Vector3d {
    if (data instanceof Float64Array || isNumberList(data)) {
      return Vector3d.create(data[0] ?? 0, data[1] ?? 0, data[2] ?? 0, result);
    }
    return Vector3d.create(data.x, data.y, XYZ.accessZ(data, 0), result);
  }

  static fromJSON(json?: XYZProps): Vector3d {
    const vector = new Vector3d();
    vector.setFromJSON(json);
    return vector;
  }

  static createAdd2Scaled(a: XYAndZ, scaleA: number, b: XYAndZ, scaleB: number, result?: Vector3d): Vector3d {
    return Vector3d.create(
      a.x * scaleA + b.x * scaleB,
      a.y * scaleA + b.y * scaleB,
      a.z * scaleA + b.z * scaleB,
      result,
    );
  }

  static createAdd3Scaled(
    a: XYAndZ,
    scaleA: number,
    b: XYAndZ,
    scaleB: number,
    c: XYAndZ,
    scaleC: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.create(
      a.x * scaleA + b.x * scaleB + c.x * scaleC,
      a.y * scaleA + b.y * scaleB + c.y * scaleC,
      a.z * scaleA + b.z * scaleB + c.z * scaleC,
      result,
    );
  }

  static createAdd2ScaledXYZ(
    ax: number,
    ay: number,
    az: number,
    scaleA: number,
    bx: number,
    by: number,
    bz: number,
    scaleB: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.create(ax * scaleA + bx * scaleB, ay * scaleA + by * scaleB, az * scaleA + bz * scaleB, result);
  }

  /** A missing z counts as 0. */
  static createStartEnd(start: XAndY, end: XAndY, result?: Vector3d): Vector3d {
    return Vector3d.create(end.x - start.x, end.y - start.y, XYZ.accessZ(end, 0) - XYZ.accessZ(start, 0), result);
  }

  static createStartEndXYZXYZ(
    ax: number,
    ay: number,
    az: number,
    bx: number,
    by: number,
    bz: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.create(bx - ax, by - ay, bz - az, result);
  }

  static createCrossProduct(
    ux: number,
    uy: number,
    uz: number,
    vx: number,
    vy: number,
    vz: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.create(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx, result);
  }

  static createCrossProductToPoints(origin: XYAndZ, pointA: XYAndZ, pointB: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.createCrossProduct(
      pointA.x - origin.x,
      pointA.y - origin.y,
      pointA.z - origin.z,
      pointB.x - origin.x,
      pointB.y - origin.y,
      pointB.z - origin.z,
      result,
    );
  }

  /**
   * The vector turned about an axis, counterclockwise as seen from its tip, by 90 degrees unless told otherwise.
   * No value when the axis has no direction.
   */
  static createRotateVectorAroundVector(vector: XYAndZ, axis: Vector3d, angle?: Angle): Vector3d | undefined {
    const unit = axis.normalize();
    if (!unit) return undefined;
    const c = angle ? angle.cos() : 0;
    const s = angle ? angle.sin() : 1;
    // Rodrigues' formula
    const along = Vector3d.dotProductAsXYAndZ(unit, vector) * (1 - c);
    return Vector3d.create(
      vector.x * c + (unit.y * vector.z - unit.z * vector.y) * s + unit.x * along,
      vector.y * c + (unit.z * vector.x - unit.x * vector.z) * s + unit.y * along,
      vector.z * c + (unit.x * vector.y - unit.y * vector.x) * s + unit.z * along,
    );
  }

  static dotProductAsXYAndZ(a: XYAndZ, b: XYAndZ): number {
    return a.x * b.x + a.y * b.y + a.z * b.z;
  }

  clone(result?: Vector3d): Vector3d {
    return Vector3d.create(this.x, this.y, this.z, result);
  }

  setStartEnd(start: XYAndZ, end: XYAndZ): void {
    this.set(end.x - start.x, end.y - start.y, end.z - start.z);
  }

  setFromVector3d(vector: XYAndZ): void {
    this.setFromPoint3d(vector);
  }

  plus(vector: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.create(this.x + vector.x, this.y + vector.y, this.z + vector.z, result);
  }

  minus(vector: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.create(this.x - vector.x, this.y - vector.y, this.z - vector.z, result);
  }

  plusScaled(vector: XYAndZ, scale: number, result?: Vector3d): Vector3d {
    return Vector3d.create(this.x + vector.x * scale, this.y + vector.y * scale, this.z + vector.z * scale, result);
  }

  plus2Scaled(vectorA: XYAndZ, scaleA: number, vectorB: XYAndZ, scaleB: number, result?: Vector3d): Vector3d {
    return Vector3d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB,
      this.z + vectorA.z * scaleA + vectorB.z * scaleB,
      result,
    );
  }

  plus3Scaled(
    vectorA: XYAndZ,
    scaleA: number,
    vectorB: XYAndZ,
    scaleB: number,
    vectorC: XYAndZ,
    scaleC: number,
    result?: Vector3d,
  ): Vector3d {
    return Vector3d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB + vectorC.x * scaleC,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB + vectorC.y * scaleC,
      this.z + vectorA.z * scaleA + vectorB.z * scaleB + vectorC.z * scaleC,
      result,
    );
  }

  scale(scale: number, result?: Vector3d): Vector3d {
    return Vector3d.create(this.x * scale, this.y * scale, this.z * scale, result);
  }

  negate(result?: Vector3d): Vector3d {
    return Vector3d.create(-this.x, -this.y, -this.z, result);
  }

  safeDivideOrNull(denominator: number, result?: Vector3d): Vector3d | undefined {
    if (denominator === 0) return undefined;
    return Vector3d.create(this.x / denominator, this.y / denominator, this.z / denominator, result);
  }

  /** The unit vector, if there is one, and the length before. */
  normalizeWithLength(result?: Vector3d): { v: Vector3d | undefined; mag: number } {
    const mag = this.magnitude();
    return { v: this.safeDivideOrNull(correctSmallFraction(mag), result), mag };
  }

  /** No value for a vector too short to have a direction. */
  normalize(result?: Vector3d): Vector3d | undefined {
    return this.safeDivideOrNull(correctSmallFraction(this.magnitude()), result);
  }

  /** Returns false, and changes nothing, when the vector is too short to have a direction. */
  normalizeInPlace(): boolean {
    return this.normalize(this) !== undefined;
  }

  /**
   * Returns false, and changes nothing, for a vector no longer than the tolerance.
   * Without a tolerance this is `normalizeInPlace`.
   */
  tryNormalizeInPlace(tolerance?: number): boolean {
    if (tolerance === undefined) return this.normalizeInPlace();
    const magnitude = this.magnitude();
    return magnitude > tolerance && this.safeDivideOrNull(magnitude, this) !== undefined;
  }

  /** The unit vector along this, or else along (x, y, z), or else along the x axis. */
  normalizeWithDefault(x: number, y: number, z: number, result?: Vector3d): Vector3d {
    const unit = this.normalize(result);
    if (unit) return unit;
    const fallback = Vector3d.create(x, y, z, result);
    return fallback.normalize(fallback) ?? Vector3d.create(1, 0, 0, fallback);
  }

  /** No value for a vector too short to have a direction. A negative length reverses. */
  scaleToLength(length: number, result?: Vector3d): Vector3d | undefined {
    const magnitude = correctSmallFraction(this.magnitude());
    return magnitude === 0 ? undefined : this.scale(length / magnitude, result);
  }

  dotProduct(vector: XYAndZ): number {
    return this.x * vector.x + this.y * vector.y + this.z * vector.z;
  }

  dotProductXY(vector: XAndY): number {
    return this.x * vector.x + this.y * vector.y;
  }

  dotProductXYZ(x: number, y: number, z: number): number {
    return this.x * x + this.y * y + this.z * z;
  }

  dotProductStartEnd(start: XYAndZ, end: XYAndZ): number {
    return this.x * (end.x - start.x) + this.y * (end.y - start.y) + this.z * (end.z - start.z);
  }

  crossProduct(vector: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.createCrossProduct(this.x, this.y, this.z, vector.x, vector.y, vector.z, result);
  }

  /** The z coordinate of the cross product. */
  crossProductXY(vector: XAndY): number {
    return this.x * vector.y - this.y * vector.x;
  }

  crossProductMagnitude(vector: XYAndZ): number {
    return Math.sqrt(this.crossProductMagnitudeSquared(vector));
  }

  crossProductMagnitudeSquared(vector: XYAndZ): number {
    const x = this.y * vector.z - this.z * vector.y;
    const y = this.z * vector.x - this.x * vector.z;
    const z = this.x * vector.y - this.y * vector.x;
    return x * x + y * y + z * z;
  }

  /** No value for parallel vectors, and when one is zero. */
  unitCrossProduct(vector: XYAndZ, result?: Vector3d): Vector3d | undefined {
    const product = this.crossProduct(vector, result);
    return product.normalize(product);
  }

  /** Returns the default for parallel vectors, as it is: it isn't made a unit vector. */
  unitCrossProductWithDefault(vector: XYAndZ, x: number, y: number, z: number, result?: Vector3d): Vector3d {
    const product = this.crossProduct(vector, result);
    return product.normalize(product) ?? Vector3d.create(x, y, z, product);
  }

  sizedCrossProduct(vector: XYAndZ, productLength: number, result?: Vector3d): Vector3d | undefined {
    const product = this.crossProduct(vector, result);
    return product.scaleToLength(productLength, product);
  }

  tripleProduct(vectorB: XYAndZ, vectorC: XYAndZ): number {
    return (
      this.x * (vectorB.y * vectorC.z - vectorB.z * vectorC.y) +
      this.y * (vectorB.z * vectorC.x - vectorB.x * vectorC.z) +
      this.z * (vectorB.x * vectorC.y - vectorB.y * vectorC.x)
    );
  }

  /** Adds (b − a) × (c − a). */
  addCrossProductToTargetsInPlace(
    ax: number,
    ay: number,
    az: number,
    bx: number,
    by: number,
    bz: number,
    cx: number,
    cy: number,
    cz: number,
  ): void {
    const ux = bx - ax;
    const uy = by - ay;
    const uz = bz - az;
    const vx = cx - ax;
    const vy = cy - ay;
    const vz = cz - az;
    this.x += uy * vz - uz * vy;
    this.y += uz * vx - ux * vz;
    this.z += ux * vy - uy * vx;
  }

  /** The angle between the two, from 0 to 180 degrees. */
  angleTo(vector: XYAndZ): Angle {
    return Angle.createRadians(Math.atan2(this.crossProductMagnitude(vector), this.dotProduct(vector)));
  }

  /** The angle in the xy plane, counterclockwise positive. */
  angleToXY(vector: XAndY): Angle {
    return Angle.createRadians(Math.atan2(this.crossProductXY(vector), this.dotProductXY(vector)));
  }

  /** The angle to B in [−π, π], negative when the turn is clockwise as seen from the tip of W. */
  signedRadiansTo(vectorB: XYAndZ, vectorW: XYAndZ): number {
    return Angle.orientedRadiansBetweenVectorsXYZ(
      this.x,
      this.y,
      this.z,
      vectorB.x,
      vectorB.y,
      vectorB.z,
      vectorW.x,
      vectorW.y,
      vectorW.z,
    );
  }

  /** The angle to B as it appears in the plane, counterclockwise positive as seen from the tip of the normal. */
  planarRadiansTo(vectorB: XYAndZ, planeNormal: XYAndZ): number {
    const { x, y, z } = planeNormal;
    const square = x * x + y * y + z * z;
    if (square === 0) return 0;
    const a = (this.x * x + this.y * y + this.z * z) / square;
    const b = (vectorB.x * x + vectorB.y * y + vectorB.z * z) / square;
    return Angle.orientedRadiansBetweenVectorsXYZ(
      this.x - a * x,
      this.y - a * y,
      this.z - a * z,
      vectorB.x - b * x,
      vectorB.y - b * y,
      vectorB.z - b * z,
      x,
      y,
      z,
    );
  }

  planarAngleTo(vectorB: XYAndZ, planeNormal: XYAndZ): Angle {
    return Angle.createRadians(this.planarRadiansTo(vectorB, planeNormal));
  }

  /** The signed length of this along the target, in lengths of the target. */
  fractionOfProjectionToVector(target: XYAndZ, defaultFraction: number = 0): number {
    const lengthSquared = Vector3d.dotProductAsXYAndZ(target, target);
    return lengthSquared < smallMetricDistanceSquared ? defaultFraction : this.dotProduct(target) / lengthSquared;
  }

  interpolate(fraction: number, vectorB: XYAndZ, result?: Vector3d): Vector3d {
    return Vector3d.create(
      interpolate(this.x, fraction, vectorB.x),
      interpolate(this.y, fraction, vectorB.y),
      interpolate(this.z, fraction, vectorB.z),
      result,
    );
  }

  /** Turned a quarter to the left about the z axis. */
  rotate90CCWXY(result?: Vector3d): Vector3d {
    return Vector3d.create(-this.y, this.x, this.z, result);
  }

  /** Turned counterclockwise about the z axis. */
  rotateXY(angle: Angle, result?: Vector3d): Vector3d {
    const c = angle.cos();
    const s = angle.sin();
    return Vector3d.create(this.x * c - this.y * s, this.x * s + this.y * c, this.z, result);
  }

  /** The horizontal unit vector to the left; the zero vector when this has no xy part. */
  unitPerpendicularXY(result?: Vector3d): Vector3d {
    const magnitude = this.magnitudeXY();
    const scale = magnitude === 0 ? 1 : 1 / magnitude;
    return Vector3d.create(-this.y * scale, this.x * scale, 0, result);
  }

  /** Turned a quarter about an axis, counterclockwise as seen from its tip. No value when the axis has no direction. */
  rotate90Around(axis: XYAndZ, result?: Vector3d): Vector3d | undefined {
    const length = correctSmallFraction(Math.sqrt(Vector3d.dotProductAsXYAndZ(axis, axis)));
    if (length === 0) return undefined;
    const x = axis.x / length;
    const y = axis.y / length;
    const z = axis.z / length;
    const along = this.dotProductXYZ(x, y, z);
    return Vector3d.create(
      y * this.z - z * this.y + x * along,
      z * this.x - x * this.z + y * along,
      x * this.y - y * this.x + z * along,
      result,
    );
  }

  isParallelTo(
    vector: XYAndZ,
    oppositeIsParallel: boolean = false,
    returnValueIfAnInputIsZeroLength: boolean = false,
    options?: PerpParallelOptions,
  ): boolean {
    const a = this.magnitudeSquared();
    const b = Vector3d.dotProductAsXYAndZ(vector, vector);
    const shortest = options?.distanceSquaredTol ?? smallMetricDistanceSquared;
    if (a < shortest || b < shortest) return returnValueIfAnInputIsZeroLength;
    if (!oppositeIsParallel && this.dotProduct(vector) < 0) return false;
    return this.crossProductMagnitudeSquared(vector) <= (options?.radianSquaredTol ?? smallAngleRadiansSquared) * a * b;
  }

  isPerpendicularTo(
    vector: XYAndZ,
    returnValueIfAnInputIsZeroLength: boolean = false,
    options?: PerpParallelOptions,
  ): boolean {
    const a = this.magnitudeSquared();
    const b = Vector3d.dotProductAsXYAndZ(vector, vector);
    const shortest = options?.distanceSquaredTol ?? smallMetricDistanceSquared;
    if (a < shortest || b < shortest) return returnValueIfAnInputIsZeroLength;
    const dot = this.dotProduct(vector);
    return dot * dot <= (options?.radianSquaredTol ?? smallAngleRadiansSquared) * a * b;
  }
}

/** `Array.isArray` for lists that may be read-only. */
function isNumberList(value: object): value is readonly number[] {
  return Array.isArray(value);
}
