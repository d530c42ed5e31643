/*
 * Checks how coordinates and normals become whole numbers and come back. Single values pin down
 * rounding, clamping and range checks; then many points and normals make the round trip, and the
 * remaining error is bounded.
 */
import { expect, test } from "vitest";
import { Vector3d } from "#geometry/foundation/Point3d.ts";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { OctEncodedNormal } from "./OctEncodedNormal.ts";
import { QParams3d, QPoint3dList } from "./QPoint3d.ts";
import { Quantization } from "./Quantization.ts";

test("quantizes to whole numbers in the range", () => {
  const scale = Quantization.computeScale(10);
  const positions = [-1, 0, 5, 10, 11];
  // The scale is 6553.5, so 5 becomes 32767.5, and the added 0.5 lifts it to 32768 before the
  // floor.
  expect(positions.map((position) => Quantization.quantize(position, 0, scale))).toEqual([0, 0, 32768, 65535, 65535]);
  expect(Quantization.unquantize(65535, 0, scale)).toBe(10);
  // 65535.5 still counts because its floor is 65535. Passed bare to `map`, `isInRange` would take
  // the index as its `rangeScale`.
  expect([65535.5, 65536, -0.1].map((value) => Quantization.isInRange(value))).toEqual([true, false, false]);
  expect([65535, 3.5, 65536].map(Quantization.isQuantized)).toEqual([true, false, false]);
  expect(Quantization.isQuantizable(1e9, 0, scale)).toBe(true);
  expect(Quantization.isQuantizable(Number.NaN, 0, scale)).toBe(false);
});

test("points come back from a list within half a step, also on a flat axis", () => {
  const range = new Range3d(100, -5, 7, 300, 5, 7);
  const list = new QPoint3dList(QParams3d.fromRange(range), 1);
  const points = Array.from({ length: 100 }, (_, i) => range.fractionToPoint(i / 99, (i * 7) / 693, 0));
  for (const point of points) list.add(point);
  expect(list.toTypedArray()).toHaveLength(300);
  expect(list.toTypedArray().subarray(-3)).toEqual(Uint16Array.of(65535, 65535, 0));
  for (const [i, point] of points.entries()) {
    // The x axis has the coarsest step, 200 / 65535, and rounding errs by at most half of it.
    expect(list.unquantize(i).isAlmostEqual(point, 100 / 65535 + 1e-9), `point ${i}`).toBe(true);
  }
});

test("normals come back from 16 bits within a degree", () => {
  for (let i = 0; i < 2000; i++) {
    // Runs from 1 to -1, so the normals spiral over the sphere and include both poles.
    const z = 1 - (2 * i) / 1999;
    const radius = Math.sqrt(1 - z * z);
    const normal = Vector3d.create(radius * Math.cos(i * 2.4), radius * Math.sin(i * 2.4), z);
    const decoded = OctEncodedNormal.decodeValue(OctEncodedNormal.encode(normal));
    expect(decoded.angleTo(normal).degrees, `(${normal.toArray()})`).toBeLessThan(1);
    expect(decoded.magnitude()).toBeCloseTo(1, 12);
  }
});
