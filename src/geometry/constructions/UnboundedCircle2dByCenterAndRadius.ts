/*
 * Stores a circle as center and signed radius, and works out perpendicular feet, equality and line
 * crossings from these two alone. The constructor keeps the given point itself, not a copy.
 */
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Degree2PowerPolynomial } from "#geometry/numerics/roots/Degree2PowerPolynomial.ts";
import { type AnnounceFoot, ImplicitCurve2d } from "./ImplicitCurve2d.ts";
import type { UnboundedLine2dByPointAndNormal } from "./UnboundedLine2dByPointAndNormal.ts";

/** A circle. A radius of 0 makes it a point; a negative one means the same points in another order. */
export class UnboundedCircle2dByCenterAndRadius extends ImplicitCurve2d {
  readonly center: Point2d;
  readonly radius: number;

  constructor(center: Point2d, radius: number) {
    super();
    this.center = center;
    this.radius = radius;
  }

  /** Two points, first the one towards the space point. None for the center. */
  emitPerpendiculars(spacePoint: Point2d, handler: AnnounceFoot): void {
    const direction = this.center.vectorTo(spacePoint).normalize();
    if (!direction) return;
    // With radius 0 both calls report the center, so the handler gets the same point twice.
    handler(this.center.plusScaled(direction, this.radius));
    handler(this.center.plusScaled(direction, -this.radius));
  }

  /**
   * With the flag, radii 2 and -2 match; without it they differ.
   */
  isSameCircle(other: UnboundedCircle2dByCenterAndRadius, negatedRadiiAreEqual: boolean): boolean {
    const [radius, otherRadius] = negatedRadiiAreEqual
      ? [Math.abs(this.radius), Math.abs(other.radius)]
      : [this.radius, other.radius];
    return Geometry.isSamePoint2d(this.center, other.center) && Geometry.isSameCoordinate(radius, otherRadius);
  }

  intersectLine(line: UnboundedLine2dByPointAndNormal): Point2d[] {
    const along = line.vectorAlongLine();
    const toPoint = this.center.vectorTo(line.point);
    // Puts point + f · along into the circle's equation and solves for f. For radius 5 round the
    // origin and the line x = 3 with unit normal, f² - 16 = 0 gives (3, 4) and (3, -4).
    const fractions = Degree2PowerPolynomial.solveQuadratic(
      along.dotProduct(along),
      2 * along.dotProduct(toPoint),
      toPoint.dotProduct(toPoint) - this.radius * this.radius,
    );
    return (fractions ?? []).map((fraction) => line.point.plusScaled(along, fraction));
  }
}
