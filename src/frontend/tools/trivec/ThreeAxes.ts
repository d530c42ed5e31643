/*
 * Keeps three vectors that are overwritten in place and never replaced, so whoever holds one of
 * them sees each later change.
 */
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";

/** The axes of a compass. As a matrix, they are its rows. */
export class ThreeAxes {
  readonly x = Vector3d.unitX();
  readonly y = Vector3d.unitY();
  readonly z = Vector3d.unitZ();

  /**
   * Without `result` a new object is filled; with one, its vectors are overwritten and it is
   * returned itself.
   */
  static createFromMatrix3d(matrix: Matrix3d, result: ThreeAxes = new ThreeAxes()): ThreeAxes {
    result.fromMatrix3d(matrix);
    return result;
  }

  setFrom({ x, y, z }: ThreeAxes): void {
    this.x.setFromPoint3d(x);
    this.y.setFromPoint3d(y);
    this.z.setFromPoint3d(z);
  }

  fromMatrix3d(matrix: Matrix3d): void {
    matrix.getRow(0, this.x);
    matrix.getRow(1, this.y);
    matrix.getRow(2, this.z);
  }

  toMatrix3d(result?: Matrix3d): Matrix3d {
    return Matrix3d.createRows(this.x, this.y, this.z, result);
  }

  clone(): ThreeAxes {
    // The copy starts with vectors of its own, so turning one set leaves the other alone.
    const copy = new ThreeAxes();
    copy.setFrom(this);
    return copy;
  }

  /** Whether all values are exactly equal. */
  equals({ x, y, z }: ThreeAxes): boolean {
    return this.x.isExactEqual(x) && this.y.isExactEqual(y) && this.z.isExactEqual(z);
  }
}
