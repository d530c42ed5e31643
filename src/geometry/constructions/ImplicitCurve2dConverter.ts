import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { ImplicitCurve2d } from "./ImplicitCurve2d.ts";
import { UnboundedCircle2dByCenterAndRadius } from "./UnboundedCircle2dByCenterAndRadius.ts";
import { UnboundedLine2dByPointAndNormal } from "./UnboundedLine2dByPointAndNormal.ts";

/** Turns segments and arcs into the unbounded lines and circles that constructions work with, and back. */
export const ImplicitCurve2dConverter = {
  /**
   * The line of a segment or the circle of an arc, as seen in the xy plane. An arc of radius 0 is a point. `undefined` for
   * an arc that is no circle and for other curves.
   */
  createImplicitCurve2dFromCurvePrimitiveXY(
    curve: CurvePrimitive,
  ): UnboundedLine2dByPointAndNormal | UnboundedCircle2dByCenterAndRadius | undefined {
    return toLine(curve) ?? toCircle(curve);
  },

  /** A full circle, or the first metre of a line from its point. `undefined` for other curves. */
  createCurvePrimitiveFromImplicitCurve(curve: ImplicitCurve2d): Arc3d | LineSegment3d | undefined {
    if (curve instanceof UnboundedCircle2dByCenterAndRadius) {
      return Arc3d.createXY(Point3d.create(curve.center.x, curve.center.y), curve.radius);
    }
    if (!(curve instanceof UnboundedLine2dByPointAndNormal)) return undefined;
    const { x, y } = curve.point;
    const along = curve.unitVectorAlongLine();
    return along && LineSegment3d.createXYXY(x, y, x + along.x, y + along.y);
  },
};

export function toLine(curve: CurvePrimitive): UnboundedLine2dByPointAndNormal | undefined {
  if (!(curve instanceof LineSegment3d)) return undefined;
  const { point0Ref: start, point1Ref: end } = curve;
  return UnboundedLine2dByPointAndNormal.createPointXYDirectionXY(start.x, start.y, end.x - start.x, end.y - start.y);
}

export function toCircle(curve: CurvePrimitive): UnboundedCircle2dByCenterAndRadius | undefined {
  if (!(curve instanceof Arc3d)) return undefined;
  const { centerRef: center } = curve;
  const isPoint = curve.maxVectorLength() <= Geometry.smallMetricDistance;
  const radius = isPoint ? 0 : curve.circularRadiusXY();
  return radius === undefined
    ? undefined
    : new UnboundedCircle2dByCenterAndRadius(Point2d.create(center.x, center.y), radius);
}
