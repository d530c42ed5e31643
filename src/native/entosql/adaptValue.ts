import type { Literal } from "#native/entosql/syntax/SyntaxTree.ts";
import type { Storage } from "#native/schema/FileSchemas.ts";
import { guidToBytes, idToInteger } from "#native/sqlite/ids.ts";
import { quoteText } from "./Sql.ts";
import { computedType, isSameType, type Shape, type Value, type ValueType } from "./Value.ts";

/**
 * Reads a parameter or literal as a value of the type that it stands beside: a query writes ids, GUIDs and dates as
 * text, and a text that looks like an id without quotes. All other values stay as they are.
 */
export function adaptValue(value: Value, type: ValueType): Value {
  const storage = storageOf(type.shape);
  if (!storage) return value;
  if (value.parameter) {
    value.parameter.expects ??= storage;
    return value;
  }
  const sql = value.literal && adaptLiteral(value.literal, storage);
  return sql === undefined ? value : { ...value, columns: [sql] };
}

/** Makes values alike that come out of one expression, and returns the type that they share. */
export function unifyValues(values: readonly Value[]): { values: readonly Value[]; type: ValueType } {
  const known = values.filter(({ literal, parameter }) => !literal && !parameter);
  const deciding = known.length > 0 ? known : values.filter(({ literal }) => literal && literal.type !== "null");
  const type = deciding.at(0)?.type ?? computedType;
  if (deciding.some((value) => !isSameType(value.type, type))) return { values, type: computedType };
  return { values: values.map((value) => adaptValue(value, type)), type };
}

function storageOf(shape: Shape): Storage | undefined {
  switch (shape) {
    case "computed":
    case "point2d":
    case "point3d":
    case "struct":
    case "instance":
      return undefined;
    case "navigation":
      return "id";
    default:
      return shape;
  }
}

function adaptLiteral({ type, text }: Literal, storage: Storage): string | undefined {
  const isHex = /^0x[0-9a-f]+$/i.test(text);
  if (storage === "string") return type === "number" && isHex ? quoteText(text) : undefined;
  if (type !== "text") return undefined;
  if ((storage === "id" || storage === "classId") && (isHex || text === "0")) return String(idToInteger(text));
  if (storage === "guid" && /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(text))
    return `x'${Buffer.from(guidToBytes(text)).toString("hex")}'`;
  if (storage === "dateTime" && /^\d{4}-\d\d/.test(text)) return `julianday(${quoteText(text)})`;
  return undefined;
}
