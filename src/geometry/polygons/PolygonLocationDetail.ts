import { PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";

/** A place on the boundary of a polygon. */
export class PolygonLocationDetail {
  readonly point: Point3d = Point3d.createZero();
  /** The distance from the point that was searched for. */
  a: number = 0;
  /** From the start to the end of the edge that holds the point; zero at a vertex. */
  readonly v: Vector3d = Vector3d.createZero();
  code: PolygonLocation = PolygonLocation.Unknown;
  /** The vertex, or the one at which the edge starts; -1 before anything was found. */
  closestEdgeIndex: number = -1;
  /** The fraction along the edge; 0 at a vertex. */
  closestEdgeParam: number = 0;

  static create(result?: PolygonLocationDetail): PolygonLocationDetail {
    const detail = result ?? new PolygonLocationDetail();
    if (result) result.copyContentsFrom(unknownLocation);
    return detail;
  }

  copyContentsFrom(other: PolygonLocationDetail): void {
    this.point.setFromPoint3d(other.point);
    this.a = other.a;
    this.v.setFromVector3d(other.v);
    this.code = other.code;
    this.closestEdgeIndex = other.closestEdgeIndex;
    this.closestEdgeParam = other.closestEdgeParam;
  }
}

const unknownLocation = new PolygonLocationDetail();
