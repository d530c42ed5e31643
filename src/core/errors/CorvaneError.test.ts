/*
 * Checks that errors can be read, recognised and sent on as plain data, whatever was thrown.
 * Values pass through the static readers directly or after a round trip through JSON, which strips
 * prototypes and methods as a message between processes would. One test guards the numbering that
 * the lookup of status names relies on.
 */
import { describe, expect, test } from "vitest";
import { DbResult } from "#core/database/DbResult.ts";
import { ChangeSetStatus } from "./ChangeSetStatus.ts";
import { CorvaneError } from "./CorvaneError.ts";
import { CorvaneStatus } from "./CorvaneStatus.ts";
import { DaxelError } from "./DaxelError.ts";
import { GeoServiceStatus } from "./GeoServiceStatus.ts";
import { RpcInterfaceStatus } from "./RpcInterfaceStatus.ts";
import { VarnixHubStatus } from "./VarnixHubStatus.ts";
import { VarnixStatus } from "./VarnixStatus.ts";

/**
 * Any property read throws, even the lookups that `String()` makes, so the readers must catch the
 * failure at each step and still return an empty message.
 */
const hostile = new Proxy(
  {},
  {
    get() {
      throw new Error("no");
    },
  },
);

describe("CorvaneError", () => {
  test.each<[string, unknown, string]>([
    ["a text", "gone", "gone"],
    ["an error", new TypeError("x"), "TypeError: x"],
    ["an error without a message", new Error(), "Error"],
    ["an error with a status", new CorvaneError(VarnixStatus.NotFound, "x"), "NotFound: x"],
    ["an error with an unknown status", new CorvaneError(-7, "x"), "Unknown Error (-7): x"],
    ["a message", { message: "m", msg: "s" }, "m"],
    ["a message that is no text", { message: 5, msg: "s" }, "s"],
    ["an object with a text form", { toString: () => "form" }, "form"],
    ["a plain object", {}, ""],
    ["a number", 5, ""],
    ["nothing", undefined, ""],
    ["an object without a prototype", Object.create(null), ""],
    ["an object that fails every read", hostile, ""],
  ])("reads the message of %s", (_, value, expected) => {
    expect(CorvaneError.getErrorMessage(value)).toBe(expected);
  });

  test("gives any value as plain data", () => {
    const error = new CorvaneError(CorvaneStatus.ERROR, "x", () => ({ file: "a" }));
    const { stack, ...props } = JSON.parse(JSON.stringify(CorvaneError.getErrorProps(error)));
    expect(props).toEqual({ message: "ERROR: x", metadata: { file: "a" } });
    expect(stack).toContain("CorvaneError.test.ts");

    // `toStrictEqual` also rejects keys that hold `undefined`: a missing stack or metadata must
    // leave no key behind. The 5 from `getMetaData` is no object, so it is left out as well.
    expect(CorvaneError.getErrorProps("x")).toStrictEqual({ message: "x" });
    expect(CorvaneError.getErrorProps({ msg: "x", getMetaData: () => 5 })).toStrictEqual({ message: "x" });
    expect(CorvaneError.getErrorProps(hostile)).toStrictEqual({ message: "" });
  });

  test("recognises errors rebuilt from another process", () => {
    const rebuilt = { errorNumber: VarnixStatus.BadArg, message: "x" };
    expect(CorvaneError.isError(rebuilt, VarnixStatus.BadArg)).toBe(true);
    expect(CorvaneError.isError(rebuilt, VarnixStatus.NotFound)).toBe(false);
    expect(CorvaneError.isError(new Error("x"))).toBe(false);
  });

  test("no two statuses share an error number", () => {
    // `NoGeoLocation` is taken out before the check, so this test says nothing about its number.
    const { NoGeoLocation: _shared, ...geoService } = GeoServiceStatus;
    const numbers = [
      ...[CorvaneStatus, VarnixStatus, ChangeSetStatus, DbResult].flatMap((status) => Object.values(status)),
      ...[VarnixHubStatus, RpcInterfaceStatus, geoService].flatMap((status) => Object.values(status)),
    ].filter((number) => number !== 0);
    // Keeps the numbers whose first position is an earlier one: 3, 4, 3 would leave 3, so a
    // failure shows the culprits. A shared number would get its name from whichever enumeration is
    // looked up first.
    expect(numbers.filter((number, i) => numbers.indexOf(number) !== i)).toEqual([]);
  });
});

test("a DaxelError keeps its identity and details as plain data", () => {
  const id = { scope: "settings", key: "invalid-priority" };
  let caught: unknown;
  try {
    DaxelError.throwError({ daxelErrorId: id, message: "x", metadata: () => ({ priority: -1 }) });
  } catch (error) {
    // If nothing were thrown, this would stay `undefined` and `JSON.parse` below would fail on it,
    // so the test can't pass by accident.
    caught = error;
  }
  const received = JSON.parse(JSON.stringify(caught));
  expect(received).toEqual({ daxelErrorId: id, loggingMetadata: { priority: -1 } });
  expect(DaxelError.isError(received, "settings", "invalid-priority")).toBe(true);
  expect(DaxelError.isError(received, "settings", "other")).toBe(false);
});
