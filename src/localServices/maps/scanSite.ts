import type { Scan } from "./scanBuilding.ts";

/** How far apart points of the ground are, in metres. */
export const siteSpacing = 0.3;

/** From the corner of the building, in metres: to the west, south, east and north. */
const site = { west: -50, south: -75, east: 85, north: 70 };
/** The building with its plinth and its annex. */
const built = { west: -4, south: -6, east: 48, north: 22 };

const trees = Array.from({ length: 16 }, (_, i) => {
  const isSouth = i < 10;
  const x = isSouth ? -40 + 13 * i : 52 + 8 * (i % 3);
  const y = isSouth ? -18 - 9 * pseudoRandom(i) : 28 + 10 * Math.floor((i - 10) / 3);
  return { x, y, height: 7 + 4 * pseudoRandom(i + 50), radius: 2 + 1.5 * pseudoRandom(i + 90) };
});

/** Measures the ground around the building with its lawns, paths and trees. */
export function scanSite(): Scan {
  const positions: number[] = [];
  const colors: number[] = [];
  const add = (x: number, y: number, z: number, [red, green, blue]: readonly number[]) => {
    const shade = 0.8 + 0.4 * pseudoRandom(positions.length);
    positions.push(x, y, z);
    colors.push(red * shade, green * shade, blue * shade);
  };
  for (let y = site.south; y < site.north; y += siteSpacing) {
    for (let x = site.west; x < site.east; x += siteSpacing) {
      if (x > built.west && x < built.east && y > built.south && y < built.north) continue;
      const isPath = Math.abs(y + 10) < 1.5 || (Math.abs(x - 27) < 1.5 && y < 0);
      const bumps = 0.15 + 0.1 * Math.sin(x / 3) * Math.cos(y / 4);
      const [dx, dy] = [pseudoRandom(positions.length), pseudoRandom(positions.length + 1)];
      const height = isPath ? 0.1 : bumps + 0.08 * dx;
      add(x + 0.5 * siteSpacing * dx, y + 0.5 * siteSpacing * dy, height, isPath ? [158, 152, 142] : [98, 130, 66]);
    }
  }
  for (const { x, y, height, radius } of trees) {
    for (let i = 0; i < 400; i++) add(x + 0.2 * Math.cos(i), y + 0.2 * Math.sin(i), (height * i) / 500, [96, 76, 58]);
    const numLeaves = 1500 * radius;
    for (let i = 0; i < numLeaves; i++) {
      // Evenly over a ball, whose leaves hang a little apart.
      const up = 1 - (2 * i) / numLeaves;
      const reach = radius * (0.7 + 0.3 * pseudoRandom(i));
      const around = reach * Math.sqrt(1 - up * up);
      add(x + around * Math.cos(i * 2.4), y + around * Math.sin(i * 2.4), height + reach * up, [74, 112, 50]);
    }
  }
  return { positions: Float64Array.from(positions), colors: Uint8Array.from(colors) };
}

/** Returns the same number below 1 for the same seed. */
function pseudoRandom(seed: number): number {
  const value = Math.sin(seed * 12.9898) * 43758.5453;
  return value - Math.floor(value);
}
