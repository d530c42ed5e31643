/*
 * Checks values that arrive from another process, whose static types prove nothing at run time,
 * and throws a TypeError that says what came instead.
 */
import type { LogRecordProps } from "#common/host/LogRecordProps.ts";
import { toLogText } from "#core/json/toLogText.ts";

/** The argument of a call from another process, which must be a text. */
export function expectText(name: string, value: unknown): string {
  if (typeof value === "string") return value;
  throw new TypeError(`${name} must be a text, not ${describe(value)}`);
}

export function expectLogRecord(value: unknown): LogRecordProps {
  // Object() turns null and undefined into an empty object, so they reach the error below instead
  // of failing in the destructuring.
  const { level, category, message, metadata } = Object(value);
  const hasTexts = typeof category === "string" && typeof message === "string";
  // Only these four members are passed on. A level of 1.5 is refused, but whether an integer is a
  // known level isn't checked here.
  if (hasTexts && Number.isInteger(level) && (metadata === undefined || typeof metadata === "string"))
    return { level, category, message, metadata };
  throw new TypeError(`A log record needs a level, a category and a message, not ${toLogText(value)}`);
}

function describe(value: unknown): string {
  return value === null ? "null" : Array.isArray(value) ? "a list" : typeof value;
}
