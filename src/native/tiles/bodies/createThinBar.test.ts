/*
 * Builds a closed round body ten units long, a rod or a spire, and checks the half width of the
 * bar that replaces it.
 */
import { beforeAll, expect, test } from "vitest";
import { areSurfacesReady, createSurface } from "#native/tiles/shapes/Surface.ts";
import { createThinBar } from "./createThinBar.ts";

beforeAll(() => areSurfacesReady);

test.each([
  ["rod", 1, 1],
  ["spire", 0.01, 0.5],
])("a bar is as broad as a %s looks on average", (_, topRadius, expected) => {
  const sides = 24;
  const points: number[] = [];
  const triangles: number[] = [];
  for (let side = 0; side < sides; side++) {
    const angle = (2 * Math.PI * side) / sides;
    points.push(Math.cos(angle), Math.sin(angle), 0, topRadius * Math.cos(angle), topRadius * Math.sin(angle), 10);
    const [low, nextLow] = [2 * side, 2 * ((side + 1) % sides)];
    triangles.push(low, nextLow, nextLow + 1, low, nextLow + 1, low + 1);
    // Fans from the first corner of each ring close both ends, as open surfaces get no bar.
    if (side > 1) triangles.push(0, low, low - 2, 1, low - 1, low + 1);
  }
  const bar = createThinBar(createSurface(Float64Array.from(points), Uint32Array.from(triangles)), 3);
  // Without a bar the width becomes -Infinity, which fails below.
  const x = bar?.points.filter((_, i) => i % 3 === 0) ?? [];
  // One digit allows 0.05: the spire averages (1 + 0.01) / 2 = 0.505.
  expect((Math.max(...x) - Math.min(...x)) / 2).toBeCloseTo(expected, 1);
});
