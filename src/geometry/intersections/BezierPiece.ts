/*
 * Turns a Bezier span, rational or not, into poles as the view shows them, kept as homogeneous x,
 * y and weight. The constructor projects the poles once and derives a length and a bounding box
 * from them. Evaluation then works on a scratch copy and divides by the weight last, so the same
 * steps serve curves with and without weights.
 */
import type { BezierCurveBase } from "#geometry/bspline/BezierCurveBase.ts";
import type { CurvePrimitive } from "#geometry/curves/CurvePrimitive.ts";
import type { CurveChainWithDistanceIndex } from "#geometry/curves/chains/CurveChainWithDistanceIndex.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { CurvePiece, type PlaceXY } from "./CurvePiece.ts";
import type { ViewXY } from "./ViewXY.ts";

/** A Bezier curve, or a span of a B-spline. It is never extended. */
export class BezierPiece extends CurvePiece {
  /** x, y and weight of each pole. */
  readonly poles: Float64Array;
  readonly order: number;
  readonly speed: number;
  private readonly work: Float64Array;

  constructor(
    curve: CurvePrimitive,
    span: BezierCurveBase,
    chain: CurveChainWithDistanceIndex | undefined,
    fraction0: number,
    fraction1: number,
    view: ViewXY,
  ) {
    super(curve, chain, fraction0, fraction1);
    const { order, packedPoles } = span;
    const blockSize = packedPoles.length / order;
    this.order = order;
    this.poles = new Float64Array(3 * order);
    this.work = new Float64Array(3 * order);
    const { poles } = this;
    let hasPositiveWeights = true;
    let length = 0;
    for (let i = 0; i < order; i++) {
      const from = blockSize * i;
      const weight = blockSize > 3 ? packedPoles[from + 3] : 1;
      view.project(packedPoles[from], packedPoles[from + 1], packedPoles[from + 2], weight, poles, 3 * i);
      if (!(poles[3 * i + 2] > 0)) hasPositiveWeights = false;
      if (i > 0) {
        const [x0, y0, w0, x1, y1, w1] = poles.subarray(3 * i - 3);
        length += Geometry.hypotenuseXY(x1 / w1 - x0 / w0, y1 / w1 - y0 / w0);
      }
    }
    this.speed = length;
    // A curve is sure to stay within the hull of its poles only while all weights are positive.
    // The negated test above also catches NaN. In such a case no box is derived from the poles.
    if (!hasPositiveWeights) return;
    this.setBox(Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, Number.NEGATIVE_INFINITY);
    for (let i = 0; i < poles.length; i += 3) {
      const x = poles[i] / poles[i + 2];
      const y = poles[i + 1] / poles[i + 2];
      this.setBox(Math.min(this.lowX, x), Math.min(this.lowY, y), Math.max(this.highX, x), Math.max(this.highY, y));
    }
  }

  evaluate(parameter: number, result: PlaceXY): PlaceXY {
    const { work, order } = this;
    work.set(this.poles);
    // Each pass of de Casteljau's scheme leaves one pole fewer, in place, since work[i + 3] is
    // read before it changes. Two poles remain, whose difference gives the derivative. Poles (0,
    // 0), (1, 2), (2, 0) at 0.5 become (0.5, 1) and (1.5, 1): the place is (1, 1), dx is 2 and dy
    // is 0.
    for (let remaining = 3 * (order - 1); remaining > 3; remaining -= 3) {
      for (let i = 0; i < remaining; i++) work[i] += parameter * (work[i + 3] - work[i]);
    }
    const degree = order - 1;
    const dx = degree * (work[3] - work[0]);
    const dy = degree * (work[4] - work[1]);
    const dw = degree * (work[5] - work[2]);
    const weight = work[2] + parameter * (work[5] - work[2]);
    result.x = (work[0] + parameter * (work[3] - work[0])) / weight;
    result.y = (work[1] + parameter * (work[4] - work[1])) / weight;
    result.dx = (dx - result.x * dw) / weight;
    result.dy = (dy - result.y * dw) / weight;
    return result;
  }
}
