import { findLowestBetween } from "#geometry/curves/queries/findLowestBetween.ts";
import { findRootBetween } from "#geometry/curves/queries/findRootBetween.ts";
import { Geometry } from "#geometry/foundation/Geometry.ts";
import { NewtonEvaluatorRtoR } from "#geometry/numerics/newton/NewtonEvaluatorRtoR.ts";
import { ArcPiece } from "./ArcPiece.ts";
import { type CurvePiece, createPlaceXY } from "./CurvePiece.ts";
import { SegmentPiece } from "./SegmentPiece.ts";

export function isExtended(piece: CurvePiece): piece is SegmentPiece | ArcPiece {
  return (piece instanceof SegmentPiece || piece instanceof ArcPiece) && (piece.extends0 || piece.extends1);
}

/** Finds where a curve meets a whole line or ellipse, of which only a part has strokes. */
export function crossExtension(
  extended: SegmentPiece | ArcPiece,
  curve: CurvePiece,
  tolerance: number,
  add: (onExtended: number, onCurve: number) => void,
): void {
  const side = new SideOfCurve(extended, curve);
  const addAt = (parameter: number | undefined) => {
    if (parameter === undefined) return;
    const { x, y } = curve.evaluate(parameter, place);
    const onExtended = extended.toParameter(x, y);
    const found = extended.evaluate(onExtended, place);
    if (Geometry.hypotenuseXY(x - found.x, y - found.y) <= tolerance) add(onExtended, parameter);
  };
  const parameters = sampleParameters(extended, curve);
  const sides = parameters.map((parameter) => side.at(parameter));
  for (let i = 1; i < sides.length; i++) {
    const [start, end] = [parameters[i - 1], parameters[i]];
    if (sides[i - 1] * sides[i] <= 0) {
      addAt(findRootBetween(side, start, sides[i - 1], end, sides[i]));
      continue;
    }
    const after = Math.min(i + 1, sides.length - 1);
    const isClosest =
      sides[after] * sides[i] > 0 &&
      Math.abs(sides[i]) <= Math.abs(sides[i - 1]) &&
      Math.abs(sides[i]) <= Math.abs(sides[after]);
    if (!isClosest) continue;
    // It may touch the other, or cross it and come back.
    const sign = Math.sign(sides[i]);
    const closest = findLowestBetween((parameter) => sign * side.at(parameter), start, parameters[after], 0);
    const value = side.at(closest);
    if (value * sign < 0) {
      addAt(findRootBetween(side, start, sides[i - 1], closest, value));
      addAt(findRootBetween(side, closest, value, parameters[after], sides[after]));
    } else {
      addAt(closest);
    }
  }
}

/** The ends of strokes, and some between them where a small ellipse would lie within a stroke. */
function sampleParameters(extended: SegmentPiece | ArcPiece, curve: CurvePiece): number[] {
  const { points, count } = curve.getStrokes();
  const longestStep = extended instanceof ArcPiece ? 0.25 * extended.size : Number.POSITIVE_INFINITY;
  const numSteps = Geometry.clamp(Math.ceil(curve.speed / count / longestStep), 1, 100);
  const parameters = [points[0]];
  for (let i = 3; i < 3 * count; i += 3) {
    for (let k = 1; k <= numSteps; k++) parameters.push(Geometry.interpolate(points[i - 3], k / numSteps, points[i]));
  }
  return parameters;
}

/** Zero where a curve is on the whole line or ellipse, and of different signs on its two sides. */
class SideOfCurve extends NewtonEvaluatorRtoR {
  private readonly extended: SegmentPiece | ArcPiece;
  private readonly curve: CurvePiece;

  constructor(extended: SegmentPiece | ArcPiece, curve: CurvePiece) {
    super();
    this.extended = extended;
    this.curve = curve;
  }

  evaluate(parameter: number): boolean {
    const { x, y } = this.curve.evaluate(parameter, place);
    this.currentF = this.extended.sideOf(x, y);
    return !Number.isNaN(this.currentF);
  }

  at(parameter: number): number {
    return this.evaluate(parameter) ? this.currentF : Number.NaN;
  }
}

/** Scratch space: each call overwrites it. */
const place = createPlaceXY();
