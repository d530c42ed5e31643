import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { AxisOrder, Geometry } from "#geometry/foundation/Geometry.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";

/** What a frame can be built from: points in any nesting, curves and their collections, and directions. */
export type FrameSource =
  | MultiLineStringDataVariant
  | { readonly packedPoints: MultiLineStringDataVariant }
  | { fractionToPoint(fraction: number): Point3d }
  | { readonly children: readonly FrameSource[] }
  | Vector3d
  | Ray3d
  | Transform;

/** Finds local frames for geometry. An instance picks an origin and independent vectors from what it is told in turn. */
export class FrameBuilder {
  private origin: Point3d | undefined;
  private vector0: Vector3d | undefined;
  private vector1: Vector3d | undefined;
  private vector2: Vector3d | undefined;

  /** The first point becomes the origin; the way there to any other counts as a vector. Returns `savedVectorCount`. */
  announcePoint(point: XYAndZ): number {
    if (!this.origin) {
      this.origin = Point3d.createFrom(point);
      return this.savedVectorCount();
    }
    if (this.origin.isAlmostEqual(point)) return this.savedVectorCount();
    return this.announceVector(Vector3d.createStartEnd(this.origin, point));
  }

  /** Keeps a vector that is independent of those kept before. Returns `savedVectorCount`. */
  announceVector(vector: Vector3d): number {
    if (vector.isAlmostZero) return this.savedVectorCount();
    if (!this.vector0) {
      this.vector0 = vector.clone();
    } else if (!this.vector1) {
      if (this.areStronglyIndependentVectors(vector, this.vector0, 1e-5)) this.vector1 = vector.clone();
    } else if (!this.vector2) {
      const altitude = this.vector0.unitCrossProduct(this.vector1)?.dotProduct(vector) ?? 0;
      if (!Geometry.isSameCoordinate(altitude, 0)) this.vector2 = vector.clone();
    }
    return this.savedVectorCount();
  }

  /** Returns how many vectors there are, from 0 to 3: three are enough for a frame in space. */
  savedVectorCount(): number {
    return Geometry.defined01(this.vector0) + Geometry.defined01(this.vector1) + Geometry.defined01(this.vector2);
  }

  /** Whether the sine of the angle between the vectors is above the tolerance. */
  areStronglyIndependentVectors(vectorA: Vector3d, vectorB: Vector3d, relativeTolerance: number): boolean {
    return vectorA.crossProductMagnitude(vectorB) > relativeTolerance * vectorA.magnitude() * vectorB.magnitude();
  }

  /**
   * The frame at the first point with its x axis towards the most distant one, and its xy plane through the one farthest
   * off that axis. `undefined` when the points lie on a line.
   */
  static createFrameToDistantPoints(points: readonly Point3d[], result?: Transform): Transform | undefined {
    const extent = extentOfPoints(points);
    if (!extent) return undefined;
    return Transform.createRigidFromOriginAndColumns(points[0], extent.far, extent.off, AxisOrder.XYZ, result);
  }

  /**
   * The frame of a polygon: at its first point, with the x axis along its first edge and the polygon counterclockwise
   * in its xy plane. `undefined` when the points lie on a line.
   */
  static createFrameWithCCWPolygon(points: readonly XYAndZ[]): Transform | undefined {
    return FrameBuilder.createRightHandedFrame(undefined, points);
  }

  /**
   * The right-handed rigid frame of planar geometry: at its first point, with the x axis towards the next one and the z
   * axis across its plane. A polygon is counterclockwise in it, unless the default normal says otherwise.
   *
   * Geometry on a line has many planes. Vectors and rays among the data settle it: their directions, or the origin of a
   * ray, are in the plane too. After them the default normal does.
   * @param defaultNormal the side to which the z axis points, whatever the order of the points
   * @param data also takes a transform, which becomes the frame
   * @returns nothing without points, or when they lie on a line and nothing settles the plane
   */
  static createRightHandedFrame(defaultNormal: XYAndZ | undefined, ...data: FrameSource[]): Transform | undefined {
    const sources: CollectedSources = { points: [], directions: [], frame: undefined };
    for (const source of data) collectSource(source, sources);
    const { points, directions, frame } = sources;
    if (points.length === 0) return undefined;
    const builder = new FrameBuilder();
    const normalOfPlane = normalOfPoints(points);
    for (const point of points) {
      // Points with a plane only have to settle the x axis.
      if (builder.announcePoint(point) > 0 && normalOfPlane) break;
    }
    const ownNormal = normalOfPlane ?? builder.normalWithDirections(directions);
    const normal = defaultNormal ? builder.normalToSideOf(defaultNormal, ownNormal) : ownNormal;
    if (!normal) return undefined;
    const matrix =
      (builder.vector0 && Matrix3d.createRigidFromColumns(normal, builder.vector0, AxisOrder.ZXY, frame?.matrix)) ??
      Matrix3d.createRigidHeadsUp(normal, AxisOrder.ZXY, frame?.matrix);
    return Transform.createOriginAndMatrix(points[0], matrix, frame);
  }

  /** The normal of the plane through what was announced and as many of the directions as it takes. */
  private normalWithDirections(directions: readonly (Vector3d | Ray3d)[]): Vector3d | undefined {
    for (const direction of directions) {
      if (direction instanceof Vector3d) {
        this.announceVector(direction);
      } else {
        this.announceVector(direction.direction);
        this.announcePoint(direction.origin);
      }
    }
    return this.vector0 && this.vector1 && this.vector0.unitCrossProduct(this.vector1);
  }

  /** The normal turned to the side of another one, or without a normal the closest that suits the first vector. */
  private normalToSideOf(side: XYAndZ, normal: Vector3d | undefined): Vector3d {
    if (normal) return normal.dotProduct(side) < 0 ? normal.negate(normal) : normal;
    const along = this.vector0;
    if (!along) return Vector3d.createFrom(side);
    const across = along.crossProduct(side);
    return across.unitCrossProduct(along) ?? Matrix3d.createPerpendicularVectorFavorPlaneContainingZ(along);
  }
}

interface CollectedSources {
  readonly points: Point3d[];
  readonly directions: (Vector3d | Ray3d)[];
  frame: Transform | undefined;
}

/** Prime, so that the points of a regular wave are not all on its axis. */
const edgesPerCurve = 11;

function collectSource(source: FrameSource, sources: CollectedSources): void {
  if (source instanceof Point3d) {
    sources.points.push(source);
  } else if (source instanceof Transform) {
    sources.frame = source;
  } else if (source instanceof Vector3d || source instanceof Ray3d) {
    sources.directions.push(source);
  } else if (Array.isArray(source) && typeof source[0] !== "number") {
    for (const item of source) collectSource(item, sources);
  } else if ("packedPoints" in source) {
    collectSource(source.packedPoints, sources);
  } else if ("children" in source) {
    for (const child of source.children) collectSource(child, sources);
  } else if ("fractionToPoint" in source) {
    for (let i = 0; i <= edgesPerCurve; i++) sources.points.push(source.fractionToPoint(i / edgesPerCurve));
  } else {
    const points = source instanceof GrowableXYZArray ? source : GrowableXYZArray.create(source);
    for (let i = 0; i < points.length; i++) sources.points.push(points.getPoint3dAtUncheckedPointIndex(i));
  }
}

/** The vector from the first point to the most distant one, and to the one farthest off the line there. */
interface Extent {
  readonly far: Vector3d;
  readonly off: Vector3d;
}

/** `undefined` when the points lie on a line. */
function extentOfPoints(points: readonly Point3d[]): Extent | undefined {
  if (points.length < 3) return undefined;
  const far = Vector3d.createZero();
  const off = Vector3d.createZero();
  Point3dArray.indexOfMostDistantPoint(points, points[0], far);
  Point3dArray.indexOfPointWithMaxCrossProductMagnitude(points, points[0], far, off);
  // Without a tolerance, the rounding of points on a line would pass for a plane.
  return far.crossProductMagnitude(off) > Geometry.smallMetricDistance * far.magnitude() ? { far, off } : undefined;
}

/** Seen from its tip, the points go round counterclockwise. */
function normalOfPoints(points: readonly Point3d[]): Vector3d | undefined {
  const extent = extentOfPoints(points);
  const normal = extent?.far.unitCrossProduct(extent.off);
  if (!normal) return undefined;
  const { x, y, z } = points[0];
  const area = Vector3d.createZero();
  for (let i = 2; i < points.length; i++) {
    const a = points[i - 1];
    const b = points[i];
    area.addCrossProductToTargetsInPlace(x, y, z, a.x, a.y, a.z, b.x, b.y, b.z);
  }
  return normal.dotProduct(area) < 0 ? normal.negate(normal) : normal;
}
