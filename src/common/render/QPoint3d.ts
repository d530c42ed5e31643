import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { LowAndHighXYZ, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Quantization } from "./Quantization.ts";

/** How points in a box become whole numbers and back; see `Quantization`. */
export class QParams3d {
  /** May be changed in place, which moves all points quantized with these parameters. */
  readonly origin: Point3d;
  readonly scale: Point3d;
  readonly rangeScale: number;

  private constructor(origin: Point3d, scale: Point3d, rangeScale: number) {
    this.origin = origin;
    this.scale = scale;
    this.rangeScale = rangeScale;
  }

  /** A null range gives parameters that turn every point into the origin. */
  static fromRange(range: LowAndHighXYZ, rangeScale: number = Quantization.rangeScale16): QParams3d {
    if (Range3d.isNull(range)) return new QParams3d(Point3d.createZero(), Point3d.createZero(), rangeScale);
    const { low, high } = range;
    const scale = Point3d.create(
      Quantization.computeScale(high.x - low.x, rangeScale),
      Quantization.computeScale(high.y - low.y, rangeScale),
      Quantization.computeScale(high.z - low.z, rangeScale),
    );
    return new QParams3d(Point3d.createFrom(low), scale, rangeScale);
  }

  static fromOriginAndScale(origin: XYAndZ, scale: XYAndZ, rangeScale: number = Quantization.rangeScale16): QParams3d {
    return new QParams3d(Point3d.createFrom(origin), Point3d.createFrom(scale), rangeScale);
  }

  /** Returns parameters for unit vectors and the like: -1 to 1 on each axis. */
  static fromNormalizedRange(rangeScale: number = Quantization.rangeScale16): QParams3d {
    return QParams3d.fromRange(new Range3d(-1, -1, -1, 1, 1, 1), rangeScale);
  }

  clone(): QParams3d {
    return QParams3d.fromOriginAndScale(this.origin, this.scale, this.rangeScale);
  }

  /** The point of three quantized coordinates. */
  unquantize(x: number, y: number, z: number, result?: Point3d): Point3d {
    const { origin, scale } = this;
    return Point3d.create(
      Quantization.unquantize(x, origin.x, scale.x),
      Quantization.unquantize(y, origin.y, scale.y),
      Quantization.unquantize(z, origin.z, scale.z),
      result,
    );
  }

  /** The range whose points can be quantized. An axis without extent has none here either. */
  computeRange(): Range3d {
    return Range3d.create(this.origin, this.unquantize(this.rangeScale, this.rangeScale, this.rangeScale));
  }
}

/** A point in quantized coordinates. */
export class QPoint3d {
  x = 0;
  y = 0;
  z = 0;

  static create(point: XYAndZ, params: QParams3d, result?: QPoint3d): QPoint3d {
    const quantized = result ?? new QPoint3d();
    const { origin, scale, rangeScale } = params;
    quantized.x = Quantization.quantize(point.x, origin.x, scale.x, rangeScale);
    quantized.y = Quantization.quantize(point.y, origin.y, scale.y, rangeScale);
    quantized.z = Quantization.quantize(point.z, origin.z, scale.z, rangeScale);
    return quantized;
  }

  /** Takes coordinates that are quantized already. */
  static fromScalars(x: number, y: number, z: number, result?: QPoint3d): QPoint3d {
    const quantized = result ?? new QPoint3d();
    quantized.x = x;
    quantized.y = y;
    quantized.z = z;
    return quantized;
  }

  unquantize(params: QParams3d, result?: Point3d): Point3d {
    return params.unquantize(this.x, this.y, this.z, result);
  }
}

/** Quantized points in one packed array. */
export class QPoint3dList {
  readonly params: QParams3d;
  private coordinates: Uint16Array<ArrayBuffer>;
  private count = 0;

  /** `capacity` is the number of points that have room from the start. */
  constructor(params: QParams3d, capacity: number = 16) {
    this.params = params;
    this.coordinates = new Uint16Array(capacity * 3);
  }

  /** The points, quantized to their own range. */
  static fromPoints(points: readonly XYAndZ[]): QPoint3dList {
    const list = new QPoint3dList(QParams3d.fromRange(Range3d.createArray(points)), points.length);
    for (const point of points) list.add(point);
    return list;
  }

  /** Takes coordinates that are quantized already, three for each point, without copying them. */
  static fromTypedArray(params: QParams3d, coordinates: Uint16Array<ArrayBuffer>): QPoint3dList {
    const list = new QPoint3dList(params, 0);
    list.coordinates = coordinates;
    list.count = Math.floor(coordinates.length / 3);
    return list;
  }

  get length(): number {
    return this.count;
  }

  /** New point objects. For many points read `toTypedArray()`. */
  get list(): QPoint3d[] {
    return Array.from({ length: this.count }, (_, i) => this.getPoint(i));
  }

  /** Quantizes and appends a point. */
  add(point: XYAndZ): void {
    this.addXYZ(point.x, point.y, point.z);
  }

  /** Quantizes and appends a point. */
  addXYZ(x: number, y: number, z: number): void {
    const at = this.count * 3;
    if (at + 3 > this.coordinates.length) this.grow();
    const { coordinates } = this;
    const { origin, scale, rangeScale } = this.params;
    coordinates[at] = Quantization.quantize(x, origin.x, scale.x, rangeScale);
    coordinates[at + 1] = Quantization.quantize(y, origin.y, scale.y, rangeScale);
    coordinates[at + 2] = Quantization.quantize(z, origin.z, scale.z, rangeScale);
    this.count++;
  }

  /** The quantized point at an index below `length`. */
  getPoint(index: number, result?: QPoint3d): QPoint3d {
    const at = index * 3;
    return QPoint3d.fromScalars(this.coordinates[at], this.coordinates[at + 1], this.coordinates[at + 2], result);
  }

  /** The point at an index below `length`, as it was added except for rounding. */
  unquantize(index: number, result?: Point3d): Point3d {
    const at = index * 3;
    return this.params.unquantize(this.coordinates[at], this.coordinates[at + 1], this.coordinates[at + 2], result);
  }

  /** Three numbers for each point, which share their memory with the list until it grows. */
  toTypedArray(): Uint16Array<ArrayBuffer> {
    return this.coordinates.subarray(0, this.count * 3);
  }

  private grow(): void {
    const larger = new Uint16Array(Math.max(48, this.coordinates.length * 2));
    larger.set(this.coordinates);
    this.coordinates = larger;
  }
}
