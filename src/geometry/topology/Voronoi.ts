import { Dictionary } from "#core/collections/Dictionary.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point2d, Vector2d } from "#geometry/foundation/Point2d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range2d } from "#geometry/foundation/Range2d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import { Ray2d } from "#geometry/planes/Ray2d.ts";
import { PolylineOps } from "#geometry/polygons/PolylineOps.ts";
import { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "./HalfEdgeGraphMerge.ts";
import { HalfEdgeGraphOps } from "./HalfEdgeGraphOps.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { Triangulator } from "./Triangulator.ts";
import { VoronoiBoundary } from "./VoronoiBoundary.ts";

/** Points, each with the index of the curve that it represents. */
export type PointToIndex = Dictionary<Point3d, number>;

/** A curve next to a joint, with its index and its stroke point closest to the joint. */
export interface JointStroke {
  readonly cp: CurvePrimitive;
  readonly pt: Point3d;
  readonly i: number;
}

/** The part of the plane that is closer to one curve than to the others. */
export interface VoronoiSuperFace {
  readonly curveIndex: number;
  /** The half-edges around it, with the part to their left. */
  readonly edges: HalfEdge[];
}

/**
 * Divides a rectangle among points in xy: each gets the cell that is closer to it than to all others. For curves, the cells
 * of the points along each curve together make its part, a super face.
 */
export class Voronoi {
  /**
   * The cells are the faces that aren't `EXTERIOR`. The `faceTag` of their half-edges is the place of the point in
   * `allHalfEdges` of the input graph.
   */
  readonly voronoiGraph: HalfEdgeGraph = new HalfEdgeGraph();
  /** The triangulated points, or the chain of points on a line. */
  readonly inputGraph: HalfEdgeGraph;
  private readonly inputGraphRange: Range2d;
  private readonly idToIndexMap: Map<number, number>;
  private readonly circumcenterMap = new Map<number, Point3d>();
  private readonly circumcenterRange = Range2d.createNull();
  private readonly inputGraphIsTriangulation: boolean;
  private readonly isColinear: boolean;
  private isCurveBased = false;
  private superFaceMask: number = HalfEdgeMask.NULL_MASK;

  private constructor(inputGraph: HalfEdgeGraph, isColinear: boolean = false) {
    this.inputGraph = inputGraph;
    this.isColinear = isColinear;
    this.inputGraphRange = HalfEdgeGraphOps.graphRangeXY(inputGraph);
    this.idToIndexMap = inputGraph.constructIdToVertexIndexMap();
    this.inputGraphIsTriangulation = !isColinear && this.populateCircumcenters(this.circumcenterMap);
  }

  get isValid(): boolean {
    return this.isColinear || this.inputGraphIsTriangulation;
  }

  // Making diagrams

  /**
   * The cells of points. `undefined` for fewer than two different ones.
   * @param distanceTol points closer to each other are one
   * @param boundingBox what the cells must cover, besides the points
   */
  static createFromPoints(
    points: readonly XAndY[],
    distanceTol: number = Geometry.smallMetricDistance,
    boundingBox?: Range2d,
  ): Voronoi | undefined {
    const pointToIndex = createPointMap();
    points.forEach(({ x, y }, i) => {
      pointToIndex.insert(Point3d.create(x, y), i);
    });
    return Voronoi.createFromPointMap(pointToIndex, distanceTol, boundingBox);
  }

  /**
   * The parts of curves that follow each other, to be had from `collectVoronoiSuperFaces`. `undefined` when there is less
   * than one.
   * @param strokeOptions how close the points along the curves are, and so how smooth the edges between parts
   */
  static createFromCurveChain(
    curves: readonly CurvePrimitive[],
    strokeOptions?: StrokeOptions,
    distanceTol: number = Geometry.smallMetricDistance,
    boundingBox?: Range2d,
  ): Voronoi | undefined {
    const pointToIndex = createPointMap();
    const strokes = curves.map((cp, i) => ({
      cp,
      i,
      ...Voronoi.pushInteriorStrokePoints(pointToIndex, cp, i, strokeOptions),
    }));
    for (const [i, next] of strokes.entries()) {
      const previous = strokes[i > 0 ? i - 1 : strokes.length - 1];
      if (previous === next || !previous.cp.endPoint().isAlmostEqualXY(next.cp.startPoint(), distanceTol)) continue;
      const before = { cp: previous.cp, pt: previous.p1, i: previous.i };
      const after = { cp: next.cp, pt: next.p0, i: next.i };
      Voronoi.pushSymmetricPointPairAtJoint(pointToIndex, before, after, distanceTol);
    }
    const voronoi = Voronoi.createFromPointMap(pointToIndex, distanceTol, boundingBox);
    if (voronoi) voronoi.isCurveBased = true;
    return voronoi;
  }

  private static createFromPointMap(
    pointToIndex: PointToIndex,
    distanceTol: number,
    boundingBox?: Range2d,
  ): Voronoi | undefined {
    const input = Voronoi.createGraphFromPointsWithIndices(pointToIndex, distanceTol);
    if (!input) return undefined;
    return input.isTriangulation
      ? Voronoi.createFromDelaunayGraph(input.graph, distanceTol, boundingBox)
      : Voronoi.createFromColinearGraph(input.graph, distanceTol, boundingBox);
  }

  /** The cells of the vertices of a Delaunay triangulation. `undefined` when a face inside isn't a triangle. */
  static createFromDelaunayGraph(
    graph: HalfEdgeGraph,
    distanceTol: number = Geometry.smallMetricDistance,
    boundingBox?: Range2d,
  ): Voronoi | undefined {
    const voronoi = new Voronoi(graph);
    if (!voronoi.isValid) return undefined;
    const inner = boundingBox ? voronoi.inputGraphRange.union(boundingBox) : voronoi.inputGraphRange;
    const box = new VoronoiBoundary(inner, voronoi.circumcenterRange);
    graph.announceEdges((_, node) => {
      const mate = node.edgeMate;
      if (node.isMaskSet(HalfEdgeMask.EXTERIOR)) voronoi.addVoronoiEdgeForDelaunayBoundaryEdge(mate, box);
      else if (mate.isMaskSet(HalfEdgeMask.EXTERIOR)) voronoi.addVoronoiEdgeForDelaunayBoundaryEdge(node, box);
      else voronoi.addVoronoiEdgeForDelaunayInteriorEdge(node);
      return true;
    });
    voronoi.finish(box, distanceTol);
    return voronoi;
  }

  /** The cells of points on a line: stripes across it. */
  static createFromColinearGraph(
    colinearGraph: HalfEdgeGraph,
    distanceTol: number = Geometry.smallMetricDistance,
    boundingBox?: Range2d,
  ): Voronoi | undefined {
    const voronoi = new Voronoi(colinearGraph, true);
    if (!voronoi.isValid) return undefined;
    const box = new VoronoiBoundary(voronoi.inputGraphRange, boundingBox);
    let isComplete = true;
    colinearGraph.announceEdges((_, node) => {
      const bisector = Voronoi.getEdgeBisector(node, box);
      if (bisector) voronoi.addVoronoiEdge(bisector.point0Ref, bisector.point1Ref, node, node.edgeMate);
      else isComplete = false;
      return isComplete;
    });
    if (!isComplete) return undefined;
    voronoi.finish(box, distanceTol);
    return voronoi;
  }

  private finish(box: VoronoiBoundary, distanceTol: number): void {
    box.addEdgesToGraph(this.voronoiGraph);
    HalfEdgeGraphMerge.splitIntersectingEdges(this.voronoiGraph, distanceTol);
    HalfEdgeGraphMerge.clusterAndMergeXYTheta(this.voronoiGraph, undefined, distanceTol);
    this.populateMasksAndFaceTags();
  }

  // The centres of triangles

  /** False, with an empty map, when a face inside isn't a triangle. */
  populateCircumcenters(circumcenterMap: Map<number, Point3d>): boolean {
    circumcenterMap.clear();
    let isTriangulation = true;
    this.inputGraph.announceFaceLoops((_, seed) => {
      if (seed.isMaskSet(HalfEdgeMask.EXTERIOR)) return true;
      const id = getTriangleId(seed);
      if (id < 0) {
        isTriangulation = false;
        return false;
      }
      const center = findCircumcenter(seed, seed.faceSuccessor, seed.facePredecessor);
      if (!center) return true;
      circumcenterMap.set(id, center);
      this.circumcenterRange.extendPoint(center);
      return true;
    });
    if (!isTriangulation) circumcenterMap.clear();
    return isTriangulation;
  }

  // Edges

  /** Adds an edge, with the cell of one vertex to its left and that of another to its right. */
  private addVoronoiEdge(start: XAndY, end: XAndY, left: HalfEdge, right: HalfEdge): void {
    this.voronoiGraph.addEdgeXY(
      start.x,
      start.y,
      end.x,
      end.y,
      undefined,
      undefined,
      this.idToIndexMap.get(left.id),
      this.idToIndexMap.get(right.id),
    );
  }

  private addVoronoiEdgeForDelaunayInteriorEdge(edge: HalfEdge): void {
    const left = this.circumcenterMap.get(getTriangleId(edge));
    const right = this.circumcenterMap.get(getTriangleId(edge.edgeMate));
    if (left && right) this.addVoronoiEdge(left, right, edge.edgeMate, edge);
  }

  /** Adds the edge that leads from a triangle over its side on the hull. False when the face isn't a triangle. */
  addVoronoiEdgeForDelaunayBoundaryEdge(edge: HalfEdge, box: VoronoiBoundary): boolean {
    const id = getTriangleId(edge);
    if (id < 0) return false;
    const center = this.circumcenterMap.get(id);
    if (!center) return true;
    const end = edge.faceSuccessor;
    const ray = createRay(center.x, center.y, end.y - edge.y, edge.x - end.x);
    const exit = box.intersect(ray)?.at(-1);
    if (exit !== undefined && exit > 0) this.addVoronoiEdge(center, ray.fractionToPoint(exit), edge.edgeMate, edge);
    return true;
  }

  /** The line halfway between the ends of an edge, to its left first, as far as the boundary. */
  static getEdgeBisector(edge: HalfEdge, box: VoronoiBoundary): LineSegment3d | undefined {
    const end = edge.faceSuccessor;
    const ray = createRay(0.5 * (edge.x + end.x), 0.5 * (edge.y + end.y), edge.y - end.y, end.x - edge.x);
    const [low, high] = box.intersect(ray) ?? [];
    if (high === undefined || !(low < 0 && high > 0)) return undefined;
    const [start, stop] = [ray.fractionToPoint(low), ray.fractionToPoint(high)];
    return LineSegment3d.createXYXY(start.x, start.y, stop.x, stop.y);
  }

  /** Tells every half-edge of a cell its vertex, and marks what is around all cells. */
  populateMasksAndFaceTags(): void {
    for (const face of this.voronoiGraph.collectFaceLoops()) {
      const tag = face.collectAroundFace((node) => node.faceTag).find((faceTag) => faceTag !== undefined);
      face.announceEdgesInFace((node) => {
        node.faceTag = tag;
        if (tag !== undefined) return;
        node.setMask(HalfEdgeMask.EXTERIOR);
        node.setMaskAroundEdge(HalfEdgeMask.BOUNDARY_EDGE);
      });
    }
  }

  // The input of points

  /** A chain of edges through points on a line, in their order. Its edge tags are the indices of the points. */
  static createColinearXYGraph(points: readonly XAndY[] | PointToIndex): HalfEdgeGraph {
    const graph = new HalfEdgeGraph();
    const list =
      points instanceof Dictionary
        ? Array.from(points, ({ key, value }) => ({ point: key, index: value }))
        : points.map((point) => ({ point, index: 0 }));
    let last: HalfEdge | undefined;
    for (let i = 1; i < list.length; i++) {
      const [{ point: start, index: startIndex }, { point: end, index: endIndex }] = [list[i - 1], list[i]];
      const edge = graph.addEdgeXY(start.x, start.y, end.x, end.y, startIndex, endIndex);
      if (last) HalfEdge.pinch(edge, last);
      last = edge.faceSuccessor;
    }
    graph.setMask(HalfEdgeMask.EXTERIOR | HalfEdgeMask.BOUNDARY_EDGE);
    return graph;
  }

  /** The triangulated points, or their chain when they are on a line. The edge tags are the indices of the points. */
  static createGraphFromPointsWithIndices(
    pointToIndex: PointToIndex,
    distanceTol: number,
  ): { graph: HalfEdgeGraph; isTriangulation: boolean } | undefined {
    if (pointToIndex.size < 2) return undefined;
    const points = Array.from(pointToIndex, ({ key }) => key);
    if (PolylineOps.isColinear(points, distanceTol, true)) {
      return { graph: Voronoi.createColinearXYGraph(pointToIndex), isTriangulation: false };
    }
    const graph = Triangulator.createTriangulatedGraphFromPoints(points, undefined, 0.1 * distanceTol);
    if (!graph) return undefined;
    for (const node of graph.allHalfEdges) node.edgeTag = pointToIndex.get(node.getPoint3d());
    return { graph, isTriangulation: true };
  }

  // The input of curves

  /** Adds the points of a stroked curve without its ends, and returns the first and the last of them. */
  static pushInteriorStrokePoints(
    pointToIndex: PointToIndex,
    curve: CurvePrimitive,
    index: number,
    strokeOptions?: StrokeOptions,
  ): { p0: Point3d; p1: Point3d } {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, strokeOptions);
    const points = strokes.points.slice(1, -1).map(({ x, y }) => Point3d.create(x, y));
    for (const point of points) pointToIndex.insert(point, index);
    if (points.length > 0) return { p0: points[0], p1: points[points.length - 1] };
    const middle = curve.fractionToPoint(0.5);
    return { p0: middle, p1: middle };
  }

  /** Where a curve meets a circle in xy, closest to the start or the end of the curve. */
  static computeCircleIntersection(
    circle: Arc3d,
    curve: CurvePrimitive,
    atCurveStart: boolean,
    distanceTol: number = Geometry.smallMetricDistance,
  ): Point3d | undefined {
    let closest: CurveLocationDetail | undefined;
    for (const { detailB } of CurveCurve.intersectionProjectedXYPairs(
      undefined,
      circle,
      false,
      curve,
      false,
      distanceTol,
    )) {
      if (!closest || detailB.fraction < closest.fraction === atCurveStart) closest = detailB;
    }
    return closest?.point;
  }

  /**
   * Adds a point on each of two curves, at one distance from their joint, so that the edge between their parts begins there.
   * False, with nothing added, when a curve doesn't get so far.
   */
  static pushSymmetricPointPairAtJoint(
    pointToIndex: PointToIndex,
    prevStroke: JointStroke,
    nextStroke: JointStroke,
    distanceTol: number = Geometry.smallMetricDistance,
  ): boolean {
    const joint = nextStroke.cp.startPoint();
    const radius = 0.5 * Math.min(joint.distanceXY(prevStroke.pt), joint.distanceXY(nextStroke.pt));
    const circle = Arc3d.createXY(joint, radius);
    const before = Voronoi.computeCircleIntersection(circle, prevStroke.cp, false, distanceTol);
    const after = Voronoi.computeCircleIntersection(circle, nextStroke.cp, true, distanceTol);
    if (!before || !after) return false;
    pointToIndex.set(Point3d.create(before.x, before.y), prevStroke.i);
    pointToIndex.set(Point3d.create(after.x, after.y), nextStroke.i);
    return true;
  }

  // The parts of curves

  private getCurveIndex(edge: HalfEdge): number | undefined {
    const { faceTag } = edge;
    const index = typeof faceTag === "number" ? this.inputGraph.allHalfEdges[faceTag]?.edgeTag : undefined;
    return typeof index === "number" ? index : undefined;
  }

  /** Whether the half-edge is on the boundary of a curve's part: of that curve, if one is given. */
  isEdgeInVoronoiSuperFace(edge: HalfEdge, curveIndex?: number): boolean {
    const index = this.isCurveBased ? this.getCurveIndex(edge) : undefined;
    if (index === undefined || (curveIndex !== undefined && index !== curveIndex)) return false;
    if (edge.edgeMate.isMaskSet(HalfEdgeMask.EXTERIOR)) return true;
    const otherIndex = this.getCurveIndex(edge.edgeMate);
    return otherIndex !== undefined && otherIndex !== index;
  }

  /** A half-edge of a part that wasn't collected yet. */
  findNextVoronoiSuperFaceStart(): HalfEdge | undefined {
    const visited = HalfEdgeMask.EXTERIOR | this.superFaceMask;
    return this.voronoiGraph.allHalfEdges.find(
      (node) => !node.isMaskSet(visited) && this.isEdgeInVoronoiSuperFace(node),
    );
  }

  /** The half-edges around the part that the seed belongs to. `undefined` when they don't close. */
  collectVoronoiSuperFace(seed: HalfEdge): HalfEdge[] | undefined {
    const curveIndex = this.getCurveIndex(seed);
    if (!this.isCurveBased || curveIndex === undefined) return undefined;
    const edges: HalfEdge[] = [];
    const isClosed = seed.announceEdgesInSuperFace(
      (node) => !this.isEdgeInVoronoiSuperFace(node, curveIndex),
      (node) => {
        edges.push(node);
        node.setMask(this.superFaceMask);
      },
    );
    return isClosed && edges.length > 2 ? edges : undefined;
  }

  /** The parts of all curves. One curve may have several, where another one comes between. */
  collectVoronoiSuperFaces(): VoronoiSuperFace[] {
    const faces: VoronoiSuperFace[] = [];
    this.superFaceMask = this.voronoiGraph.grabMask(true);
    for (let seed = this.findNextVoronoiSuperFaceStart(); seed; seed = this.findNextVoronoiSuperFaceStart()) {
      const curveIndex = this.getCurveIndex(seed);
      const edges = this.collectVoronoiSuperFace(seed);
      if (edges && curveIndex !== undefined) faces.push({ curveIndex, edges });
      // Also when the walk failed, or the search would find it for ever.
      seed.setMask(this.superFaceMask);
    }
    this.voronoiGraph.dropMask(this.superFaceMask);
    this.superFaceMask = HalfEdgeMask.NULL_MASK;
    return faces;
  }
}

/** Points on a line come out of it in their order along that. */
function createPointMap(): PointToIndex {
  return new Dictionary<Point3d, number>(Geometry.lexicalXYLessThan);
}

/** The smallest id in a triangle inside a graph; -1 for any other face. */
function getTriangleId(node: HalfEdge): number {
  const next = node.faceSuccessor;
  const last = node.facePredecessor;
  if (next.faceSuccessor !== last || next === last || node.isMaskSet(HalfEdgeMask.EXTERIOR)) return -1;
  return Math.min(node.id, next.id, last.id);
}

function findCircumcenter(a: XAndY, b: XAndY, c: XAndY): Point3d | undefined {
  const ux = b.x - a.x;
  const uy = b.y - a.y;
  const vx = c.x - a.x;
  const vy = c.y - a.y;
  const uu = ux * ux + uy * uy;
  const vv = vx * vx + vy * vy;
  const cross = 2 * (ux * vy - uy * vx);
  if (!(Math.abs(cross) > Geometry.smallFraction * Math.sqrt(uu * vv))) return undefined;
  return Point3d.create(a.x + (vy * uu - uy * vv) / cross, a.y + (ux * vv - vx * uu) / cross);
}

function createRay(x: number, y: number, u: number, v: number): Ray2d {
  return Ray2d.createOriginAndDirectionCapture(Point2d.create(x, y), Vector2d.create(u, v));
}
