import { test } from "vitest";
import { seededRandom } from "#geometry/testing/seededRandom.ts";
import { Range3d } from "./Range3d.ts";

const count = 1_000_000;
const random = seededRandom(1);
const coordinates = Float64Array.from({ length: 3 * count }, () => random.signed());

test("range of 1,000,000 packed points", async ({ bench }) => {
  const range = new Range3d();
  await bench("ours", () => {
    range.setNull();
    for (let i = 0; i < coordinates.length; i += 3) {
      range.extendXYZ(coordinates[i], coordinates[i + 1], coordinates[i + 2]);
    }
  }).run();

  const box = new Float64Array(6);
  await bench("loop by hand", () => {
    let [lowX, lowY, lowZ, highX, highY, highZ] = [Infinity, Infinity, Infinity, -Infinity, -Infinity, -Infinity];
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
    box.set([lowX, lowY, lowZ, highX, highY, highZ]);
  }).run();
});
