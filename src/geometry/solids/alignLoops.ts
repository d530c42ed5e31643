import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";

/** This many points are compared. */
const sampleCount = 64;
/** Starts that are nearly as good stay, in parts of the sum of squares: in a bend of 90 degrees, two are equally good. */
const leastGain = 0.05;

/**
 * Lets closed lists of curves begin and run as the first one does, each where its points lie nearest to those of the one before
 * it: straight lines between points at the same fractions of their lengths then cross as little as they can.
 */
export function alignLoops(lists: readonly (readonly CurvePrimitive[])[]): (readonly CurvePrimitive[])[] {
  const aligned = [lists[0]];
  let before = new LoopPath(lists[0]);
  for (const list of lists.slice(1)) {
    const turned = alignLoop(new LoopPath(list), before);
    aligned.push(turned);
    before = new LoopPath(turned);
  }
  return aligned;
}

/** See `LoopCorners.measureThickness`: the body isn't twisted. */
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
  if (own.count !== corners.count) return list;
  const edges = list.flatMap(listEdges);
  let best = list;
  let thickness = 1;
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
  return isStraight || thickness > goodThickness ? best : undefined;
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

function alignLoop(loop: LoopPath, before: LoopPath): readonly CurvePrimitive[] {
  const target = before.samplePoints(0, 1);
  const points = loop.samplePoints(0, 1);
  const measure = (own: readonly Point3d[], start: number, direction: number) => {
    let sum = 0;
    for (let i = 0; i < sampleCount; i++)
      sum += target[i].distanceSquared(own[(start + direction * i + 2 * sampleCount) % sampleCount]);
    return sum;
  };
  let [least, start, direction] = [measure(points, 0, 1) * (1 - leastGain), 0, 1];
  for (const way of [1, -1])
    for (let i = 0; i < sampleCount; i++) {
      const sum = measure(points, i, way);
      if (sum < least) [least, start, direction] = [sum, i / sampleCount, way];
    }
  // Corners meet corners exactly.
  for (const place of loop.listMeetingStarts(before, start, direction)) {
    const sum = measure(loop.samplePoints(place, direction), 0, 1);
    if (sum < least) [least, start] = [sum, place];
  }
  const turned = loop.startAt(start);
  return direction > 0 ? turned : turned.toReversed().map(reverse);
}

function reverse(curve: CurvePrimitive): CurvePrimitive {
  const reversed = curve.clone() as CurvePrimitive;
  reversed.reverseInPlace();
  return reversed;
}

/** Of more corners, only some are tried. */
const maxCorners = 16;

/** Curves that form a loop. Places on it are fractions of its length, and go on beyond its ends. */
class LoopPath {
  private readonly curves: readonly CurvePrimitive[];
  /** Where each curve begins, and the end of the last one. */
  private readonly places: readonly number[];

  constructor(curves: readonly CurvePrimitive[]) {
    this.curves = curves;
    this.places = listPlaces(curves);
  }

  /** Points at even distances from a start on, or backwards, around their middle. */
  samplePoints(start: number, direction: number): Point3d[] {
    const points = Array.from({ length: sampleCount }, (_, i) => {
      const [index, fraction] = this.find(start + (direction * i) / sampleCount);
      return this.curves[index].fractionToPoint(fraction);
    });
    return aroundMiddle(points);
  }

  /** Returns starts near a given one, with each of which the end of a curve comes to lie where one of another loop ends. */
  listMeetingStarts(other: LoopPath, start: number, direction: number): number[] {
    const ends = this.places.slice(1);
    const step = Math.ceil(ends.length / maxCorners);
    return ends
      .filter((_, i) => i % step === 0)
      .map((end) => {
        const place = toFraction(direction * (end - start));
        const next = other.places.reduce((best, at) => (Math.abs(at - place) < Math.abs(best - place) ? at : best));
        return start + direction * (place - next);
      });
  }

  /** Returns the curves from a place on, of which the one there is cut. */
  startAt(start: number): CurvePrimitive[] {
    const { curves } = this;
    const [index, fraction] = this.find(start);
    const others = [...curves.slice(index + 1), ...curves.slice(0, index)];
    const cut = (from: number, to: number) =>
      to - from > 1e-6 ? (curves[index].clonePartialCurve(from, to) ?? []) : [];
    return [cut(fraction, 1), others, cut(0, fraction)].flat();
  }

  /** Returns the curve at a place, and the fraction of it. */
  private find(at: number): [index: number, fraction: number] {
    const { places } = this;
    const place = toFraction(at);
    let [low, high] = [0, this.curves.length];
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (places[middle] <= place) low = middle;
      else high = middle;
    }
    const length = places[high] - places[low];
    return [low, length > 0 ? (place - places[low]) / length : 0];
  }
}

function toFraction(place: number): number {
  return place - Math.floor(place);
}

/** Returns where each curve of a list begins, and where the last one ends, in parts of the length of all. */
export function listPlaces(curves: readonly CurvePrimitive[]): number[] {
  const lengths = curves.map((curve) => curve.quickLength());
  const sum = lengths.reduce((total, length) => total + length, 0);
  let end = 0;
  return [0, ...lengths.map((length) => (end += sum > 0 ? length / sum : 1 / lengths.length))];
}

function aroundMiddle(points: readonly Point3d[]): Point3d[] {
  const middle = Point3d.createZero();
  for (const point of points) middle.plusScaled(point, 1 / points.length, middle);
  return points.map((point) => Point3d.create(point.x - middle.x, point.y - middle.y, point.z - middle.z));
}
