import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Range1dArray } from "#geometry/arrays/Range1dArray.ts";
import type { Clipper } from "#geometry/curves/Clipper.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import type { AnyCurve } from "#geometry/curves/chains/CurveCollection.ts";
import { Path } from "#geometry/curves/chains/Path.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { BooleanClipChild } from "./BooleanClipNode.ts";
import { ClipPlane } from "./ClipPlane.ts";
import { ClipPrimitive, type ClipShape } from "./ClipPrimitive.ts";
import type { ClipVector } from "./ClipVector.ts";
import { ConvexClipPlaneSet } from "./ConvexClipPlaneSet.ts";
import { type AnyRegion, clipRegion, isAnyRegion } from "./clipRegion.ts";
import { createComplementaryClips } from "./createComplementaryClips.ts";
import { LineStringOffsetClipperContext } from "./LineStringOffsetClipperContext.ts";
import {
  captureOrDrop,
  distributeFragments,
  doPolygonClipParitySequence,
  doPolygonClipSequence,
} from "./polygonFragments.ts";
import { selectIntervals01 } from "./selectIntervals01.ts";
import { UnionOfConvexClipPlaneSets } from "./UnionOfConvexClipPlaneSets.ts";

/** Clips curves, polygons and ranges by any clipper, and makes clippers from other geometry. */
export const ClipUtilities = {
  selectIntervals01,
  captureOrDrop,
  distributeFragments,
  doPolygonClipSequence,
  doPolygonClipParitySequence,
  createComplementaryClips,

  // Curves

  /** The parts of a curve inside the clipper, from its start to its end. */
  collectClippedCurves(curve: CurvePrimitive, clipper: Clipper): CurvePrimitive[] {
    const stretches: Range1d[] = [];
    curve.announceClipIntervals(clipper, (fraction0, fraction1) => {
      stretches.push(Range1d.createXX(fraction0, fraction1));
    });
    return joinOverlaps(stretches).flatMap(({ low, high }) => curve.clonePartialCurve(low, high) ?? []);
  },

  /** The parts of a curve, region, path or bag inside the clipper. Regions stay regions. */
  clipAnyCurve(curve: AnyCurve, clipper: BooleanClipChild): AnyCurve[] {
    if (curve instanceof CurvePrimitive) return ClipUtilities.collectClippedCurves(curve, clipper);
    if (isAnyRegion(curve)) {
      const region = ClipUtilities.clipAnyRegion(curve, clipper);
      return region ? [region] : [];
    }
    if (!(curve instanceof Path || curve instanceof BagOfCurves)) return [];
    return (curve.children as readonly AnyCurve[]).flatMap((child) => ClipUtilities.clipAnyCurve(child, clipper));
  },

  /** The part of a planar region inside the clipper; `undefined` when there is none. */
  clipAnyRegion(region: AnyRegion, clipper: BooleanClipChild): AnyRegion | undefined {
    return clipRegion(region, clipper);
  },

  /** Announces the ends of each straight piece of a polyline inside the clipper. */
  announcePolylineClip(
    clipper: Clipper,
    points: readonly Point3d[],
    announce: (point0: Point3d, point1: Point3d) => void,
  ): void {
    for (let i = 0; i + 1 < points.length; i++) {
      const [start, end] = [points[i], points[i + 1]];
      const stretches: Range1d[] = [];
      clipper.announceClippedSegmentIntervals(0, 1, start, end, (fraction0, fraction1) => {
        stretches.push(Range1d.createXX(fraction0, fraction1));
      });
      for (const { low, high } of joinOverlaps(stretches)) {
        announce(start.interpolate(low, end), start.interpolate(high, end));
      }
    }
  },

  /** The length of a polyline inside the clipper. */
  sumPolylineClipLength(clipper: Clipper, points: readonly Point3d[]): number {
    let sum = 0;
    ClipUtilities.announcePolylineClip(clipper, points, (point0, point1) => {
      sum += point0.distance(point1);
    });
    return sum;
  },

  // Segments in xy

  /** Narrows a range of fractions of a segment to where it is in a counterclockwise triangle, as seen from above. */
  clipSegmentToCCWTriangleXY(
    pointA: XAndY,
    pointB: XAndY,
    pointC: XAndY,
    segment0: XAndY,
    segment1: XAndY,
    interval: Range1d,
    absoluteTolerance: number = 1.0e-14,
  ): void {
    const { clipSegmentToLLeftOfLineXY } = ClipUtilities;
    if (!interval.isNull) clipSegmentToLLeftOfLineXY(pointA, pointB, segment0, segment1, interval, absoluteTolerance);
    if (!interval.isNull) clipSegmentToLLeftOfLineXY(pointB, pointC, segment0, segment1, interval, absoluteTolerance);
    if (!interval.isNull) clipSegmentToLLeftOfLineXY(pointC, pointA, segment0, segment1, interval, absoluteTolerance);
  },

  /** Narrows a range of fractions of a segment to where it is on the left of a line, as seen from above. */
  clipSegmentToLLeftOfLineXY(
    linePoint0: XAndY,
    linePoint1: XAndY,
    segment0: XAndY,
    segment1: XAndY,
    interval: Range1d,
    absoluteTolerance: number = 1.0e-14,
  ): void {
    const [ux, uy] = [linePoint1.x - linePoint0.x, linePoint1.y - linePoint0.y];
    const left0 = Geometry.crossProductXYXY(ux, uy, segment0.x - linePoint0.x, segment0.y - linePoint0.y);
    const left1 = Geometry.crossProductXYXY(ux, uy, segment1.x - linePoint0.x, segment1.y - linePoint0.y);
    clipWhereNotNegative(left0 + absoluteTolerance, left1 + absoluteTolerance, interval);
  },

  /** Narrows a range of fractions of a segment to where it is below all planes. Their normals point up and out. */
  clipSegmentBelowPlanesXY(
    planes: readonly Plane3d[],
    segment0: XYAndZ,
    segment1: XYAndZ,
    interval: Range1d,
    signedAltitude: number = 1.0e-14,
  ): void {
    for (const plane of planes) {
      if (interval.isNull) return;
      ClipUtilities.clipSegmentBelowPlaneXY(plane, segment0, segment1, interval, signedAltitude);
    }
  },

  /** @param signedAltitude how far the plane is raised first */
  clipSegmentBelowPlaneXY(
    plane: Plane3d,
    segment0: XYAndZ,
    segment1: XYAndZ,
    interval: Range1d,
    signedAltitude: number = 1.0e-14,
  ): void {
    clipWhereNotNegative(
      signedAltitude - plane.altitude(segment0),
      signedAltitude - plane.altitude(segment1),
      interval,
    );
  },

  // Polygons and ranges

  /** The parts of a convex polygon in the region that the shape keeps. */
  clipPolygonToClipShapeReturnGrowableXYZArrays(
    polygon: GrowableXYZArray | readonly XYAndZ[],
    clipShape: ClipShape,
  ): GrowableXYZArray[] {
    const parts: GrowableXYZArray[] = [];
    clipShape.fetchClipPlanesRef()?.polygonClip(polygon, parts);
    return parts;
  },

  /**
   * Announces the faces of the body that a convex set and a box have in common, as closed convex loops. The loops are only
   * lent.
   * @param includeConvexSetFaces announce the faces on planes of the set
   * @param includeRangeFaces announce the faces on sides of the box
   * @param ignoreInvisiblePlanes announce no faces on planes that are `invisible`
   */
  announceLoopsOfConvexClipPlaneSetIntersectRange(
    convexSet: ConvexClipPlaneSet,
    range: Range3d,
    announce: (loop: GrowableXYZArray) => void,
    includeConvexSetFaces: boolean = true,
    includeRangeFaces: boolean = true,
    ignoreInvisiblePlanes: boolean = false,
  ): void {
    if (range.isNull) return;
    const work = new GrowableXYZArray();
    const clipAndAnnounce = (loop: GrowableXYZArray | undefined, planeToSkip?: ClipPlane) => {
      if (!loop) return;
      const part = new GrowableXYZArray();
      convexSet.polygonClip(loop, part, work, planeToSkip);
      if (part.length === 0) return;
      part.pushWrap(1);
      announce(part);
    };
    if (includeConvexSetFaces) {
      for (const plane of convexSet.planes) {
        if (!(ignoreInvisiblePlanes && plane.invisible)) clipAndAnnounce(plane.intersectRange(range), plane);
      }
    }
    if (includeRangeFaces) {
      const corners = range.corners();
      for (let i = 0; i < 6; i++) {
        clipAndAnnounce(GrowableXYZArray.create(Range3d.faceCornerIndices(i).map((corner) => corners[corner])));
      }
    }
  },

  /** The range of what a convex set and a box have in common; null when that is nothing. */
  rangeOfConvexClipPlaneSetIntersectionWithRange(convexSet: ConvexClipPlaneSet, range: Range3d): Range3d {
    const result = Range3d.createNull();
    const extend = (loop: GrowableXYZArray) => loop.extendRange(result);
    ClipUtilities.announceLoopsOfConvexClipPlaneSetIntersectRange(convexSet, range, extend, true, true, false);
    return result;
  },

  /** The range of what a clipper and a box have in common; null when that is nothing. */
  rangeOfClipperIntersectionWithRange(
    clipper: ClipPlane | ConvexClipPlaneSet | UnionOfConvexClipPlaneSets | ClipPrimitive | ClipVector,
    range: Range3d,
  ): Range3d {
    const result = Range3d.createNull();
    // The union of what one set of each member has in common with the others
    const members = toConvexSets(clipper);
    const search = (planes: readonly ClipPlane[], index: number) => {
      const common = ClipUtilities.rangeOfConvexClipPlaneSetIntersectionWithRange(
        ConvexClipPlaneSet.createPlanes(planes),
        range,
      );
      // Further members only make it smaller.
      if (common.isNull || (result.containsPoint(common.low) && result.containsPoint(common.high))) return;
      if (index === members.length) result.extendRange(common);
      else for (const set of members[index]) search([...planes, ...set.planes], index + 1);
    };
    search([], 0);
    return result;
  },

  /**
   * The space over what is not farther than given distances from a path, as seen from above.
   * @param z0 where it ends below; without a value, nowhere
   */
  createXYOffsetClipFromLineString(
    points: readonly Point3d[] | IndexedXYZCollection,
    leftOffset: number,
    rightOffset: number,
    z0?: number,
    z1?: number,
  ): UnionOfConvexClipPlaneSets {
    const path = "getXAtUncheckedPointIndex" in points ? points : new Point3dArrayCarrier([...points]);
    return LineStringOffsetClipperContext.createClipBetweenOffsets(path, leftOffset, rightOffset, z0, z1);
  },
};

/**
 * Sorts stretches of a curve and joins those that overlap: each set of a union announces its own, and what is in two of them
 * counts once. Those that only touch stay apart, and those without length are left out.
 */
function joinOverlaps(stretches: Range1d[]): Range1d[] {
  const joined: Range1d[] = [];
  Range1dArray.sort(stretches);
  for (const stretch of stretches) {
    const last = joined.at(-1);
    if (last && stretch.low < last.high - Geometry.smallFraction) last.extendHigh(stretch.high);
    else if (stretch.low < stretch.high) joined.push(stretch);
  }
  return joined;
}

/** Narrows a range to where a linear function, given by its values at 0 and 1, isn't negative. */
function clipWhereNotNegative(value0: number, value1: number, interval: Range1d): void {
  interval.clipLinearMapToInterval(value0, value1 - value0, 0, Number.MAX_VALUE);
}

/** Returns for each union that a point must be in its convex sets. */
function toConvexSets(
  clipper: ClipPlane | ConvexClipPlaneSet | UnionOfConvexClipPlaneSets | ClipPrimitive | ClipVector,
): (readonly ConvexClipPlaneSet[])[] {
  if (clipper instanceof ClipPlane) return [[ConvexClipPlaneSet.createPlanes([clipper])]];
  if (clipper instanceof ConvexClipPlaneSet) return [[clipper]];
  if (clipper instanceof UnionOfConvexClipPlaneSets) return [clipper.convexSets];
  const primitives = clipper instanceof ClipPrimitive ? [clipper] : clipper.clips;
  return primitives.flatMap((primitive) => {
    const planes = primitive.fetchClipPlanesRef();
    return planes ? [planes.convexSets] : [];
  });
}
