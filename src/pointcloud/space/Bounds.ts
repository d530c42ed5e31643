import { Coordinate } from "./Coordinate.ts";

/** A box along the axes. A new one is empty, and invalid until it gets a point. */
export class Bounds {
  readonly low = new Coordinate(Infinity, Infinity, Infinity);
  readonly high = new Coordinate(-Infinity, -Infinity, -Infinity);

  isValid(): boolean {
    return this.low.x <= this.high.x && this.low.y <= this.high.y && this.low.z <= this.high.z;
  }

  add({ x, y, z }: Coordinate): void {
    this.low.setXYZ(Math.min(this.low.x, x), Math.min(this.low.y, y), Math.min(this.low.z, z));
    this.high.setXYZ(Math.max(this.high.x, x), Math.max(this.high.y, y), Math.max(this.high.z, z));
  }

  /** Writes corner 0 to 7 into the point: x changes first, then y, then z. */
  getCorner(index: number, point: Coordinate): void {
    const { low, high } = this;
    point.setXYZ(index & 1 ? high.x : low.x, index & 2 ? high.y : low.y, index & 4 ? high.z : low.z);
  }

  getCenter(): Coordinate {
    const { low, high } = this;
    return new Coordinate((low.x + high.x) / 2, (low.y + high.y) / 2, (low.z + high.z) / 2);
  }

  toString(): string {
    return `[${this.low} to ${this.high}]`;
  }
}
