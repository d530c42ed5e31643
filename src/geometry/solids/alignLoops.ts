import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";

/** So many points are compared. Between them, the best start follows from its neighbours. */
const sampleCount = 64;
/** Starts that are nearly as good stay, in parts of the sum of squares. */
const leastGain = 0.05;

/**
 * Lets closed lists of curves begin and run as the first one does, each where its points lie nearest to those of the one before
 * it: straight lines between points at the same fractions of their lengths then cross as little as they can.
 */
export function alignLoops(lists: readonly (readonly CurvePrimitive[])[]): (readonly CurvePrimitive[])[] {
  const aligned = [lists[0]];
  let before = samplePoints(lists[0]);
  for (const list of lists.slice(1)) {
    const turned = alignLoop(list, before);
    aligned.push(turned);
    before = samplePoints(turned);
  }
  return aligned;
}

function alignLoop(curves: readonly CurvePrimitive[], before: readonly Point3d[]): readonly CurvePrimitive[] {
  const points = samplePoints(curves);
  const measure = (start: number, direction: number) => {
    let sum = 0;
    for (let i = 0; i < sampleCount; i++)
      sum += before[i].distanceSquared(points[(start + direction * i + 2 * sampleCount) % sampleCount]);
    return sum;
  };
  let [best, bestStart, bestDirection] = [measure(0, 1) * (1 - leastGain), 0, 1];
  for (const direction of [1, -1])
    for (let start = 0; start < sampleCount; start++) {
      const sum = measure(start, direction);
      if (sum < best) [best, bestStart, bestDirection] = [sum, start, direction];
    }
  if (bestStart === 0 && bestDirection === 1) return curves;
  // The lowest point of the parabola through the sums there and at its neighbours.
  const [low, middle, high] = [-1, 0, 1].map((step) => measure(bestStart + step, bestDirection));
  const bend = low - 2 * middle + high;
  const start = (bestStart + (bend > 0 ? (low - high) / (2 * bend) : 0)) / sampleCount;
  const turned = startAt(curves, start - Math.floor(start));
  return bestDirection > 0 ? turned : turned.toReversed().map(reverse);
}

function reverse(curve: CurvePrimitive): CurvePrimitive {
  const reversed = curve.clone() as CurvePrimitive;
  reversed.reverseInPlace();
  return reversed;
}

/** Points at even distances along the curves, around their middle. */
function samplePoints(curves: readonly CurvePrimitive[]): Point3d[] {
  const points = Array.from({ length: sampleCount }, (_, i) => {
    const [index, fraction] = findPlace(curves, i / sampleCount);
    return curves[index].fractionToPoint(fraction);
  });
  const middle = Point3d.createZero();
  for (const point of points) middle.plusScaled(point, 1 / sampleCount, middle);
  return points.map((point) => Point3d.create(point.x - middle.x, point.y - middle.y, point.z - middle.z));
}

/** The curve, and the fraction of it, at a fraction of the length of all. */
function findPlace(curves: readonly CurvePrimitive[], fraction: number): [index: number, fraction: number] {
  const lengths = curves.map((curve) => curve.quickLength());
  let rest = fraction * lengths.reduce((sum, length) => sum + length, 0);
  for (const [i, length] of lengths.entries()) {
    if (rest < length) return [i, rest / length];
    rest -= length;
  }
  return [0, 0];
}

function startAt(curves: readonly CurvePrimitive[], start: number): CurvePrimitive[] {
  const [index, fraction] = findPlace(curves, start);
  const others = [...curves.slice(index + 1), ...curves.slice(0, index)];
  const cut = (from: number, to: number) => (to - from > 1e-6 ? (curves[index].clonePartialCurve(from, to) ?? []) : []);
  return [cut(fraction, 1), others, cut(0, fraction)].flat();
}
