import { Geometry } from "#geometry/foundation/Geometry.ts";
import { GaussMapper } from "./GaussMapper.ts";
import { gaussRules, mapWeights } from "./gaussRules.ts";

const [, rule2, rule3, rule4, rule5] = gaussRules;

/** Integrals by Gauss-Legendre rules, which are exact for polynomials up to degree 2 n - 1 with n points. */
export const Quadrature = {
  gaussX2Interval01: rule2.x,
  gaussW2Interval01: rule2.w,
  gaussX3Interval01: rule3.x,
  gaussW3Interval01: rule3.w,
  gaussX4Interval01: rule4.x,
  gaussW4Interval01: rule4.w,
  gaussX5Interval01: rule5.x,
  gaussW5Interval01: rule5.w,

  mapWeights,

  /** Places the rule of two points between two numbers, and returns the number of points. */
  setupGauss2(xA: number, xB: number, xMapped: NumberArray, wMapped: NumberArray): number {
    return mapWeights(xA, xB - xA, rule2.x, rule2.w, xMapped, wMapped);
  },

  setupGauss3(xA: number, xB: number, xMapped: NumberArray, wMapped: NumberArray): number {
    return mapWeights(xA, xB - xA, rule3.x, rule3.w, xMapped, wMapped);
  },

  setupGauss4(xA: number, xB: number, xMapped: NumberArray, wMapped: NumberArray): number {
    return mapWeights(xA, xB - xA, rule4.x, rule4.w, xMapped, wMapped);
  },

  setupGauss5(xA: number, xB: number, xMapped: NumberArray, wMapped: NumberArray): number {
    return mapWeights(xA, xB - xA, rule5.x, rule5.w, xMapped, wMapped);
  },

  /**
   * The integral of a function from x0 to x1, which may be the smaller one.
   * @param numInterval the number of equal parts, at least 1
   * @param numGauss the number of points in each, 1 to 5
   */
  doGaussIntegral(x0: number, x1: number, f: (x: number) => number, numInterval: number, numGauss: number = 5): number {
    const mapper = new GaussMapper(numGauss);
    const count = Number.isFinite(numInterval) ? Math.max(1, Math.floor(numInterval)) : 1;
    let sum = 0;
    let start = x0;
    for (let i = 1; i <= count; i++) {
      const end = i === count ? x1 : Geometry.interpolate(x0, i / count, x1);
      const numPoints = mapper.mapXAndW(start, end);
      for (let k = 0; k < numPoints; k++) sum += mapper.gaussW[k] * f(mapper.gaussX[k]);
      start = end;
    }
    return sum;
  },
};

type NumberArray = number[] | Float64Array;
