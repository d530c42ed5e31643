import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { MomentData } from "#geometry/frames/MomentData.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { IndexedEdgeMatcher, type SortableEdgeCluster } from "./IndexedEdgeMatcher.ts";
import { IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import { RangeLengthData } from "./RangeLengthData.ts";

/** A mesh, or a visitor of all or some of its facets. An operation restarts the visitor and leaves it after the last one. */
export type PolyfaceSource = Polyface | PolyfaceVisitor;

/** The visitor itself, restarted and with this wrap, or a new one of the mesh. */
export function startVisitor(source: PolyfaceSource, numWrap: number): PolyfaceVisitor {
  if (source instanceof Polyface) return source.createVisitor(numWrap);
  source.setNumWrap(numWrap);
  source.reset();
  return source;
}

// Sums over facets

/**
 * The area of all facets.
 * @param vectorToEye measure their shadows at right angles to this direction instead: negative for those seen from behind
 */
export function sumFacetAreas(source: PolyfaceSource, vectorToEye?: Vector3d): number {
  const eye = vectorToEye?.normalize();
  const normal = new Vector3d();
  const visitor = startVisitor(source, 0);
  let sum = 0;
  while (visitor.moveToNextFacet()) {
    PolygonOps.areaNormal(visitor.point, normal);
    sum += eye ? normal.dotProduct(eye) : normal.magnitude();
  }
  return sum;
}

/**
 * The volume inside a closed mesh whose facets go counterclockwise as seen from outside. Of an open mesh, that between its
 * facets and the origin.
 * @param origin by default the first point
 */
export function sumTetrahedralVolumes(source: PolyfaceSource, origin?: Point3d): number {
  if (source instanceof IndexedPolyface) return sumIndexedVolumes(source, origin);
  const visitor = startVisitor(source, 0);
  const indices: number[] = [];
  let start = origin;
  let sum = 0;
  while (visitor.moveToNextFacet()) {
    start ??= visitor.point.getPoint3dAtUncheckedPointIndex(0);
    const count = visitor.numEdgesThisFacet;
    while (indices.length < count) indices.push(indices.length);
    sum += sumFacetVolume(visitor.point.float64Data, indices, 0, count, start);
  }
  return sum / 6;
}

function sumIndexedVolumes(mesh: IndexedPolyface, origin?: Point3d): number {
  const { point, pointIndexToRead: pointIndex } = mesh.data;
  const start = origin ?? point.getPoint3dAtCheckedPointIndex(pointIndex[0] ?? 0) ?? new Point3d();
  let sum = 0;
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    sum += sumFacetVolume(point.float64Data, pointIndex, mesh.facetIndex0(facet), mesh.facetIndex1(facet), start);
  }
  return sum / 6;
}

/** Six times the volume between a facet and an origin. */
function sumFacetVolume(
  xyz: Float64Array,
  indices: ArrayLike<number>,
  begin: number,
  end: number,
  { x: x0, y: y0, z: z0 }: Point3d,
): number {
  const a = 3 * indices[begin];
  const ax = xyz[a] - x0;
  const ay = xyz[a + 1] - y0;
  const az = xyz[a + 2] - z0;
  let b = 3 * indices[begin + 1];
  let bx = xyz[b] - x0;
  let by = xyz[b + 1] - y0;
  let bz = xyz[b + 2] - z0;
  let sum = 0;
  for (let i = begin + 2; i < end; i++) {
    b = 3 * indices[i];
    const cx = xyz[b] - x0;
    const cy = xyz[b + 1] - y0;
    const cz = xyz[b + 2] - z0;
    sum += ax * (by * cz - bz * cy) + ay * (bz * cx - bx * cz) + az * (bx * cy - by * cx);
    bx = cx;
    by = cy;
    bz = cz;
  }
  return sum;
}

/** The integral of u uᵀ over all facets, with u = (point - origin, 1). */
export function sumFacetSecondAreaMomentProducts(source: PolyfaceSource, origin: Point3d): Matrix4d {
  const products = Matrix4d.createZero();
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) PolygonOps.addSecondMomentAreaProducts(visitor.point, origin, products);
  return products;
}

/** The integral of u uᵀ over the inside of a closed mesh, with u = (point - origin, 1). */
export function sumFacetSecondVolumeMomentProducts(source: PolyfaceSource, origin: Point3d): Matrix4d {
  const products = Matrix4d.createZero();
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) PolygonOps.addSecondMomentVolumeProducts(visitor.point, origin, products);
  return products;
}

/** The centroid, the principal axes and the radii of gyration of the surface. `undefined` without points or area. */
export function computePrincipalAreaMoments(source: IndexedPolyface): MomentData | undefined {
  const origin = source.data.getPoint(0);
  return origin && MomentData.inertiaProductsToPrincipalAxes(origin, sumFacetSecondAreaMomentProducts(source, origin));
}

/** The centroid, the principal axes and the radii of gyration of the inside. The caller knows that the mesh is closed. */
export function computePrincipalVolumeMoments(source: IndexedPolyface): MomentData | undefined {
  const origin = source.data.getPoint(0);
  return (
    origin && MomentData.inertiaProductsToPrincipalAxes(origin, sumFacetSecondVolumeMomentProducts(source, origin))
  );
}

export function collectRangeLengthData(source: PolyfaceSource): RangeLengthData {
  const data = new RangeLengthData();
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) data.accumulateGrowableXYZArrayRange(visitor.point);
  return data;
}

// Tests

/** Triangles count as convex, even without area. */
export function areFacetsConvex(source: PolyfaceSource): boolean {
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) {
    if (visitor.pointCount > 3 && !PolygonOps.isConvex(visitor.point)) return false;
  }
  return true;
}

/** Whether this is a visitor that leaves out facets of its mesh. */
export function isSubsetVisitor(source: PolyfaceSource): boolean {
  if (source instanceof Polyface) return false;
  const facetCount = source.clientPolyface()?.facetCount;
  const visitableCount = source.getVisitableFacetCount?.();
  return facetCount !== undefined && visitableCount !== undefined && facetCount > visitableCount;
}

/** The answer of `isPolyfaceManifold` when the mesh knows its edge mates; `undefined` when edges must be matched. */
export function isPolyfaceManifoldFast(source: PolyfaceSource, allowSimpleBoundaries: boolean): boolean | undefined {
  if (allowSimpleBoundaries) return undefined;
  if (isSubsetVisitor(source)) return false;
  return IndexedPolyface.hasEdgeMateIndex(source)?.edgeMateIndex.every((mate) => mate !== undefined);
}

/**
 * Whether every edge has two facets that use it in opposite directions.
 * @param allowSimpleBoundaries accept edges with one facet too
 */
export function isPolyfaceManifold(source: PolyfaceSource, allowSimpleBoundaries: boolean = false): boolean {
  const fastAnswer = isPolyfaceManifoldFast(source, allowSimpleBoundaries);
  if (fastAnswer !== undefined) return fastAnswer;
  const faults: SortableEdgeCluster[] = [];
  const singles = allowSimpleBoundaries ? undefined : faults;
  createIndexedEdges(source).sortAndCollectClusters(undefined, singles, undefined, faults);
  return faults.length === 0;
}

/** Whether the facets are the boundary of a volume. */
export function isPolyfaceClosedByEdgePairing(source: PolyfaceSource): boolean {
  if (source instanceof IndexedPolyface && !mayBeClosed(source)) return false;
  return isPolyfaceManifold(source, false);
}

/**
 * False when edges lack a facet on one side. Adds up a number for each edge, which both directions cancel: that takes a tenth of
 * the time in which edges are matched.
 */
function mayBeClosed(mesh: IndexedPolyface): boolean {
  const { pointIndexToRead: corners } = mesh.data;
  let sum = 0;
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const end = mesh.facetIndex1(facet);
    let from = corners[end - 1];
    for (let i = mesh.facetIndex0(facet); i < end; i++) {
      const to = corners[i];
      const mixed = Math.imul(Math.min(from, to) + 0x9e3779b9, 0x85ebca6b) ^ Math.imul(Math.max(from, to), 0xc2b2ae35);
      const edge = Math.imul(mixed ^ (mixed >>> 15), 0x27d4eb2f);
      if (from !== to) sum = (sum + (from < to ? edge : -edge)) | 0;
      from = to;
    }
  }
  return sum === 0;
}

/** All edges of all facets, in their order. */
export function createIndexedEdges(source: PolyfaceSource): IndexedEdgeMatcher {
  const matcher = new IndexedEdgeMatcher();
  if (source instanceof IndexedPolyface) {
    const { pointIndex } = source.data;
    for (let facet = 0; facet < source.facetCount; facet++) {
      const start = source.facetIndex0(facet);
      const end = source.facetIndex1(facet);
      let last = pointIndex[start];
      for (let i = start + 1; i < end; i++) {
        matcher.addEdge(last, pointIndex[i], facet);
        last = pointIndex[i];
      }
      matcher.addEdge(last, pointIndex[start], facet);
    }
    return matcher;
  }
  const visitor = startVisitor(source, 1);
  while (visitor.moveToNextFacet()) matcher.addPath(visitor.pointIndex, visitor.currentReadIndex(), false);
  return matcher;
}

// Counts

/** The number of points of the mesh. For a visitor without one, that of points up to the last one used. */
export function visitorClientPointCount(source: PolyfaceSource): number {
  const mesh = source instanceof Polyface ? source : source.clientPolyface();
  if (mesh) return mesh.data.pointCount;
  const visitor = source as PolyfaceVisitor;
  let largest = -1;
  scanAndReturn(visitor, () => {
    for (const index of visitor.pointIndex) largest = Math.max(largest, index);
  });
  return largest + 1;
}

/** The number of facets of the mesh, or of those that the visitor comes to. */
export function visitorClientFacetCount(source: PolyfaceSource): number {
  if (source instanceof Polyface && source.facetCount !== undefined) return source.facetCount;
  const visitor = source instanceof Polyface ? source.createVisitor(0) : source;
  const known = visitor.getVisitableFacetCount?.() ?? visitor.clientPolyface()?.facetCount;
  if (known !== undefined) return known;
  let count = 0;
  scanAndReturn(visitor, () => count++);
  return count;
}

function scanAndReturn(visitor: PolyfaceVisitor, visit: () => void): void {
  const readIndex = visitor.currentReadIndex();
  visitor.reset();
  while (visitor.moveToNextFacet()) visit();
  visitor.moveToReadIndex(readIndex);
}
