import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import type { VariantCurveExtendParameter } from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import { CurveOffsetXYHandler } from "#geometry/curves/queries/CurveOffsetXYHandler.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { StrokeCountMap } from "#geometry/curves/strokes/StrokeCountMap.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import type { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import type { Ray3d } from "#geometry/planes/Ray3d.ts";
import type { BezierCurve3d } from "./BezierCurve3d.ts";
import { BezierCurve3dH } from "./BezierCurve3dH.ts";
import type { BezierCurveBase } from "./BezierCurveBase.ts";
import { BSpline1dNd } from "./BSpline1dNd.ts";
import { type BSplineWrapMode, KnotVector } from "./KnotVector.ts";

/** Curves of a higher order are refused: no design has them, and their coefficients would be huge. */
const highestOrder = 64;

/**
 * A B-spline as a curve. Fractions are proportional to its knots. Each span is a Bezier curve, and that is how it is
 * stroked and searched; spans without length are left out.
 */
export abstract class BSplineCurve3dBase extends CurvePrimitive {
  protected readonly _bcurve: BSpline1dNd;

  protected constructor(bcurve: BSpline1dNd) {
    super();
    this._bcurve = bcurve;
  }

  get curvePrimitiveType(): "bsplineCurve" {
    return "bsplineCurve";
  }

  get degree(): number {
    return this._bcurve.degree;
  }
  get order(): number {
    return this._bcurve.order;
  }
  get numSpan(): number {
    return this._bcurve.numSpan;
  }
  get numPoles(): number {
    return this._bcurve.numPoles;
  }
  /** The number of coordinates of a pole, with the weight if there is one. */
  get poleDimension(): number {
    return this._bcurve.poleLength;
  }
  /** The coordinates of all poles themselves. */
  get polesRef(): Float64Array {
    return this._bcurve.packedData;
  }
  /** The knots themselves, without the extra ones of stored data. */
  get knotsRef(): Float64Array {
    return this._bcurve.knots.knots;
  }

  getWrappable(): BSplineWrapMode {
    return this._bcurve.knots.wrappable;
  }
  setWrappable(mode: BSplineWrapMode): void {
    this._bcurve.knots.wrappable = mode;
  }

  /** How it is closed; `None` when its poles or knots don't agree with what is recorded. */
  get isClosableCurve(): BSplineWrapMode {
    return this._bcurve.closableMode;
  }

  abstract override clone(): BSplineCurve3dBase;

  /** The same kind of curve with other poles and knots. */
  protected abstract createPeer(bcurve: BSpline1dNd): BSplineCurve3dBase;

  abstract getPolePoint3d(i: number, result?: Point3d): Point3d | undefined;

  reverseInPlace(): void {
    this._bcurve.reverseInPlace();
  }

  /** The ends are moved onto the curve, which can't be extended. */
  clonePartialCurve(fractionA: number, fractionB: number): BSplineCurve3dBase | undefined {
    const { knots } = this._bcurve;
    const part = this._bcurve.clonePart(knots.fractionToKnot(fractionA), knots.fractionToKnot(fractionB));
    if (!part) return undefined;
    if (fractionB < fractionA) part.reverseInPlace();
    return this.createPeer(part);
  }

  // Evaluation. Derivatives by the knot become those by the fraction.

  abstract knotToPointAndDerivative(u: number, result?: Ray3d): Ray3d;
  abstract knotToPointAnd2Derivatives(u: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors;

  fractionToPointAndDerivative(fraction: number, result?: Ray3d): Ray3d {
    const { knots } = this._bcurve;
    const ray = this.knotToPointAndDerivative(knots.fractionToKnot(fraction), result);
    ray.direction.scaleInPlace(knots.knotLength01);
    return ray;
  }

  fractionToPointAnd2Derivatives(fraction: number, result?: Plane3dByOriginAndVectors): Plane3dByOriginAndVectors {
    const { knots } = this._bcurve;
    const plane = this.knotToPointAnd2Derivatives(knots.fractionToKnot(fraction), result);
    const scale = knots.knotLength01;
    plane.vectorU.scaleInPlace(scale);
    plane.vectorV.scaleInPlace(scale * scale);
    return plane;
  }

  /** The length of the polygon through the poles. */
  override quickLength(): number {
    let length = 0;
    let last = this.getPolePoint3d(0);
    for (let i = 1; i < this.numPoles; i++) {
      const pole = this.getPolePoint3d(i);
      if (pole && last) length += last.distance(pole);
      last = pole ?? last;
    }
    return length;
  }

  // Spans

  /**
   * The Bezier curve of a span: with weights if asked for, and always when the curve has them. `undefined` for a span
   * without length.
   * @param result reused when it is of the right class and order
   */
  abstract getSaturatedBezierSpan3dOr3dH(
    spanIndex: number,
    prefer3dH: boolean,
    result?: BezierCurveBase,
  ): BezierCurveBase | undefined;

  /** A curve to pass to `getSaturatedBezierSpan3dOr3dH` for one span after the other. */
  abstract initializeWorkBezier(): BezierCurve3d | BezierCurve3dH;

  /** New Bezier curves for all spans with a length. */
  collectBezierSpans(prefer3dH: boolean): BezierCurveBase[] {
    const spans: BezierCurveBase[] = [];
    for (let i = 0; i < this.numSpan; i++) {
      const span = this.getSaturatedBezierSpan3dOr3dH(i, prefer3dH);
      if (span) spans.push(span);
    }
    return spans;
  }

  // Queries

  override closestPoint(
    spacePoint: XYAndZ,
    _extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    return this.searchClosestPoint(spacePoint, false, result);
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    _extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail {
    return this.searchClosestPoint(spacePoint, true, result);
  }

  private searchClosestPoint(spacePoint: XYAndZ, xyOnly: boolean, result?: CurveLocationDetail): CurveLocationDetail {
    const start = this.fractionToPoint(0);
    const distance = xyOnly ? start.distanceXY(spacePoint) : start.distance(spacePoint);
    const detail = CurveLocationDetail.createCurveFractionPointDistance(this, 0, start, distance, result);
    const work = BezierCurve3dH.createOrder(this.order);
    const range = Range3d.createNull();
    for (let i = 0; i < this.numSpan; i++) {
      const span = this.getSaturatedBezierSpan3dOr3dH(i, true, work);
      if (!(span instanceof BezierCurve3dH)) continue;
      range.setNull();
      span.extendRange(range);
      if (hasPositiveWeights(span) && distanceToRange(range, spacePoint, xyOnly) >= detail.a) continue;
      if (!span.updateClosestPointByTruePerpendicular(spacePoint, detail, true, true, xyOnly)) continue;
      detail.setCurve(this);
      detail.fraction = span.fractionToParentFraction(detail.fraction);
    }
    return detail;
  }

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    for (let i = 0; i < this.numPoles; i++) {
      const pole = this.getPolePoint3d(i);
      if (pole && !plane.isPointInPlane(pole)) return false;
    }
    return true;
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const work = this.initializeWorkBezier();
    const numBefore = result.length;
    let last = -1;
    for (let i = 0; i < this.numSpan; i++) {
      const span = this.getSaturatedBezierSpan3dOr3dH(i, false, work);
      for (const local of span?.findPlaneCrossings(plane) ?? []) {
        const fraction = span?.fractionToParentFraction(local) ?? 0;
        // Two spans share the point between them.
        if (fraction - last < 1.0e-12) continue;
        last = fraction;
        result.push(CurveLocationDetail.createCurveEvaluatedFraction(this, fraction));
      }
    }
    return result.length - numBefore;
  }

  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): LineString3d | undefined {
    const { leftOffsetDistance, strokeOptions } = OffsetOptions.create(offsetDistanceOrOptions);
    const handler = new CurveOffsetXYHandler(this, leftOffsetDistance);
    this.emitStrokableParts(handler, strokeOptions);
    return handler.claimResult();
  }

  // Strokes

  override emitStrokableParts(handler: IStrokeHandler, options?: StrokeOptions): void {
    const work = this.initializeWorkBezier();
    const { knots } = this._bcurve;
    for (let i = 0; i < this.numSpan; i++) {
      const span = this.getSaturatedBezierSpan3dOr3dH(i, false, work);
      if (!span) continue;
      const numStrokes = span.computeStrokeCountForOptions(options);
      const fraction0 = knots.spanFractionToFraction(i, 0);
      const fraction1 = knots.spanFractionToFraction(i, 1);
      if (handler.announceBezierCurve) {
        handler.announceBezierCurve(span, numStrokes, this, i, fraction0, fraction1);
      } else {
        handler.announceIntervalForUniformStepStrokes(this, numStrokes, fraction0, fraction1);
      }
    }
  }

  computeStrokeCountForOptions(options?: StrokeOptions): number {
    const work = this.initializeWorkBezier();
    let count = 0;
    for (let i = 0; i < this.numSpan; i++) {
      count += this.getSaturatedBezierSpan3dOr3dH(i, false, work)?.computeStrokeCountForOptions(options) ?? 0;
    }
    return count;
  }

  override emitStrokes(dest: LineString3d, options?: StrokeOptions): void {
    const work = this.initializeWorkBezier();
    for (let i = 0; i < this.numSpan; i++) {
      const count = this.getSaturatedBezierSpan3dOr3dH(i, false, work)?.computeStrokeCountForOptions(options);
      if (count !== undefined) this.emitSpanStrokes(dest, i, count);
    }
  }

  private emitSpanStrokes(dest: LineString3d, spanIndex: number, count: number): void {
    const { knots } = this._bcurve;
    const fraction0 = knots.spanFractionToFraction(spanIndex, 0);
    dest.appendFractionalStrokePoints(this, count, fraction0, knots.spanFractionToFraction(spanIndex, 1));
  }

  /** Counts the strokes of each span that has a length. */
  override computeAndAttachRecursiveStrokeCounts(options?: StrokeOptions, parentStrokeMap?: StrokeCountMap): void {
    const map = StrokeCountMap.createWithCurvePrimitiveAndOptionalParent(this, parentStrokeMap, []);
    const work = this.initializeWorkBezier();
    for (let i = 0; i < this.numSpan; i++) {
      const span = this.getSaturatedBezierSpan3dOr3dH(i, false, work);
      if (span) map.addToCountAndLength(span.computeStrokeCountForOptions(options), span.curveLength());
    }
    CurvePrimitive.installStrokeCountMap(this, map, parentStrokeMap);
  }

  override addMappedStrokesToLineString3D(map: StrokeCountMap, lineString: LineString3d): number {
    const numBefore = lineString.numPoints();
    if (map.primitive !== this || !map.componentData) return 0;
    let component = 0;
    for (let i = 0; i < this.numSpan; i++) {
      if (!this._bcurve.knots.isIndexOfRealSpan(i)) continue;
      this.emitSpanStrokes(lineString, i, map.componentData[component++]?.numStroke ?? 1);
    }
    return lineString.numPoints() - numBefore;
  }
}

function hasPositiveWeights({ packedPoles }: BezierCurve3dH): boolean {
  for (let i = 3; i < packedPoles.length; i += 4) if (!(packedPoles[i] > 0)) return false;
  return true;
}

function distanceToRange({ low, high }: Range3d, { x, y, z }: XYAndZ, xyOnly: boolean): number {
  const beyond = (value: number, start: number, end: number) => Math.max(start - value, value - end, 0);
  return Math.hypot(beyond(x, low.x, high.x), beyond(y, low.y, high.y), xyOnly ? 0 : beyond(z, low.z, high.z));
}

/** Poles as rows of numbers, packed, or as points. */
export type PoleSource = readonly (readonly number[])[] | readonly Point3d[] | Float64Array | GrowableXYZArray;

/** A packed copy; `undefined` when a row is too short or a coordinate is no finite number. */
export function packPoles(poles: PoleSource, poleLength: number): Float64Array | undefined {
  let packed: Float64Array;
  if (poles instanceof Float64Array) {
    packed = poles.slice(0, poles.length - (poles.length % poleLength));
  } else if (poles instanceof GrowableXYZArray) {
    packed = poles.float64Data.slice(0, poles.float64Length);
  } else {
    packed = new Float64Array(poles.length * poleLength);
    for (const [i, pole] of poles.entries()) {
      for (let k = 0; k < poleLength; k++) {
        packed[i * poleLength + k] = "at" in pole ? (pole.at(k) ?? Number.NaN) : Number.NaN;
      }
    }
  }
  return packed.every(Number.isFinite) ? packed : undefined;
}

/**
 * A B-spline from packed poles, which it keeps, and from knots with or without the extra ones of stored data. `undefined`
 * when their numbers don't match, the knots are not in order, or the curve would have no length.
 */
export function createBSpline1dNd(
  poles: Float64Array | undefined,
  poleLength: number,
  knots: ArrayLike<number>,
  order: number,
): BSpline1dNd | undefined {
  const vector = poles && createKnotVector(knots, poles.length / poleLength, order);
  if (!vector) return undefined;
  const bcurve = new BSpline1dNd(0, poleLength, order, vector);
  bcurve.packedData = poles;
  return bcurve;
}

/** Returns the knots of one direction. */
export function createKnotVector(knots: ArrayLike<number>, numPoles: number, order: number): KnotVector | undefined {
  if (!(order >= 2 && order <= highestOrder && Number.isInteger(order) && numPoles >= order)) return undefined;
  const extra = knots.length - (numPoles + order - 2);
  if (extra !== 0 && extra !== 2) return undefined;
  for (let i = 0; i < knots.length; i++) {
    if (!Number.isFinite(knots[i]) || (i > 0 && knots[i] < knots[i - 1])) return undefined;
  }
  const vector = KnotVector.create(Float64Array.from(knots), order - 1, extra === 2);
  return vector.knotLength01 >= KnotVector.knotTolerance ? vector : undefined;
}
