/*
 * Checks that days are counted by people's own calendar instead of the one in UTC.
 */
import { afterEach, expect, test, vi } from "vitest";
import { describeDueDate } from "./describeDueDate.ts";

afterEach(() => {
  vi.unstubAllEnvs();
});

test("what is due today isn't overdue in the evening, west of UTC", () => {
  vi.stubEnv("TZ", "America/Los_Angeles");
  const describe = (time: string) => describeDueDate("2027-01-01", false, (key) => key, Date.parse(time)).text;
  // In UTC this is already 02:00 on January 2.
  expect(describe("2027-01-01T18:00-08:00")).toBe("dates.dueToday");
  expect(describe("2027-01-02T00:00-08:00")).toBe("dates.oneDayOverdue");
});
