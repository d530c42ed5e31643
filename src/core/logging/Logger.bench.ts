import { afterAll, beforeAll, test } from "vitest";
import { Logger } from "./Logger.ts";
import { LogLevel } from "./LogLevel.ts";

const calls = 100_000;
const categories = ["Frontend.Tiles", "Frontend.Render", "Root"];
const written: string[] = [];
const write = (category: string) => written.push(category);

// The test runner makes every use of an import a function call: take it once.
const logger = Logger;

/** The least that a dropped record can cost: a call with a comparison. */
const threshold = {
  level: LogLevel.Warning as LogLevel,
  logTrace(category: string, _message: string): void {
    if (LogLevel.Trace >= threshold.level) write(category);
  },
};

beforeAll(() => {
  logger.initialize(undefined, undefined, undefined, write);
  logger.setLevelDefault(LogLevel.Warning);
});
afterAll(() => {
  logger.initialize();
  logger.setLevelDefault(LogLevel.Trace);
});

test("drop 100,000 records", async ({ bench }) => {
  await bench("Logger", () => {
    for (let i = 0; i < calls; i++) logger.logTrace(categories[i % 3], "dropped");
  }).run();
  await bench("peer: a call with a comparison", () => {
    for (let i = 0; i < calls; i++) threshold.logTrace(categories[i % 3], "dropped");
  }).run();
});
