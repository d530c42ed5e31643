/*
 * Runs SolarPlayback against a provider made up here, whose sun rises at 6 and sets at 18 o'clock
 * UTC. The provider notes each time the sun is sent to, in hours since the first midnight, so that
 * the tests can tell it from the time shown. No clock runs: `step` gets its milliseconds from the
 * test.
 */
import { expect, test } from "vitest";
import { ColorDef } from "#common/symbology/ColorDef.ts";
import { SolarPlayback } from "./SolarPlayback.ts";
import type { SolarDataProvider } from "./SolarTimelineDataProvider.ts";

const hour = 3_600_000;
const midnight = Date.UTC(2026, 5, 21);

/** A day from 6 to 18 o'clock, and the hours that the sun was set to. */
function createPlayback(startHour: number) {
  const hours: number[] = [];
  let dayStartMs = midnight;
  const provider: SolarDataProvider = {
    get dayStartMs() {
      return dayStartMs;
    },
    get sunrise() {
      return new Date(dayStartMs + 6 * hour);
    },
    get sunset() {
      return new Date(dayStartMs + 18 * hour);
    },
    timeOfDay: new Date(midnight + startHour * hour),
    shadowColor: ColorDef.black,
    timeZoneOffset: 0,
    setDateAndTime: (date) => {
      dayStartMs = Math.floor(date.getTime() / 24 / hour) * 24 * hour;
    },
    onTimeChanged: (date) => hours.push((date.getTime() - midnight) / hour),
  };
  // At speed 2 the 24 seconds become 12 for twelve hours of daylight, so 1000 milliseconds of
  // playing are one hour.
  const playback = new SolarPlayback(provider, 24_000, 2);
  return { playback, hours, getHour: () => playback.getState().currentTimeOffsetMs / hour };
}

test("a day plays from where it is to sunset, and then anew from sunrise", () => {
  const { playback, hours, getHour } = createPlayback(12);
  playback.play();
  playback.step(3000);
  playback.pause();
  playback.step(3000);
  expect(getHour(), "three of twelve seconds are three hours").toBe(15);
  playback.play();
  // Makes 11,900 of 12,000 milliseconds, more than 0.99 of the playback, which already counts as
  // sunset.
  playback.step(2900);
  expect([getHour(), playback.getState().isPlaying]).toEqual([18, false]);
  playback.play();
  expect(getHour()).toBe(6);
  playback.setLoop(true);
  playback.step(11_900);
  expect([getHour(), playback.getState().isPlaying]).toEqual([6, true]);
  playback.setSpeed(4);
  playback.step(1000);
  // The 6 comes from the looping step: `play` moves the time shown without telling the provider.
  expect([getHour(), hours]).toEqual([8, [15, 18, 6, 8]]);
  playback.setSpeed(2);
  playback.step(1000);
  expect(getHour(), "the sun goes on from where it is").toBe(9);
});

test("a time at night is shown as the nearest daylight, though the sun goes there", () => {
  const { playback, hours, getHour } = createPlayback(3);
  expect(getHour()).toBe(6);
  // The half minute is cut off, which leaves hour 22.5 of the second day, or 46.5.
  playback.changeDate(new Date(midnight + 24 * hour + 22.5 * hour + 30_000));
  expect([getHour(), hours]).toEqual([18, [46.5]]);
  playback.processSunTimeChange(2 * hour);
  expect([getHour(), hours.at(-1)]).toEqual([6, 30]);
});
