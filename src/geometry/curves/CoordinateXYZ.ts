/*
 * Wraps one point so that it can be ranged, transformed, compared and dispatched like other
 * geometry. Each instance makes its own point when created, and transforming changes that point in
 * place.
 */
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import { GeometryQuery } from "./GeometryQuery.ts";

/** A single point as geometry. */
export class CoordinateXYZ extends GeometryQuery {
  readonly point: Point3d;

  private constructor(point: Point3d) {
    super();
    this.point = point;
  }

  get geometryCategory(): "pointCollection" {
    return "pointCollection";
  }

  static create(point: XYAndZ): CoordinateXYZ {
    // Copies the coordinates. `tryTransformInPlace` writes into the point, which would otherwise
    // move the caller's point, or that of the original after `clone`.
    return new CoordinateXYZ(new Point3d(point.x, point.y, point.z));
  }

  extendRange(range: Range3d, transform?: Transform): void {
    range.extendPoint(this.point, transform);
  }

  tryTransformInPlace(transform: Transform): boolean {
    transform.multiplyPoint3d(this.point, this.point);
    return true;
  }

  clone(): CoordinateXYZ {
    return CoordinateXYZ.create(this.point);
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    // Geometry of another class is simply unequal; the class check comes first because it may have
    // no `point`.
    return other instanceof CoordinateXYZ && this.point.isAlmostEqual(other.point);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleCoordinateXYZ(this);
  }
}
