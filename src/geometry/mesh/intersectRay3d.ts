/*
 * Finds the hit with the smallest ray fraction by testing the facets one after another. Each facet
 * is tested in two stages: the ray is cut with the facet's plane, then the point is measured
 * against each edge. Normal, parameter, colour and barycentric data are worked out just for facets
 * that pass, and before the caller's filter sees the hit. The helpers share module-level scratch
 * vectors, so the corner data must be computed while `normal` still belongs to the same facet.
 */
import { Geometry, PolygonLocation } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { type FacetIntersectOptions, FacetLocationDetail } from "./FacetLocationDetail.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import { type PolyfaceSource, startVisitor } from "./polyfaceMeasures.ts";

/** Where a ray first meets a mesh; `undefined` when it misses. Facets are taken to be convex. */
export function intersectRay3d(
  source: PolyfaceSource,
  ray: Ray3d,
  options: FacetIntersectOptions = {},
): FacetLocationDetail | undefined {
  const visitor = startVisitor(source, 0);
  let nearest: FacetLocationDetail | undefined;
  while (visitor.moveToNextFacet()) {
    // The best fraction so far is the limit, so a later facet at an equal fraction doesn't replace
    // the earlier one.
    const detail = intersectFacet(visitor, ray, options, nearest?.a ?? Number.POSITIVE_INFINITY);
    // A rejected hit leaves the limit as it was, so facets farther along the ray can still be
    // found.
    if (detail && (options.acceptIntersection?.(detail) ?? true)) nearest = detail;
  }
  return nearest;
}

function intersectFacet(
  visitor: PolyfaceVisitor,
  ray: Ray3d,
  options: FacetIntersectOptions,
  limit: number,
): FacetLocationDetail | undefined {
  const { point: xyz } = visitor;
  const { distanceTolerance = Geometry.smallMetricDistance } = options;
  if (!PolygonOps.unitNormal(xyz, normal)) return undefined;
  xyz.getPoint3dAtUncheckedPointIndex(0, start);
  const altitude = normal.dotProductStartEnd(ray.origin, start);
  // The fraction counts lengths of the direction vector, not distance. From z = 5 along (0, 0, -2)
  // to a facet at z = 1 with normal (0, 0, 1), it is -4 / -2 = 2. Flipping the normal changes both
  // signs and gives the same result.
  const a = Geometry.conditionalDivideCoordinate(altitude, normal.dotProduct(ray.direction));
  if (a === undefined || a < 0 || a >= limit) return undefined;
  const point = ray.fractionToPoint(a);

  // The smallest distance to an edge tells where the point is.
  const count = visitor.numEdgesThisFacet;
  let edgesAtPoint = 0;
  for (let i = 0; i < count; i++) {
    xyz.getPoint3dAtUncheckedPointIndex(i, start);
    xyz.getPoint3dAtUncheckedPointIndex(i + 1 < count ? i + 1 : 0, end);
    const length = start.distance(end);
    // An edge this short has no reliable direction, and counting it could turn an edge hit into a
    // vertex hit.
    if (length <= Geometry.smallMetricDistance) continue;
    // Signed distance from the line of the edge, positive on the facet's side. One clearly
    // negative value rules the point out, which holds just for convex facets.
    const distance = normal.dotProduct(start.crossProductToPoints(end, point, product)) / length;
    if (distance < -distanceTolerance) return undefined;
    // On a unit square, (0.5, 0) is near one edge, while (0, 0) is near two and so counts as a
    // vertex.
    if (distance <= distanceTolerance) edgesAtPoint++;
  }
  const code =
    edgesAtPoint === 0
      ? PolygonLocation.InsidePolygon
      : edgesAtPoint === 1
        ? PolygonLocation.OnPolygonEdgeInterior
        : PolygonLocation.OnPolygonVertex;
  const detail = new FacetLocationDetail(visitor.currentReadIndex(), point, a, code);
  addCornerData(detail, visitor, options);
  return detail;
}

function addCornerData(detail: FacetLocationDetail, visitor: PolyfaceVisitor, options: FacetIntersectOptions): void {
  const { needNormal, needParam, needColor, needBarycentricCoordinates } = options;
  if (!needNormal && !needParam && !needColor && !needBarycentricCoordinates) return;
  const parts = findBarycentricCoordinates(detail.point, visitor, options.parameterTolerance ?? Geometry.smallFraction);
  if (needBarycentricCoordinates) detail.barycentricCoordinates = parts;
  const { normal: normals, param: params, color: colors } = visitor;
  if (needNormal && normals && visitor.normalCount > 0) {
    detail.normal = normals.linearCombination(parts, Vector3d.createZero()).normalize();
  }
  if (needParam && params && visitor.paramCount > 0) {
    detail.param = Point2d.createZero();
    parts.forEach((part, i) => {
      if (!detail.param) return;
      detail.param.x += part * params.getXAtUncheckedPointIndex(i);
      detail.param.y += part * params.getYAtUncheckedPointIndex(i);
    });
  }
  if (needColor && colors && colors.length > 0) {
    // Blends one corner after the other into the mix of those before.
    let color = colors[0];
    let sum = parts[0];
    for (let i = 1; i < parts.length; i++) {
      sum += parts[i];
      // Parts 0.5, 0.25, 0.25 give steps of 1/3 and then 1/4, which leave the first colour a
      // weight of 2/3 * 3/4 = 0.5. While the sum is zero there is nothing to divide by.
      if (sum > 0) color = Geometry.interpolateColor(color, parts[i] / sum, colors[i]);
    }
    detail.color = color;
  }
}

/** The parts of the corners of that triangle of the fan around the first corner in which the point lies. */
function findBarycentricCoordinates(point: Point3d, visitor: PolyfaceVisitor, tolerance: number): number[] {
  const count = visitor.numEdgesThisFacet;
  const [origin, corner0, corner1] = [new Point3d(), new Point3d(), new Point3d()];
  visitor.point.getPoint3dAtUncheckedPointIndex(0, origin);
  let best: number[] = [];
  let bestLowest = Number.NEGATIVE_INFINITY;
  for (let i = 1; i + 1 < count; i++) {
    visitor.point.getPoint3dAtUncheckedPointIndex(i, corner0);
    visitor.point.getPoint3dAtUncheckedPointIndex(i + 1, corner1);
    const area = normal.dotProduct(origin.crossProductToPoints(corner0, corner1, product));
    if (!(area > 0)) continue;
    const part0 = normal.dotProduct(origin.crossProductToPoints(point, corner1, product)) / area;
    const part1 = normal.dotProduct(origin.crossProductToPoints(corner0, point, product)) / area;
    // Negative when the point is outside this triangle. The triangle with the highest such value
    // wins, so a point just beyond the border still gets parts. On a unit square, (0.25, 0.75)
    // scores -0.5 in the first triangle and 0.25 in the second, giving 0.25, 0, 0.25, 0.5.
    const lowest = Math.min(part0, part1, 1 - part0 - part1);
    if (lowest <= bestLowest) continue;
    bestLowest = lowest;
    best = new Array<number>(count).fill(0);
    best[0] = 1 - part0 - part1;
    best[i] = part0;
    best[i + 1] = part1;
  }
  best = best.map((part) => (Math.abs(part) <= tolerance ? 0 : part));
  const sum = best.reduce((total, part) => total + part, 0);
  // Dividing by the sum makes the parts add up to 1 again after tiny ones became 0.
  return best.map((part) => part / sum);
}

// Scratch space: each call overwrites these. During a call, `normal` is that of the facet.
const normal = new Vector3d();
const product = new Vector3d();
/**
 * Holds the facet's first corner for the plane test, then the start of each edge in turn.
 */
const start = new Point3d();
const end = new Point3d();
