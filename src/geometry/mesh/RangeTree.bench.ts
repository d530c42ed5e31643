/*
 * Times `RangeTree` against Flatbush on the same random boxes, with overlap and nearest searches
 * from the same 1000 places. Both indexes are built while the module loads, so the timings cover
 * queries alone.
 */
import Flatbush from "flatbush";
import { test } from "vitest";
import { Point3d } from "#geometry/foundation/Point3d.ts";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { RangeTree } from "./RangeTree.ts";

/** Flat boxes, since the peer knows no heights. */
const count = 1_000_000;
/**
 * A fixed seed repeats the data from run to run; an extra draw in between would shift all later
 * boxes and places.
 */
const random = seededRandom(1);
const boxes = new Float64Array(6 * count);
const peer = new Flatbush(count);
for (let i = 0; i < count; i++) {
  const [x, y] = [random.between(0, 1000), random.between(0, 1000)];
  const [width, height] = [random.next(), random.next()];
  boxes.set([x, y, 0, x + width, y + height, 0], 6 * i);
  peer.add(x, y, x + width, y + height);
}
// Flatbush answers queries only after this call, which in turn needs exactly `count` boxes added.
peer.finish();
const tree = RangeTree.createPacked(boxes);
const places = Array.from({ length: 1000 }, () => Point3d.create(random.between(0, 1000), random.between(0, 1000)));

test("boxes that overlap one, among 1,000,000", async ({ bench }) => {
  await bench("ours", () => {
    // Boxes and query all have z 0, so the z test rejects nothing.
    for (const low of places) tree.findOverlapping({ low, high: { x: low.x + 5, y: low.y + 5, z: 0 } });
  }).run();
  await bench("peer: flatbush", () => {
    for (const { x, y } of places) peer.search(x, y, x + 5, y + 5);
  }).run();
});

test("the 10 nearest boxes among 1,000,000", async ({ bench }) => {
  await bench("ours", () => {
    for (const place of places) tree.findNearest(place, 10);
  }).run();
  await bench("peer: flatbush", () => {
    for (const { x, y } of places) peer.neighbors(x, y, 10);
  }).run();
});
