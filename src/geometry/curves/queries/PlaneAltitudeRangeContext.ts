/*
 * Measures how far geometry reaches below and above a plane, and keeps the points where it does.
 * The static methods turn a direction into a plane, send the geometry through a context and read
 * off points, distances or fractions. Each handler reduces its kind of geometry to points that can
 * be extreme, and all of them end in `announcePoint`, which alone updates the range and the two
 * points. Smooth curves are searched for tangents parallel to the plane, while round solids and
 * spline surfaces are sampled and then searched. Results add up over everything a context
 * receives.
 */
import type { IndexedXYZCollection } from "#geometry/arrays/IndexedXYZCollection.ts";
import type { Arc3d } from "#geometry/curves/Arc3d.ts";
import type { CoordinateXYZ } from "#geometry/curves/CoordinateXYZ.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { GeometryHandler } from "#geometry/curves/GeometryHandler.ts";
import { GeometryQuery } from "#geometry/curves/GeometryQuery.ts";
import { LineSegment3d } from "#geometry/curves/LineSegment3d.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import type { PointString3d } from "#geometry/curves/PointString3d.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, type Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range1d } from "#geometry/foundation/Range1d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import { SineCosinePolynomial } from "#geometry/numerics/roots/SineCosinePolynomial.ts";
import { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurveRootStrokeHandler } from "./CurveRootStrokeHandler.ts";
import { findLowest } from "./findLowestBetween.ts";

/** What solids show of themselves: sections that cover their surface from one end to the other. */
interface SectionedSolid extends GeometryQuery {
  /**
   * `searchSections` and `handleEndSections` pass fractions from 0 to 1 and skip a section that is
   * `undefined`.
   */
  constantVSection(vFraction: number): CurveCollection | undefined;
}

interface SplineSurface extends GeometryQuery {
  uvFractionToPoint(u: number, v: number, result?: Point3d): Point3d;
  /**
   * 0 asks for the count in the u direction, 1 for the one in v.
   */
  numPolesUV(select: 0 | 1): number;
}

/** How many sections are looked at before the extreme one is searched for: round a full turn, one for every 10 degrees. */
const numSections = 36;

/** Geometry of any kind, packed points or an array of points. */
export type ExtremeSource = GeometryQuery | IndexedXYZCollection | readonly XYAndZ[];

/** A direction from the origin, or from the origin of a ray. */
export type ExtremeDirection = Vector3d | Ray3d;

/** Finds the lowest and the highest point of geometry over a plane. */
export class PlaneAltitudeRangeContext extends GeometryHandler {
  readonly plane: Plane3dByOriginAndUnitNormal;
  /**
   * Signed distances from the plane, negative on the side its normal points away from. `low`
   * belongs to `lowPoint` and `high` to `highPoint`, so change them only through `announcePoint`.
   */
  readonly range: Range1d = Range1d.createNull();
  /** `undefined` until there is a point. */
  lowPoint?: Point3d = undefined;
  highPoint?: Point3d = undefined;
  private readonly polynomial = new SineCosinePolynomial(0, 0, 0);
  /**
   * Scratch space that the next evaluation overwrites, so nothing may hold on to it;
   * `announcePoint` copies coordinates for this reason.
   */
  private readonly _point = new Point3d();

  constructor(plane: Plane3dByOriginAndUnitNormal) {
    super();
    this.plane = plane;
  }

  /** What was seen of the geometry along a direction; `undefined` for a zero direction. */
  static findExtremesInDirection(
    geometry: ExtremeSource,
    direction: ExtremeDirection,
  ): PlaneAltitudeRangeContext | undefined {
    const isRay = direction instanceof Ray3d;
    const origin = isRay ? direction.origin : new Point3d();
    // Altitudes count from this origin: along z, the point (0, 0, 7) is at 7 for a plain vector,
    // but at 2 for a ray that starts at (0, 0, 5).
    const plane = Plane3dByOriginAndUnitNormal.create(origin, isRay ? direction.direction : direction);
    if (!plane) return undefined;
    const context = new PlaneAltitudeRangeContext(plane);
    // Packed points are told from a plain array by their accessor method, after geometry objects
    // have been ruled out.
    if (geometry instanceof GeometryQuery) geometry.dispatchToGeometryHandler(context);
    else if ("getPoint3dAtUncheckedPointIndex" in geometry) context.announcePoints(geometry);
    else for (const point of geometry) context.announcePoint(point);
    return context;
  }

  /** The segment from the lowest to the highest point; `undefined` without points. */
  static findExtremePointsInDirection(
    geometry: ExtremeSource,
    direction: ExtremeDirection,
    lowHigh?: LineSegment3d,
  ): LineSegment3d | undefined {
    const context = PlaneAltitudeRangeContext.findExtremesInDirection(geometry, direction);
    if (!context?.lowPoint || !context.highPoint) return undefined;
    return LineSegment3d.create(context.lowPoint, context.highPoint, lowHigh);
  }

  /** The distances along the direction; null without points. */
  static findExtremeAltitudesInDirection(
    geometry: ExtremeSource,
    direction: ExtremeDirection,
    lowHigh?: Range1d,
  ): Range1d | undefined {
    const range = PlaneAltitudeRangeContext.findExtremesInDirection(geometry, direction)?.range;
    // A zero direction gives `undefined` here and leaves `lowHigh` untouched; geometry without
    // points gives a null range, which is copied like any other.
    if (!range || !lowHigh) return range;
    lowHigh.setFrom(range);
    return lowHigh;
  }

  /**
   * Like `findExtremeAltitudesInDirection`, in lengths of the direction: the fractions of the ray at which the geometry
   * begins and ends.
   */
  static findExtremeFractionsAlongDirection(
    geometry: ExtremeSource,
    direction: ExtremeDirection,
    lowHigh?: Range1d,
  ): Range1d | undefined {
    const range = PlaneAltitudeRangeContext.findExtremeAltitudesInDirection(geometry, direction, lowHigh);
    const vector = direction instanceof Ray3d ? direction.direction : direction;
    // The plane has a unit normal, so altitudes are true distances. Dividing by the length of the
    // direction makes them fractions: with a direction of length 2, altitudes 4 to 10 become 2 to
    // 5.
    const scale = Geometry.conditionalDivideCoordinate(1, vector.magnitude());
    if (!range || scale === undefined) return undefined;
    // A null range has no real ends to scale and is returned as it is.
    if (!range.isNull) {
      range.low *= scale;
      range.high *= scale;
    }
    return range;
  }

  /**
   * Both ends are tested independently, because the first point is the lowest and the highest at
   * once. The coordinates are copied into a point owned by the context, which later extremes
   * reuse, so callers may lend a scratch point.
   */
  announcePoint(point: XYAndZ): void {
    const altitude = this.plane.altitude(point);
    if (this.range.extendLow(altitude)) this.lowPoint = Point3d.create(point.x, point.y, point.z, this.lowPoint);
    if (this.range.extendHigh(altitude)) this.highPoint = Point3d.create(point.x, point.y, point.z, this.highPoint);
  }

  announcePoints(points: IndexedXYZCollection): void {
    const { length } = points;
    for (let i = 0; i < length; i++) this.announcePoint(points.getPoint3dAtUncheckedPointIndex(i, this._point));
  }

  /**
   * Altitude changes linearly along a straight line, so the ends are enough; the same holds for
   * the vertices of line strings and meshes.
   */
  handleLineSegment3d(segment: LineSegment3d): void {
    this.announcePoint(segment.point0Ref);
    this.announcePoint(segment.point1Ref);
  }

  handleLineString3d(lineString: LineString3d): void {
    this.announcePoints(lineString.packedPoints);
  }

  /** The extremes of the whole ellipse are opposite each other. */
  handleArc3d(arc: Arc3d): void {
    // Along the arc the altitude is a constant plus a sine and a cosine term, so one angle gives
    // one extreme and half a turn further gives the other. Either may lie outside the sweep: if
    // they are at 45 and 225 degrees on an arc from 0 to 90, only the first counts, and the lower
    // limit comes from an end point.
    const radians = arc.getPlaneAltitudeSineCosinePolynomial(this.plane, this.polynomial).referenceMinMaxRadians();
    for (const extreme of [radians, radians + Math.PI]) {
      if (arc.sweep.isRadiansInSweep(extreme)) this.announcePoint(arc.radiansToPoint(extreme, this._point));
    }
    this.announcePoint(arc.startPoint(this._point));
    this.announcePoint(arc.endPoint(this._point));
  }

  handleBSplineCurve3d(curve: CurvePrimitive): void {
    this.searchCurve(curve);
  }

  handleBSplineCurve3dH(curve: CurvePrimitive): void {
    this.searchCurve(curve);
  }

  handleBezierCurve3d(curve: CurvePrimitive): void {
    this.searchCurve(curve);
  }

  handleBezierCurve3dH(curve: CurvePrimitive): void {
    this.searchCurve(curve);
  }

  handleTransitionSpiral(spiral: CurvePrimitive): void {
    this.searchCurve(spiral);
  }

  /**
   * The ends are announced separately, since a curve can be lowest or highest there without being
   * parallel to the plane. The handler then adds the level places in between.
   */
  private searchCurve(curve: CurvePrimitive): void {
    this.announcePoint(curve.startPoint(this._point));
    this.announcePoint(curve.endPoint(this._point));
    curve.emitStrokableParts(new LevelTangentHandler(this));
  }

  /**
   * Nested collections come back to this method through the dispatch, so any depth works.
   */
  override handleCurveCollection(collection: CurveCollection): void {
    for (const child of collection.children) child.dispatchToGeometryHandler(this);
  }

  override handleCoordinateXYZ(point: CoordinateXYZ): void {
    this.announcePoint(point.point);
  }

  override handlePointString3d(points: PointString3d): void {
    for (const point of points.points) this.announcePoint(point);
  }

  override handleIndexedPolyface(
    mesh: GeometryQuery & { readonly data: { readonly point: IndexedXYZCollection } },
  ): void {
    this.announcePoints(mesh.data.point);
  }

  // Straight lines run from one section to the next.

  override handleBox(box: SectionedSolid): void {
    this.handleEndSections(box);
  }

  override handleCone(cone: SectionedSolid): void {
    this.handleEndSections(cone);
  }

  override handleLinearSweep(sweep: SectionedSolid): void {
    this.handleEndSections(sweep);
  }

  override handleRuledSweep(
    sweep: GeometryQuery & { getSweepContoursRef(): readonly { readonly curves: CurveCollection }[] },
  ): void {
    // Every contour is needed, not just the first and last, because one in the middle may stick
    // out farthest.
    for (const { curves } of sweep.getSweepContoursRef()) curves.dispatchToGeometryHandler(this);
  }

  private handleEndSections(solid: SectionedSolid): void {
    for (const v of [0, 1]) solid.constantVSection(v)?.dispatchToGeometryHandler(this);
  }

  // Between round sections, others may reach farther.

  override handleSphere(sphere: SectionedSolid): void {
    this.searchSections(sphere);
  }

  override handleTorusPipe(torus: SectionedSolid): void {
    this.searchSections(torus);
  }

  override handleRotationalSweep(sweep: SectionedSolid): void {
    this.searchSections(sweep);
  }

  /**
   * Each trial section gets its own context: this one may already hold a wider range, which would
   * hide the section's own limits. Only the two sections found are sent to this context, so that
   * it receives their points as well.
   */
  private searchSections(solid: SectionedSolid): void {
    const rangeAt = (v: number) => {
      const section = new PlaneAltitudeRangeContext(this.plane);
      solid.constantVSection(v)?.dispatchToGeometryHandler(section);
      return section.range;
    };
    const lowest = findLowest((v) => rangeAt(v).low, numSections);
    // The negated upper limit turns the search for the highest section into one for the lowest
    // value: a limit of 8 competes as -8.
    const highest = findLowest((v) => -rangeAt(v).high, numSections);
    for (const v of [lowest, highest]) solid.constantVSection(v)?.dispatchToGeometryHandler(this);
  }

  override handleBSplineSurface3d(surface: SplineSurface): void {
    this.searchSurface(surface);
  }

  override handleBSplineSurface3dH(surface: SplineSurface): void {
    this.searchSurface(surface);
  }

  private searchSurface(surface: SplineSurface): void {
    // The sampling follows the number of poles: 6 poles in u and 5 in v give 24 and 20 steps.
    const [numStepsU, numStepsV] = ([0, 1] as const).map((select) => 4 * surface.numPolesUV(select));
    // The first pass looks for the lowest point; the second flips the sign of the altitude and so
    // finds the highest.
    for (const sign of [1, -1]) {
      const altitudeAt = (u: number, v: number) =>
        sign * this.plane.altitude(surface.uvFractionToPoint(u, v, this._point));
      // The searches are nested: for each v tried, this finds the best u, and the outer search
      // compares those results. It yields only v, so u is worked out once more for the final
      // point.
      const findU = (v: number) => findLowest((u) => altitudeAt(u, v), numStepsU);
      const v = findLowest((fraction) => altitudeAt(findU(fraction), fraction), numStepsV);
      this.announcePoint(surface.uvFractionToPoint(findU(v), v, this._point));
    }
  }
}

/** Announces the points of a curve at which it is parallel to the plane. */
class LevelTangentHandler extends CurveRootStrokeHandler {
  private readonly context: PlaneAltitudeRangeContext;

  constructor(context: PlaneAltitudeRangeContext) {
    super();
    this.context = context;
  }

  /**
   * The rate at which altitude changes along the curve; it is zero where the tangent is parallel
   * to the plane.
   */
  protected evaluateRay(ray: Ray3d): number {
    return this.context.plane.velocity(ray.direction);
  }

  /**
   * A level place need not be an extreme, but it lies on the curve, so announcing it can't widen
   * the range too far.
   */
  protected announceCandidate(_curve: CurvePrimitive, _fraction: number, point: Point3d): void {
    this.context.announcePoint(point);
  }

  announceSegmentInterval(_curve: CurvePrimitive, point0: Point3d, point1: Point3d): void {
    this.context.announcePoint(point0);
    this.context.announcePoint(point1);
  }
}
