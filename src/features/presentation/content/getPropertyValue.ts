import type { NestedRecordProps } from "#common/presentation/ContentProps.ts";
import { type DisplayValue, type Item, Value } from "./Content.ts";
import type { Field } from "./fields.ts";

export interface PrimitivePropertyValue {
  readonly raw: Value;
  readonly display: string;
}

/**
 * Returns the value of a field in a record, for a ruleset that finds instances with the same one. Fails where the record
 * has no single plain value.
 */
export function getPropertyValue(record: Item, field: Field): PrimitivePropertyValue {
  const [rootName, ...innerNames] = [field, ...field.getAncestors()].map(({ name }) => name).reverse();
  let raw: Value = record.values[rootName];
  let display: DisplayValue = record.displayValues[rootName];
  for (const name of innerNames) {
    if (!Value.isNestedContent(raw) || raw.length === 0) throw new Error("Invalid record value");
    if (raw.length > 1)
      throw new Error(
        "Can't create 'similar instances' for records related through many part of *-to-many relationship",
      );
    const nested: NestedRecordProps = raw[0];
    if (nested.mergedFieldNames.includes(name))
      throw new Error("Can't create 'similar instances' ruleset for merged values");
    raw = nested.values[name];
    display = nested.displayValues[name];
  }
  if (!isPrimitivePropertyValue(raw) || (display !== undefined && typeof display !== "string"))
    throw new Error("Can only create 'similar instances' ruleset for primitive values");
  return { raw, display: display ?? "" };
}

/** Whether a value is a plain one, a point, or the key of an instance. */
export function isPrimitivePropertyValue(value: Value): boolean {
  if (Value.isPrimitive(value)) return true;
  if (!Value.isMap(value)) return false;
  const { x, y, z = 0, className, id } = value;
  const isPoint = [x, y, z].every((coordinate) => typeof coordinate === "number");
  return isPoint || (typeof className === "string" && typeof id === "string");
}

/** Writes an id as rulesets compare it: in decimal, however long it is. */
export function hexToDec(id: string): string {
  return BigInt(id).toString();
}
