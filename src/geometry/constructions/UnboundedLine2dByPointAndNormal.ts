import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { type AnnounceFoot, ImplicitCurve2d } from "./ImplicitCurve2d.ts";

/** The line through a point that is perpendicular to a normal of any length. What needs a direction fails for a zero one. */
export class UnboundedLine2dByPointAndNormal extends ImplicitCurve2d {
  readonly point: Point2d;
  readonly normal: Vector2d;

  private constructor(point: Point2d, normal: Vector2d) {
    super();
    this.point = point;
    this.normal = normal;
  }

  static createPointNormal(point: Point2d, normal: Vector2d): UnboundedLine2dByPointAndNormal {
    return new UnboundedLine2dByPointAndNormal(point.clone(), normal.clone());
  }

  /** With the unit normal. */
  static createPointXYNormalXY(
    pointX: number,
    pointY: number,
    normalX: number,
    normalY: number,
  ): UnboundedLine2dByPointAndNormal | undefined {
    const normal = Vector2d.create(normalX, normalY).normalize();
    return normal && new UnboundedLine2dByPointAndNormal(Point2d.create(pointX, pointY), normal);
  }

  /** The normal is the unit vector to the right of the direction. */
  static createPointXYDirectionXY(
    pointX: number,
    pointY: number,
    directionX: number,
    directionY: number,
  ): UnboundedLine2dByPointAndNormal | undefined {
    return UnboundedLine2dByPointAndNormal.createPointXYNormalXY(pointX, pointY, directionY, -directionX);
  }

  /** The same line in coordinates with another origin. */
  cloneNormalizedFromOrigin(newOrigin?: Point2d): UnboundedLine2dByPointAndNormal | undefined {
    const { x, y } = newOrigin ? this.point.minus(newOrigin) : this.point;
    return UnboundedLine2dByPointAndNormal.createPointXYNormalXY(x, y, this.normal.x, this.normal.y);
  }

  /** The parallel through another point. */
  cloneNormalizedWithOrigin(newOrigin: Point2d = this.point): UnboundedLine2dByPointAndNormal | undefined {
    return UnboundedLine2dByPointAndNormal.createPointXYNormalXY(
      newOrigin.x,
      newOrigin.y,
      this.normal.x,
      this.normal.y,
    );
  }

  /** Where two lines meet after each has moved along its normal, in lengths of the normal. */
  intersectUnboundedLine2dByPointAndNormalWithOffsets(
    other: UnboundedLine2dByPointAndNormal,
    thisOffset: number = 0,
    otherOffset: number = 0,
  ): Point2d | undefined {
    const { normal: n, point } = this;
    const { normal: m } = other;
    // From the point of this line, where digits are
    const toOther = point.vectorTo(other.point);
    const solution = Vector2d.create();
    const isSolved = SmallSystem.linearSystem2d(
      n.x,
      n.y,
      m.x,
      m.y,
      thisOffset,
      otherOffset + m.dotProduct(toOther),
      solution,
    );
    return isSolved ? point.plus(solution) : undefined;
  }

  vectorAlongLine(): Vector2d {
    return this.normal.rotate90CCWXY();
  }

  unitVectorAlongLine(): Vector2d | undefined {
    return this.vectorAlongLine().normalize();
  }

  unitNormal(): Vector2d | undefined {
    return this.normal.normalize();
  }

  closestPoint(spacePoint: Point2d): Point2d | undefined {
    const normal = this.unitNormal();
    return normal && spacePoint.plusScaled(normal, normal.dotProduct(spacePoint.vectorTo(this.point)));
  }

  emitPerpendiculars(spacePoint: Point2d, handler: AnnounceFoot): void {
    const foot = this.closestPoint(spacePoint);
    if (foot) handler(foot);
  }
}
