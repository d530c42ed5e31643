/*
 * Checks the date functions in a time zone where a day lacks its midnight.
 */
import { afterEach, expect, test, vi } from "vitest";
import { adjustDateToTimezone, toTimeString } from "./dateTexts.ts";

afterEach(() => {
  vi.unstubAllEnvs();
});

test("days and times stay right where clocks go forward", () => {
  vi.stubEnv("TZ", "America/Santiago");
  // On this day there is no midnight in Chile.
  const day = new Date("2026-09-06T00:00:00Z");
  // Shows that the stubbed zone is in force: local time is four hours behind UTC.
  expect(day.getTimezoneOffset()).toBe(240);
  expect(adjustDateToTimezone(day, 0).getDate()).toBe(6);
  expect(toTimeString(day, 30, { locales: "en-GB", options: { timeStyle: "short" } })).toBe("00:30");
});
