/*
 * Checks the loaded outlines against places known to be land or sea, by counting how often a ray
 * from each place crosses the rings.
 */
import { expect, test } from "vitest";
import { type LongitudeLatitude, loadWorldOutlines } from "./worldOutlines.ts";

test("land covers land, and no sea", async () => {
  const { land, countries } = await loadWorldOutlines();
  // Rings may go on beyond 180°, so each place is also tried a full turn away: −175 can be found
  // at 185.
  const isLand = (longitude: number, latitude: number) =>
    land.some((rings) => [-360, 0, 360].some((turn) => contains(rings, longitude + turn, latitude)));
  const places: [string, boolean, number, number][] = [
    ["Munich", true, 11.58, 48.14],
    ["Chukotka, beyond 180°", true, -175, 67],
    ["Fiji, on 180°", true, 179.9, -16.7],
    ["South Pole", true, 0, -89.9],
    ["Kansas", true, -98, 38],
    ["Arctic Ocean", false, 20, 85],
    ["Pacific, west of 180°", false, 179, 0],
    ["Pacific, east of 180°", false, -150, 10],
    ["Atlantic", false, -30, 67],
    ["Caspian Sea", false, 51, 41],
  ];
  // Only places with a wrong answer remain, so a failure shows their names.
  expect(places.filter(([, expected, ...place]) => isLand(...place) !== expected)).toEqual([]);
  expect(countries.slice(0, 3).map(({ name }) => name)).toContain("Russia");
});

/** Counts the edges that a ray to the east crosses. */
function contains(rings: readonly (readonly LongitudeLatitude[])[], x: number, y: number): boolean {
  // All rings share this flag, so a place in a hole flips twice and ends outside.
  let isInside = false;
  for (const ring of rings)
    for (let i = 1; i < ring.length; i++) {
      const [[x0, y0], [x1, y1]] = [ring[i - 1], ring[i]];
      // With one strict comparison per end, a corner between two rising edges counts once, and
      // level edges are skipped before their zero height could divide.
      if (y0 > y !== y1 > y && x < x0 + ((y - y0) / (y1 - y0)) * (x1 - x0)) isInside = !isInside;
    }
  return isInside;
}
