import type { ValueProps } from "#common/presentation/ContentProps.ts";

/** All values of a property that look the same. */
export interface UniqueValue {
  readonly displayValue: string;
  /** `null` means instances without a value. */
  readonly groupedRawValues: readonly (ValueProps | null)[];
}

/** Several chosen values, as they fit into the value of one rule. */
export interface SerializedUniqueValues {
  /** A JSON list. */
  readonly displayValues: string;
  /** A JSON object with the raw values of each display value. */
  readonly groupedRawValues: string;
}

export function serializeUniqueValues(values: readonly UniqueValue[]): SerializedUniqueValues {
  return {
    displayValues: JSON.stringify(values.map(({ displayValue }) => displayValue)),
    groupedRawValues: JSON.stringify(
      Object.fromEntries(values.map(({ displayValue, groupedRawValues }) => [displayValue, groupedRawValues])),
    ),
  };
}

/** Returns `undefined` for texts that `serializeUniqueValues` hasn't written. */
export function deserializeUniqueValues(
  serializedDisplayValues: string,
  serializedGroupedRawValues: string,
): UniqueValue[] | undefined {
  const displayValues = parse(serializedDisplayValues);
  const groups = parse(serializedGroupedRawValues);
  if (!Array.isArray(displayValues) || typeof groups !== "object" || groups === null || Array.isArray(groups))
    return undefined;
  const rawValues = new Map(Object.entries(groups));
  if (rawValues.size !== displayValues.length) return undefined;
  const values = displayValues.map((displayValue) => ({ displayValue, groupedRawValues: rawValues.get(displayValue) }));
  return values.every(({ groupedRawValues }) => Array.isArray(groupedRawValues)) ? values : undefined;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
