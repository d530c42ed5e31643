/** The value, which must not be `undefined`. */
export function expectDefined<T>(value: T | undefined, message = "Expected a value, got undefined"): T {
  if (value === undefined) throw new Error(message);
  return value;
}

/** The value, which must not be `null`. */
export function expectNotNull<T>(value: T | null, message = "Expected a value, got null"): T {
  if (value === null) throw new Error(message);
  return value;
}
