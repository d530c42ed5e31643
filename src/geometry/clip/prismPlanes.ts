import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d } from "#geometry/foundation/Point2d.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { ConvexPolygon2d } from "#geometry/polygons/ConvexPolygon2d.ts";
import type { HalfEdge, NodeFunction } from "#geometry/topology/HalfEdge.ts";
import { HalfEdgeGraphOps } from "#geometry/topology/HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import { Triangulator } from "#geometry/topology/Triangulator.ts";
import { uncrossLoops } from "#geometry/topology/uncrossLoops.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { PolyEdge } from "./PolyEdge.ts";
import type { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/** A body with vertical sides. */
export interface Prism {
  readonly polygon: readonly Point3d[];
  /** Where it ends below; without a value, nowhere. */
  readonly zLow: number | undefined;
  readonly zHigh: number | undefined;
  /** The `invisible` flag of its planes. */
  readonly invisible: boolean;
}

/** Adds the space on the left of a line, between the levels of a prism. */
export function addHalfSpace(union: UnionOfConvexClipPlaneSets, prism: Prism, start: XAndY, end: XAndY): void {
  const set = new ConvexClipPlaneSet();
  set.addPlaneToConvexSet(createPlaneOnLeft(start, end, prism.invisible, false));
  set.addZClipPlanes(prism.invisible, prism.zLow, prism.zHigh);
  union.addConvexSet(set);
}

/**
 * Adds the inside of a prism with a convex polygon as one set.
 * @param direction 1 for a counterclockwise polygon, -1 for a clockwise one
 */
export function addConvexPrism(union: UnionOfConvexClipPlaneSets, prism: Prism, direction: number): void {
  const { polygon, invisible } = prism;
  const set = new ConvexClipPlaneSet();
  for (let i = 0; i + 1 < polygon.length; i++) {
    const [start, end] = direction > 0 ? [polygon[i], polygon[i + 1]] : [polygon[i + 1], polygon[i]];
    set.addPlaneToConvexSet(createPlaneOnLeft(start, end, invisible, false));
  }
  set.addZClipPlanes(invisible, prism.zLow, prism.zHigh);
  union.addConvexSet(set);
}

/** Adds the inside of a prism in convex pieces. */
export function addPrism(union: UnionOfConvexClipPlaneSets, prism: Prism): void {
  for (const face of divideIntoConvexFaces([prism.polygon])) {
    const set = createFromFace(face, prism.invisible, (edge) => !isOnBoundary(edge));
    set.addZClipPlanes(prism.invisible, prism.zLow, prism.zHigh);
    union.addConvexSet(set);
  }
}

/** Adds all space around a prism in convex pieces that don't overlap. */
export function addPrismOutside(union: UnionOfConvexClipPlaneSets, prism: Prism): void {
  const { polygon, zLow, zHigh, invisible } = prism;
  const faces = divideIntoConvexFaces([polygon]);
  const hull = ConvexPolygon2d.computeConvexHull(polygon.map((point) => Point2d.create(point.x, point.y)));
  if (faces.length === 0 || !hull || hull.length < 3) {
    // Nothing is inside a polygon without area.
    union.addConvexSet(new ConvexClipPlaneSet());
    return;
  }
  addHullOutside(union, hull, polygon, invisible);
  // The pockets between the hull and the polygon
  for (const face of divideIntoConvexFaces([hull, polygon])) {
    const isSeam = (edge: HalfEdge) => !isOnBoundary(edge) || isOnHull(hull, edge);
    union.addConvexSet(createFromFace(face, invisible, isSeam));
  }
  // The space above and below
  for (const [low, high] of [
    [undefined, zLow],
    [zHigh, undefined],
  ]) {
    if (low === undefined && high === undefined) continue;
    for (const face of faces) {
      const set = createFromFace(face, invisible, () => true);
      set.addZClipPlanes(invisible, low, high);
      union.addConvexSet(set);
    }
  }
}

/** One set behind each edge of the hull. Planes that halve the corners part them. */
function addHullOutside(
  union: UnionOfConvexClipPlaneSets,
  hull: readonly Point2d[],
  polygon: readonly XAndY[],
  invisible: boolean,
): void {
  const edges = hull.map((start, i) => {
    const end = hull[(i + 1) % hull.length];
    const normal = Vector3d.create(end.y - start.y, start.x - end.x).normalizeWithDefault(1, 0, 0);
    return new PolyEdge(start, end, normal, 0);
  });
  edges.forEach((edge, i) => {
    const previous = edges[(i + edges.length - 1) % edges.length];
    const next = edges[(i + 1) % edges.length];
    const hasPolygonEdge = polygon.some((point, j) => j > 0 && isOnLine(edge, polygon[j - 1]) && isOnLine(edge, point));
    const planes = [
      ClipPlane.createNormalAndPoint(edge.normal, edge.pointA, invisible || !hasPolygonEdge, !hasPolygonEdge),
    ];
    for (const [normal, point] of [
      [PolyEdge.makeUnitPerpendicularToBisector(previous, edge, false), edge.pointA],
      [PolyEdge.makeUnitPerpendicularToBisector(edge, next, true), edge.pointB],
    ] as const) {
      if (normal) planes.push(ClipPlane.createNormalAndPoint(normal, point, true, true));
    }
    const set = new ConvexClipPlaneSet();
    for (const plane of planes) set.addPlaneToConvexSet(plane);
    union.addConvexSet(set);
  });
}

/** One half-edge of each convex face into which the region inside an odd number of loops falls. */
function divideIntoConvexFaces(loops: readonly (readonly XAndY[])[]): HalfEdge[] {
  // Where loops run along each other, nothing is between them.
  const simpleLoops = uncrossLoops(loops).filter((loop) => loop.length > 2);
  const graph = simpleLoops.length > 0 ? Triangulator.createTriangulatedGraphFromLoops(simpleLoops) : undefined;
  if (!graph) return [];
  HalfEdgeGraphOps.expandConvexFaces(graph);
  return graph.collectFaceLoops().filter((face) => !face.isMaskSet(HalfEdgeMask.EXTERIOR) && !isSliver(face));
}

function createFromFace(face: HalfEdge, invisible: boolean, isSeam: NodeFunction<boolean>): ConvexClipPlaneSet {
  const set = new ConvexClipPlaneSet();
  face.announceEdgesInFace((edge) => {
    const isInterior = isSeam(edge);
    const plane = createPlaneOnLeft(edge, edge.faceSuccessor, invisible || isInterior, isInterior);
    // Edges that run straight on share a plane.
    if (plane && !set.planes.some((other) => other.isAlmostEqual(plane))) set.addPlaneToConvexSet(plane);
  });
  return set;
}

function createPlaneOnLeft(start: XAndY, end: XAndY, invisible: boolean, interior: boolean): ClipPlane | undefined {
  const [x, y] = [start.y - end.y, end.x - start.x];
  return ClipPlane.createNormalAndPointXYZXYZ(x, y, 0, start.x, start.y, 0, invisible, interior);
}

function isOnBoundary(edge: HalfEdge): boolean {
  return edge.edgeMate.isMaskSet(HalfEdgeMask.EXTERIOR) || isSliver(edge.edgeMate);
}

/** Whether a face is thinner than points may be off. Points on a line give such faces. */
function isSliver(face: HalfEdge): boolean {
  let length = 0;
  face.announceEdgesInFace((edge) => {
    length = Math.max(length, edge.distanceXY(edge.faceSuccessor));
  });
  return face.signedFaceArea() <= Geometry.smallMetricDistance * length;
}

function isOnHull(hull: readonly Point2d[], edge: HalfEdge): boolean {
  return hull.some((start, i) => {
    const line = { pointA: start, pointB: hull[(i + 1) % hull.length] };
    return isOnLine(line, edge) && isOnLine(line, edge.faceSuccessor);
  });
}

function isOnLine({ pointA, pointB }: { readonly pointA: XAndY; readonly pointB: XAndY }, point: XAndY): boolean {
  const [x, y] = [pointB.x - pointA.x, pointB.y - pointA.y];
  const area = Geometry.crossProductXYXY(x, y, point.x - pointA.x, point.y - pointA.y);
  return Math.abs(area) <= Geometry.smallMetricDistance * Geometry.hypotenuseXY(x, y);
}
