import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** An edge of a polygon at one height, with its unit normal. */
export class PolyEdge {
  readonly pointA: Point3d;
  readonly pointB: Point3d;
  readonly normal: Vector3d;

  /** Adopts the normal without copying. */
  constructor(origin: XAndY, next: XAndY, normal: Vector3d, z: number) {
    this.pointA = Point3d.create(origin.x, origin.y, z);
    this.pointB = Point3d.create(next.x, next.y, z);
    this.normal = normal;
  }

  /**
   * The normal of the plane that halves the corner between two edges. It points along the way from the first edge to the
   * second one. `undefined` for edges that double back onto themselves.
   * @param reverse point the other way
   */
  static makeUnitPerpendicularToBisector(edgeA: PolyEdge, edgeB: PolyEdge, reverse: boolean): Vector3d | undefined {
    const normal =
      edgeB.normal.minus(edgeA.normal).normalize() ?? Vector3d.createStartEnd(edgeA.pointA, edgeB.pointB).normalize();
    return reverse ? normal?.negate(normal) : normal;
  }
}
