/*
 * Times the evaluation of arcs against the same formulas written out over a flat array of numbers.
 * Each measured run goes through all the arcs, for points alone, for points with derivatives and
 * for filling a line string. Both sides write into objects or arrays made beforehand, so that
 * creating results isn't part of the comparison.
 */
import { test } from "vitest";
import { Point3d, Vector3d } from "#geometry/foundation/Point3d.ts";
import { Plane3dByOriginAndVectors } from "#geometry/planes/Plane3dByOriginAndVectors.ts";
import { Ray3d } from "#geometry/planes/Ray3d.ts";
import { Arc3d } from "./Arc3d.ts";
import { LineString3d } from "./LineString3d.ts";

/**
 * This counts intervals: the loops include both ends and evaluate 101 points an arc.
 */
const numPoints = 100;
const numArcs = 100;
/** Different arcs, or the engine would compute everything only once. */
const arcs = Array.from({ length: numArcs }, (_, i) =>
  Arc3d.create(Point3d.create(i, 2, 3), Vector3d.create(5, i, 1), Vector3d.create(1, 4, i)),
);
/** The arcs as plain numbers: center, vectors, start and sweep. */
const packed = Float64Array.from(
  arcs.flatMap(({ center, vector0, vector90, sweep }) => [
    ...[center, vector0, vector90].flatMap(({ x, y, z }) => [x, y, z]),
    sweep.startRadians,
    sweep.sweepRadians,
  ]),
);
/**
 * Has room for the widest layout, nine numbers a point; every arc overwrites the one before.
 */
const out = new Float64Array(9 * (numPoints + 1));

/** Writes points, or with more numbers each also first and second derivatives. */
function evaluateByHand(arc: number, numbersEach: 3 | 6 | 9): void {
  // An arc takes 11 numbers: center at 0, vector0 at 3, vector90 at 6, start at 9 and sweep at 10.
  const a = 11 * arc;
  const start = packed[a + 9];
  const sweep = packed[a + 10];
  for (let i = 0; i <= numPoints; i++) {
    const radians = start + (i / numPoints) * sweep;
    const c = Math.cos(radians);
    const s = Math.sin(radians);
    const j = numbersEach * i;
    for (let axis = 0; axis < 3; axis++) {
      const u = packed[a + 3 + axis];
      const v = packed[a + 6 + axis];
      out[j + axis] = packed[a + axis] + c * u + s * v;
      // Derivatives are by the fraction, not the angle, so each order brings another factor of the
      // sweep.
      if (numbersEach > 3) out[j + 3 + axis] = sweep * (c * v - s * u);
      if (numbersEach > 6) out[j + 6 + axis] = -sweep * sweep * (c * u + s * v);
    }
  }
}

test("10,000 points of arcs", async ({ bench }) => {
  const point = new Point3d();
  await bench("ours", () => {
    for (const arc of arcs) {
      for (let i = 0; i <= numPoints; i++) arc.fractionToPoint(i / numPoints, point);
    }
  }).run();
  await bench("peer: by hand", () => {
    for (let arc = 0; arc < numArcs; arc++) evaluateByHand(arc, 3);
  }).run();
});

test("10,000 points of arcs with derivatives", async ({ bench }) => {
  const ray = Ray3d.createZero();
  const plane = Plane3dByOriginAndVectors.createXYPlane();
  await bench("ours, first", () => {
    for (const arc of arcs) {
      for (let i = 0; i <= numPoints; i++) arc.fractionToPointAndDerivative(i / numPoints, ray);
    }
  }).run();
  await bench("peer: by hand, first", () => {
    for (let arc = 0; arc < numArcs; arc++) evaluateByHand(arc, 6);
  }).run();
  await bench("ours, second", () => {
    for (const arc of arcs) {
      for (let i = 0; i <= numPoints; i++) arc.fractionToPointAnd2Derivatives(i / numPoints, plane);
    }
  }).run();
  await bench("peer: by hand, second", () => {
    for (let arc = 0; arc < numArcs; arc++) evaluateByHand(arc, 9);
  }).run();
});

test("10,000 strokes of arcs", async ({ bench }) => {
  // One more than the intervals, for the point at the end.
  const strokes = LineString3d.createForStrokes(numPoints + 1);
  await bench("ours", () => {
    for (const arc of arcs) {
      // Without this the points of all arcs would pile up in one line string.
      strokes.clear();
      strokes.appendFractionalStrokePoints(arc, numPoints);
    }
  }).run();
  await bench("peer: by hand", () => {
    for (let arc = 0; arc < numArcs; arc++) evaluateByHand(arc, 3);
  }).run();
});
