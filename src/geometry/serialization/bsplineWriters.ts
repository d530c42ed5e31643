/*
 * Writes B-spline and Bezier geometry as `bcurve` and `bsurf` records. B-splines are first put in
 * a record as they are in memory; `Export` then adds the end knots, leaves out the poles that a
 * closed spline repeats and turns packed arrays into plain ones. A Bezier curve needs none of
 * this, as its knots are built in the stored form.
 */
import type { BezierCurveBase } from "#geometry/bspline/BezierCurveBase.ts";
import { type BSpline2dNd, UVSelect } from "#geometry/bspline/BSpline2dNd.ts";
import type { BSplineCurve3dBase } from "#geometry/bspline/BSplineCurve3dBase.ts";
import { type BSplineSurfaceData, createBSplineCurveData, createBSplineSurfaceData, Export } from "./bsplineData.ts";
import type { GeometryProps } from "./GeometryProps.ts";

/**
 * `JSON.stringify` would write a `Float64Array` as an object with indices for names.
 */
const jsonArrays = { jsonPoles: true, jsonKnots: true };

export function writeBSplineCurve(curve: BSplineCurve3dBase): GeometryProps | undefined {
  const data = createBSplineCurveData(curve.polesRef, curve.poleDimension, curve.knotsRef, curve.numPoles, curve.order);
  // Has to be set before the export, which looks for repeated poles only if there is a wrap mode.
  // If the poles don't repeat, the curve is written as an open one.
  if (curve.getWrappable()) data.params.wrapMode = curve.getWrappable();
  if (!Export.prepareBSplineCurveData(data, jsonArrays)) return undefined;
  const { knots, order, closed } = data.params;
  return {
    bcurve: { points: data.poles as number[][], knots: knots as number[], order, ...(closed && { closed }) },
  };
}

/** As the B-spline curve of one span. */
export function writeBezierCurve(curve: BezierCurveBase): GeometryProps {
  const { order } = curve;
  const knots = [...Array(order).fill(0), ...Array(order).fill(1)];
  return { bcurve: { points: curve.copyPolesAsJsonArray(), knots, order } };
}

/** The record of a surface, as it is in memory. */
export function createSurfaceData(surface: BSpline2dNd): BSplineSurfaceData {
  const { uDirection: u, vDirection: v } = UVSelect;
  const [knotsU, knotsV] = surface.knots;
  const data = createBSplineSurfaceData(
    surface.coffs,
    surface.poleDimension,
    knotsU.knots,
    surface.numPolesUV(u),
    surface.orderUV(u),
    knotsV.knots,
    surface.numPolesUV(v),
    surface.orderUV(v),
  );
  if (surface.getWrappable(u)) data.uParams.wrapMode = surface.getWrappable(u);
  if (surface.getWrappable(v)) data.vParams.wrapMode = surface.getWrappable(v);
  return data;
}

export function writeBSplineSurface(surface: BSpline2dNd): GeometryProps | undefined {
  const data = createSurfaceData(surface);
  // Fails when a pole isn't finite or their number doesn't fit.
  if (!Export.prepareBSplineSurfaceData(data, jsonArrays)) return undefined;
  const { uParams, vParams } = data;
  return {
    bsurf: {
      points: data.poles as number[][][],
      uKnots: uParams.knots as number[],
      vKnots: vParams.knots as number[],
      orderU: uParams.order,
      orderV: vParams.order,
      ...(uParams.closed && { closedU: true }),
      ...(vParams.closed && { closedV: true }),
    },
  };
}
