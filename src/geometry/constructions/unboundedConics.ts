import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { TrigPolynomial } from "#geometry/numerics/roots/TrigPolynomial.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { type AnnounceFoot, ImplicitCurve2d } from "./ImplicitCurve2d.ts";

/** Coefficients of cos², cos sin, sin², cos, sin and 1. */
type Quadric = readonly [number, number, number, number, number, number];

/** A conic by a center and two vectors of any lengths and directions, which make up its local coordinates (u, v). */
abstract class UnboundedConic2d extends ImplicitCurve2d {
  readonly center: Point2d;
  readonly vectorU: Vector2d;
  readonly vectorV: Vector2d;

  constructor(center: Point2d, vectorU: Vector2d, vectorV: Vector2d) {
    super();
    this.center = center;
    this.vectorU = vectorU;
    this.vectorV = vectorV;
  }

  /** `undefined` when the vectors are parallel. */
  globalToLocal(spacePoint: Point2d): Vector2d | undefined {
    const { vectorU: u, vectorV: v } = this;
    const target = this.center.vectorTo(spacePoint);
    const local = Vector2d.create();
    return SmallSystem.linearSystem2d(u.x, v.x, u.y, v.y, target.x, target.y, local) ? local : undefined;
  }

  /** `undefined` where the curve is at infinity. */
  abstract radiansToPoint2d(radians: number): Point2d | undefined;
  /** The derivative of the point by the angle. */
  abstract radiansToTangentVector2d(radians: number): Vector2d | undefined;
  /** Returns the gradient in local coordinates. */
  protected abstract localGradient(local: Vector2d): Vector2d;
  /** Zero at the angles of the feet, from products of the vectors and of that from the space point to the center. */
  protected abstract footQuadric(uu: number, uv: number, vv: number, wu: number, wv: number): Quadric;

  /** Returns the gradient of a function that is 0 on the curve. Zero when the vectors are parallel. */
  gradient(xy: Point2d): Vector2d {
    const { vectorU: u, vectorV: v } = this;
    const local = this.globalToLocal(xy);
    const gradient = Vector2d.create();
    if (!local) return gradient;
    const { x, y } = this.localGradient(local);
    return SmallSystem.linearSystem2d(u.x, u.y, v.x, v.y, x, y, gradient) ? gradient : Vector2d.create();
  }

  emitPerpendiculars(spacePoint: Point2d, handler: AnnounceFoot): void {
    const { vectorU: u, vectorV: v } = this;
    const w = spacePoint.vectorTo(this.center);
    const quadric = this.footQuadric(
      u.dotProduct(u),
      u.dotProduct(v),
      v.dotProduct(v),
      w.dotProduct(u),
      w.dotProduct(v),
    );
    const angles: number[] = [];
    TrigPolynomial.solveUnitCircleImplicitQuadricIntersection(...quadric, angles);
    for (const radians of angles) {
      const point = this.radiansToPoint2d(radians);
      if (point) handler(point, radians);
    }
  }
}

/** The points C + U cos θ + V sin θ. */
export class UnboundedEllipse2d extends UnboundedConic2d {
  radiansToPoint2d(radians: number): Point2d {
    return this.center.plus2Scaled(this.vectorU, Math.cos(radians), this.vectorV, Math.sin(radians));
  }

  radiansToTangentVector2d(radians: number): Vector2d {
    return Vector2d.createAdd2Scaled(this.vectorU, -Math.sin(radians), this.vectorV, Math.cos(radians));
  }

  protected localGradient({ x, y }: Vector2d): Vector2d {
    return Vector2d.create(2 * x, 2 * y);
  }

  protected footQuadric(uu: number, uv: number, vv: number, wu: number, wv: number): Quadric {
    return [uv, vv - uu, -uv, wv, -wu, 0];
  }
}

/** The points C + U / cos θ + V tan θ. */
export class UnboundedHyperbola2d extends UnboundedConic2d {
  radiansToPoint2d(radians: number): Point2d | undefined {
    const cosine = Math.cos(radians);
    const secant = isSmall(cosine) ? undefined : 1 / cosine;
    return secant === undefined
      ? undefined
      : this.center.plus2Scaled(this.vectorU, secant, this.vectorV, Math.sin(radians) * secant);
  }

  radiansToTangentVector2d(radians: number): Vector2d | undefined {
    const cosine = Math.cos(radians);
    if (isSmall(cosine)) return undefined;
    const square = 1 / (cosine * cosine);
    return Vector2d.createAdd2Scaled(this.vectorU, Math.sin(radians) * square, this.vectorV, square);
  }

  protected localGradient({ x, y }: Vector2d): Vector2d {
    return Vector2d.create(2 * x, -2 * y);
  }

  protected footQuadric(uu: number, uv: number, vv: number, wu: number, wv: number): Quadric {
    return [0, wu, uv, wv, uu + vv, uv];
  }
}

/** The points C + U t + V t², with t = tan(θ / 2). */
export class UnboundedParabola2d extends UnboundedConic2d {
  radiansToPoint2d(radians: number): Point2d | undefined {
    const divisor = 1 + Math.cos(radians);
    if (isSmall(divisor)) return undefined;
    const t = Math.sin(radians) / divisor;
    return this.center.plus2Scaled(this.vectorU, t, this.vectorV, t * t);
  }

  radiansToTangentVector2d(radians: number): Vector2d | undefined {
    const divisor = 1 + Math.cos(radians);
    if (isSmall(divisor)) return undefined;
    return Vector2d.createAdd2Scaled(
      this.vectorU,
      1 / divisor,
      this.vectorV,
      (2 * Math.sin(radians)) / (divisor * divisor),
    );
  }

  protected localGradient({ x }: Vector2d): Vector2d {
    return Vector2d.create(-2 * x, 1);
  }

  protected footQuadric(uu: number, uv: number, vv: number, wu: number, wv: number): Quadric {
    return [wu, 2 * wv + uu - 2 * vv, 3 * uv, 2 * wu, 2 * wv + uu + 2 * vv, wu];
  }
}

/** The solver finds the point at infinity with a small error. */
function isSmall(divisor: number): boolean {
  return Math.abs(divisor) <= Geometry.smallFraction;
}
