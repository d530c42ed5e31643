import type { Coordinate } from "#pointcloud/space/Coordinate.ts";
import type { TarsiUnit } from "./TarsiUnit.ts";

/** An axis of local coordinates. */
export interface Axis {
  /** The position of the axis in a coordinate tuple, from 1 on. */
  readonly order: number;
  /** Absent for the standard unit: metre or radian. */
  readonly unit?: TarsiUnit;
}

/** Which axes carry the standard coordinates: easting or longitude (x), northing or latitude (y), and height (z). */
export interface StandardAxes {
  readonly x?: Axis;
  readonly y?: Axis;
  readonly z?: Axis;
}

/** The order and the units of the coordinates that a system writes down. */
export class CoordinateSystem {
  readonly axes: readonly Axis[];
  private readonly carriers: StandardAxes;

  /** @param axes are two or three, in the order of the local coordinates */
  constructor(axes: readonly Axis[], carriers: StandardAxes) {
    this.axes = axes;
    this.carriers = carriers;
  }

  /** Returns a system in the standard order, all axes of which have other units than the standard ones. */
  static createWithUnits(horizontal: TarsiUnit, vertical: TarsiUnit | undefined): CoordinateSystem {
    const [x, y, z] = [horizontal, horizontal, vertical].map((unit, index) => ({ order: index + 1, unit }));
    return new CoordinateSystem([x, y, z], { x, y, z });
  }

  /** Whether local coordinates are standard ones. */
  isIdentity(): boolean {
    const { x, y, z } = this.carriers;
    return [x, y, z].every((axis, index) => !axis || (axis.order === index + 1 && !axis.unit));
  }

  /** Both points may be the same object. */
  localToStandard(local: Coordinate, standard: Coordinate): void {
    const values = [local.x, local.y, local.z];
    const read = (axis: Axis | undefined, index: number) => {
      const value = values[(axis?.order ?? index) - 1];
      return axis?.unit ? axis.unit.toStandard(value) : value;
    };
    const { x, y, z } = this.carriers;
    standard.setXYZ(read(x, 1), read(y, 2), read(z, 3));
  }

  /** Both points may be the same object. A system of two axes leaves the local z as it is. */
  standardToLocal(standard: Coordinate, local: Coordinate): void {
    const { x: xAxis, y: yAxis, z: zAxis } = this.carriers;
    const write = (axis: Axis | undefined, value: number) => (axis?.unit ? axis.unit.fromStandard(value) : value);
    const [x, y, z] = [write(xAxis, standard.x), write(yAxis, standard.y), write(zAxis, standard.z)];
    const get = (index: number) => this.getStandardCoordinate(x, y, z, this.axes[index], index + 1);
    local.setXYZ(get(0), get(1), this.axes.length >= 3 ? get(2) : local.z);
  }

  /** Returns the coordinate that an axis carries, or else the one at `defaultIndex` from 1 on; 0 for another index. */
  getStandardCoordinate(x: number, y: number, z: number, axis: Axis | undefined, defaultIndex: number): number {
    const carried = [this.carriers.x, this.carriers.y, this.carriers.z].findIndex((own) => own && own === axis);
    return [x, y, z][carried >= 0 ? carried : defaultIndex - 1] ?? 0;
  }

  isCompatible(other: CoordinateSystem): boolean {
    const describe = ({ carriers: { x, y, z } }: CoordinateSystem) =>
      [x, y, z].map((axis) => `${axis?.order}:${axis?.unit?.toStandard(1)}`).join();
    return describe(this) === describe(other);
  }
}
