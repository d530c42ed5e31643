import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";
import type { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import { HalfEdgeGraph } from "#geometry/topology/HalfEdgeGraph.ts";
import { HalfEdgeGraphMerge } from "#geometry/topology/HalfEdgeGraphMerge.ts";
import { HalfEdgeGraphSearch } from "#geometry/topology/HalfEdgeGraphSearch.ts";
import { HalfEdgeMask } from "#geometry/topology/HalfEdgeMask.ts";
import {
  directCreateFaceLoopFromCoordinates,
  forEachPoint,
  type LoopData,
} from "#geometry/topology/loopsFromCoordinates.ts";
import { type ClassifiedFaces, classifyFaces } from "./classifyFaces.ts";
import { PlanarSubdivision } from "./PlanarSubdivision.ts";
import { RegionGroup, RegionGroupMember } from "./RegionGroup.ts";
import { RegionBinaryOpType, RegionGroupOpType } from "./RegionOpTypes.ts";

/** A region, curves, or loops of points. */
export type RegionMember = GeometryQuery | readonly LoopData[];

/** In metres: how far polylines may lie from curves that can't be merged. */
const strokeTolerance = 1e-3;

/**
 * A boolean operation of two groups of regions: add members to the groups, merge their edges in a graph, then classify its
 * faces.
 *
 * Straight edges carry the member that they belong to as their tag. When there is any other curve, all edges carry a piece
 * of a curve, whose `parent` is the member.
 */
export class RegionBooleanContext {
  readonly groupA: RegionGroup;
  readonly groupB: RegionGroup;
  /** Curves that divide faces, but bound nothing. */
  readonly extraGeometry = new RegionGroup(RegionGroupOpType.NonBounding);
  graph = new HalfEdgeGraph();

  constructor(groupTypeA: RegionGroupOpType, groupTypeB: RegionGroupOpType) {
    this.groupA = new RegionGroup(groupTypeA);
    this.groupB = new RegionGroup(groupTypeB);
  }

  /** Makes the graph of all edges, cut where they meet. */
  annotateAndMergeCurvesInGraph(mergeTolerance: number = Geometry.smallMetricDistance): void {
    const members = [this.groupA, this.groupB, this.extraGeometry].flatMap((group) => group.members);
    const isAnyCurved = !members.every(({ region }) => isStraight(region));
    if (isAnyCurved && this.mergeCurves(members, mergeTolerance)) return;
    this.graph = new HalfEdgeGraph();
    for (const member of members) for (const loop of listLoops(strokeCurves(member.region))) this.addLoop(loop, member);
    HalfEdgeGraphMerge.splitIntersectingEdges(this.graph, mergeTolerance);
    HalfEdgeGraphMerge.clusterAndMergeXYTheta(this.graph, undefined, mergeTolerance);
  }

  /**
   * Curves whose distance is about the tolerance may be sorted differently at their two ends, or lose a piece. The graph
   * isn't planar then, or has loops that don't close, and a finer tolerance mostly tells the curves apart. Returns whether
   * the graph is good.
   */
  private mergeCurves(members: readonly RegionGroupMember[], mergeTolerance: number): boolean {
    const primitives: CurvePrimitive[] = [];
    for (const member of members) {
      const first = primitives.length;
      collectCurves(member.region, primitives);
      for (let i = first; i < primitives.length; i++) primitives[i].parent = member;
    }
    return [1, 1e-2, 1e-3].some((factor) => {
      const tolerance = factor * mergeTolerance;
      const intersections = CurveCurve.allIntersectionsAmongPrimitivesXY(primitives, tolerance);
      this.graph = PlanarSubdivision.assembleHalfEdgeGraph(primitives, intersections, tolerance);
      return HalfEdgeGraphSearch.isPlanar(this.graph) && this.areLoopsClosed();
    });
  }

  /** Whether each member that bounds something has an even number of edges at each vertex. */
  private areLoopsClosed(): boolean {
    const open = new Set<RegionGroupMember>();
    for (const vertex of this.graph.collectVertexLoops()) {
      vertex.announceEdgesAroundVertex((edge) => {
        const member = findMember(edge);
        if (member && member.group !== this.extraGeometry && !open.delete(member)) open.add(member);
      });
      if (open.size > 0) return false;
    }
    return true;
  }

  private addLoop(loop: LoopData, member: RegionGroupMember): void {
    directCreateFaceLoopFromCoordinates(this.graph, loop)?.setMaskAndEdgeTagAroundFace(
      HalfEdgeMask.BOUNDARY_EDGE,
      member,
      true,
    );
  }

  /** Marks the faces that are not part of the result as `EXTERIOR`. */
  runClassificationSweep(operation: RegionBinaryOpType | SelectFace): ClassifiedFaces {
    const isSelected = typeof operation === "function" ? operation : selectors[operation];
    return classifyFaces(
      this.graph,
      (edge) => findMember(edge)?.cross(),
      () => isSelected(this.groupA.getInOut(), this.groupB.getInOut()),
    );
  }
}

/** Whether a face belongs to the result that is inside or outside each of the two operands. */
export type SelectFace = (isInA: boolean, isInB: boolean) => boolean;

const selectors: Readonly<Record<RegionBinaryOpType, SelectFace>> = {
  [RegionBinaryOpType.Union]: (a, b) => a || b,
  [RegionBinaryOpType.Parity]: (a, b) => a !== b,
  [RegionBinaryOpType.Intersection]: (a, b) => a && b,
  [RegionBinaryOpType.AMinusB]: (a, b) => a && !b,
  [RegionBinaryOpType.BMinusA]: (a, b) => b && !a,
};

function findMember({ edgeTag }: HalfEdge): RegionGroupMember | undefined {
  const owner = edgeTag instanceof CurveLocationDetail ? edgeTag.curve?.parent : edgeTag;
  return owner instanceof RegionGroupMember ? owner : undefined;
}

function isStraight(region: RegionMember): boolean {
  if (region instanceof LineString3d || region instanceof LineSegment3d) return true;
  if (region instanceof CurveCollection) return region.children.every(isStraight);
  return Array.isArray(region);
}

/** Returns the region with polylines for its curves; the same one if it has none. */
function strokeCurves(region: RegionMember): RegionMember {
  if (isStraight(region)) return region;
  const options = new StrokeOptions();
  options.chordTol = strokeTolerance;
  if (region instanceof CurveCollection) return divideLongCurves(region, options).cloneStroked(options);
  const strokes = LineString3d.create();
  if (region instanceof CurvePrimitive)
    for (const part of divideCurve(region, options)) part.emitStrokes(strokes, options);
  return strokes;
}

/** A curve, or a span of a spline, gets this many strokes at most, whatever the tolerance. */
const maxStrokes = 101;
/** A curve is halved so often at most. */
const maxHalvings = 12;

/** Returns a copy whose curves are short enough to be stroked within the tolerance. */
function divideLongCurves(curves: CurveCollection, options: StrokeOptions): CurveCollection {
  const copy = curves.cloneEmptyPeer();
  for (const child of curves.children) {
    const parts = child instanceof CurveCollection ? [divideLongCurves(child, options)] : divideCurve(child, options);
    for (const part of parts) copy.tryAddChild(part);
  }
  return copy;
}

function divideCurve(curve: CurvePrimitive, options: StrokeOptions, halvings = maxHalvings): CurvePrimitive[] {
  if (halvings === 0 || curve.computeStrokeCountForOptions(options) < maxStrokes) return [curve];
  const [first, second] = [curve.clonePartialCurve(0, 0.5), curve.clonePartialCurve(0.5, 1)];
  return first && second ? [first, second].flatMap((half) => divideCurve(half, options, halvings - 1)) : [curve];
}

/** The corners of all loops of straight curves. */
function listLoops(region: RegionMember): readonly LoopData[] {
  if (Array.isArray(region)) return region as readonly LoopData[];
  if (region instanceof Loop) {
    const points = region.children.flatMap((curve) =>
      curve instanceof LineString3d ? curve.points : [curve.startPoint(), curve.endPoint()],
    );
    return [points];
  }
  if (region instanceof CurveCollection) return region.children.flatMap(listLoops);
  // A curve on its own: there and back
  const points = region instanceof LineString3d ? region.points : [];
  if (region instanceof LineSegment3d) points.push(region.startPoint(), region.endPoint());
  return [[...points, ...points.toReversed()]];
}

function collectCurves(region: RegionMember, primitives: CurvePrimitive[]): void {
  if (region instanceof CurvePrimitive || region instanceof CurveCollection) {
    region.collectCurvePrimitives(primitives, true, true);
    return;
  }
  if (!Array.isArray(region)) return;
  for (const loop of region as readonly LoopData[]) {
    const points: Point3d[] = [];
    forEachPoint(loop, (x, y, z) => points.push(Point3d.create(x, y, z)));
    points.forEach((point, i) => {
      primitives.push(LineSegment3d.create(point, points[(i + 1) % points.length]));
    });
  }
}
