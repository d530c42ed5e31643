import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { HalfEdge } from "#geometry/topology/HalfEdge.ts";
import { PlanarSubdivision } from "./PlanarSubdivision.ts";

/** How two half-edges and the curves that they follow are related. */
export interface EdgeGeometryRelation {
  readonly sameCurves: boolean;
  /** One curve is the other one turned round. */
  readonly reversedCurves: boolean;
  /** Whether each half-edge runs along its own curve. */
  readonly senseEdge0: boolean;
  readonly senseEdge1: boolean;
}

export interface DiametricRelation {
  /** Whether the half-edges run in opposite directions along one curve. */
  readonly diametric: boolean;
  readonly reversedCurves: boolean;
  readonly senseEdge0: boolean;
  readonly senseEdge1: boolean;
}

/** Nothing is true of half-edges that don't follow curves. */
export function getEdgeGeometry(edge0: HalfEdge, edge1: HalfEdge): EdgeGeometryRelation {
  const geometry0 = PlanarSubdivision.extractGeometryFromEdge(edge0);
  const geometry1 = PlanarSubdivision.extractGeometryFromEdge(edge1);
  if (!geometry0 || !geometry1 || !edge0.sortData || !edge1.sortData) {
    return { sameCurves: false, reversedCurves: false, senseEdge0: false, senseEdge1: false };
  }
  const { curve } = geometry0;
  const sameCurves = curve === geometry1.curve || curve.isAlmostEqual(geometry1.curve);
  let reversedCurves = false;
  if (!sameCurves) {
    const reversed = geometry1.curve.clone();
    reversed.reverseInPlace();
    reversedCurves = curve.isAlmostEqual(reversed);
  }
  return { sameCurves, reversedCurves, senseEdge0: edge0.sortData > 0, senseEdge1: edge1.sortData > 0 };
}

export function areEdgesDiametric(edge0: HalfEdge, edge1: HalfEdge): DiametricRelation {
  if (edge0 === edge1) return { diametric: false, reversedCurves: false, senseEdge0: false, senseEdge1: false };
  const { sameCurves, reversedCurves, senseEdge0, senseEdge1 } = getEdgeGeometry(edge0, edge1);
  const diametric = (sameCurves && senseEdge0 !== senseEdge1) || (reversedCurves && senseEdge0 === senseEdge1);
  return { diametric, reversedCurves, senseEdge0, senseEdge1 };
}

/**
 * Whether two half-edges leave a vertex at which one curve was cut.
 * @param vs the second half-edge; unless given, the vertex must have just two
 */
export function isHealableEdgeOrNullFace(he: HalfEdge, vs?: HalfEdge): boolean {
  const other = vs ?? he.vertexSuccessor;
  if (vs ? !he.findAroundVertex(vs) : other.vertexSuccessor !== he) return false;
  const { diametric, reversedCurves, senseEdge0, senseEdge1 } = areEdgesDiametric(he, other);
  if (!diametric) return false;
  const fraction0 = findStartFraction(he, senseEdge0);
  const fraction1 = findStartFraction(other, senseEdge1);
  return Geometry.isSmallRelative(fraction0 - (reversedCurves ? 1 - fraction1 : fraction1));
}

function findStartFraction(edge: HalfEdge, runsAlong: boolean): number {
  const detail = PlanarSubdivision.extractGeometryFromEdge(edge)?.detail;
  return (runsAlong ? detail?.fraction : detail?.fraction1) ?? 0;
}

/** Removes a vertex for which `isHealableEdgeOrNullFace` is true. One edge stays, which follows both pieces. */
export function healSplitEdgeAndCurve(v: HalfEdge): void {
  const vs = v.vertexSuccessor;
  const survivor = HalfEdge.healEdge(v);
  if (!survivor) return;
  // Both sides share a detail, or have equal ones.
  extendPiece(survivor, v);
  if (survivor.edgeMate.edgeTag !== survivor.edgeTag) extendPiece(survivor.edgeMate, vs);
}

/** Lets a half-edge go on to where the one after it ended. */
function extendPiece(survivor: HalfEdge, doomed: HalfEdge): void {
  const { reversedCurves, senseEdge0, senseEdge1 } = getEdgeGeometry(doomed, survivor);
  const piece = PlanarSubdivision.extractGeometryFromEdge(doomed)?.detail;
  const detail = PlanarSubdivision.extractGeometryFromEdge(survivor)?.detail;
  if (!piece || !detail) return;
  const end = senseEdge0 ? piece.fraction1 : piece.fraction;
  const point: Point3d = senseEdge0 ? piece.point1 : piece.point;
  const fraction = reversedCurves ? 1 - end : end;
  if (senseEdge1) detail.captureFraction1Point1(fraction, point.clone());
  else detail.captureFractionPoint(fraction, point.clone());
}
