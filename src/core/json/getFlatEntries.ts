import { toLogText } from "./toLogText.ts";

type Primitive = string | number | boolean;

/** What a tracing span takes as the value of an attribute. */
export type TraceAttributeValue =
  Primitive | (string | null | undefined)[] | (number | null | undefined)[] | (boolean | null | undefined)[];

/**
 * The attributes of a tracing span that hold an object's content, named by their dotted paths.
 * What is neither a plain object nor a list, such as a date, becomes its JSON text.
 */
export function* getFlatEntries(value: unknown, path = ""): Generator<[string, TraceAttributeValue]> {
  if (isValidPrimitiveArray(value)) {
    yield [path, value];
  } else if (!isPlainObject(value) && !Array.isArray(value)) {
    if (value !== undefined) yield [path, isPrimitive(value) ? value : toLogText(value)];
  } else {
    const entries = Object.entries(value);
    if (entries.length === 0) yield [path, []];
    for (const [key, member] of entries) yield* getFlatEntries(member, path === "" ? key : `${path}.${key}`);
  }
}

/** Whether the value is a list of texts, of numbers or of booleans. Absent members are allowed. */
export function isValidPrimitiveArray(value: unknown): value is Exclude<TraceAttributeValue, Primitive> {
  if (!Array.isArray(value)) return false;
  let type: string | undefined;
  for (const member of value) {
    if (member === undefined || member === null) continue;
    type ??= isPrimitive(member) ? typeof member : "none";
    if (typeof member !== type) return false;
  }
  return true;
}

function isPrimitive(value: unknown): value is Primitive {
  return typeof value === "string" || typeof value === "number" || typeof value === "boolean";
}

function isPlainObject(value: unknown): value is object {
  if (typeof value !== "object" || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === null || prototype === Object.prototype;
}
