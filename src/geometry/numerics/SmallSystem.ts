import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Vector2d } from "#geometry/foundation/Point2d.ts";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import type { Point4d } from "#geometry/foundation/Point4d.ts";
import type { WritableXAndY, XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { createNineZeros } from "#geometry/matrices/MatrixEntries.ts";
import { PackedMatrix3dOps } from "#geometry/matrices/PackedMatrix3dOps.ts";

/**
 * What two lines have in common. Lines that cross have one pair of fractions: `x` along line A and `y` along line B.
 * For lines that run along each other, the x of both pairs tell where segment B begins and ends along line A, the y
 * where segment A does along line B, the smaller ones first.
 */
export interface LineIntersectionFractions {
  readonly f0: XAndY;
  readonly f1?: XAndY;
}

/**
 * Linear systems with two and three unknowns, and the intersections and closest points of lines that come down to them.
 *
 * A line is unbounded, and its fractions are 0 at its first point and 1 at its second, or at the first plus the
 * direction. A system is singular when a quotient in its solution is larger than any sensible fraction.
 */
export const SmallSystem = {
  // Lines in xy

  /** The fractions `x` along A and `y` along B at which two lines cross; `undefined` for parallel lines. */
  lineXYUVTransverseIntersection(a0: XAndY, aDir: XAndY, b0: XAndY, bDir: XAndY): WritableXAndY | undefined {
    const fractions = { x: 0, y: 0 };
    return crossLines(a0.x, a0.y, aDir.x, aDir.y, b0.x, b0.y, bDir.x, bDir.y, fractions) ? fractions : undefined;
  },

  /**
   * Like `lineXYUVTransverseIntersection`, from single coordinates into a vector, which is zero when the result is false.
   */
  lineSegmentXYUVTransverseIntersectionUnbounded(
    ax0: number,
    ay0: number,
    ux: number,
    uy: number,
    bx0: number,
    by0: number,
    vx: number,
    vy: number,
    result: Vector2d,
  ): boolean {
    return crossLines(ax0, ay0, ux, uy, bx0, by0, vx, vy, result);
  },

  /** Like `lineXYUVTransverseIntersection`, for lines through two points each. */
  lineSegment2dXYTransverseIntersectionUnbounded(
    a0: XAndY,
    a1: XAndY,
    b0: XAndY,
    b1: XAndY,
    result: Vector2d,
  ): boolean {
    return crossLines(a0.x, a0.y, a1.x - a0.x, a1.y - a0.y, b0.x, b0.y, b1.x - b0.x, b1.y - b0.y, result);
  },

  /** Like `lineSegment2dXYTransverseIntersectionUnbounded`, as seen from above. */
  lineSegment3dXYTransverseIntersectionUnbounded(
    a0: XYAndZ,
    a1: XYAndZ,
    b0: XYAndZ,
    b1: XYAndZ,
    result: Vector2d,
  ): boolean {
    return SmallSystem.lineSegment2dXYTransverseIntersectionUnbounded(a0, a1, b0, b1, result);
  },

  /** Where two lines run along each other within a distance, or else where they cross. */
  lineSegmentXYUVIntersectionUnbounded(
    a0: XAndY,
    aDir: XAndY,
    b0: XAndY,
    bDir: XAndY,
    tol: number = Geometry.smallMetricDistance,
  ): LineIntersectionFractions | undefined {
    const overlap = SmallSystem.lineSegmentXYUVOverlapUnbounded(a0, aDir, b0, bDir, tol);
    if (overlap) return overlap;
    const f0 = SmallSystem.lineXYUVTransverseIntersection(a0, aDir, b0, bDir);
    return f0 && { f0 };
  },

  /**
   * Where two lines run along each other: both ends of either segment lie within the distance of the other's line.
   * The segments may be far apart on it.
   */
  lineSegmentXYUVOverlapUnbounded(
    a0: XAndY,
    aDir: XAndY,
    b0: XAndY,
    bDir: XAndY,
    tol: number = Geometry.smallMetricDistance,
  ): LineIntersectionFractions | undefined {
    const cx = b0.x - a0.x;
    const cy = b0.y - a0.y;
    const cross = aDir.x * bDir.y - aDir.y * bDir.x;
    const dot = aDir.x * bDir.x + aDir.y * bDir.y;
    // Segments shorter than the tolerance lie close to each other's line in any direction.
    if (!(Math.abs(cross) < Math.abs(dot))) return undefined;
    const aa = aDir.x * aDir.x + aDir.y * aDir.y;
    const bb = bDir.x * bDir.x + bDir.y * bDir.y;
    // Distances from the lines, times the lengths of their directions
    const b0FromA = aDir.x * cy - aDir.y * cx;
    const a0FromB = bDir.y * cx - bDir.x * cy;
    const farthestFromA = Geometry.maxAbsXY(b0FromA, b0FromA + cross);
    const farthestFromB = Geometry.maxAbsXY(a0FromB, a0FromB - cross);
    if (!(farthestFromA <= tol * Math.sqrt(aa) && farthestFromB <= tol * Math.sqrt(bb))) return undefined;

    const b0OnA = Geometry.conditionalDivideFraction(cx * aDir.x + cy * aDir.y, aa);
    const a0OnB = Geometry.conditionalDivideFraction((a0.x - b0.x) * bDir.x + (a0.y - b0.y) * bDir.y, bb);
    const lengthOnA = Geometry.conditionalDivideFraction(dot, aa);
    const lengthOnB = Geometry.conditionalDivideFraction(dot, bb);
    if (b0OnA === undefined || a0OnB === undefined || lengthOnA === undefined || lengthOnB === undefined) {
      return undefined;
    }
    const b1OnA = b0OnA + lengthOnA;
    const a1OnB = a0OnB + lengthOnB;
    return {
      f0: { x: Math.min(b0OnA, b1OnA), y: Math.min(a0OnB, a1OnB) },
      f1: { x: Math.max(b0OnA, b1OnA), y: Math.max(a0OnB, a1OnB) },
    };
  },

  // Closest points

  /**
   * Where a line of weighted points comes closest to a point, as seen from above. The fraction is that between the
   * weighted points, which is not the one between their positions unless the weights are the same.
   */
  lineSegment3dHXYClosestPointUnbounded(hA0: Point4d, hA1: Point4d, spacePoint: Point4d): number | undefined {
    // The direction of the line; turned by a right angle, it leads from the point to the foot.
    const tx = hA1.x * hA0.w - hA0.x * hA1.w;
    const ty = hA1.y * hA0.w - hA0.y * hA1.w;
    const { x, y, w } = spacePoint;
    const det0 = Geometry.tripleProduct(hA0.x, hA0.y, hA0.w, -ty, tx, 0, x, y, w);
    const det1 = Geometry.tripleProduct(hA1.x, hA1.y, hA1.w, -ty, tx, 0, x, y, w);
    return Geometry.conditionalDivideFraction(-det0, det1 - det0);
  },

  /** Where a line comes closest to a point, as seen from above; `undefined` for a line without length there. */
  lineSegment3dXYClosestPointUnbounded(pointA0: XAndY, pointA1: XAndY, spacePoint: XAndY): number | undefined {
    const ux = pointA1.x - pointA0.x;
    const uy = pointA1.y - pointA0.y;
    const vx = spacePoint.x - pointA0.x;
    const vy = spacePoint.y - pointA0.y;
    return Geometry.conditionalDivideFraction(ux * vx + uy * vy, ux * ux + uy * uy);
  },

  /** Where a line comes closest to a point; `undefined` for a line without length. */
  lineSegment3dClosestPointUnbounded(pointA0: XYAndZ, pointA1: XYAndZ, spacePoint: XYAndZ): number | undefined {
    const ux = pointA1.x - pointA0.x;
    const uy = pointA1.y - pointA0.y;
    const uz = pointA1.z - pointA0.z;
    const vx = spacePoint.x - pointA0.x;
    const vy = spacePoint.y - pointA0.y;
    const vz = spacePoint.z - pointA0.z;
    return Geometry.conditionalDivideFraction(ux * vx + uy * vy + uz * vz, ux * ux + uy * uy + uz * uz);
  },

  /**
   * Where two lines come closest to each other: `x` along A and `y` along B. False for lines that are parallel or have
   * no length, with the result at zero.
   */
  lineSegment3dClosestApproachUnbounded(
    pointA0: XYAndZ,
    pointA1: XYAndZ,
    pointB0: XYAndZ,
    pointB1: XYAndZ,
    result: Vector2d,
  ): boolean {
    const ux = pointA1.x - pointA0.x;
    const uy = pointA1.y - pointA0.y;
    const uz = pointA1.z - pointA0.z;
    const vx = pointB1.x - pointB0.x;
    const vy = pointB1.y - pointB0.y;
    const vz = pointB1.z - pointB0.z;
    const cx = pointB0.x - pointA0.x;
    const cy = pointB0.y - pointA0.y;
    const cz = pointB0.z - pointA0.z;
    // The common perpendicular
    const nx = uy * vz - uz * vy;
    const ny = uz * vx - ux * vz;
    const nz = ux * vy - uy * vx;
    const nn = nx * nx + ny * ny + nz * nz;
    const lengthsSquared = (ux * ux + uy * uy + uz * uz) * (vx * vx + vy * vy + vz * vz);
    // Parallel directions leave rounding noise, which would pass for a perpendicular.
    const square = nn > Geometry.smallAngleRadiansSquared * lengthsSquared ? nn : 0;
    return setQuotients(
      Geometry.tripleProduct(cx, cy, cz, vx, vy, vz, nx, ny, nz),
      Geometry.tripleProduct(cx, cy, cz, ux, uy, uz, nx, ny, nz),
      square,
      result,
    );
  },

  // Linear systems

  /** Solves ux x + vx y = cx and uy x + vy y = cy. False for a singular system, with the result at zero. */
  linearSystem2d(
    ux: number,
    vx: number,
    uy: number,
    vy: number,
    cx: number,
    cy: number,
    result: WritableXAndY,
  ): boolean {
    return setQuotients(cx * vy - cy * vx, ux * cy - uy * cx, ux * vy - uy * vx, result);
  },

  /** Solves three equations, given row by row and followed by their right sides; `undefined` for a singular system. */
  linearSystem3d(
    axx: number,
    axy: number,
    axz: number,
    ayx: number,
    ayy: number,
    ayz: number,
    azx: number,
    azy: number,
    azz: number,
    cx: number,
    cy: number,
    cz: number,
    result?: Vector3d,
  ): Vector3d | undefined {
    setRow(0, axx, axy, axz);
    setRow(3, ayx, ayy, ayz);
    setRow(6, azx, azy, azz);
    return solveRows(cx, cy, cz, result);
  },

  /** The point that three planes share; `undefined` when two of them are parallel. The normals may have any length. */
  intersect3Planes(
    xyzA: XYAndZ,
    normalA: XYAndZ,
    xyzB: XYAndZ,
    normalB: XYAndZ,
    xyzC: XYAndZ,
    normalC: XYAndZ,
    result?: Vector3d,
  ): Vector3d | undefined {
    // Seen from the first point, planes far from the origin lose no digits.
    const { x, y, z } = xyzA;
    setRow(0, normalA.x, normalA.y, normalA.z);
    setRow(3, normalB.x, normalB.y, normalB.z);
    setRow(6, normalC.x, normalC.y, normalC.z);
    const point = solveRows(0, altitude(xyzA, normalB, xyzB), altitude(xyzA, normalC, xyzC), result);
    return point && Vector3d.create(point.x + x, point.y + y, point.z + z, point);
  },

  /**
   * Adds to row B the multiple of row A, times a scale, that its entry at the pivot calls for: with scale -1 that entry
   * is eliminated. It is not written, only those after it. False when row A has no usable pivot.
   */
  eliminateFromPivot(rowA: readonly number[], pivotIndex: number, rowB: number[], a: number): boolean {
    const quotient = Geometry.conditionalDivideFraction(rowB[pivotIndex], rowA[pivotIndex]);
    if (quotient === undefined) return false;
    const scale = quotient * a;
    for (let j = pivotIndex + 1; j < rowA.length; j++) rowB[j] += scale * rowA[j];
    return true;
  },
};

/** Fills in the fractions at which the lines a + x u and b + y v cross, or zeros for parallel lines. */
function crossLines(
  ax: number,
  ay: number,
  ux: number,
  uy: number,
  bx: number,
  by: number,
  vx: number,
  vy: number,
  result: WritableXAndY,
): boolean {
  const cx = bx - ax;
  const cy = by - ay;
  return setQuotients(cx * vy - cy * vx, cx * uy - cy * ux, ux * vy - uy * vx, result);
}

/**
 * Fills in two quotients by the same divisor, or zeros when one is larger than any sensible fraction. The rule is that of
 * `conditionalDivideFraction`, whose missing values would cost an allocation here.
 */
function setQuotients(numeratorX: number, numeratorY: number, divisor: number, result: WritableXAndY): boolean {
  const x = numeratorX / divisor;
  const y = numeratorY / divisor;
  const isSolved = Math.abs(x) <= Geometry.largeFractionResult && Math.abs(y) <= Geometry.largeFractionResult;
  result.x = isSolved ? x : 0;
  result.y = isSolved ? y : 0;
  return isSolved;
}

function setRow(start: number, x: number, y: number, z: number): void {
  rows[start] = x;
  rows[start + 1] = y;
  rows[start + 2] = z;
}

/** Solves the equations with the coefficients in `rows`. */
function solveRows(cx: number, cy: number, cz: number, result?: Vector3d): Vector3d | undefined {
  if (!PackedMatrix3dOps.invert(rows, rows)) return undefined;
  const x = rows[0] * cx + rows[1] * cy + rows[2] * cz;
  const y = rows[3] * cx + rows[4] * cy + rows[5] * cz;
  const z = rows[6] * cx + rows[7] * cy + rows[8] * cz;
  const isSolved = Geometry.maxAbsXYZ(x, y, z) <= Geometry.largeFractionResult;
  return isSolved ? Vector3d.create(x, y, z, result) : undefined;
}

/** How far a point is over an origin in the direction of a normal, in lengths of the normal. */
function altitude(origin: XYAndZ, normal: XYAndZ, point: XYAndZ): number {
  return normal.x * (point.x - origin.x) + normal.y * (point.y - origin.y) + normal.z * (point.z - origin.z);
}

/** Scratch space: each call overwrites it. */
const rows = createNineZeros();
