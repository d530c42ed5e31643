import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { AnnounceCurveInterval, AnnounceInterval, Clipper } from "#geometry/curves/Clipper.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import { type ClipPlane, findArcCrossings, findCurveCrossings } from "./ClipPlane.ts";
import type { UnionOfConvexClipPlaneSetsProps } from "./ClipProps.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { ClipPlaneContainment, type PolygonClipper } from "./PolygonClipper.ts";
import { ClipStepAction, doPolygonClipSequence } from "./polygonFragments.ts";
import { selectIntervals01 } from "./selectIntervals01.ts";

/** What lies inside any of some convex sets: a region of any form. Nothing is inside without sets. */
export class UnionOfConvexClipPlaneSets implements Clipper, PolygonClipper {
  private readonly _convexSets: ConvexClipPlaneSet[] = [];

  static createEmpty(result?: UnionOfConvexClipPlaneSets): UnionOfConvexClipPlaneSets {
    if (!result) return new UnionOfConvexClipPlaneSets();
    result._convexSets.length = 0;
    return result;
  }

  /** Holds the sets themselves, not copies. */
  static createConvexSets(
    convexSets: readonly ConvexClipPlaneSet[],
    result?: UnionOfConvexClipPlaneSets,
  ): UnionOfConvexClipPlaneSets {
    const sets = [...convexSets];
    const union = UnionOfConvexClipPlaneSets.createEmpty(result);
    for (const set of sets) union._convexSets.push(set);
    return union;
  }

  /** An empty union for what isn't an array. */
  static fromJSON(json?: unknown, result?: UnionOfConvexClipPlaneSets): UnionOfConvexClipPlaneSets {
    const sets = Array.isArray(json) ? json.map((set) => ConvexClipPlaneSet.fromJSON(set)) : [];
    return UnionOfConvexClipPlaneSets.createConvexSets(sets, result);
  }

  toJSON(): UnionOfConvexClipPlaneSetsProps {
    return this._convexSets.map((set) => set.toJSON());
  }

  clone(result?: UnionOfConvexClipPlaneSets): UnionOfConvexClipPlaneSets {
    return UnionOfConvexClipPlaneSets.createConvexSets(
      this._convexSets.map((set) => set.clone()),
      result,
    );
  }

  // Sets

  /** The union's own array, which may be changed in place. */
  get convexSets(): ConvexClipPlaneSet[] {
    return this._convexSets;
  }

  addConvexSet(set: ConvexClipPlaneSet | undefined): void {
    if (set) this._convexSets.push(set);
  }

  /** Adds the space below the low level, and that above the high one. */
  addOutsideZClipSets(invisible: boolean, zLow?: number, zHigh?: number): void {
    for (const [low, high] of [
      [undefined, zLow],
      [zHigh, undefined],
    ]) {
      if (low === undefined && high === undefined) continue;
      const set = new ConvexClipPlaneSet();
      set.addZClipPlanes(invisible, low, high);
      this._convexSets.push(set);
    }
  }

  // Points

  isPointOnOrInside(point: XYAndZ, tolerance?: number): boolean {
    return this._convexSets.some((set) => set.isPointOnOrInside(point, tolerance));
  }

  /** What the first set says that doesn't find all points outside. See `ConvexClipPlaneSet.classifyPointContainment`. */
  classifyPointContainment(points: readonly XYAndZ[], onIsOutside: boolean): ClipPlaneContainment {
    for (const set of this._convexSets) {
      const containment = set.classifyPointContainment(points, onIsOutside);
      if (containment !== ClipPlaneContainment.StronglyOutside) return containment;
    }
    return ClipPlaneContainment.StronglyOutside;
  }

  /** See `ConvexClipPlaneSet.computePlanePlanePlaneIntersections`. Each set looks at its own planes only. */
  computePlanePlanePlaneIntersectionsInAllConvexSets(
    points: Point3d[] | undefined,
    rangeToExtend: Range3d | undefined,
    transform?: Transform,
    testContainment: boolean = true,
  ): number {
    let count = 0;
    for (const set of this._convexSets) {
      count += set.computePlanePlanePlaneIntersections(points, rangeToExtend, transform, testContainment);
    }
    return count;
  }

  // Curves

  /**
   * Whether the whole line of a ray, behind its origin too, meets the union.
   * @param maximalRange becomes the range of all stretches inside, in lengths of the ray's direction
   */
  hasIntersectionWithRay(ray: Ray3d, maximalRange?: Range1d): boolean {
    if (!maximalRange) return this._convexSets.some((set) => set.hasIntersectionWithRay(ray));
    maximalRange.setNull();
    const stretch = Range1d.createNull();
    for (const set of this._convexSets) {
      if (set.hasIntersectionWithRay(ray, stretch)) maximalRange.extendRange(stretch);
    }
    return !maximalRange.isNull;
  }

  isAnyPointInOrOnFromSegment(segment: LineSegment3d): boolean {
    return this._convexSets.some((set) => set.isAnyPointInOrOnFromSegment(segment));
  }

  /** Appends the stretches of a segment inside the sets, as fractions. Those of sets that overlap overlap too. */
  appendIntervalsFromSegment(segment: LineSegment3d, intervals: Range1d[]): void {
    this.announceClippedSegmentIntervals(0, 1, segment.point0Ref, segment.point1Ref, (fraction0, fraction1) => {
      intervals.push(new Range1d(fraction0, fraction1));
    });
  }

  /** Each set announces its own stretch. Those of sets that overlap overlap too. */
  announceClippedSegmentIntervals(
    fraction0: number,
    fraction1: number,
    pointA: Point3d,
    pointB: Point3d,
    announce?: AnnounceInterval,
  ): boolean {
    let isAnyInside = false;
    for (const set of this._convexSets) {
      if (set.announceClippedSegmentIntervals(fraction0, fraction1, pointA, pointB, announce)) isAnyInside = true;
    }
    return isAnyInside;
  }

  announceClippedArcIntervals(arc: Arc3d, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(arc, findArcCrossings(arc, this.allPlanes()), this, announce);
  }

  announceClippedCurveIntervals(curve: CurvePrimitive, announce?: AnnounceCurveInterval): boolean {
    return selectIntervals01(curve, findCurveCrossings(curve, this.allPlanes()), this, announce);
  }

  private allPlanes(): ClipPlane[] {
    return this._convexSets.flatMap((set) => set.planes);
  }

  // Polygons

  /** Appends the part of a convex polygon inside each set that has any. Those of sets that overlap overlap too. */
  polygonClip(input: GrowableXYZArray | readonly XYAndZ[], output: GrowableXYZArray[]): void {
    for (const set of this._convexSets) {
      const part = new GrowableXYZArray();
      set.polygonClip(input, part);
      if (part.length > 0) output.push(part);
    }
  }

  /** Here no two parts overlap, even if sets do. */
  appendPolygonClip(
    xyz: GrowableXYZArray,
    insideFragments: GrowableXYZArray[],
    outsideFragments: GrowableXYZArray[],
    arrayCache: GrowableXYZArrayCache,
  ): void {
    const { acceptIn, acceptOut, passToNextStep } = ClipStepAction;
    doPolygonClipSequence(
      xyz,
      this._convexSets,
      insideFragments,
      outsideFragments,
      undefined,
      acceptIn,
      passToNextStep,
      acceptOut,
      arrayCache,
    );
  }

  // Movement

  /** Moves the planes with space. False, with nothing changed, for a singular transform. */
  transformInPlace(transform: Transform): boolean {
    if (!transform.computeCachedInverse()) return false;
    for (const set of this._convexSets) set.transformInPlace(transform);
    return true;
  }

  /** See `ClipPlane.multiplyPlaneByMatrix4d`. */
  multiplyPlanesByMatrix4d(matrix: Matrix4d, invert: boolean = true, transpose: boolean = true): boolean {
    const factor = invert ? matrix.createInverse() : matrix;
    if (!factor) return false;
    for (const set of this._convexSets) set.multiplyPlanesByMatrix4d(factor, false, transpose);
    return true;
  }
}
