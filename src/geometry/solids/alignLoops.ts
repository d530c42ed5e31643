import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";

/** This many points are compared. Between them, the best start follows from its neighbours. */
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

/**
 * See `LoopCorners.measureThickness`. Circles that turn by up to 75 degrees against each other stay above: such a twist may be
 * meant.
 */
const leastThickness = 0.6;
/** `leastThickness` for loops that are turned anyway. */
const goodThickness = 0.95;

/**
 * Lets loops that consist of as many curves begin with the curve, and run the way, in which they lie nearest to the one before.
 * @returns lists with other numbers of curves if a curve has to be cut, since the body would be thin in its middle otherwise
 */
export function untangleLoops(lists: readonly (readonly CurvePrimitive[])[]): (readonly CurvePrimitive[])[] {
  const untangled = [lists[0]];
  for (const list of lists.slice(1)) {
    const turned = untangleLoop(untangled[untangled.length - 1], list);
    if (!turned) return alignLoops(lists);
    untangled.push(turned);
  }
  const isTurned = untangled.some((list, i) => list !== lists[i]);
  return isTurned ? untangled.map((list) => list.flatMap(listEdges)) : untangled;
}

/** Returns a curve, or the edges of a line string. */
export function listEdges(curve: CurvePrimitive): CurvePrimitive[] {
  if (!(curve instanceof LineString3d)) return [curve];
  const { points } = curve;
  return points.slice(1).map((point, i) => LineSegment3d.create(points[i], point));
}

/** Returns the curves from another one on, or backwards; `undefined` if the loop should begin within a curve. */
function untangleLoop(
  before: readonly CurvePrimitive[],
  list: readonly CurvePrimitive[],
): readonly CurvePrimitive[] | undefined {
  const corners = new LoopCorners(before);
  const own = new LoopCorners(list);
  if (own.count !== corners.count || corners.isSimilar(own)) return list;
  const edges = list.flatMap(listEdges);
  let best = list;
  let thickness = corners.measureThickness(own, 0);
  let leastDistance = corners.measureDistance(own, 0) * (1 - leastGain);
  for (const curves of [edges, edges.toReversed().map(reverse)]) {
    const turned = new LoopCorners(curves);
    const { index, distance } = findNearestStart(corners, turned);
    if (distance >= leastDistance) continue;
    leastDistance = distance;
    thickness = corners.measureThickness(turned, turned.starts[index]);
    best = [...curves.slice(index), ...curves.slice(0, index)];
  }
  const isStraight = edges.every((edge) => edge instanceof LineSegment3d);
  return isStraight || thickness > (best === list ? leastThickness : goodThickness) ? best : undefined;
}

/** Of more curves, only some are tried first, and then those around the best one. */
const maxStarts = 256;

/** Finds the curve with which a loop has to begin to lie nearest to another one. */
function findNearestStart(before: LoopCorners, loop: LoopCorners): { index: number; distance: number } {
  const { starts } = loop;
  let [index, distance] = [0, Infinity];
  const tryStart = (i: number) => {
    const found = before.measureDistance(loop, starts[i], distance);
    if (found < distance) [index, distance] = [i, found];
  };
  const step = Math.ceil(starts.length / maxStarts);
  for (let i = 0; i < starts.length; i += step) tryStart(i);
  const middle = index;
  for (let i = 1; i < step; i++) {
    tryStart((middle + i) % starts.length);
    tryStart((middle - i + starts.length) % starts.length);
  }
  return { index, distance };
}

/** Points of a loop around their middle, to be compared with those of a loop that has as many. */
class LoopCorners {
  /** The first point of each curve. */
  readonly starts: number[] = [];
  private readonly points: readonly Point3d[];

  constructor(curves: readonly CurvePrimitive[]) {
    const points: Point3d[] = [];
    for (const curve of curves) {
      this.starts.push(points.length);
      if (curve instanceof LineString3d) points.push(...curve.points.slice(0, -1));
      else if (curve instanceof LineSegment3d) points.push(curve.startPoint());
      else points.push(...[0, 1 / 3, 2 / 3].map((fraction) => curve.fractionToPoint(fraction)));
    }
    this.points = aroundMiddle(points);
  }

  get count(): number {
    return this.points.length;
  }

  /** Whether the other loop is nearly the same one, larger or smaller, so that no other start can be better. */
  isSimilar(other: LoopCorners): boolean {
    let [own, others, both] = [0, 0, 0];
    for (const [i, { x, y, z }] of this.points.entries()) {
      const { x: u, y: v, z: w } = other.points[i];
      own += x * x + y * y + z * z;
      others += u * u + v * v + w * w;
      both += x * u + y * v + z * w;
    }
    // The corners of narrow loops lie nearly the same also where one of the two runs the other way.
    return both >= 0.99 * Math.sqrt(own * others) && this.measureThickness(other, 0) > goodThickness;
  }

  /**
   * Adds up the squares of the distances to the points of another loop.
   * @param start the point of the other loop that belongs to the first one here
   * @param limit from there on, the sum may be left unfinished
   */
  measureDistance({ points }: LoopCorners, start: number, limit = Infinity): number {
    let sum = 0;
    for (let i = 0; i < points.length && sum < limit; i++)
      sum += this.points[i].distanceSquared(points[(start + i) % points.length]);
    return sum;
  }

  /** Measures the section halfway to another loop, in parts of what it is where neither is turned against the other. */
  measureThickness({ points }: LoopCorners, start: number): number {
    const middle = this.points.map((point, i) => point.interpolate(0.5, points[(start + i) % points.length]));
    const [own, other, size] = [this.points, points, middle].map((corners) =>
      Math.sqrt(PolygonOps.areaNormal(corners).magnitude()),
    );
    return own + other > 0 ? ((2 * size) / (own + other)) ** 2 : 1;
  }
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
  return aroundMiddle(points);
}

function aroundMiddle(points: readonly Point3d[]): Point3d[] {
  const middle = Point3d.createZero();
  for (const point of points) middle.plusScaled(point, 1 / points.length, middle);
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
