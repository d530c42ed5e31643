/*
 * Times point and derivative evaluation of B-spline curves against other implementations, 10,000
 * evaluations per run. The curves and packed arrays are built once at module level, so only
 * evaluation is measured. All contestants share the same poles and knots; the plain curve runs
 * against a hand-written routine and the weighted one against the peer package. Because the knots
 * run from 0 to 1, the fraction given to our curves and the knot value given to the others are the
 * same number.
 */
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { BSplineCurve3d } from "./BSplineCurve3d.ts";
import { BSplineCurve3dH } from "./BSplineCurve3dH.ts";

/** The part of the peer that is used here; it has no types of its own. */
interface NurbsPackage {
  readonly geom: {
    readonly NurbsCurve: {
      byKnotsControlPointsWeights(
        degree: number,
        knots: number[],
        points: number[][],
        weights?: number[],
      ): { point(u: number): number[]; derivatives(u: number, count: number): number[][] };
    };
  };
}

// The peer expects a page.
Object.assign(globalThis, { window: globalThis });
const peerName = "verb-nurbs";
/**
 * The import has to run after `window` is set above. A static import would be hoisted and
 * evaluated before that assignment.
 */
const loaded = (await import(peerName)) as { default?: NurbsPackage } & NurbsPackage;
const peer = loaded.default ?? loaded;

const numPoles = 50;
const numPoints = 10_000;
const points = Array.from({ length: numPoles }, (_, i) => [i, Math.sin(i) * 5, Math.cos(3 * i)]);
const weights = points.map((_, i) => 1 + 0.5 * Math.sin(i));
/**
 * Fifty poles leave 46 inner knots at 1/47 to 46/47. With four knots at each end that makes 54,
 * two more than the 52 that `create` needs for order 4, so they count as stored data with extra
 * ends.
 */
const inner = Array.from({ length: numPoles - 4 }, (_, i) => (i + 1) / (numPoles - 3));
const knots = [0, 0, 0, 0, ...inner, 1, 1, 1, 1];
const curve = BSplineCurve3d.create(points, knots, 4) as BSplineCurve3d;
/**
 * Our rational curve takes poles already multiplied by their weight, with the weight as fourth
 * number. The peer gets plain points and separate weights.
 */
const weighted = points.map((point, i) => [...point.map((value) => value * weights[i]), weights[i]]);
const rational = BSplineCurve3dH.create(weighted, knots, 4) as BSplineCurve3dH;
const peerCurve = peer.geom.NurbsCurve.byKnotsControlPointsWeights(3, knots, points, weights);

const packed = Float64Array.from(points.flat());
const packedKnots = Float64Array.from(knots);
const out = new Float64Array(3 * numPoints);

/** Cubic basis functions and their sum, written out for this one curve. */
function evaluateByHand(): void {
  const f = new Float64Array(4);
  const k = packedKnots;
  for (let n = 0; n < numPoints; n++) {
    const u = n / numPoints;
    // Bisection keeps k[low] <= u < k[high], which holds from the start because u stays below 1.
    // For u = 0.5 it ends at low = 26, where the knots are 23/47 and 24/47, so the sum starts at
    // pole 23, or packed index 69.
    let low = 3;
    let high = numPoles;
    while (high - low > 1) {
      const middle = (low + high) >> 1;
      if (u < k[middle]) high = middle;
      else low = middle;
    }
    f[0] = 1;
    for (let degree = 1; degree <= 3; degree++) {
      let saved = 0;
      for (let r = 0; r < degree; r++) {
        // The divisor can't be zero: `right` is at least k[low + 1] and `left` at most k[low], and
        // the search ends on a span with a length.
        const right = k[low + r + 1];
        const left = k[low + r + 1 - degree];
        const part = f[r] / (right - left);
        f[r] = saved + (right - u) * part;
        saved = (u - left) * part;
      }
      f[degree] = saved;
    }
    const start = 3 * (low - 3);
    for (let axis = 0; axis < 3; axis++) {
      const i = start + axis;
      out[3 * n + axis] = f[0] * packed[i] + f[1] * packed[i + 3] + f[2] * packed[i + 6] + f[3] * packed[i + 9];
    }
  }
}

test("10,000 points of a B-spline curve", async ({ bench }) => {
  const point = new Point3d();
  await bench("ours", () => {
    for (let i = 0; i < numPoints; i++) curve.fractionToPoint(i / numPoints, point);
  }).run();
  await bench("peer: by hand", evaluateByHand).run();
});

test("10,000 points of a NURBS curve", async ({ bench }) => {
  const point = new Point3d();
  await bench("ours", () => {
    for (let i = 0; i < numPoints; i++) rational.fractionToPoint(i / numPoints, point);
  }).run();
  await bench("peer: verb-nurbs", () => {
    for (let i = 0; i < numPoints; i++) peerCurve.point(i / numPoints);
  }).run();
});

test("10,000 derivatives of a NURBS curve", async ({ bench }) => {
  const ray = Ray3d.createZero();
  await bench("ours", () => {
    for (let i = 0; i < numPoints; i++) rational.fractionToPointAndDerivative(i / numPoints, ray);
  }).run();
  await bench("peer: verb-nurbs", () => {
    for (let i = 0; i < numPoints; i++) peerCurve.derivatives(i / numPoints, 1);
  }).run();
});
