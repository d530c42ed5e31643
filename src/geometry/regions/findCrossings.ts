import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XAndY } from "#geometry/foundation/XYZProps.ts";
import { Transform } from "#geometry/matrices/Transform.ts";

/** How much rays fall per unit to the left. Drawings have no points in line along this direction. */
export const raySlope = 0.0137293;

/** Moves points up so that rays to the left become horizontal. */
const rayToHorizontal = Transform.createRowValues(1, 0, 0, 0, -raySlope, 1, 0, 0, 0, 0, 1, 0);

/** The height of a point after this change. */
export function toRayHeight({ x, y }: XAndY): number {
  return y - raySlope * x;
}

/** A place where a ray goes through a curve. */
export interface Crossing {
  readonly x: number;
  /** Whether the curve, in its own direction, has the start of the ray to its left. */
  readonly isLeft: boolean;
}

/** After so many halvings, what is left of a curve counts as straight. */
const mostHalvings = 40;

/**
 * Where the ray from a point to the left goes through a part of a curve. Curves that join give each crossing once, also at
 * the joint, when they are given the same end points.
 * @param start where the part starts, within the tolerance
 */
export function findCrossings(
  curve: CurvePrimitive | undefined,
  fraction0: number,
  start: XAndY,
  fraction1: number,
  end: XAndY,
  from: XAndY,
): Crossing[] {
  const crossings: Crossing[] = [];
  const height = toRayHeight(from);
  if (!curve || curve instanceof LineSegment3d) {
    crossSegment(start, end, from, height, crossings);
    return crossings;
  }
  const search = (f0: number, p0: XAndY, f1: number, p1: XAndY, depth: number) => {
    const { low, high } = curve.rangeBetweenFractions(f0, f1, rayToHorizontal);
    const height0 = toRayHeight(p0);
    const height1 = toRayHeight(p1);
    if (height < Math.min(low.y, height0, height1) || height > Math.max(high.y, height0, height1)) return;
    if (from.x < Math.min(low.x, p0.x, p1.x)) return;
    if (depth === mostHalvings || high.x - low.x < 1e-9) {
      crossSegment(p0, p1, from, height, crossings);
      return;
    }
    const middle = 0.5 * (f0 + f1);
    const point = curve.fractionToPoint(middle, new Point3d());
    search(f0, p0, middle, point, depth + 1);
    search(middle, point, f1, p1, depth + 1);
  };
  search(fraction0, start, fraction1, end, 0);
  return crossings;
}

function crossSegment(start: XAndY, end: XAndY, from: XAndY, height: number, crossings: Crossing[]): void {
  const height0 = toRayHeight(start);
  const height1 = toRayHeight(end);
  // An end at the very height of the ray counts as below it.
  if (height0 <= height === height1 <= height) return;
  const x = start.x + ((height - height0) / (height1 - height0)) * (end.x - start.x);
  if (x < from.x) crossings.push({ x, isLeft: height1 < height0 });
}
