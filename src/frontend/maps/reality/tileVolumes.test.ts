/*
 * Checks that a region whose west exceeds its east is sampled the short way, across 180°.
 */
import { expect, test } from "vitest";
import { readTileVolume } from "./tileVolumes.ts";

test("an area across 180° lies on that side of the earth alone", () => {
  const [west, south, east, north] = [3.1, -0.1, -3.1, 0.1];
  const volume = readTileVolume({ region: [west, south, east, north, 0, 10] }, undefined, undefined);
  // Two steps each way put a sample at longitude π and latitude 0, so x is -(6,378,137 + 10).
  expect(volume?.range.low.x).toBeCloseTo(-6_378_147, 0);
  expect(volume?.range.high.x).toBeLessThan(-6_300_000);
});
