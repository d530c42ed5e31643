/*
 * Measures what a log call costs when its record is dropped, against the cheapest code that could
 * decide the same. The first test has only a default level, the second also a level for another
 * category. Both share the global logger, which is set up before and put back afterwards.
 */
import { afterAll, beforeAll, test } from "vitest";
import { Logger } from "./Logger.ts";
import { LogLevel } from "./LogLevel.ts";

const calls = 1_000_000;

/** The least that a dropped record can cost: a call with a comparison. */
const threshold = {
  level: LogLevel.Warning as LogLevel,
  written: 0,
  log(_category: string, _message: string): void {
    if (LogLevel.Trace >= threshold.level) threshold.written++;
  },
};

beforeAll(() => {
  // Only the function for traces is given. It would count a record that got through.
  Logger.initialize(undefined, undefined, undefined, () => threshold.written++);
  Logger.setLevelDefault(LogLevel.Warning);
});
afterAll(() => {
  Logger.initialize();
  Logger.setLevelDefault(LogLevel.Trace);
});

test("a million records below their level", async ({ bench }) => {
  await bench("Logger", () => {
    for (let i = 0; i < calls; i++) Logger.logTrace("Frontend.Tiles", "skipped");
  }).run();
  await bench("a call with a comparison", () => {
    for (let i = 0; i < calls; i++) threshold.log("Frontend.Tiles", "skipped");
  }).run();
});

test("a million records below their level while another category traces", async ({ bench }) => {
  // From here on, the default level alone doesn't tell whether a trace can be dropped.
  Logger.setLevel("Bench", LogLevel.Trace);
  await bench("Logger", () => {
    for (let i = 0; i < calls; i++) Logger.logTrace("Frontend.Tiles", "skipped");
  }).run();
  const levels = new Map([["Frontend.Tiles", LogLevel.Warning]]);
  await bench("a look-up in a map", () => {
    for (let i = 0; i < calls; i++)
      if (LogLevel.Trace >= (levels.get("Frontend.Tiles") ?? LogLevel.Trace)) threshold.written++;
  }).run();
  Logger.setLevel("Bench", LogLevel.None);
});
