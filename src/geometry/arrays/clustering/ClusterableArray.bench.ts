/*
 * Times the removal of repeated points by clustering against a map of rounded coordinates, both on
 * the same 20,000 points.
 */
import { test } from "vitest";
import { GrowableXYZArray } from "#geometry/arrays/GrowableXYZArray.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { ClusterableArray } from "./ClusterableArray.ts";

test("remove repeated points from 20,000", async ({ bench }) => {
  const random = seededRandom(1);
  const points = new GrowableXYZArray(20_000);
  for (let i = 0; i < 10_000; i++) points.pushXYZ(random.between(0, 1e3), random.between(0, 1e3), 0);
  // Appending the array to itself gives each point an exact copy 10,000 places later.
  points.pushFromGrowableXYZArray(points);

  await bench("ours", () => {
    ClusterableArray.clusterGrowablePoint3dArray(points);
  }).run();
  // Simpler, but it misses close points on two sides of a rounding limit.
  await bench("peer: map of rounded coordinates", () => {
    const indices = new Map<string, number>();
    const xyz = points.float64Data;
    for (let i = 0; i < points.float64Length; i += 3) {
      // In steps of 1e-6, the coordinates 0.4e-6 and 0.6e-6 round to 0 and 1 and so get different
      // keys.
      const key = `${Math.round(xyz[i] * 1e6)} ${Math.round(xyz[i + 1] * 1e6)} ${Math.round(xyz[i + 2] * 1e6)}`;
      if (!indices.has(key)) indices.set(key, i);
    }
  }).run();
});
