import type { VariantCurveExtendParameter } from "#geometry/curves/CurveExtendOptions.ts";
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { LineString3d } from "#geometry/curves/LineString3d.ts";
import { OffsetOptions } from "#geometry/curves/OffsetOptions.ts";
import { CurveOffsetXYHandler } from "#geometry/curves/queries/CurveOffsetXYHandler.ts";
import type { StrokeOptions } from "#geometry/curves/strokes/StrokeOptions.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { type Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Plane3d } from "#geometry/planes/Plane3d.ts";
import type { Plane3dByOriginAndUnitNormal } from "#geometry/planes/Plane3dByOriginAndUnitNormal.ts";
import { Bezier1dNd } from "./Bezier1dNd.ts";
import { findBezierRoots } from "./bezierRoots.ts";
import type { KnotVector } from "./KnotVector.ts";

/** No stroke count gets larger than this. */
const mostStrokes = 1000;

/** A curve with one polynomial for each coordinate. B-splines also stroke and search themselves as a row of these. */
export abstract class BezierCurveBase extends CurvePrimitive {
  protected readonly _polygon: Bezier1dNd;
  /** Where the curve is on the B-spline of which it is a span. */
  private parentFraction0 = 0;
  private parentFraction1 = 1;

  protected constructor(blockSize: number, data: Float64Array) {
    super();
    this._polygon = new Bezier1dNd(blockSize, data);
  }

  get curvePrimitiveType(): "bezierCurve" {
    return "bezierCurve";
  }

  get order(): number {
    return this._polygon.order;
  }
  get degree(): number {
    return this._polygon.order - 1;
  }

  /** The poles with their coordinates and weights as they are kept, not a copy. */
  get packedPoles(): Float64Array {
    return this._polygon.packedData;
  }

  abstract getPolePoint3d(i: number, result?: Point3d): Point3d | undefined;

  abstract override clone(): BezierCurveBase;

  /** One row for each pole, with its weight if it has one. */
  copyPolesAsJsonArray(): number[][] {
    const { packedData, blockSize, order } = this._polygon;
    return Array.from({ length: order }, (_, i) => Array.from(packedData.subarray(i * blockSize, (i + 1) * blockSize)));
  }

  reverseInPlace(): void {
    this._polygon.reverseInPlace();
  }

  clonePartialCurve(fractionA: number, fractionB: number): BezierCurveBase | undefined {
    const part = this.clone();
    return part._polygon.subdivideToIntervalInPlace(fractionA, fractionB) ? part : undefined;
  }

  /** The length of the polygon through the poles: never less than that of the curve. */
  polygonLength(): number {
    let length = 0;
    let last = this.getPolePoint3d(0);
    for (let i = 1; last; i++) {
      const pole = this.getPolePoint3d(i);
      if (pole) length += last.distance(pole);
      last = pole;
    }
    return length;
  }

  override quickLength(): number {
    return this.polygonLength();
  }

  // As a span of a B-spline

  /** Turns the poles of a span into those of the curve. False for a span without length. */
  saturateInPlace(knotVector: KnotVector, spanIndex: number): boolean {
    if (!this._polygon.saturateInPlace(knotVector, spanIndex)) return false;
    this.parentFraction0 = knotVector.spanFractionToFraction(spanIndex, 0);
    this.parentFraction1 = knotVector.spanFractionToFraction(spanIndex, 1);
    return true;
  }

  fractionToParentFraction(fraction: number): number {
    return Geometry.interpolate(this.parentFraction0, fraction, this.parentFraction1);
  }

  // Queries

  override closestPoint(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const detail = super.closestPoint(spacePoint, extend, result);
    if (detail) this.improveClosestPoint(spacePoint, detail, false);
    return detail;
  }

  override closestPointXY(
    spacePoint: XYAndZ,
    extend: VariantCurveExtendParameter = false,
    result?: CurveLocationDetail,
  ): CurveLocationDetail | undefined {
    const detail = super.closestPointXY(spacePoint, extend, result);
    if (detail) this.improveClosestPoint(spacePoint, detail, true);
    return detail;
  }

  /** Of several close places in a hairpin bend, strokes may show the wrong one. */
  protected abstract improveClosestPoint(spacePoint: XYAndZ, detail: CurveLocationDetail, xyOnly: boolean): void;

  isInPlane(plane: Plane3dByOriginAndUnitNormal): boolean {
    for (let i = 0; i < this.order; i++) {
      const pole = this.getPolePoint3d(i);
      if (pole && !plane.isPointInPlane(pole)) return false;
    }
    return true;
  }

  /** The altitude of each pole, times its weight. */
  protected abstract poleAltitudes(plane: Plane3d): Float64Array;

  findPlaneCrossings(plane: Plane3d): number[] {
    return findBezierRoots(this.poleAltitudes(plane));
  }

  appendPlaneIntersectionPoints(plane: Plane3d, result: CurveLocationDetail[]): number {
    const fractions = this.findPlaneCrossings(plane);
    for (const fraction of fractions) result.push(CurveLocationDetail.createCurveEvaluatedFraction(this, fraction));
    return fractions.length;
  }

  constructOffsetXY(offsetDistanceOrOptions: number | OffsetOptions): LineString3d | undefined {
    const { leftOffsetDistance, strokeOptions } = OffsetOptions.create(offsetDistanceOrOptions);
    const handler = new CurveOffsetXYHandler(this, leftOffsetDistance);
    this.emitStrokableParts(handler, strokeOptions);
    return handler.claimResult();
  }

  // Strokes

  /**
   * Computes the count from the turns and the length of the polygon through the poles, and from how much the curve can
   * bend at most.
   */
  computeStrokeCountForOptions(options?: StrokeOptions): number {
    const poles: Point3d[] = [];
    for (let i = 0; i < this.order; i++) {
      const pole = this.getPolePoint3d(i);
      if (pole) poles.push(pole);
    }
    let count = poles.length > 2 ? applyTurn(poles, options) : 1;
    if (!options) return count;
    // Equal steps of the fraction are longest where the curve is fastest.
    let longest = 0;
    for (let i = 1; i < poles.length; i++) longest = Math.max(longest, poles[i - 1].distance(poles[i]));
    count = options.applyMaxEdgeLength(count, this.degree * longest);
    const { chordTol } = options;
    if (chordTol !== undefined && chordTol > 0) {
      // The distance from a chord is at most an eighth of the second derivative, over the square of the count.
      const strokes = Math.ceil(Math.sqrt(this.largestSecondDerivative(poles) / (8 * chordTol)));
      count = Math.max(count, Math.min(strokes, mostStrokes));
    }
    return options.applyMinStrokesPerPrimitive(count);
  }

  /** A bound of its length. */
  protected largestSecondDerivative(poles: readonly Point3d[]): number {
    let largest = 0;
    const vector = new Vector3d();
    for (let i = 2; i < poles.length; i++) {
      const [a, b, c] = [poles[i - 2], poles[i - 1], poles[i]];
      vector.set(a.x - 2 * b.x + c.x, a.y - 2 * b.y + c.y, a.z - 2 * b.z + c.z);
      largest = Math.max(largest, vector.magnitude());
    }
    return this.degree * (this.degree - 1) * largest;
  }
}

function applyTurn(poles: readonly Point3d[], options?: StrokeOptions): number {
  let turn = 0;
  let last: Vector3d | undefined;
  for (let i = 1; i < poles.length; i++) {
    const edge = poles[i - 1].vectorTo(poles[i]);
    if (edge.isAlmostZero) continue;
    if (last) turn += last.angleTo(edge).radians;
    last = edge;
  }
  const tolerance = options?.angleTol?.radians ?? Math.PI / 8;
  return Math.min(Math.max(1, Math.ceil(turn / (tolerance > 0 ? tolerance : Math.PI / 8) - 1.0e-6)), mostStrokes);
}
