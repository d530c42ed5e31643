import { CorvaneError } from "#core/errors/CorvaneError.ts";
import type { DaxelErrorId } from "#core/errors/DaxelError.ts";

/** An error as plain data. Further members are the error's own. */
export interface SerializedError {
  name?: string;
  message?: string;
  stack?: string;
  errorNumber?: number;
  daxelErrorId?: DaxelErrorId;
  loggingMetadata?: object;
  [member: string]: unknown;
}

/** What a dispatched call returns: the method's result, or the error that it failed with. */
export type IpcAnswer = { readonly result: unknown } | { readonly error: SerializedError };

/** An error class for `rebuildIpcError`. */
export type TypedErrorClass<T extends Error> = new (
  errorNumber: number,
  key: string,
  message: string | undefined,
  loggingMetadata: object | undefined,
) => T;

/** Returns a caught value as the result of a failed call. */
export function serializeIpcError(error: unknown, includeStack: boolean): { readonly error: SerializedError } {
  return { error: describeError(error, includeStack) };
}

/** Number, identity, message and own members of a caught value as plain data. Never throws. */
export function describeError(error: unknown, includeStack: boolean): SerializedError {
  if (typeof error !== "object" || error === null)
    return error === undefined ? {} : { name: "Error", message: String(error) };
  const description: SerializedError = {};
  try {
    Object.assign(description, copyRecord(error, new Set([error])));
    const metadata = CorvaneError.getErrorMetadata(error);
    if (metadata) description.loggingMetadata ??= copyRecord(metadata, new Set([error, metadata]));
  } catch {
    // Members that fail when read: the message still tells what happened.
  }
  if (error instanceof Error) {
    description.name = error.name;
    description.message = error.message;
  }
  delete description.stack;
  const stack = includeStack ? CorvaneError.getErrorStack(error) : undefined;
  if (stack) description.stack = stack;
  return description;
}

/**
 * An error object from the other process's description. With a class, errors that have a status number become
 * instances of it.
 */
export function rebuildIpcError<T extends Error = Error>(
  serialized: SerializedError,
  typedErrorClass?: TypedErrorClass<T>,
): T | Error {
  const { message, ...members } = serialized;
  const text = typeof message === "string" ? message : undefined;
  if (!typedErrorClass || !CorvaneError.isError(serialized))
    return assignMembers(new Error(text ?? "unknown error"), members);
  const { errorNumber, daxelErrorId, loggingMetadata, ...others } = members;
  const key = daxelErrorId?.key ?? serialized.name ?? "";
  return assignMembers(new typedErrorClass(serialized.errorNumber, key, text, loggingMetadata), others);
}

/** Defines the members instead of assigning them: some are read-only in the class, and `__proto__` must stay data. */
function assignMembers<T extends Error>(error: T, members: Readonly<Record<string, unknown>>): T {
  for (const [name, value] of Object.entries(members))
    Object.defineProperty(error, name, { value, writable: true, configurable: true, enumerable: name !== "stack" });
  return error;
}

/** `path` holds the objects from the root down to this one; what recurs on it is dropped. */
function copyValue(value: unknown, path: Set<object>): unknown {
  if (typeof value === "function" || typeof value === "symbol" || typeof value === "bigint") return undefined;
  if (typeof value !== "object" || value === null) return value;
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer || value instanceof Date) return value;
  if (path.has(value)) return undefined;
  path.add(value);
  const copy = Array.isArray(value) ? value.map((element) => copyValue(element, path)) : copyRecord(value, path);
  path.delete(value);
  return copy;
}

function copyRecord(record: object, path: Set<object>): Record<string, unknown> {
  const copy: Record<string, unknown> = {};
  if (record instanceof Error) {
    copy.name = record.name;
    copy.message = record.message;
  }
  for (const [name, member] of Object.entries(record)) {
    const value = copyValue(member, path);
    if (value !== undefined && name !== "__proto__") copy[name] = value;
  }
  return copy;
}
