import { expectDefined } from "#core/expectDefined.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { SmallSystem } from "#geometry/numerics/SmallSystem.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import type { HalfEdge } from "./HalfEdge.ts";
import type { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeGraphSearch } from "./HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { HalfEdgePositionDetail } from "./HalfEdgePositionDetail.ts";
import { InsertedVertexZOptions, isHeightReplaced } from "./InsertedVertexZOptions.ts";
import { MarkedEdgeSet } from "./MarkedEdgeSet.ts";
import { PointSearchContext } from "./PointSearchContext.ts";

/**
 * Adds points one by one to a graph of triangles, which stays one. It begins to look for each where the last one was, so
 * neighbours should follow each other. Edges that may need a flip gather in `edgeSet`, for `flipTrianglesInEdgeSet`.
 *
 * To triangulate many points at once, `createTriangulatedGraphFromPoints` is much faster.
 */
export class InsertAndRetriangulateContext {
  readonly graph: HalfEdgeGraph;
  /** Holds a mask of the graph until its `teardown`. */
  readonly edgeSet: MarkedEdgeSet;
  /** Where the last search ended. */
  readonly searcher: HalfEdgePositionDetail = HalfEdgePositionDetail.create();
  /** Points closer to each other in xy are the same. */
  readonly tolerance: number;
  private readonly searchContext: PointSearchContext;
  private readonly ray = Ray3d.createZero();

  constructor(graph: HalfEdgeGraph, tolerance: number = Geometry.smallMetricDistance) {
    this.graph = graph;
    this.edgeSet = expectDefined(
      MarkedEdgeSet.create(graph),
      "expect defined; the only caller ensures graph has free mask",
    );
    this.tolerance = tolerance;
    this.searchContext = PointSearchContext.create(tolerance);
  }

  /** Adds a point. False, with nothing changed, for one outside the triangles. */
  insertAndRetriangulate(point: XYAndZ, zOption: InsertedVertexZOptions = InsertedVertexZOptions.Ignore): boolean {
    this.moveToPoint(point);
    this.reclassifyFaceHit(point);
    const { searcher } = this;
    const { node } = searcher;
    if (!node || searcher.isExteriorTarget) return false;
    if (searcher.isVertex()) {
      this.updateZAroundVertex(node, point, zOption);
      return true;
    }
    if (searcher.isEdge()) {
      const vertex = this.graph.splitEdge(node, searcher.x, searcher.y, point.z);
      const otherSide = vertex.vertexSuccessor;
      this.retriangulateFromBaseVertex(vertex);
      this.retriangulateFromBaseVertex(otherSide);
      searcher.resetAsVertex(vertex);
      return true;
    }
    const vertex = this.graph.createEdgeXYZHalfEdge(point.x, point.y, point.z, 0, node, 0);
    this.retriangulateFromBaseVertex(vertex);
    searcher.resetAsVertex(vertex);
    return true;
  }

  /** Moves `searcher` to a point. */
  moveToPoint(point: XYAndZ): void {
    if (this.walkToPoint(point)) return;
    // Where the walk fails, all faces are asked.
    for (const face of this.graph.collectFaceLoops()) {
      if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) continue;
      if (HalfEdgeGraphSearch.pointInOrOnFaceXY(face, point.x, point.y) < 0) continue;
      this.searcher.resetAsFace(face, point);
      return;
    }
    const nearest = this.searchForNearestEdgeOrVertex(point);
    const isNear = nearest.dTag !== undefined && nearest.dTag <= this.tolerance;
    this.copyToSearcher(isNear ? nearest : HalfEdgePositionDetail.create());
  }

  private walkToPoint(point: XYAndZ): boolean {
    const { searcher, searchContext: context, ray } = this;
    const start = searcher.node ?? this.graph.allHalfEdges[0];
    if (!start) return false;
    // Flips since the last search may have moved the half-edge to another vertex.
    searcher.resetAsVertex(start);
    // A straight walk meets each edge at most once, and a vertex after each.
    const maxSteps = this.graph.countNodes() + 2;
    for (let i = 0; i < maxSteps; i++) {
      if (!context.setSearchRay(searcher, point, ray)) return true;
      const next = searcher.isVertex()
        ? context.reAimFromVertex(searcher, ray, point)
        : searcher.isEdge()
          ? context.reAimFromEdge(searcher, ray, point)
          : context.reAimFromFace(searcher, ray, point);
      this.copyToSearcher(next);
      if (next.isUnclassified()) return false;
    }
    return false;
  }

  private copyToSearcher(detail: HalfEdgePositionDetail): void {
    const { node, edgeFraction } = detail;
    if (!node) this.searcher.resetAsUnknown();
    else if (detail.isVertex()) this.searcher.resetAsVertex(node);
    else if (edgeFraction !== undefined) this.searcher.resetAtEdgeAndFraction(node, edgeFraction);
    else this.searcher.resetAsFace(node, detail, detail.isExteriorTarget);
  }

  /** Joins a vertex to all others of its face, which must see it. */
  retriangulateFromBaseVertex(centralNode: HalfEdge): void {
    const edgeCount = centralNode.countEdgesAroundFace();
    if (edgeCount < 4 || centralNode.isMaskSet(HalfEdgeMask.EXTERIOR)) return;
    this.edgeSet.addAroundFace(centralNode);
    let near = centralNode;
    let far = centralNode.faceSuccessor;
    for (let i = 3; i < edgeCount; i++) {
      far = far.faceSuccessor;
      near = this.graph.createEdgeHalfEdgeHalfEdge(near, 0, far, 0);
      far = near.faceSuccessor;
      this.edgeSet.addToSet(near);
    }
  }

  /** Looks at every vertex. `dTag` of the result is the distance in xy. */
  searchForNearestVertex(xyz: XYAndZ): HalfEdgePositionDetail {
    const position = HalfEdgePositionDetail.create();
    position.dTag = Number.MAX_VALUE;
    for (const node of this.graph.allHalfEdges) {
      const distance = node.distanceXY(xyz);
      if (distance >= position.dTag) continue;
      position.resetAsVertex(node);
      position.dTag = distance;
    }
    return position;
  }

  /** Looks at every edge. `dTag` of the result is the distance in xy. */
  searchForNearestEdgeOrVertex(xyz: XYAndZ): HalfEdgePositionDetail {
    const position = HalfEdgePositionDetail.create();
    position.dTag = Number.MAX_VALUE;
    for (const node of this.graph.allHalfEdges) {
      const end = node.faceSuccessor;
      const fraction = SmallSystem.lineSegment3dXYClosestPointUnbounded(node, end, xyz);
      if (fraction === undefined) continue;
      const vertex = fraction > 1 ? end : fraction < 0 ? node : undefined;
      const distance = Geometry.hypotenuseXY(
        xyz.x - (vertex?.x ?? node.fractionToX(fraction)),
        xyz.y - (vertex?.y ?? node.fractionToY(fraction)),
      );
      if (distance >= position.dTag) continue;
      if (vertex) position.resetAsVertex(vertex);
      else position.resetAtEdgeAndFraction(node, fraction);
      position.dTag = distance;
    }
    return position;
  }

  /** Moves a position in a face to an edge or vertex of it within the tolerance. False when there is none. */
  reclassifyFaceHit(point: XYAndZ): boolean {
    const { searcher, tolerance } = this;
    const face = searcher.node;
    if (!face || !searcher.isFace() || face.isMaskSet(HalfEdgeMask.EXTERIOR)) return false;
    const nodes = face.collectAroundFace((node) => node);
    const polygon = new GrowableXYZArray(nodes.length);
    for (const { x, y } of nodes) polygon.pushXYZ(x, y, 0);
    const closest = PolygonOps.closestPointOnBoundary(polygon, Point3d.create(point.x, point.y, 0), tolerance);
    if (closest.closestEdgeIndex < 0 || closest.a > tolerance) return false;
    const edge = nodes[closest.closestEdgeIndex];
    const vertex = closest.closestEdgeParam < 0.5 ? edge : edge.faceSuccessor;
    if (vertex.distanceXY(closest.point) <= tolerance) searcher.resetAsVertex(vertex);
    else searcher.resetAtEdgeAndFraction(edge, closest.closestEdgeParam);
    return true;
  }

  /** Gives a vertex the height of a point if the option says so. */
  updateZAroundVertex(node: HalfEdge, point: XYAndZ, zOption: InsertedVertexZOptions): void {
    if (isHeightReplaced(node.z, point.z, zOption)) node.setXYZAroundVertex(node.x, node.y, point.z);
  }
}
