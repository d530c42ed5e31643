import { Point3dArray } from "#geometry/arrays/Point3dArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import type { XYZProps } from "#geometry/foundation/XYZProps.ts";

/** The design of an interpolating curve in JSON. Absent members have no value. */
export interface InterpolationCurve3dProps {
  fitPoints: XYZProps[];
  knots?: number[];
  order?: number;
  closed?: boolean;
  isChordLenKnots?: number;
  isColinearTangents?: number;
  isChordLenTangents?: number;
  isNaturalTangents?: number;
  startTangent?: XYZProps;
  endTangent?: XYZProps;
}

/** The design of a curve through points. */
export class InterpolationCurve3dOptions {
  readonly fitPoints: Point3d[];
  private _knots: number[] | undefined;
  private _order: number | undefined;
  private _closed: boolean | undefined;
  private _isChordLenKnots: number | undefined;
  private _isColinearTangents: number | undefined;
  private _isChordLenTangents: number | undefined;
  private _isNaturalTangents: number | undefined;
  private _startTangent: Vector3d | undefined;
  private _endTangent: Vector3d | undefined;

  /**
   * Keeps both arrays themselves.
   * @param knots one for each point, or the whole knots of a cubic B-spline: 4 more, or 6 as in stored data
   */
  constructor(fitPoints: Point3d[], knots?: number[]) {
    this.fitPoints = fitPoints;
    this._knots = knots;
  }

  /** Sets all else. 0 and false count as no value, and the tangents are kept themselves. */
  captureOptionalProps(
    order: number | undefined,
    closed: boolean | undefined,
    isChordLenKnots: number | undefined,
    isColinearTangents: number | undefined,
    isChordLenTangents: number | undefined,
    isNaturalTangents: number | undefined,
    startTangent: Vector3d | undefined,
    endTangent: Vector3d | undefined,
  ): void {
    this._order = Geometry.resolveToUndefined(order, 0);
    this._closed = Geometry.resolveToUndefined(closed, false);
    this._isChordLenKnots = Geometry.resolveToUndefined(isChordLenKnots, 0);
    this._isColinearTangents = Geometry.resolveToUndefined(isColinearTangents, 0);
    this._isChordLenTangents = Geometry.resolveToUndefined(isChordLenTangents, 0);
    this._isNaturalTangents = Geometry.resolveToUndefined(isNaturalTangents, 0);
    this._startTangent = startTangent;
    this._endTangent = endTangent;
  }

  get knots(): number[] | undefined {
    return this._knots;
  }
  set knots(knots: number[] | undefined) {
    this._knots = knots;
  }
  get order(): number | undefined {
    return this._order;
  }
  /** Whether the curve goes on smoothly from its end to its start. */
  get closed(): boolean | undefined {
    return this._closed;
  }
  /** Not 0: a closed curve takes its parameters from the distances between the points, as an open one always does. */
  get isChordLenKnots(): number | undefined {
    return this._isChordLenKnots;
  }
  get isColinearTangents(): number | undefined {
    return this._isColinearTangents;
  }
  get isChordLenTangents(): number | undefined {
    return this._isChordLenTangents;
  }
  /** Not 0: an end without a tangent doesn't bend. */
  get isNaturalTangents(): number | undefined {
    return this._isNaturalTangents;
  }
  /** Points from the first fit point into the curve. */
  get startTangent(): Vector3d | undefined {
    return this._startTangent;
  }
  /** Points from the last fit point back into the curve. */
  get endTangent(): Vector3d | undefined {
    return this._endTangent;
  }

  static create(props: InterpolationCurve3dProps): InterpolationCurve3dOptions {
    const options = new InterpolationCurve3dOptions(
      props.fitPoints.map((point) => Point3d.fromJSON(point)),
      props.knots?.slice(),
    );
    options._order = props.order;
    options._closed = props.closed;
    options._isChordLenKnots = props.isChordLenKnots;
    options._isColinearTangents = props.isColinearTangents;
    options._isChordLenTangents = props.isChordLenTangents;
    options._isNaturalTangents = props.isNaturalTangents;
    options._startTangent = props.startTangent && Vector3d.fromJSON(props.startTangent);
    options._endTangent = props.endTangent && Vector3d.fromJSON(props.endTangent);
    return options;
  }

  cloneAsInterpolationCurve3dProps(): InterpolationCurve3dProps {
    const props: InterpolationCurve3dProps = { fitPoints: Point3dArray.cloneDeepJSONNumberArrays(this.fitPoints) };
    if (this._knots !== undefined) props.knots = this._knots.slice();
    if (this._order !== undefined) props.order = this._order;
    if (this._closed !== undefined) props.closed = this._closed;
    if (this._isChordLenKnots !== undefined) props.isChordLenKnots = this._isChordLenKnots;
    if (this._isColinearTangents !== undefined) props.isColinearTangents = this._isColinearTangents;
    if (this._isChordLenTangents !== undefined) props.isChordLenTangents = this._isChordLenTangents;
    if (this._isNaturalTangents !== undefined) props.isNaturalTangents = this._isNaturalTangents;
    if (this._startTangent !== undefined) props.startTangent = this._startTangent.toArray();
    if (this._endTangent !== undefined) props.endTangent = this._endTangent.toArray();
    return props;
  }

  clone(): InterpolationCurve3dOptions {
    return InterpolationCurve3dOptions.create(this.cloneAsInterpolationCurve3dProps());
  }

  /** Whether both vectors are almost the same or absent. A zero vector counts as absent. */
  static areAlmostEqualAllow000AsUndefined(a: Vector3d | undefined, b: Vector3d | undefined): boolean {
    const vectorA = a?.maxAbs() === 0 ? undefined : a;
    const vectorB = b?.maxAbs() === 0 ? undefined : b;
    return vectorA && vectorB ? vectorA.isAlmostEqual(vectorB) : vectorA === vectorB;
  }

  /** Turns the curve round. Knots from 0 to 1 are mirrored too. */
  reverseInPlace(): void {
    this.fitPoints.reverse();
    const { _knots: knots } = this;
    if (knots && knots.length > 0) {
      const sum = knots[0] + knots[knots.length - 1];
      this._knots = knots.map((_, i) => sum - knots[knots.length - 1 - i]);
    }
    [this._startTangent, this._endTangent] = [this._endTangent, this._startTangent];
  }
}
