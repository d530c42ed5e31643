/*
 * Times growing a box by a million packed points, first through extendXYZ and then through a plain
 * loop over local variables. Both read the same seeded coordinates, so their times can be
 * compared.
 */
import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Range3d } from "./Range3d.ts";

const count = 1_000_000;
const random = seededRandom(1);
const coordinates = Float64Array.from({ length: 3 * count }, () => random.signed());

test("range of 1,000,000 packed points", async ({ bench }) => {
  const range = new Range3d();
  await bench("ours", () => {
    // Without this reset, later runs would start from the finished box and no comparison would
    // lead to a write.
    range.setNull();
    for (let i = 0; i < coordinates.length; i += 3) {
      range.extendXYZ(coordinates[i], coordinates[i + 1], coordinates[i + 2]);
    }
  }).run();

  // Allocated once outside the timed function, which then only fills it.
  const box = new Float64Array(6);
  await bench("loop by hand", () => rangeByHand(box)).run();
});

function rangeByHand(box: Float64Array): void {
  let lowX = Infinity;
  let lowY = Infinity;
  let lowZ = Infinity;
  let highX = -Infinity;
  let highY = -Infinity;
  let highZ = -Infinity;
  for (let i = 0; i < coordinates.length; i += 3) {
    const x = coordinates[i];
    const y = coordinates[i + 1];
    const z = coordinates[i + 2];
    if (x < lowX) lowX = x;
    if (x > highX) highX = x;
    if (y < lowY) lowY = y;
    if (y > highY) highY = y;
    if (z < lowZ) lowZ = z;
    if (z > highZ) highZ = z;
  }
  box[0] = lowX;
  box[1] = lowY;
  box[2] = lowZ;
  box[3] = highX;
  box[4] = highY;
  box[5] = highZ;
}
