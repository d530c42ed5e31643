import { ClusterableArray } from "#geometry/arrays/clustering/ClusterableArray.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "#geometry/topology/HalfEdgeGraphMerge.ts";
import { consolidateAdjacentPrimitives } from "./consolidateAdjacentPrimitives.ts";
import { SweptAreaContext } from "./SweptAreaContext.ts";

/** The piece of a curve that an edge follows. */
export interface EdgeCurve {
  readonly detail: CurveLocationDetail & { fraction1: number; point1: Point3d };
  readonly curve: CurvePrimitive;
  /** Whether the half-edge runs against the curve. */
  readonly isReversed: boolean;
}

export interface LoopInFaceOptions {
  /** The height to which the curves are moved. */
  readonly z?: number;
  /** Whether to join neighbours that continue each other. */
  readonly compress?: boolean;
  readonly closureTol?: number;
  readonly announceEdge?: (edge: HalfEdge, curve: CurvePrimitive, loop: Loop) => void;
}

export interface SignedLoops {
  readonly positiveAreaLoops: Loop[];
  readonly negativeAreaLoops: Loop[];
  readonly slivers: Loop[];
}

/**
 * Planar graphs whose edges are pieces of curves, as seen in the xy plane. Both sides of an edge have the piece as their
 * `edgeTag`, a detail with two ends, and a `sortData` that is negative on the side that runs against the curve.
 */
export const PlanarSubdivision = {
  /**
   * Cuts curves where they meet, and makes a planar graph of the pieces. Pieces that lie on each other stay, with a face
   * without area between them.
   * @param intersections what `CurveCurve.allIntersectionsAmongPrimitivesXY` finds for the curves
   */
  assembleHalfEdgeGraph(
    primitives: readonly CurvePrimitive[],
    intersections: readonly CurveLocationDetailPair[],
    mergeTolerance: number = Geometry.smallMetricDistance,
  ): HalfEdgeGraph {
    const cuts = new Map<CurvePrimitive, number[]>(primitives.map((curve) => [curve, [0, 1]]));
    const addCuts = ({ curve, fraction, fraction1 }: CurveLocationDetail) => {
      const fractions = curve && cuts.get(curve);
      fractions?.push(Geometry.clamp(fraction, 0, 1));
      if (fraction1 !== undefined) fractions?.push(Geometry.clamp(fraction1, 0, 1));
    };
    for (const { detailA, detailB } of intersections) {
      addCuts(detailA);
      addCuts(detailB);
    }
    const graph = new HalfEdgeGraph();
    for (const [curve, fractions] of cuts) addPieces(graph, curve, fractions, mergeTolerance);
    mergeCurvedEdges(graph, mergeTolerance);
    return graph;
  },

  /** Whether a piece is no longer than the tolerance, as seen in the xy plane. */
  isCurveTrivialXY(
    curve: CurvePrimitive,
    point0: Point3d,
    fraction0: number,
    point1: Point3d,
    fraction1: number,
    mergeTolerance: number = Geometry.smallMetricDistance,
  ): boolean {
    if (Geometry.isSmallRelative(fraction0 - fraction1)) return true;
    if (!(curve instanceof LineSegment3d)) {
      // Cheaper than a length, for all curves but those that come back
      if (!point0.isAlmostEqualXY(point1, mergeTolerance)) return false;
      const flat = curve.clonePartialCurve(fraction0, fraction1);
      if (flat?.tryTransformInPlace(createFlattening(0))) return flat.curveLength() <= mergeTolerance;
    }
    return point0.isAlmostEqualXY(point1, mergeTolerance);
  },

  /** Files a loop by the sign of its area, which it keeps. An area below the tolerance counts as none. */
  collectSignedLoop(loop: Loop, loops: SignedLoops, areaTol: number = 1.0e-10, isSliverFace: boolean = false): number {
    let area = 0;
    if (!isSliverFace && loop.children.length > 0) {
      const context = new SweptAreaContext(loop.children[0].startPoint());
      context.addLoop(loop);
      if (Math.abs(context.area) >= areaTol) area = context.area;
    }
    loop.computedAreaInPlanarSubdivision = area;
    if (area > 0) loops.positiveAreaLoops.push(loop);
    else if (area < 0) loops.negativeAreaLoops.push(loop);
    else loops.slivers.push(loop);
    return area;
  },

  /** `undefined` for an edge that follows no curve. */
  extractGeometryFromEdge(edge: HalfEdge): EdgeCurve | undefined {
    const { edgeTag: detail, sortData } = edge;
    if (sortData === undefined || !(detail instanceof CurveLocationDetail) || !detail.curve) return undefined;
    return detail.isInterval() ? { detail, curve: detail.curve, isReversed: sortData < 0 } : undefined;
  },

  /**
   * A new curve for the piece that the half-edge follows, in its direction.
   * @param z the height to which it is moved
   */
  createCurveInEdge(edge: HalfEdge, z?: number): CurvePrimitive | undefined {
    const geometry = PlanarSubdivision.extractGeometryFromEdge(edge);
    if (!geometry) return undefined;
    const { curve, detail, isReversed } = geometry;
    const [start, end] = isReversed ? [detail.fraction1, detail.fraction] : [detail.fraction, detail.fraction1];
    const piece = curve.clonePartialCurve(start, end);
    if (z !== undefined) piece?.tryTransformInPlace(createFlattening(z));
    return piece;
  },

  /**
   * The curves round a face as a loop; `undefined` when they don't close.
   * @param face a half-edge of it, or all half-edges in order
   */
  createLoopInFace(face: HalfEdge | readonly HalfEdge[], options: LoopInFaceOptions = {}): Loop | undefined {
    const { z, compress, closureTol = Geometry.smallMetricDistance, announceEdge } = options;
    const loop = Loop.create();
    const edges = "faceSuccessor" in face ? face.collectAroundFace((node) => node) : face;
    for (const edge of edges) {
      const curve = PlanarSubdivision.createCurveInEdge(edge, z);
      if (!curve) continue;
      announceEdge?.(edge, curve, loop);
      loop.tryAddChild(curve);
    }
    if (compress && !announceEdge) consolidateAdjacentPrimitives(loop, { consolidateLoopSeam: true });
    const start = loop.children.at(0)?.startPoint();
    const end = loop.children.at(-1)?.endPoint();
    return start && end?.isAlmostEqualXY(start, closureTol) ? loop : undefined;
  },

  /** Whether a face has no area because its two edges follow the same curve. */
  isNullFace(edge: HalfEdge): boolean {
    const other = edge.faceSuccessor;
    return other !== edge && other.faceSuccessor === edge && isSameEdge(edge, other);
  },

  /** The nearest half-edge across this one whose face has an area. `undefined` in a face without area. */
  getNonNullEdgeMate(_graph: HalfEdgeGraph, edge: HalfEdge): HalfEdge | undefined {
    if (PlanarSubdivision.isNullFace(edge)) return undefined;
    let mate = edge.edgeMate;
    while (PlanarSubdivision.isNullFace(mate)) {
      mate = mate.faceSuccessor.edgeMate;
      if (mate === edge) return undefined;
    }
    return mate;
  },
};

function createFlattening(z: number): Transform {
  return Transform.createRowValues(1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, z);
}

function addPieces(graph: HalfEdgeGraph, curve: CurvePrimitive, fractions: number[], tolerance: number): void {
  // A closed curve without any cut gets one, so that no edge comes back to its own vertex.
  const isCut = fractions.some((fraction) => fraction > 1e-9 && fraction < 1 - 1e-9);
  if (!isCut && curve.isPhysicallyClosedCurve(tolerance, true)) fractions.push(0.5);
  fractions.sort((a, b) => a - b);
  let start = 0;
  let startPoint = curve.startPoint();
  for (let i = 1; i < fractions.length; i++) {
    let end = fractions[i];
    let endPoint = curve.fractionToPoint(end);
    if (PlanarSubdivision.isCurveTrivialXY(curve, startPoint, start, endPoint, end, tolerance)) continue;
    // What is left before the end is nothing: the piece goes on to there.
    if (end < 1 && PlanarSubdivision.isCurveTrivialXY(curve, endPoint, end, curve.endPoint(), 1, tolerance)) {
      end = 1;
      endPoint = curve.endPoint();
    }
    const detail = CurveLocationDetail.createCurveEvaluatedFractionFraction(curve, start, end);
    const { x: x0, y: y0, z: z0 } = startPoint;
    const edge = graph.createEdgeXYZXYZ(x0, y0, z0, 0, endPoint.x, endPoint.y, endPoint.z, 0);
    edge.edgeTag = detail;
    edge.sortData = 1;
    edge.edgeMate.edgeTag = detail;
    edge.edgeMate.sortData = -1;
    start = end;
    startPoint = endPoint;
  }
}

/**
 * Links the edges around each vertex. Curves that touch there leave in directions that differ by less than their errors, so
 * they are compared a little farther out, equally far for all curves of the vertex. Edges on each other are given the same
 * curve meanwhile.
 */
function mergeCurvedEdges(graph: HalfEdgeGraph, tolerance: number): void {
  const nodes = graph.allHalfEdges;
  const table = new ClusterableArray(2, 0, nodes.length);
  for (const { x, y } of nodes) table.addDirect(x, y);
  let vertexCount = 0;
  let first: HalfEdge | undefined;
  for (const index of table.clusterIndicesLexical(2 * tolerance)) {
    if (ClusterableArray.isClusterTerminator(index)) {
      vertexCount++;
      first = undefined;
      continue;
    }
    const node = nodes[index];
    first ??= node;
    node.setXYZ(first);
    node.i = vertexCount;
  }
  // What is left between two places that became one vertex
  graph.yankAndDeleteEdges((node) => node.i === node.edgeMate.i && findReach(node) <= 4 * tolerance);
  /** For each vertex, how far its shortest edge reaches */
  const reaches = new Float64Array(vertexCount).fill(Number.POSITIVE_INFINITY);
  for (const node of nodes) reaches[node.i] = Math.min(reaches[node.i], findReach(node));

  const tags = nodes.map(({ edgeTag, sortData }) => ({ edgeTag, sortData }));
  const edgesByEnds = new Map<string, HalfEdge[]>();
  for (let i = 0; i < nodes.length; i += 2) {
    const node = nodes[i];
    const { edgeMate: mate } = node;
    const isUp = node.i <= mate.i;
    const key = isUp ? `${node.i} ${mate.i}` : `${mate.i} ${node.i}`;
    const others = edgesByEnds.get(key);
    const same = others?.find((other) => isSameEdge(other, node));
    if (same) {
      const isSameWay = same.i === node.i && (node.i !== mate.i || runsSameWay(same, node));
      const sign = (same.sortData ?? 1) * (isSameWay ? 1 : -1);
      node.edgeTag = mate.edgeTag = same.edgeTag;
      node.sortData = sign;
      mate.sortData = -sign;
    } else if (others) {
      others.push(node);
    } else {
      edgesByEnds.set(key, [node]);
    }
  }
  HalfEdgeGraphMerge.clusterAndMergeXYTheta(graph, (node) => findDirection(node, 0.3 * reaches[node.i]), 0);
  tags.forEach(({ edgeTag, sortData }, i) => {
    nodes[i].edgeTag = edgeTag;
    nodes[i].sortData = sortData;
  });
}

/** How far from its start an edge gets without turning back. */
function findReach(node: HalfEdge): number {
  let reach = Number.POSITIVE_INFINITY;
  const { x, y } = node;
  for (const fraction of [0.25, 0.5]) {
    const point = pointInEdge(node, fraction);
    reach = Math.min(reach, Geometry.hypotenuseXY(point.x - x, point.y - y) / fraction);
  }
  return 0.5 * reach;
}

function pointInEdge(node: HalfEdge, fraction: number): Point3d {
  const geometry = PlanarSubdivision.extractGeometryFromEdge(node);
  if (!geometry) return node.fractionToPoint3d(fraction);
  const { curve, detail, isReversed } = geometry;
  const along = isReversed ? 1 - fraction : fraction;
  return curve.fractionToPoint(Geometry.interpolate(detail.fraction, along, detail.fraction1));
}

/** The direction to where the edge is so far from its start. */
function findDirection(node: HalfEdge, distance: number): number {
  const geometry = PlanarSubdivision.extractGeometryFromEdge(node);
  const start = pointInEdge(node, 0);
  let fraction = 0.25;
  let point = pointInEdge(node, fraction);
  if (geometry && !(geometry.curve instanceof LineSegment3d)) {
    let low = 0;
    let high = 0.5;
    for (let i = 0; i < 40; i++) {
      const reached = start.distanceXY(point);
      if (Math.abs(reached - distance) <= 1e-9 * distance) break;
      if (reached < distance) low = fraction;
      else high = fraction;
      fraction *= distance / reached;
      if (!(fraction > low && fraction < high)) fraction = 0.5 * (low + high);
      point = pointInEdge(node, fraction);
    }
  }
  return Math.atan2(point.y - start.y, point.x - start.x);
}

/** Whether two edges between the same vertices lie on each other. */
function isSameEdge(edge: HalfEdge, other: HalfEdge): boolean {
  const a = PlanarSubdivision.extractGeometryFromEdge(edge);
  const b = PlanarSubdivision.extractGeometryFromEdge(other);
  if (!a || !b || (a.curve instanceof LineSegment3d && b.curve instanceof LineSegment3d)) return true;
  for (const fraction of [0.5, 0.2, 0.7]) {
    const point = pointInEdge(edge, fraction);
    const closest = b.curve.closestPointXY(point);
    if (!closest || closest.a > 4 * Geometry.smallMetricDistance) return false;
    const { fraction: f0, fraction1: f1 } = b.detail;
    if (closest.fraction < Math.min(f0, f1) - 1e-6 || closest.fraction > Math.max(f0, f1) + 1e-6) return false;
  }
  return true;
}

/** Whether two edges that come back to where they start run the same way. */
function runsSameWay(edge: HalfEdge, other: HalfEdge): boolean {
  const point = pointInEdge(edge, 0.25);
  return point.distanceXY(pointInEdge(other, 0.25)) < point.distanceXY(pointInEdge(other, 0.75));
}
