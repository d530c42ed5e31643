import { HitGeomType } from "#common/rpc/model/SnapRequestProps.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Loop } from "#geometry/curves/chains/Loop.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { listEdges, untangleLoops } from "#geometry/solids/alignLoops.ts";
import { Box } from "#geometry/solids/Box.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { listRuledParts } from "#geometry/solids/listRuledParts.ts";
import { RotationalSweep } from "#geometry/solids/RotationalSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
import { SweepContour } from "#geometry/solids/SweepContour.ts";
import { measureRegion } from "./measureRegion.ts";

/** A curve that tools can snap to. Line strings come as their segments. */
export interface SnapCurve {
  readonly curve: CurvePrimitive;
  /** The line string or the path that it is a part of. */
  readonly whole: readonly CurvePrimitive[];
  /** What it bounds; absent for curves that stand alone. */
  readonly parentGeomType?: HitGeomType;
  /** Finds the centroid of the region that it bounds. */
  readonly findRegionCenter?: () => Point3d;
}

/** Whether an edge comes near the place where a snap is looked for. */
export type EdgeFilter = (start: XYAndZ, end: XYAndZ) => boolean;

/**
 * The curves of a piece of geometry: itself, the boundary of a region, or the edges of a body.
 * @param isNear asked for each edge of a mesh, which may have very many
 */
export function listSnapCurves(geometry: GeometryQuery, isNear: EdgeFilter): SnapCurve[] {
  if (geometry instanceof CurvePrimitive) return listSegments([geometry]);
  if (geometry instanceof CurveCollection) return listCollection(geometry);
  if (geometry instanceof IndexedPolyface) return listMeshEdges(geometry, isNear);
  return geometry instanceof SolidPrimitive ? listSolidEdges(geometry) : [];
}

function listCollection(curves: CurveCollection): SnapCurve[] {
  let center: Point3d | undefined;
  const context = curves.isAnyRegion() && {
    parentGeomType: HitGeomType.Surface,
    findRegionCenter: () => {
      center ??= measureRegion(curves)?.centroid ?? curves.range().center;
      return center;
    },
  };
  const outlines = SweepContour.createForLinearSweep(curves)?.outlines ?? curves;
  return listSegments(outlines.collectCurvePrimitives()).map((curve) => ({ ...curve, ...context }));
}

function listSegments(whole: readonly CurvePrimitive[]): SnapCurve[] {
  return whole.flatMap((curve) => {
    if (!(curve instanceof LineString3d)) return [{ curve, whole }];
    const segments: SnapCurve[] = [];
    for (let i = 0; i + 1 < curve.numPoints(); i++) {
      const segment = curve.getIndexedSegment(i);
      if (segment) segments.push({ curve: segment, whole });
    }
    return segments;
  });
}

/** The sections of a body, and the edges between them where these have corners. */
function listSolidEdges(solid: SolidPrimitive): SnapCurve[] {
  const sections = listSections(solid);
  const edges = sections.flatMap(listSegments).filter(({ curve }) => curve.curveLength() > 1e-9);
  const hasStraightSides = solid instanceof LinearSweep || solid instanceof Box || solid instanceof RuledSweep;
  const corners = hasStraightSides ? sections.map(listCorners) : [];
  for (const [i, from] of corners.slice(0, -1).entries()) {
    const to = corners[i + 1];
    if (from.length !== to.length) continue;
    for (const [k, point] of from.entries()) {
      const edge = LineSegment3d.create(point, to[k]);
      edges.push({ curve: edge, whole: [edge] });
    }
  }
  return edges.map((edge) => ({ ...edge, parentGeomType: HitGeomType.Surface }));
}

/** Returns the curves of sections of a body that follow each other, in an order in which they correspond. */
function listSections(solid: SolidPrimitive): readonly (readonly CurvePrimitive[])[] {
  if (solid instanceof RuledSweep) return listRuledSections(solid);
  if (!(solid instanceof LinearSweep || solid instanceof RotationalSweep))
    return [0, 1].map((v) => solid.constantVSection(v)?.collectCurvePrimitives() ?? []);
  const { outlines } = solid.getSweepContourRef();
  const toEnd =
    solid instanceof LinearSweep
      ? Transform.createTranslation(solid.cloneSweepVector())
      : solid.getFractionalRotationTransform(1);
  const curves = outlines.collectCurvePrimitives();
  return [curves, curves.map((curve) => curve.cloneTransformed(toEnd) as CurvePrimitive)];
}

function listRuledSections(solid: RuledSweep): readonly (readonly CurvePrimitive[])[] {
  const contours = solid.getSweepContoursRef();
  const loops = listRuledParts(contours).flatMap((part) =>
    part[0].map((chain, i) => {
      const curves = part.map((chains) => chains[i].children);
      const turned = chain instanceof Loop ? untangleLoops(curves) : curves;
      const countEdges = (list: readonly CurvePrimitive[]) => list.flatMap(listEdges).length;
      const isCut = turned.some((list, section) => countEdges(list) > countEdges(curves[section]));
      return isCut ? curves : turned;
    }),
  );
  return contours.map((_, section) => loops.flatMap((sections) => sections[section]));
}

/** Where pieces of a closed outline meet. */
function listCorners(curves: readonly CurvePrimitive[]): Point3d[] {
  return curves.flatMap((curve) => {
    if (curve instanceof LineString3d) return curve.points.slice(0, -1);
    return curve instanceof Arc3d && curve.sweep.isFullCircle ? [] : [curve.startPoint()];
  });
}

function listMeshEdges(mesh: IndexedPolyface, isNear: EdgeFilter): SnapCurve[] {
  const edges: SnapCurve[] = [];
  const { data } = mesh;
  const { pointIndexToRead: pointIndex, edgeVisibleToRead: edgeVisible } = data;
  const [start, end] = [Point3d.create(), Point3d.create()];
  for (let facet = 0; mesh.isValidFacetIndex(facet); facet++) {
    const [first, after] = [mesh.facetIndex0(facet), mesh.facetIndex1(facet)];
    for (let i = first; i < after; i++) {
      const next = i + 1 < after ? i + 1 : first;
      // Both of its facets have an edge: it is taken from one of them.
      if (!edgeVisible[i] || pointIndex[i] > pointIndex[next]) continue;
      data.getPoint(pointIndex[i], start);
      data.getPoint(pointIndex[next], end);
      if (!isNear(start, end)) continue;
      const curve = LineSegment3d.create(start, end);
      edges.push({ curve, whole: [curve], parentGeomType: HitGeomType.Surface });
    }
  }
  return edges;
}
