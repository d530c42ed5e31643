import { ASystem } from "#pointcloud/base/ASystem.ts";
import { Coordinate } from "./Coordinate.ts";

/** The stretch from one point to another. Positions along it are 0 at its start and 1 at its end. */
export class Line {
  readonly p0: Coordinate;
  readonly p1: Coordinate;

  constructor(p0: Coordinate, p1: Coordinate) {
    this.p0 = p0;
    this.p1 = p1;
  }

  /** Whether a number is too small to divide by. */
  static isZero(value: number): boolean {
    return Math.abs(value) < 1e-12;
  }

  getDifference(): Coordinate {
    return this.p1.subtract(this.p0);
  }

  getSquaredLength(): number {
    const difference = this.getDifference();
    return difference.dotProduct(difference);
  }

  /** Returns the ends themselves at 0 and 1, a new point elsewhere. */
  getPoint(t: number): Coordinate {
    if (t === 0) return this.p0;
    if (t === 1) return this.p1;
    const point = new Coordinate();
    this.getPointTo(t, point);
    return point;
  }

  getPointTo(t: number, point: Coordinate): void {
    const { p0, p1 } = this;
    if (t === 0) point.set(p0);
    else if (t === 1) point.set(p1);
    else point.setXYZ(p0.x + t * (p1.x - p0.x), p0.y + t * (p1.y - p0.y), p0.z + t * (p1.z - p0.z));
  }

  /** Returns at which position a point is nearest to the unbounded line. */
  getProjection(point: Coordinate): number {
    return point.subtract(this.p0).dotProduct(this.getDifference()) / this.getSquaredLength();
  }

  /** Returns at which position this line is nearest to another one. Throws if they are parallel. */
  getIntersection(line: Line): number {
    const u = this.getDifference();
    const v = line.getDifference();
    const w = this.p0.subtract(line.p0);
    const [a, b, c] = [u.dotProduct(u), u.dotProduct(v), v.dotProduct(v)];
    const denominator = a * c - b * b;
    ASystem.assert0(!Line.isZero(denominator), `Lines ${this} and ${line} are parallel when intersecting`);
    return (b * v.dotProduct(w) - c * u.dotProduct(w)) / denominator;
  }

  toString(): string {
    return `[${this.p0} to ${this.p1}]`;
  }
}
