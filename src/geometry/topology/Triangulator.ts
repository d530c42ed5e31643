import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { createGraphFromFacets, findTriangleMates, listNextTriangleCorners } from "./createGraphFromFacets.ts";
import { HalfEdge } from "./HalfEdge.ts";
import { HalfEdgeGraph } from "./HalfEdgeGraph.ts";
import { HalfEdgeMask } from "./HalfEdgeMask.ts";
import { InsertedVertexZOptions } from "./InsertedVertexZOptions.ts";
import {
  directCreateChainsFromCoordinates,
  directCreateFaceLoopFromCoordinates,
  forEachPoint,
  getUnwrappedLength,
  interiorEdgeSplit,
  isAlmostEqualXAndYXY,
  type LoopData,
  readPoints,
} from "./loopsFromCoordinates.ts";
import { MarkedEdgeSet } from "./MarkedEdgeSet.ts";
import { triangulateLoops } from "./triangulateLoops.ts";
import { triangulatePoints } from "./triangulatePoints.ts";
import { uncrossLoops } from "./uncrossLoops.ts";

/** The edges that flips leave alone */
const flipBarrier = HalfEdgeMask.EXTERIOR | HalfEdgeMask.PRIMARY_EDGE | HalfEdgeMask.BOUNDARY_EDGE;
const boundaryMask = HalfEdgeMask.BOUNDARY_EDGE | HalfEdgeMask.PRIMARY_EDGE;

/**
 * Turns loops of points into faces of graphs, and faces into triangles. All is judged in xy; z and `i` go along.
 *
 * For plain triangles of a polygon, `triangulateLoops` needs no graph and is many times faster.
 */
export const Triangulator = {
  // Triangulated graphs

  /** Triangulates a polygon of either orientation. `undefined` for one that crosses itself or has no area. */
  createTriangulatedGraphFromSingleLoop(data: LoopData): HalfEdgeGraph | undefined {
    const graph = new HalfEdgeGraph();
    const start = Triangulator.createFaceLoopFromCoordinates(graph, data, true, true);
    if (!start || graph.countNodes() < 6 || !Triangulator.triangulateSingleFace(graph, start)) return undefined;
    Triangulator.flipTriangles(graph);
    return graph;
  },

  /**
   * Triangulates the region inside an odd number of loops: a polygon with holes. The loops may touch each other.
   * Faces outside the region and in holes are `EXTERIOR`; the edges of the loops have `BOUNDARY_EDGE` and `PRIMARY_EDGE`.
   * Where loops cross, there is a new vertex. `undefined` for loops without area.
   */
  createTriangulatedGraphFromLoops(loops: readonly LoopData[]): HalfEdgeGraph | undefined {
    // Loops that lie on each other, or cross by less than rounding does, would be triangulated without notice.
    const isSingle = loops.length === 1;
    let { coordinates, loopStarts } = packLoops(isSingle ? loops : uncrossLoops(loops));
    let triangles = triangulateLoops(coordinates, loopStarts, 3, isSingle ? 0 : Geometry.smallMetricDistance);
    if (!triangles && isSingle) {
      ({ coordinates, loopStarts } = packLoops(uncrossLoops(loops)));
      triangles = triangulateLoops(coordinates, loopStarts, 3, Geometry.smallMetricDistance);
    }
    if (!triangles || triangles.length === 0) return undefined;
    const graph = new HalfEdgeGraph();
    const next = listNextTriangleCorners(triangles.length);
    const mates = findTriangleMates(triangles, coordinates.length / 3);
    createGraphFromFacets(
      graph,
      { coordinates, vertices: triangles, next, mates },
      HalfEdgeMask.TRIANGULATED_FACE,
      boundaryMask,
    );
    Triangulator.flipTriangles(graph);
    return graph;
  },

  /**
   * Triangulates points as seen from above, so that no point is inside the circle through the corners of a triangle. The
   * face around them is `EXTERIOR`. `undefined` when all points lie on a line.
   * @param zOption the height of a vertex that represents several points
   * @param chordTol points that are closer in xy become one vertex
   */
  createTriangulatedGraphFromPoints(
    points: LoopData,
    zOption: InsertedVertexZOptions = InsertedVertexZOptions.Ignore,
    chordTol: number = Geometry.smallMetricDistance,
  ): HalfEdgeGraph | undefined {
    const reader = readPoints(points);
    const coordinates = new Float64Array(3 * points.length);
    for (let i = 0; i < points.length; i++) {
      coordinates[3 * i] = reader.x(i);
      coordinates[3 * i + 1] = reader.y(i);
      coordinates[3 * i + 2] = reader.z(i);
    }
    const triangulation = triangulatePoints(coordinates, zOption, chordTol);
    if (!triangulation) return undefined;
    const graph = new HalfEdgeGraph();
    const { triangles: vertices, mates } = triangulation;
    const next = listNextTriangleCorners(vertices.length);
    const corners = { coordinates: triangulation.coordinates, vertices, next, mates };
    createGraphFromFacets(graph, corners, HalfEdgeMask.TRIANGULATED_FACE);
    return graph;
  },

  // Triangulating faces

  /**
   * Triangulates every counterclockwise face of more than three edges but `EXTERIOR` ones. False when one of them can't be.
   */
  triangulateAllPositiveAreaFaces(graph: HalfEdgeGraph): boolean {
    let failures = 0;
    for (const face of graph.collectFaceLoops()) {
      if (face.isMaskSet(HalfEdgeMask.EXTERIOR)) continue;
      if (face.countEdgesAroundFace() <= 3 || !(face.signedFaceArea() > 0)) continue;
      if (!Triangulator.triangulateSingleFace(graph, face)) failures++;
    }
    return failures === 0;
  },

  /** Cuts a counterclockwise face into triangles. False for one whose edges cross. */
  triangulateSingleFace(graph: HalfEdgeGraph, face: HalfEdge): boolean {
    const nodes = face.collectAroundFace((node) => node);
    const count = nodes.length;
    const coordinates = new Float64Array(2 * count);
    for (let i = 0; i < count; i++) {
      coordinates[2 * i] = nodes[i].x;
      coordinates[2 * i + 1] = nodes[i].y;
    }
    // Vertices that were merged may have moved a little over the edges beside them.
    const triangles =
      triangulateLoops(coordinates) ?? triangulateLoops(coordinates, [0], 2, Geometry.smallMetricDistance);
    if (!triangles || triangles.length === 0) return false;
    const triangleCounts = new Int32Array(count);
    for (const vertex of triangles) triangleCounts[vertex]++;
    return cutEarsInOrder(graph, nodes, triangleCounts);
  },

  /** Cuts the triangle at a corner off its face. */
  joinNeighborsOfEar(graph: HalfEdgeGraph, ear: HalfEdge): void {
    const previous = ear.facePredecessor;
    const next = ear.faceSuccessor;
    const alpha = graph.createEdgeXYZXYZ(
      previous.x,
      previous.y,
      previous.z,
      previous.i,
      next.x,
      next.y,
      next.z,
      next.i,
    );
    HalfEdge.pinch(next, alpha.edgeMate);
    HalfEdge.pinch(previous, alpha);
    ear.setMaskAroundFace(HalfEdgeMask.TRIANGULATED_FACE);
    // What is outside stays outside.
    if (ear.isMaskSet(HalfEdgeMask.EXTERIOR)) alpha.setMaskAroundEdge(HalfEdgeMask.EXTERIOR);
  },

  /** Whether the face is a triangle that was cut off before. */
  isInteriorTriangle(a: HalfEdge): boolean {
    let node = a;
    for (let i = 0; i < 3; i++) {
      if (!node.isMaskSet(HalfEdgeMask.TRIANGULATED_FACE) || node.isMaskSet(HalfEdgeMask.EXTERIOR)) return false;
      node = node.faceSuccessor;
    }
    return node === a;
  },

  /** Flips edges between the triangle just cut off and those cut off before it, and returns the node it came to. */
  doPostCutFlips(ear: HalfEdge): HalfEdge {
    let b0 = ear;
    let a0 = b0.facePredecessor;
    let b1 = a0.edgeMate;
    while (Triangulator.isInteriorTriangle(a0) && Triangulator.isInteriorTriangle(b1)) {
      if (!Triangulator.computeCircumcircleDeterminantIsStrongPositive(a0)) break;
      const a1 = b1.faceSuccessor;
      Triangulator.flipEdgeBetweenTriangles(
        a1,
        a1.faceSuccessor,
        a1.facePredecessor,
        b0,
        b0.facePredecessor,
        b0.faceSuccessor,
      );
      b0 = a0;
      a0 = b0.facePredecessor;
      b1 = a0.edgeMate;
    }
    return b0;
  },

  // Joining holes to the loop around them

  /**
   * Joins the corners of two loops by an edge, or splits a face by it, and returns the side that starts at `a`.
   * `undefined` when one corner doesn't open towards the other.
   */
  splitFace(graph: HalfEdgeGraph, a: HalfEdge, b: HalfEdge): HalfEdge | undefined {
    if (!HalfEdge.isNodeVisibleInSector(a, b) || !HalfEdge.isNodeVisibleInSector(b, a)) return undefined;
    const a2 = graph.createEdgeXYZXYZ(a.x, a.y, a.z, a.i, b.x, b.y, b.z, b.i);
    const b2 = a2.faceSuccessor;
    HalfEdge.pinch(a, a2);
    HalfEdge.pinch(b, b2);
    return a2;
  },

  /**
   * Joins holes to the loop around them, from left to right, by an edge each.
   * @param leftMostHoleLoopNode of each hole the half-edge at its smallest x, in the face between the loops; sorted in place
   * @returns `undefined` when a hole couldn't be joined; all others are
   */
  spliceLeftMostNodesOfHoles(
    graph: HalfEdgeGraph,
    outerNode: HalfEdge,
    leftMostHoleLoopNode: HalfEdge[],
  ): HalfEdge | undefined {
    leftMostHoleLoopNode.sort(Triangulator.compareX);
    let failures = 0;
    for (const hole of leftMostHoleLoopNode) if (!Triangulator.eliminateHole(graph, hole, outerNode)) failures++;
    return failures === 0 ? outerNode : undefined;
  },

  /** Joins one hole to the closest vertex that it sees to its left. */
  eliminateHole(graph: HalfEdgeGraph, hole: HalfEdge, outerNode: HalfEdge): boolean {
    const edge = findEdgeToTheLeft(hole, outerNode);
    if (!edge) return false;
    const node = findVisibleNode(hole, outerNode, edge);
    return node !== undefined && Triangulator.splitFace(graph, node, hole) !== undefined;
  },

  compareX(a: HalfEdge, b: HalfEdge): number {
    return a.x - b.x || a.y - b.y;
  },

  // Areas and corners

  /** The area of a triangle, positive for a counterclockwise one, and 0 for one that is counterclockwise but nearly flat. */
  signedTolerancedCCWTriangleArea(p: XAndY, q: XAndY, r: XAndY, relTol: number = 1.0e-12): number {
    const ux = q.x - p.x;
    const uy = q.y - p.y;
    const vx = r.x - p.x;
    const vy = r.y - p.y;
    const area = 0.5 * (ux * vy - uy * vx);
    return area >= 0 && area < relTol * (ux * ux + uy * uy + vx * vx + vy * vy) ? 0 : area;
  },

  /** The area of a triangle, positive for a clockwise one. */
  signedCWTriangleArea(a: HalfEdge, b: HalfEdge, c: HalfEdge): number {
    return 0.5 * ((b.y - a.y) * (c.x - a.x) - (b.x - a.x) * (c.y - a.y));
  },

  /** Whether `b` is within the corner of the face at `a`. */
  locallyInside(a: HalfEdge, b: HalfEdge): boolean {
    const previous = a.facePredecessor;
    const next = a.faceSuccessor;
    const clockwise = Triangulator.signedCWTriangleArea;
    return clockwise(previous, a, next) < 0
      ? clockwise(a, b, next) >= 0 && clockwise(a, previous, b) >= 0
      : clockwise(a, b, previous) < 0 || clockwise(a, next, b) < 0;
  },

  // Flips towards the Delaunay condition

  /** Turns the edge between the triangles (a, b, c) and (d, f, e), whose sides are `c` and `e`, to join `b` and `f`. */
  flipEdgeBetweenTriangles(a: HalfEdge, b: HalfEdge, c: HalfEdge, d: HalfEdge, e: HalfEdge, f: HalfEdge): void {
    HalfEdge.pinch(a, e);
    HalfEdge.pinch(c, d);
    HalfEdge.pinch(f, c);
    HalfEdge.pinch(e, b);
    e.copyDataFrom(b, true, true, false, false);
    c.copyDataFrom(f, true, true, false, false);
  },

  /**
   * Whether the edge is between two triangles and the corner beyond it lies clearly inside the circle through the corners
   * on this side.
   */
  computeCircumcircleDeterminantIsStrongPositive(nodeA: HalfEdge): boolean {
    const nodeB = nodeA.faceSuccessor;
    const nodeC = nodeB.faceSuccessor;
    const mate = nodeA.edgeMate;
    const beyond = mate.facePredecessor;
    if (nodeC.faceSuccessor !== nodeA || beyond.facePredecessor.facePredecessor !== mate) return false;
    const ax = nodeA.x - beyond.x;
    const ay = nodeA.y - beyond.y;
    const bx = nodeB.x - beyond.x;
    const by = nodeB.y - beyond.y;
    const cx = nodeC.x - beyond.x;
    const cy = nodeC.y - beyond.y;
    const aa = ax * ax + ay * ay;
    const bb = bx * bx + by * by;
    const cc = cx * cx + cy * cy;
    const determinant = aa * (bx * cy - by * cx) + bb * (cx * ay - cy * ax) + cc * (ax * by - ay * bx);
    const size =
      aa * (Math.abs(bx * cy) + Math.abs(by * cx)) +
      bb * (Math.abs(cx * ay) + Math.abs(cy * ax)) +
      cc * (Math.abs(ax * by) + Math.abs(ay * bx));
    return determinant > Geometry.smallAngleRadians * size;
  },

  /** Flips edges of the set, and those around them, until none is to be flipped. Returns the number of flips. */
  flipTrianglesInEdgeSet(graph: HalfEdgeGraph, edgeSet: MarkedEdgeSet): number {
    const maxTest = 10 * graph.countNodes();
    let flips = 0;
    let passes = 0;
    while (flips + passes <= maxTest) {
      const node = edgeSet.chooseAndRemoveAny();
      if (!node) break;
      if (node.isMaskSet(flipBarrier)) continue;
      if (!Triangulator.computeCircumcircleDeterminantIsStrongPositive(node)) {
        passes++;
        continue;
      }
      const mate = node.edgeMate;
      Triangulator.flipEdgeBetweenTriangles(
        mate.faceSuccessor,
        mate.facePredecessor,
        mate,
        node.faceSuccessor,
        node,
        node.facePredecessor,
      );
      edgeSet.addAroundFace(node);
      edgeSet.addAroundFace(mate);
      flips++;
    }
    return flips;
  },

  /** Flips edges between triangles, but none that was given as a boundary, until all meet the Delaunay condition. */
  flipTriangles(graph: HalfEdgeGraph): number {
    const edgeSet = MarkedEdgeSet.create(graph);
    if (!edgeSet) return 0;
    for (const node of graph.allHalfEdges) edgeSet.addToSet(node);
    const flips = Triangulator.flipTrianglesInEdgeSet(graph, edgeSet);
    edgeSet.teardown();
    return flips;
  },

  // Loops and chains from coordinates

  isAlmostEqualXAndYXY,
  getUnwrappedLength,
  interiorEdgeSplit,
  directCreateFaceLoopFromCoordinates,
  directCreateChainsFromCoordinates,

  /**
   * Marks a new loop and returns a half-edge of it: on the counterclockwise side if asked, or else on the side along its
   * points.
   * @param lastNode the half-edge before the one to begin with
   */
  maskAndOrientNewFaceLoop(
    _graph: HalfEdgeGraph,
    lastNode: HalfEdge | undefined,
    returnPositiveAreaLoop: boolean,
    maskForBothSides: number,
    maskForOtherSide: number,
  ): HalfEdge | undefined {
    if (!lastNode) return undefined;
    const start = lastNode.faceSuccessor;
    const area = start.signedFaceArea();
    start.setMaskAroundFace(maskForBothSides);
    start.edgeMate.setMaskAroundFace(maskForBothSides);
    const preferred = returnPositiveAreaLoop && area < 0 ? start.edgeMate : start;
    preferred.vertexSuccessor.setMaskAroundFace(maskForOtherSide);
    return preferred;
  },

  /** Adds a loop with `BOUNDARY_EDGE` and `PRIMARY_EDGE` on both sides, and `EXTERIOR` on the other side if asked. */
  createFaceLoopFromCoordinates(
    graph: HalfEdgeGraph,
    data: LoopData,
    returnPositiveAreaLoop: boolean,
    markExterior: boolean,
  ): HalfEdge | undefined {
    return Triangulator.createFaceLoopFromCoordinatesAndMasks(
      graph,
      data,
      returnPositiveAreaLoop,
      boundaryMask,
      markExterior ? HalfEdgeMask.EXTERIOR : HalfEdgeMask.NULL_MASK,
    );
  },

  createFaceLoopFromCoordinatesAndMasks(
    graph: HalfEdgeGraph,
    data: LoopData,
    returnPositiveAreaLoop: boolean,
    maskForBothSides: number,
    maskForOtherSide: number,
  ): HalfEdge | undefined {
    const lastNode = directCreateFaceLoopFromCoordinates(graph, data);
    return Triangulator.maskAndOrientNewFaceLoop(
      graph,
      lastNode,
      returnPositiveAreaLoop,
      maskForBothSides,
      maskForOtherSide,
    );
  },
};

function packLoops(loops: readonly LoopData[]): { coordinates: number[]; loopStarts: number[] } {
  const coordinates: number[] = [];
  const loopStarts: number[] = [];
  for (const loop of loops) {
    loopStarts.push(coordinates.length / 3);
    forEachPoint(loop, (x, y, z) => coordinates.push(x, y, z));
  }
  return { coordinates, loopStarts };
}

/**
 * Cuts corners off a face until it is a triangle. A corner may go when it is in one triangle only, since that one lies
 * between its neighbours.
 * @param nodes around the face
 * @param triangleCounts for each node the number of its triangles; 0 for one that repeats the node before
 */
function cutEarsInOrder(graph: HalfEdgeGraph, nodes: HalfEdge[], triangleCounts: Int32Array): boolean {
  const count = nodes.length;
  const previous = new Int32Array(count);
  const next = new Int32Array(count);
  const ears: number[] = [];
  for (let i = 0; i < count; i++) {
    previous[i] = i > 0 ? i - 1 : count - 1;
    next[i] = i + 1 < count ? i + 1 : 0;
    if (triangleCounts[i] === 1) ears.push(i);
  }
  let remaining = count;
  const cut = (ear: number) => {
    const before = previous[ear];
    const after = next[ear];
    Triangulator.joinNeighborsOfEar(graph, nodes[ear]);
    // The rest of the face has a new half-edge at the vertex before the ear.
    nodes[before] = nodes[after].facePredecessor;
    Triangulator.doPostCutFlips(nodes[ear]);
    next[before] = after;
    previous[after] = before;
    remaining--;
  };
  for (let i = 0; i < count && remaining > 3; i++) if (triangleCounts[i] === 0) cut(i);
  let last = triangleCounts.findIndex((triangleCount) => triangleCount > 0);
  while (remaining > 3) {
    const ear = ears.pop();
    if (ear === undefined) return false;
    cut(ear);
    triangleCounts[ear] = 0;
    last = next[ear];
    for (const neighbor of [previous[ear], next[ear]]) {
      if (--triangleCounts[neighbor] === 1) ears.push(neighbor);
    }
  }
  nodes[last].setMaskAroundFace(HalfEdgeMask.TRIANGULATED_FACE);
  return true;
}

/** The closest edge of the loop to the left of a hole that runs down, with the face on its right side. */
function findEdgeToTheLeft(hole: HalfEdge, outerNode: HalfEdge): HalfEdge | undefined {
  let closest = -Infinity;
  let edge: HalfEdge | undefined;
  outerNode.announceEdgesInFace((node) => {
    const next = node.faceSuccessor;
    if (!(node.y >= hole.y && hole.y >= next.y) || node.y === next.y) return;
    const x = node.x + ((hole.y - node.y) * (next.x - node.x)) / (next.y - node.y);
    if (!(x <= hole.x && x > closest)) return;
    closest = x;
    edge = node;
  });
  return edge;
}

/**
 * Returns a vertex that the hole sees, of the ends of the edge and the vertices between it and the hole: the one
 * closest in direction to the left.
 */
function findVisibleNode(hole: HalfEdge, outerNode: HalfEdge, edge: HalfEdge): HalfEdge | undefined {
  const end = edge.faceSuccessor;
  const x = edge.x + ((hole.y - edge.y) * (end.x - edge.x)) / (end.y - edge.y);
  const onEdge = { x, y: hole.y };
  const corner = edge.x < end.x ? edge : end;
  const target = corner.x <= hole.x ? corner : edge.x < end.x ? end : edge;
  let best: HalfEdge | undefined;
  let bestSlope = Infinity;
  outerNode.announceEdgesInFace((node) => {
    if (node.x > hole.x || !isInTriangle(hole, onEdge, target, node)) return;
    if (!HalfEdge.isNodeVisibleInSector(hole, node) || !HalfEdge.isNodeVisibleInSector(node, hole)) return;
    const slope = Math.abs(node.y - hole.y) / (hole.x - node.x);
    if (!(slope < bestSlope || (slope === bestSlope && best && node.x > best.x))) return;
    best = node;
    bestSlope = slope;
  });
  return best;
}

function isInTriangle(a: XAndY, b: XAndY, c: XAndY, point: XAndY): boolean {
  const ab = Geometry.crossProductXYXY(b.x - a.x, b.y - a.y, point.x - a.x, point.y - a.y);
  const bc = Geometry.crossProductXYXY(c.x - b.x, c.y - b.y, point.x - b.x, point.y - b.y);
  const ca = Geometry.crossProductXYXY(a.x - c.x, a.y - c.y, point.x - c.x, point.y - c.y);
  return (ab >= 0 && bc >= 0 && ca >= 0) || (ab <= 0 && bc <= 0 && ca <= 0);
}
