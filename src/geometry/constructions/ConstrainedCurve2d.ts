/*
 * Solves each construction in implicit 2D form and brings the answers back as arcs and segments
 * that can be displayed or measured. Every method converts its inputs, then hands them to
 * `construct` together with a matching solver. For each solution `construct` builds a curve
 * through `createCurve` and uses `locate` to find the contact points on both the given and the
 * built curve. Position in the arrays is the only link between an input, its implicit form and its
 * contact, so all three must keep the same order.
 */
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { ConstrainedImplicitCurve2d, type ImplicitGeometryMarkup } from "./ConstrainedImplicitCurve2d.ts";
import type { ImplicitCurve2d } from "./ImplicitCurve2d.ts";
import { ImplicitCurve2dConverter, toCircle, toLine } from "./ImplicitCurve2dConverter.ts";

/** A constructed curve. */
export interface CircleOrLineMarkup {
  /** A full circle, or the segment between two contacts. */
  readonly curve: Arc3d | LineSegment3d;
  /** Each contact, first on the given curve, then on this one, in the order of the given curves. */
  readonly details: CurveLocationDetailPair[];
}

type Markups = CircleOrLineMarkup[] | undefined;

/**
 * The solvers are passed on as bare functions, so they must not depend on `this`.
 */
const implicit = ConstrainedImplicitCurve2d;

/**
 * Constructions of lines and circles from segments and arcs, as seen in the xy plane. A segment represents its whole line
 * and an arc for its whole circle, so contacts may have fractions beyond the ends. An arc of radius 0 is a point.
 *
 * `undefined` when there is no solution, and for an arc that is no circle.
 */
export const ConstrainedCurve2d = {
  // The triangle (0,0), (4,0), (0,3) gives four circles, with radii 1, 2, 3 and 6: one inside and
  // one beyond each side.
  circlesTangentLineLineLine(lineA: CurvePrimitive, lineB: CurvePrimitive, lineC: CurvePrimitive): Markups {
    return construct([lineA, lineB, lineC], [toLine(lineA), toLine(lineB), toLine(lineC)], implicit.circlesTangentLLL);
  },

  circlesTangentLineLineCircle(lineA: CurvePrimitive, lineB: CurvePrimitive, circle: Arc3d): Markups {
    return construct(
      [lineA, lineB, circle],
      [toLine(lineA), toLine(lineB), toCircle(circle)],
      implicit.circlesTangentLLC,
    );
  },

  circlesTangentCircleCircleLine(circleA: Arc3d, circleB: Arc3d, line: CurvePrimitive): Markups {
    return construct(
      [circleA, circleB, line],
      [toCircle(circleA), toCircle(circleB), toLine(line)],
      implicit.circlesTangentCCL,
    );
  },

  circlesTangentCircleCircleCircle(circleA: Arc3d, circleB: Arc3d, circleC: Arc3d): Markups {
    return construct(
      [circleA, circleB, circleC],
      [toCircle(circleA), toCircle(circleB), toCircle(circleC)],
      implicit.circlesTangentCCC,
    );
  },

  circlesTangentLineLineRadius(lineA: CurvePrimitive, lineB: CurvePrimitive, radius: number): Markups {
    // The closure binds the radius, which is no curve and gets no contact. Its sign is dropped by
    // the solver, and a radius of 0 gives `undefined`.
    return construct([lineA, lineB], [toLine(lineA), toLine(lineB)], (a, b) =>
      implicit.circlesTangentLLR(a, b, radius),
    );
  },

  circlesTangentCircleLineRadius(circle: Arc3d, line: CurvePrimitive, radius: number): Markups {
    return construct([circle, line], [toCircle(circle), toLine(line)], (a, b) =>
      implicit.circlesTangentCLR(a, b, radius),
    );
  },

  circlesTangentCircleCircleRadius(circleA: Arc3d, circleB: Arc3d, radius: number): Markups {
    return construct([circleA, circleB], [toCircle(circleA), toCircle(circleB)], (a, b) =>
      implicit.circlesTangentCCR(a, b, radius),
    );
  },

  linesPerpLineTangentCircle(line: CurvePrimitive, circle: Arc3d): Markups {
    return construct([line, circle], [toLine(line), toCircle(circle)], implicit.linesPerpLTangentC);
  },

  linesPerpLinePerpCircle(line: CurvePrimitive, circle: Arc3d): Markups {
    return construct([line, circle], [toLine(line), toCircle(circle)], implicit.linesPerpLPerpC);
  },

  linesPerpCirclePerpCircle(circleA: Arc3d, circleB: Arc3d): Markups {
    // Radii 3 and 2 with centers at x = 0 and x = 10 give four segments on one line, from x = 3 or
    // -3 to x = 12 or 8.
    return construct([circleA, circleB], [toCircle(circleA), toCircle(circleB)], implicit.linesPerpCPerpC);
  },

  linesPerpCircleTangentCircle(circleA: Arc3d, circleB: Arc3d): Markups {
    return construct([circleA, circleB], [toCircle(circleA), toCircle(circleB)], implicit.linesPerpCTangentC);
  },

  linesTangentCircleCircle(circleA: Arc3d, circleB: Arc3d): Markups {
    // With radii 3 and 2, centers 10 apart give four segments. At a distance of 4 the crossing
    // tangents drop out, as their cosine would be -5 / 4, and two remain.
    return construct([circleA, circleB], [toCircle(circleA), toCircle(circleB)], implicit.linesTangentCC);
  },
};

/**
 * `Constraints` ties the tuple of converted curves to the parameters of `solve`, so a line in the
 * place of a circle fails to compile.
 */
function construct<Constraints extends readonly ImplicitCurve2d[]>(
  inputs: readonly CurvePrimitive[],
  constraints: { readonly [K in keyof Constraints]: Constraints[K] | undefined },
  solve: (...constraints: Constraints) => ImplicitGeometryMarkup[] | undefined,
): Markups {
  // One input that can't be converted ends the whole construction, before the cast below drops
  // `undefined` from the types.
  if (!constraints.every((constraint) => constraint !== undefined)) return undefined;
  return solve(...(constraints as unknown as Constraints))?.map(({ curve, data }) => {
    const constructed = createCurve(
      curve,
      data.map(({ point }) => point),
    );
    // The solver returns one contact per constraint in order, so index `i` also picks the original
    // input.
    const details = data.map(
      ({ point }, i) => new CurveLocationDetailPair(locate(inputs[i], point), locate(constructed, point)),
    );
    return { curve: constructed, details };
  });
}

function createCurve(curve: ImplicitCurve2d, contacts: readonly Point2d[]): Arc3d | LineSegment3d {
  const [start, end] = contacts;
  const converted = ImplicitCurve2dConverter.createCurvePrimitiveFromImplicitCurve(curve);
  // Coinciding contacts would make a segment of length 0, so the converted line is kept. This
  // happens for a tangent perpendicular to y = 0 when the circle has center (0,0) and radius 2:
  // both contacts are (2,0).
  if (converted instanceof Arc3d || (converted && Geometry.isSamePoint2d(start, end))) return converted;
  return LineSegment3d.createXYXY(start.x, start.y, end.x, end.y);
}

function locate(curve: CurvePrimitive, { x, y }: Point2d): CurveLocationDetail {
  const point = Point3d.create(x, y);
  // `true` lets the search run past the ends, as contacts may lie there. If it finds nothing, the
  // contact itself is recorded at fraction 0, so every pair stays complete.
  return curve.closestPointXY(point, true) ?? CurveLocationDetail.createCurveFractionPoint(curve, 0, point);
}
