import { HitGeomType } from "#common/rpc/model/SnapRequestProps.ts";
import { Arc3d } from "#geometry/curves/Arc3d.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { IndexedPolyface } from "#geometry/mesh/IndexedPolyface.ts";
import { Box } from "#geometry/solids/Box.ts";
import { LinearSweep } from "#geometry/solids/LinearSweep.ts";
import { RuledSweep } from "#geometry/solids/RuledSweep.ts";
import { SolidPrimitive } from "#geometry/solids/SolidPrimitive.ts";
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
  return listSegments(curves.collectCurvePrimitives()).map((curve) => ({ ...curve, ...context }));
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

/** The first and the last section, and the edges between them where these have corners. */
function listSolidEdges(solid: SolidPrimitive): SnapCurve[] {
  const [start, end] = [0, 1].map((v) => solid.constantVSection(v)?.collectCurvePrimitives() ?? []);
  const edges = [start, end].flatMap(listSegments).filter(({ curve }) => curve.curveLength() > 1e-9);
  const hasStraightSides = solid instanceof LinearSweep || solid instanceof Box || solid instanceof RuledSweep;
  const [from, to] = hasStraightSides ? [start, end].map(listCorners) : [[], []];
  if (from.length === to.length)
    for (const [i, point] of from.entries()) {
      const edge = LineSegment3d.create(point, to[i]);
      edges.push({ curve: edge, whole: [edge] });
    }
  return edges.map((edge) => ({ ...edge, parentGeomType: HitGeomType.Surface }));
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
