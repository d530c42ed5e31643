import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { MultiChainCollector } from "#geometry/curves/chains/MultiChainCollector.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { createGraphFromFacets } from "#geometry/topology/createGraphFromFacets.ts";
import { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { SortableEdge, type SortableEdgeCluster } from "./IndexedEdgeMatcher.ts";
import { type IndexedPolyface, Polyface } from "./IndexedPolyface.ts";
import type { PolyfaceVisitor } from "./PolyfaceVisitor.ts";
import { createIndexedEdges, type PolyfaceSource, startVisitor } from "./polyfaceMeasures.ts";

/** Takes an edge with its ends, their indices, and the facet that it belongs to. */
export type AnnounceBoundaryEdge = (
  pointA: Point3d,
  pointB: Point3d,
  indexA: number,
  indexB: number,
  readIndex: number,
) => void;

/** What collectors of chains give: one curve, or several in a bag. */
type Chains = ReturnType<MultiChainCollector["grabResult"]>;

// Boundaries

/**
 * Announces the edges that don't have two facets in opposite directions.
 * @param includeTypical edges of one facet
 * @param includeMismatch edges of more than two facets, or of two in one direction
 * @param includeNull edges from a vertex to itself
 */
export function announceBoundaryEdges(
  source: PolyfaceSource | undefined,
  announceEdge: AnnounceBoundaryEdge,
  includeTypical: boolean = true,
  includeMismatch: boolean = true,
  includeNull: boolean = true,
): void {
  if (!source) return;
  const edges: SortableEdgeCluster[] = [];
  createIndexedEdges(source).sortAndCollectClusters(
    undefined,
    includeTypical ? edges : undefined,
    includeNull ? edges : undefined,
    includeMismatch ? edges : undefined,
  );
  if (edges.length === 0) return;
  const points = getPoints(source);
  for (const { startVertex, endVertex, facetIndex } of edges.flat()) {
    const pointA = points.getPoint3dAtCheckedPointIndex(startVertex);
    const pointB = points.getPoint3dAtCheckedPointIndex(endVertex);
    if (pointA && pointB) announceEdge(pointA, pointB, startVertex, endVertex, facetIndex);
  }
}

/** The edges of `announceBoundaryEdges`, one by one. `undefined` when there are none. */
export function boundaryEdges(
  source: PolyfaceSource | undefined,
  includeTypical: boolean = true,
  includeMismatch: boolean = true,
  includeNull: boolean = true,
): BagOfCurves | undefined {
  const bag = BagOfCurves.create();
  announceBoundaryEdges(
    source,
    (pointA, pointB) => bag.tryAddChild(LineSegment3d.createCapture(pointA, pointB)),
    includeTypical,
    includeMismatch,
    includeNull,
  );
  return bag.children.length > 0 ? bag : undefined;
}

/** The edges of `announceBoundaryEdges`, joined to chains. `undefined` when there are none. */
export function collectBoundaryEdges(
  source: PolyfaceSource,
  includeTypical: boolean = true,
  includeMismatch: boolean = true,
  includeNull: boolean = true,
): Chains {
  const collector = createChainCollector();
  announceBoundaryEdges(
    source,
    (pointA, pointB) => collector.captureCurve(LineSegment3d.createCapture(pointA, pointB)),
    includeTypical,
    includeMismatch,
    includeNull,
  );
  return collector.grabResult(true);
}

/** Announces the edges of one facet, joined to chains. */
export function announceBoundaryChainsAsLineString3d(
  source: PolyfaceSource,
  announceLoop: (points: LineString3d) => void,
): void {
  const collector = new MultiChainCollector(Geometry.smallMetricDistance);
  const capture = (pointA: Point3d, pointB: Point3d) =>
    collector.captureCurve(LineSegment3d.createCapture(pointA, pointB));
  announceBoundaryEdges(source, capture, true, false, false);
  collector.announceChainsAsLineString3d(announceLoop);
}

// Views

/**
 * Sorts facets by how they are seen: in front, from behind, and from the side.
 * @param sideAngleTolerance how far a facet seen from the side may be turned
 */
export function partitionFacetIndicesByVisibilityVector(
  source: PolyfaceSource,
  vectorToEye: Vector3d,
  sideAngleTolerance: Angle = defaultSideAngle,
): [number[], number[], number[]] {
  const partitions: [number[], number[], number[]] = [[], [], []];
  const eye = vectorToEye.normalize();
  const limit = Math.sin(Math.abs(sideAngleTolerance.radians));
  const normal = new Vector3d();
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) {
    const dot = eye && PolygonOps.unitNormal(visitor.point, normal) ? normal.dotProduct(eye) : 0;
    partitions[Math.abs(dot) <= limit ? 2 : dot > 0 ? 0 : 1].push(visitor.currentReadIndex());
  }
  return partitions;
}

/**
 * Announces the edges between a facet seen in front and one that isn't. Boundary edges are left out.
 * @param sideAngle how far a facet seen from the side may be turned
 */
export function announceSilhouetteEdges(
  source: PolyfaceSource,
  announceEdge: (pointA: Point3d, pointB: Point3d) => void,
  vectorToEye: Vector3d,
  sideAngle: Angle = Angle.createSmallAngle(),
): void {
  const front = new Set(partitionFacetIndicesByVisibilityVector(source, vectorToEye, sideAngle)[0]);
  const pairs: SortableEdgeCluster[] = [];
  createIndexedEdges(source).sortAndCollectClusters(pairs);
  const points = getPoints(source);
  for (const pair of pairs) {
    if (!Array.isArray(pair) || front.has(pair[0].facetIndex) === front.has(pair[1].facetIndex)) continue;
    const pointA = points.getPoint3dAtCheckedPointIndex(pair[0].startVertex);
    const pointB = points.getPoint3dAtCheckedPointIndex(pair[0].endVertex);
    if (pointA && pointB) announceEdge(pointA, pointB);
  }
}

/** The edges of `announceSilhouetteEdges`, joined to chains. `undefined` when there are none. */
export function collectSilhouetteEdges(source: PolyfaceSource, vectorToEye: Vector3d, sideAngle?: Angle): Chains {
  const collector = createChainCollector();
  const capture = (pointA: Point3d, pointB: Point3d) =>
    collector.captureCurve(LineSegment3d.createCapture(pointA, pointB));
  announceSilhouetteEdges(source, capture, vectorToEye, sideAngle);
  return collector.grabResult(true);
}

/**
 * The edges around the facets that are seen in one way. `undefined` when there are none.
 * @param visibilitySelect 0 for those in front, 1 for those from behind, 2 for those from the side
 */
export function boundaryOfVisibleSubset(
  source: PolyfaceSource,
  visibilitySelect: 0 | 1 | 2,
  vectorToEye: Vector3d,
  sideAngleTolerance: Angle = defaultSideAngle,
): BagOfCurves | undefined {
  const visitor = source instanceof Polyface ? source.createVisitor(0) : source;
  if (!visitor.createSubsetVisitor) return undefined;
  const facets = partitionFacetIndicesByVisibilityVector(visitor, vectorToEye, sideAngleTolerance)[visibilitySelect];
  if (facets.length === 0) return undefined;
  return boundaryEdges(visitor.createSubsetVisitor(facets, 1), true, false, false);
}

// Visibility of edges

export function setSingleEdgeVisibility(
  mesh: IndexedPolyface,
  facetIndex: number,
  vertexIndex: number,
  value: boolean,
): void {
  if (!mesh.isValidFacetIndex(facetIndex)) return;
  const { pointIndex, edgeVisible } = mesh.data;
  for (let i = mesh.facetIndex0(facetIndex); i < mesh.facetIndex1(facetIndex); i++) {
    if (pointIndex[i] === vertexIndex) edgeVisible[i] = value;
  }
}

/** Whether the edge of a facet that starts at a vertex is drawn; `undefined` for a vertex that isn't on the facet. */
export function getSingleEdgeVisibility(
  mesh: IndexedPolyface,
  facetIndex: number,
  vertexIndex: number,
): boolean | undefined {
  if (!mesh.isValidFacetIndex(facetIndex)) return undefined;
  const { pointIndex, edgeVisible } = mesh.data;
  for (let i = mesh.facetIndex0(facetIndex); i < mesh.facetIndex1(facetIndex); i++) {
    if (pointIndex[i] === vertexIndex) return edgeVisible[i];
  }
  return undefined;
}

export function setEdgeVisibility(
  mesh: IndexedPolyface,
  clusters: readonly (SortableEdgeCluster | unknown)[],
  value: boolean,
): void {
  for (const edge of clusters.flat()) {
    if (edge instanceof SortableEdge) setSingleEdgeVisibility(mesh, edge.facetIndex, edge.startVertex, value);
  }
}

// Other forms

/** `undefined` for an unknown facet and one without area. */
export function computeFacetUnitNormal(
  visitor: PolyfaceVisitor,
  facetIndex: number,
  result?: Vector3d,
): Vector3d | undefined {
  const normal = result ?? new Vector3d();
  return visitor.moveToReadIndex(facetIndex) && PolygonOps.unitNormal(visitor.point, normal) ? normal : undefined;
}

/** A closed loop for each facet. */
export function indexedPolyfaceToLoops(polyface: Polyface): BagOfCurves {
  const bag = BagOfCurves.create();
  const visitor = polyface.createVisitor(1);
  while (visitor.moveToNextFacet()) {
    bag.tryAddChild(Loop.create(LineString3d.createCapture(visitor.point.clone())));
  }
  return bag;
}

/** A graph with a face for each facet, and the indices of points as `i`. What lies around the facets is `EXTERIOR`. */
export function convertToHalfEdgeGraph(mesh: IndexedPolyface): HalfEdgeGraph {
  const { point, pointIndex } = mesh.data;
  const next = new Int32Array(pointIndex.length);
  for (let facet = 0; facet < mesh.facetCount; facet++) {
    const start = mesh.facetIndex0(facet);
    const end = mesh.facetIndex1(facet);
    for (let i = start; i < end; i++) next[i] = i + 1 < end ? i + 1 : start;
  }
  const graph = new HalfEdgeGraph();
  createGraphFromFacets(graph, {
    coordinates: point.float64Data,
    vertices: pointIndex,
    next,
    mates: createIndexedEdges(mesh).findMates(),
  });
  return graph;
}

const defaultSideAngle = Angle.createDegrees(0.001);

function createChainCollector(): MultiChainCollector {
  return new MultiChainCollector(Geometry.smallMetricDistance, Geometry.smallMetricDistance);
}

/** The points that the indices of the source name. */
function getPoints(source: PolyfaceSource): GrowableXYZArray {
  const mesh = source instanceof Polyface ? source : source.clientPolyface();
  if (mesh) return mesh.data.point;
  const points = new GrowableXYZArray();
  const visitor = startVisitor(source, 0);
  while (visitor.moveToNextFacet()) {
    for (let i = 0; i < visitor.pointCount; i++) {
      const index = visitor.clientPointIndex(i);
      if (index >= points.length) points.resize(index + 1, true);
      points.transferFromGrowableXYZArray(index, visitor.point, i);
    }
  }
  return points;
}
