import type { CurveLocationDetail } from "#geometry/curves/CurveLocationDetail.ts";
import { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import { BagOfCurves } from "#geometry/curves/chains/BagOfCurves.ts";
import { ChainCollectorContext } from "#geometry/curves/chains/ChainCollectorContext.ts";
import { type AnyCurve, CurveCollection } from "#geometry/curves/chains/CurveCollection.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurveCurve } from "#geometry/intersections/CurveCurve.ts";

/** A place where a curve is cut. */
export class CutFractionDescriptor {
  fraction: number;
  /** The place on the curve that causes the cut. */
  otherCurveDetail: CurveLocationDetail | undefined;

  constructor(fraction: number, otherCurveDetail?: CurveLocationDetail) {
    this.fraction = fraction;
    this.otherCurveDetail = otherCurveDetail;
  }

  set(fraction: number, otherCurveDetail?: CurveLocationDetail): void {
    this.fraction = fraction;
    this.otherCurveDetail = otherCurveDetail;
  }

  isSameFraction(other: CutFractionDescriptor): boolean {
    return Geometry.isSmallAngleRadians(this.fraction - other.fraction);
  }

  /** Takes the fraction, and the other's detail when the cuts are combined and at the same place. */
  setFrom(other: CutFractionDescriptor, combineCutFlag: boolean): void {
    if (combineCutFlag && this.isSameFraction(other))
      this.otherCurveDetail = other.otherCurveDetail ?? this.otherCurveDetail;
    this.fraction = other.fraction;
  }
}

/**
 * Copies curves with cuts wherever they meet others, as seen in the xy plane. The pieces know by their `startCut` and
 * `endCut` what cut them, so that `splitToPathsBetweenBreaks` doesn't join them again.
 */
export function cloneCurvesWithXYSplits(
  curvesToCut: AnyCurve | undefined,
  cutterCurves: CurveCollection | undefined,
): AnyCurve | undefined {
  if (curvesToCut instanceof CurveCollection) {
    const copy = curvesToCut.cloneEmptyPeer();
    for (const child of curvesToCut.children) {
      const pieces = cloneCurvesWithXYSplits(child, cutterCurves);
      if (child instanceof CurvePrimitive && pieces instanceof BagOfCurves) {
        for (const piece of pieces.children) copy.tryAddChild(piece);
      } else {
        copy.tryAddChild(pieces);
      }
    }
    return copy;
  }
  if (!curvesToCut || !cutterCurves) return curvesToCut?.clone();
  const pieces = splitCurve(curvesToCut, cutterCurves);
  return pieces.length === 1 ? pieces[0] : BagOfCurves.create(...pieces);
}

function splitCurve(curve: CurvePrimitive, cutters: CurveCollection): CurvePrimitive[] {
  const cuts: CutFractionDescriptor[] = [];
  for (const pair of CurveCurve.intersectionProjectedXYPairs(undefined, curve, false, cutters, false)) {
    const { detailA, detailB } = pair;
    cuts.push(new CutFractionDescriptor(detailA.fraction, detailB));
    if (detailA.fraction1 !== undefined) cuts.push(new CutFractionDescriptor(detailA.fraction1, detailB));
  }
  cuts.sort((a, b) => a.fraction - b.fraction);
  const pieces: CurvePrimitive[] = [];
  const last = new CutFractionDescriptor(0);
  const addPiece = (end: CutFractionDescriptor) => {
    if (last.isSameFraction(end)) {
      last.setFrom(end, true);
      return;
    }
    const piece = curve.clonePartialCurve(last.fraction, end.fraction);
    if (piece) {
      piece.startCut = last.otherCurveDetail;
      piece.endCut = end.otherCurveDetail;
      pieces.push(piece);
    }
    last.set(end.fraction, end.otherCurveDetail);
  };
  for (const cut of cuts) addPiece(cut);
  if (last.fraction < 1) addPiece(new CutFractionDescriptor(1));
  return pieces;
}

/**
 * Divides curves into paths wherever there is a cut or a gap: a single curve, a path, or a bag of these.
 * @param makeClones whether the result has copies of the curves
 */
export function splitToPathsBetweenBreaks(source: AnyCurve | undefined, makeClones: boolean): AnyCurve | undefined {
  if (!(source instanceof CurveCollection)) return source;
  const context = new ChainCollectorContext(makeClones);
  for (const curve of source.collectCurvePrimitives()) context.announceCurvePrimitive(curve);
  return context.grabResult();
}
