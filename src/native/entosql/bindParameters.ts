/*
 * Turns the arguments that come with a query into values SQLite can take, one for each place where
 * the query uses a parameter. bindParameters pairs each place with its argument by key,
 * bindParameter picks a conversion by the argument's type, and the helpers for numbers, texts,
 * objects and id sets shape the value by what the place expects. So one argument may be bound
 * differently at two places. Nothing is kept between calls, and misfits end in a BindingError that
 * names the parameter.
 */
import type { QueryParam, SerializedQueryArgs } from "#common/query/QueryBinder.ts";
import { QueryParamType } from "#common/query/QueryParamType.ts";
import { DbResult } from "#core/database/DbResult.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CompressedId64Set } from "#core/ids/CompressedId64Set.ts";
import { guidToBytes, idToInteger } from "#native/sqlite/ids.ts";
import type { SqliteValue } from "#native/sqlite/SqliteConnection.ts";
import { julianDayFromIso } from "./julianDay.ts";
import type { ParameterUse } from "./Sql.ts";
import { writeIntegers } from "./writeIntegers.ts";

/**
 * The values for the places of an SQL text, in their order. What isn't bound is NULL; a value that doesn't fit where
 * it stands, or that the query doesn't know, throws with the parameter's name.
 */
export function bindParameters(parameters: readonly ParameterUse[], args: SerializedQueryArgs = {}): SqliteValue[] {
  const known = new Set(parameters.map(({ key }) => key));
  // Checked before binding, so that a misspelt key throws rather than leaving its parameter
  // silently NULL.
  for (const key of Object.keys(args)) if (!known.has(key)) throw new BindingError(key, "is not in the query");
  return parameters.map((parameter) => {
    // hasOwn keeps a parameter named like "toString" from picking up the method that objects
    // inherit.
    const param = Object.hasOwn(args, parameter.key) ? args[parameter.key] : undefined;
    return bindParameter(parameter, param);
  });
}

class BindingError extends CorvaneError {
  constructor(key: string, fault: string) {
    super(DbResult.QO_SQLITE_ERROR, `Parameter "${key}" ${fault}`);
  }
}

function bindParameter({ key, expects }: ParameterUse, param: QueryParam | undefined): SqliteValue {
  if (!param || param.type === QueryParamType.Null || param.value === null || param.value === undefined) {
    // An unbound set becomes an empty list, so the query still gets JSON it can read as rows.
    return expects === "set" ? "[]" : null;
  }
  const { type, value } = param;
  if ((type === QueryParamType.IdSet) !== (expects === "set"))
    throw new BindingError(key, expects === "set" ? "has to be a set of ids" : "can't be a set of ids here");
  switch (type) {
    case QueryParamType.Boolean:
      if (typeof value === "boolean") return expects === "string" ? String(value) : value ? 1n : 0n;
      break;
    case QueryParamType.Double:
    case QueryParamType.Integer:
    case QueryParamType.Long:
      if (typeof value === "number") return bindNumber(value, type === QueryParamType.Double, expects);
      break;
    case QueryParamType.String:
      if (typeof value === "string") return bindText(key, value, expects);
      break;
    case QueryParamType.Id:
      // An id stays text only beside a string; anywhere else, even beside an integer, it is read
      // as an id.
      if (typeof value === "string") return bindText(key, value, expects === "string" ? expects : "id");
      break;
    case QueryParamType.Blob:
      // Checked first because Buffer.from skips characters outside base64 instead of failing.
      if (typeof value === "string" && isBase64(value)) return Buffer.from(value, "base64");
      break;
    case QueryParamType.Point2d:
    case QueryParamType.Point3d:
    case QueryParamType.Struct:
      if (typeof value === "object") return bindObject(key, value as Record<string, unknown>, expects);
      break;
    case QueryParamType.IdSet:
      if (typeof value === "string") return bindSet(key, value);
      break;
  }
  throw new BindingError(key, `doesn't fit its type: ${JSON.stringify(value)}`);
}

/** Whole numbers arrive as doubles too; beside ids and texts they are what they look like. */
function bindNumber(value: number, isDouble: boolean, expects: ParameterUse["expects"]): SqliteValue {
  if (expects === "string") return String(value);
  const isInteger = expects === "id" || expects === "classId" || expects === "integer" || expects === "boolean";
  // Binds 16 of type Double as 16n beside an id, but as 16 where no whole number is expected.
  // Fractions, and whole numbers beyond 2^53 - 1 that a double may not hold exactly, stay numbers.
  return Number.isSafeInteger(value) && (isInteger || !isDouble) ? BigInt(value) : value;
}

function bindText(key: string, text: string, expects: ParameterUse["expects"]): SqliteValue {
  switch (expects) {
    case "id":
    case "classId":
      // Takes "0x" with up to 16 hex digits, so "0x10" passes and "10" throws.
      if (!/^(0x[0-9a-f]{1,16}|0?)$/i.test(text)) throw new BindingError(key, `is no id: "${text}"`);
      return idToInteger(text);
    case "guid":
      if (!/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(text))
        throw new BindingError(key, `is no GUID: "${text}"`);
      return guidToBytes(text);
    case "dateTime": {
      const day = julianDayFromIso(text);
      if (Number.isNaN(day)) throw new BindingError(key, `is no date: "${text}"`);
      return day;
    }
    default:
      return text;
  }
}

function bindObject(key: string, value: Record<string, unknown>, expects: ParameterUse["expects"]): SqliteValue {
  if (expects !== "x" && expects !== "y" && expects !== "z") return JSON.stringify(value);
  // On its way between processes, a point may become the list of its coordinates.
  const coordinate = Array.isArray(value) ? value["xyz".indexOf(expects)] : value[expects];
  // For z, the list [1,2] has nothing at index 2, so a 2D point throws here.
  if (typeof coordinate !== "number") throw new BindingError(key, `has no ${expects}`);
  return coordinate;
}

/** More than any model needs at once. A few damaged characters can represent billions of ids. */
const largestSet = 5_000_000;

/** The ids as a JSON list of integers, which the query reads as rows. */
function bindSet(key: string, text: string): string {
  try {
    // Counted before the ids are written out, so that a huge set isn't expanded first; the error
    // thrown here is caught below and comes out as a BindingError.
    if (CompressedId64Set.count(text) > largestSet) throw new Error("Too many ids");
    const numbers = CompressedId64Set.toNumbers(text);
    if (numbers) return `[${writeIntegers(numbers)}]`;
    return `[${Array.from(CompressedId64Set.iterable(text), idToInteger).join()}]`;
  } catch {
    throw new BindingError(key, `is a damaged set of ids, or has more than ${largestSet} of them`);
  }
}

function isBase64(text: string): boolean {
  return text.length % 4 === 0 && /^[A-Za-z0-9+/]*={0,2}$/.test(text);
}
