/*
 * Times triangulatePoints against the bare delaunator package on the same 100,000 seeded points.
 * The arrays are filled before either run, so the difference is what triangulatePoints does around
 * the package, such as filtering and looking for close points.
 */
import Delaunator from "delaunator";
import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { triangulatePoints } from "./triangulatePoints.ts";

test("triangulate 100,000 points", async ({ bench }) => {
  const random = seededRandom(1);
  const count = 100_000;
  const xyz = new Float64Array(3 * count);
  const xy = new Float64Array(2 * count);
  for (let i = 0; i < count; i++) {
    const [x, y] = [random.between(0, 1000), random.between(0, 1000)];
    xyz.set([x, y, 0], 3 * i);
    xy.set([x, y], 2 * i);
  }
  await bench("ours", () => {
    triangulatePoints(xyz);
  }).run();
  await bench("peer: delaunator", () => {
    new Delaunator(xy);
  }).run();
});
