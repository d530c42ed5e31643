/** Stops with an error when a condition that the callers guarantee doesn't hold. */
export function assert(condition: unknown, message?: string): asserts condition {
  if (!condition) throw new Error(message === undefined ? "Assertion failed" : `Assertion failed: ${message}`);
}
