import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { Range3d } from "#geometry/foundation/Range3d.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import { PlaneCutLoop, PlaneCutLoopSet } from "./PlaneCutLoopSet.ts";
import { packPolygon } from "./packPolygon.ts";

/**
 * Cuts polygons with planes. The inside of a plane is the side of its normal. Vertices within the tolerance of a plane
 * count as on it and belong to both sides, so that no slivers are cut off. Two polygons with a common edge are cut at
 * the very same point.
 */
export const IndexedXYZCollectionPolygonOps = {
  // Convex polygons

  /**
   * Reduces a convex polygon to its part on one side of the plane, and to nothing if that has no area. A polygon that
   * lies in the plane is inside.
   * @param work lends its room
   */
  clipConvexPolygonInPlace(
    plane: Plane3d,
    xyz: GrowableXYZArray,
    work: GrowableXYZArray,
    inside: boolean = true,
    tolerance: number = Geometry.smallMetricDistance,
  ): void {
    measureAltitudes(plane, xyz);
    keepSide(xyz, work, inside, tolerance);
  },

  /**
   * Fills `inside` and `outside` with the parts of a convex polygon on the two sides of the plane. A part without area
   * is empty, and a polygon that lies in the plane is inside.
   * @param altitudeRange becomes the range of the vertices' altitudes
   */
  splitConvexPolygonInsideOutsidePlane(
    plane: Plane3d,
    xyz: IndexedXYZCollection,
    inside: GrowableXYZArray,
    outside: GrowableXYZArray,
    altitudeRange?: Range1d,
  ): void {
    const polygon = packPolygon(xyz);
    measureAltitudes(plane, polygon);
    altitudeRange?.setFrom(range);
    inside.clear();
    outside.clear();
    pushSide(polygon, true, Geometry.smallMetricDistance, inside);
    pushSide(polygon, false, Geometry.smallMetricDistance, outside);
  },

  /** Reduces a convex polygon to its part in the box, and to nothing if that has no area. */
  intersectRangeConvexPolygonInPlace(box: Range3d, xyz: GrowableXYZArray): void {
    if (box.isNull) xyz.clear();
    for (let axis = 0; axis < 3 && xyz.length > 0; axis++) {
      measureAlongAxis(xyz, axis, 1, box.low.at(axis));
      keepSide(xyz, clipWork, true, Geometry.smallMetricDistance);
      measureAlongAxis(xyz, axis, -1, box.high.at(axis));
      keepSide(xyz, clipWork, true, Geometry.smallMetricDistance);
    }
  },

  // Any polygons

  /**
   * Fills `crossings` with the points at which the edges pass through the plane and with the vertices exactly on it, in
   * the order of the polygon, beginning with the edge that closes it.
   */
  polygonPlaneCrossings(plane: Plane3d, xyz: IndexedXYZCollection, crossings: Point3d[]): void {
    crossings.length = 0;
    const count = xyz.length;
    if (count < 2) return;
    let previous = count - 1;
    let a0 = xyz.evaluateUncheckedIndexPlaneAltitude(previous, plane);
    for (let i = 0; i < count; i++) {
      const a1 = xyz.evaluateUncheckedIndexPlaneAltitude(i, plane);
      if (a0 * a1 < 0) crossings.push(xyz.interpolateUncheckedIndexIndex(previous, -a0 / (a1 - a0), i));
      if (a1 === 0) crossings.push(xyz.getPoint3dAtUncheckedPointIndex(i));
      previous = i;
      a0 = a1;
    }
  },

  /**
   * Finds the pieces of a polygon's boundary inside the plane, as input loops for `reorderCutLoops`. A polygon that is
   * inside as a whole gives one loop without an edge on the plane.
   */
  gatherCutLoopsFromPlaneClip(
    plane: Plane3d,
    xyz: IndexedXYZCollection,
    tolerance: number = Geometry.smallMetricDistance,
  ): PlaneCutLoopSet {
    const polygon = packPolygon(xyz);
    const loops = new PlaneCutLoopSet();
    measureAltitudes(plane, polygon);
    if (polygon.length > 0 && range.low >= -tolerance) loops.inputLoops.push(new PlaneCutLoop(polygon.clone()));
    if (range.low >= -tolerance || range.high <= tolerance) return loops;
    const count = polygon.length;
    let previous = 0;
    while (altitudes[previous] >= -tolerance) previous++;
    let piece: GrowableXYZArray | undefined;
    for (let rest = count; rest > 0; rest--) {
      const i = previous + 1 < count ? previous + 1 : 0;
      if (altitudes[i] > tolerance) {
        if (!piece) {
          piece = new GrowableXYZArray();
          pushPointOnPlane(polygon, i, previous, tolerance, piece);
        }
        piece.pushFromGrowableXYZArray(polygon, i);
      } else if (piece) {
        pushPointOnPlane(polygon, previous, i, tolerance, piece);
        loops.inputLoops.push(PlaneCutLoop.createCut(piece));
        piece = undefined;
      }
      previous = i;
    }
    return loops;
  },

  /**
   * Joins the loops that belong to the same part of a polygon, and appends the parts to `outputLoops`. With a single
   * loop there is nothing to do, and `outputLoops` stays as it is.
   */
  reorderCutLoops(loops: PlaneCutLoopSet): void {
    const { inputLoops, outputLoops } = loops;
    if (inputLoops.length > 2) {
      loops.sortAndMergeLoops();
    } else if (inputLoops.length === 2) {
      const [first, second] = inputLoops;
      if (!first.edge || !second.edge) return;
      // Edges that run opposite ways are the two sides of the same cut.
      const isSeparate = first.edge.direction.dotProduct(second.edge.direction) > 0;
      if (!isSeparate) first.append(second);
      outputLoops.push(first);
      if (isSeparate) outputLoops.push(second);
    }
  },
};

// Scratch space: each call overwrites these.
/** The altitudes of the vertices, in their order. */
let altitudes = new Float64Array(16);
/** The range of the altitudes. */
const range = new Range1d();
const clipWork = new GrowableXYZArray();

function measureAltitudes(plane: Plane3d, xyz: GrowableXYZArray): void {
  startMeasuring(xyz.length);
  const data = xyz.float64Data;
  for (let i = 0; i < xyz.length; i++) {
    altitudes[i] = plane.altitudeXYZ(data[3 * i], data[3 * i + 1], data[3 * i + 2]);
    range.extendX(altitudes[i]);
  }
}

/** The altitudes from a plane across a coordinate axis, with its normal along the axis or against it. */
function measureAlongAxis(xyz: GrowableXYZArray, axis: number, sign: 1 | -1, limit: number): void {
  startMeasuring(xyz.length);
  const data = xyz.float64Data;
  for (let i = 0; i < xyz.length; i++) {
    altitudes[i] = sign * (data[3 * i + axis] - limit);
    range.extendX(altitudes[i]);
  }
}

function startMeasuring(count: number): void {
  if (count > altitudes.length) altitudes = new Float64Array(2 * count);
  range.setNull();
}

function keepSide(xyz: GrowableXYZArray, work: GrowableXYZArray, inside: boolean, tolerance: number): void {
  const isWhole = inside ? range.low >= -tolerance : range.low < -tolerance && range.high <= tolerance;
  if (isWhole) return;
  work.clear();
  pushSide(xyz, inside, tolerance, work);
  xyz.clear();
  // One by one: for a few points, this is faster than copying them at once, and allocates nothing.
  for (let i = 0; i < work.length; i++) xyz.pushFromGrowableXYZArray(work, i);
}

/** Appends the part of a convex polygon on one side of the plane from which the altitudes were measured. */
function pushSide(xyz: GrowableXYZArray, inside: boolean, tolerance: number, part: GrowableXYZArray): void {
  const isInside = range.low >= -tolerance;
  const isOutside = !isInside && range.high <= tolerance;
  if (inside ? isOutside : isInside) return;
  const count = xyz.length;
  for (let i = 0; i < count; i++) {
    const next = i + 1 < count ? i + 1 : 0;
    const a0 = altitudes[i];
    const a1 = altitudes[next];
    if (inside ? a0 >= -tolerance : a0 <= tolerance) part.pushFromGrowableXYZArray(xyz, i);
    if (a0 > tolerance && a1 < -tolerance) pushCrossing(xyz, i, next, part);
    else if (a0 < -tolerance && a1 > tolerance) pushCrossing(xyz, next, i, part);
  }
}

/** Appends where the edge meets the plane: at its second vertex if that is on the plane, or else between the two. */
function pushPointOnPlane(
  xyz: GrowableXYZArray,
  insideIndex: number,
  index: number,
  tolerance: number,
  part: GrowableXYZArray,
): void {
  if (altitudes[index] < -tolerance) pushCrossing(xyz, insideIndex, index, part);
  else part.pushFromGrowableXYZArray(xyz, index);
}

/** Always from inside to outside, so that the rounding is the same for the polygon on the other side of the edge. */
function pushCrossing(xyz: GrowableXYZArray, insideIndex: number, outsideIndex: number, part: GrowableXYZArray): void {
  const a0 = altitudes[insideIndex];
  part.pushInterpolatedFromGrowableXYZArray(xyz, insideIndex, a0 / (a0 - altitudes[outsideIndex]), outsideIndex);
}
