import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { CRS } from "./CRS.ts";
import { OperationMethod } from "./OperationMethod.ts";

/** Moves, turns and stretches geocentric coordinates from one datum to another, in the position vector convention. */
export class PositionVector extends OperationMethod {
  static readonly CODE = 1033;

  private readonly values: readonly number[];

  /** @param values are three metres, three radians, and by how much lengths grow */
  constructor(...values: [dx: number, dy: number, dz: number, rx: number, ry: number, rz: number, scale: number]) {
    const parameters = values.map((value, index) => ({ code: 8605 + index, value }));
    super(PositionVector.CODE, "Position Vector", parameters);
    this.values = values;
  }

  override initialise(): void {}

  override forward(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const [dx, dy, dz, rx, ry, rz, scale] = this.values;
    const { x, y, z } = source;
    const grown = 1 + scale;
    target.setXYZ(
      dx + grown * (x - rz * y + ry * z),
      dy + grown * (rz * x + y - rx * z),
      dz + grown * (-ry * x + rx * y + z),
    );
  }

  override reverse(_sourceCRS: CRS, source: Coordinate, _targetCRS: CRS, target: Coordinate): void {
    const [dx, dy, dz, rx, ry, rz, scale] = this.values;
    const shrunk = 1 / (1 + scale);
    const [px, py, pz] = [(target.x - dx) * shrunk, (target.y - dy) * shrunk, (target.z - dz) * shrunk];
    // The turn is tiny: turning back leaves the square of it, which the next step takes away.
    let [x, y, z] = [px, py, pz];
    for (let step = 0; step < 4; step++) {
      [x, y, z] = [px + rz * y - ry * z, py - rz * x + rx * z, pz + ry * x - rx * y];
    }
    source.setXYZ(x, y, z);
  }
}
