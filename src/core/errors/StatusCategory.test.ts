/*
 * Checks how `StatusCategory.for` turns a thrown value into an HTTP status: a table covers the
 * lookup by error number with its fallback to 500, and a second test the handlers that are asked
 * first.
 */
import { expect, onTestFinished, test } from "vitest";
import { StatusCategory } from "./StatusCategory.ts";
import { VarnixStatus } from "./VarnixStatus.ts";

test.each([
  ["a known status", { errorNumber: VarnixStatus.NotFound }, 404],
  ["nothing to send", { errorNumber: VarnixStatus.NoContent }, 204],
  ["a number that is a text", { errorNumber: String(VarnixStatus.NotFound) }, 500],
  ["success, thrown", { errorNumber: VarnixStatus.Success }, 500],
  ["nothing", undefined, 500],
])("%s has its HTTP status", (_, error, code) => {
  expect(StatusCategory.for(error).code).toBe(code);
});

test("the first handler that knows the error decides", () => {
  const pending = new StatusCategory("Pending", 202);
  const handlers = [() => undefined, () => pending, () => new StatusCategory("Late", 418)];
  // The set of handlers is static, so one left behind would decide for later tests too.
  onTestFinished(() => {
    for (const handler of handlers) StatusCategory.handlers.delete(handler);
  });
  for (const handler of handlers) StatusCategory.handlers.add(handler);
  expect(StatusCategory.for({ errorNumber: VarnixStatus.NotFound })).toBe(pending);
});
