import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";

/** A closed loop of any kind, as seen from above. */
export abstract class SimpleRegionCarrier {
  /** Where to look for a way into the loop, as fractions of the way round. They avoid the places that drawings favour. */
  readonly searchFractions: readonly number[] = [0.2349, 0.4142, 0.6587, 0.8193];

  /** Positive when the loop goes counterclockwise. */
  abstract get signedArea(): number;
  /** 1 when the point lies strictly inside. */
  abstract classifyPointXY(point: XAndY): number | undefined;
  /** A point strictly inside; no value for a loop without an inside. */
  abstract getAnyInteriorPoint(): Point3d | undefined;

  /**
   * Looks for a point strictly inside at growing distances from an edge.
   * @param ray a point on the edge and the direction in which the loop passes it. Its direction gets changed.
   */
  constructInteriorPoint(ray: Ray3d): Point3d | undefined {
    const { origin, direction } = ray;
    direction.z = 0;
    if (!direction.normalizeInPlace()) return undefined;
    const area = this.signedArea;
    direction.rotate90CCWXY(direction);
    if (area < 0) direction.scaleInPlace(-1);
    const size = Math.sqrt(Math.abs(area));
    for (let fraction = 0.00001; fraction < 3; fraction *= 5) {
      const point = origin.plusScaled(direction, fraction * size);
      if (this.classifyPointXY(point) === 1) return point;
    }
    return undefined;
  }
}
