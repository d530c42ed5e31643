/*
 * Stores pairs of plane coordinates and does the arithmetic of positions and displacements on
 * them. A common base holds x and y and changes them in place, while the two subclasses mostly
 * compute new values: vectorTo leads from positions to a displacement, and plus leads back to a
 * position. Methods with an optional result pass finished coordinates to their own class's create,
 * which fills the given object or makes a new one. Divisions by a length are guarded, so a vector
 * without a usable direction gives undefined, the caller's default or a zero vector.
 */
import { Angle } from "./Angle.ts";
import {
  correctSmallFraction,
  interpolate,
  isSameCoordinate,
  smallAngleRadiansSquared,
  smallMetricDistanceSquared,
} from "./tolerances.ts";
import { coordinateFromJSON, type PerpParallelOptions, type XAndY, type XYProps } from "./XYZProps.ts";

/** Two coordinates, and what 2D points and vectors share. */
export class XY implements XAndY {
  // Without first values the engine would box the numbers, which makes everything here five times slower.
  x = 0;
  y = 0;

  constructor(x: number = 0, y: number = 0) {
    this.x = x;
    this.y = y;
  }

  /**
   * An omitted coordinate becomes 0 and does not keep its old value, so set(5) gives (5, 0).
   */
  set(x: number = 0, y: number = 0): void {
    this.x = x;
    this.y = y;
  }

  setFrom(other?: XAndY): void {
    this.x = other ? other.x : 0;
    this.y = other ? other.y : 0;
  }

  /** Reads [x, y] or { x, y }; everything else gives zeros. */
  setFromJSON(json?: XYProps): void {
    if (Array.isArray(json)) {
      // An array with fewer than two entries is refused as a whole: [3] gives (0, 0), not (3, 0).
      // Entries after the second are ignored.
      const isPair = json.length >= 2;
      this.set(isPair ? coordinateFromJSON(json[0]) : 0, isPair ? coordinateFromJSON(json[1]) : 0);
    } else if (typeof json === "object" && json !== null && "x" in json && "y" in json) {
      this.set(coordinateFromJSON(json.x), coordinateFromJSON(json.y));
    } else {
      // Text, null, undefined and records lacking x or y end here. Writing zeros keeps coordinates
      // from an earlier use of the object from surviving a failed read.
      this.set(0, 0);
    }
  }

  toJSON(): XYProps {
    return [this.x, this.y];
  }

  /**
   * Each coordinate is compared on its own, so the accepted region is a square, not a circle. With
   * a tolerance of 1, a point off by 0.9 in both directions still matches, although it is about
   * 1.27 away.
   */
  isAlmostEqual(other: XAndY, tolerance?: number): boolean {
    return isSameCoordinate(this.x, other.x, tolerance) && isSameCoordinate(this.y, other.y, tolerance);
  }

  /** Whether both coordinates are exactly zero. */
  get isZero(): boolean {
    return this.x === 0 && this.y === 0;
  }

  get isAlmostZero(): boolean {
    return isSameCoordinate(this.x, 0) && isSameCoordinate(this.y, 0);
  }

  magnitude(): number {
    return Math.sqrt(this.x * this.x + this.y * this.y);
  }

  magnitudeSquared(): number {
    return this.x * this.x + this.y * this.y;
  }

  distance(other: XAndY): number {
    return Math.sqrt(this.distanceSquared(other));
  }

  /**
   * Saves the square root when distances are only compared; the limit must then be squared too.
   */
  distanceSquared(other: XAndY): number {
    const dx = other.x - this.x;
    const dy = other.y - this.y;
    return dx * dx + dy * dy;
  }

  addInPlace(other: XAndY): void {
    this.x += other.x;
    this.y += other.y;
  }

  subtractInPlace(other: XAndY): void {
    this.x -= other.x;
    this.y -= other.y;
  }

  /**
   * Each coordinate reads only its own counterpart, so passing the object itself works: adding (2,
   * 3) to itself with scale 1 gives (4, 6).
   */
  addScaledInPlace(other: XAndY, scale: number): void {
    this.x += other.x * scale;
    this.y += other.y * scale;
  }

  scaleInPlace(scale: number): void {
    this.x *= scale;
    this.y *= scale;
  }
}

/** A position in the plane. */
export class Point2d extends XY {
  /**
   * A given result is overwritten and returned, so the caller's reference and the returned one are
   * the same object. The coordinates arrive as finished numbers, which lets callers pass one of
   * their own operands as the result.
   */
  static create(x: number = 0, y: number = 0, result?: Point2d): Point2d {
    if (!result) return new Point2d(x, y);
    result.x = x;
    result.y = y;
    return result;
  }

  static createZero(result?: Point2d): Point2d {
    return Point2d.create(0, 0, result);
  }

  static createFrom(xy: XAndY, result?: Point2d): Point2d {
    return Point2d.create(xy.x, xy.y, result);
  }

  static fromJSON(json?: XYProps): Point2d {
    const point = new Point2d();
    point.setFromJSON(json);
    return point;
  }

  static createInterpolated(pointA: XAndY, fraction: number, pointB: XAndY, result?: Point2d): Point2d {
    return Point2d.create(interpolate(pointA.x, fraction, pointB.x), interpolate(pointA.y, fraction, pointB.y), result);
  }

  static createAdd2ScaledXY(
    ax: number,
    ay: number,
    scaleA: number,
    bx: number,
    by: number,
    scaleB: number,
    result?: Point2d,
  ): Point2d {
    return Point2d.create(ax * scaleA + bx * scaleB, ay * scaleA + by * scaleB, result);
  }

  clone(result?: Point2d): Point2d {
    return Point2d.create(this.x, this.y, result);
  }

  plus(vector: XAndY, result?: Point2d): Point2d {
    return Point2d.create(this.x + vector.x, this.y + vector.y, result);
  }

  minus(vector: XAndY, result?: Point2d): Point2d {
    return Point2d.create(this.x - vector.x, this.y - vector.y, result);
  }

  plusScaled(vector: XAndY, scale: number, result?: Point2d): Point2d {
    return Point2d.create(this.x + vector.x * scale, this.y + vector.y * scale, result);
  }

  plus2Scaled(vectorA: XAndY, scaleA: number, vectorB: XAndY, scaleB: number, result?: Point2d): Point2d {
    return Point2d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB,
      result,
    );
  }

  vectorTo(target: XAndY, result?: Vector2d): Vector2d {
    return Vector2d.create(target.x - this.x, target.y - this.y, result);
  }

  /** Moves along the vector and to its left, both measured in lengths of the vector. */
  addForwardLeft(forward: number, left: number, vector: XAndY, result?: Point2d): Point2d {
    const { x, y } = vector;
    // The left direction of (x, y) is (-y, x). From (1, 1) with vector (2, 0), forward 0.5 and
    // left 1 lead to (2, 3).
    return Point2d.create(this.x + x * forward - y * left, this.y + y * forward + x * left, result);
  }

  interpolate(fraction: number, other: XAndY, result?: Point2d): Point2d {
    return Point2d.createInterpolated(this, fraction, other, result);
  }

  /**
   * Positive when the two targets are seen from here at less than a right angle, negative when at
   * more. It is 0 at a right angle, and also when a target coincides with this point.
   */
  dotVectorsToTargets(targetA: XAndY, targetB: XAndY): number {
    return (targetA.x - this.x) * (targetB.x - this.x) + (targetA.y - this.y) * (targetB.y - this.y);
  }

  /** Positive when `targetB` lies to the left of the line from here to `targetA`. */
  crossProductToPoints(targetA: XAndY, targetB: XAndY): number {
    // The value is twice the signed area of the triangle: from the origin, targets (2, 0) and (1,
    // 3) give 6. Points on one line give 0.
    return (targetA.x - this.x) * (targetB.y - this.y) - (targetA.y - this.y) * (targetB.x - this.x);
  }

  /** Where this point projects to on a line: 0 at its start, 1 at its end. */
  fractionOfProjectionToLine(startPoint: XAndY, endPoint: XAndY, defaultFraction: number = 0): number {
    const dx = endPoint.x - startPoint.x;
    const dy = endPoint.y - startPoint.y;
    const lengthSquared = dx * dx + dy * dy;
    // Start and end this close define no direction, and dividing by their squared distance would
    // give a huge or undefined fraction.
    if (lengthSquared < smallMetricDistanceSquared) return defaultFraction;
    // The fraction is not limited to 0..1. On the line from (0, 0) to (4, 0), the point (6, 5)
    // gives 24 / 16 = 1.5, which is beyond the end.
    return (dx * (this.x - startPoint.x) + dy * (this.y - startPoint.y)) / lengthSquared;
  }
}

/** A displacement in the plane. */
export class Vector2d extends XY {
  static create(x: number = 0, y: number = 0, result?: Vector2d): Vector2d {
    if (!result) return new Vector2d(x, y);
    result.x = x;
    result.y = y;
    return result;
  }

  static createZero(result?: Vector2d): Vector2d {
    return Vector2d.create(0, 0, result);
  }

  static createFrom(xy: XAndY | Float64Array, result?: Vector2d): Vector2d {
    // Missing array entries are read as 0, and entries after the second are ignored.
    if (xy instanceof Float64Array) return Vector2d.create(xy[0] ?? 0, xy[1] ?? 0, result);
    return Vector2d.create(xy.x, xy.y, result);
  }

  static fromJSON(json?: XYProps): Vector2d {
    const vector = new Vector2d();
    vector.setFromJSON(json);
    return vector;
  }

  static createStartEnd(start: XAndY, end: XAndY, result?: Vector2d): Vector2d {
    return Vector2d.create(end.x - start.x, end.y - start.y, result);
  }

  static createAdd2Scaled(vectorA: XAndY, scaleA: number, vectorB: XAndY, scaleB: number, result?: Vector2d): Vector2d {
    return Vector2d.create(vectorA.x * scaleA + vectorB.x * scaleB, vectorA.y * scaleA + vectorB.y * scaleB, result);
  }

  /**
   * The vector from the corner between two edges to the corner between the same edges offset sideways.
   * No value when the path turns back on itself.
   * @param unitPerpA unit perpendicular of the incoming edge
   * @param unitPerpB unit perpendicular of the outgoing edge
   */
  static createOffsetBisector(
    unitPerpA: XAndY,
    unitPerpB: XAndY,
    offset: number,
    result?: Vector2d,
  ): Vector2d | undefined {
    // Copied first because the result may be the same object as unitPerpA; the next step
    // overwrites it, while the cosine still needs the old values.
    const ax = unitPerpA.x;
    const ay = unitPerpA.y;
    const bisector = Vector2d.create(ax + unitPerpB.x, ay + unitPerpB.y, result);
    // Opposite perpendiculars add up to zero, which has no direction. A result passed in has
    // already been overwritten with the sum by then.
    if (!bisector.normalize(bisector)) return undefined;
    // For unit inputs this is the cosine of half the angle between the perpendiculars. Inputs of
    // other lengths would put the corner at a wrong distance.
    const cosine = bisector.x * ax + bisector.y * ay;
    bisector.scaleInPlace(offset);
    // Dividing by the cosine lengthens the bisector until it reaches the offset from both edges.
    // Perpendiculars (0, 1) and (-1, 0) with offset 1 have a cosine of about 0.707 and give (-1,
    // 1).
    return bisector.safeDivideOrNull(cosine, bisector);
  }

  clone(result?: Vector2d): Vector2d {
    return Vector2d.create(this.x, this.y, result);
  }

  plus(vector: XAndY, result?: Vector2d): Vector2d {
    return Vector2d.create(this.x + vector.x, this.y + vector.y, result);
  }

  minus(vector: XAndY, result?: Vector2d): Vector2d {
    return Vector2d.create(this.x - vector.x, this.y - vector.y, result);
  }

  plusScaled(vector: XAndY, scale: number, result?: Vector2d): Vector2d {
    return Vector2d.create(this.x + vector.x * scale, this.y + vector.y * scale, result);
  }

  plus2Scaled(vectorA: XAndY, scaleA: number, vectorB: XAndY, scaleB: number, result?: Vector2d): Vector2d {
    return Vector2d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB,
      result,
    );
  }

  plus3Scaled(
    vectorA: XAndY,
    scaleA: number,
    vectorB: XAndY,
    scaleB: number,
    vectorC: XAndY,
    scaleC: number,
    result?: Vector2d,
  ): Vector2d {
    return Vector2d.create(
      this.x + vectorA.x * scaleA + vectorB.x * scaleB + vectorC.x * scaleC,
      this.y + vectorA.y * scaleA + vectorB.y * scaleB + vectorC.y * scaleC,
      result,
    );
  }

  scale(scale: number, result?: Vector2d): Vector2d {
    return Vector2d.create(this.x * scale, this.y * scale, result);
  }

  /** No value for a vector too short to have a direction. A negative length reverses. */
  scaleToLength(length: number, result?: Vector2d): Vector2d | undefined {
    // A negligible magnitude is turned into exactly 0 first, so the test below catches it before
    // it can produce an enormous factor.
    const magnitude = correctSmallFraction(this.magnitude());
    return magnitude === 0 ? undefined : this.scale(length / magnitude, result);
  }

  /** No value for a vector too short to have a direction. */
  normalize(result?: Vector2d): Vector2d | undefined {
    // On failure the result object stays untouched, because the division returns before anything
    // is written. Passing the vector itself as the result normalizes it in place.
    return this.safeDivideOrNull(correctSmallFraction(this.magnitude()), result);
  }

  /**
   * Only a denominator of exactly 0 is refused. Callers that want tiny values refused as well must
   * turn them into 0 beforehand, as normalize does.
   */
  safeDivideOrNull(denominator: number, result?: Vector2d): Vector2d | undefined {
    return denominator === 0 ? undefined : Vector2d.create(this.x / denominator, this.y / denominator, result);
  }

  dotProduct(other: XAndY): number {
    return this.x * other.x + this.y * other.y;
  }

  /** Positive when the other lies counterclockwise of this. */
  crossProduct(other: XAndY): number {
    return this.x * other.y - this.y * other.x;
  }

  /** Returns the angle from this to the other vector, counterclockwise positive. */
  angleTo(other: XAndY): Angle {
    // Cross and dot product both carry the factor of the two lengths, which cancels in atan2, so
    // neither vector needs to be normalized. The angle lies within half a turn either way: from
    // (1, 0) to (0, -2) it is -90 degrees.
    return Angle.createRadians(Math.atan2(this.crossProduct(other), this.dotProduct(other)));
  }

  rotate90CCWXY(result?: Vector2d): Vector2d {
    // Swapping the coordinates and changing one sign needs no sine or cosine, so the turn adds no
    // rounding.
    return Vector2d.create(-this.y, this.x, result);
  }

  rotate90CWXY(result?: Vector2d): Vector2d {
    return Vector2d.create(this.y, -this.x, result);
  }

  /** Turned counterclockwise. */
  rotateXY(angle: Angle, result?: Vector2d): Vector2d {
    const c = angle.cos();
    const s = angle.sin();
    return Vector2d.create(this.x * c - this.y * s, this.x * s + this.y * c, result);
  }

  /** The unit vector a quarter turn to the left; the zero vector for a zero vector. */
  unitPerpendicularXY(result?: Vector2d): Vector2d {
    const magnitude = this.magnitude();
    // Only a magnitude of exactly 0 is replaced, to avoid multiplying 0 by infinity. Short vectors
    // that normalize refuses are still scaled here.
    const scale = magnitude === 0 ? 1 : 1 / magnitude;
    return Vector2d.create(-this.y * scale, this.x * scale, result);
  }

  interpolate(fraction: number, vectorB: XAndY, result?: Vector2d): Vector2d {
    // The coordinates are blended, not the direction and length: halfway between (1, 0) and (0, 1)
    // lies (0.5, 0.5), which is shorter than both.
    return Vector2d.create(interpolate(this.x, fraction, vectorB.x), interpolate(this.y, fraction, vectorB.y), result);
  }

  /** The signed length of this along the target, in lengths of the target. */
  fractionOfProjectionToVector(target: XAndY, defaultFraction: number = 0): number {
    const lengthSquared = target.x * target.x + target.y * target.y;
    if (lengthSquared < smallMetricDistanceSquared) return defaultFraction;
    // For (3, 4) along (2, 0) this is 6 / 4 = 1.5: the projection is one and a half targets long.
    // A negative value means that it points against the target.
    return this.dotProduct(target) / lengthSquared;
  }

  isParallelTo(
    other: XAndY,
    oppositeIsParallel: boolean = false,
    returnValueIfAnInputIsZeroLength: boolean = false,
    options?: PerpParallelOptions,
  ): boolean {
    const a = this.magnitudeSquared();
    const b = other.x * other.x + other.y * other.y;
    // An explicit tolerance of 0 is kept. No squared length is below 0, so even a zero vector then
    // passes the length check and counts as parallel.
    const shortest = options?.distanceSquaredTol ?? smallMetricDistanceSquared;
    if (a < shortest || b < shortest) return returnValueIfAnInputIsZeroLength;
    // The cross product below can't tell the same direction from the opposite one, so the sign of
    // the dot product has to decide first.
    if (!oppositeIsParallel && this.dotProduct(other) < 0) return false;
    const cross = this.crossProduct(other);
    // The squared cross product is a · b · sin², so this compares the squared sine of the angle
    // with the tolerance. It needs no square root, and scaling either vector doesn't change the
    // answer.
    return cross * cross <= (options?.radianSquaredTol ?? smallAngleRadiansSquared) * a * b;
  }

  isPerpendicularTo(
    other: XAndY,
    returnValueIfAnInputIsZeroLength: boolean = false,
    options?: PerpParallelOptions,
  ): boolean {
    const a = this.magnitudeSquared();
    const b = other.x * other.x + other.y * other.y;
    const shortest = options?.distanceSquaredTol ?? smallMetricDistanceSquared;
    if (a < shortest || b < shortest) return returnValueIfAnInputIsZeroLength;
    const dot = this.dotProduct(other);
    // The squared dot product is a · b · cos², and near a right angle the cosine is about the
    // deviation from it in radians. The tolerance therefore means the same as in isParallelTo.
    return dot * dot <= (options?.radianSquaredTol ?? smallAngleRadiansSquared) * a * b;
  }
}
