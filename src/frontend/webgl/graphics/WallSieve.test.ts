/*
 * Checks the triangles that `WallSieve` finds seen against a slow reference that follows a ray
 * through the centre of each pixel. `sift` runs the sieve over several frames with an unchanged
 * camera and collects the triangles it reports, and `findDepth` gives the reference its depths.
 * One test uses scattered walls, the other walls that nearly share a plane.
 */
import { expect, test } from "vitest";
import { WallSieve } from "./WallSieve.ts";

const [width, height, near] = [120, 80, 0.5];
/** From a place at the origin along -z, with depths that grow towards it. Column after column. */
const toClip = Float32Array.of(1.2, 0, 0, 0, 0, 1.8, 0, 0, 0, 0, 0, -1, 0, 0, near, 0);

/** Returns the triangles that are drawn once each pixel has been looked at. */
function sift(corners: Float32Array): Set<number> {
  const sieve = new WallSieve();
  for (let frame = 0; frame < 16; frame++) {
    sieve.begin(width, height);
    sieve.add(corners, toClip);
    expect(sieve.finish()).toBe(true);
  }
  const stretches = sieve.findSeen(corners);
  const seen = new Set<number>();
  // Stretches count corners, three to a triangle: one from 6 to 12 stands for triangles 2 and 3.
  for (let i = 0; i < stretches.length; i += 2)
    for (let at = stretches[i]; at < stretches[i + 1]; at += 3) seen.add(at / 3);
  return seen;
}

/** Returns how near a triangle is along the direction (x, y, -1); 0 if it isn't there. */
function findDepth(c: Float32Array, at: number, x: number, y: number): number {
  const [ax, ay, az] = c.subarray(at);
  const [ux, uy, uz] = [c[at + 3] - ax, c[at + 4] - ay, c[at + 5] - az];
  const [vx, vy, vz] = [c[at + 6] - ax, c[at + 7] - ay, c[at + 8] - az];
  // This is the Möller–Trumbore intersection with the origin as the start of the ray. The sign of
  // the determinant isn't checked, so both sides of a wall count. If it is 0, `u` becomes infinite
  // or NaN, the comparisons fail and the result is 0.
  const [px, py, pz] = [y * vz + vy, -vx - x * vz, x * vy - y * vx];
  const scale = 1 / (ux * px + uy * py + uz * pz);
  const u = -(ax * px + ay * py + az * pz) * scale;
  const [qx, qy, qz] = [-(ay * uz - az * uy), -(az * ux - ax * uz), -(ax * uy - ay * ux)];
  const v = (x * qx + y * qy - qz) * scale;
  const distance = (vx * qx + vy * qy + vz * qz) * scale;
  // The direction has -1 as its z, so `distance` is measured along the view axis, and the depth
  // matches that of `toClip`: a wall 10 away has 0.5 / 10 = 0.05.
  return u >= 0 && v >= 0 && u + v <= 1 && distance >= near ? near / distance : 0;
}

test("draws each wall that a pixel shows, and few others", () => {
  let seed = 1;
  const random = () => {
    // A fixed seed gives the same walls in each run. The products stay far below 2 ** 53, so they
    // are exact.
    seed = (seed * 16807) % 2147483647;
    return seed / 2147483647;
  };
  // Some begin behind the viewer.
  const corners = new Float32Array(9 * 200);
  for (let at = 0; at < corners.length; at += 9) {
    const center = [80 * random() - 40, 40 * random() - 20, 4 - 60 * random()];
    for (let i = 0; i < 9; i++) corners[at + i] = center[i % 3] + 20 * random() - 10;
  }
  const shown = new Set<number>();
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      // Undoes the scale of `toClip` for the centre of the pixel: column 0 gives (1 / 120 - 1) /
      // 1.2, about -0.826.
      const x = ((2 * (column + 0.5)) / width - 1) / 1.2;
      const y = ((2 * (row + 0.5)) / height - 1) / 1.8;
      let nearest = { depth: 0, at: -1 };
      for (let at = 0; at < corners.length; at += 9) {
        const depth = findDepth(corners, at, x, y);
        if (depth > nearest.depth) nearest = { depth, at };
      }
      if (nearest.at >= 0) shown.add(nearest.at / 9);
    }
  }
  const seen = sift(corners);
  expect([...shown].filter((triangle) => !seen.has(triangle))).toEqual([]);
  expect(shown.size).toBeGreaterThan(20);
  // The sieve may report too many walls, but must miss none. The bound keeps it from passing by
  // reporting everything.
  expect(seen.size).toBeLessThan(1.5 * shown.size);
});

test("draws all walls in one plane, as the graphics card decides which of them is seen", () => {
  const wall = [-5, -5, -10, 5, -5, -10, 0, 5, -10];
  // It lies 0.0001 behind the wall, too little for the sieve to rule it out, while the next one
  // lies a whole unit behind.
  const poster = [-1, -1, -10.0001, 1, -1, -10.0001, 0, 1, -10.0001];
  const hidden = [-1, -1, -11, 1, -1, -11, 0, 1, -11];
  expect(sift(Float32Array.of(...wall, ...poster, ...hidden))).toEqual(new Set([0, 1]));
});
