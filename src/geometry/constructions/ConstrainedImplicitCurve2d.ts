import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d, type Vector2d } from "#geometry/foundation/Point2d.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Degree2PowerPolynomial } from "#geometry/numerics/roots/Degree2PowerPolynomial.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import type { ImplicitCurve2d } from "./ImplicitCurve2d.ts";
import { UnboundedCircle2dByCenterAndRadius } from "./UnboundedCircle2dByCenterAndRadius.ts";
import { UnboundedLine2dByPointAndNormal } from "./UnboundedLine2dByPointAndNormal.ts";

type Line = UnboundedLine2dByPointAndNormal;
type Circle = UnboundedCircle2dByCenterAndRadius;

/** A point at which a constructed curve meets a given one. */
export interface Point2dImplicitCurve2d {
  readonly point: Point2d;
  readonly curve: ImplicitCurve2d;
}

/** A constructed curve, with the points where it meets the given ones, in their order. */
export interface ImplicitGeometryMarkup<Curve extends ImplicitCurve2d = ImplicitCurve2d> {
  readonly curve: Curve;
  readonly data: Point2dImplicitCurve2d[];
}

type LineMarkups = ImplicitGeometryMarkup<Line>[] | undefined;
type CircleMarkups = ImplicitGeometryMarkup<Circle>[] | undefined;

/**
 * Constructions of lines and circles in the plane. L means a line, C for a circle and R for a radius; a circle of radius 0
 * is a point. `undefined` when there is no solution.
 */
export const ConstrainedImplicitCurve2d = {
  /** The line of all points that are as far from A as from B. */
  bisector(pointA: Point2d, pointB: Point2d): Line | undefined {
    const { x, y } = pointA.interpolate(0.5, pointB);
    return UnboundedLine2dByPointAndNormal.createPointXYNormalXY(x, y, pointB.x - pointA.x, pointB.y - pointA.y);
  },

  linesPerpLTangentC(line: Line, circle: Circle): LineMarkups {
    const along = line.unitVectorAlongLine();
    const foot = line.closestPoint(circle.center);
    if (!along || !foot) return undefined;
    return signedValues(circle.radius).map((radius) =>
      markUp(createLine(foot.plusScaled(along, radius), along), [
        [foot.plusScaled(along, radius), line],
        [circle.center.plusScaled(along, radius), circle],
      ]),
    );
  },

  /** One line, once for each point at which it crosses the circle. */
  linesPerpLPerpC(line: Line, circle: Circle): LineMarkups {
    const along = line.unitVectorAlongLine();
    const normal = line.unitNormal();
    const foot = line.closestPoint(circle.center);
    if (!along || !normal || !foot) return undefined;
    return signedValues(circle.radius).map((radius) =>
      markUp(createLine(foot, along), [
        [foot.clone(), line],
        [circle.center.plusScaled(normal, radius), circle],
      ]),
    );
  },

  /** The line of centers, once for each pair of points at which it crosses the circles. */
  linesPerpCPerpC(circleA: Circle, circleB: Circle): LineMarkups {
    const along = circleA.center.vectorTo(circleB.center).normalize();
    if (!along) return undefined;
    return signedValues(circleA.radius).flatMap((radiusA) => {
      const pointA = circleA.center.plusScaled(along, radiusA);
      return signedValues(circleB.radius).map((radiusB) =>
        markUp(createLine(pointA, along.rotate90CCWXY()), [
          [pointA.clone(), circleA],
          [circleB.center.plusScaled(along, radiusB), circleB],
        ]),
      );
    });
  },

  /** Lines through the center of A that touch B, once for each point at which they cross A. */
  linesPerpCTangentC(circleA: Circle, circleB: Circle): LineMarkups {
    const point = new UnboundedCircle2dByCenterAndRadius(circleA.center, 0);
    const tangents = ConstrainedImplicitCurve2d.linesTangentCC(point, circleB);
    return tangents?.flatMap(({ curve, data }) => {
      const along = curve.unitVectorAlongLine();
      if (!along) return [];
      return signedValues(circleA.radius).map((radius) =>
        markUp(createLine(circleA.center, curve.normal), [
          [circleA.center.plusScaled(along, radius), circleA],
          [data[1].point.clone(), circleB],
        ]),
      );
    });
  },

  /** Four lines for circles that are apart, two for those that cross. */
  linesTangentCC(circleA: Circle, circleB: Circle): LineMarkups {
    const toB = circleA.center.vectorTo(circleB.center);
    const distance = toB.magnitude();
    const radiusA = Math.abs(circleA.radius);
    const markups: ImplicitGeometryMarkup<Line>[] = [];
    const radiusOfB = Math.abs(circleB.radius);
    // A point has no second side.
    for (const radiusB of radiusA === 0 ? [radiusOfB] : signedValues(radiusOfB)) {
      // The cosine of the angle between the line of centers and the normal of the tangent
      const cosine = (radiusB - radiusA) / distance;
      if (!(Math.abs(cosine) <= 1 + Geometry.smallFraction)) continue;
      const sine = Math.sqrt(Math.max(0, 1 - cosine * cosine));
      for (const side of signedValues(sine)) {
        const normal = toB.scale(cosine / distance).plusScaled(toB.rotate90CCWXY(), side / distance);
        const pointA = circleA.center.plusScaled(normal, -radiusA);
        const pointB = circleB.center.plusScaled(normal, -radiusB);
        markups.push(
          markUp(createLine(pointA, normal), [
            [pointA.clone(), circleA],
            [pointB, circleB],
          ]),
        );
      }
    }
    return markups.length > 0 ? markups : undefined;
  },

  circlesTangentLLL: (lineA: Line, lineB: Line, lineC: Line): CircleMarkups =>
    findTangentCircles([lineA, lineB, lineC]),
  circlesTangentLLC: (lineA: Line, lineB: Line, circle: Circle): CircleMarkups =>
    findTangentCircles([lineA, lineB, circle]),
  circlesTangentCCL: (circleA: Circle, circleB: Circle, line: Line): CircleMarkups =>
    findTangentCircles([circleA, circleB, line]),
  circlesTangentCCC: (circleA: Circle, circleB: Circle, circleC: Circle): CircleMarkups =>
    findTangentCircles([circleA, circleB, circleC]),
  circlesTangentLLR: (lineA: Line, lineB: Line, radius: number): CircleMarkups =>
    findTangentCircles([lineA, lineB], radius),
  circlesTangentCLR: (circle: Circle, line: Line, radius: number): CircleMarkups =>
    findTangentCircles([circle, line], radius),
  circlesTangentCCR: (circleA: Circle, circleB: Circle, radius: number): CircleMarkups =>
    findTangentCircles([circleA, circleB], radius),
};

/** The value and its negative. Zero comes once. */
function signedValues(value: number): number[] {
  return value === 0 ? [0] : [value, -value];
}

function createLine(point: Point2d, normal: Vector2d): Line {
  return UnboundedLine2dByPointAndNormal.createPointNormal(point, normal);
}

function markUp<Curve extends ImplicitCurve2d>(
  curve: Curve,
  data: readonly (readonly [Point2d, ImplicitCurve2d])[],
): ImplicitGeometryMarkup<Curve> {
  return { curve, data: data.map(([point, given]) => ({ point, curve: given })) };
}

/** The plane a x + b y + c r = d in the space of all circles, with (x, y) the center and r the radius. */
interface Plane {
  readonly normal: Vector3d;
  readonly d: number;
}

/**
 * The circles that touch three curves, or two with a given radius.
 *
 * In the space of all circles, those that touch a line on one side are a plane, and those that touch a circle from one side
 * are a cone. The difference of two cones is a plane. So two planes give a line, which meets the last plane or one cone.
 */
function findTangentCircles(constraints: readonly (Line | Circle)[], radius?: number): CircleMarkups {
  const [first] = constraints;
  const origin = first instanceof UnboundedCircle2dByCenterAndRadius ? first.center : first.point;
  const markups: ImplicitGeometryMarkup<Circle>[] = [];
  for (let sides = 0; sides < 1 << constraints.length; sides++) {
    const planes: Plane[] = radius === undefined ? [] : [{ normal: Vector3d.create(0, 0, 1), d: Math.abs(radius) }];
    let cone: { x: number; y: number; radius: number } | undefined;
    let isDegenerate = false;
    constraints.forEach((constraint, i) => {
      const side = sides & (1 << i) ? -1 : 1;
      if (constraint instanceof UnboundedLine2dByPointAndNormal) {
        const normal = constraint.unitNormal();
        if (!normal) isDegenerate = true;
        else
          planes.push({
            normal: Vector3d.create(normal.x, normal.y, -side),
            d: normal.dotProduct(origin.vectorTo(constraint.point)),
          });
        return;
      }
      const { x, y } = origin.vectorTo(constraint.center);
      const other = { x, y, radius: side * Math.abs(constraint.radius) };
      if (cone) {
        planes.push({
          normal: Vector3d.create(2 * (cone.x - x), 2 * (cone.y - y), 2 * (cone.radius - other.radius)),
          d: sumSquares(cone) - sumSquares(other),
        });
      }
      cone ??= other;
    });
    if (isDegenerate) continue;
    for (const solution of cone ? crossPlanesAndCone(planes, cone) : crossPlanes(planes)) {
      if (!(solution.z > Geometry.smallMetricDistance)) continue;
      const center = Point2d.create(origin.x + solution.x, origin.y + solution.y);
      const circle = new UnboundedCircle2dByCenterAndRadius(center, solution.z);
      // A point is touched from both sides at once.
      if (markups.some(({ curve }) => curve.isSameCircle(circle, true))) continue;
      const contacts = constraints.map((constraint) => findContact(circle, constraint));
      if (contacts.some((contact) => !contact)) continue;
      markups.push(
        markUp(
          circle,
          contacts.flatMap((contact, i) => (contact ? [[contact, constraints[i]] as const] : [])),
        ),
      );
    }
  }
  return markups.length > 0 ? markups : undefined;
}

function sumSquares({ x, y, radius }: { x: number; y: number; radius: number }): number {
  return x * x + y * y - radius * radius;
}

function crossPlanes([a, b, c]: readonly Plane[]): Vector3d[] {
  const point = SmallSystem.linearSystem3d(
    a.normal.x,
    a.normal.y,
    a.normal.z,
    b.normal.x,
    b.normal.y,
    b.normal.z,
    c.normal.x,
    c.normal.y,
    c.normal.z,
    a.d,
    b.d,
    c.d,
  );
  return point ? [Vector3d.create(point.x, point.y, point.z)] : [];
}

/** The cone: (x - center)² = (r + radius)². */
function crossPlanesAndCone([a, b]: readonly Plane[], cone: { x: number; y: number; radius: number }): Vector3d[] {
  const direction = a.normal.crossProduct(b.normal);
  const square = direction.magnitudeSquared();
  // Parallel planes
  if (!(square > 1e-20 * a.normal.magnitudeSquared() * b.normal.magnitudeSquared())) return [];
  const point = Vector3d.createAdd2Scaled(
    b.normal.crossProduct(direction),
    a.d / square,
    direction.crossProduct(a.normal),
    b.d / square,
  );
  direction.scaleInPlace(1 / Math.sqrt(square));
  const x = point.x - cone.x;
  const y = point.y - cone.y;
  const r = point.z + cone.radius;
  const quadratic = direction.x * direction.x + direction.y * direction.y - direction.z * direction.z;
  const half = x * direction.x + y * direction.y - r * direction.z;
  const constant = x * x + y * y - r * r;
  // Where given curves touch each other, the line touches the cone, or passes it by what rounding makes of that.
  const discriminant = half * half - quadratic * constant;
  const rounding = 1e-14 * (x * x + y * y + r * r);
  const isTouching = discriminant <= rounding && discriminant >= -1000 * rounding;
  const fractions =
    isTouching && Math.abs(quadratic) > 1e-7
      ? [-half / quadratic]
      : Degree2PowerPolynomial.solveQuadratic(quadratic, 2 * half, constant);
  return (fractions ?? []).map((fraction) => point.plusScaled(direction, fraction));
}

/** Where a circle touches a curve; `undefined` when it doesn't, or is the same circle. */
function findContact(circle: Circle, constraint: Line | Circle): Point2d | undefined {
  if (constraint instanceof UnboundedLine2dByPointAndNormal) return constraint.closestPoint(circle.center);
  const { center } = constraint;
  const radius = Math.abs(constraint.radius);
  if (radius === 0) return center.clone();
  const direction = center.vectorTo(circle.center).normalize();
  if (!direction) return undefined;
  const candidates = signedValues(radius).map((signed) => center.plusScaled(direction, signed));
  const errors = candidates.map((point) => Math.abs(point.distance(circle.center) - circle.radius));
  const best = errors[0] <= errors[1] ? 0 : 1;
  return errors[best] <= 1e-6 * (1 + circle.radius) ? candidates[best] : undefined;
}
