import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { FrameSolid } from "./FrameSolid.ts";
import type { IsoParametricSurface } from "./UVSurface.ts";

/**
 * A cylinder, a cone or a truncated one; its sections may be elliptic and its axis slanted. In local coordinates the
 * sections are circles round the z axis, A at z = 0 and B at z = 1. u goes once round, v from A to B.
 */
export class Cone extends FrameSolid implements IsoParametricSurface {
  private radiusA: number;
  private radiusB: number;

  private constructor(localToWorld: Transform, radiusA: number, radiusB: number, capped: boolean) {
    super(localToWorld, capped);
    this.radiusA = radiusA;
    this.radiusB = radiusB;
  }

  /** Keeps the frame itself: its origin is center A, and its z axis leads to center B. */
  static createInFrame(localToWorld: Transform, radiusA: number, radiusB: number, capped: boolean): Cone {
    return new Cone(localToWorld, radiusA, radiusB, capped);
  }

  /**
   * A right circular cone or cylinder. `undefined` when the centers coincide, when both radii are zero, and when they
   * have opposite signs.
   */
  static createAxisPoints(
    centerA: XYAndZ,
    centerB: XYAndZ,
    radiusA: number,
    radiusB: number,
    capped: boolean = false,
  ): Cone | undefined {
    const axis = Vector3d.createStartEnd(centerA, centerB);
    const height = axis.magnitude();
    const a = Geometry.correctSmallMetricDistance(radiusA);
    const b = Geometry.correctSmallMetricDistance(radiusB);
    if (Geometry.isSmallMetricDistance(height) || a * b < 0 || !(a + b !== 0)) return undefined;
    const matrix = Matrix3d.createRigidHeadsUp(axis, AxisOrder.ZXY);
    matrix.scaleColumnsInPlace(1, 1, height);
    return new Cone(Transform.createOriginAndMatrix(centerA, matrix), a, b, capped);
  }

  /** Any cone between parallel sections. The radii are multiples of the vectors; their signs don't count. */
  static createBaseAndTarget(
    centerA: XYAndZ,
    centerB: XYAndZ,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    radiusA: number,
    radiusB: number,
    capped: boolean = false,
  ): Cone {
    const axis = Vector3d.createStartEnd(centerA, centerB);
    const frame = Transform.createOriginAndMatrixColumns(centerA, vectorX, vectorY, axis);
    const a = Math.abs(Geometry.correctSmallMetricDistance(radiusA));
    const b = Math.abs(Geometry.correctSmallMetricDistance(radiusB));
    return new Cone(frame, a, b, capped);
  }

  /** Circular sections in the plane of two vectors, of which the first sets the scale. `undefined` for parallel ones. */
  static createQvfCone(
    centerA: XYAndZ,
    centerB: XYAndZ,
    vectorX: XYAndZ,
    vectorY: XYAndZ,
    radiusA: number,
    radiusB: number,
    capped: boolean,
  ): Cone | undefined {
    const axes = Matrix3d.createRigidFromColumns(vectorX, vectorY, AxisOrder.XYZ);
    if (!axes) return undefined;
    const scale = Vector3d.createFrom(vectorX).magnitude();
    const x = axes.columnX();
    const y = axes.columnY();
    return Cone.createBaseAndTarget(centerA, centerB, x, y, scale * radiusA, scale * radiusB, capped);
  }

  get solidPrimitiveType(): "cone" {
    return "cone";
  }

  get isClosedVolume(): boolean {
    return this._capped;
  }

  getCenterA(): Point3d {
    return this._localToWorld.getOrigin();
  }
  getCenterB(): Point3d {
    return this.localPoint(0, 0, 1);
  }
  getVectorX(): Vector3d {
    return this._localToWorld.matrix.columnX();
  }
  getVectorY(): Vector3d {
    return this._localToWorld.matrix.columnY();
  }
  getRadiusA(): number {
    return this.radiusA;
  }
  getRadiusB(): number {
    return this.radiusB;
  }
  getMaxRadius(): number {
    return Math.max(this.radiusA, this.radiusB);
  }

  /** The radius of a cylinder, and 0 for anything else. @param allowSkew whether slanted cylinders count */
  cylinderRadius(allowSkew: boolean = false): number {
    if (!allowSkew && this.isSkew) return 0;
    const { matrix } = this._localToWorld;
    const scale = matrix.columnXMagnitude();
    const isCylinder =
      Geometry.isSameCoordinate(scale, matrix.columnYMagnitude()) &&
      Geometry.isSameCoordinate(this.radiusA, this.radiusB);
    return isCylinder ? Math.abs(scale * this.radiusA) : 0;
  }

  clone(): Cone {
    return new Cone(this._localToWorld.clone(), this.radiusA, this.radiusB, this._capped);
  }

  /** The former section B is A then. */
  protected reverseZ(): void {
    this.startFromTop();
    [this.radiusA, this.radiusB] = [this.radiusB, this.radiusA];
  }

  /** A turn around the axis makes no difference. */
  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof Cone &&
      this._capped === other._capped &&
      this._localToWorld.isAlmostEqualAllowZRotation(other._localToWorld) &&
      Geometry.isSameCoordinate(this.radiusA, other.radiusA) &&
      Geometry.isSameCoordinate(this.radiusB, other.radiusB)
    );
  }

  private vFractionToRadius(v: number): number {
    return Geometry.interpolate(this.radiusA, v, this.radiusB);
  }

  private createSectionArc(v: number): Arc3d {
    const radius = this.vFractionToRadius(v);
    return Arc3d.create(this.localPoint(0, 0, v), this.localVector(radius, 0, 0), this.localVector(0, radius, 0));
  }

  constantVSection(vFraction: number): Loop {
    return Loop.create(this.createSectionArc(vFraction));
  }

  /** @param strokeCount the number of edges; by default the options decide */
  strokeConstantVSection(v: number, strokeCount?: number, options?: StrokeOptions): LineString3d {
    return strokeFullTurn(this, v, strokeCount ?? this.createSectionArc(v).computeStrokeCountForOptions(options));
  }

  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d {
    const theta = 2 * Math.PI * u;
    const radius = this.vFractionToRadius(v);
    return this.localPoint(radius * Math.cos(theta), radius * Math.sin(theta), v, result);
  }

  uvFractionToPointAndTangents(u: number, v: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    const theta = 2 * Math.PI * u;
    const radius = this.vFractionToRadius(v);
    const growth = this.radiusB - this.radiusA;
    const c = Math.cos(theta);
    const s = Math.sin(theta);
    this.localPoint(radius * c, radius * s, v, plane.origin);
    this.localVector(-2 * Math.PI * radius * s, 2 * Math.PI * radius * c, 0, plane.vectorU);
    this.localVector(growth * c, growth * s, 1, plane.vectorV);
    return plane;
  }

  /** The circumference of the larger section, and the slant height. Zero for parallel section vectors. */
  maxIsoParametricDistance(): Vector2d {
    const { matrix } = this._localToWorld;
    const normal = matrix.columnX().unitCrossProduct(matrix.columnY());
    if (!normal) return Vector2d.create(0, 0);
    const axis = matrix.columnZ();
    const height = normal.dotProduct(axis);
    const shift = axis.plusScaled(normal, -height).magnitude();
    const scale = Math.max(matrix.columnXMagnitude(), matrix.columnYMagnitude());
    const growth = scale * Math.abs(this.radiusB - this.radiusA);
    return Vector2d.create(
      2 * Math.PI * scale * Math.max(Math.abs(this.radiusA), Math.abs(this.radiusB)),
      Math.hypot(growth + shift, height),
    );
  }

  extendRange(range: Range3d, transform?: Transform): void {
    this.createSectionArc(0).extendRange(range, transform);
    this.createSectionArc(1).extendRange(range, transform);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleCone(this);
  }
}

/** The closed polyline through this many points, and the first one again, of a surface whose u goes once round. */
export function strokeFullTurn(
  surface: { uvFractionToPoint(u: number, v: number): Point3d },
  v: number,
  strokeCount: number,
): LineString3d {
  const count = Math.max(1, Math.round(strokeCount));
  const strokes = LineString3d.create();
  for (let i = 0; i < count; i++) strokes.addPoint(surface.uvFractionToPoint(i / count, v));
  strokes.addClosurePoint();
  return strokes;
}
