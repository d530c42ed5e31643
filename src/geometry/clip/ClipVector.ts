import type { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import { Range1dArray } from "#geometry/arrays/Range1dArray.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { BooleanClipNodeIntersection } from "./BooleanClipNode.ts";
import { ClipPrimitive } from "./ClipPrimitive.ts";
import type { ClipVectorProps } from "./ClipProps.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { ClipPlaneContainment, type PolygonClipper } from "./PolygonClipper.ts";

/** The clip of a view or model: it keeps what each of its primitives keeps, and everything without primitives. */
export class ClipVector implements Clipper, PolygonClipper {
  private readonly _clips: ClipPrimitive[];
  /** Points outside of it are outside of the clip. Empty means no limit. */
  readonly boundingRange: Range3d = Range3d.createNull();
  private clipNodeProxy: BooleanClipNodeIntersection | undefined;
  /** The part of a segment's length that must be inside for all of it to be inside. */
  private static readonly TARGET_FRACTION_SUM = 1 - Geometry.smallFraction;

  private constructor(clips: ClipPrimitive[]) {
    this._clips = clips;
  }

  static createEmpty(result?: ClipVector): ClipVector {
    if (!result) return new ClipVector([]);
    result.clear();
    return result;
  }

  /** Adopts the array without copying. */
  static createCapture(clips: ClipPrimitive[], result?: ClipVector): ClipVector {
    if (!result) return new ClipVector(clips);
    result.clear();
    for (const clip of clips) result.appendReference(clip);
    return result;
  }

  /** What can't be read as a primitive is left out. Anything but an array gives an empty vector. */
  static fromJSON(json?: unknown, result?: ClipVector): ClipVector {
    const vector = ClipVector.createEmpty(result);
    for (const clip of Array.isArray(json) ? json : []) {
      const primitive = ClipPrimitive.fromJSON(clip);
      if (primitive) vector.appendReference(primitive);
    }
    return vector;
  }

  toJSON(): ClipVectorProps {
    return this._clips.map((clip) => clip.toJSON());
  }

  /** The vector's own primitives. */
  get clips(): readonly ClipPrimitive[] {
    return this._clips;
  }

  /** Whether there is anything to clip with. */
  get isValid(): boolean {
    return this._clips.length > 0;
  }

  /** Appends the primitive itself, not a copy. */
  appendReference(clip: ClipPrimitive): void {
    this._clips.push(clip);
    this.clipNodeProxy = undefined;
  }

  clear(): void {
    this._clips.length = 0;
    this.clipNodeProxy = undefined;
  }

  // Points

  isPointOnOrInside(point: XYAndZ, onTolerance: number = Geometry.smallMetricDistance): boolean {
    if (!this.boundingRange.isNull && !this.boundingRange.containsPoint(point)) return false;
    return this._clips.every((clip) => clip.pointInside(point, onTolerance));
  }

  /**
   * A quick test of a polygon or body by its corners. It is `Ambiguous` unless all primitives say the same.
   * @param ignoreMasks take the polygon of a mask for what is kept
   */
  classifyPointContainment(points: readonly XYAndZ[], ignoreMasks: boolean = false): ClipPlaneContainment {
    let result: ClipPlaneContainment = ClipPlaneContainment.Ambiguous;
    for (const clip of this._clips) {
      const containment = clip.classifyPointContainment(points, ignoreMasks);
      if (containment === ClipPlaneContainment.Ambiguous) return containment;
      if (result !== ClipPlaneContainment.Ambiguous && result !== containment) return ClipPlaneContainment.Ambiguous;
      result = containment;
    }
    return result;
  }

  // Line strings

  isAnyLineStringPointInside(points: readonly Point3d[]): boolean {
    for (let i = 0; i + 1 < points.length; i++) {
      if (this.findInsideIntervals(points[i], points[i + 1]).length > 0) return true;
    }
    return false;
  }

  isLineStringCompletelyContained(points: readonly Point3d[]): boolean {
    for (let i = 0; i + 1 < points.length; i++) {
      const intervals = this.findInsideIntervals(points[i], points[i + 1]);
      const length = intervals.reduce((sum, interval) => sum + interval.length(), 0);
      if (length < ClipVector.TARGET_FRACTION_SUM) return false;
    }
    return true;
  }

  /** The sorted stretches of a segment inside all primitives, as fractions. They may be single points. */
  private findInsideIntervals(pointA: Point3d, pointB: Point3d): Range1d[] {
    let inside = [new Range1d(0, 1)];
    for (const clip of this._clips) {
      const intervals: Range1d[] = [];
      clip.announceClippedSegmentIntervals(0, 1, pointA, pointB, (fraction0, fraction1) => {
        intervals.push(new Range1d(fraction0, fraction1));
      });
      Range1dArray.simplifySortUnion(intervals);
      inside = Range1dArray.intersectSorted(inside, intervals);
    }
    return inside;
  }

  // Curves and polygons

  /** Prepares the clipper for curves and polygons. Returns whether any primitive has planes. */
  ensureProxyClipNode(): boolean {
    return this.getProxyClipNode().children.length > 0;
  }

  private getProxyClipNode(): BooleanClipNodeIntersection {
    if (!this.clipNodeProxy) {
      this.clipNodeProxy = new BooleanClipNodeIntersection(true);
      for (const clip of this._clips) {
        const planes = clip.fetchClipPlanesRef();
        if (planes) this.clipNodeProxy.captureChild(planes);
      }
    }
    return this.clipNodeProxy;
  }

  private getClipper(): BooleanClipNodeIntersection | ConvexClipPlaneSet {
    return this.ensureProxyClipNode() ? this.getProxyClipNode() : everything;
  }

  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    return this.getClipper().announceClippedSegmentIntervals(fraction0, fraction1, pointA, pointB, announce);
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    return this.getClipper().announceClippedArcIntervals(arc, announce);
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    return this.getClipper().announceClippedCurveIntervals(curve, announce);
  }

  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    this.getClipper().appendPolygonClip(xyz, insideFragments, outsideFragments, arrayCache);
  }

  // Movement

  /** Moves the clip with space. False, with nothing changed, for a singular transform. */
  transformInPlace(transform: Transform): boolean {
    if (!transform.computeCachedInverse()) return false;
    for (const clip of this._clips) clip.transformInPlace(transform);
    if (!this.boundingRange.isNull) transform.multiplyRange(this.boundingRange, this.boundingRange);
    return true;
  }

  /** See `ClipPlane.multiplyPlaneByMatrix4d`. */
  multiplyPlanesByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    const factor = invert ? matrix.createInverse() : matrix;
    if (!factor) return false;
    for (const clip of this._clips) clip.multiplyPlanesByMatrix4d(factor, false, transpose);
    return true;
  }
}

/** Holds no planes, and so all of space. */
const everything = new ConvexClipPlaneSet();
