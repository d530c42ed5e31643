import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";

/** Where a ray meets a line. */
export interface RayLineIntersection {
  readonly hasIntersection: boolean;
  /** Along the ray; 0 when they don't meet. */
  readonly fraction: number;
  /** Direction of the ray x direction of the line: positive when the line turns counterclockwise from the ray. */
  readonly cross: number;
}

/** A line in the xy plane: the point at fraction t is origin + t direction, for any t. */
export class Ray2d {
  readonly origin: Point2d;
  readonly direction: Vector2d;

  /** Takes over both objects. */
  constructor(origin: Point2d, direction: Vector2d) {
    this.origin = origin;
    this.direction = direction;
  }

  static createOriginAndDirectionCapture(origin: Point2d, direction: Vector2d): Ray2d {
    return new Ray2d(origin, direction);
  }

  static createOriginAndTarget(origin: XAndY, target: XAndY, result?: Ray2d): Ray2d {
    const ray = result ?? new Ray2d(Point2d.createZero(), Vector2d.createZero());
    Vector2d.createStartEnd(origin, target, ray.direction);
    ray.origin.setFrom(origin);
    return ray;
  }

  /** The ray moved to its left, by a fraction of the length of its direction. */
  parallelRay(leftFraction: number, result?: Ray2d): Ray2d {
    const ray = result ?? new Ray2d(Point2d.createZero(), Vector2d.createZero());
    this.origin.addForwardLeft(0, leftFraction, this.direction, ray.origin);
    ray.direction.setFrom(this.direction);
    return ray;
  }

  fractionToPoint(fraction: number, result?: Point2d): Point2d {
    return this.origin.plusScaled(this.direction, fraction, result);
  }

  /** The fraction of the point of the line closest to this one; 0 for a ray without direction. */
  projectionFraction(point: XAndY): number {
    const { x, y } = this.direction;
    const dot = (point.x - this.origin.x) * x + (point.y - this.origin.y) * y;
    return Geometry.safeDivideFraction(dot, x * x + y * y, 0);
  }

  /** Meets the line through two points, in both directions without end. */
  intersectUnboundedLine(linePointA: XAndY, linePointB: XAndY): RayLineIntersection {
    const lineX = linePointB.x - linePointA.x;
    const lineY = linePointB.y - linePointA.y;
    const height = (this.origin.x - linePointA.x) * lineY - (this.origin.y - linePointA.y) * lineX;
    const cross = this.direction.x * lineY - this.direction.y * lineX;
    const fraction = Geometry.conditionalDivideFraction(-height, cross);
    return { hasIntersection: fraction !== undefined, fraction: fraction ?? 0, cross };
  }

  /** The fractions within the rectangle, its sides included; null when the line misses it. */
  intersectionWithRange2d(range: Range2d, result?: Range1d): Range1d {
    if (range.isNull) return Range1d.createNull(result);
    const { origin, direction } = this;
    const limit = Geometry.largeCoordinateResult;
    const fractions = Range1d.createXX(-limit, limit, result);
    fractions.clipLinearMapToInterval(origin.x, direction.x, range.low.x, range.high.x);
    fractions.clipLinearMapToInterval(origin.y, direction.y, range.low.y, range.high.y);
    return fractions;
  }
}
