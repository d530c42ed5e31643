import { Range1dArray } from "#geometry/arrays/Range1dArray.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurveLocationDetailPair } from "#geometry/curves/CurveLocationDetailPair.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";

/**
 * A polygon in xy as its convex hull without inlets. An inlet is a polygon too: a hull without inlets of its own. So hulls
 * are taken away and added in turn.
 */
export class AlternatingCCTreeNode {
  /** The corners of the hull, counterclockwise. */
  readonly points: Point3d[] = [];
  /** The inside of the hull. */
  planes: ConvexClipPlaneSet = ConvexClipPlaneSet.createEmpty();
  /** The inlets. */
  readonly children: AlternatingCCTreeNode[] = [];
  /** The first point of the node in the whole polygon. */
  startIdx = -1;
  /** The number of the polygon's points from there on that the node represents. */
  numPoints = 0;

  /** @param points becomes counterclockwise, and loses a last point that repeats the first */
  static createHullAndInletsForPolygon(points: Point3d[], result?: AlternatingCCTreeNode): AlternatingCCTreeNode {
    const root = result ?? new AlternatingCCTreeNode();
    root.empty();
    AlternatingCCTreeBuilder.createPointsRef(points).buildHullAndInletsForPolygon(root);
    return root;
  }

  empty(): void {
    this.points.length = 0;
    this.planes = ConvexClipPlaneSet.createEmpty();
    this.children.length = 0;
    this.startIdx = -1;
    this.numPoints = 0;
  }

  /** Shares nothing with this one. */
  clone(result?: AlternatingCCTreeNode): AlternatingCCTreeNode {
    const copy = result ?? new AlternatingCCTreeNode();
    for (const point of this.points) copy.points.push(point.clone());
    copy.planes = this.planes.clone();
    for (const child of this.children) copy.children.push(child.clone());
    copy.startIdx = this.startIdx;
    copy.numPoints = this.numPoints;
    return copy;
  }
}

/** Finds hulls and inlets of one polygon. */
export class AlternatingCCTreeBuilder {
  private _points: Point3d[] = [];
  /** The hull's corners, as indices of the points, in the order of the polygon. */
  private stack: number[] = [];

  /**
   * Holds the array itself.
   * @param points becomes counterclockwise, and loses a last point that repeats the first
   */
  static createPointsRef(points: Point3d[], result?: AlternatingCCTreeBuilder): AlternatingCCTreeBuilder {
    const builder = result ?? new AlternatingCCTreeBuilder();
    if (PolygonOps.areaXY(points) < 0) points.reverse();
    if (points.length > 1 && points[0].isAlmostEqualMetric(points[points.length - 1])) points.pop();
    builder._points = points;
    builder.stack = [];
    return builder;
  }

  /** The corner at a place of the hull. Places go round, and -1 is the last one. */
  cyclicStackPoint(cyclicIndex: number): Point3d {
    return this._points[this.stack[Geometry.modulo(cyclicIndex, this.stack.length)]];
  }

  buildHullAndInletsForPolygon(root: AlternatingCCTreeNode): boolean {
    this.buildNode(root, 0, this._points.length);
    return true;
  }

  /** Stands for the polygon of some points in a row. Inlets are clockwise, and their own inlets counterclockwise. */
  private buildNode(node: AlternatingCCTreeNode, startIdx: number, numPoints: number): void {
    node.startIdx = startIdx;
    node.numPoints = numPoints;
    const corners = this.findHull(startIdx, numPoints);
    if (corners.length < 3) {
      // Nothing is inside a polygon without area.
      node.planes = ConvexClipPlaneSet.createRange3dPlanes({ low: Point3d.create(1), high: Point3d.createZero() });
      return;
    }
    this.stack = corners;
    for (let i = 0; i < corners.length; i++) {
      const [start, end] = [this.cyclicStackPoint(i - 1), this.cyclicStackPoint(i)];
      node.points.push(end.clone());
      node.planes.addPlaneToConvexSet(
        ClipPlane.createNormalAndPointXYZXYZ(start.y - end.y, end.x - start.x, 0, start.x, start.y, 0),
      );
    }
    // How far the corners are along the polygon
    const total = this._points.length;
    const steps = corners.map((index) => (index - startIdx + total) % total).sort((a, b) => a - b);
    // The whole polygon runs on from its last corner to the first one.
    if (numPoints === total) steps.push(steps[0] + total);
    for (let i = 1; i < steps.length; i++) {
      const count = steps[i] - steps[i - 1] + 1;
      if (count < 3) continue;
      const inlet = new AlternatingCCTreeNode();
      this.buildNode(inlet, (startIdx + steps[i - 1]) % total, count);
      node.children.push(inlet);
    }
    this.stack = corners;
  }

  /** The corners of the convex hull of some points in a row, counterclockwise. */
  private findHull(startIdx: number, numPoints: number): number[] {
    const points = this._points;
    const sorted = Array.from({ length: numPoints }, (_, i) => (startIdx + i) % points.length);
    sorted.sort((a, b) => Geometry.lexicalXYLessThan(points[a], points[b]) || a - b);
    const hull: number[] = [];
    const push = (index: number, first: number) => {
      while (
        hull.length - first > 1 &&
        points[hull[hull.length - 2]].crossProductToPointsXY(points[hull[hull.length - 1]], points[index]) <= 0
      ) {
        hull.pop();
      }
      hull.push(index);
    };
    for (const index of sorted) push(index, 0);
    const rightmost = hull.length - 1;
    for (let i = sorted.length - 2; i >= 0; i--) push(sorted[i], rightmost);
    hull.pop();
    return hull;
  }
}

/** Finds the parts of curves inside a polygon that is given as a tree. */
export class AlternatingCCTreeNodeCurveClipper {
  /** Appends the parts as pairs of their two ends. Nothing is appended to the outside. */
  appendSingleClipPrimitive(
    root: AlternatingCCTreeNode,
    curve: CurvePrimitive,
    insideIntervals: CurveLocationDetailPair[],
    _outsideIntervals?: CurveLocationDetailPair[],
  ): void {
    for (const { low, high } of findIntervals(root, curve)) {
      insideIntervals.push(
        CurveLocationDetailPair.createCapture(
          CurveLocationDetail.createCurveEvaluatedFraction(curve, low),
          CurveLocationDetail.createCurveEvaluatedFraction(curve, high),
        ),
      );
    }
  }

  /** Like `appendSingleClipPrimitive`, for all curves in a collection. */
  appendCurveCollectionClip(
    root: AlternatingCCTreeNode,
    curve: CurveCollection,
    insideIntervals: CurveLocationDetailPair[],
    outsideIntervals?: CurveLocationDetailPair[],
  ): void {
    for (const child of curve.children as readonly AnyCurve[]) {
      if (child instanceof CurvePrimitive) {
        this.appendSingleClipPrimitive(root, child, insideIntervals, outsideIntervals);
      } else if (child instanceof CurveCollection) {
        this.appendCurveCollectionClip(root, child, insideIntervals, outsideIntervals);
      }
    }
  }
}

/** The sorted stretches of a curve inside the hull of a node, but in none of its inlets. */
function findIntervals(node: AlternatingCCTreeNode, curve: CurvePrimitive): Range1d[] {
  let intervals: Range1d[] = [];
  curve.announceClipIntervals(node.planes, (fraction0, fraction1) => {
    intervals.push(Range1d.createXX(fraction0, fraction1));
  });
  Range1dArray.simplifySortUnion(intervals);
  for (const child of node.children) {
    if (intervals.length === 0) break;
    intervals = Range1dArray.differenceSorted(intervals, findIntervals(child, curve));
  }
  return intervals;
}
