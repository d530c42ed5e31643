import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedReadWriteXYZCollection } from "#geometry/arrays/IndexedReadWriteXYZCollection.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";

/**
 * Thins out polylines and keeps their shape. Compressing by chord error looks at the whole polyline and finds the points
 * that matter most; the filters in place only compare neighbours, in a single pass.
 */
export class PolylineCompressionContext {
  private readonly source: GrowableXYZArray;
  private readonly dest: IndexedReadWriteXYZCollection;
  private readonly chordToleranceSquared: number;

  /** Accepted points are appended to `dest`. */
  constructor(source: IndexedXYZCollection, dest: IndexedReadWriteXYZCollection, chordTolerance: number) {
    this.source = source instanceof GrowableXYZArray ? source : GrowableXYZArray.create(source);
    this.dest = dest;
    this.chordToleranceSquared = chordTolerance * chordTolerance;
  }

  // Compresses by chord error

  /**
   * Copies as few points as keep every other one within the tolerance of the new polyline.
   * @param keepSeam whether a closed polyline keeps its first point; otherwise it may begin at another one
   */
  static compressPoint3dArrayByChordError(
    source: Point3d[],
    chordTolerance: number = Geometry.smallMetricDistance,
    keepSeam: boolean = false,
  ): Point3d[] {
    const dest = new Point3dArrayCarrier([]);
    const carrier = new Point3dArrayCarrier(source);
    PolylineCompressionContext.compressCollectionByChordError(carrier, dest, chordTolerance, keepSeam);
    return dest.data;
  }

  /** Like `compressPoint3dArrayByChordError`, for any collection. Appends to `dest`. */
  static compressCollectionByChordError(
    source: IndexedXYZCollection,
    dest: IndexedReadWriteXYZCollection,
    chordTolerance: number = Geometry.smallMetricDistance,
    keepSeam: boolean = false,
  ): void {
    const points = GrowableXYZArray.create(source);
    const context = new PolylineCompressionContext(points, dest, chordTolerance);
    let start = 0;
    let end = points.length - 1;
    if (!keepSeam && points.length > 3 && points.almostEqualUncheckedIndexIndex(0, end, 0)) {
      points.pop();
      const beforeCorner = context.indexOfMaxCrossProduct(0, end - 1);
      start = beforeCorner === undefined ? 0 : beforeCorner + 1;
      end += start;
    }
    if (end < 0) return;
    context.acceptPointByIndex(start);
    if (end > start) context.recursiveCompressByChordErrorGo(start, end);
  }

  /**
   * Accepts the points that matter between two indices, and the last one; the first has been accepted before. Indices
   * past the end of the source begin again at its start.
   */
  recursiveCompressByChordErrorGo(i0: number, i1: number): void {
    // The ends of the spans that are still to do, the next one last. A recursion could be as deep as there are points.
    const spanEnds = [i1];
    let start = i0;
    for (let end = spanEnds.at(-1); end !== undefined; end = spanEnds.at(-1)) {
      const farthest = this.indexOfMaxDeviation(start, end);
      if (farthest !== undefined) {
        spanEnds.push(farthest);
      } else {
        this.acceptPointByIndex(end);
        start = end;
        spanEnds.pop();
      }
    }
  }

  /** The point between two others that is farthest from the edge joining them, if it is beyond the tolerance. */
  private indexOfMaxDeviation(i0: number, i1: number): number | undefined {
    const data = this.source.float64Data;
    const count = this.source.length;
    const a = 3 * (i0 % count);
    const b = 3 * (i1 % count);
    let largest = this.chordToleranceSquared;
    let farthest: number | undefined;
    for (let i = i0 + 1; i < i1; i++) {
      const deviation = squaredDistanceToSegment(data, 3 * (i < count ? i : i - count), a, b);
      if (!(deviation > largest)) continue;
      largest = deviation;
      farthest = i;
    }
    return farthest;
  }

  private acceptPointByIndex(index: number): void {
    const i = this.source.cyclicIndex(index);
    this.dest.pushXYZ(
      this.source.getXAtUncheckedPointIndex(i),
      this.source.getYAtUncheckedPointIndex(i),
      this.source.getZAtUncheckedPointIndex(i),
    );
  }

  /**
   * Where three points in a row, taken cyclically, span the largest triangle: the index of the first of them, from
   * `index0` to `index1`. No value when they are all on a line.
   */
  indexOfMaxCrossProduct(index0: number, index1: number): number | undefined {
    const source = this.source;
    let largest = 0;
    let found: number | undefined;
    for (let k = index0; k <= index1; k++) {
      const i = source.cyclicIndex(k);
      source.crossProductIndexIndexIndex(i, source.cyclicIndex(k + 1), source.cyclicIndex(k + 2), vectorQ);
      const size = vectorQ.magnitudeSquared();
      if (!(size > largest)) continue;
      largest = size;
      found = k;
    }
    return found;
  }

  // In place

  /** Drops points within a distance of the last one kept. Of those at the end, the last point stays in their place. */
  static compressInPlaceByShortEdgeLength(data: GrowableXYZArray, maxEdgeLength: number): void {
    const count = data.length;
    if (count < 2) return;
    let end = count - 1;
    while (end > 0 && data.distanceUncheckedIndexIndex(end - 1, count - 1) <= maxEdgeLength) end--;
    if (end > 0) data.moveIndexToIndex(count - 1, end);
    let kept = 0;
    for (let i = 1; i <= end; i++) {
      if (data.distanceUncheckedIndexIndex(kept, i) > maxEdgeLength) data.moveIndexToIndex(i, ++kept);
    }
    data.length = kept + 1;
  }

  /** Drops points that make no more than a small triangle with the last one kept and the next one. The ends stay. */
  static compressInPlaceBySmallTriangleArea(data: GrowableXYZArray, maxTriangleArea: number): void {
    const last = data.length - 1;
    if (last < 2) return;
    let kept = 0;
    for (let i = 1; i < last; i++) {
      const area = 0.5 * data.crossProductUncheckedIndexIndexIndex(kept, i, i + 1, vectorQ).magnitude();
      if (area > maxTriangleArea) data.moveIndexToIndex(i, ++kept);
    }
    data.moveIndexToIndex(last, ++kept);
    data.length = kept + 1;
  }

  /**
   * Drops points close to the edge between the last one kept and the next one. All of them stay within the distance of
   * the new polyline, however many follow each other. The ends stay.
   */
  static compressInPlaceByPerpendicularDistance(data: GrowableXYZArray, maxDistance: number): void {
    const last = data.length - 1;
    if (last < 2) return;
    let kept = 0;
    // Dropping a point moves the edge behind it, and so those dropped before, no farther than its own distance.
    let deviation = 0;
    for (let i = 1; i < last; i++) {
      deviation += Math.sqrt(squaredDistanceToSegment(data.float64Data, 3 * i, 3 * kept, 3 * i + 3));
      if (deviation <= maxDistance) continue;
      data.moveIndexToIndex(i, ++kept);
      deviation = 0;
    }
    data.moveIndexToIndex(last, ++kept);
    data.length = kept + 1;
  }
}

/** From the point at p to the edge from a to b, ends included. These are positions of x in the packed data. */
function squaredDistanceToSegment(data: Float64Array, p: number, a: number, b: number): number {
  const ux = data[b] - data[a];
  const uy = data[b + 1] - data[a + 1];
  const uz = data[b + 2] - data[a + 2];
  const vx = data[p] - data[a];
  const vy = data[p + 1] - data[a + 1];
  const vz = data[p + 2] - data[a + 2];
  const along = ux * vx + uy * vy + uz * vz;
  if (along <= 0) return Geometry.hypotenuseSquaredXYZ(vx, vy, vz);
  const lengthSquared = ux * ux + uy * uy + uz * uz;
  if (along >= lengthSquared) return Geometry.hypotenuseSquaredXYZ(vx - ux, vy - uy, vz - uz);
  return Geometry.hypotenuseSquaredXYZ(uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx) / lengthSquared;
}

/** Scratch space: each call overwrites it. */
const vectorQ = new Vector3d();
