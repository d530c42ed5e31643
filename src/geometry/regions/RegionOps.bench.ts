import polygonClipping from "polygon-clipping";
import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { RegionOps } from "./RegionOps.ts";
import { RegionBinaryOpType } from "./RegionOpTypes.ts";

type Ring = [number, number][];

const random = seededRandom(1);

/** A round shape with a ragged edge. */
function createBlob(x: number, y: number, radius: number, count: number): Ring {
  return Array.from({ length: count }, (_, i) => {
    const r = radius * random.between(0.9, 1.1);
    return [x + r * Math.cos((i * 2 * Math.PI) / count), y + r * Math.sin((i * 2 * Math.PI) / count)];
  });
}

const large = [createBlob(0, 0, 10, 2000), createBlob(5, 3, 10, 2000)];
const parcels = Array.from({ length: 400 }, (_, i) => createBlob(i % 20, Math.floor(i / 20), 0.7, 12));

test("intersection of two polygons with 2,000 corners", async ({ bench }) => {
  const [a, b] = large;
  await bench("ours", () => {
    RegionOps.polygonBooleanXYToLoops([a], RegionBinaryOpType.Intersection, [b]);
  }).run();
  await bench("peer: polygon-clipping", () => {
    polygonClipping.intersection([a], [b]);
  }).run();
});

test("union of 400 overlapping polygons", async ({ bench }) => {
  await bench("ours", () => {
    RegionOps.polygonBooleanXYToLoops(parcels, RegionBinaryOpType.Union, []);
  }).run();
  const [first, ...others] = parcels.map((ring) => [ring]);
  await bench("peer: polygon-clipping", () => {
    polygonClipping.union(first, ...others);
  }).run();
});
