/*
 * Checks the functions behind the weather animation and its legend with numbers small enough to
 * work out by hand.
 */
import { expect, test } from "vitest";
import { advance, parseTimeRange, readFrames } from "./frames.ts";
import { percentageToValue } from "./legendValues.ts";
import { getUnitConverter, type WeatherUnit, type WeatherUnitSystem } from "./weatherUnits.ts";

test("the scale is read between its stops, wherever their values are", () => {
  // The stops stand at 0, 50 and 100 percent, so 75 lies halfway between 10 and 40 and gives 25.
  const stops = [0, 10, 40].map((value) => ({ value, color: "" }));
  expect([-5, 0, 25, 50, 75, 100, 120].map((percentage) => percentageToValue(stops, percentage))).toEqual([
    0, 0, 5, 10, 25, 40, 40,
  ]);
});

test("frames are in order, and say which time they cover", () => {
  // The times of "/none" read as NaN, and NaN <= NaN is false, which drops it.
  const frames = readFrames(["/b?ts=120&fts=200", "/none", "/a?ts=100&fts=160"]);
  expect(frames.map(({ address }) => address[1])).toEqual(["a", "b"]);
  expect(parseTimeRange(frames)).toEqual([100_000, 200_000]);
});

// From 8, a step of 4 would pass the end at 10: a loop goes back to 0, otherwise the time becomes
// 10.
test.each([
  [true, [4, 8, 0]],
  [false, [4, 8, 10, 10]],
])("the animation loops: %s", (loops, expected) => {
  let time = 0;
  expect(
    expected.map(() => {
      time = advance(time, 4, [0, 10], loops);
      return time;
    }),
  ).toEqual(expected);
});

test.each<[number, WeatherUnit, WeatherUnitSystem, number, WeatherUnit]>([
  [10, "kilometer", "imperial", 6.2137, "mile"],
  [0, "celsius", "imperial", 32, "fahrenheit"],
  [212, "fahrenheit", "metric", 100, "celsius"],
  [2, "inchesPerHour", "metric", 50.8, "millimetersPerHour"],
  [30, "dBZ", "imperial", 30, "dBZ"],
])("%d %s in the %s system", (value, unit, system, expected, expectedUnit) => {
  const [convert, shown] = getUnitConverter(unit, system);
  // Four digits allow for 10 * 1000 / 1609.344 being slightly more than 6.2137.
  expect(convert(value)).toBeCloseTo(expected, 4);
  expect(shown).toBe(expectedUnit);
});
