/*
 * Times two ways of finding 20,000 points on one clothoid: the spiral's own fractionToPoint and a
 * handwritten quadrature. The quadrature starts from points that the spiral itself computes once,
 * before either run.
 */
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { Segment1d } from "#geometry/foundation/Segment1d.ts";
import { IntegratedSpiral3d } from "./IntegratedSpiral3d.ts";

/**
 * Radii 0 and 100 with a sweep of 0.5 give a length of 2 * 0.5 / (0 + 1 / 100) = 100, the factor
 * 100 below.
 */
const spiral = IntegratedSpiral3d.createRadiusRadiusBearingBearing(Segment1d.create(0, 100), Segment1d.create(0, 0.5));
const count = 20_000;

// The rule of Gauss with five points, from one of sixteen places that are known
const nodes = Float64Array.of(0.04691007703066802, 0.23076534494715845, 0.5, 0.7692346550528415, 0.953089922969332);
const weights = Float64Array.of(
  0.11846344252809454,
  0.23931433524968324,
  0.28444444444444444,
  0.23931433524968324,
  0.11846344252809454,
);
/**
 * Seventeen x, y pairs, as fractions from 15.5 / 16 upwards round to index 16.
 */
const known = new Float64Array(34);
for (let i = 0; i <= 16; i++) {
  const { x, y } = spiral?.fractionToPoint(i / 16) ?? Point3d.createZero();
  known.set([x, y], 2 * i);
}
const output = new Float64Array(2 * count);

function evaluateByHand(): void {
  for (let i = 0; i < count; i++) {
    const fraction = i / count;
    const index = Math.round(fraction * 16);
    const from = index / 16;
    // Negative when the nearest known place lies ahead, so the integral is then subtracted.
    const step = fraction - from;
    let x = 0;
    let y = 0;
    for (let k = 0; k < 5; k++) {
      const u = from + nodes[k] * step;
      const bearing = 0.5 * u * u;
      x += weights[k] * Math.cos(bearing);
      y += weights[k] * Math.sin(bearing);
    }
    output[2 * i] = known[2 * index] + 100 * step * x;
    output[2 * i + 1] = known[2 * index + 1] + 100 * step * y;
  }
}

test("points of a clothoid", async ({ bench }) => {
  const point = new Point3d();
  await bench("ours", () => {
    for (let i = 0; i < count; i++) spiral?.fractionToPoint(i / count, point);
  }).run();
  await bench("peer: by hand", evaluateByHand).run();
});
