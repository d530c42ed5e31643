/*
 * Keeps a box as a frame plus the sizes of two rectangles, and gets points, sections and ranges by
 * mapping local coordinates through that frame. The factories put the whole vector from base to
 * top into the z column, so local heights run from 0 to 1 whatever the real height. Transforms
 * inherited from `FrameSolid` change only the frame, except that a mirroring one also calls back
 * into this class to swap the base and top sizes.
 */
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { FrameSolid } from "./FrameSolid.ts";

/**
 * A box, or the frustum between a rectangle and a parallel one. In local coordinates the base is at z = 0 and the top at
 * z = 1, both with a corner on the z axis.
 */
export class Box extends FrameSolid {
  /**
   * Sizes are in local units, so a value of 3 with an x column of length 2 is 6 long in the world.
   * They are not readonly because `reverseZ` swaps them.
   */
  private _baseX: number;
  private _baseY: number;
  private _topX: number;
  private _topY: number;

  private constructor(
    localToWorld: Transform,
    baseX: number,
    baseY: number,
    topX: number,
    topY: number,
    capped: boolean,
  ) {
    super(localToWorld, capped);
    this._baseX = baseX;
    this._baseY = baseY;
    this._topX = topX;
    this._topY = topY;
  }

  /** Keeps the frame itself: its origin is that of the base, and its z axis leads to that of the top. */
  static createInFrame(
    localToWorld: Transform,
    baseX: number,
    baseY: number,
    topX: number,
    topY: number,
    capped: boolean,
  ): Box {
    // A later `tryTransformInPlace` writes into this same transform, so a caller that still needs
    // its own should pass a clone.
    return new Box(localToWorld, baseX, baseY, topX, topY, capped);
  }

  /** The sizes are multiples of the vectors, which usually have length 1. */
  static createQvfBox(
    baseOrigin: XYAndZ,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    topOrigin: XYAndZ,
    baseX: number,
    baseY: number,
    topX: number,
    topY: number,
    capped: boolean,
  ): Box {
    // Not normalized: its full length is what makes local z = 1 land on the top origin. It need
    // not be perpendicular to the other vectors, so the box may be slanted.
    const vectorZ = Vector3d.createStartEnd(baseOrigin, topOrigin);
    const frame = Transform.createOriginAndMatrixColumns(baseOrigin, vectorX, vectorY, vectorZ);
    return new Box(frame, baseX, baseY, topX, topY, capped);
  }

  /** Like `createQvfBox`, with the x and y columns of a matrix. */
  static createQvfBoxWithAxes(
    baseOrigin: XYAndZ,
    axes: Matrix3d,
    topOrigin: XYAndZ,
    baseX: number,
    baseY: number,
    topX: number,
    topY: number,
    capped: boolean,
  ): Box {
    const x = axes.columnX();
    const y = axes.columnY();
    return Box.createQvfBox(baseOrigin, x, y, topOrigin, baseX, baseY, topX, topY, capped);
  }

  /** `undefined` for an empty range. */
  static createRange(range: Range3d, capped: boolean): Box | undefined {
    if (range.isNull) return undefined;
    const sizeX = range.xLength();
    const sizeY = range.yLength();
    // The top lies straight above the low corner. A range from (1, 2, 3) to (4, 6, 8) gives sizes
    // 3 and 4 and a top origin at (1, 2, 8).
    const top = range.low.plusXYZ(0, 0, range.zLength());
    const unitX = Vector3d.unitX();
    return Box.createQvfBox(range.low, unitX, Vector3d.unitY(), top, sizeX, sizeY, sizeX, sizeY, capped);
  }

  get solidPrimitiveType(): "box" {
    return "box";
  }

  /**
   * The four sides already close round the z axis, so only the caps decide.
   */
  get isClosedVolume(): boolean {
    return this._capped;
  }

  getBaseOrigin(): Point3d {
    return this._localToWorld.getOrigin();
  }
  getTopOrigin(): Point3d {
    return this.localPoint(0, 0, 1);
  }
  getVectorX(): Vector3d {
    return this._localToWorld.matrix.columnX();
  }
  getVectorY(): Vector3d {
    return this._localToWorld.matrix.columnY();
  }
  getVectorZ(): Vector3d {
    return this._localToWorld.matrix.columnZ();
  }
  getBaseX(): number {
    return this._baseX;
  }
  getBaseY(): number {
    return this._baseY;
  }
  getTopX(): number {
    return this._topX;
  }
  getTopY(): number {
    return this._topY;
  }

  clone(): Box {
    const { _baseX, _baseY, _topX, _topY, _capped } = this;
    // The frame needs its own copy because transforms change it in place; the sizes are plain
    // numbers.
    return new Box(this._localToWorld.clone(), _baseX, _baseY, _topX, _topY, _capped);
  }

  /** The former top is the base then. */
  protected reverseZ(): void {
    // Both halves are needed to keep the same surface. With origin z = 0, z column (0, 0, 10),
    // base size 4 and top size 2, the origin moves to z = 10, the column becomes (0, 0, -10) and
    // the sizes become 2 and 4. The old local point (2, 0, 1) is now (2, 0, 0), at the same place
    // in the world.
    this.startFromTop();
    [this._baseX, this._topX] = [this._topX, this._baseX];
    [this._baseY, this._topY] = [this._topY, this._baseY];
  }

  /**
   * Compares descriptions, not shapes: the same box described from its top or from another corner
   * is not equal.
   */
  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof Box &&
      this._capped === other._capped &&
      this._localToWorld.isAlmostEqual(other._localToWorld) &&
      Geometry.isSameCoordinate(this._baseX, other._baseX) &&
      Geometry.isSameCoordinate(this._baseY, other._baseY) &&
      Geometry.isSameCoordinate(this._topX, other._topX) &&
      Geometry.isSameCoordinate(this._topY, other._topY)
    );
  }

  /** The closed rectangle at a local height. */
  strokeConstantVSection(z: number): LineString3d {
    // Both sizes change linearly with height. From base 4 to top 2, the size at z = 0.25 is 3.5.
    const ax = Geometry.interpolate(this._baseX, z, this._topX);
    const ay = Geometry.interpolate(this._baseY, z, this._topY);
    // Goes round the edge and repeats the first corner to close the line, unlike the row by row
    // order of `getCorners`.
    return LineString3d.createPoints([
      this.localPoint(0, 0, z),
      this.localPoint(ax, 0, z),
      this.localPoint(ax, ay, z),
      this.localPoint(0, ay, z),
      this.localPoint(0, 0, z),
    ]);
  }

  constantVSection(vFraction: number): Loop {
    return Loop.create(this.strokeConstantVSection(vFraction));
  }

  /** x goes fastest, then y, then z. */
  getCorners(): Point3d[] {
    // The index of a corner is x + 2y + 4z with each term 0 or 1, so index 6 is the top corner at
    // x = 0 and full y. Callers may rely on this order.
    const { _baseX: bx, _baseY: by, _topX: tx, _topY: ty } = this;
    return [
      this.localPoint(0, 0, 0),
      this.localPoint(bx, 0, 0),
      this.localPoint(0, by, 0),
      this.localPoint(bx, by, 0),
      this.localPoint(0, 0, 1),
      this.localPoint(tx, 0, 1),
      this.localPoint(0, ty, 1),
      this.localPoint(tx, ty, 1),
    ];
  }

  extendRange(range: Range3d, transform?: Transform): void {
    // Eight points are enough, since each corner of a section lies on a straight line between a
    // base corner and a top corner.
    range.extendArray(this.getCorners(), transform);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleBox(this);
  }
}
