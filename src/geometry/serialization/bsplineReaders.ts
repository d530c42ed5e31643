/*
 * Builds B-spline, interpolation and Akima curves and B-spline surfaces from parsed JSON. Poles
 * and knots are first checked for their shape and put in a record, which `Import` then brings into
 * its form for memory: without the extra end knots, and with the repeated poles of a closed spline
 * added again. Only then is the object created and given its wrap mode. Curves through fit points
 * skip `Import` and hand their points to an options object.
 */
import { AkimaCurve3d, AkimaCurve3dOptions } from "#geometry/bspline/AkimaCurve3d.ts";
import { UVSelect } from "#geometry/bspline/BSpline2dNd.ts";
import { BSplineCurve3d } from "#geometry/bspline/BSplineCurve3d.ts";
import { BSplineCurve3dH } from "#geometry/bspline/BSplineCurve3dH.ts";
import { BSplineSurface3d, type PoleGrid } from "#geometry/bspline/BSplineSurface3d.ts";
import { BSplineSurface3dH } from "#geometry/bspline/BSplineSurface3dH.ts";
import { InterpolationCurve3d } from "#geometry/bspline/InterpolationCurve3d.ts";
import { InterpolationCurve3dOptions } from "#geometry/bspline/InterpolationCurve3dOptions.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { type BSplineSurfaceData, createBSplineCurveData, createBSplineSurfaceData, Import } from "./bsplineData.ts";
import {
  isJsonObject,
  parseBooleanProperty,
  parseNumberArrayProperty,
  parseNumberProperty,
  parseVector3dProperty,
  readPoint,
} from "./jsonProperties.ts";

// Each of these reads what stands under the name of a kind of curve or surface, and gives `undefined` for anything else.

/** Whether these are poles of the same number of coordinates: 3, or 4 with weights. */
function isPoleArray(json: unknown): json is number[][] {
  // An empty list fails here too, as it has no first entry, so callers may read `json[0].length`.
  if (!Array.isArray(json) || !Array.isArray(json[0])) return false;
  const dim = json[0].length;
  // Only the lengths are compared. Whether the coordinates are finite numbers is found out by
  // `Import`.
  return (dim === 3 || dim === 4) && json.every((pole) => Array.isArray(pole) && pole.length === dim);
}

export function parseBcurve(json: unknown): BSplineCurve3d | BSplineCurve3dH | undefined {
  if (!isJsonObject(json) || !Array.isArray(json.knots) || !isPoleArray(json.points)) return undefined;
  const order = parseNumberProperty(json, "order");
  if (order === undefined) return undefined;
  const dim = json.points[0].length;
  const data = createBSplineCurveData(json.points, dim, json.knots, json.points.length, order);
  if (json.closed === true) data.params.closed = true;
  // A closed curve of order 4 with 5 poles and 12 knots has 12 - (5 + 4) = 3 knots too many. So
  // three poles are repeated, which makes 8, and 10 knots remain without the extra ones.
  if (!Import.prepareBSplineCurveData(data)) return undefined;
  // To be read after the import, which replaces the knots and sets the wrap mode.
  const { knots, wrapMode } = data.params;
  const curve =
    dim === 3 ? BSplineCurve3d.create(data.poles, knots, order) : BSplineCurve3dH.create(data.poles, knots, order);
  if (wrapMode) curve?.setWrappable(wrapMode);
  return curve;
}

export function parseBsurf(json: unknown): BSplineSurface3d | BSplineSurface3dH | undefined {
  if (!isJsonObject(json) || !Array.isArray(json.points) || !json.points.every(isPoleArray)) return undefined;
  const poles = json.points;
  const { uKnots, vKnots } = json;
  const orderU = parseNumberProperty(json, "orderU");
  const orderV = parseNumberProperty(json, "orderV");
  // `every` is true for an empty list, so the missing rows have to be caught before `poles[0][0]`.
  // An order of 0 is refused along with a missing one.
  if (poles.length === 0 || !Array.isArray(uKnots) || !Array.isArray(vKnots) || !orderU || !orderV) return undefined;
  const dim = poles[0][0].length;
  // Each row runs along u, so its length is the number of poles in u, and the number of rows is
  // that in v.
  const data = createBSplineSurfaceData(poles, dim, uKnots, poles[0].length, orderU, vKnots, poles.length, orderV);
  if (json.closedU === true) data.uParams.closed = true;
  if (json.closedV === true) data.vParams.closed = true;
  return Import.prepareBSplineSurfaceData(data) ? createSurface(data) : undefined;
}

/** Makes the surface of a record in its form for memory. */
export function createSurface(data: BSplineSurfaceData): BSplineSurface3d | BSplineSurface3dH | undefined {
  const { uParams: u, vParams: v, dim } = data;
  const poles: PoleGrid = data.poles;
  // Called apart from its class, so neither `create` may depend on `this`.
  const create = dim === 3 ? BSplineSurface3d.create : BSplineSurface3dH.create;
  const surface = create(poles, u.numPoles, u.order, u.knots, v.numPoles, v.order, v.knots);
  if (u.wrapMode) surface?.setWrappable(UVSelect.uDirection, u.wrapMode);
  if (v.wrapMode) surface?.setWrappable(UVSelect.vDirection, v.wrapMode);
  return surface;
}

function readFitPoints(json: unknown): Point3d[] | undefined {
  if (!Array.isArray(json)) return undefined;
  const points: Point3d[] = [];
  for (const entry of json) {
    const point = readPoint(entry);
    // One bad point gives up the whole list, since a curve through the others would have another
    // shape.
    if (!point) return undefined;
    points.push(point);
  }
  return points;
}

export function parseInterpolationCurve(json: unknown): InterpolationCurve3d | undefined {
  const fitPoints = isJsonObject(json) ? readFitPoints(json.fitPoints) : undefined;
  if (!fitPoints || !isJsonObject(json)) return undefined;
  const knots = parseNumberArrayProperty(json, "knots", 0);
  // Knots are optional: if one isn't finite, all are dropped and the curve is still made.
  const options = new InterpolationCurve3dOptions(fitPoints, knots?.every(Number.isFinite) ? knots : undefined);
  // The values go by position, so their order has to match the parameters. The four `is...` flags
  // are read as numbers, only `closed` as a boolean.
  options.captureOptionalProps(
    parseNumberProperty(json, "order"),
    parseBooleanProperty(json, "closed"),
    parseNumberProperty(json, "isChordLenKnots"),
    parseNumberProperty(json, "isColinearTangents"),
    parseNumberProperty(json, "isChordLenTangents"),
    parseNumberProperty(json, "isNaturalTangents"),
    parseVector3dProperty(json, "startTangent"),
    parseVector3dProperty(json, "endTangent"),
  );
  return InterpolationCurve3d.createCapture(options);
}

export function parseAkimaCurve(json: unknown): AkimaCurve3d | undefined {
  const fitPoints = isJsonObject(json) ? readFitPoints(json.fitPoints) : undefined;
  return fitPoints && AkimaCurve3d.createCapture(new AkimaCurve3dOptions(fitPoints));
}
