/*
 * Checks curves fitted through points, and the parameter and knot calculations of `C2CubicFit`.
 * The curve tests build their input with the small helpers at the top, then measure the result
 * from outside: distance to the fit points, derivatives on both sides of a point, and directions
 * at the ends. The tests of the calculations compare with numbers that can be worked out by hand.
 */
import { describe, expect, test } from "vitest";
import { Angle } from "#geometry/foundation/Angle.ts";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Matrix3d } from "#geometry/matrices/Matrix3d.ts";
import { Transform } from "#geometry/matrices/Transform.ts";
import { AkimaCurve3d, AkimaCurve3dOptions } from "./AkimaCurve3d.ts";
import { C2CubicFit } from "./C2CubicFit.ts";
import { InterpolationCurve3d } from "./InterpolationCurve3d.ts";
import { InterpolationCurve3dOptions, type InterpolationCurve3dProps } from "./InterpolationCurve3dOptions.ts";

const at = (x: number, y: number, z: number = 0) => Point3d.create(x, y, z);
/**
 * A function rather than a constant, so that each curve gets points of its own.
 */
const points = () => [at(0, 0), at(3, 1), at(4, 4, 1), at(7, 5), at(7, 9, 2), at(2, 8)];
/**
 * The points come after the spread, so they win over any in `props`. The cast hides a possible
 * `undefined`, which then fails at the first use of the curve.
 */
const create = (fitPoints: Point3d[], props: Partial<InterpolationCurve3dProps> = {}) =>
  InterpolationCurve3d.createCapture(
    InterpolationCurve3dOptions.create({ ...props, fitPoints: fitPoints.map((point) => point.toArray()) }),
  ) as InterpolationCurve3d;

describe("an interpolating curve", () => {
  // The closed cases repeat the first point at the end.
  test.each<[string, Partial<InterpolationCurve3dProps>, Point3d[]]>([
    ["open", {}, points()],
    ["with natural ends", { isNaturalTangents: 1 }, points()],
    ["with tangents", { startTangent: [0, 2, 0], endTangent: [1, 0, 0] }, points()],
    ["closed", { closed: true }, [...points(), at(0, 0)]],
    ["closed, by distance", { closed: true, isChordLenKnots: 1 }, [...points(), at(0, 0)]],
    ["through two points", {}, [at(0, 0), at(1, 2, 3)]],
    ["through three points", { isNaturalTangents: 1 }, points().slice(0, 3)],
    ["with a repeated point", {}, [at(0, 0), at(0, 0), at(1, 2), at(5, 5), at(5, 5)]],
    ["with knots of its own", { knots: [0, 1, 2, 3, 4, 5] }, points()],
  ])("%s goes through its points without a jump in curvature", (_, props, fitPoints) => {
    const curve = create(fitPoints, props);
    // `a` is the distance from the point to the curve. A search without a result gives
    // `undefined`, which fails the comparison too.
    for (const point of fitPoints) expect(curve.closestPoint(point)?.a).toBeLessThan(1e-9);
    for (const point of fitPoints.slice(1, -1)) {
      const fraction = curve.closestPoint(point)?.fraction ?? 0;
      // A repeated end point is also an inner entry of the list but lies at fraction 0 or 1, where
      // one of the two steps below would leave the curve.
      if (fraction < 1e-6 || fraction > 1 - 1e-6) continue;
      const [before, after] = [-1e-9, 1e-9].map((step) => curve.fractionToPointAnd2Derivatives(fraction + step));
      // `vectorV` is the second derivative. Over so short a step a continuous one hardly changes,
      // while a jump would keep its full size.
      expect(before?.vectorV.distance(after?.vectorV as Vector3d)).toBeLessThan(1e-4);
    }
    if (!props.closed) return;
    const [start, end] = [0, 1].map((fraction) => curve.fractionToPointAnd2Derivatives(fraction));
    // The seam of a closed curve has no inner fraction to step across, so the first and second
    // derivatives at both ends are compared instead.
    expect(start?.vectorU.distance(end?.vectorU as Vector3d)).toBeLessThan(1e-9);
    expect(start?.vectorV.distance(end?.vectorV as Vector3d)).toBeLessThan(1e-8);
  });

  test("has the ends that its design asks for", () => {
    expect(create(points(), { isNaturalTangents: 1 }).fractionToCurvature(0)).toBeCloseTo(0);
    const { direction: start } = create(points(), { startTangent: [0, 2, 0] }).fractionToPointAndDerivative(0);
    // Only the direction is compared, as the given tangent has length 2 and the angle ignores
    // that.
    expect(start.angleTo(Vector3d.unitY()).radians).toBeCloseTo(0);
    const { direction: end } = create(points(), { endTangent: [0, 2, 0] }).fractionToPointAndDerivative(1);
    // The tangent for the end points back into the curve, against the direction of growing
    // fractions, hence 180 degrees and not 0.
    expect(end.angleTo(Vector3d.unitY()).degrees).toBeCloseTo(180);
  });

  test("is the same curve turned round and transformed", () => {
    // The scale is applied before the rotation. Stretching y alone changes the ratios of the
    // distances between points, so parameters computed afresh from them would differ from those of
    // the original curve.
    const transform = Transform.createOriginAndMatrix(
      at(1, 2, 3),
      Matrix3d.createRotationAroundVector(at(1, 1, 1), Angle.createDegrees(50))?.multiplyMatrixMatrix(
        Matrix3d.createScale(1, 2, 1),
      ),
    );
    const curve = create(points());
    const changed = curve.clone();
    changed.reverseInPlace();
    changed.tryTransformInPlace(transform);
    // The options must have been reversed and transformed along with the curve, or a curve built
    // from them would not match.
    const refitted = InterpolationCurve3d.createCapture(changed.options.clone());
    for (const fraction of [0.1, 0.5, 0.8]) {
      const expected = transform.multiplyPoint3d(curve.fractionToPoint(fraction));
      // After the reversal, fraction 0.1 of the original is 0.9 here. 0.5 maps to itself, so the
      // other two fractions are what reveal a missing reversal.
      expect(changed.fractionToPoint(1 - fraction).distance(expected)).toBeLessThan(1e-12);
      expect(refitted?.fractionToPoint(1 - fraction).distance(expected)).toBeLessThan(1e-9);
    }
  });
});

test("an Akima curve goes through its points, and straight where they lie on a line", () => {
  const fitPoints = [at(0, 0), at(1, 0), at(2, 0), at(3, 0), at(4, 0), at(5, 5), at(6, 6)];
  const curve = AkimaCurve3d.createCapture(new AkimaCurve3dOptions(fitPoints)) as AkimaCurve3d;
  for (const point of fitPoints) expect(curve.closestPoint(point)?.a).toBeLessThan(1e-9);
  // Stays in the first part of the curve, well before the points leave the x axis behind (4, 0).
  for (let f = 0; f < 0.18; f += 0.01) expect(curve.fractionToPoint(f).y).toBeCloseTo(0);
  expect(AkimaCurve3d.createCapture(new AkimaCurve3dOptions([at(1, 1), at(1, 1)]))).toBeUndefined();
});

describe("parameters and knots", () => {
  test("are converted both ways", () => {
    const closed = [0, 0.25, 0.5, 1];
    // Taken off the class, so it has to work without `this`.
    const toKnots = C2CubicFit.convertFitParamsToCubicKnotVector;
    // An open curve has each end knot three times, the degree of a cubic.
    expect(toKnots([0, 0.5, 1])).toEqual([0, 0, 0, 0.5, 1, 1, 1]);
    // A closed one continues with period 1 instead: 0.25 and 0.5 less 1 come before the start, and
    // the same two plus 1 follow the end.
    expect(toKnots(closed, true)).toEqual([-0.75, -0.5, 0, 0.25, 0.5, 1, 1.25, 1.5]);
    // The last argument adds one more knot at each side, 0 - 1 and 1 + 1.
    expect(toKnots(closed, true, true)).toEqual([-1, -0.75, -0.5, 0, 0.25, 0.5, 1, 1.25, 1.5, 2]);
    expect(C2CubicFit.convertCubicKnotVectorToFitParams(toKnots(closed, true, true), 4, false)).toEqual(closed);
    // Four parameters go with 8 or 10 knots above; nine equal ones give no parameters.
    expect(C2CubicFit.convertCubicKnotVectorToFitParams(Array(9).fill(0), 4, false)).toBeUndefined();
  });

  test("follow the points, unless these are in one place", () => {
    const fit = C2CubicFit.constructFitParametersFromPoints;
    // The distances are 3 and 4, so the middle point lies at 3 of 7. With `true` the steps are
    // even whatever the distances.
    expect(fit([at(0, 0), at(3, 0), at(3, 4)], 0, false)).toEqual([0, expect.closeTo(3 / 7), 1]);
    expect(fit([at(0, 0), at(3, 0), at(3, 4)], 0, true)).toEqual([0, 0.5, 1]);
    // Without any distance to divide by, the steps are even as well.
    expect(fit([at(1, 1), at(1, 1), at(1, 1)], 1, false)).toEqual([0, 0.5, 1]);
  });

  test("go with the points when repeated ones are dropped", () => {
    const options = new InterpolationCurve3dOptions(
      [at(0, 0), at(0, 0), at(1, 0), at(2, 0), at(2, 0)],
      [0, 0.1, 0.5, 0.9, 1],
    );
    C2CubicFit.removeDuplicateFitPoints(options);
    // Of each pair at an end the inner parameter goes, 0.1 and 0.9, so the rest still run from 0
    // to 1.
    expect([options.fitPoints.length, options.knots]).toEqual([3, [0, 0.5, 1]]);
  });

  test("rows of even intervals", () => {
    const [alpha, beta, gamma] = [[0], [0], [0]];
    C2CubicFit.computeAlphaBetaGamma(alpha, beta, gamma, 0, 2, 2, 2, 0);
    // The three add up to 1, as 3/12 + 7/12 + 2/12, since they weigh neighbouring poles at a knot.
    // The zero interval at the start makes the first larger than the last; with equal intervals
    // throughout they would be 1/6, 4/6 and 1/6.
    expect([alpha[0], beta[0], gamma[0]]).toEqual([1 / 4, 7 / 12, 1 / 6].map((value) => expect.closeTo(value, 14)));
  });
});
