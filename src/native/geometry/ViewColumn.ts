import type { ElementsInAreaRequest } from "#common/rpc/model/ElementsInArea.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { GrowableXYZArrayCache } from "#geometry/arrays/GrowableXYZArrayCache.ts";
import type { ClipVector } from "#geometry/clip/ClipVector.ts";
import { ClipPlaneContainment } from "#geometry/clip/PolygonClipper.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import type { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineString3d } from "#geometry/curves/LineString3d.ts";
import { PointString3d } from "#geometry/curves/PointString3d.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { Matrix4d } from "#geometry/matrices/Matrix4d.ts";
import { PolygonOps } from "#geometry/polygons/PolygonOps.ts";
import { createStrokeOptions, facetGeometry } from "./facetGeometry.ts";

/** Where something lies. */
export interface PlaceInColumn {
  /** Whether any of it is in the column. Only what a clip leaves counts, here and below. */
  isTouched: boolean;
  reachesOut: boolean;
}

/** In degrees. */
const facetAngle = 15;
/** Curves needn't be finer, in metres. */
const finestTolerance = 1e-3;

/** What has less area, in parts of the square of its outline, is only edges. */
const leastAreaShare = 1e-9;

/** A point as planes see it: its distances from them, positive inside, and its coordinates. */
type SeenPoint = Float64Array;

/** The part of space that a view shows in a rectangle: a box, or a pyramid without its top. */
export class ViewColumn {
  /** The four sides, then rear and front, as numbers of which the first three lead inside: ax + by + cz + d >= 0. */
  readonly planes: readonly (readonly number[])[];
  readonly sideCount = 4;
  /** The box around it; `undefined` when it has no end. */
  readonly range: Range3d | undefined;
  /** ax + by + cz + d is the size of a pixel at a point, in metres. */
  private readonly pixelSize: readonly number[];

  constructor({ worldToView, rectangle }: Pick<ElementsInAreaRequest, "worldToView" | "rectangle">) {
    const { left, top, right, bottom } = rectangle;
    const [x, y, z, w] = [0, 4, 8, 12].map((start) => worldToView.slice(start, start + 4));
    /** The inside of `a * first + b * second >= 0`. */
    const combine = (a: number, first: readonly number[], b: number, second: readonly number[]) => {
      const plane = first.map((value, i) => a * value + b * second[i]);
      const length = Math.hypot(plane[0], plane[1], plane[2]) || 1;
      return plane.map((value) => value / length);
    };
    const sides = [
      combine(1, x, -left, w),
      combine(right, w, -1, x),
      combine(1, y, -top, w),
      combine(bottom, w, -1, y),
    ];
    this.planes = [...sides, combine(1, z, 0, w), combine(1, w, -1, z)];
    const [u, v, t] = x.map((value, i) => value - ((left + right) / 2) * w[i]);
    this.pixelSize = w.map((value) => value / Math.hypot(u, v, t));
    const [a, b, c, d] = [x, y, z, w] as [number, number, number, number][];
    const toWorld = Matrix4d.createRowValues(...a, ...b, ...c, ...d).createInverse();
    const corners = new Range3d(left, top, 0, right, bottom, 1).corners();
    this.range = toWorld && Range3d.createArray(corners.map((corner) => toWorld.multiplyPoint3dQuietNormalize(corner)));
  }

  /**
   * Tells by its corners where something lies that touches all faces of a box. `undefined` when only its geometry can
   * tell.
   */
  classifyBox(corners: readonly Point3d[]): "inside" | "outside" | "crossing" | undefined {
    const seen = corners.map((corner) => this.see(corner));
    const isOutside = (points: readonly SeenPoint[], planeCount: number) =>
      this.planes.slice(0, planeCount).some((_, plane) => points.every((point) => point[plane] < 0));
    if (isOutside(seen, this.planes.length)) return "outside";
    const isInside = (point: SeenPoint) => this.planes.every((_, plane) => point[plane] >= 0);
    if (seen.every(isInside)) return "inside";
    const faces = boxFaces.map((face) => face.map((corner) => seen[corner]));
    const isTouched = faces.some((face) => face.every(isInside));
    return isTouched && faces.some((face) => isOutside(face, this.sideCount)) ? "crossing" : undefined;
  }

  /** `isTouchEnough` ends the search at the first point inside. Returns `undefined` for surfaces without facets. */
  placeGeometry(
    geometry: GeometryQuery,
    clip: ClipVector | undefined,
    isTouchEnough: boolean,
  ): PlaceInColumn | undefined {
    const place: PlaceInColumn = { isTouched: false, reachesOut: false };
    const isDecided = () => (isTouchEnough ? place.isTouched : place.reachesOut);
    const tolerance = this.findPixelSize(geometry.range());
    const lines = getLines(geometry, tolerance);
    for (const line of lines ?? [])
      for (let i = 0; i < line.length && !isDecided(); i++) this.add(place, line.slice(i, i + 2).map(this.see), clip);
    if (lines) return place;
    const mesh = facetGeometry(geometry, facetAngle, tolerance);
    if (!mesh?.facetCount) return undefined;
    const { point, pointIndexToRead: corners } = mesh.data;
    const sides = this.findOuterSides(point.float64Data, point.length);
    const ownSides = 2 ** this.sideCount - 1;
    for (let facet = 0; facet < mesh.facetCount && !isDecided(); facet++) {
      const [start, end] = [mesh.facetIndex0(facet), mesh.facetIndex1(facet)];
      let [common, any] = [-1, 0];
      for (let i = start; i < end; i++) {
        common &= sides[corners[i]];
        any |= sides[corners[i]];
      }
      const mayReachOut = !place.reachesOut && (any & ownSides) !== 0;
      if (mayReachOut && !clip) place.reachesOut = true;
      // Most facets lie beyond one of the planes.
      const mayTouch = !place.isTouched && common === 0;
      if (!mayTouch && !(mayReachOut && clip)) continue;
      const polygon: SeenPoint[] = [];
      for (let i = start; i < end; i++) polygon.push(this.see(point.getPoint3dAtUncheckedPointIndex(corners[i])));
      this.add(place, polygon, clip);
    }
    return place;
  }

  /** Nobody draws a rectangle by fractions of a pixel: returns its size where a box is nearest to the eye. */
  private findPixelSize(range: Range3d): number {
    const [a, b, c, d] = this.pixelSize;
    return Math.max(finestTolerance, Math.min(...range.corners().map(({ x, y, z }) => a * x + b * y + c * z + d)));
  }

  /** For each point the planes that it lies beyond, as bits. */
  private findOuterSides(xyz: Float64Array, count: number): Uint8Array {
    const sides = new Uint8Array(count);
    for (const [i, [a, b, c, d]] of this.planes.entries())
      for (let point = 0; point < count; point++) {
        const at = 3 * point;
        if (a * xyz[at] + b * xyz[at + 1] + c * xyz[at + 2] + d < 0) sides[point] |= 1 << i;
      }
    return sides;
  }

  placeBox(corners: readonly Point3d[], clip: ClipVector | undefined): PlaceInColumn {
    const place: PlaceInColumn = { isTouched: false, reachesOut: false };
    const seen = corners.map(this.see);
    for (const face of boxFaces)
      this.add(
        place,
        face.map((corner) => seen[corner]),
        clip,
      );
    return place;
  }

  private readonly see = ({ x, y, z }: XYAndZ): SeenPoint => {
    const { planes } = this;
    const seen = new Float64Array(planes.length + 3);
    for (let i = 0; i < planes.length; i++) {
      const [a, b, c, d] = planes[i];
      seen[i] = a * x + b * y + c * z + d;
    }
    seen.set([x, y, z], planes.length);
    return seen;
  };

  /** Adds a polygon, a line of two points, or a point. */
  private add(place: PlaceInColumn, polygon: readonly SeenPoint[], clip: ClipVector | undefined): void {
    const count = this.planes.length;
    const isLeft = (part: readonly SeenPoint[]) => {
      if (part.length === 0) return false;
      const points = part.map((point) => Point3d.create(point[count], point[count + 1], point[count + 2]));
      return !clip || leavesAny(clip, points, polygon.length < 3);
    };
    for (let plane = 0; plane < this.sideCount && !place.reachesOut; plane++)
      place.reachesOut = polygon.some((point) => point[plane] < 0) && isLeft(cut(polygon, plane, -1));
    if (place.isTouched) return;
    let inside = polygon;
    for (let plane = 0; plane < count && inside.length > 0; plane++) inside = cut(inside, plane);
    place.isTouched = isLeft(inside) && (inside === polygon || polygon.length < 4 || hasArea(inside, count));
  }
}

/**
 * Whether more than edges is left of a polygon that was cut. Where it bends inwards, cutting leaves edges between its parts, also
 * between those that are gone.
 * @param at where x, y and z of each point are
 */
function hasArea(polygon: readonly SeenPoint[], at: number): boolean {
  const points = polygon.map((point) => Point3d.create(point[at], point[at + 1], point[at + 2]));
  const length = points.reduce((sum, point, i) => sum + point.distance(points[(i + 1) % points.length]), 0);
  return PolygonOps.areaNormal(points).magnitude() > leastAreaShare * length * length;
}

/** Whether a clip leaves any of a convex polygon, or of a line. */
function leavesAny(clip: ClipVector, points: Point3d[], isLine: boolean): boolean {
  if (points.some((point) => clip.isPointOnOrInside(point))) return true;
  if (isLine) return clip.isAnyLineStringPointInside(points);
  if (clip.classifyPointContainment(points) === ClipPlaneContainment.StronglyOutside) return false;
  const left: GrowableXYZArray[] = [];
  clip.appendPolygonClip(GrowableXYZArray.create(points), left, [], new GrowableXYZArrayCache());
  return left.length > 0;
}

/** In the order of `Range3d.corners`. */
const boxFaces = [
  [0, 1, 3, 2],
  [4, 5, 7, 6],
  [0, 1, 5, 4],
  [2, 3, 7, 6],
  [0, 2, 6, 4],
  [1, 3, 7, 5],
] as const;

/** Returns the part of a polygon on the inner side of a plane, or on the outer one if `sign` is -1. */
function cut(polygon: readonly SeenPoint[], plane: number, sign: 1 | -1 = 1): readonly SeenPoint[] {
  if (polygon.every((point) => sign * point[plane] >= 0)) return polygon;
  const inside: SeenPoint[] = [];
  for (const [i, start] of polygon.entries()) {
    const end = polygon[(i + 1) % polygon.length];
    const [from, to] = [sign * start[plane], sign * end[plane]];
    if (from >= 0) inside.push(start);
    if (from >= 0 !== to >= 0) {
      const fraction = from / (from - to);
      inside.push(start.map((value, j) => value + fraction * (end[j] - value)));
    }
  }
  return inside;
}

/** Returns the points of curves; `undefined` for surfaces and bodies. */
function getLines(geometry: GeometryQuery, tolerance: number): readonly (readonly Point3d[])[] | undefined {
  if (geometry instanceof PointString3d) return geometry.points.map((point) => [point]);
  const isCollection = geometry instanceof CurveCollection;
  if (isCollection ? geometry.isAnyRegion() : !(geometry instanceof CurvePrimitive)) return undefined;
  const curves = isCollection ? geometry.collectCurvePrimitives() : [geometry as CurvePrimitive];
  return curves.map((curve) => {
    const strokes = LineString3d.create();
    curve.emitStrokes(strokes, createStrokeOptions(facetAngle, tolerance));
    return strokes.points;
  });
}
