import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { PointStreamGrowableXYZArrayCollector } from "#geometry/arrays/streaming/PointStreamGrowableXYZArrayCollector.ts";
import { VariantPointDataStream } from "#geometry/arrays/streaming/VariantPointDataStream.ts";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { MultiLineStringDataVariant } from "#geometry/foundation/MultiLineStringDataVariant.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XAndY, XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { AnnounceCurveInterval, Clipper } from "./Clipper.ts";
import { CurveExtendMode, CurveExtendOptions, type VariantCurveExtendParameter } from "./CurveExtendOptions.ts";
import { CurveIntervalRole, CurveLocationDetail } from "./CurveLocationDetail.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";
import type { GeometryHandler } from "./GeometryHandler.ts";
import type { GeometryQuery } from "./GeometryQuery.ts";
import { LineSegment3d } from "./LineSegment3d.ts";
import { LineString3dBase } from "./LineString3dBase.ts";
import { OffsetOptions } from "./OffsetOptions.ts";
import type { IStrokeHandler } from "./strokes/IStrokeHandler.ts";
import { StrokeCountMap } from "./strokes/StrokeCountMap.ts";
import type { StrokeOptions } from "./strokes/StrokeOptions.ts";

/** A place on a polyline: the segment, and the fraction along it. */
export interface SegmentFraction {
  readonly index: number;
  readonly fraction: number;
}

/**
 * A polyline. Every segment takes the same share of the fractions, whatever its length: with n points, point i is at
 * fraction i / (n - 1). Beyond the ends the first and the last segment go on.
 * All curves stroke themselves into line strings.
 */
export class LineString3d extends LineString3dBase {
  get curvePrimitiveType(): "lineString" {
    return "lineString";
  }

  // Making line strings

  /** An empty line string. */
  static create(): LineString3d {
    return new LineString3d(new GrowableXYZArray());
  }

  static createPoints(points: readonly XYAndZ[]): LineString3d {
    return new LineString3d(GrowableXYZArray.create(points));
  }

  /** Adopts the array without copying. */
  static createCapture(points: GrowableXYZArray): LineString3d {
    return new LineString3d(points);
  }

  /** @param enforceClosure make the last point exactly the first one when they are close to each other */
  static createXY(points: readonly XAndY[], z: number, enforceClosure: boolean = false): LineString3d {
    const packed = new GrowableXYZArray(points.length);
    for (const { x, y } of points) packed.pushXYZ(x, y, z);
    const last = points.length - 1;
    if (enforceClosure && last > 0 && packed.almostEqualUncheckedIndexIndex(0, last)) packed.moveIndexToIndex(0, last);
    return new LineString3d(packed);
  }

  /** The rectangle at a corner, with signed lengths along x and y. */
  static createRectangleXY(point0: XYAndZ, ax: number, ay: number, closed: boolean = true): LineString3d {
    const { x, y, z } = point0;
    const points = new GrowableXYZArray(5);
    points.pushXYZ(x, y, z);
    points.pushXYZ(x + ax, y, z);
    points.pushXYZ(x + ax, y + ay, z);
    points.pushXYZ(x, y + ay, z);
    if (closed) points.pushWrap(1);
    return new LineString3d(points);
  }

  /**
   * A closed regular polygon with at least 3 edges, counterclockwise, whose first vertex lies on the x axis.
   * @param radiusToVertices false to measure the radius to the middle of the edges, the first of which then crosses the
   * x axis
   */
  static createRegularPolygonXY(
    center: XYAndZ,
    edgeCount: number,
    radius: number,
    radiusToVertices: boolean = true,
  ): LineString3d {
    const count = Math.max(3, edgeCount);
    const step = Math.PI / count;
    const vertexRadius = radiusToVertices ? radius : radius / Math.cos(step);
    const points = new GrowableXYZArray(count + 1);
    for (let i = 0; i < count; i++) {
      const radians = (2 * i - (radiusToVertices ? 0 : 1)) * step;
      points.pushXYZ(
        center.x + vertexRadius * Angle.cleanupTrigValue(Math.cos(radians)),
        center.y + vertexRadius * Angle.cleanupTrigValue(Math.sin(radians)),
        center.z,
      );
    }
    points.pushWrap(1);
    return new LineString3d(points);
  }

  /** The points at these indices, in this order. The caller sees to it that there are such points. */
  static createIndexedPoints(
    points: readonly XYAndZ[],
    indices: readonly number[],
    addClosure: boolean = false,
  ): LineString3d {
    const packed = new GrowableXYZArray(indices.length + 1);
    for (const index of indices) packed.push(points[index]);
    if (addClosure && indices.length > 1) packed.pushWrap(1);
    return new LineString3d(packed);
  }

  /** One line string for each innermost run of points that isn't empty. */
  static createArrayOfLineString3d(data: MultiLineStringDataVariant): LineString3d[] {
    const collector = new PointStreamGrowableXYZArrayCollector();
    VariantPointDataStream.streamXYZ(data, collector);
    return (collector.claimArrayOfGrowableXYZArray() ?? []).map((points) => new LineString3d(points));
  }

  /**
   * An empty line string that curves can stroke themselves into.
   * @param capacity how many points to make room for
   * @param options may ask for fractions and parameters (`needParams`), derivatives and normals (`needNormals`)
   */
  static createForStrokes(capacity: number = 0, options?: StrokeOptions): LineString3d {
    const lineString = new LineString3d(new GrowableXYZArray(Math.max(0, capacity)));
    if (options?.needParams) {
      lineString._fractions = new GrowableFloat64Array(capacity);
      lineString._uvParams = new GrowableXYArray(capacity);
    }
    if (options?.needNormals) {
      lineString._derivatives = new GrowableXYZArray(capacity);
      lineString._surfaceNormals = new GrowableXYZArray(capacity);
    }
    return lineString;
  }

  clone(): LineString3d {
    const copy = new LineString3d(new GrowableXYZArray(this._points.length));
    copy.setFrom(this);
    copy._pointIndices = this._pointIndices?.clone();
    copy._uvIndices = this._uvIndices?.clone();
    copy._normalIndices = this._normalIndices?.clone();
    return copy;
  }

  override cloneTransformed(transform: Transform): LineString3d {
    const copy = this.clone();
    copy.tryTransformInPlace(transform);
    return copy;
  }

  isAlmostEqual(other: GeometryQuery): boolean {
    return other instanceof LineString3d && GrowableXYZArray.isAlmostEqual(this._points, other._points);
  }

  dispatchToGeometryHandler<Result>(handler: GeometryHandler<Result>): Result | undefined {
    return handler.handleLineString3d(this);
  }

  /** A new segment from one point to the next; `undefined` where there is none. */
  getIndexedSegment(index: number): LineSegment3d | undefined {
    if (!(index >= 0 && index + 1 < this._points.length)) return undefined;
    return LineSegment3d.createCapture(this.pointAtUnchecked(index), this.pointAtUnchecked(index + 1));
  }

  override isPhysicallyClosedCurve(tolerance?: number, xyOnly: boolean = false): boolean {
    const { _points: points } = this;
    const last = points.length - 1;
    if (last < 0) return false;
    return xyOnly
      ? points.almostEqualXYUncheckedIndexIndex(0, last, tolerance)
      : points.almostEqualUncheckedIndexIndex(0, last, tolerance);
  }

  // Fractions

  /** The segment at a fraction. Fractions beyond an end lead to a local fraction beyond that of the end segment. */
  static mapGlobalToLocalFraction(globalFraction: number, numSegment: number): SegmentFraction {
    if (numSegment < 1) return { index: 0, fraction: 0 };
    const index = segmentIndexAt(globalFraction, numSegment);
    return { index, fraction: globalFraction * numSegment - index };
  }

  static mapLocalToGlobalFraction(index: number, localFraction: number, numSegment: number): number {
    return numSegment < 1 ? localFraction : (index + localFraction) / numSegment;
  }

  globalFractionToSegmentIndexAndLocalFraction(globalFraction: number): SegmentFraction {
    return LineString3d.mapGlobalToLocalFraction(globalFraction, this.numEdges());
  }

  /**
   * Turns a detail on one segment into one on the line string, with the detail as it was for its child.
   * @param child the object to use for the child
   */
  static convertLocalToGlobalDetail(
    detail: CurveLocationDetail,
    segmentIndex: number,
    numSegment: number,
    parent?: LineString3d,
    child?: CurveLocationDetail,
  ): CurveLocationDetail {
    const childDetail = detail.clone(child);
    childDetail.a = segmentIndex;
    detail.childDetail = childDetail;
    detail.fraction = LineString3d.mapLocalToGlobalFraction(segmentIndex, detail.fraction, numSegment);
    detail.curve = parent;
    return detail;
  }

  // Evaluation

  /** The origin for a line string without points. */
  fractionToPoint(fraction: number, result?: Point3d): Point3d {
    const { _points: points } = this;
    const numSegment = points.length - 1;
    if (numSegment < 1) return numSegment < 0 ? Point3d.createZero(result) : this.pointAtUnchecked(0, result);
    const index = segmentIndexAt(fraction, numSegment);
    const local = fraction * numSegment - index;
    const data = points.float64Data;
    const i = 3 * index;
    return Point3d.create(
      Geometry.interpolate(data[i], local, data[i + 3]),
      Geometry.interpolate(data[i + 1], local, data[i + 4]),
      Geometry.interpolate(data[i + 2], local, data[i + 5]),
      result,
    );
  }

  /** Returns the derivative of the segment; at a vertex, that of the segment that starts there. */
  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const ray = result ?? Ray3d.createZero();
    this.fractionToPoint(fraction, ray.origin);
    const numSegment = this._points.length - 1;
    if (numSegment < 1) {
      ray.direction.setZero();
    } else {
      const data = this._points.float64Data;
      const i = 3 * segmentIndexAt(fraction, numSegment);
      ray.direction.set(
        numSegment * (data[i + 3] - data[i]),
        numSegment * (data[i + 4] - data[i + 1]),
        numSegment * (data[i + 5] - data[i + 2]),
      );
    }
    return ray;
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const plane = result ?? Plane3dByOriginAndVectors.createXYPlane();
    const ray = this.fractionToPointAndDerivative(fraction, scratchRay);
    plane.origin.setFromPoint3d(ray.origin);
    plane.vectorU.setFromPoint3d(ray.direction);
    plane.vectorV.setZero();
    return plane;
  }

  override startPoint(result?: Point3d): Point3d {
    return this.pointAt(0, result) ?? Point3d.createZero(result);
  }

  override endPoint(result?: Point3d): Point3d {
    return this.pointAt(this._points.length - 1, result) ?? Point3d.createZero(result);
  }

  /** Appends the point at a fraction of a segment. An index beyond the ends leads to the extension of the end segment. */
  addResolvedPoint(index: number, fraction: number, dest: GrowableXYZArray): void {
    const { _points: points } = this;
    const lastSegment = points.length - 2;
    if (lastSegment < 0) {
      dest.pushFromGrowableXYZArray(points);
      return;
    }
    const segment = Math.max(0, Math.min(index, lastSegment));
    const local = index > lastSegment ? fraction + 1 : fraction;
    dest.push(points.interpolateUncheckedIndexIndex(segment, local, segment + 1, scratchPointA));
  }

  // Length

  override curveLength(): number {
    return this._points.sumLengths();
  }

  private segmentLength(index: number): number {
    return this._points.distanceUncheckedIndexIndex(index, index + 1);
  }

  override curveLengthBetweenFractions(fraction0: number, fraction1: number): number {
    const numSegment = this.numEdges();
    if (numSegment < 1 || fraction0 === fraction1) return 0;
    const start = Math.min(fraction0, fraction1) * numSegment;
    const end = Math.max(fraction0, fraction1) * numSegment;
    // The vertices in between, never the two ends of the line string: beyond them the end segments go on.
    const first = Math.max(1, Math.ceil(start));
    const last = Math.min(Math.floor(end), numSegment - 1);
    if (first > last) return (end - start) * this.segmentLength(Math.min(first, numSegment) - 1);
    let sum = (first - start) * this.segmentLength(first - 1) + (end - last) * this.segmentLength(last);
    for (let i = first; i < last; i++) sum += this.segmentLength(i);
    return sum;
  }

  override moveSignedDistanceFromFractionGeneric(
    startFraction: number,
    signedDistance: number,
    allowExtension: boolean,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    const numSegment = this.numEdges();
    if (!(this.curveLength() > 0)) {
      return super.moveSignedDistanceFromFractionGeneric(startFraction, signedDistance, allowExtension, result);
    }
    const direction = signedDistance < 0 ? -1 : 1;
    const lastIndex = direction < 0 ? 0 : numSegment - 1;
    let index = segmentIndexAt(startFraction, numSegment);
    let local = startFraction * numSegment - index;
    let missing = Math.abs(signedDistance);
    for (; index !== lastIndex; index += direction, local = direction < 0 ? 1 : 0) {
      const available = this.segmentLength(index) * (direction < 0 ? local : 1 - local);
      if (missing <= available) break;
      missing -= available;
    }
    const step = missing === 0 ? 0 : Geometry.conditionalDivideFraction(missing, this.segmentLength(index));
    const endFraction = (index + local + direction * (step ?? 0)) / numSegment;
    return CurveLocationDetail.createConditionalMoveSignedDistance(
      allowExtension,
      this,
      startFraction,
      endFraction,
      signedDistance,
      result,
    );
  }

  // Range

  extendRange(range: Range3d, transform?: Transform): void {
    this._points.extendRange(range, transform);
  }

  override rangeBetweenFractions(fraction0: number, fraction1: number, transform?: Transform): Range3d {
    const range = Range3d.createNull();
    const numSegment = this.numEdges();
    if (this.numPoints() === 0) return range;
    const low = Math.min(fraction0, fraction1);
    const high = Math.max(fraction0, fraction1);
    range.extendPoint(this.fractionToPoint(low, scratchPointA), transform);
    if (numSegment < 1 || low === high) return range;
    range.extendPoint(this.fractionToPoint(high, scratchPointA), transform);
    const last = segmentIndexAt(high, numSegment);
    for (let i = segmentIndexAt(low, numSegment) + 1; i <= last; i++) {
      range.extendPoint(this.pointAtUnchecked(i, scratchPointA), transform);
    }
    return range;
  }

  // Parts and changes

  clonePartialCurve(fractionA: number, fractionB: number): LineString3d {
    const numSegment = this.numEdges();
    if (numSegment < 1) return this.clone();
    const low = Math.min(fractionA, fractionB);
    const high = Math.max(fractionA, fractionB);
    const first = Math.max(1, Math.floor(low * numSegment) + 1);
    const last = Math.min(numSegment - 1, Math.ceil(high * numSegment) - 1);
    const points = new GrowableXYZArray(Math.max(0, last - first + 1) + 2);
    points.push(this.fractionToPoint(low, scratchPointA));
    for (let i = first; i <= last; i++) points.pushFromGrowableXYZArray(this._points, i);
    points.push(this.fractionToPoint(high, scratchPointA));
    if (fractionB < fractionA) points.reverseInPlace();
    return new LineString3d(points);
  }

  /** Also between the surface normals, parameters and fractions of both. */
  override interpolateTo(fraction: number, other: CurvePrimitive): LineString3d | undefined {
    if (!(other instanceof LineString3d) || other.numPoints() !== this.numPoints()) return undefined;
    const between = this.clone();
    interpolateNumbers(between._points.float64Data, fraction, other._points.float64Data, 3 * this.numPoints());
    between._derivatives = interpolateVectors(this._derivatives, fraction, other._derivatives);
    between._surfaceNormals = interpolateVectors(this._surfaceNormals, fraction, other._surfaceNormals);
    between._uvParams = undefined;
    if (this._uvParams && other._uvParams) {
      const params = between.ensureEmptyUVParams();
      for (let i = 0; i < Math.min(this._uvParams.length, other._uvParams.length); i++) {
        const start = this._uvParams.getPoint2dAtUncheckedPointIndex(i);
        const end = other._uvParams.getPoint2dAtUncheckedPointIndex(i);
        params.pushXY(Geometry.interpolate(start.x, fraction, end.x), Geometry.interpolate(start.y, fraction, end.y));
      }
    }
    return between;
  }

  /** One parallel for each segment that has a length in xy. They are not joined. */
  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): LineSegment3d[] {
    const options = OffsetOptions.create(offsetDistanceOrOptions);
    const offsets: LineSegment3d[] = [];
    for (let i = 0; i < this.numEdges(); i++) {
      const offset = this.getIndexedSegment(i)?.constructOffsetXY(options);
      if (offset) offsets.push(offset);
    }
    return offsets;
  }

  // Queries

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.findClosestPoint(spacePoint, extend, 1, result);
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    return this.findClosestPoint(spacePoint, extend, 0, result);
  }

  /** @param zScale 0 to measure in xy only, else 1 */
  private findClosestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter,
    zScale: 0 | 1,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const { _points: points } = this;
    const numPoints = points.length;
    if (numPoints === 0) return undefined;
    const numSegment = numPoints - 1;
    const extendsStart = isExtended(extend, 0);
    const extendsEnd = isExtended(extend, 1);
    const data = points.float64Data;
    let closestSquared = Number.POSITIVE_INFINITY;
    let closestIndex = 0;
    let closestFraction = 0;
    for (let index = 0; index < Math.max(1, numSegment); index++) {
      const i = 3 * index;
      // The only point of a line string without segments is its own neighbour.
      const j = 3 * Math.min(index + 1, numSegment);
      const ux = data[j] - data[i];
      const uy = data[j + 1] - data[i + 1];
      const uz = zScale * (data[j + 2] - data[i + 2]);
      const vx = spacePoint.x - data[i];
      const vy = spacePoint.y - data[i + 1];
      const vz = zScale * (spacePoint.z - data[i + 2]);
      const lengthSquared = ux * ux + uy * uy + uz * uz;
      let fraction = lengthSquared > 0 ? (ux * vx + uy * vy + uz * vz) / lengthSquared : 0;
      if (fraction < 0 && !(extendsStart && index === 0)) fraction = 0;
      if (fraction > 1 && !(extendsEnd && index === numSegment - 1)) fraction = 1;
      const dx = vx - fraction * ux;
      const dy = vy - fraction * uy;
      const dz = vz - fraction * uz;
      const squared = dx * dx + dy * dy + dz * dz;
      if (squared < closestSquared) {
        closestSquared = squared;
        closestIndex = index;
        closestFraction = fraction;
      }
    }
    const segment = this.getIndexedSegment(closestIndex);
    const point = segment ? segment.fractionToPoint(closestFraction) : this.pointAtUnchecked(0);
    const distance = Math.sqrt(closestSquared);
    const child = result?.childDetail;
    const detail = CurveLocationDetail.createCurveFractionPointDistance(
      segment,
      closestFraction,
      point,
      distance,
      result,
    );
    return LineString3d.convertLocalToGlobalDetail(detail, closestIndex, numSegment, this, child);
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    return this._points.isCloseToPlane(plane);
  }

  /** Vertices in the plane are reported one by one, marked as a stretch when they follow each other. */
  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const numBefore = result.length;
    const { _points: points } = this;
    const numSegment = this.numEdges();
    let numVertexHits = 0;
    let previousAltitude = 0;
    for (let i = 0; i < points.length; i++) {
      const altitude = Geometry.correctSmallMetricDistance(points.evaluateUncheckedIndexPlaneAltitude(i, plane));
      if (altitude === 0) {
        const fraction = LineString3d.mapLocalToGlobalFraction(i, 0, numSegment);
        LineString3d.pushVertexHit(result, numVertexHits++, this, fraction, this.pointAtUnchecked(i, scratchPointA));
      } else {
        numVertexHits = 0;
        if (previousAltitude * altitude < 0) {
          const local = previousAltitude / (previousAltitude - altitude);
          const fraction = LineString3d.mapLocalToGlobalFraction(i - 1, local, numSegment);
          const point = points.interpolateUncheckedIndexIndex(i - 1, local, i, scratchPointA);
          const detail = CurveLocationDetail.createCurveFractionPoint(this, fraction, point);
          detail.setIntervalRole(CurveIntervalRole.isolated);
          result.push(detail);
        }
      }
      previousAltitude = altitude;
    }
    return result.length - numBefore;
  }

  /**
   * Appends a hit at a vertex and marks the stretch that it makes with the hits before it.
   * @param counter how many hits the run has so far
   */
  static pushVertexHit(
    result: CurveLocationDetail[],
    counter: number,
    curve: CurvePrimitive,
    fraction: number,
    point: XYAndZ,
  ): void {
    const detail = CurveLocationDetail.createCurveFractionPoint(curve, fraction, point);
    detail.setIntervalRole(counter === 0 ? CurveIntervalRole.isolatedAtVertex : CurveIntervalRole.intervalEnd);
    if (counter > 0) {
      result
        .at(-1)
        ?.setIntervalRole(counter === 1 ? CurveIntervalRole.intervalStart : CurveIntervalRole.intervalInterior);
    }
    result.push(detail);
  }

  /** Announces the stretches of each segment on its own: those that meet at a vertex are not merged. */
  override announceClipIntervals(clipper: Clipper, announce?: AnnounceCurveInterval): boolean {
    const numSegment = this.numEdges();
    let index = 0;
    const announceLocal =
      announce &&
      ((fraction0: number, fraction1: number) =>
        announce((index + fraction0) / numSegment, (index + fraction1) / numSegment, this));
    let isAnyInside = false;
    const start = new Point3d();
    const end = new Point3d();
    for (; index < numSegment; index++) {
      this.pointAtUnchecked(index, start);
      this.pointAtUnchecked(index + 1, end);
      if (clipper.announceClippedSegmentIntervals(0, 1, start, end, announceLocal)) {
        isAnyInside = true;
      }
    }
    return isAnyInside;
  }

  // Stroking itself. Segments are straight: only the largest edge length can divide them.

  private countStrokes(index: number, options?: StrokeOptions): number {
    return options?.hasMaxEdgeLength ? options.applyMaxEdgeLength(1, this.segmentLength(index)) : 1;
  }

  computeStrokeCountForOptions(options?: StrokeOptions): number {
    const numSegment = this.numEdges();
    if (!options?.hasMaxEdgeLength) return numSegment;
    let count = 0;
    for (let i = 0; i < numSegment; i++) count += this.countStrokes(i, options);
    return count;
  }

  override emitStrokes(dest: LineString3d, options?: StrokeOptions): void {
    const count = this._points.length;
    for (let i = 0; i < count; i++) {
      const point = this.pointAtUnchecked(i, scratchPointA);
      if (i > 0 && options?.hasMaxEdgeLength) {
        this.pointAtUnchecked(i - 1, scratchPointB);
        dest.appendInterpolatedStrokePoints(this.countStrokes(i - 1, options), scratchPointB, point, false);
      }
      dest.appendStrokePoint(point);
    }
  }

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    handler.startCurvePrimitive(this);
    const numSegment = this.numEdges();
    for (let i = 0; i < numSegment; i++) {
      handler.announceSegmentInterval(
        this,
        this.pointAtUnchecked(i),
        this.pointAtUnchecked(i + 1),
        this.countStrokes(i, options),
        i / numSegment,
        (i + 1) / numSegment,
      );
    }
    handler.endCurvePrimitive(this);
  }

  override computeAndAttachRecursiveStrokeCounts(options?: StrokeOptions, parentStrokeMap?: StrokeCountMap): void {
    const map = StrokeCountMap.createWithCurvePrimitiveAndOptionalParent(this, parentStrokeMap, []);
    for (let i = 0; i < this.numEdges(); i++)
      map.addToCountAndLength(this.countStrokes(i, options), this.segmentLength(i));
    CurvePrimitive.installStrokeCountMap(this, map, parentStrokeMap);
  }

  /** Divides each segment as its part of the map says. */
  override addMappedStrokesToLineString3D(map: StrokeCountMap, lineString: LineString3d): number {
    const numBefore = lineString.numPoints();
    const { componentData: components } = map;
    const numSegment = this.numEdges();
    if (map.primitive !== this || components?.length !== numSegment) return 0;
    for (let i = 0; i < numSegment; i++) {
      lineString.appendFractionalStrokePoints(this, components[i].numStroke, i / numSegment, (i + 1) / numSegment);
    }
    return lineString.numPoints() - numBefore;
  }

  override collectCurvePrimitivesGo(
    collectorArray: CurvePrimitive[],
    _smallestPossiblePrimitives: boolean = false,
    explodeLinestrings: boolean = false,
  ): void {
    if (!explodeLinestrings) {
      collectorArray.push(this);
      return;
    }
    for (let i = 0; ; i++) {
      const segment = this.getIndexedSegment(i);
      if (!segment) return;
      collectorArray.push(segment);
    }
  }
}

function interpolateNumbers(start: Float64Array, fraction: number, end: Float64Array, count: number): void {
  for (let i = 0; i < count; i++) start[i] = Geometry.interpolate(start[i], fraction, end[i]);
}

function interpolateVectors(
  start: GrowableXYZArray | undefined,
  fraction: number,
  end: GrowableXYZArray | undefined,
): GrowableXYZArray | undefined {
  if (!start || start.length !== end?.length) return undefined;
  const between = start.clone();
  interpolateNumbers(between.float64Data, fraction, end.float64Data, between.float64Length);
  return between;
}

/** The segment in which a fraction lies. */
function segmentIndexAt(fraction: number, numSegment: number): number {
  // The product may round up to the number of segments.
  return fraction <= 0 ? 0 : Math.min(Math.floor(fraction * numSegment), numSegment - 1);
}

function isExtended(extend: VariantCurveExtendParameter, end: 0 | 1): boolean {
  return CurveExtendOptions.resolveVariantCurveExtendParameterToCurveExtendMode(extend, end) !== CurveExtendMode.None;
}

// Scratch space: each call overwrites these.
const scratchPointA = new Point3d();
const scratchPointB = new Point3d();
const scratchRay = Ray3d.createZero();
