/** A point or a vector that can be changed. */
export class Coordinate {
  x: number;
  y: number;
  z: number;

  constructor(x = 0, y = 0, z = 0) {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  static create(): Coordinate {
    return new Coordinate();
  }

  getX(): number {
    return this.x;
  }

  getY(): number {
    return this.y;
  }

  getZ(): number {
    return this.z;
  }

  /**
   * The numbers are worked out before any field changes, so callers may compute them from this
   * same point, as Bounds.add and TarsiTransform.rotatePointX do.
   */
  setXYZ(x: number, y: number, z: number): void {
    this.x = x;
    this.y = y;
    this.z = z;
  }

  /**
   * Copies the numbers only, so a later change to either point leaves the other alone.
   */
  set(other: Coordinate): void {
    this.setXYZ(other.x, other.y, other.z);
  }

  copy(): Coordinate {
    return new Coordinate(this.x, this.y, this.z);
  }

  /** Returns this minus the other. */
  subtract(other: Coordinate): Coordinate {
    // Neither operand changes; Line relies on this when it subtracts its own ends.
    return new Coordinate(this.x - other.x, this.y - other.y, this.z - other.z);
  }

  dotProduct(other: Coordinate): number {
    return this.x * other.x + this.y * other.y + this.z * other.z;
  }

  toString(): string {
    return `(${this.x},${this.y},${this.z})`;
  }
}
