/*
 * Covers which failures are retried and what is read from errors and error bodies, without a
 * network.
 */
import { expect, test } from "vitest";
import { extractCorvaneErrorBody } from "./CorvaneRequestError.ts";
import { getErrorStrings, retryOnNetworkErrors } from "./retryOnNetworkErrors.ts";

const lookup = new TypeError("fetch failed", { cause: Object.assign(new Error("No address"), { code: "ENOTFOUND" }) });
/**
 * The outer message alone counts as a network error, so it's the cause's code that stops the
 * retries.
 */
const certificate = new TypeError("fetch failed", {
  cause: Object.assign(new Error(""), { code: "CERT_HAS_EXPIRED" }),
});

test.each([
  ["a host that isn't found", lookup, 3],
  ["a bad certificate", certificate, 1],
  ["a fault of our own", new RangeError("Invalid array length"), 1],
])("%s", async (_, failure, expected) => {
  let attempts = 0;
  const request = async () => {
    attempts++;
    throw failure;
  };
  // Two pauses allow three attempts, and `toBe` wants the very error that was thrown.
  await expect(retryOnNetworkErrors(request, "Test", [0, 0])).rejects.toBe(failure);
  expect(attempts).toBe(expected);
});

test("errors tell three of their causes", () => {
  // Nine errors are nested, but levels 3, 2, 1 and 0 end at the fourth.
  const nest = (depth: number): Error => new Error(String(depth), depth < 9 ? { cause: nest(depth + 1) } : undefined);
  expect(getErrorStrings(nest(1))).toBe("1 2 3 4");
});

// A code that isn't text is dropped, while the message beside it stays.
test.each([
  [{ error: { code: 5, message: "x" } }, { message: "x" }],
  [{ error: { code: "A", details: [1] } }, { code: "A", details: [1] }],
  [{ error: {} }, undefined],
  [{ error: "x" }, undefined],
  ["x", undefined],
])("the error in %j", (body, expected) => {
  expect(extractCorvaneErrorBody(body)).toEqual(expected);
});
