import { HitGeomType, SnapHeat } from "#common/rpc/model/SnapRequestProps.ts";
import { IntersectDetail, type SnapDetail } from "#frontend/tools/input/SnapDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";

type Project = (point: XYAndZ) => Point3d;

/** Curves are looked at in so many pieces to find about where they cross. */
const pieceCount = 24;
const maxSteps = 20;
/** In pixels. */
const tolerance = 1e-6;

/**
 * Finds where the curves of two snaps cross, or would cross if they were longer, as seen in the view of the second one.
 * `undefined` when they don't. Of several places it is the one nearest to the tentative snap, or to the second one if
 * the tentative snap has a point in place of a curve.
 */
export function intersectXY(tentative: SnapDetail, second: SnapDetail): IntersectDetail | undefined {
  const [curve, other] = [tentative.getCurvePrimitive(), second.getCurvePrimitive()];
  if (!curve || !other) return undefined;
  const { viewport } = second;
  const project: Project = (point) => viewport.worldToView(point);
  const isPoint = tentative.geomType === HitGeomType.Point && second.geomType !== HitGeomType.Point;
  const reference = project((isPoint ? second : tentative).snapPoint);
  let [nearest, best] = [Infinity, undefined as Point3d | undefined];
  for (const point of findCrossings(curve, other, project)) {
    const distance = project(point).distanceSquaredXY(reference);
    if (distance < nearest) [nearest, best] = [distance, point];
  }
  return best && new IntersectDetail(tentative, SnapHeat.InRange, best, other, second.sourceId);
}

/** Returns the points of the first curve at which the two cross as seen through a projection. */
function findCrossings(a: CurvePrimitive, b: CurvePrimitive, project: Project): Point3d[] {
  const [piecesA, piecesB] = [a, b].map((curve) => (curve instanceof LineSegment3d ? 1 : pieceCount));
  const sample = (curve: CurvePrimitive, pieces: number) =>
    Array.from({ length: pieces + 1 }, (_, i) => project(curve.fractionToPoint(i / pieces)));
  const [samplesA, samplesB] = [sample(a, piecesA), sample(b, piecesB)];
  const crossings: Point3d[] = [];
  for (let i = 0; i < piecesA; i++)
    for (let j = 0; j < piecesB; j++) {
      const at = crossLines(samplesA[i], samplesA[i + 1], samplesB[j], samplesB[j + 1]);
      // Only the ends of a curve can be made longer.
      if (!at || !isWithin(at.x, i, piecesA) || !isWithin(at.y, j, piecesB)) continue;
      const point = refine(a, b, (i + at.x) / piecesA, (j + at.y) / piecesB, project);
      if (point) crossings.push(point);
    }
  return crossings;
}

function isWithin(fraction: number, piece: number, pieces: number): boolean {
  const slack = 0.1;
  return (fraction >= -slack || piece === 0) && (fraction <= 1 + slack || piece === pieces - 1);
}

/** Returns the fractions at which two lines cross; `undefined` for parallel ones. */
function crossLines(a0: XAndY, a1: XAndY, b0: XAndY, b1: XAndY): XAndY | undefined {
  const [ux, uy, vx, vy] = [a1.x - a0.x, a1.y - a0.y, b1.x - b0.x, b1.y - b0.y];
  const determinant = ux * vy - uy * vx;
  if (Math.abs(determinant) <= 1e-9 * Math.hypot(ux, uy) * Math.hypot(vx, vy)) return undefined;
  const [dx, dy] = [b0.x - a0.x, b0.y - a0.y];
  return { x: (dx * vy - dy * vx) / determinant, y: (dx * uy - dy * ux) / determinant };
}

/** Moves along both curves to where they meet, by Newton's method. */
function refine(
  a: CurvePrimitive,
  b: CurvePrimitive,
  startA: number,
  startB: number,
  project: Project,
): Point3d | undefined {
  let [fractionA, fractionB] = [startA, startB];
  const step = 1e-5;
  for (let i = 0; i < maxSteps; i++) {
    const point = a.fractionToPoint(fractionA);
    const [pointA, pointB] = [project(point), project(b.fractionToPoint(fractionB))];
    if (pointA.distanceXY(pointB) < tolerance) return point;
    const [nextA, nextB] = [project(a.fractionToPoint(fractionA + step)), project(b.fractionToPoint(fractionB + step))];
    const change = crossLines(pointA, nextA, pointB, nextB);
    if (!change || !Number.isFinite(change.x + change.y)) return undefined;
    fractionA += change.x * step;
    fractionB += change.y * step;
  }
  return undefined;
}
