import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { PolyfaceBuilder } from "#geometry/faceting/PolyfaceBuilder.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { PolyfaceQuery } from "#geometry/mesh/PolyfaceQuery.ts";
import type { PolyfaceVisitor } from "#geometry/mesh/PolyfaceVisitor.ts";
import { BarycentricTriangle } from "#geometry/planes/BarycentricTriangle.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import type { SnapView } from "./SnapView.ts";

/** Facets whose distances from the cursor differ by fewer pixels than this count as equally near. */
const tolerance = 4;
/** This many of the nearest facets are looked at. */
const maxFacets = 24;

interface Facet {
  readonly normal: Vector3d;
  readonly points: readonly Point3d[];
  /** The normals of the surface at the points, unless it is a mesh. */
  readonly cornerNormals?: readonly Vector3d[];
  /** From the hit, in metres. */
  readonly distance: number;
}

/**
 * Returns the normal of the surface that people see under the cursor. At an edge or a corner several facets meet, and some of
 * them may be hidden behind others.
 */
export function findSeenNormal(surfaces: readonly GeometryQuery[], view: SnapView): Vector3d | undefined {
  const facets = listNearFacets(surfaces, view);
  const seen = facets.filter((facet) => !facets.some((other) => other !== facet && isBehind(facet, other, view)));
  let best: Facet | undefined;
  let lowest = Infinity;
  for (const facet of seen.length > 0 ? seen : facets) {
    // What is seen from the side is hard to point at.
    const weight = facet.distance * view.scale - tolerance * facet.normal.dotProduct(view.toEye);
    if (weight >= lowest) continue;
    best = facet;
    lowest = weight;
  }
  return best && (findRoundNormal(best, facets, view.hitPoint) ?? best.normal);
}

/** The cosine of the angle between facets of a round surface that lie side by side, at most. */
const bend = Math.SQRT1_2;

/**
 * Returns the normal of a round surface at a place near one of its facets. The place lies off the facets, perhaps nearer to
 * one beside it.
 */
function findRoundNormal({ normal, cornerNormals }: Facet, facets: readonly Facet[], place: Point3d) {
  if (!cornerNormals) return undefined;
  const blended = Vector3d.createZero();
  let nearest = Infinity;
  for (const { points, normal: other, cornerNormals: normals } of facets) {
    if (!normals || other.dotProduct(normal) < bend) continue;
    for (let i = 1; i + 1 < points.length; i++) {
      const triangle = new BarycentricTriangle(points[0], points[i], points[i + 1]);
      const { isValid, local } = triangle.pointToFraction(place);
      if (!isValid) continue;
      const [a, b, c] = [local.x, local.y, local.z].map((part) => Math.max(part, 0));
      const sum = a + b + c;
      const distance = triangle.fractionToPoint(a / sum, b / sum, c / sum).distance(place);
      if (distance >= nearest) continue;
      nearest = distance;
      blended.setZero();
      blended.plus3Scaled(normals[0], a, normals[i], b, normals[i + 1], c, blended);
    }
  }
  return blended.normalize();
}

/** Returns the facets that are about as near to the hit as the nearest one. */
function listNearFacets(surfaces: readonly GeometryQuery[], view: SnapView): readonly Facet[] {
  const { hitPoint } = view;
  const margin = tolerance / view.scale;
  const facets: Facet[] = [];
  let nearest = Infinity;
  for (const surface of surfaces) {
    const mesh = toMesh(surface, margin / 4);
    const visitor = mesh?.createVisitor();
    for (let index = 0; mesh && visitor && index < mesh.facetCount; index++) {
      if (measureBoxDistance(mesh, index, hitPoint) > nearest + margin) continue;
      visitor.moveToReadIndex(index);
      const normal = PolyfaceQuery.computeFacetUnitNormal(visitor, visitor.currentReadIndex());
      if (!normal) continue;
      const points = visitor.point.getPoint3dArray();
      const cornerNormals = mesh === surface ? undefined : listNormals(visitor);
      const distance =
        Math.abs(normal.dotProductStartEnd(points[0], hitPoint)) +
        Range3d.createArray(points).distanceToPoint(hitPoint);
      if (distance > nearest + margin) continue;
      nearest = Math.min(nearest, distance);
      facets.push({ normal, points, cornerNormals, distance });
    }
  }
  return facets
    .filter(({ distance }) => distance <= nearest + margin)
    .sort((a, b) => a.distance - b.distance)
    .slice(0, maxFacets);
}

/** @param accuracy how far facets may be off a round surface, in metres */
function toMesh(surface: GeometryQuery, accuracy: number): IndexedPolyface | undefined {
  if (surface instanceof IndexedPolyface) return surface;
  const options = StrokeOptions.createForFacets();
  options.needNormals = true;
  options.chordTol = accuracy;
  const builder = PolyfaceBuilder.create(options);
  return builder.addGeometryQuery(surface) ? builder.claimPolyface() : undefined;
}

function listNormals({ normal }: PolyfaceVisitor): Vector3d[] | undefined {
  return normal?.getPoint3dArray().map(({ x, y, z }) => Vector3d.create(x, y, z));
}

/** Whether another facet lies between the eye and a facet, a few pixels from the cursor. */
function isBehind(
  { points }: Facet,
  { normal, points: corners }: Facet,
  { hitPoint, toEye, scale, project }: SnapView,
) {
  const center = Point3d.createZero();
  for (const point of points) center.plusScaled(point, 1 / points.length, center);
  const inwards = hitPoint.vectorTo(center);
  const place = hitPoint.plusScaled(inwards, Math.min(0.5, (2 * tolerance) / scale / inwards.magnitude()));
  const slope = normal.dotProduct(toEye);
  const height = Math.abs(slope) < 1e-6 ? 0 : normal.dotProductStartEnd(place, corners[0]) / slope;
  if (height * scale < 0.05) return false;
  const { x, y } = project(place);
  return PolygonOps.classifyPointInPolygon(x, y, corners.map(project)) === 1;
}

/** How far a point is from the box around a facet. */
function measureBoxDistance(mesh: IndexedPolyface, facet: number, { x, y, z }: Point3d): number {
  const { point, pointIndexToRead: corners } = mesh.data;
  const xyz = point.float64Data;
  let [lowX, lowY, lowZ] = [Infinity, Infinity, Infinity];
  let [highX, highY, highZ] = [-Infinity, -Infinity, -Infinity];
  const end = mesh.facetIndex1(facet);
  for (let i = mesh.facetIndex0(facet); i < end; i++) {
    const at = 3 * corners[i];
    lowX = Math.min(lowX, xyz[at]);
    lowY = Math.min(lowY, xyz[at + 1]);
    lowZ = Math.min(lowZ, xyz[at + 2]);
    highX = Math.max(highX, xyz[at]);
    highY = Math.max(highY, xyz[at + 1]);
    highZ = Math.max(highZ, xyz[at + 2]);
  }
  return Math.hypot(
    Math.max(lowX - x, x - highX, 0),
    Math.max(lowY - y, y - highY, 0),
    Math.max(lowZ - z, z - highZ, 0),
  );
}
