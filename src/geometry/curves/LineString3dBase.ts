import { GrowableXYArray } from "#geometry/arrays/GrowableXYArray.ts";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import type { XYAndZ } from "#geometry/foundation/XYZProps.ts";
import type { Transform } from "#geometry/matrices/Transform.ts";
import { GrowableFloat64Array } from "#geometry/numerics/GrowableFloat64Array.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { CurvePrimitive } from "./CurvePrimitive.ts";

/**
 * The points of a line string with all that goes with them, and how curves stroke themselves into it. What makes it a
 * curve is in `LineString3d`.
 *
 * A line string that is made for facets has more than positions: entry k of every optional array belongs to point k.
 */
export abstract class LineString3dBase extends CurvePrimitive {
  protected readonly _points: GrowableXYZArray;
  /** Where the points are on the curve that was stroked, and its derivatives there. */
  protected _fractions?: GrowableFloat64Array = undefined;
  protected _derivatives?: GrowableXYZArray = undefined;
  protected _surfaceNormals?: GrowableXYZArray = undefined;
  protected _uvParams?: GrowableXYArray = undefined;
  /** Where the point, its parameters and its normal are in a mesh that is being built. */
  protected _pointIndices?: GrowableFloat64Array = undefined;
  protected _uvIndices?: GrowableFloat64Array = undefined;
  protected _normalIndices?: GrowableFloat64Array = undefined;

  protected constructor(points: GrowableXYZArray) {
    super();
    this._points = points;
  }

  /** Copies all but the indices into a mesh. */
  setFrom(other: LineString3dBase): void {
    other._points.clone(this._points);
    this._derivatives = other._derivatives?.clone(this._derivatives);
    this._fractions = other._fractions?.clone();
    this._surfaceNormals = other._surfaceNormals?.clone(this._surfaceNormals);
    this._uvParams = other._uvParams?.clone();
  }

  // Points and what goes with them

  /** The points themselves: changes show in the line string. */
  get packedPoints(): GrowableXYZArray {
    return this._points;
  }

  /** Copies of the points. */
  get points(): Point3d[] {
    return this._points.getPoint3dArray();
  }

  // Each of these is the array itself.

  get fractions(): GrowableFloat64Array | undefined {
    return this._fractions;
  }
  get packedDerivatives(): GrowableXYZArray | undefined {
    return this._derivatives;
  }
  get packedSurfaceNormals(): GrowableXYZArray | undefined {
    return this._surfaceNormals;
  }
  get packedUVParams(): GrowableXYArray | undefined {
    return this._uvParams;
  }
  get pointIndices(): GrowableFloat64Array | undefined {
    return this._pointIndices;
  }
  get paramIndices(): GrowableFloat64Array | undefined {
    return this._uvIndices;
  }
  get normalIndices(): GrowableFloat64Array | undefined {
    return this._normalIndices;
  }

  // Each of these empties the array, or makes it, with room for an entry for every point.

  ensureEmptyFractions(): GrowableFloat64Array {
    this._fractions = this.emptyNumbers(this._fractions);
    return this._fractions;
  }
  ensureEmptyDerivatives(): GrowableXYZArray {
    this._derivatives = this.emptyVectors(this._derivatives);
    return this._derivatives;
  }
  ensureEmptySurfaceNormals(): GrowableXYZArray {
    this._surfaceNormals = this.emptyVectors(this._surfaceNormals);
    return this._surfaceNormals;
  }
  ensureEmptyUVParams(): GrowableXYArray {
    this._uvParams ??= new GrowableXYArray(this.numPoints());
    this._uvParams.clear();
    this._uvParams.ensureCapacity(this.numPoints(), false);
    return this._uvParams;
  }
  ensureEmptyPointIndices(): GrowableFloat64Array {
    this._pointIndices = this.emptyNumbers(this._pointIndices);
    return this._pointIndices;
  }
  ensureEmptyUVIndices(): GrowableFloat64Array {
    this._uvIndices = this.emptyNumbers(this._uvIndices);
    return this._uvIndices;
  }
  ensureEmptyNormalIndices(): GrowableFloat64Array {
    this._normalIndices = this.emptyNumbers(this._normalIndices);
    return this._normalIndices;
  }

  private emptyNumbers(array: GrowableFloat64Array | undefined): GrowableFloat64Array {
    if (!array) return new GrowableFloat64Array(this.numPoints());
    array.clear();
    array.ensureCapacity(this.numPoints(), false);
    return array;
  }

  private emptyVectors(array: GrowableXYZArray | undefined): GrowableXYZArray {
    if (!array) return new GrowableXYZArray(this.numPoints());
    array.clear();
    array.ensureCapacity(this.numPoints(), false);
    return array;
  }

  numPoints(): number {
    return this._points.length;
  }

  numEdges(): number {
    return Math.max(0, this._points.length - 1);
  }

  addPoint(point: XYAndZ): void {
    this._points.push(point);
  }

  addPointXYZ(x: number, y: number, z: number = 0): void {
    this._points.pushXYZ(x, y, z);
  }

  /** Appends a copy of the first point. */
  addClosurePoint(): void {
    this._points.pushWrap(1);
  }

  popPoint(): void {
    this._points.pop();
  }

  /** Removes all points and what goes with them. The arrays stay. */
  clear(): void {
    this._points.clear();
    this._fractions?.clear();
    this._derivatives?.clear();
    this._surfaceNormals?.clear();
    this._uvParams?.clear();
    this._pointIndices?.clear();
    this._uvIndices?.clear();
    this._normalIndices?.clear();
  }

  pointAt(index: number, result?: Point3d): Point3d | undefined {
    return this._points.getPoint3dAtCheckedPointIndex(index, result);
  }

  /** The caller sees to it that there is such a point. */
  pointAtUnchecked(index: number, result?: Point3d): Point3d {
    return this._points.getPoint3dAtUncheckedPointIndex(index, result);
  }

  reverseInPlace(): void {
    if (this._points.length < 2) return;
    this._points.reverseInPlace();
    const { _fractions: fractions } = this;
    if (fractions) {
      fractions.reverseInPlace();
      for (let i = 0; i < fractions.length; i++) fractions.setAtUncheckedIndex(i, 1 - fractions.atUncheckedIndex(i));
    }
    this._derivatives?.reverseInPlace();
    this._derivatives?.scaleInPlace(-1);
    this._surfaceNormals?.reverseInPlace();
    this._uvParams?.reverseInPlace();
    this._pointIndices?.reverseInPlace();
    this._uvIndices?.reverseInPlace();
    this._normalIndices?.reverseInPlace();
  }

  override acceptsTransform(_transform: Transform): boolean {
    return true;
  }

  tryTransformInPlace(transform: Transform): boolean {
    this._points.multiplyTransformInPlace(transform);
    this._derivatives?.multiplyMatrix3dInPlace(transform.matrix);
    this._surfaceNormals?.multiplyAndRenormalizeMatrix3dInverseTransposeInPlace(transform.matrix);
    return true;
  }

  /** Removes each point that is no farther than the tolerance from the last one kept, with all that goes with it. */
  removeDuplicatePoints(tolerance: number = Geometry.smallMetricDistance): void {
    const { _points: points } = this;
    const count = points.length;
    if (count < 2) return;
    let kept = 1;
    for (let i = 1; i < count; i++) {
      if (!(points.distanceUncheckedIndexIndex(kept - 1, i) > tolerance)) continue;
      if (i !== kept) this.movePoint(i, kept);
      kept++;
    }
    if (kept === count) return;
    points.resize(kept);
    const others = [this._derivatives, this._surfaceNormals, this._uvParams];
    const numbers = [this._fractions, this._pointIndices, this._uvIndices, this._normalIndices];
    for (const array of [...others, ...numbers]) if (array && array.length > kept) array.resize(kept);
  }

  private movePoint(from: number, to: number): void {
    this._points.moveIndexToIndex(from, to);
    this._derivatives?.moveIndexToIndex(from, to);
    this._surfaceNormals?.moveIndexToIndex(from, to);
    this._uvParams?.transferFromGrowableXYArray(to, this._uvParams, from);
    for (const array of [this._fractions, this._pointIndices, this._uvIndices, this._normalIndices]) {
      if (array && from < array.length) array.setAtUncheckedIndex(to, array.atUncheckedIndex(from));
    }
  }

  // Receiving strokes. A point that repeats the last one is dropped, so that the strokes of a chain make one polyline.

  appendStrokePoint(point: XYAndZ, fraction?: number): void {
    const { _points: points, _fractions: fractions } = this;
    const last = points.length - 1;
    if (last >= 0) {
      const hasSameFraction =
        fraction !== undefined &&
        fractions !== undefined &&
        fractions.length > 0 &&
        Geometry.isSmallRelative(fraction - fractions.back());
      if (hasSameFraction || isLastPoint(points, point.x, point.y, point.z)) return;
    }
    points.pushXYZ(point.x, point.y, point.z);
    if (fraction !== undefined) fractions?.push(fraction);
  }

  /** Evaluates the curve, also its derivative when the line string has derivatives. */
  appendFractionToPoint(curve: CurvePrimitive, fraction: number): void {
    const { _derivatives: derivatives } = this;
    const { x, y, z } = derivatives
      ? curve.fractionToPointAndDerivative(fraction, scratchRay).origin
      : curve.fractionToPoint(fraction, scratchPoint);
    if (isLastPoint(this._points, x, y, z)) return;
    this._points.pushXYZ(x, y, z);
    derivatives?.push(scratchRay.direction);
    this._fractions?.push(fraction);
  }

  /** Evaluates the curve at this many equal steps. @param include01 whether to append the ends too */
  appendFractionalStrokePoints(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number = 0,
    fraction1: number = 1,
    include01: boolean = true,
  ): void {
    if (!(numStrokes >= 1)) return;
    const first = include01 ? 0 : 1;
    const last = include01 ? numStrokes : numStrokes - 1;
    if (!this._derivatives && !this._fractions) {
      appendPoints(this._points, curve, numStrokes, fraction0, fraction1, first, last);
      return;
    }
    for (let i = first; i <= last; i++) {
      this.appendFractionToPoint(curve, Geometry.interpolate(fraction0, i / numStrokes, fraction1));
    }
  }

  /** Divides a straight piece into this many strokes. Its fractions go from 0 to 1. */
  appendInterpolatedStrokePoints(numStrokes: number, point0: Point3d, point1: Point3d, include01: boolean): void {
    if (include01) this.appendStrokePoint(point0, 0);
    for (let i = 1; i < numStrokes; i++) {
      const fraction = i / numStrokes;
      this.appendStrokePoint(point0.interpolate(fraction, point1, scratchPoint), fraction);
    }
    if (include01) this.appendStrokePoint(point1, 1);
  }
}

function isLastPoint(points: GrowableXYZArray, x: number, y: number, z: number): boolean {
  const data = points.float64Data;
  const end = points.float64Length;
  return (
    end > 0 &&
    Math.abs(data[end - 3] - x) <= Geometry.smallMetricDistance &&
    Math.abs(data[end - 2] - y) <= Geometry.smallMetricDistance &&
    Math.abs(data[end - 1] - z) <= Geometry.smallMetricDistance
  );
}

/** The innermost loop of stroking. On its own, because the engine then makes it faster. */
function appendPoints(
  points: GrowableXYZArray,
  curve: CurvePrimitive,
  numStrokes: number,
  fraction0: number,
  fraction1: number,
  first: number,
  last: number,
): void {
  for (let i = first; i <= last; i++) {
    const fraction = fraction0 + (i / numStrokes) * (fraction1 - fraction0);
    const { x, y, z } = curve.fractionToPoint(fraction, scratchPoint);
    if (!isLastPoint(points, x, y, z)) points.pushXYZ(x, y, z);
  }
}

// Scratch space: each call overwrites these.
const scratchPoint = new Point3d();
const scratchRay = Ray3d.createZero();
