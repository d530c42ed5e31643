/*
 * Runs log calls against write functions that collect records in one shared list, then compares
 * that list or the levels in force. `Logger` is one object for all tests, so the hooks give each
 * test a new list, new write functions and the default level Trace, and detach the functions
 * afterwards. Levels of single categories are not reset by the hooks here, so a new test does best
 * with category names of its own.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { DaxelError } from "#core/errors/DaxelError.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "./Logger.ts";
import { LogLevel } from "./LogLevel.ts";
import { PerfLogger } from "./PerfLogger.ts";

/**
 * The level is the name of the write function that was called, not a `LogLevel` number.
 */
let records: [level: string, category: string, message: string, metaData: object][];

beforeEach(() => {
  records = [];
  // Metadata may come as a function or be joined by static metadata, so it is resolved at once and
  // the tests compare plain objects.
  const write = (level: string) => (category: string, message: string, metaData?: object) =>
    records.push([level, category, message, Logger.getMetaData(metaData)]);
  // The functions go from error down to trace, the reverse of the `LogLevel` numbers; swapped ones
  // would put wrong names in the records.
  Logger.initialize(write("error"), write("warning"), write("info"), write("trace"));
  Logger.setLevelDefault(LogLevel.Trace);
});
afterEach(() => {
  Logger.initialize();
});

describe("Logger", () => {
  test("a category has the level of its nearest parent", () => {
    Logger.setLevelDefault(LogLevel.Error);
    Logger.setLevel("A", LogLevel.Warning);
    // "AB" begins with the letter of "A" but is no child of it, since only a dot separates parent
    // and child. It falls back to the default.
    expect([Logger.getLevel("A.B.C"), Logger.getLevel("AB")]).toEqual([LogLevel.Warning, LogLevel.Error]);
    Logger.setLevel("A.B", LogLevel.Trace);
    expect([Logger.getLevel("A.B.C"), Logger.getLevel("A.C")]).toEqual([LogLevel.Trace, LogLevel.Warning]);

    // Of nine calls six are written: all three for "A.B.C" at Trace, two for "A" at Warning, and
    // the error alone for "AB" at Error.
    for (const category of ["A.B.C", "A", "AB"]) {
      Logger.logTrace(category, "t");
      Logger.logWarning(category, "w");
      Logger.logError(category, "e");
    }
    expect(records.map(([, category, message]) => `${category} ${message}`)).toEqual([
      "A.B.C t",
      "A.B.C w",
      "A.B.C e",
      "A w",
      "A e",
      "AB e",
    ]);
  });

  test("a category has the level of its parent again when all levels for a while are taken back, in any order", () => {
    Logger.setLevelDefault(LogLevel.Warning);
    // `map` runs in order, so None is set first and Trace second; the later one counts while both
    // last. Each call returns the function that ends its own override.
    const [endFirst, endSecond] = [LogLevel.None, LogLevel.Trace].map((level) => Logger.overrideLevel("Map", level));
    expect([Logger.getLevel("Map"), Logger.isEnabled("Map", LogLevel.Trace)]).toEqual([LogLevel.Trace, true]);
    endFirst();
    expect(Logger.getLevel("Map")).toBe(LogLevel.Trace);
    endSecond();
    // The default changes after both overrides have ended: a level remembered from before them
    // would still give Warning here.
    Logger.setLevelDefault(LogLevel.Error);
    expect(Logger.getLevel("Map")).toBe(LogLevel.Error);
  });

  test("reads the levels of a configuration, in either case and any of their names", () => {
    const levels = { fatal: "Error", Warning: "Warning", INFO: "Info", debug: "Trace", verbose: "None" } as const;
    // Every name is used as a category too, so each spelling is checked by itself in
    // `categoryFilter`.
    const categoryLevels = Object.keys(levels).map((logLevel) => ({ category: `config.${logLevel}`, logLevel }));
    Logger.configureLevels({ defaultLevel: "warning", categoryLevels });
    expect(Logger.minLevel).toBe(LogLevel.Warning);
    for (const [name, level] of Object.entries(levels))
      expect(Logger.categoryFilter[`config.${name}`], name).toBe(LogLevel[level]);
  });

  // The last row has a valid default next to a broken category: had the default been applied
  // before the whole configuration was checked, `minLevel` would be Error instead of Trace.
  test.each([
    ["a text", "Error"],
    ["a level that is a number", { defaultLevel: 3 }],
    ["categories that are no list", { categoryLevels: { A: "Error" } }],
    ["a category without a level", { defaultLevel: "Error", categoryLevels: [{ category: "A" }] }],
  ])("refuses %s as configuration, and changes nothing", (_, config) => {
    expect(() => Logger.configureLevels(config)).toThrow(TypeError);
    expect(Logger.minLevel).toBe(LogLevel.Trace);
  });

  test("builds metadata only for records that are written", () => {
    Logger.setLevelDefault(LogLevel.Warning);
    // Info is below Warning, so the record is dropped; calling the function that builds its
    // metadata would fail the test.
    Logger.logInfo("lazy", "x", () => expect.unreachable());
    Logger.setStaticMetaData("session", () => ({ session: 1, user: "a" }));
    // Both sources have `user`: the record's own "b" wins over the static "a", while `session` is
    // added from the static part.
    Logger.logWarning("lazy", "x", { user: "b" });
    Logger.removeStaticMetaData("session");
    Logger.logWarning("lazy", "x");
    expect(records.map(([, , , metaData]) => metaData)).toEqual([{ session: 1, user: "b" }, {}]);
  });

  // Where the error and the caller both give `by`, the caller's "me" is expected. The status error
  // is headed by its status name, "BadArg", and its class appears only in `exceptionType`.
  test.each([
    [
      "an error",
      Object.assign(new RangeError("x"), { code: 5 }),
      "RangeError: x",
      { exceptionType: "RangeError", code: 5, by: "me" },
    ],
    [
      "an error with a status",
      new CorvaneError(VarnixStatus.BadArg, "x", { id: 1, by: "error" }),
      "BadArg: x",
      { exceptionType: "CorvaneError", id: 1, by: "me" },
    ],
    ["nothing", undefined, "Error: error is undefined.", { exceptionType: "<Unknown>", by: "me" }],
    ["null", null, "Error: error is null.", { exceptionType: "<Unknown>", by: "me" }],
  ])("writes %s with its details", (_, error, message, metaData) => {
    Logger.logError("caught", error, { by: "me" });
    expect(records).toEqual([["error", "caught", message, metaData]]);
  });

  test("writes what no caller can take", () => {
    UnexpectedErrors.handle(new Error("x"));
    expect(records).toEqual([["error", "unhandled", "Error: x", { exceptionType: "Error" }]]);
  });

  test("of an error that stands for several, each is written, with what caused it", () => {
    const daxelErrorId = { scope: "lamps", key: "broken" };
    const cause = new Error("No light", { cause: new DaxelError({ daxelErrorId, message: "Broken" }) });
    // The aggregate gets no record of its own. Its second member is a plain text, which is written
    // as it stands.
    Logger.logError("caught", new AggregateError([new Error("first", { cause }), "second"]), { by: "me" });
    expect(records.map(([, , message]) => message)).toEqual(["Error: first", "second"]);
    // Going through text and back shows that the chain of causes survives as JSON, down to the
    // `daxelErrorId` two levels deep.
    const metaData = JSON.parse(Logger.stringifyMetaData(records[0][3]));
    expect(metaData).toMatchObject({ by: "me", cause: { message: "Error: No light", cause: { daxelErrorId } } });
  });

  test("metadata that JSON can't hold still becomes text", () => {
    const error = new CorvaneError(VarnixStatus.BadArg, "x");
    // The same error stands here twice side by side, which is no cycle and must be written in full
    // both times. Only the list inside itself becomes "<cycle>".
    const list: unknown[] = [1n, error, error];
    list.push(list);
    error.stack = "";
    const text = { message: "BadArg: x" };
    expect(JSON.parse(Logger.stringifyMetaData({ list }))).toEqual({ list: ["1", text, text, "<cycle>"] });
  });
});

describe("PerfLogger", () => {
  test("writes the start of an operation, and its end with the time it took", () => {
    {
      // `using` disposes the object where the block ends, and that writes the END record; without
      // the inner block it would come after the comparison.
      using _perf = new PerfLogger("Load", { tiles: 2 });
    }
    expect(records).toEqual([
      ["info", "Performance", "Load,START", { tiles: 2 }],
      ["info", "Performance", "Load,END", { tiles: 2, TimeElapsed: expect.any(Number) }],
    ]);
  });

  test("writes no end without a start", () => {
    // The START record has level Info and is dropped at Error. Although Trace would let END
    // through later, it stays out, because what counts is whether the operation was logged when it
    // began.
    Logger.setLevelDefault(LogLevel.Error);
    const perf = new PerfLogger("Load");
    Logger.setLevelDefault(LogLevel.Trace);
    perf.dispose();
    expect(records).toEqual([]);
  });
});
