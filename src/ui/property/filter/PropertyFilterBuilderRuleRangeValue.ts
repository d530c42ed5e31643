import { Id64 } from "#core/ids/Id64.ts";
import { type PrimitiveValue, type PropertyValue, PropertyValueFormat } from "#frontend/property/PropertyValue.ts";
import { compareIds } from "#ui/property/convert/idTypeConverters.ts";

/** From one value to another, both included. */
export interface RangeValue {
  readonly from: PrimitiveValue;
  readonly to: PrimitiveValue;
}

const emptyValue: PrimitiveValue = { valueFormat: PropertyValueFormat.Primitive };
/** What `JSON.stringify` makes of a date. */
const datePattern = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/** A range is kept in the value of a rule, as a text. */
export const PropertyFilterBuilderRuleRangeValue = {
  /** Any other value gives a range with empty ends. */
  parse(value: PropertyValue | undefined): RangeValue {
    const empty = { from: emptyValue, to: emptyValue };
    if (value?.valueFormat !== PropertyValueFormat.Primitive || typeof value.value !== "string") return empty;
    try {
      const range: unknown = JSON.parse(value.value, reviveDate);
      return typeof range === "object" && range !== null && "from" in range && "to" in range
        ? { from: toPrimitiveValue(range.from), to: toPrimitiveValue(range.to) }
        : empty;
    } catch {
      return empty;
    }
  },

  serialize({ from, to }: RangeValue): PrimitiveValue {
    return { valueFormat: PropertyValueFormat.Primitive, value: JSON.stringify({ from, to }) };
  },

  /** Whether a range begins before it ends. */
  isRangeValid({ from, to }: RangeValue): boolean {
    const [first, last] = [from.value, to.value];
    if (first === undefined || last === undefined) return false;
    if ([first, last].every((end) => typeof end === "string" && Id64.isValidId64(end)))
      return compareIds(String(first), String(last)) <= 0;
    return typeof first === "object" && !(first instanceof Date) ? true : first <= last;
  },
};

/** Like `serialize`, for ends that may be no single values. */
export function getSerializedRangeValue(from: PropertyValue, to: PropertyValue): PrimitiveValue {
  return PropertyFilterBuilderRuleRangeValue.serialize({ from: toPrimitiveValue(from), to: toPrimitiveValue(to) });
}

function toPrimitiveValue(value: unknown): PrimitiveValue {
  const isPrimitive =
    typeof value === "object" &&
    value !== null &&
    "valueFormat" in value &&
    value.valueFormat === PropertyValueFormat.Primitive;
  return isPrimitive ? (value as PrimitiveValue) : emptyValue;
}

function reviveDate(name: string, value: unknown): unknown {
  return name === "value" && typeof value === "string" && datePattern.test(value) ? new Date(value) : value;
}
