import { Angle } from "#geometry/foundation/Angle.ts";
import { Bounds } from "./Bounds.ts";
import { Coordinate } from "./Coordinate.ts";

/** Moves, turns and stretches points. Its elements stand row by row, the translation in the last column. Angles are in degrees. */
export class TarsiTransform {
  private readonly elements = Float64Array.of(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1);

  getElement(row: number, column: number): number {
    return this.elements[4 * row + column];
  }

  setElement(row: number, column: number, value: number): void {
    this.elements[4 * row + column] = value;
  }

  // Making

  /** Takes 16 numbers; `undefined` for none. */
  static fromRowMajor(elements: ArrayLike<number> | undefined): TarsiTransform | undefined {
    if (!elements?.length) return undefined;
    return TarsiTransform.create((row, column) => elements[4 * row + column], 4);
  }

  /** Takes 16 numbers; `undefined` for none. */
  static fromColumnMajor(elements: ArrayLike<number> | undefined): TarsiTransform | undefined {
    if (!elements?.length) return undefined;
    return TarsiTransform.create((row, column) => elements[4 * column + row], 4);
  }

  /** Takes the elements of a rotation, row by row. */
  static fromRotationElements(...m: Nine): TarsiTransform {
    return TarsiTransform.create((row, column) => (column < 3 ? m[3 * row + column] : 0));
  }

  /** Takes three rows of four; the last of each is the translation. */
  static fromElements(...m: Twelve): TarsiTransform {
    return TarsiTransform.create((row, column) => m[4 * row + column]);
  }

  static createWithColumns(col0: Coordinate, col1: Coordinate, col2: Coordinate, col3?: Coordinate): TarsiTransform {
    const columns = [col0, col1, col2, col3 ?? new Coordinate()].map(({ x, y, z }) => [x, y, z]);
    return TarsiTransform.create((row, column) => columns[column][row]);
  }

  /** Turns y towards z. Exact at 90°. */
  static createRotationX(angle: number): TarsiTransform {
    const [sin, cos] = angle === 90 ? [1, 0] : getSinCos(angle);
    return TarsiTransform.fromRotationElements(1, 0, 0, 0, cos, -sin, 0, sin, cos);
  }

  /** Turns z towards x. */
  static createRotationY(angle: number): TarsiTransform {
    const [sin, cos] = getSinCos(angle);
    return TarsiTransform.fromRotationElements(cos, 0, sin, 0, 1, 0, -sin, 0, cos);
  }

  /** Turns x towards y. */
  static createRotationZ(angle: number): TarsiTransform {
    const [sin, cos] = getSinCos(angle);
    return TarsiTransform.fromRotationElements(cos, -sin, 0, sin, cos, 0, 0, 0, 1);
  }

  /** @param a is the scalar part of a quaternion of length 1 */
  static fromQuaternion(a: number, b: number, c: number, d: number): TarsiTransform {
    const [aa, bb, cc, dd] = [a * a, b * b, c * c, d * d];
    return TarsiTransform.fromRotationElements(
      ...([aa + bb - cc - dd, 2 * b * c - 2 * a * d, 2 * b * d + 2 * a * c] as const),
      ...([2 * b * c + 2 * a * d, aa - bb + cc - dd, 2 * c * d - 2 * a * b] as const),
      ...([2 * b * d - 2 * a * c, 2 * c * d + 2 * a * b, aa - bb - cc + dd] as const),
    );
  }

  /** Returns what applies `b` first, then `a`. An absent one changes nothing. */
  static multiply2(a: TarsiTransform | undefined, b: TarsiTransform | undefined): TarsiTransform {
    const [left, right] = [a ?? new TarsiTransform(), b ?? new TarsiTransform()];
    return TarsiTransform.create((row, column) => {
      let sum = 0;
      for (let i = 0; i < 4; i++) sum += left.getElement(row, i) * right.getElement(i, column);
      return sum;
    }, 4);
  }

  private static create(getElement: (row: number, column: number) => number, numRows = 3): TarsiTransform {
    const transform = new TarsiTransform();
    for (let row = 0; row < numRows; row++) {
      for (let column = 0; column < 4; column++) transform.setElement(row, column, getElement(row, column));
    }
    return transform;
  }

  // Using

  /** Writes the moved point into `target`, which may be the source, and returns it. */
  transformTo({ x, y, z }: Coordinate, target: Coordinate): Coordinate {
    const m = this.elements;
    target.setXYZ(
      m[0] * x + m[1] * y + m[2] * z + m[3],
      m[4] * x + m[5] * y + m[6] * z + m[7],
      m[8] * x + m[9] * y + m[10] * z + m[11],
    );
    return target;
  }

  /** Returns a new box around the moved corners; an empty one is returned as it is. */
  transformBounds(bounds: Bounds): Bounds {
    if (!bounds.isValid()) return bounds;
    const moved = new Bounds();
    const corner = new Coordinate();
    for (let i = 0; i < 8; i++) {
      bounds.getCorner(i, corner);
      moved.add(this.transformTo(corner, corner));
    }
    return moved;
  }

  /** Exact at quarter turns. */
  static cos(angle: number): number {
    return exactCosines.get(angle) ?? Math.cos(angle * Angle.radiansPerDegree);
  }

  /** Exact at quarter turns. */
  static sin(angle: number): number {
    return exactSines.get(angle) ?? Math.sin(angle * Angle.radiansPerDegree);
  }

  /** Turns a point about the x axis, y towards z. */
  static rotatePointX(point: Coordinate, angle: number): void {
    if (angle === 0) return;
    const [sin, cos] = [TarsiTransform.sin(angle), TarsiTransform.cos(angle)];
    point.setXYZ(point.x, cos * point.y - sin * point.z, sin * point.y + cos * point.z);
  }

  /** Turns a point about the y axis, z towards x. */
  static rotatePointY(point: Coordinate, angle: number): void {
    if (angle === 0) return;
    const [sin, cos] = [TarsiTransform.sin(-angle), TarsiTransform.cos(-angle)];
    point.setXYZ(cos * point.x - sin * point.z, point.y, sin * point.x + cos * point.z);
  }

  /** Turns a point about the z axis, x towards y. */
  static rotatePointZ(point: Coordinate, angle: number): void {
    if (angle === 0) return;
    const [sin, cos] = [TarsiTransform.sin(angle), TarsiTransform.cos(angle)];
    point.setXYZ(cos * point.x - sin * point.y, sin * point.x + cos * point.y, point.z);
  }

  toString(): string {
    const entries = Array.from({ length: 12 }, (_, i) => {
      const [row, column] = [i % 3, Math.floor(i / 3)];
      return `m${row}${column}=${this.getElement(row, column)}`;
    });
    return `[Transform:${entries.join(",")}]`;
  }
}

type Three = [number, number, number];
type Nine = [...Three, ...Three, ...Three];
type Twelve = [...Nine, ...Three];

const exactCosines = new Map([
  [0, 1],
  [360, 1],
  [180, -1],
  [-180, -1],
  [90, 0],
  [-90, 0],
  [270, 0],
]);
const exactSines = new Map([
  [0, 0],
  [360, 0],
  [180, 0],
  [-180, 0],
  [90, 1],
  [-90, -1],
  [270, -1],
]);

function getSinCos(angle: number): [number, number] {
  return [Math.sin(angle * Angle.radiansPerDegree), Math.cos(angle * Angle.radiansPerDegree)];
}
