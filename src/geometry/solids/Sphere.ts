import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { AngleSweep } from "#geometry/foundation/AngleSweep.ts";
import { AxisOrder } from "#geometry/foundation/Geometry.ts";
import { Vector2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { strokeFullTurn } from "./Cone.ts";
import { FrameSolid } from "./FrameSolid.ts";
import type { IsoParametricSurface } from "./UVSurface.ts";

/**
 * A sphere or an ellipsoid, or a band of it between two latitudes. In local coordinates it is the unit sphere. u goes once
 * round the z axis, v from the start of the latitudes to their end.
 */
export class Sphere extends FrameSolid implements IsoParametricSurface {
  private latitudeSweep: AngleSweep;

  private constructor(localToWorld: Transform, latitudeSweep: AngleSweep | undefined, capped: boolean) {
    super(localToWorld, capped);
    this.latitudeSweep = latitudeSweep?.clone() ?? AngleSweep.createFullLatitude();
  }

  /** Keeps the frame itself: its origin is the center, and its columns are the semi-axes. */
  static createInFrame(localToWorld: Transform, latitudeSweep: AngleSweep, capped: boolean): Sphere {
    return new Sphere(localToWorld, latitudeSweep, capped);
  }

  /** @param latitudeSweep all latitudes unless given */
  static createCenterRadius(
    center: XYAndZ,
    radius: number,
    latitudeSweep?: AngleSweep,
    capped: boolean = false,
  ): Sphere {
    const frame = Transform.createOriginAndMatrix(center, Matrix3d.createUniformScale(radius));
    return new Sphere(frame, latitudeSweep, capped);
  }

  /** The lengths of the vectors scale the radii. `undefined` for parallel vectors. */
  static createQvfSphere(
    center: XYAndZ,
    vectorX: XYAndZ,
    vectorZ: XYAndZ,
    radiusXY: number,
    radiusZ: number,
    latitudeSweep?: AngleSweep,
    capped: boolean = false,
  ): Sphere | undefined {
    const axes = Matrix3d.createRigidFromColumns(vectorZ, vectorX, AxisOrder.ZXY);
    if (!axes) return undefined;
    const scaleXY = radiusXY * Vector3d.createFrom(vectorX).magnitude();
    axes.scaleColumnsInPlace(scaleXY, scaleXY, radiusZ * Vector3d.createFrom(vectorZ).magnitude());
    return new Sphere(Transform.createOriginAndMatrix(center, axes), latitudeSweep, capped);
  }

  /** @param axes the identity unless given */
  static createFromAxesAndScales(
    center: XYAndZ,
    axes: Matrix3d | undefined,
    radiusX: number,
    radiusY: number,
    radiusZ: number,
    latitudeSweep?: AngleSweep,
    capped: boolean = false,
  ): Sphere {
    const matrix = axes?.clone() ?? Matrix3d.createIdentity();
    matrix.scaleColumnsInPlace(radiusX, radiusY, radiusZ);
    return new Sphere(Transform.createOriginAndMatrix(center, matrix), latitudeSweep, capped);
  }

  get solidPrimitiveType(): "sphere" {
    return "sphere";
  }

  get isClosedVolume(): boolean {
    return this._capped || Math.abs(this.latitudeSweep.sweepRadians) >= Math.PI - 1e-12;
  }

  cloneLatitudeSweep(): AngleSweep {
    return this.latitudeSweep.clone();
  }

  /** The length of the longest semi-axis. */
  maxAxisRadius(): number {
    const { matrix } = this._localToWorld;
    return Math.max(matrix.columnXMagnitude(), matrix.columnYMagnitude(), matrix.columnZMagnitude());
  }

  /** The latitudes as a fraction of a full circle: 0.5 from pole to pole. */
  get latitudeSweepFraction(): number {
    return this.latitudeSweep.sweepRadians / (2 * Math.PI);
  }

  clone(): Sphere {
    return new Sphere(this._localToWorld.clone(), this.latitudeSweep, this._capped);
  }

  /** South is north then. */
  protected reverseZ(): void {
    this.negateZColumn();
    const { startRadians, endRadians } = this.latitudeSweep;
    this.latitudeSweep = AngleSweep.createStartEndRadians(-endRadians, -startRadians);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return (
      other instanceof Sphere &&
      this._capped === other._capped &&
      this._localToWorld.isAlmostEqual(other._localToWorld) &&
      this.latitudeSweep.isAlmostEqualAllowPeriodShift(other.latitudeSweep)
    );
  }

  /** The circle at a latitude. */
  constantVSection(vFraction: number): Loop {
    const latitude = this.latitudeSweep.fractionToRadians(vFraction);
    const c = Math.cos(latitude);
    const center = this.localPoint(0, 0, Math.sin(latitude));
    return Loop.create(Arc3d.create(center, this.localVector(c, 0, 0), this.localVector(0, c, 0)));
  }

  /** The meridian at a fraction of the turn around the z axis. */
  constantUSection(uFraction: number): Arc3d {
    const longitude = 2 * Math.PI * uFraction;
    const vector0 = this.localVector(Math.cos(longitude), Math.sin(longitude), 0);
    return Arc3d.create(this._localToWorld.origin, vector0, this.cloneVectorZ(), this.latitudeSweep.clone());
  }

  /** @param strokeCount the number of edges; by default the options decide */
  strokeConstantVSection(v: number, strokeCount?: number, options?: StrokeOptions): LineString3d {
    const count = strokeCount ?? options?.applyTolerancesToArc(this.maxAxisRadius()) ?? 16;
    return strokeFullTurn(this, v, count);
  }

  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d {
    const theta = 2 * Math.PI * u;
    const phi = this.latitudeSweep.fractionToRadians(v);
    const c = Math.cos(phi);
    return this.localPoint(Math.cos(theta) * c, Math.sin(theta) * c, Math.sin(phi), result);
  }

  /** The derivative along u is that at the equator, so that it isn't zero at the poles. */
  uvFractionToPointAndTangents(u: number, v: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    const theta = 2 * Math.PI * u;
    const phi = this.latitudeSweep.fractionToRadians(v);
    const sweep = this.latitudeSweep.sweepRadians;
    const cosTheta = Math.cos(theta);
    const sinTheta = Math.sin(theta);
    const cosPhi = Math.cos(phi);
    const sinPhi = Math.sin(phi);
    this.localPoint(cosTheta * cosPhi, sinTheta * cosPhi, sinPhi, plane.origin);
    this.localVector(-2 * Math.PI * sinTheta, 2 * Math.PI * cosTheta, 0, plane.vectorU);
    this.localVector(-sweep * cosTheta * sinPhi, -sweep * sinTheta * sinPhi, sweep * cosPhi, plane.vectorV);
    return plane;
  }

  maxIsoParametricDistance(): Vector2d {
    const { matrix } = this._localToWorld;
    const radiusU = Math.max(matrix.columnXMagnitude(), matrix.columnYMagnitude());
    const { startRadians, endRadians, sweepRadians } = this.latitudeSweep;
    const largestCosine = startRadians * endRadians > 0 ? Math.max(Math.cos(startRadians), Math.cos(endRadians)) : 1;
    return Vector2d.create(
      2 * Math.PI * radiusU * largestCosine,
      Math.max(radiusU, matrix.columnZMagnitude()) * Math.abs(sweepRadians),
    );
  }

  /** Extends the range by the box around the whole ellipsoid, along the axes of its frame. */
  extendRange(range: Range3d, transform?: Transform): void {
    const corner = this.localPoint(0, 0, 0);
    for (let i = 0; i < 8; i++) {
      this.localPoint(i & 1 ? 1 : -1, i & 2 ? 1 : -1, i & 4 ? 1 : -1, corner);
      range.extendPoint(corner, transform);
    }
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleSphere(this);
  }
}
