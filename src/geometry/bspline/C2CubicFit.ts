import { Point3dArrayCarrier } from "#geometry/arrays/Point3dArrayCarrier.ts";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { TriDiagonalSystem } from "#geometry/numerics/TriDiagonalSystem.ts";
import { BSplineCurve3d } from "./BSplineCurve3d.ts";
import { InterpolationCurve3dOptions, type InterpolationCurve3dProps } from "./InterpolationCurve3dOptions.ts";
import { BSplineWrapMode, KnotVector } from "./KnotVector.ts";

/**
 * Fits a cubic B-spline with continuous curvature through points. Each point has a parameter, from 0 to 1, and these are
 * also the knots.
 *
 * An open curve through n points has n + 2 poles: the first and the last point, and between them n poles from n equations.
 * All but the first and the last equation say that the curve goes through a point. Those two set the ends.
 */
export const C2CubicFit = {
  // Parameters and knots

  /** Scales parameters to go from 0 to 1. False, with nothing changed, when they don't differ. */
  normalizeKnots(knots: number[] | undefined): boolean {
    if (!knots || knots.length < 2) return false;
    const vector = KnotVector.create(knots, 1, false);
    if (!vector.normalize()) return false;
    for (let i = 0; i < knots.length; i++) knots[i] = vector.knots[i];
    return true;
  },

  /** Parameters with the spacing of the points; `undefined` when these are all in one place. */
  constructChordLengthParameters(fitPoints: readonly Point3d[]): number[] | undefined {
    if (fitPoints.length < 2) return undefined;
    const parameters = [0];
    for (let i = 1; i < fitPoints.length; i++)
      parameters.push(parameters[i - 1] + fitPoints[i - 1].distance(fitPoints[i]));
    return C2CubicFit.normalizeKnots(parameters) ? parameters : undefined;
  },

  constructUniformParameters(numParams: number): number[] | undefined {
    if (!(numParams >= 2)) return undefined;
    const vector = KnotVector.createUniformClamped(numParams + 2, 3, 0, 1);
    return Array.from(vector.knots.slice(vector.leftKnotIndex, vector.rightKnotIndex + 1));
  },

  /** Even parameters for closed curves that don't ask for others. */
  constructFitParametersFromPoints(
    fitPoints: readonly Point3d[],
    isChordLength: number | undefined,
    closed: boolean | undefined,
  ): number[] | undefined {
    const parameters = isChordLength || !closed ? C2CubicFit.constructChordLengthParameters(fitPoints) : undefined;
    return parameters ?? C2CubicFit.constructUniformParameters(fitPoints.length);
  },

  /** Drops points that repeat the one before, with their knots. Knots that aren't one for each point are dropped. */
  removeDuplicateFitPoints(options: InterpolationCurve3dOptions): boolean {
    const { fitPoints } = options;
    if (options.knots && options.knots.length !== fitPoints.length) options.knots = undefined;
    const duplicates = new Set(new Point3dArrayCarrier(fitPoints).findOrderedDuplicates(undefined, true));
    if (duplicates.size === 0) return true;
    options.knots = options.knots?.filter((_, i) => !duplicates.has(i));
    const kept = fitPoints.filter((_, i) => !duplicates.has(i));
    fitPoints.splice(0, fitPoints.length, ...kept);
    return true;
  },

  /** Takes the parameters out of the knots of a cubic curve, also of stored ones. `undefined` for any other number. */
  convertCubicKnotVectorToFitParams(
    knots: readonly number[] | undefined,
    numFitPoints: number,
    normalize: boolean,
  ): number[] | undefined {
    const extra = (knots?.length ?? Number.NaN) - numFitPoints;
    if (!knots || (extra !== 0 && extra !== 4 && extra !== 6)) return undefined;
    const parameters = knots.slice(extra / 2, knots.length - extra / 2);
    return normalize && !C2CubicFit.normalizeKnots(parameters) ? undefined : parameters;
  },

  /** @param legacy whether to add the extra knots of stored data */
  convertFitParamsToCubicKnotVector(
    parameters: readonly number[] | undefined,
    closed?: boolean,
    legacy?: boolean,
  ): number[] | undefined {
    if (!parameters) return undefined;
    const extra = legacy ? 3 : 2;
    const last = parameters.length - 1;
    if (!closed || last < extra) return [...Array(extra).fill(0), ...parameters, ...Array(extra).fill(1)];
    return [
      ...parameters.slice(last - extra, last).map((value) => value - 1),
      ...parameters,
      ...parameters.slice(1, extra + 1).map((value) => value + 1),
    ];
  },

  /** Gives a record the knots of stored data; none when there can't be any. */
  convertToJsonKnots(props: InterpolationCurve3dProps): void {
    const parameters = props.knots
      ? C2CubicFit.convertCubicKnotVectorToFitParams(props.knots, props.fitPoints.length, false)
      : C2CubicFit.constructFitParametersFromPoints(
          props.fitPoints.map((point) => Point3d.fromJSON(point)),
          props.isChordLenKnots,
          props.closed,
        );
    props.knots = C2CubicFit.convertFitParamsToCubicKnotVector(parameters, props.closed, true);
  },

  // The equations. Alpha, beta and gamma hold their coefficients: for the pole before, the pole itself and the one after.

  /** The equation of a point, from the lengths of the intervals around it. */
  computeAlphaBetaGamma(
    alpha: number[],
    beta: number[],
    gamma: number[],
    i: number,
    deltaIp1: number,
    deltaI: number,
    deltaIm1: number,
    deltaIm2: number,
  ): void {
    const r1 = 1 / (deltaIm2 + deltaIm1 + deltaI);
    const r2 = 1 / (deltaIm1 + deltaI + deltaIp1);
    const r3 = 1 / (deltaIm1 + deltaI);
    alpha[i] = deltaI * deltaI * r1 * r3;
    beta[i] = (deltaI * (deltaIm2 + deltaIm1) * r1 + deltaIm1 * (deltaI + deltaIp1) * r2) * r3;
    gamma[i] = deltaIm1 * deltaIm1 * r2 * r3;
  },

  /** All equations of an open curve, whose knots are one for each point. */
  setUpSystem(alpha: number[], beta: number[], gamma: number[], options: InterpolationCurve3dOptions): boolean {
    const isNatural = Boolean(options.isNaturalTangents) && !options.closed;
    const naturalStart = isNatural && !options.startTangent;
    const naturalEnd = isNatural && !options.endTangent;
    const count = options.fitPoints.length;
    if (count < 2) return false;
    if (count === 2) return C2CubicFit.setUpSystem2Points(alpha, beta, gamma);
    return count === 3
      ? C2CubicFit.setUpSystem3Points(alpha, beta, gamma, options, naturalStart, naturalEnd)
      : C2CubicFit.setUpSystem4PointsOrMore(alpha, beta, gamma, options, naturalStart, naturalEnd);
  },

  setUpSystem2Points(alpha: number[], beta: number[], gamma: number[]): boolean {
    if (alpha.length !== 2 || beta.length !== 2 || gamma.length !== 2) return false;
    alpha.fill(0);
    beta.fill(1);
    gamma.fill(0);
    return true;
  },

  setUpSystem3Points(
    alpha: number[],
    beta: number[],
    gamma: number[],
    options: InterpolationCurve3dOptions,
    isNaturalStart: boolean,
    isNaturalEnd: boolean,
  ): boolean {
    return C2CubicFit.setUpSystem4PointsOrMore(alpha, beta, gamma, options, isNaturalStart, isNaturalEnd);
  },

  setUpSystem4PointsOrMore(
    alpha: number[],
    beta: number[],
    gamma: number[],
    options: InterpolationCurve3dOptions,
    isNaturalStart: boolean,
    isNaturalEnd: boolean,
  ): boolean {
    const { knots } = options;
    const count = options.fitPoints.length;
    if (knots?.length !== count || alpha.length !== count || beta.length !== count || gamma.length !== count)
      return false;
    const deltaAt = (i: number) => (i >= 0 && i + 1 < count ? knots[i + 1] - knots[i] : 0);
    const last = count - 1;
    // Where the second derivative vanishes, the pole next to the end is between its neighbours.
    const startPull = isNaturalStart ? deltaAt(0) / (deltaAt(0) + deltaAt(1)) : 0;
    const endPull = isNaturalEnd ? deltaAt(last - 1) / (deltaAt(last - 1) + deltaAt(last - 2)) : 0;
    alpha[0] = 0;
    beta[0] = 1 + startPull;
    gamma[0] = -startPull;
    for (let i = 1; i < last; i++) {
      C2CubicFit.computeAlphaBetaGamma(
        alpha,
        beta,
        gamma,
        i,
        deltaAt(i + 1),
        deltaAt(i),
        deltaAt(i - 1),
        deltaAt(i - 2),
      );
    }
    alpha[last] = -endPull;
    beta[last] = 1 + endPull;
    gamma[last] = 0;
    return true;
  },

  // The right sides: the first point, one for each equation, and the last point. False when their number is wrong.

  setNaturalEndCondition(dataPts: Point3d[], options: InterpolationCurve3dOptions, atStart: boolean): boolean {
    const count = options.fitPoints.length;
    if (dataPts.length !== count + 2) return false;
    if (count === 2) return C2CubicFit.setBesselEndCondition(dataPts, options, atStart);
    const end = atStart ? 0 : count + 1;
    dataPts[atStart ? 1 : count].setFrom(dataPts[end]);
    return true;
  },

  /** The end has the tangent of the parabola through the three points there. */
  setBesselEndCondition(dataPts: Point3d[], options: InterpolationCurve3dOptions, atStart: boolean): boolean {
    const { fitPoints, knots } = options;
    const count = fitPoints.length;
    if (dataPts.length !== count + 2) return false;
    const [a, b, c] = atStart ? fitPoints : [fitPoints[count - 1], fitPoints[count - 2], fitPoints[count - 3]];
    const pole = dataPts[atStart ? 1 : count];
    if (!c || knots?.length !== count) {
      a.interpolate(1 / 3, b, pole);
      return true;
    }
    const near = atStart ? knots[1] - knots[0] : knots[count - 1] - knots[count - 2];
    const far = atStart ? knots[2] - knots[1] : knots[count - 2] - knots[count - 3];
    // A third of the tangent over the first interval
    const toB = (near + far) / (3 * far);
    const toC = -(near * near) / (3 * far * (near + far));
    pole.setFrom(a.plus2Scaled(a.vectorTo(b), toB, a.vectorTo(c), toC));
    return true;
  },

  /** The end has the tangent of the options. False, with nothing changed, when there is none. */
  setBesselLengthScaledEndCondition(
    dataPts: Point3d[],
    options: InterpolationCurve3dOptions,
    atStart: boolean,
  ): boolean {
    const tangent = atStart ? options.startTangent : options.endTangent;
    if (!tangent || !C2CubicFit.setBesselEndCondition(dataPts, options, atStart)) return false;
    const end = dataPts[atStart ? 0 : dataPts.length - 1];
    const pole = dataPts[atStart ? 1 : dataPts.length - 2];
    pole.setFrom(end.plusScaled(tangent, end.distance(pole)));
    return true;
  },

  // The curve

  /**
   * A copy that the equations can be made from: without repeated points, with one knot for each point from 0 to 1, and with
   * tangents of length 1. `undefined` for fewer than two different points.
   */
  validateOptions(options: InterpolationCurve3dOptions): InterpolationCurve3dOptions | undefined {
    const knots = C2CubicFit.convertCubicKnotVectorToFitParams(options.knots, options.fitPoints.length, true);
    const valid = new InterpolationCurve3dOptions(
      options.fitPoints.map((point) => point.clone()),
      knots?.every((knot, i) => i === 0 || knot >= knots[i - 1]) ? knots : undefined,
    );
    C2CubicFit.removeDuplicateFitPoints(valid);
    const { fitPoints } = valid;
    const isClosed =
      options.closed === true && fitPoints.length > 3 && fitPoints[0].isAlmostEqual(fitPoints[fitPoints.length - 1]);
    const isIncreasing = valid.knots?.every((knot, i, all) => i === 0 || knot - all[i - 1] >= KnotVector.knotTolerance);
    if (!isIncreasing) {
      valid.knots = C2CubicFit.constructFitParametersFromPoints(fitPoints, options.isChordLenKnots, isClosed);
    }
    valid.captureOptionalProps(
      options.order,
      isClosed,
      options.isChordLenKnots,
      options.isColinearTangents,
      options.isChordLenTangents,
      options.isNaturalTangents,
      options.startTangent?.normalize(),
      options.endTangent?.normalize(),
    );
    return fitPoints.length >= 2 ? valid : undefined;
  },

  /** The curve of a design. `undefined` for fewer than two different points. */
  createCurve(options: InterpolationCurve3dOptions): BSplineCurve3d | undefined {
    const valid = C2CubicFit.validateOptions(options);
    if (!valid) return undefined;
    const poles = valid.closed ? solveClosed(valid) : solveOpen(valid);
    const knots = C2CubicFit.convertFitParamsToCubicKnotVector(valid.knots, valid.closed);
    const curve = poles && knots && BSplineCurve3d.create(poles, knots, 4);
    if (valid.closed) curve?.setWrappable(BSplineWrapMode.OpenByAddingControlPoints);
    return curve;
  },
};

function solveOpen(options: InterpolationCurve3dOptions): Point3d[] | undefined {
  const { fitPoints } = options;
  const count = fitPoints.length;
  const [alpha, beta, gamma] = [0, 1, 2].map(() => new Array<number>(count).fill(0));
  if (!C2CubicFit.setUpSystem(alpha, beta, gamma, options)) return undefined;
  const sides = [fitPoints[0], ...fitPoints, fitPoints[count - 1]].map((point) => point.clone());
  for (const atStart of [true, false]) {
    if (C2CubicFit.setBesselLengthScaledEndCondition(sides, options, atStart)) continue;
    if (options.isNaturalTangents) C2CubicFit.setNaturalEndCondition(sides, options, atStart);
    else C2CubicFit.setBesselEndCondition(sides, options, atStart);
  }
  const system = new TriDiagonalSystem(count);
  for (let i = 0; i < count; i++) system.addToRow(i, alpha[i], beta[i], gamma[i]);
  const poles: Point3d[] = [];
  if (!system.factorAndBackSubstitutePointArrays(sides.slice(1, -1), poles)) return undefined;
  return [sides[0], ...poles, sides[count + 1]];
}

/** The first and the last equation meet: that makes a correction after solving without this (Sherman and Morrison). */
function solveClosed({ fitPoints, knots }: InterpolationCurve3dOptions): Point3d[] | undefined {
  const count = fitPoints.length - 1;
  if (!knots) return undefined;
  const deltaAt = (i: number) => {
    const k = (i + count) % count;
    return knots[k + 1] - knots[k];
  };
  const [alpha, beta, gamma] = [0, 1, 2].map(() => new Array<number>(count).fill(0));
  for (let i = 0; i < count; i++) {
    C2CubicFit.computeAlphaBetaGamma(alpha, beta, gamma, i, deltaAt(i + 1), deltaAt(i), deltaAt(i - 1), deltaAt(i - 2));
  }
  const last = count - 1;
  const corner = -beta[0];
  const system = new TriDiagonalSystem(count);
  for (let i = 0; i < count; i++) {
    const change = i === 0 ? corner : i === last ? (gamma[last] * alpha[0]) / corner : 0;
    system.addToRow(i, i > 0 ? alpha[i] : 0, beta[i] - change, i < last ? gamma[i] : 0);
  }
  system.addToB(0, corner);
  system.addToB(last, gamma[last]);
  const poles: Point3d[] = [];
  if (!system.factorAndBackSubstitute()) return undefined;
  if (!system.factorAndBackSubstitutePointArrays(fitPoints.slice(0, count), poles)) return undefined;
  const ratio = alpha[0] / corner;
  const divisor = 1 + system.getX(0) + ratio * system.getX(last);
  const shift = Point3d.createAdd2Scaled(poles[0], 1 / divisor, poles[last], ratio / divisor);
  for (let i = 0; i < count; i++) poles[i].addScaledInPlace(shift, -system.getX(i));
  // The equation of a point is about the pole at its own place: that is the second one of its span.
  const firstPole = poles.pop();
  if (firstPole) poles.unshift(firstPole);
  return [...poles, ...poles.slice(0, 3).map((pole) => pole.clone())];
}
