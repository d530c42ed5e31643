/*
 * Compares filling a list of quantized points with a plain loop that does the same arithmetic on a
 * typed array.
 */
import { test } from "vitest";
import { Range3d } from "#geometry/foundation/Range3d.ts";
import { QParams3d, QPoint3dList } from "./QPoint3d.ts";

const count = 1_000_000;

test("quantize 1,000,000 points", async ({ bench }) => {
  const range = new Range3d(0, 0, 0, 100, 50, 10);
  // Whole numbers from 0 to 9, which lie inside the range on all three axes.
  const points = Float64Array.from({ length: count * 3 }, (_, i) => (i * 7919) % 10);

  await bench("peer: a loop over the coordinates", () => {
    const { low, high } = range;
    const scaleX = 65535 / (high.x - low.x);
    const scaleY = 65535 / (high.y - low.y);
    const scaleZ = 65535 / (high.z - low.z);
    const clamp = (value: number) => Math.max(0, Math.min(65535, value));
    const quantized = new Uint16Array(points.length);
    for (let i = 0; i < points.length; i += 3) {
      // Storing drops the fraction, so adding 0.5 rounds to nearest; without the clamp, values
      // above 65535 would wrap.
      quantized[i] = clamp((points[i] - low.x) * scaleX + 0.5);
      quantized[i + 1] = clamp((points[i + 1] - low.y) * scaleY + 0.5);
      quantized[i + 2] = clamp((points[i + 2] - low.z) * scaleZ + 0.5);
    }
  }).run();
  await bench("QPoint3dList", () => {
    // Room for all points from the start, so growing isn't timed.
    const list = new QPoint3dList(QParams3d.fromRange(range), count);
    for (let i = 0; i < points.length; i += 3) list.addXYZ(points[i], points[i + 1], points[i + 2]);
  }).run();
});
