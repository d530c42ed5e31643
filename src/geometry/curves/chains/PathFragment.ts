/*
 * Translates between distances along a chain and fractions on its curves. The builder goes through
 * the curves in order: one with a constant scale from fraction to distance becomes a single
 * fragment, and any other announces its pieces, which become one or more fragments each. A running
 * distance carries over from curve to curve, so each fragment starts where the one before it
 * ended. A fragment then converts by interpolation if it is proportional, and otherwise has the
 * curve measure its length.
 */
import { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { IStrokeHandler } from "#geometry/curves/strokes/IStrokeHandler.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import type { Point3d } from "#geometry/foundation/Point3d.ts";

/** A stretch of one curve of a chain, with the distances along the chain at which it starts and ends. */
export class PathFragment {
  readonly childCurve: CurvePrimitive;
  readonly childIndex: number;
  /**
   * Both fractions count along the whole child curve, not along the fragment.
   */
  readonly childFraction0: number;
  readonly childFraction1: number;
  readonly chainDistance0: number;
  readonly chainDistance1: number;
  /** Whether distance grows evenly with the fraction. */
  private readonly isProportional: boolean;

  constructor(
    childCurve: CurvePrimitive,
    childIndex: number,
    childFraction0: number,
    childFraction1: number,
    chainDistance0: number,
    chainDistance1: number,
    isProportional: boolean,
  ) {
    this.childCurve = childCurve;
    this.childIndex = childIndex;
    this.childFraction0 = childFraction0;
    this.childFraction1 = childFraction1;
    this.chainDistance0 = chainDistance0;
    this.chainDistance1 = chainDistance1;
    this.isProportional = isProportional;
  }

  containsChainDistance(distance: number): boolean {
    // Both ends belong to the fragment, so the distance where two neighbours meet is in both of
    // them.
    return distance >= this.chainDistance0 && distance <= this.chainDistance1;
  }

  containsChildCurveAndChildFraction(curve: CurvePrimitive, fraction: number): boolean {
    // The curve is compared by identity: an equal copy of it doesn't match.
    return this.childCurve === curve && fraction >= this.childFraction0 && fraction <= this.childFraction1;
  }

  /**
   * The fraction of the curve at a distance along the chain.
   * @param allowExtrapolation whether a distance outside the fragment leads beyond it, or else to its nearer end
   */
  chainDistanceToAccurateChildFraction(chainDistance: number, allowExtrapolation: boolean = false): number {
    const { childFraction0, childFraction1, chainDistance0, chainDistance1 } = this;
    const distance = allowExtrapolation ? chainDistance : Geometry.clamp(chainDistance, chainDistance0, chainDistance1);
    // The ends give back the stored fractions, free of rounding and without measuring the curve.
    if (distance === chainDistance0) return childFraction0;
    if (distance === chainDistance1) return childFraction1;
    if (this.isProportional) {
      const length = chainDistance1 - chainDistance0;
      // With fractions 0.25 to 0.75 at distances 10 to 14, distance 11 gives 0.25 here and the
      // fraction 0.375. Extrapolating to 16 gives 1.5 and the fraction 1. A fragment without
      // length stays at its start instead of dividing by zero.
      const local = length > 0 ? (distance - chainDistance0) / length : 0;
      return Geometry.interpolate(childFraction0, local, childFraction1);
    }
    // The distance is negative when extrapolating to before the start. Only the fraction is read,
    // and at once, so the shared detail can be overwritten by the next call.
    return this.childCurve.moveSignedDistanceFromFraction(
      childFraction0,
      distance - chainDistance0,
      true,
      scratchDetail,
    ).fraction;
  }

  childFractionToChainDistance(fraction: number): number {
    const { childFraction0, childFraction1, chainDistance0, chainDistance1 } = this;
    // Gives the exact end, which is also the start of the next fragment.
    if (fraction === childFraction1) return chainDistance1;
    if (this.isProportional) {
      const local = (fraction - childFraction0) / (childFraction1 - childFraction0);
      return Geometry.interpolate(chainDistance0, local, chainDistance1);
    }
    const distance = this.childCurve.curveLengthBetweenFractions(childFraction0, fraction);
    // The length is taken as unsigned, so the side of the start on which the fraction lies decides
    // whether it is added or subtracted.
    return fraction < childFraction0 ? chainDistance0 - distance : chainDistance0 + distance;
  }
}

/** Divides the curves of a chain into fragments while they announce themselves. */
export class PathFragmentBuilder implements IStrokeHandler {
  readonly fragments: PathFragment[] = [];
  private _childIndex = 0;
  private distance = 0;

  static createFragments(curves: readonly CurvePrimitive[]): PathFragment[] {
    const builder = new PathFragmentBuilder();
    for (const [i, curve] of curves.entries()) {
      // Must be set before the curve announces itself, because the fragments added during that
      // call take their index from here.
      builder._childIndex = i;
      if (curve.getFractionToDistanceScale() === undefined) curve.emitStrokableParts(builder);
      else builder.addFragment(curve, 0, 1, curve.curveLength(), true);
    }
    return builder.fragments;
  }

  private addFragment(
    curve: CurvePrimitive,
    fraction0: number,
    fraction1: number,
    length: number,
    isProportional: boolean,
  ): void {
    const start = this.distance;
    // The sum is stored once and serves as the end of this fragment and the start of the next, so
    // no gap or overlap can come from rounding.
    this.distance = start + length;
    this.fragments.push(
      new PathFragment(curve, this._childIndex, fraction0, fraction1, start, this.distance, isProportional),
    );
  }

  announceIntervalForUniformStepStrokes(
    curve: CurvePrimitive,
    numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    // With a count of 0 the loop would add nothing, and the length of the interval would be lost
    // to all later distances. Four strokes from 0 to 1 give fragments that end at 0.25, 0.5, 0.75
    // and 1.
    const count = Math.max(1, numStrokes);
    let start = fraction0;
    for (let i = 1; i <= count; i++) {
      const end = Geometry.interpolate(fraction0, i / count, fraction1);
      this.addFragment(curve, start, end, curve.curveLengthBetweenFractions(start, end), false);
      start = end;
    }
  }

  announceSegmentInterval(
    curve: CurvePrimitive,
    point0: Point3d,
    point1: Point3d,
    _numStrokes: number,
    fraction0: number,
    fraction1: number,
  ): void {
    // On a straight piece distance grows evenly, so the distance between its ends is enough and
    // the curve needn't be measured.
    this.addFragment(curve, fraction0, fraction1, point0.distance(point1), true);
  }

  needPrimaryGeometryForStrokes(): boolean {
    return true;
  }

  /**
   * Nothing to record here: the loop over the curves sets the index, and each interval brings its
   * own curve.
   */
  startCurvePrimitive(): void {}
  endCurvePrimitive(): void {}
  startParentCurvePrimitive(): void {}
  endParentCurvePrimitive(): void {}
}

/** Scratch space: each call overwrites it. */
const scratchDetail = new CurveLocationDetail();
