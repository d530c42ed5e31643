/*
 * Runs the filter over three sample systems and compares the joined ids, which checks the order of
 * the results along with the choice.
 */
import { expect, test } from "vitest";
import { filterCoordinateSystems } from "./filterCoordinateSystems.ts";

const toRange = (west: number, south: number, east: number, north: number) => ({
  low: { x: west, y: south },
  high: { x: east, y: north },
});
/**
 * The second system reaches across 180°: a longitude of -179 is also 181, which lies between 176.8
 * and 181.8. The third is the only deprecated one, and it shares the word "grid" with the second.
 */
const systems = [
  { id: "1", name: "CH1903+ / LV95", description: "EPSG:2056", unit: "m", crsExtent: toRange(5.9, 45.8, 10.5, 47.9) },
  { id: "2", name: "Fiji 1986 / Map Grid", crsExtent: toRange(176.8, -20.8, 181.8, -12.4) },
  { id: "3", name: "Old (grid)", unit: "ft", deprecated: true, crsExtent: toRange(-10, -10, 10, 10) },
];

test.each([
  ["every word counts, wherever it stands", { text: " lv95  2056 M " }, "1"],
  ["signs are signs", { text: "(grid" }, "3"],
  ["old ones stay out", { text: "grid", excludeDeprecated: true }, "2"],
  ["by place", { range: toRange(8, 47, 8, 47) }, "1"],
  ["beyond 180°", { range: toRange(-179, -17, -179, -17) }, "2"],
  ["the first ones", { limit: 2 }, "12"],
])("%s", (_, filters, expected) => {
  expect(
    filterCoordinateSystems(systems, filters)
      .map(({ id }) => id)
      .join(""),
  ).toBe(expected);
});
