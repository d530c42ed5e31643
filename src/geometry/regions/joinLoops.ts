import { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import { UnionRegion } from "#geometry/curves/chains/UnionRegion.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { consolidateAdjacentPrimitives } from "./consolidateAdjacentPrimitives.ts";
import { extractRegions } from "./extractRegions.ts";
import { LoopEdges } from "./LoopEdges.ts";
import { RegionBooleanContext } from "./RegionBooleanContext.ts";
import { RegionBinaryOpType, RegionGroupOpType } from "./RegionOpTypes.ts";
import type { AnyRegion } from "./uniteRegions.ts";

/** Beyond it, numbers next to each other differ by more than the tolerance. Only damaged data goes there, and cuts never end. */
const largestCoordinate = 1e11;

/** Many files round coordinates to a thousandth of a millimetre: edges on each other may be a few of these apart. */
export const largestJoinTolerance = 1e-5;

/**
 * Returns the outlines of what a region covers when its loops run along each other or cross, or its parts may overlap: a door
 * that reaches down to the edge of its wall has no sill. Other regions come back as they are, and so do those that can't be cut.
 * @param localToWorld a frame in whose xy plane the region lies
 */
export function joinLoops(region: AnyRegion, localToWorld: Transform = Transform.createIdentity()): AnyRegion {
  const { low, high } = region.range();
  const tolerance = largestJoinTolerance * Math.min(low.distance(high), 1);
  const isCloseBy = [low, high].every(({ x, y, z }) => Math.abs(x) + Math.abs(y) + Math.abs(z) < largestCoordinate);
  const worldToLocal = localToWorld.inverse();
  if (!isCloseBy || !worldToLocal) return region;
  const mayOverlap = region instanceof UnionRegion && region.children.length > 1;
  if (!mayOverlap && !doEdgesMeet(region, worldToLocal, tolerance)) return region;
  const joined = uniteLoops(region.cloneTransformed(worldToLocal), tolerance);
  return joined?.tryTransformInPlace(localToWorld) ? joined : region;
}

function uniteLoops(region: GeometryQuery | undefined, tolerance: number): AnyRegion | undefined {
  if (!region) return undefined;
  const context = new RegionBooleanContext(RegionGroupOpType.Union, RegionGroupOpType.Union);
  for (const member of region instanceof UnionRegion ? region.children : [region]) context.groupA.addMember(member);
  context.annotateAndMergeCurvesInGraph(tolerance);
  const faces = context.runClassificationSweep(RegionBinaryOpType.Union);
  const joined = extractRegions(context.graph, faces, tolerance);
  if (joined) consolidateAdjacentPrimitives(joined, { consolidateLoopSeam: true });
  return joined;
}

function doEdgesMeet(region: AnyRegion, worldToLocal: Transform, tolerance: number): boolean {
  const edges = new LoopEdges();
  /** Splines and the like, for each loop that has any. */
  const others: BoxedCurve[][] = [];
  for (const loop of listLoops(region)) {
    const own = loop.children.filter((curve) => !addCurve(edges, curve, worldToLocal));
    edges.closeLoop();
    if (own.length > 0) others.push(own.map((curve) => boxCurve(curve, tolerance)));
  }
  return (
    edges.doAnyMeet(tolerance) ||
    others.some((curves) => others.some((peers) => curves !== peers && doTouch(curves, peers, tolerance)))
  );
}

function listLoops(region: AnyRegion): readonly Loop[] {
  return region instanceof Loop ? [region] : region.children.flatMap(listLoops);
}

/** Returns whether the edges show where the curve runs along others. Of a spline, only strokes are compared. */
function addCurve(edges: LoopEdges, curve: CurvePrimitive, worldToLocal: Transform): boolean {
  const point = new Point3d();
  const lineTo = (x: number, y: number, z: number) => {
    worldToLocal.multiplyXYZ(x, y, z, point);
    edges.lineTo(point.x, point.y);
  };
  if (curve instanceof LineString3d) {
    const { float64Data: xyz, float64Length: length } = curve.packedPoints;
    for (let i = 0; i < length; i += 3) lineTo(xyz[i], xyz[i + 1], xyz[i + 2]);
  } else if (curve instanceof LineSegment3d) {
    for (const { x, y, z } of [curve.point0Ref, curve.point1Ref]) lineTo(x, y, z);
  } else if (curve instanceof Arc3d) {
    const { sweep } = curve;
    const center = worldToLocal.multiplyPoint3d(curve.centerRef);
    const [u, v] = [curve.vector0, curve.vector90].map((vector) => worldToLocal.multiplyVector(vector));
    edges.arcAlong([center.x, center.y], [u.x, u.y], [v.x, v.y], sweep.startRadians, sweep.endRadians);
  } else {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes);
    addCurve(edges, strokes, worldToLocal);
    return false;
  }
  return true;
}

interface BoxedCurve {
  readonly curve: CurvePrimitive;
  readonly start: Point3d;
  /** Around all points that touch the curve. */
  readonly box: Range3d;
}

function boxCurve(curve: CurvePrimitive, tolerance: number): BoxedCurve {
  const box = curve.range();
  box.expandInPlace(tolerance);
  return { curve, start: curve.startPoint(), box };
}

/** Whether a curve begins on a curve of another loop, as where the two begin to run along each other. */
function doTouch(curves: readonly BoxedCurve[], others: readonly BoxedCurve[], tolerance: number): boolean {
  return curves.some(({ start }) =>
    others.some(
      ({ curve, box }) => box.containsPoint(start) && (curve.closestPoint(start)?.a ?? Infinity) <= tolerance,
    ),
  );
}
